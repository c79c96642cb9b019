/** What deleted rows leave behind: money that came in for a cancelled job, payments of vouchers, and invoices. */
import { findRow, type SaveOutcome } from '../core/data/rows';
import { toastWhenSaved } from '../core/outcome';
import { showToast } from '../core/toast';
import { hasFinancePermission } from '../core/user/rights';
import { today } from '../core/values/dates';
import { formatWon } from '../core/values/money';
import { withOthers } from '../core/values/text';
import { formForDocument } from './documents/form-values';
import { bookEntry, type LedgerEntry } from './entries';
import { isNoParty } from './party/vendors';
import { sumOf, toWon } from './rules/amounts';
import { isLetOff } from './rules/books';
import { getLedgerData, isPurchaseStatementEvent, isSalesStatementEvent } from './rules/classify';
import { invoiceOf } from './rules/issued-papers';
import { fitted, isJob, paymentsByHand } from './rules/ledger/dated-payments';
import {
  closedBy,
  isPayable,
  isReturn,
  mergedClosings,
  paidByHand,
  RETURN,
  tellClosings,
} from './rules/ledger/details';
import { findLedgerRow } from './rules/ledger/ledgers';
import { returnsOf } from './rules/reductions';
import { withReceived } from './rules/settlement/payment';
import type { EnrichedStatement, LedgerSide } from './rules/types';

/** Nothing has come in on a day to come. */
const isPast = (day: string) => day < today();

const isSale = ({ rawEvent }: EnrichedStatement) => !isPurchaseStatementEvent(rawEvent);

function vouchersOf(row: EnrichedStatement): LedgerEntry[] {
  const { payMethod } = formForDocument(row, isSale(row));
  const moved = paymentsByHand(row).filter(({ sum }) => sum > 0);
  return fitted(moved, paidByHand(row), row.date).map(({ date, sum }) => ({
    direction: isSale(row) ? 'collection' : 'payment',
    party: row.vendorName,
    date: isPast(date) ? date : today(),
    amount: sum,
    memo: withOthers(row.items[0]?.name || row.title, row.items.length),
    ...(payMethod !== '외상' && { payMethod }),
    ledgerBook: moved[0]?.book,
  }));
}

/**
 * Books what had been noted on these rows, which are in the trash by now, as vouchers of their own. They hold it no longer,
 * so that it isn't there twice once they are restored.
 */
const keepMoneyOf = (rows: readonly EnrichedStatement[]): Promise<SaveOutcome>[] =>
  rows.flatMap((row) => {
    const deleted = findRow('cal_events', row.id);
    if (!deleted?.is_deleted) return [];
    return vouchersOf(row).flatMap((entry, at) => {
      const events = at ? [] : [withReceived(deleted, isSale(row), 0)];
      const booked = bookEntry({ ...entry, events });
      return 'problem' in booked ? [] : booked.outcome;
    });
  });

const WORDS = {
  sales: { rows: '매출', money: '받은 돈', isReal: '실제로 받은 돈이면', voucher: '수금' },
  purchase: { rows: '매입', money: '준 돈', isReal: '실제로 준 돈이면', voucher: '지급' },
} as const;

function offer(paid: readonly EnrichedStatement[], side: LedgerSide): void {
  if (!paid.length) return;
  const { rows, money, isReal, voucher } = WORDS[side];
  const gone = `💰 삭제한 ${rows}에 적혀 있던 ${money} ${formatWon(sumOf(paid, paidByHand))}도 장부에서 빠졌습니다.`;
  const keep = {
    label: `${money} 남기기`,
    run() {
      const saving = keepMoneyOf(paid);
      const parties = [...new Set(paid.map(({ vendorName }) => vendorName))].join(', ');
      if (saving.length)
        void toastWhenSaved(saving, `💵 ${money}을 [${parties}]의 ${voucher}으로 남겼습니다.`);
      else showToast(`이미 복구한 ${rows}이라 ${money}도 장부에 있습니다.`);
    },
  };
  // Nobody's money can't be told from other people's later on.
  const isNobodys = paid.some(({ vendorName }) => isNoParty(vendorName));
  const text = `${gone} ${isReal} 휴지통에서 복구하거나 ${voucher} 전표로 남겨 주세요.`;
  showToast(text, 'warn', isNobodys ? undefined : keep);
}

/**
 * Tells of the money that has gone with deleted rows, given as they were. Whoever deletes a cost that was paid at once has
 * mistyped it, but what was paid ahead comes back or buys something else.
 */
function offerToKeepMoney(rows: readonly EnrichedStatement[]): void {
  const paid = rows.filter((row) => isJob(row) && paidByHand(row) > 0);
  offer(paid.filter(isSale), 'sales');
  offer(
    paid.filter((row) => !isSale(row) && row.isPartial),
    'purchase',
  );
}

/** What vouchers have paid on deleted rows stays with the client, and nothing else tells the user where it went. */
function notesOnPaymentsKept(rows: readonly EnrichedStatement[], isSales: boolean): string[] {
  const ofSide = rows.filter(({ rawEvent }) => isSalesStatementEvent(rawEvent) === isSales);
  const asked = rows.map(({ id }) => id);
  const returned = returnsOf(ofSide.map(({ id }) => id)).flatMap(({ id }) =>
    asked.includes(id) ? [] : (findLedgerRow(id) ?? []),
  );
  const deleted = new Set([...asked, ...returned.map(({ id }) => id)]);
  const payments = ofSide
    .flatMap(({ rawEvent }) => getLedgerData(rawEvent).voucherPayments ?? [])
    .filter(({ voucherId }) => !deleted.has(voucherId))
    .map(({ voucherId, amount }) => {
      const voucher = findLedgerRow(voucherId);
      return { closing: voucher && !isReturn(voucher) && closedBy(voucher), sum: toWon(amount) };
    });
  const kept = sumOf(payments, ({ closing, sum }) => (closing ? 0 : sum));
  const closings = mergedClosings([
    ...payments.map(({ closing, sum }) => (closing ? [{ name: closing, sum }] : [])),
    returned.map((row) => ({ name: RETURN, sum: -row.totalAmount })),
  ]);
  const [payment, debt, credit, next] = isSales
    ? ['수금', '미수금', '선입금', '매출']
    : ['지급', '미지급금', '선지급금', '매입'];
  return [
    ...(kept
      ? [
          `💰 따로 등록한 ${payment} ${formatWon(kept)}은 그대로 남아, 거래처의 다른 ${debt}에 쓰이거나 ${credit}이 됩니다.`,
        ]
      : []),
    ...closings.map((closing) => {
      const [told] = tellClosings([closing]);
      return isLetOff(closing.name) || closing.name === RETURN
        ? `📒 삭제한 거래의 ${told}도 함께 빠졌습니다. 거래를 복구하면 다시 적용됩니다.`
        : `📒 삭제한 거래를 정리했던 ${told} 전표가 남아 있습니다. 그대로 두면 다음 ${next}에서 빠지니 그 전표도 지워 주세요.`;
    }),
  ];
}

/**
 * What deleted sales leave to be done: a deposit that the firm still owes, and an invoice that counts on. What vouchers
 * paid becomes credit by itself, which is said. Call it before the delete, and what it returns with the save.
 */
export function remindersOfDeleting(ids: readonly string[]): (saving: Promise<SaveOutcome>) => Promise<void> {
  const rows = hasFinancePermission() ? ids.flatMap((id) => findLedgerRow(id) ?? []) : [];
  const sales = rows.filter((row) => isPayable(row) && isSalesStatementEvent(row.rawEvent));
  const hasInvoice = sales.some(({ rawEvent }) => invoiceOf(rawEvent));
  const kept = [true, false].flatMap((isSales) => notesOnPaymentsKept(rows, isSales));
  return async (saving) => {
    if ((await saving) === 'failed') return;
    for (const note of kept) showToast(note, 'info');
    offerToKeepMoney(rows);
    if (hasInvoice)
      showToast(
        '🧾 삭제한 매출은 세금계산서를 이미 발행했습니다. 취소된 거래이면 수정세금계산서를 발행해 주세요.',
        'warn',
      );
  };
}
