/**
 * The tax invoice for what was delivered mostly comes at the month's end. Entered like a delivery, it would be owed a
 * second time, so whatever takes an invoice asks.
 */
import { sumOf } from '../../books/rules/amounts';
import { isPayable } from '../../books/rules/ledger/details';
import { lacksInvoice } from '../../books/rules/ledger/filters';
import { findLedgerEvent, getPartyLedger } from '../../books/rules/ledger/ledgers';
import type { EnrichedStatement } from '../../books/rules/types';
import { commitRows } from '../../core/data/rows';
import { getEventImages, serializeEventImages } from '../../core/device/images';
import { toastWhenSaved } from '../../core/outcome';
import type { CalendarEvent } from '../../core/types';
import { addDays, monthOf } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { askWhichWay } from '../../ui';

export interface Invoice {
  party: string;
  isSales: boolean;
  date: string;
  total: number;
  /** The money moved as well, which the deliveries don't know yet. */
  isPaid?: boolean;
}

const DAYS_BACK = 31;
/** Each delivery's VAT was rounded by itself. */
export const isNear = (a: number, b: number) => Math.abs(a - b) <= 10;

/** All of the paper's month, when that comes to its sum. */
export function monthOfSum(
  rows: readonly EnrichedStatement[],
  { date, total }: Pick<Invoice, 'date' | 'total'>,
): readonly EnrichedStatement[] {
  const ofMonth = rows.filter((row) => monthOf(row.date) === monthOf(date));
  const sum = sumOf(ofMonth, (row) => row.totalAmount);
  return ofMonth.length && isNear(sum, total) ? ofMonth : [];
}

/** One row of that sum, or all of the paper's month. */
export function rowsOfSum(
  rows: readonly EnrichedStatement[],
  paper: Pick<Invoice, 'date' | 'total'>,
): readonly EnrichedStatement[] {
  const one = rows.findLast((row) => isNear(row.totalAmount, paper.total));
  return one ? [one] : monthOfSum(rows, paper);
}

/** What the invoice bills: one delivery, or all of its month. */
export function deliveriesOf(invoice: Invoice): readonly EnrichedStatement[] {
  const { party, isSales, date, total } = invoice;
  if (!party || total <= 0) return [];
  const open = getPartyLedger(party, isSales).filter(
    (row) => isPayable(row) && lacksInvoice(row) && row.date <= date && row.date >= addDays(date, -DAYS_BACK),
  );
  return rowsOfSum(open, invoice);
}

/** The deliveries that get the invoice, none when it is for something new; nothing when the user doesn't go on. */
export async function askAboutDeliveries(
  { party, isSales, date, isPaid }: Invoice,
  billed: readonly EnrichedStatement[],
): Promise<string[] | undefined> {
  const what = isSales ? '매출' : '매입';
  const which =
    billed.length > 1 ? `${monthOf(date)} ${what} ${billed.length}건` : `${billed[0]!.date} ${what}`;
  // The paper's own sum may differ by a few won.
  const booked = sumOf(billed, (row) => row.totalAmount);
  const payment = isPaid
    ? `\n${isSales ? '받은' : '낸'} 돈은 [${isSales ? '수금' : '지급'} 등록]으로 따로 적어 주세요.`
    : '';
  const answer = await askWhichWay({
    title: '이미 적은 거래의 계산서인가요?',
    text: `장부에 [${party}] ${which} ${formatWon(booked)}이 계산서 없이 있습니다.\n그 거래의 계산서라면 금액을 또 더하지 않고, 계산서를 ${isSales ? '발행한' : '받은'} 것으로만 표시합니다.${payment}`,
    choices: { new: '다른 거래로 등록', billed: '계산서만 표시' },
  });
  if (!answer) return undefined;
  return answer === 'billed' ? billed.map(({ id }) => id) : [];
}

/** They owe no second time, and the first of them keeps the invoice's picture. */
export async function markInvoiced(ids: readonly string[], isSales: boolean, photo = ''): Promise<void> {
  const rows = ids.flatMap((id) => findLedgerEvent(id) ?? []);
  const marked = rows.map((event, at) => ({
    ...event,
    tax_invoice_status: 'issued',
    ...(photo && !at && { image_data: serializeEventImages([...getEventImages(event), photo]) }),
  }));
  const saved = commitRows({ cal_events: marked }, { audit: (row) => (row as CalendarEvent).title });
  const state = isSales ? '발행완료' : '수취완료';
  await toastWhenSaved(
    saved,
    `🧾 이미 적힌 거래 ${marked.length}건을 세금계산서 [${state}]로 표시했습니다. 금액은 그대로입니다.`,
  );
}
