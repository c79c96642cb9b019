/** Sums of money, and what they are the price of. */
import { findBeside } from '../read-once';
import { codesAndSizes } from '../sizes';
import { findForms, type Span, withoutOverlaps } from '../span';
import { oneOf, PARTICLE_END, WORD_END, withoutSpans, withPlainSigns } from '../text';
import { COUNTER, type Measure, measureOf, UNIT, withKnownUnits } from '../units';
import { wordsFor } from '../vocabulary';
import { findNumerals, type Numeral } from './numerals';

/** What the words beside a sum say that it is. */
type AmountRole =
  | 'total'
  | 'supply'
  | 'vat'
  /** Money that comes before the job is done. */
  | 'deposit'
  /** What is still to be paid. */
  | 'balance'
  | 'discount'
  /** A budget or a limit: nobody has agreed on it. */
  | 'limit'
  | 'cost'
  /** A part of the price that was named before it: the 30만원 of "60만원 크레인비 30만원 포함". */
  | 'included';

export interface Amount extends Span<'amount'> {
  /** Whole won; less than 0 with a minus sign. */
  value: number;
  /** The measure it is the price of: '개' for one piece, 'm', '㎡', '평' … Without one it is a sum. */
  per?: Measure;
  role?: AmountRole;
  /** A figure that nothing marks as money: no unit, no 원, no ₩ and no thousands separator. */
  isBare: boolean;
}

export const DEPOSIT = wordsFor('deposit');
const STILL_OPEN = wordsFor('rest', 'owed', 'credit');
const DISCOUNT = wordsFor('discount');

const ROLES: [AmountRole, string][] = [
  [
    'total',
    '총액 총 합계 총합계 총계 합 도합 전체 합쳐서 다해서 해서 다합쳐 합계금액 총금액 토탈 TOTAL 일금 =',
  ],
  ['supply', '공급가액 공급가 공급가격'],
  ['vat', '부가세 부가가치세 세액 VAT'],
  ['deposit', `${wordsFor('deposit', 'advanceIn', 'advanceOut')} 받은\\s?돈 받은\\s?금액 입금액`],
  ['balance', `${STILL_OPEN} ${wordsFor('unpaid')} 이월 나머지 남은(?:\\s?(?:돈|금액))?`],
  ['discount', DISCOUNT],
  ['limit', '예산 한도 최대 최소'],
  ['cost', `원가 매입가 마진 ${wordsFor('outsourced')}`],
];
const SUM_LABEL =
  /^(?:합계|소계|총(?:계|액|합계|금액|공사비|견적)|도급액|공급[가대]|세액|부가(?:가치)?세|V\.?A\.?T|TAX(?![a-z])|TOTAL)|(?:합|소|총)계$|금액$|TOTAL$/i;
/** "철거공사 계", but not "온도계". */
const ENDS_IN_SUM = /(?:^|[\s[(.-])계[^가-힣a-z\d]*$/i;

/** Whether a row's name says that its figure is the sum of the others: "[ 합 계 ]", "간판공사 소계", "VAT 10%". */
export const isSumLabel = (name: string) =>
  ENDS_IN_SUM.test(name) ||
  SUM_LABEL.test(name.replace(/\s/g, '').replace(/^[^가-힣a-z\d]+|[^가-힣a-z\d]+$/gi, ''));

const CALLED = ROLES.map(([role, words]) => `(?<${role}>${oneOf(words)})`).join('|');
const LABEL = new RegExp(
  String.raw`(?:(?<![가-힣A-Za-z])|(?<=\d[백천만]?원?))(?:${CALLED})(?:은|는|이|가|으로)?\s*(?:\([^()]*\)\s*|\d{1,2}\s?%(?:\s+|\s?\())?[:：]?\s*$`,
  'i',
);
/** What the words before a sum call it, and where they begin. */
function labelBefore(text: string): { role: AmountRole; start: number } | undefined {
  const { index: start = 0, groups = {} } = LABEL.exec(text) ?? {};
  const role = ROLES.find(([name]) => groups[name])?.[0];
  return role && { role, start };
}

/** 150만원 선금 50만원, 백오십만원 선금 오십만원: the label belongs to the sum behind it. */
const NEXT_SUM = String.raw`\s*(?:[-₩\d]|[일이삼사오육칠팔구십백천]*[십백천만](?:원|만))`;
const ROLES_AFTER: [AmountRole, RegExp][] = [
  ['included', /^\s?포함(?![가-힣])/],
  ['limit', /^\s?(?:이상|이하|미만|초과|한도|이내|안쪽|안으로|선에서)/],
  ['discount', new RegExp(String.raw`^(?:[은는을를]\s|\s)?(?:${DISCOUNT}|빼|깎)(?!${NEXT_SUM})`, 'i')],
  ['deposit', new RegExp(String.raw`^\s?${DEPOSIT}(?!${NEXT_SUM}|\s*(?:없|안\s|못|미|아직|예정))`)],
  ['balance', new RegExp(String.raw`^\s?${STILL_OPEN}(?!${NEXT_SUM})`)],
];

/** In front of the price: 개당, 1장당, 헤베당, 각, 단가, @, "4개 x", "한 장에", "2 x". */
const PER_BEFORE = new RegExp(
  [
    String.raw`(?<![가-힣])(?:1\s?)?(${UNIT})\s?당\s*$`,
    String.raw`(?<![가-힣])(하루)(?:에|당)?\s*$`,
    String.raw`(?<![가-힣])(?:각각|각|단가|낱개|하나에|하나당)\s*[:：]?\s*$`,
    String.raw`(?<![가-힣\d])(?:한|1)\s?(${UNIT})에\s*$`,
    String.raw`\d\s?(${UNIT})\s*[*x×@]\s*$`,
    String.raw`(?<![\d,.])\d{1,4}\s*[*x×]\s*$`,
    String.raw`@\s*$`,
  ].join('|'),
  'i',
);
/** Behind it: 씩, 짜리, "/m2", "x 2개". */
const PER_AFTER = new RegExp(
  String.raw`^\s?(?:씩|짜리|\/\s?(${UNIT})(?![가-힣A-Za-z])|(?=[*x×]\s*\d{1,4}(?!\d|\s*[,.]\d)))`,
  'i',
);

/** 원 and 만원 as a hurried hand types them: 12만우너, 12마넌, 5천언, 3처넌. */
const SLIPS = [
  ['마[넌눤]', '만원'],
  ['처[넌눤]', '천원'],
  ['우너', ' 원'],
  [String.raw`(?<=[천만억]|\d{4}|,\d{3})[언운워]`, '원'],
].map(
  ([typed, meant]) =>
    [new RegExp(String.raw`(?<=\d[\d,.]*[십백천만억]*)${typed}${WORD_END}`, 'g'), meant!] as const,
);
/** 현수막 천 7만: what it is made of, where 공사비 천 50만원 is 1,050만원. */
const IS_CLOTH = /(?<=(?:현수막|배너|어닝|차양|커튼|깃발|광목)\s?)천(?=\s\d)/g;
/** With plain signs and the unit that was meant. The length stays. */
const withoutSlips = (text: string) =>
  SLIPS.reduce(
    (plain, [typed, meant]) => plain.replace(typed, meant),
    withKnownUnits(withPlainSigns(text)).replace(IS_CLOTH, ' '),
  );

const WON_AFTER = new RegExp(String.raw`^(?:원(?!권)(?:정(?![가-힣]))?|\s원(?:정|${WORD_END}))`);
const TAIL = new RegExp(
  String.raw`^(?:${PARTICLE_END}|\s?(?:정도|쯤|가량|내외|안팎)(?:${PARTICLE_END}|(?![가-힣])))`,
);
const COUNTED = new RegExp(String.raw`^\s?(?:${COUNTER}${WORD_END}|%)`, 'i');
/** What people write right behind a sum, without a space. */
const MONEY_VERBS = oneOf(
  `${wordsFor('receive', 'pay', 'cash')} 카드 ${wordsFor('came')} 받기 받을 받았 줌 청구 견적 예정 ${DEPOSIT} ${wordsFor('rest')} ${DISCOUNT} 이상 이하 미만 부가세 부별 부포 VAT 계산서 세금계산서`,
);
const STANDS_ALONE = new RegExp(String.raw`^(?:${WORD_END}|${MONEY_VERBS}|\s?[*x×/])`, 'i');
const IS_PAID = new RegExp(`^(?:(?!이만).만[\\s.!~]*$|.만\\s?${MONEY_VERBS})`);
/** Between two sums it makes a range, of which none is the price. */
const RANGE = /^\s?원?\s?[~∼〜-]\s?₩?$/;
const FROM = /^\s?원?에서\s?$/;
const TO = /^\s?원?\s?(?:까지|사이)/;

function isMoney({ value, unit, isGrouped, isSpelled }: Numeral, typed: string, after: string): boolean {
  const won = WON_AFTER.exec(after)?.[0];
  // 천원샵 and 만원의행복 are names.
  if (won) return !isSpelled || (unit > 1 && STANDS_ALONE.test(after.slice(won.length)));
  if (COUNTED.test(after) || !STANDS_ALONE.test(after) || !Number.isInteger(value)) return false;
  // "천" and the 이만 of "그럼 이만" are words; "오십만" and the 십만 of "관리비 십만 이체" are none.
  if (isSpelled) return unit >= 10_000 && (typed.length > 2 || IS_PAID.test(typed + after));
  return unit >= 1000 || isGrouped;
}

const TIMES_BEFORE = /(?<=[\d가-힣]\s?)x\s?$/i;

/** Neither things, a date nor the beginning of a word. */
const standsAlone = (after: string) =>
  !COUNTED.test(after) && !/^[-/.:]\d/.test(after) && STANDS_ALONE.test(after);

const isBareSum = (typed: string, before: string, after: string) =>
  /^[1-9]\d{3,9}$/.test(typed) &&
  !/^(?:19|20)\d\d$/.test(typed) &&
  !/(?:\d:|[-/.\w가-힣])$/.test(before.replace(TIMES_BEFORE, ' ')) &&
  standsAlone(after);

/** The sign, the number and its 원. */
interface Figure {
  start: number;
  end: number;
  isNegative: boolean;
  isSure: boolean;
}

function figureOf(text: string, visible: string, numeral: Numeral): Figure | undefined {
  let { start, end } = numeral;
  const typed = text.slice(start, end);
  const sign = /(?<![^\s(:])[-−△▲]?\s?₩?\s?$/.exec(visible.slice(0, start))?.[0] ?? '';
  const hasSign = sign.includes('₩');
  const isSure = hasSign || isMoney(numeral, typed, visible.slice(end));
  if (!isSure && !isBareSum(typed, visible.slice(0, start), visible.slice(end))) return undefined;
  if (sign.trim()) start -= sign.trimStart().length;
  end += WON_AFTER.exec(visible.slice(end))?.[0].length ?? 0;
  return { start, end, isNegative: /[-−△▲]/.test(sign), isSure };
}

function amountOf(text: string, visible: string, numeral: Numeral): Amount | undefined {
  const figure = figureOf(text, visible, numeral);
  if (!figure) return undefined;
  const { start, end, isNegative, isSure } = figure;
  const value = Math.round(numeral.value) * (isNegative ? -1 : 1);
  // What says that it's a price stands in plain sight, though it may belong to a quantity.
  const per = PER_BEFORE.exec(text.slice(0, start)) ?? PER_AFTER.exec(text.slice(end));
  // "개당 3500" can be nothing but money.
  const isBare = !isSure && !/당\s*$|단가/.test(per?.[0] ?? '');
  const amount: Amount = { kind: 'amount', start, end, value, isBare };
  if (per) {
    amount.per = measureOf(per.slice(1).find(Boolean) ?? '개');
    if (per.index === 0 && text.slice(end).startsWith(per[0])) amount.end += per[0].length;
    else if (!/^\d/.test(per[0]) || /^(?:1|한)\s?\D/.test(per[0])) amount.start = per.index;
  }
  const label = labelBefore(text.slice(0, amount.start));
  const role = label?.role ?? ROLES_AFTER.find(([, pattern]) => pattern.test(text.slice(amount.end)))?.[0];
  return {
    ...amount,
    start: label?.start ?? amount.start,
    ...(role && { role }),
    end: endOf(text, amount.end),
  };
}

/** "120만 계약금 30" leaves out the second 만. `most` is the largest sum that is written with one. */
function shortenedAmount(
  text: string,
  visible: string,
  { start, end, value }: Numeral,
  most: number,
): Amount | undefined {
  const isPlain = /^[1-9]\d{0,3}$/.test(text.slice(start, end)) && value * 10_000 <= most;
  const label = isPlain && standsAlone(visible.slice(end)) && labelBefore(text.slice(0, start));
  return label
    ? { kind: 'amount', ...label, end: endOf(text, end), value: value * 10_000, isBare: false }
    : undefined;
}

const endOf = (text: string, end: number) => end + (TAIL.exec(text.slice(end))?.[0].length ?? 0);

/** Whether a text names money for certain. */
export const hasSum = (text: string) =>
  /\d\s*[,십백천만억]|[원₩]/.test(withoutSlips(text)) && findAmounts(text).some(({ isBare }) => !isBare);

/** Beside these words, too, a number is money without its unit: "견적 120". */
const CALLED_MONEY = /(?<![가-힣])(?:견적가?|단가|금액)\s*[:：]?\s*$/;
const LEAST_UNNAMED = 10_000;

const SHARE = '\\d+(?:\\.\\d+)?\\s?(?:%|퍼센트|프로)';
const GAIN = '(?:마진|이윤|이익|수익|순익|원가)율?';
/** What the firm earns on a job tells its prices. */
const MARGIN = new RegExp(`${GAIN}\\s?[은는이가:]?\\s?${SHARE}|${SHARE}\\s?${GAIN}`, 'g');

/**
 * Where a text tells money, for whoever has to hide it. It finds more than `findAmounts`, which is asked for what can
 * be booked: ranges too, and in doubt a sum.
 */
export function findFigures(typed: string): Span[] {
  const text = withoutSlips(typed);
  const visible = withoutSpans(text, codesAndSizes(typed));
  const found: Span[] = [];
  for (const numeral of findNumerals(visible).toReversed()) {
    const next = found[0];
    const [before, after] = [visible.slice(0, numeral.start), visible.slice(numeral.end)];
    const figure = figureOf(text, visible, numeral);
    const isSum = figure && (figure.isSure || numeral.value >= LEAST_UNNAMED || PER_BEFORE.test(before));
    if (next && RANGE.test(visible.slice(numeral.end, next.start))) next.start = numeral.start;
    else if (isSum) found.unshift({ kind: 'figure', start: figure.start, end: figure.end });
    else if ((labelBefore(before) || CALLED_MONEY.test(before)) && standsAlone(after))
      found.unshift({ kind: 'figure', start: numeral.start, end: numeral.end });
  }
  return withoutOverlaps([...findForms(text, [{ pattern: MARGIN }], () => ({ kind: 'figure' })), ...found]);
}

export const findAmounts = findBeside((typed, seen): Amount[] => {
  const text = withoutSlips(typed);
  const visible = withoutSpans(text, seen);
  const numerals = findNumerals(visible);
  const inRange = numerals.map(({ end }, at) => {
    const next = numerals[at + 1];
    const between = visible.slice(end, next?.start);
    return !!next && (RANGE.test(between) || (FROM.test(between) && TO.test(visible.slice(next.end))));
  });
  const inTenThousands = numerals.filter(({ start, end }) => /\d\s?만$/.test(text.slice(start, end)));
  const most = Math.max(0, ...inTenThousands.map(({ value }) => value));
  return numerals.flatMap((numeral, at) =>
    inRange[at] || inRange[at - 1]
      ? []
      : (shortenedAmount(text, visible, numeral, most) ?? amountOf(text, visible, numeral) ?? []),
  );
}, codesAndSizes);
