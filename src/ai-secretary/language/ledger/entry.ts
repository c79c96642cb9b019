/** What a sentence books in the ledger: for what, how much and when. */
import { isPaidForWork, isUntaxedCost, isWages } from '../../../books/documents/carry-over';
import { claimOn } from '../../../books/rules/ledger/ledgers';
import { dayOfBill } from '../../../books/titles/appointment';
import {
  asksForOpenMoney,
  certainMoney,
  type MoneyKind,
  type MoneyOption,
  moneyOptions,
} from '../../../books/titles/money';
import { isForAll } from '../../../books/titles/named-sums';
import { portionsIn } from '../../../books/titles/payment-note';
import { keepsAccount, namesSale, PAID_IN_SHOP, roleOf, saysOwedByUs } from '../../../books/titles/payout';
import { isClaimed, isPaidOut, isSideSure, likelierFirst, paidIn } from '../../../books/titles/spending';
import type { DaySpan } from '../../../korean/days';
import { daysOfMoney, ownDays } from '../../../korean/looking';
import { partNamedIn } from '../../../korean/money/breakdowns';
import { methodBeforePrice } from '../../../korean/money/payment-methods';
import { isSaidInWords } from '../../../korean/names/parties';
import { isBill } from '../../../korean/own-costs';
import type { Quantity } from '../../../korean/quantities';
import type { Span } from '../../../korean/span';
import { collapseSpaces, withoutSpans, wordsLeft } from '../../../korean/text';
import { isAct, isRetailer } from '../../../korean/trade-words';
import { isOfMoney } from '../../../korean/verbs';
import { wordsFor } from '../../../korean/vocabulary';
import type { AiLedgerSpec, EntryType } from '../../types';
import { type Facts, hasSense, isVerb, isWord, OF_BOOKS } from '../facts';
import type { Reading } from '../reading';
import { asItem } from '../work-done';
import { goodsOf, isSomebody } from './goods';
import { ARRIVES, DEFAULT_ITEMS, ENTRY_TYPES, isOurCost, isTax, kindCalled } from './kinds';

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

/** The one sum that is meant; nothing when there are several. */
export function sumIn(text: string, { amounts, quantities }: Facts): Sum | undefined {
  // A VAT beside a price is no sum of its own; alone it is one: 부가세 410만원 납부했어.
  const prices = amounts.filter(({ role }) => role !== 'vat');
  const [sum, other] = prices[0] ? prices : amounts;
  if (!sum || other || sum.value <= 0) return undefined;
  const fitting = quantities.filter(({ measure }) => measure === (sum.per ?? '개'));
  // A day's wage is multiplied by the men and the days: 인부 2명 일당 18만원씩 3일.
  const counted = sum.per === '일' || (sum.per && !fitting[0]) ? quantities : fitting;
  const all = counted.reduce((times, { value }) => times * value, 1);
  const count = isForAll(text, sum, all) ? 1 : all;
  const qty = Number.isInteger(count) && count <= 9999 && !counted[1] ? count : 1;
  return {
    amount: sum.per ? Math.round(sum.value * count) : sum.value,
    qty,
    counted: qty > 1 ? counted[0] : undefined,
    isPlain:
      !sum.per &&
      // A slip of the hand, as 1 50만원, or a short sum, as 3천, which may be 3천만.
      !/\d\s+\d|^[^만억]*천$/.test(text.slice(sum.start, sum.end).trim()) &&
      !sum.isBare &&
      !counted[1] &&
      sum.value < MOST_AT_ONCE &&
      !['discount', 'limit', 'cost'].includes(sum.role ?? '') &&
      // 12만원 3장 may be the price of one or of all.
      !counted.some(({ start, value }) => start > sum.start && value > 1),
  };
}

/** 11월 매출 30만원: of a month or week without its day the nearest one. */
function dayOf([day]: readonly DaySpan[], today: string): { date: string; isPlain: boolean } {
  if (!day) return { date: today, isPlain: true };
  if (day.from === day.to) return { date: day.from, isPlain: day.from <= today };
  return { date: day.to < today ? day.to : day.from > today ? day.from : today, isPlain: false };
}

/** What is quoted may be what somebody else wrote. */
const QUOTES = /["“”「」『』]/;

const CASH = wordsFor('cash');
const METHODS = new RegExp(
  String.raw`(?<=법인|체크|신용|(?<![가-힣]))(?:${CASH}(?!\s*영수증)|(?:(?:자기앞|당좌)?수표|어음)(?=으?로|\s*(?:받|결제|수금|입금|\d)|[.!~]*$)|(?:카드|법카)(?=로|\s*(?:결제|긁)|[.!~]*$))`,
  'g',
);

const CASH_OR_CHEQUE = new RegExp(`.*수표|${CASH}`);
/** How it was paid, where the sentence names one way. 카드 may also be what was made. */
export function methodOf(text: string, { parties }: Facts): string | undefined {
  const [method, ...others] = new Set(
    withoutSpans(text, parties)
      .trim()
      .match(METHODS)
      // A cheque is as good as cash.
      ?.map((said) => said.replace('법카', '카드').replace(CASH_OR_CHEQUE, '현금')),
  );
  return others.length ? undefined : (method ?? methodBeforePrice(text));
}

// ---- what kind of money

/** 장부에, 등록해줘: the order to write it down, which no title has. */
const isOrderToBook = (span: Span) =>
  (isVerb(span) && (span.verb === 'add' || span.verb === 'handle')) ||
  (isWord(span) && span.sense === 'book' && /장부|내역|원장/.test(span.text));

/** The sentence as a title of the job form, whose reader tells what the money may be. */
function asTitle({ text, facts, parties }: Reading, vendorName: string): [title: string, client: string] {
  const days = facts.days.filter(({ from, to }) => from === to);
  // 하늘카페 선반 추가 35만원 is more work for them, where 현수막 5만원 추가 orders an entry.
  const isMoreWork = (span: Span) =>
    /^추가\s*$/.test(text.slice(span.start, span.end)) &&
    (facts.amounts.some(({ start }) => start >= span.end) || /^\s*청구/.test(text.slice(span.end)));
  const orders = facts.spans.filter((span) => isOrderToBook(span) && !isMoreWork(span));
  // 어제밤에 황금호프, where 점심 3만원 names what was paid for
  const times = facts.times.filter(({ start }) => days.some(({ end }) => !text.slice(end, start).trim()));
  const title = collapseSpaces(wordsLeft(text, [...days, ...times, ...orders]));
  return [title, parties.includes(vendorName) ? vendorName : ''];
}

/** What the books make of the same words, the likeliest first. Whoever they don't know is named by the sentence. */
export function optionsFor(reading: Reading, vendorName: string): MoneyOption[] {
  if (asksForOpenMoney(reading.text, vendorName)) return [];
  return moneyOptions(...asTitle(reading, vendorName)).map((option) => {
    const party = option.party || (option.kind === 'spent' ? '' : vendorName);
    return boughtElsewhere({ ...option, party }, reading);
  });
}

/** 아크릴 보내줬어 tells of goods, and 돈은 보냈어 of money. */
const SENT_GOODS = /(?<!(?:(?:돈|대금|값)[은을도]?|\d[천만]*원?[은을])\s(?:\S+\s)?)보[냈냄내]/;
/** What a client's job takes was bought from somebody else, and may still be owed. */
export function boughtElsewhere(option: MoneyOption, reading: Reading): MoneyOption {
  if (option.kind !== 'spent') return option;
  const party = isForClient(reading, option.party) ? '' : option.party;
  // 미지급금 20만원 지급 처리해줘: whoever orders that to be booked has paid.
  const isOrdered = reading.facts.verbs.some((verb) => isOfMoney(verb) && verb.mood === 'order');
  // 대한아크릴: 아크릴 3장 보냈습니다, 대한아크릴에서 아크릴 보내줬어
  const hasSent =
    reading.isVendor?.(party) &&
    (reading.facts.verbs.some(({ verb }) => verb === 'send') ||
      (SENT_GOODS.test(reading.text) && roleOf(reading.party.said, party) === 'payer'));
  const isPromised = reading.facts.verbs.some((verb) => isOfMoney(verb) && verb.mood === 'coming');
  const isOwed = !isOrdered && (saysOwedByUs(reading.text) || hasSent || isPromised);
  return { ...(isOwed && { received: 0 }), ...option, party };
}

/** 하늘카페 페인트 12만원 샀어: it was bought for them. 하늘카페에서 샀어, 하늘카페 매입 등록 name who sold it. */
export const isForClient = ({ text, facts, party, isCustomer }: Reading, vendorName: string) =>
  vendorName !== '' &&
  vendorName === party.name &&
  !/(?:에서|에게|한테|께|서)$/.test(party.said) &&
  // 하늘카페에 줄 돈
  !(party.said.endsWith('에') && facts.senses.has('payable')) &&
  !/매입|입고/.test(text) &&
  (party.isSite || isCustomer?.(vendorName) === true);

/** 선금, 계약금: paid before the work is done. Once that is billed, it is a payment like any other, and "계약금 440만 청구" is a bill. */
function typeOf(kind: MoneyKind, { facts: { senses }, hasOpenSale }: Reading, vendorName: string): EntryType {
  const isAdvance =
    senses.has('advance') || ((senses.has('advanceOut') || senses.has('part')) && !hasOpenSale?.(vendorName));
  if (!isAdvance || kind === 'billed') return ENTRY_TYPES[kind];
  return isPaidOut(kind) ? 'prepaid_out' : 'prepaid_in';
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

/** A number that may be a second sum: 200은, 130만. */
const FIGURE = /^\d[\d,.]*(?:만|천)?(?:[은는이가도을를]|만)?$/;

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

/** Now, or for work that is planned. */
function stillToPay(client: string): number {
  const { total, planned } = claimOn(client);
  return total + planned;
}

const hasMoved = ({ verbs }: Facts) => verbs.some((verb) => isOfMoney(verb) && !verb.isNegated);
/** When it was. 지난달 거 20만원 부쳤어, 지난달꺼 20만원 오늘 부쳤어: a month says what was paid, and not when. */
export function daysOf({ text, facts }: Reading): DaySpan[] {
  const isWhich = ({ from, to, start, end }: DaySpan) =>
    from !== to && hasMoved(facts) && !/에\s?$/.test(text.slice(start, end + 1));
  return ownDays(text, facts.days).filter((day) => !isWhich(day));
}

/** What a sentence names, as an entry. `assumed` is the kind of one that names none. */
export function readEntry(reading: Reading, vendorName: string, assumed?: MoneyKind): ReadEntry | undefined {
  const { text, facts, today } = reading;
  const { senses, verbs, vat, spans } = facts;
  const sum = sumIn(text, facts);
  if (!sum) return undefined;
  const isMoved = hasMoved(facts);
  const days = daysOf(reading);
  const goods = goodsOf(text, { ...facts, spans: spans.filter((span) => !isSomebody(span)) }, sum.counted);
  const likely = optionsFor(reading, vendorName);
  const [first, second] = likely;
  // 32만원에 해줬는데 반만 받았어: the card names both.
  if (first?.kind === 'billed' && first.received) return undefined;
  // "잔금 2310 입금" leaves out its 만, as "잔금 30 입금" does.
  if (facts.amounts.some(({ isBare, value }) => isBare && first?.sum === value * 10_000)) return undefined;
  const called = kindCalled(reading, isMoved);
  const sure = certainMoney(asTitle(reading, vendorName)[0], likely);
  const isVendor = reading.isVendor?.(vendorName) === true;
  const isOwnCost = (isMoved || isBill(text)) && isOurCost(reading);
  const hasCome = isMoved || hasSense(facts, 'paid', 'came');
  // 하늘카페 현수막 3만5천: a price alone is that of a job.
  const isAboutMoney =
    hasCome || hasSense(facts, ...OF_BOOKS) || isOwnCost || isVendor || (sure && sure.kind !== 'billed');
  // 다온타일에 주문하고 57만원 선입금했어
  const ahead = first?.isAhead && (!called || isPaidOut(called) === isPaidOut(first.kind)) && first.kind;
  const kind = (ahead || called) ?? (isAboutMoney ? first?.kind : undefined) ?? assumed;
  if (!kind) return undefined;
  const option = likely.find((one) => one.kind === kind);
  const isEarlierDebt = ['carried', 'billed', 'spent'].includes(kind) && first?.kind === 'carried';
  const unread = isEarlierDebt ? [] : goods.unread;
  const entryType = typeOf(kind, reading, vendorName);
  const isSettled = entryType !== 'sales' && entryType !== 'purchase';
  const isSpent = verbs.some(({ verb, mood }) => verb === 'write' && mood === 'done');
  // 일당 18만원 하늘카페 현장: whoever is paid later is owed for the days before, too.
  const isNextWage = isWages(text) && reading.isOwed?.(vendorName) === true;
  const isNew = reading.newName === vendorName;
  const hasPaid = isMoved && !(ARRIVES.test(text) && verbs.every(({ verb }) => verb !== 'pay'));
  const paid = kind === 'spent' ? option?.received : undefined;
  const isSpentPaid =
    paid === undefined &&
    (isSpent ||
      senses.has('paid') ||
      hasPaid ||
      ((isOurCost(reading) ||
        ((!keepsAccount(vendorName) || isRetailer(vendorName)) && paidIn(text, true) > 0.9)) &&
        !isNextWage)) &&
    // 석고보드 53만원어치 들어왔는데 결제는 아직 안 했어
    paidIn(text, true) >= 0.3;
  const isPaid = isSettled || kind === 'paid' || (kind === 'spent' && isSpentPaid);
  const paymentMethod = isPaid ? methodOf(text, facts) : undefined;
  const named = isSettled && goods.unread.length ? '' : goods.name;
  const part = partNamedIn(text).replace(/^\d+차\s/, (no) => (named.includes(no.trim()) ? '' : no));
  // 간판 중도금 100만원 청구
  const isPartClaimed = kind === 'billed' && isClaimed(text, vendorName) && !named.includes(part);
  const itemName =
    isEarlierDebt && !isSettled
      ? BROUGHT_ALONG
      : isTax(facts)
        ? '부가세'
        : asItem(` ${named}${isPartClaimed ? ` ${part}` : ''}`).trim();
  const isWithoutVat =
    isWages(text) || isPaidForWork(vendorName, itemName) || [vendorName, itemName].some(isUntaxedCost);
  // 급여 248만원 세후: what is left of his own taxes.
  const namesVat = vat.length > 0 && !(isWages(text) && /세[전후]/.test(text));
  const { date, isPlain: isPlainDay } =
    goods.hasDay && !facts.days[1] ? { date: today, isPlain: false } : dayOf(days, today);
  // 김반장 일당 25만원 하늘카페: the client of the job isn't who was paid.
  const isForJob = kind === 'spent' && isForClient(reading, vendorName);
  const payee = isForJob ? (option?.party ?? '') : vendorName;
  const isRest = facts.amounts.every(({ role }) => role === 'balance');
  const isWithVat = option?.sum === Math.round(sum.amount * 1.1);
  const isSameSum = !option || isWithVat || option.sum === sum.amount;
  // 김씨 일당 20만원 줬어: the tax that was withheld from his last wage may still stand open.
  const mayRepay = (reading.owedTo?.(vendorName) ?? 0) > sum.amount / 10 && !PAID_IN_SHOP.test(text);
  // 하늘카페 명함값 5만원 줬어, where only a sign is owed: it may be a sale as well.
  const mayPayOpen = reading.hasOpenSale?.(vendorName, { price: sum.amount, product: goods.name }) !== false;
  const isDoubtful =
    (kind === 'billed' && isMoved && !senses.has('credit')) ||
    // 바다횟집 8만5천 외상으로: the firm may have eaten there.
    (kind === 'billed' && isNew && senses.has('credit') && !namesSale(goods.name)) ||
    (kind === 'paid' && !goods.name) ||
    (kind === 'received' && goods.name !== '' && !mayPayOpen) ||
    (kind === 'spent' && hasPaid && mayRepay);
  // Whoever is named beside what was bought may have bought it.
  const isSideClear =
    sure !== undefined ||
    (kind === 'spent' ? !vendorName || isVendor || isOwnCost : isSideSure(text, kind, likely));
  const isClear =
    called !== undefined ||
    (option === first && !first?.isGuess && (!isSettled || hasCome) && !isDoubtful && isSideClear);
  const isCertain =
    isClear &&
    isSameSum &&
    (!second || second.kind !== first?.kind) &&
    !unread.some((word) => FIGURE.test(word) || (isNew && text.indexOf(word) < facts.amounts[0]!.start));
  const isPlain =
    isCertain &&
    isPlainOrder(reading, days) &&
    !isNew &&
    verbs.every(({ verb }) => verb !== 'pay' && (verb !== 'handle' || isSettled)) &&
    sum.isPlain &&
    isPlainDay &&
    !goods.unread.length;
  // 도배 200만원 입금 처리해줘, while 인테리어 is owed or planned: only the user knows whether it pays that.
  const open = isPlain && !called && kind === 'paid' ? stillToPay(vendorName) : 0;
  const own = {
    ...(kind === 'spent' && option),
    kind,
    // 70만 반 받음: half of it has moved. 하루 10만원씩 이틀치: of what is counted, the books know the sum.
    sum:
      option && (isWithVat || portionsIn(text, isPaidOut(kind))[0] || facts.amounts.some(({ per }) => per))
        ? option.sum
        : sum.amount,
    party: payee,
  };
  const ways = [own, ...likely.filter((other) => other.kind !== kind || other.sum !== own.sum)];
  const isMovedToday = isSettled && !daysOfMoney(text, days)[0];
  // 현수막 제작 beside an open 배너: 제작 alone may be any job.
  const thing = goods.name
    .split(' ')
    .filter((word) => !isAct(word))
    .join(' ');
  const mayPayThing =
    reading.hasOpenSale?.(vendorName, { price: sum.amount, product: thing || goods.name }) !== false;
  const paysOpen = (way: MoneyOption) => Number(way.kind === 'received' && mayPayThing && way.sum <= open);
  return {
    entry: {
      entryType,
      vendorName: payee || vendorName,
      // 나사못 15만원 월말 결제, 하늘카페 잔금 50만 금요일: it was bought or sold before that day.
      date:
        dayOfBill(text) ??
        (isMovedToday || ((paid === 0 || isRest || option?.isAhead) && date > today) ? today : date),
      // 계약금 1000만원 입금됐어: the client finds it under that name in his ledger.
      itemName: itemName || (isSettled && part) || DEFAULT_ITEMS[entryType],
      spec: sum.qty > 1 ? sum.counted?.unit || '개' : '1식',
      qty: sum.qty,
      amount: sum.amount,
      // What the firm charges for labour is a sale like any other.
      vatMode:
        entryType !== 'sales' && isWithoutVat && !namesVat ? 'none' : vatModeOf(facts, isPaid && !isSettled),
      paymentStatus: entryType.startsWith('prepaid') ? 'prepaid' : isPaid ? 'paid' : 'unpaid',
      ...(paid && { paid }),
      memo: '',
      ...(paymentMethod && { paymentMethod }),
      showOnCalendar: senses.has('onCalendar') && !senses.has('offCalendar'),
    },
    isCertain: isCertain && !open,
    isPlain: isPlain && !open,
    options: likelierFirst(text, ways).toSorted((a, b) => paysOpen(b) - paysOpen(a)),
    unread,
  };
}

export const BROUGHT_ALONG = '전기이월';
/** What has changed hands was the whole sum, whatever the party's prices usually lack. */
const vatModeOf = ({ vat: [mode], amounts }: Facts, isPaid: boolean): AiLedgerSpec['vatMode'] =>
  mode ?? (amounts.some(({ role }) => role === 'supply') ? 'exclusive' : isPaid ? 'inclusive' : 'auto');

const DOOR = /(?:([가-힣A-Za-z]+)\s)?((?:\d{2,4}동\s?)?\d{3,4}호(?![점선]))/;

/** 하늘카페 합판 30만원 대한아크릴에서 샀어: for whom it was bought, and whose job earns less by it. */
export function siteOf(reading: Reading, vendorName: string): string {
  const { facts, party, isCustomer } = reading;
  const other = facts.parties.find(({ name }) => name !== vendorName && (isCustomer?.(name) ?? true));
  if (other) return isSaidInWords(other) ? other.name : other.part!;
  if (isForClient(reading, vendorName) && party.isCertain) return vendorName;
  // 302호 타일: whose house it is, the user is asked when it is booked. 래미안 1204호 is no 푸르지오 1204호.
  const [said = '', house = '', door = ''] = DOOR.exec(reading.rest) ?? [];
  return house && reading.partiesAt?.(house)[0] ? said : door;
}

/** 하늘카페 박씨 일당 18만원: whose job it was spent on, so that the job's costs can be asked for. */
export function withSite(entry: ReadEntry['entry'], reading: Reading): ReadEntry['entry'] {
  const memo = entry.entryType === 'purchase' ? siteOf(reading, entry.vendorName) : '';
  const itemName = entry.itemName.replace(/^현장에\s/, '현장 ');
  const isSaid = memo === entry.vendorName || itemName.includes(memo);
  return { ...entry, memo, itemName: isSaid ? itemName : `${memo} ${itemName}` };
}
