/** What becomes of a title's money once the user has said what it is. */
import { certainPayment, type MoneyOption } from '../../books/titles/money';
import { withoutNames } from '../../books/titles/title-client';
import { callCommand } from '../../core/command';
import { getEventQuoteData } from '../../core/data/quote-data';
import { changeRows, findRow } from '../../core/data/rows';
import { today } from '../../core/values/dates';
import { isWorkWord } from '../../korean/trade-words';
import { closeModal, goToField } from '../../ui';
import { EVENT_MODAL, eventDraft } from '../event-modal/draft';
import type { EventForm } from '../event-modal/form';
import { applyClientAutoFill } from '../event-modal/open';
import { WITH_MONEY } from './given';
import { cashOrCardIn, fieldsOf, leaveMoneyOut, openMoney, voucherOf } from './open-money';

/** "하늘카페 6만원 입금" is done with its voucher; whoever also wrote 설치 has that to tick off himself. */
const isOnlyPayment = ({ title, amount, endDate }: EventForm) =>
  !amount && endDate <= today() && !withoutNames(title).split(' ').some(isWorkWord);

const SAYS_WHAT_AND_WHEN: readonly (keyof EventForm)[] = [
  'title',
  'client',
  'startDate',
  'endDate',
  'isMoneyElsewhere',
  'isDone',
];

/** Nothing else was typed into the new form that would be lost without a job. */
const isPaymentAlone = (form: EventForm): boolean =>
  !form.id &&
  isOnlyPayment(form) &&
  (Object.keys(form) as (keyof EventForm)[]).every(
    (key) => SAYS_WHAT_AND_WHEN.includes(key) || eventDraft.originOf(key) !== 'user',
  );

/** What the form books when it is saved, without a question. */
export const paymentOfForm = (form: EventForm): MoneyOption | undefined =>
  isPaymentAlone(form) ? certainPayment(form.title, openMoney(form)) : undefined;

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
  const voucher = voucherOf(option, startDate);
  if (voucher) {
    callCommand('openErpVoucherModal', '', {
      ...voucher,
      payMethod: option.kind === 'carried' ? undefined : cashOrCardIn(title),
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
