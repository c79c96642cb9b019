import { withBillInStep } from '../../books/documents/giro-bill';
import { datesFrom } from '../../books/recurrence';
import { canEditEvent } from '../../books/visibility';
import { command } from '../../core/command';
import { renderAll } from '../../core/redraw';
import { changeRows, findRow } from '../../core/rows';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';

/**
 * Moves an event, as long as it is, to begin on another day. `from` is the day from which an occurrence was
 * dragged. True when it was moved.
 */
export const moveEventToDate = command(
  'moveEventToDate',
  async (eventId: string, date: string, from?: string): Promise<boolean> => {
    const event = findRow('cal_events', eventId);
    if (!event || !date || event.start_date === date) return false;
    if (!canEditEvent(event)) {
      showToast('이 일정을 이동할 권한이 없습니다.', 'warn');
      return false;
    }
    state.selectedDate = date;
    const moved = { ...event, ...datesFrom(event, date, from) };
    const saving = changeRows('cal_events', eventId, withBillInStep(moved, event), {
      audit: event.title,
    });
    renderAll();
    if ((await saving) === 'failed') return false;
    showToast(`🗓️ '${event.title}' 일정이 ${date}로 이동되었습니다!`, 'success');
    return true;
  },
);
