/** Whether a day lies behind or ahead, as its own verb says: 월요일에 달았고 금요일에 시공 has one of each. */
import { findAmounts } from './money/amounts';
import { NUMERAL } from './money/numerals';
import { isBill, isRegularCost } from './own-costs';
import type { Span } from './span';
import { collapseSpaces, UNDERSTOOD, wordsLeft } from './text';
import { findTimes } from './times';
import { FIRM_KIND, isProductWord, isWorkWord } from './trade-words';
import { likelihood } from './usage/usage';
import { endsClause, findVerbs, isOfMoney } from './verbs';
import { wordsFor } from './vocabulary';

/**
 * Where a day is looked for of which the year, the month or the week is open: `ahead` and `back` mean the nearest such day there, with
 * today, `nearest` that of both, and `month` this month's. `around` is for questions about the calendar, whose 화요일 is the next one.
 */
export type Looking = 'ahead' | 'back' | 'nearest' | 'month' | 'around';

/** All syllables with that final: 0 is none, 20 ㅆ and 21 ㅇ. */
const endingIn = (final: number) =>
  Array.from({ length: 399 }, (_, i) => String.fromCharCode(0xac00 + i * 28 + final)).join('');
/** Whatever ends in ㅆ tells of the past, but for 있 and 겠: 줬, 찍혔, 쐈. */
export const PAST = endingIn(20).replace(/[있겠]/g, '');

/** 설치할, 쓸 거 */
const TO_COME = new RegExp(`[${endingIn(8)}](?:\\s[거것])?$`);

/** Many type 받앗어 and 햇음, but 햇살 has no past. */
export const IN_PAST = `(?:[${PAST}]|[앗엇햇](?=[어음다네지고는나니냐습슴던데]|(?![가-힣])))`;
/**
 * 달았고, 끝냈어: a clause ends there, and the day of the next one has a verb of its own. 왔다식당 is a name.
 */
const PAST_WORD = new RegExp(
  `(?=[^\\s${UNDERSTOOD}]*${IN_PAST})(?![^\\s${UNDERSTOOD}]*${FIRM_KIND}(?![가-힣]))[^\\s${UNDERSTOOD}]*${IN_PAST}(?!으면)[^\\s${UNDERSTOOD}]*`,
);
const IS_TOLD = new RegExp(`${PAST_WORD.source}$`);
const NAMES_DEADLINE = /(?:납기|기한|마감|만기)일?[은:]?\s*$/;
/** 1/25까지, 이번 주 안에, 신청 마감 17일, 납기 1/31 */
export const isDeadline = (text: string, { start, end }: Pick<Span, 'start' | 'end'>) =>
  /(?:까지|안에|안으로)$/.test(text.slice(0, end)) || NAMES_DEADLINE.test(text.slice(0, start));

const UNIT = '[십백천만억]';
const FIGURE = `\\d[\\d,.]*(?![\\d,.])(?:${UNIT}+|\\s(?:[만억]${UNIT}*|[십백천]))?`;
const SPELLED = `(?<!\\S)${NUMERAL}+(?:[만억]${UNIT}*|(?<=${NUMERAL}[십백천]))`;
const MARK = `[\\s.,!?~^ㅋㅎㅠㅜ()${UNDERSTOOD}]`;
/**
 * Marks, sums and days say nothing of what was done. Each figure matches in one way only, and the search begins once for a row of them:
 * otherwise a pasted table, which has a word behind its figures, takes minutes.
 */
const END = new RegExp(
  `(?<!${MARK}|\\d)(?:${MARK}|(?:${FIGURE}|${SPELLED})(?!${NUMERAL}|${UNIT})(?:\\s{0,2}(?:원에?|에))?)+$`,
);
/** 입금 등록해줘: nor does what the program is to do. */
function withoutOrder(clause: string): string {
  const said = clause.replace(END, '');
  const last = findVerbs(said).at(-1);
  const isForProgram =
    last?.end === said.length &&
    ['add', 'handle', 'show', 'write'].includes(last.verb) &&
    (last.mood === 'order' || last.mood === 'noun');
  return isForProgram ? withoutOrder(said.slice(0, last.start)) : said;
}

/** 썬팅 55만 | 선금 15만 받음, 9일 착공이고 | 계약금 200만 받음: what has come for it says nothing of the work. */
function depositIn(words: string): number | undefined {
  const sums = findAmounts(words);
  return sums.find(
    ({ role, start }, at) => role === 'deposit' && (at > 0 || /[고데,]\s*$/.test(words.slice(0, start))),
  )?.start;
}

/** Where one matter ends and the next begins. */
const ENDS_MATTER = /\n|[.!]\s/;
/**
 * What governs a day stands behind it in Korean, or where nothing does, right before it: 끝냈어 월요일에. The first verb that tells something
 * ends it, and what follows is a remark: 결제해야 돼 | 왜케 많이 나왔냐.
 */
function clauseOf(text: string, day: Pick<Span, 'start' | 'end'>): Pick<Span, 'start' | 'end'> {
  const [behind = ''] = text.slice(day.end).split(ENDS_MATTER);
  const past = PAST_WORD.exec(behind);
  const coming = findVerbs(behind).find(({ mood }) => mood === 'coming');
  const ends = [past && past.index + past[0].length, coming?.end, depositIn(behind)].filter(
    (end) => typeof end === 'number',
  );
  const end = day.end + Math.min(behind.length, ...ends);
  return /[가-힣]{2}/.test(withoutOrder(text.slice(day.end, end)))
    ? { start: day.end, end }
    : { start: 0, end: day.start };
}
const TOLD_BEFORE = new RegExp(`^.*(?:${PAST_WORD.source}|${ENDS_MATTER.source})`, 's');

/** A bill, a receipt or a list that was pasted: its days have been. */
const IS_PAPER = /(?:(?:청구|명세|계산)서|영수증|내역)\s*\n/;

/** 자재비, 용달, 사다리차, 노임: so the firm calls what a job has cost. */
const IS_COST = new RegExp(
  `(?<![가-힣])(?:${wordsFor('materialCost', 'hired', 'labour', 'worker', 'outsourced')})(?![가-힣])`,
);
const isCost = (words: string) => IS_COST.test(words) && !words.split(/\s+/).some(isProductWord);

/** 15일 2시 하늘카페 시트, 수요일 오후 메뉴판: somebody is expected then. */
export const beginsWithTime = (words: string) =>
  findTimes(words).some(({ start }) => !words.slice(0, start).trim());

export interface Told {
  looking: Looking;
  /** What was done has no day to come, where 28일 시공 완료 may be planned. */
  isSure?: boolean;
  /** Of what nothing tells for sure, how likely it is still to come: the logarithm of the odds. */
  odds?: number;
}

/** Nobody says of what was done 금요일로 잡았어, 하기로 했어 or 와달라고 하셨어, but 입금했더라고요. */
const IS_ARRANGED = new RegExp(
  `(?<![${PAST}더])(?:[다라자]고|기로|야)\\s?\\S+$|(?:잡[았혔]|정했|예약|확정|약속)\\S*$|${wordsFor('dayOff')}[을를]?\\s(?!썼|다녀|갔)\\S+$`,
);
/** Whatever has no price is most likely still to be done. */
const NO_SUM = 4;

/** `text` has its days out of sight, as `said` has not, and `day` holds its particle. */
export function lookingAt(text: string, day: Pick<Span, 'start' | 'end'>, said: string): Told {
  if (IS_PAPER.test(text)) return { looking: 'back' };
  if (text.endsWith(' 한', day.end)) return { looking: 'back', isSure: true };
  const { start, end } = clauseOf(text, day);
  const whole = text.slice(start, end).replace(END, '');
  const clause = withoutOrder(whole);
  const last = findVerbs(clause).findLast((verb) => verb.end === clause.length);
  if (last?.mood === 'question') return { looking: 'around' };
  // 24일 수금 30만원 등록: what is to be booked has been.
  if (clause !== whole && last?.mood === 'noun' && isOfMoney(last)) return { looking: 'back' };
  const isTold = IS_TOLD.test(clause);
  const isPutThere = isTold && /(?<!자)로$/.test(said.slice(day.start, day.end));
  if (isPutThere || last?.mood === 'coming' || last?.mood === 'order' || IS_ARRANGED.test(clause))
    return { looking: 'ahead', isSure: true };
  if (isTold) return { looking: 'back', isSure: true };
  if (isDeadline(text, day)) return { looking: 'ahead', isSure: true };
  const hasSum = findAmounts(text)[0] !== undefined;
  const words = collapseSpaces(text.replaceAll(UNDERSTOOD, ' '));
  const things = wordsLeft(words, findTimes(words));
  const isRegular = hasSum && isRegularCost(things);
  const [before = ''] = start ? (TOLD_BEFORE.exec(text.slice(0, day.start)) ?? []) : [];
  const matter = said.slice(before.length, Math.max(end, day.end));
  const isAhead = likelihood('ahead', matter, findAmounts(matter)[0] ? 0 : NO_SUM);
  // 도배팀 들어옴, 실측 가기로 함: whoever writes so may plan it.
  const isFinished = (last?.mood === 'done' && !/[함옴감]$/.test(clause)) || /(?:완료|끝)$/.test(clause);
  // 16일 할부금 38만 나감: of what goes out each month, it may be said before.
  if (isFinished && !(isRegular && isAhead > 0.5)) return { looking: 'back' };
  if (depositIn(text.slice(day.end)) === end - day.end) return { looking: 'ahead' };
  if (isRegular) return { looking: 'month', isSure: true };
  // 자재비 45만원, but not 자재값 63만원 결제 잊지 말자
  if (hasSum && (isBill(things) || (isAhead < 0.9 && isCost(things))))
    return { looking: 'back', isSure: true };
  // 현수막 5만원: nothing is said of it but its price.
  const isGoods = !findVerbs(matter)[0] && !findTimes(matter)[0] && !matter.split(/\s+/).some(isWorkWord);
  if (hasSum && isGoods) return { looking: 'nearest' };
  const odds = Math.log(isAhead / (1 - isAhead));
  return { looking: isAhead > 0.9 ? 'ahead' : isAhead < 0.1 ? 'back' : 'nearest', odds };
}

/** 내일은 비온다니까 | 모레 시공, but 내일 철거해서 | 모레 시공 are two days of work. */
function tellsWhy(clause: string): boolean {
  const words = clause.split(' ');
  const reason = words.slice(0, words.findIndex(endsClause) + 1).join(' ');
  const [verb] = findVerbs(reason);
  return reason !== '' && (verb?.verb !== 'work' || verb.isNegated);
}

/** 수리한 거, 12/29에 온 | 자재, 급하게 문 고쳐준 | 은성슈퍼: what was done then is only named. */
const NAMES_DONE = new RegExp(
  `^(?:\\S+\\s){0,3}?(?:\\S*[${endingIn(4)}]\\s?[거것건꺼]|\\S*[해아어여려쳐켜와워춰]\\s?(?:준|드린)(?=\\s|$)|[온산낸쓴](?=\\s|$)|한(?=\\s[가-힣]{3}))`,
);
/** 어제 밀린 거 다 갚았어: it has been open for longer than a day. */
const STAYED_OPEN = /(?:밀[린렸]|남[은았]|모자란)던?\s?(?=[거것건꺼])/;
function namesThing(clause: string): boolean {
  const told = findVerbs(clause).find(({ mood }) => mood !== 'noun');
  return told?.mood === 'modifier' || NAMES_DONE.test(clause.slice(0, told?.start).replace(STAYED_OPEN, ''));
}
const clauseBehind = (text: string, days: readonly Pick<Span, 'start' | 'end'>[], at: number) =>
  text.slice(days[at]!.end, days[at + 1]?.start).trim();
/** 어제 들어온 50만원 is the money itself, and 오늘 준다던 20만원 hasn't come. */
const HAS_MOVED = new RegExp(`[${endingIn(4)}](?<![던는단])$`);
const tellsOfMoved = (clause: string) =>
  findVerbs(clause).some(
    (verb) =>
      verb.mood === 'modifier' &&
      isOfMoney(verb) &&
      HAS_MOVED.test(clause.slice(verb.start, verb.end).trim()),
  );
/** 월욜 수리한 거 20만 입금됨: money that is told of has moved on none of those days that only name what it is for. */
export const daysOfMoney = <Day extends Pick<Span, 'start' | 'end'>>(text: string, days: readonly Day[]) =>
  days.filter((_, at) => {
    const clause = clauseBehind(text, days, at);
    return !namesThing(clause) || tellsOfMoved(clause);
  });

/**
 * Of several days those of the matter itself: the 오늘 of "오늘 준다던 20만원 5일에 준대" only says which money is meant, and that of "오늘 못
 * 끝내서 내일 하루 더" why.
 */
export function ownDays<Day extends Pick<Span, 'start' | 'end'>>(text: string, days: readonly Day[]) {
  // 월말까지 줘야 돼 25일로 잡아줘
  const ordered = days.filter((day, at) => {
    const [order] = findVerbs(clauseBehind(text, days, at));
    return text.endsWith('로', day.end) && order?.verb === 'add' && order.mood === 'order';
  });
  if (ordered[0]) return ordered;
  const own = days.filter((_, at) => {
    const clause = clauseBehind(text, days, at);
    return !namesThing(clause) && !tellsWhy(clause);
  });
  if (own[0]) return own;
  // 금요일 설치할 간판 선금 50만 받았어: it says for which one, and not when.
  const isToUse = (at: number) => {
    const clause = clauseBehind(text, days, at);
    const [first, ...others] = findVerbs(clause);
    return (
      first !== undefined &&
      TO_COME.test(clause.slice(0, first.end)) &&
      others.some((verb) => isOfMoney(verb) && verb.mood === 'done')
    );
  };
  return days.filter((_, at) => !isToUse(at));
}
