/** Names, notes and quantities as a customer should read them. */
import { command } from '../../core/command';
import { formatAmount } from '../../core/values/money';
import { formatNumber } from '../../core/values/numbers';

const IMPORT_MARKERS = /엑셀\s*원본\s*적요|단일\s*품목이\s*아닌\s*요약|원장\s*통합\s*전표/;
const BARE_TYPE_WORDS = new Set([
  '매입',
  '출고매출',
  '매출',
  '거래명세표',
  '출고',
  '입고',
  '외상매출',
  '외상매입',
]);

/** What an import wrote into a note, and a note that only repeats the row's type, are left out. */
export const cleanErpPrintNoteText = command('cleanErpPrintNoteText', (text?: string | null): string => {
  const note = String(text ?? '').trim();
  return IMPORT_MARKERS.test(note) || BARE_TYPE_WORDS.has(note) ? '' : note;
});

export const cleanErpPrintItemName = command('cleanErpPrintItemName', (name?: string | null): string =>
  String(name ?? '')
    .replace(/\s*\(원장\s*통합\s*전표\)\s*/g, '')
    .replace(/^\[[^\]]+\]\s*/, '')
    .trim(),
);

export const fmtErpPrintQty = command('fmtErpPrintQty', (quantity?: unknown): string =>
  Number(quantity) ? formatNumber(Number(quantity), 2) : '-',
);

export const won = (amount: number) => `₩ ${formatAmount(amount)}`;
export const amountOrDash = (amount: number) => (amount ? formatAmount(amount) : '-');
export const andOthers = (first: string, count: number) => (count > 1 ? `${first} 외 ${count - 1}건` : first);
