/** Orders to book something in the ledger. A question or a complaint about the ledger is none. */

import { isWages } from '../../books/documents/carry-over';
import { isSalesDirection, isSettlement } from '../../books/documents/directions';
import { NO_SUPPLIER } from '../../books/party/vendors';
import { guessNewClient, isFullName, isShop, VILLAGE } from '../../books/titles/new-client';
import { namesPortion } from '../../books/titles/payment-note';
import { billIn, hasProduct, isBill } from '../../books/titles/priced-parts';
import { proposedClientsIn } from '../../books/titles/title-client';
import { formatWon } from '../../core/values/money';
import type { Code } from '../../korean/codes';
import type { Span } from '../../korean/span';
import {
  FIRM_KIND,
  isBoughtAt,
  isMaterial,
  isNobody,
  isProductWord,
  isSupply,
  PERSON,
} from '../../korean/trade-words';
import type { Verb, VerbSpan } from '../../korean/verbs';
import { intent, type ParsedIntent } from '../intent';
import type { EntryType } from '../types';
import { type Facts, isWord, type Sense, type Word } from './facts';
import {
  ARRIVES,
  DEFAULT_ITEMS,
  goodsOf,
  IS_REMAINDER,
  isTradeWord,
  MATERIAL,
  MOVES,
  methodOf,
  OWN_COST,
  PAID_IN_SHOP,
  readEntry,
  SAID_OF_OTHERS,
  sumIn,
  TOOK_HERE,
  thingsIn,
} from './ledger-entry';
import { readPartlyPaidJob } from './paid-job';
import { isAsking, type Reading, readSentence } from './reading';
import { whichOf } from './which-party';
import { PAST } from './work-done';

export const YES_WORD = '(?:응응?|네네?|넵|넹|예|맞아요?|그래요?|좋아요?|오케이|ok|ㅇㅋ|ㅇㅇ)';
const CONFIRMS = new RegExp(
  `^(?:${YES_WORD}[\\s,]*)?(?:바로\\s*)?(?:반영|등록|추가|처리|기장|저장|진행|실행)(?:해\\s?주세요|해\\s?줘요?|해요?|하자|할게)?[.!?]*$`,
  'i',
);
/** A short approval of what was proposed, and nothing else. */
export const isBareApproval = (text: string) => CONFIRMS.test(text.trim());

/** 계약금 100, which is short for a million: no other sum of the sentence is meant. */
const SHORT_SUM =
  /(?:계약금|착수금|중도금|예약금|선금|선입금|잔금|입금|(?<!미)수금)\s*\d{1,4}(?![\d,.%]|\s*(?:[십백천만억원회번차]|프로|퍼센트))/;

/** An order without the number that stood for a sum: 계약금 300 받음, 50 입금. */
export const withoutShortSum = (text: string) =>
  text
    .replace(SHORT_SUM, (said) => said.replace(/\s*\d+$/, ''))
    .replace(/(?<=\s)\d{1,4}\s?(?=입금|수금|받|들어|보[내냈]|[줬줌])/, '');

/** 200은, 130만 */
const FIGURE = /^\d[\d,.]*(?:만|천)?(?:[은는이가도을를]|만)?$/;
const SEVERAL_TIMES = /(?<![가-힣\d])(?:두|세|네|[2-9])\s?번(?:에|이나)?(?![가-힣])/;
/** 간판 120만원 중 50만원 받음 */
const PART_OF_PRICE = /[원만천]\s*중(?:에서?)?\s*\d/;
const UNCLEAR_PART = intent(
  'none',
  {},
  '📒 오간 돈이 얼마인지 분명하지 않아 아직 아무것도 등록하지 않았습니다. 전체 금액은 "[거래처명] 현수막 25만원", 그중 받은 돈은 "[거래처명] 12만원 입금"처럼 한 건씩 말씀해 주세요!',
);

const UNCLEAR_COST = intent(
  'none',
  {},
  '📒 전체 금액과 준 돈이 달라 아직 아무것도 등록하지 않았습니다. 전체 금액은 "[구입처명] 공사비 90만원 외상", 그중 준 돈은 "[구입처명] 50만원 보냈어"처럼 한 건씩 말씀해 주세요!',
);

const WORKER = '[가-힣]{1,3}(?:[군씨]|반장|기사|목수)님?';
/** 박씨랑 김씨 일당, 박씨 김씨 일당 20만원씩: the sum of one is not that of both. */
const FOR_SEVERAL = new RegExp(
  `(?<![가-힣])${WORKER}(?:(?:이?랑|하고|[와과,])\\s*${WORKER}(?![가-힣]{2})|\\s+${WORKER}\\s.*(?:씩|각각|각자))`,
);

export const ONE_BY_ONE = intent(
  'none',
  {},
  '📒 장부는 틀리지 않도록 한 번에 한 건씩 등록해 드려요. 아직 아무것도 등록하지 않았으니, 한 건씩 나누어 말씀해 주세요!',
);

interface Refusal {
  when: (verb: VerbSpan) => boolean;
  reply: string;
}
export const CORRECTION: Refusal = {
  when: ({ verb, isNegated }) => (verb === 'correct' || verb === 'move') && !isNegated,
  reply: '📒 이미 등록한 거래는 거래처 원장에서 전표를 열어 고치실 수 있어요.',
};
const REFRAINED: Refusal = {
  when: ({ isNegated }) => isNegated,
  reply: '📒 네, 장부에 아무것도 등록하지 않았습니다.',
};
const STILL_TO_COME: Refusal = {
  when: ({ mood }) => mood === 'coming' || mood === 'condition',
  reply:
    '📒 아직 오가지 않은 돈은 장부에 등록하지 않습니다. 이미 끝난 일의 외상이면 "[거래처명] 공사비 90만원 외상"처럼, 잊지 않으시려면 "일정 등록해줘"라고 말씀해 주세요.',
};
/** 50만원 보냈고 나머지는 다음달에 줄게 */
const PARTLY_TO_COME: Refusal = {
  when: ({ verb, mood }) => mood === 'link' && (verb === 'receive' || verb === 'pay'),
  reply:
    '📒 앞으로 오갈 돈이 섞여 있어 아직 아무것도 등록하지 않았습니다. 이미 오간 돈만 따로 말씀해 주세요.',
};
const DISCOUNT: Refusal = {
  when: ({ verb }) => verb === 'discount',
  reply:
    '📒 할인은 원래 전표의 금액을 깎아야 잔액이 맞습니다. 거래처 원장에서 그 거래를 열어 금액을 바꿔 주세요.',
};
/** What the assistant doesn't do to the ledger, and what the user can do instead. */
const INSTEAD: readonly Refusal[] = [
  {
    when: ({ verb }) => verb === 'refund',
    reply:
      '📒 환불·반품은 원래 전표를 고쳐야 잔액이 맞습니다. 거래처 원장에서 그 거래를 열어 금액을 바꾸거나 지워 주세요.',
  },
  DISCOUNT,
  {
    when: ({ verb, isNegated }) => verb === 'cancel' && !isNegated,
    reply:
      '📒 이미 등록한 거래는 거래처 원장에서 지우실 수 있어요. 방금 등록한 것은 그 카드의 [🗑️ 방금 등록 취소]로 바로 취소됩니다.',
  },
  CORRECTION,
  {
    when: ({ verb, isNegated }) => isNegated && (verb === 'receive' || verb === 'pay'),
    reply:
      '📒 아직 오가지 않은 돈은 장부에 등록하지 않습니다. 외상 거래라면 "매출 등록해줘"나 "매입 등록해줘"처럼 말씀해 주세요.',
  },
  REFRAINED,
  STILL_TO_COME,
];

const BOOKS: readonly Verb[] = ['add', 'handle', 'finish', 'receive', 'pay', 'sell', 'buy'];
const MONEY: readonly Sense[] = [
  'sale',
  'purchase',
  'debt',
  'payable',
  'credit',
  'advance',
  'advanceOut',
  'part',
  'book',
];
const MOVES_MONEY = /금|완납|지급|이체|결제|납부|지불|처리/;
/** With more words that aren't understood, the sentence is about something else. */
const MOST_UNREAD = 2;

/** 금요일 중도금 받기: still to be done. */
export const IS_TO_DO = /(?:하|받|보내|주|갚|내)기[.!~]*$/;

/** 30만원 문자 보냈어: no money was sent. */
export const SENDS_WORDS =
  /(?:문자|카톡|톡|메일|계좌번호|시안|도안|링크|사진|주소)(?:를|을|도|로)?\s+(?:보[내냈]|[드줬넣])/;

/** 빌려준 거 받았어: a loan is neither a sale nor its payment. */
export const LENDS = /(?<![가-힣])(?:빌려|빌린|빌렸|꿔[준줬간])/;
/** 들어왔다가 다시 빼갔어: what was done in the end isn't known, whatever else is. */
const TELLS_MORE = new RegExp(`^[가-힣]*[${PAST}](?:어요?|다|음|네요?|습니다|대요?)$`);
/** 외상으로 했어, 주고 가셨어, 자재 가져왔어: what was done stands before it. */
const SAYS_NO_MORE = /^(?:했|하셨|(?:[가-힣]{1,3})?[왔갔]|[가오]셨)/;
const endsUnread = ({ spans }: Facts) => {
  const last = spans.at(-1);
  const isUnread = last !== undefined && isWord(last) && !last.sense && TELLS_MORE.test(last.text);
  return isUnread && (/^빼/.test(last.text) || !SAYS_NO_MORE.test(last.text));
};

const isAboutLedger = ({ senses, verbs, amounts }: Facts) =>
  MONEY.some((sense) => senses.has(sense)) ||
  (amounts.length > 0 &&
    verbs.some(
      ({ verb, mood }) =>
        ['receive', 'pay', 'refund', 'discount'].includes(verb) ||
        (mood === 'done' && (verb === 'buy' || verb === 'sell')),
    ));

/** Whether the words may order, tell or forbid something about the ledger, and nothing else. */
const isForLedger = (reading: Reading) => {
  const { facts, text } = reading;
  // 철물점에서 7만원 썼어, but not 견적서 썼어
  const isSpent = ({ verb, mood, start }: VerbSpan) =>
    verb === 'write' && mood === 'done' && facts.amounts.some(({ end }) => end <= start);
  const isOther = (said: VerbSpan) => !isSpent(said) && isOtherVerb(said);
  const isOtherVerb = ({ verb, mood, start, end }: VerbSpan) =>
    (['show', 'write', 'send', 'remember'].includes(verb) && mood !== 'modifier' && mood !== 'link') ||
    // 등록했어 tells of an entry that stands in the books,
    (verb === 'add' && mood === 'done') ||
    // and 시안 보내줘 asks for no money.
    (mood === 'order' && MOVES.includes(verb) && !MOVES_MONEY.test(text.slice(start, end)));
  return (
    isAboutLedger(facts) &&
    !isAsking(reading) &&
    !IS_TO_DO.test(text) &&
    !SENDS_WORDS.test(text) &&
    !LENDS.test(text) &&
    !endsUnread(facts) &&
    !['calendar', 'order', 'paper', 'instead'].some((sense) => facts.senses.has(sense as Sense)) &&
    !facts.verbs.some(isOther) &&
    goodsOf(text, facts).unread.length <= MOST_UNREAD
  );
};

/** 20만원이 아니라 25만원, 20만원 말고 25만원 */
const isInstead = (text: string, [one, other]: Facts['amounts']) =>
  /^(?:이|가)?\s?(?:아니라|아니고|아니|말고)\s?$/.test(text.slice(one!.end, other!.start));

/** 매입이랑 상계해줘, but not 상계동. It takes two entries, and one alone would be money that never came. */
const SETS_OFF = /(?<![가-힣])상계(?:\s?처리|[해하로를]|(?![가-힣]))/;

/** 한빛상사랑 33만원 상계해줘: the order needs no other word of the books. */
const ORDERS_SET_OFF = /(?<![가-힣])상계\s?(?:처리\s?)?(?:해\s?(?:줘|주세요|줄래)?요?|하자|했어요?)[.!~?]*$/;
const howToSetOff = (vendorName: string) =>
  intent(
    'explain_ledger',
    { vendorName, isPurchase: false },
    '📒 상계는 두 곳에 적어야 양쪽 잔액이 맞습니다. 매출 원장의 [수금 등록]과 매입 원장의 [지급 등록]에 같은 금액을 적고, 결제장부에는 "상계"라고 적어 주세요.',
  );

/** 하늘카페인거 같아, 누군지 모르겠어, 아마 */
export const DOUBTS =
  /[은는인한]\s?(?:거|것)?\s?같(?:아|은데|습|네)|모르겠|모르는데|(?<![가-힣])아마도?(?![가-힣])/;
const UNSURE = intent(
  'none',
  {},
  '📒 확실하지 않은 돈은 장부에 등록하지 않습니다. 확인되면 "[거래처명] 30만원 입금"처럼 말씀해 주세요.',
);

/** 85만원인데 80만원만 받기로 했어: the price has changed, and nothing has come. */
const LOWERS = /[원만천](?:인데|이었는데|였는데|에서|짜리)?\s.*[원만천]만\s?받(?:기로|자고|을게|는\s?걸로)/;

/** An order that can't be carried out, and why; nothing for what can be booked. */
export function ledgerRefusal({ text, facts, party }: Reading): ParsedIntent | undefined {
  if (!isAboutLedger(facts) || facts.senses.has('calendar') || facts.senses.has('order')) return undefined;
  if (SETS_OFF.test(text)) return howToSetOff(party.name);
  if (DOUBTS.test(text)) return UNSURE;
  if (facts.amounts.length > 1 && LOWERS.test(text))
    return intent('explain_ledger', { vendorName: party.name, isPurchase: false }, DISCOUNT.reply);
  const said = facts.verbs.filter(({ mood }) => mood !== 'modifier');
  // 을지타일 미지급 asks how much it is.
  if (!facts.amounts.length && said.every(({ mood, isNegated }) => mood === 'noun' && isNegated))
    return undefined;
  const found = facts.senses.has('mistake') ? CORRECTION : INSTEAD.find(({ when }) => said.some(when));
  if (!found) return undefined;
  if (found === REFRAINED) return intent('none', {}, found.reply);
  const isPurchase = facts.senses.has('purchase') || facts.senses.has('advanceOut');
  const { reply } = found === STILL_TO_COME && said.some(PARTLY_TO_COME.when) ? PARTLY_TO_COME : found;
  return intent('explain_ledger', { vendorName: party.name, isPurchase }, reply);
}

const FOR_CALENDAR =
  /^(?:(?:응|네|예|그래)[\s,]*)?(?:일정|달력|캘린더)(?:에|으로|을)?\s*(?:등록|추가|저장)\S*$/;
/** The answer to a refusal that offered the calendar: what was told, as an order for that. */
export const asAppointment = (told: string, answer: string) =>
  FOR_CALENDAR.test(answer) || isBareApproval(answer) ? `${told} 일정 등록해줘` : undefined;
export const offersCalendar = ({ reply }: ParsedIntent) => reply === STILL_TO_COME.reply;

/** The answer to "받을 돈인가요, 줄 돈인가요?": 받을 돈이요, 줄 거야, 매입. Any other word is no answer. */
const END_OF_ANSWER = '(?:\\s?(?:돈|거|것|건))?(?:이?[요야]|이?에요|예요|입니다|이지|죠|임)?[.!~]*$';
const MUST = '\\s?(?:[할될]|[돼되해]요?|합니다|됩니다)';
const answerOf = (words: string) =>
  new RegExp(`^(?:(?:우리|저희|내|제)가\\s|그거\\s|외상으로\\s)?(?:${words})${END_OF_ANSWER}`);
const TO_US = answerOf(
  `받(?:을|은|아야${MUST}|았어요?|음)|들어[올온]|입금(?:된|됐어요?|됨)?|매출|판|팔았어요?`,
);
const FROM_US = answerOf(`줄|준|줘야${MUST}|줬어요?|쓴|썼어요?|보[낼낸]|보냈어요?|나[갈간]|매입|산|샀어요?`);
export const readDirection = (answer: string): 'sales' | 'purchase' | undefined =>
  TO_US.test(answer) ? 'sales' : FROM_US.test(answer) ? 'purchase' : undefined;

const quoted = (words: readonly string[]) => words.map((word) => `"${word}"`).join(', ');
const notesOf = ({ party, lastVendor, figure }: Reading, unread: readonly string[]) =>
  [
    figure && `"${figure}"은(는) ${figure}만원으로 읽었습니다.`,
    !party.name && `거래처 이름을 찾지 못해 방금 말씀하신 [${lastVendor}]의 거래로 적었습니다.`,
    party.isNew && `처음 보는 거래처라 [${party.name}]을(를) 새로 등록합니다.`,
    party.branch &&
      `[${party.name}]의 거래로 적었습니다. ${/^\s?\S+?점/.exec(party.branch)?.[0].trim()}이 따로 거래하는 곳이면 거래처를 고쳐 주세요.`,
    unread.length > 0 && `${quoted(unread)}은(는) 알아듣지 못했습니다.`,
  ].filter(Boolean);

/** 하늘카페 페인트 12만원 샀어: it was bought for them. 하늘카페에서 샀어, 하늘카페 매입 등록 name who sold it. */
const isForCustomer = ({ text, party, isCustomer }: Reading) =>
  !/(?:에서|에게|한테|께|서)$/.test(party.said) &&
  !/매입|입고/.test(text) &&
  (party.isSite || isCustomer?.(party.name) === true);

/** 을지로타일 타일 85만원 카드로 결제: a client has paid, or the firm itself in a shop. */
function askWhoPaid(shop: string, client: string, item: string, amount: number): ParsedIntent {
  const sum = formatWon(amount);
  const bought = [`${shop}에서`, item, sum].filter(Boolean).join(' ');
  return intent(
    'none',
    {},
    `📒 받은 돈인지 쓴 돈인지 분명하지 않아 아직 아무것도 등록하지 않았습니다. 쓴 돈이면 "${bought} 샀어", 받은 돈이면 "${client} ${sum} 입금"처럼 말씀해 주세요!`,
  );
}

/** 하늘카페 본드 3만원 카드로 긁음: what the firm uses there itself. Of a sign, the client has paid. */
const mayBeSpent = ({ text, facts, party }: Reading) => {
  const thing = thingsIn(goodsOf(text, facts)).at(-1);
  // 모듈 12만원 이체했어
  const isTransferred = thing !== undefined && isSupply(thing) && /이체|송금/.test(text);
  // 하늘카페 현장 합판 90만원 외상
  if (facts.senses.has('credit') && party.isSite && thing !== undefined && !hasProduct(thing)) return true;
  return (
    facts.verbs.some(({ verb }) => verb === 'pay') &&
    (isTransferred || PAID_IN_SHOP.test(text)) &&
    thing !== undefined &&
    // 간판값 15만원 카드로 결제하고 갔어
    !SAID_OF_OTHERS.test(text) &&
    !/(?:결제|계산)하[셨심]/.test(text) &&
    (party.isSite || !hasProduct(thing))
  );
};

/** What came for a job that isn't in the books is no whole sale, and what was paid no whole cost. */
function partOf(entryType: EntryType | undefined, { text }: Reading): ParsedIntent | undefined {
  if (!PART_OF_PRICE.test(text)) return undefined;
  return entryType === 'sales' ? UNCLEAR_PART : entryType === 'purchase' ? UNCLEAR_COST : undefined;
}

/** 잔금 150만원 받았어, of a job that isn't in the books: its price was more, and isn't known. */
const noteOnRemainder = ({ text, hasOpenSale }: Reading, vendorName: string, entryType: EntryType) =>
  entryType === 'collection' && IS_REMAINDER.test(text) && hasOpenSale?.(vendorName) === false
    ? [
        `장부에 [${vendorName}]의 남은 미수가 없어 매출 없이 받은 돈만 적습니다. 전체 금액은 "${vendorName} 간판 300만원 매출"처럼 따로 말씀해 주세요.`,
      ]
    : [];

/** 잔금 3천 받음: thirty million for a flat, and 3,000원 for a key. */
const THOUSANDS = /(?<![\d,.만억십백])\d천(?!\s?[원만\d])/;

function proposal(reading: Reading, vendorName: string): ParsedIntent | undefined {
  const read = readEntry(reading, vendorName);
  if (!read) return undefined;
  const thousands = isSettlement(read.entry.entryType) && THOUSANDS.exec(reading.text)?.[0];
  if (thousands)
    return intent(
      'create_ledger_entry',
      { ledgerEntry: { vendorName }, missing: 'amount' },
      `📒 "${thousands}"이 얼마인지 분명하지 않습니다. "${thousands}만원"이나 "${thousands}원"처럼 금액을 말씀해 주세요.`,
    );
  const isPartyGuessed = !reading.party.name;
  if (isSalesDirection(read.entry.entryType) && mayBeSpent(reading))
    return isPartyGuessed
      ? undefined
      : askWhoPaid('[가게 이름]', vendorName, read.entry.itemName, read.entry.amount);
  // A customer who was spoken of is no supplier.
  const isBought = ['purchase', 'payment', 'prepaid_out'].includes(read.entry.entryType);
  if (isPartyGuessed && isBought && !reading.isVendor?.(vendorName)) return undefined;
  // 소모품 5만원 결제: it says what for, and not that it was for the last party.
  const isCost =
    reading.facts.verbs.some(({ verb }) => verb === 'pay') && goodsOf(reading.text, reading.facts).first;
  if (isPartyGuessed && isCost) return undefined;
  const { entryType, paymentStatus, date } = read.entry;
  const isSpent =
    entryType === 'purchase' ||
    (entryType === 'payment' && (isBill(reading.text) || OWN_COST.test(reading.text)));
  if (isSpent && isForCustomer(reading))
    return (
      readCost(reading) ??
      intent(
        'create_ledger_entry',
        { ledgerEntry: {}, missing: 'party' },
        `💸 [${vendorName}] 일에 쓴 돈으로 적어 드릴게요. 어디에 쓰셨나요? 가게나 받는 분의 이름만 말씀하셔도 됩니다.`,
      )
    );
  // 현수막 5만원 월말 결제, 30만원 다음달 입금
  const isSomeDay = reading.facts.days.some(({ from, to }) => from !== to);
  const isMoved = isSettlement(entryType) ? isSomeDay : entryType === 'sales' && paymentStatus === 'paid';
  if (isMoved && date > reading.today)
    return intent('explain_ledger', { vendorName, isPurchase: isBought }, STILL_TO_COME.reply);
  const part = partOf(entryType, reading);
  if (part) return part;
  // 20만원 두 번 보냈어
  if (isSettlement(entryType) && SEVERAL_TIMES.test(reading.text)) return ONE_BY_ONE;
  // 공사비 330만원 중 200은 받았고: another figure may be the sum that has moved.
  if (isSettlement(entryType) && read.unread.some((word) => FIGURE.test(word))) return UNCLEAR_PART;
  if (read.isEitherWay)
    return intent('create_ledger_entry', { ledgerEntry: read.entry, missing: 'direction' });
  // 종로타일에서 300만원 들어왔어
  const isFromVendor =
    reading.isVendor?.(vendorName) === true &&
    reading.hasOpenSale?.(vendorName) === false &&
    ARRIVES.test(reading.text);
  if (entryType === 'collection' && isFromVendor)
    return intent('explain_ledger', { vendorName, isPurchase: true }, INSTEAD[0]!.reply);
  // What stands on the card as the item was understood well enough to be confirmed.
  const lost = read.unread.filter(
    (word) =>
      !read.entry.itemName.split(' ').includes(word) &&
      word !== reading.party.branch.trim() &&
      !TOOK_HERE.test(word),
  );
  // 30만원은 외상으로 남겨두기로 했어: whatever was agreed on, it is no entry.
  if (lost.some((word) => /기로$/.test(word))) return undefined;
  const notes = [...notesOf(reading, lost), ...noteOnRemainder(reading, vendorName, entryType)];
  return intent(
    'create_ledger_entry',
    { ledgerEntry: { ...read.entry, autoExecute: read.isPlain && !reading.figure } },
    notes.length ? `📒 ${notes.join(' ')} 맞는지 확인해 주세요!` : '',
  );
}

/** 아니 5만원만 받았어 */
const DENIES = /^(?:아니[야요다오]?|아냐|아뇨)$/;
/** 거기 장부에, 10만원 더 받았어: it points to somebody who was named before, or to nobody. */
const POINTS_BACK =
  /^(?:거기|그쪽|그|이|저|같은|해당|우리|현장|더|또|다시|추가로|방금|아까|이번[에엔]?도?|그\s?중에?|나머지[는도]?)$/;
/** 간식비, 대여료, 야간수당 */
const NAMES_COST = /[가-힣]{2}(?:비|값|료|수당)$/;
/** 옆집 미용실, 아는 형님, 누군지 모르겠어 */
const DESCRIBES =
  /^(?:새|새로|처음|신규|[옆앞뒷윗]집|동네|근처|아는|단골|지나가던|손님|고객|온라인\S*|누가|누구\S*|누군\S*|직원\S*|알바\S*|인부\S*)$/;
const isNoName = (word: string) =>
  isNobody(word) ||
  DESCRIBES.test(word) ||
  POINTS_BACK.test(word) ||
  DENIES.test(word) ||
  NAMES_COST.test(word);

/** 대박철물에서, 최사장한테서 */
export const SAID_AT_PARTY = /(?<=\S{2})(?:에게서?|에서|한테서?)$/;

/**
 * The word where a party stands: 대한아크릴 거래내역에, 대한아크릴에서. A name that isn't known yet may end in a word
 * of the trade there.
 */
function unknownParty({ spans }: Facts): string {
  const found = spans.find((span, index) => {
    const next = spans[index + 1];
    const isOwner = next !== undefined && isWord(next) && next.sense === 'book';
    return isWord(span) && !span.sense && (isOwner || SAID_AT_PARTY.test(span.text));
  });
  const word = found && isWord(found) ? found.text : '';
  return isProductWord(word) || MATERIAL.test(word) || isNoName(word) ? '' : word;
}

/** 윤반장, 박씨: who works is named by his trade, known or not. */
const isWorkerName = (said: string) => {
  const name = said.replace(SAID_AT_PARTY, '');
  return PERSON.test(name) || /^[가-힣]{1,3}[군씨]님?$/.test(name);
};
const isWorker = (span: Span): span is Word => isWord(span) && isWorkerName(span.text);

/** 일당 18만원, 3일치 54만원, 시공한 김기사 30만원 */
const isForWork = (text: string) =>
  isWages(text) || /(?:\d일|이틀|하루)\s?치|(?<![가-힣])(?:시공|작업|설치|철거|일)한\s/.test(text);

/** Who got the money, where the books don't know him yet: 동네철물점에서 하늘카페 본드 3만원 샀어, 하늘카페 박씨 일당 18만원 입금했어. */
function newPayee({ facts, party, text, isVendor }: Reading): string {
  if (!facts.amounts.length || isVendor?.(party.name)) return '';
  const said = unknownParty(facts);
  const worker = isForWork(text) ? facts.spans.find(isWorker)?.text : '';
  if (worker && !ARRIVES.test(text)) return worker.replace(/(?<=..)님?(?:한테|에게)?$/, '');
  const thing = thingsIn(goodsOf(text, facts)).findLast((word) => word !== said);
  const isBought =
    facts.verbs.some(({ verb }) => verb === 'buy' || verb === 'write') ||
    (PAID_IN_SHOP.test(text) && thing !== undefined) ||
    (facts.senses.has('credit') && thing !== undefined && !hasProduct(thing));
  return isBought && said.endsWith('에서') && !SAID_AT_PARTY.test(party.said)
    ? said.replace(SAID_AT_PARTY, '')
    : '';
}

/** The sentence as it is read once the books know whom it names: else its client would be the one who was paid. */
function withNewPayee(reading: Reading): Reading {
  const name = newPayee(reading);
  if (!name || isNoName(name)) return reading;
  const isVendor = (party: string) => party === name || reading.isVendor?.(party) === true;
  return readSentence(reading.text, { ...reading, parties: [name, ...reading.parties], isVendor });
}

const isTold = ({ verbs, senses }: Facts) =>
  verbs.some(({ verb }) => BOOKS.includes(verb)) ||
  (['sale', 'purchase', 'credit', 'advance', 'advanceOut', 'part'] as const).some((sense) =>
    senses.has(sense),
  );

/** A short yes books the draft that waits. A clear order books by itself, any other shows its card first. */
export function readLedgerOrder(said: Reading): ParsedIntent | undefined {
  const reading = withNewPayee(said);
  const { text, facts, party, ledgerDraft, lastVendor = '' } = reading;
  if (ledgerDraft && isBareApproval(text))
    return intent('create_ledger_entry', { ledgerEntry: { ...ledgerDraft, autoExecute: true } });
  const { verbs, amounts, parties } = facts;
  // 하늘카페 입금 20만원이 아니라 25만원이야: the first one stands in the books.
  if (amounts.length === 2 && party.isCertain && isInstead(text, amounts))
    return intent('explain_ledger', { vendorName: party.name, isPurchase: false }, CORRECTION.reply);
  const job = amounts.length ? readPartlyPaidJob(reading) : undefined;
  if (job) return job;
  // 입금 처리하고 명세표 보여줘: half of it would look as if all was done.
  // 하늘카페에서 30만원 받아서 대한아크릴 줬어
  const isPassedOn =
    parties.length > 1 &&
    verbs.some(({ verb, mood }) => mood === 'link' && verb === 'receive') &&
    verbs.at(-1)?.verb === 'pay';
  // 하늘카페에서 받은 30만원으로 자재 샀어
  const isSpentAgain =
    verbs.some(({ verb, mood }) => mood === 'modifier' && verb === 'receive') && verbs.at(-1)?.verb === 'buy';
  if ((isPassedOn || isSpentAgain) && amounts.length) return ONE_BY_ONE;
  const goesOn = verbs.some(({ verb, mood }) => mood === 'link' && BOOKS.includes(verb));
  // 실리콘 사서 2만원 썼어
  const isSpent = verbs.at(-1)?.verb === 'write' && verbs.at(-1)?.mood === 'done';
  if (goesOn && amounts.length && isAboutLedger(facts) && !isSpent && !BOOKS.includes(verbs.at(-1)!.verb))
    return ONE_BY_ONE;
  if (ORDERS_SET_OFF.test(text)) return howToSetOff(party.name);
  if (!isForLedger(reading)) return undefined;
  const refusal = ledgerRefusal(reading);
  if (refusal) return refusal;
  if (!isTold(facts) || !amounts.length) return undefined;
  const short = SHORT_SUM.exec(text)?.[0];
  if (short)
    return intent(
      'none',
      {},
      `📒 "${short}"이 얼마인지 분명하지 않아 아직 아무것도 등록하지 않았습니다. "${short}만원"처럼 단위까지, 한 번에 한 건씩 말씀해 주세요!`,
    );
  // 간판 25만원 반만 줬어: the sum is the price, and what was paid is another one.
  const isMoved = verbs.some(({ verb }) => verb === 'receive' || verb === 'pay');
  if (amounts.length === 1 && isMoved && namesPortion(text.slice(amounts[0]!.end))) return UNCLEAR_PART;
  const [one, other] = parties;
  // 김씨랑 박씨, and 김씨 박씨 20만원씩
  const isJoined =
    one !== undefined &&
    other !== undefined &&
    ((/(?:랑|하고|와|과|,)\s*$/.test(text.slice(0, other.start)) &&
      // 미소치과 김목수 일당: so its name ends.
      !one.name.endsWith(text.slice(one.start, one.end).trim().slice(-2))) ||
      (!text.slice(one.end, other.start).trim() && /씩(?![가-힣])/.test(text)));
  if (isJoined || FOR_SEVERAL.test(text) || (!sumIn(text, facts) && amounts.length > 1)) return ONE_BY_ONE;
  if (!sumIn(text, facts))
    return party.name
      ? intent(
          'create_ledger_entry',
          { ledgerEntry: { vendorName: party.name }, missing: 'amount' },
          '📒 합계가 얼마인지 분명하지 않습니다. 모두 얼마인가요? 금액만 말씀하셔도 됩니다.',
        )
      : intent(
          'none',
          {},
          '📒 합계가 얼마인지 분명하지 않아 아직 아무것도 등록하지 않았습니다. "김목수 인건비 75만원 지급"처럼 이름과 합계를 함께 말씀해 주세요!',
        );
  // 별빛식당 간판: a name that isn't known yet, so the last party isn't meant.
  const { first } = goodsOf(text, facts);
  const isSomebodyElse =
    unknownParty(facts) !== '' ||
    paysForHire(text, facts) ||
    (first !== '' && !isTradeWord(first) && !POINTS_BACK.test(first));
  const vendorName = party.name || (isSomebodyElse ? '' : lastVendor);
  return vendorName ? proposal(reading, vendorName) : undefined;
}

export const ASKS_WHERE_SPENT =
  '💸 쓴 돈으로 적어 드릴게요. 어디에 쓰셨나요? 가게나 받는 분의 이름만 말씀하셔도 됩니다.';

export const COST_OF_NOBODY =
  '💸 가게 이름 없이 쓴 돈으로 적습니다. 이름을 남기시려면 거래처 칸을 고치고 등록해 주세요.';

const FOR_HIRE = /^(?:사다리|스카이|크레인|지게차|포크레인|굴착기)(?:차|비)?$/;
/** 사다리차 12만원 현금으로 줬어, 폐기물 처리 15만원 냈어: the firm has paid, and names only what for. */
function paysForHire(text: string, facts: Facts): boolean {
  const { first } = goodsOf(text, facts);
  const last = facts.verbs.at(-1);
  const isSpent = last?.mood === 'done' && (last.verb === 'pay' || last.verb === 'write');
  // 용달비 4만원, 핸드폰비 5만원
  const isCost = NAMES_COST.test(first) && !hasProduct(first) && !MATERIAL.test(first);
  return (
    (isCost && !last) ||
    (isSpent && !isMaterial(first) && (isCost || FOR_HIRE.test(first) || isSupply(first)))
  );
}

/** 점심값 3만원, 기름값 5만원 카드: what the firm itself spends, and has paid already. */
function readCost(reading: Reading): ParsedIntent | undefined {
  const { text, facts, party } = reading;
  const person = isForWork(text) && facts.spans.find(isWorker);
  const worker = (!party.name || party.isSite) && person ? person.text.replace(/님$/, '') : '';
  const isHired = person || (isForWork(text) && isWorkerName(party.name));
  const isForHire = !party.name && paysForHire(text, facts);
  const isCost =
    (isBill(text) || isHired || isForHire) &&
    facts.amounts.length === 1 &&
    // 차량 수리, 하이패스 충전: the work is a part of the cost's name.
    (isHired || isForHire || !hasProduct(text.replace(billIn(text), ''))) &&
    !isAsking(reading);
  if (!isCost || facts.verbs.some(({ isNegated, mood }) => isNegated || mood === 'coming')) return undefined;
  if (FOR_SEVERAL.test(text)) return ONE_BY_ONE;
  // 하늘카페 현장 주차비 1만원: the client is where it was spent, and not who got it.
  const isPlace =
    party.isSite || (reading.isCustomer?.(party.name) === true && !SAID_AT_PARTY.test(party.said));
  const shop = worker || (isPlace ? '' : party.name);
  const site = facts.parties.find(({ name, isCertain }) => isCertain && name !== shop)?.name;
  // 목수 2명 일당 25만원씩: no one name would be right.
  const isForMany = facts.quantities.some(({ measure, value }) => measure === '명' && value > 1);
  if (!shop && isWages(text) && !isForMany)
    return intent('create_ledger_entry', { ledgerEntry: {}, missing: 'party' }, ASKS_WHERE_SPENT);
  // Nobody keeps accounts with the place where he had lunch.
  const vendorName = shop || NO_SUPPLIER;
  const read = readEntry(reading, vendorName, 'purchase');
  if (!read) return undefined;
  const named = worker
    ? read.entry.itemName.replace(worker, '').replace(/\s+/g, ' ').trim()
    : read.entry.itemName;
  const cost = named === DEFAULT_ITEMS.purchase ? billIn(text) : named;
  // 기름값도 5만원
  const thing = cost
    .replace(/(?<=[값비금료])[도은는이을를]$|(?<=[가-힣]{2})(?:님)?(?:한테|에게)$/, '')
    // 크레인 부르는데, 용달 사장님한테
    .replace(/(?<=\S)\s(?:부르는데|부르느라|불러서?|사장님?|기사님?)$/, '');
  const itemName = site && !thing.includes(site) ? `${site} ${thing}` : thing;
  // Of wages there is no VAT to claim back.
  const vatMode = read.entry.vatMode === 'none' ? 'none' : 'inclusive';
  // Whoever is paid later has been owed for the days before, too.
  const isLater =
    read.entry.paymentStatus === 'unpaid' &&
    isWages(text) &&
    !/현금|카드|이체/.test(text) &&
    reading.isOwed?.(vendorName);
  const paymentStatus = isLater ? 'unpaid' : 'paid';
  const paid = { entryType: 'purchase', paymentStatus, vatMode, autoExecute: false } as const;
  return intent(
    'create_ledger_entry',
    { ledgerEntry: { ...read.entry, itemName, ...paid } },
    shop ? '' : COST_OF_NOBODY,
  );
}

/** 철물점 자재 23500원 카드, 철물점에서 실리콘 8천원: of a shop that isn't known yet. */
function readShopping(reading: Reading): ParsedIntent | undefined {
  const { text, facts, party } = reading;
  const [said = ''] = text.split(/\s/);
  const shop = said.replace(/에서$/, '');
  const goods = goodsOf(text, facts).name.replace(said, '').trim();
  const isBought =
    !party.name && facts.amounts.length === 1 && goods && !isSupply(shop) && isBoughtAt(shop, goods);
  if (!isBought || facts.days.length || facts.verbs.length || isAsking(reading)) return undefined;
  const read = readEntry(reading, shop, 'purchase');
  return (
    read &&
    intent('create_ledger_entry', { ledgerEntry: { ...read.entry, itemName: goods, autoExecute: false } })
  );
}

/** Short, since a name or a sum alone completes the order. */
export const askFor = (party: string, hasSum = false) =>
  !party && hasSum
    ? '📒 어느 거래처인가요? 이름만 말씀하셔도 됩니다.'
    : `💵 ${party && `[${party}] `}얼마인가요? 금액만 말씀하셔도 됩니다.`;

export const tellNewParty = (name: string) =>
  `📒 처음 보는 거래처라 [${name}]을(를) 새로 등록하면서 기장합니다. 이름이 맞는지 확인해 주세요!`;

const SHORTEST_FIRM = 4;
const mayBeCalled = (word: string) =>
  word.length >= SHORTEST_FIRM ||
  ENDS_AS_FIRM.test(word) ||
  isWorkerName(word) ||
  isFullName(word) ||
  isShop(word) ||
  /[팀네댁]$/.test(word);

/** 대박철물 */
const ENDS_AS_FIRM = new RegExp(`.${FIRM_KIND}$`);

/** 카페 온도 계약금 300만원 들어왔어, where 카페 온도 성수점 is known: another branch may pay for itself. */
function askIfMeant(text: string): string {
  const names = proposedClientsIn(text).map(({ name }) => `[${name}]`);
  return names[0] ? `🏢 ${names.join(', ')} 말씀이신가요? 거래처 이름을 끝까지 말씀해 주세요.` : '';
}

const TELLS_SUM = /[원만천]\s?(?:이야|이에요|이예요|예요|이었|였|이네|인데|이래|입니다)/;

/**
 * What a model would find out: who the party is, or what the sum is. Without one, the assistant asks, or takes the
 * first word for a party that isn't known yet.
 */
export function readIncompleteLedgerOrder(said: Reading): ParsedIntent | undefined {
  const reading = withNewPayee(said);
  const { text, facts, party } = reading;
  // 아까 정씨 일당 36만원이야: it stands in the books with another sum, and would be there twice.
  const isSaidAnew = facts.senses.has('just') && reading.isVendor?.(party.name) === true;
  if (isSaidAnew && TELLS_SUM.test(text))
    return intent('explain_ledger', { vendorName: party.name, isPurchase: true }, CORRECTION.reply);
  const cost = readCost(reading);
  if (cost) return cost;
  // 하늘카페 명함 2만원 현금
  const isPaidSale =
    facts.senses.has('paid') &&
    party.isCertain &&
    facts.amounts.length === 1 &&
    facts.verbs.every(({ verb, mood, isNegated }) => verb === 'work' && mood === 'noun' && !isNegated) &&
    !isAsking(reading);
  const product = isPaidSale && goodsOf(text, facts).name;
  if (product) {
    // 자재값 12만원 대한아크릴 카드; 하늘카페 현수막 9만원 현금, where just that is open
    const isOpen = reading.hasOpenSale?.(party.name, { price: facts.amounts[0]!.value, product });
    const type = reading.isVendor?.(party.name) ? 'purchase' : isOpen ? 'collection' : 'sales';
    const sale = readEntry(reading, party.name, type);
    // 하늘카페 현장 간식비 3만원 현금
    const what = product.split(' ').at(-1)!;
    const isCost =
      type !== 'purchase' &&
      !hasProduct(what) &&
      !MATERIAL.test(what) &&
      (party.isSite || isSupply(what) || NAMES_COST.test(what));
    if (sale && isCost) return askWhoPaid('[가게 이름]', party.name, product, sale.entry.amount);
    return sale && intent('create_ledger_entry', { ledgerEntry: { ...sale.entry, autoExecute: false } });
  }
  // 대한아크릴 아크릴 5장 35만원, 시트지 두 롤 주문 대한아크릴 18만원: a vendor's price is what the firm pays.
  const isBought =
    party.isCertain &&
    reading.isVendor?.(party.name) === true &&
    !facts.days.length &&
    !isAsking(reading) &&
    // 김목수님 일하시고 18만원 드렸어
    !/(?<![가-힣])드[렸림]/.test(text) &&
    facts.verbs.every(({ verb, mood, isNegated }) => verb === 'buy' && mood === 'noun' && !isNegated);
  if (isBought && (goodsOf(text, facts).name || facts.verbs[0])) {
    const purchase = readEntry(reading, party.name, 'purchase');
    return (
      purchase && intent('create_ledger_entry', { ledgerEntry: { ...purchase.entry, autoExecute: false } })
    );
  }
  const shopping = readShopping(reading);
  if (shopping) return shopping;
  if (!isForLedger(reading) || !isTold(facts) || (!party.name && isBill(text))) return undefined;
  const goods = goodsOf(text, facts);
  const named = unknownParty(facts);
  const first = named || goods.first;
  // 2천원마트 is a name, and 김사장님한테 names 김사장.
  const shop = facts.spans.find((span) => span.kind === 'code' && (span as Code).code === 'name');
  const word = (shop ? text.slice(shop.start, shop.end) : first).replace(
    /(?<=\S{2})(?:님)?(?:에게서?|에서|한테서?|에)?$/,
    '',
  );
  // 정자동 약국: the village alone is nobody.
  const inVillage = VILLAGE.test(word) ? guessNewClient(text) : '';
  const vendorName = inVillage.startsWith(`${word} `) ? inVillage : word;
  // 장갑 2만원 샀어, 나사못 3만원 가져왔어, 벽돌 100장 매입: what was bought, and not where.
  const isObject =
    !named &&
    !shop &&
    !ENDS_AS_FIRM.test(vendorName) &&
    (facts.verbs.some(({ verb, mood }) => verb === 'buy' && mood === 'done') ||
      TOOK_HERE.test(text) ||
      facts.quantities.length > 0) &&
    facts.spans.filter((span) => isWord(span) && !span.sense && !TOOK_HERE.test(span.text)).length === 1;
  const isGoodsOnly =
    isObject || /(?:이랑|으로)$/.test(first) || (named ? isProductWord(vendorName) : isTradeWord(vendorName));
  if (party.name || isNoName(vendorName) || isGoodsOnly || !facts.amounts.length) {
    const short = !facts.amounts.length && SHORT_SUM.exec(text)?.[0];
    return intent(
      'create_ledger_entry',
      {
        ledgerEntry: { vendorName: party.name },
        missing: party.name || !facts.amounts.length ? 'amount' : 'party',
      },
      !short
        ? (!party.name && askIfMeant(text)) || askFor(party.name, facts.amounts.length > 0)
        : `📒 "${short}"이 얼마인지 분명하지 않습니다. 모두 얼마인가요? "${/\d+$/.exec(short)}만원"처럼 금액만 말씀하셔도 됩니다.`,
    );
  }
  const read = readEntry(reading, vendorName);
  if (!read) return undefined;
  const part = partOf(read.entry.entryType, reading);
  if (part) return part;
  // 간식 사느라 12000원 썼어, 아들 학원비 30만원 냈어: no shop and nobody who works is called so.
  const isSpent = read.entry.entryType === 'purchase' && read.entry.paymentStatus === 'paid';
  if (isSpent && !named && !shop && !mayBeCalled(vendorName)) return undefined;
  // 김영수 30만원 입금: it pays what one of the two 김영수 owes, and opens no third account.
  const question = isSettlement(read.entry.entryType) && whichOf(vendorName, reading.parties);
  if (question) return intent('create_ledger_entry', { ledgerEntry: {}, missing: 'party' }, question);
  // 김영호 씨 문패
  const item = shop
    ? goods.name
    : goods.name
        .replace(inVillage && text.includes(vendorName) ? vendorName : first, '')
        .replace(/^\s*(?:씨|님|사장|[가-힣]{1,2}님)(?:이|께서)?(?=\s|$)/, '')
        .replace(/\s+/g, ' ')
        .trim();
  // 을지로타일 타일 85만원 카드로 결제: a new client has paid, or the firm itself in a shop.
  const isPaid = facts.verbs.at(-1)?.verb === 'pay';
  const isIncome = ['collection', 'sales'].includes(read.entry.entryType) && !facts.senses.has('sale');
  const mayHavePaid =
    isIncome && isPaid && !facts.senses.has('debt') && !/(?:에게|에|한테|께)서$/.test(first);
  const ledgerEntry = {
    ...read.entry,
    itemName: item || DEFAULT_ITEMS[read.entry.entryType],
    autoExecute: false,
  };
  // 새봄분식 간판 85만원 월말 결제
  if (mayHavePaid && read.entry.date > reading.today)
    return intent('explain_ledger', { vendorName, isPurchase: false }, STILL_TO_COME.reply);
  if (mayHavePaid || read.isEitherWay) {
    // 최영감이 10만원 줬어
    const name = mayHavePaid ? vendorName.replace(/(?<=\S{2})님?[이가]$/, '') : vendorName;
    return intent('create_ledger_entry', {
      ledgerEntry: { ...ledgerEntry, vendorName: name },
      missing: 'direction',
    });
  }
  const notes = noteOnRemainder(reading, vendorName, read.entry.entryType);
  return intent('create_ledger_entry', { ledgerEntry }, [tellNewParty(vendorName), ...notes].join(' '));
}

const IS_ALL = /완납|잔금|잔액|전액|나머지|남은/;
/** 나머지 입금됐어, 남은 돈 다 받았어, 김씨 일당 줬어 */
const REST =
  /^(?:전액|나머지|남은|남은\S|돈|거|것|금액|일당|인건비|노임|품값|자재비|자재값)(?:[은는도을를])?$/;

/** 하늘카페 입금됨, 삼거리식당 다 갚았어: the sum is the open balance, or is asked for. */
export function readSettledParty(reading: Reading): ParsedIntent | undefined {
  const { facts, party, text, lastVendor = '' } = reading;
  const { verbs, senses, spans, amounts } = facts;
  const last = verbs.at(-1);
  // 돈 받았어, after the job of somebody who owes it; 방금 다 보냈어, after the question what the firm owes
  const isLastOwed =
    last?.verb === 'pay' && !reading.isCustomer?.(lastVendor) && reading.isOwed?.(lastVendor);
  const isLast =
    !party.name &&
    lastVendor !== '' &&
    ((last?.verb === 'receive' && reading.hasOpenSale?.(lastVendor) === true) || isLastOwed === true);
  const vendorName = party.isCertain ? party.name : isLast ? lastVendor : '';
  const isMoved =
    last !== undefined &&
    (last.verb === 'receive' || last.verb === 'pay') &&
    !last.isNegated &&
    (last.mood === 'done' || (last.mood === 'noun' && last === spans.at(-1)));
  if (!isMoved || !vendorName || facts.parties.length > 1 || amounts.length || isAsking(reading))
    return undefined;
  const day =
    facts.days.length === 1 && facts.days[0]!.from === facts.days[0]!.to ? facts.days[0] : undefined;
  const hasBeen = ({ kind, start }: Span) =>
    kind === 'day' && day !== undefined && day.start === start && day.to <= reading.today;
  const isPrice = (span?: Span) => span !== undefined && isWord(span) && /값(?:을|으로)?$/.test(span.text);
  // 현수막 값 받았어, 간판값 받음
  const isPaidFor = (span: Span) =>
    isWord(span) && (isPrice(span) || isPrice(spans[spans.indexOf(span) + 1])) && isTradeWord(span.text);
  const isUnderstood = (span: Span) =>
    span.kind === 'party' ||
    span === last ||
    isPaidFor(span) ||
    (isWord(span) && REST.test(span.text)) ||
    hasBeen(span) ||
    // 그거 오늘 다 받았어
    (isLast && isWord(span) && (span.sense === 'just' || /^그[거건]$/.test(span.text))) ||
    // The 50 of "50 입금" is short for some sum, which is asked for.
    (isWord(span) && /^\d{1,4}$/.test(span.text)) ||
    (isWord(span) &&
      ['filler', 'all', 'partial', 'debt', 'credit', 'paid', 'payable'].includes(span.sense ?? ''));
  // 시안 보냈어 is about no money.
  const isOfLast = isLast && spans.length > 1;
  const isMoney =
    MOVES_MONEY.test(text.slice(last.start, last.end)) ||
    /돈|값|대금|자재비/.test(text) ||
    isWages(text) ||
    isOfLast ||
    senses.has('debt') ||
    senses.has('credit') ||
    senses.has('partial') ||
    (last.verb === 'pay' && senses.has('all')) ||
    // 행복약국 다 받았어
    (last.verb === 'receive' && senses.has('all') && reading.hasOpenSale?.(vendorName) === true) ||
    // 대한아크릴에 바로 보냈어
    (last.verb === 'pay' && reading.isOwed?.(vendorName) === true) ||
    // 만리장성 나머지 다 들어왔어
    (ARRIVES.test(text) && IS_ALL.test(text) && reading.hasOpenSale?.(vendorName) === true) ||
    // 대성타일 나머지 보냈어, where the firm owes
    (last.verb === 'pay' && IS_ALL.test(text) && reading.isOwed?.(vendorName) === true);
  if (!spans.every(isUnderstood) || !isMoney) return undefined;
  // 잔금 90 입금: 90 of it, and not all.
  const isAll = withoutShortSum(text) === text && (senses.has('all') || IS_ALL.test(text));
  const paymentMethod = methodOf(text, facts);
  return intent('settle_party', {
    vendorName,
    isAll,
    ...(day && { date: day.from }),
    ...(paymentMethod && { paymentMethod }),
  });
}
