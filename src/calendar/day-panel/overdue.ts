/** One-off jobs of the last weeks that nobody has marked done. */

import { readable } from '../../books/readable';
import { datesFrom, isRecurring } from '../../books/recurrence';
import { sumOf } from '../../books/rules/amounts';
import { isBookEntry, isGiroBillEvent, isPaidPurchase } from '../../books/rules/classify';
import { getEventLedgerNums } from '../../books/rules/event-figures';
import { canEditEvent, canViewEvent, isWork, viewerKey } from '../../books/visibility';
import { command } from '../../core/command';
import { holds } from '../../core/desk';
import { eventsWhere } from '../../core/event-views';
import { observable } from '../../core/observable';
import { hasFinancePermission } from '../../core/rights';
import { changeRows, findRow } from '../../core/rows';
import { sameValue } from '../../core/sync/merge/values';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { addDays, daysBetween, monthOf, today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { moveEventToDate } from '../actions/move-event';
import { showDay } from '../views';

const LOOK_BACK_DAYS = 45;

/** Set once a day, not for every event. */
let period = { from: '', today: '' };

function keyOfView(): string {
  const day = today();
  if (day !== period.today) period = { from: addDays(day, -LOOK_BACK_DAYS), today: day };
  return day + viewerKey();
}

const isOverdue = (event: CalendarEvent) =>
  !event.is_done &&
  (event.end_date ?? '') >= period.from &&
  event.end_date! < period.today &&
  !isRecurring(event) &&
  canViewEvent(event) &&
  isWork(event) &&
  !isPaidPurchase(event);

export const getOverdueIncompleteEvents = command(
  'getOverdueIncompleteEvents',
  eventsWhere(isOverdue, { key: keyOfView }),
);

/** A bill stays on its due date: carried over, it would no longer count as overdue. */
const sayBillsStay = () =>
  showToast('지로 고지서의 납부기한은 이월되지 않습니다. 납부 후 [✅완료]를 눌러 주세요.', 'warn');

const LONG_JOB_DAYS = 7;
/** It has been worked on: it goes on today instead of beginning anew, and its sale stays in its month. */
const isLongJob = ({ start_date, end_date }: CalendarEvent) =>
  daysBetween(start_date, end_date || start_date) + 1 >= LONG_JOB_DAYS;

const carriedTo = (event: CalendarEvent, day: string): Partial<CalendarEvent> =>
  isLongJob(event) ? { end_date: day } : datesFrom(event, day);

export const carryOverEventToToday = command('carryOverEventToToday', async (id: string) => {
  const event = findRow('cal_events', id);
  if (isGiroBillEvent(event)) return sayBillsStay();
  if (event && isLongJob(event) && canEditEvent(event)) {
    const saving = changeRows('cal_events', id, carriedTo(event, today()), { audit: event.title });
    if ((await saving) === 'failed') return;
    showDay(today());
    return showToast(`📅 '${readable(event).title}' 일정을 오늘까지 늘렸습니다!`, 'success');
  }
  if (!(await moveEventToDate(id, today()))) return;
  // Another month may be on the screen.
  showDay(today());
  showToast('📅 미완료 일정을 오늘 날짜로 이월했습니다!', 'success');
  sayMovedSales([event!], today());
});

const NOT_WORK = ['휴가', '회의'];
/** The sale was reported to the tax office in its own month, also when the work is late. */
const REPORTED = ['issued', 'card', 'cash_receipt'];

/** VAT is declared by half-years: what leaves its own is missing in that return. */
const taxTermOf = (day: string) => day.slice(0, 4) + (day.slice(5, 7) > '06' ? '-2' : '-1');
const leavesTaxTerm = (event: CalendarEvent) =>
  !isLongJob(event) && taxTermOf(event.start_date) !== taxTermOf(today());

/** Why an overdue event isn't open work, whose day may change with all others. */
function reasonToStay(event: CalendarEvent): string | undefined {
  if (!canEditEvent(event)) return '수정 권한 없음';
  if (isGiroBillEvent(event)) return '지로 고지서';
  if (NOT_WORK.some((name) => event.category === name || event.title.startsWith(`[${name}]`)))
    return '휴가·회의';
  if (isBookEntry(event)) return '장부 전표';
  const { status, revenue, expense } = getEventLedgerNums(event);
  if (status === 'paid' || REPORTED.includes(event.tax_invoice_status ?? '')) return '수금·세금계산서 처리됨';
  return (revenue || expense) && leavesTaxTerm(event) ? '지난 부가세 기간의 매출·매입' : undefined;
}

/** The month in which a sale counts may be closed already, and its tax return sent. */
function sayMovedSales(moved: readonly CalendarEvent[], day: string): void {
  const ofOtherMonths = moved.filter(
    (event) => !isLongJob(event) && monthOf(event.start_date) !== monthOf(day),
  );
  const sum = sumOf(ofOtherMonths, (event) => getEventLedgerNums(event).revenue);
  if (sum > 0 && hasFinancePermission())
    showToast(`💰 옮긴 일정의 매출 ${formatWon(sum)}도 이번 달 매출이 됩니다.`, 'info');
}

interface Carried {
  day: string;
  /** By event: what the move has replaced, and with what. */
  dates: ReadonlyMap<string, Record<'before' | 'after', Partial<CalendarEvent>>>;
}

/** The last move of all overdue jobs, as long as it can be taken back. */
export const lastCarryOver = observable<Carried | undefined>(undefined);
holds([lastCarryOver.keep]);

const pick = (event: CalendarEvent, fields: Partial<CalendarEvent>) =>
  Object.fromEntries(Object.keys(fields).map((key) => [key, event[key as keyof CalendarEvent]]));

export const carryOverAllOverdueToToday = command('carryOverAllOverdueToToday', async () => {
  const day = today();
  const staying = new Map<string, number>();
  const moved = getOverdueIncompleteEvents().filter((event) => {
    const reason = reasonToStay(event);
    if (reason) staying.set(reason, (staying.get(reason) ?? 0) + 1);
    return !reason;
  });
  const dates = new Map(
    moved.map((event) => {
      const after = carriedTo(event, day);
      return [event.id, { before: pick(event, after), after }];
    }),
  );
  const outcomes = await Promise.all(
    moved.map(({ id, title }) => changeRows('cal_events', id, dates.get(id)!.after, { audit: title })),
  );
  const count = outcomes.filter((outcome) => outcome !== 'failed').length;
  if (count) {
    lastCarryOver.set({ day, dates });
    showToast(`📅 미완료 일정 ${count}건을 모두 오늘(${day})로 이월했습니다!`, 'success');
    sayMovedSales(moved, day);
  }
  if (staying.size) {
    const reasons = Array.from(staying, ([reason, count]) => `${reason} ${count}건`).join(', ');
    showToast(`그대로 둔 일정: ${reasons}`, 'info');
  }
});

/** Puts the jobs back on their days, except those that somebody has moved since. */
export const undoCarryOver = command('undoCarryOver', async () => {
  const { dates = new Map() } = lastCarryOver.get() ?? {};
  lastCarryOver.set(undefined);
  const back = Array.from(dates.keys(), (id) => findRow('cal_events', id)).filter(
    (event) =>
      event &&
      canEditEvent(event) &&
      sameValue(pick(event, dates.get(event.id)!.after), dates.get(event.id)!.after),
  ) as CalendarEvent[];
  const outcomes = await Promise.all(
    back.map(({ id, title }) => changeRows('cal_events', id, dates.get(id)!.before, { audit: title })),
  );
  const count = outcomes.filter((outcome) => outcome !== 'failed').length;
  showToast(`↩️ 이월한 일정 ${count}건을 원래 날짜로 되돌렸습니다.`, 'success');
});
