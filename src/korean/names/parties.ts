/** Which known parties a text names. */

import { groupBy } from '../../core/values/groups';
import { findOnce } from '../read-once';
import { type Span, withoutOverlaps } from '../span';
import { withPlainSigns } from '../text';
import {
  ARE_PLACES,
  FIRM_KIND,
  isCommonWord,
  isFirmKind,
  isNobody,
  isProductOrSpecWord,
  isProductWord,
  SHOP_OF_GOODS,
  TITLE,
} from '../trade-words';
import { besideName, isAboutWork } from './beside-name';
import { isCalledLikePerson, isFullName, personAt, residentOf } from './residents';

export interface PartySpan extends Span<'party'> {
  name: string;
  /** The whole name stands there by itself. Anything less or more only proposes the party: it may be another one. */
  isCertain: boolean;
  /** The beginning of the name, when no more was said: 청담 for 청담시공. */
  part?: string;
  /** The name with what is written beside it, and may tell another party: 김영희(신대방) for 김영희. */
  written?: string;
  /** Who else is called so: 재단법인 대명 beside (주)대명. */
  others?: readonly string[];
}

/** The known names, and the other spellings of which a user has said whose they are. */
export interface PartyNames extends ReadonlyArray<string> {
  readonly spellings?: ReadonlyMap<string, string>;
}

/** With somebody whom the books don't know yet. */
export const withNewName = (name: string, names: PartyNames): PartyNames =>
  Object.assign([name, ...names], names.spellings && { spellings: names.spellings });

/** Said in full, or by the words with which the name begins: 은하수빌 of 은하수빌 201호. 강남 may be elsewhere than 강남치과. */
export const isSaidInWords = ({ name, part, isCertain }: PartySpan) =>
  isCertain || !part || (name.startsWith(`${part} `) && !isProductOrSpecWord(part));

const raw = String.raw;
const LEGAL_FORM = raw`\((?:주|유|사|재)\)|㈜|㈔|주식회사|유한회사|(?:사회복지|재단|사단|의료|학교|농업회사|영농조합)법인`;
const LEGAL_FORMS = new RegExp(LEGAL_FORM, 'g');
export const withoutLegalForm = (text: string) => text.replace(LEGAL_FORMS, ' ');
const WRITTEN_OUT: Readonly<Record<string, string>> = {
  주식회사: '(주)',
  '㈜': '(주)',
  유한회사: '(유)',
  사단법인: '(사)',
  '㈔': '(사)',
  재단법인: '(재)',
};
/** The same for (주)대명, 대명㈜ and 주식회사 대명, but another one for 대명 and for 재단법인 대명. */
const nameWithForm = (name: string): string =>
  keyOf(
    withoutLegalForm(name) +
      (name.match(LEGAL_FORMS) ?? []).map((form) => WRITTEN_OUT[form] ?? form).join(''),
  );
/** 대명 and (주)대명 may be one firm in two spellings. (주)대명 and 재단법인 대명 are two. */
export const mayBeOneFirm = (a: string, b: string): boolean =>
  keyOf(withoutLegalForm(a)) === keyOf(withoutLegalForm(b)) &&
  (nameWithForm(a) === nameWithForm(b) || [a, b].some((name) => withoutLegalForm(name) === name));
/** "법무법인 다온" is never called 다온 alone, which is another firm. */
const PRACTICE = '(?:법무|세무|회계|특허|노무|관세)법인';
const IS_PRACTICE = new RegExp(`^${PRACTICE}$`);
export const isPractice = (word: string) => IS_PRACTICE.test(word);
const AFTER_PRACTICE = new RegExp(raw`${PRACTICE}\s?$`);
/** Behind its specialty it is on the sign, but nobody says it. */
const CLINIC = /(?<=과)(?:의원|병원)$/;
/** A lawyers' 법무법인 is no kind of shop, but the form of the firm. */
const KIND_FIRST = new RegExp(`^(?!\\S+(?:법인|회사)\\s)(${FIRM_KIND})\\s([가-힣A-Za-z\\d]{2,})$`);
const keyOf = (name: string) => withPlainSigns(name).replace(/\s+/g, '').toLowerCase();

/** As it sounds: 하늘까페 and 하늘카패 are 하늘카페. */
function soundOf(sign: string): string {
  const code = sign.charCodeAt(0) - 0xac00;
  if (code < 0 || code > 11_171) return sign;
  const [lead, vowel, tail] = [Math.floor(code / 588), Math.floor((code % 588) / 28), code % 28];
  // ㄲ as ㅋ and ㅆ as ㅅ; ㅔ as ㅐ, ㅖ as ㅒ, ㅙ and ㅞ as ㅚ.
  const plainLead = { 1: 15, 10: 9 }[lead] ?? lead;
  const plainVowel = { 5: 1, 7: 3, 10: 11, 15: 11 }[vowel] ?? vowel;
  return String.fromCharCode(0xac00 + plainLead * 588 + plainVowel * 28 + tail);
}
const soundOfAll = (key: string) => Array.from(key, soundOf).join('');
/** A shorter name sounds like too many others. */
const SHORTEST_SOUND = 3;

interface Known {
  name: string;
  /** Other parties of which no more is said than of this one: 재단법인 대명 beside (주)대명, for a bare 대명. */
  others: readonly string[];
  /** 한결치과의원 may be 한결치과, or another clinic. */
  isDoubtful: boolean;
}

interface Index {
  byKey: ReadonlyMap<string, Known>;
  /** For a name that was typed with its legal form, which may be all that tells two firms apart. */
  byForm: ReadonlyMap<string, string>;
  /** For a name that was typed as it is heard; one that two parties share stands for neither. */
  bySound: ReadonlyMap<string, Known | undefined>;
  /** The keys by their first two letters. */
  byBeginning: ReadonlyMap<string, readonly string[]>;
  spellings: ReadonlyMap<string, string>;
  longest: number;
  find: (text: string) => readonly PartySpan[];
}

type Keys = Pick<Index, 'byKey' | 'byBeginning'>;

/** 김영희 님, 김영희 사장님 */
const ADDRESSED = new RegExp(`(?<=[가-힣]{2})${TITLE}$`);

/** How people say a name besides the way in which the books have it. */
function otherOrders(name: string): string[] {
  const [, called = '', told = ''] = /^(.+)\((.+)\)$/.exec(name) ?? [];
  const [, firm = '', branch = ''] = /^(.+) ([가-힣]{2,})점$/.exec(name) ?? [];
  const [, kind = '', own = ''] = KIND_FIRST.exec(name) ?? [];
  return [
    // 김지영 고객님: 김지영
    name.replace(ADDRESSED, ''),
    // 김영수(판교): 김영수 판교, 판교 김영수
    called + told,
    told + called,
    // 김밥나라 역삼점: 김밥나라 역삼, 역삼 김밥나라. With its 점, it begins with "역삼점".
    firm + branch,
    branch + firm,
    branch && `${branch}점${firm}`,
    // 미용실 다온: 다온 미용실
    own + kind,
  ];
}

const indexes = new WeakMap<readonly string[], Index>();

/** All that names a party, each way before the next. Of several that come to one key in the same way, none is meant for sure. */
function keysOf(names: PartyNames): Map<string, Known> {
  const byKey = new Map<string, Known>();
  function add(keysFor: (name: string) => readonly string[], isDoubtful = false) {
    const added = new Map<string, Known>();
    for (const name of names)
      for (const key of keysFor(name)) {
        const other = added.get(key);
        if (key.length < 2 || byKey.has(key)) continue;
        if (!other) added.set(key, { name, others: [], isDoubtful });
        else if (nameWithForm(other.name) !== nameWithForm(name))
          added.set(key, { ...other, others: [...other.others, name] });
      }
    for (const [key, each] of added) byKey.set(key, each);
  }
  add((name) => [keyOf(name)]);
  // "(주)하늘카페" is found as "하늘카페" too, unless that is another party's name.
  add((name) => [keyOf(withoutLegalForm(name))]);
  // 미소치과 and 미소치과의원; 영희씨 for 김영희
  add((name) => {
    const key = keyOf(withoutLegalForm(name));
    const givenName = isFullName(name) ? `${name.slice(1)}씨` : '';
    return [key.replace(CLINIC, ''), key.endsWith('과') ? `${key}의원` : '', givenName];
  }, true);
  add((name) => otherOrders(withoutLegalForm(name).trim()).map(keyOf));
  // 김민정 and 래미안 101동 1203호 are one customer, unless somebody else has that name or lives there too.
  add((name) => Object.values(residentOf(name) ?? {}).map(keyOf));
  return byKey;
}

/** What the user has said of a spelling holds until the books know somebody else who may be called so. */
function isShared(spelling: string, name: string, names: PartyNames, { byKey, byBeginning }: Keys): boolean {
  const key = keyOf(spelling);
  const isOther = (each: string) =>
    each.startsWith(key) && nameWithForm(byKey.get(each)!.name) !== nameWithForm(name);
  return (
    keyOf(byKey.get(key)?.name ?? '') === key ||
    // "분당 김영희", where 김영희 was said to be 김영희(수원)
    (isCalledLikePerson(spelling) && names.some((each) => each !== name && each.endsWith(` ${spelling}`))) ||
    Boolean(byKey.get(key)?.others.length) ||
    (byBeginning.get(key.slice(0, 2)) ?? []).some(isOther)
  );
}

function soundsOf(byKey: Keys['byKey']): Index['bySound'] {
  const bySound = new Map<string, Known | undefined>();
  for (const [key, each] of byKey) {
    // 김재희 and 김제희 are two people.
    if (key.length < SHORTEST_SOUND || isCalledLikePerson(key)) continue;
    const sound = soundOfAll(key);
    const isOther = bySound.has(sound) && bySound.get(sound)?.name !== each.name;
    bySound.set(sound, isOther ? undefined : each);
  }
  return bySound;
}

function buildIndex(names: PartyNames): Index {
  const byKey = keysOf(names);
  const byBeginning = groupBy(byKey.keys(), (key) => key.slice(0, 2));
  const spellings = new Map<string, string>();
  for (const [spelling, name] of names.spellings ?? []) {
    if (isShared(spelling, name, names, { byKey, byBeginning })) continue;
    spellings.set(nameWithForm(spelling), name);
    // The branch stays in the text: it says where the work is done.
    if (!lacksOnlyBranch(name, spelling)) byKey.set(keyOf(spelling), { name, others: [], isDoubtful: false });
  }
  const index: Index = {
    ...{ byKey, byBeginning, spellings },
    bySound: soundsOf(byKey),
    byForm: new Map(names.toReversed().map((name) => [nameWithForm(name), name])),
    longest: Math.max(0, ...Array.from(byKey.keys(), (key) => key.length)),
    find: findOnce((text) => searchParties(text, index)),
  };
  return index;
}

function indexOf(names: PartyNames): Index {
  const index = indexes.get(names) ?? buildIndex(names);
  indexes.set(names, index);
  return index;
}

/** "대표 명함" behind a name: how somebody is addressed is no part of the work. */
export const withoutTitleOfAddress = (text: string) =>
  text.replace(new RegExp(raw`^${TITLE}(?=\s)`), '').trimStart();
const PARTICLE = raw`(?:[측쪽](?:에서|에|이|은|으로)|에서는|에서도|에서|서|에게서|에게|에는|에도|에|한테서|한테도|한테|께서|께|꺼|거|건|은|는|이랑|이?가|이는|이|을|를|의|와|과|랑|하고|도|만|으로|로|측|쪽|앞|네|댁|입니다|이에요|이?예요|인데요?|이네요?|이?야|이?[였었](?:네|어|다|습니다)요?)?`;
const NAME_ENDS = new RegExp(`^${TITLE}${PARTICLE}(?![가-힣A-Za-z])`);
/** "하늘카페 강남점" and "하늘카페 2호점" may be parties of their own; "하늘카페 삼화대리점" names two. */
const BRANCH = new RegExp(raw`^\s?(?:[가-힣]{1,4}|\d+호)점(?<!${SHOP_OF_GOODS})${PARTICLE}(?![가-힣])`);
/** The branch that stands behind a party's name, with its particle: the 2호점에서 of "하늘카페 2호점에서". */
const branchAt = (text: string, end: number): string => BRANCH.exec(text.slice(end))?.[0] ?? '';
/** 하늘카페 says all of a name, and isn't short for 하늘카페 2호점. */
const lacksOnlyBranch = (said: string, name: string): boolean =>
  name.startsWith(said) && branchAt(name, said.length) !== '';
/** The branch of this party that the text speaks of, which is at another place: the 2호점 of "하늘카페 2호점 실측". */
export function branchOf(party: string, text: string): string {
  const name = withoutLegalForm(party).trim();
  const at = name ? text.indexOf(name) : -1;
  return (at >= 0 && /\S*점/.exec(branchAt(text, at + name.length))?.[0]) || '';
}
/** 매출, 현장, 현수막2개, 간판견적: what may be typed right behind a name. */
const JOINED_WORD = /^[가-힣A-Za-z]+?(?=(?:견적|문의|as)?(?![가-힣A-Za-z]))/i;

const HAS_FORM = new RegExp(raw`^\s?(?:${LEGAL_FORM})`);
const START = new RegExp(raw`(?<![가-힣A-Za-z\d])@?(?:(?:${LEGAL_FORM})\s?)?(?=[가-힣A-Za-z\d])`, 'g');

/** "청담 시공" may be work at 청담, and not for 청담시공. */
function isSplit(said: string, name: string): boolean {
  const pieces = said.split(/\s+/);
  return pieces.length > name.trim().split(/\s+/).length && pieces.slice(1).some(isProductWord);
}

const IS_FIRM = new RegExp(`${FIRM_KIND}$`);
/** Whether a name may end before this text: "하늘카페현수막" is for 하늘카페, but "하늘나라" isn't 하늘, nor 한마음치과 한마음. */
function endsBefore(rest: string, key: string, afterForm: string): boolean {
  const joined = JOINED_WORD.exec(rest)?.[0] ?? '';
  // 정우건설현장사무실 is theirs, where 한마음상가 is no part of 한마음.
  const isTheirs = joined === '현장' || (IS_FIRM.test(key) && ARE_PLACES.test(joined));
  const isOfTrade = isTheirs || isCommonWord(joined) || isProductOrSpecWord(joined);
  return (
    NAME_ENDS.test(rest) ||
    (key.length > 2 &&
      (branchAt(afterForm, 0) !== '' ||
        (joined !== '' && isOfTrade && !isFirmKind(withoutLegalForm(joined).trim()))))
  );
}

/** The known party whose name stands here, with its legal form, its particle and what may tell another one. */
function partyAt(
  text: string,
  { start, at, end }: Record<'start' | 'at' | 'end', number>,
  { name, others, isDoubtful }: Known,
  { byForm, spellings }: Index,
): PartySpan | undefined {
  const rest = text.slice(end);
  const form = HAS_FORM.exec(rest)?.[0] ?? '';
  const afterForm = rest.slice(form.length);
  const mark = besideName(afterForm);
  const beside = NAME_ENDS.test(afterForm.slice(mark.length)) ? mark : '';
  const key = keyOf(text.slice(at, end));
  if (!beside && !endsBefore(rest, key, afterForm)) return undefined;
  const resident = residentOf(name);
  // 박서준 lives there now.
  if (resident && keyOf(resident.home) === key && personAt(rest.trimStart())) return undefined;
  const behind = afterForm.slice(beside.length);
  const called = text.slice(start, end).replace('@', '') + form;
  const sameForm = byForm.get(nameWithForm(called));
  const written = called + beside + (/^\s?\S*점/.exec(branchAt(behind, 0))?.[0] ?? '');
  const mayBeOther = withoutLegalForm(called) !== called || isDoubtful || others.length > 0;
  const isMore = written !== called || (!sameForm && mayBeOther);
  const isOpen = isMore && spellings.get(nameWithForm(written)) !== name;
  return {
    kind: 'party',
    start,
    end: end + form.length + beside.length + (NAME_ENDS.exec(behind)?.[0] ?? '').length,
    name: sameForm ?? name,
    isCertain: !isOpen,
    ...(isOpen && { written: written.trim().replace(/\s+\(/, '(') }),
    ...(isOpen && !sameForm && others.length > 0 && { others }),
  };
}

/** The longest known name that begins here. */
function nameAt(text: string, at: number, start: number, index: Index): PartySpan | undefined {
  if (AFTER_PRACTICE.test(text.slice(0, start))) return undefined;
  let [key, sound, found] = ['', '', undefined as PartySpan | undefined];
  for (let end = at + 1; end <= text.length && key.length < index.longest; end++) {
    const sign = text[end - 1]!.toLowerCase();
    if (/\s/.test(sign)) continue;
    key += sign;
    sound += soundOf(sign);
    const known = index.byKey.get(key) ?? index.bySound.get(sound);
    // 행복빌라12 isn't 행복빌라1, and 현수막 means the goods even where a client is called so.
    if (!known || /\d\d/.test(text.slice(end - 1, end + 1)) || isProductWord(known.name)) continue;
    const isDoubtful = isSplit(text.slice(at, end), known.name);
    // "대성 간판" is a sign for 대성, although there is a 대성간판.
    const party =
      isDoubtful && found?.isCertain ? undefined : partyAt(text, { start, at, end }, known, index);
    if (party) found = { ...party, isCertain: party.isCertain && !isDoubtful };
  }
  return found;
}

/** The 천원마트 of 2천원마트 is no word. */
const WORD = /(?<!\d(?=[십백천만억]))[가-힣A-Za-z][가-힣A-Za-z\d]*/g;
const AFTER_FORM = new RegExp(raw`(?:${LEGAL_FORM}|${PRACTICE})\s?$`);
const LAST_PARTICLE = new RegExp(`(?<=..)${TITLE}${PARTICLE}$`);

/** 101동, 1203호 */
const doorsIn = (text: string): readonly string[] => text.match(/\d+(?:동|호)(?![점선])/g) ?? [];
const isBehind = (name: string, doors: string) =>
  doorsIn(doors).every((door) => doorsIn(name).includes(door));

const HOME = /(?<![가-힣A-Za-z\d])([가-힣A-Za-z][가-힣A-Za-z\d]*)(?:\s\d[\d-]*(?:동|호)(?![점선]))+/;
/** The house with its door that a text names first: the "서초빌라 302호" of "서초빌라 302호 도배". */
export const homeIn = (text: string): string => HOME.exec(text)?.[0] ?? '';

/** "파크리오 803호 김철수" may be another than the 김철수 of 헬리오 803호. "헬리오시티 803호" and "내일 803호" tell of nobody else. */
function withOtherHouse(span: PartySpan, text: string): PartySpan {
  const resident = residentOf(span.name);
  const found = resident && HOME.exec(text);
  if (!found) return span;
  const [place, house = ''] = found;
  const houses = resident.home.split(' ').filter((word) => !/^\d/.test(word));
  const isSame = !houses[0] || houses.some((word) => text.includes(word) || word.includes(house));
  if (isSame || personAt(house) || isAboutWork(house)) return span;
  const start = Math.min(span.start, found.index);
  const end = Math.max(span.end, found.index + place.length);
  return { ...span, start, end, isCertain: false, written: `${place} ${resident.person}` };
}

/** "푸르지오 305동 201호 김민정님" has only the name of the 김민정 who lives in 래미안 101동 1203호. */
export const livesElsewhere = (name: string, text: string): boolean =>
  doorsIn(name).length > 0 && !isBehind(name, text);

/** "우리가 줄 돈" isn't 우리약국's. */
const SPEAKER = /^(?:우리|저희|[내제]가)$/;

/** "제일 많은 데" means no 제일학원. */
const IS_SUPERLATIVE =
  /^제일\s(?:많|적|[큰크]|작|높|낮|오래|먼저|늦|빨|비싼|싼|잘|급|바쁜|최근|마지막|[안못]\s|밀린|좋|나쁜)/;

/** The 1102호 of "푸르지오 1102호", "푸르지오 1102호에서" and "푸르지오 1102호현장" */
const DOORS = /^(?:\s\d[\d-]*(?:동|호)(?=(?:현장에?|에서?|에게서?|한테서?|께서?|[이가은는])?(?![가-힣])))+/;

const everyone = ({ name, others = [] }: { name: string; others?: readonly string[] }) => [name, ...others];

const beginningWith = (key: string, { byKey, byBeginning }: Index): readonly string[] =>
  byBeginning
    .get(key.slice(0, 2))
    ?.flatMap((known) => (known.startsWith(key) ? everyone(byKey.get(known)!) : [])) ?? [];

/**
 * A word with which exactly one known name begins: "청담" for 청담시공. A word that many firms share names nobody, unless the
 * next one goes with it: "카페 온도". Who lives behind another door is somebody else.
 */
function partOfName({ 0: typed, index: at, input }: RegExpExecArray, index: Index): PartySpan | undefined {
  // Who says (주)한솔 has said the whole name, which isn't 한솔카페.
  if (AFTER_FORM.test(input.slice(0, at)) || IS_SUPERLATIVE.test(input.slice(at))) return undefined;
  const bare = typed.replace(LAST_PARTICLE, '');
  if (SPEAKER.test(bare)) return undefined;
  // The 강남점 of "스타마트 강남점" is that firm's own.
  if (/.점$/.test(bare) && /[가-힣A-Za-z] $/.test(input.slice(0, at))) return undefined;
  const rest = input.slice(at + typed.length);
  const [behind = '', next = ''] = /^\s([가-힣A-Za-z\d]+)/.exec(rest) ?? [];
  const pair = isCommonWord(typed) && next && !isNobody(next) ? typed + behind : '';
  // 푸르지오1103호
  const [, house = '', door = ''] = /^([가-힣A-Za-z]{2,})(\d{3,4}호)$/.exec(bare) ?? [];
  const doors = door || (DOORS.exec(rest)?.[0] ?? '');
  for (const word of pair ? [pair] : house ? [house] : [typed, bare]) {
    const key = word.replace(/\s/g, '').toLowerCase();
    if (key.length < 2 || isCommonWord(word)) return undefined;
    const holders = new Set(beginningWith(key, index).filter((name) => !livesElsewhere(name, doors)));
    if (holders.size === 1) {
      const [name = ''] = holders;
      const part = doors && isBehind(name, doors) ? word + doors : word;
      const end = at + Math.max(typed.length, word.length);
      return { kind: 'party', start: at, end, name, isCertain: false, part };
    }
  }
  return undefined;
}

/**
 * The known parties of a text; the longest name wins. Keep the array of `names` as long as they stay the same: it is
 * prepared once. A part of a name is proposed whatever else the word may mean, so whoever finds a day or a verb there
 * drops the proposal.
 */
export const findParties = (said: string, names: PartyNames): readonly PartySpan[] =>
  indexOf(names).find(said);

function searchParties(said: string, index: Index): PartySpan[] {
  const text = withPlainSigns(said);
  const isMeant = (span: PartySpan | undefined): span is PartySpan =>
    span !== undefined && (/\d/.test(text.slice(span.start, span.end)) || !livesElsewhere(span.name, text));
  const whole = withoutOverlaps(
    Array.from(text.matchAll(START), (match) =>
      nameAt(text, match.index + match[0].length, match.index, index),
    )
      .filter(isMeant)
      .map((span) => withOtherHouse(span, text)),
  );
  const isFree = (from: number, to: number) => !whole.some(({ start, end }) => from < end && to > start);
  const parts = Array.from(text.matchAll(WORD), (match) =>
    isFree(match.index, match.index + match[0].length) ? partOfName(match, index) : undefined,
  )
    .filter(isMeant)
    .filter(({ start, end }) => isFree(start, end));
  return [...whole, ...parts].sort((a, b) => a.start - b.start);
}

/** Whose name it is where it stands alone, as in a field or on a paper: there 한울이 isn't 한울 with a particle. */
export function partyCalled(typed: string, names: PartyNames): string | undefined {
  const name = withPlainSigns(typed).trim();
  const { byKey, byForm, spellings } = indexOf(names);
  const known = byKey.get(keyOf(name));
  const isOpen = known?.isDoubtful || known?.others.length;
  const party =
    byForm.get(nameWithForm(name)) ?? spellings.get(nameWithForm(name)) ?? (isOpen ? undefined : known?.name);
  const addressed = name.replace(ADDRESSED, '');
  return party ?? (addressed === name ? undefined : partyCalled(addressed, names));
}

/** Whom such a name may mean when it is nobody's for sure: of more, of less, and as it sounds. */
export function partiesAlike(typed: string, names: PartyNames): readonly string[] {
  const name = withPlainSigns(typed).trim().replace(ADDRESSED, '');
  const [key, index] = [keyOf(name), indexOf(names)];
  const soundsLike = index.bySound.get(soundOfAll(key));
  // Also the 김영희 of "김영희 신대방"
  const spans = findParties(name, names).filter(
    ({ start, end, isCertain, written, part }) =>
      start === 0 && (isCertain ? /^\s\S/.test(name.slice(end)) : keyOf(written ?? part ?? '') === key),
  );
  const longer = isCommonWord(name) || key.length < 2 ? [] : beginningWith(key, index);
  return [...new Set([...[...(soundsLike ? [soundsLike] : []), ...spans].flatMap(everyone), ...longer])];
}

/** 현수막 begins with 현수, but doesn't name him. */
export function beginsWithParty(text: string, name: string): boolean {
  if (!text.toLowerCase().startsWith(name.toLowerCase())) return false;
  return !/^\p{L}/u.test(text.slice(name.length)) || findParties(text, [name])[0]?.start === 0;
}

const DOOR_OR_BRANCH = /^(?:\d+(?:동|호)|\S+점$)/;
/** Of whom `said` may be all that somebody says: a door, the 김민정 of two houses, a chain for its branches. */
export function whoShare(said: string, names: readonly string[]): readonly string[] {
  const doors = doorsIn(said);
  if (doors[0] && doors.join('') === said.replaceAll(' ', ''))
    return names.filter((name) => ` ${residentOf(name)?.home ?? name}`.endsWith(` ${said}`));
  const resident = residentOf(said);
  const people = names.filter((name) => {
    const { person, home = '' } = residentOf(name) ?? {};
    // 헬리오시티 803호 김철수 may be 헬리오 803호 김철수.
    return resident
      ? person === resident.person && doorsIn(home).join() === doors.join()
      : person && person === said;
  });
  if (people[0] || resident) return people;
  return names.filter(
    (name) => said && name.startsWith(`${said} `) && DOOR_OR_BRANCH.test(name.slice(said.length + 1)),
  );
}
