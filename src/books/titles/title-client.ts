import { isMember } from '../../core/user/roles';
import { orderInMessage } from '../../korean/chat';
import { hasSum } from '../../korean/money/amounts';
import { isAboutWork } from '../../korean/names/beside-name';
import { isDistrict } from '../../korean/names/districts';
import {
  beginsWithParty,
  findParties,
  livesElsewhere,
  type PartyNames,
  type PartySpan,
  whoShare,
  withoutTitleOfAddress,
} from '../../korean/names/parties';
import {
  FORM_OF_ADDRESS,
  isCalledLikePerson,
  personAt,
  withoutAddressee,
  withSpacedDoors,
} from '../../korean/names/residents';
import { isBill } from '../../korean/own-costs';
import { collapseSpaces, withoutSpans, wordsLeft } from '../../korean/text';
import {
  FIRM_KIND,
  isFirmKind,
  isLaid,
  isOfTrade,
  isProductOrSpecWord,
  isRetailer,
  isSupplyShop,
  sellsToAnybody,
} from '../../korean/trade-words';
import { findVerbs, isOfMoney } from '../../korean/verbs';
import { isNoParty, partyNames, resolveCanonicalVendorName } from '../party/vendors';
import { openAtSite, openBetween, type Whose, whoseName } from '../party/whose';
import { titleWithoutTag } from '../rules/ledger/details';
import { appointmentIn } from './appointment';
import {
  CALLED,
  DWELLING,
  guessNewClient,
  isAnyShop,
  isCalledByTitle,
  isPrivateCustomer,
  NEIGHBOUR,
  VILLAGE,
  withoutParticle,
} from './new-client';

const WHERE = String.raw`(?:[정후]문 |건물 )?(?:옆|앞|뒤|건너편|맞은편|근처|위층|윗층|아래층)|같은 건물|건물|상가|지하|\d+층`;
const KIN =
  '형수|형님?|누님|누나|(?:남|여)?동생|처남|처형|처제|매형|매제|사촌|조카|친구|후배|선배|지인|건물주|집주인';
/** 하늘카페 옆 미용실, 하늘카페 사장님 형수 가게, 하늘카페 소개 둘리분식 */
const FINDS_OTHER = new RegExp(
  String.raw`^\s?(?:(?:(?:${WHERE})에?|(?:${KIN})(?:님|분)?네?|소개(?:로|한|해준|받은)?(?: ?온)?) )+`,
);
const NEXT_DOOR = /^\s?[옆앞뒷윗아랫]+집(?= )/;
const ENDS_NAME = /^(?:님|에서|에게|한테|에|께|네)(?=\s)/;
/** "미용실 간판 (하늘카페 옆)" */
const ONLY_TELLS_WHERE = /^\s?(?:옆|앞|뒤|건너편|맞은편|근처|소개로?|지인)\s*(?:\)|$)/;

/** The party with all that is written there, where that says more than its own name. */
function asWritten(text: string, party: PartySpan, { spellings }: PartyNames, next?: PartySpan): PartySpan {
  const { name, start, end } = party;
  const behind = text.slice(end);
  const more = (written: string, length: number, from = start): PartySpan => {
    // The user may have said that "하늘카페 2층 학원" is 하늘카페 itself.
    if (!written || written === name || spellings?.get(written) === name) return party;
    const particle = ENDS_NAME.exec(behind.slice(length))?.[0] ?? '';
    return { ...party, start: from, end: end + length + particle.length, isCertain: false, written };
  };
  const note = ONLY_TELLS_WHERE.exec(behind)?.[0];
  if (note) {
    const before = text.slice(0, start).replace(/[\s(,]+$/, '');
    return more(guessNewClient(collapseSpaces(before)), note.length, before.length);
  }
  const nextDoor = NEXT_DOOR.exec(behind)?.[0];
  if (nextDoor) return more(`${name} ${nextDoor.trim()}`, nextDoor.length);
  const where = FINDS_OTHER.exec(behind)?.[0];
  if (where) {
    const rest = behind.slice(where.length);
    const [next = ''] = rest.split(' ');
    if (isOfTrade(next) && !isAnyShop(next)) return party;
    const other = guessNewClient(rest);
    return other && !isAnyShop(other)
      ? more(other, where.length + other.length)
      : more(`${text.slice(start, end)}${where}${next}`, where.length + next.length);
  }
  // "정우건설 시청 현장" is where the firm builds, while 강남점 tells another client.
  if (/^ \S*[^점사\s] 현장/.test(behind)) return party;
  const said = text.slice(start, end).trimEnd();
  // "한일전기 하늘카페 콘센트" names two.
  const whole = guessNewClient(collapseSpaces(text.slice(start, next?.start)));
  // 대한아크릴에서 하늘카페 간판: so the name ends.
  const isWhole = !name.endsWith(said.at(-1)!) || /\d(?:동|호)$/.test(said);
  return whole.startsWith(`${said} `) && !isWhole ? more(whole, whole.length - said.length) : party;
}

/** "하늘카페 홍대점" isn't the 하늘카페 강남점 whom the firm knows, nor 마포구청 공원녹지과 its 마포구청 홍보과. */
function isOther(text: string, { name, part = '', start }: PartySpan): boolean {
  const whole = part && guessNewClient(collapseSpaces(text.slice(start)));
  return whole !== part && whole.startsWith(`${part} `) && !name.startsWith(whole);
}

/** The known parties of a text. Beside or through one of them, somebody else may be meant: only the user knows. */
export const findCustomers = (text: string, names: PartyNames): PartySpan[] =>
  findParties(text, names)
    .filter((party) => !isOther(text, party))
    .map((party, at, all) => (party.isCertain ? asWritten(text, party, names, all[at + 1]) : party));

export interface TitleClient {
  name: string;
  exists: boolean;
  /** While nobody has said whose the name is, there is none. */
  open?: Whose | undefined;
}

const OUTER_SEPARATORS = /^[\s·:_/|-]+|[\s·:_/|-]+$/g;

/** 김민수 고객, 101동 이사모님; but "하늘카페 고객님 전용 주차장" says whose it is. */
const ADDRESSED = new RegExp(`^${FORM_OF_ADDRESS}\\s+`);

/** An item's phrase without its client's name. */
export function withoutClient(phrase: string, client: string): string {
  // 최원장님 댁 문패
  const rest = withoutName(phrase, client).replace(/^댁(?:에서?)? /, '');
  return isPrivateCustomer(client) ? withoutAddressee(rest.replace(ADDRESSED, '')) : rest;
}

function withoutName(phrase: string, client: string): string {
  const text = phrase.trim();
  if (!client) return text;
  const known = findCustomers(text, partyNames()).filter(
    ({ name, written = name }) => written === client && (written === name || !text.startsWith(client)),
  );
  const [first = '', ...others] = text.slice(client.length).split(' ');
  const rest = beginsWithParty(text, client)
    ? withoutTitleOfAddress([withoutParticle(client + first).slice(client.length), ...others].join(' '))
    : wordsLeft(text, findCustomers(text, [client]));
  return collapseSpaces(known[0] ? wordsLeft(text, known) : rest).replace(OUTER_SEPARATORS, '');
}

const IS_PLACE = new RegExp(`(?:${FIRM_KIND}|${VILLAGE.source}|${NEIGHBOUR.source}|${DWELLING.source})$`);
/** "정자동 김씨", "대성건설 박과장" and "행복부동산 302호" aren't the 김씨, the 박과장 and the 302호 whom the firm knows. */
function isOfAnotherPlace(text: string, { name, start }: PartySpan): boolean {
  const before = text.slice(0, start).trimEnd();
  // "카페 박사장" says only what he has.
  const isSomeone = CALLED.test(name) || (isCalledByTitle(name) && !isFirmKind(before.split(' ').at(-1)!));
  return isSomeone && IS_PLACE.test(before);
}

/** "신대방 김영희" may be another than the known 김영희. Of a shop there is rarely a second one. */
function nameWithPlace(text: string, { name, start, isCertain }: PartySpan): string {
  if (!isCertain || !isCalledLikePerson(name)) return '';
  const before = text.slice(0, start).split(/\s+/).filter(Boolean);
  const place = before.slice(before.findLastIndex(isAboutWork) + 1);
  const last = place.at(-1) ?? '';
  return isDistrict(last) || IS_PLACE.test(last) ? `${place.join(' ')} ${name}` : '';
}

/** The known parties that stand whole in a title. Two of them are two jobs. */
export const clientsIn = (text: string) =>
  findCustomers(text, partyNames()).filter(
    (party) => party.isCertain && !isOfAnotherPlace(text, party) && !nameWithPlace(text, party),
  );

/** A name says nothing about money or time, as in 미수건설 and "아크릴 365 카페". The length stays. */
export const withoutNames = (text: string) => withoutSpans(text, clientsIn(text));

export const namesSeveralClients = (text: string) =>
  new Set(clientsIn(text).map(({ name }) => name)).size > 1;

/** The one known client that a title names, whatever else it says; empty for none or several. */
export function knownClientIn(title: string): string {
  const names = new Set(clientsIn(title).map(({ name }) => name));
  return names.size === 1 ? [...names][0]! : '';
}

/** The client of a job without a price, who may be new. A sum may be what the firm itself pays, so it names nobody new. */
export function clientOfVisit(typed: string): TitleClient {
  const title = withSpacedDoors(orderInMessage(typed, partyNames()));
  if (clientsIn(title)[0]) {
    const known = knownClientIn(title);
    return { name: known, exists: known !== '' };
  }
  const open = openNameIn(title);
  // "다온서점 7만원 받기로 함": a promise is somebody's.
  const isPromise = findVerbs(title).some((verb) => isOfMoney(verb) && verb.mood === 'coming');
  // "서초빌라 302호 잔금 300만": money makes nobody new, but may be of somebody who is known.
  if (open || (hasSum(title) && !isPromise)) {
    const plain = titleWithoutTag(title);
    const name = guessNewClient(collapseSpaces(wordsLeft(plain, appointmentIn(plain).days)));
    return { name: '', exists: false, open: open ?? newClient(name).open };
  }
  const name = guessNewClient(title);
  // 아침 8시 is no breakfast.
  const matter = withoutClient(collapseSpaces(wordsLeft(title, appointmentIn(title).times)), name);
  // "강남구청 자동차세", "한솔식당 회식", but not "마포구청 주차딱지 제작"
  const isPaid =
    (sellsToAnybody(name) || isRetailer(name) || name.endsWith('청')) &&
    isBill(matter) &&
    !matter.split(' ').some(isProductOrSpecWord);
  // "철물점 자재 찾기", "카센터 엔진오일 교환", "이준호 출장": no job is done for whoever only sells, or works here.
  const isNoClient = (isAnyShop(name) && isSupplyShop(name)) || (!hasSum(title) && isPaid) || isMember(name);
  return newClient(isNoClient ? '' : name);
}
export const visitedClientIn = (title: string): string => clientOfVisit(title).name;

/** A name that was read from a title where no known party's stands whole. */
function newClient(name: string): TitleClient {
  const whose = name ? whoseName(name) : undefined;
  return whose?.choices[0] ? { name: '', exists: false, open: whose } : { name, exists: false };
}

/** A known name of which more or less is said, so that it may be another party's. */
function openNameIn(title: string): Whose | undefined {
  for (const party of findCustomers(title, partyNames())) {
    const written = party.written || nameWithPlace(title, party);
    if (written) return openBetween(written, [party.name, ...(party.others ?? [])]);
  }
  const namesakes = namesakesIn(title);
  const names = namesakes.map(({ name }) => name);
  const [first = '', next = ''] = titleWithoutTag(title).split(' ');
  return (
    openBetween(namesakes[0]?.part ?? '', names) ??
    // "래미안 추가공사 16만원" sounds like a thing that is worked on, and of "치과 시트지" only the user knows which one.
    (guessNewClient(titleWithoutTag(title)) ? undefined : (openAtSite(first) ?? openShop(first, next)))
  );
}

/** A shop by its kind alone, of which the firm may know one. "카페 온도" is called so. */
function openShop(word: string, next: string): Whose | undefined {
  const whose = isAnyShop(word) && isOfTrade(next) ? whoseName(word) : undefined;
  return whose?.choices[0] && whose;
}

const DOOR_WITHIN = /(?<=(\S+)\s)(?:\d+동 ?)?\d+호(?![가-힣\d])/;
/** "현관중문 85만 1103호": behind a price or goods a door says where it is, where "서초빌라 1103호" is another house. */
function doorWithin(title: string) {
  const found = DOOR_WITHIN.exec(title);
  const [part = '', before = ''] = found ?? [];
  const isGoods = isProductOrSpecWord(before) || isLaid(before.slice(-2));
  return found && (hasSum(before) || isGoods) ? { start: found.index, part } : undefined;
}

/** Several who share the name that a title begins with: "박서연님 도배", "1203호 하자 보수"; of a house or a chain "래미안 도배". */
function namesakesIn(title: string, isHouseToo = false): PartySpan[] {
  const [, tags = '', door = ''] = /^((?:\[[^\]]*\]\s*)*)((?:\d+동 ?)?\d+호|\d+동)?/.exec(title)!;
  const rest = title.slice(tags.length);
  // "래미안 405호" is somebody else.
  const house = /^\S{2,}(?!\s(?:\d[\d-]*(?:동|호)|(?:\S+점|본사)(?![가-힣])))/.exec(rest)?.[0] ?? '';
  const person = personAt(rest);
  const first = door || person || (isHouseToo ? house : '');
  const said = first ? { start: tags.length, part: first } : doorWithin(title);
  if (!said) return [];
  const { start, part } = said;
  return whoShare(part, partyNames())
    .filter((name) => door || !livesElsewhere(name, title))
    .map((name) => ({ kind: 'party', start, end: start + part.length, name, isCertain: false, part }));
}

/** Whom a word may be short for, as 한빛 for 한빛건설: only the user can say so. */
export function proposedClientsIn(title: string): PartySpan[] {
  if (knownClientIn(title)) return [];
  const parts = findParties(title, partyNames()).filter(
    ({ part, end }) =>
      part &&
      // "루나네일 홍대점" is no short name of 루나네일 강남점.
      !/^\s*\S+점(?![가-힣])/.test(title.slice(end)),
  );
  return parts[0] ? parts : namesakesIn(title, true);
}

/** The title with the whole name of such a client. It counts once the user says so. */
export const offeredClients = (title: string) =>
  proposedClientsIn(title).map(({ name, start, part = '' }) => ({
    name,
    text: title.slice(0, start) + name + title.slice(start + part.length),
  }));

export function clientOfTitle(text: string, explicitClient: string): TitleClient {
  if (!isNoParty(explicitClient)) return resolveCanonicalVendorName(explicitClient);
  const [known] = clientsIn(text);
  if (known) return { name: known.name, exists: true };
  const open = openNameIn(text);
  if (open) return { name: '', exists: false, open };
  return newClient(guessNewClient(text));
}
