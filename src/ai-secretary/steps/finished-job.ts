/** 미소치과 시트지 끝났고 25만원 받았어, of a job in the calendar: it is ticked off, and its money is an order of its own. */
import { formatWon } from '../../core/values/money';
import { saidInFull } from '../../korean/verbs';
import { findCalendarEventsForAiAction } from '../actions/events/find-events';
import { readCompleteOrder } from '../language/events/change-event';
import { readSentence, type Surroundings } from '../language/reading';
import { carryOut } from './carry-out';

/** Returns what is left to be read. */
export async function tickOffPaidJob(text: string, surroundings: Surroundings): Promise<string> {
  const [, told, money = ''] = /^(.+?(?:[났냈]|했|었)(?:고|는데))[\s,]+(.+)$/.exec(text) ?? [];
  const paid = money ? readSentence(money, surroundings) : undefined;
  const hasCome = paid?.facts.verbs.some(
    ({ verb, mood, isNegated, start, end }) =>
      // 카드로 긁으셨어요: the customer did.
      (verb === 'receive' || (verb === 'pay' && paid.text.slice(start, end).includes('셨'))) &&
      mood === 'done' &&
      !isNegated,
  );
  const reading = told && hasCome ? readSentence(saidInFull(told), surroundings) : undefined;
  const order = reading && readCompleteOrder(reading);
  if (order?.action !== 'update_event' || !reading?.party.isCertain) return text;
  const { events, isExact } = findCalendarEventsForAiAction({ ...order.params, isOnCalendar: true });
  const [job, other] = events.filter((event) => !event.is_done);
  if (!job?.amount || other || !isExact) return text;
  await carryOut(reading.text, { ...order, params: { ...order.params, eventId: job.id, isAll: false } });
  // 하늘카페 간판 끝났고 미소치과 30만원 들어왔어
  if (paid?.party.name && paid.party.name !== reading.party.name) return money;
  const open = surroundings.seesMoney === false ? 0 : job.amount - (job.paid_amount ?? 0);
  const sum = open > 0 && !paid?.facts.amounts[0] ? `${formatWon(open)} ` : '';
  return `${reading.party.name} ${sum}${money}`;
}
