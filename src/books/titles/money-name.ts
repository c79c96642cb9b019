/** What words call the money, for whoever asks `purposesOf` what it is for. */

import { today } from '../../core/values/dates';
import { BANK } from '../../korean/codes';
import { findDays } from '../../korean/days';
import { findAmounts } from '../../korean/money/amounts';
import { withoutSpans, wordsLeft } from '../../korean/text';
import { findVerbs, isOfMoney } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { isWages } from '../documents/carry-over';
import type { MoneyFact } from '../rules/purpose';
import { namesGoods } from './priced-parts';
import { withoutNames } from './title-client';

const AHEAD = wordsFor('deposit', 'advanceIn', 'advanceOut');
export const NAMES_AHEAD = new RegExp(AHEAD);
const LABELS_SUM = new RegExp(String.raw`${AHEAD}(?:으로|은|는|이|:)?\s*\d`);

/** Of "현수막 5만원 선입금" all of the price came before, and wages are earned when they are paid. */
export function namesAdvance(text: string): boolean {
  if (!NAMES_AHEAD.test(text) || isWages(text)) return false;
  const sums = findAmounts(text);
  const isOfPrice = namesGoods(withoutNames(wordsLeft(text, sums)));
  return LABELS_SUM.test(text) || sums.some(({ role }) => role === 'deposit') || !isOfPrice;
}

const IS_REST = new RegExp(
  `${wordsFor('rest', 'owed', 'owedByUs')}|나머지|남은|(?<![가-힣])(?:일부|밀린)|외상[값대]`,
);
/** 수금 방문, 국민은행 입금, 결제 받음 */
const OF_PAYMENT = new RegExp(
  `^(?:${wordsFor('credit', 'receive', 'receiveAll', 'pay', 'transfer', 'means', 'cash')}|${BANK}|수금|대금|방문|돈|확인|완료|처리|정산)`,
);

/** The text may have a sum, or be the title beside a field that has it. */
export function nameOfMoney(text: string): MoneyFact['names'] {
  const sums = findAmounts(text);
  if (sums[0] ? namesAdvance(text) : NAMES_AHEAD.test(text)) return 'deposit';
  if (IS_REST.test(text)) return 'rest';
  if (isWages(text)) return 'wages';
  const told = [...sums, ...findVerbs(text).filter(isOfMoney), ...findDays(text, { today: today() })];
  const words = withoutNames(withoutSpans(text, told));
  // Beside a field, whatever is no word of payment says for what work it was.
  const isWork = (word: string) => /[가-힣A-Za-z]{2}/.test(word) && !OF_PAYMENT.test(word);
  return (sums[0] ? namesGoods(words) : words.split(/\s+/).some(isWork)) ? 'goods' : 'nothing';
}
