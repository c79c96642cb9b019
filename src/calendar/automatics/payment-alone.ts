/** A title that tells of nothing but a payment for what is in the books: it is booked as that, and makes no job. */
import { certainPayment, type MoneyOption } from '../../books/titles/money';
import { withoutNames } from '../../books/titles/title-client';
import { today } from '../../core/values/dates';
import { isWorkWord } from '../../korean/trade-words';
import { payerOf } from '../actions/party-question';
import { eventDraft } from '../event-modal/draft';
import type { EventForm } from '../event-modal/form';
import { bookCollection } from '../phone/quick-collection';
import { dayOfPayment, openMoney, VOUCHERS } from './open-money';

/** "하늘카페 6만원 입금" is done with its voucher; whoever also wrote 설치 has that to tick off himself. */
export const isOnlyPayment = ({ title, amount, endDate }: EventForm) =>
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
export const isPaymentAlone = (form: EventForm): boolean =>
  !form.id &&
  isOnlyPayment(form) &&
  (Object.keys(form) as (keyof EventForm)[]).every(
    (key) => SAYS_WHAT_AND_WHEN.includes(key) || eventDraft.originOf(key) !== 'user',
  );

/** What the form books when it is saved, without a question. */
export const paymentOfForm = (form: EventForm): MoneyOption | undefined =>
  isPaymentAlone(form) ? certainPayment(form.title, openMoney(form)) : undefined;

export const asCollection = ({ kind, sum, party }: MoneyOption, day: string) =>
  ({ direction: VOUCHERS[kind]!, party, amount: sum, date: dayOfPayment(day) }) as const;

/** False when nothing was booked. */
export async function bookPaymentOfForm(
  payment: MoneyOption,
  { title, startDate }: EventForm,
): Promise<boolean> {
  const collection = asCollection(payment, startDate);
  const party = payment.kind === 'received' ? await payerOf(payment.party, payment.sum) : payment.party;
  return party !== undefined && bookCollection({ ...collection, party }, title);
}
