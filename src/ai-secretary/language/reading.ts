/** What a sentence is about, worked out once for all rules. */

import { withOthersBill } from '../../books/titles/others-bill';
import { withPriceInUnits } from '../../books/titles/told-sums';
import { lookingOfMessage, orderInMessage } from '../../korean/chat';
import { IN_PAST, type Looking, PAST } from '../../korean/looking';
import { findAmounts } from '../../korean/money/amounts';
import { isSaidInWords, type PartyNames } from '../../korean/names/parties';
import { withSpacedDoors } from '../../korean/names/residents';
import { withoutTakenBack } from '../../korean/said-anew';
import { withSpaces } from '../../korean/spacing';
import type { Span } from '../../korean/span';
import { withoutSpans } from '../../korean/text';
import { likelyNames } from '../../korean/usage/usage';
import { asLink, findVerbs, isOfMoney, isPredicate, saidInFull } from '../../korean/verbs';
import type { AiLedgerSpec } from '../types';
import { type Facts, isUnread, isVerb, isWord, readFacts, type Sense } from './facts';
import { namesOf, THINGS } from './questions/things';

/** Work that money was received for. An open job of this price, or for the same thing, may be the one. */
interface PaidWork {
  price: number;
  product: string;
}

/** What the assistant knows besides the sentence. */
export interface Surroundings {
  today: string;
  /** Known party names, longest first. */
  parties: PartyNames;
  /** The entry whose card waits for a yes. */
  ledgerDraft?: AiLedgerSpec | null;
  /** Who works for the firm. */
  people?: readonly string[];
  /** The party of the last command. */
  lastVendor?: string;
  /** False for a user who is told nothing about money, and so isn't asked about it. */
  seesMoney?: boolean;
  /** Whether a party has only ever sold to the firm. */
  isVendor?: (party: string) => boolean;
  /** Sells to the firm, and may buy from it too. */
  isSupplier?: (party: string) => boolean;
  /** Has only ever bought from the firm. */
  isCustomer?: (party: string) => boolean;
  /** Whether a party has a job, perhaps a planned one, that isn't paid. */
  hasOpenSale?: (party: string, of?: PaidWork) => boolean;
  /** The parties that have a job whose title names this place: 래미안. */
  partiesAt?: (place: string) => readonly string[];
  /** Whether the firm owes a party for something. */
  isOwed?: (party: string) => boolean;
  owedTo?: (party: string) => number;
  /** A customer's message is read again without its please, and its days stay ahead. */
  ofMessage?: 'ahead' | undefined;
}

interface NamedParty {
  /** Empty when the sentence names nobody. */
  name: string;
  /** As it stands in the sentence, with its particle. */
  said: string;
  /** The whole name was said. Anything less may mean somebody else. */
  isCertain: boolean;
  /** Certain enough for a question: 은하수빌 for 은하수빌 201호, if no other flat there is known. */
  isNamed: boolean;
  /** 하늘카페 현장: named as a place, and nobody else is. */
  isSite: boolean;
}

export interface Reading extends Surroundings {
  text: string;
  /** The text without the party's name, whose words mean nothing: 한솔문구 asks for no 문구. */
  rest: string;
  party: NamedParty;
  /** Its days are behind or ahead as their own verbs say. */
  facts: Facts;
  /** What is asked, or is to be changed, may lie elsewhere. */
  factsFor: (looking: Looking) => Facts;
  /** A question that a model answers better: analysis, advice, writing, prices, corrections, memory. */
  isAnalyticalOrCreative: boolean;
  isQuoteDraftRequest: boolean;
  /** What was told of a job's money that hasn't come: 계약금 80만은 먼저 받기로. The rest of the sentence is read without it. */
  moneyToCome?: string;
  /** A customer's message was pasted: he asks the firm, and not the user the assistant. */
  isMessage: boolean;
  /** Whom it names and the books don't know yet. */
  newName?: string;
  /** What was taken off a bill, told beside its payment. */
  deduction?: number;
}

/** 무지개문구 바닥 끝냈어 asks for no text. */
const withoutLikelyNames = (text: string) =>
  withoutSpans(
    text,
    likelyNames(text).filter(({ likelihood }) => likelihood > 0.5),
  );
const ANALYTICAL = new RegExp(
  [
    '비교|분석|추천|조언|바쁜(?![가지])|중요한|문구(?!류|\\s?\\d)|초안|[달월년주]\\s?(?:보다|대비)|어떨까|설명해|요약해서|정중하게|아니라|아니고|틀렸|잘못|수정해',
    '바로잡|기억해|기억하|외워|학습|앞으로|잊어|기억\\s*삭제|기억\\s*지워|적정|봐줘|보통|평균|시세|과거\\s*견적|견적\\s*내역',
    '단가|얼마에|얼마쯤|하청가|원가|마진(?!\\s*얼마|[은는]?[?.!~]*$)|언제\\s*등록',
    // 12월 매출 얼마였지 and 선금 받아둔거 얼마였어 ask the books, and 현수막 얼마였지 for a price.
    `(?:어때|얼마였)(?<!${namesOf(...THINGS)}\\S*(?:\\s받\\S*)?\\s?(?:어때|얼마였))`,
    `(?:써줘|작성해)(?<!${namesOf('message', 'bill', 'statement', 'ledgerSheet')}\\S*\\s(?:써줘|작성해))`,
  ].join('|'),
);

/** 새 일정 창 열어줘, 견적서 창 띄워줘 */
export const OPENS_WINDOW =
  /창\s*(?:만\s*)?(?:열어|띄워|보여)|새\s*일정.*(?:열어|띄워|보여)|일정\s*(?:등록\s*)?창$/;
/** But not 견적서 다시 뽑아줘, which means the one that is there already. */
const QUOTE_WORK =
  /써\s*줘|작성|만들어|(?<!다시\s?)뽑[아자]|짜\s*줘|견적\s*내\s*줘|견적서\s*내\s*줘|초안|대신|생성|채워/;

/** Whether something is to be put on the calendar, and not only into the books. */
export const isCalendarOrder = ({ senses, verbs }: Facts) =>
  senses.has('calendar') &&
  !senses.has('book') &&
  !senses.has('offCalendar') &&
  verbs.some(({ verb, isNegated }) => (verb === 'add' || verb === 'write') && !isNegated);

/** 외상 있나, 토요일 비나, 계산서 끊었냐, 받으면 될까, 비싼가: as a question ends, whatever its verb. */
const ENDS_ASKING = new RegExp(
  `(?:[${PAST}있없겠맞]\\s?(?:나|니|노|는지)|[되비오]\\s?(?:나|니|노|는지)|냐|(?<!아)까|[싼큰은는인던된한쁜](?<![가-힣]한)가)요?[.!~]*$`,
);

/** 30만원 받았지, 간판 30만원 맞지, 간판 30만원인데: it may tell as well as ask. */
export const MAY_ASK = new RegExp(`(?:[${PAST}맞][지죠]|[까데])요?[.!~]*$`);

type Asked = Pick<Reading, 'text' | 'facts' | 'today'>;
const IS_KEPT = new RegExp(`^${namesOf(...THINGS)}`);
/** 내일 2시 시안 확인, 모레 대성건설 현장 확인: to be done then. But 내일 동선 확인 and 내일 대성건설 입금 확인 ask. */
function isToCheck({ text, facts: { parties, days, times, spans, verbs }, today }: Asked): boolean {
  const last = verbs.at(-1);
  if (!last || text.slice(last.start, last.end) !== '확인') return false;
  const what = spans[spans.indexOf(last) - 1];
  const isTimed = times.some(({ isRough }) => !isRough);
  const isAhead = days.some(({ from }) => from > today || (from === today && isTimed));
  return isAhead && (isTimed || parties.length > 0) && isUnread(what) && !IS_KEPT.test(what.text);
}

/** A question, and no order that is phrased as one. */
export function isAsking(reading: Asked): boolean {
  const { text, facts } = reading;
  const last = facts.verbs.at(-1);
  if (isToCheck(reading)) return false;
  // 달아 orders to hang it, but not behind 언제: 현판 언제 달아.
  if (last?.mood === 'order' && last.verb !== 'show') return /(?:언제|몇\s?시에?)\s+\S+$/.test(text);
  // A question by its form that calls something off: 등록 안 해도 돼.
  if (last?.mood === 'question' && last.isNegated) return false;
  return (
    last?.mood === 'question' ||
    // 보여주기로 했어, 현수막 뽑았어: told, and nothing is to be shown here.
    (last?.verb === 'show' && !['coming', 'done'].includes(last.mood)) ||
    text.endsWith('?') ||
    facts.senses.has('question') ||
    ENDS_ASKING.test(text)
  );
}

/** What ends a message and says nothing: 해줘~ ㅋㅋ. */
const DECORATION = /(?<=\S)[\s~^ㅋㅎㅠㅜㅇ]+$/;

/** 아 대박포차는 토요일이래, 참 내일 3시 실측 */
const EXCLAIMED = /^(?:(?:아|앗|어|음|참)[\s,.]+)+(?=\S)/;

/** 받었어, 팔었어: as many say 받았어 and 팔았어. */
const SAID_BROADLY = /(?<=[받팔달갚깎닦])었/g;

/** 다받음, 다보냈어, 바로주심 */
const JOINED = /(?<![가-힣])(?:다|바로)(?=받|보[내냈냄]|[줬줌]|주[셨심]|갚|들어)/g;

/** 하늘카페 쪽에 30만원 보냈어 is 하늘카페에: what hangs on the name tells who was paid. */
const SIDE = /(?<=[가-힣]{2})\s쪽(?=에|으로)/g;

/** 대한아크릴에서 수금 와서 10만원 줬어: whoever comes to collect is paid. */
const COLLECTS_HERE = /(?:에서|(?<=님)이)?\s수금\s?(?:하러\s)?(?:와서|오셔서|왔길래|오셨길래)(?=\s)/;

/** 하늘카페 입금 확인 asks, and with a sum it tells: 하늘카페 70만원 입금 확인. */
const IS_CONFIRMED =
  /(?:(?<=\d\S*\s)입금\s?확인|들어온\s?[거것걸]\s?확인(?:[했됐]\S*|[함됨]))(?=[.!~]*$)|입금\s?확인(?=[\s,]+\d)/;

/** 견적서 보내달래, 계산서 끊어달라는데: whoever tells so wants to do it. */
const IS_WANTED =
  /(?<=(?:견적서?|명세[서표]|청구서|원장|계산서|영수증)\s?)(?:\s(보내|끊어|발행해|뽑아|만들어|써|해))?\s?(?:달래|달라는데|달라네|달라셔|달라고\s?(?:함|하네|하셔|하시네|했어))요?$/;

/** 메뉴판 3개 9만원 주문하심, 주문 들어옴: said of a customer. Whoever buys himself says 주문했어. */
const WAS_ORDERED =
  /(?<=\s)(?:주문|의뢰|예약)\s?(?:하[셨심]|받[았음]|들어[왔옴]|주[셨심])(?:[어음다네]요?|습니다)?(?=[\s.,!~]|$)/;

/** 전기요금 23만원 빠져나갔네 | 왜케 많이 나왔냐: a sigh, and no question. */
const SIGHS = /(?<=\d\S*(?:\s\S+)*)\s왜\s?(?:[케캐]|[이그]렇게|[이그]리|[일이]케)\s.*$/;

/** 타일 210만원으로 깎아줬어: what it costs now. */
const LOWERED_TO = /(?<=\d\S*으로\s)깎아?\s?\S+/;

/** 잔금 받았는데 깜빡했다, 배너 줬는데 안 적었네 5만원: that it isn't entered yet says to enter it. */
const NOT_ENTERED =
  /^(.*\S(?:는데|지만|고))\s(?:(?:아직|깜[빡박]하고|까먹고)\s)?(?:(?:안|못)\s?(?:적|올[리렸]|등록|기록|입력)[^\s?]*|(?:깜[빡박]|까먹|잊)(?!하?지)[^\s?]*)(?=\s\d|[.!~]*$)/;
/** 받고, and beside a sum 점심 먹고 as well; but 부가세 신고 and 광고 are no verbs. */
const endsInNoun = (told: string) => told.endsWith('고') && findVerbs(told).at(-1)?.end !== told.length;

/** 하늘카페에서 200 들어온 거 넣어줘, 15만원 줬어 그것도 적어줘: what is to be entered is told. */
const ENTER = String.raw`(?:(?:장부|거래내역|원장)에\s)?(?:넣어|적어|올려|써|(?:기록|등록|기입|입력)해?)\s?(?:줘|주세요|놔|둬)\S*$`;
const TO_ENTER = new RegExp(String.raw`^(.*[가-힣])\s?[거것꺼걸](?:[을를도]|\s?좀)*\s${ENTER}`);
/** 30만원 들어왔는데 정리해줘: in the books, where 외상값 정리해줬어 pays it. */
const TO_SORT = new RegExp(`(?<=${IN_PAST}[는던]데\\s(?:장부에?\\s)?)정리해(?=\\s?(?:줘|주세요)[.!~]*$)`);
const THAT_TOO = new RegExp(
  String.raw`(?<=[어음요네다함됨줌냄])[\s,.]+[그이][거것](?:[을를도]|\s?좀)*\s${ENTER}`,
);
function asTold(order: string, told: string): string {
  const last = findVerbs(`${told} 거`).at(-1);
  const isTold = last?.end === told.length && last.mood === 'modifier' && isOfMoney(last);
  if (!isTold) return order;
  // Only a sum that is marked as one is booked by an order.
  return saidInFull(asLink(told)) + (findAmounts(told)[0] ? ' 등록해줘' : '');
}

/** 보내주신다고 합니다, 가본다고 했어: 보내주신대, 가본대 */
const IS_REPORTED = /([가-힣])다고\s(?:합니다|함|했[어음다네습]\S*|하[네더셨십시심]\S*)(?=[.!~]*$)/;

export function readSentence(said: string, surroundings: Surroundings): Reading {
  const { today, parties } = surroundings;
  const order = orderInMessage(said.trim(), parties);
  // 하늘카페 입금 20만원이 아니라 25만원이야 corrects what is in the books.
  // And 오늘 말고 내일로 moves a job.
  const plain = (/아니[고라]|말고/.test(order) ? order : withoutTakenBack(order, today))
    .replace(DECORATION, '')
    .replace(SIGHS, '')
    .replace(EXCLAIMED, '')
    .replace(SAID_BROADLY, '았')
    .replace(JOINED, '$& ')
    .replace(SIDE, '')
    .replace(COLLECTS_HERE, '에')
    .replace(WAS_ORDERED, '해달래')
    .replace(LOWERED_TO, '바꿔줘')
    .replace(NOT_ENTERED, (said, told: string, _at, whole: string) =>
      endsInNoun(told) && !findAmounts(whole)[0] ? said : saidInFull(told),
    )
    .replace(TO_SORT, '기록해')
    .replace(THAT_TOO, '')
    .replace(TO_ENTER, asTold)
    .replace(IS_REPORTED, (said, stem: string) => (/ᆫ$/.test(stem.normalize('NFD')) ? `${stem}대` : said))
    .replace(IS_WANTED, (_, verb = '보내') => ` ${verb}줘`)
    .replace(IS_CONFIRMED, '입금확인됨');
  const text = withPriceInUnits(withOthersBill(withSpaces(withSpacedDoors(plain), today, parties)));
  const read = new Map<Looking | undefined, Facts>();
  const factsFor = (looking?: Looking): Facts => {
    const known = read.get(looking) ?? readFacts(text, { today, parties, looking });
    read.set(looking, known);
    return known;
  };
  const ofMessage = lookingOfMessage(said) ?? surroundings.ofMessage;
  const facts = factsFor(ofMessage);
  const whole = facts.parties.filter(({ isCertain }) => isCertain);
  // 김목수 일당 18만원 하늘카페 현장: that is where he worked.
  const isSite = ({ end }: Span) => /^\s?현장(?![가-힣]{2})/.test(text.slice(end));
  // 김목수 하늘카페 일당 18만원, 대한아크릴에서 하늘카페 아크릴 샀어: who sells to the firm is paid, whoever it is for.
  const isVendor = ({ name }: { name: string }) => surroundings.isVendor?.(name) === true;
  const isPaid = facts.verbs.some(({ verb }) => verb === 'pay') && !facts.senses.has('instead');
  const seller = whole.find((party, index) => {
    const next = whole[index + 1];
    const isWhere = /(?:에서|한테|에게)$/.test(text.slice(party.start, party.end));
    return next && isVendor(party) && (isPaid || isWhere || !text.slice(party.end, next.start).trim());
  });
  // 하늘카페 대한아크릴 아크릴로 간판 50만원 매출: a sale is for who buys.
  const isSale = facts.senses.has('sale') && !facts.senses.has('purchase');
  const buyer = isSale && whole.findLast((party) => !isVendor(party));
  // Of several the last one is meant: 한빛상사 대신 하늘카페 매출.
  const named = buyer || seller || whole.findLast((one) => !isSite(one)) || whole.at(-1) || facts.parties[0];
  const party: NamedParty = {
    name: named?.name ?? '',
    said: named ? text.slice(named.start, named.end) : '',
    isCertain: named?.isCertain === true,
    isNamed: named !== undefined && isSaidInWords(named),
    isSite: named !== undefined && isSite(named),
  };
  const rest = whole.reduceRight(
    (left, { start, end }) => `${left.slice(0, start)} ${left.slice(end)}`,
    text,
  );
  return {
    ...surroundings,
    ofMessage,
    text,
    rest,
    party,
    facts,
    factsFor,
    isMessage: order !== said.trim(),
    isAnalyticalOrCreative: ANALYTICAL.test(rest) && ANALYTICAL.test(withoutLikelyNames(rest)),
    isQuoteDraftRequest: rest.includes('견적') && QUOTE_WORK.test(rest),
  };
}

/** A sum or a name and nothing else: what is said when the assistant has asked for it. */
export function isShortAnswer({ facts, text }: Reading): boolean {
  const { spans, amounts, parties } = facts;
  const isSum = amounts.length === 1 && spans.every((span) => span.kind === 'amount' || isFiller(span));
  // Nothing but a known name: 래미안 101동 1203호.
  const isParty = parties.length === 1 && parties[0]!.isCertain && spans.every((span) => span === parties[0]);
  // A name that the books don't know, or know in part: 365마트, 하늘카페 2호점.
  const isOfName = (span: Span) => span.kind === 'party' || span.kind === 'code' || isUnread(span);
  return isSum || isParty || (/\p{L}/u.test(text) && spans.every(isOfName) && text.split(/\s+/).length <= 2);
}
/** 모르겠어, 나중에 알려줄게, 없음, 다는 아니고 일부만: who it was, or how much, isn't said. */
export const isNoAnswer = (said: string) =>
  /모르|몰라|글쎄|나중|이따|잠깐|잠시|기다려|누구|기억|일부|조금/.test(said) ||
  isPredicate(said.replace(/[.!~]*$/, ''));

const OF_PAYMENT: readonly (Sense | undefined)[] = ['paid', 'credit', 'all', 'filler'];
/**
 * The VAT, or how the money came, and nothing else: 부가세 별도야, 현금으로 받았어, 외상이야. Of a job also when it is to be done
 * or paid: 내일 달기로 했어, 아직 못 받았어.
 */
export const saysHowPaid = ({ facts: { spans } }: Reading, isJob: boolean): boolean =>
  spans.some((span) => !isFiller(span)) &&
  spans.every((span) => {
    if (isWord(span)) return OF_PAYMENT.includes(span.sense);
    if (!isVerb(span)) return span.kind === 'vat' || (isJob && ['day', 'time'].includes(span.kind));
    const { verb, mood, isNegated } = span;
    if (!isJob) return isOfMoney(span) && mood === 'done' && !isNegated;
    return (isOfMoney(span) || verb === 'add' || verb === 'work') && (mood === 'done' || mood === 'coming');
  });
const isFiller = (span: Span) => isWord(span) && span.sense === 'filler';
