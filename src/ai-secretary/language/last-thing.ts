/**
 * What is said right after something was booked or shown, without naming it again: 비 온대 모레로 미뤄줘, 그거 토요일에 한 거야, 취소해줘 딴데서 한대. It is
 * about that thing where it names no matter of its own: no other client or work.
 */
import { isAnyShop, soundsLikeCustomer } from '../../books/titles/new-client';
import { findDays } from '../../korean/days';
import { findAmounts } from '../../korean/money/amounts';
import { findParties } from '../../korean/names/parties';
import { RULES_OUT } from '../../korean/said-anew';
import type { Span } from '../../korean/span';
import { isAct, isProductOrSpecWord, PERSON } from '../../korean/trade-words';
import { beyond } from '../../korean/usage/features';
import { likelihood, likelyNames } from '../../korean/usage/usage';
import { endsClause, findVerbs, isOfMoney, isPredicate, type VerbSpan } from '../../korean/verbs';
import type { IntentOf, ParsedIntent } from '../intent';
import { ASKS_WHERE_TO, CALLED_OFF, weekOf } from './events/change-event';
import { isWord, readFacts } from './facts';
import { isAsking, readSentence, type Surroundings } from './reading';
import { parseLocalKoreanCommand } from './rules';

/** What was booked or shown last, as it stands now. */
interface LastThing {
  party: string;
  title: string;
  date: string;
}

interface Clause {
  text: string;
  verbs: readonly VerbSpan[];
}
function clausesIn(text: string): Clause[] {
  const verbs = findVerbs(text).filter(({ mood }) => mood !== 'noun' && mood !== 'modifier');
  const clauses = [''];
  for (const { 0: word, index } of text.matchAll(/[^\s,.!~]+/g)) {
    const last = clauses.length - 1;
    clauses[last] = `${clauses[last]} ${word}`.trim();
    const isEnd =
      verbs.some(({ end }) => end === index + word.length) ||
      endsClause(word) ||
      isPredicate(word) ||
      /(?:[래대]요?|다(?:고|네|니까|는데|던데|더라)요?|때문에)$/.test(word);
    if (isEnd) clauses.push('');
  }
  return clauses.filter(Boolean).map((clause) => ({ text: clause, verbs: findVerbs(clause) }));
}

/** 헬스장 of 해오름헬스, 피아노학원 of 가온길피아노, 시공 of 간판 시공 */
const isOwn = (word: string, { party, title }: LastThing) =>
  word.length > 1 && `${party} ${title}`.includes(word.slice(0, Math.max(2, Math.min(3, word.length - 1))));

const PARTICLE = /(?<=..)(?:에서|[은는을를이가만도에])$/;
const wordsIn = (text: string) =>
  text
    .split(/[\s,.!~]+/)
    .filter(Boolean)
    .map((word) => word.replace(PARTICLE, ''));

const CHANGES_IT = ['cancel', 'move', 'finish', 'work', 'receive', 'pay'];
/** Other goods that were called off or moved, another sum, somebody else: that is a matter of its own, and no reason. */
function isOther({ text, verbs }: Clause, thing: LastThing, { parties, today }: Surroundings): boolean {
  const isChange = verbs.some(({ verb }) => CHANGES_IT.includes(verb));
  // 오기사님 못 온대서: why, and not whose.
  const isReason = !isChange && !findDays(text, { today }).length;
  const names = likelyNames(text).flatMap(({ word, likelihood: isName }) =>
    isName > 0.9 ? word.replace(PARTICLE, '') : [],
  );
  // 실측, of a client whose sign was entered
  const isOtherVisit = verbs.some(({ verb, start, end }) => {
    const work = text.slice(start, end).replace(PARTICLE, '');
    return verb === 'work' && !isAct(work.slice(0, 2)) && !isOwn(work, thing);
  });
  return (
    isOtherVisit ||
    findAmounts(text).length > 0 ||
    findParties(text, parties).some(({ isCertain, name }) => isCertain && !isOwn(name, thing)) ||
    wordsIn(text).some(
      (word) =>
        !isOwn(word, thing) &&
        (((soundsLikeCustomer(word) || names.includes(word)) &&
          !isAnyShop(word) &&
          !(isReason && PERSON.test(word))) ||
          (isChange && isProductOrSpecWord(word) && !isAct(word))),
    )
  );
}

type Order = IntentOf<'update_event'>['params'];
export type Change =
  /** `named`: what of the thing is called off, where the words name it. */
  | { kind: 'off'; named: readonly string[] }
  /** Its money has come or gone, or will: 그거 방금 보냈어, 금요일에 준대. */
  | { kind: 'money'; told: string; verb: VerbSpan }
  | { kind: 'order'; order: Order }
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

/** The new day or time: 내일로 변경 | 전기팀 오늘 못 온대. */
function lastSet<S extends Span>(text: string, spans: readonly S[]): S | undefined {
  const possible = spans.filter(({ end }) => !RULES_OUT.test(text.slice(end)));
  return (
    possible.findLast(({ end }) => /^(?:으?로)/.test(text.slice(end)) || text[end - 1] === '로') ??
    possible.at(-1)
  );
}

/** That the words name no other matter speaks for a change: the odds of nine to one. */
const UNNAMED = 2.2;

/** What the words set of it; nothing where they are about anything else. */
export function changeOfLast(text: string, thing: LastThing, around: Surroundings): Change | undefined {
  const clauses = clausesIn(text);
  const { days, times, spans, senses } = readFacts(text, around);
  const isNew = senses.has('all') || clauses.some((clause) => isOther(clause, thing, around));
  if (isNew || isAsking(readSentence(text, around))) return undefined;
  const isThatDay = days.every(({ from }) => from === thing.date);
  const off = clauses.find(({ text: said, verbs }) => {
    const last = verbs.at(-1);
    return CALLED_OFF.test(` ${said}`) || (last?.verb === 'cancel' && !last.isNegated);
  });
  if (off)
    return isThatDay
      ? { kind: 'off', named: wordsIn(off.text).filter((word) => isOwn(word, thing)) }
      : undefined;
  const verbs = findVerbs(text);
  const last = verbs.at(-1);
  // 수요일에 준대, of money that was promised: it comes later.
  const isPromise = findVerbs(thing.title).some(isOfMoney);
  const isMoney = last && isOfMoney(last) && !last.isNegated;
  const isPutOff = isMoney && isPromise && last.mood === 'coming';
  if (isMoney && !isPutOff && ['done', 'coming'].includes(last.mood)) {
    const told = [...days, last].map((span) => text.slice(span.start, span.end)).join(' ');
    return { kind: 'money', told, verb: last };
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
  // 시간은 2시
  const isAlone = spans.every((span) => ['day', 'time'].includes(span.kind) || (isWord(span) && span.sense));
  const isChange =
    isPutOff || isAlone ? 1 : likelihood('change', beyond(text, `${thing.party} ${thing.title}`), UNNAMED);
  if (isChange < 0.5) return undefined;
  if (day && day.from !== day.to) return { kind: 'unclear', answer: ASKS_WHERE_TO };
  const newDay = day && { newDate: day.from, ...weekOf(text.slice(day.start)) };
  return { kind: 'order', order: { mode: 'reschedule', ...newDay, ...(time && { newTime: time.from }) } };
}

/** 깎아달래서 | 75만원에 하기로 했어: without what only says why. */
export function withoutReason(said: string, thing: LastThing, around: Surroundings): string {
  const clauses = clausesIn(said);
  const last = clauses.pop();
  return last && !clauses.some((clause) => isOther(clause, thing, around)) ? last.text : said;
}
