import { canEditEvent, mayWriteInScope } from '../../calendar/event-rules';
import { requireFinance } from '../../core/rights';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';

/** Without the finance right it asks for the PIN, and runs `retry` after a correct one. */
export const mayUseStudio = (retry: () => unknown) =>
  requireFinance('견적서·거래명세서 통합 발행 센터 열람', retry);

/** Whether the user may change that event, or create a shared one; if not, it says why. */
export function mayStore(stored: CalendarEvent | undefined): boolean {
  if (!stored) return mayWriteInScope('shared');
  if (canEditEvent(stored)) return true;
  showToast('이 일정을 수정할 권한이 없습니다.', 'error');
  return false;
}
