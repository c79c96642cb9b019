/** Who is meant where a known party only tells where or through whom the customer is found. */
import {
  findParties,
  lacksOnlyBranch,
  type PartyNames,
  type PartySpan,
  withoutTitleOfAddress,
} from '../../korean/names/parties';
import { personAt } from '../../korean/names/residents';
import { readText } from '../../korean/read';
import { collapseSpaces, wordsLeft } from '../../korean/text';
import {
  FIRM_KIND,
  isFirmKind,
  isNobody,
  isPlace,
  isProductOrSpecWord,
  isSupply,
  PERSON,
} from '../../korean/trade-words';
import { appointmentIn } from './appointment';
import {
  APARTMENTS,
  guessNewClient,
  isAnyShop,
  isPrivateCustomer,
  isShop,
  isShopKind,
  mayBeNamedBehindKind,
  PARTICLE,
} from './new-client';

export interface CustomerSpan extends PartySpan {
  /** Found by a party that the firm knows, but known itself only by these words: 하늘카페 2층 학원. */
  isNew?: boolean;
}

const BESIDE = '(?:옆|앞|뒤|건너편|맞은편|근처|위층|윗층|아래층|자리)에?';
const INSIDE = String.raw`(?:같은 )?건물|상가|지하|(?:지하 ?)?\d+층`;
const BEHIND_PLACE = new RegExp(`^(?<place>(?:(?:${BESIDE}|${INSIDE}) )+)(?:새로 [^ ]+ )?(?<other>[^ ()]+)`);
/** "2층 학원 임대 현수막" is for whoever lets the rooms. */
const IS_TO_LET = /^ (?:임대|매매|분양|자리)(?![가-힣])/;
/** 하늘카페 옆 행운복권 간판 */
const OWN_SIGN = /^ [^ ()]*(?:간판|현판)/;
const IS_INSIDE = new RegExp(`^(?:(?:${INSIDE}) )+$`);
const NEXT_DOOR = /^(?:옆|앞|뒷|윗|아랫)집(?= )/;
/** "미용실 간판 (하늘카페 옆)" */
const AT_END = /^(?:옆|앞|뒤|건너편|맞은편|근처|소개로?|지인)\s*(?:\)|$)/;
/** Grown up, and with a purse of their own. Who lives with somebody is named apart only with a business. */
const APART =
  '형수|형님?|누님|누나|(?:남|여)?동생|처남|처형|처제|매형|매제|사촌|조카|친구|후배|선배|지인|건물주|집주인';
const AT_HOME =
  '아들|딸|사모님?|와이프|부인|남편|어머님?|어머니|아버님?|아버지|부모님?|사위|며느리|언니|오빠|이모|고모|삼촌';
const RELATIVE = new RegExp(`^(?<kin>(?:${APART}|${AT_HOME})(?:님|분)?)네? (?<other>[^ ()]+)`);
const IS_APART = new RegExp(`^(?:${APART})(?:님|분)?$`);
const INTRODUCED = /^소개(?:(?:로|한|해준|받은)(?: ?온)?)? ([^ ()]+)/;

/** What has a canteen, a library or wards of its own. */
const HAS_ROOMS =
  /(?:학교|유치원|어린이집|병원|교회|성당|호텔|펜션|리조트|[시군구도]청|센터|회관|복지관|체육관|공단|공장|아파트|사무소|마을회|대표회의|관리단| [가-힣]+[과팀])$/;
/** Kinds of firms that are goods or work as well: 2층 커피 메뉴판. */
const GOODS_TOO =
  /^(?:커피|광고|갈비|국밥|김밥|치킨|피자|분식|호프|헤어|네일|인테리어|기획|개발|산업|전자|정비|유통|센터|철강|목재|공업|철물)$/;
const WORKPLACE = /^(?:가게|집|댁|사무실|회사|공장|매장|점포)$/;
const BESIDE_STRANGER = new RegExp(
  String.raw`(?<![^ ])(?<place>[^ ()]{2,}) (?:(?:[정후동서남북]문|\d+번 ?출구) )?(?:${BESIDE}|입구|\d+번 ?출구) (?<other>[^ ()]+) (?<work>[^ ()]+)`,
);
/** "시청 앞 육교 현수막" */
const IN_STREET =
  /^(?:게시대|육교|광장|공터|공원|가로수|가로등|전봇대|도로|인도|골목|화단|화분|나무|정류장|[삼사오]거리|교차로)$/;

const isSomebody = (word: string) => PERSON.test(word) || personAt(word) !== '' || isShop(word);
const isUnknown = (word: string) => !(isNobody(word) || isProductOrSpecWord(word) || /^\d/.test(word));

/** How much of the words behind a party's name tells of somebody else, and who that is. */
function otherBehind(party: string, rest: string): { length: number; name?: string } | undefined {
  const nextDoor = NEXT_DOOR.exec(rest)?.[0];
  if (nextDoor) return { length: nextDoor.length };
  const beside = BEHIND_PLACE.exec(rest);
  if (beside) {
    const { place = '', other = '' } = beside.groups!;
    const isInside = IS_INSIDE.test(place);
    const isOwnRoom =
      isInside &&
      ((HAS_ROOMS.test(party) && !place.includes('상가')) ||
        party.endsWith(other) ||
        GOODS_TOO.test(other) ||
        IS_TO_LET.test(rest.slice(beside[0].length)));
    // What is across the street is nobody's own, and whoever has a sign of his own is no part of the shop beside him.
    const isAcross =
      (/(?:건너|맞은)편/.test(place) || (!isInside && OWN_SIGN.test(rest.slice(beside[0].length)))) &&
      !(isProductOrSpecWord(other) || isPlace(other) || isSupply(other) || /^\d/.test(other));
    const isNamed = (isShop(other) || isAcross) && !isAnyShop(other) && !PERSON.test(other);
    const isOther = isShop(other) || isAcross || (!isInside && (PERSON.test(other) || other === '가게'));
    return isOther && !isOwnRoom ? { length: beside[0].length, ...(isNamed && { name: other }) } : undefined;
  }
  const known = RELATIVE.exec(rest);
  if (known) {
    const { kin = '', other = '' } = known.groups!;
    const isApart = IS_APART.test(kin);
    if (
      isShop(other) ||
      (isApart && (isSomebody(other) || WORKPLACE.test(other))) ||
      /^(?:가게|회사)$/.test(other)
    )
      return { length: known[0].length, ...(!isAnyShop(other) && !WORKPLACE.test(other) && { name: other }) };
    return isApart && (isProductOrSpecWord(other) || isSupply(other) || isPlace(other))
      ? { length: known[0].length - other.length - 1 }
      : undefined;
  }
  const [said = '', other = ''] = INTRODUCED.exec(rest) ?? [];
  return isSomebody(other) || (isUnknown(other) && OWN_SIGN.test(rest.slice(said.length)))
    ? {
        length: said.length,
        ...(!isAnyShop(other) && !WORKPLACE.test(other) && { name: personAt(other) || other }),
      }
    : undefined;
}

const asNew = (span: PartySpan, start: number, end: number, name: string): CustomerSpan => ({
  ...span,
  start,
  end,
  name,
  isCertain: true,
  isNew: true,
});

/** Of "나래네일 간판 (하늘카페 옆)" 나래네일, and of "현수막, 하늘카페 옆" still 하늘카페. */
function namedBefore(text: string, landmark: PartySpan, known: PartySpan | undefined): CustomerSpan[] {
  // The words about the place belong to whoever is meant, so that no other client's name is printed.
  if (known) return [{ ...landmark, name: known.name }];
  const before = text.slice(0, landmark.start);
  const { days, times } = appointmentIn(before);
  const words = wordsLeft(before, [...days, ...times, ...readText(before).spans]);
  const name = guessNewClient(collapseSpaces(words));
  const start = name ? before.indexOf(name) : -1;
  if (start < 0) return [landmark];
  return [
    asNew(landmark, start, start + name.length, name),
    asNew(landmark, landmark.start, landmark.end, name),
  ];
}

/** 마포구청 공원녹지과 and 별빛아파트 302호 aren't the 마포구청 홍보과 and the 별빛아파트 관리사무소 whom the firm knows. */
function readPart(text: string, part: PartySpan): CustomerSpan | [] {
  const rest = text.slice(part.start);
  const said = text.slice(part.start, part.end);
  const { spans } = readText(rest);
  const sums = spans.filter(({ kind }) => kind === 'amount');
  const name = guessNewClient(collapseSpaces(wordsLeft(rest, sums)));
  if (rest.startsWith(name) && name.startsWith(`${said} `) && name !== part.part)
    return asNew(part, part.start, text.length - withoutTitleOfAddress(rest.slice(name.length)).length, name);
  // Nobody's money is booked for another branch.
  return sums[0] && lacksOnlyBranch(part.part ?? '', part.name) ? [] : part;
}

const IS_FIRM = new RegExp(`${FIRM_KIND}$`);
/** Of 한마음, "한마음 약국" is as little as 한마음약국; "정우건설 약국" may be where 정우건설 works. */
function namesakeAt(text: string, party: PartySpan): CustomerSpan | undefined {
  const { name, start, end, isCertain } = party;
  const said = /^ ([^ ()]+)/.exec(text.slice(end))?.[1] ?? '';
  const kind = said.replace(PARTICLE, '');
  const isBareName =
    isCertain &&
    text.slice(start, end) === name &&
    /^[가-힣]{2,3}$/.test(name) &&
    !(IS_FIRM.test(name) || PERSON.test(name) || isPrivateCustomer(name) || isProductOrSpecWord(name));
  return isBareName && (isFirmKind(kind) || isShopKind(kind)) && !GOODS_TOO.test(kind)
    ? asNew(party, start, end + 1 + said.length, `${name} ${kind}`)
    : undefined;
}

/**
 * "서울역 앞 커피나무 간판": nobody knows the place, and what is named behind it has the work done. Of a bare 부동산 only the
 * place tells which.
 */
function findBesideStranger(text: string): CustomerSpan[] {
  const said = BESIDE_STRANGER.exec(text);
  if (!said) return [];
  const { place = '', other = '', work = '' } = said.groups!;
  const isThing = isProductOrSpecWord(other) || isSupply(other) || isPlace(other) || IN_STREET.test(other);
  const isPlaceOfOwn =
    isProductOrSpecWord(place) || isSupply(place) || isPlace(place) || WORKPLACE.test(place);
  if (isThing || isPlaceOfOwn || /^\d/.test(other) || !(isSomebody(other) || isProductOrSpecWord(work)))
    return [];
  const start = said.index;
  if (mayBeNamedBehindKind(text.slice(start).split(' '))) return [];
  const at = start + said[0].length - `${other} ${work}`.length;
  const placed = text.slice(start, at + other.length);
  const name = isAnyShop(other) ? placed : guessNewClient(text.slice(at));
  const length = text.startsWith(name, at) ? at - start + name.length : placed.length;
  return name ? [{ kind: 'party', start, end: start + length, name, isCertain: true, isNew: true }] : [];
}

/** "래미안 405호" isn't who is known as 래미안 since the first job there. */
const isNeighbour = (text: string, { name, end }: PartySpan) =>
  APARTMENTS.test(name) && /^ \d[\d-]*(?:동|호)(?![점선])/.test(text.slice(end));

/** The known parties of a text, and in the place of one that is only a landmark the customer who is found by it. */
export function findCustomers(text: string, names: PartyNames): CustomerSpan[] {
  const found = findParties(text, names);
  if (!found[0]) return findBesideStranger(text);
  return found.flatMap((party): CustomerSpan | CustomerSpan[] => {
    const { start, end } = party;
    const from = text.slice(start, end).endsWith('앞') ? end - 1 : end;
    const behind = from + /^\s*/.exec(text.slice(from))![0].length;
    const rest = text.slice(behind);
    const atEnd = AT_END.exec(rest);
    if (atEnd) {
      const note = {
        ...party,
        start: text.slice(0, start).replace(/[\s(,]+$/, '').length,
        end: behind + atEnd[0].length,
      };
      return namedBefore(
        text,
        note,
        found.findLast((other) => other.isCertain && other.end <= start),
      );
    }
    const namesake = namesakeAt(text, party);
    if (namesake) return namesake;
    const other = otherBehind(party.name, rest);
    if (!other) return party.part || isNeighbour(text, party) ? readPart(text, party) : party;
    const otherEnd = behind + other.length;
    // 하늘카페 옆 나래미용실, who is known as well
    const known = found.find((next) => next.isCertain && next.start >= end && next.start < otherEnd);
    if (known) return { ...party, end: known.start, name: known.name, isCertain: true };
    return asNew(party, start, otherEnd, other.name ?? text.slice(start, otherEnd));
  });
}
