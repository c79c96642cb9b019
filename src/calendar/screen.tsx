import { dayChanged } from '../core/app-events';
import { debounceCall, renderAll } from '../core/redraw';
import { state } from '../core/state';
import { today } from '../core/values/dates';
import { Region } from '../shell/contributions';
import { SidePanel } from '../shell/frame/side-panel';
import { isPhoneLayout } from '../shell/look/layout';
import { initCalendarColumnResizer } from './column-widths';
import { redrawCalendar } from './redraw';
import { showSelectedMonth } from './views';

/** The calendar with the selected day beside it. Both are filled by their own redraws. */
export const CalendarScreen = () => (
  <div class="calendar-layout">
    <div class="calendar-column">
      <Region name="above-calendar" />
      <section class="calendar-board" />
    </div>
    <SidePanel>
      <section id="top-day-card" />
    </SidePanel>
  </div>
);

export function followWindowSize() {
  initCalendarColumnResizer();
  let isPhone = isPhoneLayout();
  let fittedWidth = window.innerWidth;
  window.addEventListener('resize', () => {
    if (isPhone !== isPhoneLayout()) {
      isPhone = !isPhone;
      redrawCalendar();
    }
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
    if (state.selectedDate === shown) {
      state.selectedDate = now;
      showSelectedMonth();
    }
    shown = now;
    dayChanged.emit();
    renderAll();
  }, 30_000);
}
