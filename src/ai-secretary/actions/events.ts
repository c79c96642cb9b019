/** Makes, changes and deletes what stands in the calendar. */

import { usualVatMode } from '../../books/documents/carry-over';
import { withBillInStep } from '../../books/documents/giro-bill';
import { withJobMoney } from '../../books/jobs';
import { recordsForNewParty } from '../../books/party/clients';
import { findDirectoryEntry, isOnlySupplier } from '../../books/party/directory';
import { resolveParty } from '../../books/party/vendors';
import { editedTexts, readable } from '../../books/readable';
import { datesFrom, isRecurring } from '../../books/recurrence';
import { applyVatMode, toWon } from '../../books/rules/amounts';
import { isLedgerDocument } from '../../books/rules/classify';
import { remindOfIssuedPapers } from '../../books/rules/issued-papers';
import { claimOn } from '../../books/rules/ledger/ledgers';
import { billedAt, noteOnBilledOffer, noteOnRepeatedBill } from '../../books/rules/repeats';
import { asInBooks, saveWithSettlement } from '../../books/rules/settlement/booking';
import { statusOfPayment } from '../../books/rules/settlement/payment';
import { billsOpenJobs } from '../../books/titles/open-job';
import { withProofOfTitle } from '../../books/titles/payment-method';
import { receivedOf } from '../../books/titles/smart-title';
import { clientOfTitle, visitedClientIn, withoutClient } from '../../books/titles/title-client';
import { canEditEvent, mayWriteInScope } from '../../books/visibility';
import { deleteEvent, restoreEvent } from '../../calendar/actions/delete-event';
import { monthQuestion, withMoneyInPlace } from '../../calendar/actions/month-question';
import { mayDelete } from '../../calendar/actions/quick-actions';
import { offerQuestion } from '../../calendar/actions/stage-question';
import { applyAutoSalesLedgerAndStrictUnpaid } from '../../calendar/automatics/auto-sale';
import { eventsFallingOn } from '../../calendar/date-index';
import { mayLeaveForm, openEventModal } from '../../calendar/event-modal/open';
import { showDay, showMonthOf } from '../../calendar/views';
import { newEvent } from '../../core/data/new-event';
import { changeRows, commitRows, findRow } from '../../core/data/rows';
import { noteOnWaiting } from '../../core/outcome';
import { sameValue } from '../../core/sync/merge/values';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { addDays, daysBetween, today } from '../../core/values/dates';
import { withToParticle } from '../../core/values/hangul';
import { formatWon } from '../../core/values/money';
import { inBrackets } from '../../core/values/text';
import { hasSum } from '../../korean/money/amounts';
import { isPhoneLayout } from '../../ui';
import {
  changeMessage,
  closeButtons,
  conversation,
  findMessage,
  noteOnReplaced,
  rememberContext,
  say,
} from '../conversation';
import { type IntentOf, intent } from '../intent';
import { weekdayOf } from '../language/ranges';
import { isDay } from '../language/values';
import { NOT_SAVED_YET } from '../money/booking';
import { keepAnsweredNames } from '../money/parties';
import { canAccessFinanceForAi } from '../money/rights';
import { bold, buttons, card, paragraph, toned } from '../parts';
import { isMoneyDocument, toldEvent } from '../schedule';
import type {
  CardRow,
  ChangedEvent,
  EventChange,
  EventOrder,
  Message,
  MessageButton,
  ProposedEvent,
} from '../types';
import { partyOfCard } from '../whose-order';
import { findCalendarEventsForAiAction, findJobToPrice } from './find-events';
import { explainLedger, noteOnContract } from './ledger/hints';

/** Shows the day of a job that was entered or moved. */
export function jumpToDate(date: string): void {
  // A phone shows no list of the selected day: the next job would be entered there unseen.
  if (isPhoneLayout()) showMonthOf(date);
  else showDay(date);
}

/**
 * Accepts two-digit hours from 00 to 23: "09:00" passes, "9:00" and "24:00" don't. A missing text
 * is tested as an empty one and fails.
 */
const isTime = (text: string | undefined): text is string => /^(?:[01]\d|2[0-3]):[0-5]\d$/.test(text ?? '');

/** An hour later, on the same day. */
export function endOf(time: string): string {
  // The hour stops at 23 and the minutes stay: 14:30 gives 15:30, while 23:30 gives 23:30 again
  // rather than a time on the next day.
  const [hour = '09', minute = '00'] = time.split(':');
  return `${String(Math.min(23, Number(hour) + 1)).padStart(2, '0')}:${minute}`;
}

const timeOf = ({ all_day, start_time }: CalendarEvent) => (all_day || !start_time ? '종일' : start_time);

// ---- new events

const PAYMENT_LABELS: Record<string, string> = { paid: '완납', unpaid: '미수' };

/** VAT that nobody has named goes on top as in the job's form. What was paid is the whole. */
const vatModeFor = ({ vatMode, paymentStatus, title }: ProposedEvent, party: string) =>
  vatMode ?? (paymentStatus === 'paid' ? 'inclusive' : usualVatMode(resolveParty(party).name, true, [title]));

/** What the client owes. */
const owedFor = (event: ProposedEvent, party: string) =>
  applyVatMode(event.amount, event.hasVat ? 'inclusive' : vatModeFor(event, party));

/**
 * The row spells out supply and VAT just when VAT changes the sum. If 1,000,000 becomes 1,100,000,
 * both parts stand before the total; if the total equals the amount, the total stands alone.
 * Without an amount there is no row.
 */
function moneyRows(event: ProposedEvent, party: string): CardRow[] {
  if (!event.amount) return [];
  const { supply, vat, total } = owedFor(event, party);
  // A part payment replaces the status word: 300,000 received of 1,100,000 is shown as money
  // received. A full receipt, or none, falls back on the label of the payment status.
  const received = receivedOf(event.receipt, total);
  const paid = received && received < total ? `받은 돈 ${formatWon(received)}` : undefined;
  const sum = bold(`${formatWon(total)} (${paid ?? PAYMENT_LABELS[event.paymentStatus] ?? '없음'})`);
  const parts = total === event.amount ? '' : `공급가 ${formatWon(supply)} + 부가세 ${formatWon(vat)} = `;
  return [{ text: [`• 금액: ${parts}`, sum] }];
}

/** Another client may have its VAT on top. */
export const followTypedClient = (messageId: string): void =>
  changeMessage(messageId, ({ blocks, values }) => {
    // The proposed event lives in the arguments of the card's commit button, so it is looked up
    // there. A card without that button or without an amount is left as it is.
    const buttons = blocks.flatMap((block) => (block.kind === 'buttons' ? block.buttons : []));
    const commit = buttons.find((button) => button.action === 'commitEvent');
    if (!commit?.args.event.amount) return {};
    // Works the money out anew for the typed party and replaces the rows of the fields block. The
    // row about a withheld sum can't be lost by this, since it appears just where the amount was
    // set to 0, and such cards have returned above.
    const rows = moneyRows(commit.args.event, values?.['party'] ?? '');
    return { blocks: blocks.map((block) => (block.kind === 'fields' ? { ...block, rows } : block)) };
  });

export function proposeEvent({ params, reply }: IntentOf<'create_event'>): string {
  const { vendorName: party = '', startTime, endTime } = params;
  // Both numbers are needed: said is the sum the user named, amount the one that may be used.
  // Without finance rights amount is 0, and the difference sets the payment status to none and
  // adds the row with the lock.
  const said = params.amount ?? 0;
  const amount = canAccessFinanceForAi() ? said : 0;
  // Invalid input falls back instead of failing: a bad date becomes today, and a bad or missing
  // start time becomes 09:00 on an all-day event. A priced job with no status named counts as
  // unpaid.
  const event: ProposedEvent = {
    date: isDay(params.date) ? params.date : today(),
    time: isTime(startTime) ? startTime : '09:00',
    ...(isTime(endTime) && { endTime }),
    isAllDay: !isTime(startTime),
    title: params.title || (party ? `${party} 일정` : '새 일정'),
    party,
    amount,
    ...(params.hasVat && { hasVat: true }),
    ...(params.vatMode && { vatMode: params.vatMode }),
    ...(params.receipt && { receipt: params.receipt }),
    ...(params.editedId && { editedId: params.editedId }),
    paymentStatus: said > amount ? 'none' : params.paymentStatus || (amount > 0 ? 'unpaid' : 'none'),
  };
  // A sum without a party would be owed by nobody.
  const client = party || (amount > 0 ? clientOfTitle(event.title, '').name : visitedClientIn(event.title));
  // Two signs that the sum may belong to something already entered: priceBefore is an earlier
  // price to look up among what was billed, and mayPrice leads to a search for a job that could
  // take this price.
  const { mayPrice, priceBefore } = params;
  const lowered = client && amount && priceBefore ? billedAt(client, priceBefore)?.rawEvent : undefined;
  // A billed entry found by its earlier price comes first, unless it is a money document, which
  // isn't offered for opening here. Otherwise a job that could take the price is searched for.
  const standing =
    (lowered && !isMoneyDocument(lowered) ? lowered : undefined) ??
    (client && amount && mayPrice ? findJobToPrice(event.title, client, mayPrice, event.date) : undefined);
  // What was sold without a job stands in the ledger alone.
  const mayBeLowered = Boolean(priceBefore && amount && claimOn(client).total);
  // Tests whether the sum bills jobs that already stand in the books one by one. Entering it as a
  // further job would then claim the same money twice, so the card says what is owed in all.
  const isBilled = amount > 0 && billsOpenJobs(withoutClient(event.title, client), client, [amount]);
  const contract = noteOnContract(client, event.title, amount);
  // Any one of the four signs is enough for doubt. The button for a new event then loses its
  // emphasis and a typed yes isn't accepted. The card shows one text, in the order billed,
  // contract, standing, lowered.
  const isDoubt = standing !== undefined || mayBeLowered || isBilled || contract !== '';
  // Nothing is saved here. The fields start from the values given at the end, and the commit
  // button carries the event as proposed; doCommitEv later puts the two together.
  const { id } = say(
    'cal',
    [
      ...noteOnReplaced(false),
      isBilled
        ? paragraph([
            '📒 ',
            bold(client),
            `의 일은 하나씩 장부에 있고, 받을 돈은 모두 ${formatWon(claimOn(client).total)}입니다. 그 합계를 청구하시는 것이면 등록하지 않아도 됩니다. 다른 일이면 새로 등록해 주세요.`,
          ])
        : contract
          ? paragraph(contract)
          : standing
            ? paragraph([
                '📅 ',
                bold(`${standing.start_date.slice(5)} ${toldEvent(standing).title}`),
                ` 일정이 이미 있습니다. 그 일의 금액이면 그 일정을 열어 ${standing.client_name ? '' : '거래처와 함께 '}적어 주시고, 다른 일이면 새로 등록해 주세요.`,
              ])
            : mayBeLowered
              ? paragraph(
                  '📒 이미 청구한 일을 깎아 주신 것이면 거래처 원장에서 그 거래를 열어 금액을 바꿔 주시고, 다른 일이면 새로 등록해 주세요.',
                )
              : paragraph([
                  reply || '📅 아래 내용으로 캘린더 일정을 등록할까요?',
                  toned('muted', ' (직접 수정 또는 '),
                  bold('"응"'),
                  toned('muted', ' 입력 시 즉시 등록)'),
                ]),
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
        standing !== undefined && {
          label: '✏️ 그 일정 열기',
          look: 'confirm',
          action: 'openEvent',
          args: { id: standing.id },
        },
        {
          label: event.editedId
            ? '✅ 이대로 고치기'
            : isDoubt
              ? '➕ 새 일정으로 등록'
              : '✅ 달력에 바로 등록',
          look: isDoubt ? 'ghost' : 'confirm',
          action: 'commitEvent',
          args: { event },
        },
        { label: '취소', look: 'ghost', action: 'cancelCard', args: {} },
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
  // A yes wouldn't say which of the two.
  conversation.patch({ waiting: isDoubt ? null : { type: 'event', messageId: id } });
  rememberClient(client, event.amount);
  return `일정 등록 확인 대기: ${event.date} ${event.title}`;
}

/** The job's card once more. Where its title names prices too, only the user can mend them. */
export function proposeAgain(event: ProposedEvent, reply: string): boolean {
  // Takes out what the intent names or reads differently: time goes back as startTime and party as
  // vendorName. The rest, such as date, title, VAT, receipt and editedId, passes through
  // unchanged.
  const { time, isAllDay, party, amount, paymentStatus, ...same } = event;
  // False tells the caller that no new card was posted.
  if (hasSum(event.title)) return false;
  // The 09:00 of an all-day event is just a stand-by value. Passed on, it would be a valid time
  // and turn the job into a timed one; the empty text makes it all-day again.
  const startTime = isAllDay ? '' : time;
  // Without a price it was neither paid nor open.
  const payment = paymentStatus === 'none' ? {} : { paymentStatus };
  proposeEvent(intent('create_event', { ...same, ...payment, startTime, vendorName: party, amount }, reply));
  conversation.patch({ isAtCard: true });
  return true;
}

/** Who pays next is the client of this job. Of a priced job without one, nobody is guessed. */
function rememberClient(client: string, amount: number): void {
  // A priced job without a client clears the remembered party, so that a later payment isn't put
  // down to the one before. An unpriced job without a client leaves the memory alone.
  if (client || amount > 0) rememberContext({ lastVendor: client });
}

/** The card no longer answers to a typed yes. An older one never did. */
export function stopWaiting(messageId: string): void {
  // The id is compared so that a press on an older card doesn't end the waiting of a newer one.
  if (conversation.get().waiting?.messageId === messageId) conversation.patch({ waiting: null });
}

/** True when the event is saved. */
export async function doCommitEv({ event }: { event: ProposedEvent }, { id }: Message): Promise<boolean> {
  // What the user typed is in the message, not in the button's arguments, so the message is read
  // afresh at the press.
  const { values = {} } = findMessage(id) ?? {};
  // Comes before the first await. Otherwise a yes typed while a question is open could commit the
  // same card a second time.
  stopWaiting(id);
  if (!mayWriteInScope('shared')) return false;
  const typed = (name: string) => values[name]?.trim();
  // A typed date or time counts just when it is valid; an emptied or broken one falls back on the
  // proposal. An emptied title does the same.
  const date = isDay(typed('date')) ? typed('date')! : event.date;
  const time = isTime(typed('time')) ? typed('time')! : event.time;
  const title = typed('title') || event.title;
  const { amount, paymentStatus } = event;
  // Here ?? is used on purpose: an emptied party field means no party, while a missing field means
  // the proposed one. Undefined from partyOfCard ends the commit, whereas an empty name is a valid
  // answer.
  const named = await partyOfCard(typed('party') ?? event.party, event.party);
  if (named === undefined) return false;
  const party = resolveParty(named).name;
  const { total } = owedFor(event, party);
  const client = party ? findDirectoryEntry(party) : undefined;
  // With an editedId the card corrects a job that was already entered. If that job has been
  // deleted since, the commit ends with a toast instead of making a new one.
  const stored = event.editedId ? eventOfCard(event.editedId) : undefined;
  if (event.editedId && !stored) return false;
  // What somebody has added to the job since it was entered stays, a payment above all.
  const edited = stored && asInBooks(stored);
  // True for a new job and for one that gets its first price. In other cases the category and
  // colour stay as they are, since somebody may have chosen them.
  const isNewKind = !edited || (amount > 0 && !edited.amount);
  // Phone and place are taken from the directory for a new job or another client. With the same
  // client, what was entered by hand in the job survives.
  const isNewClient = !edited || edited.client_name !== party;
  // The order of the spreads decides: the stored job overrides the default description, and the
  // values from the card override the stored job. The proposed end time holds as long as the start
  // is unchanged; after another start it is an hour later.
  const job = newEvent({
    description: '✨ AI 명령 비서로 등록됨',
    ...edited,
    title,
    ...(isNewKind && {
      category: amount > 0 ? '시공' : '업무',
      color: amount > 0 ? '#10b981' : '#3b82f6',
    }),
    ...(edited ? datesFrom(edited, date) : { start_date: date }),
    start_time: time,
    end_time: event.endTime && time === event.time ? event.endTime : endOf(time),
    all_day: event.isAllDay && !isTime(typed('time')),
    client_name: party,
    ...(isNewClient && { contact_phone: client?.phone ?? '', location: client?.location ?? '' }),
    email_alert_enabled: true,
  });
  // Money already recorded on the job counts unless the card says paid. For a paid job it is set
  // to 0, since an earlier part payment would otherwise decide the status below and make the job
  // look partly open.
  const receivedSince = paymentStatus === 'paid' ? 0 : toWon(edited?.paid_amount);
  // The larger of the two and not their sum, because both may tell of the same money: 500,000 on
  // the card and 300,000 in the job give 500,000.
  const received = Math.max(receivedOf(event.receipt, total), receivedSince);
  const status = received ? statusOfPayment(received, total) : paymentStatus;
  const money = { total, received, status, vatMode: vatModeFor(event, party) };
  // Correcting a job without a price on the card leaves its money untouched. Running it through
  // withJobMoney with a total of 0 would replace what is recorded there.
  const booked = edited && !amount ? job : withJobMoney(job, money);
  // A price that the card didn't show isn't read from the title now.
  const priced = amount > 0 ? withProofOfTitle(applyAutoSalesLedgerAndStrictUnpaid(booked)) : booked;
  // Asked for a new priced job, or one priced for the first time. There may be no question at all;
  // if there is one and the user declines, nothing has been saved yet.
  const ask = isNewKind && amount > 0 ? offerQuestion({ party, text: title, amount: total }) : undefined;
  if (ask && !(await ask())) return false;
  // For a corrected job the state before and after are compared, and the user may have to agree.
  // This too comes before the commit, so a refusal leaves the books as they were.
  const askAboutMonth = edited && monthQuestion([{ before: edited, after: priced }]);
  if (askAboutMonth && !(await askAboutMonth())) return false;
  // The job with its settlement and the record of a new party go into one commit, so they share
  // one outcome.
  const rows = {
    cal_events: saveWithSettlement(priced),
    cal_clients: recordsForNewParty(priced.client_name ?? '', true),
  };
  const outcome = await commitRows(rows, { append: !edited });
  // Just this outcome ends here. Any other one goes on as entered, with noteOnWaiting adding what
  // the user should know about it.
  if (outcome === 'failed') {
    closeButtons(id, `⚠️ ${NOT_SAVED_YET}`);
    showToast(`일정 등록 오류: ${NOT_SAVED_YET}`, 'error');
    return false;
  }
  await keepAnsweredNames(party);
  const { isAllDay } = event;
  // The proposal with the typed values laid over it. It is kept in the conversation together with
  // the job's id, so a later correction starts from what was saved and not from the first draft.
  const enteredJob = { ...event, date, time, isAllDay: isAllDay && !isTime(typed('time')), title, party };
  conversation.patch({ changedEvent: job.id, enteredJob });
  rememberClient(priced.client_name ?? '', amount);
  jumpToDate(date);
  // Left out when the offer question was asked, so the user isn't told about a repeat on top of
  // it.
  const repeated = ask ? '' : noteOnRepeatedBill(priced);
  closeButtons(id, (edited ? '✅ 고쳤습니다!' : '✅ 캘린더에 등록 완료!') + repeated);
  const notes = noteOnWaiting(outcome) + repeated;
  showToast(`📅 [${date}] ${title} 일정이 등록되었습니다!${notes}`, 'success');
  return true;
}

/**
 * The conversation holds one waiting entry, so this takes the place of an earlier card's.
 */
const waitForYes = (messageId: string) => conversation.patch({ waiting: { type: 'change', messageId } });

export function cancelCard(_args: object, { id }: Message): void {
  stopWaiting(id);
  closeButtons(id, '취소되었습니다.');
}

// ---- changes

const LONG_AGO_DAYS = 31;

/**
 * Reads the fixed places of HH:MM: 14:30 gives 870. An empty text gives 0, so callers have to test
 * the time themselves.
 */
const minutesOf = (time: string) => Number(time.slice(0, 2)) * 60 + Number(time.slice(3, 5));
/**
 * The way back, for 0 to 1439: 870 gives 14:30. Callers keep to that range.
 */
const timeText = (minutes: number) =>
  [Math.floor(minutes / 60), minutes % 60].map((number) => String(number).padStart(2, '0')).join(':');

/** As long as before, on the same day. */
function endAfterMove({ start_time, end_time, all_day }: CalendarEvent, time: string): string {
  // Without a usable length, as for an all-day event, a missing time or an end that isn't after
  // the start, the event gets one hour.
  if (all_day || !isTime(start_time) || !isTime(end_time) || end_time <= start_time) return endOf(time);
  // Adds the old length to the new start. 09:00 to 11:30 moved to 14:00 is 840 + 690 - 540 = 990,
  // so it ends at 16:30. Moved to 23:00 it would reach 1530, past the 1440 of a day, and ends at
  // 23:59.
  const end = minutesOf(time) + minutesOf(end_time) - minutesOf(start_time);
  return end < 24 * 60 ? timeText(end) : '23:59';
}

/** Nothing for an event without a time, and none past midnight. */
function shifted({ all_day, start_time }: CalendarEvent, minutes: number): string | undefined {
  // Worked out before the start is tested; a missing start counts as 0 here, but the next line
  // discards that result. 09:30 moved back by 600 minutes gives -30 and so no time.
  const time = minutesOf(start_time ?? '') + minutes;
  if (all_day || !isTime(start_time) || time < 0 || time >= 24 * 60) return undefined;
  return timeText(time);
}

/** What the fields of a change hold now. */
export const fieldsOf = (event: CalendarEvent, change: EventChange): EventChange => ({
  ...Object.fromEntries(Object.keys(change).map((field) => [field, event[field as keyof EventChange]])),
  // Left out, it would stay as it is on the other devices.
  ...(change.is_done !== undefined && { is_done: Boolean(event.is_done) }),
});

/** Without anything told, the order names nothing that the assistant can change. */
export function changeOf(event: CalendarEvent, order: EventOrder): { change: EventChange; told: string[] } {
  const { mode, isDone, moveDays, moveMinutes } = order;
  // A shift that can't be done gives no new time and doesn't fall back on a named one. If the
  // order holds nothing else, told stays empty.
  const newTime = moveMinutes ? shifted(event, moveMinutes) : order.newTime;
  // Counted from the event's own first day, so one order applied to several events moves each by
  // the same number of days.
  const newDate = moveDays ? addDays(event.start_date, moveDays) : order.newDate;
  const newTitle = order.newTitle?.trim();
  const told: string[] = [];
  // told and change grow together: wherever a field is set, a text is added. That is why callers
  // may take an empty told to mean that there is nothing to save.
  const change: EventChange = {};
  if (mode === 'complete') {
    // A missing isDone means done; just an explicit false takes the mark away.
    change.is_done = isDone !== false;
    told.push(change.is_done ? '✅ 완료 처리' : '↩️ 미완료로 변경');
  }
  if (isDay(newDate) && newDate !== event.start_date) {
    // Keeps the number of days: an event from the 3rd to the 5th moved to the 10th ends on the
    // 12th. An end before the start counts as a length of 0.
    const length = event.end_date ? Math.max(0, daysBetween(event.start_date, event.end_date)) : 0;
    Object.assign(change, { start_date: newDate, end_date: addDays(newDate, length) });
    told.push(`📅 날짜: ${event.start_date} → ${newDate}`);
  }
  if (isTime(newTime)) {
    // A named time also takes an event out of the all-day ones, since it would otherwise have a
    // time that isn't shown.
    Object.assign(change, { start_time: newTime, end_time: endAfterMove(event, newTime), all_day: false });
    told.push(`⏰ 시각: ${newTime}`);
  }
  if (newTitle) {
    // The user gave the title in the form that is read on screen. It is set among the readable
    // texts, and editedTexts yields the title to store, while told repeats the user's own words.
    change.title = editedTexts(event, { ...readable(event), title: newTitle }).title;
    told.push(`✏️ 제목: ${newTitle}`);
  }
  return { change, told };
}

/** A bill's due date follows its day. */
const save = (event: CalendarEvent, change: EventChange) =>
  changeRows('cal_events', event.id, withBillInStep({ ...event, ...change }, event));

/** A card's event may be gone by the time its button is pressed: another device has deleted it. */
function eventOfCard(id: string): CalendarEvent | undefined {
  const event = findRow('cal_events', id);
  if (event && !event.is_deleted) return event;
  showToast('그사이 삭제된 일정입니다.', 'warn');
  return undefined;
}

async function applyUpdateToEv({
  id,
  order,
}: {
  id: string;
  order: EventOrder;
}): Promise<string | undefined> {
  // Read again at this moment, because the order may come from a button on a card shown long ago.
  const event = eventOfCard(id);
  if (!event) return undefined;
  if (!canEditEvent(event)) {
    showToast('이 일정을 수정할 권한이 없습니다.', 'error');
    return undefined;
  }
  const { change: planned, told } = changeOf(event, order);
  // Nothing in the order could be turned into a change. The user is sent to the form and told
  // twice that nothing has changed, so that a form on screen isn't taken for a finished order.
  if (!told.length) {
    say('cal', [
      paragraph([
        bold(toldEvent(event).title),
        order.mode === 'amount'
          ? '의 금액은 일정 창에서 직접 바꾸실 수 있어요. 창을 열어드립니다. 아직 바뀐 것은 없습니다.'
          : '에서 무엇을 바꿀지 알아듣지 못했습니다. 일정 창을 열어드립니다. 아직 바뀐 것은 없습니다.',
      ]),
      buttons({ label: '✏️ 상세 열기', action: 'openEvent', args: { id } }),
    ]);
    // Another form may be open with unsaved input. If the user stays there, the button in the
    // message still leads to this event.
    if (await mayLeaveForm()) {
      openEventModal(id);
      // On a phone the form covers the answer.
      showToast('아직 바뀐 것은 없습니다. 이 창에서 고친 뒤 [일정 저장]을 눌러 주세요.', 'info');
    }
    return '일정 창에서 직접 수정하도록 안내';
  }
  // Stops before anything is saved, as one row stands for all occurrences. A new title alone goes
  // on.
  if (isRecurring(event) && (planned.start_date || planned.start_time || planned.is_done)) {
    say('cal', [
      paragraph([
        bold(toldEvent(event).title),
        '은(는) 반복 일정이라 날짜·시각·완료 표시를 바꾸면 모든 회차가 함께 바뀝니다. 일정 창에서 직접 정해 주세요.',
      ]),
      buttons({ label: '✏️ 상세 열기', action: 'openEvent', args: { id } }),
    ]);
    return '반복 일정은 바꾸지 않음';
  }
  // The plan may be altered here to keep the money where it belongs, or declined altogether. From
  // here on the agreed change counts and no longer the planned one.
  const [agreed] = (await withMoneyInPlace([{ event, change: planned }])) ?? [];
  if (!agreed) {
    say('idle', '아무것도 바꾸지 않았습니다.');
    return undefined;
  }
  const { change } = agreed;
  // The planned start is gone from the agreed change: the event keeps its first day and grows at
  // the end instead.
  const isExtended = planned.start_date && !change.start_date;
  // Taken before saving and limited to the fields that change. The undo button carries it,
  // together with the change itself.
  const before = fieldsOf(event, change);
  if ((await save(event, change)) === 'failed') {
    say('think', `⚠️ ${NOT_SAVED_YET}`);
    return undefined;
  }
  remindOfIssuedPapers(event, { ...event, ...change });
  const changed = toldEvent({ ...event, ...change });
  conversation.patch({ changedEvent: id });
  // An extended event is shown at its new last day, because its first day is the one the user
  // already knew.
  jumpToDate(isExtended ? changed.end_date! : changed.start_date);
  // Its first day stays, and the money there.
  const done = isExtended
    ? [`📅 ${changed.end_date}까지 기간 연장`, ...told.filter((text) => !text.startsWith('📅'))]
    : told;
  say('wink', [
    paragraph([bold('✅ 일정을 수정했습니다!'), noteOnBilledOffer(event, { ...event, ...change })]),
    card(
      ['• 일정: ', bold(changed.title), ` (${changed.start_date} ${timeOf(changed)})`],
      ['• 변경: ', bold(done.join(' · ') || '수정 완료')],
    ),
    buttons(
      {
        label: '↩️ 원래대로 되돌리기',
        look: 'ghost',
        action: 'undoUpdate',
        args: { id, before, after: change },
      },
      { label: '✏️ 상세 열기', action: 'openEvent', args: { id } },
    ),
  ]);
  showToast(`✅ ${inBrackets(changed.title)} 일정 수정 완료!`, 'success');
  return `일정 수정 완료: ${changed.title} (${done.join(', ')})`;
}

/** From a card that proposed it. */
export async function updateChosen(args: { id: string; order: EventOrder }, { id }: Message): Promise<void> {
  stopWaiting(id);
  // The card closes when a text comes back, which includes being sent to the form. After a refusal
  // or a failed save its buttons stay, so the press can be repeated.
  if (await applyUpdateToEv(args)) closeButtons(id, '✅ 확인했습니다.');
}

/** Whether nobody has changed the same again since then. */
export const isAsChanged = (event: CalendarEvent, { after }: ChangedEvent) =>
  sameValue(fieldsOf(event, after), after);

export async function undoUpdate(changed: ChangedEvent, message: Message): Promise<void> {
  const event = eventOfCard(changed.id);
  if (!event || !canEditEvent(event)) return;
  // If one of the changed fields has another value by now, somebody has worked on the event since.
  // Putting the old values back would wipe that out, so the card is closed instead.
  if (!isAsChanged(event, changed)) {
    closeButtons(message.id, '그 뒤에 다시 바뀐 일정이라 그대로 두었습니다.');
    return;
  }
  // Lays the old values over the event as it is now, so later changes to other fields stay.
  if ((await save(event, changed.before)) === 'failed') return;
  closeButtons(message.id, '↩️ 원래 상태로 되돌렸습니다.');
  showToast(`↩️ ${inBrackets(toldEvent(event).title)} 일정 수정을 되돌렸습니다.`, 'info');
}

/** One row for each event that may be meant. */
function askWhich(
  heading: string,
  events: readonly CalendarEvent[],
  button: (id: string) => MessageButton,
): void {
  // No yes is awaited here, since it wouldn't say which event is meant. Every row has its own
  // button instead.
  say('cal', [
    paragraph([bold(heading)]),
    {
      kind: 'card',
      isList: true,
      rows: events.map(toldEvent).map(({ id, start_date, title }) => ({
        text: [bold(start_date), ` ${title}`],
        buttons: [button(id)],
      })),
    },
  ]);
}

/** One event, or all of a day: listed first, then changed by one press or a yes. */
function askAll(events: readonly CalendarEvent[], question: string, button: MessageButton): string {
  const { id } = say('cal', [
    paragraph([bold(question)]),
    {
      kind: 'card',
      isList: true,
      rows: events.map(toldEvent).map(({ start_date, title }) => ({ text: [bold(start_date), ` ${title}`] })),
    },
    buttons(button, { label: '취소', look: 'ghost', action: 'cancelCard', args: {} }),
  ]);
  // Set after the message is posted, because its id exists just from then on.
  waitForYes(id);
  return question;
}

/** Where an order moves all of them. */
function goalOf({ newDate, newTime, moveDays = 0, moveMinutes = 0 }: EventOrder): string {
  // Shifts come before named days and times, as in changeOf. A moveDays of -2 reads "2일 앞으로", and
  // the number is shown without its sign.
  if (moveDays) return `${Math.abs(moveDays)}일 ${moveDays > 0 ? '뒤로' : '앞으로'}`;
  if (moveMinutes) return `${Math.abs(moveMinutes)}분 ${moveMinutes > 0 ? '뒤로' : '앞으로'}`;
  const day = newDate && `${newDate} (${weekdayOf(newDate)}요일)`;
  return withToParticle([day, newTime].filter(Boolean).join(' '));
}

const NOTHING_TO_CHANGE =
  '🔍 수정할 일정을 찾지 못했습니다. 날짜와 일정 제목을 조금 더 정확히 말씀해 주세요! (예: 내일 현장 시공 모레로 옮겨줘)';

export async function changeEvent({ params }: IntentOf<'update_event'>): Promise<string | undefined> {
  const { events, isExact } = findCalendarEventsForAiAction({ ...params, isOnCalendar: true });
  // Unless the order says otherwise, it counts as a real command; isOrdered set to false leads to
  // a question first.
  const { mode, isDone, newTime, newTitle, moveDays, moveMinutes, isOrdered = true } = params;
  const completes = mode === 'complete' && isDone !== false;
  // What is over is rarely meant, where something else fits too.
  const open = events.filter((event) => !event.is_done);
  // Completing looks at open events alone, even if none is left. Taking the mark away looks at
  // all. Any other change prefers open events and falls back on all if every one is done.
  const found = isDone !== false && (completes || open.length) ? open : events;
  const [first] = found;
  // Reached just when completing: in the other cases found is empty only if events is empty too.
  // So the match exists but is done already.
  if (!first && events[0]) {
    say('idle', [
      bold(toldEvent(events[0]).title),
      ` (${events[0].start_date}) 일정은 이미 완료되어 있습니다.`,
    ]);
    return '이미 완료된 일정';
  }
  if (!first && mode === 'amount' && params.vendorName) {
    // What the assistant booked into the ledger stands on no day.
    const { vendorName } = params;
    const reply =
      '📒 달력에는 그런 일정이 없습니다. 장부에 등록한 거래는 거래처 원장에서 열어 금액을 고치실 수 있어요.';
    // Decides which side of the ledger is explained: purchases for a party that is only a
    // supplier, sales otherwise.
    const isPurchase = isOnlySupplier(vendorName);
    return explainLedger(intent('explain_ledger', { vendorName, isPurchase }, reply));
  }
  if (!first) {
    say('think', NOTHING_TO_CHANGE);
    return '수정할 일정 없음';
  }
  // For an order that means a later day, whole weeks are added until the new day falls after the
  // event. An event on the 20th and a new day on the 8th are 12 days apart, so 2 weeks are added
  // and it becomes the 22nd. The same day gives 1 week, and a day already later gives none.
  // Without a new day the result isn't used.
  const weeks = Math.floor(daysBetween(params.newDate ?? '', first.start_date) / 7) + 1;
  const newDate =
    params.newDate && params.isLater && weeks > 0 ? addDays(params.newDate, 7 * weeks) : params.newDate;
  if (params.isAll && completes) {
    return askAll(found, `✅ 일정 ${found.length}건을 모두 완료 처리할까요?`, {
      label: `✅ ${found.length}건 모두 완료`,
      look: 'confirm',
      action: 'changeEvents',
      args: { ids: found.map(({ id }) => id), order: { mode: 'complete' } },
    });
  }
  // Copies just what was named, so the button carries the change without the words used for the
  // search.
  const order: EventOrder = {
    ...(mode && { mode }),
    ...(isDone !== undefined && { isDone }),
    ...(newDate && { newDate }),
    ...(newTime && { newTime }),
    ...(newTitle && { newTitle }),
    ...(moveDays && { moveDays }),
    ...(moveMinutes && { moveMinutes }),
  };
  if (params.isAll && mode === 'reschedule') {
    return askAll(found, `📅 일정 ${found.length}건을 모두 ${goalOf(order)} 옮길까요?`, {
      label: `📅 ${found.length}건 모두 옮기기`,
      look: 'confirm',
      action: 'changeEvents',
      args: { ids: found.map(({ id }) => id), order },
    });
  }
  // An event of another day than the one that was said, of long ago or that is over may not be the one that was meant,
  // and one that is still to come is rarely done.
  const isLikelyDay = params.date
    ? params.date === first.start_date
    : first.start_date >= addDays(today(), -LONG_AGO_DAYS) && !(completes && first.start_date > today());
  // All of this has to hold for a change without asking: a real order, a single exact match, a
  // likely day and an event that isn't over, unless its mark is to be taken away. The undo button
  // is then the way back.
  const isCertain =
    isOrdered && found.length === 1 && isExact && isLikelyDay && !(first.is_done && isDone !== false);
  if (isCertain) return applyUpdateToEv({ id: first.id, order });
  const button = (id: string): MessageButton => ({
    label: '이 일정 수정',
    action: 'updateEvent',
    args: { id, order },
  });
  // The change is worked out once without saving, so the question can say what would happen.
  const { told } = changeOf(first, order);
  // A single match with a clear change can be confirmed by a yes as well as by the button. If
  // nothing was understood, the list below is shown, and its button leads through applyUpdateToEv
  // to the form.
  if (found.length === 1 && told.length)
    return askAll(found, `📅 아래 일정을 이렇게 바꿀까요? ${told.join(' · ')}`, button(first.id));
  askWhich(`📅 일치하는 일정이 ${found.length}건 있습니다. 어느 일정을 수정할까요?`, found, button);
  return '수정 대상 일정 선택 대기';
}

// ---- deletion, which always asks

export function renderDeleteConfirm({ id }: { id: string }): string | undefined {
  const event = eventOfCard(id);
  if (!event) return undefined;
  // An entry of the ledger is called a dealing and not an event, and is shown without a time.
  const isEntry = isLedgerDocument(event);
  const { title } = toldEvent(event);
  const { id: messageId } = say('cal', [
    paragraph([
      bold(
        isEntry ? '🗑️ 장부의 아래 거래를 삭제(휴지통 이동)할까요?' : '🗑️ 아래 일정을 삭제(휴지통 이동)할까요?',
      ),
    ]),
    card(
      ['• 날짜: ', bold(isEntry ? event.start_date : `${event.start_date} (${timeOf(event)})`)],
      ['• 제목: ', bold(title)],
      isRecurring(event) && [toned('danger', '🔁 반복 일정이라 모든 회차가 함께 삭제됩니다.')],
    ),
    buttons(
      { label: isEntry ? '🗑️ 거래 삭제' : '🗑️ 일정 삭제', look: 'danger', action: 'deleteEvent', args: { id } },
      { label: '취소', look: 'ghost', action: 'cancelCard', args: {} },
    ),
  ]);
  // A typed yes now deletes this event, just as the button does; cancelling ends the waiting.
  waitForYes(messageId);
  return `일정 삭제 확인: ${title}`;
}

export function chooseDelete({ params }: IntentOf<'delete_event'>): string | undefined {
  // 하늘카페 취소됐어: the job that is still to come, and not what was sold or paid before.
  const isOnlyParty = !params.sum && params.vendorName && (params.keyword ?? '') === params.vendorName;
  // The books are searched too when a party is named along with something more, such as a sum, and
  // the order doesn't point to the calendar.
  const isInBooks = Boolean(params.vendorName) && !isOnlyParty && !params.isOnCalendar;
  const { events } = findCalendarEventsForAiAction({ ...params, isInBooks });
  const planned = events.filter((event) => !event.is_done && !isMoneyDocument(event));
  // With a party alone, events still to come are preferred. If there are none, or if everything is
  // to go, the full list stays.
  const found = isOnlyParty && !params.isAll && planned.length ? planned : events;
  if (!found.length) {
    const { enteredOn = '' } = params;
    say(
      'think',
      enteredOn
        ? `🔍 ${enteredOn.slice(5)}에 입력하신 것이 없습니다. 거래처나 제목을 함께 말씀해 주세요!`
        : '🔍 삭제할 일정을 찾지 못했습니다. 날짜와 일정 제목을 함께 말씀해 주세요!',
    );
    return '삭제할 일정 없음';
  }
  if (params.isAll) {
    return askAll(found, `🗑️ 아래 일정 ${found.length}건을 모두 삭제(휴지통 이동)할까요?`, {
      label: `🗑️ ${found.length}건 모두 삭제`,
      look: 'danger',
      action: 'deleteEvents',
      args: { ids: found.map(({ id }) => id) },
    });
  }
  const { date, enteredOn } = params;
  const choose = (id: string): MessageButton => ({
    label: '삭제 선택',
    look: 'danger',
    action: 'askDelete',
    args: { id },
  });
  // Several entries made on one day are told apart by the user. A single one goes on to the usual
  // confirmation.
  if (enteredOn && found.length > 1) {
    askWhich(
      `🗑️ ${enteredOn.slice(5)}에 입력하신 ${found.length}건입니다. 취소할 것을 선택해 주세요.`,
      found,
      choose,
    );
    return '취소할 입력 선택 대기';
  }
  // True when a day was named and none of the matches falls on it. Looking the day up, rather than
  // comparing first days, lets a longer job count on its later days as well.
  const isOtherDay =
    isDay(date) && !found.some(({ id }) => eventsFallingOn(date).some((event) => event.id === id));
  // Even a single match is listed and not confirmed directly if it falls on another day, so the
  // user sees that the day differs.
  if (found.length === 1 && !isOtherDay) return renderDeleteConfirm({ id: found[0]!.id });
  const where = isOtherDay ? `${date.slice(5)}에는 없고, 다른 날에 ` : '';
  askWhich(
    `🗑️ ${where}일치하는 일정이 ${found.length}건 있습니다. 삭제할 일정을 선택해 주세요.`,
    found,
    choose,
  );
  return '삭제 대상 일정 선택 대기';
}

export async function deleteChosen({ id }: { id: string }, message: Message): Promise<void> {
  const event = eventOfCard(id);
  // The tests run in this order, and deletion starts after the first two have passed. If one
  // fails, the card keeps its buttons.
  if (!event || !mayDelete(event) || (await deleteEvent(id)) === 'failed') return;
  closeButtons(message.id, '🗑️ 삭제 완료', [
    { label: '↩️ 복구', look: 'ghost', action: 'restoreEvent', args: { id } },
  ]);
  showToast(`🗑️ ${toldEvent(event).title}: 휴지통으로 옮겼습니다.`, 'info');
}

export async function restoreDeleted({ id }: { id: string }, message: Message): Promise<void> {
  // Read directly and not through eventOfCard, which turns deleted events away; here a deleted one
  // is exactly what is expected.
  const event = findRow('cal_events', id);
  if (!event || !mayDelete(event) || (await restoreEvent(id)) === 'failed') return;
  closeButtons(message.id, '↩️ 일정이 복구되었습니다!');
  showToast('↩️ 삭제했던 일정이 복구되었습니다!', 'success');
}
