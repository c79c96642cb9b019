/** What the assistant books nothing for, and what it says instead. */

import { isOldDebt } from '../../../books/titles/priced-parts';
import { settlesContract } from '../../../books/titles/smart-title';
import { formatWon } from '../../../core/values/money';
import type { Verb, VerbSpan } from '../../../korean/verbs';
import { wordsFor } from '../../../korean/vocabulary';
import { intent, type ParsedIntent } from '../../intent';
import type { EntryType } from '../../types';
import { isBareApproval } from '../approval';
import { type Facts, isWord, type Sense } from '../facts';
import { isAsking, type Reading } from '../reading';
import { PAST } from '../words';
import { IS_REMAINDER, isBroughtAlong } from './entry';
import { goodsOf, isTradeWord, MOVES } from './goods';

/** 계약금 100, which is short for a million: no other sum of the sentence is meant. */
export const SHORT_SUM = new RegExp(
  String.raw`(?:${wordsFor('deposit', 'advanceIn', 'interim', 'rest')}|입금|(?<!미)수금)\s*\d{1,4}(?![\d,.%]|\s*(?:[십백천만억원회번차]|프로|퍼센트))`,
);

/** An order without the number that stood for a sum: 계약금 300 받음, 50 입금. */
export const withoutShortSum = (text: string) =>
  text
    .replace(SHORT_SUM, (said) => said.replace(/\s*\d+$/, ''))
    .replace(/(?<=\s)\d{1,4}\s?(?=입금|수금|받|들어|보[내냈]|[줬줌])/, '');

/** 200은, 130만 */
export const FIGURE = /^\d[\d,.]*(?:만|천)?(?:[은는이가도을를]|만)?$/;
export const SEVERAL_TIMES = /(?<![가-힣\d])(?:두|세|네|[2-9])\s?번(?:에|이나)?(?![가-힣])/;
/** 간판 120만원 중 50만원 받음 */
const PART_OF_PRICE = /[원만천]\s*중(?:에서?)?\s*\d/;
export const UNCLEAR_PART = intent(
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
export const FOR_SEVERAL = new RegExp(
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
export const STILL_TO_COME: Refusal = {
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
export const INSTEAD: readonly Refusal[] = [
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

export const BOOKS: readonly Verb[] = ['add', 'handle', 'finish', 'receive', 'pay', 'sell', 'buy'];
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
export const MOVES_MONEY = new RegExp(`금|처리|${wordsFor('receive', 'pay')}`);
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

export const isAboutLedger = ({ senses, verbs, amounts }: Facts) =>
  MONEY.some((sense) => senses.has(sense)) ||
  (amounts.length > 0 &&
    verbs.some(
      ({ verb, mood }) =>
        ['receive', 'pay', 'refund', 'discount'].includes(verb) ||
        (mood === 'done' && (verb === 'buy' || verb === 'sell')),
    ));

/** Whether the words may order, tell or forbid something about the ledger, and nothing else. */
export const isForLedger = (reading: Reading) => {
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
export const isInstead = (text: string, [one, other]: Facts['amounts']) =>
  /^(?:이|가)?\s?(?:아니라|아니고|아니|말고)\s?$/.test(text.slice(one!.end, other!.start));

/** 매입이랑 상계해줘, but not 상계동. It takes two entries, and one alone would be money that never came. */
const SETS_OFF = /(?<![가-힣])상계(?:\s?처리|[해하로를]|(?![가-힣]))/;

/** 한빛상사랑 33만원 상계해줘, 한빛상사 33만원 상계: the order needs no other word of the books. */
export const ORDERS_SET_OFF =
  /(?<![가-힣])상계(?:\s?(?:처리\s?)?(?:해\s?(?:줘|주세요|줄래)?요?|하자|했어요?)[.!~?]*$|\s\d[\d,.]*[천만원]+$)|(?<=[천만원]\s?)상계(?:\s?처리)?[.!~]*$/;
export const howToSetOff = (vendorName: string) =>
  intent(
    'explain_ledger',
    { vendorName, isPurchase: false },
    '📒 상계는 두 곳에 적어야 양쪽 잔액이 맞습니다. 매출 원장의 [수금 등록]과 매입 원장의 [지급 등록]에 같은 금액을 적고, 결제장부에는 "상계"라고 적어 주세요.',
  );

/**
 * 철판값 110만원 빼고 865만원 입금됐어, 5만원 빼고 45만원 받았어, 유보금 50만원 남겨두고 입금: a discount, what the firm owed, or
 * what is held back. The sum that is named hasn't come.
 */
const KEPT_BACK = new RegExp(
  String.raw`(?:[원만천]|값|대금|외상|줄\s?돈)[은을]?\s?(?:빼고|제하고|까고|공제하고|떼고|남겨\s?[두놓]고)\s.*(?:입금|${wordsFor('came')}|보[냈냄])`,
);
const howToKeepBack = (vendorName: string) =>
  intent(
    'explain_ledger',
    { vendorName, isPurchase: false },
    '📒 들어온 돈은 "[거래처명] 45만원 입금"처럼 따로 말씀해 주세요. 뺀 금액은, 깎아 주신 것이면 그 전표의 금액을 줄이고, 줄 돈을 뺀 것이면 매출 원장의 [수금 등록]과 매입 원장의 [지급 등록]에 결제장부 "상계"로 적어야 잔액이 맞습니다.',
  );

/** 공사 중단돼서 700만원에 정산하기로 했어: the contract is in the books with its first price. */
export const changesSettledSum = ({ text, facts, party, hasOpenSale }: Reading) =>
  facts.amounts.length === 1 &&
  party.isCertain &&
  settlesContract(text) &&
  facts.verbs.every(({ verb }) => verb !== 'receive' && verb !== 'pay') &&
  hasOpenSale?.(party.name) === true;
export const howToSettle = (vendorName: string) =>
  intent(
    'explain_ledger',
    { vendorName, isPurchase: false },
    '📒 정산한 금액은 처음 등록한 공사의 청구액을 고쳐야 잔액이 맞습니다. 거래처 원장에서 그 거래를 열어 금액을 바꿔 주세요.',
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

const IS_LEFT =
  /(?<![가-힣])(?:남(?:음|았|은)|깔(?:림|렸|린|려|아\s?[놓놨]))|[가-힣]인\s?[거것꺼]|[가-힣][려여아]\s?있/;
/** 공사대금 500만원 청구했어, which is read as 외상: what a job costs, and no more work. */
const IS_FOR_JOB = /(?<![가-힣])(?:공사|시공|제작|작업)?대금\s.*외상/;
/** 외상 180만 남음, 외상 200만원 걸려있음, 지난달 간판 85만원 아직 안 줌: it stands in the books, or under another name. */
function tellsOfOpenDebt({ text, facts, party, hasOpenSale }: Reading): boolean {
  const { senses, amounts, verbs } = facts;
  if (!party.isCertain || amounts.length !== 1 || isBroughtAlong(text)) return false;
  if (isOldDebt(text)) return hasOpenSale?.(party.name) === true;
  const { name, unread } = goodsOf(text, facts);
  if (IS_FOR_JOB.test(text))
    return hasOpenSale?.(party.name, name ? { price: amounts[0]!.value, product: name } : undefined) === true;
  return (
    (senses.has('credit') || senses.has('debt')) &&
    IS_LEFT.test(text) &&
    !verbs.some(({ verb }) => MOVES.includes(verb)) &&
    ![...name.split(' '), ...unread].some((word) => word && isTradeWord(word))
  );
}

function notBookedAgain({ facts, party, isVendor }: Reading): ParsedIntent {
  const isPurchase = isVendor?.(party.name) === true;
  const sale = `${party.name} ${isPurchase ? '자재' : '간판'} ${formatWon(facts.amounts[0]!.value)} 외상`;
  return intent(
    'explain_ledger',
    { vendorName: party.name, isPurchase },
    `📒 전부터 남아 있는 돈은 새로 적지 않습니다. 잔액은 원장에 있습니다. 장부에 아직 없는 거래면 "${sale}"처럼 무엇인지 말씀해 주세요.`,
  );
}

/** 간판 30만원 시공 후 입금, 잔금은 완료 후: so it was agreed, and nothing has come yet. */
const DUE_AFTER_WORK = new RegExp(
  String.raw`(?<![가-힣])(?:준공|완공|완료|마무리|검수|${wordsFor('act', 'appointment')})(?:\s?완료)?\s?(?:[후뒤]에?|끝나고|하고)(?:\s${wordsFor('receive', 'pay', 'means', 'credit', 'owed')})?[.!~]*$`,
);
/** 간판 30만원 내일 현금: money that is said to have moved, but on a day to come. */
export const isDueLater = ({ text, today }: Reading, date: string) =>
  date > today || DUE_AFTER_WORK.test(text);

/** An order that can't be carried out, and why; nothing for what can be booked. */
export function ledgerRefusal(reading: Reading): ParsedIntent | undefined {
  const { text, facts, party } = reading;
  if (!isAboutLedger(facts) || facts.senses.has('calendar') || facts.senses.has('order')) return undefined;
  if (SETS_OFF.test(text)) return howToSetOff(party.name);
  if (KEPT_BACK.test(text)) return howToKeepBack(party.name);
  if (DOUBTS.test(text)) return UNSURE;
  if (tellsOfOpenDebt(reading)) return notBookedAgain(reading);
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

/** What came for a job that isn't in the books is no whole sale, and what was paid no whole cost. */
export function partOf(entryType: EntryType | undefined, { text }: Reading): ParsedIntent | undefined {
  if (!PART_OF_PRICE.test(text)) return undefined;
  return entryType === 'sales' ? UNCLEAR_PART : entryType === 'purchase' ? UNCLEAR_COST : undefined;
}

/** 잔금 150만원 받았어, of a job that isn't in the books: its price was more, and isn't known. */
export const noteOnRemainder = ({ text, hasOpenSale }: Reading, vendorName: string, entryType: EntryType) =>
  entryType === 'collection' && IS_REMAINDER.test(text) && hasOpenSale?.(vendorName) === false
    ? [
        `장부에 [${vendorName}]의 남은 미수가 없어 매출 없이 받은 돈만 적습니다. 전체 금액은 "${vendorName} 간판 300만원 매출"처럼 따로 말씀해 주세요.`,
      ]
    : [];
