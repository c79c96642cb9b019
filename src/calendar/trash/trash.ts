/*
 * Decides what the present user finds in the trash, and restores it or deletes it for good. Both
 * kinds come from trashItems, derived per viewer from deleted events and archived memos, and the
 * commands look ids up there again before they act, as a list on screen may be out of date.
 * Restoring passes through the questions about rights and months; final deletion asks for the
 * finance right where a price is involved, and for a confirmation. Emptying takes only what may go
 * in bulk and then says what was kept and why.
 */
import { DELETED_CARD_SCOPE, restoreClientCard } from '../../books/party/deleted-cards';
import { SUPPLIER_MEMO_SCOPE } from '../../books/profile';
import { readable } from '../../books/readable';
import { carriesMoney } from '../../books/rules/classify';
import { noteOnRepeatedBill } from '../../books/rules/repeats';
import { isTaxedApart } from '../../books/rules/tax-periods';
import { canEditEvent, viewerKey } from '../../books/visibility';
import { command } from '../../core/command';
import { derived } from '../../core/data/derived';
import { eventsWhere } from '../../core/data/event-views';
import { findRow, removeRows } from '../../core/data/rows';
import { state } from '../../core/state';
import { recordAudit } from '../../core/sync';
import { showToast } from '../../core/toast';
import { hasFinancePermission, requireFinance } from '../../core/user/rights';
import { instant } from '../../core/values/dates';
import { confirmPresent } from '../../ui';
import { restoreEvent } from '../actions/delete-event';
import { mayRestore } from '../actions/deleted-question';
import { mayChangeMonths } from '../actions/month-question';
import { canCurrentUserSeeArchivedMemo, destroyArchived, takeOutOfArchive } from './memo-archive';

export type TrashKind = 'event' | 'memo';

/**
 * The two kinds are stored differently: events are removed as rows, memos through their archive.
 * Either way the outcome can be 'failed', which the callers test before they report success.
 */
const destroy = (kind: TrashKind, ids: readonly string[]) =>
  kind === 'event' ? removeRows('cal_events', ids) : destroyArchived(ids);

/** What was deleted by mistake is nearly always the last one. */
const deletedEvents = eventsWhere((event) => Boolean(event.is_deleted) && canEditEvent(event), {
  key: viewerKey,
  // The latest change comes first. The merge in the trash modal counts on this order.
  compare: (a, b) => instant(b.updated_at) - instant(a.updated_at),
});

/** The deleted rows that the present user may bring back. */
export const trashItems = derived(
  [deletedEvents, 'cal_memos'],
  () => ({
    event: deletedEvents(),
    memo: state.memos.filter((memo) => canCurrentUserSeeArchivedMemo(memo)),
  }),
  viewerKey,
);

export const trashCount = () => trashItems().event.length + trashItems().memo.length;

const idsInTrash = (kind: TrashKind) => trashItems()[kind].map(({ id }) => id);

/**
 * A client card goes back by a way of its own, while other memos are taken out of the archive. A
 * failed attempt ends without the success toast, and for the supplier profile without the audit
 * entry too.
 */
async function restoreMemo(id: string): Promise<void> {
  const memo = findRow('cal_memos', id);
  if (memo?.scope === DELETED_CARD_SCOPE) {
    if ((await restoreClientCard(memo)) !== 'failed')
      showToast(`♻️ [${memo.title}] 거래처 카드가 복구되었습니다!`, 'success');
    return;
  }
  if ((await takeOutOfArchive(id)) === 'failed') return;
  if (memo?.scope === SUPPLIER_MEMO_SCOPE)
    void recordAudit('RESTORE', 'system', 'profile', '초기화한 업체정보·로고·도장 복구');
  showToast('♻️ 포스트잇 메모가 복구되었습니다!', 'success');
}

export const restoreTrashItem = command('restoreTrashItem', async (kind: TrashKind, id: string) => {
  if (kind === 'event') {
    const event = trashItems().event.find((event) => event.id === id);
    // An id that is no longer in this user's trash is dropped silently. mayRestore gets a callback
    // that runs the whole command again, so the event is looked up afresh then.
    if (!event || !mayRestore(event, () => restoreTrashItem(kind, id))) return;
    // No state before, because a deleted event counts for nothing in its month; bringing it back
    // is judged like an addition.
    const change = { before: undefined, after: { ...event, is_deleted: false } };
    // The order matters: the row is restored only once the question about its month has been
    // answered with yes.
    if (!(await mayChangeMonths([change])) || (await restoreEvent(id)) === 'failed') return;
    // Its quote may have been booked anew meanwhile.
    const note = noteOnRepeatedBill(findRow('cal_events', id) ?? event);
    // A note about a repeated bill turns the toast from success into a warning.
    showToast(`♻️ '${readable(event).title}' 일정이 복구되었습니다!${note}`, note ? 'warn' : 'success');
  } else if (idsInTrash('memo').includes(id)) await restoreMemo(id);
});

const PRICED = '금액이 있는 일정 영구 삭제';

/** What the present user may delete for good: a job with a price takes the finance right. */
function deletableIds(kind: TrashKind): string[] {
  // Memos carry no price, so whoever sees them in the trash may delete them.
  if (kind === 'memo' || hasFinancePermission()) return idsInTrash(kind);
  return trashItems().event.flatMap((event) => (carriesMoney(event) ? [] : event.id));
}

/** With its invoice, a quarter that was declared would lose what it showed. */
const idsToEmpty = (kind: TrashKind) =>
  deletableIds(kind).filter((id) => kind === 'memo' || !isTaxedApart(findRow('cal_events', id)!));

/** Without a subject nothing is left in the trash: a colleague may have brought it back. */
const mayDestroy = (subject: () => string) =>
  confirmPresent(() => subject() && `${subject()} 영구 삭제할까요?\n다시 되살릴 수 없습니다.`, {
    confirmLabel: '영구 삭제',
    danger: true,
  });

export const permanentDeleteTrashItem = command(
  'permanentDeleteTrashItem',
  async (kind: TrashKind, id: string): Promise<void> => {
    // The row may have been restored or removed since the list was drawn.
    if (!idsInTrash(kind).includes(id)) return;
    const isAllowed = deletableIds(kind).includes(id);
    // Without the right, requireFinance is given a callback that starts this command over, with
    // all its checks.
    if (!isAllowed && !requireFinance(PRICED, () => permanentDeleteTrashItem(kind, id))) return;
    // A function rather than a text, so that each call reads the trash as it is then. It gives an
    // empty text once the item is gone.
    const subject = () => {
      const { event, memo } = trashItems();
      const job = event.find((event) => event.id === id);
      const card = memo.find((memo) => memo.id === id);
      const note =
        job && isTaxedApart(job) ? '세금계산서를 발행했던 매출이라 부가세 금액에서도 빠집니다.\n' : '';
      return job ? `${note}'${readable(job).title}' 일정을` : card ? `[${card.title}] 거래처 카드를` : '';
    };
    // Events and client cards are confirmed first; other memos go at once.
    const isPostit = kind === 'memo' && findRow('cal_memos', id)?.scope !== DELETED_CARD_SCOPE;
    if (!isPostit && !(await mayDestroy(subject))) return;
    if ((await destroy(kind, [id])) !== 'failed') showToast('영구 삭제되었습니다.');
  },
);

export const emptyAllTrash = command('emptyAllTrash', async (): Promise<void> => {
  if (!trashCount()) return showToast('비울 항목이 없습니다.');
  const kinds: TrashKind[] = ['event', 'memo'];
  const subject = () => {
    // The memo count includes the client cards, which are told separately. With 2 events and 3
    // memos, one of them a card, the question names 2 events, 1 card and 2 memos. A count of zero
    // drops out of the sentence.
    const [events, memos] = kinds.map((kind) => idsToEmpty(kind).length);
    const cards = trashItems().memo.filter(({ scope }) => scope === DELETED_CARD_SCOPE).length;
    const counts = [
      events && `일정 ${events}건`,
      cards && `거래처 카드 ${cards}장`,
      memos! > cards && `포스트잇 ${memos! - cards}장`,
    ];
    const told = counts.filter(Boolean).join('과 ');
    return told && `휴지통에 있는 ${told}을`;
  };
  // When nothing in the trash may go in bulk there is nothing to ask, and the command runs on to
  // the message about what was kept.
  if (subject() && !(await mayDestroy(subject))) return;
  // The ids are worked out again after the answer, so an item restored while the question was open
  // is not destroyed.
  const outcomes = await Promise.all(kinds.map((kind) => destroy(kind, idsToEmpty(kind))));
  if (outcomes.includes('failed')) return;
  // Memos are never held back from an emptying, so only events can be left over.
  const kept = trashItems().event.length;
  if (!kept) return showToast('🧹 휴지통을 모두 비웠습니다.');
  // With the finance right a price holds nothing back, so what remains are the sales that
  // idsToEmpty leaves out for their invoice. Those can still be deleted one at a time.
  if (hasFinancePermission())
    return showToast(
      `세금계산서를 발행했던 매출 ${kept}건은 부가세 금액에 들어 있어 남겨 두었습니다. 필요하면 하나씩 영구 삭제해 주세요.`,
      'info',
    );
  showToast(
    `금액이 있는 일정 ${kept}건은 매출·견적 권한이 있어야 영구 삭제할 수 있어 남겨 두었습니다.`,
    'info',
  );
});
