/** "하늘카페 현수막 3만원", "담주 월욜 간판 달기": no order, but a job as its title would name it. */

import { withDiscount } from '../../../books/titles/discount';
import { hasProduct } from '../../../books/titles/priced-parts';
import { parseScheduleSmartTitle } from '../../../books/titles/smart-title';
import type { VerbSpan } from '../../../korean/verbs';
import { wordsFor } from '../../../korean/vocabulary';
import type { ParsedIntent } from '../../intent';
import { type Facts, isWord, OF_BOOKS, type Sense } from '../facts';
import { isAsking, MAY_ASK, type Reading, readSentence } from '../reading';
import { PAST } from '../words';
import { asWork, lookingOf } from '../work-done';
import { factsOfJob, newEventOf, titleOf } from './new-event';
import { isVerb } from './which-event';

const NO_JOB: readonly Sense[] = [
  ...OF_BOOKS,
  ...(['question', 'order', 'paper', 'instead', 'mistake', 'paid', 'partial'] as const),
];
const JOB_VERBS: readonly VerbSpan['verb'][] = ['work', 'sell', 'buy', 'add'];

export const TELLS = new RegExp(
  `(?<!(?:기로|야)\\s?)(?:[${PAST}앗엇햇]\\S*|[줌음됨남감옴네]|(?<![포명])함|[준한된]대|달래|더라(?:[고구]요?)?)[.!~]*$`,
);

/** 하늘카페 시안 보내기 낼까지, 25일 세금계산서 발행: on a day to come, whatever is named is to be done. */
const isPlan = ({ today }: Reading, { senses, verbs, days, amounts }: Facts): boolean =>
  days.some(({ from, isRough }) => from > today && !isRough) &&
  !amounts.length &&
  !(['question', 'order', 'instead', 'mistake'] as const).some((sense) => senses.has(sense)) &&
  verbs.every(({ mood, isNegated }) => !isNegated && ['coming', 'noun', 'link', 'modifier'].includes(mood));

/** 내일 하늘카페 견적서 보내기, 모레 잔금 받아야 돼: it asks for no quotes and no figures. */
export const isToDo = (reading: Reading): boolean => {
  const facts = factsOfJob(reading);
  return isPlan(reading, facts) && (facts.verbs.at(-1)?.mood === 'coming' || /기[.!~]*$/.test(reading.text));
};

/** What a model would find out: whether the words that name a job are to be put on the calendar. */
export function readTitledJob(reading: Reading): ParsedIntent | undefined {
  const facts = factsOfJob(reading);
  const { senses, verbs, days, times, spans } = facts;
  // "아니 4시로" and "그중에 10만원은 미소치과꺼" are about what was said before.
  if (isAsking(reading) || /^(?:아니|아냐|ㄴㄴ|말고|그\s?중|나머지)/.test(reading.text)) return undefined;
  const title = titleOf(reading, facts, []);
  // 현수막 30만원 만들어줬어, 명함 뽑아줬어
  const isMade = ({ mood, start, end }: VerbSpan) =>
    mood === 'done' && asWork(`${title} ${reading.text.slice(start, end)}`) === title;
  const isOther = verbs.some((said) => said.isNegated || (!JOB_VERBS.includes(said.verb) && !isMade(said)));
  if (
    !isPlan(reading, facts) &&
    (isOther || reading.isAnalyticalOrCreative || NO_JOB.some((sense) => senses.has(sense)))
  )
    return undefined;
  const hasGoods = spans.some(
    (span) => isVerb(span) || (isWord(span) && !span.sense && !/^(?:더|또|다시|추가로)$/.test(span.text)),
  );
  const isNamed = hasGoods || spans.some(({ kind }) => kind === 'party');
  if (MAY_ASK.test(title) || REPORTS.test(title)) return undefined;
  // 수고했어 오늘, 어제 갔다왔지, 간판값 30만원 떼였어: it tells of what has been, and of money that isn't known.
  const isTold = TELLS.test(title);
  const isPlanned =
    (times.length > 0 && lookingOf(reading) !== 'back') ||
    days.some(
      ({ from, to, isRough }) => from > reading.today || (!isTold && to >= reading.today && !isRough),
    );
  if (isNamed && isPlanned) return newEventOf(reading);
  if (isTold || !hasGoods) return undefined;
  // Without anybody or anything that the firm sells, it may be a cost: 장갑 5만원.
  if (!reading.party.name && (!hasProduct(title) || HIRED_FOR.test(reading.text))) return undefined;
  const hasPrice = (text: string) => parseScheduleSmartTitle(text, reading.party.name).hasPrice;
  if (hasPrice(title)) return newEventOf(reading);
  // 메뉴판 44만원에서 40만원으로 해주기로 함: the job may stand in the books with its first price.
  const lowered = withDiscount(reading.text);
  const job = lowered && hasPrice(lowered.title) && newEventOf(readSentence(lowered.title, reading));
  return job && job.action === 'create_event'
    ? { ...job, params: { ...job.params, priceBefore: lowered.before } }
    : undefined;
}

/** 간판 달러 가는데 사다리차 15만원: what the firm hires is no sale, unless it names who pays. */
const HIRED_FOR = new RegExp(
  String.raw`${wordsFor('hired')}\s[^가-힣]*[\d일이삼사오육칠팔구십백천만]+원?\S*$`,
);

/** 300만원 달라고 해, 비싸다고 하네: what somebody says or is to be told is no job. */
const REPORTS = /[가-힣](?:[라다냐]고\s?(?:[해했함하그]\S*)?|(?<![원만천])(?:이야|이에요|입니다))[.!~]*$/;
