/*
 * Lays out the month board beside the day panel and keeps the calendar in step with window and
 * clock. One function refits the columns after a resize, the other moves on to the new day.
 * Neither removes its listeners, so a second call would double them.
 */
import { dayChanged } from '../core/app-events';
import { debounceCall } from '../core/data/redraw';
import { state } from '../core/state';
import { today } from '../core/values/dates';
import { Region } from '../shell/contributions';
import { SidePanel } from '../shell/frame/side-panel';
import { initCalendarColumnResizer } from './column-widths';
import { DayPanel } from './day-panel/day-panel';
import { Board } from './grid';
import { showDay } from './views';

/** The calendar with the selected day beside it. */
export const CalendarScreen = () => (
  <div class="calendar-layout">
    <div class="calendar-column">
      <Region name="above-calendar" />
      <section class="calendar-board">
        <Board />
      </section>
    </div>
    <SidePanel>
      <section id="top-day-card">
        <DayPanel />
      </section>
    </SidePanel>
  </div>
);

export function followWindowSize() {
  initCalendarColumnResizer();
  let fittedWidth = window.innerWidth;
  window.addEventListener('resize', () => {
    // Measured from the last fitted width, so small steps add up: from 1000, 1015 is ignored and
    // 1020 fits again.
    if (Math.abs(window.innerWidth - fittedWidth) < 20) return;
    fittedWidth = window.innerWidth;
    debounceCall('calendarColumns', initCalendarColumnResizer, 180);
  });
}

const AWAY_MS = 30 * 60_000;

/** The window stays open for weeks: in the morning it shows today, whatever day was looked at the evening before. */
export function followTheDay() {
  let shown = today();
  let usedAt = Date.now();
  const noteUse = () => {
    usedAt = Date.now();
  };
  window.addEventListener('pointerdown', noteUse, { capture: true });
  window.addEventListener('keydown', noteUse, { capture: true });
  const follow = () => {
    const now = today();
    if (now === shown) return;
    // Jumps if the old today was still selected or nobody touched anything for half an hour.
    // Otherwise the user's day stays, but dayChanged is emitted all the same.
    if (state.selectedDate === shown || Date.now() - usedAt > AWAY_MS) showDay(now);
    shown = now;
    dayChanged.emit();
  };
  setInterval(follow, 30_000);
  // A sleeping phone's timers run late.
  document.addEventListener('visibilitychange', follow);
  window.addEventListener('focus', follow);
}
