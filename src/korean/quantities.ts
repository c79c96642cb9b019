import { findAmounts } from './money/amounts';
import { COUNT, findNumerals, readNumeral } from './money/numerals';
import { findBeside } from './read-once';
import { codesAndSizes } from './sizes';
import { findForms, type Span } from './span';
import { UNDERSTOOD, WORD_END, withoutSpans, withPlainSigns } from './text';
import { COUNTER, type Measure, measureOf, withKnownUnits } from './units';
import { wordsFor } from './vocabulary';

/** How many pieces, metres, people: 3장, 12.5헤베, 두 개. */
export interface Quantity extends Span<'quantity'> {
  value: number;
  /** As it is written; empty behind "수량". */
  unit: string;
  measure: Measure;
}

/** 목수 두 명한테 */
const TO_THEM = '(?:한테|에게)?';
/** But 세종 and 두부 count nothing. */
const NATIVE_COUNT = new RegExp(
  String.raw`(?<![가-힣\d])(${COUNT})\s?(개|장|대|세트|권|롤|박스|줄|켤레|통|벌|곳|군데|명|분|조|짝|폭|틀|묶음|봉)${TO_THEM}${WORD_END}`,
  'g',
);
const WORKER = `(?<![가-힣])(?:알바생?|직원|사람|${wordsFor('worker')})`;
const IS_WORKER = new RegExp(`${WORKER}\\s?$`);
/** 알바 둘, 목수 셋이서, 직원 둘한테, 의자 넷; but 인터넷 counts nothing. */
const FROM_TWO = ['둘', '셋', '넷', '다섯', '여섯'];
const SEVERAL = new RegExp(
  `(?<=[가-힣]\\s|${WORKER})(${FROM_TWO.join('|')})(?:이서?)?${TO_THEM}(?![가-힣])`,
  'g',
);
const UNIT_AFTER = new RegExp(String.raw`^\s?(${COUNTER})${TO_THEM}${WORD_END}`, 'i');
const LABEL = /(?:수량|개수|매수|Q'?TY)\s*[:：]?\s*$/i;
/** "김반장 외 2명" are three. */
const BESIDES_ONE = /[가-힣]\s+외\s*$/;
/** 3회 분납 says how it is paid. */
const INSTALMENTS = /^\s?(?:에|로|으로|에\s?걸쳐)?\s?(?:분납|분할|할부|나눠|나누)/;
/** "45,000 x 3" and "600x900 x 3": a factor of what was understood before. */
const FACTOR = [
  new RegExp(`${UNDERSTOOD}\\s*[*x×]\\s*$`, 'i'),
  new RegExp(`^\\s*[*x×@]\\s*${UNDERSTOOD}`, 'i'),
];

const codesSizesAndAmounts = (text: string): Span[] => {
  const seen = codesAndSizes(text);
  return [...seen, ...findAmounts(text, seen)];
};

export const findQuantities = findBeside((typed, seen): Quantity[] => {
  const visible = withoutSpans(withKnownUnits(withPlainSigns(typed)), seen);
  const counted = findNumerals(visible).flatMap(({ start, end, value, isSpelled }): Quantity[] => {
    const unit = UNIT_AFTER.exec(visible.slice(end));
    const label = LABEL.exec(visible.slice(0, start));
    const isFactor = FACTOR[0]!.test(visible.slice(0, start)) || FACTOR[1]!.test(visible.slice(end));
    if (!(value > 0) || !(unit || label || isFactor)) return [];
    if (unit && INSTALMENTS.test(visible.slice(end + unit[0].length))) return [];
    // 천장 is a ceiling, and 이장 a village head. 백개 and 천매 are nothing else.
    if (isSpelled && end - start < 2 && !/^[백천]\s?[개매]/.test(visible.slice(start))) return [];
    const measure = measureOf(unit?.[1] ?? '');
    const isBesidesOne = measure === '명' && BESIDES_ONE.test(visible.slice(0, start));
    return [
      {
        kind: 'quantity',
        start: label?.index ?? start,
        end: end + (unit?.[0].length ?? 0),
        value: isBesidesOne ? value + 1 : value,
        unit: unit?.[1] ?? '',
        measure,
      },
    ];
  });
  const spelled = findForms<Quantity, { pattern: RegExp }>(visible, [{ pattern: NATIVE_COUNT }], (match) => {
    const [, number = '', unit = ''] = match;
    // Minutes are counted otherwise: 두 분 are people, and 이분 is a time.
    const counted = unit === '분' ? '명' : unit;
    return { kind: 'quantity', value: readNumeral(number), unit: counted, measure: measureOf(counted) };
  });
  const several = findForms<Quantity, { pattern: RegExp }>(visible, [{ pattern: SEVERAL }], (match) => {
    const unit = IS_WORKER.test(visible.slice(0, match.index)) ? '명' : '개';
    return { kind: 'quantity', value: FROM_TWO.indexOf(match[1]!) + 2, unit, measure: unit };
    // 다섯 개 has a counter of its own.
  }).filter(({ start }) => !spelled.some((one) => one.start === start));
  return [...counted, ...spelled, ...several].sort((a, b) => a.start - b.start);
}, codesSizesAndAmounts);
