/**
 * What a text tells of one party is a row of statements: work that was done or is planned, a price, money that has moved, and money that is
 * promised. A price belongs to its work, and so does what has moved of it. A promise is to be remembered on its day. Whatever else is told
 * is a matter of its own.
 */
import { spokenDay, today } from '../../core/values/dates';
import { findDays } from '../../korean/days';
import { IN_PAST } from '../../korean/looking';
import { type Amount, findAmounts } from '../../korean/money/amounts';
import { findVat } from '../../korean/money/vat';
import { isBill, isRegularCost } from '../../korean/own-costs';
import { ownVerbs } from '../../korean/own-verbs';
import { findQuantities } from '../../korean/quantities';
import type { Span } from '../../korean/span';
import { collapseSpaces, wordsLeft } from '../../korean/text';
import { findTimes } from '../../korean/times';
import { HIRED_PERSON, isAct, isOfTrade, isSupplyShop, isTrade } from '../../korean/trade-words';
import { likelihood, likelyNames } from '../../korean/usage/usage';
import { findVerbs, isOfMoney, saidInFull, type VerbSpan } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { usualVatMode } from '../documents/carry-over';
import { getQuoteVatBreakdown } from '../documents/totals';
import { isSupplier } from '../party/directory';
import { sumOf } from '../rules/amounts';
import { isOwed } from '../rules/claims/instalments';
import { claimOn } from '../rules/ledger/ledgers';
import { appointmentIn } from './appointment';
import { clauseStarts, ENDS, LINK } from './clauses';
import { isWageAlone, namesPayment, remindsOfMoney } from './money-to-come';
import { pricePaidInPart, sumsIn } from './named-sums';
import { guessNewClient, soundsLikeCustomer, withoutParticle } from './new-client';
import { withOthersBill } from './others-bill';
import { hasInvoice, namesThingOf, portionsIn, shareOf } from './payment-note';
import { namedPayee, payoutIn } from './payout';
import { paymentsIn, withPlainSums, withSharesAsSums, withSumOfEachDay, won } from './plain-sums';
import { hasProduct, namesGoods, saysSpent } from './priced-parts';
import { seemsSpent } from './spending';
import { clientsIn, withoutNames } from './title-client';
import { withoutWithheldTax, withPriceInUnits } from './told-sums';

const priceOf = ({ per, value }: Amount) => `${per ? `${per}당 ` : ''}${won(value)}`;
/** 배너 두 개 해줬어 | 개당 4만5천원: a price for each counts what is told before. */
const wholeOf = (price: Amount, told: string) =>
  (price.per && sumsIn(`${told} ${priceOf(price)}`)[0]) || price.value;

// ---- promises

/** 나머지는, 결제일은, 돈은 */
const LABEL = new RegExp(
  `(?<![가-힣])(?:${wordsFor('rest', 'owed', 'deposit', 'transfer', 'receive', 'pay')}|나머[지진]|남은\\s?(?:거|것|돈)?|절?반|돈|[계정]산(?:(?:하|해\\s?[주드리]+)기로)?|대금|금액|\\d차금?)(?:일자?|날)?(?:[은는이도]|이?[야래]|이?에요|예요|입니다|임)?(?![가-힣])`,
  'g',
);
const NAMES_DEPOSIT = new RegExp(wordsFor('deposit'));
const NAMES_REST = new RegExp(`${wordsFor('rest')}|나머[지진]|남은|(?<![가-힣])절?반은`);
/** What may stand beside them: 마저, 계좌로, 예정이야, 잊지 않게 해줘 */
const BESIDE =
  /[()]|(?<![가-힣])(?:다|마저|나눠서?|꼭|아직|그때|그대로|(?:계좌|현금|통장)로?|예정\S*|이?[야래임]|(?:한[다대]|하[네고기셔]|[했함카캤칸]|합니)\S*|(?:잊지|까먹지)\s(?:않|말)\S*(?:\s해\s?\S+)?)(?![가-힣])|(?<!\S)[은는이도에,.]+(?!\S)/g;
/** 외상 |, 시공 완료 |, 가져왔는데 |: what follows is told for itself. */
const IS_SAID = new RegExp(
  `(?:${wordsFor('credit', 'unpaid', 'owed')}|끝|완료|발행|${IN_PAST}[가-힣]*)[,.\\s]*$`,
);

/** 50만은 4/15, 입금은 15일 */
const IS_TOPIC = new RegExp(`\\d[^\\s\\d]*은|(?:${wordsFor('receive', 'pay')}|돈|대금)[은는]\\s`);

/** 집주인이, 관리실에서 */
const IS_GIVER = /^[가-힣]+(?:[이가]|께서|에서)$/;

/** 집주인이, 한꺼번에, 하셨대요: neither goods nor work, nor anybody else */
function isBeside(said: string, told: string): boolean {
  const word = withoutParticle(said);
  if (told.includes(word)) return true;
  if (IS_GIVER.test(said)) return !namesGoods(word);
  return !isOfTrade(word) && likelyNames(said).every(({ likelihood }) => likelihood < 0.5);
}
/** 돈은 수요일까지 넣어줘야 돼, 절반은 내일 넣고 */
const isPutIn = (text: string, { mood, start }: VerbSpan) =>
  ['coming', 'link'].includes(mood) && text.startsWith('넣', start);
/** How much it counts that a clause names money, beside how such ones are usually meant. */
const KNOWN = 2;

interface Promised {
  told: string;
  /** 말일에 120만원, 다음달 10일에 120만원: each sum with its day. */
  parts: { day: string; sum: number }[];
  isRough: boolean | undefined;
  isRest: boolean;
  /** 계약금은 내일 준대 */
  deposit: string | undefined;
  /** How likely its words alone are said of a client's money. */
  income: number;
}

/** 썬팅 40만 (20만 입금, | 20만 15일): with what has come it is the price. */
function isRestOf(told: string, [sum]: readonly Amount[]): boolean {
  const [price, come, more] = findAmounts(told);
  return sum !== undefined && come !== undefined && !more && price!.value - come.value === sum.value;
}
/** 월요일하고 | 목요일, 20일, | 30일, | 다음달 10일 */
const areListed = (text: string, days: readonly Span[]) =>
  days.length > 1 &&
  days
    .slice(1)
    .every(
      ({ start }, at) =>
        !text.slice(days[at]!.end, start).replace(',', '').trim() &&
        !/(?:부터|까지|에서?|로)\s?$/.test(text.slice(0, days[at]!.end)),
    );
const takeTurns = (spans: readonly Span[]) =>
  [...spans].sort((a, b) => a.start - b.start).every(({ kind }, at, row) => kind !== row[at - 1]?.kind);

/** Nothing but money that is to come, and its day. Behind a clause, whoever gives it may be named as well: 집주인이 다음주에 준대. */
function promiseAt(text: string, start: number, clauses: readonly number[]): Promised | undefined {
  const isClause = clauses.includes(start);
  const [told, later] = [text.slice(0, start), text.slice(start)];
  const verbs = ownVerbs(later);
  const sums = findAmounts(later);
  const isRest = NAMES_REST.test(later) || isRestOf(told, sums);
  // But not 물건은 월요일에 들어온대
  const isNamed =
    later.search(LABEL) >= 0 ||
    verbs.some((verb) => (isOfMoney(verb) && !later.startsWith('들어', verb.start)) || isPutIn(later, verb));
  // 대금 450만원 | 오늘 200만원 내일 250만원
  const isInParts = sums[1] && sumOf(sums, ({ value }) => value) === findAmounts(told).at(-1)?.value;
  const isToCome =
    isRest || isInParts || IS_TOPIC.test(later) || likelihood('later', later, isNamed ? KNOWN : 0) > 0.5;
  if (!isToCome) return undefined;
  const days = findDays(later, { today: today(), looking: 'ahead' });
  const [day, other] = days;
  if (!day || !days.every(({ isRough, from, to }) => isRough || from === to)) return undefined;
  // 남은 두 대는 내일 하기로 했어
  if (findQuantities(later).some(({ measure }) => measure === '개')) return undefined;
  // 20일, 30일에 40만원씩
  const isEach = sums.length === 1 && sums[0]!.per !== undefined && areListed(later, days);
  if (other && !isEach && (days.length !== sums.length || !takeTurns([...days, ...sums]))) return undefined;
  // 금요일에 준대, told on a Friday
  const isNextWeek = day.from === today() && day.otherDay !== undefined && day.otherDay > today();
  // 오늘 12만원 내일 8만원 준다고 함
  const isPast = other ? day.from < today() : day.from === today() && !isNextWeek;
  if (isPast || day.from < today()) return undefined;
  const textOfVerb = ({ start: from, end }: VerbSpan) => later.slice(from, end);
  const isOfPromise = (verb: VerbSpan) =>
    isOfMoney(verb)
      ? verb.isNegated ||
        (verb.mood !== 'done' && (verb.mood !== 'link' || (other && !HAS_PAST.test(textOfVerb(verb)))))
      : ['remember', 'handle'].includes(verb.verb) || isPutIn(later, verb);
  // 견적은 | 내일 보내주기로 했어, 스카이 | 35만원은 내일: what is named before it is what it is for.
  const begun = text.slice(
    clauses.findLast((clause) => clause <= start),
    start,
  );
  // 평판등 20개 | 46만원 | 결제는 다음달: what they cost
  const isPriceBefore = sums[0]?.start === 0 && IS_TOPIC.test(`${later.slice(sums[0].end).trim()} `);
  const isNamedBefore =
    !other &&
    begun &&
    !hasInvoice(told) &&
    !findAmounts(begun)[0] &&
    !ownVerbs(begun)[0] &&
    !IS_SAID.test(begun);
  // 간판 하기로 했어 | 금요일 40만원: its day and its price
  const isOfWork = !isNamed && !isRest && ENDS_PLANNED.test(told) && !ownVerbs(told).some(isOfMoney);
  if (isNamedBefore || isPriceBefore || isOfWork || /[가-힣][은는]\s$/.test(told)) return undefined;
  // Each clause before the day tells something of its own.
  const isWithin = clauses.some((clause) => clause > start && clause <= start + day.start);
  if (isWithin || !verbs.every(isOfPromise)) return undefined;
  const [sum] = sums;
  const words = wordsLeft(later, [...days, ...sums.slice(0, days.length)]);
  const short = /(?<!\S)\d{1,4}(?=[은는]?(?:\s|$))/.exec(words)?.[0];
  // 50만 입금 | 나머지 50 월욜
  const isBehind = !isClause && later.search(NAMES_REST) > 0;
  // 현수막 5만원 월말 결제: its terms, and nobody's promise
  const isTerm =
    !isClause &&
    !sum &&
    !isRest &&
    !IS_TOPIC.test(later) &&
    !IS_SAID.test(told) &&
    verbs.every(({ mood }) => mood === 'noun');
  if (isTerm || isBehind || !(isNamed || isInParts || (isClause && (sum || short)))) return undefined;
  const left = collapseSpaces(
    wordsLeft(words, verbs)
      .replace(LABEL, ' ')
      .replace(/(?<!\S)\d+/g, ' ')
      .replace(BESIDE, ' '),
  );
  // 하늘카페 간판 60만원, 하늘카페 말일에 준대
  if (left && !((isClause || IS_TOPIC.test(later)) && left.split(' ').every((word) => isBeside(word, told))))
    return undefined;
  const spoken = ({ start, end }: Span) =>
    later
      .slice(start, end)
      .trim()
      .replace(/이?(?:[야래]|에요|예요|입니다)$/, '');
  return {
    told,
    parts: days.map((on, at) => ({
      day: isNextWeek && !at ? spokenDay(on.otherDay!) : spoken(on),
      sum: isEach ? sums[0]!.value : sums[at] ? wholeOf(sums[at], told) : Number(short ?? 0) * 10_000,
    })),
    isRough: day.isRough,
    isRest,
    deposit: NAMES_DEPOSIT.exec(later)?.[0],
    income: likelihood('income', later),
  };
}

/** "조은세탁소 45만원 | 금요일에 준대" tells of nothing but the promise. */
function promiseIn(text: string): Promised | undefined {
  const clauses = clauseStarts(text);
  const days = findDays(text, { today: today() });
  const whole = [...findAmounts(text), ...days];
  for (const { index: start } of text.matchAll(/(?<=\s)\S/g)) {
    if (!days.some((day) => day.end > start)) return undefined;
    // 31만 5천원, 다음주 화요일
    const isWithin = whole.some((span) => span.start < start && span.end > start);
    const found = isWithin ? undefined : promiseAt(text, start, clauses);
    // 잔금 오늘 못 받았어 | 금요일에 준다네: nothing but the promise
    const isMore = found && (found.parts[1] || findAmounts(found.told)[0] || likelihood('later', text) < 0.5);
    if (isMore) return found;
  }
  return undefined;
}

// ---- work, its price, and what has moved of it

/** 110만원 계산서 보냈어, 195만원 청구했어, 계산서 60만 받음: no money has moved yet. */
const BILL = /(?:(?:세금)?계산서|청구서?|명세서)(?=\s?\S*[.]?$|\s\S+[.]?$)/;

/** 배너 5만 카드 */
const BY_MEANS = new RegExp(`\\d\\S*\\s${wordsFor('means')}$`);

const BILL_SENT = /(?:(?:세금)?계산서|청구서?|명세서)\S*(?:\s\S+)?$/;

interface Clause {
  /** Without what only joins it to the next one. */
  text: string;
  sums: readonly Amount[];
  /** Money has come or gone. */
  isMoved: boolean;
}

/** Where the firm is to pay, goods have come in, and no money: 갈바 68만원 들어왔고 | 돈은 15일에 주기로 했어. */
function clauseOf(text: string, isOwed = false): Clause {
  const hasMoved = (verb: VerbSpan) =>
    ((isOfMoney(verb) && !(isOwed && verb.verb === 'receive')) || verb.verb === 'refund') &&
    !verb.isNegated &&
    !['coming', 'modifier'].includes(verb.mood);
  const isMoved =
    !(BILL.test(text) || hasInvoice(text)) && (BY_MEANS.test(text) || ownVerbs(text).some(hasMoved));
  return { text, sums: findAmounts(text).filter(({ role }) => role !== 'vat'), isMoved };
}

/** 간판 95만 | 선금 30만 받음 */
const DEPOSIT = new RegExp(`(?<=\\d[천백만]*원?[\\s,(]+)${wordsFor('deposit')}(?:으?로)?\\s?(?=\\d)`);

function clausesIn(text: string, isOwed: boolean): Clause[] {
  const deposit = findDays(text, { today: today() })[0] && DEPOSIT.exec(text)?.index;
  const starts = [...new Set([...clauseStarts(text), ...(deposit ? [deposit] : [])])].sort((a, b) => a - b);
  return starts.map((start, at) => clauseOf(text.slice(start, starts[at + 1]).replace(ENDS, ''), isOwed));
}

/** 총 280만원이고, 금액은 260만원이야, 65만원 청구하면 돼 */
const BESIDE_PRICE =
  /(?<![가-힣])(?:총|전부|합쳐서?|다\s?해서|(?:금액|가격|비용)[은이]?|청구\S*(?:\s[돼되됨]\S*)?|이?[고야임]|인데|이에요|예요|입니다|이래)(?![가-힣])/g;
const isPrice = ({ text, sums, isMoved }: Clause) =>
  !isMoved &&
  sums.length === 1 &&
  !/[가-힣]/.test(wordsLeft(text, sums).replace(IS_PLANNED, ' ').replace(BESIDE_PRICE, ' '));
/** 밀린 54만원은 송금했어: for something else than what is told before. */
const IS_EARLIER = new RegExp(`밀린|저번|지난|${wordsFor('owed')}`);
/** 달기로 했어, 시공 잡았어, 90만원으로 정했어, 얘기 끝났어; but 누수 잡았어 tells of work that is done. */
const IS_PLANNED = new RegExp(
  `(?:(?<=[\\d만원\\s])(?:에|으?로)(?=\\s))?\\s?(?:${[
    '계약[했하함]',
    '하기로\\s?(?:[했함]|하고)',
    '(?<![가-힣])[가-힣]{1,3}(?<!하)기로\\s?(?:[했함]|하고)',
    // 얘기 끝났어, 견적 오케이 났어요
    '(?<!\\S)(?:얘기|이야기|협의|합의|견적)[가는이]?\\s?(?:다\\s)?(?:끝|됐|됨|(?:오케이|확정|통과|컨펌)(?:\\s?[났됐받])?)',
    '(?<=[에로]\\s)(?:확정|정)[했함해됐됨]',
    // 다온부동산에서 도배 맡겼어
    '(?<=(?:에서|께서|[이가])\\s.*)(?:맡[겼김]|부탁[했함하])',
  ].join('|')})\\S*|(?<=${wordsFor('appointment')})\\s잡[았힘혔]\\S*|\\s예정\\S*`,
);
const ENDS_PLANNED = new RegExp(`(?:${IS_PLANNED.source})[\\s,.]*$`);
/** 간판 90만에 했는데 names the 간판. */
const WAS_DONE = /\s했(?:고|는데|지만)$/;
const HOW = /현금|카드|계좌|통장/;
/** 90만원 중에 40만원 현금으로 받았어 */
const partOf = (price: number, paid: number, isPaidOut: boolean, how = '') =>
  [
    `${won(price)} 중에 ${won(paid)}`,
    how && `${how}${/[금장]$/.test(how) ? '으' : ''}로`,
    isPaidOut ? '보냈어' : '받았어',
  ]
    .filter(Boolean)
    .join(' ');

interface Deal {
  /** The one note that tells of all. */
  text: string;
  /** What is still open of the price. */
  open: number;
}

/** Work with its price, and what has moved of that. Nothing where the clauses tell of more. */
function dealIn(clauses: readonly Clause[], isPaidOut: boolean): Deal | undefined {
  const [price, paid, more] = clauses.flatMap(({ sums }) => sums);
  const moved = clauses.at(-1)!;
  const others = clauses.slice(1, moved.isMoved ? -1 : undefined);
  if (!price || more || clauses[0]!.isMoved || !others.every(isPrice)) return undefined;
  const [{ text: first, sums }] = clauses as [Clause];
  const named = priceOf(price);
  const whole = wholeOf(price, wordsLeft(first, sums));
  // 냉장고 40만원에 팔고 | 배달비 3만원 따로 받았어
  const before = moved.text.slice(0, moved.sums[0]?.start);
  const isForOther =
    moved.isMoved &&
    paid &&
    !paid.role &&
    namesThingOf(wordsLeft(before, findDays(before, { today: today() })));
  if (moved.isMoved ? isForOther || !paid || paid.value >= whole || IS_EARLIER.test(moved.text) : paid)
    return undefined;
  const isOther = ({ verb }: VerbSpan) => ['refund', 'discount', 'cancel'].includes(verb);
  const buys = ({ verb }: VerbSpan) => verb === 'buy';
  const [told, paidBy] = [ownVerbs(first), ownVerbs(moved.text)];
  if ([...told, ...paidBy].some(isOther) || told.some(isOfMoney) || (isPaidOut ? paidBy : told).some(buys))
    return undefined;
  // 미리내스튜디오랑 간판 시공 잡았어
  const work = collapseSpaces(wordsLeft(first, sums)).replace(/^(\S{3,}?)이?랑(?=\s)/, '$1');
  if (!paid) {
    const isNote = !LINK.test(first) && others.every(({ text }) => /^[\d,.\s천백만]+원?에?$/.test(text));
    // 20일에 설치하고 | 33만원 받기로 했어
    const mood =
      !HAS_PAST.test(first) && others.some(({ text }) => IS_PLANNED.test(text)) ? 'coming' : 'done';
    const said = isNote ? clauses.map(({ text }) => text).join(' ') : `${saidInFull(work, mood)} ${named}`;
    return { text: said, open: whole };
  }
  const [day] = findDays(work, { today: today(), looking: 'ahead' });
  const isDone = ownVerbs(work).some(({ mood }) => mood === 'done');
  const isPlanned = IS_PLANNED.test(work) || (NAMES_DEPOSIT.test(moved.text) && day && !isDone);
  const on =
    day && isPlanned ? `${work.slice(0, day.start)}${spokenDay(day.from)} ${work.slice(day.end)}` : work;
  const [how = ''] = HOW.exec(moved.text) ?? [];
  const come = isPlanned
    ? `${on.replace(IS_PLANNED, '')} ${won(whole)} 선금 ${won(paid.value)} ${isPaidOut ? '보냄' : '받음'}`
    : `${saidInFull(on.replace(WAS_DONE, ''))} ${partOf(whole, paid.value, isPaidOut, how)}`;
  return { text: collapseSpaces(come), open: whole - paid.value };
}

const NAMES_COST = new RegExp(`(?<![가-힣])${wordsFor('materialCost', 'hired')}`);
/** 기름, 자재비, 부속값 4만원 들었어, but not 출장비: none of the party's. */
const isOwnCost = (text: string) => isBill(text) || NAMES_COST.test(text) || saysSpent(text);
const textOf = (clauses: readonly Clause[]) => clauses.map(({ text }) => text).join(' ');
/** 간판 떼주고 25만원 받았고 | 폐기물 버리는데 7만원 줬다: what the firm gives is no part of what it gets. */
const isSpentElsewhere = ({ text, sums, isMoved }: Clause, former: readonly Clause[]) =>
  isMoved &&
  sums[0] !== undefined &&
  former.some((one) => one.sums[0]) &&
  likelihood('income', text) < 0.1 &&
  likelihood('income', textOf(former)) > 0.9 &&
  !ownVerbs(text).some(({ verb }) => verb === 'refund' || verb === 'receive');

/** 9만원 받았고 | 기름 6만원 넣었어, 하기로 했고 | 계약금 받았어, 시공 취소됐어 | 계약금 돌려줬어 */
function isApart({ text, sums, isMoved }: Clause, former: readonly Clause[]): boolean {
  const isPaid = former.some((one) => one.isMoved && one.sums[0]);
  // 계약금 보냈어 | 물건은 월요일에 들어온대, but not 10만원 주고 | 나머지는 말일 하늘카페
  if (!sums[0])
    return (
      isPaid &&
      !NAMES_REST.test(text) &&
      // 간판 잔금 들어왔고 | 27일에 조명 봐주러 가
      !former.some((one) => hasProduct(withoutNames(one.text)) && !NAMES_REST.test(one.text)) &&
      findDays(text, { today: today() }).some(({ from, to }) => from > today() && from === to)
    );
  // 45만원 받았는데 그중 5만원은 출장비야
  if (/^그\s?중/.test(text)) return false;
  if (isOwnCost(text)) return former.some((one) => one.sums[0]);
  if (!isMoved)
    return (
      isPaid &&
      (namesThingOf(text.slice(0, sums[0].start)) || ownVerbs(text).some(({ verb }) => verb === 'buy'))
    );
  return (
    isPaid ||
    former.some((one) =>
      one.sums[0] ? IS_EARLIER.test(text) : IS_PLANNED.test(one.text) || CALLED_OFF.test(one.text),
    )
  );
}
/** 계약 취소됐어 | 계약금 돌려줬어: that is why, and leaves nothing else to do. */
const CALLED_OFF = new RegExp(`(?<!계약[이은도]?\\s?)${wordsFor('callOff')}`);

const totalOf = (clauses: readonly Clause[]) =>
  sumOf(
    clauses.flatMap(({ sums }) => sums),
    ({ value }) => value,
  );

function apart(clauses: readonly Clause[], party: string): string[] {
  const sums = clauses.flatMap((clause) => clause.sums.map(({ value }) => value));
  const isPriced = !clauses[0]!.isMoved || clauses[0]!.sums[1];
  const price = Math.max(isPriced ? (sums[0] ?? 0) : 0, totalOf(clauses.filter(({ isMoved }) => !isMoved)));
  // 현수막 9만원 계약금 4만원 받음, 잔금 5만원 받음: one price, however it has come.
  const isOfPrice = ({ text }: Clause) =>
    price * 2 >= sumOf(sums, (sum) => sum) &&
    !IS_EARLIER.test(text) &&
    !namesGoods(text) &&
    !isOwnCost(text) &&
    !ownVerbs(text).some(({ verb }) => verb === 'refund' || verb === 'buy');
  const rows: Clause[][] = [];
  for (const clause of clauses) {
    const former = rows.at(-1);
    if (former && isSpentElsewhere(clause, former)) {
      const told = former.findLastIndex(({ sums }) => sums[0]) + 1;
      rows.push([...former.splice(told), clause]);
    } else if (
      former &&
      (!isApart(clause, former) || (clause.sums[0] && former.some((one) => one.sums[0]) && isOfPrice(clause)))
    )
      former.push(clause);
    else rows.push([clause]);
  }
  // 어제 기름 넣고 | 점심 먹었어: what was done goes on with the day.
  const [{ text: first }] = clauses as [Clause];
  const [day] = findDays(first, { today: today() });
  const on = day && day.to < today() ? `${first.slice(day.start, day.end).trim()} ` : '';
  return rows.map((row, at) => {
    const told = textOf(row);
    const said = at && !findDays(told, { today: today() })[0] ? on + told : told;
    const isNamed =
      said.includes(party) ||
      isOwnCost(said) ||
      clientsIn(said)[0] ||
      // 하늘카페 현수막 9만원 받았고 | 시트지 13만원 카드로 샀어
      (row.some(({ sums }) => sums[0]) &&
        isSpentIn(said) &&
        !isSpentIn(textOf(rows[0]!)) &&
        // 시공 취소됐어 | 계약금 돌려줬어
        !CALLED_OFF.test(textOf(rows[0]!))) ||
      (at && isSpentElsewhere(row.at(-1)!, rows[at - 1]!));
    return saidInFull(at && !isNamed ? `${party} ${said}` : said);
  });
}

/** 우림전기가, 미리내스튜디오랑 */
const SUBJECT = /^(\S{2,}?)(?:이?랑|[이가은는])(?=\s)/;
/** Whom it tells of, be he known or new. */
function partyOf(text: string, isSpent: boolean): string {
  const payee = isSpent && namedPayee(text);
  return payee || (clientsIn(text)[0]?.name ?? guessNewClient(text));
}

/** 바닥 철거 | 들어가고, 철거 | 하고 */
const GOES_ON = /(?:하|\s(?:들어가|가|있))고$/;
/** Each appointment by itself: 수욜 9시 은빛요양원 실측 | 금욜 10시 시공; 월요일하고 목요일에 청소. */
function visitsIn(text: string): string[] {
  const { days, times } = appointmentIn(text);
  if (areListed(text, days) && days[0]!.from >= today() && !findAmounts(text)[0]) {
    const [before, behind] = [text.slice(0, days[0]!.start), text.slice(days.at(-1)!.end)];
    let last = '';
    return days.map((day) => {
      // 다음 주 월요일하고 | 목요일: the next one after it
      const said = text.slice(day.start, day.end);
      const [next = day] = last >= day.from ? findDays(said, { today: last, looking: 'ahead' }) : [];
      last = day.from > last ? day.from : next.from;
      return `${before}${spokenDay(last)} ${behind.trim()}`;
    });
  }
  const whens = [...days, ...times].sort((a, b) => a.start - b.start);
  const blocks = whens.filter(({ start }, at) => !at || /[^\s,]/.test(text.slice(whens[at - 1]!.end, start)));
  if (!blocks[1] || findAmounts(text)[0]) return [];
  const clauses = clauseStarts(text);
  const starts = blocks.map(({ start }, at) => (at ? start : 0));
  const visits = starts.map((start, at) =>
    text
      .slice(start, starts[at + 1])
      .replace(ENDS, '')
      .replace(GOES_ON, '하기로 함'),
  );
  const isVisit = (said: string, at: number) => {
    const last = said.split(' ').at(-1)!;
    // 내일 못 간다고 했어 3시로 바꿔줘
    if (findVerbs(said).some(({ verb }) => verb === 'move' || verb === 'correct')) return false;
    return (
      // But 목수 두 명 불렀어 | 아침 8시 별빛아파트로
      (clauses.includes(starts[at]!) &&
        !/으?로$/.test(last) &&
        (times.some(({ start }) => start >= starts[at]! && start < (starts[at + 1] ?? text.length)) ||
          said.split(' ').some((word) => isTrade(word) || isAct(word)) ||
          ownVerbs(said).some(({ mood }) => mood === 'coming'))) ||
      isTrade(last) ||
      isAct(last) ||
      ownVerbs(last).some(({ verb, mood }) => verb === 'work' && mood === 'noun')
    );
  };
  const party = partyOf(visits[0]!, false);
  return visits.every(isVisit)
    ? visits.map((said, at) => {
        const isOnDay = !at || !days[0] || appointmentIn(said).days[0];
        const on = isOnDay ? '' : `${text.slice(days[0]!.start, days[0]!.end).trim()} `;
        return `${on}${at && !partyOf(said, false) ? `${party} ` : ''}${said}`;
      })
    : [];
}

/** 25일결제, 월욜에준대 */
const DAY_JOINED = new RegExp(
  `(?:\\d일|말일?|요일|욜)에?(?=${wordsFor('transfer', 'receive', 'pay')}|준[대다]|[주받]기|[줘보])`,
  'g',
);
/** 50은 20일, 50은 말일, 2300에 계약했고 */
const SHORT_TOPIC = /(?<!\S)[1-9]\d{1,3}(?=은\s|에\s(?:계약|하기로))/g;

interface WorkDay {
  /** What is told besides it. */
  told: string;
  /** The day and the time */
  when: string;
  /** 공사, 설치 */
  act: string;
}
/** 12일에 시작해, 15일에 들어가기로 했어, 토요일에 가요 */
const BEGINS =
  /(?<!\S)(?:시작\S*|착공(?!금)\S*|들어[가갈간감]\S*|가(?:요|기로\s?\S+|야\s?\S+)?|갈게\S*|간[다대]요?|갑니다|감)(?!\S)/;
/** 공사는 25일이에요, 14일 시공이고: nothing but when the work is that was told before. */
function workDayIn(text: string): WorkDay | undefined {
  const clauses = clauseStarts(text);
  // 100 입금 | 시공 25일
  const behind = ownVerbs(text)
    .filter(isOfMoney)
    .map(({ end }) => end + 1);
  for (const start of [...clauses.slice(1), ...behind]) {
    const before = text.slice(0, start);
    const end = clauses.find((clause) => clause > start) ?? text.length;
    const said = text.slice(start, end).replace(ENDS, '');
    const [day, other] = findDays(said, { today: today(), looking: 'ahead' });
    if (!day || other || day.isRough || day.from <= today() || findAmounts(said)[0]) continue;
    const times = findTimes(said);
    const words = wordsLeft(said, [day, ...times])
      .replace(BEGINS, ' ')
      .replace(IS_PLANNED, ' ')
      .replace(BESIDE, ' ');
    const [act = '', ...more] = collapseSpaces(words)
      .split(' ')
      .map((word) => word.replace(/(?<=..)(?:[은는이]|이[고야래]|이에요|입니다|임)$/, ''))
      .filter((word) => isAct(word) || !before.includes(word))
      .reverse();
    const isPlanned = IS_PLANNED.test(said) && !ownVerbs(said).some(isOfMoney);
    const isWork = act ? isAct(act) : (BEGINS.test(said) || isPlanned) && findAmounts(before)[0];
    if (!isWork || more[0]) continue;
    const at = times.map((time) => said.slice(time.start, time.end).trim());
    return { told: before + text.slice(end), when: [spokenDay(day.from), ...at].join(' '), act };
  }
  return undefined;
}

const isMoneyOnly = ({ isMoved, sums }: Clause) => isMoved && !sums[1];
/** 선금 30만원 받았어 총 90만원이고 | 25일에 선반 달아주러 가: in the usual order, the work and its price come first. */
function withWorkFirst(text: string): string {
  const [day, other] = findDays(text, { today: today(), looking: 'ahead' });
  const start = clauseStarts(text).findLast((clause) => day && clause <= day.start) ?? 0;
  const [paid, price, more] = clausesIn(text.slice(0, start), false);
  const work = text.slice(start).replace(BEGINS, ' ').trim();
  const isUsual = !day || other || day.from <= today() || !paid || !price || more || findAmounts(work)[0];
  if (isUsual || !isMoneyOnly(paid) || !isPrice(price) || !namesGoods(work)) return text;
  const party = partyOf(paid.text, false);
  return party && !namesGoods(withoutNames(paid.text))
    ? `${party} ${work} ${price.text}이고 ${paid.text.replace(/^\S+\s/, '')}`
    : text;
}

/** The work with its day: in the clause that has its price, or by itself where only money of it is told. */
function workOn({ when, act }: WorkDay, first: Clause): string {
  const { text } = first;
  const plain = wordsLeft(text, findDays(text, { today: today() }));
  if (!isMoneyOnly(first)) {
    const planned = plain.replace(IS_PLANNED, ' ');
    const price = plain.includes(act) ? undefined : findAmounts(planned)[0];
    const named = price ? `${planned.slice(0, price.start)} ${act} ${planned.slice(price.start)}` : planned;
    return collapseSpaces(`${when} ${named}`);
  }
  const words = wordsLeft(plain, [...findAmounts(plain), ...ownVerbs(plain)])
    .replace(NAMES_DEPOSIT, ' ')
    .replace(HOW, ' ')
    .replace(/(?<!\S)(?:\d+|견적|계약)(?!\S)/g, ' ');
  const work = collapseSpaces(words);
  const isNamed = work.endsWith(act) || isAct(work.split(' ').at(-1)!);
  return `${when} ${work}${isNamed ? '' : ` ${act}`}`;
}

interface Told {
  text: string;
  clauses: readonly Clause[];
  party: string;
  /** The firm buys, or pays. */
  isSpent: boolean;
  deal: Deal | undefined;
}

const isReceived = ({ verb, mood }: VerbSpan) => verb === 'receive' && mood !== 'modifier';
/** Without a sum, goods have come: 각재 들어왔어. */
const isSpentIn = (text: string) =>
  hasInvoice(text) ||
  (!(findAmounts(text)[0] && ownVerbs(text).some(isReceived)) &&
    (payoutIn(text) !== undefined || seemsSpent(text, '')));

/** How much it counts that somebody is known as a supplier or client, or sounds like one. */
const SIDE = 4;
/** Whose the promised money is: all of the text tells it, and what is known of the work counts more. */
function isToBePaid(text: string, told: string, { income }: Promised): boolean {
  const party = partyOf(told, false);
  const isClient =
    clientsIn(told)[0] !== undefined ||
    (soundsLikeCustomer(party) && !isSupplyShop(party) && !HIRED_PERSON.test(party));
  const side = isSupplier(party) || isSpentIn(told) ? -SIDE : isClient ? SIDE : 0;
  return hasInvoice(told) || likelihood('income', text, SIDE * (income - 0.5) + side) < 0.5;
}

/** 102만원인데 | 토요일에 정산하기로 */
const IS_SUM = /(?<=\d[천백만]*원?)(?:이|인|임|입)[가-힣]*$/;
const IS_LINKED = new RegExp(`(?<!${IN_PAST})고$`);
const IS_OWED = new RegExp(wordsFor('credit', 'unpaid', 'owed', 'owedByUs'));
/** 갈바 들어왔어 */
const HAVE_COME = /들어[왔온옴와]\S*/;
/** What was sold or bought for money that is promised is owed, however its words alone would be read: 메뉴판 보냈어 42만원. */
function asOwed(matter: string, isSpent: boolean): string {
  const isSaid = IS_OWED.test(matter) || BILL.test(matter) || likelihood('later', matter) > 0.5;
  if (!findAmounts(matter)[0] || isSaid) return matter;
  if (isSpent) return `${matter.replace(HAVE_COME, '입고')} 미지급`;
  const seemsPaid = ownVerbs(matter).some(isOfMoney) || likelihood('paid', matter) > 0.5;
  // 타일 갈았고 70만원: by itself it might be what the firm has had done.
  const isClear = !seemsPaid && likelihood('income', matter) > 0.9;
  return isClear ? matter : `${matter} 미수`;
}

const HAS_PAST = new RegExp(IN_PAST);
/**
 * 현대볼트 17만원 못 부쳤네 | 내일 보내야 돼, 전기요금 23만원 | 금요일에 내야 돼, 간판 계약금 80만원 | 내일 준대: what was sold or bought stands in the
 * books, or nowhere.
 */
function isNoDeal(told: string, party: string, isSpent: boolean): boolean {
  const sums = findAmounts(told);
  const verbs = ownVerbs(told);
  const still = verbs.filter((verb) => isOfMoney(verb) && verb.isNegated);
  const words = wordsLeft(told, [...sums, ...still, ...findDays(told, { today: today() })]);
  // 페인트 또 가져왔어 27만원, while just that is open
  const isNew = HAS_PAST.test(words) && namesGoods(withoutNames(words));
  const claim = claimOn(party, !isSpent);
  if (!isNew && sums.some(({ value }) => isOwed(claim, value))) return true;
  const areParts = sums[0] !== undefined && sums.every(({ role }) => role === 'deposit');
  const isMoved = verbs.some((verb) => isOfMoney(verb) && !verb.isNegated);
  return (
    !isMoved &&
    (areParts ||
      isRegularCost(told) ||
      isWageAlone(told) ||
      (isSpent && namesPayment(told)) ||
      !collapseSpaces(words.replace(party, ' ').replace(BESIDE, ' ')))
  );
}

const reminderOf = (party: string, day: string, sum: string, isSpent: boolean) =>
  `${party && `${party}${isSpent ? '한테' : ''} `}${day} ${sum} ${isSpent ? '보내야' : '받기로'} 함`;

/** 나머지는 1월 5일에 준다네요, said right after a part has moved: with the party and what is left. */
export function restPromised(party: string, said: string): string | undefined {
  const text = withPriceInUnits(said);
  const start = party.length + 1;
  const promise = promiseAt(`${party} ${text}`, start, [0, start]);
  const isSpent = claimOn(party, true).total <= 0;
  const open = claimOn(party, !isSpent).total;
  const [part, other] = promise?.parts ?? [];
  return promise?.isRest && part && !other && open > 0
    ? reminderOf(party, part.day, won(part.sum || open), isSpent)
    : undefined;
}

/** What a client pays on top of a price, where the text doesn't say. */
const vatOn = (price: number, { text, party, isSpent }: Told) =>
  isSpent || findVat(text)[0]
    ? 0
    : getQuoteVatBreakdown(price, usualVatMode(party, true, [text])).grandTotal - price;

/** 간판 끝냈고 | 33만원은 금요일에 준대: whatever a client has paid or will pay holds its VAT, and so does a price that is just that. */
function withVatHeld(matter: string, promised: number, told: Told): string {
  const [price, part] = findAmounts(matter);
  const isPaid = promised > 0 && price?.value === promised + (part?.value ?? 0);
  return isPaid && vatOn(price.value, told) > 0 ? `${matter} 부가세 포함` : matter;
}

/** The matters with what is told of the money that is still to come. */
function withReminder(matters: readonly string[], promise: Promised, told: Told): string[] {
  const { text, clauses, party, isSpent, deal } = told;
  // Whoever drove the 스카이차 has no name.
  const [thing = ''] = party ? [] : text.split(' ').filter(isOfTrade);
  const payment = thing && ` ${thing}${/[값비료금]$/.test(thing) ? '' : ' 대금'}`;
  const remind = (day: string, sum: number) =>
    reminderOf(party, day + payment, sum ? won(sum) : (promise.deposit ?? '잔금'), isSpent);
  const remindOf = (open: number) =>
    promise.parts.map(({ day, sum }) => remind(day, sum || (promise.deposit ? 0 : open)));
  const named = findAmounts(text);
  const promised = sumOf(promise.parts, ({ sum }) => sum);
  const claims = claimOn(party, !isSpent);
  const claim = claims.total;
  const [whole = 0, part = 0] = pricePaidInPart(text);
  // 200만원 중에 80만원은 저번에 받았고 | 나머지 120만원은 다음주에 준대, while just that is open
  if (claim && claim === whole - part && [0, claim].includes(promised)) return remindOf(claim);
  const [come] = clauses.find(({ isMoved }) => isMoved)?.sums ?? [];
  const moved = come?.value ?? 0;
  const isOne = !clauses[1];
  // 20일에 50만원 주고 | 나머지는 다음달 5일에 준대: neither has come.
  const isLinked = isOne && clauses[0]!.isMoved && IS_LINKED.test(text);
  const [day] = isLinked ? findDays(text, { today: today(), looking: 'nearest' }) : [];
  if (day && day.from > today())
    return [remind(text.slice(day.start, day.end).trim(), moved), ...remindOf(promised)];
  // Of what the books don't know, the two are the price: 간판 50만원 받음 | 나머지 30만원은 다음주, 썬팅 끝 | 38만 담주 입금예정.
  if (
    matters[0] &&
    promised &&
    !claim &&
    isOne &&
    !named[come ? 1 : 0] &&
    (come || !(clauses[0]!.isMoved || promise.isRest))
  ) {
    const price = come ? partOf(moved + promised, moved, isSpent) : ` ${won(promised)}`;
    const matter = `${text.slice(0, come?.start)}${price}`;
    return [come ? matter : asOwed(matter, isSpent), ...remindOf(promised)];
  }
  // 선반 짜줬어 | 어제 40만원 받았고 | 나머지 30만원은 다음주에 준대
  const [work, ...others] = clauses as [Clause];
  const isNew = !claim || (namesGoods(withoutNames(work.text)) && !isOwed(claims, moved + promised));
  const priced =
    come && promised && isNew && !named[1] && !matters[1]
      ? dealIn([clauseOf(`${work.text} ${won(moved + promised)}`), ...others], isSpent)
      : undefined;
  if (priced) return [priced.text, ...remindOf(promised)];
  const share = shareOf(portionsIn(text));
  const [price, other] = clauses.flatMap(({ sums, isMoved }) => (isMoved && !share ? [] : sums));
  const owed = price && !other ? wholeOf(price, wordsLeft(text, [price])) * (1 - share) : claim;
  const rest = whole && !share ? whole - part : owed - (share ? 0 : moved);
  // What stands in the books holds it.
  const vat = matters[0] && price && !other && !share ? vatOn(owed, told) : 0;
  const reminders = remindOf(Math.max(0, (deal?.open ?? rest) + vat));
  // 우림전기가 110만원 계산서 보냈는데 | 말일까지 입금해달래
  if (isSpent && BILL.test(text) && !hasInvoice(text))
    return [text.replace(SUBJECT, '$1에서').replace(BILL_SENT, '청구서 왔어'), ...reminders];
  // 돈은 다음주에 준대: there is neither a day nor a sum to be remembered.
  const isOpen = !come && !share && !deal?.text.includes('중에');
  const last = matters.length - 1;
  const done = matters.map((matter, at) => (at === last && isOpen ? asOwed(matter, isSpent) : matter));
  return [...done, ...reminders];
}

/** The matters of a text that tells of one party, each as a text of its own. */
export function mattersOfParty(typed: string): string[] {
  // 72만원 3.3% 떼고 696,240원 송금함: paid in full
  if (withoutWithheldTax(typed) !== typed) return [typed];
  const plain = withPlainSums(withOthersBill(typed).replace(SHORT_TOPIC, '$&만').replace(DAY_JOINED, '$& '));
  const text = withWorkFirst(withSumOfEachDay(withSharesAsSums(plain)));
  const apartFromStart = [visitsIn(text), paymentsIn(text)].find((matters) => matters[1]);
  if (apartFromStart) return apartFromStart;
  const day = workDayIn(text);
  const promise = promiseIn(day?.told ?? text);
  const told = (promise?.told ?? day?.told ?? text)
    .replace(ENDS, '')
    .replace(/\s중에$/, '')
    .replace(promise ? IS_SUM : '', '');
  const isSpent = promise ? isToBePaid(text, told, promise) : isSpentIn(told);
  const clauses = clausesIn(told, promise !== undefined && isSpent);
  if (!promise && !clauses[1] && !day) return [typed];
  const [first] = clauses as [Clause];
  // 옥상 계약했어 | 계약금 300만원 들어왔고 | 21일에 시작: the work has no price yet.
  const come = clauses.filter(({ sums, isMoved }) => isMoved || sums[0]);
  const isUnpriced = day !== undefined && come[0] !== undefined && come.every(isMoneyOnly);
  const party = partyOf(first.text, isSpent) || partyOf(told, isSpent);
  if (isUnpriced && come[0] !== first)
    clauses.splice(0, clauses.length, clauseOf(`${party} ${textOf(come)}`));
  else if (day && !isUnpriced) clauses[0] = clauseOf(workOn(day, first));
  // 60만 보냈고 | 40만 남았는데 | 말일에 준대
  if (promise && clauses[1] && /남[았음는]/.test(clauses.at(-1)!.text))
    promise.parts[0]!.sum ||= clauses.pop()!.sums[0]?.value ?? 0;
  const deal = dealIn(clauses, isSpent);
  const done = clauses[1] ? (deal ? [deal.text] : apart(clauses, party)) : [saidInFull(clauses[0]!.text)];
  const matters = isUnpriced ? [...done, workOn(day, first)] : done;
  if (!promise) return deal || day || matters[1] ? matters : [typed];
  const isReminded = !promise.isRest && isNoDeal(told, party, isSpent);
  if (isReminded && !promise.parts[1] && remindsOfMoney(typed)) return [typed];
  // 민들레빌라 공사비 | 말일에 120만원, 다음달 10일에 120만원 주신대요
  const isOfParts = promise.parts[1] && !findAmounts(told)[0];
  const inFull = isReminded || isOfParts ? [] : matters.map((matter) => saidInFull(matter));
  if (!party && !inFull[0]) return [typed];
  const all = { text: told, clauses, party, isSpent, deal };
  const [work, ...others] = withReminder(inFull, promise, all);
  return [
    withVatHeld(
      work!,
      sumOf(promise.parts, ({ sum }) => sum),
      all,
    ),
    ...others,
  ];
}
