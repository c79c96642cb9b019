import { isImageAttachment } from '../../../books/attachment';
import { withJobMoney } from '../../../books/jobs';
import { isNewParty } from '../../../books/party/clients';
import type { ForCard } from '../../../books/party/party-details';
import { resolveParty } from '../../../books/party/vendors';
import {
  getLedgerData,
  isGiroBillEvent,
  isPurchaseStatementEvent,
  ledgerSideOf,
  withLedgerData,
} from '../../../books/rules/classify';
import { asInBooks } from '../../../books/rules/settlement/booking';
import { statusOfPayment } from '../../../books/rules/settlement/payment';
import { takeAppointment } from '../../../books/titles/appointment';
import { paysWhatIsOpen } from '../../../books/titles/money';
import {
  applyAutoSalesLedgerAndStrictUnpaid,
  withoutPriceOfTitle,
  withRenamedWork,
} from '../../../books/titles/sale-of-title';
import { LEADING_TAGS, titleWithSpaces } from '../../../books/titles/smart-title';
import { findRow } from '../../../core/data/rows';
import { state } from '../../../core/state';
import type { CalendarEvent, ClientRecord, QuoteAttachment } from '../../../core/types';
import { hasFinancePermission } from '../../../core/user/rights';
import { isValidUuidStr } from '../../../core/values/ids';
import { asTyped } from '../../../korean/spacing';
import { otherClientInTitle } from '../../automatics/client-in-title';
import { FILLED } from '../../automatics/given';
import { isPriceUnsaid } from '../../automatics/title-reading';
import { eventDraft } from '../draft';
import { type EventForm, formOf, mergeForms } from '../form';
import { givenByOpenJob, withCardBefore } from '../former-client';
import { clientDetails, eventAsOpened, isCopy, openedForm, sourceOfForm } from '../open';
import { withChosenStages } from '../pipeline';
import { recordOf } from '../record';

export interface Answers {
  /** As it is to be saved. The draft keeps what was typed. */
  form: EventForm;
  /** Once it was asked whose the site is: the former client's card without what was never its own. */
  siteCards?: ClientRecord[];
  /** The user was asked whether the same work is billed already. */
  isBillAsked?: boolean;
  /** What the job received besides a deposit that is in the books already. */
  deposit?: { received: number; usesCredit: boolean };
}

/** A bill's issuer is no client, and whom a private event names first is nobody else's business. */
function forCardOf(event: CalendarEvent): ForCard {
  const client = event.client_name ?? '';
  if (isGiroBillEvent(event) || (event.scope !== 'shared' && isNewParty(client))) return { cards: [] };
  return clientDetails.forCard(client, !isPurchaseStatementEvent(event), givenByOpenJob(client));
}

/** A shared event that becomes private belongs to whoever keeps it. */
function withPrivateOwner(event: CalendarEvent, stored: CalendarEvent | undefined): CalendarEvent {
  const user = state.currentUser;
  if (!user || event.scope === 'shared' || (stored && stored.scope !== 'shared')) return event;
  return { ...event, owner_id: isValidUuidStr(user.id) ? user.id : null, owner_name: user.name };
}

/** "하늘카페 옆집 간판": who has emptied the client, or booked the sale without one, knows better than the title. */
function isForNobody({ client, title }: EventForm): boolean {
  const opened = openedForm.get();
  const isBookedSo = opened.id && opened.amount && title === opened.title;
  return !client.trim() && (eventDraft.originOf('client') === 'user' || Boolean(isBookedSo));
}

/** Noted now, so that no later title changes what the money has paid. */
function withPurposeOfDeposit(event: CalendarEvent, stored: CalendarEvent | undefined): CalendarEvent {
  const isNew = event.paid_amount && !event.amount && !stored?.paid_amount;
  const isOfClient = event.client_name && ledgerSideOf(event) !== 'purchase' && hasFinancePermission();
  return isNew && isOfClient ? withLedgerData(event, { paysOthers: paysWhatIsOpen(event) }) : event;
}

function eventToStore(draft: EventForm, stored: CalendarEvent | undefined): CalendarEvent {
  const merged = stored ? mergeForms(openedForm.get(), draft, formOf(stored)) : draft;
  // A copy is no earlier version of itself.
  const form = { ...merged, id: draft.id };
  // The rows of a new job are those of the title that it has now. Of a stored one, an employee has seen no sums.
  const title = eventAsOpened.get()?.title ?? openedForm.get().title;
  const named = stored ? { ...openedForm.get(), title } : form;
  const record = withRenamedWork(recordOf(form, stored, hasFinancePermission()), named);
  const isOpen = getLedgerData(record).isMoneyElsewhere || isPriceUnsaid(form, openedForm.get(), stored);
  const unpriced = isOpen ? record : withoutPriceOfTitle(record);
  const sale = record.amount ? applyAutoSalesLedgerAndStrictUnpaid(record) : unpriced;
  // A quote that was written as a memo has its row only now.
  const priced = form.paymentStatus === 'offer' ? withJobMoney(sale, { status: 'offer' }) : sale;
  const event = withPurposeOfDeposit(priced, stored);
  if (isForNobody(form)) return { ...event, client_name: '' };
  return { ...event, client_name: event.client_name && resolveParty(event.client_name).name };
}

/** What the first client's quote showed is on no paper for the next client. */
function withOwnPictures(form: EventForm): EventForm {
  const { client, quoteFiles: copied } = openedForm.get();
  if (!isCopy() || !client || resolveParty(form.client).name === resolveParty(client).name) return form;
  const isCopied = (file: QuoteAttachment) => copied.some(({ dataUrl }) => dataUrl === file.dataUrl);
  return {
    ...form,
    quoteFiles: form.quoteFiles.filter((file) => !isImageAttachment(file) || !isCopied(file)),
  };
}

/** On the day that was taken from the title, its 내일 would name the next one. */
function titleOnItsDay(title: string): string {
  if (eventDraft.originOf('startDate') !== FILLED) return title;
  const [tags = ''] = LEADING_TAGS.exec(title) ?? [];
  return asTyped(tags + takeAppointment(titleWithSpaces(title).slice(tags.length)).title, title);
}

/** The event that these answers make, and what is stored along with it. Changes nothing. */
export function changeOf({ form: typed, deposit }: Answers) {
  // Without a price, a job whose deposit stands elsewhere owes nothing.
  const paidByCredit = deposit?.usesCredit && {
    paidAmount: deposit.received,
    paymentStatus:
      typed.amount || deposit.received ? statusOfPayment(deposit.received, typed.amount) : 'none',
  };
  const form = {
    ...{ ...typed, title: titleOnItsDay(typed.title) },
    ...{ otherClient: otherClientInTitle(typed), ...paidByCredit },
  };
  const present = findRow('cal_events', form.id);
  const stored = present && asInBooks(present);
  const job = withPrivateOwner(eventToStore(withOwnPictures(form), stored ?? sourceOfForm()), stored);
  const { cards, offer } = forCardOf(job);
  const [first, ...stages] = form.createsPipeline ? withChosenStages(job) : [job];
  return { form, present, stored, event: withCardBefore(first, cards[0], stored), stages, cards, offer };
}
export type Change = ReturnType<typeof changeOf>;
