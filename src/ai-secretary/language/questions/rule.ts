/** What a rule is, what tells a question from an order, and which days it asks about. */

import { lastDayOf, monthOf } from '../../../core/values/dates';
import type { DaySpan } from '../../../korean/days';
import { isAct } from '../../../korean/trade-words';
import type { ParsedIntent } from '../../intent';
import { isAsking, type Reading } from '../reading';

export type Rule = (reading: Reading) => ParsedIntent | undefined | false;

const TO_BE_TOLD =
  /얼마|알려|보여|조회|현황|정리|요약|합계|내역|목록|리스트|순위|총|뭐|누구|누가|사람|거래처|업체|어디|있어|있나|많|탑\s?\d|top/i;
/** Money that is named and of which nothing is said is asked for: 미수금, 오늘 들어온 돈, 받을 돈 전부. */
const ENDS_IN_MONEY =
  /(?:돈|[거것]|미수금?|외상값?|잔[금액]|이익|마진)[은는]?(?:\s(?:전부|모두|전체|(?:싹\s?)?다))?[.!?~]*$/;
/** But not 하늘카페 철거 */
const asksForMoney = (text: string) =>
  ENDS_IN_MONEY.test(text) &&
  !isAct(
    text
      .split(' ')
      .at(-1)!
      .replace(/[.!?~]+$/, ''),
  );
/** To be told something, as a question or in any other way. */
export const wantsAnswer = (reading: Reading) =>
  isAsking(reading) || TO_BE_TOLD.test(reading.text) || asksForMoney(reading.text);

/** An answer to a question would look as if the order had been carried out. */
export const isChange = (reading: Reading) =>
  !isAsking(reading) &&
  reading.facts.verbs.some(
    ({ verb, mood }) =>
      (verb === 'receive' && mood === 'order') ||
      (['add', 'cancel', 'correct', 'move', 'finish', 'handle', 'refund', 'discount'].includes(verb) &&
        ['order', 'noun', 'done'].includes(mood)),
  );

/** 시안 보여주러 간다, 견적 보러 오래, 울타리 칠하러 가, 바로 가본다 */
export const IS_VISIT =
  /(?<![가-힣])(?:(?:가|들러)(?:요|본다|볼게요?|본대요?)?|간다|간대요?|갈게요?|갑니다|갈\s?거\S*|오(?:래|라네|라[카칸고]\S*|라셔)(?:요|\s[하했함]\S*)?)[.!~]*$/;

/** For later: 모레 잔금 받기, 시안 보여주기로 했어, 하늘카페 전화해야 돼, 내일 전화하라고, 실측 끝나면 문자 보내줘; but not 일정 보기 or 1분기. */
export const isTask = (reading: Reading) =>
  !isAsking(reading) &&
  (IS_VISIT.test(reading.text) ||
    /(?:야\s?[돼되해하함됨지]\S*|(?<![보열분]|숨기)기(?:로\s?[했함됐]\S*)?|달래|라고)[.!~]*$/.test(
      reading.text,
    ) ||
    reading.facts.verbs.some(({ mood }) => mood === 'condition'));

/** Asks what has been, and so of a day behind: 월요일에 뭐 했지, but not 월요일에 뭐 하기로 했지. */
const IS_PAST = /(?<!기로\s?)(?:했|갔|왔|다녔|달았|팔았)(?:었)?[지나니냐어더노]\S*[?.!~]*$/;

const firstOf = ([day]: readonly DaySpan[]) => day && { startDate: day.from, endDate: day.to };

/** The days that a question asks about; nothing when it names none. */
export const askedDays = ({ factsFor, text }: Reading) =>
  firstOf(factsFor(IS_PAST.test(text) ? 'back' : 'around').days);

/** 미수금, 이번 달 매출, 내일 받을 돈: what is open today may come then. Of an earlier month, its figures are asked for. */
export const isOpenToday = (reading: Reading) =>
  (askedDays(reading)?.endDate ?? reading.today) >= reading.today;

/** The days whose figures are asked for. Those to come have none, so 12월 is the last one. */
export const askedPeriod = ({ factsFor }: Reading) => firstOf(factsFor('back').days);

export const monthAround = (day: string) => ({
  startDate: `${monthOf(day)}-01`,
  endDate: lastDayOf(monthOf(day)),
});

/** The month that is asked for: 지난달, 12월, 어제. Of several months, none. */
export function monthAsked({ factsFor }: Reading): string | undefined {
  const [day] = factsFor('back').days;
  const month = day && monthOf(day.from);
  return month && month === monthOf(day.to) ? month : undefined;
}
