/**
 * What is told in several clauses, as it would be noted: "간판 85만원에 하기로 했고 계약금 30만원 받았고 나머지는 월말에 준대" is
 * "간판 85만원 계약금 30만원 받았어". Only words that change nothing in the books go; every other one stays to be accounted for.
 */

import { isOldDebt } from '../../books/titles/priced-parts';
import type { Span } from '../../korean/span';
import { UNDERSTOOD } from '../../korean/text';
import type { VerbSpan } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { isWord, type Word } from './facts';
import { IS_REMAINDER } from './ledger/entry';
import { isTradeWord } from './ledger/goods';
import { TOOK_HERE } from './ledger/kinds';
import { isAsking, type Reading, readSentence, type Surroundings } from './reading';
import { PAST } from './words';
import { withWorkAsNoun } from './work-done';

const raw = String.raw;
const ENDING = '(?:고요?|는데요?|지만|어요?|습니다|다|네요?|음)?(?![가-힣])';
const DID = `(?:(?:[했됐났]|하셨)${ENDING}|[함됨남](?![가-힣]))`;
const SUM_END = '(?<=[원만천\\d](?:짜리)?|별도|포함)';

/** A price that was agreed on: the job is a new one, whatever else of the client is open. */
const AGREED: readonly RegExp[] = [
  // 85만원에 하기로 했고, 120만원으로 정했어, 부가세 별도로 계약함
  new RegExp(
    raw`${SUM_END}\s?(?:에|으로|로)\s?(?:(?:해\s?주|하|계약하|진행하)(?:기로|자고)(?:\s?${DID})?|(?:계약|확정|합의|결정)\s?${DID}|정${DID}|맡(?:았${ENDING}|음(?![가-힣])))`,
  ),
  // 150만원 계약, 간판 계약 따냈어 220만원이야, 220만원에 계약서 썼고
  new RegExp(raw`(?:(?<=[원만천])에)?\s계약(?:을|이|서)?\s?(?:따냈|땄|했|됐|썼)${ENDING}`),
  /(?<=[원만천])\s계약(?=[\s,])/,
];

/** With what tells of the agreement marked as understood. */
const withoutAgreement = (text: string) =>
  AGREED.reduce((left, said) => left.replace(said, (typed) => UNDERSTOOD.repeat(typed.length)), text);

/** What is still to come, or when. */
const LATER =
  /^(?:월말|말일|월초|초|중순|나중|다음|이따|끝나고|그날|[가-힣]{2}\s?후)에?$|^아직(?:이[야에]\S*|요|도)?$|^(?:날|때)에?$/;
const REST = new RegExp(raw`^(?:나머지|${wordsFor('rest', 'balance')}|남은|남은\S|반)[은는도이가]?$`);
const OWED = new RegExp(`^(?:돈|대금|결[제재]|값|공사비|${wordsFor('deposit')})[은는도이가]?$`);
const LEFT = /^남[았음]\S*$/;
/** 준다고 했어 */
const SAID = /^(?:했|하셨|그랬|그러셨)\S*$/;
/** 월말 결제야, 다음달 결제 예정 */
const IS_DUE = new RegExp(
  raw`^${wordsFor('transfer')}(?:야|이야|예요|이에요|입니다|임|예정\S*|\s예정\S*)?[.!~]*$`,
);
const BY_CLIENT = /준[대다]|주신[대다]|받|들어|입금|송금|보내\s?준|[안못]\s?(?:줬|줌|주)/;
/** 50 남았어, 오십은 다음에 준대 */
const FIGURE = /^(?:\d{1,4}|[일이삼사오육칠팔구]?[십백천][일이삼사오육칠팔구십백천]*)[은는도이]?$/;

const isVerb = (span: Span): span is VerbSpan => span.kind === 'verb';
const isMoney = (span: Span): span is VerbSpan =>
  isVerb(span) && (span.verb === 'receive' || span.verb === 'pay');

/** 간판, 간판세척 */
const isGoods = (word: string) => isTradeWord(word) || (word.length > 3 && isTradeWord(word.slice(0, -2)));

/** 설치하는 날, 설치하고 */
const isStep = (span: Span) =>
  isVerb(span) && span.verb === 'work' && (span.mood === 'modifier' || span.mood === 'link');

/** 받았고 is 받았어, and 긁고 긁음. */
function asLast(text: string): string {
  const said = text.trim().replace(/,$/, '');
  const told = said.replace(new RegExp(`(?<=[${PAST}])(?:고|는데|지만)$`), '어');
  if (told !== said) return told;
  return said.replace(/([가-힣])고$/, (_, last: string) =>
    (last.charCodeAt(0) - 0xac00) % 28 ? `${last}음` : `${last}\u11b7`.normalize('NFC'),
  );
}

/** Without the clause at the end that only says what is to come, or when: 나머지는 다음달에 준대, 돈은 아직이야, 아직 못 받았어. */
function withoutWhatIsToCome(reading: Reading, isAgreed: boolean): string {
  const { text, facts, party, isVendor, today } = reading;
  const { spans, amounts } = facts;
  // 지난달 간판 85만원 아직 안 줌: most likely one of the client's open jobs, and no new one.
  if (isOldDebt(text) && reading.hasOpenSale?.(party.name)) return text;
  const isToCome = (span: Span) => isMoney(span) && span.mood === (span.isNegated ? 'done' : 'coming');
  const dueDay = facts.days.findLast(({ to, end }) => to > today && IS_DUE.test(text.slice(end).trim()));
  const belongs = (span: Span) =>
    isToCome(span) ||
    (dueDay !== undefined && span.start >= dueDay.end) ||
    isStep(span) ||
    span.kind === 'day' ||
    span.kind === 'time' ||
    // 잔금 100만원은 다음달에
    (span.kind === 'amount' && span !== amounts[0]) ||
    (isWord(span) && [LATER, REST, OWED, LEFT, SAID, FIGURE].some((pattern) => pattern.test(span.text)));
  let from = spans.findLastIndex((span) => !belongs(span)) + 1;
  // 간판 30만원 설치하고 | 돈은 나중에 준대
  while (spans[from] && isStep(spans[from]!)) from++;
  const [tail, before] = [spans.slice(from), spans.slice(0, from)];
  const isNamed = (pattern: RegExp) => tail.some((span) => isWord(span) && pattern.test(span.text));
  const start = tail[0]?.start;
  const says =
    tail.some(isToCome) ||
    dueDay !== undefined ||
    isNamed(LEFT) ||
    isNamed(/^아직이/) ||
    (isNamed(REST) && tail.some(({ kind }) => kind === 'day')) ||
    (isNamed(LATER) && (isNamed(OWED) || isNamed(REST)));
  // 85만원인데 80만원만 받기로 했어: another price, and no rest of the first one.
  const isOtherPrice =
    tail.some(({ kind }) => kind === 'amount') && !tail.some((span) => span.kind === 'day' || isWord(span));
  if (!says || isOtherPrice || start === undefined || !amounts.some(({ end }) => end <= start)) return text;
  const head = asLast(text.slice(0, start));
  // 인부 두명 보내고 50만원 받기로 했어: the sum itself is to come.
  const isSumToCome = amounts.length === 1 && before.at(-1) === amounts[0] && isToCome(tail[0]!);
  if (isSumToCome && before.some(isMoney)) return text;
  if (before.some((span) => isMoney(span) && !span.isNegated)) return head;
  const goods = before.find(
    (span): span is Word | VerbSpan =>
      (isVerb(span) && span.verb === 'work') || (isWord(span) && !span.sense && isGoods(span.text)),
  );
  // 150만원 반값만 받기로 했어
  if (before.some((span) => isWord(span) && span.sense === 'partial')) return text;
  // 자재 가져왔고 돈은 월말에 주기로 했어
  const isBought = TOOK_HERE.test(head) || /(?<![가-힣])(?:샀|사왔)/.test(head);
  // 나사못 가져왔는데 월말 결제: whatever it is, it was bought.
  const isThing = (span: Span) => isWord(span) && !span.sense && !TOOK_HERE.test(span.text);
  const isDue = dueDay !== undefined && (isBought || isVendor?.(party.name)) && before.some(isThing);
  if (isDue) return `${head} 외상`;
  const isOwed = BY_CLIENT.test(text.slice(start)) || isNamed(LATER) || isBought || isVendor?.(party.name);
  // 6월 3일 간판 시공 180만원 잔금은 그날 받기로
  const isPlanned = facts.days.some(({ from, end }) => from > today && end <= start);
  if (!goods || !isOwed || (!isPlanned && (isNamed(REST) || isNamed(LEFT)))) return text;
  // 욕실공사 잔금 300만원 못 받았어: what is left of a job in the books is no new debt.
  const work = { price: amounts[0]!.value, thing: text.slice(goods.start, goods.end) };
  if (IS_REMAINDER.test(head) && reading.hasOpenSale?.(party.name, work)) return head;
  // What is finished isn't settled.
  const job = head.replace(/\s(?:마무리|완료|끝)\S*$/, '');
  if (isAgreed || isPlanned) return job;
  return `${job} ${/받/.test(text.slice(start)) ? '미수' : '외상'}`;
}

/** The sentence with what its clauses say in plain words, and whether a price was agreed on just now. */
export function readTold(said: string, surroundings: Surroundings): Reading {
  const reading = readSentence(said, surroundings);
  if (!reading.facts.amounts.length || isAsking(reading)) return reading;
  const agreed = withoutAgreement(reading.text);
  const isAgreed = agreed !== reading.text;
  // What was agreed on is no offer any more.
  const told = (isAgreed ? agreed.replace(/(?<![가-힣])(?:추가\s)?견적(?:서|가)?(?![가-힣])/g, ' ') : agreed)
    .replace(/\s+/g, ' ')
    .trim();
  const work = reading.party.name ? told : withWorkAsNoun(told);
  const plain = work === reading.text ? reading : readSentence(asLast(work), surroundings);
  const text = withoutWhatIsToCome(plain, isAgreed);
  if (text === reading.text) return reading;
  return {
    ...(text === plain.text ? plain : readSentence(text, surroundings)),
    isAgreed,
  };
}
