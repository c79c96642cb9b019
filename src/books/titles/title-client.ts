/** Whom a title is for: a party that the firm knows, wherever its name stands, else the title's first words. */
import { derived } from '../../core/derived';
import { today } from '../../core/values/dates';
import { compactName } from '../../core/values/text';
import { findCodes } from '../../korean/codes';
import { findDays } from '../../korean/days';
import { findParties, type PartySpan, withoutLegalForm } from '../../korean/parties';
import { findQuantities } from '../../korean/quantities';
import { findSizes } from '../../korean/sizes';
import { collapseSpaces, withoutSpans, wordsLeft } from '../../korean/text';
import {
  BRANCH_SUFFIX_REGEX,
  FIRM_KIND,
  isNobody,
  isProductOrSpecWord,
  isSupply,
  PERSON,
} from '../../korean/trade-words';
import { isNoParty, knownVendors, resolveCanonicalVendorName } from '../party/vendors';
import { appointmentIn } from './appointment';

export interface TitleClient {
  name: string;
  exists: boolean;
}

const vendorNames = derived([], () => [...knownVendors().values()], knownVendors);

/** "현수막" may be a party's name too. Within a title it is the product. */
const isWhole = (text: string, { start, end, name, isCertain }: PartySpan) =>
  isCertain || (text.slice(start, end).startsWith(name) && !isProductOrSpecWord(name));

const OUTER_SEPARATORS = /^[\s·:_/|-]+|[\s·:_/|-]+$/g;
const PARTICLE = /(?:님|에서|에게|한테|에|께)$/;

/** How a job is done, or what a banner says, not whom it is for. */
const NO_CLIENT =
  /^(?:추가|긴급|급|급함|재작업|재시공|재제작|신규|추후|확인|서비스|기존|임대|매매|분양|개업|오픈|축하|환영|모집|행사|홍보|이벤트|세일|할인|졸업|입학|합격|승진|취임|결혼|돌잔치|환갑|칠순|창립|기념|신년|송년|연말|선거|금연|금지|출입금지|주차금지|접근금지|주의|경고|위험|안전|휴무|휴업|폐업|비상)$/;

/** An item's phrase without its client's name. */
export function withoutClient(phrase: string, client: string): string {
  const text = phrase.trim();
  if (!client) return text;
  // "김사장 소개 최사장 간판"
  const [introduced = '', named = ''] = new RegExp(`^.* (?:${KNOWS}) (.*)$`).exec(text) ?? [];
  if (introduced && named.startsWith(client)) return withoutClient(named, client);
  // 김영수(4444) is 김영수 in a title.
  const called = client.replace(/\([^()]+\)$/, '');
  if (called && called !== client && !text.includes(client)) return withoutClient(text, called);
  const known = findParties(text, vendorNames()).filter(({ name }) => name === client);
  const [person = '', ...after] = text.split(' ');
  if (!known[0] && PERSON.test(person) && after[0]?.startsWith(client))
    return withoutClient(after.join(' '), client);
  // "하늘 카페 스티커" for 하늘카페, who is new
  const words = text.split(' ');
  const end = words.findIndex((_, i) => compactName(words.slice(0, i + 1).join('')) === compactName(client));
  if (end > 0 && !known[0])
    return words
      .slice(end + 1)
      .join(' ')
      .replace(OUTER_SEPARATORS, '');
  const [first = '', ...others] = text.slice(client.length).split(' ');
  const rest = text.startsWith(client) ? [first.replace(PARTICLE, ''), ...others].join(' ') : text;
  return collapseSpaces(known[0] ? wordsLeft(text, known) : rest).replace(OUTER_SEPARATORS, '');
}

/** 현수막 for "현수막2개", "현수막(2개)" and "현수막600x900"; nothing for "12개". */
const withoutMeasures = (word: string) =>
  wordsLeft(word, [...findQuantities(word), ...findSizes(word)]).replace(/[\s()]/g, '');

/** 이장님댁, 김씨네 */
const HOUSEHOLD = /(?:.댁|[님씨장니]네)$/;
const VILLAGE = /(?:동|읍|면|리|마을|단지|역)$/;
/** 302호, 705-1203, and a plot's number */
const DOOR = /^(?:\d+호실?|\d{1,4}-\d{1,4}호?)$/;
const IS_FIRM = new RegExp(`${FIRM_KIND}$`);
const HAS_TENANTS = /(?:아파트|빌딩)$/;
const DWELLING = /(?:빌라|맨션|주택|원룸|오피스텔|아파트)$/;
const CROSSING = /(?:[사오삼]거리|로터리|시장)$/;

/** 3층 할머니, 윗집 아저씨 */
const NEIGHBOUR = /(?:집|\d층)$/;
/** What many private customers are called, so that only the place before it tells them apart. */
const CALLED =
  /^(?:[가-힣]{1,3}씨|(?:이모|고모|삼촌|할머니|할아버지|할매|할배|아주머니|아줌마|아저씨|어르신|어머니?|아버지?|형|누나|언니|새댁)님?|\d+호실?)네?$/;
/** "302호 명패" is a sign, whoever orders it. */
const SIGN = /(?:판|패|표찰|스티커|시트지?|사인|현수막|배너|번호)$/;

/** A business by its kind, as people call a shop whose name they don't know. */
const SHOP = new RegExp(`(?:${FIRM_KIND}|[가-힣](?:집|가게|회관)|경로당)$`);

/** Who lives there, not the place, which many customers share: "정자동 이사장님댁", "래미안 105동 1204호". */
function residentIn([place = '', ...words]: readonly string[]): string {
  if (IS_FIRM.test(place) && !HAS_TENANTS.test(place)) return '';
  const [next = ''] = words;
  const isPerson = PERSON.test(next) || (CALLED.test(next) && !DOOR.test(next));
  if (HOUSEHOLD.test(next) || ((VILLAGE.test(place) || NEIGHBOUR.test(place)) && isPerson))
    return `${place} ${next}`;
  const door = words.findIndex((word) => DOOR.test(word));
  const isAddress = words
    .slice(0, Math.max(0, door))
    .every(
      (word) => /^\d/.test(word) || DWELLING.test(word) || !(isNobody(word) || isProductOrSpecWord(word)),
    );
  if (door >= 0 && door < 3 && isAddress) return [place, ...words.slice(0, door + 1)].join(' ');
  // 은행사거리 수학학원
  return (VILLAGE.test(place) || CROSSING.test(place)) && SHOP.test(next) ? `${place} ${next}` : '';
}

/** A customer who is known by nothing but the door: "302호", "201동 1103호", "3층 할머니". */
function behindDoor(words: readonly string[]): string {
  const [first = ''] = words;
  if (!/^\d+(?:층|동|호실?)$/.test(first) || words.some((word) => SIGN.test(word))) return '';
  return residentIn(words) || (DOOR.test(first) ? first : '');
}

const isLegalForm = (word: string) => word !== '' && !withoutLegalForm(word).trim();
/** "주식회사 다온상사", "다온상사 주식회사": the form belongs to the name, on either side. */
function firmWithForm([first = '', second = '']: readonly string[]): string {
  const name = isLegalForm(first) ? second : isLegalForm(second) ? first : '';
  return name && !isNobody(name) && !isProductOrSpecWord(name) ? `${first} ${second}` : '';
}

/** "구청 홍보과 배너": each department orders and pays for itself. */
const OFFICE = /(?:[시군구도]청|교육청|사무소|주민센터|보건소|공단|대학교?)$/;
const DEPARTMENT = /[가-힣]{2}[과팀]$/;

/** The first word, or the first two when the second is a branch and an item follows: "다온상사 강남점 간판". */
function guessNewClient(text: string): string {
  // 만원 김밥집
  const priced = findCodes(text).find(({ code, start }) => code === 'name' && start === 0);
  if (priced) return text.slice(0, priced.end);
  const words = text.split(' ');
  while (NO_CLIENT.test(words[0] ?? '')) words.shift();
  // "김사장 대성건설 간판" is for the firm, "최사장 주방 리모델링" for the person.
  if (
    PERSON.test(words[0] ?? '') &&
    words[2] &&
    !isProductOrSpecWord(words[1] ?? '') &&
    !isNobody(words[1] ?? '')
  )
    words.shift();
  const called = firmWithForm(words) || behindDoor(words);
  if (called) return called;
  const [first = '', second = '', third] = words;
  // What is counted right after its name is an item: "팻말 12개".
  if (isProductOrSpecWord(withoutMeasures(first)) || (second && !withoutMeasures(second))) return '';
  // 화장실 표지판, 식당 간판
  if (isNobody(first)) return '';
  // 설날 현수막
  if (findDays(first, { today: today() })[0]) return '';
  const resident = residentIn(words);
  if (resident) return resident;
  // 공사 is a kind of work.
  const isBranch =
    third && BRANCH_SUFFIX_REGEX.test(second) && !second.endsWith('공사') && !isProductOrSpecWord(second);
  const isDepartment = third && OFFICE.test(first) && DEPARTMENT.test(second);
  return isBranch || isDepartment ? `${first} ${second}` : first.replace(PARTICLE, '');
}

const HOME = new RegExp(`${HOUSEHOLD.source}|[가-힣]집$`);
const GIVEN =
  '가건경광권규균근기길나남동란람래만명미민범병빈상서석선섭성수숙순승식아애연열영예옥용우욱웅유윤율은인일자재정종주준중지진찬창채철태택하향헌혁현형혜호화환훈희';
/** 김영수. Firms rarely consist of a family name and two syllables of given names only. */
const FULL_NAME = new RegExp(
  `^[김이박최정강조윤장임한오서신권황안송류홍전고문손양배백허남노하곽성][${GIVEN}]{2}$`,
);
/** 정자동 이모, 302호, 빨간대문집, 김영수: nobody there is in charge of anything. */
export function isPrivateCustomer(name: string): boolean {
  const called = name.trim().split(/\s+/).at(-1) ?? '';
  const whole = name.replace(/\([^()]*\)$/, '').trim();
  return CALLED.test(called) || HOME.test(called) || (FULL_NAME.test(whole) && !isNobody(whole));
}

/**
 * "김씨 전등", "3층 할머니 수전": what somebody at home pays for is work, also without a word of the trade. `text` has no
 * sums.
 */
export function isWorkAtHome(text: string): boolean {
  const words = text.trim().split(/\s+/);
  const name = words.slice(0, 2).findLastIndex((word) => CALLED.test(word) || HOME.test(word));
  return (
    name >= 0 && words.slice(name + 1).some((word) => word && (isSupply(word) || isProductOrSpecWord(word)))
  );
}

const IS_PLACE = new RegExp(
  `(?:${FIRM_KIND}|${VILLAGE.source}|${NEIGHBOUR.source}|빌라|맨션|오피스텔|원룸)$`,
);
/** "정자동 김씨" and "행복부동산 302호" aren't the 김씨 and the 302호 whom the firm knows. */
const isOfAnotherPlace = (text: string, { name, start }: PartySpan) =>
  CALLED.test(name) && IS_PLACE.test(text.slice(0, start).trimEnd());

const BESIDE = '옆|앞|뒤|건너편|맞은편|근처|위층|윗층|아래층|건물';
const KNOWS = '소개(?:로|해준)?|지인|친구|동생|후배|선배';
/** 하늘카페 옆 미용실, 김사장 소개 최사장 */
const FOUND_BY = new RegExp(`^(?:${BESIDE}|${KNOWS})(?: \\d+층)? ([^ ]+)`);
const NEXT_DOOR = /^(?:옆|앞|뒷|윗|아랫)집(?= )/;
/** "미용실 간판 (하늘카페 옆)" */
const FOUND_AT_END = /^(?:옆|앞|뒤|건너편|맞은편|근처|소개로?|지인)\s*(?:\)|$)/;

/** The one whom a known party only helps to find. */
function otherFoundBy(text: string, { start, end }: PartySpan): string {
  const from = text.slice(start, end).endsWith('앞') ? end - 1 : end;
  const rest = text.slice(from).trimStart();
  const name = text.slice(start, from).trim();
  if (FOUND_AT_END.test(rest)) {
    const before = text.slice(0, start).replace(/[\s(,]+$/, '');
    const { days, times } = appointmentIn(before);
    return guessNewClient(collapseSpaces(wordsLeft(before, [...days, ...times])));
  }
  const [neighbour] = NEXT_DOOR.exec(rest) ?? [];
  if (neighbour) return `${name} ${neighbour}`;
  const [said = '', other = ''] = FOUND_BY.exec(rest) ?? [];
  if (!PERSON.test(other) && !(SHOP.test(other) && !isProductOrSpecWord(other))) return '';
  return new RegExp(`^(?:${KNOWS})`).test(said) ? other : `${name} ${said}`;
}

/** The known parties that stand whole in a title. Two of them are two jobs. */
const clientsIn = (text: string) =>
  findParties(text, vendorNames()).filter(
    (party) => isWhole(text, party) && !isOfAnotherPlace(text, party) && !otherFoundBy(text, party),
  );

/** A name says nothing about money or time, as in 미수건설 and "아크릴 365 카페". The length stays. */
export const withoutNames = (text: string) =>
  withoutSpans(
    text,
    clientsIn(text).filter(({ name }) => !isProductOrSpecWord(name)),
  );

export const namesSeveralClients = (text: string) =>
  new Set(clientsIn(text).map(({ name }) => name)).size > 1;

/** The one known client that a title names, whatever else it says; empty for none or several. */
export function knownClientIn(title: string): string {
  const names = new Set(clientsIn(title).map(({ name }) => name));
  return names.size === 1 ? [...names][0]! : '';
}

export function clientOfTitle(text: string, explicitClient: string): TitleClient {
  if (!isNoParty(explicitClient)) return resolveCanonicalVendorName(explicitClient);
  const [known] = clientsIn(text);
  if (known) return { name: known.name, exists: true };
  const [other] = findParties(text, vendorNames()).flatMap((party) => otherFoundBy(text, party) || []);
  return { name: other ?? guessNewClient(text), exists: false };
}
