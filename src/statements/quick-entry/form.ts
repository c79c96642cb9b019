/** The one-line entry of a statement. */

import { followProof } from '../../books/documents/proof';
import {
  amountsOf,
  BLANK_ENTRY,
  isAdvance,
  type QuickEntry,
  quickLedgerEntry,
  vatModeOfEntry,
} from '../../books/documents/quick-entry';
import { bookEntry } from '../../books/entries';
import { isOnlySupplier } from '../../books/party/directory';
import { followRenames } from '../../books/party/rename';
import { NO_CLIENT, resolveParty } from '../../books/party/vendors';
import { toWon } from '../../books/rules/amounts';
import { isOnOtherSideOnly } from '../../books/rules/ledger/ledgers';
import { statusOfPayment } from '../../books/rules/settlement/payment';
import { billingQuestion, restQuestion } from '../../calendar/actions/billing-question';
import { askAboutDeposit, mayHoldDeposit } from '../../calendar/actions/deposit-question';
import { askIfBookedTwice } from '../../calendar/actions/double-costs';
import {
  askAboutDeliveries,
  deliveriesOf,
  type Invoice,
  markInvoiced,
} from '../../calendar/actions/invoice-question';
import { partyMeant } from '../../calendar/actions/party-question';
import { siteOfPurchase } from '../../calendar/actions/site-question';
import { command } from '../../core/command';
import { toastWhenSaved } from '../../core/outcome';
import { showToast } from '../../core/toast';
import { holds } from '../../core/user/desk';
import { shortDay, today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { bookingDay, isSalesSideShown, ledgerView, showParty } from '../../ledger/view-state';
import { askWhichSide } from '../../ledger/voucher/questions';
import {
  createDraft,
  followToday,
  holdsUnreadNumber,
  inBackground,
  isProposed,
  observable,
  singleFlight,
  withPresentAnswers,
} from '../../ui';
import { nounsOf } from '../nouns';
import { MANAGER_ID } from '../state';

export const quickDraft = createDraft(BLANK_ENTRY);
followRenames(quickDraft, 'party');

/** Stay for the next line, as several papers are often entered one after the other. */
const KEPT = ['party', 'payStatus', 'taxStatus'] as const;
/** Also of a party that was looked at in the ledger. */
export const LAST_LINE = 'last-line';

const paidWith = ({ taxStatus }: QuickEntry) => (taxStatus === 'cash_receipt' ? 'cash' : 'paid');
followProof(quickDraft, ['taxStatus', 'payStatus'], { open: 'unpaid', paid: paidWith }, LAST_LINE);

function isLineEmpty(): boolean {
  const { items, amount } = quickDraft.get();
  return !items.trim() && !amount;
}

/**
 * At another visit, for another party and on the other side of the books, they would say that money has moved which
 * hasn't.
 */
export function forgetLastLine(keys: readonly (typeof KEPT)[number][] = KEPT): void {
  const left = keys.filter((key) => quickDraft.originOf(key) === LAST_LINE);
  quickDraft.set(Object.fromEntries(left.map((key) => [key, BLANK_ENTRY[key]])), 'initial');
}
quickDraft.on(({ keys, origin }) => {
  if (keys.includes('party') && origin === 'user') forgetLastLine(['payStatus', 'taxStatus']);
});
let { psmActiveLedgerMode: lastSide, psmSelectedVendor: lastParty } = ledgerView.get();
ledgerView.on(({ psmActiveLedgerMode: side, psmSelectedVendor: party }) => {
  if (side !== lastSide) forgetLastLine();
  // A line that was moved to another party, or a party that got another name: the next line is for the one in sight,
  // and for nobody while all are.
  else if (party !== lastParty && quickDraft.originOf('party') === LAST_LINE && isLineEmpty())
    quickDraft.set({ party }, LAST_LINE);
  [lastSide, lastParty] = [side, party];
});

/** An emptied line waits for the next statement, which needn't be of the day that was chosen for the last one. */
const mayTakeNewDay = () => isProposed(quickDraft, 'date') || isLineEmpty();
followToday(quickDraft, 'date', mayTakeNewDay, bookingDay);

export const isQuickFormShown = observable(false);
holds([quickDraft.keep, isQuickFormShown.keep], {
  storedAs: 'statement-line',
  name: '한 줄 전표 입력',
  isUnsaved: () => !isLineEmpty(),
  modalId: MANAGER_ID,
});

export const toggleQuickPurchaseStatementForm = command('toggleQuickPurchaseStatementForm', () => {
  if (!isQuickFormShown.get()) {
    quickDraft.autofill('opening', { date: bookingDay() }, [LAST_LINE]);
    const party = ledgerView.get().psmSelectedVendor;
    if (party) quickDraft.set({ party }, LAST_LINE);
  }
  isQuickFormShown.set(!isQuickFormShown.get());
});

function successText(entry: QuickEntry, isSales: boolean, creditUsed: number): string {
  const { party, date } = entry;
  const total = formatWon(amountsOf(entry, isSales).total);
  if (isAdvance(entry))
    return `💰 [${party}] ${isSales ? '선입금(선수금)' : '선지급금(선급금)'} ${total}이 등록되었습니다! (향후 전표 자동 차감)`;
  const subject = `✅ [${party}] ${isSales ? '출고·매출전표' : '거래명세표'}`;
  if (creditUsed > 0)
    return `${subject}(${total}) 등록 · 기존 ${isSales ? '선입금' : '선지급'} ${formatWon(creditUsed)} 자동 차감 완료!`;
  // The states and the day may have stayed from the line before, which was another party's.
  const day = date === bookingDay() ? '' : ` · ${shortDay(date)}`;
  const { paid, invoice } = nounsOf(isSales);
  const state = { prepaid: ' · 선입', paid: ` · ${paid}`, cash: ` · 현금 ${paid}`, unpaid: '' }[
    entry.payStatus
  ];
  const proofs = {
    ...{ unissued: '', issued: ` · 계산서${invoice}완료` },
    ...{ card: ' · 카드전표', cash_receipt: ' · 현금영수증' },
  };
  const proof = proofs[entry.taxStatus];
  return `${subject}(${total}${day}${state}${proof}${vatModeOfEntry(entry, isSales) === 'none' ? ' · 세액0원' : ''})가 등록되었습니다!`;
}

/** Somebody who has paid at the counter owes nothing, and needn't say his name. */
export const mayBeNameless = ({ payStatus }: QuickEntry, isSales: boolean) =>
  isSales && (payStatus === 'paid' || payStatus === 'cash');

function problemOf(entry: QuickEntry, isSales: boolean): string | undefined {
  if (!entry.party)
    return isSales ? '🏢 매출거래처명(고객사)을 입력해 주세요!' : '🏢 매입거래처명을 입력해 주세요!';
  return amountsOf(entry, isSales).total > 0 ? undefined : '💰 총 합계 금액을 입력해 주세요!';
}

/**
 * The entry as the invoice for what the books hold, if they do. Its printed sum holds the VAT, and is easily typed where
 * a party's prices are asked for without it.
 */
const invoiceIn = (entry: QuickEntry, isSales: boolean): Invoice | undefined =>
  [amountsOf(entry, isSales).total, toWon(entry.amount)]
    .map((total) => ({
      ...{ party: entry.party, isSales, date: entry.date, total },
      isPaid: entry.payStatus !== 'unpaid',
    }))
    .find((invoice) => deliveriesOf(invoice).length);

/**
 * For whom the side of the ledger that is open is unusual: where a colleague has left the purchases open, a customer's
 * order would become a debt. The line stays typed: on the other side, its amount may be meant without VAT.
 */
const isSideUnusual = (party: string, isSales: boolean) =>
  isSales ? isOnlySupplier(party) : isOnOtherSideOnly(party, false);

async function isMeantForSide(party: string, isSales: boolean): Promise<boolean> {
  const side = await askWhichSide(party, isSales, '이번 거래는');
  if (!side || (side === 'sales') === isSales) return side !== undefined;
  ledgerView.patch({ psmActiveLedgerMode: side, psmSelectedVendor: party });
  showToast(`${isSales ? '매입' : '매출'} 장부로 바꾸었습니다. 금액을 확인하고 다시 등록해 주세요.`, 'info');
  return false;
}

/** Before the wait for the cloud, during which the next line may already be typed. */
function startNextLine(): void {
  quickDraft.set({ items: '', memo: '', amount: 0 });
  const { date, party, payStatus, taxStatus } = quickDraft.get();
  quickDraft.set({ party, payStatus, taxStatus }, LAST_LINE);
  // A day that nobody chose goes on with the calendar, even under a line that is half typed at midnight.
  if (!isProposed(quickDraft, 'date')) quickDraft.set({ date }, LAST_LINE);
}

/** The line as it is to be booked, or the deliveries that it is the invoice of. Nothing when the user goes back to it. */
async function askBeforeBooking() {
  if (holdsUnreadNumber('#psm-quick-form-box')) return undefined;
  const typed = quickDraft.get();
  const isSales = isSalesSideShown();
  const entry: QuickEntry = {
    ...typed,
    date: typed.date || today(),
    party: resolveParty(typed.party).name || (mayBeNameless(typed, isSales) ? NO_CLIENT : ''),
    items: typed.items.trim(),
    memo: typed.memo.trim(),
  };
  const problem = problemOf(entry, isSales);
  if (problem) return void showToast(problem, 'warn');

  const party = await partyMeant(entry.party);
  if (party === undefined) return undefined;
  if (party !== entry.party) quickDraft.set({ party });
  entry.party = party;

  if (isSideUnusual(entry.party, isSales) && !(await isMeantForSide(entry.party, isSales))) return undefined;

  if (!isSales) {
    const site = await siteOfPurchase(entry);
    if (site === undefined) return undefined;
    entry.memo = site;
  }

  const isPaidSale = isSales && entry.payStatus !== 'unpaid' && !isAdvance(entry);
  const { total } = amountsOf(entry, isSales);
  const bill = {
    party: entry.party,
    text: `${entry.items} ${entry.memo}`,
    amount: total,
    date: entry.date,
    received: isPaidSale ? total : 0,
  };
  const invoice = entry.taxStatus === 'issued' && !isAdvance(entry) ? invoiceIn(entry, isSales) : undefined;
  const invoiced = invoice ? await askAboutDeliveries(invoice, deliveriesOf(invoice)) : [];
  if (!invoiced) return undefined;
  if (invoiced.length) return { entry, isSales, invoiced };
  const question = isSales ? billingQuestion(bill) : restQuestion(bill, false);
  const ask = isAdvance(entry) || invoice ? undefined : question;
  if (ask && !(await ask())) return undefined;
  const money = { party: entry.party, before: 0, typed: isPaidSale ? total : 0 };
  const answered = mayHoldDeposit(money) ? await askAboutDeposit(money) : undefined;
  if (answered === null) return undefined;
  const paid = answered?.usesCredit && {
    paid: answered.received,
    payStatus: statusOfPayment(answered.received, total),
  };
  return { entry, isSales, paid };
}

export const submitQuickPurchaseStatement = command(
  'submitQuickPurchaseStatement',
  singleFlight(async (): Promise<void> => {
    const answered = await withPresentAnswers(askBeforeBooking);
    if (!answered) return;
    const { entry, isSales, invoiced, paid } = answered;
    if (invoiced) {
      startNextLine();
      showParty(entry.party, isSales ? 'sales' : 'purchase', invoiced[0]);
      return markInvoiced(invoiced, isSales);
    }
    const { psmSelectedBook, psmActiveLedgerMode } = ledgerView.get();
    const booked = bookEntry({ ...quickLedgerEntry(entry, isSales, psmSelectedBook), ...paid });
    if ('problem' in booked) return showToast(booked.problem, 'warn');
    startNextLine();
    showParty(entry.party, psmActiveLedgerMode, booked.event.id);
    const text = successText(entry, isSales, booked.creditUsed) + booked.repeatNote;
    inBackground(() => toastWhenSaved(booked.outcome, text).then(() => askIfBookedTwice(booked.event)));
  }),
);
