/** One quote line from a piece of a title and its price. */
import type { Amount } from '../../korean/amounts';
import type { Quantity } from '../../korean/quantities';
import type { Found } from '../../korean/read';
import type { Span } from '../../korean/span';
import { wordsLeft } from '../../korean/text';
import { UNIT } from '../../korean/units';

export interface SmartTitleItem {
  name: string;
  spec: string;
  qty: number;
  unitPrice: number;
  /** The line's amount as typed, before any VAT mode is applied. */
  lineSupply: number;
  note: string;
}

/** A piece of a title that has one price. */
export interface PricedPart extends Span {
  price: Amount;
}

const OUTER_SIGNS = /^(?:[\s·:_/|+,=@-]+|[*x×]\s)+|(?:[\s·:_/|+,=@-]+|\s[*x×])+$/g;

/** Words between which something was taken out. */
export const tidy = (words: string) =>
  words
    .replace(/\(\s*\)|\[\s*\]/g, ' ')
    .replace(/\s+/g, ' ')
    .replace(/ (?=[,)\]])/g, '')
    .replace(/(?<=[([]) /g, '')
    .replace(OUTER_SIGNS, '')
    // "95만원에 해주기로 함"
    .replace(/\s*(?:해\s?주|하|받)기로(?:\s?(?:함|했음|했어))?$/, '');

/** "바닥 공사 계약금액 3300만원": the word says whose figure it is, and is no part of the work. */
const PRICE_LABEL = /(?<=\S)\s+(?:총\s?(?:금액|대금)|(?:총\s?)?(?:계약|공사|도급)\s?(?:금액|대금))$/;

/** "명함 3만원 현금 받음 현금영수증", "명함 4만원 저녁에 이체하기로": how it is paid, and for which paper, is no work either. */
const PAY_TERMS =
  /(?<=\S)(?:\s+(?:(?:오늘|내일|이따가?|저녁|아침|점심|나중)에?|(?:계좌)?이체|입금|송금|결제|(?:세금)?계산서|현금영수증|발행|요청))*\s+(?:(?:계좌)?이체|입금|송금|결제|(?:(?:세금)?계산서|현금영수증)(?:\s?(?:발행|요청))?)$/;

const isIn = (part: Span) => (span: Span) => span.start >= part.start && span.end <= part.end;
const isQuantity = (span: Found): span is Quantity => span.kind === 'quantity';

/** Units that hold a number of pieces: "500매 건당 2만원" has no 500 of what costs 20,000. */
const LOT = /^(?:건|박스|세트|SET|롤|통|타|묶음|권|곳|군데|개소|조)$/i;
const PER_UNIT = new RegExp(String.raw`(${UNIT})\s?당|/\s?(${UNIT})`, 'i');

/** What the price is for: of "평당 3만원" the area, of "2명 25만원씩" the people. */
function quantityOf(
  { price }: PricedPart,
  said: string,
  quantities: readonly Quantity[],
): Quantity | undefined {
  if (price.per === '개') {
    const [, before, after] = PER_UNIT.exec(said) ?? [];
    const unit = before ?? after;
    const counted = quantities.filter(({ measure }) => ['개', '명', '일'].includes(measure));
    // "2명 200매 3만원씩" may mean either.
    if (!unit && counted[1]) return undefined;
    const fitting = counted.filter(
      (one) => one.unit === unit || !(LOT.test(one.unit) || LOT.test(unit ?? '')),
    );
    if (unit && counted[0]) return fitting.at(-1);
  }
  const counted = quantities.filter(({ measure }) => measure === (price.per ?? '개')).at(-1);
  return counted ?? (price.per === '개' && quantities.length === 1 ? quantities[0] : undefined);
}

const BARE_QUANTITY = /(?<![*xX×-]) (\d{1,3})$/;
const MAX_BARE_QUANTITY = 500;
/** Of more than these, nobody takes the price of a lot for that of a piece. */
const MAX_PIECES = 20;
const SIDES = /[*x×]|가로|세로/i;
/** "2명 이틀 25만원씩" may be for one day or for both. */
export const LENGTH =
  /(?<![가-힣\d])(?:\d{1,2}\s?(?:일|주|박|달|개월|시간)|하루|이틀|사흘|나흘|닷새|일주일|보름|한\s?달)(?![가-힣])/;
const THICKNESS = /^\d+(?:\.\d+)?t$/i;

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
  const sizes = own.filter(({ kind }) => kind === 'size');
  const sides = sizes.filter(({ start, end }) => SIDES.test(title.slice(start, end)));
  const counted = quantityOf(part, title.slice(price.start, price.end), own.filter(isQuantity));
  // "4만원 3개" may cost 40,000 or 120,000; "명함 3만원 500매" is a lot.
  const isBehind = counted && counted.start >= price.end && counted.value > 1 && counted.value <= MAX_PIECES;
  if (isBehind && !price.per && price.role !== 'total') return undefined;
  // "3곳 2개씩 5만원" may name the price of two or of all.
  if (counted && !price.per && /^\s?씩/.test(title.slice(counted.end))) return undefined;
  // "2종 각 5개 개당 4만원" are ten.
  const isOfEach =
    counted &&
    (/(?:^|\s)각각?\s*$/.test(title.slice(0, counted.start)) || /^\s?씩/.test(title.slice(counted.end)));
  if (isOfEach && price.per) return undefined;
  const taken = [...hidden, ...sides, ...(counted ? [counted] : [])];
  let name = withoutClient(tidy(wordsLeft(title, taken).slice(part.start, part.end)))
    .replace(PRICE_LABEL, '')
    .replace(PAY_TERMS, '');

  // A small number at the very end counts too: "포맥스 3t 2만원 10".
  // That of "120만원 입금 30" counts nothing.
  const isSaidOfWord = /[가-힣A-Za-z]\s*\d+\s*$/.test(title.slice(price.end, part.end));
  const bare = counted || isSaidOfWord ? undefined : BARE_QUANTITY.exec(` ${name}`)?.[1];
  const isBare = Number(bare) >= 1 && Number(bare) <= MAX_BARE_QUANTITY;
  if (bare && isBare) name = name.slice(0, -bare.length).trimEnd();
  if (price.per && !counted && !isBare) return undefined;
  if (price.per && counted && ['개', '명'].includes(counted.measure) && LENGTH.test(name)) return undefined;

  const qty = counted?.value ?? (isBare ? Number(bare) : 1);
  const unit = counted?.unit || (counted || isBare ? '개' : '식');
  const sidesText = sides.map(({ start, end }) => title.slice(start, end).replace(/\s/g, ''));
  const thickness = sizes
    .map(({ start, end }) => title.slice(start, end))
    .find((size) => THICKNESS.test(size));
  const specs = sidesText.length === 0 && thickness ? [thickness.toUpperCase()] : sidesText;

  const spec = specs.join(' · ');
  const line = { name: name || specs.join(' ') || '매출 내역', note: '' };
  const { value } = price;
  if (price.per || qty === 1) {
    const lineSupply = Math.round(value * qty);
    return { ...line, spec: spec || `1${unit}`, qty, unitPrice: value, lineSupply };
  }
  if (value % qty === 0) {
    return { ...line, spec: spec || unit, qty, unitPrice: value / qty, lineSupply: value };
  }
  // A rounded unit price would change the total, so the lot becomes one line.
  const lot = [...specs, `${qty}${unit}`].join(' · ');
  return { ...line, spec: lot, qty: 1, unitPrice: value, lineSupply: value };
}
