/** When the job is: what was set in the form stays, and what the program has filled in beside it follows. */

import { datesFrom } from '../../books/recurrence';
import { takeAppointment } from '../../books/titles/appointment';
import { LEADING_TAGS } from '../../books/titles/smart-title';
import { minutesOf, timeAt, today } from '../../core/values/dates';
import { type EventForm, type Schedule, scheduleOf } from '../event-modal/form';
import type { Given } from './given';

/**
 * "22일 카페 실측 오전 10시" is on that day at ten. Whoever has opened the form from a day is only offered another one. So are days of
 * which only the user knows which is meant.
 */
function scheduleOfTitle({ form, opened, at, originOf }: Given): Partial<Schedule> {
  if (form.id || form.title === opened.title) return {};
  const read = (title: string) => takeAppointment(title.replace(LEADING_TAGS, ''));
  const { day, time } = read(form.title);
  const isOnDay = !day || (day.from === opened.startDate && day.to === opened.endDate);
  const isOffered = !isOnDay && (day.isRough || opened.startDate !== today());
  const isSet = originOf('startDate') === 'user';
  if (isOffered && !isSet) return {};
  // "20~25일 행사 배너" on another day that was set: the job takes as long only if the form had taken these days before.
  const wasTaken = !isOffered && !(at.startDate && !read(at.startDate.title).day);
  const isTaken = !isSet || wasTaken || day?.from === form.startDate;
  return scheduleOf({ title: '', ...(isTaken && day && { day }), ...(time && { time }) }, opened);
}

type Dates = Pick<EventForm, 'endDate' | 'recurrenceDays' | 'excludedDates'>;

function datesOnceMoved(form: EventForm, startDate: string): Dates {
  const { endDate, recurrence, recurrenceDays, excludedDates } = form;
  if (startDate === form.startDate) return form;
  const moved = datesFrom(
    {
      ...{ start_date: form.startDate, end_date: endDate, excluded_dates: excludedDates },
      ...{ recurrence_type: recurrence, recurrence_days: recurrenceDays },
    },
    startDate,
  );
  return {
    endDate: moved.end_date!,
    recurrenceDays: moved.recurrence_days?.map(Number) ?? recurrenceDays,
    excludedDates: moved.excluded_dates ?? excludedDates,
  };
}

const LAST_MINUTE = 23 * 60 + 59;
const DAY = LAST_MINUTE + 1;

function endTimeOnceMoved({ startDate, endDate, ...form }: EventForm, startTime: string): string {
  const end = minutesOf(form.endTime) + minutesOf(startTime) - minutesOf(form.startTime);
  if (startTime === form.startTime) return form.endTime;
  if (form.endTime >= form.startTime) return timeAt(Math.min(LAST_MINUTE, end));
  // Work through the night may be entered on one day.
  return endDate > startDate ? form.endTime : timeAt((end + DAY) % DAY);
}

/** The end keeps its distance from the start. One that was typed stays, unless the start has moved past it since. */
export function whenOf(given: Given): Schedule & Dates {
  const { form, opened, at, originOf } = given;
  const { takenSchedule, recurrence } = form;
  const plan: EventForm = { ...opened, ...scheduleOfTitle(given), ...takenSchedule, recurrence };
  const isSet = (key: keyof EventForm) => originOf(key) === 'user';
  /** The form as it was when this field was set by itself. After a restart, only its present value is known. */
  const setIn = (key: keyof EventForm): EventForm | undefined => {
    if (at[key] && at[key] !== at.takenSchedule) return at[key];
    return isSet(key) && !takenSchedule ? form : undefined;
  };
  const startDate = isSet('startDate') ? form.startDate : plan.startDate;
  const startTime = isSet('startTime') ? form.startTime : plan.startTime;
  // A field is empty while its first figure is typed.
  const [day, time] = [startDate || plan.startDate, startTime || plan.startTime];
  const datesWith = (key: keyof Dates) => datesOnceMoved(setIn(key) ?? plan, day);
  const [endDay = '', end] = [setIn('endDate')?.endDate, setIn('endTime')];
  const endDate = endDay >= day ? endDay : datesWith('endDate').endDate;
  const isAhead = end && (endDate > day || end.endTime > time || end.endTime <= end.startTime);
  return {
    startDate,
    startTime,
    allDay: isSet('allDay') ? form.allDay : plan.allDay,
    endDate,
    endTime: isAhead ? end.endTime : endTimeOnceMoved(end ?? plan, time),
    recurrenceDays: datesWith('recurrenceDays').recurrenceDays,
    excludedDates: datesWith('excludedDates').excludedDates,
  };
}
