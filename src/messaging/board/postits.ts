/** The post-its on the board, and what is done to one. */

import { isOwnedByMe, viewerKey } from '../../books/visibility';
import { putNotes } from '../../calendar/trash/put-away';
import { command } from '../../core/command';
import { derived } from '../../core/data/derived';
import { addRow, findRow } from '../../core/data/rows';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import type { Memo } from '../../core/types';
import { now } from '../../core/values/dates';
import { requireLogin } from '../../people/login-modal';
import { changeMemos } from '../members/change-memos';
import { pictureFor } from '../members/drafts';
import { newMemo } from '../members/message';
import { noteDraft, sendQuickNote } from '../notes/actions';
import { type BoardTab, openTab, quickMemos } from './state';

export const POSTIT_COLORS = [
  { color: '#fef08a', name: '노란색' },
  { color: '#fbcfe8', name: '핑크색' },
  { color: '#bbf7d0', name: '민트그린' },
  { color: '#bae6fd', name: '하늘색' },
  { color: '#e9d5ff', name: '라벤더' },
] as const;
/**
 * Keeps the order of `POSTIT_COLORS`, because a colour's place here decides both the fallback by
 * index and which colour follows which.
 */
const POSTIT_PALETTE: readonly string[] = POSTIT_COLORS.map(({ color }) => color);
export const FIRST_COLOR = POSTIT_COLORS[0].color;

/** A colour from elsewhere is only shown as one of ours; the row keeps it. */
export const normalizePostitColor = (color: string | undefined, index = 0): string =>
  color && POSTIT_PALETTE.includes(color) ? color : POSTIT_PALETTE[index % POSTIT_PALETTE.length]!;

/**
 * A missing or unknown colour has index -1, so adding 1 gives the first colour. The last one,
 * '#e9d5ff' at 4, gives 5 % 5 = 0 and so leads back to '#fef08a'.
 */
export const nextColor = (color: string | undefined): string =>
  POSTIT_PALETTE[(POSTIT_PALETTE.indexOf(color ?? '') + 1) % POSTIT_PALETTE.length]!;

/**
 * Filtering twice keeps the given order within the pinned and within the others, and leaves the
 * array that was passed in untouched.
 */
const pinnedFirst = (memos: readonly Memo[]) => [
  ...memos.filter((memo) => memo.is_pinned),
  ...memos.filter((memo) => !memo.is_pinned),
];

/**
 * The personal list depends on who is looking as well as on the rows, hence `viewerKey` beside the
 * name of the table.
 */
export const postits = derived(
  ['cal_memos'],
  () => {
    // Deleting a post-it only marks its row, so marked rows are still in `state.memos` and have to
    // be left out here.
    const present = state.memos.filter((memo) => !memo.is_deleted);
    return {
      work: pinnedFirst(present.filter(({ scope }) => scope === 'work')),
      personal: pinnedFirst(present.filter((memo) => memo.scope === 'personal' && isOwnedByMe(memo))),
    };
  },
  viewerKey,
);

async function addPostit(scope: 'work' | 'personal'): Promise<void> {
  const draft = quickMemos.of(scope);
  const { text, picture } = draft.get();
  if (!text.trim() && !picture) return showToast('메모 내용이나 이미지를 입력해 주세요.', 'warn');
  if (!requireLogin()) return;
  const isShared = scope === 'work';
  const saving = addRow(
    'cal_memos',
    newMemo({
      scope,
      title: isShared ? '업무포스트잇' : '개인포스트잇',
      content: text.trim() || '📷 첨부 이미지',
      color: state.selectedPostitColor || FIRST_COLOR,
      image_data: picture,
    }),
  );
  // The input is emptied while the row is still being saved; `text` and `picture` were read
  // before, so the new row doesn't lose them.
  draft.reset();
  if ((await saving) === 'failed') return;
  showToast(`${isShared ? '공용' : '개인'} 포스트잇이 등록되었습니다.`, 'success');
}

/**
 * Among the notes the draft also depends on the recipient, so asking again later may give another
 * draft for the same tab.
 */
export const draftOn = (tab: BoardTab) => (tab === 'dm' ? noteDraft() : quickMemos.of(tab));

/** Takes what stands in the board's input: a post-it, or a note on the tab of notes. */
export const addNewMemo = command('addNewMemo', async (): Promise<void> => {
  // The tab is settled before the wait below, so changing tabs while a picture is being read
  // doesn't send the text elsewhere.
  const tab = openTab();
  const draft = draftOn(tab);
  // Without this wait, a picture that is still being read would be missing from what is sent.
  const reading = pictureFor(draft);
  if (reading) await reading;
  // Meanwhile another member may work here, or the note have another recipient.
  if (draft !== draftOn(tab)) return;
  if (tab === 'dm') sendQuickNote();
  else await addPostit(tab === 'personal' ? 'personal' : 'work');
});

export const sayAttached = (from?: 'paste' | 'drop') =>
  showToast(
    from === 'paste' ? '📷 클립보드 캡처 이미지가 첨부되었습니다!' : '📷 사진이 포스트잇에 첨부되었습니다!',
    'success',
  );

/**
 * The next colour is worked out from the row's own, so five presses lead through the palette and
 * back to the start.
 */
export const cycleMemoColor = command('cycleMemoColor', (id: string) =>
  changeMemos(id, ({ color }) => ({ color: nextColor(color) })),
);

export const toggleMemoPin = command('toggleMemoPin', (id: string) =>
  changeMemos(id, (memo) => ({ is_pinned: !memo.is_pinned })),
);

export const toggleMemoDone = command('toggleMemoDone', (id: string) =>
  changeMemos(id, (memo) => ({ is_done: !memo.is_done })),
);

/** Into the archive, from which it can come back for 30 days. */
export const deleteMemoItem = command('deleteMemoItem', async (id: string) => {
  const memo = findRow('cal_memos', id);
  if (!memo) return;
  // A note is put away for this member only, through `putNotes`; the mark used for post-its below
  // would sit on the row that others share.
  if (memo.scope === 'dm') {
    if (!requireLogin() || (await putNotes([id], 'archive')) === 'failed') return;
    showToast('🗂️ 쪽지를 내 [임시보관함]으로 옮겼습니다. 다른 분의 쪽지함에는 그대로 있습니다.');
    return;
  }
  // The row stays in the table: `is_deleted` takes it out of `postits`, and `deleted_at` records
  // when that happened.
  const outcome = await changeMemos(id, { is_deleted: true, deleted_at: now() });
  if (outcome === 'failed') return;
  showToast('🗂️ 포스트잇이 [임시보관함]으로 이동되었습니다. (30일 보관 후 자동 삭제)');
});
