/** A job may stand on the calendar before its price is agreed on: the quote is for that one, and for no second. */
import {
  getLedgerData,
  hasOwnMoneyForm,
  isBookEntry,
  isMeasuringVisit,
  isMoneyUnsaid,
  partyOf,
} from '../../books/rules/classify';
import { eventsBy } from '../../core/data/event-views';
import { today } from '../../core/values/dates';
import { inBrackets } from '../../core/values/text';
import { askWhichWay } from '../../ui';
import { readStudio, studioDraft } from './draft';
import { findLiveEvent } from './form-of';
import type { Answers } from './job-change';

const unpricedJobsOf = eventsBy((event) =>
  !event.is_deleted &&
  !event.is_done &&
  isMoneyUnsaid(event) &&
  !event.expense_amount &&
  !getLedgerData(event).items.length &&
  !isBookEntry(event) &&
  !hasOwnMoneyForm(event) &&
  !isMeasuringVisit(event.title)
    ? partyOf(event, true)
    : undefined,
);

/** Asks whether the new sale is the price of a job that is planned. */
export function askAboutUnpricedJob({ isJobChosen }: Answers) {
  const { eventId, client, priced } = readStudio();
  const isNewSale = !isJobChosen && !eventId && client !== '' && priced.grandTotal > 0;
  const job = isNewSale
    ? unpricedJobsOf(client).find(({ id, start_date }) => start_date >= today() && findLiveEvent(id))
    : undefined;
  return (
    job &&
    askWhichWay({
      title: '달력에 있는 그 일인가요?',
      text: `${job.start_date} ${inBrackets(job.title)} 일정에는 아직 금액이 없습니다.`,
      choices: { other: '다른 일', same: '그 일정에 적기' },
    }).then((answer) => {
      if (answer === 'same') studioDraft.set({ eventId: job.id }, 'initial');
      return answer && { isJobChosen: true };
    })
  );
}
