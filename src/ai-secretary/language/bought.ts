/** What was bought, and what for: 이번 달 기름값 얼마 썼어, 타일 얼마에 샀지, 대한아크릴에서 뭐 샀지, 어제 어디에 돈 썼어. */
import { isProductOrSpecWord, isSupply } from '../../korean/trade-words';
import { intent, type ParsedIntent } from '../intent';
import { COST_KINDS } from '../money/cost-kinds';
import { isWord } from './facts';
import { monthRange, rangeOf } from './ranges';
import { isAsking, type Reading } from './reading';

/** Whatever else is said of it, the firm has paid: 얼마 주고 샀지, 얼마 들었어, 뭐에 썼어, 얼마 나갔지 */
const IS_SPENT =
  /(?<![가-힣])(?:샀|산(?=\s|[거것])|사\s?왔|주고\s?[샀산]|썼|쓴(?=\s|[거것])|들었|들어갔|나갔|나간|긁었)/;
const ASKS_ON_WHAT =
  /(?:뭐에|무엇에|어디에?다?|어디서|뭘|뭐)\s*(?:돈\s*|얼마\s*)*(?:을\s*)?(?:썼|쓴|샀|산|나갔)/;
const ASKS = /얼마|뭐|뭘|언제|어디|알려|보여|내역/;
/** A price that others ask, and no entry of the books. */
const ASKS_FOR_ADVICE = /비교|분석|추천|조언|시세|보통|평균|적정/;

export function readBought(reading: Reading): ParsedIntent | undefined {
  const { text, rest, party, facts, today, isVendor } = reading;
  if (facts.amounts.length || !ASKS.test(text) || ASKS_FOR_ADVICE.test(text)) return undefined;
  if (!isAsking(reading) && !/[지어](?:요)?[?.!~]*$|얼마\S*$/.test(text)) return undefined;
  if (party.isCertain && !(isVendor?.(party.name) && /샀|산\s?[거것]/.test(rest))) return undefined;
  const kind = COST_KINDS.find(({ said }) => said.test(text))?.name ?? '';
  const goods = facts.spans.find(
    (span) => isWord(span) && !span.sense && (isProductOrSpecWord(span.text) || isSupply(span.text)),
  );
  const isOfThing = IS_SPENT.test(rest) && !facts.verbs.some(({ verb }) => verb === 'receive');
  const thing = kind || (isOfThing && goods ? text.slice(goods.start, goods.end) : '');
  if (!thing && !party.isCertain && !ASKS_ON_WHAT.test(text)) return undefined;
  const [day] = facts.days;
  const named = day && rangeOf(day.from, day.to, today);
  // 기름값 얼마 썼어 is asked of a month, 타일 얼마에 샀지 of whenever that was.
  const days = named ?? (kind ? monthRange(today, 0) : undefined);
  return intent('query_purchases', {
    ...(days && { startDate: days.startDate, endDate: days.endDate }),
    ...(thing && { thing }),
    ...(party.isCertain && { vendorName: party.name }),
  });
}
