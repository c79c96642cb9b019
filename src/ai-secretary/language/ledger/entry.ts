/** What a sentence books in the ledger: for what, how much and when. */
import { areCarriedOver, isPaidForWork, isUntaxedCost, isWages } from '../../../books/documents/carry-over';
import { isLength } from '../../../books/titles/appointment';
import { type MoneyKind, type MoneyOption, moneyOptions } from '../../../books/titles/money';
import { billIn, hasProduct, isBill } from '../../../books/titles/priced-parts';
import { LENGTH } from '../../../books/titles/title-items';
import type { DaySpan } from '../../../korean/days';
import type { Amount } from '../../../korean/money/amounts';
import { isSaidInWords } from '../../../korean/names/parties';
import type { Quantity } from '../../../korean/quantities';
import type { Span } from '../../../korean/span';
import { collapseSpaces, withoutSpans, wordsLeft } from '../../../korean/text';
import { HIRED_PERSON, isBoughtAt } from '../../../korean/trade-words';
import type { VerbSpan } from '../../../korean/verbs';
import { isWordFor, wordsFor } from '../../../korean/vocabulary';
import type { AiLedgerSpec, EntryType } from '../../types';
import { type Facts, isWord } from '../facts';
import type { Reading } from '../reading';
import { asWork } from '../work-done';
import { type Goods, goodsOf, isPriceOfThing, isSomebody, isTradeWord, thingsIn } from './goods';
import {
  ARRIVES,
  DEFAULT_ITEMS,
  ENTRY_TYPES,
  isMixed,
  isNamedKind,
  kindTold,
  PAID_IN_SHOP,
  saysWhoseMoney,
  type Told,
} from './kinds';

// ---- how much

interface Sum {
  amount: number;
  qty: number;
  /** Where the quantity stands, which has a column of its own on paper. */
  counted?: Quantity | undefined;
  isPlain: boolean;
  /** 50만원 중 20만원 */
  isPart: boolean;
}

/** Above it, a typing error is likelier than the sum. */
const MOST_AT_ONCE = 100_000_000;

/** 30만원 받았고 잔금 70만원 받음 */
const HAS_COME = new RegExp(String.raw`^\s*(?:도|은|을)?\s*(?:${wordsFor('came')}|받아)`);

/** The one sum that is meant; nothing when there are several. */
export function sumIn(text: string, { amounts, quantities }: Facts): Sum | undefined {
  // 부가세 410만원 납부했어
  const all = amounts.some(({ role }) => role !== 'vat')
    ? amounts.filter(({ role }) => role !== 'vat')
    : amounts;
  // A bank's message ends with what is in the account. "배너 3만원 미수" is a sale of its own.
  const moved = all.filter(
    ({ role, start, end }, at) =>
      role !== 'balance' ||
      HAS_COME.test(text.slice(end)) ||
      (at > 0 &&
        text
          .slice(all[at - 1]!.end, start)
          .split(/\s+/)
          .some((word) => word && isTradeWord(word))),
  );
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
  // 일당 25만원 3일
  const isPerDay = sum.per === '일' && quantities.length === 1 && quantities[0]!.measure === '일';
  // 인부 2명 일당 36만원: for each of them, or for both?
  const isOfMen =
    sum.per === '일' && counted.some(({ measure }) => measure === '명') && !/씩/.test(text.slice(sum.start));
  // "2명 이틀 25만원씩": the price of what, and how often?
  const isUnclear = (!counted[0] && !isOneDay) || isOfMen || LENGTH.test(text);
  if (sum.per && !isPerDay && isUnclear) return undefined;
  const count = counted[0]?.value ?? 1;
  const qty = Number.isInteger(count) && count <= 9999 ? count : 1;
  return {
    amount: sum.per ? Math.round(sum.value * count) : sum.value,
    qty,
    counted: qty > 1 ? counted[0] : undefined,
    isPart,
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

/** 11월 매출 30만원: of a month or week without its day the nearest one. */
function dayOf([day]: readonly DaySpan[], today: string): { date: string; isPlain: boolean } {
  if (!day || day.isNamed) return { date: today, isPlain: !day };
  if (day.from === day.to) return { date: day.from, isPlain: day.from <= today };
  return { date: day.to < today ? day.to : day.from > today ? day.from : today, isPlain: false };
}

/** What is quoted may be what somebody else wrote. */
const QUOTES = /["“”「」『』]/;

const METHODS =
  /(?<=법인|체크|신용|(?<![가-힣]))(?:현금(?!\s*영수증)|(?:(?:자기앞|당좌)?수표|어음)(?=으?로|\s*(?:받|결제|수금|입금|\d)|[.!~]*$)|(?:카드|법카)(?=로|\s*(?:결제|긁)|[.!~]*$))/g;

/** How it was paid, where the sentence names one way. 카드 may also be what was made. */
export function methodOf(text: string, { parties }: Facts): string | undefined {
  const [method, ...others] = new Set(
    withoutSpans(text, parties)
      .trim()
      .match(METHODS)
      // A cheque is as good as cash.
      ?.map((said) => said.replace('법카', '카드').replace(/.*수표/, '현금')),
  );
  return others.length ? undefined : method;
}

// ---- what kind of money

/** What is left of a job that stands in the books. */
export const IS_REMAINDER = new RegExp(`(?<![가-힣])(?:${wordsFor('rest')}|나머지|남은)`);
const STANDS_OPEN = new RegExp(
  `지난|저번|밀린|나머지|남은|${wordsFor('rest', 'owed', 'credit', 'deposit', 'interim')}`,
);

/** 장부에, 등록해줘: the order to write it down, which no title has. */
const isOrderToBook = (span: Span) =>
  (span.kind === 'verb' && ['add', 'handle'].includes((span as VerbSpan).verb)) ||
  (isWord(span) && span.sense === 'book' && /장부|내역|원장/.test(span.text));

/** What the books make of the same words, the likeliest first. Whoever they don't know is named by the sentence. */
export function optionsFor(reading: Reading, vendorName: string): MoneyOption[] {
  const { text, facts, parties } = reading;
  const days = facts.days.filter(({ from, to }) => from === to);
  const title = collapseSpaces(wordsLeft(text, [...days, ...facts.spans.filter(isOrderToBook)]));
  return moneyOptions(title, parties.includes(vendorName) ? vendorName : '').map((option) => {
    const party = option.party || (option.kind === 'spent' ? '' : vendorName);
    return { ...option, party: option.kind === 'spent' && isForClient(reading, party) ? '' : party };
  });
}

/** 하늘카페 페인트 12만원 샀어: it was bought for them. 하늘카페에서 샀어, 하늘카페 매입 등록 name who sold it. */
export const isForClient = ({ text, party, isCustomer }: Reading, vendorName: string) =>
  vendorName !== '' &&
  vendorName === party.name &&
  !/(?:에서|에게|한테|께|서)$/.test(party.said) &&
  !/매입|입고/.test(text) &&
  (party.isSite || isCustomer?.(vendorName) === true);

function toldOf(reading: Reading, vendorName: string, goods: Goods): Told {
  const { text, facts, party, isVendor, isCustomer } = reading;
  const { senses, verbs, spans } = facts;
  const order = withoutSpans(text, facts.parties);
  const newcomer = party.said
    ? ''
    : (spans.filter(isWord).find((word) => word.text.startsWith(vendorName))?.text ?? '');
  // 하늘스카이: the 이 of a name is no particle.
  const isBareName = party.name.replace(/\s/g, '').endsWith(party.said.replace(/\s/g, ''));
  const named = party.branch || (isBareName ? newcomer : party.said);
  const isSeller =
    isVendor?.(vendorName) === true ||
    HIRED_PERSON.test(vendorName) ||
    (reading.newName === vendorName && isBoughtAt(vendorName, goods.name));
  return {
    text: order,
    has: (...wanted) => wanted.some((sense) => senses.has(sense)),
    // 받은 30만원 says which money is meant, and 받은 거 적어줘 what was done.
    did: (...wanted) =>
      verbs.some(
        ({ verb, mood, end }) =>
          wanted.includes(verb) && (mood !== 'modifier' || /^\s?[거꺼것건]/.test(text.slice(end))),
      ),
    isSeller,
    isByParty:
      // 대한아크릴에서 전화와서 40만원 보냈어: the vendor only asked.
      /(?:에서|에게서|한테서|가|이|께서)$/.test(named) ||
      (!isSeller && spans.some(isSomebody)) ||
      // 50만원 보내주셨어: nobody speaks like that of himself.
      verbs.some(({ verb, start, end }) => verb === 'pay' && /[셨심]/.test(text.slice(start, end))),
    // 성진창호 선금 100만원 지급
    isToParty:
      /(?:에게|한테|에)$/.test(named) ||
      senses.has('payable') ||
      /(?<![가-힣])지출/.test(order) ||
      (isCustomer?.(vendorName) !== true && /(?<![가-힣])(?:지급|지불|줬|줌)/.test(order)),
    isCost: isOwnCost(order) || isTax(facts),
    isBill: isBill(order),
    hasGoods:
      thingsIn({ ...goods, unread: [] }).some((word) => !isWages(word)) ||
      goods.name.split(' ').some(isPriceOfThing),
    isOfOpen: STANDS_OPEN.test(order),
  };
}

/** 부가세 410만원 납부했어: of all sales, and not of one price. */
const isTax = ({ amounts }: Facts) => amounts.every(({ role }) => role === 'vat');
const isForHire = isWordFor('hired', 'hireCost', 'rent');
/** Nobody keeps accounts with the place where he had lunch, or with who drove the crane. */
export const isOwnCost = (words: string) =>
  !hasProduct(
    words
      .replace(billIn(words), '')
      .split(/\s+/)
      .filter((word) => !isForHire(word))
      .join(' '),
  ) &&
  (isBill(words) || isUntaxedCost(words) || isWages(words) || words.split(/\s+/).some(isForHire));

/** Goods that were paid for may be those that stand open in the books. */
function kindOf(reading: Reading, told: Told, vendorName: string, price: number, goods: Goods) {
  const kind = kindTold(told);
  const things = thingsIn(goods);
  if (kind === 'paid' && !told.has('sale'))
    return reading.hasOpenSale?.(vendorName, { price, product: goods.name }) === false ? kind : 'received';
  // Whoever is owed nothing gets money for something new. Of a wage, the tax that was withheld may still stand open.
  const isOwed = reading.isOwed?.(vendorName);
  const isNewWage = told.isCost && (reading.owedTo?.(vendorName) ?? price) < price / 10;
  const isForSite = reading.facts.parties.some(
    ({ name }) => name !== vendorName && reading.isCustomer?.(name) === true,
  );
  const isNew = isForSite && reading.isOwed?.(vendorName, { price, things }) !== true;
  if (kind === 'repaid') return isOwed === false || isNewWage || isNew ? 'spent' : kind;
  const isSent = told.did('receive', 'pay') && !ARRIVES.test(told.text) && !PAID_IN_SHOP.test(told.text);
  const isSame = isOwed && (isWages(told.text) || reading.isOwed?.(vendorName, { price, things }) === true);
  return kind === 'spent' && isSent && isSame && !isNewWage ? 'repaid' : kind;
}

const FOR_PURCHASE = new RegExp(`매입|자재|${wordsFor('outsourced')}`);
/** 선금, 계약금: paid before the work is done. Once that is billed, it is a payment like any other. */
function typeOf(kind: MoneyKind, { has, did, text, isSeller }: Told, hasOpenSale: boolean): EntryType {
  const isAdvance = has('advance') || (has('advanceOut', 'part') && !hasOpenSale);
  if (!isAdvance) return ENTRY_TYPES[kind];
  const isOurs = isSeller || has('advanceOut') || FOR_PURCHASE.test(text);
  return kind === 'repaid' || kind === 'spent' || (isOurs && !did('receive') && !ARRIVES.test(text))
    ? 'prepaid_out'
    : 'prepaid_in';
}

// ---- the entry

interface ReadEntry {
  entry: Omit<AiLedgerSpec, 'paymentMethod' | 'autoExecute'> & { paymentMethod?: string };
  /** The words and the books say the same, or the words order just this. */
  isCertain: boolean;
  /** Every word is understood and allows no other entry. */
  isPlain: boolean;
  /** What the money may be, the likeliest first. */
  options: MoneyOption[];
  unread: string[];
}

/** Unlike 보내줬어, which is said of who sent it here. */
const IS_SENT = /보[냈냄]|송금|이체|부[쳤침]/;
/** 200은, 130만 */
const FIGURE = /^\d[\d,.]*(?:만|천)?(?:[은는이가도을를]|만)?$/;
const OF_PERIOD = /^\s?(?:거|것|건|분|치|외상|대금|결제|미수|잔금|잔액|일당|자재|물건)(?![가-힣]{3})/;

/** Whether one clear order stands there, with nothing beside it that might change its meaning. */
function isPlainOrder({ text, facts, party }: Reading, days: readonly DaySpan[]): boolean {
  const { senses, verbs, vat, times, spans, parties } = facts;
  const last = verbs.at(-1);
  // 입금 처리해줘, but not 체크해줘 or 입금해줘
  const isOrder =
    last !== undefined &&
    ['order', 'noun'].includes(last.mood) &&
    (last.verb === 'add' ||
      last.verb === 'handle' ||
      (last.mood === 'order' && text.slice(last.start, last.end).includes('처리')));
  return (
    isOrder &&
    party.isCertain &&
    !senses.has('partial') &&
    parties.length === 1 &&
    days.length <= 1 &&
    days.length === facts.days.length &&
    !times.length &&
    vat.length <= 1 &&
    !spans.some((span) => span.kind === 'code') &&
    !QUOTES.test(text) &&
    verbs.every(({ mood }) => ['order', 'noun', 'done', 'modifier'].includes(mood))
  );
}

/** What a sentence names, as an entry. `assumed` is the kind of one that names none. */
export function readEntry(reading: Reading, vendorName: string, assumed?: MoneyKind): ReadEntry | undefined {
  const { text, facts, today } = reading;
  const { senses, verbs, vat, spans } = facts;
  const sum = sumIn(text, facts);
  if (!sum) return undefined;
  // 지난달 거 20만원 부쳤어, 지난달꺼 20만원 오늘 부쳤어: it says what was paid, and not when.
  const hasDate = facts.days.some(({ from, to }) => from === to);
  const isWhich = ({ from, to, start, end }: DaySpan) =>
    from !== to && (hasDate || /[거꺼것]$/.test(text.slice(start, end)) || OF_PERIOD.test(text.slice(end)));
  const days = facts.days.filter((day) => !isLength(text, day) && !isWhich(day));
  const goods = goodsOf(text, { ...facts, spans: spans.filter((span) => !isSomebody(span)) }, sum.counted);
  const told = toldOf(reading, vendorName, goods);
  const likely = optionsFor(reading, vendorName);
  const isEarlierDebt = isBroughtAlong(withoutSpans(text, facts.parties), goods.name);
  const unread = isEarlierDebt ? [] : goods.unread;
  const read = kindOf(reading, told, vendorName, sum.amount, goods);
  const said = isEarlierDebt && read === 'billed' ? 'carried' : read;
  const kind = said ?? assumed;
  if (!kind) return undefined;
  const entryType = typeOf(kind, told, reading.hasOpenSale?.(vendorName) === true);
  const isSettled = entryType !== 'sales' && entryType !== 'purchase';
  const isSpent = verbs.some(({ verb, mood }) => verb === 'write' && mood === 'done');
  // 일당 18만원 하늘카페 현장: whoever is paid later is owed for the days before, too.
  const isNextWage = isWages(text) && reading.isOwed?.(vendorName) === true;
  const isMoved = told.did('pay') || (told.did('receive') && !ARRIVES.test(text));
  const isPaid =
    isSettled ||
    kind === 'paid' ||
    isSpent ||
    told.has('paid') ||
    (kind === 'spent' &&
      !told.has('credit') &&
      ((told.isCost && !isNextWage) ||
        (isMoved && (!told.isByParty || told.did('buy') || PAID_IN_SHOP.test(text)))));
  const paymentMethod = isPaid ? methodOf(text, facts) : undefined;
  const named = isSettled && goods.unread.length ? '' : goods.name;
  const itemName =
    isEarlierDebt && !isSettled ? BROUGHT_ALONG : isTax(facts) ? '부가세' : asWork(` ${named}`).trim();
  const isWithoutVat = isWages(text) || isPaidForWork(vendorName, itemName) || isUntaxedCost(itemName);
  // 급여 248만원 세후: what is left of his own taxes.
  const namesVat = vat.length > 0 && !(isWages(text) && /세[전후]/.test(text));
  const { date, isPlain: isPlainDay } = goods.hasDay ? { date: today, isPlain: false } : dayOf(days, today);
  const isPlain =
    isPlainOrder(reading, days) &&
    !reading.newName &&
    !isMixed(told, kind) &&
    sum.isPlain &&
    isPlainDay &&
    !goods.unread.length;
  const likeliest = likely.find((option) => option.kind === kind);
  const isForJob = kind === 'spent' && isForClient(reading, vendorName);
  const isSameSum = [sum.amount, Math.round(sum.amount * 1.1)].includes(likeliest?.sum ?? 0);
  const isWithVat = likeliest?.sum === Math.round(sum.amount * 1.1);
  const isNew = reading.newName === vendorName;
  // 한빛상사 30만원 송금했어: they may have sent it, or got it.
  const isWhoseUnclear =
    (isNew || (!told.hasGoods && IS_SENT.test(text))) &&
    !saysWhoseMoney(told) &&
    reading.isVendor?.(vendorName) !== true;
  const isUnclear =
    isWhoseUnclear ||
    // 잔금 3천 받음, 50만원 중 20만원: the books' reader finds several sums.
    likely.filter((option) => option.kind === likely[0]!.kind).length > 1 ||
    // 아크릴 자재 27만원 외상: made for him, or bought from him?
    (kind === 'billed' &&
      !told.has('sale') &&
      (likely[0]?.kind === 'spent' ||
        FOR_PURCHASE.test(text) ||
        reading.isSupplier?.(vendorName) === true)) ||
    // 공사비 100만원 중 20은 받았고; 상무 고기창고 간판 120만원: the name may be longer.
    unread.some((word) => FIGURE.test(word) || (isNew && text.indexOf(word) < facts.amounts[0]!.start));
  const isSaid = kind === 'carried' || (isNamedKind(told) && !(isNew && likely[0]?.kind === 'spent'));
  const isCertain =
    isPlain || (said !== undefined && !isUnclear && (isSaid || (likely[0]?.kind === said && isSameSum)));
  const own = { kind, sum: isWithVat ? likeliest.sum : sum.amount, party: isForJob ? '' : vendorName };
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
        entryType !== 'sales' && isWithoutVat && !namesVat ? 'none' : vatModeOf(facts, isPaid && !isSettled),
      paymentStatus: entryType.startsWith('prepaid') ? 'prepaid' : isPaid ? 'paid' : 'unpaid',
      memo: '',
      ...(paymentMethod && { paymentMethod }),
      showOnCalendar: senses.has('onCalendar') && !senses.has('offCalendar'),
    },
    isCertain,
    isPlain,
    options: [
      own,
      ...likely.filter((option) => option.kind !== kind || option.sum !== own.sum),
      // 하늘카페 30만원 송금했어: who to whom, and for what?
      ...(told.did('pay') && kind !== 'repaid' && !likely.some((option) => option.kind === 'repaid')
        ? [{ ...own, kind: 'repaid' as const, party: vendorName }]
        : []),
    ],
    unread,
  };
}

export const BROUGHT_ALONG = '전기이월';
const OF_EARLIER_BOOKS =
  /이월|기초\s?잔액|전\s?잔액|(?:작년|지난해|전년도?|전월|지난\s?달|저번\s?달|기존|예전|이전)\s?(?:외상|미수|미지급)/;
/** A debt from earlier books, and nothing else that was sold or bought. */
const isBroughtAlong = (text: string, goods = '') =>
  (!goods || /^(?:기존|예전|이전)$/.test(goods) || areCarriedOver([goods])) && OF_EARLIER_BOOKS.test(text);

/** What has changed hands was the whole sum, whatever the party's prices usually lack. */
const vatModeOf = ({ vat: [mode], amounts }: Facts, isPaid: boolean): AiLedgerSpec['vatMode'] =>
  mode ?? (amounts.some(({ role }) => role === 'supply') ? 'exclusive' : isPaid ? 'inclusive' : 'auto');

/**
 * 하늘카페 합판 30만원 대한아크릴에서 샀어: for whom it was bought, if money was spent. The books take it off what that
 * customer's job earns.
 */
export function siteOf(reading: Reading, vendorName: string): string {
  const { facts, isCustomer } = reading;
  const other = facts.parties.find(
    ({ name, isCertain }) => isCertain && name !== vendorName && isCustomer?.(name) === true,
  );
  return other?.name ?? (isForClient(reading, vendorName) && reading.party.isCertain ? vendorName : '');
}

/** 하늘카페 박씨 일당 18만원: whose job it was spent on, so that the job's costs can be asked for. */
export function withSite(entry: ReadEntry['entry'], reading: Reading): ReadEntry['entry'] {
  const { facts, isCustomer } = reading;
  const { entryType, vendorName, itemName } = entry;
  const site = facts.parties.find(({ name }) => name !== vendorName && (isCustomer?.(name) ?? true));
  if (entryType !== 'purchase') return entry;
  const memo = siteOf(reading, vendorName);
  if (!site) return { ...entry, memo };
  const whose = isSaidInWords(site) ? site.name : site.part!;
  return itemName.includes(whose)
    ? { ...entry, memo }
    : { ...entry, memo, itemName: `${whose} ${itemName.replace(/^현장에\s/, '현장 ')}` };
}
