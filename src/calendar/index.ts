import './calendar.css';
import './phone/phone.css';
import { redrawRequested, rowsChanged, userChanged, workspaceChanged } from '../core/app-events';
import { scheduleBackgroundRenderAll } from '../core/redraw';
import type { Feature } from '../shell/feature';
import './actions/alert-chime';
import { agendaTab } from './agenda/agenda';
import { bindEventAutomatics } from './automatics/event-form';
import { BriefingModal, openDailyBriefingModal } from './briefing/briefing-modal';
import { renderSelectedDayPanel } from './day-panel/day-panel';
import { EventModal } from './event-modal/event-modal';
import { closeIfOtherWorkspace, closeIfWithheld } from './event-modal/open';
import { keepPictureForNextStart } from './first-picture';
import { drawFirstPicture, drawForPaper, endFirstPicture, renderCalendarGrid } from './grid';
import { startNewEvent } from './new-event';
import { PhoneDay } from './phone/day-sheet';
import { PhoneHeader } from './phone/header';
import { leavePostits, PhoneNav } from './phone/nav';
import { redrawCalendar, revealSelectedDay } from './redraw';
import { openRouteModal, RouteModal } from './route/route-modal';
import { CalendarScreen, followTheDay, followWindowSize } from './screen';
import { redrawDayPanel, redrawGrid } from './slots';
import { exportCurrentMonthCsv } from './toolbar/month-csv';
import { openTrashModal, TrashModal } from './trash/trash-modal';
import { keepWeatherFresh } from './weather';
import { WorkItemsModal } from './work-items/work-items-modal';

export const calendar: Feature = {
  name: 'calendar',
  tabs: [{ key: 'calendar', label: '📅 달력', Screen: CalendarScreen }, agendaTab],
  layers: [EventModal, WorkItemsModal, RouteModal, TrashModal, BriefingModal, PhoneDay, PhoneNav],
  PhoneHeader,
  menu: {
    trash: () => openTrashModal(),
    route: () => openRouteModal(),
    briefing: () => openDailyBriefingModal(),
    export_csv: () => exportCurrentMonthCsv(),
  },
  shortcuts: [
    { keys: 'Alt+KeyN', action: 'new-event', run: startNewEvent },
    { keys: 'Alt+KeyB', notWhileTyping: true, run: openDailyBriefingModal },
  ],
  wrap() {
    bindEventAutomatics();
    leavePostits();
    redrawGrid.fill(renderCalendarGrid);
    redrawDayPanel.fill(renderSelectedDayPanel);
    redrawRequested.on(redrawCalendar);
    userChanged.on(closeIfWithheld);
    workspaceChanged.on(closeIfOtherWorkspace);
    rowsChanged.on(({ table }) => {
      // Messages come all day long, and no cell shows one.
      if (['cal_events', 'cal_users', 'cal_clients'].includes(table)) scheduleBackgroundRenderAll();
    });
  },
  prepare: [followWindowSize, drawFirstPicture],
  start: [endFirstPicture, revealSelectedDay, keepPictureForNextStart, drawForPaper, followTheDay],
  beforeConnect: [keepWeatherFresh],
};
