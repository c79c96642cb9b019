/**
 * Whether a sentence is about what was entered just before it, or names a matter of its own: somebody else, other goods, another visit.
 * Whoever names none corrects, moves or calls off that entry.
 */
import { isAnyShop, soundsLikeCustomer } from '../../books/titles/new-client';
import { findDays } from '../../korean/days';
import { findParties, type PartyNames } from '../../korean/names/parties';
import type { Span } from '../../korean/span';
import { findTimes } from '../../korean/times';
import { isAct, isProductOrSpecWord, PERSON } from '../../korean/trade-words';
import { beyond } from '../../korean/usage/features';
import { likelihood, likelyNames } from '../../korean/usage/usage';
import { endsClause, findVerbs, isPredicate, type VerbSpan } from '../../korean/verbs';

/** What was booked or shown last, as it stands now. */
export interface LastThing {
  party: string;
  title: string;
  date: string;
  /** It was sold or bought for a sum. */
  isPriced?: boolean;
}
type Named = Pick<LastThing, 'party' | 'title'>;

interface Clause {
  text: string;
  verbs: readonly VerbSpan[];
}
export function clausesIn(text: string): Clause[] {
  const verbs = findVerbs(text).filter(({ mood }) => mood !== 'noun' && mood !== 'modifier');
  const clauses = [''];
  for (const { 0: word, index } of text.matchAll(/[^\s,.!~]+/g)) {
    const last = clauses.length - 1;
    clauses[last] = `${clauses[last]} ${word}`.trim();
    const isEnd =
      verbs.some(({ end }) => end === index + word.length) ||
      endsClause(word) ||
      isPredicate(word) ||
      word === '해' ||
      /(?:[래대]요?|다(?:고|네|니까|는데|던데|더라)요?|때문에)$/.test(word);
    if (isEnd) clauses.push('');
  }
  return clauses.filter(Boolean).map((clause) => ({ text: clause, verbs: findVerbs(clause) }));
}

/** 헬스장 of 해오름헬스, 피아노학원 of 가온길피아노, 시공 of 간판 시공 */
export const isOwn = (word: string, { party, title }: Named) =>
  word.length > 1 && `${party} ${title}`.includes(word.slice(0, Math.max(2, Math.min(3, word.length - 1))));

const PARTICLE = /(?<=..)(?:에서|[거꺼]?[은는을를이가만도에값]|[거꺼])$/;
export const wordsIn = (text: string) =>
  text
    .split(/[\s,.!~]+/)
    .filter(Boolean)
    .map((word) => word.replace(PARTICLE, ''));

/** 목욜꺼, 오전 거 */
export const saysWhichOne = (text: string, { start, end }: Span) =>
  /[거꺼]$/.test(text.slice(start, end)) || /^\s?[거꺼]/.test(text.slice(end));

/** Of several things those that the words name best, by when they are, by their client or their goods: 오전꺼는 4시로, 은하거는 지워, 현수막은 빼줘. */
export function namedIn<T extends Named & { date: string; time: string }>(
  text: string,
  things: readonly T[],
  today: string,
): readonly T[] {
  const which = (span: Span) => saysWhichOne(text, span);
  const [day, part] = [findDays(text, { today }).find(which), findTimes(text).find(which)];
  if (day || part)
    return things.filter(
      ({ date, time }) => (!day || date === day.from) && (!part || time < '12:00' === part.from < '12:00'),
    );
  const words = wordsIn(text).filter((word) => /^\p{L}/u.test(word));
  const hits = things.map((thing) => words.filter((word) => isOwn(word, thing)).length);
  const most = Math.max(...hits);
  return most > 0 ? things.filter((_, at) => hits[at] === most) : [];
}

/** Words that name no matter of their own, whatever is told: 총, 하나, 더, 사흘이었어, 했어, 부속까지. */
const NAMES_NOTHING =
  /^(?:\d+|아니|아|앗|어|참|제가|내가|또|더|다시|총|다|전부|모두|하나|둘|셋|[한두세네]|하루|이틀|사흘|나흘|닷새|청구해야|돼|나머지|먼저|우선|[거꺼])(?:이?[었였]\S*|이?[다야네래]요?|[라고이가은는])?$/;
export const namesNothing = (word: string) =>
  NAMES_NOTHING.test(word) ||
  /..까지(?:해서)?$|^(?:사장|원장|사모)님(?:이|께서)?$/.test(word) ||
  /^[했됐줬](?:어|네|다|음|지|는데)?요?$/.test(word) ||
  endsClause(word);

const CHANGES_IT = ['cancel', 'move', 'finish', 'work', 'receive', 'pay', 'correct'];
function namesOther(
  { text, verbs }: Clause,
  thing: Named,
  { parties, today }: { parties: PartyNames; today: string },
): boolean {
  const isChange = verbs.some(({ verb }) => CHANGES_IT.includes(verb));
  // 오기사님 못 온대서: why, and not whose.
  const isReason = !isChange && !findDays(text, { today }).length;
  const likely = likelyNames(text).filter(({ start }) => !verbs.some((verb) => verb.start === start));
  const names = likely.flatMap(({ word, likelihood: isName }) =>
    isName > 0.9 ? word.replace(PARTICLE, '') : [],
  );
  // 미소는 of 미소치과, whom the books know
  const isMeant = (at: number) =>
    likely.some(({ start, likelihood: isName }) => start === at && isName > 0.1);
  // 실측, of a client whose sign was entered
  const isOtherVisit = verbs.some(({ verb, start, end }) => {
    const work = text.slice(start, end).replace(PARTICLE, '');
    return verb === 'work' && !isAct(work.slice(0, 2)) && !isOwn(work, thing);
  });
  return (
    isOtherVisit ||
    findParties(text, parties).some(
      ({ isCertain, name, start }) => (isCertain || isMeant(start)) && !isOwn(name, thing),
    ) ||
    wordsIn(text).some(
      (word) =>
        !isOwn(word, thing) &&
        !isAct(word) &&
        !namesNothing(word) &&
        (((soundsLikeCustomer(word) || names.includes(word)) &&
          !isAnyShop(word) &&
          !(isReason && PERSON.test(word))) ||
          (isChange && isProductOrSpecWord(word))),
    )
  );
}

export const namesNewMatter = (text: string, thing: Named, around: { parties: PartyNames; today: string }) =>
  clausesIn(text).some((clause) => namesOther(clause, thing, around));

/** That the words name no other matter speaks for a change: the odds of twenty to one. */
const UNNAMED = 3;
/** Of words that name no other matter: whether they change what stands there, and tell of nothing else. */
export const changes = (text: string, { party, title }: Named, before = UNNAMED) =>
  likelihood('change', beyond(text, `${party} ${title}`), before) > 0.5;
