/** What the whole firm took in, spent and earned in a period. */

import { isProductOrSpecWord, isSupply } from '../../../korean/trade-words';
import { wordsFor } from '../../../korean/vocabulary';
import { intent } from '../../intent';
import { isWord } from '../facts';
import { monthRange } from '../ranges';
import { isAsking } from '../reading';
import { anyOf } from '../words';
import { askedPeriod } from './asked-days';
import { OWED } from './open-money';
import { asksOfPayments, VAT } from './party-figures';
import { isChange, type Rule, wantsAnswer } from './rule';

const OF_THE_FIRM = /^(?:우리|회사|총|전체|모든|현재|지금|요즘|대충|실제|진짜|올해|순|영업|얼마.*)$/;

/** 상계동 아파트 이익 얼마야: the month's figures are no answer. */
export const jobProfit: Rule = (reading) => {
  const { text, party, facts } = reading;
  const at = facts.spans.findIndex(({ start, end }) =>
    /^순?(?:이익|수익)|^마진/.test(text.slice(start, end)),
  );
  const before = facts.spans[at - 1];
  return (
    before !== undefined &&
    (party.isNamed || (!party.name && isWord(before) && !before.sense && !OF_THE_FIRM.test(before.text))) &&
    wantsAnswer(reading) &&
    intent(
      'none',
      {},
      '💎 공사 한 건의 순이익은 달력에서 그 일정을 열면 [매출 · 수금 장부]에 나옵니다. 회사 전체는 "이번 달 이익 얼마야"라고 물어보세요.',
    )
  );
};

/** 이번 달 비용, 오늘 번 돈, 월요일에 얼마 팔았어, 카드 얼마 긁었어 */
const FIGURES = anyOf(
  '매출, 매입, 정산, 수익, 이익, 합계, 비용, 경비, 지출, 수입, 장사, 벌었, 번 돈, 쓴 돈, 나간 돈, 남은 돈, 들어온 돈, 받은 돈, 카드값, ' +
    '얼마 썼, 얼마 나갔, 얼마 팔, 얼마 했, 얼마 긁, 얼마 남',
);
const COST = new RegExp(`^${wordsFor('ownBill', 'labour', 'wage', 'materialCost', 'outsourcedCost')}`);
const isOneThing = (word: string) => COST.test(word) || isProductOrSpecWord(word) || isSupply(word);

export const periodFigures: Rule = (reading) => {
  const { text, party, facts, today, isAnalyticalOrCreative } = reading;
  if (party.name || isAnalyticalOrCreative || isChange(reading)) return undefined;
  const period = askedPeriod(reading);
  // 12월 매출, where "12월에 외상값 30 들어왔어" tells of money.
  const isTopic = period && FIGURES.test(text) && !facts.verbs.some(({ mood }) => mood === 'done');
  const isAsked = wantsAnswer(reading) && (FIGURES.test(text) || OWED.test(text) || asksOfPayments(reading));
  if (!isTopic && !isAsked) return undefined;
  // 작년 미수금 80만원 tells of it.
  if (facts.amounts.length && !isAsking(reading)) return undefined;
  // The summary has no VAT in it.
  if (VAT.test(text)) return undefined;
  // 이번 달 인건비 얼마 나갔어, 간판 매출 얼마야: the summary is of all together.
  if (facts.spans.some((span) => isWord(span) && isOneThing(span.text))) return undefined;
  const { startDate, endDate } = period ?? monthRange(today, 0);
  return intent('query_monthly_summary', { startDate, endDate });
};
