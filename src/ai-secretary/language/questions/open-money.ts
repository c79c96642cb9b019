/** Who owes the firm, and whom the firm owes. */

import { intent } from '../../intent';
import { isAsking } from '../reading';
import { anyOf } from '../words';
import { isStillToCome, isThisMonth } from './asked-days';
import { isChange, type Rule } from './rule';

/** 외상으로 산 거 얼마야: that is what the firm owes. */
const BOUGHT_ON_CREDIT = /외상(?:으로|에)?\s*(?:산|샀|사\s?온|가져온|가져왔)|갚(?:을|아야)/;
/** 누가 제일 많이 안 줬어, 제일 오래 밀린 데 어디야, 누구한테 얼마 받아야 해, 누가 우리한테 돈 줘야 해 */
const ASKS_WHO_OWES =
  /(?:누구|어디)\S*\s*얼마나?\s*받아야|누가\s*(?:우리\S*\s*)?(?:돈|얼마)\S*\s*줘야|(?:누가|누구|어디).*(?:(?:안|덜|못)\s*(?:[줬준냈낸]|갚)|밀[렸린])|(?:(?:안|덜)\s*[준낸]|밀린)\s*(?:데|곳|사람|거래처|업체|집)/;

export const OWED = anyOf(
  '미수, 외상, 연체, 받을 돈, 돈 받을, 돈 받아야, 돈 안 준, 돈 안 줬, 돈 안 줫, 돈 안 낸, 돈 안 냈, 돈 안 보낸, 돈 안 보냈, 입금 안 한, 입금 안 했, 돈 못 받, 못 받은 돈, 안 받은 돈',
);

/** What is open today: 미수금, 이번 달 미수금, 오늘 받을 돈. Of an earlier month, its figures are asked for. */
export const topUnpaid: Rule = (reading) => {
  const { text, party, facts, isAnalyticalOrCreative } = reading;
  if (isAnalyticalOrCreative || isChange(reading)) return undefined;
  if (BOUGHT_ON_CREDIT.test(text)) return undefined;
  if (!ASKS_WHO_OWES.test(text) && !OWED.test(text)) return undefined;
  const isList = anyOf('많, 순위, top, 탑, 목록, 리스트, 전체, 어디', 'i').test(text);
  const isAll =
    !party.name &&
    (isThisMonth(reading) || isStillToCome(reading)) &&
    !anyOf('매출, 매입').test(text) &&
    (/(?:미수금?|받을\s*돈|외상값?)[은는]?[.!?~]*$/.test(text) ||
      anyOf('총, 얼마, 알려, 보여, 정리, 조회, 현황, 누구, 누가, 사람, 있').test(text));
  return (
    (isList || isAll) &&
    !facts.amounts.length &&
    intent(
      'query_top_unpaid',
      { isOldestFirst: /오래|묵은/.test(text) },
      '🚨 현재 미수금 상위 거래처 현황입니다.',
    )
  );
};

/** 이번 주에 어디부터 줘야 할까, 누구한테 얼마 줘야 해, 돈 줄 데 어디야 */
const ASKS_WHOM_TO_PAY =
  /(?:어디|누구)(?:부터|에게|한테|에|다)?\s*(?:먼저\s*)?(?:(?:돈|얼마나?)\s*)*(?:줘야|줄까|보내야|갚아야)|돈\s*줄\s*(?:데|곳)/;

/** But not 한솔아크릴에 줄 돈 80만원 있어: that tells of it. */
export const payables: Rule = (reading) => {
  const { text, party, facts, isAnalyticalOrCreative } = reading;
  if (party.name || isAnalyticalOrCreative || (facts.amounts.length && !isAsking(reading))) return undefined;
  return (
    (ASKS_WHOM_TO_PAY.test(text) ||
      ((BOUGHT_ON_CREDIT.test(text) ||
        anyOf('미지급, 줄 돈, 갚을 돈, 낼 돈, 줘야 할 돈, 내야 할 돈, 매입처 잔액').test(text)) &&
        (anyOf('얼마, 알려, 보여, 어디, 누구, 총, 많, 남은, 남았, 있어, 있나').test(text) ||
          /돈[은는]?[.!?~]*$/.test(text)))) &&
    intent('query_top_unpaid', { isPayable: true })
  );
};
