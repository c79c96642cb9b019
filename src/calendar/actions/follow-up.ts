/** The after-care of a job: its follow-up event and the thank-you message. */

import { workTitle } from '../../books/customer-view';
import { senderName } from '../../books/profile';
import { copyable } from '../../books/readable';
import { getEventLedgerNums } from '../../books/rules/ledger/event-figures';
import { mayWriteInScope } from '../../books/visibility';
import { command } from '../../core/command';
import { findRow } from '../../core/data/rows';
import { showToast } from '../../core/toast';
import { hasFinancePermission } from '../../core/user/rights';
import { today } from '../../core/values/dates';
import { copyWithFeedback } from '../../ui';
import { eventDraft } from '../event-modal/draft';
import { openEventModal, openedDay, sourceOfForm } from '../event-modal/open';
import { recordOf } from '../event-modal/record';
import { visitOf } from '../visit';
import { followUpOf, followUpPeriod } from './follow-up-event';
import { customerCareText } from './messenger-texts';

/** Opens the follow-up as a new form. Without an id, of the event in the modal; `date` is the visit that it follows. */
export const scheduleFollowUpByPeriod = command(
  'scheduleFollowUpByPeriod',
  (periodKey: string = '1y', id?: string | null, date = openedDay.get()) => {
    const form = eventDraft.get();
    // The saved row wins over the form, so edits not yet saved don't reach the follow-up; the form
    // serves only where no row is found.
    const source = findRow('cal_events', id || form.id) ?? recordOf(form, undefined, false);
    const period = followUpPeriod(periodKey);
    // The visit is picked before the period is added, so that the follow-up of a repeating event
    // counts from that visit's days.
    const followUp = followUpOf(copyable(visitOf(source, date)), period);
    if (!mayWriteInScope(followUp.scope)) return;
    // Nothing is stored yet: the user checks the form and saves it. It opens after the scope
    // check, so a refused follow-up leaves the current form as it is.
    openEventModal(null, null, followUp);
    showToast(`🔁 ${period.label}(${followUp.start_date}) 일정을 열었습니다. 확인 후 저장하면 예약됩니다.`);
  },
);

export const scheduleFollowUpAS = command(
  'scheduleFollowUpAS',
  (id: string, click?: Event | null, date?: string) => {
    // Keeps the click from also reaching whatever encloses the button.
    click?.stopPropagation();
    // Without a `date` the default applies, which is the day opened in the modal.
    return scheduleFollowUpByPeriod('1y', id, date);
  },
);

/** What the customer owes for the job as it stands in the form. */
function priceOfForm(): number {
  // `customerCareText` leaves out the line for an amount of 0, so the price isn't copied for a
  // user who may not see it.
  if (!hasFinancePermission()) return 0;
  const record = recordOf(eventDraft.get(), sourceOfForm(), true);
  return getEventLedgerNums(record).revenue;
}

export const copyCustomerCareMsgForKakao = command('copyCustomerCareMsgForKakao', async () => {
  const form = eventDraft.get();
  const source = sourceOfForm();
  // The opened visit's day counts only while the form still has the saved start date. With a
  // series from 3 March opened on 17 March, the message says 17 March; once 20 March is typed as
  // the start, it says 20 March. An unsaved event has no source and takes the form's date, or
  // today.
  const day = source && form.startDate === source.start_date && visitOf(source, openedDay.get()).start_date;
  const text = customerCareText({
    title: workTitle(form.title, form.quoteItems, form.client),
    client: form.client,
    sender: senderName(),
    date: day || form.startDate || today(),
    time: form.allDay ? '' : form.startTime,
    place: form.location,
    amount: priceOfForm(),
    memo: form.quoteMemo,
  });
  await copyWithFeedback(text, {
    toast: '💝 고객/학부모 감사 및 안내 메시지가 복사되었습니다! (카톡/문자에 Ctrl+V)',
    failure: '클립보드 복사에 실패했습니다.',
    failureKind: 'error',
  });
});
