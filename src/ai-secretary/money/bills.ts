import { billFacts } from '../../books/documents/giro-bill';
import { isGiroBillEvent } from '../../books/rules/classify';
import { eventsWhere, perEvent } from '../../core/data/event-views';
import type { CalendarEvent } from '../../core/types';
import { LAST_DAY } from '../../core/values/dates';

const dueDateOf = perEvent((event) => billFacts(event).dueDate || LAST_DAY);

const openBills = eventsWhere((event) => isGiroBillEvent(event) && !billFacts(event).isPaid, {
  compare: (a, b) => Number(dueDateOf(a) > dueDateOf(b)) - Number(dueDateOf(a) < dueDateOf(b)),
});

/** The bills still to be paid, by their due dates; those without one come last. */
export const openBillEvents = (isTellable: (event: CalendarEvent) => boolean) =>
  openBills().filter(isTellable);
