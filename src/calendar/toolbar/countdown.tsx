/*
 * Draws a button with today's next event and the time left, which opens that event. Countdown
 * filters the day's events, findNextEvent picks one by the present time, and TimeLeft puts its
 * minutes into words. Without a next event nothing is drawn.
 */
import { readable } from '../../books/readable';
import { isDaysWork } from '../../books/visibility';
import { schedulerTicked } from '../../core/app-events';
import { today } from '../../core/values/dates';
import { cx, Icon, quietEmoji, useObservable } from '../../ui';
import { getEventsForDate } from '../date-index';
import { openEventModal } from '../event-modal/open';
import { findNextEvent, type NextEvent } from './next-event';

function TimeLeft({ event, start, minutes }: NextEvent) {
  if (minutes <= 0)
    return quietEmoji(`🚨 지금 진행 중 (${[start, event.end_time].filter(Boolean).join('~')})`);
  // 135 minutes read as 2 hours 15 minutes; 45 give 0 hours, so only the minutes and the fire icon
  // appear.
  const hours = Math.floor(minutes / 60);
  return (
    <>
      <Icon emoji={hours ? '⏱️' : '🔥'} />{' '}
      <b>{hours ? `${hours}시간 ${minutes % 60}분 뒤` : `${minutes}분 뒤`}</b> 시작 ({start})
    </>
  );
}

/** The scheduler ticks several times a minute. */
const shownMinute = { on: schedulerTicked.on, get: () => Math.floor(Date.now() / 60_000) };

/** Today's next event, above the grid. */
export function Countdown() {
  // The value is dropped: subscribing brings the redraw, and the next line reads the clock itself.
  useObservable(shownMinute);
  const next = findNextEvent(getEventsForDate(today()).filter(isDaysWork), new Date());
  if (!next) return null;
  const { id, title, location } = readable(next.event);
  return (
    <button
      id="next-event-countdown"
      class={cx(next.minutes < 60 && 'soon')}
      onClick={() => openEventModal(id, today())}
    >
      <span class="truncate">
        <TimeLeft {...next} /> · {title}
        {location && (
          <>
            {' '}
            (<Icon emoji="📍" /> {location})
          </>
        )}
      </span>
      <span class="countdown-hint">클릭하여 상세열기 ➔</span>
    </button>
  );
}
