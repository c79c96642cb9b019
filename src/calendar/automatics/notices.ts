/** What the form has to say about a job's money where no tap on a sum answers it. */

import { usualVatMode } from '../../books/documents/carry-over';
import { getQuoteVatBreakdown } from '../../books/documents/totals';
import { resolveParty } from '../../books/party/vendors';
import { claimOn } from '../../books/rules/ledger/ledgers';
import { namesGoods } from '../../books/titles/priced-parts';
import { lessOwedIn } from '../../books/titles/settled-debt';
import { parseScheduleSmartTitle, saysCalledOff } from '../../books/titles/smart-title';
import { knownClientIn, withoutNames } from '../../books/titles/title-client';
import type { VatMode } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { formatWon } from '../../core/values/money';
import { findAmounts, hasSum } from '../../korean/money/amounts';
import type { EventForm } from '../event-modal/form';
import { openedForm, sourceOfForm } from '../event-modal/open';
import { openMoney } from './open-money';

/** A stored job keeps its amount, and what has come in for it, when its title says that it is called off. */
export function noteOnCalledOff({ title, amount, paidAmount }: EventForm): string | undefined {
  if (!sourceOfForm() || !amount || !hasFinancePermission() || !saysCalledOff(title)) return undefined;
  const returned = paidAmount ? ', 돌려준 돈은 받은 금액에서 빼고' : '';
  return `청구액 ${formatWon(amount)}은 그대로입니다. 취소된 일이면 청구액을 지우고${returned} 저장해 주세요.`;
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
  return {
    text: `[${party}]에 하던 대로 부가세를 셈하면 ${formatWon(total)}인데, 청구액은 ${formatWon(amount)}입니다.`,
    vatMode: usual,
    total,
  };
}

/**
 * "명문학원 현수막 10만원 취소" as a title of its own, while that client still owes for the order. "상담 취소" changes no bill, and
 * what costs more than any bill was never asked for.
 */
export function callsOffBill(title: string, client: string): boolean {
  if (!saysCalledOff(title) || !(hasSum(title) || namesGoods(withoutNames(title)))) return false;
  const sum = findAmounts(title)[0]?.value ?? 0;
  return claimOn(client).open.some(({ row }) => row.totalAmount >= sum);
}

/** A job was saved without an answer. */
const LEFT_OUT = '제목의 금액은 장부에 적지 않았습니다. 일정을 열면 어떤 돈인지 고르실 수 있습니다.';
/** Money that was given back has a form of its own, what was taken off belongs to its bill, and neither is a field of a job. */
const LESS_OWED = {
  lost: '못 받게 된 돈은 장부에 적지 않았습니다. 매출 원장의 [수금 등록]에 적고 결제장부에 "대손"을 골라 주세요.',
  'taken-off': '깎아 준 돈은 장부에 적지 않았습니다. 원장에서 청구한 거래를 열어 금액을 고쳐 주세요.',
  allowed: '깎인 돈은 장부에 적지 않았습니다. 매입 원장에서 산 거래를 열어 금액을 고쳐 주세요.',
  'called-off':
    '취소된 일의 청구액은 장부에 그대로 있습니다. 원장에서 청구한 거래를 열어 지우거나 금액을 고쳐 주세요.',
  returned: '돌려준 돈은 장부에 적지 않았습니다. 원래 일정을 열어 청구액과 받은 금액을 그만큼 줄여 주세요.',
  refunded: '돌려준 돈은 장부에 적지 않았습니다. 매입 원장의 [지급 등록]에 적고 "환불"을 골라 주세요.',
};

/** What is said of a title's money that was not booked, once the job is saved. `isOpen`: the user might have chosen what it is. */
export function noteOnUnbooked(
  title: string,
  isOpen: boolean,
  client = knownClientIn(title),
): string | undefined {
  if (isOpen) return LEFT_OUT;
  if (hasFinancePermission() && callsOffBill(title, client)) return LESS_OWED['called-off'];
  if (!hasSum(title)) return undefined;
  // An employee books nothing, and must not believe that "배너 5만원 받음" is in the books.
  if (!hasFinancePermission()) return '금액은 장부에 들어가지 않았으니, 받거나 쓴 돈은 사무실에 알려 주세요.';
  const less = lessOwedIn(title, client) ?? (title.includes('환불') ? 'refunded' : undefined);
  return less && LESS_OWED[less];
}

/** The choice may have lain under the title's suggestions. */
export function noteOnLeftOut(form: EventForm): string | undefined {
  const isOpen = openMoney(form).length > 0;
  if (!form.amount || !hasFinancePermission()) return noteOnUnbooked(form.title, isOpen, form.client);
  return isOpen ? LEFT_OUT.replace('제목의', '제목의 다른') : noteOnCalledOff(form);
}
