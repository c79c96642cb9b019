/** One-off jobs of the last weeks that nobody has marked done. */

import { datesFrom, isRecurring } from '../../books/recurrence';
import { isGiroBillEvent } from '../../books/rules/classify';
import { canEditEvent, canViewEvent, isKeptOffCalendar, viewerKey } from '../../books/visibility';
import { command } from '../../core/command';
import { eventsWhere } from '../../core/event-views';
import { changeRows, findRow } from '../../core/rows';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { addDays, today } from '../../core/values/dates';
import { moveEventToDate } from '../actions/move-event';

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
  !isKeptOffCalendar(event);

export const getOverdueIncompleteEvents = command(
  'getOverdueIncompleteEvents',
  eventsWhere(isOverdue, { key: keyOfView }),
);

/** A bill stays on its due date: carried over, it would no longer count as overdue. */
const sayBillsStay = () =>
  showToast('지로 고지서의 납부기한은 이월되지 않습니다. 납부 후 [✅완료]를 눌러 주세요.', 'warn');

export const carryOverEventToToday = command('carryOverEventToToday', async (id: string) => {
  if (isGiroBillEvent(findRow('cal_events', id))) return sayBillsStay();
  if (await moveEventToDate(id, today())) showToast('📅 미완료 일정을 오늘 날짜로 이월했습니다!', 'success');
});

export const carryOverAllOverdueToToday = command('carryOverAllOverdueToToday', async () => {
  const overdue = getOverdueIncompleteEvents();
  if (overdue.some(isGiroBillEvent)) sayBillsStay();
  const day = today();
  // A sale belongs to the month of its tax invoice, also when the work is late.
  const moved = overdue.filter(
    (event) => canEditEvent(event) && !isGiroBillEvent(event) && event.tax_invoice_status !== 'issued',
  );
  const outcomes = await Promise.all(
    moved.map(({ id, title }) =>
      changeRows('cal_events', id, (event) => datesFrom(event, day), { audit: title }),
    ),
  );
  const count = outcomes.filter((outcome) => outcome !== 'failed').length;
  if (count) showToast(`📅 미완료 일정 ${count}건을 모두 오늘(${day})로 이월했습니다!`, 'success');
});
