/** What is said right after an event was entered or changed: 되돌려줘, 아니 3시로. */
import { isSettlement } from '../../books/documents/directions';
import { isNoParty } from '../../books/party/vendors';
import { readable } from '../../books/readable';
import { isLedgerDocument, ledgerSideOf } from '../../books/rules/classify';
import { getPartyLedger } from '../../books/rules/ledger/ledgers';
import { namesGoods } from '../../books/titles/priced-parts';
import { restPromised } from '../../books/titles/statements';
import { lastDeletedAt, openTrashModal } from '../../calendar/trash/trash-modal';
import { findRow } from '../../core/data/rows';
import type { CalendarEvent } from '../../core/types';
import { instant, spokenDay, today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { findDays } from '../../korean/days';
import { findAmounts, findFigures, hasSum } from '../../korean/money/amounts';
import type { Span } from '../../korean/span';
import { wordsLeft } from '../../korean/text';
import { findVerbs, isOfMoney } from '../../korean/verbs';
import { renderDeleteConfirm } from '../actions/events/delete-event';
import { askWhich } from '../actions/events/event-cards';
import { findCalendarEventsForAiAction } from '../actions/events/find-events';
import { proposeAgain } from '../actions/events/new-event';
import { withCorrection } from '../actions/ledger/entry-card';
import { pressButton } from '../button-actions';
import {
  asToldBefore,
  type Conversation,
  conversation,
  conversationId,
  lastAnswer,
  repeatStatus,
  say,
} from '../conversation';
import { executeParsedIntent } from '../dispatch';
import { intent } from '../intent';
import {
  CORRECTS,
  type Correction,
  IS_SO,
  isSaidToCorrect,
  mayCorrect,
  POINTS_BACK,
  readCorrection,
  withCount,
} from '../language/corrections';
import { isUnread } from '../language/facts';
import { asksProgram, type Change, changeOfLast, setsTo } from '../language/last-thing';
import { namedIn, namesNothing, wordsIn } from '../language/new-matter';
import { readSentence } from '../language/reading';
import { parseLocalKoreanCommand } from '../language/rules';
import { ordersIn } from '../language/told-clauses';
import { isAsBooked } from '../money/booking';
import { getKnownVendorList } from '../money/parties';
import { button, buttons, paragraph } from '../parts';
import { drawer } from '../screen/panel';
import { surroundingsNow } from '../surroundings';
import type { AiLedgerSpec, MessageButton, ProposedEvent } from '../types';
import { answerEach } from './answer-each';
import { carryOut } from './carry-out';

const TAKE_BACK =
  /^(?:아[\s,.]+)?(?:아니[야다]?\s*)?(?:방금|아까|금방|그|이)?\s*(?:(?:지운|삭제한|완료한|바꾼|옮긴|수정한|한|넣은|등록한)\s*)?(?:거|꺼|것|건)?\s*(?:다시\s*)?(?:되돌려|돌려놔|원래대로|살려|복구|취소)\s*(?:(?:해|놔|돌려)?\s*(?:줘|놔|주세요)?)[.!~]*$/;
/** 방금 넣은 거 취소해줘: that may have been entered without the assistant. */
const ENTERED = /(?:넣은|등록한)\s*(?:거|꺼|것|건|일정)/;
/** 방금 삭제한 거 되돌려줘, 지운 전표 살려줘: what was deleted elsewhere comes back, nothing else goes. */
const RESTORE =
  /(?:^|\s)(?:지운|지워진|삭제한|삭제된)\s*(?:.*(?:되돌려|되살려|돌려놔|살려|복구|복원)|(?:거|꺼|것|건)\s*취소)\s*(?:해|놔)?\s*(?:줘|놔|주세요)?[.!~]*$/;
/** 휴지통 열어줘, 지운 일정 어디서 찾아? */
const SHOWS_TRASH =
  /^휴지통(?:[을를]?\s*(?:좀\s*)?(?:열어|보여)\s*(?:줘|주세요)?)?[.!~]*$|(?:^|\s)(?:지운|지워진|삭제한|삭제된)\s+\S+\s+어디\S*(?:\s\S+)?$/;
const UNDOES: readonly MessageButton['action'][] = ['undoUpdate', 'undoChanges', 'restoreEvents'];

/** 20만원이었어, 카드로 했어, 어제 받은 거야: said of what was just booked. */
const TELLS_OF_IT = /(?:[야다네어임음함]|예요|니다)[.!~]*$/;
/** 아니다 안 샀어, 잘못 넣었어 */
const WAS_WRONG =
  /^(?:(?:아니?|아니[다야]|아냐|앗|참|그거|그건)[\s,.]+)*(?:안\s?샀\S*|잘못\s?(?:넣|적|등록|했|입력|보[냈냄]|받|말)\S*)[.!~]*$/;
/** Of a card that still waits: the card is meant, and nothing that stands in the books. */
export const callsOffCard = (text: string) =>
  TAKE_BACK.test(text) ||
  changeOfLast(text, { party: '', title: '', date: '' }, surroundingsNow())?.kind === 'off';

/** A button below what the assistant said last. */
function lastButton(
  actions: readonly MessageButton['action'][],
): { messageId: string; button: MessageButton } | undefined {
  const last = lastAnswer();
  const button = last?.blocks
    .flatMap((block) => (block.kind === 'buttons' || block.kind === 'status' ? (block.buttons ?? []) : []))
    .find(({ action }) => actions.includes(action));
  return last && button && { messageId: last.id, button };
}

/** Nothing has been deleted since, here or elsewhere in the program. */
const restoresLast = (ids: readonly string[]) =>
  ids.some((id) => instant(findRow('cal_events', id)?.updated_at) >= lastDeletedAt());

/** The entry that has just been booked. */
function bookedId(): string {
  const button = lastButton(['openVoucher'])?.button;
  return button?.action === 'openVoucher' ? button.args.id : '';
}

/** The entry's card once more, to be changed in the books by a yes of its own. */
async function correctBooked(id: string, entry: AiLedgerSpec, correction: Correction): Promise<void> {
  const ledgerEntry = { ...withCorrection({ ...entry, paysAll: false }, correction), editedId: id };
  const reply = '✏️ 방금 등록한 거래를 이렇게 고칠까요? 맞으면 "반영해"라고 말씀해 주세요.';
  await executeParsedIntent(intent('create_ledger_entry', { ledgerEntry }, reply));
  conversation.patch({ isAtCard: true });
}

/** Somebody may have moved or renamed it since. */
function asItStands(id: string, entered: ProposedEvent): ProposedEvent {
  const event = findRow('cal_events', id);
  if (!event) return entered;
  return {
    ...entered,
    ...{ date: event.start_date, time: event.start_time || entered.time, isAllDay: Boolean(event.all_day) },
    ...{ title: readable(event).title, party: event.client_name ?? '' },
  };
}

/** 2,200,000 for the 200만원 that was said last, where 3만원씩 4개 are four times as much. */
const hasVatOnTop = () => !Number.isInteger(conversation.get().told?.times);

/** The job's card once more, where its price or client was corrected. */
function correctJob(
  id: string,
  entered: ProposedEvent,
  { amount, party, qty, hasMoved, vatMode }: Correction,
): boolean {
  const job = asItStands(id, entered);
  const { party: former } = job;
  const title = withCount(job.title, qty);
  const changed = {
    ...(amount && { title, amount: asToldBefore(amount, qty) }),
    ...(hasMoved && { paymentStatus: 'paid' }),
    ...(vatMode && { vatMode }),
    // 부가세 별도야, of a quote: its card took the sum for the whole price.
    ...(vatMode === 'exclusive' && !hasVatOnTop() && { hasVat: false }),
    ...(party && { party, title: former ? title.replace(former, party) : title }),
  };
  const reply = '✏️ 방금 등록한 일정을 이렇게 고칠까요?';
  return proposeAgain({ ...job, ...changed, editedId: id }, reply);
}

const asThing = (event: CalendarEvent) => ({
  event,
  party: event.client_name ?? '',
  title: event.title.replace(/^\[.*?\]/, ''),
  date: event.start_date,
  time: event.start_time ?? '',
});

/** What the words name of all that was entered, else the last: the latest comes last. */
function eventsMeant(text: string, lastId: string): CalendarEvent[] {
  const ids = new Set([...conversation.get().entered.map(({ id }) => id), lastId]);
  const events = [...ids].flatMap((id) => {
    const event = findRow('cal_events', id);
    return event && !event.is_deleted ? asThing(event) : [];
  });
  const named = namedIn(text, events, today()).map(({ event }) => event);
  const last = events.flatMap(({ event }) => (event.id === lastId ? event : []));
  return named[0] && !(last[0] && named.includes(last[0]) && POINTS_BACK.test(text)) ? named : last;
}

/** 이기사 1월 7일 일당 17만원으로 고쳐줘, after today's: what the books have of that day for the same party and work. */
function entryOfNamedDay(text: string, entered: CalendarEvent): CalendarEvent | undefined {
  const looking = isLedgerDocument(entered) ? 'back' : undefined;
  const [day] = findDays(text, { today: today(), looking });
  const isNewDay = !day || setsTo(text, day) || isSaidToCorrect(text);
  if (isNewDay || !hasSum(text) || day.from === entered.start_date) return undefined;
  const ofDay = [true, false].flatMap((isSales) =>
    getPartyLedger(entered.client_name ?? '', isSales).filter(({ date }) => date === day.from),
  );
  const things = [entered, ...ofDay.map(({ rawEvent }) => rawEvent)].map(asThing);
  const named = namedIn(text, things, today());
  const [own] = things;
  const isSame = ({ title, event }: (typeof things)[number]) =>
    title === own?.title && ledgerSideOf(event) === ledgerSideOf(entered);
  const others = own && named[0] && !named.includes(own) ? named : things.filter(isSame);
  return others.findLast(({ event }) => event !== entered)?.event;
}

const namesMatter = (span: Span) => isUnread(span) && !namesNothing(span.text);
/** 30만원 받고 나머지는 금요일에 준대: several things told of the money of the last entry, with its party. */
export function withLastParty(text: string): string {
  const { waiting, ledgerDraft, changedEvent } = conversation.get();
  const event = waiting || ledgerDraft ? undefined : findRow('cal_events', changedEvent || bookedId());
  const { verbs, parties, spans } = readSentence(text, surroundingsNow()).facts;
  const isItsMoney = verbs[0] && verbs.every(isOfMoney) && !parties[0] && !spans.some(namesMatter);
  return event?.client_name && isItsMoney ? `${event.client_name} ${text}` : text;
}

const openToChange = (open: MessageButton) =>
  say('guide', [
    paragraph('📒 방금 등록한 내용은 아직 그대로입니다. 아래 버튼으로 열어 고쳐 주세요.'),
    buttons(open),
  ]);

/** 그거 지금 보냈어, 반만 먼저 받았어, 금요일에 준대: with the party and the sum that are meant. */
function paymentOf(
  { title, client_name, amount, expense_amount, paid_amount }: CalendarEvent,
  { told, verb, isPart }: Extract<Change, { kind: 'money' }>,
): string | undefined {
  const isToCome = verb.mood === 'coming';
  const bill = isToCome ? expense_amount || amount : verb.verb === 'pay' ? expense_amount : amount;
  const open = (bill ?? 0) - (paid_amount ?? 0);
  // 하늘카페 잔금 70만원 | 준대
  const promised = hasSum(title) && findVerbs(title).findLast(isOfMoney);
  const ofBill =
    client_name &&
    open >= (findAmounts(told)[0]?.value ?? 1) &&
    `${client_name}${isPart ? '' : ` ${formatWon(open)}`}`;
  const reminded = promised ? title.slice(0, promised.start).trim() : '';
  // 25만원 보냈어, of 푸른환경한테 25만원 | 보내야 함: one sum, and the one that was said
  const money =
    reminded && hasSum(told) ? wordsLeft(reminded, findFigures(reminded)).trim() : reminded || ofBill;
  return money ? `${money} ${told}` : undefined;
}

/** 비 온대 모레로 미뤄줘, 취소해줘 딴데서 한대, 그거 지금 보냈어: said of that job, reminder or entry. */
async function changeAsSaid(
  event: CalendarEvent,
  text: string,
  { isOnlyMoved = false, isOrdered = true, isLast = true, others = [] as readonly CalendarEvent[] } = {},
): Promise<boolean> {
  const { id, title, client_name, start_date: date } = event;
  const party = client_name ?? '';
  const around = surroundingsNow();
  const isPriced = Boolean(event.amount || event.expense_amount);
  const change = changeOfLast(text, { party, title, date, isPriced }, around);
  const isEntry = isLedgerDocument(event);
  if (change?.kind === 'order' && !isEntry && !others[0]) {
    const order = { isOrdered: isOrdered && !change.isGuess, ...change.order, eventId: id };
    await executeParsedIntent(intent('update_event', order));
    return true;
  }
  if (change?.kind === 'unclear' && !isEntry) {
    await executeParsedIntent(change.answer);
    // The next words may say it.
    conversation.patch({ changedEvent: id });
    return true;
  }
  if (change?.kind === 'all') {
    await answerEach([change.order], conversationId());
    return true;
  }
  if (change?.kind === 'back' && isLast && party) {
    const sum = hasSum(change.told) ? '' : formatWon(event.paid_amount ?? 0);
    await answerEach([`${party} ${sum} ${change.told}`], conversationId());
    return true;
  }
  if (
    !(change?.kind === 'off' || (change?.kind === 'money' && (isLast || !text.includes(party)))) ||
    isOnlyMoved
  )
    return false;
  const isSame = (other: CalendarEvent) => other.title === title && other.client_name === client_name;
  if (change.kind === 'off' && !others.every(isSame)) {
    askWhich('🗑️ 어느 것을 지울까요?', [...others, event], (id) =>
      button('삭제 선택', 'askDelete', { id }, 'danger'),
    );
    return true;
  }
  if (change.kind === 'off') {
    // 톨비는 빼줘, of an entry for 주유비 톨비
    const goods = change.named.filter((word) => !party.includes(word));
    const isPart = isEntry && goods[0] && wordsIn(title.split(' · ')[1] ?? '').length > goods.length;
    if (isPart) openToChange(button('✏️ 전표 수정', 'openVoucher', { id }));
    else renderDeleteConfirm({ id });
    return true;
  }
  const payment = paymentOf(event, change);
  if (payment) await answerEach(ordersIn(payment, around), conversationId());
  return Boolean(payment);
}

/** 라온치과 오늘 못 간다고 했어 내일 가, 라온치과 비 와서 월요일에 하기로 했어: the only job that is still to be done there. */
const IS_PREVENTED = /(?<![가-힣])(?:[안못]\s?[가-힣]{2}|[비눈]\s?[오와온]).*\s\S/;
function jobPrevented(text: string): CalendarEvent | undefined {
  const { party, facts } = readSentence(text, surroundingsNow());
  const isSaid = facts.verbs.some(({ verb }) => ['move', 'correct', 'cancel'].includes(verb));
  if (isSaid || !party.isCertain || !IS_PREVENTED.test(text)) return undefined;
  const { events } = findCalendarEventsForAiAction({ vendorName: party.name, isOnCalendar: true });
  const [job, other] = events.filter((event) => !event.is_done && event.start_date >= today());
  return other ? undefined : job;
}

/** 비 온대서 모레로, said of the job that was entered last, while the card of an older entry still waits. */
export async function moveLastJob(text: string, eventId: string): Promise<boolean> {
  const { waiting, ledgerDraft } = conversation.get();
  const job = findRow('cal_events', eventId);
  return Boolean(ledgerDraft && !waiting && job && (await changeAsSaid(job, text, { isOnlyMoved: true })));
}

/** What the last command has entered, changed or shown. True when the text was about that. */
export async function takeBack(
  text: string,
  { changedEvent: eventId, shownEvent: shownId }: Pick<Conversation, 'changedEvent' | 'shownEvent'>,
): Promise<boolean> {
  const { waiting, ledgerDraft } = conversation.get();
  if (waiting || ledgerDraft) return false;
  const id = eventId || bookedId();
  const undo = lastButton(UNDOES);
  const restored = undo?.button.action === 'restoreEvents' ? undo.button.args.ids : [];
  const isRestore = RESTORE.test(text) || (restored.length > 0 && TAKE_BACK.test(text));
  if (SHOWS_TRASH.test(text) || (isRestore && !restoresLast(restored))) {
    say(
      'guide',
      '🗑️ 휴지통을 열었습니다. 마지막에 지운 것이 맨 위에 있습니다. 되살릴 것의 [♻️ 1초 복구]를 눌러 주세요.',
    );
    openTrashModal();
    drawer.makeRoom();
    return true;
  }
  if (TAKE_BACK.test(text)) {
    if (ENTERED.test(text)) return false;
    if (undo) {
      await pressButton(undo.messageId, undo.button);
      repeatStatus(undo.messageId);
      return true;
    }
    // 그거 취소해줘, of a job that was only shown: nothing was done that could be taken back.
    const isMeant = id || (shownId && text.includes('취소'));
    if (isMeant) renderDeleteConfirm({ id: id || shownId });
    return Boolean(isMeant);
  }
  if (asksProgram(text, surroundingsNow())) return false;
  const lastId = id || shownId;
  const events = eventsMeant(text, lastId);
  const named = events.at(-1);
  const isLast = named?.id === lastId;
  const { title = '', client_name } = named ?? {};
  const party = client_name ?? '';
  const rest = isLast && party && isLedgerDocument(named) && restPromised(party, text);
  const reminder = rest && parseLocalKoreanCommand(rest, surroundingsNow());
  if (reminder) {
    await carryOut(rest, reminder);
    return true;
  }
  if (named && (await changeAsSaid(named, text, { others: events.slice(0, -1), isLast }))) return true;
  const prevented = jobPrevented(text);
  if (prevented && (await changeAsSaid(prevented, text, { isOnlyMoved: true, isOrdered: false })))
    return true;
  if (!named) return false;
  const meant = entryOfNamedDay(text, named) ?? named;
  const { job, entry: booked } = conversation.get().entered.find((one) => one.id === meant.id) ?? {};
  // What somebody has changed in the ledger since isn't written over.
  const entry = booked && isAsBooked(meant.id, booked) ? booked : undefined;
  if (entry && isLast && WAS_WRONG.test(text)) {
    renderDeleteConfirm({ id: meant.id });
    return true;
  }
  const isCorrection = mayCorrect(text, { party, work: title });
  const sums = entry ? [entry.amount] : [meant.amount, meant.expense_amount, meant.paid_amount, job?.amount];
  const read = readCorrection(text, {
    parties: getKnownVendorList(),
    today: today(),
    isEach: conversation.get().told?.isEach ?? false,
    isPaid: entry !== undefined && entry.paymentStatus !== 'unpaid',
    ...(entry && { looking: 'back' }),
    entry: { party: entry?.vendorName ?? party, sums, work: entry?.itemName ?? title },
  });
  // 타일 말고 벽지래, 그거 은하빌딩 현장 거야: goods and site are changed by the user's own hand.
  const isOfGoods =
    !hasSum(text) &&
    ((CORRECTS.test(text) && namesGoods(text.replace(IS_SO, ''))) || (isCorrection && /\s현장/.test(text)));
  const correction = read ?? (isOfGoods ? { about: '' } : undefined);
  if (!correction) return false;
  // 총 120만이야, after its deposit: what the whole job costs
  if (entry && isSettlement(entry.entryType) && /(?:^|\s)총(?:액[은이]?)?\s?\d/.test(text)) {
    const bill = conversation.get().entered.findLast(({ id }) => {
      const row = id === meant.id ? undefined : findRow('cal_events', id);
      return row?.client_name === party && row.amount && !row.is_deleted;
    });
    if (bill) return takeBack(text, { changedEvent: bill.id, shownEvent: '' });
    await answerEach([text.includes(party) ? text : `${party} ${text}`], conversationId());
    return true;
  }
  const { amount, party: newParty, date, time, method, vatMode, isOwed } = correction;
  // 미소치과 시공 토욜로 미뤄짐: that is another job, which the calendar holds.
  const isOfOther = !isNoParty(party) && newParty && (date || time) && !isSaidToCorrect(text);
  if (isOfOther && findVerbs(text).some(({ verb }) => verb === 'move' || verb === 'correct')) return false;
  // A sum by itself can mean nothing else, and 미소치과 may be asked for.
  const isMeant = isCorrection || amount || (TELLS_OF_IT.test(text) && (!newParty || /였\S*$/.test(text)));
  // No money moves tomorrow.
  if (entry && isMeant && !time && (date ?? '') <= today() && read) {
    // A payment that hasn't come is none.
    if (isOwed && (isSettlement(entry.entryType) || isNoParty(party))) renderDeleteConfirm({ id: meant.id });
    else await correctBooked(meant.id, entry, correction);
    return true;
  }
  const isOfJob = amount || newParty || (vatMode && job?.amount);
  if (job && isMeant && isOfJob && correctJob(meant.id, job, correction)) return true;
  const isMove = (date || time) && !(isOfJob || method || isOwed);
  if (!id || !isCorrection || isMove) return false;
  // It may be said once more in other words.
  conversation.patch({ changedEvent: eventId });
  const day = meant === named ? '' : `${spokenDay(meant.start_date)} `;
  openToChange(
    isLedgerDocument(meant)
      ? button(`✏️ ${day}전표 수정`, 'openVoucher', { id: meant.id })
      : button('✏️ 상세 열기', 'openEvent', { id: meant.id }),
  );
  return true;
}
