/** Days, weeks, months and periods in what people write. */

import {
  addDays,
  addMonths,
  daysBetween,
  formatDateYMD,
  lastDayOf,
  monthOf,
  parseDay,
} from '../core/values/dates';
import { getKoreanHolidayName } from '../core/values/holidays';
import { lengthsIn } from './lengths';
import { type Looking, lookingAt, type Told } from './looking';
import { COUNT, NUMERAL, readNumeral } from './money/numerals';
import { findOnce } from './read-once';
import { findForms, form, isPeriod, type Span } from './span';
import { UNDERSTOOD, withoutSpans, withPlainSigns } from './text';
import { isAct, isProductOrSpecWord } from './trade-words';
import { isWordFor, wordsFor } from './vocabulary';

/** One day when both are the same. */
interface Days {
  from: string;
  to: string;
}

export interface DaySpan extends Span<'day'>, Days {
  /** A week or a month in which the day lies, and no period from one day to another. */
  isRough?: boolean;
  /** The day that may be meant as well: 28일 시공 완료 on the 26th, 토요일 on a Saturday. */
  otherDay?: string | undefined;
}

interface Sense {
  today: string;
  /** Without it, each day's own verb says so. */
  looking?: Looking | undefined;
}

interface Known extends Told {
  today: string;
}

type Groups = Record<string, string | undefined>;

interface Form {
  pattern: RegExp;
  read: (said: Groups, sense: Known) => (Days & Pick<DaySpan, 'isRough' | 'otherDay'>) | undefined;
}

const raw = String.raw;
const one = (day: string | undefined): Days | undefined => (day ? { from: day, to: day } : undefined);

/** Nothing for a day that the month doesn't have. */
function dayIn(month: string | undefined, day: number): string | undefined {
  const date = `${month}-${String(day).padStart(2, '0')}`;
  return month && day > 0 && date <= lastDayOf(month) ? date : undefined;
}

/** How many days back and ahead a day without a year may lie, before that of another year is meant. */
const REACH: Record<Looking, { back: number; ahead: number }> = {
  // In December a job on 5 January is one of next year, and in January one of 15 December is done. Both make up a year:
  // a sale of two months ago is found in January as in July.
  ahead: { back: 92, ahead: 273 },
  // In January a sale of 30 December is one of last year. In December money on 31 January is still to come, but a sale of
  // March has long been made.
  back: { back: 320, ahead: 92 },
  around: { back: 270, ahead: 300 },
  nearest: { back: 182, ahead: 182 },
  // In September the wages of January are this year's.
  month: { back: 270, ahead: 182 },
};

function yearOf(month: number, day: number, { today, looking }: Known): number {
  const year = Number(today.slice(0, 4));
  const away = daysBetween(today, formatDateYMD(new Date(year, month - 1, day)));
  if (away < -REACH[looking].back) return year + 1;
  return away > REACH[looking].ahead ? year - 1 : year;
}

// ---- words that say which year, month and week

const YEARS: Record<string, number> = {
  재작년: -2, 작년: -1, 지난해: -1, 올해: 0, '올 한 해': 0, '올 한해': 0, 금년: 0, 내년: 1,
}; // biome-ignore format: a list of words
/** 지난달, 이번 주, 다음 분기: how many of them away */
const TURNS: [words: string, shift: number][] = [
  [raw`지지난\s?|저저번\s?`, -2],
  [raw`지난\s?|저번\s?|전(?=월)`, -1],
  [raw`이번\s?|이(?=달)|금(?=[월주])|당(?=월)`, 0],
  [raw`다다음\s?|[다담]담\s?`, 2],
  [raw`다음\s?|담\s?|내(?=[달주])|익(?=월)|차(?=주)`, 1],
];
const anyOf = (table: readonly (readonly [string, unknown])[]) => table.map(([words]) => words).join('|');
const meaningOf = <Value>(table: readonly (readonly [string, Value])[], said = '') =>
  table.find(([words]) => new RegExp(`^(?:${words})$`).test(said))?.[1];

/** The letter behind it tells 이달 from 이주. */
const shiftOf = (turn = '') =>
  TURNS.find(([words]) =>
    ['달', '월', '주'].some((unit) => new RegExp(`^(?:${words})${unit}$`).test(turn + unit)),
  )?.[1];

const YEAR = raw`(?:(?<year>(?:20)?\d\d|이천${NUMERAL}*)\s?년|(?<yearWord>${Object.keys(YEARS).join('|')}))\s?`;
const MONTH = raw`(?<month>\d{1,2}|십?[일이]|[삼사오유육칠팔구시])\s?월`;
const TURN = `(?<turn>${anyOf(TURNS)})`;
const NEAR_MONTH = `${TURN}[달월]`;
/** 다음 달, 3월, 내년 3월 */
const ANY_MONTH = raw`(?:${NEAR_MONTH}|(?:${YEAR})?(?<month>\d{1,2})\s?월(?:달)?)`;
/** 22일에 한 도배: when it was done. */
const WAS_DONE = raw`(?:(?<=에)\s한(?=\s(?:${UNDERSTOOD}|(?!시간|군데|가지)[가-힣]{2})))?`;
const ROLE = raw`(?:\s?전(?=에|까지|$)|\s?(?:중|안)(?=에|으로))?(?:날|일자|자|거|꺼|것)?(?:에는|엔|에도|에만|에서|에|으로|로|까지요?|부터|은|는|이(?:요|야|네요?|에요|래요?|라[가-힣]+|었[가-힣]+|고)?|하고(?!\s나)|이?랑|[와과]|입니다|임|인데|였[가-힣]+|래요?|예요|가|도|만|의|쯤|경)?${WAS_DONE}`;
/** Of 24~26일, the first day has no 일. */
const DAY_END = raw`(?:\s?일(?!간|\s?동안|짜리|치)|(?=\s?[~-]\s?\d{1,2}일(?!간)${ROLE}(?![가-힣])))`;
const DAY = raw`(?<day>\d{1,2}|${NUMERAL}{1,4})${DAY_END}`;
const WEEKDAYS = '일월화수목금토';
const WEEKDAY = raw`(?<weekday>[${WEEKDAYS}])(?:요일|욜)`;
/** What follows a word that may begin a longer one. */
const SOON = '(?=$|[^가-힣]|에|으?로|까지|부터|쯤|경)';
/** No letter of a longer word stands before it. */
const START = raw`(?<![가-힣\d])`;

const yearNamed = ({ year, yearWord }: Groups, today: string): number | undefined => {
  if (yearWord) return Number(today.slice(0, 4)) + YEARS[yearWord]!;
  const number = readNumeral(year ?? '');
  return number && number < 100 ? 2000 + number : number || undefined;
};

/** The `YYYY-MM` that was said in the manner of ANY_MONTH; without any, that of today. */
function monthNamed(said: Groups, sense: Known, day = 28): string | undefined {
  if (!said['month']) return addMonths(monthOf(sense.today), shiftOf(said['turn']) ?? 0);
  const month = readNumeral(said['month']);
  if (month < 1 || month > 12) return undefined;
  const year = yearNamed(said, sense.today) ?? yearOf(month, day, sense);
  return `${year}-${String(month).padStart(2, '0')}`;
}

function monthAndDay(said: Groups, sense: Known): Days | undefined {
  const day = readNumeral(said['day'] ?? '');
  return one(dayIn(monthNamed(said, sense, day), day));
}

const sundayOf = (day: string) => addDays(day, -parseDay(day).getDay());
/** A week begins on Sunday, as in the calendar. */
const weekOf = (day: string): Days => ({ from: sundayOf(day), to: addDays(sundayOf(day), 6) });
const wholeMonths = (first: string, count: number): Days => ({
  from: `${first}-01`,
  to: lastDayOf(addMonths(first, count - 1)),
});

// ---- the readers of the forms

/** How much it counts that one day is nearer, beside what the words say. */
const NEARNESS = 1.5;
/** The logarithm of the odds from which the other day is no longer offered. */
const SURE = 3;
/** Of the same day behind and ahead the one that is meant. The other one may be where nothing tells it for sure. */
function oneOfTwo(
  behind: string,
  ahead: string,
  {
    today,
    looking,
    isSure,
    odds = looking === 'ahead' ? Infinity : looking === 'back' ? -Infinity : 0,
  }: Known,
): Days & Pick<DaySpan, 'otherDay'> {
  const nearer = Math.log((daysBetween(behind, today) + 1) / (daysBetween(today, ahead) + 1));
  const isAhead = odds + NEARNESS * nearer >= 0;
  const [from, otherDay] = isAhead ? [ahead, behind] : [behind, ahead];
  // Of 28일 시공 완료, the 28th that is to come may be nearer.
  const isOpen = Math.abs(odds + NEARNESS * nearer) < SURE || (odds === -Infinity && nearer > 0);
  const mayBeOther = !isSure && isOpen && from !== otherDay;
  return { ...one(from)!, ...(mayBeOther && { otherDay }) };
}

/** Whoever asks for 화요일 or 30일 means the next one. */
const asPlan = (sense: Known): Known => (sense.looking === 'around' ? { ...sense, looking: 'ahead' } : sense);

function dayAlone({ day = '' }: Groups, sense: Known) {
  const [month, number] = [monthOf(sense.today), readNumeral(day)];
  const inMonth = dayIn(month, number);
  const isJustOver = sense.looking === 'around' && inMonth && inMonth >= addDays(sense.today, -15);
  if (inMonth && (isJustOver || sense.looking === 'month')) return one(inMonth);
  const days = [-2, -1, 0, 1, 2].flatMap((away) => dayIn(addMonths(month, away), number) ?? []);
  const behind = days.findLast((date) => date <= sense.today);
  const ahead = days.find((date) => date >= sense.today);
  return behind && ahead ? oneOfTwo(behind, ahead, asPlan(sense)) : undefined;
}

function weekdayNear({ weekday = '', turn, near: side }: Groups, sense: Known) {
  const { today, looking } = sense;
  const letter = WEEKDAYS.indexOf(weekday);
  const shift = shiftOf(turn);
  // Who plans "이번 주 일요일" on a Wednesday means the one that ends the week, and not the one behind him.
  const isEnd = looking === 'ahead' && letter === 0 && today !== sundayOf(today);
  if (shift !== undefined) return one(addDays(sundayOf(today), (shift + Number(isEnd)) * 7 + letter));
  const away = (letter - parseDay(today).getDay() + 7) % 7;
  if (side === '지난' || side === '저번') return one(addDays(today, away - 7));
  if (side === '이번') return one(addDays(today, away));
  if (away) return oneOfTwo(addDays(today, away - 7), addDays(today, away), asPlan(sense));
  // Who says on a Wednesday what is done on "수요일" may as well have called it 오늘.
  const otherDay = looking === 'ahead' ? addDays(today, 7) : looking === 'back' && addDays(today, -7);
  return { ...one(today)!, ...(otherDay && { otherDay }) };
}

const PARTS_OF_MONTH: Record<string, [first: number, last: number]> = {
  초: [1, 10],
  중: [11, 20],
  하: [21, 31],
  말: [31, 31],
  첫: [1, 1],
  마: [31, 31],
};

/** 3월, 다음 달 중순, 월말 */
function partOfMonth(said: Groups, sense: Known): Days | undefined {
  const month = monthNamed(said, sense);
  if (!month) return undefined;
  const [first, last] = PARTS_OF_MONTH[said['part']?.replace(/^월/, '')[0] ?? ''] ?? [1, 31];
  const to = dayIn(month, last) ?? lastDayOf(month);
  // On the 20th, money that comes 월초에 comes next month.
  const isPast = to < sense.today && !said['month'] && !said['turn'] && sense.looking === 'ahead';
  return isPast ? partOfMonth({ ...said, turn: '다음' }, sense) : { from: dayIn(month, first) ?? to, to };
}

const NTH = ['첫째?', '둘째', '셋째', '넷째', '다섯째', '마지막'];

/** 3월 마지막 월요일, 다음 달 첫째 주, 셋째 주 금요일 */
function nthWeek(said: Groups, sense: Known): Days | undefined {
  const month = monthNamed(said, sense);
  const nth = NTH.findIndex((word) => new RegExp(`^${word}$`).test(said['nth'] ?? ''));
  if (!month) return undefined;
  const [first, last] = [`${month}-01`, lastDayOf(month)];
  const isLast = nth === NTH.length - 1;
  if (!said['weekday']) return weekOf(isLast ? last : addDays(first, nth * 7));
  const letter = WEEKDAYS.indexOf(said['weekday']);
  const day = isLast
    ? addDays(last, -((parseDay(last).getDay() - letter + 7) % 7))
    : addDays(first, ((letter - parseDay(first).getDay() + 7) % 7) + nth * 7);
  if (monthOf(day) !== month) return undefined;
  // On the 20th, "셋째 주 화요일" is one of next month.
  const isPast = day < sense.today && !said['month'] && !said['turn'] && sense.looking === 'ahead';
  return isPast ? nthWeek({ ...said, turn: '다음' }, sense) : one(day);
}

const DAY_COUNTS: Record<string, number> = {
  하루: 1, 이틀: 2, 사흘: 3, 나흘: 4, 닷새: 5, 엿새: 6, 열흘: 10, 보름: 15,
}; // biome-ignore format: a list of words
/** 3일, 이틀, 일주일, 2주, 한 달 */
const LENGTH = raw`(?:(?<word>${Object.keys(DAY_COUNTS).join('|')})|(?<count>\d{1,3}|${COUNT}|[일이삼](?=\s?(?:주|개월|년)))\s?(?<unit>일|주일?|달|개월|년))`;

/** The day that lies so far from another. */
function dayAway(from: string, { word, count = '', unit = '' }: Groups, sign: 1 | -1): string {
  const number = sign * (word ? DAY_COUNTS[word]! : readNumeral(count));
  if (word || unit === '일') return addDays(from, number);
  if (unit.startsWith('주')) return addDays(from, number * 7);
  const month = addMonths(monthOf(from), unit === '년' ? number * 12 : number);
  // A shorter month may not have the day.
  return [`${month}-${from.slice(8)}`, lastDayOf(month)].toSorted()[0]!;
}

const HOLIDAYS: [words: string, name: string][] = [
  ['신정', '신정'],
  [raw`설날|구정|설(?=$|\s|까지|연휴)`, '설날'],
  [raw`삼일절|3\.1절`, '삼일절'],
  ['어린이날', '어린이날'],
  ['부처님\\s?오신\\s?날|석가탄신일|초파일', '부처님오신날|석탄일'],
  ['현충일', '현충일'],
  ['제헌절', '제헌절'],
  ['광복절', '광복절'],
  ['추석|한가위', '추석'],
  ['개천절', '개천절'],
  ['한글날', '한글날'],
  ['성탄절|크리스마스', '성탄절'],
];

/** 설날, 추석 연휴: also in years whose lunar days aren't known yet. */
export const isHolidayName = (word: string): boolean =>
  new RegExp(`^(?:${anyOf(HOLIDAYS)})(?:\\s?연휴)?$`).test(word);

const isBoughtFor = isWordFor('wage', 'regular', 'thing');
/** 추석 인사 문자 돌리기: done before it, where 추석 벌초 가기 is done then. */
const IS_ERRAND = /[가-힣](?<![가오쉬])기[\s.!~]*$/;
/** 추석 현수막, 크리스마스 세일 배너, 설 상여: it belongs to the goods, unless somebody stands between them: 한글날 하늘카페 간판. */
function namesGoods(behind: string): boolean {
  if (IS_ERRAND.test(behind)) return true;
  const words = behind.trimStart().split(/\s+/, 3);
  const goods = words.findIndex(
    (word) => isBoughtFor(word) || (isProductOrSpecWord(word) && !isAct(word) && /^[가-힣A-Z]/.test(word)),
  );
  return (
    goods >= 0 && !words.slice(0, goods).some((word) => ENDS_AS_FIRM.test(word) || word.includes(UNDERSTOOD))
  );
}
const ENDS_AS_FIRM = new RegExp(`${wordsFor('firm', 'branch')}(?:에|에서)?$`);

/** 광복절, 추석 연휴 */
function holiday({ holiday: said, all }: Groups, sense: Known): Days | undefined {
  const name = new RegExp(`(?:^|·)(?:${meaningOf(HOLIDAYS, said)})${all ? '' : '(?!연휴)'}`);
  const isMeant = (day: string) => name.test(getKoreanHolidayName(day) ?? '');
  // The nearest one in the wanted direction. What is just past or about to come may be meant as well.
  const [back, ahead] =
    sense.looking === 'ahead' ? [30, 400] : sense.looking === 'back' ? [400, 30] : [90, 300];
  const days = Array.from({ length: back + ahead }, (_, at) => addDays(sense.today, at - back)).filter(
    isMeant,
  );
  const from = sense.looking === 'back' ? days.findLast((day) => !days.includes(addDays(day, -1))) : days[0];
  if (!from) return undefined;
  let to = from;
  while (days.includes(addDays(to, 1))) to = addDays(to, 1);
  return { from, to };
}

const RELATIVE: [words: string, shift: number][] = [
  ['그끄저께', -3],
  ['(?:엊)?그저께|(?:엊)?그제|어제아래', -2],
  ['어제|어저께|어젯', -1],
  ['오늘|금일', 0],
  [raw`(?:내일|낼)\s?모[레래]|모레`, 2],
  // 낼 돈 is what is to be paid.
  [raw`내일|명일|익일|낼(?!\s?(?:돈|거|것|게|수))`, 1],
  ['그글피', 4],
  ['글피', 3],
];

const FORMS: readonly Form[] = [
  // 2025-3-20, 2025. 3. 20., 25.3.20, 2025/03/20
  form(
    raw`(?<![\d.,/-])'?(?<year>20\d\d|2\d(?!-\d-))\s?(?<sign>[-./])\s?(?<month>\d{1,2})\s?\k<sign>\s?(?<day>\d{1,2})(?![\d/-]|[.,]\d)\.?`,
    monthAndDay,
  ),
  // 20250320
  form(
    raw`(?<![\d.,-])(?<year>20\d\d)(?<month>0[1-9]|1[0-2])(?<day>0[1-9]|[12]\d|3[01])(?!\d|[,.-]\d|\s?원)`,
    monthAndDay,
  ),
  // 3월 20일, 2025년 3월 20일, 작년 12월 24일, 이천이십오년 삼월 삼일, 지난달 28일
  form(raw`${START}(?:${NEAR_MONTH}|(?:${YEAR})?${MONTH})\s?${DAY}`, monthAndDay),
  // 12/29~31: from one day to another of its month
  form(
    raw`(?<=^|[\s(])(?<month>\d{1,2})/(?<day>\d{1,2})\s?[~-]\s?(?<last>\d{1,2})(?:일(?!간))?(?=$|[\s)(,]|에|까지)`,
    (said, sense) => {
      const [first, last] = [said, { ...said, day: said['last'] }].map((day) => monthAndDay(day, sense));
      return first && last && first.from < last.to
        ? { from: first.from, to: last.to, isRough: false }
        : undefined;
    },
  ),
  // 3/15, 작년 12/24, (3/15), 12/24일. Elsewhere 3/4 may be a size or a page.
  form(
    raw`(?<=^|[\s(~]|[가-힣]\()(?:${YEAR})?(?<month>\d{1,2})/(?<day>\d{1,2})(?:일(?!간))?(?=$|[\s)(~,]|[자날에로은는]|부터|까지|[${WEEKDAYS}](?:\s|$))(?!\s?인치)`,
    monthAndDay,
  ),
  // 12.30 at the beginning, or before a weekday or a time. Anywhere else it may be a size.
  form(
    raw`(?:(?<=^\s*)|(?<=\s))(?<month>\d{1,2})[.-](?<day>\d{1,2})(?:(?=\([${WEEKDAYS}])|일(?!간)|(?<=^\s*\d+[.-]\d+)(?=\s|$)|(?=\s+(?:오전\s?|오후\s?)?\d{1,2}[시:]))`,
    monthAndDay,
  ),
  // 말일, 이번 달 말일, 2월 말, 3월 초, 다음 달 중순, 하순
  form(raw`${START}(?:(?:${ANY_MONTH})\s?)?(?<part>말일|월[말초])`, partOfMonth),
  // 연말까지, 내년 말에, but not 연말 행사
  form(raw`${START}(?:${YEAR}연?|연)말(?=에|까지|쯤|\s안|$)`, (said, { today }) =>
    one(`${yearNamed(said, today) ?? today.slice(0, 4)}-12-31`),
  ),
  form(raw`${START}(?:${ANY_MONTH})\s?(?<part>초순?|중순|하순|말)${SOON}`, partOfMonth),
  // 4월 마지막날, 다음 달 첫날. Without its month, it is one of the work.
  form(raw`${START}(?:${ANY_MONTH})의?\s?(?<part>(?:첫|마지막)\s?날)`, partOfMonth),
  // 3월 마지막 월요일, 다음 달 첫째 주, 셋째 주 금요일
  form(raw`${START}(?:(?:${ANY_MONTH})\s?)?(?<nth>${NTH.join('|')})\s?(?:(?:주\s?)?${WEEKDAY}|주)`, nthWeek),
  // 3일 뒤, 2주 전, 이틀 후, 한 달 뒤, 2주 뒤 목요일, 열흘 안에
  form(
    raw`${START}${LENGTH}\s?(?<away>뒤|후|전|(?:안|이?내)(?=에|으?로))(?:\s?${WEEKDAY}|(?=$|[^가-힣]|에|으?로|부터|까지|쯤|날))`,
    ({ weekday, ...said }, { today, looking }) => {
      const isBefore = said['away'] === '전';
      // A job "10일 전에" is to be done before the 10th.
      if (isBefore && looking === 'ahead' && said['unit'] === '일') return undefined;
      const day = dayAway(today, said, isBefore ? -1 : 1);
      return one(weekday ? addDays(sundayOf(day), WEEKDAYS.indexOf(weekday)) : day);
    },
  ),
  // 오늘, 낼, 내일모래, 그저께
  form(raw`${START}(?<relative>${anyOf(RELATIVE)})`, ({ relative }, { today }) =>
    one(addDays(today, meaningOf(RELATIVE, relative)!)),
  ),
  // 다음 주 월요일, 담주 화, 지난 토요일, 돌아오는 금요일, 월요일
  form(raw`${START}(?:${TURN}주\s?|(?<near>이번|지난|저번|다음|돌아오는|오는)\s)?${WEEKDAY}`, weekdayNear),
  form(
    // 이번 주 일 몇 건 남았어: work, and no Sunday.
    raw`${START}${TURN}주(?!\s일(?:$|\s(?!\d|오전|오후|아침|점심|저녁)))\s?(?<weekday>[${WEEKDAYS}])(?=$|[^가-힣]|에|까지|부터)`,
    weekdayNear,
  ),
  // 금 오후 2시, 토 10시; 일 오전 may be work, and 1/13 수 오전 one day.
  form(
    raw`${START}(?<!\d일?\s?\(?)(?<weekday>[월화수목금토])(?=\s(?:(?:오전|오후|아침|점심|저녁|밤|새벽)(?![가-힣])|\d{1,2}시(?!간)))`,
    weekdayNear,
  ),
  // 다음주 수목, 이번 주 목,금,토: one day after the other
  form(
    raw`${START}${TURN}주\s?(?<listed>[${WEEKDAYS}](?:[\s,/·]{0,2}[${WEEKDAYS}]){1,6})(?=$|[^가-힣]|에|동안)`,
    (said, sense) => {
      const weekdays = said['listed']!.replace(/[^가-힣]/g, '');
      if (!'월화수목금토일'.includes(weekdays)) return undefined;
      const days = Array.from(weekdays, (weekday) => weekdayNear({ ...said, weekday }, sense)!);
      return { from: days[0]!.from, to: days.at(-1)!.to, isRough: false };
    },
  ),
  // 금 3시, 토 오전 11시
  form(
    raw`(?<=^|\s)(?<weekday>[${WEEKDAYS}])(?=\s+(?:(?:오전|오후|새벽|아침|점심|저녁|낮|밤)\s?)?\d{1,2}(?:시(?!간)|:\d\d))`,
    weekdayNear,
  ),
  // 이번 주말, 주말
  form(raw`${START}(?:${TURN}(?:주\s?)?)?주말`, ({ turn }, { today, looking }) => {
    const shift = shiftOf(turn) ?? (looking === 'back' ? -1 : 0);
    const saturday = addDays(sundayOf(today), 6 + 7 * shift);
    return { from: saturday, to: addDays(saturday, 1) };
  }),
  // 다음 주, 금주
  form(raw`${START}${TURN}주(?!\s?말)`, ({ turn }, { today }) => weekOf(addDays(today, shiftOf(turn)! * 7))),
  // 3월, 지난달, 작년 12월, 지난 3월. 11월분 names what is paid for, and 2월 30일 no day.
  form(raw`${START}(?:(?<near>지난|저번)\s?(?=\d))?(?:${ANY_MONTH})(?!분|\s?\d{1,2}\s?일)`, (said, sense) => {
    const days = partOfMonth(said, sense);
    // In January, the sales of March are last year's.
    const isOver = said['near'] !== undefined || sense.looking === 'back';
    const isNamed = !said['month'] || yearNamed(said, sense.today) !== undefined;
    return !isNamed && isOver && days && days.from > sense.today
      ? wholeMonths(addMonths(monthOf(days.from), -12), 1)
      : days;
  }),
  // 1분기, 작년 하반기, 지난 분기
  form(
    raw`${START}(?:${YEAR}|${TURN})?(?:(?<nth>[1-4상하])\s?)?(?<part>분기|반기)`,
    (said, { today, looking }) => {
      const length = said['part'] === '분기' ? 3 : 6;
      const now = Math.floor((Number(today.slice(5, 7)) - 1) / length);
      const nth = said['nth'] && '1234상하'.indexOf(said['nth']) % 4;
      const year = yearNamed(said, today);
      // The sales of 4분기 are last year's until October.
      const isAhead = year === undefined && looking === 'back' && Number(nth) > now;
      const first = `${(year ?? Number(today.slice(0, 4))) - Number(isAhead)}-01`;
      const at = nth === undefined ? now + (shiftOf(said['turn']) ?? 0) : Number(nth);
      return wholeMonths(addMonths(first, at * length), length);
    },
  ),
  // 최근 3개월, 지난 석 달: with the present one. Of work to come, it says how long something lasts.
  form(
    raw`${START}(?:최근|지난)\s?(?<count>\d{1,2}|${COUNT}|석)\s?(?:개월|달)(?:간|\s?동안)?`,
    ({ count = '' }, { today, looking }) => {
      const length = count === '석' ? 3 : readNumeral(count);
      return looking === 'back' ? wholeMonths(addMonths(monthOf(today), 1 - length), length) : undefined;
    },
  ),
  // 올해, 2024년
  form(raw`${START}${YEAR}(?=$|[^가-힣]|[에의은는도])`, (said, { today }) =>
    wholeMonths(`${yearNamed(said, today)}-01`, 12),
  ),
  // 설 전 금요일, 추석 지나고 월요일
  form(
    raw`${START}(?<holiday>${anyOf(HOLIDAYS)})(?:\s?(?<all>연휴))?\s?(?:(?<before>전)|지나고|끝나고|쇠고|다음|뒤|후)\s?(?:주\s)?${WEEKDAY}`,
    (said, sense) => {
      const days = holiday(said, sense);
      const away = (day: string) => (WEEKDAYS.indexOf(said['weekday']!) - parseDay(day).getDay() + 7) % 7;
      if (!days) return undefined;
      const next = addDays(days.to, 1);
      const last = addDays(days.from, -7);
      return one(said['before'] ? addDays(last, away(last)) : addDays(next, away(next)));
    },
  ),
  // 광복절, 추석 연휴
  form(raw`${START}(?<holiday>${anyOf(HOLIDAYS)})(?:\s?(?<all>연휴))?`, holiday),
  // 24 수: only where that day is a Wednesday
  form(raw`(?<=^\s*)(?<day>\d{1,2})\s(?<weekday>[${WEEKDAYS}])(?=\s)`, (said, sense) => {
    const day = dayAlone(said, sense);
    return day && parseDay(day.from).getDay() === WEEKDAYS.indexOf(said['weekday']!) ? day : undefined;
  }),
  // 24일, 십오일
  form(
    raw`${START}(?<![/.,]|월\s?|[x×*]\s?)(?<day>\d{1,2}|${NUMERAL}{2,4})${DAY_END}(?!\s?[뒤후](?:$|[^가-힣]))`,
    dayAlone,
  ),
];

/** The letter of its own weekday behind a day: 1/13 수. Any other letter is a word: 1/13 금 스카시. */
const WEEKDAY_BEHIND = new RegExp(raw`^\s?([${WEEKDAYS}])(?=\s|$)`);
/** What is said of a day besides: (월), 월요일, 날, 자, 에, 까지. Other letters make the word the beginning of a name. */
const SAME_WEEKDAY = raw`(?:\s?\((?:[${WEEKDAYS}])(?:요일)?\)|\s?[${WEEKDAYS}]요일)?`;
const AFTER = new RegExp(
  raw`^${SAME_WEEKDAY}(?:${ROLE}(?=$|[^가-힣])|(?=일정|스케줄|오전|오후|아침|점심|저녁|밤|새벽|납품|${wordsFor('appointment')}|[한두세네]시|까지|부터|말고|아니[고라]))`,
);
/** 이번 주 안에, 올해 안으로, 다음 달까지 */
const BY_ITS_END = /(?:안에|안으로|(?<!전)까지)$/;
/** The last day of what is to be done within a week, a month or a year. Of a week that is Friday. */
function lastDayIn({ from, to }: Days, today: string): Days | undefined {
  if (to < today) return undefined;
  const friday = addDays(to, -1);
  return one(addDays(from, 6) === to && friday >= today ? friday : to);
}
const SIDE = new RegExp(raw`^\s?(?:(?<before>전날|이브)|(?<after>다음\s?날|이튿날))`);

/** 추석 휴무 24~26일, 설 전에 줘야 돼 5일로: beside a day, a holiday says what it is about. 설 연휴 3일 is how long. */
const IS_OCCASION = /^(?:\s?전에?)?(?=\s(?![~-])|$)/;

const BEHIND_WORK = new RegExp(`${wordsFor('act', 'appointment')}\\s$`);
const IN_ROLE = new RegExp(`^${ROLE}(?![가-힣])`);
/** What each day's own verb says of it. That of one day isn't to be found in another. */
function lookingIn(text: string): (day: Omit<Span, 'kind'>) => ReturnType<typeof lookingAt> {
  const days = findForms<Span, Form>(text, FORMS, () => ({ kind: 'day' }));
  const words = withoutSpans(text, days);
  return ({ start, end }) => {
    const [joined = ''] = IN_ROLE.exec(words.slice(end)) ?? [];
    return lookingAt(words, { start, end: end + joined.length }, text);
  };
}

function findSingle(said: string, { today, looking }: Sense): DaySpan[] {
  const text = withoutSpans(said, lengthsIn(said));
  const toldOf = looking ? () => ({ looking }) : lookingIn(text);
  const found = findForms<DaySpan & { isHoliday: boolean; looking: Looking }, Form>(
    text,
    FORMS,
    ({ 0: said, index: start, groups = {} }, { read }) => {
      // 설치 하루 전 연락: before that day, and not before today.
      if (groups['away'] === '전' && BEHIND_WORK.test(text.slice(0, start))) return undefined;
      const told = toldOf({ start, end: start + said.length });
      const days = read(groups, { today, ...told });
      return (
        days && {
          looking: told.looking,
          kind: 'day',
          isHoliday: groups['holiday'] !== undefined && !groups['weekday'],
          ...(days.from !== days.to && { isRough: true }),
          ...days,
        }
      );
    },
  );
  const days = found.flatMap(({ isHoliday, looking, ...span }) => {
    const side = SIDE.exec(text.slice(span.end));
    const shift = side ? (side.groups!['before'] ? -1 : 1) : 0;
    const until = span.end + (side?.[0].length ?? 0);
    const letter = WEEKDAY_BEHIND.exec(text.slice(until));
    const isItsWeekday = letter?.[1] === WEEKDAYS[parseDay(span.from).getDay()] && span.from === span.to;
    const end = until + (isItsWeekday ? letter![0].length : 0);
    const after = AFTER.exec(text.slice(end));
    if (!after || (isHoliday && !side && !after[0] && namesGoods(text.slice(end)))) return [];
    const isDue =
      span.isRough && looking !== 'back' && looking !== 'around' && BY_ITS_END.test(after[0].trim());
    const days = shift
      ? one(addDays(shift < 0 ? span.from : span.to, shift))
      : isDue
        ? lastDayIn(span, today)
        : undefined;
    const day = {
      ...span,
      ...(days && { ...days, otherDay: undefined, isRough: false }),
      end: end + after[0].length,
    };
    const isOccasion = isHoliday && !side && IS_OCCASION.test(text.slice(end));
    return [{ day, isOccasion }];
  });
  const isDated = days.some(
    ({ day, isOccasion }) => !isOccasion && !day.isRough && !/^\d일$/.test(text.slice(day.start, day.end)),
  );
  return days.filter(({ isOccasion }) => !(isOccasion && isDated)).map(({ day }) => day);
}

/** 내일 이틀간, 내일부터 이틀 */
const LASTS = new RegExp(
  raw`^\s?${LENGTH}(?<long>\s?(?:간|동안)(?:에|은|만)?)?(?:이고|인데|이에요|이요)?(?![가-힣])`,
);
/** 어제 31일, 금요일 18일: one day that is named twice. */
const isSameDay = (text: string, before: DaySpan, { start }: Span): boolean =>
  before.from === before.to &&
  !text.slice(before.end, start).trim() &&
  Number(/^\d{1,2}(?=일)/.exec(text.slice(start))?.[0]) === Number(before.from.slice(8));

/** Every day and period of a text, each with the words that belong to it: "24일까지", "3/15(토)에". */
const daysIn = findOnce((said: string, today: string, looking: Looking | undefined): readonly DaySpan[] => {
  const text = withPlainSigns(said);
  const found: DaySpan[] = [];
  for (const span of findSingle(text, { today, looking })) {
    const before = found.at(-1);
    // The 수 of "1월 13일 수 10시"
    if (before && span.start < before.end) continue;
    if (before && isSameDay(text, before, span)) {
      before.end = span.end;
      continue;
    }
    if (!before || !isPeriod(text, before, span)) {
      found.push(span);
      continue;
    }
    // "내일부터 3일" lasts three days, and "24일부터 26일" until the 26th.
    if (
      /^\D+부터$/.test(text.slice(before.start, before.end)) &&
      /^\d일$/.test(text.slice(span.start, span.end))
    )
      continue;
    // The 26일 of "3월 24일부터 26일까지" is the next one.
    const [next = span] = findSingle(text.slice(span.start), { today: before.from, looking: 'ahead' });
    const [last] = [next, span]
      .filter(({ to }) => to >= before.from)
      .toSorted((a, b) => a.to.localeCompare(b.to));
    if (last) Object.assign(before, { to: last.to, end: span.end, isRough: false });
    else found.push(span);
  }
  return found.map((span) => {
    const { 0: said = '', groups = {} } = LASTS.exec(text.slice(span.end)) ?? {};
    const isFrom = text.slice(0, span.end).endsWith('부터');
    if (!said || span.from !== span.to || !(isFrom || groups['long'])) return span;
    const to = addDays(dayAway(span.from, groups, 1), -1);
    return { ...span, to, end: span.end + said.length, isRough: false };
  });
});
export const findDays = (said: string, { today, looking }: Sense) => daysIn(said, today, looking);

const LENGTH_AT_END = new RegExp(
  raw`${START}${LENGTH}(?:\s?(?:(?<after>뒤|후)(?:로|에)?|만|정도|쯤|더|씩))*\s*$`,
);
/** "24일 미뤄줘" names a day rather than 24 of them. */
const MOST_BARE_DAYS = 14;

/** How many days the end of a text names: "시공 하루", "3일 뒤로", "일주일만". */
export function readLength(said: string): { start: number; days: number } | undefined {
  const match = LENGTH_AT_END.exec(withPlainSigns(said));
  const { word, count = '', unit = '', after } = match?.groups ?? {};
  if (!match || unit === '달' || unit === '개월' || unit === '년') return undefined;
  const days = word ? DAY_COUNTS[word]! : readNumeral(count) * (unit.startsWith('주') ? 7 : 1);
  return days > MOST_BARE_DAYS && unit === '일' && !after ? undefined : { start: match.index, days };
}
