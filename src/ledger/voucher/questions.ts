/** Asks what a new document can't tell by itself, and would be booked wrongly by a guess. */

import {
  isAdvance,
  isSalesDirection,
  isSettlement,
  SETTLEMENT_KINDS,
} from '../../books/documents/directions';
import { isOpeningForm } from '../../books/documents/document';
import {
  restOf,
  type VoucherForm,
  withDirection,
  withPaidAmount,
  withPayStatus,
  withTypedAmount,
} from '../../books/documents/form-rules';
import { formForDocument } from '../../books/documents/form-values';
import { sumOf } from '../../books/rules/amounts';
import { bookWithoutMoney } from '../../books/rules/books';
import { sumOfShares } from '../../books/rules/claims/claims';
import { closedBy, isPayable, paidByHand } from '../../books/rules/ledger/details';
import {
  claimOn,
  computePartyCurrentUnpaid,
  findLedgerRow,
  getPartyLedger,
} from '../../books/rules/ledger/ledgers';
import { purposesOf } from '../../books/rules/purpose';
import { returnedOf } from '../../books/rules/reductions';
import { paymentOf, rowsLike } from '../../books/rules/repeats';
import type { EnrichedStatement, Refund } from '../../books/rules/types';
import { nameOfMoney } from '../../books/titles/money-name';
import { billingQuestion, restQuestion } from '../../calendar/actions/billing-question';
import { askAboutDeposit, mayHoldDeposit, sumReceived } from '../../calendar/actions/deposit-question';
import type { Invoice } from '../../calendar/actions/invoice-question';
import { siteOfPurchase, siteOfReturn } from '../../calendar/actions/site-question';
import { formatWon } from '../../core/values/money';
import { inBrackets, withOthers } from '../../core/values/text';
import { askWhichWay, confirmAction } from '../../ui';

const billOf = ({ party, memo, items, total, date }: VoucherForm) => ({
  ...{ party, amount: total, date },
  text: [...items.map(({ name }) => name), memo].join(' '),
});

/** The new document as a tax invoice; nothing when it is none. */
export function invoiceIn(form: VoucherForm): Invoice | undefined {
  const { id, direction, vatMode, payMethod, hasTaxInvoice, party, date, total, paid } = form;
  const isInvoice =
    !id &&
    !isSettlement(direction) &&
    total > 0 &&
    hasTaxInvoice &&
    vatMode !== 'none' &&
    payMethod !== '카드';
  return isInvoice ? { party, isSales: direction === 'sales', date, total, isPaid: paid > 0 } : undefined;
}

async function withSaleAnswers(form: VoucherForm, isNewWork: boolean): Promise<VoucherForm | undefined> {
  const { party, paid } = form;
  const ask = isNewWork ? undefined : billingQuestion({ ...billOf(form), received: paid });
  if (ask && !(await ask())) return undefined;
  const money = { party, before: 0, typed: paid };
  if (!mayHoldDeposit(money)) return form;
  const answered = await askAboutDeposit(money);
  if (!answered?.usesCredit) return answered ? form : undefined;
  return withPaidAmount(form, answered.received);
}

/** The cost of work or goods for which there is no statement, such as a day's wages. */
const asPaidCost = (form: VoucherForm): VoucherForm => ({
  ...form,
  ...{ direction: 'purchase', payStatus: 'paid', vatMode: 'none' },
  ...{ supply: form.paid, vat: 0, total: form.paid, items: [] },
  memo: form.memo === SETTLEMENT_KINDS.payment.memo ? '인건비·경비' : form.memo,
});

/** The rest after an advance that waits for its bill: as a mere payment, neither the sale nor the cost of the work would be known. */
function asDeal(form: VoucherForm): { deal?: VoucherForm; isCertain?: boolean } {
  const { party, paid, date, memo, ledgerBook } = form;
  if (bookWithoutMoney(ledgerBook)) return {};
  const isSales = isSalesDirection(form.direction);
  const names = nameOfMoney(memo);
  const purposes = purposesOf({ party, isSales, sum: paid, date, isMoved: true, names, work: memo });
  const rest = purposes.find((purpose) => purpose.is === 'rest');
  if (!rest) return {};
  const bill = withDirection(form, isSales ? 'sales' : 'purchase');
  const priced = withTypedAmount(bill, 'total', paid + rest.advance);
  return { deal: withPaidAmount(priced, paid), isCertain: !purposes[1] };
}

/** What was paid for an order that isn't done or not paid in full yet: whoever paid gets it back when it is cancelled. */
const depositsOf = (party: string, isSales: boolean, day: string) =>
  getPartyLedger(party, isSales)
    .filter((row) => isPayable(row) && (row.date > day || row.unpaidAmount > 0))
    .map((row) => ({ row, amount: paidByHand(row) }));

interface Received {
  row: EnrichedStatement;
  amount: number;
}

/**
 * What the next sale or purchase would be paid with. It may stand on a job whose price was lowered after it was paid, or
 * as the deposit of a cancelled one.
 */
function creditsFor({ party, paid }: VoucherForm, isSales: boolean): readonly Received[] {
  const { credits, day } = claimOn(party, isSales);
  return sumOfShares(credits) < paid ? depositsOf(party, isSales, day) : credits;
}

/** All that came in, last what is more than its job comes to now: it may have paid the client's other debts since. */
function receiptsFrom(party: string): readonly Received[] {
  const rows = getPartyLedger(party, true).filter((row) => !closedBy(row));
  const isSurplus = (row: EnrichedStatement) => isPayable(row) && paidByHand(row) > row.totalAmount;
  const sorted = [...rows.filter((row) => !isSurplus(row)), ...rows.filter(isSurplus)];
  return sorted.map((row) => ({ row, amount: paymentOf(row).sum }));
}

const lessRefund = (form: VoucherForm, refund: Refund): VoucherForm => ({
  ...withPaidAmount(form, form.paid - refund.sum),
  refund,
});

/**
 * The party's own payments, or the firm's to the party, less what is given back of them: one that holds all of it, else the
 * latest ones.
 */
function asRefund(
  { paid, date, ledgerBook: book }: VoucherForm,
  isSales: boolean,
  received: readonly Received[],
): readonly VoucherForm[] | undefined {
  const sources = new Map<string, { form: VoucherForm; amount: number }>();
  for (const { row, amount } of received) {
    const { id } = row.rawEvent;
    const known = sources.get(id)?.amount ?? 0;
    sources.set(id, { form: formForDocument(findLedgerRow(id) ?? row, isSales), amount: known + amount });
  }
  const latest = [...sources.values()].toReversed();
  const whole =
    latest.find(({ form, amount }) => Math.min(form.paid, amount) >= paid) ??
    latest.find(({ form }) => form.paid >= paid);
  if (whole) return [lessRefund(whole.form, { date, sum: paid, book })];
  let rest = paid;
  const refunds = latest.flatMap(({ form, amount }) => {
    const sum = Math.min(rest, form.paid, amount);
    rest -= sum;
    return sum > 0 ? lessRefund(form, { date, sum, book }) : [];
  });
  return rest ? undefined : refunds;
}

const nameOfGoods = ({ items, memo }: VoucherForm) => withOthers(items[0]?.name || memo, items.length);

/** The jobs for which nothing is left of what had come in. */
function jobsWithoutMoney(refunds: readonly VoucherForm[]): VoucherForm[] {
  const emptied = new Set(refunds.flatMap(({ id, paid }) => (paid ? [] : id)));
  const paidBy = refunds.flatMap(({ id }) => findLedgerRow(id)?.settledAllocations ?? []);
  const ids = new Set([...refunds, ...paidBy].map(({ id }) => id));
  return [...ids].flatMap((id) => {
    const row = findLedgerRow(id);
    if (!row || !isPayable(row) || (paidByHand(row) && !emptied.has(id))) return [];
    const payers = getPartyLedger(row.vendorName, true).filter(({ settledAllocations }) =>
      settledAllocations.some((each) => each.id === id),
    );
    if (payers.some((payer) => !emptied.has(payer.id))) return [];
    return refunds.find((refund) => refund.id === id) ?? formForDocument(row, true);
  });
}

/** All that came in for a job is back with its client. Whether the work is still to be done, only the user knows. */
async function withCancelledWork(
  refunds: readonly VoucherForm[],
): Promise<readonly VoucherForm[] | undefined> {
  const jobs = jobsWithoutMoney(refunds);
  const [job] = jobs;
  if (!job) return refunds;
  const total = formatWon(sumOf(jobs, (each) => each.total));
  const answer = await askWhichWay({
    title: '일도 취소되었나요?',
    text: `받은 돈을 모두 돌려주면 [${job.party}]의 ${inBrackets(withOthers(nameOfGoods(job), jobs.length))} 청구액 ${total}이 미수금으로 남습니다.\n취소된 일이면 청구액도 함께 지웁니다.`,
    choices: { cancelled: '취소된 일', 'goes-on': '일은 그대로' },
    isEven: true,
  });
  if (answer !== 'cancelled') return answer && refunds;
  // What came back of it is off the books already.
  const cancelled = jobs.map((each) => withTypedAmount(each, 'total', returnedOf(each.id)));
  return [...refunds.filter(({ id }) => !jobs.some((each) => each.id === id)), ...cancelled];
}

/**
 * Money that went to somebody to whom nothing was owed: as a mere payment, no profit would know of it. `isRefund`: the user
 * has said that it went back.
 */
async function withPaymentAnswer(
  form: VoucherForm,
  isRefund: boolean,
): Promise<VoucherForm | readonly VoucherForm[] | undefined> {
  if (computePartyCurrentUnpaid(form.party, false)) return form;
  const { deal, isCertain } = isRefund ? {} : asDeal(form);
  if (isCertain) return deal;
  const credit = asRefund(form, true, creditsFor(form, true));
  const refund = credit ?? asRefund(form, true, receiptsFrom(form.party));
  if (isRefund && refund) return withCancelledWork(refund);
  const refundChoice = refund ? [{ value: 'refund', label: '받은 돈 환불' } as const] : [];
  const reason = credit ? '환불로 적어야 다음 매출에서 빠지지 않습니다' : '환불로 적어 주세요';
  const answer = await askWhichWay({
    title: '무엇에 준 돈인가요?',
    text: `장부에 ${form.party} 앞으로 줄 돈이 없습니다. 지금 준 ${formatWon(form.paid)}은 어느 쪽인가요?\n인건비나 경비로 적어야 순수익에서 빠집니다.${
      refund ? `\n받은 돈을 돌려주었으면 ${reason}.` : ''
    }`,
    choices: [
      ...(deal ? [{ value: 'rest', label: '선금의 잔금' } as const] : []),
      { value: 'advance', label: '미리 준 돈' },
      ...(credit ? [] : refundChoice),
      { value: 'cost', label: '인건비·경비' },
      ...(credit ? refundChoice : []),
    ],
  });
  if (answer === 'refund') return refund && withCancelledWork(refund);
  if (answer === 'rest') return deal;
  return answer === 'cost' ? asPaidCost(form) : answer && form;
}

/** A supplier returns an advance: as a mere collection, the advance would pay the next purchase all the same. */
async function withCollectionAnswer(
  form: VoucherForm,
): Promise<VoucherForm | readonly VoucherForm[] | undefined> {
  const { deal, isCertain } = asDeal(form);
  if (isCertain) return deal;
  const refund = computePartyCurrentUnpaid(form.party, true)
    ? undefined
    : asRefund(form, false, creditsFor(form, false));
  if (!refund) return form;
  const answer = await askWhichWay({
    title: '무슨 돈인가요?',
    text: `장부에 ${form.party}에서 받을 돈은 없고, ${form.party}에 준 돈이 있습니다. 지금 받은 ${formatWon(form.paid)}은 어느 쪽인가요?\n준 돈을 돌려받았으면 환불로 적어야 다음 매입에서 빠지지 않습니다.`,
    choices: { income: '매출로 받은 돈', refund: '준 돈 환불' },
  });
  return answer === 'refund' ? refund : answer && form;
}

/** A debt must not be booked for a claim. `deal`: "이번 거래는" */
export function askWhichSide(party: string, isSupplier: boolean, deal: string) {
  const sale = { value: 'sales', label: '매출 (받을 돈)' } as const;
  const purchase = { value: 'purchase', label: '매입 (줄 돈)' } as const;
  return askWhichWay({
    title: '매출인가요, 매입인가요?',
    text: `${party}: 지금까지 ${isSupplier ? '매입처' : '매출처'}로만 등록된 거래처입니다. ${deal} 어느 쪽인가요?`,
    choices: isSupplier ? [sale, purchase] : [purchase, sale],
  });
}

/**
 * For a new document that its party has moved to the other side than it was begun on. It may be a supplier's first order
 * or a purchase begun among the sales.
 */
export async function withSideAnswer(form: VoucherForm): Promise<VoucherForm | undefined> {
  const { party, total } = form;
  // Without goods or a price it is money between them, for what the party's own side has open.
  if (isSettlement(form.direction)) return form;
  const direction = await askWhichSide(party, form.direction === 'purchase', `이번 ${formatWon(total)}은`);
  return direction && withDirection(form, direction);
}

/**
 * Two people easily note the same payment or statement, and one of them may have noted it in parts. `changed`: the rows of
 * colleagues since the form was opened.
 */
export function isOtherThanColleagues(
  { id, party, direction, date, total, paid }: VoucherForm,
  changed: ReadonlySet<string>,
): boolean | Promise<boolean> {
  if (id) return true;
  const isSales = isSalesDirection(direction);
  const isBill = !isSettlement(direction);
  const sum = isBill ? total : paid;
  const isChanged = (row: EnrichedStatement) => changed.has(row.id);
  const isRepeated = rowsLike(party, isSales, isBill, { date, sum }).some(isChanged);
  const open = computePartyCurrentUnpaid(party, isSales);
  const isTooMuch = !isBill && !isAdvance(direction) && paid > open;
  const isPaidMeanwhile =
    isTooMuch && getPartyLedger(party, isSales).some((row) => isChanged(row) && paymentOf(row).sum > 0);
  if (!isRepeated && !isPaidMeanwhile) return true;
  return confirmAction({
    title: '이미 적은 거래인가요?',
    text: isRepeated
      ? `그 사이 다른 기기에서 [${party}] ${date}에 같은 금액 ${formatWon(sum)}을 적었습니다.\n같은 거래이면 취소해 주세요.`
      : `그 사이 다른 기기에서 [${party}] 장부가 바뀌어 남은 잔액은 ${formatWon(open)}입니다.\n지금 적는 ${formatWon(sum)}이 이미 적은 돈이면 취소해 주세요.`,
    confirmLabel: '따로 등록',
  });
}

/** Two people have noted money on the same statement: what was typed here may come on top of the colleague's. */
export async function withPaymentOfBoth(
  form: VoucherForm,
  opened: VoucherForm,
  readStored: () => VoucherForm,
): Promise<VoucherForm | undefined> {
  const stored = readStored();
  const isOfBoth = form.paid > opened.paid && stored.paid > opened.paid && form.paid !== stored.paid;
  if (!isOfBoth || isSettlement(form.direction) || form.payStatus === 'paid') return form;
  const isSales = isSalesDirection(form.direction);
  const paid = await sumReceived(() => readStored().paid, form.paid, restOf(form), opened.paid, isSales);
  return paid === undefined ? undefined : withPaidAmount(form, paid);
}

async function withPurchaseAnswers(form: VoucherForm): Promise<VoucherForm | undefined> {
  const ask = restQuestion(billOf(form), false);
  if (ask && !(await ask())) return undefined;
  const { party, memo, date } = form;
  const memoWithSite = await siteOfPurchase({
    party,
    memo,
    date,
    items: form.items.map(({ name }) => name).join(' '),
  });
  return memoWithSite === undefined ? undefined : { ...form, memo: memoWithSite };
}

/** The price of returned goods is taken off what is open, or was handed back. */
async function withReturnAnswer(form: VoucherForm): Promise<VoucherForm | undefined> {
  const isSales = form.direction === 'sales';
  const payStatus = await askWhichWay({
    title: '반품한 물건값은 어떻게 했나요?',
    text: `[${form.party}] 반품 ${formatWon(-form.total)}을 ${form.date}에 적습니다. 원래 거래는 그대로 둡니다.`,
    choices: {
      unpaid: isSales ? '받을 돈에서 빼기' : '줄 돈에서 빼기',
      paid: isSales ? '돈으로 돌려줌' : '돈으로 돌려받음',
    },
    isEven: true,
  });
  if (!payStatus) return undefined;
  const { party, memo, date, total } = form;
  const site = isSales ? memo : await siteOfReturn({ party, items: '', memo, date }, -total);
  return site === undefined ? undefined : { ...withPayStatus(form, payStatus), memo: site };
}

function answersFor(form: VoucherForm, isNewWork: boolean, isRefund: boolean) {
  if (!isSettlement(form.direction) && isOpeningForm(form)) return form;
  if (form.total < 0 && !isSettlement(form.direction)) return withReturnAnswer(form);
  if (form.direction === 'sales') return withSaleAnswers(form, isNewWork);
  if (form.direction === 'payment') return withPaymentAnswer(form, isRefund);
  if (form.direction === 'collection') return withCollectionAnswer(form);
  return form.direction === 'purchase' ? withPurchaseAnswers(form) : form;
}

/**
 * The form to book, and what changes along with it; nothing when the user goes back to it. A stored document has been answered
 * for, and so is whether the books hold this work already when the user has called it new.
 */
export async function withAnswers(
  form: VoucherForm,
  isNewWork: boolean,
  isRefund = false,
): Promise<readonly VoucherForm[] | undefined> {
  const answered = form.id ? form : await answersFor(form, isNewWork, isRefund);
  return answered && [answered].flat();
}
