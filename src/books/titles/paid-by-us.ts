/** What a cost's title says about its payment: "부속 5만원 현금 결제", "하도급비 132만원 송금 완료". */
import { findAmounts } from '../../korean/money/amounts';
import { wordsLeft } from '../../korean/text';
import { findVerbs } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { ISSUER } from './payment-note';

/** "카드 3개월 할부": the shop has its money at once. */
const INSTALMENTS = String.raw`(?:\s*(?:일시불|(?:\d{1,2}개월)?\s*(?:무이자\s*)?할부|\d{1,2}개월))?`;
const AT_ONCE = new RegExp(
  `(?<![가-힣])(?:현금|법카|${ISSUER}카드)(?:으?로)?${INSTALMENTS}(?:\\s*${wordsFor('pay', 'buy')})?(?=\\s*(?:$|[),\\]]))`,
);
const OWED = new RegExp(wordsFor('credit', 'owedByUs', 'unpaid'));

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
