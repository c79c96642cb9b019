/** A title's money that may be several things, and what becomes of it once the user has said which. */

import type { VoucherDirection } from '../../books/documents/directions';
import { getQuoteVatBreakdown } from '../../books/documents/totals';
import { isSupplier } from '../../books/party/directory';
import { hasOwnMoneyForm } from '../../books/rules/classify';
import {
  certainPayment,
  likeliestFor,
  type MoneyKind,
  type MoneyOption,
  moneyBeside,
  moneyOptions,
  readMoney,
} from '../../books/titles/money';
import { nameOfMoney, namesAdvance } from '../../books/titles/money-name';
import { isCostOwed, isPayableLater, mayBePaid, saysOwedByUs } from '../../books/titles/payout';
import { isPromiseKept } from '../../books/titles/promised';
import {
  parseScheduleSmartTitle,
  receivedOf,
  saysCalledOff,
  titleWithSpaces,
} from '../../books/titles/smart-title';
import { namesOnlyCost, payeeIn } from '../../books/titles/spending';
import { knownClientIn, withoutNames } from '../../books/titles/title-client';
import { callCommand } from '../../core/command';
import { getEventQuoteData } from '../../core/data/quote-data';
import { changeRows, findRow } from '../../core/data/rows';
import { hasFinancePermission } from '../../core/user/rights';
import { today } from '../../core/values/dates';
import { hasSum } from '../../korean/money/amounts';
import { partNamedIn } from '../../korean/money/breakdowns';
import { methodNotByBank } from '../../korean/money/payment-methods';
import { isTooLong } from '../../korean/read-once';
import { isWorkWord } from '../../korean/trade-words';
import { goToField } from '../../ui';
import { areOnlyTyped, eventDraft } from '../event-modal/draft';
import type { EventForm } from '../event-modal/form';
import { closeSavedForm } from '../event-modal/next-form';
import { applyClientAutoFill, openedForm, sourceOfForm } from '../event-modal/open';
import { figuresOf, leftOutOf, noteTyped, PICKED } from './given';
import { isPriceUnsaid } from './title-reading';

/** The user has said where the title's sum belongs. */
export function leaveMoneyOut(by?: string): void {
  noteTyped(['isMoneyElsewhere']);
  eventDraft.set({ isMoneyElsewhere: true }, by);
}

/** A stored job keeps its amount, and what has come in for it, when the title comes to say something else. */
function differingMoney({ title, client, amount, paidAmount, vatMode }: EventForm): MoneyOption[] {
  const parse = sourceOfForm() && parseScheduleSmartTitle(title, client);
  if (!parse?.hasPrice) return [];
  const price = getQuoteVatBreakdown(parse.rawSupplySum, vatMode).grandTotal;
  // What was agreed on beside the same title has been asked about then.
  const isNewPrice = figuresOf(title) !== figuresOf(openedForm.get().title);
  if (![price, parse.rawSupplySum].includes(amount))
    return isNewPrice ? [{ kind: 'billed', sum: price, party: client }] : [];
  // "계약금 1000만원 입금 중도금 1500만원 입금"
  const received = parse.isMeansAlone ? 0 : receivedOf(parse.receipt, amount);
  const isNews = title !== openedForm.get().title && paidAmount > 0 && received > paidAmount;
  return isNews ? [{ kind: 'paid', sum: received, party: client }] : [];
}

/** What the title's money may be that the form doesn't hold, as long as nobody has said so. */
export function openMoney(form: EventForm): readonly MoneyOption[] {
  const { title, client, amount, expenseAmount, paymentStatus, extraQuoteData } = form;
  if (isTooLong(title)) return [];
  const stored = sourceOfForm();
  const isInBooks = extraQuoteData?.isPurchaseStatement || (stored && hasOwnMoneyForm(stored));
  if (stored && isPromiseKept(stored)) return [];
  if (isInBooks || !hasFinancePermission() || leftOutOf(title, openedForm.get()) || saysCalledOff(title))
    return [];
  if (amount && paymentStatus === 'expense') return [];
  // "Paid" without a sum is paid in full.
  const paidAmount = paymentStatus === 'paid' ? amount : form.paidAmount;
  if (amount) return [...differingMoney(form), ...moneyBeside({ ...form, paidAmount })];
  // Of "하늘카페 목공 인건비 40만원 보냄" no price was taken, although with the client that it names it has one.
  const isCertain = !isPriceUnsaid(form, openedForm.get(), stored) && readMoney(title, client).price;
  const options = isCertain ? (readMoney(title).options ?? []) : moneyOptions(title, client);
  if (options.some(({ sum }) => sum === expenseAmount)) return [];
  if (paymentStatus !== 'expense') return options;
  return expenseAmount ? [] : options.filter(({ kind }) => kind === 'spent');
}

/**
 * "대명 10만원 입금" may pay what one 대명 owes, or be a sale to another. So the money is asked about once the name is settled.
 */
export const dependsOnName = ([likeliest]: readonly MoneyOption[]): boolean =>
  likeliest?.kind === 'paid' || likeliest?.kind === 'prepaid_in';

/** The form's fields, as if the user had typed them. Money for what is in the books already has a form of its own. */
export function fieldsOf(
  { kind, sum, party, received, cost }: MoneyOption,
  { title, client, amount, startDate }: Pick<EventForm, 'title' | 'client' | 'amount' | 'startDate'>,
): Partial<EventForm> | undefined {
  const named = { ...(party && { client: party }), ...(cost && { expenseAmount: cost }) };
  if (kind === 'billed') return { amount: sum, ...(received && { paidAmount: received }), ...named };
  if (kind === 'offered') return { amount: sum, ...named, paymentStatus: 'offer' };
  if (kind === 'paid') return { ...(!amount && { amount: sum }), paidAmount: sum, ...named };
  if (kind !== 'spent') return undefined;
  // What work for a customer takes is the cost of that job. What was only paid for him is a purchase, named or not.
  const isOwed = received !== undefined || saysOwedByUs(title);
  // "한빛목재 합판 35만원 외상": whoever is called like a dealer has sold it, be it for the first time.
  const isForClient = client !== '' && !isSupplier(client) && !mayBePaid(client) && payeeIn(title) !== client;
  const isCostOfWork = isForClient && !isOwed && [client, ''].includes(party) && !namesOnlyCost(title);
  if (amount || isCostOfWork) return { expenseAmount: sum };
  const payee = party === client && isForClient ? '' : party;
  const isUnpaid = isCostOwed(title, payee) || isPayableLater(startDate, title);
  const paid = received ?? (isUnpaid ? 0 : sum);
  const site = isForClient && client !== payee && knownClientIn(title) !== client ? client : '';
  return {
    expenseAmount: sum,
    client: payee,
    paymentStatus: 'expense',
    ...(paid && { paidAmount: paid }),
    ...(site && { extraQuoteData: { projectMemo: site } }),
  };
}

const VOUCHERS: Partial<Record<MoneyKind, VoucherDirection>> = {
  received: 'collection',
  repaid: 'payment',
  prepaid_in: 'prepaid_in',
  prepaid_out: 'prepaid_out',
};
/** Money for what is in the books already is a document of its own; that of the job itself is none. */
export function voucherOf({ kind, party, sum, bill }: MoneyOption, day: string) {
  const direction = kind === 'carried' ? (isSupplier(party) ? 'purchase' : 'sales') : VOUCHERS[kind];
  if (!direction) return undefined;
  // Nothing has come in on a day to come, but its form or its sheet may be open.
  return {
    direction,
    party,
    sum,
    date: day > today() ? today() : day,
    ...(bill && { paysFor: bill.id }),
  };
}

const namesWork = (title: string) => withoutNames(titleWithSpaces(title)).split(' ').some(isWorkWord);

/** "하늘카페 6만원 입금" is done with its voucher; whoever also wrote 설치 has that to tick off himself. */
const isOnlyPayment = ({ title, amount, endDate }: EventForm) =>
  !amount && endDate <= today() && !namesWork(title);

/** "간판 설치 계약금 50만 받음" says today for what it came, and on a later day when that work takes place. */
export const isWorkPaidAhead = (title: string, day: string) =>
  day > today() && namesAdvance(title) && namesWork(title);

/** Nothing else was typed into the new form that would be lost without a job. */
export const isPaymentAlone = (form: EventForm): boolean =>
  !form.id &&
  (isOnlyPayment(form) ||
    (!form.amount && namesAdvance(form.title) && !isWorkPaidAhead(form.title, form.endDate))) &&
  areOnlyTyped(
    ...(['title', 'client', 'startDate', 'endDate', 'takenSchedule'] as const),
    ...(['isMoneyElsewhere', 'isDone'] as const),
    ...(movedByFields(form) ? (['expenseAmount', 'paymentStatus'] as const) : []),
  );

/**
 * What went to a supplier by the field for costs, where the title names nothing that was bought: "잔금 송금". What is new is a
 * purchase, as the form says. What a client has paid stays on his job, unless it is the rest of a deal.
 */
export function movedByFields(form: EventForm): MoneyOption | undefined {
  const { id, title, client: party, amount, expenseAmount, paidAmount, startDate: date } = form;
  const isSales = form.paymentStatus !== 'expense' && !(expenseAmount && isSupplier(party));
  const sum = isSales ? paidAmount : expenseAmount;
  // What the title names was asked about there.
  if (id || amount || !sum || !party || hasSum(title) || !hasFinancePermission()) return undefined;
  const names = nameOfMoney(title);
  if (names === 'goods' || names === 'wages') return undefined;
  const money = likeliestFor({ party, isSales, sum, date, isMoved: true, names });
  return isSales && !money?.isRest ? undefined : money;
}

/** What the form books when it is saved, without a question. A deposit may also have come for the work that it plans. */
export function paymentOfForm(form: EventForm): MoneyOption | undefined {
  const moved = movedByFields(form);
  if (moved) return moved;
  const { title, amount, paidAmount } = form;
  const isPlanned = !amount && !paidAmount && title !== openedForm.get().title;
  if (!isPaymentAlone(form) && !isPlanned) return undefined;
  const said = titleWithSpaces(title);
  const payment = certainPayment(said, openMoney({ ...form, title: said }));
  return payment?.isAhead || isPaymentAlone(form) ? payment : undefined;
}

/** The money is booked, whether or not the form is saved after it: another opening must not offer it again. */
export function leaveToVoucher() {
  // The payment is in the books, and a job of the same words would be a second line for it.
  if (isPaymentAlone(eventDraft.get())) return closeSavedForm();
  leaveMoneyOut('voucher');
  const isDone = isOnlyPayment(eventDraft.get());
  if (isDone) eventDraft.set({ isDone }, 'voucher');
  const event = findRow('cal_events', eventDraft.get().id);
  if (!event) return;
  const quoteData = { ...getEventQuoteData(event), isMoneyElsewhere: true };
  void changeRows('cal_events', event.id, { quote_data: quoteData, ...(isDone && { is_done: true }) });
}

/** Fills the form as the user has said. Money for what is in the books opens a form of its own, filled in. */
export function takeMoney(option: MoneyOption | undefined) {
  const { client, startDate, title } = eventDraft.get();
  if (!option) return leaveMoneyOut();
  if (!option.sum) return goToField(document.getElementById('evt-paid-amount'));
  const voucher = voucherOf(option, startDate);
  if (voucher)
    return callCommand('openErpVoucherModal', '', {
      ...voucher,
      payMethod: option.kind === 'carried' ? undefined : methodNotByBank(withoutNames(title)),
      memo: option.kind === 'carried' ? '전기이월' : partNamedIn(title),
      said: title,
      whenSaved: leaveToVoucher,
    });
  const { client: party = client, ...money } = fieldsOf(option, eventDraft.get())!;
  if (party !== client) {
    // "하늘카페 크레인 35만원 아직 못 줌" is owed for them, and not to them: the title must not name them again.
    eventDraft.set({ client: party }, party ? PICKED : 'user');
    applyClientAutoFill(party);
  }
  eventDraft.set(money);
}
