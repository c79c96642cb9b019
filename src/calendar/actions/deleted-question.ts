import { carriesMoney } from '../../books/rules/classify';
import { findRow } from '../../core/data/rows';
import type { CalendarEvent } from '../../core/types';
import { requireFinance } from '../../core/user/rights';
import { confirmAction } from '../../ui';

/** A job's money comes back into the books with it, which takes the right that its deletion takes. */
export const mayRestore = (event: CalendarEvent, retry?: () => unknown) =>
  !carriesMoney(event) || requireFinance('금액이 있는 일정 복구', retry);

/** Whether what is open in a form is there, or is to come back: a colleague may have deleted what was entered twice. */
export function isThereOrRestored(id: string, called: '일정' | '전표'): boolean | Promise<boolean> {
  const stored = findRow('cal_events', id);
  if (!id || (stored && !stored.is_deleted)) return true;
  if (stored && !mayRestore(stored)) return false;
  return confirmAction({
    text: `그 사이 삭제된 ${called}입니다.\n되살려서 저장할까요?`,
    confirmLabel: '되살려 저장',
  });
}
