/** One quote line from a piece of a title and its price. */
import type { QuoteItem } from '../../core/types';
import { withoutTalk } from '../../korean/chat';
import type { Amount } from '../../korean/money/amounts';
import type { Quantity } from '../../korean/quantities';
import type { Found } from '../../korean/read';
import type { Span } from '../../korean/span';
import { wordsLeft } from '../../korean/text';
import {
  isAct,
  isBookWord,
  isPlace,
  isProductOrSpecWord,
  isSoldByPiece,
  isSupply,
  isWorkWord,
  PERSON,
  saysHow,
} from '../../korean/trade-words';
import { COUNTER, type Measure, measureOf, UNIT } from '../../korean/units';
import { findVerbs } from '../../korean/verbs';
import { isWordFor, wordsFor } from '../../korean/vocabulary';
import { daysOfWork } from './appointment';
import type { PricedPart } from './priced-parts';

export interface SmartTitleItem {
  name: string;
  spec: string;
  qty: number;
  unitPrice: number;
  /** The line's amount as typed, before any VAT mode is applied. */
  lineSupply: number;
  note: string;
}

const OUTER_SIGNS = /^(?:[\s·:;_/|+,.!=@>→)-]|[*x×]\s)+|(?:[\s·:_/|+,=@(-]|\s[*x×])+$/g;

/** Words between which something was taken out. */
export const tidy = (words: string) =>
  words
    .replace(/\([\s,/·:+]*\)|\[\s*\]/g, ' ')
    .replace(/\s+/g, ' ')
    .replace(/ (?=[,)\]])/g, '')
    .replace(/(?<=[([]) /g, '')
    .replace(OUTER_SIGNS, '')
    // "95만원에 해주기로 함", "현수막 5만원에 해줌"
    .replace(/(?:^|\s+)(?:(?:해\s?주|하|받)기로(?:\s?함)?|해\s?줌)$/, '');

/** "바닥 공사 계약금액 3300만원": the word says whose figure it is, and is no part of the work. */
const PRICE_LABEL =
  /(?<=\S)\s+(?:총\s?(?:공사\s?)?(?:금액|대금)|(?:계약|공사|도급)(?:금액|대금)|(?:계약|도급|견적|낙찰)\s?(?:금액|대금|가|확정)|금액|가격|계약|확정|낙찰|주문|발주|할인해서|중)$/;

/** "돌출간판 견적", "현수막 10장 납품 예정", "배너 시안 컨펌 받음": how far the work is stands on no paper. */
const PROGRESS =
  /(?<=\S)\s*(?:견적서?(?:\s?(?:의뢰|요청|문의|발송|제출))?|예정|시작|(?:시안\s?)?(?:컨펌|확정)\s?(?:받음|완료|[됨함]))$/;
/** "현수막 추가", "배너 변경", but "간판 문구 변경" is the work itself. */
const HAPPENS = new RegExp(
  `(?<=${wordsFor('soldAtEnd', 'craft')})\\s(?:추가|변경)(?:[함됨]|\\s?(?:분|건|요청|주문))?$`,
);
/** "매주 월요일 유리청소", "매달 5일 점검" */
const HOW_OFTEN =
  /(?<![가-힣])(?:매[일주달월년]|격[주월])(?:마다|에)?(?:\s(?:[월화수목금토일]요일|\d{1,2}일|말일?)(?:마다|에)?)?(?:\s|$)/;
export const withoutProgress = (work: string) =>
  work.replace(HOW_OFTEN, '').trimEnd().replace(PROGRESS, '').replace(HAPPENS, '');

/** "김밥나라 견적 51만원 확정!", "다온약국 계약 1800만": that it was agreed on says nothing of the goods. */
export const workOr = (name: string, neutral: string) =>
  /^(?:(?:견적|계약|주문)건?\s?)?(?:확정|완료)?[!.\s]*$/.test(name) ? neutral : name;

/** What may stand on a customer's paper. Other words of the trade are the firm's own: 긴급, 확인, 추후. */
const describesWork = (typed: string, word = typed.replace(/^[^\p{L}\d]+|[^\p{L}\d]+$/gu, '')) =>
  [isProductOrSpecWord, isPlace, isSupply, isWorkWord].some((isKind) => isKind(word));

/** "설치 포함" belongs to the work, "급함" is a note for the firm itself. */
const COUNTED = new RegExp(`^\\d+(${COUNTER})?$`);
/** 포함, 2, 3장, but not who comes and for how long: 2명, 3시간. */
const goesWithWork = (word: string) => {
  const [isCounted, unit = ''] = COUNTED.exec(word) ?? [];
  return isCounted ? !['명', '일', '시간'].includes(measureOf(unit)) : /^(?:포함|별도)$/.test(word);
};
const isWork = (phrase: string) =>
  phrase.split(/\s+/).every((word) => describesWork(word) || goesWithWork(word));

const SIGNS = /^[^\p{L}\d]+|[^\p{L}\d]+$/gu;
/** 3장, 2층, 5 x 2, 외 2건, 운반비 별도: they go with the goods that stand before them. */
const goesAlong = (word: string) =>
  /^(?:\d.*|[x×*]|외|각|총|및|포함|별도)$/.test(word.replace(SIGNS, '') || word);
const isStage = isWordFor('stage');
const isRented = isWordFor('rent');
/** "간판 문구 변경" */
const isChange = (word: string) => word === '변경';
/** Also 현판은, as somebody has said it. */
const namesWork = (typed: string) =>
  [typed, typed.replace(SIGNS, '').replace(/[은는이가을를]$/, '')].some((word) =>
    [describesWork, isAct, isStage, isRented, isChange].some((isKind) => isKind(word)),
  );
/** "(2층)" and "(전면 채널)" say what the work is, "(급함, 소장 까다로움)" doesn't. */
const withoutRemarksInBrackets = (work: string) =>
  work.replace(/\s*\(([^()\d]{2,})\)/g, (typed, remark: string) =>
    remark.split(',').some((phrase) => isWork(phrase.trim())) ? typed : '',
  );

/** "[긴급] 현수막", but "[거실] 도배" and "[2층] 배너" say where the work is, and "[대] 배너, [소] 배너" and "배너 [대]" which goods. */
const TELLS_APART = /[\dA-Z]|(?:실|층|동|관|점|룸|홀|문|욕실|화장실|용|형)$/;
export const withoutTags = (work: string) =>
  work
    .replace(/^\[([^[\]]+)\]\s*(?=[^[\]]*$)/, (typed, tag: string) =>
      isPlace(tag) || isProductOrSpecWord(tag) || TELLS_APART.test(tag) ? typed : '',
    )
    .trim() || work;

/** 사장, 김부장님, 계약금: what is said of people and money. A stage of a contract is what is billed. */
const isOfBooks = (word: string) => (isBookWord(word) || PERSON.test(word)) && !isStage(word);
/** 하자로, 오타로, 늘어나서, 해달래서: why it costs more or less. */
const SAYS_WHY =
  /^(?:하자|불량|오타|파손|지연|실수|고장|누락)(?:보수|수리)?(?:로|으로|때문에?)$|[아어나해여려래]서$/;
const FINAL_M = 16;
/** 먼저, 나중에, 싸게; 안줌, 까칠함, 현금이면, 못받은거: the name of goods has no such beginning and no such ending. */
const isRemark = (typed: string) => {
  const word = typed.replace(/[^가-힣]+$/, '');
  return (
    [word, word.replace(/(?:으?로|이?면|이?라|[이은는도만])$/, '')].some(
      (said) => isOfBooks(said) || saysHow(said),
    ) ||
    findVerbs(word)[0] !== undefined ||
    SAYS_WHY.test(word) ||
    (word.charCodeAt(word.length - 1) - 0xac00) % 28 === FINAL_M ||
    /^(?:먼저|우선|일단|아직|나중|전에|빨리|자주|안|못|꼭|좀|너무)|(?:[은는을를]|에서?|으로|이?라|이면|[라다]고|[늦싸비]게|몰래|필요|거)$/.test(
      word,
    )
  );
};

/**
 * What papers call the work. What stands behind its last word of the trade is a note of the firm's own, as in "어닝 수리
 * 먼저것도 안줌" and "간판 교체 사장 까다로움", unless it can be goods that no table knows: "배너 거치대".
 */
export function withoutRemarks(typed: string): string {
  const work = withoutRemarksInBrackets(typed) || typed;
  const words = work.split(' ');
  const ofBooks = words.findIndex((word, at) => isOfBooks(word) && words.slice(0, at).some(namesWork));
  const said = ofBooks < 0 ? words : words.slice(0, ofBooks);
  const isNamed = said.some((word) => namesWork(word) && !isPlace(word));
  const named = isNamed ? said.findLastIndex(namesWork) + 1 : 0;
  const remark = words.findIndex(
    (word, at) => at >= Math.max(named, 1) && !goesAlong(word) && isRemark(word),
  );
  if (remark < 0) return work;
  let end = isNamed ? named : remark;
  while (end < remark && goesAlong(words[end]!)) end++;
  return words
    .slice(0, end)
    .join(' ')
    .replace(/(?:,|\s(?:외|각|총|및))$/, '');
}

/**
 * Behind the price of something that is named before it stand notes for the firm itself, which are on no paper: "현수막
 * 9만원 전화할 것". What belongs to the work has words of the trade: "간판 30만원 설치 포함".
 */
const workBehind = (behind: string) =>
  (behind.match(/\([^()]*\)|(?:[^(),/]|(?<=\d)\/(?=\d))+|[,/]/g) ?? [])
    .filter((phrase) => isWork(phrase.replace(/^\(|\)$/g, '').trim()))
    .join('');

/**
 * The work of a title without its price, which ended here. Behind it, whatever has no words of the trade is a note of the
 * firm's own: "배너 2개 7만원 진상", "간판 80만원 - 오타 사과할것".
 */
export function workAround(words: string, price: number): string {
  const [inBrackets = ''] = /\([^()]*$/.test(words.slice(0, price))
    ? (/^[^()]*\)/.exec(words.slice(price)) ?? [])
    : [];
  const end = price + inBrackets.length;
  const goods = tidy(words.slice(0, end)).replace(PRICE_LABEL, '');
  if (!goods.split(' ').some(namesWork)) return tidy(words);
  const behind = words.slice(end);
  const work = workBehind(tidy(behind));
  const [sign = ''] = /^\s*[,/+]/.exec(behind) ?? [];
  return /\p{L}/u.test(work) ? tidy(`${goods}${sign} ${work}`) : goods;
}

const isIn = (part: Span) => (span: Span) => span.start >= part.start && span.end <= part.end;
const isQuantity = (span: Found): span is Quantity => span.kind === 'quantity';
/** "간판 외 2건" are three things. */
const isOfOthers = (title: string, { start }: Span) => /\s외\s*$/.test(title.slice(0, start));

/** Units that hold a number of pieces: "500매 건당 2만원" has no 500 of what costs 20,000. */
const LOT = /^(?:건|박스|세트|SET|롤|통|타|묶음|권|곳|군데|개소|조)$/i;
const COUNTS: readonly Measure[] = ['개', '명', '일'];
const PER_UNIT = new RegExp(String.raw`(${UNIT})\s?당|/\s?(${UNIT})`, 'i');

/** What the price is for: of "평당 3만원" the area, of "2명 25만원씩" the people. Nothing when it may be for either of two. */
function quantityOf({ price }: PricedPart, title: string, all: readonly Quantity[]): Quantity | undefined {
  if (price.per !== '개') return all.findLast(({ measure }) => measure === (price.per ?? '개'));
  const [, first, second] = PER_UNIT.exec(title.slice(price.start, price.end)) ?? [];
  const unit = first ?? second;
  const ofUnit = all.filter((one) => one.unit === unit);
  const pieces = all.filter(({ measure }) => COUNTS.includes(measure) && !LOT.test(unit ?? ''));
  // "4개 @1만원 2명", "4만원x2 2명"
  const beside = pieces.filter(
    ({ start, end }) => end <= price.start || /^\s*[*x×]\s*$/.test(title.slice(price.end, start)),
  );
  const [counted, other] = [ofUnit, beside, pieces].find((found) => found[0]) ?? [];
  return other ? undefined : counted;
}

/** Of more than these, nobody takes the price of a lot for that of a piece. */
export const MAX_PIECES = 20;
/** "현수막 100장 선거사무소 1장 4만원": what one costs, where as many of them were ordered. */
function pricedSingly(title: string, price: Amount, quantities: readonly Quantity[]): Quantity | undefined {
  const one = quantities.find(({ value, end }) => value === 1 && !title.slice(end, price.start).trim());
  const [all, other] = quantities.filter(({ unit, value }) => value > 1 && unit === one?.unit);
  if (!one || !all || other || price.per || price.role || all.end > one.start) return undefined;
  const between = title.slice(all.end, one.start).split(/\s+/).filter(Boolean);
  return between.some(isProductOrSpecWord) ? undefined : one;
}

/** "배너 10 3만원": more than 500 are a size or a model, as in "현수막 1000 2만원". */
const MOST_UNCOUNTED = 500;
/** 명함 | 양면 500, 전단지 | 인쇄 500 */
const isBesideGoods = isWordFor('trait', 'act', 'appointment');
function bareCountIn(words: string, { start, price }: PricedPart): Quantity[] {
  const [, named = '', digits = ''] =
    /^(.*[^\s\d*x×-])\s+(\d{1,3})\s*,?\s*$/.exec(words.slice(start, price.start)) ?? [];
  const goods = named.split(/\s+/).findLast((word) => !isBesideGoods(word.replace(/[[\]()]/g, ''))) ?? '';
  const value = Number(digits);
  // "현수막 3" are three, and "현수막 90" is as high.
  const isCounted = isSoldByPiece(goods) || (goods.endsWith('현수막') && value <= MAX_PIECES);
  if (!isCounted || value < 1 || value > MOST_UNCOUNTED) return [];
  const at = start + words.slice(start, price.start).lastIndexOf(digits);
  return [{ kind: 'quantity', measure: '개', value, unit: '', start: at, end: at + digits.length }];
}

/** What the price counts, if anything. `isOpen`: it may be the price of one or of all. */
function countOf(title: string, part: PricedPart, quantities: readonly Quantity[], goods: string) {
  const { price, start, end } = part;
  const counted = quantityOf(part, title, quantities);
  const pieces = quantities.filter(({ measure }) => measure === '개');
  if (price.per) {
    // "현수막 10m 3장 m당 8천원" costs three times ten metres, or ten in all.
    const isOfLength = !COUNTS.includes(price.per) && pieces.some(({ value }) => value > 1);
    // "2명 이틀 25만원씩" may be for one day or for both.
    const isOfDays = counted?.measure !== '일' && daysOfWork(title.slice(start, end)) > 1;
    // "2종 각 5개 개당 4만원" are ten.
    const isOfEach = /(?:^|\s)각각?\s*$/.test(title.slice(0, counted?.start));
    return { counted, isOpen: !counted || isOfLength || isOfDays || isOfEach };
  }
  // "4만원 3개" may cost 40,000 or 120,000; "명함 3만원 500매" is a lot.
  const isBehind = counted && counted.start >= price.end && counted.value > 1 && counted.value <= MAX_PIECES;
  // "3곳 2개씩 5만원"
  const isEach = counted && /^\s?씩/.test(title.slice(counted.end));
  // Of "현수막 2장, 배너 3개 15만원" neither number counts what the price is for.
  const isList =
    /[가-힣\d]\s*[,/+]\s*[가-힣]/.test(goods) || pieces.filter(({ end }) => end <= price.start).length > 1;
  return {
    counted: isList ? undefined : counted,
    isOpen: isEach || (isBehind && price.role !== 'total'),
  };
}

/** The figures of its row. */
function rowOf({ value, per }: Amount, counted: Quantity | undefined, specs: readonly string[]) {
  const qty = counted?.value ?? 1;
  const unit = counted ? counted.unit || '개' : '식';
  const spec = specs.join(' · ');
  if (per || qty === 1)
    return { spec: spec || `1${unit}`, qty, unitPrice: value, lineSupply: Math.round(value * qty) };
  if (value % qty === 0) return { spec: spec || unit, qty, unitPrice: value / qty, lineSupply: value };
  // "현수막 3장 10만원": a rounded unit price would change the total, so the lot becomes one line.
  return { spec: [...specs, `${qty}${unit}`].join(' · '), qty: 1, unitPrice: value, lineSupply: value };
}

const SIDES = /[*x×]|가로|세로/i;
/** 600x900x5T stays together, in the name. */
const HAS_THICKNESS = /^[*x×]\d[\d.]*\s?(?:t|mm)/i;
/** `hidden` is what the title says besides the item. Nothing when a piece's price has no number of pieces. */
export function itemOf(
  title: string,
  part: PricedPart,
  spans: readonly Found[],
  hidden: readonly Span[],
  withoutClient: (name: string) => string,
): SmartTitleItem | undefined {
  const { price } = part;
  const own = spans.filter((span) => isIn(part)(span) && !hidden.some((other) => isIn(other)(span)));
  const sides = own.filter(
    ({ kind, start, end }) =>
      kind === 'size' && SIDES.test(title.slice(start, end)) && !HAS_THICKNESS.test(title.slice(end)),
  );
  const named = own.filter(isQuantity).filter((span) => !isOfOthers(title, span));
  const quantities = named.some(({ measure }) => measure === '개')
    ? named
    : [...named, ...bareCountIn(wordsLeft(title, [...hidden, ...sides]), part)];
  const single = pricedSingly(title, price, quantities);
  if (single) {
    const each = { ...part, price: { ...price, start: single.start, per: '개' } as const };
    const others = spans.filter((span) => span !== single);
    return itemOf(title, each, others, [...hidden, single], withoutClient);
  }
  const goods = withoutClient(tidy(wordsLeft(title, hidden).slice(part.start, price.start)));
  const { counted, isOpen } = countOf(title, part, quantities, goods);
  if (isOpen) return undefined;
  const words = wordsLeft(title, [...hidden, ...sides, ...(counted ? [counted] : [])]);
  const behind = words.slice(price.end, part.end);
  const plus = /^\s*\+/.exec(behind)?.[0] ?? '';
  const said = withoutClient(tidy(behind));
  const before = tidy(words.slice(part.start, price.end));
  const work = withoutClient(tidy(`${before} ${plus} ${goods ? workBehind(said) : said}`));
  const name = withoutTalk(withoutRemarks(withoutProgress(withoutTags(work).replace(PRICE_LABEL, ''))));
  const specs = sides.map(({ start, end }) => title.slice(start, end).replace(/\s/g, ''));
  return {
    name: workOr(name, specs.join(' ') || '매출 내역'),
    note: '',
    ...rowOf(price, counted, specs),
  };
}

/** The item at another price for all of its pieces. Where that doesn't go through them, they are sold as one lot. */
export function atPrice(item: QuoteItem, sum: number): QuoteItem {
  const { spec = '' } = item;
  const qty = Number(item.qty);
  if (sum % qty === 0) return { ...item, unitPrice: sum / qty };
  // "1개" and "개" say what is counted, "600x900" how large it is.
  const [, unit = ''] = /^1?([^\d\s]*)$/.exec(spec) ?? [];
  const lot = /\d/.test(spec) && !unit ? `${spec} · ${qty}개` : `${qty}${unit || '개'}`;
  return { ...item, spec: lot, qty: 1, unitPrice: sum };
}
