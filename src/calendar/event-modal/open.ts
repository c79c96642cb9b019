import { BUSINESS_DETAILS } from '../../books/party/known-details';
import { DIRECTORY, partyFields } from '../../books/party/party-details';
import { resolveParty } from '../../books/party/vendors';
import { isBookedOn } from '../../books/recurrence';
import { withoutCopyMark } from '../../books/rules/ledger/details';
import { takeAppointment } from '../../books/titles/appointment';
import { canViewEvent } from '../../books/visibility';
import type { RowsChange } from '../../core/app-events';
import { command } from '../../core/command';
import { findRow } from '../../core/data/rows';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { holds, together } from '../../core/user/desk';
import { formatDateYMD, today } from '../../core/values/dates';
import { closeModal, confirmAction, isModalOpen, observable, openModals, showModal } from '../../ui';
import { chatPreview } from '../outside-slots';
import { EVENT_MODAL, eventDraft, PAID_IN_FULL } from './draft';
import { type EventForm, formOf, isSameValue, mergeForms, newForm, scheduleOf, taken } from './form';

/** The form as the event was stored when the modal opened. Each opening makes a new one. */
export const openedForm = observable<EventForm>(eventDraft.get());
/** How often the modal was opened. */
export const openings = observable(0);

/** What the form was filled from, if that isn't stored yet: a copy or a follow-up. */
const unsavedEvent = observable<CalendarEvent | undefined>(undefined);
/** The day from which a repeating event was opened. */
export const openedDay = observable<string | undefined>(undefined);
/** The stored event as it was when the modal opened. */
export const eventAsOpened = observable<CalendarEvent | undefined>(undefined);
/** The open job was saved in a window above its form, such as the quote centre. */
const isSavedAbove = observable(false);

holds(
  [
    eventDraft.keep,
    openedForm.keep,
    together(unsavedEvent.keep, openedDay.keep, eventAsOpened.keep, isSavedAbove.keep),
  ],
  { storedAs: 'event' },
);

/** The event that the form shows: a stored one, or a copy that isn't. None for a new event. */
export const sourceOfForm = (): CalendarEvent | undefined =>
  eventDraft.get().id ? findRow('cal_events', eventDraft.get().id) : unsavedEvent.get();

/** Whoever copies a sale orders it a second time. */
export function isCopy(): boolean {
  const { title } = openedForm.get();
  return withoutCopyMark(title) !== title.trim();
}

/** Where the form shows a later day of a repeating event: the first one, on which its money was booked. */
export function bookedDayOfForm(): string {
  const [event, day] = [sourceOfForm(), openedDay.get()];
  return event && day && !isBookedOn(event, day) ? event.start_date : '';
}

/**
 * Where the work is done, whoever pays for it. Address and phone of a copy lead to the site of the job that it was made
 * from, unless they were typed.
 */
const isOfSite = (field: string, isTyped: boolean) =>
  ['location', 'phone', 'workFolder'].includes(field) && (isTyped || !unsavedEvent.get()?.client_name);

export const clientDetails = partyFields(eventDraft, isOfSite, () => eventDraft.get().title);

// The title may name a branch after the client's address was filled in.
eventDraft.on(({ keys, origin }) => {
  if (origin === 'user' && keys.includes('title') && eventDraft.originOf('location') === DIRECTORY)
    clientDetails.follow(eventDraft.get().client, ['location']);
});

/** A title is read while it is typed, and 하늘 is only the beginning of 하늘카페. */
const MS_UNTIL_NAMED = 600;
let telling: ReturnType<typeof setTimeout> | undefined;

/** Fills in what the directory knows of the client that was chosen. */
export const applyClientAutoFill = command('applyClientAutoFill', (client: string) => {
  const isFilled = clientDetails.follow(client ?? '');
  if (!isFilled) return;
  const { name } = resolveParty(client);
  clearTimeout(telling);
  telling = setTimeout(() => {
    if (resolveParty(eventDraft.get().client).name === name)
      showToast(`🏢 '${name}' 거래처에 저장된 정보를 채웠습니다.`);
  }, MS_UNTIL_NAMED);
});

const mayOpen = (event: CalendarEvent | undefined) => !event || canViewEvent({ ...event, is_deleted: false });

/** After a change of user or of rights, the open event may be one that is hidden now. */
export function closeIfWithheld(): void {
  if (!mayOpen(findRow('cal_events', eventDraft.get().id))) closeModal(EVENT_MODAL);
}

/**
 * A form that is only being read shows what a colleague has changed in its job: who waits at the telephone must not be
 * asked for money that has come in. What was typed is merged when it is saved.
 */
export function showColleaguesVersion({ table, source }: RowsChange): void {
  // Its money may have come with a voucher, which is a row of its own.
  const mayConcernJob = table === 'cal_events' && source === 'remote';
  if (!mayConcernJob || !isModalOpen(EVENT_MODAL) || eventDraft.isDirty()) return;
  const event = findRow('cal_events', eventDraft.get().id);
  if (!event || event.is_deleted || !mayOpen(event)) return;
  const [opened, shown, present] = [openedForm.get(), eventDraft.get(), formOf(event)];
  const changed = (Object.keys(present) as (keyof EventForm)[]).filter(
    (key) => !isSameValue(present[key], opened[key]) && isSameValue(shown[key], opened[key]),
  );
  const fields = Object.fromEntries(changed.map((key) => [key, present[key]]));
  eventAsOpened.set(event);
  openedForm.patch(fields);
  eventDraft.set(fields, 'initial');
}

/**
 * Opens the event of this id, as it takes place on the date; without an id, a new event on the date, or `unsaved`: a copy
 * or a follow-up, which is stored when its user saves the form.
 */
export const openEventModal = command(
  'openEventModal',
  (id?: string | null, date?: string | null, unsaved?: CalendarEvent) => {
    const event = id ? findRow('cal_events', id) : undefined;
    if (!mayOpen(event)) return showToast('이 일정을 볼 권한이 없습니다.', 'warn');
    const filled = event ?? unsaved;
    const form = filled ? formOf(filled) : newForm(date || state.selectedDate || today());
    if (!event) form.id = '';
    unsavedEvent.set(event ? undefined : unsaved);
    openedDay.set(date || undefined);
    isSavedAbove.set(false);
    eventAsOpened.set(event);
    openedForm.set(form);
    eventDraft.reset(form);
    clientDetails.follow(form.client, BUSINESS_DETAILS);
    openings.set(openings.get() + 1);
    showModal(EVENT_MODAL);
  },
);

/** A new event that nobody has begun to write is one of the new day, when its form stands open overnight. */
export function renewUntouchedForm(): void {
  if (!isModalOpen(EVENT_MODAL) || sourceOfForm() || eventDraft.isDirty()) return;
  if (eventDraft.get().startDate < today()) openEventModal(null, today());
}

const isFormInFront = () => openModals.get().at(-1) === EVENT_MODAL;

export function noteSavedAbove({ table, ids, source }: RowsChange): void {
  const isOpenJob = table === 'cal_events' && source === 'local' && ids?.includes(eventDraft.get().id);
  if (isOpenJob && isModalOpen(EVENT_MODAL) && !isFormInFront()) isSavedAbove.set(true);
}

/** Back in front, the form shows the job as it was saved there, with what had been typed here. */
export function showSavedAbove(): void {
  if (!isSavedAbove.get() || !isFormInFront()) return;
  isSavedAbove.set(false);
  const edited = eventDraft.get();
  const stored = findRow('cal_events', edited.id);
  if (!stored || stored.is_deleted) return;
  const merged = mergeForms(openedForm.get(), edited, formOf(stored));
  const typed = Object.entries(merged).filter(([key]) =>
    ['user', PAID_IN_FULL].includes(eventDraft.originOf(key as keyof EventForm)),
  );
  openEventModal(edited.id, openedDay.get());
  eventDraft.set(Object.fromEntries(typed));
}

/**
 * Asks before another event takes the place of what is being typed. The chat and the assistant lie above the form, so
 * they can open one too.
 */
export async function mayLeaveForm(): Promise<boolean> {
  if (!isModalOpen(EVENT_MODAL) || !eventDraft.isDirty()) return true;
  const text =
    '작성 중인 일정이 있습니다. 저장하지 않은 내용은 사라집니다.\n먼저 저장하려면 [취소]를 눌러 주세요.';
  return confirmAction({ text, confirmLabel: '저장 없이 계속' });
}

const TITLE_LENGTH = 45;

/** Starts a new event from a post-it or a message. Nothing is stored until the user saves. */
export const convertMemoToEvent = command('convertMemoToEvent', async (id: string) => {
  const memo = findRow('cal_memos', id);
  if (!memo || !(await mayLeaveForm())) return;
  closeModal('memo-detail-modal');
  openEventModal(null, state.selectedDate);
  const text = (memo.scope === 'chat' ? chatPreview(memo.content) : undefined) ?? memo.content ?? '';
  const lines = text.split(/\r?\n/);
  // The 내일 of an older message is the day after it was written.
  const read = lines.map((line) => takeAppointment(line, formatDateYMD(memo.created_at || Date.now())));
  const when = read.find(({ day, time }) => day || time);
  // Half an emoji at the cut would be refused by the database.
  const title = (read[0] === when ? read[0]!.title : lines[0]!)
    .slice(0, TITLE_LENGTH)
    .replace(/\p{Surrogate}$/u, '');
  eventDraft.set({
    ...(when && taken(scheduleOf(when, eventDraft.get()))),
    title,
    description: text,
    images: memo.image_data ? [memo.image_data] : [],
  });
  const source = memo.scope === 'chat' ? '메시지' : '포스트잇';
  showToast(`📌 ${source} 내용이 일정 등록 창으로 입력되었습니다. 날짜/시간 확인 후 저장하세요!`);
});
