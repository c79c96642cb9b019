/** What stands in the calendar: of a day, of a party, what is open and what was noted there. */

import { addDays } from '../../../core/values/dates';
import { wordsFor } from '../../../korean/vocabulary';
import { type IntentOf, intent } from '../../intent';
import { isToDo, readTitledJob } from '../events/titled-job';
import { rangeOf } from '../ranges';
import { isToldOf, type Reading, readSentence } from '../reading';
import { anyOf } from '../words';
import { askedDays, IS_PAST } from './asked-days';
import { PARTY_MONEY } from './money';
import { ASKS_HOW, isChange, type Rule, wantsAnswer } from './rule';

/** But not 시안 보여주기로 했어: what somebody is to be shown is a task. */
const asksForSchedule = (reading: Reading) =>
  (wantsAnswer(reading) || reading.facts.senses.has('calendar')) && !reading.facts.verbs.some(isToldOf);
/** 지금 어디 가야 돼, 다음 현장 어디야, but not 어디가 좋아 */
const ASKS_WHERE_TO_GO = /어디(?:로|부터|에)?\s+(?:가|갈)|어디(?:로|부터)?(?:가야|갈)|현장\S*\s*어디/;
/** 밀린 일 있어?, 아직 안 끝난 거 뭐 있어, 오늘 남은 일 */
const IS_OPEN =
  /밀린\s*(?:일|작업|시공)|남은\s*(?:일정?|작업|시공)(?![가-힣]{2})|(?:안|못)\s*끝[난낸]|미완료/;
const ENDS_OPEN = new RegExp(`(?:${IS_OPEN.source})[은는]?[?.!~]*$`);
const OPEN_DAYS = 60;

export const openJobs: Rule = (reading) => {
  const { text, facts, today, isAnalyticalOrCreative } = reading;
  if (isAnalyticalOrCreative || !IS_OPEN.test(text) || isChange(reading) || facts.amounts.length)
    return undefined;
  // 밀린 거 얼마야 asks for money.
  if (text.includes('얼마')) return undefined;
  // 남은 작업 내일 하기로 했어
  if (!wantsAnswer(reading) && !ENDS_OPEN.test(text)) return undefined;
  const { startDate, endDate } = askedDays(reading) ?? rangeOf(addDays(today, -OPEN_DAYS), today, today);
  const days = { startDate, endDate, isOpen: true, label: '아직 끝나지 않은 일정' };
  return intent('query_schedule', { ...days, vendorName: reading.party.name });
};

/** 하늘카페 언제 가기로 했지, 현판 언제 달아, 지난번에 뭐 했지; but not 언제 입금했어 */
const WHEN = /언제|몇\s?시|며칠|(?:몇\s?[번건]|(?:뭐|뭘|무슨)\s?.*(?:했|해\s?줬))\S*(?:\s\S+)?$/;
const NO_JOB = new RegExp(
  `돈|${wordsFor('receive', 'transfer')}|계산서|매출|매입|등록|견적|명세|전화|연락|통화|샀|(?<!해)줬|냈|보[내냈]`,
);
export const asksForJobs = (text: string) => WHEN.test(text) && !NO_JOB.test(text);

/** What is noted at a job: 실측 사이즈 얼마였지, 현장 사진 보여줘 */
export const NOTED =
  /(?:치수|사이즈|규격|사진(?!대지)|(?:실측|현장|일정|작업|시공|철거)\s*(?:한\s*(?:거|것)|사진|메모|내용|결과|자료|기록))/;
const ENDS_IN_NOTES = new RegExp(`${NOTED.source}[은는]?[?.!~]*$`);

/** 은혜교회 어제 실측 치수 알려줘, but not 은혜교회 치수 4200x900 */
export const jobNotes: Rule = (reading) => {
  const { rest, party, facts } = reading;
  const range = askedDays(reading);
  if (!NOTED.test(rest) || (!party.isCertain && !range) || facts.amounts.length) return undefined;
  if (!wantsAnswer(reading) && !ENDS_IN_NOTES.test(rest)) return undefined;
  if (/견적|추천/.test(rest) || facts.senses.has('order') || isToDo(reading)) return undefined;
  const days = range && { startDate: range.startDate, endDate: range.endDate };
  const label = [party.name, range?.label ?? '지금까지의 작업'].filter(Boolean).join(' · ');
  const whose = party.isCertain && { vendorName: party.name, keyword: party.name };
  return intent('query_schedule', { ...days, ...whose, label, isJobs: true, hasNotes: true });
};

/** 하늘카페 내일 4시 미팅 있어: where there is none yet, it tells of one. */
function appointmentTold({ text, ...around }: Reading): IntentOf<'create_event'> | undefined {
  if (!/\s있(?:어|음|습니다)[.!~]*$/.test(text)) return undefined;
  const told = readSentence(text.replace(/\s있\S*$/, ''), around);
  const job = readTitledJob(told);
  return job?.action === 'create_event' ? job : undefined;
}

export const partySchedule: Rule = (reading) => {
  const { text, rest, party, isAnalyticalOrCreative } = reading;
  const { name } = party;
  if (!name || isAnalyticalOrCreative) return undefined;
  const isWho = /누가\s*(?:가|와|오|하|나가|달|시공|설치)/.test(rest);
  if (!anyOf('일정, 스케줄, 시공, 방문').test(text) && !asksForJobs(rest) && !isWho) return undefined;
  // 청담시공 미수 얼마야
  if (ASKS_HOW.test(text) || isChange(reading) || PARTY_MONEY.test(rest) || rest.includes('얼마'))
    return undefined;
  const range = askedDays(reading);
  const days = range && { startDate: range.startDate, endDate: range.endDate };
  const label = range ? `${name} · ${range.label}` : `[${name}] 관련 일정`;
  const job = range && (asksForSchedule(reading) ? appointmentTold(reading) : readTitledJob(reading));
  // 16일 철거하고 17일 시공
  if (job?.action === 'none') return job;
  return intent(
    'query_schedule',
    {
      ...days,
      vendorName: name,
      keyword: name,
      label,
      ...(isWho && { isWho }),
      ...(job?.action === 'create_event' && { otherwise: job }),
    },
    `📅 [${name}] 일정 조회 결과입니다.`,
  );
};

/** 12일에 산 거 카드야 현금이야?, 44,000원 어디서 썼지? */
const isAboutMoney = ({ text, facts: { amounts, verbs } }: Reading) =>
  amounts.length > 0 ||
  /얼마|매[출입]/.test(text) ||
  verbs.some(({ verb }) => ['buy', 'sell', 'pay', 'receive'].includes(verb));

/** 토요일 비나, 다음 주 빈 날, 언제 시간 돼 */
const ASKS_FOR_FREE_DAY =
  /(?:빈|비는|한가한)\s*(?:날|시간|때)|비(?:나|냐|어|었\S*)(?:요)?[?.!~]*$|(?<!\d)시간\s*(?:되|돼|됩|있|나)(?:나|니|냐|노|지|어|니까|을까)?요?[?.!~]*$/;
const FREE_DAYS = 14;
/** 다음 시공 언제야, 간판 시공 언제 있어 */
const ASKS_FOR_NEXT =
  /^다음\s?(?:일정|시공|작업|현장|실측|미팅)(?![가-힣]).*(?:언제|어디|뭐)|(?:시공|작업|실측|철거)\s*언제/;
const ASKS_HOW_MANY = /몇\s*(?:건|개|군데|곳)/;

export const schedule: Rule = (reading) => {
  const { text, facts, today, isAnalyticalOrCreative, isLedgerOnlyRequest } = reading;
  if (isAnalyticalOrCreative || isLedgerOnlyRequest || isChange(reading)) return undefined;
  if (isAboutMoney(reading) && !facts.senses.has('calendar')) return undefined;
  const isNow = !reading.party.name && (facts.senses.has('calendar') || ASKS_WHERE_TO_GO.test(text));
  const asksForFreeDay = ASKS_FOR_FREE_DAY.test(text);
  const asksForNext = !reading.party.name && ASKS_FOR_NEXT.test(text);
  const days =
    askedDays(reading) ??
    ((asksForFreeDay || asksForNext) && !reading.party.name
      ? rangeOf(today, addDays(today, FREE_DAYS), today)
      : isNow
        ? rangeOf(today, today, today)
        : undefined);
  if (!days) return undefined;
  // 이번 달 몇 건 했지: until today
  const isCount = ASKS_HOW_MANY.test(text);
  const range =
    isCount && IS_PAST.test(text) && days.endDate > today && days.startDate <= today
      ? rangeOf(days.startDate, today, today)
      : days;
  // 그럼 내일은? With more words it tells of something on that day.
  const isBare = facts.spans.every(
    (span) =>
      span.kind === 'day' || /^(?:그게|아니라?|말고|그럼|저기)?$/.test(text.slice(span.start, span.end)),
  );
  if (!isBare && !text.endsWith('?') && !asksForFreeDay && !asksForNext && !asksForSchedule(reading))
    return undefined;
  const { startDate, endDate } = range;
  // 이번 주에 하늘카페 갈 일 있나, 이실장 내일 어디 가
  const { name, isCertain } = reading.party;
  const person = reading.people?.find((one) => one.length > 1 && text.includes(one));
  const whose = isCertain ? name : person;
  const label = whose ? `${whose} · ${range.label}` : range.label;
  const job = !asksForFreeDay && startDate === endDate ? appointmentTold(reading) : undefined;
  return intent(
    'query_schedule',
    {
      ...{ startDate, endDate, date: startDate === endDate ? startDate : '', label },
      ...(isCertain && { vendorName: name, keyword: name }),
      ...(isCount && { isJobs: true }),
      ...(person && { person }),
      ...(/누가|누구/.test(text) && { isWho: true }),
      ...(asksForNext && { isOpen: true }),
      ...(job && { otherwise: job }),
    },
    `📅 ${label} 조회 결과입니다.`,
  );
};
