/** Whether a day lies behind or ahead, as its own verb says: 월요일에 달았고 금요일에 시공 has one of each. */
import { NUMERAL } from './money/numerals';
import { ownVerbs } from './own-verbs';
import type { Span } from './span';
import { UNDERSTOOD } from './text';
import { findVerbs, isOfMoney } from './verbs';
import { wordsFor } from './vocabulary';

/** Where a day without its year or month is looked for: a plan lies ahead, an entry of the books back. */
export type Looking = 'ahead' | 'back' | 'around';

/** Whatever ends in ㅆ tells of the past, but for 있 and 겠: 줬, 찍혔, 쐈. */
export const PAST = Array.from({ length: 399 }, (_, i) => String.fromCharCode(0xac00 + i * 28 + 20))
  .join('')
  .replace(/[있겠]/g, '');

/** 달았고, 끝냈어: a clause ends there, and the day of the next one has a verb of its own. */
const PAST_WORD = new RegExp(`[^\\s${UNDERSTOOD}]*[${PAST}앗엇햇](?!으면)[^\\s${UNDERSTOOD}]*`);
const IS_TOLD = new RegExp(`${PAST_WORD.source}$`);
/** 20일 시공 확정됨, 25일 시공 있음, 월요일에 하기로 했어: told as done, and the day is still to come. */
const ARRANGED =
  /(?:잡[았혔힘음]|밀[렸림]|정[했해함]|예약|약속|주문|의뢰|확정|예정|일정|[있없]음|기로|야\s?[되돼된됨했함])\S*(?:\s[했함됐]\S*)?$/;
/** 25일 납품함: as notes are written, of what was done and of what is to be done. */
const NOTED = /(?:옴|(?<![포명])함|나감)$/;
/** Also as the books write it: 28일 간판 외상. */
const DONE = new RegExp(`(?:[줌음됨킴]|아직|매[출입]|${wordsFor('owed', 'credit', 'means')}(?:으?로)?)$`);
const IS_FINISHED = /(?:완료|끝|마감|마무리)$/;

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
  `(?:[\\s.,!?~()${UNDERSTOOD}]|(?:\\d[\\d,.]*\\s?[천백십만억]*|(?<!\\S)${NUMERAL}+[천백십만억]+)\\s?원?에?)+$`,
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

/** What governs a day stands behind it in Korean, or where nothing does, right before it: 끝냈어 월요일에. */
function clauseOf(text: string, day: Pick<Span, 'start' | 'end'>): string {
  const [behind = ''] = text.slice(day.end).split('\n');
  const verb = PAST_WORD.exec(behind);
  const clause = withoutOrder(verb ? behind.slice(0, verb.index + verb[0].length) : behind);
  return /[가-힣]{2}/.test(clause) ? clause : withoutOrder(text.slice(0, day.start));
}

/** A bill, a receipt or a list that was pasted: its days have been. */
const IS_PAPER = /(?:(?:청구|명세|계산)서|영수증|내역)\s*\n/;

/**
 * `text` has its days out of sight, and `day` holds its particle. What was `done` has no day to come, where 28일 시공 완료 may
 * be planned.
 */
export function lookingAt(text: string, day: Pick<Span, 'start' | 'end'>): Looking | 'done' {
  const clause = clauseOf(text, day);
  if (IS_PAPER.test(text)) return 'back';
  if (text.endsWith(' 한', day.end)) return 'done';
  if (ARRANGED.test(clause)) return 'ahead';
  const last = findVerbs(clause).findLast(({ end }) => end === clause.length);
  if (last?.mood === 'question') return 'around';
  const isLimit = text.endsWith('까지', day.end);
  // 금요일로 바뀌었어, but not 월요일에 시트지 바꿨어
  const isPutThere =
    last && (last.verb === 'move' || (last.verb === 'correct' && text.endsWith('로', day.end)));
  if (isPutThere || last?.mood === 'coming' || last?.mood === 'order') return 'ahead';
  if (IS_TOLD.test(clause)) return 'done';
  // 금요일까지 시공 완료: a noun alone doesn't say that it is done by then.
  if (last && isOfMoney(last)) return last.mood === 'noun' && isLimit ? 'ahead' : 'back';
  if (isEntry(clause)) return 'back';
  if (NOTED.test(clause)) return 'around';
  return DONE.test(clause) || (IS_FINISHED.test(clause) && !isLimit) ? 'back' : 'ahead';
}
