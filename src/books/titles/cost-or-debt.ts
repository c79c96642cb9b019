/** What a cost was booked as, where it may be a debt, or the payment of one. */
import type { CalendarEvent } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { wordsFor } from '../../korean/vocabulary';
import { resolveParty } from '../party/vendors';
import { isPurchaseStatementEvent } from '../rules/classify';
import { claimOn } from '../rules/ledger/ledgers';
import { saysPaidByUs } from './paid-by-us';
import { isOwed } from './settled-debt';

/**
 * "아크릴판 구입" with a cost alone: the shop may be new, and so may a customer whom a first visit has cost money. One
 * whose title says 외상 is asked about whoever it names.
 */
function noteOnJobCost({ title, client_name: client = '', expense_amount: cost }: CalendarEvent) {
  if (!cost || !client || (resolveParty(client).exists && !/외상|매입/.test(title))) return undefined;
  return `지출 ${formatWon(cost)}은 일정의 원가로만 적었습니다. ${client}에서 산 것이면 정산 상태를 [지출/매입 내역]으로 바꿔 주세요.`;
}

const PAYS_DEBT = new RegExp(`대금|${wordsFor('owed', 'rest')}`);
/** "하도급비 132만원 송금 완료" with that cost: just as much was owed already, and would be a second purchase. */
function noteOnPurchase({ title = '', client_name: client = '', expense_amount: cost }: CalendarEvent) {
  const debt = PAYS_DEBT.test(title) || saysPaidByUs(title) ? claimOn(client ?? '', false) : undefined;
  if (!cost || !debt || !isOwed(debt, Number(cost))) return undefined;
  return `지출 ${formatWon(Number(cost))}은 새 매입으로 적었습니다. 이미 적은 매입의 대금을 낸 것이면 이 일정의 지출을 지우고 매입 원장의 [지급 등록]에 적어 주세요.`;
}

export const noteOnCost = (event: CalendarEvent): string | undefined =>
  isPurchaseStatementEvent(event) ? noteOnPurchase(event) : noteOnJobCost(event);
