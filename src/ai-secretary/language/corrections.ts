/**
 * A new value for something that stands on a card, in the books or in the calendar: 아니 7만원이야, 20만원 말고 25만원, 대성이야, 4시로 고쳐줘. It
 * changes that entry, and never makes another.
 */
import { isShop } from '../../books/titles/new-client';
import { withVat } from '../../core/values/money';
import { findDays } from '../../korean/days';
import type { Looking } from '../../korean/looking';
import { findAmounts } from '../../korean/money/amounts';
import { COUNT } from '../../korean/money/numerals';
import { methodIn } from '../../korean/money/payment-methods';
import { findVat, type VatMode } from '../../korean/money/vat';
import { findParties, type PartyNames } from '../../korean/names/parties';
import { findQuantities } from '../../korean/quantities';
import { withUnits } from '../../korean/said-anew';
import type { Span } from '../../korean/span';
import { wordsLeft } from '../../korean/text';
import { findTimes } from '../../korean/times';
import { isProductOrSpecWord, isSupplyShop } from '../../korean/trade-words';
import { COUNTER } from '../../korean/units';
import { findVerbs, isOfMoney } from '../../korean/verbs';
import { changes, clausesIn, isOwn, namesNewMatter, namesNothing, wordsIn } from './new-matter';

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
  /** So much has come or gone: 아니 5만원 받았네. */
  hasMoved?: true;
  /** What the words say of the entry as it stands, and why it changes: 하늘카페 간판 20만원 | 말고 25만원. */
  about: string;
}

/** Words that correct: 아니 7만원, 20만원 말고. 아니면 offers a choice, and corrects nothing. */
export const CORRECTS =
  /^(?:아[\s,.]+)?(?:아니(?!면)|아냐|ㄴㄴ|말고|\S+(?:\s\S+){0,3}\s?(?:말고|아니라|아니고)\s)/;

/** What the words may be about, as it stands now. */
export interface Entry {
  party: string;
  sums: readonly (number | null | undefined)[];
  work: string;
}
interface Known {
  parties: PartyNames;
  today: string;
  /** Where its day lies, if the year or the week is open. */
  looking?: Looking;
  entry?: Entry;
  /** The sum was the price of one: 아니 6만원씩. */
  isEach?: boolean;
  /** Its money has come or gone. */
  isPaid?: boolean;
}

/** 아 미소치과야, 방금 거 현금이었어 */
export const POINTS_BACK =
  /^(?:(?:응|네|예)[\s,]+)?(?:아|앗|어|참|근데|미안|죄송\S*|[그이]거|[그이]건|(?:방금|아까)[거꺼건]?)[\s,.]/;
export const isSaidToCorrect = (text: string) =>
  CORRECTS.test(text) || POINTS_BACK.test(text) || /(?<![가-힣])잘못\s?(?:넣|적|썼|했|입력|봤|말)/.test(text);
/** Whether the words change what stands there, and tell of nothing new. */
export const mayCorrect = (text: string, { party, work }: Pick<Entry, 'party' | 'work'>) =>
  isSaidToCorrect(text) || changes(text, { party, title: work }, 0);

/** 두레목재 | 아니고 삼나무상사야 */
export const IS_FORMER = /^(?:이|가)?\s?(?:말고|아니라|아니고|아님)(?=\s)/;
const HOW_PAID =
  /(?<![가-힣])(?:현금|(?:법인|체크|신용)?카드|법카|계좌이체)(?:으?로)?(?:\s(?:했|긁|받|결제|계산|냈|줬)\S*)?/g;
/** 외상, 아직 돈 안 받았어 */
const NOT_PAID =
  /(?<![가-힣])(?:외상(?![값매])|(?:(?:아직|돈[은도]?)\s)*(?:안|못)\s?(?:받았|줬|냈|보냈|들어왔)|달아\s?[놨놓뒀])\S*/g;
/** 바다안경 | 이야, 너울횟집 | 이었대요 */
export const IS_SO =
  /(?:(?:에서|한테|에게|께|이|가)\s\S+\s?[거꺼](?:야|네|다|예요|였\S*)|이(?:야|요|다|네|지|래요?|에요|었\S*)|예요|입니다|였\S*|래요?|야|요|다|네|지|임)?[\s.!~]*$/;

type Fact = Span & { sets: Partial<Correction> };
const matchesOf = (text: string, pattern: RegExp, setsOf: (said: string) => Partial<Correction>): Fact[] =>
  Array.from(text.matchAll(pattern), ({ 0: said, index }) => ({
    ...{ kind: 'word', start: index, end: index + said.length, sets: setsOf(said) },
  }));

/** All that the words say of an entry, in their order. */
function factsIn(text: string, { parties, today, looking, isEach = false }: Known): Fact[] {
  const sums = findAmounts(text).filter(
    ({ value, per, role }) => value > 0 && (isEach || !per) && (!role || role === 'total'),
  );
  return [
    // 은하빌딩 현장 거야: that is where it went.
    ...findParties(text, parties).flatMap((span) =>
      (span.isCertain || span.written) && !/^\S*\s?현장/.test(text.slice(span.end))
        ? { ...span, sets: { party: span.written ?? span.name } }
        : [],
    ),
    ...sums.map((span) => ({ ...span, sets: { amount: span.value } })),
    ...findVat(text).map((span) => ({ ...span, sets: { vatMode: span.mode } })),
    ...findQuantities(text).flatMap((span) =>
      span.measure === '개' ? { ...span, sets: { qty: span.value } } : [],
    ),
    ...findTimes(text).flatMap((span) => (span.isRough ? [] : { ...span, sets: { time: span.from } })),
    ...findDays(text, { today, looking }).flatMap((span) =>
      span.from === span.to ? { ...span, sets: { date: span.from } } : [],
    ),
    ...matchesOf(text, HOW_PAID, (said) => ({ method: methodIn(said)! })),
    ...matchesOf(text, NOT_PAID, () => ({ isOwed: true })),
  ]
    .map((fact) => ({ ...fact, end: fact.end + /^[가-힣ㅋㅎㅠㅜ]*/.exec(text.slice(fact.end))![0].length }))
    .toSorted((one, other) => one.start - other.start);
}

/** 디저트솔방울 말고 | 카페 느린오후 | 야, 아니 | 바다횟집 | 이야: whatever stands in the place of a name is one. */
function newName(text: string, entry: Entry): Fact | undefined {
  const [instead = '', former = ''] =
    /^(?:(?:.*[\s,])?(\S+?)[이가]?\s?(?:말고|아니라|아니고)|아,?|(?:아,?\s)?아니[다야요]?,?|(?:\S+\s)?잘못\s\S+)\s+/.exec(
      text,
    ) ?? [];
  const name = text.slice(instead.length).replace(IS_SO, '');
  const isName = former
    ? isOwn(former, { party: entry.party || entry.work, title: '' }) &&
      (!isProductOrSpecWord(name) || isSupplyShop(name))
    : isShop(name) || isSupplyShop(name);
  return instead && name && isName
    ? { kind: 'word', start: instead.length, end: text.length, sets: { party: name } }
    : undefined;
}

/** 세 개 | 다, 문짝 두 개 | 래, 6롤 | 이었어 */
const IS_COUNT = new RegExp(
  `(?<=(?:\\d|${COUNT})\\s?(?:${COUNTER}))이?(?:[다야네래고]|[었였][가-힣]*)요?(?=[\\s,])`,
  'g',
);

/** 가격은 65만원에 | 해주기로 했어 */
const OF_PRICE =
  /(?<!\S)(?:(?:가격|금액|비용)[은이]?(?!\S)|(?:하|받|해\s?[주드리]+)기로(?:\s?[했함]\S*)?|해\s?(?:줬|드렸)\S*)/g;

/** The last clause that tells any fact, without the reasons around it: 조명 하나 추가해서 | 75만원이야, 70만으로 해 | 등 넣어달래. */
function clauseOfFacts(text: string, facts: readonly Span[]): [start: number, end: number] {
  let from = 0;
  const clauses = clausesIn(text).map((clause): [number, number] => {
    const start = text.indexOf(clause.text.split(' ')[0]!, from);
    from = start + clause.text.length;
    return [start, from];
  });
  return clauses.findLast(([start]) => facts.some((fact) => fact.start >= start)) ?? [0, text.length];
}

const MOST_TIMES = 3;
/** 80 아니고 88, 70으로 해: whoever corrects 62만원 may leave out its unit. */
function withUnitOf(text: string, sums: Entry['sums']): string {
  const isLike = (said: string) =>
    sums.some((sum) => {
      const times = (Number(said) * 10_000) / (sum || Number.NaN);
      return times < MOST_TIMES && times > 1 / MOST_TIMES;
    });
  return text.replace(SHORT, (said) => (isLike(said) ? `${said}만원` : said));
}
const SHORT =
  /(?<=^(?:\d+[이가]?\s?)?(?:아니[라고]|말고)\s)\d+(?=이?[야다네]?$)|(?<=^|\s)\d{2,3}(?=으?로\s?(?:해|하|바|고|수))/g;

/** What the words put in the place of what stands there; nothing when they say anything else, or are about another entry. */
export function readCorrection(typed: string, known: Known): Correction | undefined {
  const { entry = { party: '', sums: [], work: '' }, isPaid = false } = known;
  const thing = { party: entry.party, title: entry.work };
  // 아니 25, of which only a correction can mean 25만
  let isCounted = false;
  const plain = withUnits(typed)
    .replace(/(?:이었|였|이)고(?=[\s,])/g, ' ')
    .replace(IS_COUNT, () => {
      isCounted = true;
      return '';
    });
  const text = withUnitOf(plain, entry.sums).replace(
    /(?<=^(?:아\s)?아니[다야]?[\s,]+)([1-9]\d{0,3})$/,
    '$1만원',
  );
  const told = factsIn(text, known);
  const [from, to] = clauseOfFacts(text, told);
  // 2개가 아니라 | 3개고 | 13만5천원이야
  const isInstead = (at: number) => at > 0 && IS_FORMER.test(text.slice(told[at - 1]!.end));
  const facts = told.filter(({ start }, at) => start >= from || isInstead(at));
  // 오늘도 5천원, 어제는 8만원: one more
  const isOtherDay = told.some(
    ({ sets, start, end }) => sets.date && /[은는도]$/.test(text.slice(start, end).trim()),
  );
  if (isOtherDay && told.some(({ sets }) => sets.amount)) return undefined;
  const isOfIt = ({ sets: { party } }: Fact) =>
    party !== undefined && isOwn(party, { party: entry.party, title: '' });
  const valid = facts.filter((fact) => !IS_FORMER.test(text.slice(fact.end)));
  const set = valid.filter((fact) => !isOfIt(fact));
  // 5만원은 카드 3만원은 현금: its parts
  const parts = set.filter(({ sets: { amount } }) => amount && !entry.sums.includes(amount));
  if (parts[1]) return undefined;
  // 아니 그거 하늘카페가 입금한 거야, or only 하늘카페: as it stands there
  const same = CORRECTS.test(text) || !wordsLeft(text, told).trim() ? valid : [];
  const name = set[0] || same[0] ? undefined : newName(text, entry);
  const all = name ? [name] : set[0] ? set : same;
  const sets: Partial<Correction> = Object.assign({}, ...all.map((fact) => fact.sets));
  if (!all[0] || (sets.qty && !sets.amount)) return undefined;
  // 부가세 별도라 88만원, of 80만원
  const isWithVat = /부가세/.test(text) && entry.sums.some((sum) => sum && sets.amount === withVat(sum));
  if (isWithVat) delete sets.vatMode;
  // 미소치과 입금 25만원: somebody else with a sum of his own
  const isOther = told.some((fact) => fact.sets.party && !isOfIt(fact)) && !told.some(isOfIt);
  if (isOther && sets.amount) return undefined;
  // 만원 깎아줘서 11만원
  const lowered = findAmounts(text).filter(({ role }) => role === 'discount');
  const left = wordsLeft(text, [...told, ...all, ...lowered]);
  const isUnpriced = !entry.sums.some(Boolean);
  // 배너는 | 5만원, and of a job without a price 설치비 | 40만원
  const isTopic = (word: string) =>
    (isUnpriced ? /.[은는비값]$/ : /.[은는]$/).test(word) && isOwn(word.slice(0, -1), thing);
  // 문짝 두 개래 70만원
  const isOfIts = (word: string) => namesNothing(word) || (isCounted && isOwn(word, thing));
  const verbs = findVerbs(text);
  // 30만원만 들어왔네, 현수막 3만원만 받았어, of what was noted as paid; but 주유 7만 카드 and 점심 3만원만 썼어 are costs.
  const isOfWork = (word: string) => isOfIts(word) || isOwn(word, { party: '', title: entry.work });
  const isPart = isPaid && /[만원]만\s\S+$/.test(text) && wordsIn(wordsLeft(left, verbs)).every(isOfWork);
  // 20만원 받았어 pays what is owed, and corrects what was noted as paid.
  const isTold =
    !isPaid && verbs.some((verb) => isOfMoney(verb) && !(isUnpriced && verb.mood === 'coming' && !sets.date));
  const isAlone =
    wordsIn(left.replace(OF_PRICE, ' ')).every((word) => sets.amount && !isTold && isOfIts(word)) ||
    left.trim().split(' ').every(isTopic);
  // 하루 더 했어 25만원: one more of the same
  const isMore =
    /(?:^|\s)[더또](?![가-힣])/.test(text) &&
    entry.sums.some((sum) => sum && sum >= (sets.amount ?? sum + 1));
  const rest = left.slice(from, to).replace(/^(?:아\s)?아니\S*/, '');
  // 만원 빼주기로 했지 | 15만으로 해줘: what stands before it is why.
  const isNew =
    verbs.some(({ verb, start }) => start >= from && (verb === 'cancel' || verb === 'refund')) ||
    wordsIn(rest).some((word) => isProductOrSpecWord(word) && !isOwn(word, thing)) ||
    namesNewMatter(left, thing, known);
  const isChange =
    (isAlone && !isMore) ||
    isPart ||
    isWithVat ||
    mayCorrect(text, entry) ||
    (!isTold && changes(text, thing));
  // 김반장 일당 20만원, 김반장 20만원 줬어: he was paid yesterday too. But 김반장 20만원이야 tells what it was.
  const namesWork = wordsIn(text).some((word) => isOwn(word, { party: '', title: entry.work }));
  const isNextPayment =
    isPaid &&
    !isPart &&
    !isSaidToCorrect(text) &&
    told.some(isOfIt) &&
    (verbs.some(isOfMoney) || (namesWork && /[만천원]$/.test(text)));
  const isSame = Object.keys(sets).length === 1 && sets.amount && entry.sums.includes(sets.amount);
  if (!isChange || isNew || isNextPayment || (isSame && !isAlone)) return undefined;
  const hasMoved = verbs.some((verb) => isOfMoney(verb) && verb.mood === 'done' && !verb.isNegated);
  const moved = sets.amount && hasMoved ? ({ hasMoved } as const) : {};
  // 만원 더 받기로 했어: on top of its price
  const isOnTop = all.some(({ sets: { amount }, end }) => amount && /^\s더(?![가-힣])/.test(text.slice(end)));
  if (isOnTop) sets.amount = (entry.sums.find(Boolean) ?? 0) + sets.amount!;
  return { ...sets, ...moved, about: text.slice(0, all[0].start) };
}

/** 현수막 2장, which were 3. */
export function withCount(title: string, qty: number | undefined): string {
  const [count, other] = findQuantities(title);
  if (!qty || !count || other) return title;
  const said = title.slice(count.start, count.end).replace(/\d+/, String(qty));
  return title.slice(0, count.start) + said + title.slice(count.end);
}
