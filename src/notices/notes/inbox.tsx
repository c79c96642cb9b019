/*
 * Draws the list of notes and the two chips that open it. Opening notes down which ones are unread
 * and then marks them read, so the list takes its red marks from that snapshot while the chips
 * count what is unread now. Drafts are kept by note id in `replies`, which the popup uses too, so
 * text begun in one place goes on in the other.
 */
import { useState } from 'preact/hooks';
import { fmtDt } from '../../core/values/dates';
import {
  Badge,
  Button,
  closeModal,
  cx,
  EmptyState,
  Icon,
  Modal,
  ModalContent,
  quietEmoji,
  singleFlight,
  TextInput,
  useObservable,
} from '../../ui';
import { LinkedText } from '../linked-text';
import {
  NOTE_INBOX,
  newInInbox,
  notes,
  openClientAdminNoteInbox,
  replies,
  replyTo,
  sendReply,
  titleOf,
  typeReply,
  unreadNotes,
} from './notes';
import { type AdminDirectNote, repliesTo } from './rules';

function ReplyField({ note }: { note: AdminDirectNote }) {
  // `replyTo` reads the store without subscribing; this call is what redraws the field while
  // somebody types.
  useObservable(replies);
  // Kept in state because a wrapper made anew on each render would know nothing of a send begun
  // through the last one. The note of the first render will do: the draft is looked up by its id.
  const [send] = useState(() =>
    singleFlight(async () => {
      // A blank reply would pass through `sendReply` as a mere receipt and still announce that an
      // answer was sent.
      if (replyTo(note).trim()) await sendReply(note, '💬 관리자에게 답장을 보냈습니다!');
    }),
  );
  return (
    <div class="note-reply">
      <TextInput
        placeholder="추가 답장 입력..."
        aria-label="추가 답장"
        value={replyTo(note)}
        onChange={(text) => typeReply(note, text)}
        onEnter={() => void send()}
      />
      <Button onClick={send}>답장</Button>
    </div>
  );
}

function Note({ note, isUnread }: { note: AdminDirectNote; isUnread: boolean }) {
  return (
    <li class={cx('note-item', isUnread && 'unread')}>
      <header>
        <h3>
          {isUnread ? '🔴 ' : quietEmoji('💌 ')}
          {titleOf(note, '관리자 쪽지')}
        </h3>
        <time>{fmtDt(note.after_data.sent_at || note.created_at)}</time>
      </header>
      <p class="note-text">
        <LinkedText text={String(note.after_data.body ?? '')} />
      </p>
      {repliesTo(note).map(({ text, at }, i) => (
        <p key={i} class="note-answer">
          내 답장 ({fmtDt(at)}): {text}
        </p>
      ))}
      <ReplyField note={note} />
    </li>
  );
}

/**
 * The marks stay until the inbox is opened again. A note that arrives meanwhile joins the list
 * without one and remains unread on the chip.
 */
function Inbox() {
  const list = useObservable(notes);
  const unread = useObservable(newInInbox);
  return (
    <ModalContent
      title={`💌 관리자 쪽지함 (${list.length}건)`}
      close={{ label: '✕ 닫기', onClick: () => closeModal(NOTE_INBOX) }}
    >
      {list.length ? (
        <ul class="note-list">
          {list.map((note) => (
            <Note key={note.id} note={note} isUnread={unread.includes(note.id)} />
          ))}
        </ul>
      ) : (
        <EmptyState icon="💌">받은 관리자 쪽지가 없습니다.</EmptyState>
      )}
    </ModalContent>
  );
}

export const NoteInbox = () => (
  <Modal id={NOTE_INBOX} width="520px" class="maker-note" closeOnBackdrop closesUnasked>
    <Inbox />
  </Modal>
);

/**
 * What is read lies partly in local storage, which redraws nothing. The chips follow because
 * marking a note also sets `notes` to a new array.
 */
function useChip() {
  const count = useObservable(notes).length;
  const unread = unreadNotes().length;
  const button = { title: '관리자 쪽지함 열기', onClick: () => openClientAdminNoteInbox() };
  return { count, unread, button };
}

export function NoteChip() {
  const { count, unread, button } = useChip();
  if (!count) return null;
  return (
    <button id="client-admin-note-chip" class="chip" {...button}>
      <Icon emoji="💌" /> {unread ? '쪽지함' : `쪽지(${count})`}
      {unread > 0 && <Badge tone="danger">{unread}</Badge>}
    </button>
  );
}

export function PhoneNoteChip() {
  const { count, unread, button } = useChip();
  if (!count) return null;
  return (
    <button id="m-admin-note-chip" class="chip" {...button}>
      <Icon emoji="💌" /> {unread > 0 && <Badge tone="danger">{unread}</Badge>}
    </button>
  );
}
