/** What the form has to say about a job's money where no tap on a sum answers it. */

import { usualVatMode } from '../../books/documents/carry-over';
import { getQuoteVatBreakdown, noteOnNewTotal } from '../../books/documents/totals';
import { resolveParty } from '../../books/party/vendors';
import { claimOn } from '../../books/rules/ledger/ledgers';
import { howToRefund } from '../../books/rules/settlement/surplus';
import { changesOrder, namesGoods } from '../../books/titles/priced-parts';
import { gaveBack, lessOwedIn } from '../../books/titles/settled-debt';
import { parseScheduleSmartTitle, saysCalledOff } from '../../books/titles/smart-title';
import { knownClientIn, withoutNames } from '../../books/titles/title-client';
import type { VatMode } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { formatWon } from '../../core/values/money';
import { findAmounts, hasSum } from '../../korean/money/amounts';
import type { EventForm } from '../event-modal/form';
import { openedForm, sourceOfForm } from '../event-modal/open';
import { choices, quotedTotal } from './given';
import { openMoney } from './open-money';

export const SAYS_TOO_LONG =
  '✂️ 500자가 넘는 글에서는 날짜·거래처·금액을 읽지 않습니다. 줄여 적거나 직접 넣어 주세요.';

/** A stored job keeps its amount, and what has come in for it, when its title says that it is called off. */
export function noteOnCalledOff({ title, amount, paidAmount }: EventForm): string | undefined {
  if (!sourceOfForm() || !amount || !hasFinancePermission() || !saysCalledOff(title)) return undefined;
  const returned = paidAmount ? ', 돌려준 돈은 받은 금액에서 빼고' : '';
  return `청구액 ${formatWon(amount)}은 그대로입니다. 취소된 일이면 청구액을 지우고${returned} 저장해 주세요.`;
}

/** What the rows come to has followed the client since they were written. */
export function noteOnVatOfClient(form: EventForm): string {
  const written = choices.get().at.quoteItems;
  if (!written || form.userManualVat || written.vatMode === form.vatMode) return '';
  return noteOnNewTotal(form.vatMode, quotedTotal(written), quotedTotal(form));
}

/** A stored job that is given to another client keeps the VAT that was added, or left out, for the former one. */
export function vatOfFormerClient(form: EventForm) {
  const { id, title, client, amount, paidAmount, vatMode, taxInvoiceStatus } = form;
  const opened = openedForm.get();
  const party = resolveParty(client).name;
  const isMoved = Boolean(id && party) && party !== resolveParty(opened.client).name;
  const isSettled = amount !== opened.amount || paidAmount || taxInvoiceStatus !== 'none';
  const mayDiffer = isMoved && !isSettled && hasFinancePermission();
  const parse = mayDiffer ? parseScheduleSmartTitle(title, client) : undefined;
  if (!parse?.hasPrice || parse.vatHint) return undefined;
  const usual = usualVatMode(party, true, [title]);
  const totalIn = (mode: VatMode) => getQuoteVatBreakdown(parse.rawSupplySum, mode).grandTotal;
  const total = totalIn(usual);
  return amount === totalIn(vatMode) && amount !== total ? { party, vatMode: usual, total } : undefined;
}

/**
 * "명문학원 현수막 10만원 취소" as a title of its own, while that client still owes for the order. "상담 취소" changes no bill, and
 * what costs more than any bill was never asked for.
 */
function callsOffBill(title: string, client: string): boolean {
  if (!saysCalledOff(title) || !(hasSum(title) || namesGoods(withoutNames(title)))) return false;
  const sum = findAmounts(title)[0]?.value ?? 0;
  const { open, later } = claimOn(client);
  return [...open, ...later].some(({ row }) => row.totalAmount >= sum);
}

/** Why a client owes less than was billed, or the firm. No field of a job says so. */
export function lessOwed(title: string, client: string) {
  const less = lessOwedIn(title, client) ?? (callsOffBill(title, client) ? 'called-off' : undefined);
  if (less) return less;
  if (changesOrder(title) && claimOn(client).open[0]) return 'changed';
  return hasSum(title) && (title.includes('환불') || gaveBack(title)) ? 'refunded' : undefined;
}

/** What it is called, and how the books come to know it. */
export const howToBook = (less: NonNullable<ReturnType<typeof lessOwed>>, party: string) =>
  ({
    lost: ['못 받게 된 돈', `[${party}]의 수금으로 적고 결제장부에 "대손"을 골라 주세요.`],
    'taken-off': ['깎아 준 돈', `${party && `[${party}]에 `}청구한 거래를 열어 금액을 줄여 주세요.`],
    allowed: ['깎인 돈', `[${party}]에서 산 거래를 열어 금액을 줄여 주세요.`],
    'called-off': ['취소된 일', `[${party}]에 청구한 거래를 열어 지우거나 금액을 고쳐 주세요.`],
    changed: ['바뀐 주문', `[${party}]에 청구한 거래를 열어 금액을 고쳐 주세요.`],
    'sent-back': ['반품', `[${party}]의 새 전표에 금액을 음수(-)로 적어 주세요.`],
    returned: [
      '돌려준 돈',
      `[${party}]의 새 전표에 금액을 음수(-)로 적고, 취소된 거래이면 그 거래를 열어 고쳐 주세요.`,
    ],
    credit: ['돌려준 선입금', `[${party}]의 지급으로 적고, 저장할 때 물으면 [받은 돈 환불]을 골라 주세요.`],
    refunded: ['돌려준 돈', `${howToRefund(party)}.`],
  })[less];

/** A job was saved without an answer. */
const LEFT_OUT = '제목의 금액은 장부에 적지 않았습니다. 일정을 열면 어떤 돈인지 고르실 수 있습니다.';

/** What is said of a title's money that was not booked, once the job is saved. `isOpen`: the user might have chosen what it is. */
export function noteOnUnbooked(
  title: string,
  isOpen: boolean,
  client = knownClientIn(title),
): string | undefined {
  if (isOpen) return LEFT_OUT;
  // An employee books nothing, and must not believe that "배너 5만원 받음" is in the books.
  if (!hasFinancePermission())
    return hasSum(title)
      ? '금액은 장부에 들어가지 않았으니, 받거나 쓴 돈은 사무실에 알려 주세요.'
      : undefined;
  const less = lessOwed(title, client);
  return less && howToBook(less, client).join('은 장부에 반영하지 않았습니다. ');
}

/** The choice may have lain under the title's suggestions. */
export function noteOnLeftOut(form: EventForm): string | undefined {
  const isOpen = openMoney(form).length > 0;
  if (form.isMoneyElsewhere && !form.amount && hasFinancePermission()) return undefined;
  if (!form.amount || !hasFinancePermission()) return noteOnUnbooked(form.title, isOpen, form.client);
  return isOpen ? LEFT_OUT.replace('제목의', '제목의 다른') : noteOnCalledOff(form);
}
