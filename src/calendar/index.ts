import './calendar.css';
import './phone/phone.css';
import { redrawRequested, rowsChanged } from '../core/app-events';
import { scheduleBackgroundRenderAll } from '../core/redraw';
import type { Feature } from '../shell/feature';
import { toggleEventDone } from './actions/quick-actions';
import { renderSelectedDayPanel } from './day-panel/day-panel';
import { EventModal } from './event-modal/event-modal';
import { openEventModal } from './event-modal/open';
import { keepPictureForNextStart } from './first-picture';
import { drawFirstPicture, endFirstPicture, renderCalendarGrid } from './grid';
import { startNewEvent } from './new-event';
import { PhoneDay } from './phone/day-sheet';
import { PhoneHeader } from './phone/header';
import { PhoneNav } from './phone/nav';
import { redrawCalendar, revealSelectedDay } from './redraw';
import { CalendarScreen, followTheDay, followWindowSize } from './screen';
import { doneToggle, eventOpener, redrawDayPanel, redrawGrid } from './slots';
import { keepWeatherFresh } from './weather';
import { WorkItemsModal } from './work-items/work-items-modal';

export const calendar: Feature = {
  name: 'calendar',
  tabs: [{ key: 'calendar', label: '📅 달력', Screen: CalendarScreen }],
  layers: [EventModal, WorkItemsModal, PhoneDay, PhoneNav],
  PhoneHeader,
  shortcuts: [{ keys: 'Alt+KeyN', action: 'new-event', run: () => startNewEvent() }],
  wrap() {
    eventOpener.fill(openEventModal);
    doneToggle.fill(toggleEventDone);
    redrawGrid.fill(renderCalendarGrid);
    redrawDayPanel.fill(renderSelectedDayPanel);
    redrawRequested.on(redrawCalendar);
    rowsChanged.on(({ table }) => {
      if (table === 'cal_events' || table === 'cal_users' || table === 'cal_clients') {
        scheduleBackgroundRenderAll();
      }
    });
  },
  prepare: [followWindowSize, drawFirstPicture],
  start: [
    revealSelectedDay,
    endFirstPicture,
    keepPictureForNextStart,
    followTheDay,
    () => void keepWeatherFresh(),
  ],
};
