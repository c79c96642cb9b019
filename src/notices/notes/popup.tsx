/** One note of the maker at a time, until it is confirmed or answered. */
import { showToast } from '../../core/toast';
import { fmtDt } from '../../core/values/dates';
import {
  Badge,
  Button,
  closeModal,
  Modal,
  ModalContent,
  Spacer,
  TextArea,
  type Tone,
  useObservable,
} from '../../ui';
import { LinkedText } from '../linked-text';
import {
  markNoteAsReadOnServer,
  NOTE_POPUP,
  openClientAdminNoteInbox,
  openNote,
  replies,
  replyTo,
  sendReply,
  showNextNote,
  titleOf,
  typeReply,
} from './notes';
import type { AdminDirectNote } from './rules';

const REPLY_SENT = '💬 관리자에게 답장을 전송했습니다!';

const KINDS: Record<string, { badge: string; tone: Tone }> = {
  urgent: { badge: '🚨 관리자 중요 안내', tone: 'danger' },
  billing: { badge: '💳 관리자 승인·결제 안내', tone: 'info' },
};
const USUAL = { badge: '💌 관리자 쪽지 도착', tone: 'primary' } as const;
/**
 * The category comes from the row, so only the table's own keys count: 'constructor' would
 * otherwise find an inherited property. Unknown or missing ones get the usual badge.
 */
const kindOf = ({ after_data: { category } }: AdminDirectNote) =>
  (category && Object.hasOwn(KINDS, category) && KINDS[category]) || USUAL;

function NoteContent({ note }: { note: AdminDirectNote }) {
  useObservable(replies);
  // Spaces alone are no answer: the main button then only confirms.
  const isAnswering = replyTo(note).trim() !== '';
  const { badge, tone } = kindOf(note);
  const { body, sent_at } = note.after_data;

  // Marking comes before closing: while `openNote` is set, the notice behind the popup is left
  // alone. It also stores the id before its first wait, so `showNextNote` can't pick this note
  // again. A draft isn't sent, but stays for the inbox.
  function close() {
    void markNoteAsReadOnServer(note);
    closeModal(NOTE_POPUP);
    void showNextNote();
  }

  // On failure the popup stays open with its text, and `sendReply` has already told the member.
  async function answer() {
    if (!(await sendReply(note, REPLY_SENT))) return;
    closeModal(NOTE_POPUP);
    void showNextNote();
  }

  function reply() {
    if (isAnswering) return answer();
    showToast('답장 내용을 입력해 주세요.');
    document.getElementById('client-admin-note-reply')?.focus();
    return undefined;
  }

  // Marked before the inbox takes its snapshot, so this note isn't shown as new there. No next
  // note is called up, since opening the inbox reads the rest.
  function openInbox() {
    void markNoteAsReadOnServer(note);
    closeModal(NOTE_POPUP);
    openClientAdminNoteInbox();
  }

  return (
    <ModalContent
      title={titleOf(note, '관리자 쪽지')}
      subtitle={
        <>
          <Badge tone={tone}>{badge}</Badge> {fmtDt(sent_at || note.created_at)}
        </>
      }
      close={{ onClick: close }}
      footer={
        <>
          <Button variant="ghost" onClick={openInbox}>
            📥 전체 쪽지함
          </Button>
          <Spacer />
          <Button onClick={reply}>💬 답장 전송</Button>
          <Button variant="primary" onClick={() => (isAnswering ? answer() : close())}>
            ✓ 확인했습니다
          </Button>
        </>
      }
    >
      <p class="note-text">
        <LinkedText text={String(body ?? '')} />
      </p>
      <TextArea
        id="client-admin-note-reply"
        rows={2}
        placeholder="관리자에게 간단히 답장 남기기 (선택사항)..."
        aria-label="답장"
        value={replyTo(note)}
        onChange={(text) => typeReply(note, text)}
      />
    </ModalContent>
  );
}

/**
 * The key gives each note a fresh component, so nothing held by the text field of one carries over
 * to the next.
 */
function OpenNote() {
  const note = useObservable(openNote);
  return note ? <NoteContent key={note.id} note={note} /> : null;
}

/**
 * Clearing `openNote` is what lets another note appear and the notice bar return.
 */
export const NotePopup = () => (
  <Modal id={NOTE_POPUP} width="460px" class="maker-note" onClose={() => openNote.set(undefined)}>
    <OpenNote />
  </Modal>
);
