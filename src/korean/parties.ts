/** Which known parties a text names. */
import { personAt, residentOf } from './residents';
import { type Span, withoutOverlaps } from './span';
import { withPlainSigns } from './text';
import {
  FIRM_KIND,
  isCommonWord,
  isFirmKind,
  isNobody,
  isProductOrSpecWord,
  isProductWord,
} from './trade-words';

export interface PartySpan extends Span<'party'> {
  name: string;
  /** The whole name stands there by itself. Anything less only proposes the party: it may be another one. */
  isCertain: boolean;
  /** The beginning of the name, when no more was said: 청담 for 청담시공. */
  part?: string;
}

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
export const nameWithForm = (name: string): string =>
  keyOf(
    [
      withoutLegalForm(name),
      ...(name.match(LEGAL_FORMS) ?? []).map((form) => WRITTEN_OUT[form] ?? form),
    ].join(''),
  );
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

interface Index {
  byKey: ReadonlyMap<string, string>;
  /** For a name that was typed with its legal form, which may be all that tells two firms apart. */
  byForm: ReadonlyMap<string, string>;
  /** For a name that was typed as it is heard; one that two parties share stands for neither. */
  bySound: ReadonlyMap<string, string>;
  /** The keys by their first two letters. */
  byBeginning: ReadonlyMap<string, readonly string[]>;
  longest: number;
}

const indexes = new WeakMap<readonly string[], Index>();

function indexOf(names: readonly string[]): Index {
  const known = indexes.get(names);
  if (known) return known;
  const byKey = new Map<string, string>();
  const add = (key: string, name: string) => {
    if (key.length >= 2 && !byKey.has(key)) byKey.set(key, name);
  };
  for (const name of names) add(keyOf(name), name);
  // "(주)하늘카페" is found as "하늘카페" too, unless that is another party's name.
  for (const name of names) add(keyOf(withoutLegalForm(name)), name);
  // 미소치과 and 미소치과의원
  for (const name of names) {
    const key = keyOf(withoutLegalForm(name));
    if (CLINIC.test(key)) add(key.replace(CLINIC, ''), name);
    else if (key.endsWith('과')) add(`${key}의원`, name);
  }
  // Whom the books call "김지영 고객님" is 김지영, and 김지영 고객.
  for (const name of names) {
    add(keyOf(name.replace(/(?<=고객)님$/, '')), name);
    add(keyOf(name.replace(/(?<=[가-힣]{3}) ?(?:고객님?|님)$/, '')), name);
  }
  // What tells two of one name apart is said without brackets: "김영수 판교" is "김영수(판교)".
  for (const name of names) add(keyOf(withoutLegalForm(name).replace(/[()]/g, '')), name);
  // And as often before the name: "판교 김영수".
  for (const name of names) add(keyOf(withoutLegalForm(name).replace(/^(.+)\((.+)\)\s*$/, '$2$1')), name);
  // A branch too, and either way without its 점: "김밥나라 역삼", "역삼 김밥나라". With it, it begins with "역삼점".
  for (const name of names) {
    const [, firm = '', branch = ''] = /^(.+) ([가-힣]{2,})점$/.exec(withoutLegalForm(name).trim()) ?? [];
    add(keyOf(firm && firm + branch), name);
    add(keyOf(branch && branch + firm), name);
    add(keyOf(branch && `${branch}점${firm}`), name);
  }
  // Whom the books call "미용실 다온" is "다온 미용실" as often, and 다온 for short.
  for (const name of names) {
    const [, kind = '', own = ''] = KIND_FIRST.exec(name.trim()) ?? [];
    add(keyOf(own && own + kind), name);
  }
  // 김민정 and 래미안 101동 1203호 are one customer, unless somebody else has that name or lives there too.
  const residents = new Map<string, Set<string>>();
  for (const name of names)
    for (const said of Object.values(residentOf(name) ?? {}))
      residents.set(said, (residents.get(said) ?? new Set()).add(name));
  for (const [said, [name, other]] of residents) if (!other) add(keyOf(said), name!);
  const byBeginning = new Map<string, string[]>();
  for (const key of byKey.keys()) {
    const keys = byBeginning.get(key.slice(0, 2));
    if (keys) keys.push(key);
    else byBeginning.set(key.slice(0, 2), [key]);
  }
  const bySound = new Map<string, string>();
  for (const [key, name] of byKey) {
    const sound = soundOfAll(key);
    if (key.length >= SHORTEST_SOUND) bySound.set(sound, (bySound.get(sound) ?? name) === name ? name : '');
  }
  const byForm = new Map(names.toReversed().map((name) => [nameWithForm(name), name]));
  const longest = Math.max(0, ...Array.from(byKey.keys(), (key) => key.length));
  const index = { byKey, byForm, bySound, byBeginning, longest };
  indexes.set(names, index);
  return index;
}

const TITLE = raw`(?:\s?(?:사장|대표|실장|소장|부장|과장|팀장|원장|이사|점장|대리|주임)님?|\s?님|\s?씨)?`;
/** "대표 명함" behind a name: how somebody is addressed is no part of the work. */
export const withoutTitleOfAddress = (text: string) =>
  text.replace(new RegExp(raw`^${TITLE}(?=\s)`), '').trimStart();
const PARTICLE = raw`(?:[측쪽](?:에서|에|이|은|으로)|에서는|에서|서|에게서|에게|에는|에도|에|한테서|한테|께서|께|꺼|거|건|은|는|이랑|이|가|을|를|의|와|과|랑|하고|도|만|으로|로|측|쪽|앞|네|댁)?`;
const NAME_ENDS = new RegExp(`^${TITLE}${PARTICLE}(?![가-힣A-Za-z])`);
/** "하늘카페 강남점" and "하늘카페 2호점" may be parties of their own. */
const BRANCH = new RegExp(raw`^\s?(?:[가-힣]{1,4}|\d+호)점${PARTICLE}(?![가-힣])`);
/** The branch that stands behind a party's name, with its particle: the 2호점에서 of "하늘카페 2호점에서". */
export const branchAt = (text: string, end: number): string => BRANCH.exec(text.slice(end))?.[0] ?? '';
/** 하늘카페 says all of a name, and isn't short for 하늘카페 2호점. */
export const lacksOnlyBranch = (said: string, name: string): boolean =>
  name.startsWith(said) && branchAt(name, said.length) !== '';
/** The branch of this party that the text speaks of, which is at another place: the 2호점 of "하늘카페 2호점 실측". */
export function branchOf(party: string, text: string): string {
  const name = withoutLegalForm(party).trim();
  const at = name ? text.indexOf(name) : -1;
  return (at >= 0 && /\S*점/.exec(branchAt(text, at + name.length))?.[0]) || '';
}
/** 매출, 현수막2개: what may be typed right behind a name. */
const JOINED_WORD = /^[가-힣A-Za-z]+/;
/** The 간판실측 of 하늘카페간판실측, the 간판as of 하늘카페간판as */
const isJoinedWork = (word: string) => {
  const goods = word.replace(/(?:실측|견적|상담|미팅|방문|점검|문의|as)$/i, '');
  return goods !== word && isProductOrSpecWord(goods);
};

const START = new RegExp(raw`(?<![가-힣A-Za-z\d])@?(?:(?:${LEGAL_FORM})\s?)?(?=[가-힣A-Za-z\d])`, 'g');

/** The longest known name that begins here. */
function nameAt(
  text: string,
  at: number,
  start: number,
  { byKey, byForm, bySound, longest }: Index,
): PartySpan | undefined {
  if (AFTER_PRACTICE.test(text.slice(0, start))) return undefined;
  let [key, sound, found] = ['', '', undefined as PartySpan | undefined];
  for (let end = at; end < text.length && key.length < longest; end++) {
    const sign = text[end]!;
    if (/\s/.test(sign)) continue;
    key += sign.toLowerCase();
    sound += soundOf(sign.toLowerCase());
    const name = byKey.get(key) || bySound.get(sound);
    // 행복빌라12 isn't 행복빌라1.
    if (!name || /\d\d/.test(text.slice(end, end + 2))) continue;
    const rest = text.slice(end + 1);
    const said = text.slice(at, end + 1);
    const joined = JOINED_WORD.exec(rest)?.[0] ?? '';
    // "하늘카페현수막" is for 하늘카페, but "하늘나라" isn't 하늘, and 한마음치과 is another firm than 한마음.
    const isWhole =
      NAME_ENDS.test(rest) ||
      (key.length > 2 &&
        joined &&
        !isFirmKind(withoutLegalForm(joined).trim()) &&
        (isCommonWord(joined) || isProductOrSpecWord(joined) || isJoinedWork(joined)));
    if (!isWhole) continue;
    const resident = residentOf(name);
    // 박서준 lives there now.
    if (resident && keyOf(resident.home) === key && personAt(rest.trimStart())) continue;
    const isOnlyProduct = isProductWord(name);
    if (isOnlyProduct && at > 0) continue;
    // "청담 시공" may be work at 청담, and not for 청담시공.
    const pieces = said.split(/\s+/);
    const isSplit = pieces.length > name.trim().split(/\s+/).length && pieces.slice(1).some(isProductWord);
    // "대성 간판" is a sign for 대성, although there is a 대성간판.
    if (isSplit && found?.isCertain) continue;
    const form = new RegExp(raw`^\s?(?:${LEGAL_FORM})`).exec(rest)?.[0] ?? '';
    const afterForm = rest.slice(form.length);
    const role = NAME_ENDS.exec(afterForm)?.[0] ?? '';
    found = {
      kind: 'party',
      start,
      end: end + 1 + form.length + role.length,
      name: byForm.get(nameWithForm(text.slice(start, end + 1).replace('@', '') + form)) ?? name,
      isCertain: !isOnlyProduct && !isSplit && !BRANCH.test(afterForm),
    };
  }
  return found;
}

/** The 천원마트 of 2천원마트 is no word. */
const WORD = /(?<!\d(?=[십백천만억]))[가-힣A-Za-z][가-힣A-Za-z\d]*/g;
const AFTER_FORM = new RegExp(raw`(?:${LEGAL_FORM}|${PRACTICE})\s?$`);
const LAST_PARTICLE = new RegExp(`(?<=..)${TITLE}${PARTICLE}$`);

const isBehind = (name: string, doors: string) =>
  doors
    .trim()
    .split(/\s/)
    .every((door) => name.split(/\s/).includes(door));

/** "우리가 줄 돈" isn't 우리약국's. */
const SPEAKER = /^(?:우리|저희|[내제]가)$/;

/** The 1102호 of "푸르지오 1102호" and "푸르지오 1102호에서" */
const DOORS = /^(?:\s\d[\d-]*(?:동|호)(?=(?:에서?|에게서?|한테서?|께서?|[이가은는])?(?![가-힣])))+/;

/**
 * A word with which exactly one known name begins: "청담" for 청담시공. A word that many firms share names nobody, unless the
 * next one goes with it: "카페 온도". Who lives behind another door is somebody else.
 */
function partOfName(
  { 0: typed, index, input }: RegExpExecArray,
  { byKey, byBeginning }: Index,
): PartySpan | undefined {
  // Who says (주)한솔 has said the whole name, which isn't 한솔카페.
  if (AFTER_FORM.test(input.slice(0, index))) return undefined;
  const bare = typed.replace(LAST_PARTICLE, '');
  if (SPEAKER.test(bare)) return undefined;
  // The 강남점 of "스타마트 강남점" is that firm's own.
  if (/.점$/.test(bare) && /[가-힣A-Za-z] $/.test(input.slice(0, index))) return undefined;
  const rest = input.slice(index + typed.length);
  const [behind = '', next = ''] = /^\s([가-힣A-Za-z\d]+)/.exec(rest) ?? [];
  const pair = isCommonWord(typed) && next && !isNobody(next) ? typed + behind : '';
  const doors = DOORS.exec(rest)?.[0] ?? '';
  for (const word of pair ? [pair] : [typed, bare]) {
    const key = word.replace(/\s/g, '').toLowerCase();
    if (key.length < 2 || isCommonWord(word)) return undefined;
    const holders = new Set(
      byBeginning
        .get(key.slice(0, 2))
        ?.flatMap((known) => (known.startsWith(key) ? [byKey.get(known)!] : []))
        .filter((name) => !doors || !/\s\d+(?:동|호)/.test(name) || isBehind(name, doors)),
    );
    if (holders.size === 1) {
      const [name = ''] = holders;
      const part = doors && isBehind(name, doors) ? word + doors : word;
      const end = index + Math.max(typed.length, word.length);
      return { kind: 'party', start: index, end, name, isCertain: false, part };
    }
  }
  return undefined;
}

/** "푸르지오 305동 201호 김민정님" has only the name of the 김민정 who lives in 래미안 101동 1203호. */
export function livesElsewhere(name: string, text: string): boolean {
  const home = residentOf(name)?.home.split(' ');
  return (
    home !== undefined && (text.match(/\d+(?:동|호)(?![점선])/g) ?? []).some((door) => !home.includes(door))
  );
}

const DOOR = /^(?:\d+동 ?)?\d+호(?![점선])/;
/** Who lives behind this door, of a firm's customers: 702호, 103동 1203호. */
export const residentsBehind = (door: string, names: readonly string[]): readonly string[] =>
  names.filter((name) => ` ${residentOf(name)?.home ?? name}`.endsWith(` ${door}`));

/** "702호 잔금": without its house a door names somebody only at the beginning, and only when it is nobody else's. */
function behindDoor(text: string, names: readonly string[]): PartySpan[] {
  const door = DOOR.exec(text)?.[0];
  const [name, other] = door ? residentsBehind(door, names) : [];
  return door && name && !other
    ? [{ kind: 'party', start: 0, end: door.length, name, isCertain: false, part: door }]
    : [];
}

/**
 * The known parties of a text; the longest name wins. Keep the array of `names` as long as they stay the same: it is
 * prepared once. A part of a name is proposed whatever else the word may mean, so whoever finds a day or a verb there
 * drops the proposal.
 */
export function findParties(said: string, names: readonly string[]): PartySpan[] {
  const text = withPlainSigns(said);
  const index = indexOf(names);
  const isMeant = (span: PartySpan | undefined): span is PartySpan =>
    span !== undefined && (/\d/.test(text.slice(span.start, span.end)) || !livesElsewhere(span.name, text));
  const whole = withoutOverlaps(
    Array.from(text.matchAll(START), (match) =>
      nameAt(text, match.index + match[0].length, match.index, index),
    ).filter(isMeant),
  );
  const parts = [
    ...behindDoor(text, names),
    ...Array.from(text.matchAll(WORD), (match) => partOfName(match, index)),
  ]
    .filter(isMeant)
    .filter((span) => !whole.some(({ start, end }) => span.start < end && span.end > start));
  return [...whole, ...parts].sort((a, b) => a.start - b.start);
}

/** 현수막 begins with 현수, but doesn't name him. */
export function beginsWithParty(text: string, name: string): boolean {
  if (!text.toLowerCase().startsWith(name.toLowerCase())) return false;
  return !/^\p{L}/u.test(text.slice(name.length)) || findParties(text, [name])[0]?.start === 0;
}
