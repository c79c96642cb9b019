/** A title's money that is not the job's amount, because it can't be told whose or what it is. */

import { usualVatMode } from '../../books/documents/carry-over';
import { getQuoteVatBreakdown } from '../../books/documents/totals';
import { resolveParty } from '../../books/party/vendors';
import { isPurchaseStatementEvent } from '../../books/rules/classify';
import { claimOn } from '../../books/rules/ledger/ledgers';
import { sumOfOwnCosts } from '../../books/titles/own-costs';
import { saysPaidByUs } from '../../books/titles/paid-by-us';
import { isOwed } from '../../books/titles/settled-debt';
import {
  type PricedTitle,
  parseScheduleSmartTitle,
  receivedOf,
  type SmartTitleParse,
  saysCalledOff,
} from '../../books/titles/smart-title';
import type { CalendarEvent, VatMode } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { formatWon } from '../../core/values/money';
import { findAmounts, hasSum } from '../../korean/money/amounts';
import { findVerbs } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import type { EventForm } from '../event-modal/form';
import { openedForm, sourceOfForm } from '../event-modal/open';
import { openMoney } from './open-money';

/** "계약금 1000만원 입금 중도금 1500만원 입금" is only written in the title of a job that is stored already. */
function differingReceipt(
  { title, amount, paidAmount }: Pick<EventForm, 'title' | 'amount' | 'paidAmount'>,
  { receipt, isMeansAlone }: PricedTitle,
): string | undefined {
  const said = isMeansAlone ? 0 : receivedOf(receipt, amount);
  return title !== openedForm.get().title && said > paidAmount
    ? `제목에는 받은 돈이 ${formatWon(said)}, 받은 금액에는 ${formatWon(paidAmount)}입니다. 들어온 돈이면 받은 금액도 고쳐 주세요.`
    : undefined;
}

/** A stored job keeps its amount, and what has come in for it, when the title comes to say something else. */
export function differingPrice(
  form: Pick<EventForm, 'title' | 'client' | 'amount' | 'paidAmount' | 'vatMode'>,
): string | undefined {
  const { title, client, amount, paidAmount, vatMode } = form;
  if (!sourceOfForm() || !amount || !hasFinancePermission()) return undefined;
  if (saysCalledOff(title)) {
    const returned = paidAmount ? ', 돌려준 돈은 받은 금액에서 빼고' : '';
    return `청구액 ${formatWon(amount)}은 그대로입니다. 취소된 일이면 청구액을 지우고${returned} 저장해 주세요.`;
  }
  const parse = parseScheduleSmartTitle(title, client);
  if (!parse.hasPrice) return undefined;
  const total = getQuoteVatBreakdown(parse.rawSupplySum, vatMode).grandTotal;
  if (amount === total || amount === parse.rawSupplySum)
    return differingReceipt({ title, amount, paidAmount }, parse);
  return `제목의 금액은 ${formatWon(total)}, 청구액은 ${formatWon(amount)}입니다. 맞는 금액을 확인해 주세요.`;
}

/** A stored job that is given to another client keeps the VAT that was added, or left out, for the former one. */
export function vatOfFormerClient(form: EventForm) {
  const { id, title, client, amount, paidAmount, vatMode, taxInvoiceStatus } = form;
  const opened = openedForm.get();
  const party = resolveParty(client).name;
  const isMoved = id && party && party !== resolveParty(opened.client).name;
  const isSettled = amount !== opened.amount || paidAmount || taxInvoiceStatus !== 'none';
  if (!isMoved || !amount || isSettled || !hasFinancePermission()) return undefined;
  const parse = parseScheduleSmartTitle(title, client);
  if (!parse.hasPrice || parse.vatHint) return undefined;
  const usual = usualVatMode(party, true, [title]);
  const totalIn = (mode: VatMode) => getQuoteVatBreakdown(parse.rawSupplySum, mode).grandTotal;
  const total = totalIn(usual);
  if (amount !== totalIn(vatMode) || amount === total) return undefined;
  const [habit, figure] =
    amount > total ? ['더하지 않는데', '부가세를 더한'] : ['더하는데', '부가세를 더하지 않은'];
  return {
    text: `[${party}]에는 보통 부가세를 ${habit}, 청구액은 ${figure} ${formatWon(amount)}입니다.`,
    vatMode: usual,
    total,
  };
}

/** "90만원 중 40 받음": whether that is 40만원, only the user knows. */
const namesBareReceipt = (title: string) =>
  findVerbs(title).some(
    ({ verb, mood, isNegated, start }) =>
      verb === 'receive' &&
      (mood === 'done' || mood === 'noun') &&
      !isNegated &&
      /(?<![\d-])\d+\s*$/.test(title.slice(0, start)),
  );

/** A title says what was agreed on, which needn't have come in yet. */
export function unbookedPayment(
  form: Pick<EventForm, 'title' | 'amount' | 'paidAmount'>,
  parse: SmartTitleParse,
) {
  if (!parse.hasPrice || form.paidAmount || !hasFinancePermission()) return undefined;
  const deposit = findAmounts(form.title).find(({ role }) => role === 'deposit');
  const isBare = namesBareReceipt(form.title);
  const isPart = parse.isPart || isBare;
  const sum = receivedOf(parse.receipt, form.amount) || deposit?.value || (isPart ? 0 : form.amount);
  if (!form.amount || !(parse.isPayment || deposit || isBare)) return undefined;
  if (parse.isMeansAlone)
    return {
      sum,
      text: `${formatWon(sum)}은 받을 돈으로 적었습니다. 이미 들어왔으면 받은 금액에 적어 주세요.`,
    };
  const text =
    parse.receipt || deposit
      ? `제목의 ${parse.receipt ? '받은 돈' : '선금'} ${formatWon(sum)}은 받은 금액에 넣지 않았습니다.`
      : // Of a part only the user knows the sum.
        `${sum ? `${formatWon(sum)}이` : '얼마가'} 들어왔는지 제목만으로는 알 수 없어 받은 금액에 넣지 않았습니다.`;
  return { sum, text };
}

/** "간판 110만원 외주비 20만원" books the price alone, and the profit would seem larger than it is. */
export function unbookedCost({
  title,
  amount,
  expenseAmount,
}: Pick<EventForm, 'title' | 'amount' | 'expenseAmount'>): string | undefined {
  const cost = amount && !expenseAmount && hasFinancePermission() ? sumOfOwnCosts(title) : 0;
  return cost ? `제목의 원가 ${formatWon(cost)}은 지출에 적지 않았습니다.` : undefined;
}

/**
 * "아크릴판 구입" with a cost alone: the shop may be new, and so may a customer whom a first visit has cost money. One
 * whose title says 외상 is asked about whoever it names.
 */
function unbookedPurchase({ title, client_name: client = '', expense_amount: cost }: CalendarEvent) {
  if (!cost || !client || (resolveParty(client).exists && !/외상|매입/.test(title))) return undefined;
  return `지출 ${formatWon(cost)}은 일정의 원가로만 적었습니다. ${client}에서 산 것이면 정산 상태를 [지출/매입 내역]으로 바꿔 주세요.`;
}

const PAYS_DEBT = new RegExp(`대금|${wordsFor('owed', 'rest')}`);
/** "하도급비 132만원 송금 완료" with that cost: just as much was owed already, and would be a second purchase. */
function unbookedTransfer({ title = '', client_name: client = '', expense_amount: cost }: CalendarEvent) {
  const debt = PAYS_DEBT.test(title) || saysPaidByUs(title) ? claimOn(client ?? '', false) : undefined;
  if (!cost || !debt || !isOwed(debt, Number(cost))) return undefined;
  return `지출 ${formatWon(Number(cost))}은 새 매입으로 적었습니다. 이미 적은 매입의 대금을 낸 것이면 이 일정의 지출을 지우고 매입 원장의 [지급 등록]에 적어 주세요.`;
}

/** A cost that may be a debt, or the payment of one. */
export const unbookedDebt = (event: CalendarEvent): string | undefined =>
  isPurchaseStatementEvent(event) ? unbookedTransfer(event) : unbookedPurchase(event);

/** A job was saved without an answer. */
export const LEFT_OUT = '제목의 금액은 장부에 적지 않았습니다. 일정을 열면 어떤 돈인지 고르실 수 있습니다.';

/** An employee books nothing, and must not believe that "배너 5만원 받음" is in the books. */
export const TELL_OFFICE = '금액은 장부에 들어가지 않았으니, 받거나 쓴 돈은 사무실에 알려 주세요.';

/** What the form's notices say may have lain under the title's suggestions, so a new job's is said once it is saved. */
export function unbookedMoney(form: EventForm, event: CalendarEvent): string | undefined {
  if (!hasFinancePermission()) return hasSum(form.title) ? TELL_OFFICE : undefined;
  const [amount, paidAmount] = [event.amount ?? 0, event.paid_amount ?? 0];
  if (amount)
    return (
      [
        unbookedPayment({ ...form, amount, paidAmount }, parseScheduleSmartTitle(form.title, form.client))
          ?.text,
        unbookedCost({ ...form, amount }),
      ]
        .filter(Boolean)
        .join(' ') || undefined
    );
  return openMoney(form)[0] ? LEFT_OUT : unbookedDebt(event);
}
