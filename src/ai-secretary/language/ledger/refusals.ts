/** What the assistant books nothing for, and what it says instead. */

import { isSupplier } from '../../../books/party/directory';
import { claimOn } from '../../../books/rules/ledger/ledgers';
import { withDiscount } from '../../../books/titles/discount';
import {
  billsToLower,
  goesBack,
  lessOwedIn,
  lossIn,
  nameOfBill,
  refundIn,
  returnIn,
} from '../../../books/titles/settled-debt';
import { settlesContract } from '../../../books/titles/smart-title';
import { howToBook } from '../../../calendar/automatics/notices';
import { formatWon } from '../../../core/values/money';
import { CARD_COMPANY_PAYS } from '../../../korean/bank-message';
import { newSumIn } from '../../../korean/said-anew';
import { likelihood } from '../../../korean/usage/usage';
import { isOfMoney, type VerbSpan } from '../../../korean/verbs';
import { wordsFor } from '../../../korean/vocabulary';
import { intent, type ParsedIntent, sayOnly } from '../../intent';
import { IS_FORMER } from '../corrections';
import { reminderOf } from '../events/new-event';
import { type Facts, hasSense, isUnread, isWord, OF_BOOKS } from '../facts';
import { isAsking, MAY_ASK, type Reading } from '../reading';
import { goodsOf, isTradeWord } from './goods';
import { tellsOfMoney } from './kinds';

/** An order without the number that stood for a sum: 계약금 300 받음, 50 입금. */
export const withoutShortSum = (text: string) =>
  text.replace(/(?<=\s)\d{1,4}\s?(?=입금|수금|받|들어|보[내냈]|[줬줌])/, '');

export const MOVES_MONEY = new RegExp(`금|처리|${wordsFor('receive', 'pay')}`);
/** 금요일 중도금 받기: still to be done. */
const IS_TO_DO = /(?:하|받|보내|주|갚|내)기[.!~]*$/;
/** 30만원 문자 보냈어: no money was sent. */
export const SENDS_WORDS =
  /(?:문자|카톡|톡|메일|계좌번호|시안|도안|링크|사진|주소)(?:를|을|도|로)?\s+(?:보[내냈]|[드줬넣])/;
/** 빌려준 거 받았어: a loan is neither a sale nor its payment. */
const LENDS = /(?<![가-힣])(?:빌려|빌린|빌렸|꿔[준줬간])/;
/** 외상으로 했어, 주고 가셨어, 줄 돈 있어, 자재 가져왔어: what was done stands before it. */
const SAYS_NO_MORE = /^(?!빼)(?:했|하셨|있|남|(?:[가-힣]{1,3})?[왔갔옴감]|[가오]셨)(?!다)/;
/** 들어왔다가 다시 빼갔어, 중도금 30만원 청구: what was done in the end isn't known, whatever else is. */
export const endsUnread = ({ spans }: Facts) => {
  const last = spans.at(-1);
  // What was agreed isn't done yet: 30만원에 해주기로 했어.
  const isPromised = spans.some((span) => isWord(span) && span.text.endsWith('기로'));
  return isUnread(last) && !isTradeWord(last.text) && (isPromised || !SAYS_NO_MORE.test(last.text));
};

export const isAboutLedger = ({ senses, verbs, amounts }: Facts) =>
  OF_BOOKS.some((sense) => senses.has(sense)) ||
  (amounts.length > 0 &&
    verbs.some(
      ({ verb, mood }) =>
        ['receive', 'pay', 'refund', 'discount'].includes(verb) ||
        (mood === 'done' && (verb === 'buy' || verb === 'sell')),
    ));

/** Whether nothing else is ordered, told or asked beside the money. */
export const isMoneyAlone = (reading: Reading) => {
  const { facts, text } = reading;
  const lastEnd = facts.verbs.at(-1)?.end;
  // 철물점에서 7만원 썼어, but not 견적서 썼어
  const isSpent = ({ verb, mood, start }: VerbSpan) =>
    verb === 'write' && mood === 'done' && facts.amounts.some(({ end }) => end <= start);
  const isOther = (said: VerbSpan) => !isSpent(said) && isOtherVerb(said);
  const isOtherVerb = ({ verb, mood, start, end }: VerbSpan) =>
    (['show', 'write', 'send', 'remember'].includes(verb) && mood !== 'modifier' && mood !== 'link') ||
    // 등록했어 tells of an entry that stands in the books, and 통장에 넣었어 of money,
    (verb === 'add' && mood === 'done' && end === lastEnd && !tellsOfMoney(reading)) ||
    // and 시안 보내줘 asks for no money.
    (mood === 'order' &&
      ['receive', 'pay', 'sell', 'buy'].includes(verb) &&
      !MOVES_MONEY.test(text.slice(start, end)));
  return (
    !isAsking(reading) &&
    !MAY_ASK.test(text) &&
    !IS_TO_DO.test(text) &&
    !SENDS_WORDS.test(text) &&
    !LENDS.test(text) &&
    !hasSense(facts, 'calendar', 'order', 'instead') &&
    // 자재 200만원 계산서 받고 외상으로 들여왔어, but not 세금계산서 50만원 발행했어
    !(facts.senses.has('paper') && !facts.senses.has('credit')) &&
    !facts.verbs.some((said) => isOther(said) || said.mood === 'coming')
  );
};

/** 간판 30만원 시공 후 입금, 잔금은 완료 후: so it was agreed, and nothing has come yet. */
const DUE_AFTER_WORK = new RegExp(
  String.raw`(?<![가-힣])(?:준공|완공|완료|마무리|검수|${wordsFor('act', 'appointment')})(?:\s?완료)?\s?(?:[후뒤]에?|끝나고|하고)(?:\s${wordsFor('receive', 'pay', 'means', 'credit', 'owed')})?[.!~]*$`,
);
/** 간판 30만원 내일 현금: money that is said to have moved, but on a day to come. */
export const isDueLater = ({ text, today }: Reading, date: string) =>
  date > today || DUE_AFTER_WORK.test(text);

// ---- what is refused

const SET_OFF = /(?<![가-힣])상계(?:\s?처리|[해하로를]|(?![가-힣]))/;
/** 철판값 110만원 빼고 865만원 입금됐어, 유보금 50만원 남겨두고 입금: a discount, what the firm owed, or what is held back. */
const KEPT_BACK = new RegExp(
  String.raw`(?:[원만천]|값|대금|외상|줄\s?돈)[은을]?\s?(?:빼고|제하고|까고|공제하고|떼고|남겨\s?[두놓]고)\s.*(?:입금|${wordsFor('came')}|보[냈냄])`,
);
/** 신한카드 승인취소 45,100원 을지로철물, 카드 45,100원 취소됐어: what was paid has come back. */
const CALLED_OFF = wordsFor('callOff');
const CARD_CALLED_OFF = new RegExp(
  String.raw`(?:승인|결제)\s?${CALLED_OFF}(?![하해]|\s?시)|카드\S*?\s?(?:[\d,만천]+원?\s)?${CALLED_OFF}(?=\s?\d|됐|됨|되었)`,
);
/** 공사 중단돼서 700만원에 정산하기로 했어: the contract is in the books with its first price. */
const changesContract = ({ text, facts, party, hasOpenSale }: Reading) =>
  settlesContract(text) && !facts.verbs.some(isOfMoney) && hasOpenSale?.(party.name) === true;

interface Refusal {
  when: (reading: Reading) => boolean;
  reply: string;
}
const says =
  (isMeant: (verb: VerbSpan) => boolean) =>
  ({ facts }: Reading) =>
    facts.verbs.some((verb) => verb.mood !== 'modifier' && isMeant(verb));
const seemsChange = ({ rest }: Reading) => likelihood('change', rest) > 0.5;
/** 어제 적은 합판 32만원, 두레목재 아니고 삼나무상사야: somebody else’s entry. */
const changesParty = (reading: Reading) =>
  reading.facts.parties.some(({ isCertain, end }) => isCertain && IS_FORMER.test(reading.text.slice(end))) &&
  seemsChange(reading);
const isCorrected = (reading: Reading) =>
  reading.facts.senses.has('mistake') ||
  newSumIn(reading.text) !== undefined ||
  changesParty(reading) ||
  changesContract(reading);

const STILL_TO_COME: Refusal = {
  when: says(
    (verb) => verb.mood === 'coming' || verb.mood === 'condition' || (verb.isNegated && isOfMoney(verb)),
  ),
  reply:
    '📒 아직 오가지 않은 돈은 장부에 등록하지 않습니다. 이미 끝난 일의 외상이면 "[거래처명] 공사비 90만원 외상"처럼 말씀해 주세요.',
};
/** 금요일에 30만원 준대 is to be remembered, where 아직 30만원 안 줬어 and 30만원 주면 name nothing that will happen. */
export function stillToCome(reading: Reading): ParsedIntent {
  const { facts, party, today } = reading;
  const isExpected =
    facts.verbs.some(({ mood, isNegated }) => mood === 'coming' && !isNegated) ||
    facts.days.some(({ to }) => to > today);
  return isExpected
    ? reminderOf(reading)
    : intent('explain_ledger', { vendorName: party.name, isPurchase: false }, STILL_TO_COME.reply);
}
/** Behind a client's name, for a bill that may be what he owes already. */
export const tellAllOwed = (party: string) =>
  `의 일은 하나씩 장부에 있고, 받을 돈은 모두 ${formatWon(claimOn(party).total)}입니다. 그 합계를 청구하시는 것이면 등록하지 않아도 됩니다. 다른 일이면 새로 등록해 주세요.`;
const REFRAINED: Refusal = {
  // 어제 받은 거 안 적었더라 is to be written down.
  when: says(({ verb, mood, isNegated }) => isNegated && !(verb === 'add' && mood === 'done')),
  reply: '📒 네, 장부에 아무것도 등록하지 않았습니다.',
};
const CORRECTED: Refusal = {
  when: (reading) =>
    isCorrected(reading) ||
    says(
      ({ verb, mood, isNegated }) =>
        ['correct', 'move', 'cancel', 'discount'].includes(verb) &&
        !isNegated &&
        // 배관 고쳐줌 and 간판 고쳐주고 9만원 받았어 tell of work, and 210만에서 180만으로 깎기로 했어 of a bill.
        ((!['done', 'link'].includes(mood) && verb !== 'discount') || seemsChange(reading)),
    )(reading),
  reply:
    '📒 이미 등록한 거래는 거래처 원장에서 전표를 열어 고치거나 지우실 수 있어요. 방금 등록한 것은 그 카드의 [🗑️ 방금 등록 취소]로 바로 취소됩니다.',
};
/** What the assistant doesn't do to the ledger, and what the user can do instead. */
const REFUSALS: readonly Refusal[] = [
  {
    when: ({ text }) => SET_OFF.test(text) || KEPT_BACK.test(text),
    reply:
      '📒 상계나 공제는 두 곳에 적어야 양쪽 잔액이 맞습니다. 매출 원장의 [수금 등록]과 매입 원장의 [지급 등록]에 같은 금액을 적고, 결제장부에는 "상계"라고 적어 주세요.',
  },
  {
    when: ({ text }) => CARD_CALLED_OFF.test(text),
    reply:
      '💳 카드 취소는 새 거래로 적지 않습니다. 이미 적은 거래면 거래처 원장에서 전표를 열어 지우거나 금액을 줄여 주세요.',
  },
  {
    when: ({ text, party }) => !party.isCertain && CARD_COMPANY_PAYS.test(text),
    reply:
      '💳 카드사에서 들어온 돈은 따로 적지 않습니다. 카드로 받은 매출은 판 날에 이미 받은 돈으로 적혀 있어, 한 번 더 적으면 매출이 두 번 잡힙니다. 아직 적지 않은 매출이면 "손님 현수막 5만원 카드"처럼 말씀해 주세요.',
  },
  {
    // 현수막 9만원 할인 5천원: what is sold for less was billed nowhere yet.
    when: (reading) =>
      says(({ verb }) => verb === 'refund')(reading) ||
      goesBack(reading.text) ||
      (says(({ verb }) => verb === 'discount')(reading) && !withDiscount(reading.text)),
    reply:
      '📒 선입금을 돌려주었으면 매입 원장의 [지급 등록], 선지급금을 돌려받았으면 매출 원장의 [수금 등록]에 적어 주세요. 저장할 때 환불인지 묻습니다. 반품이나 끝난 거래의 환불은 거래처의 새 전표에 금액을 음수(-)로 적고, 할인은 원래 전표의 금액을 줄여 주세요.',
  },
  CORRECTED,
  STILL_TO_COME,
  REFRAINED,
];

const MOST_BILLS = 3;
/** Those of at least this sum that may be meant, each for a button. */
export const billsOffered = (text: string, client: string, sum = 1) =>
  billsToLower(text, client, sum)
    .slice(-MOST_BILLS)
    .map((row) => ({ id: row.id, name: nameOfBill(row, client) }));

const VOUCHERS = { 'sent-back': returnIn, returned: returnIn, lost: lossIn, credit: refundIn };
/** 간판 하자로 5만원 차감: a bill gets smaller, and nothing was sold or paid. */
function readDeduction({ text, party: { name: vendorName }, facts }: Reading): ParsedIntent | undefined {
  const less = lessOwedIn(text, vendorName);
  if (!less || less === 'changed') return undefined;
  const voucher = less in VOUCHERS ? VOUCHERS[less as keyof typeof VOUCHERS](text, vendorName) : undefined;
  const isOnBill = !voucher || less === 'returned';
  const bills = isOnBill ? billsOffered(text, vendorName, facts.amounts[0]?.value) : [];
  const isPurchase = less !== 'taken-off' && less !== 'lost' && isSupplier(vendorName);
  const reply = `✂️ ${howToBook(less, vendorName).join('이면 ')}`;
  return intent('explain_ledger', { vendorName, isPurchase, bills, voucher }, reply);
}

/** 하늘카페 금요일에 30만원 넣어준대: without goods, a sum is what is put into the bank. */
const isPutIn = ({ text, facts }: Reading) =>
  facts.amounts.length > 0 &&
  facts.verbs.some(({ verb, mood, isNegated }) => verb === 'add' && mood === 'coming' && !isNegated) &&
  !goodsOf(text, facts).name;

/**
 * An order that can't be carried out, and why; nothing for what can be booked. `toldBefore`: what can be, of a sentence that ends with
 * money still to come.
 */
export function ledgerRefusal(
  reading: Reading,
  toldBefore?: () => ParsedIntent | undefined,
): ParsedIntent | undefined {
  const { text, facts } = reading;
  // 견적서 써줘 간판 50만원 10% 할인: nothing was billed yet.
  if (isAsking(reading) || reading.isQuoteDraftRequest) return undefined;
  const deduction = CARD_CALLED_OFF.test(text) ? undefined : readDeduction(reading);
  if (deduction) return deduction;
  const isMeant =
    !hasSense(facts, 'calendar') &&
    (isCorrected(reading) ||
      ((isAboutLedger(facts) || isPutIn(reading) || (facts.amounts[0] && goesBack(text))) &&
        !hasSense(facts, 'order')));
  if (!SET_OFF.test(text) && !CARD_CALLED_OFF.test(text) && !isMeant) return undefined;
  // 을지타일 미지급 asks how much it is.
  if (!facts.amounts.length && facts.verbs.every(({ mood, isNegated }) => mood === 'noun' && isNegated))
    return undefined;
  const found = REFUSALS.find(({ when }) => when(reading));
  if (!found) return undefined;
  if (found === STILL_TO_COME) return toldBefore?.() ?? stillToCome(reading);
  if (found === REFRAINED) return sayOnly(found.reply);
  return explained(reading, found);
}

function explained({ text, facts, party }: Reading, refusal: Refusal): ParsedIntent {
  const isPurchase = hasSense(facts, 'purchase', 'advanceOut');
  const bills = refusal === CORRECTED && party.isCertain ? billsOffered(text, party.name) : [];
  return intent('explain_ledger', { vendorName: party.name, isPurchase, bills }, refusal.reply);
}

/** 아까 적은 다온빌라 3만원 빼줘: what no reader of the calendar has changed is no new money either. */
export const correctionOf = (reading: Reading): ParsedIntent | undefined =>
  reading.facts.amounts[0] && CORRECTED.when(reading) && seemsChange(reading)
    ? explained(reading, CORRECTED)
    : undefined;

const WORKER = '[가-힣]{1,3}(?:[군씨]|반장|기사|목수)님?';
/** 박씨랑 김씨 일당 20만원: the sum of one is not that of both. */
const FOR_SEVERAL = new RegExp(`(?<![가-힣])${WORKER}(?:이?랑|하고|[와과,])\\s*${WORKER}(?![가-힣]{2})`);
export const ONE_BY_ONE = sayOnly(
  '📒 장부는 틀리지 않도록 한 번에 한 건씩 등록해 드려요. 아직 아무것도 등록하지 않았으니, 한 건씩 나누어 말씀해 주세요!',
);
/** 하늘카페랑 미소치과 10만원: one card can't hold what is told of several parties, and nobody knows what is whose. */
export function isOfSeveral({ text, facts }: Reading): boolean {
  const [one, other] = facts.parties;
  const before = other ? text.slice(0, other.start).trim() : '';
  return (
    FOR_SEVERAL.test(text) ||
    // 입금 처리하고 명세표 보여줘: half of it would look as if all was done.
    (facts.verbs.some(({ mood }) => mood === 'link') && facts.verbs.at(-1)!.verb === 'show') ||
    // But 미소치과 이반장
    (one !== undefined && /(?:랑|하고|와|과|,)$/.test(before) && !before.endsWith(one.name))
  );
}
