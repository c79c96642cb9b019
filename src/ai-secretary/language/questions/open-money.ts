/** Who owes the firm, and whom the firm owes. */

import { intent } from '../../intent';
import { isAsking } from '../reading';
import { isStillToCome, isThisMonth } from './asked-days';
import { isChange, type Rule, wantsAnswer } from './rule';

/** 외상으로 산 거, 줄 돈, 누구한테 얼마 줘야 해, 어디부터 줘야 할까 */
const OWED_BY_US =
  /외상(?:으로|에)?\s*(?:산|샀|사\s?온|가져온|가져왔)|갚(?:을|아야)|미지급|(?:줄|낼|[줘내]야\s?할)\s*(?:돈|데)|(?:어디|누구)\S*\s*(?:(?:먼저|돈|얼마나?)\s*)*(?:줘야|줄까|보내야)/;

/** 미수금, 받을 돈, 돈 안 준 데, 누가 제일 오래 밀렸어, 누가 우리한테 돈 줘야 해 */
export const OWED =
  /미수|외상|연체|(?:받을|[안못]\s*받은)\s*돈|(?:돈|(?:누구|어디)\S*\s*얼마나?)\s*받(?:을|아야)|누가.*줘야|(?:돈|입금|누가|누구|어디).*(?:[안덜못]\s*(?:[준줬줫낸냈받한했]|보[낸냈])|밀[렸린])|(?:[안덜]\s*[준낸]|밀린)\s*(?:돈|데|곳|사람|거래처|업체|집)/;

/** What is open today: 미수금, 이번 달 미수금, 오늘 받을 돈. Of an earlier month, its figures are asked for. */
export const topUnpaid: Rule = (reading) => {
  const { text, party, facts, isAnalyticalOrCreative } = reading;
  return (
    !party.name &&
    !facts.amounts.length &&
    !isAnalyticalOrCreative &&
    !isChange(reading) &&
    OWED.test(text) &&
    !OWED_BY_US.test(text) &&
    !/매[출입]/.test(text) &&
    (isThisMonth(reading) || isStillToCome(reading)) &&
    wantsAnswer(reading) &&
    intent(
      'query_top_unpaid',
      { isOldestFirst: /오래|묵은/.test(text) },
      '🚨 현재 미수금 상위 거래처 현황입니다.',
    )
  );
};

/** But not 한솔아크릴에 줄 돈 80만원 있어: that tells of it. */
export const payables: Rule = (reading) => {
  const { text, party, facts, isAnalyticalOrCreative } = reading;
  return (
    !party.name &&
    !isAnalyticalOrCreative &&
    (!facts.amounts.length || isAsking(reading)) &&
    OWED_BY_US.test(text) &&
    wantsAnswer(reading) &&
    intent('query_top_unpaid', { isPayable: true })
  );
};
