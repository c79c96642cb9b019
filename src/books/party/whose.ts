/**
 * Whose a name is, as somebody has written it. Whatever stands beside a known name may tell another party, and so may what
 * is left out, until a user has said that the two are one. Whoever chooses a party for money asks here.
 */
import { derived } from '../../core/data/derived';
import { eventsBy, perEvent } from '../../core/data/event-views';
import { commitRows } from '../../core/data/rows';
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';
import { addDays, today } from '../../core/values/dates';
import { compactName } from '../../core/values/text';
import { findParties, homeIn, partiesAlike, whoShare } from '../../korean/names/parties';
import { isCalledLikePerson, isFullName, personAt } from '../../korean/names/residents';
import { FAMILY, isOfTrade } from '../../korean/trade-words';
import { lastDayOfWork } from '../recurrence';
import { isSettlementVoucher, ledgerSideOf } from '../rules/classify';
import { DAYS_AROUND, wordsOfWork } from '../rules/job-costs';
import { readClient } from './client-record';
import { buildClientRecord, recordsForNewParty } from './clients';
import { eventsOfClient, isSupplier } from './directory';
import { readMemoTags, withSpelling } from './memo-tags';
import { firmOf, isNoParty, partyNames, resolveParty } from './vendors';

/** The owner and the contact on each client's card, without their titles: "윤지혜 실장". */
const peopleOnCards = derived(['cal_clients'], (): ReadonlyMap<string, readonly string[]> => {
  const people = new Map<string, string[]>();
  for (const card of state.clients) {
    if (card.is_deleted) continue;
    const { name, manager, memo } = readClient(card);
    const named = [manager, readMemoTags(memo).ceo ?? ''].map(
      (typed) => personAt(typed) || typed.split(' ')[0]!,
    );
    people.set(
      name,
      named.filter((person) => person.length > 2 && person !== name),
    );
  }
  return people;
});

/** Short firms are the beginning of too many words. */
const SHORTEST = 3;
const CUT_NAME = new RegExp(`^${FAMILY}[가-힣]?$`);

/** Banks write the firm's name with its owner's, "소담국수윤지혜", or only one of them, and cut off what is too long: "주식회사하늘카". */
function whoPayAs(written: string): string[] {
  const [name, isFirm] = [firmOf(written), firmOf(written) !== compactName(written)];
  if (name.length < SHORTEST) return [];
  return partyNames().filter((party) => {
    const firm = firmOf(party);
    const people = peopleOnCards().get(party) ?? [];
    const isPerson = (said: string) => people.includes(said) || isFullName(said) || isCalledLikePerson(said);
    if (people.includes(name) || (isFirm && firm.startsWith(name))) return true;
    if (firm.length < 2 || name === firm || /\s/.test(written.trim())) return false;
    if (name.endsWith(firm)) return isPerson(name.slice(0, -firm.length));
    const behind = name.startsWith(firm) ? name.slice(firm.length) : '';
    return isPerson(behind) || (firm.length >= SHORTEST && CUT_NAME.test(behind));
  });
}

interface PartyChoice {
  name: string;
  /** Nobody has this name yet. */
  isNew: boolean;
}

export interface Whose {
  /** The name as it is written. */
  written: string;
  /** Who is meant: a known party, or the written name when nobody is called like that. Empty while it is open. */
  party: string;
  isKnown: boolean;
  /** While it is open: whom it may mean, the likeliest first, and the new party last. */
  choices: readonly PartyChoice[];
}

const MOST_OFFERED = 3;

/** "대성치과 실측": every job has these. */
const IS_STEP = /^(?:실측|측정|상담|미팅|회의|답사|촬영|도면|검수|하자|배송)$/;
/** Of "김민수 분당 카페 인테리어" 분당 and 분당카페, but of "A3 코팅" nothing: the next customer's poster is on A3, too. */
const namesOfSite = perEvent((event) => {
  const words = wordsOfWork(event);
  const names = words.flatMap((word, at) =>
    !/^[가-힣A-Za-z]{2}/.test(word) || IS_STEP.test(word) || isOfTrade(word)
      ? []
      : [word, word + (words[at + 1] ?? '')],
  );
  return names.map(compactName).filter(Boolean);
});
/** A payment is no work: its title names who sent the money. */
const isWork = (event: CalendarEvent) =>
  Boolean(event.client_name) &&
  !event.is_deleted &&
  ledgerSideOf(event) !== 'purchase' &&
  !isSettlementVoucher(event);
const isGoingOn = (job: CalendarEvent): boolean =>
  ['unpaid', 'partial', 'billed'].includes(job.payment_status ?? '') ||
  addDays(lastDayOfWork(job), DAYS_AROUND) >= today();
const jobsBehind = eventsBy((event) => (isWork(event) && homeIn(event.title)) || undefined, {
  isReadAhead: true,
});
const jobsGoingOnAt = eventsBy(
  (event) => (isWork(event) && isGoingOn(event) ? namesOfSite(event) : undefined),
  { isReadAhead: true, key: today },
);
/** "서초빌라 302호" may be the site of a customer who is called otherwise, and so may 래미안 while the work there goes on. */
function customersAt(site: string): string[] {
  const jobs = homeIn(site) === site ? jobsBehind(site) : jobsGoingOnAt(compactName(site));
  return jobs.map(({ client_name }) => client_name!);
}

/** The site of somebody's work, as long as nobody is called so himself. */
export const openAtSite = (site: string): Whose | undefined =>
  resolveParty(site).exists ? undefined : openBetween(site, customersAt(site));

/** Who is short of time types 필라테스 for 하늘필라테스, and 서한 for "법무법인 서한". */
const whoEndWith = (name: string): string[] =>
  name.length > 1 ? partyNames().filter((known) => known.endsWith(name)) : [];

/** 한빛공업사 for 한빛자동차공업사: the first word of a name and its last are what people remember. */
function whoAreShortened(name: string): string[] {
  const isPart = (known: string, at: number) =>
    known.length > name.length + 1 && known.startsWith(name.slice(0, at)) && known.endsWith(name.slice(at));
  const places = Array.from({ length: name.length - SHORTEST }, (_, at) => at + 2);
  return /\d/.test(name) ? [] : partyNames().filter((known) => places.some((at) => isPart(known, at)));
}

/** "김영희 302호" for "푸른빌라 302호 김영희". */
function whoHaveWords(name: string): string[] {
  const words = name.split(' ');
  const has = (known: readonly string[]) => words.every((word) => known.includes(word));
  return words.length > 1 ? partyNames().filter((known) => has(known.split(' '))) : [];
}

/** Who builds there or sends the job, and who owns no house of that name: "대림건축 302호". */
const SENDS_JOBS = /(?:건축|건설|종합건설|인테리어|디자인|부동산|관리소|관리실)$/;

/** "한빛 302호" is how somebody calls 한빛빌라 302호, and "대림건축 302호" may be any 302호 that is known. */
function whoLiveBehind(name: string): readonly string[] {
  const [house = '', ...door] = homeIn(name) === name ? name.split(' ') : [];
  const residents = door[0] ? whoShare(door.join(' '), partyNames()) : [];
  const isSender = SENDS_JOBS.test(house) || resolveParty(house).exists;
  return isSender ? residents : residents.filter((resident) => resident.startsWith(house));
}

/** `written`: a name alone, without particles, as in a field or on a paper. */
export function whoseName(written: string): Whose {
  const { name, exists } = resolveParty(written);
  const settled = { written: written.trim(), party: name, isKnown: exists, choices: [] };
  if (exists || isNoParty(name)) return settled;
  const possible = [
    () => partiesAlike(name, partyNames()),
    () => whoShare(name, partyNames()),
    () => whoHaveWords(name),
    () => customersAt(name),
    () => whoLiveBehind(name),
    () => whoEndWith(name),
    () => whoAreShortened(name),
    () => whoPayAs(name),
  ];
  for (const find of possible) {
    const open = openBetween(name, find());
    if (open) return open;
  }
  return settled;
}

/** A name that these known parties may have. Who was meant the last time comes first, then whom the firm works for most. */
export function openBetween(written: string, known: readonly string[]): Whose | undefined {
  if (!known[0]) return undefined;
  const meantBefore = partyNames().spellings?.get(written);
  const rankOf = (name: string) => (name === meantBefore ? Infinity : eventsOfClient(name).length);
  // Of 김영희(수원) and "분당 김영희", either may be called 김영희.
  const namesakes = isCalledLikePerson(written) ? whoEndWith(written) : [];
  const offered = [...new Set([...known, ...namesakes])]
    .toSorted((a, b) => rankOf(b) - rankOf(a))
    .slice(0, MOST_OFFERED);
  const choices = [...offered.map((name) => ({ name, isNew: false })), { name: written, isNew: true }];
  return { written, party: '', isKnown: false, choices };
}

/** Who else signs with this name, whatever the firm has written beside it: a bank's slip says 김영희 for 김영희(신대방), too. */
export const othersCalled = (party: string): string[] =>
  partyNames().filter((name) => name.startsWith(party) && findParties(name, [party])[0]?.written === name);

/**
 * Keeps the user's answer for all devices of the firm: from now on `written` is another spelling of the party's name. An answer
 * that chose a new party needs no keeping: its name will be in the books.
 */
export async function keepSpelling({ written, choices }: Whose, party: string): Promise<void> {
  if (!choices.some(({ name, isNew }) => name === party && !isNew)) return;
  // 래미안 is the site of one customer now, and of another next month. A door stays his.
  const isSite = homeIn(written) !== written && !party.includes(written);
  if (isSite && customersAt(written).includes(party)) return;
  const card = recordsForNewParty(party, !isSupplier(party))[0] ?? buildClientRecord({ name: party });
  await commitRows({ cal_clients: [{ ...card, memo: withSpelling(card.memo ?? '', written) }] });
}
