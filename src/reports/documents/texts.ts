/** Names, notes and quantities as a customer should read them. */
import { noteForCustomer } from '../../books/documents/customer-note';
import { command } from '../../core/command';
import { formatAmount } from '../../core/values/money';
import { formatNumber } from '../../core/values/numbers';

export const cleanErpPrintNoteText = command('cleanErpPrintNoteText', noteForCustomer);

/**
 * The slip mark goes wherever it stands, but only one bracketed mark at the start.
 */
export const cleanErpPrintItemName = command('cleanErpPrintItemName', (name?: string | null): string =>
  String(name ?? '')
    .replace(/\s*\(원장\s*통합\s*전표\)\s*/g, '')
    .replace(/^\[[^\]]+\]\s*/, '')
    .trim(),
);

/**
 * Zero and text that isn't a number are both falsy after Number, so both become a dash; '-3' is
 * kept as -3.
 */
export const fmtErpPrintQty = command('fmtErpPrintQty', (quantity?: unknown): string =>
  Number(quantity) ? formatNumber(Number(quantity), 2) : '-',
);

export const won = (amount: number) => `₩ ${formatAmount(amount)}`;
