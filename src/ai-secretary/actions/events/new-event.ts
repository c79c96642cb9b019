/** Proposes an event on a card, and enters it into the calendar. */

import { usualVatMode } from '../../../books/documents/carry-over';
import { moneyOfJob, withJobMoney } from '../../../books/jobs';
import { recordsForNewParty } from '../../../books/party/clients';
import { findDirectoryEntry } from '../../../books/party/directory';
import { vatModeOfWhole } from '../../../books/party/master';
import { resolveParty } from '../../../books/party/vendors';
import { datesFrom, isRecurring } from '../../../books/recurrence';
import { applyVatMode, toWon } from '../../../books/rules/amounts';
import { getLedgerData } from '../../../books/rules/classify';
import { remindOfIssuedPapers } from '../../../books/rules/issued-papers';
import { claimOn } from '../../../books/rules/ledger/ledgers';
import { billedAt, noteOnRepeatedBill } from '../../../books/rules/repeats';
import { asInBooks, saveWithSettlement } from '../../../books/rules/settlement/booking';
import { statusOfPayment } from '../../../books/rules/settlement/payment';
import { billsOpenJobs } from '../../../books/titles/open-job';
import { withProofOfTitle } from '../../../books/titles/payment-method';
import { sumOfOwnCosts } from '../../../books/titles/priced-parts';
import { applyAutoSalesLedgerAndStrictUnpaid } from '../../../books/titles/sale-of-title';
import { receivedOf } from '../../../books/titles/smart-title';
import { clientOfTitle, visitedClientIn, withoutClient } from '../../../books/titles/title-client';
import { mayWriteInScope } from '../../../books/visibility';
import { visitDepositQuestion } from '../../../calendar/actions/deposit-question';
import { mayChangeMonths } from '../../../calendar/actions/month-question';
import { offerQuestion } from '../../../calendar/actions/stage-question';
import { newEvent } from '../../../core/data/new-event';
import { commitRows } from '../../../core/data/rows';
import { noteOnWaiting } from '../../../core/outcome';
import { showToast } from '../../../core/toast';
import type { CalendarEvent } from '../../../core/types';
import { spokenDay, today } from '../../../core/values/dates';
import { formatWon } from '../../../core/values/money';
import { hasSum } from '../../../korean/money/amounts';
import {
  buttonsOn,
  changeMessage,
  closeButtons,
  conversation,
  findMessage,
  keepEntered,
  noteOnReplaced,
  rememberContext,
  say,
} from '../../conversation';
import { type IntentOf, intent } from '../../intent';
import { tellAllOwed } from '../../language/ledger/refusals';
import { isDay, isTime } from '../../language/values';
import { NOT_SAVED_YET } from '../../money/booking';
import { keepAnsweredNames } from '../../money/parties';
import { canAccessFinanceForAi } from '../../money/rights';
import { bold, button, buttons, paragraph, toned } from '../../parts';
import { isMoneyDocument, toldEvent } from '../../schedule';
import type { ButtonActions, CardRow, Message, MessageButton, ProposedEvent, RichText } from '../../types';
import { partyOfCard } from '../../whose-order';
import { noteOnContract } from '../ledger/hints';
import { eventOfCard, jumpToDate, stopWaiting } from './event-cards';
import { findJobToPrice } from './find-events';
import { endOf } from './times';

/**
 * Proposes a job on a card with editable fields and, on a press or a typed yes, saves it with its
 * money. The proposal travels inside the commit button, and whatever the user typed over the
 * fields is read from the message at the moment of saving. Where the sentence may mean something
 * that already stands, a doubt replaces the question and the card doesn't wait for a yes. A new
 * price for a stored job takes the same path, with editedId deciding that the job is changed and
 * none is added. Card and saved row work out the sum owed with the same helper, so they agree as
 * long as the client does.
 */
const PAYMENT_LABELS: Record<string, string> = { paid: '완납', unpaid: '미수' };

/** VAT that nobody has named goes on top as in the job's form. What was paid is the whole. */
const vatModeFor = ({ vatMode, paymentStatus, title }: ProposedEvent, party: string) =>
  vatMode ??
  (paymentStatus === 'paid' ? vatModeOfWhole(party) : usualVatMode(resolveParty(party).name, true, [title]));

/** What the client owes. */
const owedFor = (event: ProposedEvent, party: string) =>
  applyVatMode(event.amount, event.hasVat ? 'inclusive' : vatModeFor(event, party));

/**
 * Without a price only the note is shown. The breakdown appears only where the total differs from
 * the sum that was said: 1,500,000 with 10% on top is shown as 1,500,000 + 150,000 = 1,650,000,
 * while a sum that includes its VAT stands alone.
 */
function moneyRows(event: ProposedEvent, party: string): CardRow[] {
  const note = event.note ? [{ text: `• 메모: ${event.note}` }] : [];
  if (!event.amount) return note;
  const { supply, vat, total } = owedFor(event, party);
  const received = receivedOf(event.receipt, total);
  // A part payment takes the place of the status label. With nothing received, or all of it, this
  // stays undefined and the label for the payment status is used.
  const paid = received && received < total ? `받은 돈 ${formatWon(received)}` : undefined;
  const sum = bold(`${formatWon(total)} (${paid ?? PAYMENT_LABELS[event.paymentStatus] ?? '없음'})`);
  const parts = total === event.amount ? '' : `공급가 ${formatWon(supply)} + 부가세 ${formatWon(vat)} = `;
  const cost = event.cost ? [{ text: ['• 원가: ', bold(formatWon(event.cost))] }] : [];
  return [{ text: [`• 금액: ${parts}`, sum] }, ...cost, ...note];
}

/** The job that a card proposes. */
export const eventIn = (card: Message | undefined): ProposedEvent | undefined =>
  buttonsOn(card).find((each) => each.action === 'commitEvent')?.args.event;

/** Another client may have its VAT on top. */
export const followTypedClient = (messageId: string): void =>
  changeMessage(messageId, (card) => {
    const event = eventIn(card);
    // An unpriced card has no sums to work out again. It is also the only kind that can carry the
    // 🔒 row, so replacing the rows below never loses that one.
    if (!event?.amount) return {};
    const rows = moneyRows(event, card.values['party'] ?? '');
    return { blocks: card.blocks.map((block) => (block.kind === 'fields' ? { ...block, rows } : block)) };
  });

/** What may be meant instead of a new job. A yes wouldn't say which of the two. */
interface Doubt {
  /**
   * Stands on the card in place of the usual question.
   */
  text: RichText;
  /**
   * Left out where there is nothing to open; the card then simply has one button fewer.
   */
  button?: MessageButton;
}

/**
 * The caller brings the question and the button, because deleting and pricing ask different things
 * about the same kind of job.
 */
export const standsAlready = (job: CalendarEvent, question: string, button: MessageButton): Doubt => ({
  text: [
    '📅 ',
    bold(`${job.start_date.slice(5)} ${toldEvent(job).title}`),
    ` 일정이 이미 있습니다. ${question}`,
  ],
  button,
});

/**
 * The checks run in order and the first that fits wins: a bill for open jobs, a contract, a job in
 * the calendar, an earlier bill. Undefined means no doubt, and the card asks plainly.
 */
function doubtAbout(
  event: ProposedEvent,
  client: string,
  { mayPrice, priceBefore }: IntentOf<'create_event'>['params'],
): Doubt | undefined {
  const { title, date, amount } = event;
  const billed = title.includes('청구') ? [owedFor(event, client).total] : undefined;
  if (amount > 0 && billsOpenJobs(withoutClient(title, client), client, billed))
    return {
      text: ['📒 ', bold(client), tellAllOwed(client)],
    };
  // This has to stand before the check for an amount, as it may apply to a job without a price
  // too.
  const contract = noteOnContract(client, title, amount);
  if (contract) return { text: contract };
  if (!amount) return undefined;
  // A former price points to the entry that was billed at it. If that entry is a job, it is the
  // one meant; if it is a money document or missing, a job still to be priced is searched for.
  const lowered = client && priceBefore ? billedAt(client, priceBefore)?.rawEvent : undefined;
  // Kept as a function so that the search through the calendar runs only when the billed entry
  // gave no job.
  const unpriced = () => (client && mayPrice ? findJobToPrice(title, client, mayPrice, date) : undefined);
  const job = lowered && !isMoneyDocument(lowered) ? lowered : unpriced();
  if (job)
    return standsAlready(
      job,
      `그 일의 금액이면 그 일정을 열어 ${job.client_name ? '' : '거래처와 함께 '}적어 주시고, 다른 일이면 새로 등록해 주세요.`,
      button('✏️ 그 일정 열기', 'openEvent', { id: job.id }, 'confirm'),
    );
  // What was sold without a job stands in the ledger alone.
  return priceBefore && claimOn(client).total
    ? {
        text: '📒 이미 청구한 일을 깎아 주신 것이면 거래처 원장에서 그 거래를 열어 금액을 바꿔 주시고, 다른 일이면 새로 등록해 주세요.',
        ...(lowered && { button: button('✏️ 그 거래 열기', 'openVoucher', { id: lowered.id }, 'confirm') }),
      }
    : undefined;
}

export function proposeEvent({ params, reply }: IntentOf<'create_event'>, other?: Doubt): string {
  const { vendorName: party = '', startTime, endTime } = params;
  const said = params.amount ?? 0;
  // Without the right to finances the sum is dropped while said keeps it. That difference, for
  // example 1,500,000 against 0, sets the payment status to none and adds the 🔒 row to the card.
  const amount = canAccessFinanceForAi() ? said : 0;
  // "간판 150만원 원가 60만원"
  const cost = amount > 0 ? sumOfOwnCosts(params.title ?? '') : 0;
  // A job without a spoken time is marked as all day but still gets 09:00, so there is a start to
  // save. Optional fields are left out entirely when they are empty.
  const event: ProposedEvent = {
    date: isDay(params.date) ? params.date : today(),
    time: isTime(startTime) ? startTime : '09:00',
    ...(isTime(endTime) && { endTime }),
    isAllDay: !isTime(startTime),
    title: params.title || (party ? `${party} 일정` : '새 일정'),
    party,
    amount,
    ...(cost > 0 && { cost }),
    ...(params.hasVat && { hasVat: true }),
    ...(params.vatMode && { vatMode: params.vatMode }),
    ...(params.receipt && { receipt: params.receipt }),
    ...(params.note && { note: params.note }),
    ...(params.editedId && { editedId: params.editedId }),
    paymentStatus: said > amount ? 'none' : params.paymentStatus || (amount > 0 ? 'unpaid' : 'none'),
  };
  // A sum without a party would be owed by nobody.
  const client = party || (amount > 0 ? clientOfTitle(event.title, '').name : visitedClientIn(event.title));
  const { otherDate } = params;
  // A doubt handed in by the caller wins, and the checks here are then skipped.
  const doubt = other ?? doubtAbout(event, client, params);
  const { id } = say(
    'cal',
    [
      ...noteOnReplaced(false),
      paragraph(
        doubt?.text ?? [
          reply || '📅 아래 내용으로 캘린더 일정을 등록할까요?',
          toned('muted', ' (직접 수정 또는 '),
          bold('"응"'),
          toned('muted', ' 입력 시 즉시 등록)'),
        ],
      ),
      {
        kind: 'fields',
        fields: [
          { name: 'date', type: 'date', label: '날짜' },
          { name: 'time', type: 'time', label: event.isAllDay ? '시간 (비우면 종일)' : '시간' },
          { name: 'title', type: 'text', label: '제목' },
          { name: 'party', type: 'text', label: '거래처' },
        ],
        rows: [
          ...moneyRows(event, client),
          ...(said > amount ? [{ text: '🔒 금액은 대표/관리자 권한이 있어야 넣을 수 있어 뺐습니다.' }] : []),
        ],
      },
      buttons(
        doubt?.button ?? false,
        button(
          event.editedId ? '✅ 이대로 고치기' : doubt ? '➕ 새 일정으로 등록' : '✅ 달력에 바로 등록',
          'commitEvent',
          { event },
          doubt ? 'ghost' : 'confirm',
        ),
        otherDate !== undefined &&
          button(`📅 ${spokenDay(otherDate)}에 등록`, 'commitEvent', { event, otherDate }, 'ghost'),
        button('취소', 'cancelCard', {}, 'ghost'),
      ),
    ],
    {
      values: {
        date: event.date,
        time: event.isAllDay ? '' : event.time,
        title: event.title,
        party: client,
      },
    },
  );
  // With a doubt, null also ends the waiting of any earlier card; otherwise a yes typed now would
  // answer that older one.
  conversation.patch({ waiting: doubt ? null : { type: 'event', messageId: id } });
  rememberClient(client, event.amount);
  return `일정 등록 확인 대기: ${event.date} ${event.title}`;
}

/** The job's card once more. Where its title names prices too, only the user can mend them. */
export function proposeAgain(event: ProposedEvent, reply: string): boolean {
  const { time, isAllDay, party, amount, paymentStatus, ...same } = event;
  // A new amount beside a title that still names the old one would contradict it, so no card is
  // made and the caller learns of it by false.
  if (hasSum(event.title)) return false;
  // The 09:00 of an all-day job is a mere filler. Passed on as a spoken time, it would turn the
  // job into a timed one.
  const startTime = isAllDay ? '' : time;
  // Without a price it was neither paid nor open.
  const payment = paymentStatus === 'none' ? {} : { paymentStatus };
  // A status of none is left out, so that proposeEvent can set unpaid once there is a price.
  proposeEvent(intent('create_event', { ...same, ...payment, startTime, vendorName: party, amount }, reply));
  conversation.patch({ isAtCard: true });
  return true;
}

/** The card of a job in the calendar with its new price. False where only the job's form can change it. */
export function proposePrice(event: CalendarEvent, amount: number): boolean {
  const { total, status, vatMode, received } = moneyOfJob(event);
  // One new amount can't say how it would be spread over several rows.
  const hasRows = getLedgerData(event).items.length > 1;
  if (!canAccessFinanceForAi() || isMoneyDocument(event) || isRecurring(event) || hasRows) return false;
  if (status === 'expense') return false;
  const { id, start_date: date, start_time: time = '', end_time: endTime = '', title } = event;
  const job = {
    date,
    time,
    endTime,
    isAllDay: Boolean(event.all_day),
    title,
    party: event.client_name ?? '',
  };
  // A former paid isn't carried over, because it may not hold at the new price. What was received
  // goes along as a receipt instead, and the status is worked out from it on saving: 1,000,000
  // received against a new total of 1,200,000 is a part payment.
  const paymentStatus = status === 'offer' ? status : 'unpaid';
  const receipt = received ? { receipt: { sum: received } } : {};
  const former = total ? `${formatWon(total)}에서 ` : '';
  return proposeAgain(
    { ...job, ...receipt, amount, vatMode, paymentStatus, editedId: id },
    `✏️ 금액을 ${former}이렇게 고칠까요?`,
  );
}

/** Who pays next is the client of this job. Of a priced job without one, nobody is guessed. */
function rememberClient(client: string, amount: number): void {
  // A priced job without a client clears the remembered one, while an unpriced job without a
  // client leaves it as it was.
  if (client || amount > 0) rememberContext({ lastVendor: client });
}

/** True when the event is saved. */
export async function doCommitEv(
  { event, otherDate }: ButtonActions['commitEvent'],
  { id }: Message,
): Promise<boolean> {
  const { values = {} } = findMessage(id) ?? {};
  // From here on a typed yes no longer reaches this card. The early returns below save no job and
  // leave the buttons, so the user can press again.
  stopWaiting(id);
  if (!mayWriteInScope('shared')) return false;
  const typed = (name: string) => values[name]?.trim();
  // The button for the other day beats the date field. A typed value that isn't a day falls back
  // to the proposed one, and the time below works alike.
  const date = otherDate ?? (isDay(typed('date')) ? typed('date')! : event.date);
  const time = isTime(typed('time')) ? typed('time')! : event.time;
  const title = typed('title') || event.title;
  const { amount, paymentStatus } = event;
  // An emptied party field counts as no party, hence ?? here, whereas an emptied title falls back
  // to the proposed one. Undefined means that no party was settled, and nothing is saved.
  const named = await partyOfCard(typed('party') ?? event.party, event.party);
  if (named === undefined) return false;
  const party = resolveParty(named).name;
  // Worked out anew for the party as resolved, since a client typed on the card may have another
  // VAT mode.
  const { total } = owedFor(event, party);
  const client = party ? findDirectoryEntry(party) : undefined;
  const stored = event.editedId ? eventOfCard(event.editedId) : undefined;
  // Without this stop, a job deleted in the meantime would be entered again as a new one.
  if (event.editedId && !stored) return false;
  // What somebody has added to the job since it was entered stays, a payment above all.
  const edited = stored && asInBooks(stored);
  // True for a new job and for a stored one that gets its first price. Correcting 1,500,000 to
  // 1,800,000 is neither, so its category stays and the questions about the offer and the deposit
  // aren't put again.
  const isNewKind = !edited || (amount > 0 && !edited.amount);
  const isNewClient = !edited || edited.client_name !== party;
  // The order of the spreads decides what survives. What stands before the edited job is only a
  // default; what follows is set by the card. A proposed end holds only while the start is
  // unchanged: 10:00 to 12:00 moved to 14:00 gets a new end from endOf. Phone and location are
  // replaced only when the client changes, so details written into the job by hand stay.
  const job = newEvent({
    description: [event.note, '✨ AI 명령 비서로 등록됨'].filter(Boolean).join('\n'),
    email_alert_enabled: true,
    ...edited,
    title,
    // Only what the assistant itself has chosen gives way to a price.
    ...(isNewKind &&
      (!edited || edited.category === '업무') && {
        category: amount > 0 ? '시공' : '업무',
        color: amount > 0 ? '#10b981' : '#3b82f6',
      }),
    ...(edited ? datesFrom(edited, date) : { start_date: date }),
    start_time: time,
    end_time: event.endTime && time === event.time ? event.endTime : endOf(time),
    all_day: event.isAllDay && !isTime(typed('time')),
    client_name: party,
    ...(event.cost && { expense_amount: event.cost }),
    ...(isNewClient && { contact_phone: client?.phone ?? '', location: client?.location ?? '' }),
  });
  const receivedSince = paymentStatus === 'paid' ? 0 : toWon(edited?.paid_amount);
  // The larger of the two and not their sum, because a card for a new price already carries the
  // stored payment as its receipt. A receipt of 300,000 against 500,000 stored gives 500,000.
  const received = Math.max(receivedOf(event.receipt, total), receivedSince);
  // Any money received decides the status by comparison with the total; the card's own status
  // counts only when there is none.
  const status = received ? statusOfPayment(received, total) : paymentStatus;
  const money = { total, received, status, vatMode: vatModeFor(event, party) };
  // A stored job changed on a card without a price keeps its money. Going through withJobMoney
  // here would write a total of zero over it.
  const booked = edited && !amount ? job : withJobMoney(job, money);
  // A price that the card didn't show isn't read from the title now.
  const sold = amount > 0 ? withProofOfTitle(applyAutoSalesLedgerAndStrictUnpaid(booked)) : booked;
  // Only priced rows can be offered.
  const priced = status === 'offer' ? withJobMoney(sold, { status }) : sold;
  // All the questions come before the commit, so a no to any of them leaves the job unsaved.
  const ask = isNewKind && amount > 0 ? offerQuestion({ party, text: title, amount: total }) : undefined;
  if (ask && !(await ask())) return false;
  // Neither an offer nor a job with money received is asked about a deposit.
  const isOwed = isNewKind && status !== 'offer' && !received;
  const askAboutDeposit = isOwed ? visitDepositQuestion(party, total, edited?.id) : undefined;
  if (askAboutDeposit && !(await askAboutDeposit())) return false;
  if (edited && !(await mayChangeMonths([{ before: edited, after: priced }]))) return false;
  // The job and the record for a party not yet known go into one commit and share its outcome.
  const rows = {
    cal_events: saveWithSettlement(priced),
    cal_clients: recordsForNewParty(priced.client_name ?? '', true),
  };
  // Everything but failed counts as saved. An outcome that is still waiting is told in the toast
  // further down.
  const outcome = await commitRows(rows, { audit: title, append: !edited });
  if (outcome === 'failed') {
    closeButtons(id, `⚠️ ${NOT_SAVED_YET}`);
    showToast(`일정 등록 오류: ${NOT_SAVED_YET}`, 'error');
    return false;
  }
  // This follows the commit, so nobody is reminded because of a change that wasn't saved.
  remindOfIssuedPapers(edited, priced);
  await keepAnsweredNames(party);
  const { isAllDay } = event;
  // Holds what was really entered, with the typed values laid over the proposal, so that later
  // sentences don't start from the outdated card.
  const entered = { ...event, date, time, isAllDay: isAllDay && !isTime(typed('time')), title, party };
  keepEntered({ id: job.id, job: entered });
  conversation.patch({ changedEvent: job.id });
  rememberClient(priced.client_name ?? '', amount);
  jumpToDate(date);
  // Where the offer question was put, the note on a repeated bill is left out.
  const repeated = ask ? '' : noteOnRepeatedBill(priced);
  closeButtons(id, (edited ? '✅ 고쳤습니다!' : '✅ 캘린더에 등록 완료!') + repeated);
  const notes = noteOnWaiting(outcome) + repeated;
  showToast(`📅 [${date}] ${title} 일정이 ${edited ? '수정' : '등록'}되었습니다!${notes}`, 'success');
  return true;
}
