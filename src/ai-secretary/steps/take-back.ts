/** What is said right after an event was entered or changed: 되돌려줘, 아니 3시로. */
import { readable } from '../../books/readable';
import { lastDeletedAt, openTrashModal } from '../../calendar/trash/trash-modal';
import { findRow } from '../../core/data/rows';
import { instant, today } from '../../core/values/dates';
import { findParties } from '../../korean/names/parties';
import { renderDeleteConfirm } from '../actions/events/delete-event';
import { proposeAgain } from '../actions/events/new-event';
import { withCorrection } from '../actions/ledger/entry-card';
import { pressButton } from '../button-actions';
import {
  asToldBefore,
  type Conversation,
  conversation,
  lastAnswer,
  repeatStatus,
  say,
} from '../conversation';
import { executeParsedIntent } from '../dispatch';
import { intent } from '../intent';
import {
  type Correction,
  isAboutOther,
  mayCorrect,
  readCorrection,
  withCount,
} from '../language/corrections';
import { isAsBooked } from '../money/booking';
import { getKnownVendorList } from '../money/parties';
import { button, buttons, paragraph } from '../parts';
import { drawer } from '../screen/panel';
import type { AiLedgerSpec, MessageButton, ProposedEvent } from '../types';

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
/** 그거 지워 */
const REMOVE_THAT =
  /^(?:(?:그|이|저)\s?(?:거|것|일정)(?:를|은|는)?\s*)?(?:다시\s*)?(?:지워|삭제|빼|없애|취소(?=됐|되었|했))\S*(?:\s?줘)?[.!~]*$/;
const UNDOES: readonly MessageButton['action'][] = ['undoUpdate', 'undoChanges', 'restoreEvents'];

/** 그거 취소해줘, of a job that was only shown: nothing was done that could be taken back. */
const CALLS_OFF = /(?:취소|지워|삭제|빼)\S*(?:\s?(?:줘|주세요))?[.!~]*$/;
/** 20만원이었어, 카드로 했어, 어제 받은 거야: said of what was just booked. */
const TELLS_OF_IT = /(?:[야다네어]|예요|니다)[.!~]*$/;
/** 아니다 안 받았어, 잘못 넣었어 취소해줘 */
const WAS_WRONG =
  /^(?:(?:아니?|아니[다야]|아냐|앗|참|그거|그건)[\s,.]+)*(?:아직\s*)?(?:(?:안|못)\s?(?:받았|줬|냈|보냈|들어왔|샀)\S*|잘못\s?(?:넣|적|등록|했|입력|보[냈냄]|받|말)\S*(?:\s+(?:취소|지워|삭제|빼)\S*(?:\s?(?:줘|주세요))?)?)[.!~]*$/;
/** 방금 거 지워줘 */
const REMOVE_LAST =
  /^(?:아[\s,.]+)?(?:방금|아까|금방)\s*(?:(?:한|넣은|등록한|적은|말한)\s*)?(?:거|꺼|것|건)?\s*(?:지워|삭제|빼|없애|무시)\S*(?:\s?줘)?[.!~]*$/;
/** 방금 넣은거 지워줘 | 잘못 넣었어 */
const ITS_REASON = /(?<=\S)[\s,.]+잘못\s?\S+[.!~]*$/;
/** Of a card that still waits: the card is meant, and nothing that stands in the books. */
export const callsOffCard = (text: string) =>
  [TAKE_BACK, REMOVE_THAT, REMOVE_LAST].some((pattern) => pattern.test(text));
const TELLS_WHICH = /\S\s?[거꺼](?:야|예요)[.!~]*$/;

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

/** The job's card once more, where its price or client was corrected. */
function correctJob(id: string, entered: ProposedEvent, { amount, party, qty }: Correction): boolean {
  const job = asItStands(id, entered);
  const { party: former } = job;
  const title = withCount(job.title, qty);
  const changed = {
    ...(amount && { title, amount: asToldBefore(amount, qty) }),
    ...(party && { party, title: former ? title.replace(former, party) : title }),
  };
  const reply = '✏️ 방금 등록한 일정을 이렇게 고칠까요?';
  return proposeAgain({ ...job, ...changed, editedId: id }, reply);
}

/** 금성부동산 실측 두시 말고 네시, after something was entered for 하늘카페: that job is meant. */
function namesOtherJob(text: string, eventId: string, entered: MessageButton | undefined): boolean {
  const event = findRow('cal_events', eventId);
  const party =
    entered?.action === 'cancelEntry' ? entered.args.entry.vendorName : (event?.client_name ?? '');
  const others = findParties(text, getKnownVendorList()).filter(
    ({ name, isCertain }) => isCertain && name !== party && !event?.title.includes(name),
  );
  return others.some(({ end }) => /^\s\S+\s.*(?:말고|아니고|아니라)\s/.test(text.slice(end)));
}

/** What the last command has entered, changed or shown. True when the text was about that. */
export async function takeBack(
  text: string,
  {
    changedEvent: eventId,
    enteredJob,
    shownEvent: shownId,
  }: Pick<Conversation, 'changedEvent' | 'enteredJob' | 'shownEvent'>,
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
    } else if (id || (shownId && CALLS_OFF.test(text))) renderDeleteConfirm({ id: id || shownId });
    return Boolean(undo || id || (shownId && CALLS_OFF.test(text)));
  }
  if ((id || shownId) && REMOVE_THAT.test(text)) {
    renderDeleteConfirm({ id: id || shownId });
    return true;
  }
  const entered = lastButton(['cancelEntry'])?.button;
  const isWrong =
    WAS_WRONG.test(text) || (ITS_REASON.test(text) && REMOVE_LAST.test(text.replace(ITS_REASON, '')));
  if (entered?.action === 'cancelEntry' && isWrong) {
    renderDeleteConfirm({ id: entered.args.id });
    return true;
  }
  const isCorrection = mayCorrect(text);
  const correction = readCorrection(text, {
    parties: getKnownVendorList(),
    today: today(),
    isEach: conversation.get().told?.isEach ?? false,
    told: isCorrection || TELLS_WHICH.test(text) ? ['receive', 'pay'] : [],
  });
  if (!correction || namesOtherJob(text, eventId, entered)) return false;
  // A sum by itself can mean nothing else, and 미소치과 may be asked for.
  const isAboutEntry =
    isCorrection ||
    correction.amount ||
    (TELLS_OF_IT.test(text) && (!correction.party || /였\S*$/.test(text)));
  // No money moves tomorrow.
  const isOfEntry = !correction.time && !(correction.date && correction.date > today());
  if (
    entered?.action === 'cancelEntry' &&
    isAboutEntry &&
    isOfEntry &&
    !isAboutOther(
      text,
      { party: entered.args.entry.vendorName, sums: [entered.args.entry.amount] },
      getKnownVendorList(),
    ) &&
    isAsBooked(entered.args.id, entered.args.entry)
  ) {
    await correctBooked(entered.args.id, entered.args.entry, correction);
    return true;
  }
  const isOfJob = correction.amount || correction.party;
  if (eventId && enteredJob && isAboutEntry && isOfJob && correctJob(eventId, enteredJob, correction))
    return true;
  if (!isCorrection) return false;
  const { date: newDate, time: newTime } = correction;
  // What stands in the books is changed by the user's own hand.
  const booked: MessageButton | undefined = eventId
    ? button('✏️ 상세 열기', 'openEvent', { id: eventId })
    : lastButton(['openVoucher'])?.button;
  if (booked && !(eventId && (newDate || newTime))) {
    // It may be said once more in other words.
    conversation.patch({ changedEvent: eventId });
    say('guide', [
      paragraph('📒 방금 등록한 내용은 아직 그대로입니다. 아래 버튼으로 열어 고쳐 주세요.'),
      buttons(booked),
    ]);
    return true;
  }
  if (!eventId) return false;
  if (!newDate && !newTime) return false;
  const change = { ...(newDate && { newDate }), ...(newTime && { newTime }) };
  await executeParsedIntent(intent('update_event', { eventId, mode: 'reschedule', ...change }));
  return true;
}
