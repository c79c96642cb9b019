/*
 * Describes the calendar to the shell as one Feature: its screens, layers, menu entries and
 * shortcuts, and the functions to run at each stage of the start. The wrap stage ties the calendar
 * to the app's events, so that changed rows, another user, a new day or a closed modal reach the
 * event form. The kept picture is drawn in the prepare stage. In the start stage readJobs is
 * listed before endFirstPicture, so that the jobs are read while the picture still stands.
 */
import './calendar.css';
import './phone/phone.css';
import { findLedgerRow } from '../books/rules/ledger/ledgers';
import { dayChanged, rowsChanged, userChanged } from '../core/app-events';
import { command } from '../core/command';
import { renderAll } from '../core/data/redraw';
import { today } from '../core/values/dates';
import { forEachInSlices } from '../core/values/slices';
import { supplierFormSaved } from '../profile/supplier-form';
import type { Feature } from '../shell/feature';
import { drawNow } from '../ui/dom/draw-now';
import { modalClosed } from '../ui/modal/modal-stack';
import './actions/bell';
import { getDoneOffers } from './actions/done-offer';
import { agendaTab } from './agenda/agenda';
import { bindEventAutomatics } from './automatics/event-form';
import { BriefingModal, openDailyBriefingModal } from './briefing/briefing-modal';
import { tellOfCombinedChanges } from './combined-changes';
import { shownEventsOf } from './date-index';
import { getOverdueIncompleteEvents } from './day-panel/overdue';
import { getUnbookedEvents } from './day-panel/unbooked';
import { eventDraft } from './event-modal/draft';
import { EventModal } from './event-modal/event-modal';
import {
  closeIfWithheld,
  noteSavedAbove,
  renewUntouchedForm,
  showColleaguesVersion,
  showSavedAbove,
} from './event-modal/open';
import { drawFirstPicture, endFirstPicture, keepPictureForNextStart } from './first-picture';
import { drawForPaper } from './grid';
import { startNewEvent } from './new-event';
import { CloudLine } from './phone/cloud-line';
import { PhoneDay } from './phone/day-sheet';
import { PhoneHeader } from './phone/header';
import { leavePostits, PhoneNav } from './phone/nav';
import { openRouteModal, RouteModal } from './route/route-modal';
import { CalendarScreen, followTheDay, followWindowSize } from './screen';
import { exportCurrentMonthCsv } from './toolbar/month-csv';
import { openTrashModal, TrashModal } from './trash/trash-modal';
import { revealSelectedDay, showToday } from './views';
import { keepWeatherFresh } from './weather';
import { WorkItemsModal } from './work-items/work-items-modal';

// The calendar follows its data: asking for a part of it only redraws the window.
for (const name of ['renderCalendarGrid', 'renderSelectedDayPanel', 'renderMobileDaySheet']) {
  command(name, () => renderAll());
}

/** Each walks through all jobs once, which in one task would hold up a large firm's start. */
function readJobs() {
  // Today's jobs come first in the list below, as theirRows asks for them again to look up their
  // ledger rows.
  const jobsOfToday = () => shownEventsOf(today());
  const theirRows = () => jobsOfToday().map(({ id }) => findLedgerRow(id));
  return forEachInSlices(
    [jobsOfToday, getDoneOffers, getUnbookedEvents, getOverdueIncompleteEvents, theirRows],
    (read) => void read(),
  );
}

export const calendar: Feature = {
  name: 'calendar',
  tabs: [{ key: 'calendar', label: '📅 달력', Screen: CalendarScreen }, agendaTab],
  layers: [EventModal, WorkItemsModal, RouteModal, TrashModal, BriefingModal, PhoneDay, PhoneNav, CloudLine],
  PhoneHeader,
  menu: {
    trash: () => openTrashModal(),
    // Its tile counts today's jobs.
    route: () => {
      // The day is changed before the modal opens, so that the route is opened on the day whose
      // jobs were counted.
      showToday();
      openRouteModal();
    },
    briefing: () => openDailyBriefingModal(),
    export_csv: () => exportCurrentMonthCsv(),
  },
  shortcuts: [
    { keys: 'Alt+KeyN', action: 'new-event', run: startNewEvent },
    { keys: 'Alt+KeyB', notWhileTyping: true, run: openDailyBriefingModal },
  ],
  wrap() {
    renderAll.wrap('draw-now', drawNow);
    bindEventAutomatics();
    tellOfCombinedChanges();
    leavePostits();
    userChanged.on(closeIfWithheld);
    dayChanged.on(renewUntouchedForm);
    // Both listeners hear of the same changed rows, this one being registered first. Its
    // counterpart, showSavedAbove, waits until a modal has closed.
    rowsChanged.on(noteSavedAbove);
    rowsChanged.on(showColleaguesVersion);
    modalClosed.on(showSavedAbove);
    supplierFormSaved.on(({ before, after }) => {
      // The open event follows a new default, but keeps its own terms when only, say, the logo was changed.
      if (after.defaultTheme !== before.defaultTheme) eventDraft.set({ theme: after.defaultTheme });
      // Compared apart from the theme, so a change of one default leaves the other field of the
      // open form alone. A default that did change also replaces a mode picked by hand in that
      // form.
      if (after.defaultVatMode !== before.defaultVatMode) eventDraft.set({ vatMode: after.defaultVatMode });
    });
  },
  prepare: [followWindowSize, drawFirstPicture],
  start: [readJobs, endFirstPicture, revealSelectedDay, keepPictureForNextStart, drawForPaper, followTheDay],
  beforeConnect: [keepWeatherFresh],
};
