import { dayChanged } from '../core/app-events';
import { debounceCall } from '../core/redraw';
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
    if (Math.abs(window.innerWidth - fittedWidth) < 20) return;
    fittedWidth = window.innerWidth;
    debounceCall('calendarColumns', initCalendarColumnResizer, 180);
  });
}

/** The window stays open for weeks: whoever left it on today finds it on today the next morning. */
export function followTheDay() {
  let shown = today();
  setInterval(() => {
    const now = today();
    if (now === shown) return;
    if (state.selectedDate === shown) showDay(now);
    shown = now;
    dayChanged.emit();
  }, 30_000);
}
