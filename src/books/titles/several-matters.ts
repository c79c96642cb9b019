/** Lines that tell of several matters, each with a party of its own: "정우 100 대박 20 입금", "하늘카페는 3시 정우는 내일 11시로 변경". */
import { today } from '../../core/values/dates';
import { findDays } from '../../korean/days';
import { findAmounts } from '../../korean/money/amounts';
import type { PartyNames } from '../../korean/names/parties';
import { ownVerbs } from '../../korean/own-verbs';
import type { Span } from '../../korean/span';
import { collapseSpaces, withoutSpans } from '../../korean/text';
import { findTimes } from '../../korean/times';
import { isOfTrade, isSupplyShop } from '../../korean/trade-words';
import { saidInFull, type VerbSpan } from '../../korean/verbs';
import { partyNames } from '../party/vendors';
import { isLength } from './appointment';
import { PARTICLE, soundsLikeCustomer } from './new-client';
import { findCustomers } from './title-client';

/** 하늘카페 말고 미소치과, 100만원 중에 20만원: only one of them is meant. */
const IS_INSTEAD = /말고|아니[고라]|대신|(?<=\s|원)중에?\s/;
/** 하늘카페랑, 실측이랑, 100만원, */
const JOINED = /(?:(?<=[^\s,·])(?:이?랑|하고|[와과도])|\s?[,·+]|\s(?:그리고|및))\s$/;
/** 둘 다 취소, 5만원씩 입금: what is said of all is true of each. */
const OF_EACH = /(?<!\S)(?:(?:둘|셋|모두)\s?다|모두|각각|각자)\s|(?<=[만천백원\d])씩/g;
/** The 100 of "정우 100" */
const SHORT_SUM = /(?<=\s)[1-9]\d{0,3}(?=[\s,]|$)/g;
const TO = /(?:으?로|에)$/;

/** 취소하고, 받았어, but neither 받아서 nor 받은 */
const isClause = (text: string, { verb, mood, start, end }: VerbSpan) =>
  verb !== 'work' &&
  !['modifier', 'condition', 'question'].includes(mood) &&
  (mood !== 'link' || /(?<!끝나)(?:고|는데|지만)$/.test(text.slice(start, end)));

interface Named extends Span {
  name: string;
}

/** Whom the line names, also those whom the books don't know. */
function partiesIn(text: string, names: PartyNames): Named[] {
  const known = findCustomers(text, names);
  const strangers = Array.from(text.matchAll(/(?<!\S)[^\s,]+/g), ({ 0: word, index: start }) => {
    const name = word.replace(/(?:이?랑|하고|[은는도이가와과])$/, '').replace(PARTICLE, '');
    return { kind: 'party', start, end: start + word.length, name };
  }).filter(
    ({ start, end, name }) =>
      known.every((one) => one.end <= start || one.start >= end) &&
      (soundsLikeCustomer(name) || isSupplyShop(name)) &&
      !isOfTrade(name),
  );
  return [...known, ...strangers].sort((a, b) => a.start - b.start);
}

/** The line's matters, each as a line of its own; the line itself where it tells of one. */
export function mattersIn(line: string, names: PartyNames = partyNames()): string[] {
  const text = collapseSpaces(line);
  const parties = line.trim().includes('\n') || IS_INSTEAD.test(text) ? [] : partiesIn(text, names);
  const [first, second] = parties;
  if (!first || !second) return [line];
  const visible = withoutSpans(text, parties);
  const days = findDays(visible, { today: today() }).filter((day) => !isLength(text, day));
  const whens: Span[] = [...days, ...findTimes(visible)];
  const amounts = findAmounts(visible).filter(({ role }) => role !== 'vat');
  const plain = withoutSpans(visible, [...whens, ...amounts]);
  const short = Array.from(plain.matchAll(SHORT_SUM), ({ 0: sum, index: start }) => ({
    ...{ kind: 'amount', start, end: start + sum.length },
  }));
  const sums: Span[] = [...amounts, ...short];
  const verbs = ownVerbs(visible).filter((verb) => isClause(visible, verb));
  const within = <S extends Span>(spans: readonly S[], from: number, to = text.length) =>
    spans.filter(({ start, end }) => start >= from && end <= to);

  // 금요일 하늘카페 시공 월요일 미소치과 실측: each day stands before its party.
  const before = ({ start }: Span, kind?: string) =>
    whens.find(
      (when) => when.end <= start && !text.slice(when.end, start).trim() && (!kind || when.kind === kind),
    );
  const lead = before(first);
  const headOf = (party: Named) => (lead && before(party, lead.kind)?.start) ?? party.start;
  const starts = [0];
  const isOfEach = OF_EACH.test(text);
  const order = verbs.at(-1);
  const isForAll = isOfEach || ['cancel', 'finish', 'move', 'correct'].includes(order?.verb ?? '');
  let isShared = false;
  for (const party of parties.slice(1)) {
    const [from, start] = [starts.at(-1)!, headOf(party)];
    const [former] = within(parties, from, start);
    if (!former || former.name === party.name) continue;
    const isTold =
      [sums, whens, verbs].some((spans) => within(spans, from, start)[0] && within(spans, start)[0]) ||
      // 하늘카페는 취소됐고 | 대박포차는 토요일로
      (within(verbs, from, start).at(-1)?.mood === 'link' &&
        [...sums, ...whens].some((span) => span.start >= start));
    const isNamedAlone = ![...sums, ...whens, ...verbs].some(
      (span) => span.start >= former.end && span.end <= start,
    );
    const isJoined = isForAll && isNamedAlone && (JOINED.test(text.slice(0, start)) || isOfEach);
    if (isTold || isJoined) starts.push(start);
    isShared ||= isJoined && !isTold;
  }
  if (!starts[1]) return [line];

  const last = starts.at(-1)!;
  const [name] = within(parties, last);
  const values = [...within(sums, name!.end), ...within(whens, name!.end)];
  const verbStart = within(verbs, last)[0]?.start ?? text.length;
  const coreEnd = ({ start, end }: Span) => end - (TO.exec(text.slice(start, end))?.[0].length ?? 0);
  const valueEnd = values[0] ? Math.max(...values.map(coreEnd)) : verbStart;
  const valueStart = Math.min(verbStart, ...values.map(({ start }) => start));
  return starts.map((start, at) => {
    const prefix =
      at && !before(parties.find((party) => party.start >= start)!, lead?.kind)
        ? text.slice(0, first.start)
        : '';
    const end = starts[at + 1] ?? text.length;
    if (start === last) return collapseSpaces(`${prefix}${text.slice(start)}`.replace(OF_EACH, ''));
    const said = text.slice(start, end);
    if (within(verbs, start, end)[0]) return prefix + saidInFull(said.trim().replace(/,$/, ''), order?.mood);
    const own = said.replace(JOINED, '').trim();
    const hasValue = [...sums, ...whens].some((span) => span.start >= start && span.end <= end);
    const ownWords = own.includes(' ');
    const shared =
      hasValue && !isShared ? text.slice(valueEnd) : text.slice(ownWords ? valueStart : name!.end);
    const told = TO.test(shared.split(' ')[0]!) ? own.replace(TO, '') : own;
    return collapseSpaces(
      `${prefix}${told}${hasValue && !isShared ? '' : ' '}${shared}`.replace(OF_EACH, ''),
    );
  });
}

/** "정우 100 대박 20 입금" is the money of two, and neither's alone. */
export const tellsOfSeveral = (title: string): boolean =>
  /\d\D+\d|\d\S*씩/.test(title) && mattersIn(title)[1] !== undefined;
