/** What the whole firm took in, spent and earned in a period. */

import { wordsLeft } from '../../../korean/text';
import { isProductOrSpecWord, isSupply } from '../../../korean/trade-words';
import { wordsFor } from '../../../korean/vocabulary';
import { intent } from '../../intent';
import { isWord } from '../facts';
import { monthRange } from '../ranges';
import { isAsking, type Reading } from '../reading';
import { anyOf } from '../words';
import { askedPeriod } from './asked-days';
import { OWED } from './open-money';
import { isChange, type Rule } from './rule';

const OF_THE_FIRM = /^(?:우리|회사|총|전체|모든|현재|지금|요즘|대충|실제|진짜|올해|순|영업|얼마.*)$/;

/** 상계동 아파트 이익 얼마야: the month's figures are no answer. */
export const jobProfit: Rule = ({ text, party, facts: { spans } }) => {
  const at = spans.findIndex(({ start, end }) => /^순?(?:이익|수익)|^마진/.test(text.slice(start, end)));
  const before = spans[at - 1];
  return (
    before !== undefined &&
    (party.isNamed || (!party.name && isWord(before) && !before.sense && !OF_THE_FIRM.test(before.text))) &&
    anyOf('얼마, 알려, 보여').test(text) &&
    intent(
      'none',
      {},
      '💎 공사 한 건의 순이익은 달력에서 그 일정을 열면 [매출 · 수금 장부]에 나옵니다. 회사 전체는 "이번 달 이익 얼마야"라고 물어보세요.',
    )
  );
};

/** 오늘 들어온 돈 얼마야, 오늘 수금 얼마 했어, 오늘 누구한테 돈 받았지 */
const ASKS_WHAT_CAME = new RegExp(
  String.raw`(?:들어온|받은)\s*(?:돈|거|것)|(?:입금|수금)(?:된|한|액|\s*내역|\s*얼마)|(?:얼마|뭐|누구\S*|누가)\s*(?:돈\s*)?${wordsFor('came', 'receive')}|누가\s*(?:\S+\s+)?(?:돈\s*)?(?:입금|줬|냈|보냈|넣었|부쳤)|(?:보낸|준|낸|입금한|수금한)\s*(?:사람|데|곳|집)`,
);
const asksWhatCame = ({ text, party, facts }: Reading) =>
  !party.name &&
  !facts.amounts.length &&
  ASKS_WHAT_CAME.test(text) &&
  (anyOf('얼마, 뭐, 누구, 누가, 있, 알려, 보여, 내역, 정리').test(text) ||
    /(?:돈|[거것]|액)[.?!~]*$/.test(text)) &&
  !/(?:안|못|덜)\s*(?:들어|받|입금|한|된)/.test(text);

/** 이번 달 비용, 월요일에 얼마 팔았어; but 철거 비용 얼마야 asks for a price. */
const OF_PERIOD =
  /^(?:에|에는|은|는|동안)?\s*(?:우리\s*)?(?:회사\s*)?(?:총\s*)?(?:(?:비용|경비|지출|수입)(?:[은이])?(?:\s*(?:얼마|알려|보여)\S*(?:\s*줘\S*)?)?|얼마(?:나|치)?\s*(?:팔|했)\S*)[?.!~]*$/;

/** 카드값 얼마야, 카드 얼마 긁었어, 현금으로 쓴 거 */
const BY_METHOD = /(?:카드|현금)(?:값|로|으로)?(?:[은는]?\s*(?:얼마|쓴|사용|긁|나간)|[은는][?]?$)/;

const COST = new RegExp(`^${wordsFor('ownBill', 'labour', 'wage', 'materialCost', 'outsourcedCost')}`);
const isOneThing = (word: string) => COST.test(word) || isProductOrSpecWord(word) || isSupply(word);

export const periodFigures: Rule = (reading) => {
  const { text, facts, today, isAnalyticalOrCreative } = reading;
  if (isAnalyticalOrCreative || isChange(reading) || anyOf('숨기, 보안, 잠금, 직원').test(text))
    return undefined;
  if (
    !asksWhatCame(reading) &&
    !(BY_METHOD.test(text) && !reading.party.name && !facts.amounts.length) &&
    !OF_PERIOD.test(wordsLeft(text, facts.days).trim()) &&
    // 작년에 못 받은 돈 얼마야
    !(OWED.test(text) && isAsking(reading) && !facts.amounts.length) &&
    !anyOf(
      '매출, 매입, 정산, 수익, 이익, 합계, 벌었, 번 돈, 수입 얼마, 수입이 얼마, 지출 얼마, 지출이 얼마, 지출 알려, 지출 보여, 쓴 돈, 나간 돈, 얼마 썼, 얼마 나갔, 장사, 미수, 얼마 남, 남은 돈',
    ).test(text)
  )
    return undefined;
  // 하늘카페 작년 미수금 80만원 tells of it.
  if (facts.amounts.length && !isAsking(reading)) return undefined;
  // The summary has no VAT in it.
  if (/매[출입]\s?세액|부가(?:가치)?세/.test(text)) return undefined;
  const period = askedPeriod(reading);
  if (!period && !asksWhatCame(reading) && !anyOf('얼마, 요약, 정리, 알려').test(text)) return undefined;
  // 이번 달 인건비 얼마 나갔어, 간판 매출 얼마야: the summary is of all together.
  if (facts.spans.some((span) => isWord(span) && isOneThing(span.text))) return undefined;
  const { startDate, endDate } = period ?? monthRange(today, 0);
  return intent('query_monthly_summary', { startDate, endDate });
};
