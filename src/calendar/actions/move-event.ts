import { withBillInStep } from '../../books/documents/giro-bill';
import { canEditEvent } from '../../books/event-rules';
import { command } from '../../core/command';
import { renderAll } from '../../core/redraw';
import { changeRows } from '../../core/rows';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import { addDays, daysBetween } from '../../core/values/dates';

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
    const span = Math.max(0, daysBetween(event.start_date, event.end_date || event.start_date));
    state.selectedDate = date;
    const days = { start_date: date, end_date: addDays(date, span) };
    const saving = changeRows('cal_events', eventId, withBillInStep({ ...event, ...days }, event), {
      audit: event.title,
    });
    renderAll();
    if ((await saving) === 'failed') return false;
    showToast(`🗓️ '${event.title}' 일정이 ${date}로 이동되었습니다!`, 'success');
    return true;
  },
);
