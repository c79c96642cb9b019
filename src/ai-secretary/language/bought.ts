/** What was bought or sold, and for how much: 이번 달 기름값 얼마 썼어, 타일 얼마에 샀지, 저번에 배너 얼마 받았지. */
import { isProductOrSpecWord, isSupply } from '../../korean/trade-words';
import { wordsFor } from '../../korean/vocabulary';
import { intent, type ParsedIntent } from '../intent';
import { COST_KINDS } from '../money/cost-kinds';
import { isWord, type Word } from './facts';
import { monthRange, rangeOf } from './ranges';
import type { Reading } from './reading';

const IS_BOUGHT = /(?<![가-힣])(?:샀|산(?=\s|[거것])|사\s?왔|주고\s?[샀산])/;
const IS_SPENT = /(?<![가-힣])(?:썼|쓴(?=\s|[거것])|들었|들어갔|나갔|나간|나왔|긁었)/;
/** 하늘카페 이번 달 얼마 나왔어 asks for the client's bill; 하늘카페 자재비 얼마 나왔어 for a cost. */
const IS_BILL = /^(?:(?:(?:이번|지난|저번)\s?달|\d{1,2}월|오늘|총|모두|다|전부)에?\s*)*얼마나?\s*나왔/;
/** 하늘카페 공사에 들어간 돈 */
const IS_COST = /들어간\s*(?:돈|비용|거|것)/;
/** Of a client: 한빛빌딩 공사 원가 얼마야 */
const JOB_COST = /(?<![가-힣])(?:원가|지출)(?![가-힣]{2})/;
const IS_SOLD = new RegExp(String.raw`(?<![가-힣])(?:팔았|${wordsFor('came')}|해\s?줬|했)(?:었)?[지어더]`);
const ASKS_WHAT_SOLD = /뭐\S*\s*팔았/;
const ASKS_ON_WHAT =
  /(?:뭐에|무엇에|어디에?다?|어디서|뭘|뭐)\s*(?:돈\s*|얼마\s*)*(?:을\s*)?(?:썼|쓴|샀|산|나갔)/;
const ASKS = /얼마|뭐|뭘|언제|어디|알려|보여|내역/;
/** A price that others ask, and no entry of the books. */
const ASKS_FOR_ADVICE = /비교|분석|추천|조언|시세|보통|평균|적정/;
/** What a client pays for a job, and nothing that is sold: 공사비, 시공 대금. */
export const JOB_MONEY = /(?:공사|시공|작업|인테리어|현장)(?:\s?(?:비용?|대금|값))?/;
const IS_JOB_MONEY = new RegExp(`^${JOB_MONEY.source}[은는이가도]?$`);
/** What follows the thing that is asked for. */
const HOW_MUCH = /^(?:으?로|에|[은는을를])?\s+(?:(?:시공|설치|수리|제작|철거|교체|작업)\s+)?얼마/;
/** Words beside it that name nothing: 우리 이번 달 대충 얼마 썼어 */
export const NO_THING =
  /^(?:얼마나|많이|마지막|최근|저번|지난번|제일|우리|회사|이번|다시|총|전체|현재|지금|요즘|대충|실제|진짜|도대체|여태|그동안|하루|매출|매입|비용|경비|지출|통장|[가-힣]$)/;

/** Of a place where several clients have had work done. */
export const askWhichClient = (place: string, count: number) =>
  intent(
    'none',
    {},
    `🏢 [${place}] 일은 거래처가 여럿입니다(${count}곳). 거래처 이름으로 다시 말씀해 주세요.`,
  );

/** 한길빌라 현장 얼마 들었어, 옥상방수 공사에 들어간 돈: a job that is called by its place or its work. */
function readSpentAt({ text, facts, partiesAt }: Reading): string {
  const site = /\s(?:현장|공사)(?![가-힣]{2})/.exec(text)?.index ?? 0;
  const place = facts.spans.find(
    (span): span is Word => isWord(span) && !span.sense && span.end <= site && !NO_THING.test(span.text),
  );
  return place && partiesAt?.(place.text).length ? place.text : '';
}

export function readBought(reading: Reading): ParsedIntent | undefined {
  const { text, rest, party, facts, today, isVendor } = reading;
  const kind = COST_KINDS.find(({ said }) => said.test(text))?.name ?? '';
  const isNamedAlone = kind !== '' && /[가-힣][은는]?[?.!~]*$/.test(text) && !facts.verbs.length;
  if (
    facts.amounts.length ||
    ASKS_FOR_ADVICE.test(text) ||
    !(ASKS.test(text) || isNamedAlone || IS_COST.test(rest))
  )
    return undefined;
  const isBought = IS_BOUGHT.test(rest);
  const isSales = !isBought && ((IS_SOLD.test(rest) && rest.includes('얼마')) || ASKS_WHAT_SOLD.test(rest));
  const [day] = facts.days;
  const said = day && rangeOf(day.from, day.to, today);
  // 하늘카페 재료비 얼마 들었어: what was bought for a client's job has the client in its memo.
  const isJobCost =
    IS_COST.test(rest) ||
    JOB_COST.test(rest) ||
    (IS_SPENT.test(rest) && !isSales && !IS_BILL.test(rest.trim()));
  if (party.isNamed && !isVendor?.(party.name) && isJobCost)
    return intent('query_items', {
      isSales: false,
      site: party.name,
      ...(kind && { thing: kind }),
      ...(said && { startDate: said.startDate, endDate: said.endDate }),
    });
  const isSpent = !isSales && (IS_COST.test(rest) || IS_SPENT.test(rest));
  const place = isSpent && !party.name && readSpentAt(reading);
  if (place) {
    const count = reading.partiesAt!(place).length;
    if (count > 1) return askWhichClient(place, count);
    return intent('query_items', {
      ...{ isSales: false, site: place, isPlace: true },
      ...(kind && { thing: kind }),
      ...(said && { startDate: said.startDate, endDate: said.endDate }),
    });
  }
  if (party.isCertain && !(isBought && isVendor?.(party.name))) return undefined;
  const words = facts.spans.filter((span): span is Word => isWord(span) && !span.sense);
  const goods = words.find((word) => isProductOrSpecWord(word.text) || isSupply(word.text));
  // 술값 얼마 썼어, 욕실 수리 얼마 받았지: the figures of all together are no answer.
  const other = words.find(
    ({ end, text: word }) => !NO_THING.test(word) && (isBought || HOW_MUCH.test(text.slice(end))),
  );
  const named = isBought || isSales || IS_SPENT.test(rest) ? (goods ?? other)?.text : undefined;
  if (isSales && named && IS_JOB_MONEY.test(named)) return undefined;
  const thing = isSales ? (named ?? '') : kind || (named ?? '');
  const method = /카드|현금/.exec(rest)?.[0];
  const asksForAll = isSales ? ASKS_WHAT_SOLD.test(rest) : ASKS_ON_WHAT.test(text) || (isBought && method);
  if (!thing && !party.isCertain && !asksForAll) return undefined;
  // 기름값 얼마 썼어 is asked of a month, 타일 얼마에 샀지 of whenever that was.
  const days = said ?? (kind || !(thing || party.isCertain) ? monthRange(today, 0) : undefined);
  return intent('query_items', {
    isSales,
    ...(method && { method }),
    ...(days && { startDate: days.startDate, endDate: days.endDate }),
    ...(thing && { thing }),
    ...(party.isCertain && { vendorName: party.name }),
  });
}
