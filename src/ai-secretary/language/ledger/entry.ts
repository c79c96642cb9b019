/** What a sentence books in the ledger: for what, how much and when. */
import { areCarriedOver, isPaidForWork, isUntaxedCost, isWages } from '../../../books/documents/carry-over';
import { isLength } from '../../../books/titles/appointment';
import { hasProduct, isBill } from '../../../books/titles/priced-parts';
import { LENGTH } from '../../../books/titles/title-items';
import type { DaySpan } from '../../../korean/days';
import type { Amount } from '../../../korean/money/amounts';
import { isSaidInWords, withoutLegalForm } from '../../../korean/names/parties';
import type { Quantity } from '../../../korean/quantities';
import { withoutSpans } from '../../../korean/text';
import {
  HIRED_PERSON,
  isBoughtAt,
  isMaterial,
  isStock,
  isSupply,
  isSupplyShop,
} from '../../../korean/trade-words';
import { wordsFor } from '../../../korean/vocabulary';
import type { AiLedgerSpec, EntryType } from '../../types';
import { type Facts, isWord } from '../facts';
import type { Reading } from '../reading';
import { asWork, workDoneIn } from '../work-done';
import {
  BY_PERSON,
  goodsOf,
  isCircumstance,
  isPriceOfProduct,
  isSomebody,
  isTradeWord,
  thingsIn,
} from './goods';
import {
  DEFAULT_ITEMS,
  HIRED,
  isForHire,
  KINDS,
  OWN_COST,
  PAID_IN_SHOP,
  SAID_OF_OTHERS,
  type Signs,
  SOMEBODY_OWES,
} from './kinds';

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

/** 하루 25만원씩 */
const ONE_DAY = /(?<![가-힣])하루(?![가-힣])/;

/** 30만원 받았고 잔금 70만원 받음 */
const HAS_COME = new RegExp(String.raw`^\s*(?:도|은|을)?\s*(?:${wordsFor('came')}|받아)`);

/** The one sum that is meant; nothing when there are several. */
export function sumIn(text: string, { amounts, quantities }: Facts): Sum | undefined {
  const all = amounts.filter(({ role }) => role !== 'vat');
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
  const isUnclear = (!counted[0] && !isOneDay) || isOfMen || LENGTH.test(text.replace(ONE_DAY, ''));
  if (sum.per && !isPerDay && isUnclear) return undefined;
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

interface ReadEntry {
  entry: Omit<AiLedgerSpec, 'paymentMethod' | 'autoExecute'> & { paymentMethod?: string };
  /** Every word is understood and allows no other entry. */
  isPlain: boolean;
  /** 대림LED 모듈 27만원 외상, of somebody new: neither the words nor the books tell who owes whom. */
  isEitherWay: boolean;
  unread: string[];
}

/** What is left of a job that stands in the books. */
export const IS_REMAINDER = new RegExp(`(?<![가-힣])(?:${wordsFor('rest')}|나머지|남은)`);
const STANDS_OPEN = new RegExp(
  `지난|저번|밀린|드디어|나머지|남은|${wordsFor('rest', 'owed', 'credit', 'deposit', 'interim')}`,
);
const workOf = (text: string, { amounts, parties, days, times }: Facts) =>
  workDoneIn(
    withoutSpans(text, [...parties, ...days, ...times])
      .slice(0, amounts[0]?.start)
      .replace(/\uE000/g, ' '),
  );

/** The 에서 of 하늘카페에서, with the name before it; nothing for 하늘스카이, whose 이 is no particle. */
function withParticle({ name, said, branch }: Reading['party']): string {
  const bare = (text: string) => withoutLegalForm(text).replace(/\s/g, '');
  return branch || (bare(name).includes(bare(said)) ? '' : said);
}

const OF_PERIOD = /^\s?(?:거|것|건|분|치|외상|대금|결제|미수|잔금|잔액|일당|자재|물건)(?![가-힣]{3})/;
/** What the sentence and the books tell of whose money it is. */
function signsOf(reading: Reading, vendorName: string): Signs {
  const { text, facts, party } = reading;
  const { senses, verbs, spans } = facts;
  const bought = spans.flatMap((span) =>
    isWord(span) && !span.sense && !span.text.startsWith(vendorName) ? [span.text] : [],
  );
  const order = withoutSpans(text, facts.parties);
  const isKnown = reading.parties.includes(vendorName);
  // 동양철물에서 6만원 긁음: a shop that the books don't know yet.
  const isNewShop =
    !isKnown &&
    isSupplyShop(vendorName) &&
    isBoughtAt(vendorName, bought.join(' ')) &&
    order.includes(`${vendorName}에서`) &&
    PAID_IN_SHOP.test(order);
  const isVendor = isNewShop || (reading.isVendor?.(vendorName) ?? false);
  const hasOpenSale = reading.hasOpenSale?.(vendorName) ?? false;
  const newcomer = party.said
    ? ''
    : (spans.filter(isWord).find((word) => word.text.startsWith(vendorName))?.text ?? '');
  return {
    text,
    has: (...wanted) => wanted.some((sense) => senses.has(sense)),
    did: (...wanted) => verbs.some(({ verb, mood }) => wanted.includes(verb) && mood !== 'modifier'),
    isVendor,
    isSuppliersGoods:
      reading.isCustomer?.(vendorName) !== true &&
      (HIRED.test(order) ||
        (bought.length > 0 && isBoughtAt(vendorName, bought.join(' '))) ||
        // 실사 원단 2롤 26만원 삼원아크릴 외상, though they have bought signs as well
        (reading.isSupplier?.(vendorName) === true && bought.some(isMaterial))),
    hasOpenSale,
    // 50만원 보내주셨어: nobody speaks like that of himself.
    isByParty:
      // 대한아크릴에서 전화와서 40만원 보냈어: the vendor only asked.
      (/(?:에서|가|이|께서)$/.test(withParticle(party)) &&
        !(isVendor && spans.some((span) => isWord(span) && isCircumstance(span.text)))) ||
      (!isVendor && (BY_PERSON.test(order) || SAID_OF_OTHERS.test(order) || spans.some(isSomebody))) ||
      verbs.some(({ verb, start, end }) => verb === 'pay' && /[셨심]/.test(text.slice(start, end))),
    isBoughtThere: /에서$/.test(party.said) && /(?<![가-힣])(?:샀|매입)/.test(order),
    isFromNewcomer: /(?:에서|에게서|한테서|께서)$/.test(newcomer) && !PAID_IN_SHOP.test(order),
    // 성진창호 선금 100만원 지급
    isToParty:
      /(?:에게|한테|에)$/.test(party.said || newcomer) ||
      (reading.isCustomer?.(vendorName) !== true && /(?<![가-힣])(?:지급|지불|줬|줌)/.test(order)),
    isNewShopsDebt: senses.has('debt') && !isKnown && isSupplyShop(vendorName),
    isOwnCost:
      (isBill(order) && !hasProduct(order)) || OWN_COST.test(order) || bought.some((word) => isForHire(word)),
    isForWork:
      hasOpenSale &&
      reading.isOwed?.(vendorName) !== true &&
      (spans.some((span) => isWord(span) && isPriceOfProduct(span.text)) ||
        !spans.some((span) => isWord(span) && !span.sense && !isCircumstance(span.text))),
    isForProduct: hasProduct(order),
    hasGoods: spans.some((span) => isWord(span) && !span.sense && isTradeWord(span.text)),
    last: verbs.at(-1)?.verb,
  };
}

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
export function readEntry(reading: Reading, vendorName: string, assumed?: EntryType): ReadEntry | undefined {
  const { text, facts, today } = reading;
  const { senses, verbs, vat, spans } = facts;
  // 지난달 거 20만원 부쳤어, 지난달꺼 20만원 오늘 부쳤어: it says what was paid, and not when.
  const hasDate = facts.days.some(({ from, to }) => from === to);
  const isWhich = ({ from, to, start, end }: DaySpan) =>
    from !== to && (hasDate || /[거꺼것]$/.test(text.slice(start, end)) || OF_PERIOD.test(text.slice(end)));
  const days = facts.days.filter((day) => !isLength(text, day) && !isWhich(day));
  const order = withoutSpans(text, facts.parties);
  const signs = signsOf(reading, vendorName);
  // 대한아크릴 아크릴 30만원어치 못 받은 거 있어: what a vendor hasn't brought yet is no debt.
  if (signs.isVendor && senses.has('debt') && /못\s?받은/.test(text)) return undefined;
  const kind = KINDS.find(({ when }) => when(signs));
  const sum = sumIn(text, facts);
  if (!(kind?.type ?? assumed) || !sum) return undefined;
  const goods = goodsOf(
    text,
    signs.isVendor ? facts : { ...facts, spans: spans.filter((span) => !isSomebody(span)) },
    sum.counted,
  );
  const things = thingsIn(goods);
  // The tax that was withheld from an earlier wage may still stand open.
  const owed = isWages(text) ? reading.owedTo?.(vendorName) : undefined;
  const isNewWage = owed !== undefined && owed < sum.amount / 10;
  // 김목수 인건비 150만원 줬어: where nothing was owed, the money is what the work cost.
  const isForSite = facts.parties.some(
    ({ name, isCertain }) => isCertain && name !== vendorName && reading.isCustomer?.(name) === true,
  );
  const isCostPaid =
    kind?.type === 'payment' &&
    !signs.isNewShopsDebt &&
    (((goods.name !== '' || HIRED_PERSON.test(vendorName)) &&
      (isNewWage || reading.isOwed?.(vendorName) === false)) ||
      // 종로타일 타일 5만원 카드로 긁음, 종로타일에 하늘카페 현장 자재비 5만원 지급: it pays no older debt, unless that is for
      // the same thing.
      ((PAID_IN_SHOP.test(order) || isForSite) &&
        things.length > 0 &&
        reading.isOwed?.(vendorName, { price: sum.amount, things }) === false));
  // 하늘카페 명함 3만원 현금 받음: where nothing is open, the money is for what is named.
  // 지난주 금요일 is when it was paid.
  const standsOpen =
    STANDS_OPEN.test(
      withoutSpans(
        text,
        days.filter(({ from, to }) => from === to),
      ),
    ) ||
    // 11월 도배값
    facts.days.some(({ from, to }) => from !== to && to < today);
  const work = kind?.type === 'collection' && !standsOpen ? workOf(text, facts) : '';
  const isSalePaid =
    // 간판값 절반 60만원
    !senses.has('partial') &&
    ((kind?.type === 'collection' &&
      !IS_REMAINDER.test(text) &&
      (goods.name.split(' ').some((word) => word && !/^\d차$/.test(word) && !word.startsWith(vendorName)) ||
        // 배너 거치대까지 해서 9만원 받았다
        goods.unread.some(isTradeWord)) &&
      reading.hasOpenSale?.(vendorName) === false) ||
      // 전등 교체해주고 8만원 받았어: it pays no older debt.
      (work !== '' &&
        reading.hasOpenSale?.(vendorName, { price: sum.amount, thing: work.split(' ')[0]! }) === false) ||
      // 메뉴판 5만원 받았어, where only a sign is open
      (kind?.type === 'collection' &&
        !standsOpen &&
        (hasProduct(goods.name) || goods.name.split(' ').some(isPriceOfProduct)) &&
        reading.hasOpenSale?.(vendorName, { price: sum.amount, product: goods.name }) === false));
  const entryType = isCostPaid ? 'purchase' : isSalePaid ? 'sales' : (kind?.type ?? assumed!);
  const isPayment = entryType !== 'sales' && entryType !== 'purchase';
  const said =
    (isSalePaid && (work || asWork(` ${goods.name || goods.unread.join(' ')}`).trim())) ||
    (!(isPayment && goods.unread.length) && goods.name);
  const isEarlierDebt = !isPayment && isBroughtAlong(order, goods.name);
  const itemName = isEarlierDebt ? BROUGHT_ALONG : said;
  const isSpent = verbs.some(({ verb, mood }) => verb === 'write' && mood === 'done');
  // 메뉴판 납품하고 5만원 받음, 모듈 사고 20만원 줬어
  const isCash =
    (kind?.type === 'sales' && signs.did('sell') && signs.did('receive')) ||
    (kind?.type === 'purchase' && signs.did('buy') && signs.did('pay'));
  const isPaid = isPayment || isCostPaid || isSalePaid || isCash || isSpent || signs.has('paid');
  const paymentMethod = isPaid ? methodOf(text, facts) : undefined;
  // 간판, but not the 크레인 of 한진크레인, which is what they offer themselves.
  const isForCustomer = (thing: string) =>
    hasProduct(thing) &&
    !isStock(thing) &&
    !isSupply(thing) &&
    !thing.startsWith(vendorName) &&
    !vendorName.includes(thing);
  const mayBeVendor = !reading.parties.includes(vendorName) || reading.isCustomer?.(vendorName) === false;
  const isWithoutVat =
    isWages(text) || isPaidForWork(vendorName, itemName || '') || isUntaxedCost(itemName || '');
  // 급여 248만원 세후: what is left of his own taxes.
  const namesVat = vat.length > 0 && !(isWages(text) && /세[전후]/.test(text));
  const { date, isPlain: isPlainDay } = goods.hasDay ? { date: today, isPlain: false } : dayOf(days, today);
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
        entryType !== 'sales' && isWithoutVat && !namesVat ? 'none' : vatModeOf(facts, isPaid && !isPayment),
      paymentStatus: entryType.startsWith('prepaid') ? 'prepaid' : isPaid ? 'paid' : 'unpaid',
      memo: '',
      ...(paymentMethod && { paymentMethod }),
      showOnCalendar: senses.has('onCalendar') && !senses.has('offCalendar'),
    },
    isPlain:
      isPlainOrder(reading, days) &&
      !isCostPaid &&
      !isSalePaid &&
      (kind?.isPlain(signs) ?? true) &&
      sum.isPlain &&
      isPlainDay &&
      !goods.unread.length,
    isEitherWay:
      kind === SOMEBODY_OWES &&
      mayBeVendor &&
      !/미수|받을\s?[돈거것게]|못\s?받은/.test(text) &&
      (things.some((thing) => isForHire(thing)) || !things.some(isForCustomer)),
    unread: (isSalePaid && work) || isEarlierDebt ? [] : goods.unread,
  };
}

export const BROUGHT_ALONG = '전기이월';
const OF_EARLIER_BOOKS =
  /이월|기초\s?잔액|전\s?잔액|(?:작년|지난해|전년도?|전월|지난\s?달|저번\s?달|기존|예전|이전)\s?(?:외상|미수|미지급)/;
/** A debt from earlier books, and nothing else that was sold or bought. */
export const isBroughtAlong = (text: string, goods = '') =>
  (!goods || /^(?:기존|예전|이전)$/.test(goods) || areCarriedOver([goods])) && OF_EARLIER_BOOKS.test(text);

/** What has changed hands was the whole sum, whatever the party's prices usually lack. */
const vatModeOf = ({ vat: [mode], amounts }: Facts, isPaid: boolean): AiLedgerSpec['vatMode'] =>
  mode ?? (amounts.some(({ role }) => role === 'supply') ? 'exclusive' : isPaid ? 'inclusive' : 'auto');

/** 하늘카페 박씨 일당 18만원: whose job it was spent on, so that the job's costs can be asked for. */
export function withSite(entry: ReadEntry['entry'], { facts, isCustomer }: Reading): ReadEntry['entry'] {
  const { entryType, vendorName, itemName } = entry;
  const site = facts.parties.find(({ name }) => name !== vendorName && isCustomer?.(name) === true);
  if (entryType !== 'purchase' || !site) return entry;
  const whose = isSaidInWords(site) ? site.name : site.part!;
  return itemName.includes(whose)
    ? entry
    : { ...entry, itemName: `${whose} ${itemName.replace(/^현장에\s/, '현장 ')}` };
}
