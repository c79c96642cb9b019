/** One-off jobs of the last weeks that nobody has marked done. */

import { isRecurring } from '../../books/recurrence';
import { isGiroBillEvent, isPaidPurchase } from '../../books/rules/classify';
import { carriedTo, isSettledWork } from '../../books/rules/unfinished';
import { isPromiseKept } from '../../books/titles/promised';
import { isCostNote } from '../../books/titles/spending';
import { canEditEvent, canViewEvent, isWork, viewerKey } from '../../books/visibility';
import { command } from '../../core/command';
import { eventsBy } from '../../core/data/event-views';
import { findRow } from '../../core/data/rows';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { addDays, today } from '../../core/values/dates';
import { sayExtended } from '../actions/move-event';
import { lastStep, takeBackStep, takeStep } from '../actions/taken-back';
import { showDay } from '../views';

const LOOK_BACK_DAYS = 45;

/** Set once a day, not for every event. */
let period = { from: '', today: '' };

function keyOfView(): string {
  const day = today();
  if (day !== period.today) period = { from: addDays(day, -LOOK_BACK_DAYS), today: day };
  return day + viewerKey();
}

/** Money that was spent is only noted in the calendar. */
const isSpending = (event: CalendarEvent) =>
  event.payment_status === 'expense' || isPaidPurchase(event) || isCostNote(event);

const isPastAndOpen = (event: CalendarEvent) =>
  !event.is_done &&
  (event.end_date ?? '') >= period.from &&
  event.end_date! < period.today &&
  !isRecurring(event) &&
  canViewEvent(event) &&
  isWork(event) &&
  !isSpending(event);

/** One view for both: each view's first reading walks through all events. */
const pastAndOpen = eventsBy(
  (event) => (isPastAndOpen(event) ? (isSettledWork(event) ? 'settled' : 'open') : undefined),
  { key: keyOfView },
);

/** What is still to be done. */
export const getOverdueIncompleteEvents = command('getOverdueIncompleteEvents', () =>
  pastAndOpen('open').filter((event) => !isPromiseKept(event)),
);

/** What is over, and was never ticked off. */
export const getSettledOpenEvents = () => [
  ...pastAndOpen('settled'),
  ...pastAndOpen('open').filter(isPromiseKept),
];

/** A bill stays on its due date: carried over, it would no longer count as overdue. */
const sayBillsStay = () =>
  showToast('지로 고지서의 납부기한은 이월되지 않습니다. 납부 후 [✅완료]를 눌러 주세요.', 'warn');

const CARRIED = '이월';
const DONE = '완료';

const carry = (events: readonly CalendarEvent[]) =>
  takeStep(CARRIED, events, (event) => carriedTo(event, today()));

export const carryOverEventToToday = command('carryOverEventToToday', async (id: string) => {
  const event = findRow('cal_events', id);
  if (!event) return;
  if (isGiroBillEvent(event)) return sayBillsStay();
  if (!canEditEvent(event)) return showToast('이 일정을 이동할 권한이 없습니다.', 'warn');
  if (!(await carry([event]))) return;
  // Another month may be on the screen.
  showDay(today());
  const carried = findRow('cal_events', id)!;
  if (carried.start_date === event.start_date) sayExtended(carried);
  else showToast('📅 미완료 일정을 오늘 날짜로 이월했습니다!', 'success');
});

/** Why an overdue event stays where it is. */
const reasonToStay = (event: CalendarEvent): string | undefined =>
  canEditEvent(event) ? (isGiroBillEvent(event) ? '지로 고지서' : undefined) : '수정 권한 없음';

export const carryOverAllOverdueToToday = command('carryOverAllOverdueToToday', async () => {
  const staying = new Map<string, number>();
  const events = getOverdueIncompleteEvents().filter((event) => {
    const reason = reasonToStay(event);
    if (reason) staying.set(reason, (staying.get(reason) ?? 0) + 1);
    return !reason;
  });
  const count = await carry(events);
  const extended = events.filter(
    ({ id, start_date }) => findRow('cal_events', id)?.start_date === start_date,
  ).length;
  const note = extended
    ? ` 금액이 있거나 오래 걸리는 ${extended}건은 원래 날짜에도 남고, 금액은 그 날짜 그대로입니다.`
    : '';
  if (count) showToast(`📅 미완료 일정 ${count}건을 모두 오늘(${today()})로 이월했습니다!${note}`, 'success');
  if (staying.size) {
    const reasons = Array.from(staying, ([reason, count]) => `${reason} ${count}건`).join(', ');
    showToast(`그대로 둔 일정: ${reasons}`, 'info');
  }
});

export async function finishSettledEvents(): Promise<void> {
  const events = getSettledOpenEvents().filter((event) => canEditEvent(event));
  const count = await takeStep(DONE, events, () => ({ is_done: true }));
  if (count) showToast(`✅ 일정 ${count}건을 완료 처리했습니다.`, 'success');
  else showToast('완료 처리할 권한이 있는 일정이 없습니다.', 'warn');
}

/** Puts the jobs of the last step back, except those that somebody has changed since. */
export const undoCarryOver = command('undoCarryOver', async () => {
  const step = lastStep();
  if (!step) return;
  const count = await takeBackStep();
  const left = step.rows.length - count;
  const rest = left ? ` 그 뒤에 바뀐 ${left}건은 그대로입니다.` : '';
  const back = step.name === DONE ? '미완료로' : '원래 날짜로';
  showToast(`↩️ ${step.name}한 일정 ${count}건을 ${back} 되돌렸습니다.${rest}`, count ? 'success' : 'info');
});
