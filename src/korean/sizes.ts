import { findCodes } from './codes';
import { findBeside, findOnce } from './read-once';
import { findForms, type Span } from './span';
import { withoutSpans, withPlainSigns } from './text';
import { COUNTER } from './units';

/** A measure of the thing itself: 600x900, 4,200mm, 3T, 12V. It says what is made, never how many or for how much. */
export interface Size extends Span<'size'> {
  /** In millimetres, as far as it names lengths: two or three of 600x900, one of 4,200mm and 3T. */
  sides: number[];
}

const NUMBER = String.raw`(?:\d{1,2},\d{3}|\d{1,5}(?:\.\d+)?)`;
const LENGTH = String.raw`\s?(?:mm|cm|m|미리|센치|센티|미터)`;
const SIDE = `(?:규격은?|사이즈는?|크기는?|가로|세로|폭|높이|깊이|길이|두께|지름|직경|둘레|W|H|D|L|Ø|φ)`;
const TIMES = String.raw`\s*[*xX×]\s*`;
/** A side without its unit has two figures at least: "5 x 2" may be a price and its quantity. */
const BARE_SIDE = String.raw`(?:\d{1,2},\d{3}|\d{2,5})`;

const FORMS = [
  // 600x900, 1200x300x5mm, 가로 3000x600
  // "60,000x10" is a price and its quantity.
  String.raw`(?:${SIDE}\s?)?(?!\d\d,\d+${TIMES}\d\d(?!\d|,\d))${BARE_SIDE}${TIMES}${BARE_SIDE}(?:${TIMES}\d{1,5}(?!\d|\s?${COUNTER}))?(?:${LENGTH})?`,
  // 1.2m x 0.9m, 1.2x0.9m
  String.raw`(?:${SIDE}\s?)?${NUMBER}(?:${LENGTH})?${TIMES}${NUMBER}(?:${TIMES}${NUMBER})?${LENGTH}`,
  // 5m x 90, where 5m x 10장 counts them
  String.raw`${NUMBER}${LENGTH}${TIMES}(?:\d{2,3}|0\.\d+)(?!\d|\s?${COUNTER})`,
  // W900 x H600, 가로 900 세로 600, 높이 1200
  String.raw`${SIDE}\s?${NUMBER}(?:${LENGTH})?(?:(?:${TIMES}|\s+|\s*,\s*)${SIDE}\s?${NUMBER}(?:${LENGTH})?)*`,
  // 1780 1660, 500에 700
  String.raw`(?!20[12]\d)[1-9]\d{2,3}(?:에\s?|\s+)[1-9]\d{2,3}(?!\d|\s?${COUNTER})`,
  String.raw`${NUMBER}\s?(?:mm|cm|미리|센치|센티|각|파이|인치)`,
  // 3T, 12V 350W, but not the price of "150 V별도"
  String.raw`\d+(?:\.\d+)?\s?(?:T|티(?![가-힣])|V(?!\s?별)|W|A|Hz|kg|g)(?:\s+\d+(?:\.\d+)?\s?(?:V|W|A|Hz))*`,
  '[AB][0-6]',
];
const SIZES = FORMS.map((form) => ({
  pattern: new RegExp(String.raw`(?<![\w.,])(?:${form})(?![A-Za-z0-9]|[.,]\d|\s?[만천억원])`, 'gi'),
}));

/** Each paper is half of the one before: A1 of A0, which has 841x1189, and B1 of B0. */
function sidesOfPaper([series = '', number]: string): number[] {
  let [short, long] = /a/i.test(series) ? [841, 1189] : [1030, 1456];
  for (let half = 0; half < Number(number); half++) [short, long] = [Math.floor(long / 2), short];
  return [short, long];
}
/** In millimetres; 미리 and mm are those. */
const UNITS: Record<string, number> = { m: 1000, 미터: 1000, cm: 10, 센치: 10, 센티: 10 };
const SIDES = /(\d[\d,]*(?:\.\d+)?)\s?(mm|cm|m|미리|센치|센티|미터)?/gi;

function sidesIn(size: string): number[] {
  if (/^[AB]\d$/i.test(size)) return sidesOfPaper(size);
  if (/(?:[VWA]|Hz|k?g|인치)$/i.test(size)) return [];
  const found = [...size.matchAll(SIDES)];
  // "1.2x0.9m" has its unit at the end.
  const last = found.at(-1)?.[2];
  return found.map(
    ([, number, unit = last]) =>
      Number(number!.replaceAll(',', '')) * (UNITS[unit?.toLowerCase() ?? ''] ?? 1),
  );
}

/** `seen` is what was understood before; so in the other readers. */
export const findSizes = findBeside((typed, seen): Size[] => {
  if (!/\d/.test(typed)) return [];
  // An x between two figures is no letter of either: 2400x1200x5T.
  const text = withoutSpans(withPlainSigns(typed), seen).replace(/(?<=\d\s?)[xX](?=\s?\d)/g, '*');
  return findForms(text, SIZES, ([size]) => ({ kind: 'size', sides: sidesIn(size) }));
}, findCodes);

export const codesAndSizes = findOnce((text: string): readonly Span[] => {
  const codes = findCodes(text);
  return [...codes, ...findSizes(text, codes)];
});
