import { withBillInStep } from '../../books/documents/giro-bill';
import { readable } from '../../books/readable';
import {
  datesFrom,
  fallsOn,
  isRecurring,
  lastDayOfWork,
  occurrenceOn,
  writtenDays,
} from '../../books/recurrence';
import { carriesMoney } from '../../books/rules/classify';
import { remindOfIssuedPapers } from '../../books/rules/issued-papers';
import { withoutMoney } from '../../books/rules/settlement/booking';
import { continuedFrom, resumedDays } from '../../books/rules/unfinished';
import { canEditEvent, isPutOff } from '../../books/visibility';
import { command } from '../../core/command';
import { changeRows, commitRows, findRow } from '../../core/data/rows';
import { refuse } from '../../core/refuse';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { addDays, daysBetween, now } from '../../core/values/dates';
import { withToParticle } from '../../core/values/hangul';
import { sharedId, uuid } from '../../core/values/ids';
import { withMoneyInPlace } from './month-question';

/**
 * One visit of a series as an event of its own. The price stays with the series, which is sold once. Two devices that move
 * the same visit, one of them offline, make one event of it.
 */
function singleVisit(visit: CalendarEvent, date: string): CalendarEvent {
  const id = sharedId(`${visit.id} ${visit.start_date}`);
  return structuredClone({
    ...withoutMoney(visit),
    id: findRow('cal_events', id) ? uuid() : id,
    start_date: date,
    end_date: addDays(date, daysBetween(visit.start_date, lastDayOfWork(visit))),
    recurrence_type: 'none',
    recurrence_days: [],
    recurrence_until: null,
    excluded_dates: [],
    created_at: now(),
  });
}

async function moveVisit(series: CalendarEvent, from: string, date: string): Promise<boolean> {
  const visit = occurrenceOn(series, from);
  const excluded_dates = [...(series.excluded_dates ?? []), visit.start_date].sort();
  const others = { ...series, excluded_dates };
  if (fallsOn(others, date))
    return refuse(`'${readable(series).title}' 반복 일정은 ${date}에 이미 있습니다.`);
  state.selectedDate = date;
  const moved = singleVisit(visit, addDays(visit.start_date, daysBetween(from, date)));
  if ((await commitRows({ cal_events: [others, moved] }, { audit: series.title })) === 'failed') return false;
  const what = moved.start_date === moved.end_date ? '하루' : '회차';
  showToast(
    `🗓️ '${readable(series).title}' 반복 일정 중 ${visit.start_date} ${what}만 ${withToParticle(writtenDays(moved))} 이동되었습니다! 전체를 옮기려면 일정을 열어 시작일을 바꿔 주세요.`,
    'success',
  );
  return true;
}

/** Its money is where it was, which the user may not expect of a day that has changed. */
export const sayExtended = (event: CalendarEvent) =>
  showToast(
    `📅 '${readable(event).title}' 일정을 ${resumedDays(event)}에 이어서 하도록 넣었습니다.${carriesMoney(event) ? ` 금액은 ${event.start_date} 그대로입니다.` : ''}`,
    'success',
  );

/**
 * Moves an event, as long as it is, to begin on another day. With `from`, the day from which it was dragged, all its days
 * move as far as that one; of a repeating event only the visit of that day moves, and of work that was carried over only
 * the days since then. True when it was moved.
 */
export const moveEventToDate = command(
  'moveEventToDate',
  async (eventId: string, date: string, from?: string): Promise<boolean> => {
    const event = findRow('cal_events', eventId);
    const isSeries = event && isRecurring(event);
    const before = from || event?.start_date;
    if (!event || !date || !before || before === date) return false;
    if (!canEditEvent(event)) return refuse('이 일정을 이동할 권한이 없습니다.');
    if (isSeries) return moveVisit(event, before, date);
    const start = from ? addDays(event.start_date, daysBetween(from, date)) : date;
    const continued = continuedFrom(event, before, date);
    const isStillToDo = isPutOff(event, continued ? date : start);
    const planned = { ...(continued ?? datesFrom(event, start)), ...(isStillToDo && { is_done: false }) };
    const [move] = (await withMoneyInPlace([{ event, change: planned }])) ?? [];
    if (!move) return false;
    state.selectedDate = date;
    const moved = { ...event, ...move.change };
    const saving = changeRows(
      'cal_events',
      eventId,
      (row) => withBillInStep({ ...row, ...move.change }, row),
      {
        audit: event.title,
      },
    );
    if ((await saving) === 'failed') return false;
    if (moved.start_date === event.start_date) {
      sayExtended(moved);
      return true;
    }
    showToast(
      `🗓️ '${readable(event).title}' 일정이 ${withToParticle(writtenDays(moved))} 이동되었습니다!`,
      'success',
    );
    remindOfIssuedPapers(event, moved);
    return true;
  },
);
