/** What becomes of a title's money once the user has said what it is. */
import type { MoneyOption } from '../../books/titles/money';
import { callCommand } from '../../core/command';
import { getEventQuoteData } from '../../core/data/quote-data';
import { changeRows, findRow } from '../../core/data/rows';
import { closeModal, goToField } from '../../ui';
import { EVENT_MODAL, eventDraft } from '../event-modal/draft';
import { applyClientAutoFill } from '../event-modal/open';
import { WITH_MONEY } from './given';
import { cashOrCardIn, dayOfPayment, fieldsOf, leaveMoneyOut, VOUCHERS } from './open-money';
import { isOnlyPayment, isPaymentAlone } from './payment-alone';

/** The money is booked, whether or not the form is saved after it: another opening must not offer it again. */
export function leaveToVoucher(): void {
  // The payment is in the books, and a job of the same words would be a second line for it.
  if (isPaymentAlone(eventDraft.get())) {
    closeModal(EVENT_MODAL);
    return;
  }
  leaveMoneyOut('voucher');
  const isDone = isOnlyPayment(eventDraft.get());
  if (isDone) eventDraft.set({ isDone }, 'voucher');
  const event = findRow('cal_events', eventDraft.get().id);
  if (!event) return;
  const quoteData = { ...getEventQuoteData(event), isMoneyElsewhere: true };
  void changeRows('cal_events', event.id, { quote_data: quoteData, ...(isDone && { is_done: true }) });
}

/** Fills the form as the user has said. Money for what is in the books opens a form of its own, filled in. */
export function takeMoney(option: MoneyOption | undefined): void {
  const { client, startDate, title } = eventDraft.get();
  if (!option) {
    leaveMoneyOut();
    return;
  }
  if (!option.sum) {
    goToField(document.getElementById('evt-paid-amount'));
    return;
  }
  const direction = VOUCHERS[option.kind];
  if (direction) {
    callCommand('openErpVoucherModal', '', {
      direction,
      party: option.party,
      sum: option.sum,
      payMethod: option.kind === 'carried' ? undefined : cashOrCardIn(title),
      date: dayOfPayment(startDate),
      memo: option.kind === 'carried' ? '전기이월' : title,
      whenSaved: leaveToVoucher,
    });
    return;
  }
  const { client: party = client, ...money } = fieldsOf(option, eventDraft.get())!;
  if (party !== client) {
    eventDraft.set({ client: party }, WITH_MONEY);
    applyClientAutoFill(party);
  }
  eventDraft.set(money);
}
