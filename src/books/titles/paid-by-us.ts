/** What a cost's title says about its payment, and what was made of it: "부속 5만원 현금 결제", "하도급비 132만원 송금 완료". */
import type { CalendarEvent } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { findAmounts } from '../../korean/money/amounts';
import { wordsLeft } from '../../korean/text';
import { findVerbs } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { resolveParty } from '../party/vendors';
import { isPurchaseStatementEvent } from '../rules/classify';
import { claimOn } from '../rules/ledger/ledgers';
import { ISSUER } from './payment-note';
import { isOwed } from './settled-debt';

/** "카드 3개월 할부": the shop has its money at once. */
const INSTALMENTS = String.raw`(?:\s*(?:일시불|(?:\d{1,2}개월)?\s*(?:무이자\s*)?할부|\d{1,2}개월))?`;
const AT_ONCE = new RegExp(
  `(?<![가-힣])(?:${wordsFor('cash')}|법카|${ISSUER}카드)(?:으?로)?${INSTALMENTS}(?:\\s*(?:${wordsFor('pay', 'buy')}|샀[가-힣]*))?(?=\\s*(?:$|[),\\]]))`,
);
/** "외상값 30만원 갚음" pays what was owed. */
const OWED = new RegExp(`${wordsFor('credit', 'owedByUs', 'unpaid')}(?!값)`);

/** "크레인 25만원 지급", but not "25만원 말일 지급" */
const BEHIND_SUM = /[만천백\d]\s?원?\s*(?:계좌|자동)?$/;

const IS_PAID_WHOLE = new RegExp(`^${wordsFor('receiveAll')}`);
const IS_PAID = new RegExp(`^(?:입금|${wordsFor('receiveAll')})`);
const paymentsIn = (title: string) =>
  findVerbs(title).filter(({ verb, start }) => verb === 'pay' || IS_PAID.test(title.slice(start)));

/** "박씨 일당 15만원", but neither "일당 15만원 말일 지급" nor "일당 15만원 외상" */
export const saysNothingOfPayment = (title: string) => !OWED.test(title) && !paymentsIn(title).length;

/** "일당 15만원 외상", "일당 15만원 아직 안 줌" */
export const saysOwedByUs = (title: string) =>
  OWED.test(title) ||
  paymentsIn(title).some(({ mood, isNegated }) => isNegated || !['done', 'noun'].includes(mood));

/** The firm has paid, and owes nothing for it. In doubt it hasn't: "말일 결제", "송금 예정", and "받음" are the goods. */
export function saysPaidByUs(title: string): boolean {
  if (saysOwedByUs(title)) return false;
  // "현금 5만원" and "카드로 5만원 결제" say it around the sum.
  return (
    AT_ONCE.test(wordsLeft(title, findAmounts(title))) ||
    paymentsIn(title).some(
      ({ mood, start, end }) =>
        mood === 'done' ||
        IS_PAID_WHOLE.test(title.slice(start)) ||
        (BEHIND_SUM.test(title.slice(0, start)) && !title.slice(end).trim()),
    )
  );
}

/** What a new cost was booked as, where it may have been meant otherwise. */
export function noteOnCost(event: CalendarEvent): string | undefined {
  const { title, client_name: client = '', expense_amount: cost } = event;
  if (!cost || !client) return undefined;
  // "하도급비 132만원 송금 완료": just as much was owed already, and would be a second purchase.
  if (isPurchaseStatementEvent(event))
    return isOwed(claimOn(client, false), Number(cost))
      ? `지출 ${formatWon(Number(cost))}은 새 매입으로 적었습니다. 이미 적은 매입의 대금을 낸 것이면 이 일정의 지출을 지우고 매입 원장의 [지급 등록]에 적어 주세요.`
      : undefined;
  // The shop of "아크릴판 구입" may be new, and so may a customer whom a first visit has cost money.
  return resolveParty(client).exists && !/외상|매입/.test(title)
    ? undefined
    : `지출 ${formatWon(cost)}은 일정의 원가로만 적었습니다. ${client}에서 산 것이면 정산 상태를 [지출/매입 내역]으로 바꿔 주세요.`;
}
