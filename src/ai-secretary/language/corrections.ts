/**
 * A new value for something that stands on a card, in the books or in the calendar: 아니 7만원이야, 20만원 말고 25만원, 대성이야, 4시로 고쳐줘. It
 * changes that entry, and never makes another.
 */
import { isAnyShop, isShop } from '../../books/titles/new-client';
import { compactName } from '../../core/values/text';
import { findDays } from '../../korean/days';
import type { Looking } from '../../korean/looking';
import { findAmounts } from '../../korean/money/amounts';
import { findVat, type VatMode } from '../../korean/money/vat';
import { findParties, type PartyNames } from '../../korean/names/parties';
import { findQuantities } from '../../korean/quantities';
import { withUnits } from '../../korean/said-anew';
import type { Span } from '../../korean/span';
import { wordsLeft } from '../../korean/text';
import { findTimes } from '../../korean/times';
import { isProductOrSpecWord, isSupplyShop } from '../../korean/trade-words';
import { endsClause, findVerbs, isPredicate, type Verb } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';

export interface Correction {
  amount?: number;
  /** How many there were, beside what they cost together. */
  qty?: number;
  party?: string;
  date?: string;
  time?: string;
  /** 현금 or 카드 */
  method?: string;
  vatMode?: VatMode;
  /** It was sold or bought, and isn't paid: 외상이야, 아직 못 받았어. */
  isOwed?: true;
  /** What the words say of the entry as it stands, and why it changes: 하늘카페 간판 20만원 | 말고 25만원. */
  about: string;
}

/** Words that correct: 아니 7만원, 20만원 말고. 아니면 offers a choice, and corrects nothing. */
export const CORRECTS =
  /^(?:아[\s,.]+)?(?:아니(?!면)|아냐|ㄴㄴ|말고|\S+(?:\s\S+){0,3}\s?(?:말고|아니라|아니고)\s)/;
/** What points to the card: 방금 거, 그거, 이건. */
const THAT = '(?:그|이|방금|아까|금방)\\s?(?:거|꺼|것|건)(?:[은는])?';
const SORRY = '(?:미안|죄송|착각|잘못\\s?(?:말|적|썼|넣|했))\\S*';
const OH = `아|앗|어|참|잠깐만?|근데|그런데|다시|(?:\\S+\\s)?\\S*보니까?|${SORRY}`;
/** An order to put something else in its place: 7만원으로 고쳐줘, 18만원으로 수정, 어제 나간 거네 고쳐줘. */
const ORDERS_CHANGE =
  /(?:\s(?:고쳐|바꿔|(?:수정|정정|변경)해)\s?(?:줘요?|주세요|놔)?|로\s(?:수정|정정|변경))[\s.!~]*$/;
/** Also 아 미소치과야 and 응 근데 현금으로, which mean nothing else when all of the rest is read as facts. */
export const mayCorrect = (text: string) =>
  CORRECTS.test(text) ||
  ORDERS_CHANGE.test(text) ||
  new RegExp(`^(?:(?:응|네|예)[\\s,.]+)?(?:${OH}|${THAT})[\\s,.]`).test(text);
/** The field that is corrected, named before its value: 시간은 3시, 설치는 금요일. */
const FIELD = `(?:시간|시각|날짜|금액|가격|거래처|작업|${wordsFor('appointment')})[은는]?`;
/** All that may stand before the right value and names nothing: 아니 그거, 응 근데. */
const LEAD = new RegExp(
  `^(?:(?:${OH}|응|네|예|${THAT})[\\s,.]+)*(?:아니[야요다네]?|아냐|ㄴㄴ)?[\\s,.]*(?:(?:${THAT}|그게|다시)\\s+(?!말고))?`,
);
/** 하늘카페 | 말고 */
const INSTEAD = /^(\S+?(?:\s\S+?){0,4}?)??[이가]?\s?(?:말고|아니라|아니고)\s+/;
/** 25만이야, 25만이래, 25만이었어, 받은 거였어: as it is told what something is. */
const IT_WAS = '[거꺼](?:야|네|다|예요|였\\S*)';
const IS_SO = `(?:이(?:야|요|다|네|지|래요?|에요|라네요?|라고|었\\S*)|예요|입니다|였\\S*|래요?|야|요|다|네|지|임|${IT_WAS})`;
/** The 만 of 5만원만, and not that of 25만 or 이십오만 */
const ONLY = '(?<![\\d일이삼사오육칠팔구십백천]\\s?)만';
const END = new RegExp(
  `\\s*(?:날짜)?\\s*(?:으로|로|${ONLY}|에서|에)?\\s*${IS_SO}?\\s*(?:(?:반영|등록|해\\s?줘|하자|할게)\\S*|(?:하|해\\s?주|(?<=만\\s?)받)기로\\s?[했함]\\S*|(?:고쳐|바꿔|(?:수정|정정|변경)(?:해)?)\\s?(?:줘요?|주세요|놔)?)?(?:[\\s,.]+${SORRY})?[\\s.!~]*$`,
);
/** 65만원이었어, 어제였네 */
const WAS = /(?:이었|였)\S*$/;
/** 어제 | 나간 | 거네 */
const RETOLD = new RegExp(`^(.+)\\s(\\S+?)\\s?${IT_WAS}[\\s.!~]*$`);
/** Between two facts: 3장이었고 | 10만5천원, 현금이었고 | 8만원 */
const AND = /(?:이었|였|이)고[\s,]+|(?<=^\d+\s?[가-힣]{1,2}?)에?[\s,]+(?=\d)/;

/** How it was paid, and nothing else: 현금, 카드로 했어. */
const HOW_PAID = /^(현금|카드|계좌이체)(?:으?로\s*(?:했|긁|받|결제|계산|냈|줬)\S*)?$/;
/** 외상, 아직 돈 안 받았어 */
const NOT_PAID = /^(?:(?:아직|돈[은도]?)\s)*(?:외상|(?:안|못)\s?(?:받았|줬|냈|보냈|들어왔)\S*)$/;

const endsInN = (word: string) => (word.charCodeAt(word.length - 1) - 0xac00) % 28 === 4;
/** 5만원만 for "5만원만 받았어", 어제 for "어제 받은거야" */
function withoutVerb(text: string, told: readonly Verb[]): string {
  const [, value = '', verb = ''] = RETOLD.exec(text) ?? [];
  if (endsInN(verb)) return value;
  const last = findVerbs(text).at(-1);
  const isTold = last && told.includes(last.verb) && !last.isNegated && ['done', 'noun'].includes(last.mood);
  return isTold && /^[\s.!~]*$/.test(text.slice(last.end)) ? text.slice(0, last.start).trimEnd() : text;
}

/** What the words may be about, as it stands now. */
interface Entry {
  party: string;
  sums: readonly (number | null | undefined)[];
  work: string;
}
interface Surroundings {
  parties: PartyNames;
  today: string;
  /** Where its day lies, if the year or the week is open. */
  looking?: Looking;
  entry?: Entry;
  /** What was done with the money, which may be said once more: 아니 5만원만 받았어. */
  told?: readonly Verb[];
  /** The sum was the price of one: 아니 6만원씩. */
  isEach?: boolean;
}

/** Those behind the clause that says why: 전기공사 포함해서, 한 통에 4만5천원이래. */
const wordsThatName = (words: readonly string[]) =>
  words.slice(
    words.findLastIndex((word) => endsClause(word) || isPredicate(word) || /[래대]$/.test(word)) + 1,
  );

/** Another client, sum or work than stands there: 하늘카페 입금 20만원이 | 아니라 25만원이야. */
function isAnother(about: string, { party, sums, work }: Entry, parties: PartyNames): boolean {
  const named = findParties(about, parties);
  const amounts = findAmounts(about);
  const words = wordsThatName(wordsLeft(about, [...named, ...amounts]).split(/\s+/));
  return (
    named.some(({ isCertain, name }) => isCertain && name !== party && !work.includes(name)) ||
    amounts.some(({ value, per }) => !per && !sums.includes(value)) ||
    words.some((word) => isProductOrSpecWord(word) && !work.includes(word))
  );
}

/** The one thing that all of the text names; nothing when a word is left over. */
function readFact(
  text: string,
  { parties, today, looking, isEach = false }: Surroundings,
): Omit<Correction, 'about'> | undefined {
  const method = HOW_PAID.exec(text)?.[1];
  if (method) return { method };
  if (NOT_PAID.test(text)) return { isOwed: true };
  const isWhole = ({ start, end }: Span) => start === 0 && end >= text.length;
  const vat = findVat(text).find(isWhole);
  if (vat) return { vatMode: vat.mode };
  const sum = findAmounts(text).find(isWhole);
  if (sum) return sum.value > 0 && (isEach || !sum.per) && !sum.role ? { amount: sum.value } : undefined;
  const count = findQuantities(text).find(isWhole);
  if (count?.measure === '개') return { qty: count.value };
  // The name may keep its particle: 김영호치과가 입금한 거야.
  const isNamed = ({ start, end }: Span) => start === 0 && /^(?:[이가]|이?[다네])?$/.test(text.slice(end));
  // Whose 김영희(신대방) is, the user is asked then.
  const party = findParties(text, parties).find(
    (span) =>
      (span.isCertain && isNamed(span)) || (span.written && compactName(span.written) === compactName(text)),
  );
  if (party) return { party: party.written ?? party.name };
  const time = findTimes(text).find((span) => isWhole(span) && !span.isRough);
  if (time) return { time: time.from };
  const day = findDays(text, { today, looking }).find((span) => isWhole(span) && span.from === span.to);
  if (day) return { date: day.from };
  // Somebody whom the books don't know yet is a shop by its name: 아니 바다횟집이야.
  const isNewcomer = !/\s/.test(text) && (isShop(text) || isSupplyShop(text)) && !isAnyShop(text);
  return isNewcomer ? { party: text } : undefined;
}

/** What the words put in the place of what stands there; nothing when they say anything else, or are about another entry. */
export function readCorrection(typed: string, known: Surroundings): Correction | undefined {
  const { parties, entry, told = [] } = known;
  const said = withUnits(typed);
  const lead = LEAD.exec(said)?.[0] ?? '';
  const [instead = '', former = ''] = INSTEAD.exec(said.slice(lead.length)) ?? [];
  const value = said
    .slice(lead.length + instead.length)
    .replace(/(?<!로)\s고쳐\s?(?:줘요?|주세요|놔)?[\s.!~]*$/, '')
    .replace(new RegExp(`^${FIELD}\\s+`), '');
  const text = withoutVerb(value, told).replace(END, '');
  const read = (words: string, about = former): Correction | undefined => {
    const facts = words.split(AND).map((part) => readFact(part, known));
    const all: Correction = Object.assign({ about }, ...facts);
    const isRead = facts.every(Boolean) && !(all.qty && !all.amount);
    return isRead && !(entry && isAnother(about, entry, parties)) ? all : undefined;
  };
  const whole = read(text);
  if (whole) return whole;
  // 아니 25, of which only a correction can mean 25만
  if (/^[1-9]\d{0,3}$/.test(text) && mayCorrect(said)) return read(`${text}만원`);
  // 이실장 말고 박기사: whatever stands in the place of a name is one.
  if (former && entry?.party.startsWith(former) && /^[가-힣A-Za-z\d]{2,}$/.test(text))
    return { party: text, about: former };
  // 전기공사 포함해서 | 135만원 | 으로 고쳐줘, 하늘카페는 | 65만원이었어: why, or which one it is.
  const isOrder = ORDERS_CHANGE.test(said);
  const words = entry ? text.split(/\s+/) : [];
  for (let at = 1; at < words.length; at++) {
    const about = words.slice(0, at);
    const isMeant = (isOrder ? wordsThatName(about) : about).every((word) =>
      `${entry!.party} ${entry!.work}`.includes(word.replace(/(?<=..)(?:[은는이가]|값)$/, '')),
    );
    const found = isMeant && read(words.slice(at).join(' '), about.join(' '));
    if (found && (isOrder || WAS.test(said) || found.isOwed)) return found;
  }
  return undefined;
}

/** 현수막 2장, which were 3. */
export function withCount(title: string, qty: number | undefined): string {
  const [count, other] = findQuantities(title);
  if (!qty || !count || other) return title;
  const said = title.slice(count.start, count.end).replace(/\d+/, String(qty));
  return title.slice(0, count.start) + said + title.slice(count.end);
}
