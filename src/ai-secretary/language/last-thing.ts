/**
 * What is said right after something was booked or shown, without naming it again: 비 온대 모레로 미뤄줘, 그거 토요일에 한 거야, 취소해줘 딴데서 한대. It is
 * about that thing where it names no matter of its own: no other client or work.
 */
import { readLength } from '../../korean/days';
import { findAmounts } from '../../korean/money/amounts';
import { RULES_OUT } from '../../korean/said-anew';
import type { Span } from '../../korean/span';
import { wordsLeft } from '../../korean/text';
import { findVerbs, isOfMoney, type VerbSpan } from '../../korean/verbs';
import type { IntentOf, ParsedIntent } from '../intent';
import { CORRECTS } from './corrections';
import { ASKS_WHERE_TO, CALLED_OFF, SETS_MARK, weekOf } from './events/change-event';
import { isUnread, isVerb, isWord, readFacts } from './facts';
import {
  changes,
  clausesIn,
  isOwn,
  type LastThing,
  namesNewMatter,
  namesNothing,
  saysWhichOne,
  wordsIn,
} from './new-matter';
import { IS_VISIT } from './questions/rule';
import { isAsking, readSentence, type Surroundings } from './reading';
import { parseLocalKoreanCommand } from './rules';

/**
 * 오늘 브리핑 해줘, 내일 일정, 하늘카페 견적서 만들어줘: asked of the program, whatever was spoken of before. But 내일로 and
 * 미소치과야 hold nothing beside a new value, and 그거 월요일에 한 거야 points back.
 */
export function asksProgram(text: string, around: Surroundings): boolean {
  if (CORRECTS.test(text) || /(?<!\S)[그이]거\s/.test(text)) return false;
  const isMore = (span: Span) => isVerb(span) || (isWord(span) && !namesNothing(span.text));
  const { facts, isQuoteDraftRequest } = readSentence(text, around);
  return (
    isQuoteDraftRequest ||
    (facts.spans.some(isMore) &&
      /^(?:boss|copy|kakao|list|open|query)_/.test(parseLocalKoreanCommand(text, around)?.action ?? ''))
  );
}

type Order = IntentOf<'update_event'>['params'];
export type Change =
  /** `named`: what of the thing is called off, where the words name it. */
  | { kind: 'off'; named: readonly string[] }
  /** Its money has come or gone, or will: 그거 방금 보냈어, 금요일에 준대. `isPart`: 계약금 30 받았어, 일부만 받았어. */
  | { kind: 'money'; told: string; verb: VerbSpan; isPart: boolean }
  /** `isGuess`: only how such sentences are usually meant tells that it is one: 자재가 안 와서 목요일에 하재. */
  /** 내일꺼 다 취소 비온대: without the reason it is an order of its own. */
  | { kind: 'all'; order: string }
  /** Goods or money went back. */
  | { kind: 'back'; told: string }
  | { kind: 'order'; order: Order; isGuess?: boolean }
  /** 다음주에 하재 */
  | { kind: 'unclear'; answer: ParsedIntent };

/** 하루 미뤄야 될, 한 시간만 늦춰줘, 완료 처리해줘: an order for a job that it doesn't name. */
function bareOrder(text: string, verbs: readonly VerbSpan[], around: Surroundings): Order | undefined {
  const moved = verbs.find(({ verb, isNegated }) => verb === 'move' && !isNegated);
  const said = moved && text.slice(moved.start, moved.end);
  const order = moved ? `${text.slice(0, moved.start)}${/[당땡]/.test(said!) ? '당겨' : '미뤄'}줘` : text;
  const last = findVerbs(order).at(-1);
  for (const { index } of last ? order.slice(0, last.start + 1).matchAll(/(?<!\S)\S/g) : []) {
    const found = parseLocalKoreanCommand(`일정 ${order.slice(index)}`, around);
    if (found?.action !== 'update_event') continue;
    const { keyword, vendorName, date, isAll, isLastCreated, partOfDay } = found.params;
    if (!(keyword || vendorName || date || isAll || isLastCreated || partOfDay)) return found.params;
  }
  return undefined;
}

/** 1월 7일 | 로 */
export const setsTo = (text: string, { end }: Span) =>
  /^(?:으?로)/.test(text.slice(end)) || text[end - 1] === '로';
/** The new day or time: 내일로 변경 | 전기팀 오늘 못 온대. */
function lastSet<S extends Span>(text: string, spans: readonly S[]): S | undefined {
  const possible = spans.filter(({ end }) => !RULES_OUT.test(text.slice(end)));
  return possible.findLast((span) => setsTo(text, span)) ?? possible.at(-1);
}

/** 이거 지워 | 개인거야 */
const ORDERS_SHORT = /(?<!\S)지워(?=\s(?![줘주달버놨]))/g;
/** What the words set of it; nothing where they are about anything else. */
export function changeOfLast(typed: string, thing: LastThing, around: Surroundings): Change | undefined {
  const text = typed.replace(ORDERS_SHORT, '$&줘');
  const clauses = clausesIn(text);
  // 수요일 같은 시간으로 미뤘어: put on a day to come, whenever that was said.
  const isMoved = findVerbs(text).some(
    ({ verb }) => verb === 'move' || (verb === 'correct' && thing.date > around.today),
  );
  // 16일로 고쳐줘, 16일자로 해줘: what was sold or done stays near its day.
  const isDone = thing.date <= around.today && (thing.isPriced || /(?:일자|날짜)로/.test(text));
  const looking = isMoved ? 'ahead' : isDone ? 'nearest' : undefined;
  // 한 달 뒤로 미루재: from its own day
  const isShifted = /[뒤후]로(?![가-힣])/.test(text);
  const read = readFacts(text, { ...around, looking, ...(isShifted && { today: thing.date }) });
  const { times, spans } = read;
  const verbs = findVerbs(text);
  const moved = verbs.find(({ verb }) => verb === 'move');
  // 3일 | 늦춰졌어
  const length = moved && !isShifted ? readLength(text.slice(0, moved.start)) : undefined;
  // 목욜꺼 하루 미뤄: the day says which one.
  const days = read.days.filter(
    (day) => (day.from !== thing.date || !saysWhichOne(text, day)) && !(length && day.start >= length.start),
  );
  const sums = findAmounts(text);
  if (namesNewMatter(text, thing, around) || isAsking(readSentence(text, around))) return undefined;
  // 2장 반품했어 5만6천원, 근데 안 한대 방금 도로 보냈어
  const back = verbs.findLast(({ verb, mood }) => verb === 'refund' && mood !== 'modifier');
  const isPaidBack =
    verbs.some(({ verb, mood }) => verb === 'pay' && mood === 'done') && /(?:다시|도로)\s/.test(text);
  if (back || isPaidBack)
    return { kind: 'back', told: sums[0] ? text : back ? text.slice(back.start) : '돌려줬어' };
  const last = verbs.at(-1);
  const isMoney = last && isOfMoney(last) && !last.isNegated;
  // 10만원만 먼저 줬어, and not 사다리차 10만원 줬어
  if (sums[0])
    return isMoney && last.verb === 'pay' && last.mood === 'done' && !spans.some(isUnread)
      ? { kind: 'money', told: text, verb: last, isPart: true }
      : undefined;
  if (spans.some((span) => isWord(span) && span.sense === 'all') || /(?<!\S)[둘셋넷]\s?다(?!\S)/.test(text)) {
    const order = verbs.find(({ verb, isNegated }) => verb === 'cancel' && !isNegated);
    return order && read.days[0] && text.length > order.end
      ? { kind: 'all', order: text.slice(0, order.end) }
      : undefined;
  }
  const mark = SETS_MARK.test(text) ? bareOrder(text, verbs, around) : undefined;
  if (mark) return { kind: 'order', order: mark };
  const off = clauses.find(({ text: said, verbs }) => {
    const last = verbs.at(-1);
    return CALLED_OFF.test(` ${said}`) || (last?.verb === 'cancel' && !last.isNegated);
  });
  // 그건 지워줘, 어제 이미 적었네: the day belongs to the reason.
  const isThatDay = off && readFacts(off.text, around).days.every(({ from }) => from === thing.date);
  if (off)
    return isThatDay
      ? { kind: 'off', named: wordsIn(off.text).filter((word) => isOwn(word, thing)) }
      : undefined;
  // 수요일에 준대, of money that was promised: it comes later.
  const isPromise = findVerbs(thing.title).some(isOfMoney);
  const isPutOff = isMoney && isPromise && last.mood === 'coming';
  if (isMoney && !isPutOff && ['done', 'coming'].includes(last.mood)) {
    const parts = spans.filter((span) => isWord(span) && span.sense === 'partial');
    const isHalf = parts.some(({ start }) => /^절?반/.test(text.slice(start)));
    const isPart = /\d/.test(wordsLeft(text, [...days, ...times])) || (parts.length > 0 && !isHalf);
    const told = [...days, ...parts, last].map((span) => text.slice(span.start, span.end)).join(' ');
    return { kind: 'money', told: isPart || parts.length > 1 ? text : told, verb: last, isPart };
  }
  const [day, time] = [
    lastSet(text, days),
    lastSet(
      text,
      times.filter(({ isRough }) => !isRough),
    ),
  ];
  if (!day && !time) {
    const order = bareOrder(text, verbs, around);
    return order && { kind: 'order', order };
  }
  // 시간은 2시, 4시 | 래
  const isAlone = spans.every(
    (span) =>
      ['day', 'time'].includes(span.kind) ||
      (isWord(span) &&
        (span.sense ||
          isOwn(span.text, thing) ||
          namesNothing(span.text) ||
          [...days, ...times].some(({ end }) => end === span.start))),
  );
  const isSaid =
    isPutOff ||
    isAlone ||
    verbs.some(({ verb }) => verb === 'move' || verb === 'correct') ||
    [day, time].some((set) => set && setsTo(text, set)) ||
    /말고|아니[고라]/.test(text);
  // 급하대 오늘 5시에 오래, of a visit that is still to come
  const isCalled = thing.date > around.today && IS_VISIT.test(text) && !/(?<!\S)(?:또|다시)\s/.test(text);
  if (!isPutOff && !isAlone && !isCalled && !changes(text, thing)) return undefined;
  if (day && day.from !== day.to) return { kind: 'unclear', answer: ASKS_WHERE_TO };
  const newDay = day && { newDate: day.from, ...weekOf(text.slice(day.start)) };
  const order: Order = { mode: 'reschedule', ...newDay, ...(time && { newTime: time.from }) };
  return { kind: 'order', order, isGuess: !isSaid };
}
