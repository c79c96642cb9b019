/** Lines that tell of several matters, each with a party of its own: "정우 100 대박 20 입금", "하늘카페는 3시 정우는 내일 11시로 변경". */
import { addDays, spokenDay, today } from '../../core/values/dates';
import { findDays } from '../../korean/days';
import { lengthsIn } from '../../korean/lengths';
import { IN_PAST } from '../../korean/looking';
import { findAmounts } from '../../korean/money/amounts';
import type { PartyNames } from '../../korean/names/parties';
import { FORM_OF_ADDRESS } from '../../korean/names/residents';
import { billIn } from '../../korean/own-costs';
import { ownVerbs } from '../../korean/own-verbs';
import type { Span } from '../../korean/span';
import { collapseSpaces, withoutSpans, wordsLeft } from '../../korean/text';
import { findTimes } from '../../korean/times';
import {
  EMPLOYEE,
  HIRED_PERSON,
  isAct,
  isNobody,
  isOfTrade,
  isSupplyShop,
  isWorker,
  peopleNamedIn,
  withNamesJoined,
} from '../../korean/trade-words';
import { likelihood, likelyNames } from '../../korean/usage/usage';
import { endsClause, findVerbs, isOfMoney, saidInFull, type VerbSpan } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { isOnlySupplier } from '../party/directory';
import { partyNames } from '../party/vendors';
import { sumOf } from '../rules/amounts';
import { clauseStarts, ENDS } from './clauses';
import { isAnyShop, soundsLikeCustomer, withoutParticle } from './new-client';
import { namesGoods } from './priced-parts';
import { mattersOfParty } from './statements';
import { findCustomers } from './title-client';
import { unitPricesIn, withoutNetPrice, withPriceInUnits } from './told-sums';

/** 하늘카페 말고 미소치과: only one of them is meant. */
const IS_INSTEAD = /말고|아니[고라]|대신/;
/** 하늘카페랑, 실측이랑, 100만원, */
const JOINED = /(?:(?<=[^\s,·])(?:이?랑|하고|[와과도])|\s?[,·+]|\s(?:그리고|및))\s$/;
const JOINED_NAME = /(?:이?랑|하고|[와과,])$/;
/** 둘 다 취소, 5만원씩 입금, 납품 두 군데요: what is said of all is true of each. */
const OF_EACH =
  /(?<!\S)(?:(?:[두세네]|\d)\s?(?:군데|곳)\S*|(?:둘|셋|모두)\s?다|모두|각각|각자|각)\s|(?<=[가-힣\d])씩(?=\s|$)/g;
const IS_EACH = /(?<!\S)각[각자]?\s|(?<=[만천백원\d])씩(?=\s|$)/;
/** 이씨 18만원 최씨 16만원 둘다 줬어 */
const BOTH = /(?<!\S)(?:둘|셋)\s?다\s/g;
/** The 100 of "정우 100" */
const SHORT_SUM = /(?<=\s)[1-9]\d{0,3}(?=[\s,]|$)/g;
const TO = /(?:으?로|에)$/;
/** 썬팅|하러 가고 */
const GOES_TO = /(?<=[가-힣]{2})하러\s가[가-힣]*$/;
/** 주기로 했는데, 잡았고 */
const WAS_SAID = new RegExp(`(${IN_PAST})(?:고|는데|지만)$`);
/** 정우빌라 101호 누수 15만, 302호 실리콘 8만: in the same house */
const NEXT_HOME =
  /(?<=(?<!\S)([가-힣]\S*(?:\s\d+동)?)\s\d{3,4}호\s.*\d[천백만]*원?,?\s)\d{3,4}호(?=\s)|(?<=(?<!\S)([가-힣]\S*)\s\d{3,4}동\s.*\d[천백만]*원?,?\s)\d{3,4}동(?=\s)/g;
const NEXT_DAY = /(?<!\S)(?:다음\s?날|이튿날)(?:에|은|엔)?(?!\S)/;
/** 15일 실측하고 다음날 시공 */
const withNextDay = (text: string) =>
  text.replace(NEXT_DAY, (said, at: number) => {
    const day = findDays(text.slice(0, at), { today: today() }).at(-1);
    return day ? spokenDay(addDays(day.to, 1)) : said;
  });
/** 수전교체 9만이랑 옆에 하얀세탁소: only where the next one is */
const NEXT_DOOR = /(?<=\d\S*\s)(?:그\s)?(?:바로\s)?(?:[옆앞뒤]에|(?:건너|맞은)편에?)\s(?=[가-힣]{3})/g;

/** 취소하고, 받아서, but neither 받은 nor 끝나고 */
const isClause = (text: string, { verb, mood, start, end }: VerbSpan) =>
  verb !== 'work' &&
  !['modifier', 'condition', 'question'].includes(mood) &&
  (mood !== 'link' || /(?<!끝나)(?:고|는데|지만|[아어해]서)$/.test(text.slice(start, end)));
const changesJob = ({ verb }: VerbSpan) => ['cancel', 'finish', 'move', 'correct'].includes(verb);

interface Named extends Span {
  name: string;
}

/** 카페 여울목, 윤태호 고객님, 정우빌라 101호, 102호, but neither 정우식 남기철 nor 하늘카페랑 미소치과 */
const goesOn = (former: string, between: string, word: string) =>
  /^\d/.test(word)
    ? /^[\d\s,]+$/.test(between)
    : between === ' ' && (IS_ADDRESS.test(word) || isAnyShop(former));
const IS_ADDRESS = new RegExp(`^${FORM_OF_ADDRESS}`);

/** Words that are likely names, each clause judged as if it stood alone: so do most sentences from which that was learned. */
function likelyIn(text: string) {
  const starts = clauseStarts(text);
  const words = starts.flatMap((from, at) =>
    likelyNames(text.slice(from, starts[at + 1]).replace(ENDS, '')).map(({ word, start, likelihood }) => ({
      ...{ name: withoutParticle(word), likelihood, start: from + start, end: from + start + word.length },
      // But 다온학원 3층
      isBeforeSum: /^\s\d[\d,.]*(?:[천백만원]|\s|$)/.test(text.slice(from + start + word.length)),
    })),
  );
  // But 디씨 is no Mr 디.
  const isKnownKind = (name: string) =>
    !findVerbs(name)[0] && (soundsLikeCustomer(name) || isSupplyShop(name) || HIRED_PERSON.test(name));
  const seemsNamed = ({ name, likelihood }: (typeof words)[number]) =>
    likelihood > (isKnownKind(name) ? 0.1 : 0.5);
  const isRow = words.some((word) => word.isBeforeSum && seemsNamed(word));
  // 참숯골 80만 입금 / 별내음 25만 입금, 박기공 28만 조공 16만: what stands where others are named is rather a name.
  const isAlike = ({ name, likelihood, isBeforeSum }: (typeof words)[number]) =>
    isRow && isBeforeSum && (likelihood > 0.05 || isWorker(name));
  // 늘봄세탁소 까치문구 5만씩, but not 늘봄세탁소 시트 5만씩
  const isBesideName = ({ name, start, likelihood, isBeforeSum }: (typeof words)[number]) =>
    isBeforeSum &&
    likelihood > 0.02 &&
    !isOfTrade(name) &&
    IS_EACH.test(text) &&
    words.some((word) => word.end + 1 === start && seemsNamed(word));
  const isNone = (name: string) =>
    name.length < 2 || (isNobody(name) && !isWorker(name)) || isAct(name) || endsClause(name);
  return words.filter(
    (word) => !isNone(word.name) && (seemsNamed(word) || isAlike(word) || isBesideName(word)),
  );
}

const COMPANION = /\S+(?:랑|하고|[와과])(?=\s(?:같이|함께)(?![가-힣]))/g;
/** Whom the line names, also those whom the books don't know. */
function partiesIn(text: string, names: PartyNames): Named[] {
  // 하나에 4만원, 내일 토요일이지만, 동철이랑 같이; also where a 내일디자인 is known
  const others = [
    ...findAmounts(text).filter(({ per }) => per),
    ...findDays(text, { today: today() }),
    ...Array.from(text.matchAll(COMPANION), ({ 0: said, index: start }) => ({
      start,
      end: start + said.length,
    })),
  ];
  const isWithin = (spans: readonly Omit<Span, 'kind'>[], { start, end }: Omit<Span, 'kind'>) =>
    spans.some((span) => span.end > start && span.start < end);
  const parties: Named[] = findCustomers(text, names).filter(
    (party) => party.isCertain || !isWithin(others, party),
  );
  for (const { name, start, end } of likelyIn(text)) {
    if (isWithin([...parties, ...others], { start, end })) continue;
    const former = parties.findLastIndex((party) => party.end <= start);
    const { name: first = '', start: from = 0, end: behind = 0 } = parties[former] ?? {};
    if (first && goesOn(first, text.slice(behind, start), name))
      parties[former] = { kind: 'party', start: from, end, name: `${first} ${name}` };
    else parties.push({ kind: 'party', start, end, name });
  }
  // 하늘카페 입금 30만원 미소치과로 바꿔줘: that is what it becomes.
  const isGoal = ({ start, end, name }: Named) =>
    !name.endsWith('로') && (text.startsWith('로', end) || text.slice(start, end).endsWith('로'));
  return parties.filter((party) => !isGoal(party)).sort((a, b) => a.start - b.start);
}

/** 이랑 | 관리비, but neither 중에 nor 작년엔 */
const COST = /(?<=^(?:이?랑|하고|[와과,])?\s*)(?!(?:이?랑|하고|[와과])\s)[가-힣](?:.*[^에엔\s])?(?=\s*$)/;
/**
 * 월세 88만원이랑 관리비 12만원, 김씨 18만원 식대 3만원: costs of different kinds are booked apart, so each stands for its matter as a name does. Of
 * a client's job they are one.
 */
function withCosts(text: string, named: Named[]): Named[] {
  const units = unitPricesIn(text).map(({ start }) => start);
  const sums = findAmounts(text).filter(({ role, start }) => role !== 'vat' && !units.includes(start));
  const shops = named.filter(({ name }) => isSupplyShop(name) || isOnlySupplier(name));
  const isOfClient = named.some(
    (party) => !isWorker(party.name) && !peopleNamedIn(party.name) && !shops.includes(party),
  );
  const pieces = sums.map(({ end }, at) => text.slice(sums[at - 1]?.end, end));
  if (!sums[1] || isOfClient || likelihood('income', text) > 0.1) return named;
  // 점심 2만원 저녁 3만원 총 5만원, 월세 88만원 중에 50만원
  const all = sumOf(sums, ({ value }) => value);
  if (sums.some(({ value, end }) => (sums[2] && value * 2 === all) || /^\s?중/.test(text.slice(end))))
    return named;
  const clauses = clauseStarts(text);
  const costs = sums.map(({ start: to }, at): Named => {
    const former = sums[at - 1]?.end ?? 0;
    const from = Math.max(former, clauses.findLast((clause) => clause < to) ?? 0);
    const [payee] = within(named, from, to);
    const bill = billIn(pieces[at]!);
    const day = findDays(text.slice(from, to), { today: today() }).at(-1)?.end ?? 0;
    // 관리비, 인부 둘, which others may pay as well
    const [name = ''] = bill ? [bill] : (COST.exec(text.slice(from + day, to)) ?? []);
    const start = text.indexOf(name, from + (bill ? 0 : day));
    return payee ?? { kind: 'party', name, start, end: start + name.length };
  });
  // 두리목재 120만원 갚고 각재 33만원어치 가져왔어: from there as well
  const isSoldThere = costs.some(
    (cost, at) => !named.includes(cost) && !billIn(pieces[at]!) && shops.some(({ end }) => end <= cost.start),
  );
  // 용달 5만원인데 잔돈 없어서 6만원 줬어, 340만원이고 그중 35만원은 받았어
  return !isSoldThere &&
    costs.every(({ name }) => name && !endsClause(name) && !name.startsWith('그중')) &&
    named.every((party) => costs.includes(party))
    ? costs
    : named;
}

/** What a line names, where names are out of the others' sight. */
function factsOf(text: string, parties: readonly Named[]) {
  // 김반장 2일 60만원: so long he has worked.
  const visible = withoutSpans(text, [...parties, ...lengthsIn(text)]);
  const days = findDays(visible, { today: today() });
  const whens: Span[] = [...days, ...findTimes(visible)];
  const amounts: Span[] = findAmounts(visible).filter(({ role }) => role !== 'vat');
  const rest = withoutSpans(visible, [...whens, ...amounts]);
  const short = Array.from(rest.matchAll(SHORT_SUM), ({ 0: sum, index: start }) => ({
    ...{ kind: 'amount', start, end: start + sum.length },
  }));
  const sums = [...amounts, ...short];
  const verbs = ownVerbs(visible).filter((verb) => isClause(visible, verb));
  return { text, parties, days, whens, sums, values: [...sums, ...whens], verbs };
}
type Facts = ReturnType<typeof factsOf>;

const within = <S extends Span>(spans: readonly S[], from: number, to = Number.POSITIVE_INFINITY) =>
  spans.filter(({ start, end }) => start >= from && end <= to);

/** 끝나고 하늘카페 가야 돼, but not 35만원 지급했어 하늘카페 현장 */
const IS_TO_DO = /[가-힣]야\s?[되돼된됨하해함한]/;

/** Where each matter begins. `isShared`: they have one verb, or one sum for each. */
function startsOf({ text, parties, whens, sums, values, verbs }: Facts) {
  const before = ({ start }: Span) => whens.find(({ end }) => end <= start && !text.slice(end, start).trim());
  // 금요일 하늘카페 시공 월요일 미소치과 실측: each day stands before its party.
  const lead = before(parties[0]!)?.kind;
  const isOfEach = text.search(OF_EACH) >= 0;
  // 내일 하늘카페랑 미소치과 실측, but 이대리랑 하늘카페 실측
  const isVisit =
    !sums[0] &&
    whens[0] !== undefined &&
    !parties.some(({ name }) => EMPLOYEE.test(name.replace(JOINED_NAME, '')) || peopleNamedIn(name));
  const isForAll = isOfEach || isVisit || verbs.slice(-1).some(changesJob);
  const clauses = clauseStarts(text);
  const exact = values.filter((value) => !('isRough' in value && value.isRough));
  const starts = [0];
  let isShared = false;
  for (const party of parties.slice(1)) {
    const from = starts.at(-1)!;
    const when = before(party);
    const clause = clauses.findLast((at) => at > from && at <= party.start);
    // 실측 가고 | 화요일 3시에는 서담한의원, 25만원, | 보조 장민수
    const isBehind =
      clause && within([...values, ...verbs], from, clause)[0] && within(parties, from, clause)[0];
    const isAlone = isBehind && !within(parties, clause, party.start)[0];
    const start = isAlone ? clause : when && when.kind === lead ? when.start : party.start;
    const [former] = within(parties, from, start);
    // 중 10만원 주고 나머지는 말일 하늘카페, 선금 100만원 보냄 하늘카페: that is where all of it went.
    const isSite =
      clause &&
      !text.slice(party.end).trim() &&
      (within(sums, clause, party.start)[0] || /^(?:나머지|잔금)/.test(text.slice(clause, party.start)));
    if (!former || former.name === party.name || isSite) continue;
    const isTold =
      (isAlone && (within([...exact, ...verbs], start)[0] || IS_TO_DO.test(text.slice(party.end)))) ||
      [sums, whens, verbs].some((spans) => within(spans, from, start)[0] && within(spans, start)[0]) ||
      // 하늘카페는 취소 | 대박포차는 토요일로
      (within(values, start)[0] &&
        within(verbs, from, start).some((verb) => verb.mood === 'link' || changesJob(verb)));
    // 하늘카페 김반장 2명 18만원씩: he has worked for them.
    const isAlike = peopleNamedIn(former.name) === peopleNamedIn(party.name);
    const isJoined =
      isForAll &&
      !within([...values, ...verbs], former.end, start)[0] &&
      (JOINED.test(text.slice(0, start)) || (isOfEach && isAlike));
    if (isTold || isJoined) starts.push(start);
    if (isJoined && !isTold) isShared = true;
  }
  return { starts, isShared, clauses };
}

/** "하늘카페랑 미소치과 둘다 입금됐어 30만원 45만원": as many sums as parties are theirs, one by one. */
function inTheirOrder({ text, parties, sums }: Facts): string[] | undefined {
  const isRow = (spans: readonly Span[]) =>
    spans.every(
      ({ start }, at) =>
        !at || /^[\s,·/+]*(?:(?:이?랑|하고|[와과])\s)?$/.test(text.slice(spans[at - 1]!.end, start)),
    );
  if (sums.length !== parties.length || !isRow(sums) || !isRow(parties)) return undefined;
  if (new Set(parties.map(({ name }) => peopleNamedIn(name) > 0)).size > 1) return undefined;
  const said = wordsLeft(text, [...parties, ...sums]).replace(/(?<!\S)[,·/+]+(?!\S)/g, ' ');
  const figures = sums.map(({ start, end }) => text.slice(start, end).trim());
  // 모란빌라 욕실타일 240만 계약금 100만: one deal, for goods that may as well be a shop's name.
  if (parties.some(({ name }) => isSupplyShop(name)) || figures.slice(1).some((sum) => /^\D/.test(sum)))
    return undefined;
  // 김씨 이씨 일당 18만원 16만원: both are wages.
  const [label = ''] = /^\D*/.exec(figures[0]!) ?? [];
  const told = parties.map(({ name }, at) => `${name} ${label}${figures[at]!.replace(label, '')} ${said}`);
  return told.map((matter) => collapseSpaces(matter.replace(OF_EACH, ' ')));
}

/** 다음주 수요일 실측 금요일 시공: days follow each other. */
function inOrder(matters: string[]): string[] {
  let last = '';
  return matters.map((matter) => {
    const [day, other] = findDays(matter, { today: today() });
    const isNext =
      day &&
      !other &&
      day.from < last &&
      !findAmounts(matter)[0] &&
      /^[월화수목금토일](?:요일|욜)/.test(matter.slice(day.start));
    const [next] = isNext ? findDays(matter, { today: last, looking: 'ahead' }) : [];
    last = next?.from ?? day?.from ?? last;
    return next
      ? `${matter.slice(0, next.start)}${spokenDay(next.from)} ${matter.slice(next.end).trimStart()}`
      : matter;
  });
}

function partedByParties(text: string, parties: readonly Named[]): string[] {
  const facts = factsOf(text, parties);
  const { values, verbs, days, whens, sums } = facts;
  const matched = inTheirOrder(facts);
  if (matched) return matched;
  const { starts, isShared, clauses } = startsOf(facts);
  const last = starts.at(-1)!;
  // 둘다 입금됐어 75만원: that may be both together.
  const each = text.search(IS_EACH);
  const isOfAll = isShared && each < 0 && !sums[1] && within(sums, verbs[0]?.end ?? text.length)[0];
  if (!last || isOfAll) return [text];

  // What stands behind the last one's sum or day, or in front of it where that is shared, is said of all.
  const name = within(parties, last)[0]!;
  const clauseEnd = clauses.find((clause) => clause > Math.max(name.end, isShared ? each : 0)) ?? text.length;
  const ofLast = within(values, name.end, clauseEnd);
  const verbStart = within(verbs, last)[0]?.start ?? clauseEnd;
  const valueStart = Math.min(verbStart, ...ofLast.map(({ start }) => start));
  // 하늘카페 50만 한빛상사 30만 어제 입금: a day behind all sums is that of each.
  const sum = within(sums, name.end, clauseEnd).at(-1);
  const exactDays = days.filter(({ from, to }) => from === to);
  const isDayOfAll = sum && exactDays.every(({ start }) => start >= sum.end);
  const valueEnd = Math.max(
    ...(isDayOfAll ? [sum] : ofLast).map(
      ({ start, end }) => end - (TO.exec(text.slice(start, end))?.[0].length ?? 0),
    ),
  );
  const ofAll = (said: string, isNameLast: boolean) => {
    // 오전에 하늘카페 오후에 미소치과 실측
    if (isNameLast && !isShared) return ` ${text.slice(name.end, clauseEnd)}`;
    if (isShared) return ` ${text.slice(said.includes(' ') ? valueStart : name.end, clauseEnd)}`;
    return text.slice(ofLast[0] ? valueEnd : verbStart, clauseEnd);
  };
  const first = parties[0]!;
  const [leadDay] = within(days, 0, first.start);
  const sayDay = leadDay ? `${text.slice(leadDay.start, leadDay.end).trim()} ` : '';
  const ahead = text.slice(0, first.start);
  // 오늘 두 군데 했어 | 하늘카페 …, 오늘 결제 싹 했어 | 하늘카페 42만 … 보냈어: that only announces them.
  const isAnnounced =
    clauses.includes(first.start) &&
    !namesGoods(ahead) &&
    (!ownVerbs(ahead).some(isOfMoney) || within(verbs, first.end)[0]);
  const lead = isAnnounced ? sayDay : ahead.replace(OF_EACH, '');
  // 간판 100만원 | 이준호 일당 15만원 지급: what is paid to one says nothing of another's bill.
  const isPaidOut = likelihood('income', text.slice(last)) < 0.1;
  const isOwnBill = (told: string) => isPaidOut && namesGoods(told) && likelihood('income', told) > 0.9;
  const isNamed = (start: number) => parties.some((party) => party.start === start);
  if (isAnnounced || starts.slice(1).every(isNamed)) starts[0] = first.start;
  // 하늘카페는 내일로 미루고 미소치과는 취소: ordered, as long as nothing says that it is done.
  const moodOf = (verb: VerbSpan) => {
    const { mood } = verbs.at(-1)!;
    return ['done', 'coming', 'order'].includes(mood) ? mood : changesJob(verb) ? 'order' : 'done';
  };
  const aloneIn = (matter: string) => `${matter} `.replace(isShared ? OF_EACH : BOTH, '').trim();
  const matters = starts.map((start, at) => {
    const end = starts[at + 1] ?? text.length;
    const said = text.slice(start, end).replace(/(?:[\s/]|\s그리고)+$/, '');
    // A day in front of the first party is that of all, unless the others have theirs. But what was done has no day to come.
    const isOther =
      within(days, start, end)[0] ||
      within(verbs, start, end).some(({ mood }) => ['done', 'link'].includes(mood));
    const isToCome = leadDay && leadDay.from > today() && clauses.includes(start) && isOther;
    const isLed = (!at || !isToCome) && isNamed(start);
    const isVisit =
      at &&
      !within(days, start, end)[0] &&
      (within(whens, start, end)[0] || !within([...sums, ...verbs], start, end)[0]);
    const day = isVisit && !isLed ? sayDay : '';
    // 내일 달력 납품 | 하늘카페
    const isBehindWork = isShared && !sums[0] && !text.slice(name.end).trim();
    const whole = isLed
      ? isBehindWork
        ? `${said.replace(JOINED_NAME, '')} ${lead}`
        : lead + said
      : day + said;
    if (start === last) return aloneIn(whole);
    const [verb] = within(verbs, start, end).slice(-1);
    if (verb) return saidInFull(whole.replace(/,$/, ''), moodOf(verb));
    const told = `${whole} `.replace(JOINED, '').trim().replace(WAS_SAID, '$1어').replace(GOES_TO, '');
    // 시트 14만 현금, 현수막 7만 외상: each says how it was paid.
    const own = within(values, within(parties, start, end)[0]!.end, end);
    const ending = `x${text.slice(Math.max(...own.map((value) => value.end)), end).trim()} `.replace(
      JOINED,
      '',
    );
    // 20일 하늘카페 현수막, 한빛상사 도배 끝냈어: work on a day to come is told in full.
    const isPlanned =
      within(days, at ? start : 0, end).some(({ from }) => from > today()) &&
      isOfTrade(told.split(' ').at(-1)!) &&
      !verbs.some((verb) => verb.verb !== 'finish' && changesJob(verb));
    if (!isShared && (isPlanned || (own[0] && ending.length > 2) || (sums[1] && isOwnBill(told))))
      return told;
    const isNameLast = within(parties, start, end)[0]!.end >= start + said.length;
    const borrowed = ofAll(told.slice(whole.length - said.length), isNameLast);
    const behind = /[가-힣]/.test(borrowed) ? borrowed : '';
    const full = (TO.test(behind.split(' ')[0]!) ? told.replace(TO, '') : told) + behind;
    return collapseSpaces(aloneIn(full));
  });
  // 정우는 내일 11시로 변경: the job is looked for by the name alone.
  const topics = parties.filter(
    (party) => !('isCertain' in party) && /[은는]$/.test(text.slice(party.start, party.end)),
  );
  return matters.map((matter) =>
    topics.reduce((said, { name, start, end }) => said.replace(text.slice(start, end), name), matter),
  );
}

/** 25만 받음/새봄분식 12만 */
const JOINED_NOTE = new RegExp(
  `(${wordsFor('transfer', 'receiveAll', 'came', 'means', 'credit')}|완료)\\/(?=[가-힣])`,
  'g',
);

/** What the line tells of each party, as a line of its own; the line itself where it tells of one. */
function toldOfEach(line: string, names: PartyNames = partyNames()): string[] {
  const typed = collapseSpaces(withNamesJoined(withoutNetPrice(line)).replace(JOINED_NOTE, '$1, '))
    .replace(NEXT_DOOR, '')
    .replace(NEXT_HOME, '$1$2 $&');
  const named = partiesIn(typed, names);
  // 철거비 30 폐기물 15 보냄
  const text = named[0] ? typed : withPriceInUnits(typed);
  const parties = withCosts(text, named);
  const last = parties.at(-1)!;
  // 하늘카페 잔금 받고 | 미소치과는 아직
  if (parties[1] && /^[은는]?\s아직(?:이\S*)?[.!~]*$/.test(text.slice(last.end)))
    return toldOfEach(saidInFull(text.slice(0, last.start).trim()), names);
  const told = parties[1] ? partedByParties(text, parties) : [];
  return told[1] ? told : [line];
}

const isWhole = (line: string) => line.trim().includes('\n') || IS_INSTEAD.test(line);

/**
 * The line's matters, each as a line of its own that every reader understands alike; the line itself where it tells of one. All ways of
 * entry ask here before they read anything.
 */
export const mattersIn = (line: string, names?: PartyNames): string[] =>
  isWhole(line) ? [line] : inOrder(toldOfEach(withNextDay(line), names).flatMap(mattersOfParty));

/** "정우 100 대박 20 입금" is the money of two, and neither's alone. */
export const tellsOfSeveral = (title: string): boolean =>
  /\d\D+\d|\d\S*씩/.test(title) && !isWhole(title) && toldOfEach(title)[1] !== undefined;
