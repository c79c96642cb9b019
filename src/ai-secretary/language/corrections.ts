/** What the user says against a card that waits for a yes: 아니 7만원이야, 대성이야, 4시로. */
import { isAnyShop, isShop } from '../../books/titles/new-client';
import { compactName } from '../../core/values/text';
import { findDays } from '../../korean/days';
import { findAmounts } from '../../korean/money/amounts';
import { findVat, type VatMode } from '../../korean/money/vat';
import { findParties, type PartyNames } from '../../korean/names/parties';
import { findQuantities } from '../../korean/quantities';
import type { Span } from '../../korean/span';
import { findTimes } from '../../korean/times';
import { isSupplyShop } from '../../korean/trade-words';
import { findVerbs, type Verb } from '../../korean/verbs';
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
}

/** Words that correct: 아니 7만원, 20만원 말고. 아니면 offers a choice, and corrects nothing. */
export const CORRECTS =
  /^(?:아[\s,.]+)?(?:아니(?!면)|아냐|ㄴㄴ|말고|\S+(?:\s\S+){0,3}\s?(?:말고|아니라|아니고)\s)/;
/** An order to put something else in its place: 7만원으로 고쳐줘. */
const ORDERS_CHANGE = /\S로\s*(?:고쳐|바꿔|수정해)\s?(?:줘요?|주세요)?[\s.!~]*$/;
/** What points to the card: 방금 거, 그거, 이건. */
const THAT = '(?:그|이|방금|아까|금방)\\s?(?:거|꺼|것|건)(?:[은는])?';
const OH = '아|앗|어|참|잠깐만?|근데|그런데|잘못\\s?(?:말|적|썼|넣|했)\\S*';
/** Also 아 미소치과야 and 응 근데 현금으로, which mean nothing else when all of the rest is read as one fact. */
export const mayCorrect = (text: string) =>
  CORRECTS.test(text) ||
  ORDERS_CHANGE.test(text) ||
  new RegExp(`^(?:(?:응|네|예)[\\s,.]+)?(?:${OH}|${THAT})[\\s,.]`).test(text);
/** The field that is corrected, named before its value: 시간은 3시, 설치는 금요일. */
const FIELD = `(?:시간|시각|날짜|금액|가격|거래처|작업|${wordsFor('appointment')})[은는]?`;
/** All that may stand before the right value: 아니 그거 말고, 하늘카페 말고, 응 근데. */
const LEAD = new RegExp(
  `^(?:(?:${OH}|응|네|예|${THAT})[\\s,.]+)*(?:아니[야요다]?|아냐|ㄴㄴ|말고)?[\\s,.]*(?:(?:${THAT}|그게|다시)\\s+(?!말고))?(?:\\S+(?:\\s\\S+){0,3}\\s?(?:말고|아니라|아니고)\\s+)?(?:${FIELD}\\s+)?`,
);
/** 25만이야, 25만이래, 25만이었어: as it is told what something is. */
const IS_SO =
  '(?:이(?:야|요|다|네|지|래요?|에요|라네요?|라고|었\\S*)|예요|입니다|였\\S*|야|요|다|네|지|임|[거꺼](?:야|네|다|예요))';
/** The 만 of 5만원만, and not that of 25만 or 이십오만 */
const ONLY = '(?<![\\d일이삼사오육칠팔구십백천]\\s?)만';
const END = new RegExp(
  `\\s*(?:날짜)?\\s*(?:으로|로|${ONLY}|에서|에)?\\s*${IS_SO}?\\s*(?:(?:반영|등록|해\\s?줘|하자|할게)\\S*|(?:고쳐|바꿔|수정해)\\s?(?:줘요?|주세요)?)?[\\s.!~]*$`,
);

/** How it was paid, and nothing else: 현금, 카드로 했어. */
const HOW_PAID = /^(현금|카드)(?:으?로\s*(?:했|긁|받|결제|계산|냈|줬)\S*)?$/;

/** 5만원만 for "5만원만 받았어", 어제 for "어제 받은거야" */
function withoutVerb(text: string, told: readonly Verb[]): string {
  const last = findVerbs(text).at(-1);
  if (!last || !told.includes(last.verb) || last.isNegated) return text;
  const end = last.mood === 'modifier' ? /^\s?[거꺼](?:야|예요)[\s.!~]*$/ : /^[\s.!~]*$/;
  const isTold = ['done', 'noun', 'modifier'].includes(last.mood) && end.test(text.slice(last.end));
  return isTold ? text.slice(0, last.start).trimEnd() : text;
}

/** 3장이었고 | 10만5천원 */
const COUNTED = /^(\d+\s?[가-힣]{1,2}?)(?:이었고|였고|이고|에)?[\s,]+(?=\d\S*$)/;

interface Surroundings {
  parties: PartyNames;
  today: string;
  /** What was done with the money, which may be said once more: 아니 5만원만 받았어. */
  told?: readonly Verb[];
  /** The sum was the price of one: 아니 6만원씩. */
  isEach?: boolean;
}

/**
 * Whether the words correct something other than the card: they name another client or sum than stands there, as in
 * 하늘카페 입금 20만원이 아니라 25만원이야.
 */
export function isAboutOther(
  said: string,
  { party, sums }: { party: string; sums: readonly number[] },
  parties: readonly string[],
): boolean {
  const [former = ''] = /^.*(?:말고|아니라|아니고)(?=\s)/.exec(said) ?? [];
  return (
    findParties(former, parties).some(({ isCertain, name }) => isCertain && name !== party) ||
    findAmounts(former).some(({ value }) => !sums.includes(value))
  );
}

/** 현수막 2장, which were 3. */
export function withCount(title: string, qty: number | undefined): string {
  const [count, other] = findQuantities(title);
  if (!qty || !count || other) return title;
  const said = title.slice(count.start, count.end).replace(/\d+/, String(qty));
  return title.slice(0, count.start) + said + title.slice(count.end);
}

/** The one thing that all of the text names; nothing when a word is left over. */
export function readCorrection(
  said: string,
  { parties, today, told = [], isEach = false }: Surroundings,
): Correction | undefined {
  // 받은거야 is written for 받은 거야.
  const spaced = said.replace(LEAD, '').replace(/(?<=\S)(?=[거꺼](?:야|예요)[\s.!~]*$)/, ' ');
  const text = withoutVerb(spaced, told).replace(END, '');
  const method = HOW_PAID.exec(text)?.[1];
  if (method) return { method };
  const isWhole = ({ start, end }: Span) => start === 0 && end >= text.length;
  const vat = findVat(text).find(isWhole);
  if (vat) return { vatMode: vat.mode };
  const sum = findAmounts(text).find(isWhole);
  if (sum) return sum.value > 0 && (isEach || !sum.per) && !sum.role ? { amount: sum.value } : undefined;
  const [counted = '', things = ''] = COUNTED.exec(text) ?? [];
  const [count] = findQuantities(things);
  const [price] = findAmounts(text.slice(counted.length));
  if (count?.measure === '개' && price && !price.per) return { amount: price.value, qty: count.value };
  // The name may keep its particle: 김영호치과가 입금한 거야.
  const isNamed = ({ start, end }: Span) => start === 0 && /^(?:[이가]|이?[다네])?$/.test(text.slice(end));
  // Whose 김영희(신대방) is, the user is asked then.
  const party = findParties(text, parties).find(
    (span) =>
      (span.isCertain && isNamed(span)) || (span.written && compactName(span.written) === compactName(text)),
  );
  if (party) return { party: party.written ?? party.name };
  // 아니 25, of which only a correction can mean 25만
  if (/^[1-9]\d{0,3}$/.test(text) && mayCorrect(said)) return { amount: Number(text) * 10_000 };
  const time = findTimes(text).find((span) => isWhole(span) && !span.isRough);
  if (time) return { time: time.from };
  const day = findDays(text, { today }).find((span) => isWhole(span) && span.from === span.to);
  if (day) return { date: day.from };
  // Somebody whom the books don't know yet is a shop by its name: 아니 바다횟집이야.
  const isNewcomer = !/\s/.test(text) && (isShop(text) || isSupplyShop(text)) && !isAnyShop(text);
  return isNewcomer ? { party: text } : undefined;
}
