/** Who sees and may change an event, on which days it falls, and in which order a day lists its events. */
import { command } from '../core/command';
import { perEvent } from '../core/event-views';
import { getEventQuoteData } from '../core/quote-data';
import { hasFinancePermission, hasOfficeRights } from '../core/rights';
import { findRow } from '../core/rows';
import { state } from '../core/state';
import { showToast } from '../core/toast';
import type { CalendarEvent, WorkspaceUser } from '../core/types';
import { addDays, daysBetween, parseDay } from '../core/values/dates';
import { isLedgerDocument, marksGiroBill } from './rules/classify';

type Owned = Pick<CalendarEvent, 'owner_id' | 'owner_name'>;

/** The name decides only where the id leads to nobody: a namesake's rows are the namesake's. */
export const isOwner = (row: Owned, user: WorkspaceUser | null) =>
  user !== null &&
  (row.owner_id === user.id || (row.owner_name === user.name && !findRow('cal_users', row.owner_id)));

export const isOwnedByMe = (row: Owned) => isOwner(row, state.currentUser);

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

const isVisible = (event: CalendarEvent | null | undefined) =>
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
const RECEIPTS = new RegExp(
  `\\n*${RECEIPT_HEADING.replace(/[[\]]/g, '\\$&')}(?:\\n(?:•| {2}\\d+\\)).*)*`,
  'gu',
);

/** A memo as it may leave the office: no customer reads what the firm has paid. */
export const memoWithoutCosts = (memo: string | null | undefined) =>
  memo?.includes(RECEIPT_HEADING) ? memo.replace(RECEIPTS, '').trim() : (memo ?? '');

/** A job and a bill stand on everybody's calendar, but what they cost is for those with the finance right. */
export function readableMemo(event: CalendarEvent, hasFinance: () => boolean = hasFinancePermission): string {
  const memo = event.description ?? '';
  if (!memo || hasFinance()) return memo;
  return memoWithoutCosts(marksGiroBill(event) ? memo.replace(/\d[\d,]*원/g, '***원') : memo);
}

/** The memo after an edit of what `readableMemo` showed, with all that the editor wasn't shown. */
export function editedMemo(event: CalendarEvent, edited: string): string | undefined {
  if (edited === readableMemo(event)) return event.description;
  const receipts = hasFinancePermission() ? [] : (event.description?.match(RECEIPTS) ?? []);
  return [edited, ...receipts]
    .map((part) => part.trim())
    .filter(Boolean)
    .join('\n\n');
}

/** The guard of whatever creates or saves an event; it tells a viewer why not. */
export function mayWriteInScope(scope: string | undefined): boolean {
  if (scope !== 'shared' || state.currentUser?.role !== 'viewer') return true;
  showToast(
    '뷰어(Viewer) 권한은 공용 일정을 등록하거나 수정할 수 없습니다. 개인 일정으로 등록해 주세요.',
    'error',
  );
  return false;
}

/** Whether the user may change that event, or create a shared one; if not, it says why. */
export function mayStore(stored: CalendarEvent | undefined): boolean {
  if (!stored) return mayWriteInScope('shared');
  if (canEditEvent(stored)) return true;
  showToast('이 일정을 수정할 권한이 없습니다.', 'error');
  return false;
}

export const isRecurring = (event: CalendarEvent) =>
  Boolean(event.recurrence_type) && event.recurrence_type !== 'none';

const weekdays = new Map<string, number>();
/** Asked for every weekly event on every day that is drawn. */
function weekdayOf(ymd: string): number {
  const known = weekdays.get(ymd);
  if (known !== undefined) return known;
  const weekday = parseDay(ymd).getDay();
  weekdays.set(ymd, weekday);
  return weekday;
}

function recursOn(event: CalendarEvent, date: string): boolean {
  const start = event.start_date;
  switch (event.recurrence_type) {
    case 'daily':
      return true;
    case 'weekly': {
      const weekday = weekdayOf(date);
      const days = event.recurrence_days;
      return days?.length ? days.some((day) => Number(day) === weekday) : weekday === weekdayOf(start);
    }
    case 'monthly':
      return date.slice(8) === start.slice(8);
    case 'yearly':
      return date.slice(5) === start.slice(5);
    default:
      return false;
  }
}

/** By its dates alone, whoever may see it. */
export function fallsOn(event: CalendarEvent, date: string): boolean {
  if (!event.start_date || date < event.start_date) return false;
  if (!isRecurring(event)) {
    return date <= (event.end_date || event.start_date) && !event.excluded_dates?.includes(date);
  }
  if (event.recurrence_until && date > event.recurrence_until) return false;
  return recursOn(event, date) && !event.excluded_dates?.includes(date);
}

/** The weekdays of a weekly series whose occurrence on `from` is moved to another day. */
function weekdaysAfterMove(days: CalendarEvent['recurrence_days'], from: string, date: string) {
  const [before, after] = [weekdayOf(from), weekdayOf(date)];
  return [
    ...new Set(
      days
        ?.map(Number)
        .map((day) => (day === before ? after : day))
        .concat(after),
    ),
  ].sort();
}

/**
 * The dates of an event that begins on another day: it stays as long as it is, and a series repeats on from
 * there. `from` is the day of the occurrence that was moved.
 */
export function datesFrom(
  event: CalendarEvent,
  date: string,
  from = event.start_date,
): Partial<CalendarEvent> {
  const length = Math.max(0, daysBetween(event.start_date, event.end_date || event.start_date));
  const days = { start_date: date, end_date: addDays(date, length) };
  if (!isRecurring(event)) return days;
  const { recurrence_until: until, recurrence_days } = event;
  return {
    ...days,
    ...(until && until < date && { recurrence_until: addDays(until, daysBetween(event.start_date, date)) }),
    ...(event.recurrence_type === 'weekly' &&
      recurrence_days?.length && { recurrence_days: weekdaysAfterMove(recurrence_days, from, date) }),
  };
}

const occursOn = (event: CalendarEvent, date: string) => fallsOn(event, date) && isVisible(event);
export const doesEventOccurOnDate = command('doesEventOccurOnDate', occursOn);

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

/** By start time; an event without one counts as starting at `missing`. */
export function byStartTime(a: CalendarEvent, b: CalendarEvent, missing = '00:00'): number {
  const timeA = a.start_time || missing;
  const timeB = b.start_time || missing;
  if (timeA === timeB) return 0;
  return timeA < timeB ? -1 : 1;
}

/** Starred events first, then by time; equal ones keep their order. */
export const byDisplayOrder = (a: CalendarEvent, b: CalendarEvent): number => {
  if (Boolean(a.is_starred) !== Boolean(b.is_starred)) return a.is_starred ? -1 : 1;
  return byStartTime(a, b);
};

/** `종일`, or the two times with this between them. */
export const timeSpanOf = (event: CalendarEvent, separator = '~') =>
  event.all_day || !event.start_time
    ? '종일'
    : [event.start_time, event.end_time].filter(Boolean).join(separator);

/** By these an event is found although its title doesn't hold them. They tell who owes money. */
const PAYMENT_WORDS: Record<string, string> = {
  unpaid: '미수금 입금대기',
  billed: '미수금 입금대기',
  paid: '수금완료',
};
const BILL_WORDS = '지로 공과금 세금 통행료 범칙금';

const searchTextOf = perEvent((event) =>
  [
    event.title,
    event.description,
    event.owner_name,
    event.category,
    event.client_name,
    event.location,
    event.contact_phone,
    event.payment_status === 'giro' && BILL_WORDS,
  ]
    .join(' ')
    .toLowerCase(),
);

/** `query` is already trimmed and in lower case; an empty one matches everything. */
export const matchEventSearchQuery = (event: CalendarEvent, query: string) =>
  !query ||
  searchTextOf(event).includes(query) ||
  (Boolean(PAYMENT_WORDS[event.payment_status ?? '']?.includes(query)) && hasFinancePermission());

export const WEEKDAYS = ['일', '월', '화', '수', '목', '금', '토'] as const;

export const getRecurrenceLabel = command('getRecurrenceLabel', (event: CalendarEvent): string => {
  switch (event.recurrence_type) {
    case 'daily':
      return '매일 반복';
    case 'weekly': {
      const days = event.recurrence_days?.map((day) => WEEKDAYS[Number(day)]);
      return days?.length ? `매주 (${days.join(',')})` : '매주 반복';
    }
    case 'monthly':
      return '매월 반복';
    case 'yearly':
      return '매년 반복';
    default:
      return '단일';
  }
});

/**
 * The events shown on a day under the present filter and search text: of those known to lie on it, and of
 * those that may.
 */
export function shownOn(
  date: string,
  ofThisDay: readonly CalendarEvent[],
  others: readonly CalendarEvent[],
): CalendarEvent[] {
  const query = state.searchQuery.trim().toLowerCase();
  const scope = state.scopeFilter;
  const passes = (event: CalendarEvent) =>
    (scope === 'all' || event.scope === scope) &&
    !isKeptOffCalendar(event) &&
    matchEventSearchQuery(event, query);
  return [
    ...ofThisDay.filter(
      (event) => isVisible(event) && !event.excluded_dates?.includes(date) && passes(event),
    ),
    ...others.filter((event) => occursOn(event, date) && passes(event)),
  ];
}

/** A missing list means half an hour; an empty one means no alert. */
export const alertMinutesOf = ({ alert_minutes_before: minutes }: CalendarEvent): number[] =>
  Array.isArray(minutes) ? minutes.map(Number) : [30];
