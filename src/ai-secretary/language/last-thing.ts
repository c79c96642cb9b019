/**
 * What is said right after something was booked or shown, without naming it again: 비 온대 모레로 미뤄줘, 그거 토요일에 한 거야, 취소해줘 딴데서 한대. It is
 * about that thing where one clause sets something new and names nothing but the thing itself. The others say why.
 */
import { isAnyShop, soundsLikeCustomer } from '../../books/titles/new-client';
import { hasProduct } from '../../books/titles/priced-parts';
import { findAmounts } from '../../korean/money/amounts';
import { findParties } from '../../korean/names/parties';
import type { Span } from '../../korean/span';
import { wordsLeft } from '../../korean/text';
import { isProductOrSpecWord } from '../../korean/trade-words';
import { endsClause, findVerbs, isOfMoney, isPredicate, type VerbSpan } from '../../korean/verbs';
import type { IntentOf, ParsedIntent } from '../intent';
import { ASKS_WHERE_TO, CALLED_OFF, IS_DAY, weekOf } from './events/change-event';
import { readFacts } from './facts';
import { isAsking, readSentence, type Surroundings } from './reading';
import { parseLocalKoreanCommand } from './rules';

/** What was booked or shown last, as it stands now. */
interface LastThing {
  party: string;
  title: string;
  date: string;
}

/** What points to it, and what stays as it was: 그거, 방금 넣은 거, 거기, 같은 시간에. */
const POINTS =
  /^(?:아|앗|어|참|잠깐만?|아니[다야]?|응|네|다시|그냥|일단|좀|바로|지금|하나|같은|시간(?:에|은|대로)?|그대로|거긴?|거기[는서]?|[그이저]|방금|아까|금방|집|공사|작업|일|(?:사장|대표|원장|실장|점장|고객|손)님|한|넣은|등록한|적은|말한|(?:[그이저]|방금|아까|금방|넣은|적은)?(?:거|꺼|것|건|일정)[를을은는만]?)$/;
/** What anything can be said to do on a day: 하기로 했어, 한 거야, 가, 간대. */
const ANY_VERB =
  /^(?:하(?:자|기로|재|죠|지|시|네)\S*|한(?:대요?|다고|다네|[거꺼]\S*)?|할(?:게|거|까|래)\S*|해(?:줘|요|야|주세요|달래)?|했\S*|가(?:자|기로|요|야|재|네)?|간(?:대요?|다고|다네|[거꺼]\S*)?|갈(?:게|거|래)\S*|갔\S*|오(?:래요?|라고|기로|재|셔)\S*|온(?:대요?|다고|[거꺼]\S*)|왔\S*|[돼된될됐]\S*|(?:좋|괜찮|편하|낫|나[을은])\S*|[거꺼것](?:야|네|다|예요|였\S*|같\S*)|같\S*)$/;
const IS_INSTEAD = /^(?:말고|아니고|아니라)$/;
const ENDS_SENTENCE = /(?:[어아여야워와해돼둬줘]요?|[자지죠대래재다음함게네듯])$/;
const withoutParticle = (word: string) => word.replace(/(?<=..)(?:에서|[은는을를이가만도에])$/, '');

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

/** 헬스장 of 해오름헬스, 한의원 of 늘봄한의원, 시공 of 간판 시공 */
const isOwn = (word: string, { party, title }: LastThing) =>
  word.length > 1 &&
  (`${party} ${title}`.includes(word) || (word.length > 2 && party.includes(word.slice(0, -1))));

const wordsIn = (text: string) =>
  text
    .split(/[\s,.!~]+/)
    .filter(Boolean)
    .map(withoutParticle);

/** Other goods that were called off or moved, another sum, somebody else: that is a matter of its own, and no reason. */
function isOther({ text, verbs }: Clause, thing: LastThing, { parties }: Surroundings): boolean {
  const isChange = verbs.some(({ verb }) => ['cancel', 'move', 'finish', 'work'].includes(verb));
  return (
    findAmounts(text).length > 0 ||
    findParties(text, parties).some(({ isCertain, name }) => isCertain && !isOwn(name, thing)) ||
    wordsIn(text).some(
      (word) =>
        !isOwn(word, thing) &&
        ((soundsLikeCustomer(word) && !isAnyShop(word)) || (isChange && isProductOrSpecWord(word))),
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
function bareOrder({ text, verbs }: Clause, thing: LastThing, around: Surroundings): Order | undefined {
  const moved = verbs.find(({ verb, isNegated }) => verb === 'move' && !isNegated);
  const said = moved && text.slice(moved.start, moved.end);
  const order = moved ? `${text.slice(0, moved.start)}${/[당땡]/.test(said!) ? '당겨' : '미뤄'}줘` : text;
  const words = order.split(' ');
  const isMeant = (word: string) => POINTS.test(word) || isOwn(word, thing);
  const own = words.findIndex((word) => !isMeant(word) && !isMeant(withoutParticle(word)));
  for (const rest of [order, words.slice(own).join(' ')]) {
    const found = parseLocalKoreanCommand(`일정 ${rest}`, around);
    if (found?.action !== 'update_event') continue;
    const { keyword, vendorName, date, isAll, isLastCreated, partOfDay } = found.params;
    if (!(keyword || vendorName || date || isAll || isLastCreated || partOfDay)) return found.params;
  }
  return undefined;
}

function changeIn(clause: Clause, thing: LastThing, around: Surroundings): Change | undefined {
  const { text, verbs } = clause;
  const { days, times } = readFacts(text, around);
  const [day, time] = [days.at(-1), times.findLast(({ isRough }) => !isRough)];
  const isMeant = (word: string) => POINTS.test(word) || isOwn(word, thing);
  const wordsBeside = (known: readonly Span[]) => wordsIn(wordsLeft(text, known));
  const last = verbs.at(-1);
  const off = CALLED_OFF.exec(` ${text}`);
  if (off || (last?.verb === 'cancel' && !last.isNegated)) {
    const words = off ? wordsIn(text.slice(0, off.index)) : wordsBeside([...days, ...times, last!]);
    const isThatDay = days.every(({ from }) => from === thing.date);
    const named = words.filter((word) => !POINTS.test(word));
    return isThatDay && words.every(isMeant) ? { kind: 'off', named } : undefined;
  }
  // 수요일에 준대, of money that was promised: it comes later.
  const isPromise = findVerbs(thing.title).some(isOfMoney);
  const isMoney = last && isOfMoney(last) && !last.isNegated;
  const isPutOff = isMoney && isPromise && last.mood === 'coming';
  if (isMoney && !isPutOff && ['done', 'coming'].includes(last.mood)) {
    const isAll = wordsBeside([...days, last]).every((word) => isMeant(word) || /^돈[은도]?$/.test(word));
    const told = [...days, last].map((span) => text.slice(span.start, span.end)).join(' ');
    return isAll ? { kind: 'money', told, verb: last } : undefined;
  }
  const end = Math.max(day?.end ?? 0, time?.end ?? 0);
  if (!end) {
    const order = bareOrder(clause, thing, around);
    return order && { kind: 'order', order };
  }
  // 월요일에 달기로 했어, 설치하기로 했어: what is done there anyway
  const isItsWork = ({ verb, start }: VerbSpan) =>
    (verb === 'work' && thing.title.includes(text.slice(start, start + 2))) ||
    (text.startsWith('달', start) && hasProduct(thing.title) && !/실측|미팅|상담/.test(thing.title));
  const changes = verbs.filter(
    (verb) =>
      !verb.isNegated &&
      (['move', 'correct'].includes(verb.verb) ||
        (isPutOff && verb === last) ||
        (verb.mood === 'coming' && isItsWork(verb))),
  );
  const left = wordsLeft(text, [...days, ...times, ...changes]);
  const [before, behind] = [wordsIn(left.slice(0, end)), wordsIn(left.slice(end))];
  const when = text.slice(0, end);
  const isTo = when.endsWith('로');
  const isVerb = (word: string) =>
    ANY_VERB.test(word) || (isTo && ENDS_SENTENCE.test(word) && !isProductOrSpecWord(word));
  // 금요일까지 해줘야 돼, but 9시까지 오래
  const isDue = when.endsWith('까지') && !/^[오와온올가간갈]/.test(behind[0] ?? '');
  const isSet =
    isTo ||
    changes.length > 0 ||
    behind.some(isVerb) ||
    IS_DAY.test(when) ||
    before.some((word) => /^(?:시간|날짜)$|^아니[야다]?$/.test(word) || IS_INSTEAD.test(word));
  const isAllMeant =
    before.every((word) => isMeant(word) || IS_INSTEAD.test(word)) &&
    behind.every((word) => isMeant(word) || isVerb(word));
  if (!isSet || !isAllMeant || isDue) return undefined;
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

/** What the words set of it; nothing where they are about anything else. */
export function changeOfLast(said: string, thing: LastThing, around: Surroundings): Change | undefined {
  if (isAsking(readSentence(said, around))) return undefined;
  const clauses = clausesIn(said);
  for (const clause of clauses.toReversed()) {
    const change = changeIn(clause, thing, around);
    if (change)
      return clauses.some((other) => other !== clause && isOther(other, thing, around)) ? undefined : change;
  }
  return undefined;
}
