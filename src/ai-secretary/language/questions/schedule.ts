/** What stands in the calendar: of a day, of a party, what is open and what was noted there. */

import { addDays } from '../../../core/values/dates';
import { wordsLeft } from '../../../korean/text';
import { intent, type ParsedIntent } from '../../intent';
import { readNewEvent, readTitledJob } from '../events/new-event';
import { type Reading, readSentence } from '../reading';
import { VAT } from './answers';
import { askedDays, type Rule, wantsAnswer } from './rule';
import { MONEY } from './things';

/** 지금 어디 가야 돼, 다음 현장 어디야, but not 어디가 좋아 */
const ASKS_WHERE_TO_GO = /어디(?:로|부터|에)?\s+(?:가|갈)|어디(?:로|부터)?(?:가야|갈)|현장\S*\s*어디/;
/** 밀린 일 있어?, 아직 안 끝난 거 뭐 있어, 오늘 남은 일 */
const IS_OPEN =
  /밀린\s*(?:일|작업|시공)|남은\s*(?:일정?|작업|시공)(?![가-힣]{2})|(?:안|못)\s*끝[난낸]|미완료/;
/** 토요일 비나, 다음 주 빈 날, 언제 시간 돼 */
const ASKS_FOR_FREE_DAY =
  /(?:빈|비는|한가한)\s*(?:날|시간|때)|비(?:나|냐|어|었\S*)(?:요)?[?.!~]*$|(?<!\d)시간\s*(?:되|돼|됩|있|나)\S*$/;
/** 다음 시공 언제야, 간판 시공 언제 있어 */
const ASKS_FOR_NEXT =
  /^다음\s?(?:일정|시공|작업|현장|실측|미팅)(?![가-힣]).*(?:언제|어디|뭐)|(?:시공|작업|실측|철거)\s*언제/;
const OPEN_DAYS = 60;
const NEXT_DAYS = 14;

/** 하늘카페 언제 가기로 했지, 현판 언제 달아, 지난번에 뭐 했지 */
const WHEN = /언제|몇\s?시|며칠|(?:몇\s?[번건]|(?:뭐|뭘|무슨)\s?.*(?:했|해\s?줬))\S*(?:\s\S+)?$/;

/** What is noted at a job: 실측 사이즈 얼마였지, 현장 사진 보여줘 */
export const NOTED =
  /(?:치수|사이즈|규격|사진(?!대지)|(?:실측|현장|일정|작업|시공|철거)\s*(?:한\s*(?:거|것)|사진|메모|내용|결과|자료|기록))/;
/** 하늘카페 내일 4시 미팅 있어, 내일 하늘카페 시공: where there is none yet, it tells of one. */
function jobTold({ text, party, facts, ...around }: Reading, isAsked: boolean): ParsedIntent | undefined {
  const told = text.replace(/\s있(?:어요?|음|네요?|습니다)[.!~]*$/, '');
  // 화요일에 시공 있어요 names nothing, and asks.
  const isNamed = facts.times[0] || wordsLeft(told, facts.days).trim().includes(' ');
  const isTold = (told !== text && isNamed) || (!isAsked && party.name !== '');
  if (!isTold) return undefined;
  const job = readSentence(told, around);
  return readTitledJob(job) ?? readNewEvent(job);
}

/** 오늘 일정, 하늘카페 언제 가기로 했지, 밀린 일 있어?, 토요일 비나, 내일 누가 나가, 어제 실측 치수 알려줘 */
export const schedule: Rule = (reading) => {
  const { text, rest, party, facts, today, people, isAnalyticalOrCreative } = reading;
  const isOfCalendar = facts.senses.has('calendar') || /할\s?일/.test(text);
  // 은혜교회 치수 4200x900 tells them.
  const hasNotes = NOTED.test(rest) && !facts.spans.some(({ kind }) => kind === 'size');
  const isOther = isAnalyticalOrCreative || ((MONEY.test(rest) || VAT.test(rest)) && !isOfCalendar);
  if (isOther && !(hasNotes && !facts.amounts.length)) return undefined;
  const isOpen = IS_OPEN.test(text);
  const isNext = !party.name && ASKS_FOR_NEXT.test(text);
  const isAhead = isNext || ASKS_FOR_FREE_DAY.test(text);
  const isNow = isOfCalendar || /^(?:작업|시공|현장)/.test(text) || ASKS_WHERE_TO_GO.test(text);
  const days =
    askedDays(reading) ??
    ((isOpen || (!party.name && (isAhead || isNow))) && {
      startDate: addDays(today, isOpen ? -OPEN_DAYS : 0),
      endDate: addDays(today, isAhead ? NEXT_DAYS : 0),
    });
  const isWho = /누가|누구/.test(rest);
  // 그럼 내일은? With more words it tells of something on that day.
  const isBare = /^(?:그게|아니라?|말고|그럼|저기|시공|작업|현장|[은는도?.!~]|\s)*$/.test(
    wordsLeft(text, facts.days),
  );
  const isAsked = wantsAnswer(reading) || isOfCalendar;
  const isOfParty =
    party.name !== '' && (isWho || hasNotes || WHEN.test(rest) || /일정|스케줄|할\s?일|시공|방문/.test(text));
  if (!isOfParty && !(days && (isBare || isAsked || isAhead || isOpen || hasNotes))) return undefined;
  const person = people?.find((one) => one.length > 1 && text.includes(one));
  const job = days && jobTold(reading, isAsked);
  // Two jobs in one sentence are told back as such: 16일 철거하고 17일 시공.
  if (job && job.action === 'none') return job;
  return intent('query_schedule', {
    ...days,
    vendorName: party.name,
    ...(isOpen && { label: '아직 끝나지 않은 일정' }),
    ...((hasNotes || /몇\s*(?:건|개|군데|곳)/.test(text)) && { isJobs: true }),
    ...(hasNotes && { hasNotes }),
    ...(person && { person }),
    ...(isWho && { isWho }),
    ...((isOpen || isNext) && { isOpen: true }),
    ...(job && job.action === 'create_event' && { otherwise: job }),
  });
};
