/** The after-care of a job: its follow-up event and the thank-you message. */

import { rawQuoteTotal } from '../../books/quotes/event-quote';
import { mayWriteInScope, readableMemo } from '../../books/visibility';
import { command } from '../../core/command';
import { hasFinancePermission } from '../../core/rights';
import { addRow, findRow } from '../../core/rows';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import { today } from '../../core/values/dates';
import { closeModal, copyWithFeedback } from '../../ui';
import { EVENT_MODAL, eventDraft } from '../event-modal/draft';
import { recordOf } from '../event-modal/record';
import { followUpOf, followUpPeriod } from './follow-up-event';
import { customerCareText } from './messenger-texts';

/** Without an id, for the event in the modal. */
export const scheduleFollowUpByPeriod = command(
  'scheduleFollowUpByPeriod',
  async (periodKey: string = '1y', id?: string | null) => {
    const form = eventDraft.get();
    const source = findRow('cal_events', id || form.id) ?? recordOf(form, undefined, false);
    const period = followUpPeriod(periodKey);
    const followUp = followUpOf({ ...source, description: readableMemo(source) }, period, state.currentUser);
    if (!mayWriteInScope(followUp.scope)) return;
    const saving = addRow('cal_events', followUp, { audit: followUp.title });
    closeModal(EVENT_MODAL);
    if ((await saving) === 'failed') return;
    showToast(`🔁 ${period.label}(${followUp.start_date}) 일정이 자동 예약되었습니다!`, 'success');
  },
);

export const scheduleFollowUpAS = command('scheduleFollowUpAS', (id: string, click?: Event) => {
  click?.stopPropagation();
  return scheduleFollowUpByPeriod('1y', id);
});

export const copyCustomerCareMsgForKakao = command('copyCustomerCareMsgForKakao', async () => {
  const form = eventDraft.get();
  const amount = rawQuoteTotal(form.quoteItems, form.quoteMemo, form.vatMode) || form.amount;
  const text = customerCareText({
    title: form.title,
    client: form.client,
    sender: state.currentUser?.name || state.workspaceName || '담당자',
    date: form.startDate || today(),
    time: form.allDay ? '' : form.startTime,
    place: form.location,
    amount: hasFinancePermission() ? amount : 0,
    steps: form.subtasks,
    memo: form.description,
  });
  await copyWithFeedback(text, {
    toast: '💝 고객/학부모 감사 및 안내 메시지가 복사되었습니다! (카톡/문자에 Ctrl+V)',
    failure: '클립보드 복사에 실패했습니다.',
    failureKind: 'error',
  });
});
