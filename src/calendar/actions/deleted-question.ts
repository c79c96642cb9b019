import { findRow } from '../../core/data/rows';
import { confirmAction } from '../../ui';

/** Whether what is open in a form is there, or is to come back: a colleague may have deleted what was entered twice. */
export function isThereOrRestored(id: string, called: '일정' | '전표'): boolean | Promise<boolean> {
  const stored = findRow('cal_events', id);
  return (
    !id ||
    (stored && !stored.is_deleted) ||
    confirmAction({
      text: `그 사이 다른 기기에서 삭제된 ${called}입니다.\n되살려서 저장할까요?`,
      confirmLabel: '되살려 저장',
    })
  );
}
