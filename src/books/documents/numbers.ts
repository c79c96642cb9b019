import { command } from '../../core/command';
import { state } from '../../core/state';
import { today } from '../../core/values/dates';
import { getLedgerData } from '../rules/classify';

/** "V-20250514-03". Two devices that are offline may hand out the same number; nothing relies on it being unique. */
export const generateNextErpVoucherNo = command('generateNextErpVoucherNo', (date: string = ''): string => {
  const prefix = `V-${(date || today()).replaceAll('-', '')}-`;
  let highest = 0;
  for (const event of state.events) {
    const number = String(getLedgerData(event).voucherNo ?? '');
    if (event.is_deleted || !number.startsWith(prefix)) continue;
    const sequence = number.slice(prefix.length);
    if (/^\d+$/.test(sequence)) highest = Math.max(highest, Number(sequence));
  }
  return prefix + String(highest + 1).padStart(2, '0');
});
