/** Whether a day lies behind or ahead, as its own verb says: 월요일에 달았고 금요일에 시공 has one of each. */
import { findAmounts } from './money/amounts';
import { NUMERAL } from './money/numerals';
import { isBill, isRegularCost } from './own-costs';
import { ownVerbs } from './own-verbs';
import type { Span } from './span';
import { collapseSpaces, UNDERSTOOD, wordsLeft } from './text';
import { findTimes } from './times';
import { FIRM_KIND, isProductWord } from './trade-words';
import { endsClause, findVerbs, isOfMoney, saysWhich } from './verbs';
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

/** Many type 받앗어 and 햇음, but 햇살 has no past. */
export const IN_PAST = `(?:[${PAST}]|[앗엇햇](?=[어음다네지고는나니냐습슴던데]|(?![가-힣])))`;
/**
 * 달았고, 끝냈어: a clause ends there, and the day of the next one has a verb of its own. 왔다식당 is a name.
 */
const PAST_WORD = new RegExp(
  `(?![^\\s${UNDERSTOOD}]*${FIRM_KIND}(?![가-힣]))[^\\s${UNDERSTOOD}]*${IN_PAST}(?!으면)[^\\s${UNDERSTOOD}]*`,
);
const IS_TOLD = new RegExp(`${PAST_WORD.source}$`);
/** 20일 시공 확정됨, 25일 시공 있음, 월요일에 하기로 했어, 금요일까지 준다고 했어: told as done, and the day is still to come. */
const ARRANGED = new RegExp(
  String.raw`(?:잡[았혔힘음]|밀[렸림]|정[했해함]|예약|약속|확정|예정|일정|[있없]음|기로|(?<![${PAST}])다(?:고|(?=\s함))|야\s?[되돼된됨했함])\S*(?:\s[했함됐하]\S*)?$|(?<![${PAST}])다고(?:\s\S+){1,2}$`,
);
/** 13일 연차 신청했어, 반차 냈어: it is for that day, unless it was taken. */
const ASKS_FOR_LEAVE = new RegExp(`${wordsFor('dayOff')}[을를]?\\s(?!썼|다녀|갔)\\S+$`);
/** 15일 자재값 결제 까먹으면 안 됨: whoever is not to forget it has it still to do. */
const NOT_TO_FORGET = /(?:까[먹묵]|깜[빡박]하|잊)(?:지|으?면|어버리)/;
/** 9일 착공이고 계약금 받음, 9일부터 들어가고: when work begins or is done is told of work to come, whatever has been paid for it. */
const BEGINS = new RegExp(
  `^\\s*(?:[^\\s\\d]+\\s){0,3}?(?:\\S*(?:착공|시작)(?:[이인하함해예]\\S*)?|${wordsFor('act', 'appointment')}(?:이고|인데|이라)|들어(?:가[고는]?|간|갈|감)\\S*)(?=[\\s,.]|$)`,
);
/** 25일 납품함: as notes are written, of what was done and of what is to be done. */
const NOTED = /(?:옴|(?<![포명])함|나감)$/;
/** Also as the books write it: 28일 간판 외상. 달음 is a verb, and neither 방음 nor 한마음. */
const DONE = new RegExp(
  `(?:[줌됨킴]|(?<![${endingIn(0)}${endingIn(21)}])음|매[출입]|${wordsFor('owed', 'credit', 'means')}(?:으?로)?)$`,
);
const IS_FINISHED = /(?:완료|끝|마무리)$/;
const NAMES_DEADLINE = /(?:납기|기한|마감|만기)일?[은:]?\s*$/;
/** 1/25까지, 신청 마감 17일, 납기 1/31 */
export const isDeadline = (text: string, { start, end }: Pick<Span, 'start' | 'end'>) =>
  text.endsWith('까지', end) || NAMES_DEADLINE.test(text.slice(0, start));

/** 금요일 매출 스티커 3장, 28일 입금 간판값, 18일 모듈 8만원 장부에: what an entry of the books is stands before the goods, or is said. */
const isEntry = (clause: string) =>
  /(?<![가-힣])(?:매[출입]\s|장부에)/.test(clause) ||
  ownVerbs(clause).some(
    (verb) =>
      verb.mood === 'noun' &&
      verb.end < clause.length &&
      (isOfMoney(verb) || /^(?:출고|판매|입고|구매)/.test(clause.slice(verb.start))),
  );

/** Marks, sums and days say nothing of what was done. */
const END = new RegExp(
  `(?:[\\s.,!?~^ㅋㅎㅠㅜ()${UNDERSTOOD}]|(?:\\d[\\d,.]*\\s?[천백십만억]*|(?<!\\S)${NUMERAL}+[천백십만억]+)\\s?원?에?)+$`,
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

/**
 * What governs a day stands behind it in Korean, or where nothing does, right before it: 끝냈어 월요일에. The first verb that tells something
 * ends it, and what follows is a remark: 결제해야 돼 | 왜케 많이 나왔냐.
 */
function clauseOf(text: string, day: Pick<Span, 'start' | 'end'>): string {
  const [behind = ''] = text.slice(day.end).split('\n');
  const past = PAST_WORD.exec(behind);
  const coming = findVerbs(behind).find(({ mood }) => mood === 'coming');
  const ends = [past && past.index + past[0].length, coming?.end].filter((end) => typeof end === 'number');
  const clause = behind.slice(0, Math.min(behind.length, ...ends));
  return /[가-힣]{2}/.test(withoutOrder(clause)) ? clause : text.slice(0, day.start);
}

/** A bill, a receipt or a list that was pasted: its days have been. */
const IS_PAPER = /(?:(?:청구|명세|계산)서|영수증|내역)\s*\n/;

/** 자재비, 용달, 사다리차, 노임: so the firm calls what a job has cost. */
const IS_COST = new RegExp(
  `(?<![가-힣])(?:${wordsFor('materialCost', 'hired', 'labour', 'worker', 'outsourced')})(?![가-힣])`,
);
/** 간판 시공, 현수막 교체: work, whatever it costs. */
const IS_WORK = new RegExp(`${wordsFor('act', 'appointment')}(?:비용?)?$`);
const isWork = (clause: string) =>
  IS_WORK.test(clause) || ownVerbs(clause).some(({ verb, mood }) => verb === 'work' && mood === 'noun');

/** 15일 2시 하늘카페 시트, 수요일 오후 메뉴판: somebody is expected then. */
export const beginsWithTime = (words: string) =>
  findTimes(words).some(({ start }) => !words.slice(0, start).trim());

/** No verb tells when it was, so what is named does. Work is still to be done, and so is whatever has no price. */
function lookingByThings(text: string, clause: string): Told {
  // 급여 | 580만: the words stand on one side of the day, and the sum on the other.
  const said = findAmounts(clause)[0] ? clause : text;
  if (!findAmounts(said)[0]) return { looking: 'ahead' };
  // 점심 | 3만원; but nobody had breakfast for 아침 9시 도색.
  const words = collapseSpaces(said.replaceAll(UNDERSTOOD, ' '));
  const things = wordsLeft(words, findTimes(words));
  if (isRegularCost(things)) return { looking: 'month', isSure: true };
  if (isBill(things)) return { looking: 'back', isSure: true };
  if (beginsWithTime(clause) || isWork(clause.replace(END, ''))) return { looking: 'ahead' };
  const isCost = IS_COST.test(said) && !said.split(/\s+/).some(isProductWord);
  return isCost ? { looking: 'back', isSure: true } : { looking: 'nearest' };
}

interface Told {
  looking: Looking;
  /** What was done has no day to come, where 28일 시공 완료 may be planned. */
  isSure?: boolean;
}

/** `text` has its days out of sight, and `day` holds its particle. */
export function lookingAt(text: string, day: Pick<Span, 'start' | 'end'>): Told {
  const whole = clauseOf(text, day);
  const clause = withoutOrder(whole);
  if (IS_PAPER.test(text)) return { looking: 'back' };
  if (text.endsWith(' 한', day.end)) return { looking: 'back', isSure: true };
  const isToCome = [ARRANGED, ASKS_FOR_LEAVE, NOT_TO_FORGET, BEGINS].some((words) => words.test(clause));
  if (isToCome) return { looking: 'ahead', isSure: true };
  const last = findVerbs(clause).findLast(({ end }) => end === clause.length);
  if (last?.mood === 'question') return { looking: 'around' };
  // 금요일로 바뀌었어, but not 월요일에 시트지 바꿨어
  const isPutThere =
    last && (last.verb === 'move' || (last.verb === 'correct' && text.endsWith('로', day.end)));
  // 금요일 중도금 200만원 받기
  const isToDo = last?.mood === 'noun' && clause.endsWith('기');
  if (isPutThere || isToDo || last?.mood === 'coming' || last?.mood === 'order')
    return { looking: 'ahead', isSure: true };
  // 목요일 썬팅 55만 선금 15만 받음: that has come for work that is still to be done.
  const sums = findAmounts(text);
  const deposit = sums.find(({ role, start }, at) => role === 'deposit' && at > 0 && start >= day.end);
  const workBefore = deposit ? text.slice(day.end, deposit.start).trim() : '';
  const isPaidAhead = findAmounts(workBefore)[0] || isWork(workBefore);
  if (isPaidAhead && text.startsWith(clause, day.end)) return { looking: 'ahead' };
  if (IS_TOLD.test(clause)) return { looking: 'back', isSure: true };
  // 금요일까지 시공 완료: a noun alone doesn't say that it is done by then.
  if (isDeadline(text, day)) return { looking: 'ahead', isSure: true };
  // 2시 입금 확인 방문, 3시 한마음교회: without a sum, only a verb tells that somebody has been there.
  const isVisit = findTimes(whole)[0] && last?.mood !== 'done' && !findAmounts(text)[0];
  if (isVisit && !IS_FINISHED.test(clause)) return { looking: 'ahead' };
  // 10일 송금: without a sum it is to be remembered. And 10일 월세 45만 이체 is paid then, be it behind or ahead.
  const isDue = last?.mood === 'noun' && isRegularCost(clause);
  const isMoved = last && isOfMoney(last) && !isDue && findAmounts(text)[0];
  if (NOTED.test(clause) && !isMoved) return { looking: 'nearest' };
  const isDone = isMoved || isEntry(clause) || DONE.test(clause) || IS_FINISHED.test(clause);
  return isDone ? { looking: 'back' } : lookingByThings(text, whole);
}

/** 내일은 비온다니까 | 모레 시공, but 내일 철거해서 | 모레 시공 are two days of work. */
function tellsWhy(clause: string): boolean {
  const words = clause.split(' ');
  const reason = words.slice(0, words.findIndex(endsClause) + 1).join(' ');
  const [verb] = findVerbs(reason);
  return reason !== '' && (verb?.verb !== 'work' || verb.isNegated);
}

/**
 * Of several days those of the matter itself: the 오늘 of "오늘 준다던 20만원 5일에 준대" only says which money is meant, and that of "오늘 못
 * 끝내서 내일 하루 더" why.
 */
export function ownDays<Day extends Pick<Span, 'start' | 'end'>>(text: string, days: readonly Day[]) {
  const clauseBehind = ({ end }: Day, at: number) => text.slice(end, days[at + 1]?.start).trim();
  // 월말까지 줘야 돼 25일로 잡아줘
  const ordered = days.filter((day, at) => {
    const [order] = findVerbs(clauseBehind(day, at));
    return text.endsWith('로', day.end) && order?.verb === 'add' && order.mood === 'order';
  });
  if (ordered[0]) return ordered;
  const own = days.filter((day, at) => {
    const clause = clauseBehind(day, at);
    return (
      findVerbs(clause)[0]?.mood !== 'modifier' && !saysWhich(clause.split(' ', 1)[0]!) && !tellsWhy(clause)
    );
  });
  return own[0] ? own : days;
}
