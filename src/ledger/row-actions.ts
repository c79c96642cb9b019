/** What the statement manager does to documents without opening them. The rows change before any upload. */

import { remindersOfDeleting } from '../books/kept-money';
import { partyNameNow } from '../books/party/rename';
import { reminderOfReopening } from '../books/reopened';
import { sumOf } from '../books/rules/amounts';
import { sumOfShares } from '../books/rules/claims/claims';
import { getLedgerData, isSalesStatementEvent, withLedgerData } from '../books/rules/classify';
import {
  asCorrected,
  asInvoicedNow,
  invoiceToCorrect,
  priceOf,
  tellCorrection,
} from '../books/rules/issued-papers';
import { holderOfProof, isPayable } from '../books/rules/ledger/details';
import { claimOn, findLedgerEvent, findLedgerRow } from '../books/rules/ledger/ledgers';
import {
  deleteWithSettlement,
  openUntilToday,
  reopenByHand,
  setPaymentByHand,
  settleParty,
} from '../books/rules/settlement/booking';
import { provesPayment } from '../books/rules/settlement/payment';
import { togglePayment } from '../books/rules/settlement/payment-badge';
import { auditOfMark, isMarkedPaid } from '../books/rules/settlement/replaced-payment';
import type { EnrichedStatement } from '../books/rules/types';
import { command } from '../core/command';
import { commitRows, findRow } from '../core/data/rows';
import { toastWhenSaved } from '../core/outcome';
import { showToast } from '../core/toast';
import type { CalendarEvent, Row } from '../core/types';
import { financeCommands, requireFinance } from '../core/user/rights';
import { spokenDay } from '../core/values/dates';
import { formatWon } from '../core/values/money';
import { askWhichWay, confirmPresent, whenStill } from '../ui';
import { isSalesSideShown, ledgerView, NO_TICKS } from './view-state';

/**
 * Wording only: the stored tax statuses are the same on both sides, but a sale's invoice is issued
 * and a purchase's is received.
 */
const wordsOf = (isSales: boolean) =>
  isSales
    ? { paid: '수금완료', unpaid: '미수금', issued: '발행완료', unissued: '미발행' }
    : { paid: '지급완료', unpaid: '미지급', issued: '수취완료', unissued: '미수취' };

const PURPOSE = '전표 수금·지급 처리와 삭제';
/**
 * Commands made with this don't call requireFinance themselves. The two toggles do, because their
 * retry depends on the state of the row at the click.
 */
const moneyCommand = financeCommands(PURPOSE);
const FROM_TRASH = '휴지통에서 되살릴 수 있습니다.';

/**
 * The cast holds as long as the audit functions are used for commits of cal_events alone.
 */
const titleOf = (row: Row) => (row as CalendarEvent).title;
/**
 * Deleting with settlement can also bring back rows that merely changed. Those give undefined here
 * and get no entry in the history.
 */
export const titleOfDeleted = (row: Row) => (row.is_deleted ? titleOf(row) : undefined);

/** The history gets an entry for each row that `audit` names. */
const commit = (rows: readonly CalendarEvent[], audit = auditOfMark) =>
  commitRows({ cal_events: rows }, { audit });

export const togglePurchaseStatementPayStatus = command(
  'togglePurchaseStatementPayStatus',
  async (id: string): Promise<void> => {
    const isPaid = () => findLedgerRow(id)?.isPaid;
    // A toggle that runs late could reverse what somebody else has done by then, so the retry is
    // tied to the paid state seen at the click.
    const retry = whenStill(isPaid, () => togglePurchaseStatementPayStatus(id));
    if (!requireFinance(PURPOSE, retry)) return;
    const row = findLedgerRow(id);
    if (!row || !isPayable(row)) return;
    const words = wordsOf(isSalesStatementEvent(row.rawEvent));
    const subject = (amount: number) => `[${row.vendorName}] ${formatWon(amount)}`;
    // Prepared before the toggle, while the row still has its old payment state, and run after the
    // save has been reported.
    const remind = reminderOfReopening([id]);
    const rows = togglePayment(id);
    // The rows change at once and only the saving is awaited later, so the lookup below sees the
    // new state. If a sale of 220,000 gets back a deposit of 50,000, the message names 170,000 as
    // open.
    const saved = commitRows({ cal_events: rows }, { audit: row.title });
    // A deposit that the mark had replaced is there again.
    const open = findLedgerRow(id)?.unpaidAmount ?? row.totalAmount;
    // The direction is read from the result, which relies on togglePayment returning the clicked
    // document first.
    if (!isMarkedPaid(rows[0]!))
      await toastWhenSaved(saved, `🚨 ${subject(open)} → [${words.unpaid} 처리됨]`, 'info');
    else await toastWhenSaved(saved, `✅ ${subject(row.totalAmount)} → [${words.paid}]`);
    await remind(saved);
  },
);

/** Also of a deleted sale, whose invoice was taken back. */
export async function markInvoiceCorrected(id: string): Promise<void> {
  // Looks among all rows, not just the ledger's, since a deleted sale has to be found as well.
  const event = findRow('cal_events', id);
  if (!event || !invoiceToCorrect(event)) return;
  const message = event.is_deleted
    ? '🧾 삭제한 매출의 수정세금계산서를 발행한 것으로 표시되었습니다!'
    : `🧾 ${formatWon(event.amount || 0)}으로 수정세금계산서를 발행한 것으로 표시되었습니다!`;
  await toastWhenSaved(commit([asCorrected(event)], titleOf), message);
}

/** The invoice may have been right from the start, and only the books wrong when it was marked as issued. */
export async function askAboutCorrection(id: string): Promise<void> {
  const event = findRow('cal_events', id);
  if (!event || !invoiceToCorrect(event)) return;
  // With a price above zero, the invoice may have been issued for the present contents from the
  // start. Without one, the alternative offered is that no invoice was ever issued.
  const isSold = priceOf(event) > 0;
  const answer = await askWhichWay({
    title: '수정세금계산서를 발행하셨나요?',
    text: `${tellCorrection(event)}\n발행 완료로 표시한 뒤에 바뀌었습니다.`,
    choices: {
      corrected: '수정세금계산서 발행함',
      right: isSold ? '처음부터 바뀐 내용으로 발행함' : '세금계산서를 발행한 적 없음',
    },
  });
  if (answer === 'corrected') return markInvoiceCorrected(id);
  // Looked up again because the event read before the question may be outdated, and committing
  // that copy would overwrite newer changes. Dismissing the question changes nothing.
  const present = findRow('cal_events', id);
  if (!answer || !present || !invoiceToCorrect(present)) return;
  const message = '🧾 수정할 세금계산서가 없는 것으로 표시되었습니다!';
  await toastWhenSaved(commit([asInvoicedNow(present)], titleOf), message);
}

export const togglePurchaseStatementTaxStatus = command(
  'togglePurchaseStatementTaxStatus',
  async (id: string): Promise<void> => {
    const taxStatus = () => findLedgerEvent(id)?.tax_invoice_status;
    const retry = whenStill(taxStatus, () => togglePurchaseStatementTaxStatus(id));
    if (!requireFinance(PURPOSE, retry)) return;
    const event = findLedgerEvent(id);
    if (!event) return;
    const words = wordsOf(isSalesStatementEvent(event));
    // An invoice that no longer matches the books needs an answer from the user; a plain toggle
    // couldn't record which of the two was right.
    if (invoiceToCorrect(event)) return askAboutCorrection(id);
    // For a return, the proof can sit with the original sale. Its status is then changed there,
    // and the message names the day of that sale.
    const sale = holderOfProof(event);
    if (sale !== event)
      return showToast(
        `🧾 반품은 ${spokenDay(sale.start_date)}에 판매한 건의 세금계산서에 들어 있습니다. 발행 여부는 그 건에서 바꿔 주세요.`,
        'info',
      );
    const before = event.tax_invoice_status || 'unissued';
    const { replacedTaxStatus: replaced } = getLedgerData(event);
    // From 'none' the first click gives 'issued' and remembers { status: 'none', by: 'issued' }.
    // On the second click the present status equals `by`, so 'none' returns instead of 'unissued'.
    // If the status was changed some other way in between, `by` no longer matches and the plain
    // alternation applies.
    const next = ['unissued', 'none'].includes(before) ? 'issued' : 'unissued';
    // A second click puts back what the first one replaced, such as "paid by card".
    const tax_invoice_status = replaced?.by === before ? replaced.status : next;
    const message =
      tax_invoice_status === 'issued'
        ? `🧾 세금계산서 [${words.issued}]로 표시되었습니다!`
        : tax_invoice_status === 'unissued'
          ? `⏳ 세금계산서 [${words.unissued}] 상태로 전환되었습니다.`
          : '↩️ 세금계산서 표시를 되돌렸습니다.';
    const clicked = withLedgerData(
      { ...event, tax_invoice_status },
      { replacedTaxStatus: { status: before, by: tax_invoice_status } },
    );
    await toastWhenSaved(commit([clicked], titleOf), message, 'info');
  },
);

/** What is still to be paid of everything that is open, and what the party's credit pays of it. */
export function sumToSettle(party: string, isSales: boolean): string {
  const { open, total } = claimOn(party, isSales);
  // The shares are what is open before credit, the total what remains after it. Shares of 300,000
  // and a total of 250,000 mean that 50,000 of credit is used, which the text adds after the
  // total.
  const credit = sumOfShares(open) - total;
  const sum = `총 ${formatWon(total)}`;
  return credit > 0 ? `${sum}, ${isSales ? '선입금' : '선지급금'} ${formatWon(credit)} 충당` : sum;
}

export const settleAllUnpaidForVendor = moneyCommand(
  'settleAllUnpaidForVendor',
  async (name: string = '') => {
    const asked = (name || ledgerView.get().psmSelectedVendor).trim();
    if (!asked) return;
    // Resolved at each use, so a rename while the question is open doesn't lose the party. The
    // side, in contrast, is fixed once, so switching the view can't redirect the settlement.
    const party = () => partyNameNow(asked);
    const isSales = isSalesSideShown();
    const words = wordsOf(isSales);
    const openCount = () => openUntilToday(party(), isSales).length;
    if (!openCount()) return showToast(`이미 모든 전표가 ${words.paid} 상태입니다.`, 'info');
    const subject = () =>
      `[${party()}] ${words.unpaid} 전표 ${openCount()}건 (${sumToSettle(party(), isSales)})`;
    const text = () => (openCount() ? `${subject()}을 오늘 날짜로 모두 ${words.paid} 처리할까요?` : '');
    if (!(await confirmPresent(text, { confirmLabel: `일괄 ${words.paid}` }))) return;
    // Must be built before settleParty runs: afterwards the documents are no longer open, and the
    // count and sum would be wrong.
    const done = `✅ ${subject()} 일괄 완료 처리!`;
    await toastWhenSaved(commit(settleParty(party(), isSales)), done);
  },
);

/**
 * A snapshot, so the batch keeps its ids after the ticks are cleared.
 */
const tickedIds = () => [...ledgerView.get().psmSelectedStatementIds];
const clearTicks = () => ledgerView.patch({ psmSelectedStatementIds: NO_TICKS });

/**
 * Ids whose row is gone are dropped silently, as are rows that can't be paid.
 */
const payableRows = (ids: readonly string[]) =>
  ids.flatMap((id) => findLedgerRow(id) ?? []).filter(isPayable);

/**
 * What a question is about: "전표 3건 (거래처 2곳 · 매출 220,000원 · 수금 50,000원)". A colleague may have given a ticked
 * row to another party.
 */
function countAndSums(rows: readonly EnrichedStatement[], isSales = isSalesSideShown()): string {
  const [billing, paying] = isSales ? ['매출', '수금'] : ['매입', '지급'];
  const isVoucher = (row: EnrichedStatement) => row.isSettlementHistory;
  const billed = sumOf(rows, (row) => (isVoucher(row) ? 0 : row.totalAmount));
  // A voucher counts as money paid, never as billing. Without a paid amount its total is used with
  // the sign turned, so a total of -50,000 adds 50,000.
  const paid = sumOf(rows, (row) => (isVoucher(row) ? row.paidAmount || -row.totalAmount : 0));
  const parties = new Set(rows.map(({ vendorName }) => vendorName)).size;
  // Zero sums and a single party yield falsy entries, which the filter removes; if nothing is
  // left, the brackets go too.
  const facts = [
    parties > 1 && `거래처 ${parties}곳`,
    billed && `${billing} ${formatWon(billed)}`,
    paid && `${paying} ${formatWon(paid)}`,
  ].filter(Boolean);
  return `전표 ${rows.length}건${facts.length ? ` (${facts.join(' · ')})` : ''}`;
}

export const batchSettleSelectedPurchaseStatements = moneyCommand(
  'batchSettleSelectedPurchaseStatements',
  async (mode: 'paid' | 'unpaid' | 'tax_issued' = 'paid') => {
    const ticked = tickedIds();
    if (!payableRows(ticked).length) return showToast('먼저 체크박스로 처리할 전표를 선택해 주세요!', 'warn');
    const words = wordsOf(isSalesSideShown());
    const mark = { paid: words.paid, unpaid: words.unpaid, tax_issued: `세금계산서 ${words.issued}` }[mode];
    const text = () => {
      const rows = payableRows(ticked);
      return rows.length ? `선택한 ${countAndSums(rows)}을 모두 [${mark}] 처리할까요?` : '';
    };
    if (!(await confirmPresent(text, { confirmLabel: '일괄 처리' }))) return;
    // Cleared only after a yes, so cancelling keeps the selection. The rows are then read once
    // more, because some may have changed during the question.
    clearTicks();
    const rows = payableRows(ticked);
    const ids = rows.map(({ id }) => id);
    const subject = `선택한 전표 ${ids.length}건이 일괄`;
    if (mode === 'tax_issued') {
      // The assertion relies on the ids coming from rows found just above, with no await in
      // between.
      const events = ids.map((id) => findLedgerEvent(id)!);
      // With an invoice besides, the VAT of a card slip would count twice.
      const issued = events
        .filter((event) => !provesPayment(event.tax_invoice_status))
        .map((event) => ({ ...event, tax_invoice_status: 'issued' }));
      // Of five documents with two proven by card slip or cash receipt, three are marked and the
      // message reports two left alone. If all are proven, nothing is committed.
      const left = events.length - issued.length;
      const proven = left ? `카드전표·현금영수증이 있는 ${left}건은 그대로 두었습니다.` : '';
      if (!issued.length) return showToast(`🧾 ${proven}`, 'info');
      return toastWhenSaved(
        commit(issued, titleOf),
        `🧾 선택한 전표 ${issued.length}건이 일괄 [세금계산서 ${words.issued}] 처리되었습니다! ${proven}`.trim(),
      );
    }
    if (mode === 'paid')
      return toastWhenSaved(
        commit(setPaymentByHand(ids, mode)),
        `✅ ${subject} [${words.paid}] 처리되었습니다!`,
      );
    // As with the single toggle, the reminder has to be prepared before the documents are
    // reopened.
    const remind = reminderOfReopening(ids);
    const saved = commit(reopenByHand(ids));
    await toastWhenSaved(saved, `🚨 ${subject} [${words.unpaid}] 처리되었습니다!`, 'info');
    return remind(saved);
  },
);

/**
 * Counts only rows that still exist, and calls `subjectOf` only if there is at least one. Callers
 * may therefore rely on a first row.
 */
const confirmDeleting = (ids: readonly string[], subjectOf: (rows: EnrichedStatement[]) => string) =>
  confirmPresent(
    () => {
      const rows = ids.flatMap((id) => findLedgerRow(id) ?? []);
      return rows.length ? `${subjectOf(rows)}을 삭제할까요?\n${FROM_TRASH}` : '';
    },
    { confirmLabel: '삭제', danger: true },
  );

export const deletePurchaseStatementById = moneyCommand('deletePurchaseStatementById', async (id: string) => {
  // The side comes from the document itself, as an id alone doesn't tell whether it belongs to the
  // side on show.
  const subjectOf = ([row]: EnrichedStatement[]) =>
    `[${row!.vendorName}] ${row!.date} ${countAndSums([row!], isSalesStatementEvent(row!.rawEvent))}`;
  if (!(await confirmDeleting([id], subjectOf))) return;
  const ticks = new Set(ledgerView.get().psmSelectedStatementIds);
  // Works on a copy of the set and patches the view only if this document was ticked; the other
  // ticks stay.
  if (ticks.delete(id)) ledgerView.patch({ psmSelectedStatementIds: ticks });
  // Collected while the document is still in place, since it is in the trash once the commit below
  // has run.
  const remind = remindersOfDeleting([id]);
  const saving = commit(deleteWithSettlement([id]), titleOfDeleted);
  await toastWhenSaved(saving, '🗑️ 선택한 전표 내역이 삭제(휴지통 이동)되었습니다.', 'info');
  await remind(saving);
});

export const batchDeleteSelectedPurchaseStatements = moneyCommand(
  'batchDeleteSelectedPurchaseStatements',
  async () => {
    const ticked = tickedIds();
    if (!ticked.length) return showToast('먼저 체크박스로 삭제할 전표를 선택해 주세요!', 'warn');
    if (!(await confirmDeleting(ticked, (rows) => `선택한 ${countAndSums(rows)}`))) return;
    clearTicks();
    // Documents that disappeared during the question are left out, so the message counts what is
    // really handed over. Unlike batch settling, this also takes rows that aren't payable.
    const ids = ticked.filter(findLedgerEvent);
    const remind = remindersOfDeleting(ids);
    const saving = commit(deleteWithSettlement(ids), titleOfDeleted);
    await toastWhenSaved(saving, `🗑️ 선택한 전표 ${ids.length}건이 일괄 삭제되었습니다.`, 'info');
    await remind(saving);
  },
);
