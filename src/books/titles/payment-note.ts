/** What a title's words say about the money for it: "현수막 9만원 (입금완료)", "[완납] 간판 수리 8만원". */
import { today } from '../../core/values/dates';
import { BANK, CARD_COMPANY } from '../../korean/codes';
import { findDays } from '../../korean/days';
import { IN_PAST } from '../../korean/looking';
import { DEPOSIT } from '../../korean/money/amounts';
import { verbsInNames } from '../../korean/own-verbs';
import { type Found, readText } from '../../korean/read';
import { type Span, withoutOverlaps } from '../../korean/span';
import { atomic, wordsLeft } from '../../korean/text';
import { isOfTrade } from '../../korean/trade-words';
import { findVerbs, type VerbSpan } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';

export interface PaymentNote extends Span<'payment'> {
  /**
   * - `come`: 입금완료
   * - `part`: 일부 입금
   * - `to-come`: 입금 예정
   * - `may-come`: 완료, 입금확인, 30일 입금, 설치 후 입금. The price is certain, and only the user knows whether it was paid.
   */
  says: 'come' | 'part' | 'to-come' | 'may-come';
  /** Which part of the whole price, where the words say it: 0.5 of "선금 50% 받음" and "절반 입금". */
  share?: number;
  /** It may be the firm that has paid it: "절반 지급". */
  isByAnyone?: boolean;
}

/** Stands for a sum, so that a pattern can tell what is said right behind it. */
const SUM = '₩';
/** Whose card or account it is: 법인카드, 농협 이체 */
export const ISSUER = String.raw`(?:(?:법인|체크|신용|회사|개인|${CARD_COMPANY}|${BANK})\s?)?`;
const TRANSFER = wordsFor('transfer');
/** What moves, and how. 외상 and 미수: money that was owed has come. */
const MEANS = `${ISSUER}(?:${wordsFor('means', 'advanceIn')}|계좌|돈|대금|수금|${TRANSFER}|${wordsFor('owed', 'credit')})(?:으?로|을|은|이)?`;
const NOW = '(?:오늘|어제|그저께|그날|아까|방금|이미|바로|드디어|먼저|우선|일단|아직)';
const ALL = '(?:전액|전부|모두|다|더|또|마저|한\\s?번에|나눠서?)';
/** By which bank, from whom, where and when, whatever it is called: 국민은행으로, 사장님께, 현장에서, 설치후. But not 택배로. */
const HOW = `(?<![가-힣](?=[A-Za-z]))(?!${wordsFor('hired', 'receive', 'pay')}|[받주보])(?:[가-힣A-Za-z]+(?:으?로|님이?|분이|께서?|에서|에게서?|한테서?|에|[고후])|후)(?![가-힣])`;
/** "선금 50%", "절반": of the price, whatever it comes to. */
const PORTION = String.raw`(?:${DEPOSIT}(?:은|으로)?\s*:?\s*)?(?<![\d.])(?:[1-9]\d?\s?(?:%|프로|퍼센트)|(?<![가-힣])(?:절반|반절?))(?:만|은|을)?(?![가-힣\d])(?:\s?${DEPOSIT}(?:은|으로)?)?`;
const PORTIONS = new RegExp(PORTION, 'g');
/** 110만원 중 40 받음 */
const BARE_PART = String.raw`중(?:에서?)?\s*\d+`;
const IS_BARE_PART = new RegExp(BARE_PART);

/** On these days nothing has come yet. */
const LATER = String.raw`(?:나중에?|내일|모레|(?:다음|담)(?:\s?[주달])?에?|차주에?|익월|아직)`;
const IS_LATER = new RegExp(`(?<![가-힣])${LATER}(?![가-힣])`);
const DATE = String.raw`(?:\d{1,2}\/\d{1,2}|(?:\d{1,2}월\s?)?(?:\d{1,2}일|말일?)|(?:이번\s?[주달]\s?)?[월화수목금토일]요?[일욜]|이번\s?[주달]|월말|내일|낼|모레)에?`;
const [DATE_BEFORE, DATE_AFTER] = [
  new RegExp(`${DATE}(?![가-힣])[^${SUM}]*$`),
  new RegExp(String.raw`^\s*${DATE}(?![가-힣])`),
];
/** Of "30일" and "금요일" nobody knows whether it is the last one or the next. */
const IS_SURE_DATE = /\/|\d월|말/;
/** "시공 후 완납" may have been agreed on. */
const BEHIND_WORK = new RegExp(`[후전시]에?(?![가-힣])[^${SUM}]*$`);
/** "완납 조건", "입금 확인 후 출고", "카드결제 원함", "입금 내일": what is to come, where its verb doesn't say so. */
const NOT_AFTER = new RegExp(
  String.raw`^[\s,)]*(?:예정|필요|\?|(?:확인\s*)?[후전시](?![가-힣])|이?후에|조건|약속|여부|아직|아[님니]|취소|원[함하]|희망|[가-힣]{1,3}기로|계좌|${LATER}\s*\)?\s*$)`,
);
/** "1차 입금완료", "부가세 입금완료", "받음 일부", and "썬팅값 받음" */
const PART_BEFORE = new RegExp(
  String.raw`(?:일부|조금|\d\s?차|${wordsFor('deposit', 'rest')}|나머지|남은\s?[돈것]|[가-힣]값|부가세)[만은]?\s*$`,
);
const PART_AFTER = /^[\s,]*(?:\d+(?!\s?[일월/\d층호명개장남유])(?:\s?%)?|(?:반|절반|일부)만?(?![가-힣]))/;

/** "시공하면 바로 입금"; but "물 쓰면 새는 수전 교체 8만원 입금완료" says when it leaks. */
const UP_TO_PAYMENT = new RegExp(
  `^(?:[\\s,${SUM}]|${atomic(`(?:${NOW}|${ALL}|${HOW}|${MEANS}|${DATE}|${DEPOSIT}){1,5}(?![^\\s,${SUM}])`)})*$`,
);

const ENDS_FORMER = new RegExp(
  `^(?:[거것건]|그?중(?:에서?)?|계약|합|총)$|(?:지만|기로|분할|분납|할부)$|${IN_PAST}`,
);
/** 가져왔는데, 해주기로, 중에: it is said of the sum before. */
const isOfFormer = (word: string) => ENDS_FORMER.test(word) || (/[고서데]$/.test(word) && !isOfTrade(word));
/**
 * Whether the words between two sums say what the second one is for: 크레인 30만원, but neither 가져왔는데 30만원 nor 어제 현금으로 30만원, which has moved
 * of the first.
 */
export function namesThingOf(between: string): boolean {
  const spans = readText(between);
  if (between.includes('+') || spans.some(({ kind }) => kind === 'size' || kind === 'quantity')) return true;
  const words = wordsLeft(between, spans).split(/[\s,+/·()]+/);
  return !UP_TO_PAYMENT.test(words.slice(words.findLastIndex(isOfFormer) + 1).join(' '));
}

const hasMoved = ({ mood, isNegated }: VerbSpan) => (mood === 'done' || mood === 'noun') && !isNegated;
const BEHIND_SUM = String.raw`(?<=${SUM}[\s,()/[·:-]*)`;
const IS_BEHIND = new RegExp(`${BEHIND_SUM}$`);
/** "사모님이 현금 주심" right behind a sum; else only what names money belongs to the verb. */
const BEFORE_VERB = new RegExp(
  String.raw`(?:${BEHIND_SUM}(?:${atomic(`(?:${BARE_PART}|${NOW}|${LATER}|${HOW}|${MEANS}|${ALL}|${PORTION}|${DATE}){1,5}(?!\\S)`)}\s*)*|(?<![가-힣])(?:(?:${MEANS}|${ALL}|${PORTION}(?:\s?${NOW})?)\s?){1,6})$`,
);
/** Of "시안 받음" and "자재 들어옴" no money has come. */
const NAMES_MONEY = new RegExp(
  `${wordsFor('transfer', 'receiveAll', 'means')}|수금|지불|긁|돈|대금|${PORTION}`,
);
/** Whoever writes just the word means what has happened: what is still to come is called so. */
const NOUNS = new RegExp(`${wordsFor('transfer', 'receiveAll')}|수령|지급`);
/** "입금 현수막 9만원", but not "입금 계좌 123-45" */
const AFTER_NOUN = new RegExp(String.raw`^(?!\s*(?:계좌|통장))(?:[\s)\]]*$|[^${SUM}]*${SUM})`);
/** Of himself nobody says 보내주심, and a price is transferred by the client. */
const BY_CLIENT = new RegExp(`[심셨]|긁|지불|(?!입금)${TRANSFER}`);
/** "입금확인" may be a thing to do, and "반은 선불" what was agreed on. */
const MAY_COME = /^완료|확인$|(?:%|반\S*)\s?선(?:불|입금|결제)$/;
const MEANS_ALONE = new RegExp(
  `(?:${[
    String.raw`(?<![가-힣])(?:입금|송금|이체|결제|통장)\s?확인(?:\s?(?:완료|완|됨|끝))?`,
    String.raw`(?<=${SUM}.*)(?<![가-힣])(?:${PORTION}\s?)?${ISSUER}(?:${wordsFor('means', 'advanceIn')}|법카|이체|선결제|계산|정산\s?(?:완료|끝))(?:으?로)?(?:\s*(?:\d+\s?개월|할부|일시불))*`,
    `${BEHIND_SUM}완료`,
    String.raw`(?<![가-힣])(?:${wordsFor('cash')}(?:으로)?(?=\s*${SUM}))`,
  ].join('|')})(?![가-힣])`,
  'g',
);

/** "배선공사 90만원 계산서 받음", "거래명세서 22만원 받음": what came is the paper, and whoever gets one has bought. */
export const INVOICE_CAME = String.raw`(?:계산서|청구서|명세[서표])[를도]?\s?(?:(?:${SUM}|\d\S*)\s)?(?:${wordsFor('came')}|수취|도착|왔|옴)[가-힣]*`;
const INVOICES_CAME = new RegExp(INVOICE_CAME, 'g');
export const hasInvoice = (text: string) => text.search(INVOICES_CAME) >= 0;
/** What proves a sale, whatever was paid of it. */
export const PROOF = '(?:(?:전자)?(?:세금)?계산서|현금영수증|현영)';
/** "계산서 발행 카드", but not "계산서 발행 후 입금" */
const INVOICE = new RegExp(
  String.raw`(?<![가-힣])${PROOF}(?:\s?(?:(?:발행|요청|끊음)(?:함|\s?완료)?|완료))?(?![가-힣]|\s*(?:먼저|[후전시](?![가-힣])))`,
  'g',
);
const blank = (said: string) => ' '.repeat(said.length);

/** `open`: a day, or who has sent it, leaves open whether the money has come. */
type Time = 'past' | 'later' | 'open';
type Said = Span<'said'> & { time: Time };

/** When a payment was or will be made that is only named, as by 입금, 카드결제 and (현금): "12/28 입금", "30일 입금". */
function timeOf(words: string, start: number, end: number): Time {
  const [before, after] = [words.slice(0, start), words.slice(end)];
  const date = DATE_BEFORE.exec(before)?.[0] ?? DATE_AFTER.exec(after)?.[0] ?? '';
  // "담달 10일 결제": what stands before a date may say that it is still to come.
  const said = DATE_BEFORE.test(before) ? before : date;
  const day = date ? findDays(said, { today: today(), looking: 'back' }).at(-1) : undefined;
  // On the 31st, "월말 결제" is still agreed on: what has come, came 오늘.
  const isMonthEnd = day?.to === today() && /말/.test(date);
  if (day && (day.from > today() || isMonthEnd)) return 'later';
  if (day && IS_SURE_DATE.test(date)) return 'past';
  return date || BEHIND_WORK.test(before) ? 'open' : 'past';
}

/** 입금완료, 현금 받음, 사모님이 보내주심. In `words`, each sum is a row of signs. */
function toldIn(words: string): Said[] {
  // "입금 완료 도장 3만원" names a stamp.
  const inNames = verbsInNames(words).map(({ start }) => start);
  return findVerbs(words).flatMap(({ verb, mood, isNegated, start: verbStart, end }) => {
    if (inNames.includes(verbStart)) return [];
    const start = BEFORE_VERB.exec(words.slice(0, verbStart))?.index ?? verbStart;
    const [before, after] = [words.slice(0, start), words.slice(end)];
    const [said, told] = [words.slice(start, end), words.slice(verbStart, end)];
    const isAside = mood === 'link' || AFTER_NOUN.test(after);
    const isOfMoney =
      IS_BEHIND.test(before) || (isAside && (NAMES_MONEY.test(said) || PART_BEFORE.test(before)));
    if ((verb !== 'receive' && verb !== 'pay') || !isOfMoney) return [];
    if (mood === 'noun' && (isNegated || !NOUNS.test(told))) return [];
    const isByClient = verb === 'receive' || BY_CLIENT.test(told);
    const time = mood === 'noun' ? timeOf(words, verbStart, end) : 'past';
    return { kind: 'said', start, end, time: time === 'later' || isByClient ? time : 'open' };
  });
}

/** (현금), 카드 3개월, 절반은 카드, 입금 확인 */
const meansIn = (words: string): Said[] =>
  Array.from(words.matchAll(MEANS_ALONE)).flatMap(({ index: start, 0: said }) => {
    const end = start + said.length;
    const time = timeOf(words, start, end);
    return { kind: 'said', start, end, time: time === 'later' || !MAY_COME.test(said) ? time : 'open' };
  });

/** The text with a row of signs for each sum, and without VAT, codes and papers. */
function wordsOfPayment(text: string, spans: readonly Found[]): string {
  const others = spans.filter(({ kind }) => kind === 'vat' || kind === 'code');
  let words = wordsLeft(text, others).replace(INVOICES_CAME, blank).replace(INVOICE, blank);
  for (const { kind, start, end } of spans)
    if (kind === 'amount') words = words.slice(0, start) + SUM.repeat(end - start) + words.slice(end);
  // "3만원x2 입금"
  return words.replace(/(?<=₩)\s*[*x×]\s*\d{1,4}(?!\d)/g, blank);
}

const HAS_SUM = new RegExp(`[${SUM}\\d]`);
/** 30만원 지급 처리해줘: whoever orders that to be booked has paid, or has it. Where no sum is named, he is asked for it. */
export const ordersBooking = (text: string, { mood, isNegated, start, end }: VerbSpan) =>
  mood === 'order' && !isNegated && HAS_SUM.test(text) && text.slice(start, end).includes('처리');

/** Where the words end by which a payment is still to come; 0 when it isn't: "입금 하신대", "시공하면 입금", "카드결제 예정". */
function endOfPlan(words: string, { start, end, time }: Said, after: string): number {
  const verb = findVerbs(words).find(
    (one) =>
      (one.start < end &&
        one.end >= end &&
        !hasMoved(one) &&
        one.mood !== 'link' &&
        !ordersBooking(words, one)) ||
      (one.mood === 'condition' && one.end <= start && UP_TO_PAYMENT.test(words.slice(one.end, start))),
  );
  const later = NOT_AFTER.exec(after)?.[0] ?? '';
  const isToCome = verb || later || time === 'later' || IS_LATER.test(words.slice(start, end));
  return isToCome ? Math.max(verb?.end ?? 0, end + later.length) : 0;
}

export function paymentNotesIn(text: string, spans: readonly Found[] = readText(text)): PaymentNote[] {
  const words = wordsOfPayment(text, spans);
  const said = withoutOverlaps([...toldIn(words), ...meansIn(words)]);
  return said.map((each, at): PaymentNote => {
    const { start, end, time } = each;
    const [before, after] = [words.slice(0, start), words.slice(end, said[at + 1]?.start)];
    const plan = endOfPlan(words, each, after);
    if (plan) return { kind: 'payment', start, end: plan, says: 'to-come' };
    const [part = '', behind = ''] = [PART_BEFORE.exec(before)?.[0], PART_AFTER.exec(after)?.[0]];
    // "설치 후 입금"
    const isClear = time === 'past';
    const since = isClear ? '' : /(?<=\s)이?[후전시]에?\s*$/.exec(before)?.[0];
    const from = start - (part || since || '').length;
    const note = { kind: 'payment', start: from, end: end + behind.length } as const;
    const portions = (words.slice(start, end) + behind).match(PORTIONS) ?? [];
    const share = portions.reduce((sum, portion) => sum + Number(/\d+/.exec(portion)?.[0] ?? 50), 0) / 100;
    if (portions[0]) return { ...note, says: 'part', share, isByAnyone: !isClear };
    const isPart = part || behind || IS_BARE_PART.test(words.slice(start, end));
    return { ...note, says: isPart ? 'part' : isClear ? 'come' : 'may-come' };
  });
}

export const hasNote = (text: string, ...wanted: PaymentNote['says'][]): boolean =>
  paymentNotesIn(text).some(({ says }) => wanted.includes(says));

/** "선금 50% 받음", "절반 입금", "입금 50%": the part of a price that has come in, whatever it comes to. Of a payout, what was paid. */
export const portionsIn = (text: string, isPaidOut = false): PaymentNote[] =>
  paymentNotesIn(text).filter(({ share, isByAnyone }) => share !== undefined && (isPaidOut || !isByAnyone));

/** What several portions come to. */
export const shareOf = (portions: readonly PaymentNote[]) =>
  portions.reduce((sum, { share = 0 }) => sum + share, 0);

const ASKED_PART = new RegExp(
  String.raw`(\d{1,2})\s?(?:%|프로|퍼센트)\s?(?:${DEPOSIT}|${wordsFor('stage')})?[을를만]?\s?청구(?!서)`,
);
/** "방수 1000만원 기성 50% 청구": which part of the price is billed now; 1 for all of it. */
export const askedPart = (text: string): number => Number(ASKED_PART.exec(text)?.[1] ?? 100) / 100;

const IS_PART = /(?:중(?:에서?)?|[1-9]차금?|일부)\s*$/;
/** What came in of a price, as if it were called a deposit: the 50만원 of "간판 100만원 중 50만원 받음". */
export function withPaidSums(text: string, spans: readonly Found[]): Found[] {
  const [price, part] = spans.filter((span) => span.kind === 'amount').slice(-2);
  const isPart = price && part && !part.role && part.value < price.value;
  if (!isPart || !IS_PART.test(text.slice(price.start, part.start))) return [...spans];
  return spans.map((span) => (span === part ? { ...part, role: 'deposit', start: price.end } : span));
}

/** Of a single sum everything is said, of several what stands behind each. */
export const notesOn = (sum: Span, notes: readonly PaymentNote[], sums: readonly Span[]) =>
  notes.filter(({ start }) => !sums[1] || sums.findLast(({ end }) => end <= start) === sum);

const UNPAID = `(?:${wordsFor('unpaid')}|미수금?|외상(?!값))`;
/** 지난달 미수 is another debt, 미수 받기 no sale; 선금 없음 */
const UNPAID_BEHIND = new RegExp(
  String.raw`(?<![가-힣]|(?:지난\s?[달번주]|저번|이월|전월|작년|기존|밀린)\s?)${UNPAID}(?:임|으?로|상태|\s?처리)?(?:\s?잡음)?(?![가-힣]|\s*받기(?!로))|(?<![가-힣])${DEPOSIT}\s?(?:없[음이]|[안못]\s?받\S*|${UNPAID}|아직|예정)(?![가-힣])`,
  'g',
);
const UNPAID_IN_BRACKETS = new RegExp(String.raw`[([]\s*${UNPAID}\s*[)\]]`, 'g');

/** "8만원 설치완료 미수", "(미수) 간판 수리 8만원": the price isn't paid yet. */
export function unpaidNotesIn(text: string, sums: readonly Span[]): Span[] {
  const last = sums.at(-1)?.end ?? 0;
  const behind = [...text.matchAll(UNPAID_BEHIND)].filter(({ index }) => index >= last);
  return [...behind, ...text.matchAll(UNPAID_IN_BRACKETS)].map(({ index: start, 0: said }) => ({
    kind: 'unpaid',
    start,
    end: start + said.length,
  }));
}
