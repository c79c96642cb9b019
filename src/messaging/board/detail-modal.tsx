/*
 * Shows one memo in a window where it can be read, changed, deleted or turned into an event.
 * Opening copies the stored row into a single draft and remembers the text as it was then, and the
 * form works on that copy. Saving looks the row up again and merges the typed text with what is
 * stored by then, because other devices may have changed it in the meantime. A changed note takes
 * the path for corrections, the rest is patched directly. Received notes are shown with the same
 * window but cannot be edited.
 */
import { colleagueBehind, isOwnedByMe } from '../../books/visibility';
import { tellOfOverwrittenPostit } from '../../calendar/combined-changes';
import { convertMemoToEvent } from '../../calendar/event-modal/open';
import { canCurrentUserSeeArchivedMemo } from '../../calendar/trash/memo-archive';
import { isOnBoard } from '../../calendar/trash/put-away';
import { command } from '../../core/command';
import { findRow } from '../../core/data/rows';
import { getEventImages, serializeEventImages } from '../../core/device/images';
import { combineTexts } from '../../core/sync/merge/combine';
import { showToast } from '../../core/toast';
import type { Memo } from '../../core/types';
import { holds } from '../../core/user/desk';
import { formatDateTimeKR } from '../../core/values/dates';
import { copyImageDataToClipboard } from '../../images/copy-save';
import { keepSetting, numberSetting } from '../../shell/device-settings';
import {
  Button,
  Checkbox,
  CloseButton,
  closeModal,
  createDraft,
  FileButton,
  firstPicture,
  Icon,
  isModalOpen,
  Modal,
  ModalContent,
  observable,
  readPictures,
  Select,
  SmallButton,
  Spacer,
  showModal,
  TextArea,
  Toolbar,
  useObservable,
  usePictureIntake,
} from '../../ui';
import { changeMemos } from '../members/change-memos';
import { isDmFromMe, ownership } from '../members/message';
import { Picture } from '../members/picture';
import { markDmAsRead, sendCorrected } from '../notes/actions';
import { deleteMemoItem, nextColor, normalizePostitColor, sayAttached } from './postits';

const ID = 'memo-detail-modal';
/**
 * A height below 120 is not stored, so an accidental drag cannot leave a tiny field for the next
 * opening.
 */
const TEXT_HEIGHT = { key: 'zodaz_memo_popup_th', field: 'memoModalTextHeight', least: 120 } as const;

/**
 * Serves as the options of the select, so the keys must be the values stored in a memo's scope.
 */
const SCOPES = {
  work: '📌 전 직원 공용 포스트잇',
  personal: '🔒 내 개인 포스트잇',
  dm: '💬 사무실 멤버 쪽지',
};

/**
 * Fills in every field, so that the draft has the same shape with and without a memo. The last
 * field is not a column of the row: it remembers whether the memo already lay in the archive when
 * it was opened, and saving takes it out again.
 */
const formOf = (memo?: Memo) => ({
  id: memo?.id ?? '',
  scope: memo?.scope || 'work',
  content: memo?.content ?? '',
  color: memo?.color ?? '',
  is_done: Boolean(memo?.is_done),
  is_pinned: Boolean(memo?.is_pinned),
  image_data: memo?.image_data ?? '',
  wasDeleted: Boolean(memo?.is_deleted),
});

/** Only its sender changes what a note says. */
const isReceived = (memo: Memo | undefined) => memo?.scope === 'dm' && !isDmFromMe(memo);

const draft = createDraft(formOf());
/**
 * The text as it stood at opening. It must not follow the typing or later changes of the row,
 * since saving uses it as the common starting point of both.
 */
const openedText = observable('');
// Draft and opening text belong together: typed words can be merged properly only with the text
// they began from.
holds([draft.keep, openedText.keep], { storedAs: 'post-it' });

/**
 * Does nothing for an id without a row. The draft is filled before the window is shown, so the
 * form does not appear with the previous memo in it.
 */
export const openMemoDetailModal = command('openMemoDetailModal', (id: string) => {
  const memo = findRow('cal_memos', id);
  if (!memo) return;
  markDmAsRead(id, true);
  draft.reset(formOf(memo));
  // Taken from the draft and not from the row, so a memo without content gives an empty string
  // here as well.
  openedText.set(draft.get().content);
  showModal(ID);
});

const saveMemoDetailFromModal = command('saveMemoDetailFromModal', async () => {
  // The id and wasDeleted are split off because they serve the checks below and are not part of
  // the form's values.
  const { id, wasDeleted, ...form } = draft.get();
  // A received note has nothing to save, so the window just closes.
  if (isReceived(findRow('cal_memos', id))) return closeModal(ID);
  const content = form.content.trim();
  if (!content && !form.image_data) return showToast('메모 내용을 입력해 주세요.', 'warn');
  // The row is the current one, not the one from the opening. If it is gone there is nothing to
  // patch, and the window stays open so that the words can still be copied.
  const stored = findRow('cal_memos', id);
  if (!stored) {
    return showToast(
      '다른 기기에서 영구 삭제된 포스트잇이라 저장할 수 없습니다. 내용을 복사해 새로 등록해 주세요.',
      'error',
    );
  }
  // Concerns a shared post-it of a colleague that would leave the shared board, where others would
  // lose it from view. Changes that leave it on 'work' pass.
  const colleague = stored.scope === 'work' && form.scope !== 'work' && colleagueBehind(stored);
  if (colleague) {
    return showToast(
      `${colleague.name}님이 쓴 공용 포스트잇은 다른 곳으로 옮길 수 없습니다. 내용을 복사해 새로 등록해 주세요.`,
      'warn',
    );
  }
  // Somebody may have written on it meanwhile too.
  const opened = openedText.get();
  // All three texts are needed: without the opened one, there is no telling whether a differing
  // word was added on one side or removed on the other.
  const written = combineTexts(opened, content, stored.content ?? '');
  // Only what was changed here: somebody may have ticked it off meanwhile.
  const changed = draft.typed();
  // The text is touched only if it was changed here. An empty result gets the placeholder, so a
  // memo that consists of a picture still has words to show.
  if ('content' in changed) changed.content = written || '(이미지 메모)';
  // One that somebody has put away meanwhile comes back, or these words would be lost with it.
  const restored = stored.is_deleted && !wasDeleted ? { is_deleted: false, deleted_at: undefined } : {};
  // "My" personal post-it, also when a colleague has written it: else it would be on nobody's board but theirs.
  const owner = form.scope === 'personal' && !isOwnedByMe(stored) ? ownership() : {};
  // Later parts win over earlier ones. If the memo was open from the board and put away meanwhile,
  // typing gives the new content plus is_deleted: false. If it was opened from the archive,
  // wasDeleted is true, nothing is restored and it stays there.
  const patch: Partial<Memo> = { ...changed, ...restored, ...owner };
  const hasNewWords = 'content' in patch || 'image_data' in patch;
  // A note that remains a note and has a new text or picture goes out as a correction. Ticking it
  // off, pinning it, or moving it to another board is an ordinary change and goes on to
  // changeMemos, as does a note no longer on the board.
  if (stored.scope === 'dm' && !('scope' in patch) && hasNewWords && isOnBoard(stored)) {
    if ((await sendCorrected(stored, patch)) !== 'failed') closeModal(ID);
    return;
  }
  // On failure the window stays open with the draft in it, so nothing typed is lost and saving can
  // be tried again.
  const outcome = await changeMemos(id, patch);
  if (outcome === 'failed') return;
  closeModal(ID);
  showToast('📌 포스트잇 내용이 저장되었습니다.', 'success');
  // Comes after the save, and only when the text was changed here. It gets the text typed, the row
  // found at saving, the text at opening and the merged result.
  if ('content' in changed)
    tellOfOverwrittenPostit({ id, content }, stored, { id, content: opened }, { id, content: written });
});

const deleteMemoFromModal = command('deleteMemoFromModal', () => {
  closeModal(ID);
  // The id is read after the window has closed, so closing must leave the draft filled.
  return deleteMemoItem(draft.get().id);
});

/** The event begins with the stored memo, and this window closes: what was typed here is saved first. */
async function planFromMemo(id: string): Promise<void> {
  // Saving gives back no result, so the window tells: if it is still open, the save was refused or
  // failed, and the event would begin with the old text. An unchanged draft goes straight on.
  if (draft.isDirty()) {
    await saveMemoDetailFromModal();
    if (isModalOpen(ID)) return;
  }
  convertMemoToEvent(id);
}

/**
 * The id is noted before the picture is read and compared afterwards, so a slow file does not land
 * in another memo. Received notes are refused here too, because the paper takes paste and drop
 * even when the toolbar is hidden.
 */
async function attach(files: readonly File[], from?: 'paste' | 'drop'): Promise<void> {
  const { id } = draft.get();
  const file = firstPicture(files);
  const [picture] = file ? await readPictures([file]) : [];
  // Meanwhile another one may have been opened.
  if (!picture || id !== draft.get().id || isReceived(findRow('cal_memos', id))) return;
  // Replaces the whole value: the new picture takes the place of those the draft held. The row
  // stays as it is until saving.
  draft.set({ image_data: picture });
  sayAttached(from);
}

/**
 * Removing writes the remaining pictures back to the draft, and the stored memo changes on saving.
 * In a received note the remove button is missing, while copying stays possible.
 */
function PictureBar({ sources, isFixed }: { sources: readonly string[]; isFixed: boolean }) {
  const remove = (source: string) =>
    draft.set({ image_data: serializeEventImages(sources.filter((each) => each !== source)) });
  return (
    <div id="memo-modal-img-preview">
      {sources.map((source) => (
        <div key={source} class="memo-attachment">
          <Picture source={source} title="포스트잇 첨부 이미지" />
          <span class="hint">
            <Icon emoji="📷" /> 첨부 이미지 (클릭: 확대 / 우클릭: 복사)
          </span>
          <Spacer />
          <SmallButton onClick={(event) => copyImageDataToClipboard(source, event)}>📋 복사</SmallButton>
          {!isFixed && (
            <SmallButton variant="danger" onClick={() => remove(source)}>
              🗑️ 제거
            </SmallButton>
          )}
        </div>
      ))}
    </div>
  );
}

function Detail() {
  const { id, color, image_data } = useObservable(draft);
  const { areaProps } = usePictureIntake(attach);
  // May be undefined if the row was destroyed while the window is open. The draft still fills the
  // form then, and the delete button disappears.
  const memo = findRow('cal_memos', id);
  const height = numberSetting(TEXT_HEIGHT.key, TEXT_HEIGHT.field, 0);
  // The draft holds the pictures as one serialized value, which is unpacked here into a list of
  // sources.
  const sources = getEventImages({ image_data });
  const isFixed = isReceived(memo);
  // Deleting is offered only for a memo that does not lie in the user's archive already. Saving is
  // left out for a received note, but planning an event from it is possible.
  const footer = (
    <>
      {memo && !canCurrentUserSeeArchivedMemo(memo) && (
        <Button id="btn-memo-modal-delete" variant="danger" onClick={() => deleteMemoFromModal()}>
          🗑️ 삭제
        </Button>
      )}
      <Button id="btn-memo-to-event" onClick={() => planFromMemo(id)}>
        📅 일정으로 등록
      </Button>
      <Spacer />
      <CloseButton />
      {!isFixed && (
        <Button id="btn-memo-modal-save" variant="primary" onClick={() => saveMemoDetailFromModal()}>
          💾 내용 저장
        </Button>
      )}
    </>
  );
  return (
    <ModalContent
      title="📌 포스트잇 메모 상세 보기"
      subtitle={
        <span id="memo-modal-meta">
          작성자: {memo?.owner_name || '관리자'} · 등록일시: {formatDateTimeKR(memo?.created_at)}
        </span>
      }
      footer={footer}
    >
      {!isFixed && (
        <Toolbar>
          <Select {...draft.bind('scope')} id="memo-modal-scope" aria-label="보드" options={SCOPES} />
          <Checkbox id="memo-modal-done" {...draft.bind('is_done')}>
            완료됨
          </Checkbox>
          <Checkbox id="memo-modal-pinned" {...draft.bind('is_pinned')}>
            상단고정
          </Checkbox>
          <Spacer />
          <Button
            id="btn-memo-modal-color"
            variant="ghost"
            onClick={() => draft.set({ color: nextColor(color) })}
          >
            🎨 색상변경
          </Button>
          <FileButton id="btn-memo-modal-img" variant="ghost" accept="image/*" onFiles={attach}>
            📷 이미지 첨부
          </FileButton>
        </Toolbar>
      )}
      <div
        class="memo-paper"
        style={{
          background: normalizePostitColor(color),
          '--text-height': height ? `${height}px` : undefined,
        }}
        {...areaProps}
        onPointerUp={({ currentTarget }) => {
          // The listener sits on the paper around the field, so the textarea has to be looked up.
          // Without an inline height it was not resized, and a plain click stores nothing. A drag
          // to 90 pixels is not kept, one to 200 is.
          const text = currentTarget.querySelector('textarea')!;
          if (text.style.height && text.offsetHeight >= TEXT_HEIGHT.least)
            keepSetting(TEXT_HEIGHT.key, TEXT_HEIGHT.field, text.offsetHeight);
        }}
      >
        <TextArea
          {...draft.bind('content')}
          id="memo-modal-content"
          readOnly={isFixed}
          aria-label="내용"
          placeholder="포스트잇 내용을 입력하세요..."
          autofocus={!isFixed}
        />
      </div>
      {sources.length > 0 && <PictureBar sources={sources} isFixed={isFixed} />}
    </ModalContent>
  );
}

/**
 * The function itself is passed, not its result, so the window can ask for unsaved changes at the
 * moment it matters.
 */
export const MemoDetailModal = () => (
  <Modal id={ID} class="memo-popup-card" width="620px" hasChanges={draft.isDirty}>
    <Detail />
  </Modal>
);
