/** Deleted post-its and notes, which wait here for 30 days. */
import {
  canCurrentUserSeeArchivedMemo,
  destroyArchived,
  getMemoArchiveRemainInfo,
  memoDeletedAt,
  takeOutOfArchive,
} from '../../calendar/trash/memo-archive';
import { permanentDeleteTrashItem } from '../../calendar/trash/trash';
import { command } from '../../core/command';
import { findRow } from '../../core/data/rows';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import type { Memo } from '../../core/types';
import { requireLogin } from '../../people/login-modal';
import { Badge, confirmAction, EmptyState, SmallButton } from '../../ui';
import { Pictures } from '../members/picture';
import { openMemoDetailModal } from './detail-modal';
import { normalizePostitColor } from './postits';

/**
 * The keys also decide what the archive lists: a deleted memo whose scope is missing here, such as
 * 'chat', is left out of the list, the count and the emptying.
 */
const SCOPES: Record<string, { tag: string; board: string }> = {
  work: { tag: '공용', board: '공용 포스트잇' },
  personal: { tag: '개인', board: '개인 포스트잇' },
  dm: { tag: '쪽지', board: '쪽지함' },
};

/** The newest deletion first. Settings lie in the same table, and in the calendar's trash. */
export const archivedMemos = () =>
  state.memos
    .filter((memo) => memo.scope in SCOPES && canCurrentUserSeeArchivedMemo(memo))
    .sort((a, b) => memoDeletedAt(b) - memoDeletedAt(a));

/**
 * An id without a row is passed over silently. The row is looked up before the wait, because its
 * scope names the board in the message afterwards.
 */
const restoreMemoFromArchive = command('restoreMemoFromArchive', async (id: string) => {
  const memo = findRow('cal_memos', id);
  if (!memo) return;
  // The login comes first and ends the condition when it is refused, so nothing is taken out. A
  // failed restore ends here without the success message.
  if (!requireLogin() || (await takeOutOfArchive(id)) === 'failed') return;
  showToast(
    `♻️ ${memo.scope === 'dm' ? '쪽지가' : '포스트잇이'} [${(SCOPES[memo.scope] ?? SCOPES['work']!).board}] 보드로 복구되었습니다!`,
    'success',
  );
});

/**
 * Destroys what the archive lists for the current user, after a login and a confirmation. An empty
 * archive is answered before either of them is asked for.
 */
const emptyMemoArchiveNow = command('emptyMemoArchiveNow', async () => {
  const count = archivedMemos().length;
  if (!count) return showToast('임시보관함이 이미 비어 있습니다.');
  if (!requireLogin()) return;
  const text = `임시보관함에 있는 포스트잇 ${count}장을 지금 즉시 영구 삭제하시겠습니까?\n(영구 삭제 후에는 복구할 수 없습니다.)`;
  if (!(await confirmAction({ text, danger: true }))) return;
  // The list is read again, as it may have changed while the question stood open. If five were
  // counted and one was restored meanwhile, four are destroyed and the message says four.
  const ids = archivedMemos().map(({ id }) => id);
  if ((await destroyArchived(ids)) === 'failed') return;
  showToast(`🧹 포스트잇 임시보관함(${ids.length}장)을 비웠습니다.`);
});

function ArchivedCard({ memo, index }: { memo: Memo; index: number }) {
  // At one remaining day or less the badge takes the danger tone. The footer leaves out the first
  // five characters of the deletion date to save room.
  const { badgeText, remainDays, delDateStr } = getMemoArchiveRemainInfo(memo);
  return (
    <article
      class="postit archived"
      data-id={memo.id}
      style={{ background: normalizePostitColor(memo.color, index) }}
    >
      <header>
        <span>
          {SCOPES[memo.scope]?.tag} · {memo.owner_name || '관리자'}
        </span>
        <Badge tone={remainDays <= 1 && 'danger'}>{badgeText}</Badge>
      </header>
      <p class="postit-text" onClick={() => openMemoDetailModal(memo.id)}>
        {memo.content || '(내용 없음)'}
      </p>
      <Pictures memo={memo} title="보관 이미지" class="postit-picture" />
      <footer>
        <span class="postit-meta">삭제 {delDateStr.slice(5)}</span>
        <button onClick={() => restoreMemoFromArchive(memo.id)}>복구</button>
        <button
          // The second half of a double click would land on the card that has moved up.
          onClick={({ detail }) => void (detail < 2 && permanentDeleteTrashItem('memo', memo.id))}
        >
          영구삭제
        </button>
      </footer>
    </article>
  );
}

/**
 * Subscribes to nothing itself: it reads the memos while rendering and relies on the board around
 * it being drawn again when they change.
 */
export function Archive() {
  const memos = archivedMemos();
  if (!memos.length) {
    return (
      <EmptyState>
        임시보관함이 비어 있습니다.
        <p class="hint">
          삭제한 메모·쪽지는 <b>30일간 보관</b> 후 자동 정리됩니다.
        </p>
      </EmptyState>
    );
  }
  // The position in the list goes to the card as its index, which normalizePostitColor receives
  // along with the stored color.
  return (
    <>
      <div class="board-bar">
        <span class="hint">삭제 후 30일 보관</span>
        <span class="spacer" />
        <SmallButton variant="danger" onClick={() => emptyMemoArchiveNow()}>
          비우기
        </SmallButton>
      </div>
      {memos.map((memo, index) => (
        <ArchivedCard key={memo.id} memo={memo} index={index} />
      ))}
    </>
  );
}
