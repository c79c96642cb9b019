/** What is asked about money: what was sold, bought or spent, what has come in, and what is owed. */

import { isShop } from '../../../books/titles/new-client';
import { hasProduct } from '../../../books/titles/priced-parts';
import { isFullName } from '../../../korean/names/residents';
import { isNobody, isProductOrSpecWord, isSupply, PERSON } from '../../../korean/trade-words';
import { wordsFor } from '../../../korean/vocabulary';
import { intent } from '../../intent';
import { COST_KINDS } from '../../money/cost-kinds';
import { isToDo } from '../events/new-event';
import { isWord } from '../facts';
import { isAsking, MAY_ASK, type Reading } from '../reading';
import { whichOf } from '../which-party';
import { OWED_BY_FIRM, owedToFirm, PROFIT_OF_JOB, standingOf, sumsOfFirm } from './answers';
import { askedPeriod, isChange, isOpenToday, monthAround, type Rule, wantsAnswer } from './rule';
import { namesOf } from './things';

// ---- what was sold, bought or spent

const BOUGHT = /(?<![가-힣])(?:샀|산(?=\s|[거것])|사\s?왔|주고\s?[샀산]|구매)/;
const SPENT = /(?<![가-힣])(?:썼|쓴(?=\s|[거것])|들었|들어[간갔]|나[간갔왔]|긁었)/;
/** Of a client: 한빛빌딩 공사 원가 얼마야 */
const JOB_COST = /(?<![가-힣])(?:원가|지출)(?![가-힣]{2})/;
const SOLD = new RegExp(String.raw`(?<![가-힣])(?:팔았|${wordsFor('came')}|해\s?줬|했)(?:었)?[지어더]`);
const ASKS_ON_WHAT = /(?:뭐|무엇|뭘|어디)\S*\s*(?:돈을?\s*)?(?:썼|샀|팔았|나갔)/;
/** A price that others ask, and no entry of the books. */
const ASKS_FOR_ADVICE = /비교|분석|추천|조언|시세|보통|평균|적정/;
/** A job, and nothing that is sold: 공사비, 시공 대금. */
const JOB = /공사|시공|작업|인테리어|현장/;
/** What follows the thing that is asked for. */
const HOW_MUCH = /^(?:으?로|에|[은는을를])?\s+(?:(?:시공|설치|수리|제작|철거|교체|작업)\s+)?얼마/;
/** Words beside a sum that name nothing: 우리 이번 달 대충 얼마 썼어 */
const NO_THING =
  /^(?:얼마나|많이|마지막|최근|저번|지난번|제일|우리|회사|이번|다시|총|전체|현재|지금|요즘|대충|실제|진짜|도대체|여태|그동안|하루|매출|매입|비용|경비|지출|통장|[가-힣]$)/;

/** 이번 달 기름값 얼마 썼어, 타일 얼마에 샀지, 하늘카페 2월 매출, 하늘카페 공사에 들어간 돈 */
export const items: Rule = (reading) => {
  const { text, rest, party, facts, today, isVendor } = reading;
  const kind = COST_KINDS.find(({ said }) => said.test(text))?.name ?? '';
  const isNamedAlone = kind !== '' && /[가-힣][은는]?[?.!~]*$/.test(text) && !facts.verbs.length;
  if (facts.amounts.length || ASKS_FOR_ADVICE.test(text) || isChange(reading)) return undefined;
  if (!wantsAnswer(reading) && !isNamedAlone) return undefined;
  const days = askedPeriod(reading);
  const isBought = BOUGHT.test(rest);
  const isSpent = SPENT.test(rest);
  const method = /카드|현금/.exec(rest)?.[0];
  if (party.name) {
    const isSeller = isVendor?.(party.name) === true;
    // What was bought for a client's job has the client in its memo. 하늘카페 이번 달 얼마 나왔어 asks for his bill.
    if (party.isNamed && !isSeller && (JOB_COST.test(rest) || (isSpent && (kind || !rest.includes('나왔')))))
      return intent('query_items', {
        isSales: false,
        site: party.name,
        ...(kind && { thing: kind }),
        ...days,
      });
    const isOfGoods =
      isBought || (days !== undefined && /매[출입]|팔았/.test(rest) && !/이번\s?달/.test(text));
    const isSales = !isSeller && !isBought && !rest.includes('매입');
    return party.isNamed && isOfGoods && intent('query_items', { isSales, vendorName: party.name, ...days });
  }
  const isSales = !isBought && ((SOLD.test(rest) && rest.includes('얼마')) || /뭐\S*\s*팔았/.test(rest));
  const words = facts.spans.filter(isWord).filter(({ sense, text: word }) => !sense && !NO_THING.test(word));
  const goods = words.find((word) => isProductOrSpecWord(word.text) || isSupply(word.text));
  // 술값 얼마 썼어, 욕실 수리 얼마 받았지: the figures of all together are no answer.
  const other = words.find(({ end }) => HOW_MUCH.test(text.slice(end)));
  const named = isBought || isSales || isSpent ? (goods ?? other)?.text : undefined;
  const thing = isSales ? named : kind || named;
  if ((isSales && JOB.test(text)) || !(thing || ASKS_ON_WHAT.test(rest))) return undefined;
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

/** 마포구청 미수금, 래미안 공사비 얼마 받았지, 새봄분식 얼마 남았어: the figures of the whole firm are no answer. */
export const figuresOfOther: Rule = (reading) => {
  const { text, party, facts, parties, partiesAt, seesMoney, isAnalyticalOrCreative } = reading;
  const [first = ''] = text.split(' ');
  const asked = text.slice(first.length);
  if (party.name || facts.amounts.length || isAnalyticalOrCreative || seesMoney === false) return undefined;
  if (!wantsAnswer(reading) || !MONEY.test(asked) || VAT.test(text)) return undefined;
  const question = first.length > 2 && whichOf(first, parties);
  if (question) return intent('none', {}, question);
  const name = first.replace(/(?<=..)(?:한테서?|에게서?|에서|[은는이가])$/, '').replace(/[님씨]$/, '');
  const [span] = facts.spans;
  const isUnknown = span !== undefined && isWord(span) && !span.sense;
  if (!isUnknown || isNobody(name) || isProductOrSpecWord(name) || NO_THING.test(name)) return undefined;
  // A job is called by its place, which is no party's name.
  const [client, ...others] = partiesAt?.(name) ?? [];
  if (others.length)
    return intent(
      'none',
      {},
      `🏢 [${name}] 일은 거래처가 여럿입니다(${others.length + 1}곳). 거래처 이름으로 다시 말씀해 주세요.`,
    );
  if (client && SPENT.test(asked))
    return intent('query_items', { isSales: false, site: name, isPlace: true });
  if (client) return intent('query_vendor', { vendorName: client, place: name });
  return (
    (isCalledSo(name) || JOB.test(asked)) &&
    intent('none', {}, `🔍 [${name}] 거래처를 장부에서 찾지 못했습니다. 등록된 이름으로 다시 말씀해 주세요.`)
  );
};

// ---- what one party has paid and still owes

export const MONEY = new RegExp(
  String.raw`${wordsFor('owed', 'owedByUs', 'rest', 'credit', 'deposit', 'receive', 'transfer', 'means')}|매[출입]|이익|얼마|돈|밀린\s?[거것]|다\s?[냈줬받]`,
);
/** 하늘카페 언제 돈 줬지, 계약금 들어왔나, 아직 안 줬어, 오늘 누가 입금했어 */
const asksOfPayments = ({ rest, facts }: Reading) =>
  MONEY.test(rest) &&
  facts.verbs.some(
    ({ verb, mood }) =>
      ['receive', 'pay'].includes(verb) && ['question', 'done', 'modifier', 'noun'].includes(mood),
  );

/** 하늘카페 미수 얼마야, 하늘카페 돈 들어왔나, 하늘카페랑 미소치과 잔금 */
const partyFigures: Rule = (reading) =>
  reading.party.isNamed &&
  MONEY.test(reading.rest) &&
  // 하늘카페 배너 얼마야 asks for its price.
  (asksOfPayments(reading) || !hasProduct(reading.rest)) &&
  !isToDo(reading) &&
  standingOf(reading);

// ---- the whole firm

/** 외상으로 산 거, 줄 돈, 누구한테 얼마 줘야 해, 어디부터 줘야 할까 */
const OWED_BY_US =
  /외상(?:으로|에)?\s*(?:산|샀|사\s?온|가져온|가져왔)|갚(?:을|아야)|미지급|(?:줄|낼|[줘내]야\s?할)\s*(?:돈|데)|(?:어디|누구)\S*\s*(?:(?:먼저|돈|얼마나?)\s*)*(?:줘야|줄까|보내야)/;
/** 미수금, 받을 돈, 돈 안 준 데, 누가 제일 오래 밀렸어, 누가 우리한테 돈 줘야 해 */
const OWED =
  /미수|외상|연체|(?:받을|[안못]\s*받은)\s*돈|(?:돈|(?:누구|어디)\S*\s*얼마나?)\s*받(?:을|아야)|누가.*줘야|(?:돈|입금|누가|누구|어디).*(?:[안덜못]\s*(?:[준줬줫낸냈받한했된됐]|보[낸냈])|밀[렸린])|(?:[안덜]\s*[준낸]|밀린)\s*(?:돈|데|곳|사람|거래처|업체|집)/;
export const VAT = /부가(?:가치)?세|[출입]\s?세액/;

/** 이번 달 비용, 오늘 번 돈, 월요일에 얼마 팔았어, 카드 얼마 긁었어 */
export const FIGURES = new RegExp(
  `${namesOf('sales', 'purchases', 'costs', 'profit')}|(?:들어온|받은)\\s?돈|정산|합계|수입|장사|벌었|카드값|얼마\\s*(?:썼|나갔|팔|했|긁|남)`,
);
const COST = new RegExp(`^${wordsFor('ownBill', 'labour', 'wage', 'materialCost', 'outsourced')}`);
const isOneThing = (word: string) => COST.test(word) || isProductOrSpecWord(word) || isSupply(word);

/** 하늘카페 공사 이익 얼마야: neither the client's figures nor the firm's are the answer. */
export const jobProfit: Rule = (reading) =>
  /이익|수익|마진/.test(reading.text) &&
  (reading.party.isNamed || JOB.test(reading.text) || /아파트|빌라/.test(reading.text)) &&
  wantsAnswer(reading) &&
  PROFIT_OF_JOB;

const firmFigures: Rule = (reading) => {
  const { text, facts } = reading;
  if (OWED_BY_US.test(text)) return OWED_BY_FIRM;
  if (OWED.test(text) && !/매[출입]/.test(text) && isOpenToday(reading))
    return owedToFirm(/오래|묵은/.test(text));
  // The summary is of all together, and has no VAT in it: 이번 달 인건비 얼마 나갔어, 간판 매출 얼마야
  if (VAT.test(text) || facts.spans.some((span) => isWord(span) && isOneThing(span.text))) return undefined;
  return (FIGURES.test(text) || OWED.test(text) || asksOfPayments(reading)) && sumsOfFirm(reading);
};

export const figures: Rule = (reading) => {
  const { text, party, facts, isAnalyticalOrCreative } = reading;
  // 하늘카페 외상 20만원 정리함 tells of it.
  const isTold = facts.amounts.length > 0 && !isAsking(reading) && !MAY_ASK.test(text);
  // 하늘카페 매출, 12월 매출, where "12월에 외상값 30 들어왔어" tells of money
  const isTopic =
    (party.name !== '' || facts.days.length > 0) &&
    [OWED_BY_US, OWED, FIGURES].some((words) => words.test(text)) &&
    !facts.verbs.some(({ mood, isNegated }) => mood === 'done' && !isNegated);
  if (isTold || isAnalyticalOrCreative || isChange(reading) || !(isTopic || wantsAnswer(reading)))
    return undefined;
  return (party.name ? partyFigures : firmFigures)(reading);
};
