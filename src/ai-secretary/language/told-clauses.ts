/**
 * What is told in several clauses, as it would be noted: "간판 85만원에 하기로 했고 계약금 30만원 받았고 나머지는 월말에 준대" is
 * "간판 85만원 계약금 30만원 받았어". Only words that change nothing in the books go; every other one stays to be accounted for.
 */

import { isOldDebt } from '../../books/titles/priced-parts';
import type { Span } from '../../korean/span';
import { UNDERSTOOD } from '../../korean/text';
import { isStock } from '../../korean/trade-words';
import type { VerbSpan } from '../../korean/verbs';
import { wordsFor } from '../../korean/vocabulary';
import { isWord } from './facts';
import { isTradeWord } from './ledger/goods';
import { IS_REMAINDER, TOOK_HERE } from './ledger/kinds';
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

/** What is still to come. */
const REST = new RegExp(
  raw`^(?:나머지|${wordsFor('rest', 'balance', 'deposit')}|남은\S?|반|돈|대금|결[제재]|값|공사비)[은는도이가]?$`,
);
const LATER =
  /^(?:(?:월말|말일|월초|초|중순|나중|다음|이따|끝나고|그날|[가-힣]{2}\s?후|날|때)에?|아직\S*|남[았음]\S*)$/;
/** 50 남았어, 오십은 다음에 준대, 준다고 했어 */
const BESIDE = /^(?:\d{1,4}|[일이삼사오육칠팔구]?[십백천][일이삼사오육칠팔구십백천]*|[했그]\S*|하셨\S*)$/;
const BY_CLIENT = /준[대다]|주신[대다]|받|들어|입금|송금|보내\s?준|[안못]\s?(?:줬|줌|주)/;
/** 월말 결제야, 다음달 결제 예정 */
const IS_DUE = new RegExp(
  raw`^${wordsFor('transfer')}(?:야|이야|예요|이에요|입니다|임|예정\S*|\s예정\S*)?[.!~]*$`,
);

const isVerb = (span: Span): span is VerbSpan => span.kind === 'verb';
const isMoney = (span: Span): span is VerbSpan =>
  isVerb(span) && (span.verb === 'receive' || span.verb === 'pay');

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
    span.kind === 'day' ||
    span.kind === 'time' ||
    // 잔금 100만원은 다음달에
    (span.kind === 'amount' && span !== amounts[0]) ||
    (isWord(span) && [REST, LATER, BESIDE].some((pattern) => pattern.test(span.text)));
  const from = spans.findLastIndex((span) => !belongs(span)) + 1;
  const [tail, before] = [spans.slice(from), spans.slice(0, from)];
  const start = tail[0]?.start;
  const isNamed = (pattern: RegExp) => tail.some((span) => isWord(span) && pattern.test(span.text));
  const isSaid =
    tail.some(isToCome) ||
    dueDay !== undefined ||
    isNamed(/^(?:아직|남)/) ||
    (isNamed(REST) && (isNamed(LATER) || tail.some(({ kind }) => kind === 'day')));
  // 85만원인데 80만원만 받기로 했어: another price, and no rest of the first one.
  const isOtherPrice =
    tail.some(({ kind }) => kind === 'amount') && !tail.some((span) => span.kind === 'day' || isWord(span));
  if (!isSaid || isOtherPrice || start === undefined || !amounts.some(({ end }) => end <= start)) return text;
  const head = asLast(text.slice(0, start));
  if (before.some((span) => isMoney(span) && !span.isNegated)) return head;
  const isBought = TOOK_HERE.test(head) || isVendor?.(party.name);
  // 나사못 가져왔는데 월말 결제: whatever it is, it was bought.
  const isThing = (span: Span) =>
    isVerb(span)
      ? span.verb === 'work'
      : isWord(span) &&
        !span.sense &&
        ((isBought && dueDay !== undefined) || isTradeWord(span.text) || isStock(span.text));
  // 150만원 반값만 받기로 했어
  if (!before.some(isThing) || before.some((span) => isWord(span) && span.sense === 'partial')) return text;
  // What is left of a job in the books is no new debt.
  if (IS_REMAINDER.test(head)) return head;
  if (!isBought && !BY_CLIENT.test(text.slice(start)) && !isNamed(LATER)) return text;
  // 6월 3일 간판 시공 180만원 잔금은 그날 받기로
  const isPlanned = facts.days.some(({ from, end }) => from > today && end <= start);
  return (isAgreed || isPlanned) && !isBought
    ? head
    : `${head} ${/받/.test(text.slice(start)) ? '미수' : '외상'}`;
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
