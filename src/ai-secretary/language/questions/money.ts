/** What is asked about money: what was sold, bought or spent, what has come in, and what is owed. */

import { isShop } from '../../../books/titles/new-client';
import { clientOfTitle } from '../../../books/titles/title-client';
import { isFullName } from '../../../korean/names/residents';
import { isBill } from '../../../korean/own-costs';
import { wordsLeft } from '../../../korean/text';
import { findTimes } from '../../../korean/times';
import { isNobody, isProductOrSpecWord, isSupply, PERSON } from '../../../korean/trade-words';
import { wordsFor } from '../../../korean/vocabulary';
import { intent, sayOnly } from '../../intent';
import { COST_KINDS } from '../../money/cost-kinds';
import { isUnread } from '../facts';
import { VAT } from './answers';
import { askedPeriod, monthAround, type Rule, wantsAnswer } from './rule';
import { MONEY } from './things';

// ---- what was sold, bought or spent

const BOUGHT = /(?<![가-힣])(?:샀|산(?=\s|[거것])|사\s?왔|주고\s?[샀산]|구매)/;
/** Begins a word, but 간판 불 또 나갔어 tells of a lamp. */
const STARTS = String.raw`(?<![가-힣]|(?:불|전기|등|LED|조명|네온|간판)[이가]?\s(?:(?:또|다시|자꾸|다|전부|싹)\s)?)`;
const SPENT = new RegExp(String.raw`${STARTS}(?:썼|쓴(?=\s|[거것])|들었|들어[간갔]|나[간갔왔]|긁었|냈)`);
/** Of a client: 한빛빌딩 공사 원가 얼마야; but 하늘카페 이번 달 얼마 나왔어 asks for his bill. */
const JOB_COST = new RegExp(`${STARTS}(?:원가|지출|비용|경비|썼|쓴|들었|들어[간갔]|나[간갔])`);
const SOLD = new RegExp(String.raw`(?<![가-힣])(?:팔았|${wordsFor('came')}|해\s?줬|했)(?:었)?[지어더]`);
const ASKS_ON_WHAT = /(?:뭐|무엇|뭘|어디)\S*\s*(?:돈을?\s*)?(?:썼|샀|팔았|나갔)/;
/** A job, and nothing that is sold: 공사비, 시공 대금. */
const JOB = /공사|시공|작업|인테리어|현장|아파트|빌라/;
/** What follows the thing that is asked for. */
const HOW_MUCH = /^(?:으?로|에|[은는을를])?\s+(?:(?:시공|설치|수리|제작|철거|교체|작업)\s+)?얼마/;
/** Words beside a sum that name nothing: 우리 이번 달 대충 얼마 썼어 */
const NO_THING =
  /^(?:얼마나|많이|마지막|최근|저번|지난번|제일|우리|회사|이번|다시|총|전체|현재|지금|요즘|대충|실제|진짜|도대체|여태|그동안|하루|매출|매입|비용|경비|지출|통장|[가-힣]$)/;

/** 이번 달 기름값 얼마 썼어, 타일 얼마에 샀지, 하늘카페 2월 매출, 하늘카페 공사에 들어간 돈 */
export const items: Rule = (reading) => {
  const { text, rest, party, facts, today, isVendor } = reading;
  const kind = COST_KINDS.find(({ said }) => said.test(text))?.name ?? '';
  const isNamedAlone =
    (kind !== '' || party.name !== '') && /[가-힣][은는]?[?.!~]*$/.test(text) && !facts.verbs.length;
  // 18일 회식, 내일 저녁 7시 회식: nothing was spent yet.
  const isPlanned = facts.times.length > 0 || facts.days.some(({ from }) => from > today);
  if (!wantsAnswer(reading) && (!isNamedAlone || isPlanned)) return undefined;
  const days = askedPeriod(reading);
  const isBought = BOUGHT.test(rest);
  // Nobody had breakfast for 아침 9시 철거.
  const isSpent = SPENT.test(rest) || isBill(wordsLeft(rest, findTimes(rest)));
  const method = /카드|현금/.exec(rest)?.[0];
  // 카드값 얼마 나왔어, 현금 얼마 썼어: the books know what was bought so.
  const isByMethod = method !== undefined && (isSpent || /카드(?:값|대금)/.test(rest));
  if (party.isNamed) {
    const isSeller = isVendor?.(party.name) === true;
    // What was bought for a client's job has the client in its memo.
    if (!isSeller && (kind || JOB_COST.test(rest)))
      return intent('query_items', {
        isSales: false,
        site: party.name,
        ...(kind && { thing: kind }),
        ...days,
      });
    const isOfMonth = days !== undefined && /매[출입]|팔았/.test(rest) && !/이번\s?달/.test(text);
    const isSales = !isSeller && !isBought && !rest.includes('매입');
    return (isBought || isOfMonth) && intent('query_items', { isSales, vendorName: party.name, ...days });
  }
  if (party.name) return undefined;
  const isSales = !isBought && ((SOLD.test(rest) && rest.includes('얼마')) || /뭐\S*\s*팔았/.test(rest));
  const words = facts.spans
    .filter(isUnread)
    .filter(({ text: word }) => !NO_THING.test(word) && !/^(?:카드|현금)/.test(word));
  const goods = words.find((word) => isProductOrSpecWord(word.text) || isSupply(word.text));
  // 술값 얼마 썼어, 욕실 수리 얼마 받았지: the figures of all together are no answer.
  const other = words.find((word) => HOW_MUCH.test(text.slice(word.end)) && !JOB.test(word.text));
  const named = isBought || isSales || isSpent ? (goods ?? other)?.text.replace(/(?<=..)에$/, '') : undefined;
  // 분당카페에 얼마 썼어: a place where the firm works
  if (isSpent && !goods && named && reading.partiesAt?.(named)[0]) return undefined;
  const thing = isSales ? named : kind || named;
  if ((isSales && JOB.test(text)) || !(thing || isByMethod || ASKS_ON_WHAT.test(rest))) return undefined;
  // 기름값 얼마 썼어 is asked of a month, 타일 얼마에 샀지 of whenever that was.
  return intent('query_items', {
    isSales,
    ...(method && { method }),
    ...(days ?? ((kind || !thing) && monthAround(today))),
    ...(thing && { thing }),
  });
};

// ---- somebody whom the books call otherwise

/** A 단지 is nobody's whole name. */
const isCalledSo = (name: string) =>
  PERSON.test(name) || isShop(name) || isFullName(name) || /^\d+(?:단지|동|호)$/.test(name);

const MOST = 8;
/** Asks which department or branch is meant, of whom only the common beginning was said. */
function whichOf(said: string, parties: readonly string[]): string | undefined {
  const names = parties.filter((name) => name.startsWith(said));
  if (names.length < 2) return undefined;
  const list = names.slice(0, MOST).map((name) => `• ${name}`);
  const more = names.length > MOST ? [`… 외 ${names.length - MOST}곳`] : [];
  const question = `🏢 [${said}] 거래처가 ${names.length}곳입니다. 어느 곳인지 이름을 끝까지 말씀해 주세요.`;
  return [question, ...list, ...more].join('\n');
}

/** 마포구청 미수금, 래미안 공사비 얼마 받았지, 새봄분식 얼마 남았어: the figures of the whole firm are no answer. */
export const figuresOfOther: Rule = (reading) => {
  const { party, facts, parties, partiesAt, seesMoney, isAnalyticalOrCreative } = reading;
  // "12월에 래미안 공사에 얼마 썼어"
  const [day] = facts.days;
  const text = day?.start === 0 ? reading.text.slice(day.end).trimStart() : reading.text;
  const [first = ''] = text.split(' ');
  const asked = text.slice(first.length);
  if (party.name || isAnalyticalOrCreative || seesMoney === false) return undefined;
  if (!wantsAnswer(reading) || !MONEY.test(asked) || VAT.test(text)) return undefined;
  const question = first.length > 2 && whichOf(first, parties);
  if (question) return sayOnly(question);
  const name = first.replace(/(?<=..)(?:한테서?|에게서?|에서?|[은는이가])$/, '').replace(/[님씨]$/, '');
  if (!isUnread(facts.spans.find((each) => each !== day))) return undefined;
  if (isNobody(name) || isProductOrSpecWord(name) || NO_THING.test(name)) {
    // 치과 시트지 돈 받았나: the only one whom the firm knows
    const known = clientOfTitle(text, '').open?.choices.filter(({ isNew }) => !isNew) ?? [];
    return known.length === 1 && intent('query_vendor', { vendorName: known[0]!.name });
  }
  // A job is called by its place, which is no party's name.
  const [client, ...others] = partiesAt?.(name) ?? [];
  if (client && !others.length && SPENT.test(asked))
    return intent('query_items', { isSales: false, site: name, isPlace: true, ...askedPeriod(reading) });
  if (client) return intent('query_vendor', { vendorName: client, others, place: name });
  return (
    (isCalledSo(name) || JOB.test(asked)) &&
    sayOnly(`🔍 [${name}] 거래처를 장부에서 찾지 못했습니다. 등록된 이름으로 다시 말씀해 주세요.`)
  );
};
