/** Orders to book something in the ledger. A question or a complaint about the ledger is none. */

import { areCarriedOver, isWages } from '../../books/documents/carry-over';
import { isLength } from '../../books/titles/appointment';
import { hasProduct, isBill } from '../../books/titles/priced-parts';
import { LENGTH } from '../../books/titles/title-items';
import { formatWon } from '../../core/values/money';
import type { Amount } from '../../korean/amounts';
import type { Code } from '../../korean/codes';
import type { DaySpan } from '../../korean/days';
import type { Quantity } from '../../korean/quantities';
import type { Span } from '../../korean/span';
import { withoutSpans } from '../../korean/text';
import {
  BRANCH_SUFFIX_REGEX,
  FIRM_KIND,
  isNobody,
  isProductOrSpecWord,
  isProductWord,
  isSupply,
  PERSON,
} from '../../korean/trade-words';
import type { Verb, VerbSpan } from '../../korean/verbs';
import { intent, type ParsedIntent } from '../intent';
import type { AiLedgerSpec, EntryType } from '../types';
import { type Facts, isWord, type Sense } from './facts';
import { isAsking, type Reading } from './reading';

export const DEFAULT_ITEMS: Record<EntryType, string> = {
  sales: '출고·납품',
  purchase: '자재·외주 매입',
  collection: '외상매출 대금 입금',
  payment: '외상매입 대금 지급',
  prepaid_in: '선입금 (선수금)',
  prepaid_out: '선지급금 (선급금)',
};

const CONFIRMS =
  /^(?:(?:응|네|예|그래|좋아|오케이|ok)[\s,]*)?(?:바로\s*)?(?:반영|등록|추가|처리|기장|저장|진행|실행)(?:해\s?주세요|해\s?줘요?|해요?|하자|할게)?[.!?]*$/i;
/** A short approval of what was proposed, and nothing else. */
export const isBareApproval = (text: string) => CONFIRMS.test(text.trim());

// ---- which kind of entry

interface Signs {
  text: string;
  has: (...senses: Sense[]) => boolean;
  did: (...verbs: Verb[]) => boolean;
  /** The party has only ever sold to the firm. */
  isVendor: boolean;
  /** The party has a job, perhaps a planned one, that isn't paid. */
  hasOpenSale: boolean;
  /** 하늘카페에서, 하늘카페가: the party did what is told. */
  isByParty: boolean;
  /** 종로타일에, 김목수한테: where money goes. */
  isToParty: boolean;
  /** Things were named, and not only money. */
  hasGoods: boolean;
  /** The last verb, which says what is to be booked: 매출 5만원 입금 처리해줘. */
  last: Verb | undefined;
}

interface Kind {
  type: EntryType;
  when: (signs: Signs) => boolean;
  /** Nothing else can be meant. */
  isPlain: (signs: Signs) => boolean;
}

/** Unlike 입금, which is said of both directions. */
const ARRIVES = /받|수금|들어|드러/;

/** The first row that fits. */
const KINDS: readonly Kind[] = [
  { type: 'prepaid_out', when: ({ has }) => has('advanceOut'), isPlain: () => true },
  {
    type: 'prepaid_out',
    when: ({ has, isVendor, text }) => has('advance', 'part') && (isVendor || /매입|외주|자재/.test(text)),
    isPlain: ({ has }) => !has('part'),
  },
  // 중도금 300만원 받음: it pays the job that is in the books.
  {
    type: 'collection',
    when: ({ has, hasOpenSale }) => has('part') && !has('advance') && hasOpenSale,
    isPlain: () => false,
  },
  {
    type: 'prepaid_in',
    when: ({ has }) => has('advance', 'part'),
    isPlain: ({ has, did }) => !has('part') && !did('pay'),
  },
  {
    type: 'collection',
    when: ({ has, last }) => has('sale') && last === 'receive',
    isPlain: () => false,
  },
  {
    type: 'sales',
    when: ({ has, did }) => has('sale') || did('sell'),
    // Money that has come may be for this sale, or the payment of an older one.
    isPlain: ({ has, did, isVendor }) =>
      !isVendor && !has('purchase') && !did('buy') && (has('paid') || !did('receive', 'pay')),
  },
  // 하늘카페에서 현수막을 주문했어
  {
    type: 'sales',
    when: ({ did, isByParty, isVendor }) => did('buy') && isByParty && !isVendor,
    isPlain: () => false,
  },
  {
    type: 'purchase',
    when: ({ has, did }) => has('purchase') || did('buy'),
    isPlain: ({ has, did }) => has('paid') || !did('receive', 'pay'),
  },
  // 대한아크릴 아크릴 10장 들어왔어 33만원
  {
    type: 'purchase',
    when: ({ did, isVendor, hasGoods, text }) => isVendor && hasGoods && did('receive') && ARRIVES.test(text),
    isPlain: () => false,
  },
  // To a vendor money goes: 대한아크릴에 30만원 입금했어. 하늘카페에 입금 처리해줘 may name whose account is settled.
  {
    type: 'payment',
    when: ({ did, isVendor, isToParty, hasOpenSale, last, text }) =>
      (isVendor || (isToParty && !hasOpenSale && last === 'receive' && !text.includes('처리'))) &&
      did('receive') &&
      !ARRIVES.test(text),
    isPlain: () => false,
  },
  {
    type: 'collection',
    when: ({ did, isByParty }) => did('receive') || (did('pay') && isByParty),
    isPlain: ({ did }) => !did('pay'),
  },
  // 하늘카페 외상값 갚았어, 카드로 결제했어: the client did, most likely.
  {
    type: 'collection',
    when: ({ did, has, isVendor, isToParty, text }) =>
      did('pay') && !isVendor && !isToParty && (has('debt', 'credit') || /결제|갚/.test(text)),
    isPlain: () => false,
  },
  { type: 'payment', when: ({ did }) => did('pay'), isPlain: () => true },
  // 미수금 30만원 처리해줘: it was paid, most likely.
  {
    type: 'payment',
    when: ({ has, did, isVendor }) =>
      (has('payable') || (isVendor && has('debt', 'credit'))) && did('handle', 'finish'),
    isPlain: () => false,
  },
  {
    type: 'collection',
    when: ({ has, did }) => has('debt', 'credit') && did('handle', 'finish'),
    isPlain: () => false,
  },
  {
    type: 'purchase',
    when: ({ has, isVendor }) => has('payable') || (isVendor && has('debt', 'credit', 'book')),
    isPlain: () => false,
  },
  { type: 'sales', when: ({ has }) => has('debt', 'credit', 'book'), isPlain: () => true },
];

// ---- what for

const isVerb = (span: Span): span is VerbSpan => span.kind === 'verb';
/** 현수막, 600x900, 3장, 시공, 불 안 들어오는 */
const isGoods = (span: Span) =>
  (isWord(span) && !span.sense) ||
  ['size', 'quantity'].includes(span.kind) ||
  (isVerb(span) && (span.mood === 'modifier' || (span.mood === 'noun' && span.verb === 'work')));

/** 매입, 매출, 구매, 추가 */
const isBooking = (span: Span) =>
  isWord(span)
    ? span.sense === 'purchase' || span.sense === 'sale'
    : isVerb(span) && (MOVES.includes(span.verb) || span.verb === 'add');

const MATERIAL =
  /^(?:자재|외주|재료|원단|부자재|운반|배송|택배|시공|인건|수리|작업|설치|제작|디자인|설비|전기)(?:비|대|비용)?$/;
const isTradeWord = (word: string) => isProductOrSpecWord(word) || isSupply(word) || MATERIAL.test(word);

interface Goods {
  name: string;
  /** The first word, which may as well be the name of somebody new. */
  first: string;
  /** Words that may be goods as well as anything else. */
  unread: string[];
  /** 5월 행사 현수막: the month is part of the name, and no day of the books. */
  hasDay: boolean;
}

/** Words that stand together and end in one of the trade are goods, whatever they are: 불 안 들어오는 간판 수리. */
function goodsOf(text: string, { spans, days, amounts }: Facts, counted?: Quantity): Goods {
  const isLabel = (span: Span, next?: Span) =>
    next !== undefined &&
    isWord(next) &&
    !next.sense &&
    days.some((day) => day === span && (day.isNamed || day.from !== day.to));
  const runs: Span[][] = [];
  let isOpen = false;
  spans.forEach((span, index) => {
    const belongs = isGoods(span) || isLabel(span, spans[index + 1]);
    if (belongs && isOpen) runs.at(-1)!.push(span);
    else if (belongs) runs.push([span]);
    isOpen = belongs;
  });
  const ordered = spans.find((span) => isVerb(span) && span.mood === 'order')?.start ?? text.length;
  const slice = ({ start, end }: Span) => text.slice(start, end);
  const wordsOf = (run: readonly Span[]) => run.filter((span) => isWord(span) || isVerb(span));
  const isKnown = (run: readonly Span[]) => {
    const last = wordsOf(run).at(-1);
    return run[0]!.start < ordered && (!last || isVerb(last) || isTradeWord(slice(last)));
  };
  const unread = runs.flatMap((run) => (isKnown(run) ? [] : wordsOf(run).map(slice)));
  const all = runs.flat();
  // Where goods stand: before their price, with at most the word that books them between: 아크릴판 매입 44만원.
  const isPriced = (run: readonly Span[]) => {
    const last = run.at(-1)!;
    const next = spans.slice(spans.indexOf(last) + 1).find((span) => !isBooking(span));
    return next?.kind === 'amount' && !BRANCH_SUFFIX_REGEX.test(slice(last));
  };
  const named = runs
    .filter((run) => isKnown(run) || isPriced(run))
    .flat()
    // The 3 of "5만원*3" is no name.
    .filter((span) => span !== counted && (span.kind !== 'quantity' || /\D/.test(slice(span))));
  // It was read as a part of its sum.
  const wage = amounts.some((amount) => slice(amount).startsWith('일당')) ? ['일당'] : [];
  // 설비 박사장 is called by his trade and his name.
  const [start, next] = all;
  const isTrade = start && next && isWord(start) && isTradeWord(slice(start)) && PERSON.test(slice(next));
  const whom = isTrade ? next : start;
  return {
    name: [...named.map(slice), ...wage].join(' '),
    first: whom && isWord(whom) ? slice(whom) : '',
    unread,
    hasDay: all.some((span) => span.kind === 'day'),
  };
}

// ---- how much

interface Sum {
  amount: number;
  qty: number;
  /** Where the quantity stands, which has a column of its own on paper. */
  counted?: Quantity | undefined;
  isPlain: boolean;
}

/** Above it, a typing error is likelier than the sum. */
const MOST_AT_ONCE = 100_000_000;

/** 계약금 100, which is short for a million: no other sum of the sentence is meant. */
const SHORT_SUM =
  /(?:계약금|착수금|중도금|예약금|선금|선입금|잔금|입금|수금)\s*\d{1,4}(?![\d,.%]|\s*[십백천만억원회번차])/;

/** The one sum that is meant; nothing when there are several. */
function sumIn(text: string, { amounts, quantities }: Facts): Sum | undefined {
  const all = amounts.filter(({ role }) => role !== 'vat');
  // A bank's message ends with what is in the account.
  const moved = all.filter(({ role }) => role !== 'balance');
  const sums = moved.length ? moved : all;
  const [first, second] = sums;
  // 50만원 중 20만원
  const isPart = sums.length === 2 && /^\s*중(?:에서?)?\s*$/.test(text.slice(first!.end, second!.start));
  const sum: Amount | undefined = isPart ? second : sums.length === 1 ? first : undefined;
  if (!sum || sum.value <= 0) return undefined;
  const fitting = quantities.filter(({ measure }) => measure === (sum.per ?? '개'));
  const counted = sum.per && !fitting[0] && !quantities[1] ? quantities : fitting;
  // 박반장 일당 18만원 is for one day.
  const isOneDay = sum.per === '일' && !quantities.length;
  // "2명 이틀 25만원씩": the price of what, and how often?
  if (sum.per && ((!counted[0] && !isOneDay) || LENGTH.test(text))) return undefined;
  const count = counted[0]?.value ?? 1;
  const qty = Number.isInteger(count) && count <= 9999 ? count : 1;
  return {
    amount: sum.per ? Math.round(sum.value * count) : sum.value,
    qty,
    counted: qty > 1 ? counted[0] : undefined,
    isPlain:
      !isPart &&
      !sum.per &&
      // 1 50만원, and 3천, which may be 3천만
      !/\d\s+\d|^[^만억]*천$/.test(text.slice(sum.start, sum.end).trim()) &&
      !sum.isBare &&
      counted.length <= 1 &&
      sum.value < MOST_AT_ONCE &&
      !['discount', 'limit', 'cost'].includes(sum.role ?? '') &&
      // 12만원 3장 may be the price of one or of all.
      !counted.some(({ start, value }) => start > sum.start && value > 1),
  };
}

// ---- the order

const ONE_BY_ONE = intent(
  'none',
  {},
  '📒 장부는 틀리지 않도록 한 번에 한 건씩 등록해 드려요. 아직 아무것도 등록하지 않았으니, 한 건씩 나누어 말씀해 주세요!',
);

interface Refusal {
  when: (verb: VerbSpan) => boolean;
  reply: string;
}
const CORRECTION: Refusal = {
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
    '📒 아직 오가지 않은 돈은 장부에 등록하지 않습니다. 잊지 않으시려면 "일정 등록해줘"라고 말씀해 주세요.',
};
/** 50만원 보냈고 나머지는 다음달에 줄게 */
const PARTLY_TO_COME: Refusal = {
  when: ({ verb, mood }) => mood === 'link' && (verb === 'receive' || verb === 'pay'),
  reply:
    '📒 앞으로 오갈 돈이 섞여 있어 아직 아무것도 등록하지 않았습니다. 이미 오간 돈만 따로 말씀해 주세요.',
};
/** What the assistant doesn't do to the ledger, and what the user can do instead. */
const INSTEAD: readonly Refusal[] = [
  {
    when: ({ verb }) => verb === 'refund',
    reply:
      '📒 환불·반품은 원래 전표를 고쳐야 잔액이 맞습니다. 거래처 원장에서 그 거래를 열어 금액을 바꾸거나 지워 주세요.',
  },
  {
    when: ({ verb }) => verb === 'discount',
    reply:
      '📒 할인은 원래 전표의 금액을 깎아야 잔액이 맞습니다. 거래처 원장에서 그 거래를 열어 금액을 바꿔 주세요.',
  },
  {
    when: ({ verb, isNegated }) => verb === 'cancel' && !isNegated,
    reply:
      '📒 이미 등록한 거래는 거래처 원장에서 지우실 수 있어요. 방금 등록한 것은 그 카드의 [🗑️ 방금 등록 취소]로 바로 취소됩니다.',
  },
  CORRECTION,
  {
    when: ({ verb, isNegated }) => isNegated && (verb === 'receive' || verb === 'pay'),
    reply:
      '📒 아직 오가지 않은 돈은 장부에 등록하지 않습니다. 외상 거래라면 "매출 등록해줘"처럼 말씀해 주세요.',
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
const MOVES: readonly Verb[] = ['receive', 'pay', 'sell', 'buy'];
const MOVES_MONEY = /금|완납|지급|이체|결제|납부|지불|처리/;
/** With more words that aren't understood, the sentence is about something else. */
const MOST_UNREAD = 2;

/** 금요일 중도금 받기: still to be done. */
const IS_TO_DO = /(?:하|받|보내|주|갚|내)기[.!~]*$/;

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
    !['calendar', 'order', 'paper', 'instead'].some((sense) => facts.senses.has(sense as Sense)) &&
    !facts.verbs.some(isOther) &&
    goodsOf(text, facts).unread.length <= MOST_UNREAD
  );
};

/** An order that can't be carried out, and why; nothing for what can be booked. */
export function ledgerRefusal({ facts, party }: Reading): ParsedIntent | undefined {
  if (!isAboutLedger(facts) || facts.senses.has('calendar') || facts.senses.has('order')) return undefined;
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

/** 11월 매출 30만원: of a month or week without its day the nearest one. */
function dayOf([day]: readonly DaySpan[], today: string): { date: string; isPlain: boolean } {
  if (!day || day.isNamed) return { date: today, isPlain: !day };
  if (day.from === day.to) return { date: day.from, isPlain: day.from <= today };
  return { date: day.to < today ? day.to : day.from > today ? day.from : today, isPlain: false };
}

/** What is quoted may be what somebody else wrote. */
const QUOTES = /["“”「」『』]/;

const METHODS = /(?<![가-힣])(?:현금(?!\s*영수증)|카드(?=로|\s*결제|[.!~]*$))/g;

/** How it was paid, where the sentence names one way. 카드 may also be what was made. */
function methodOf(text: string, { parties }: Facts): string | undefined {
  const [method, ...others] = new Set(withoutSpans(text, parties).trim().match(METHODS));
  return others.length ? undefined : method;
}

interface ReadEntry {
  entry: Omit<AiLedgerSpec, 'paymentMethod' | 'autoExecute'> & { paymentMethod?: string };
  /** Every word is understood and allows no other entry. */
  isPlain: boolean;
  unread: string[];
}

/** What a sentence names, as an entry. `assumed` is the kind of one that names none. */
export function readEntry(reading: Reading, vendorName: string, assumed?: EntryType): ReadEntry | undefined {
  const { text, facts, today, party } = reading;
  const { senses, verbs, vat, times, spans } = facts;
  const days = facts.days.filter((day) => !isLength(text, day));
  const isVendor = reading.isVendor?.(vendorName) ?? false;
  const signs: Signs = {
    text,
    has: (...wanted) => wanted.some((sense) => senses.has(sense)),
    did: (...wanted) => verbs.some(({ verb, mood }) => wanted.includes(verb) && mood !== 'modifier'),
    isVendor,
    hasOpenSale: reading.hasOpenSale?.(vendorName) ?? false,
    // 50만원 보내주셨어: nobody speaks like that of himself.
    isByParty:
      /(?:에서|가|이|께서)$/.test(party.said) ||
      verbs.some(({ verb, start, end }) => verb === 'pay' && /[셨심]/.test(text.slice(start, end))),
    isToParty: /(?:에게|한테|에)$/.test(
      party.said || (spans.filter(isWord).find((word) => word.text.startsWith(vendorName))?.text ?? ''),
    ),
    hasGoods: spans.some((span) => isWord(span) && !span.sense && isTradeWord(span.text)),
    last: verbs.at(-1)?.verb,
  };
  const kind = KINDS.find(({ when }) => when(signs));
  const sum = sumIn(text, facts);
  if (!(kind?.type ?? assumed) || !sum) return undefined;
  const goods = goodsOf(text, facts, sum.counted);
  // 김목수 인건비 150만원 줬어: where nothing was owed, the money is what the work cost.
  const isCostPaid = kind?.type === 'payment' && goods.name !== '' && reading.isOwed?.(vendorName) === false;
  // 하늘카페 명함 3만원 현금 받음: where nothing is open, the money is for what is named.
  const isSalePaid =
    kind?.type === 'collection' &&
    goods.name.split(' ').some((word) => word && !word.startsWith(vendorName)) &&
    reading.hasOpenSale?.(vendorName) === false;
  const entryType = isCostPaid ? 'purchase' : isSalePaid ? 'sales' : (kind?.type ?? assumed!);
  const isPayment = entryType !== 'sales' && entryType !== 'purchase';
  const isBroughtAlong =
    !isPayment &&
    (!goods.name || areCarriedOver([goods.name])) &&
    BROUGHT_ALONG.test(withoutSpans(text, facts.parties));
  const itemName = isBroughtAlong ? '전기이월' : !(isPayment && goods.unread.length) && goods.name;
  const isSpent = verbs.some(({ verb, mood }) => verb === 'write' && mood === 'done');
  const isPaid = isPayment || isCostPaid || isSalePaid || isSpent || signs.has('paid');
  const paymentMethod = isPaid ? methodOf(text, facts) : undefined;
  const { date, isPlain: isPlainDay } = goods.hasDay ? { date: today, isPlain: false } : dayOf(days, today);
  const last = verbs.at(-1);
  // 입금 처리해줘, but not 체크해줘 or 입금해줘
  const isOrder =
    last !== undefined &&
    ['order', 'noun'].includes(last.mood) &&
    (last.verb === 'add' ||
      last.verb === 'handle' ||
      (last.mood === 'order' && text.slice(last.start, last.end).includes('처리')));
  return {
    entry: {
      entryType,
      vendorName,
      date,
      itemName: itemName || DEFAULT_ITEMS[entryType],
      spec: sum.qty > 1 ? `${sum.qty}${sum.counted?.measure === '개' ? 'EA' : sum.counted?.unit}` : '1식',
      qty: sum.qty,
      amount: sum.amount,
      // What the firm charges for labour is a sale like any other.
      vatMode:
        entryType !== 'sales' && isWages(text) && !vat.length
          ? 'none'
          : vatModeOf(facts, isPaid && !isPayment),
      paymentStatus: entryType.startsWith('prepaid') ? 'prepaid' : isPaid ? 'paid' : 'unpaid',
      memo: '',
      ...(paymentMethod && { paymentMethod }),
      showOnCalendar: senses.has('onCalendar') && !senses.has('offCalendar'),
    },
    isPlain:
      isOrder &&
      !isCostPaid &&
      !isSalePaid &&
      (kind?.isPlain(signs) ?? true) &&
      sum.isPlain &&
      isPlainDay &&
      !goods.unread.length &&
      party.isCertain &&
      !senses.has('partial') &&
      facts.parties.length === 1 &&
      days.length <= 1 &&
      days.length === facts.days.length &&
      !times.length &&
      vat.length <= 1 &&
      !spans.some((span) => span.kind === 'code') &&
      !QUOTES.test(text) &&
      verbs.every(({ mood }) => ['order', 'noun', 'done', 'modifier'].includes(mood)),
    unread: goods.unread,
  };
}

/** A debt from earlier books. */
const BROUGHT_ALONG = /이월|기초\s?잔액|전\s?잔액|(?:작년|지난해|전년도?)\s?(?:외상|미수|미지급)/;

/** What has changed hands was the whole sum, whatever the party's prices usually lack. */
const vatModeOf = ({ vat: [mode], amounts }: Facts, isPaid: boolean): AiLedgerSpec['vatMode'] =>
  mode ?? (amounts.some(({ role }) => role === 'supply') ? 'exclusive' : isPaid ? 'inclusive' : 'auto');

const quoted = (words: readonly string[]) => words.map((word) => `"${word}"`).join(', ');
const notesOf = ({ party, lastVendor }: Reading, unread: readonly string[]) =>
  [
    !party.name && `거래처 이름을 찾지 못해 방금 말씀하신 [${lastVendor}]의 거래로 적었습니다.`,
    unread.length > 0 && `${quoted(unread)}은(는) 알아듣지 못했습니다.`,
  ].filter(Boolean);

function proposal(reading: Reading, vendorName: string): ParsedIntent | undefined {
  const read = readEntry(reading, vendorName);
  if (!read) return undefined;
  const isPartyGuessed = !reading.party.name;
  // A customer who was spoken of is no supplier.
  const isBought = ['purchase', 'payment', 'prepaid_out'].includes(read.entry.entryType);
  if (isPartyGuessed && isBought && !reading.isVendor?.(vendorName)) return undefined;
  // What stands on the card as the item was understood well enough to be confirmed.
  const lost = read.unread.filter((word) => !read.entry.itemName.split(' ').includes(word));
  const notes = notesOf(reading, lost);
  return intent(
    'create_ledger_entry',
    { ledgerEntry: { ...read.entry, autoExecute: read.isPlain }, ...(isPartyGuessed && { isPartyGuessed }) },
    notes.length ? `📒 ${notes.join(' ')} 맞는지 확인해 주세요!` : '',
  );
}

/** 거기 장부에, 그 거래처 장부에: it points to somebody who was named before, or to nobody. */
const POINTS_BACK = /^(?:거기|그쪽|그|이|저|같은|해당|우리|현장)$/;
const isNoName = (word: string) => isNobody(word) || POINTS_BACK.test(word);

/**
 * The word where a party stands: 대한아크릴 거래내역에, 대한아크릴에서. A name that isn't known yet may end in a word
 * of the trade there.
 */
function unknownParty({ spans }: Facts): string {
  const found = spans.find((span, index) => {
    const next = spans[index + 1];
    const isOwner = next !== undefined && isWord(next) && next.sense === 'book';
    return isWord(span) && !span.sense && (isOwner || /\S{2}(?:에게|에서|한테)$/.test(span.text));
  });
  const word = found && isWord(found) ? found.text : '';
  return isProductWord(word) || MATERIAL.test(word) || isNoName(word) ? '' : word;
}

const isTold = ({ verbs, senses }: Facts) =>
  verbs.some(({ verb }) => BOOKS.includes(verb)) ||
  (['sale', 'purchase', 'credit', 'advance', 'advanceOut', 'part'] as const).some((sense) =>
    senses.has(sense),
  );

/** A short yes books the draft that waits. A clear order books by itself, any other shows its card first. */
export function readLedgerOrder(reading: Reading): ParsedIntent | undefined {
  const { text, facts, party, ledgerDraft, lastVendor = '' } = reading;
  if (ledgerDraft && isBareApproval(text))
    return intent('create_ledger_entry', { ledgerEntry: { ...ledgerDraft, autoExecute: true } });
  const { verbs, amounts, parties } = facts;
  // 입금 처리하고 명세표 보여줘: half of it would look as if all was done.
  const goesOn = verbs.some(({ verb, mood }) => mood === 'link' && BOOKS.includes(verb));
  if (goesOn && amounts.length && isAboutLedger(facts) && !BOOKS.includes(verbs.at(-1)!.verb))
    return ONE_BY_ONE;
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
  const isJoined = parties.length > 1 && /(?:랑|하고|와|과|,)\s*$/.test(text.slice(0, parties[1]!.start));
  if (isJoined || (!sumIn(text, facts) && amounts.length > 1)) return ONE_BY_ONE;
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
    unknownParty(facts) !== '' || (first !== '' && !isTradeWord(first) && !POINTS_BACK.test(first));
  const vendorName = party.name || (isSomebodyElse ? '' : lastVendor);
  return vendorName ? proposal(reading, vendorName) : undefined;
}

/** 점심값 3만원, 기름값 5만원 카드: what the firm itself spends, and has paid already. */
function readCost(reading: Reading): ParsedIntent | undefined {
  const { text, facts, party } = reading;
  // 윤반장 철거 일당 22만원: who works is named by his trade, known or not.
  const person = isWages(text) && facts.spans.find((span) => isWord(span) && PERSON.test(span.text));
  const worker = !party.name && person && isWord(person) ? person.text.replace(/님$/, '') : '';
  const isCost =
    isBill(text) && facts.amounts.length === 1 && (worker || !hasProduct(text)) && !isAsking(reading);
  if (!isCost || facts.verbs.some(({ isNegated, mood }) => isNegated || mood === 'coming')) return undefined;
  const vendorName = party.name || worker;
  if (!vendorName) {
    const reply = '💸 쓴 돈으로 적어 드릴게요. 어디에 쓰셨나요? 가게나 받는 분의 이름만 말씀하셔도 됩니다.';
    return intent('create_ledger_entry', { ledgerEntry: {}, missing: 'party' }, reply);
  }
  const read = readEntry(reading, vendorName, 'purchase');
  if (!read) return undefined;
  const itemName = worker ? read.entry.itemName.replace(worker, '').trim() : read.entry.itemName;
  // Of wages there is no VAT to claim back.
  const vatMode = read.entry.vatMode === 'none' ? 'none' : 'inclusive';
  const paid = { entryType: 'purchase', paymentStatus: 'paid', vatMode, autoExecute: false } as const;
  return intent('create_ledger_entry', { ledgerEntry: { ...read.entry, itemName, ...paid } });
}

/** 대박철물 */
const ENDS_AS_FIRM = new RegExp(`.${FIRM_KIND}$`);

/**
 * What a model would find out: who the party is, or what the sum is. Without one, the assistant asks, or takes the
 * first word for a party that isn't known yet.
 */
export function readIncompleteLedgerOrder(reading: Reading): ParsedIntent | undefined {
  const { text, facts, party } = reading;
  const cost = readCost(reading);
  if (cost) return cost;
  // 하늘카페 명함 2만원 현금
  const isPaidSale =
    facts.senses.has('paid') &&
    party.isCertain &&
    facts.amounts.length === 1 &&
    facts.verbs.every(({ verb, mood, isNegated }) => verb === 'work' && mood === 'noun' && !isNegated) &&
    !isAsking(reading);
  if (isPaidSale && goodsOf(text, facts).name) {
    // 자재값 12만원 대한아크릴 카드
    const sale = readEntry(reading, party.name, reading.isVendor?.(party.name) ? 'purchase' : 'sales');
    return sale && intent('create_ledger_entry', { ledgerEntry: { ...sale.entry, autoExecute: false } });
  }
  // 대한아크릴 아크릴 5장 35만원, 시트지 두 롤 주문 대한아크릴 18만원: a vendor's price is what the firm pays.
  const isBought =
    party.isCertain &&
    reading.isVendor?.(party.name) === true &&
    !facts.days.length &&
    !isAsking(reading) &&
    facts.verbs.every(({ verb, mood, isNegated }) => verb === 'buy' && mood === 'noun' && !isNegated);
  if (isBought && (goodsOf(text, facts).name || facts.verbs[0])) {
    const purchase = readEntry(reading, party.name, 'purchase');
    return (
      purchase && intent('create_ledger_entry', { ledgerEntry: { ...purchase.entry, autoExecute: false } })
    );
  }
  if (!isForLedger(reading) || !isTold(facts) || (!party.name && isBill(text))) return undefined;
  const goods = goodsOf(text, facts);
  const named = unknownParty(facts);
  const first = named || goods.first;
  // 2천원마트 is a name, and 김사장님한테 names 김사장.
  const shop = facts.spans.find((span) => span.kind === 'code' && (span as Code).code === 'name');
  const vendorName = (shop ? text.slice(shop.start, shop.end) : first).replace(
    /(?<=\S{2})(?:님)?(?:에게|에서|한테|에)?$/,
    '',
  );
  // 장갑 2만원 샀어, 벽돌 100장 매입: what was bought, and not where.
  const isObject =
    !named &&
    !shop &&
    !ENDS_AS_FIRM.test(vendorName) &&
    (facts.verbs.some(({ verb, mood }) => verb === 'buy' && mood === 'done') ||
      facts.quantities.length > 0) &&
    facts.spans.filter((span) => isWord(span) && !span.sense).length === 1;
  const isGoodsOnly =
    isObject || /(?:이랑|으로)$/.test(first) || (named ? isProductWord(vendorName) : isTradeWord(vendorName));
  if (party.name || isNoName(vendorName) || isGoodsOnly || !facts.amounts.length)
    return intent('create_ledger_entry', {
      ledgerEntry: { vendorName: party.name },
      missing: party.name || !facts.amounts.length ? 'amount' : 'party',
    });
  const read = readEntry(reading, vendorName);
  if (!read) return undefined;
  const item = shop ? goods.name : goods.name.replace(first, '').trim();
  // 을지로타일 타일 85만원 카드로 결제: a new client has paid, or the firm itself in a shop.
  const isPaid = facts.verbs.at(-1)?.verb === 'pay';
  const isIncome = ['collection', 'sales'].includes(read.entry.entryType) && !facts.senses.has('sale');
  if (isIncome && isPaid && !facts.senses.has('debt')) {
    const sum = formatWon(read.entry.amount);
    const bought = [`${vendorName}에서`, item, sum].filter(Boolean).join(' ');
    return intent(
      'none',
      {},
      `📒 받은 돈인지 쓴 돈인지 분명하지 않아 아직 아무것도 등록하지 않았습니다. 쓴 돈이면 "${bought} 샀어", 받은 돈이면 "${vendorName} ${sum} 입금"처럼 말씀해 주세요!`,
    );
  }
  return intent(
    'create_ledger_entry',
    {
      ledgerEntry: {
        ...read.entry,
        itemName: item || DEFAULT_ITEMS[read.entry.entryType],
        autoExecute: false,
      },
    },
    `📒 처음 보는 거래처라 [${vendorName}]을(를) 새로 등록하면서 기장합니다. 이름이 맞는지 확인해 주세요!`,
  );
}

const IS_ALL = /완납|잔금|잔액|전액/;

/** 하늘카페 입금됨, 삼거리식당 다 갚았어: the sum is the open balance, or is asked for. */
export function readSettledParty(reading: Reading): ParsedIntent | undefined {
  const { facts, party, text } = reading;
  const { verbs, senses, spans, amounts } = facts;
  const last = verbs.at(-1);
  const isMoved =
    last !== undefined &&
    (last.verb === 'receive' || last.verb === 'pay') &&
    !last.isNegated &&
    (last.mood === 'done' || (last.mood === 'noun' && last === spans.at(-1)));
  if (!isMoved || !party.isCertain || facts.parties.length > 1 || amounts.length || isAsking(reading))
    return undefined;
  const isUnderstood = (span: Span) =>
    span.kind === 'party' ||
    span === last ||
    // The 50 of "50 입금" is short for some sum, which is asked for.
    (isWord(span) && /^\d{1,4}$/.test(span.text)) ||
    (isWord(span) &&
      ['filler', 'all', 'partial', 'debt', 'credit', 'paid', 'payable'].includes(span.sense ?? ''));
  // 시안 보냈어 is about no money.
  const isMoney =
    MOVES_MONEY.test(text.slice(last.start, last.end)) ||
    /돈|값|대금/.test(text) ||
    senses.has('debt') ||
    senses.has('credit') ||
    senses.has('partial') ||
    (last.verb === 'pay' && senses.has('all'));
  if (!spans.every(isUnderstood) || !isMoney) return undefined;
  return intent('settle_party', { vendorName: party.name, isAll: senses.has('all') || IS_ALL.test(text) });
}
