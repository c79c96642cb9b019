/** Which of a title's prices are items. Where that can't be told, there is none: a guess would be booked. */

import { isProductOrSpecWord } from '../../korean/trade-words';
import { collapseBlanks, extractPriceFromSegment, type SegmentPrice } from './segment-price';
import { parseItemSpecAndQty, takeQuantity, withoutSizes } from './title-item';

const SEPARATOR = /\s*(?:\+|\/|(?<!\d),|,(?!\d))\s*/;
/** "총 270만원", but not "총 3개". */
const TOTAL =
  /(?<=^|[\s(,])(?:총액|총|합계)[\s:]*(\d[\d,.십백천만억]*(?:\s\d[\d,십백천만]*\s*원|\s*원)?(?=$|[\s)/+]))/;
const DISCOUNT_WORD = /할인|네고|에누리/;
/** Money that is part of the price, or no price at all: "계약금 50만원 입금". */
const SIDE_AMOUNT =
  /[\s,(/]*(?:계약금|선금|선입금|착수금|중도금|잔금|원가)\s*:?\s*\d[\d,.십백천만억]*\s*[원%]?(?:\s*(?:입금|받음|완료))*\)?/g;
const BILLS = [
  '월세|급여|월급|공과금|주유비|기름값|통행료|주차비|식대|밥값|점심값|회식',
  '카드값|카드대금|보험료|4대보험|통신비|리스료|(?<!누)적금|축의금|부조금|조의금|과태료|벌금|범칙금|자동차세|소득세',
  String.raw`(?:전기|수도|가스|전화|핸드폰|휴대폰|인터넷)\s*(?:요금|세(?![가-힣]))|대출\s*(?:이자|원금|상환)`,
].join('|');
/** What remains to be paid of a job that is in the books already, what the firm itself pays, a mere limit. */
export const NO_SALE = new RegExp(
  [
    '계약금|선금|선입금|착수금|중도금|잔금|잔액|미수|외상값|수금|환불|납부|지급|구입|매입|가불',
    // 주차비 안내판 is a sign.
    `(?:${BILLS})(?!.*(?:판|현수막|배너|시트지?|스티커|포스터|전단지)(?![가-힣]))`,
    // Behind a price it is that price's VAT.
    String.raw`(?<!\S|\d\s*[만천]?\s*원.*)(?:세금|부가세)(?=\s*(?:신고|\d))`,
    String.raw`예산|한도|(?<=[\d만천억원]\s*)(?:이상|이하|미만)`,
  ].join('|'),
);

/** A price beside a vendor's name is one that the firm pays, unless it works at their place. */
export const INSTALLS = /시공|설치|철거/;

/** "하늘카페 50만원 입금" is money that came in; "현수막 5만원 입금완료" is a sale as well. */
const isNoSale = (text: string) =>
  NO_SALE.test(text) ||
  (/입금|송금|이체|받기|받을/.test(text) &&
    !text.split(/\s+/).some((word) => word && isProductOrSpecWord(word)));

/** Without 원, a number with commas beside a price is a size or a quantity. */
const BARE_NUMBER = /\d+(?:,\d{3})+(?![\d,]*\s*[원만천])/g;

/** What a piece costs is no sum without the number of pieces. */
function readPrice(text: string): SegmentPrice | undefined {
  const price = extractPriceFromSegment(text);
  if (!price?.isUnitPrice) return price;
  return takeQuantity(withoutSizes(price.remainText), price).unit ? price : undefined;
}

function readSegment(text: string): SegmentPrice | undefined {
  const price = extractPriceFromSegment(text);
  if (!price) return undefined;
  const other = extractPriceFromSegment(price.remainText.replace(BARE_NUMBER, ' '));
  if (!other) return readPrice(text);
  // Two prices are one item only when they say the same: "2개 6만원 (개당 3만원)".
  const lineOf = (one: SegmentPrice) => parseItemSpecAndQty(other.remainText, one).lineSupply;
  const agree = price.isUnitPrice !== other.isUnitPrice && lineOf(price) === lineOf(other);
  return agree ? price : undefined;
}

/** A total holds over the other figures, wherever it stands. */
function readTotal(text: string): SegmentPrice | undefined {
  const total = TOTAL.exec(text);
  const price = total && extractPriceFromSegment(total[1]!);
  if (!price || price.remainText) return undefined;
  return { ...price, remainText: collapseBlanks(text.replace(TOTAL, ' ')) };
}

/** "간판 250만원 철거 30만원": a product word right after a price starts the next item. */
function splitAtProducts(text: string): string[] {
  const words = text.split(/\s+/);
  const at = words.findIndex(
    (word, index) =>
      !/^\d/.test(word) &&
      isProductOrSpecWord(word) &&
      extractPriceFromSegment(words[index - 1]?.replace(BARE_NUMBER, ' ') ?? '') &&
      extractPriceFromSegment(words.slice(index).join(' ')),
  );
  return at < 0 ? [text] : [words.slice(0, at).join(' '), ...splitAtProducts(words.slice(at).join(' '))];
}

function readAll(parts: string[]): SegmentPrice[] | undefined {
  const segments = parts.filter(Boolean).map(readSegment);
  return segments.length && segments.every((segment) => segment !== undefined) ? segments : undefined;
}

/** A sign separates items only when each side has its own price: "현수막 5만원 + 설치" is one item. */
export function pricedSegments(title: string): SegmentPrice[] {
  const text = title.replace(SIDE_AMOUNT, ' ');
  if (isNoSale(text)) return [];
  const total = readTotal(text);
  if (total) return [total];
  if (DISCOUNT_WORD.test(text)) return readAll([text]) ?? [];
  const listed = readAll(text.split(SEPARATOR).flatMap(splitAtProducts));
  // "3만원/4만원" names no second item.
  if (listed?.slice(1).every((segment) => segment.remainText)) return listed;
  return readAll(text.split(/\s*\+\s*/).flatMap(splitAtProducts)) ?? readAll([text]) ?? [];
}
