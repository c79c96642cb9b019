/** Who sees and may change an event, what of its memo is for whom, and what stays off the calendar. */
import { command } from '../core/command';
import { perEvent } from '../core/data/event-views';
import { getEventQuoteData } from '../core/data/quote-data';
import { findRow } from '../core/data/rows';
import { refuse } from '../core/refuse';
import { WELCOME } from '../core/seed';
import { state } from '../core/state';
import type { CalendarEvent, WorkspaceUser } from '../core/types';
import { hasFinancePermission, hasOfficeRights } from '../core/user/rights';
import { today } from '../core/values/dates';
import { isValidUuidStr } from '../core/values/ids';
import { fallsOn } from './recurrence';
import { isDelivery, isLedgerDocument, isPaidPurchase } from './rules/classify';

type Owned = Pick<CalendarEvent, 'owner_id' | 'owner_name'>;

/** Of a member who has left the id stays, so that whoever has the name now is somebody else. */
const isMembersId = (id: string | null | undefined) => isValidUuidStr(id) || findRow('cal_users', id);

/** The name decides only for rows without a member's id. */
export const isOwner = (row: Owned, user: Pick<WorkspaceUser, 'id' | 'name'> | null) =>
  user !== null && (row.owner_id === user.id || (row.owner_name === user.name && !isMembersId(row.owner_id)));

export const isOwnedByMe = (row: Owned) => isOwner(row, state.currentUser);

/** The colleague who has entered a shared row, which nobody else may keep for themselves. */
export const colleagueBehind = (row: Owned): WorkspaceUser | undefined =>
  isOwnedByMe(row) ? undefined : findRow('cal_users', row.owner_id);

/** Changes whenever the user may see or edit other events than before: a key for `derived`. */
export function viewerKey(): string {
  const user = state.currentUser;
  return [user?.id, user?.name, user?.role, hasFinancePermission()].join();
}

const isDocument = perEvent(isLedgerDocument);

/** Vouchers and statements that are no jobs carry amounts in their titles and memos. */
const isWithheld = (event: CalendarEvent, hasFinance: () => boolean) =>
  Boolean(event.quote_data) && isDocument(event) && !hasFinance();

/** Whether the event is everybody's or the user's own, whatever it says about money. */
export const isOpenTo = (event: CalendarEvent, user: WorkspaceUser | null) =>
  event.scope === 'shared' || user?.role === 'admin' || isOwner(event, user);

/** What any member may see, such as the recipient of a mail. */
export function canUserViewEvent(
  event: CalendarEvent | null | undefined,
  user: WorkspaceUser | null,
  hasFinance = () => user !== null && hasOfficeRights(user),
): boolean {
  if (!event || event.is_deleted || isWithheld(event, hasFinance)) return false;
  return isOpenTo(event, user);
}

/** `canViewEvent` without its wrappers, for lists. */
export const isVisible = (event: CalendarEvent | null | undefined) =>
  canUserViewEvent(event, state.currentUser, hasFinancePermission);
export const canViewEvent = command('canViewEvent', isVisible);

export const canEditEvent = command('canEditEvent', (event: CalendarEvent): boolean => {
  const role = state.currentUser?.role;
  if (!role || isWithheld(event, hasFinancePermission)) return false;
  if (role === 'admin') return true;
  return event.scope === 'shared' ? role === 'staff' || role === 'manager' : isOwnedByMe(event);
});

/** Above what a supplier's receipt says, in the memo of the job that it was bought for. */
export const RECEIPT_HEADING = '[📸 거래명세표·영수증 매입 내역]';
/** Above what the ledger says of a sale that was read from a paper: its payment, its account. */
export const SALE_HEADING = '[💰 출고·매출전표 내역]';
const HEADINGS = [RECEIPT_HEADING, SALE_HEADING].map((text) => text.replace(/[[\]]/g, '\\$&')).join('|');
const RECEIPTS = new RegExp(`\\n*(?:${HEADINGS})(?:\\n(?:•| {2}\\d+\\)).*)*`, 'gu');

export const costsIn = (memo: string | null | undefined): readonly string[] =>
  memo && [RECEIPT_HEADING, SALE_HEADING].some((heading) => memo.includes(heading))
    ? (memo.match(RECEIPTS) ?? [])
    : [];

/** A memo as it may leave the office: no customer reads what the firm has paid, or notes about his payments. */
export const memoWithoutCosts = (memo: string | null | undefined) =>
  costsIn(memo).length ? memo!.replace(RECEIPTS, '').trim() : (memo ?? '');

/** The guard of whatever creates or saves an event; it tells a viewer why not. */
export function mayWriteInScope(scope: string | undefined): boolean {
  if (scope !== 'shared' || state.currentUser?.role !== 'viewer') return true;
  return refuse(
    '뷰어(Viewer) 권한은 공용 일정을 등록하거나 수정할 수 없습니다. 개인 일정으로 등록해 주세요.',
    'error',
  );
}

/** Whether the user may change that event, or create a shared one; if not, it says why. */
export function mayStore(stored: CalendarEvent | undefined): boolean {
  if (!stored) return mayWriteInScope('shared');
  if (canEditEvent(stored)) return true;
  return refuse('이 일정을 수정할 권한이 없습니다.', 'error');
}

export const doesEventOccurOnDate = command(
  'doesEventOccurOnDate',
  (event: CalendarEvent, date: string) => fallsOn(event, date) && isVisible(event),
);

/** Stands on the calendar, and is more than a new firm's welcome. */
export const isWork = (event: CalendarEvent) => event.title !== WELCOME && !isKeptOffCalendar(event);

/** What there is to do, or was done, on its day. Purchases and payments are only recorded there. */
export const isDaysWork = (event: CalendarEvent): boolean =>
  isWork(event) && !(event.is_done && isLedgerDocument(event)) && !isPaidPurchase(event);

/** Sales are stored as done. One that is put off to a later day is still to be delivered then. */
export const isPutOff = (event: CalendarEvent | undefined, date: string): boolean =>
  event !== undefined && event.start_date !== date && date > today() && isDelivery(event);

/** Saved quotes, and statements and bills that their owner keeps off the calendar, are events too. */
export function isKeptOffCalendar(event: CalendarEvent): boolean {
  if (event.payment_status === 'quote_draft') return true;
  if (!event.quote_data) return false;
  const quote = getEventQuoteData(event);
  if (quote.isSavedQuoteVault) return true;
  if (quote.showOnCalendar !== false) return false;
  return Boolean(
    event.payment_status === 'giro' ||
      quote.isGiroBill ||
      quote.isSalesStatement ||
      quote.isPurchaseStatement ||
      quote.isCollectionVoucher ||
      quote.isPaymentVoucher,
  );
}
