/** A ledger entry as a sentence or a model gives it, made complete and checked. */

import { resolveParty } from '../../books/party/vendors';
import { today } from '../../core/values/dates';
import { isRecord } from '../../core/values/json';
import type { VatBreakdown } from '../../core/values/money';
import { plainText } from '../../core/values/text';
import { type PartyNames, partyCalled } from '../../korean/names/parties';
import { DEFAULT_ITEMS } from '../language/ledger/kinds';
import { readDay, readWon } from '../language/values';
import type { AiLedgerSpec, EntryType } from '../types';

/** `problem` tells what is missing. */
export type CheckedEntry = AiLedgerSpec & { problem?: 'party' | 'amount' };

/**
 * Sales is missing because it is the fallback. A bare "prepaid" counts as money received in
 * advance.
 */
const TYPE_WORDS: [EntryType, string][] = [
  ['purchase', 'purchase 매입 입고 지출 외주'],
  ['collection', 'collection 수금 입금'],
  ['payment', 'payment 지급 출금 송금'],
  ['prepaid_in', 'prepaid_in prepaid 선입 선입금 선수금 선금'],
  ['prepaid_out', 'prepaid_out 선지급 선지급금 선급금'],
];

/**
 * Anything unrecognised, an empty text included, becomes auto, which booking.ts settles by the
 * party's usual mode.
 */
function vatModeOf(text: string): AiLedgerSpec['vatMode'] {
  if (/excl|별도/.test(text)) return 'exclusive';
  if (/no_vat|none|면세|없/.test(text)) return 'none';
  return /incl|포함|vat_10/.test(text) ? 'inclusive' : 'auto';
}

/**
 * "paid" must be the whole text, or it would also be found inside "unpaid".
 */
const SETTLED =
  /^(?:paid|prepaid)$|선입|선금|선지급|완납|(?:결제|입금|수금|지급)\s*완료|(?:현금|카드)\s*결제/;

/**
 * The entry type goes before the words: a collection or payment is paid whatever the text says.
 */
function paymentStatusOf(type: EntryType, text: string): AiLedgerSpec['paymentStatus'] {
  if (type.startsWith('prepaid')) return 'prepaid';
  if (type === 'collection' || type === 'payment') return 'paid';
  // Unpaid is the default, and words of debt beat words of settlement: "현금 결제, 잔액 미수" is unpaid.
  if (/unpaid|미수|외상/.test(text) || !SETTLED.test(text)) return 'unpaid';
  return /선입|선금|선지급|prepaid/.test(text) ? 'prepaid' : 'paid';
}

interface Known {
  parties: PartyNames;
  /**
   * Stands in when the request names no party.
   */
  lastVendor?: string;
}

/** The figures of a paper, as long as they are those of the entry. */
function printedIn(figures: unknown, amount: number): VatBreakdown | undefined {
  if (!isRecord(figures)) return undefined;
  const [supply, vat] = [readWon(figures['supply']), readWon(figures['vat'])];
  // 100,000 and 10,000 are kept for an entry of 110,000 but dropped for one of 100,000. The VAT
  // may be zero, the supply may not.
  return supply && supply + vat === amount ? { supply, vat, total: amount } : undefined;
}

/** Nothing when the request is no record. */
export function normalizeAiLedgerSpec(request: unknown, known: Known): CheckedEntry | undefined {
  if (!isRecord(request)) return undefined;
  // The first key with text wins, in the order given; an empty one is passed over.
  const first = (...keys: string[]) => keys.map((key) => plainText(request[key])).find(Boolean) ?? '';

  const typeWord = first('entryType', 'type', 'direction').toLowerCase();
  // Only a whole word matches; an unknown or missing type becomes a sale.
  const entryType = TYPE_WORDS.find(([, words]) => words.split(' ').includes(typeWord))?.[0] ?? 'sales';
  // Kept apart from `given`, because autoExecute below needs a party that was really named.
  const said = first('vendorName', 'vendor', 'client', 'partyName');
  const given = said || (known.lastVendor ?? '');
  // While it is open whose name it is, the user is asked before (whose-order.ts).
  const vendorName = partyCalled(given, known.parties) ?? resolveParty(given).name;

  // "1,200" gives 1200; zero, negatives and unreadable text give 1, so countedIn in booking.ts can
  // divide by it.
  const qty = Math.max(1, Number(first('qty', 'quantity').replaceAll(',', '')) || 1);
  // A stated 0 counts as found and hides the later keys. The unit price then decides: 15,000 at a
  // quantity of 3 makes 45,000.
  const stated = [request['amount'], request['totalAmount'], request['total']].find((value) => value != null);
  const amount = readWon(stated) || Math.round(readWon(request['unitPrice']) * qty);
  const day = first('date');
  const paymentStatus = paymentStatusOf(entryType, first('paymentStatus', 'payStatus').toLowerCase());
  // A missing party is reported before a missing amount. The entry is still returned complete, so
  // the caller can see what else was understood.
  const problem = !vendorName ? 'party' : amount ? undefined : 'amount';
  const editedId = first('editedId');
  // Part payments belong to unpaid entries only, and are kept below when they lie strictly between
  // zero and the amount.
  const paid = paymentStatus === 'unpaid' ? readWon(request['paid']) : 0;
  const printed = printedIn(request['printed'], amount);
  // Optional keys are left out rather than set to undefined. An unreadable date becomes today.
  return {
    entryType,
    vendorName,
    date: readDay(day, today(), 'back') || today(),
    itemName: first('itemName', 'item', 'title', 'name') || DEFAULT_ITEMS[entryType],
    spec: first('spec') || (qty > 1 ? '개' : '1식'),
    qty,
    amount,
    ...(request['paysAll'] === true && { paysAll: true }),
    vatMode: vatModeOf(first('vatMode', 'taxMode').toLowerCase()),
    paymentStatus,
    ...(paid > 0 && paid < amount && { paid }),
    memo: first('memo', 'projectMemo'),
    paymentMethod: first('paymentMethod') || (paymentStatus === 'unpaid' ? '외상' : '계좌이체'),
    showOnCalendar: request['showOnCalendar'] === true,
    autoExecute: request['autoExecute'] !== false && said !== '',
    ...(editedId && { editedId }),
    ...(request['hasPaper'] === true && { hasPaper: true }),
    ...(printed && { printed }),
    ...(request['isProven'] === true && { isProven: true }),
    ...(problem && { problem }),
  };
}
