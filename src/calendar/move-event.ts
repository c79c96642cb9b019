import { callSupplied, command } from '../core/command';
import { addDays, daysBetween, now } from '../core/dates';
import { state } from '../core/state';
import { saveStoreLocally } from '../core/store';
import { recordAudit, upsertEventToCloud } from '../core/sync';
import { showToast } from '../core/toast';
import { canEditEvent } from './event-rules';

/** Moves an event, as long as it is, to begin on another day. True when it was moved. */
export const moveEventToDate = command(
  'moveEventToDate',
  async (eventId: string, date: string): Promise<boolean> => {
    const event = state.events.find(({ id }) => id === eventId);
    if (!event || !date || event.start_date === date) return false;
    if (!canEditEvent(event)) {
      showToast('이 일정을 이동할 권한이 없습니다.', 'warn');
      return false;
    }
    const before = { ...event };
    const span = Math.max(0, daysBetween(event.start_date, event.end_date || event.start_date));
    event.start_date = date;
    event.end_date = addDays(date, span);
    event.updated_at = now();
    state.selectedDate = date;
    // The user sees the result at once; the cloud is told in the background and keeps trying.
    void upsertEventToCloud(event);
    void recordAudit('UPDATE', 'event', event.id, event.title, before, event);
    void saveStoreLocally();
    callSupplied('renderAll');
    showToast(`🗓️ '${event.title}' 일정이 ${date}로 이동되었습니다!`, 'success');
    return true;
  },
);
