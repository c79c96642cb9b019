/** Writing, reading and answering notes. */
import { emptyMarks, isKeptBy } from '../../calendar/trash/put-away';
import { command } from '../../core/command';
import { findRow, removeRows, type SaveOutcome } from '../../core/data/rows';
import { readLocal, writeLocal } from '../../core/device/local-storage';
import { state } from '../../core/state';
import { isClockConfirmed } from '../../core/sync/transfer/clock';
import { showToast } from '../../core/toast';
import type { Memo, WorkspaceUser } from '../../core/types';
import { activeUsers } from '../../core/user/roles';
import { isLoggedOut } from '../../people/device-user';
import { requireLogin } from '../../people/login-modal';
import { unfoldPostits } from '../../shell/frame/side-panel';
import { confirmAction, observable } from '../../ui';
import { notePlace, quickMemos, showBoardTab } from '../board/state';
import { deliver } from '../members/delivery';
import { ALL, isAddressedTo, isDmFromMe, newMessage, parseDmMeta } from '../members/message';
import { markRead } from '../members/receipts';
import { addressOf, nameInChat, noteRecipients } from '../members/recipients';
import { isDmUnreadForMe, isForAll, notes } from './rules';

const LAST_RECIPIENT = 'zodaz_last_dm_to';

/** Which notes the board lists. */
export const noteFilter = observable<'all' | 'in' | 'out'>('all');

/**
 * An empty stored name falls through to the one in `state`, then to `ALL`.
 */
const lastRecipient = () => readLocal(LAST_RECIPIENT) || state.lastDmRecipient || ALL;

/** `ALL`, or the name of a member who can still be written to. */
export function recipient(): string {
  // Checked at every call. A remembered name that is not on the list yields `ALL` but stays
  // stored, so it applies again once the member is back.
  const wanted = lastRecipient();
  return noteRecipients().some(({ name }) => name === wanted) ? wanted : ALL;
}

export function rememberRecipient(name: string): void {
  state.lastDmRecipient = name;
  writeLocal(LAST_RECIPIENT, name);
}

/**
 * Each recipient has a draft of their own, so what this returns changes as soon as the recipient
 * does.
 */
export const noteDraft = () => quickMemos.of(notePlace(recipient()));

const isBegun = ({ text, picture }: { text: string; picture: string }) => Boolean(text.trim() || picture);

/** The user sends the note that they see to somebody else, who may have one waiting. */
export function readdressNote(name: string): void {
  // Taken before the new name is remembered, because `recipient()` answers differently afterwards.
  const [shown, waiting] = [recipient(), quickMemos.of(notePlace(name))];
  // The draft moves along only if it has content and the other place has none. Otherwise both stay
  // where they are, and neither overwrites the other.
  if (isBegun(noteDraft().get()) && !isBegun(waiting.get()))
    quickMemos.rename(notePlace(shown), notePlace(name));
  rememberRecipient(name);
  // Looked up again on purpose: this is now the draft of the new recipient.
  noteDraft().set({ isReply: false });
}

export function renameRecipient(former: string, name: string): void {
  quickMemos.rename(notePlace(former), notePlace(name));
  // Compares the remembered name, not `recipient()`, which would say `ALL` once the former name
  // has left the list.
  if (lastRecipient() === former) rememberRecipient(name);
}

/** Whoever has read its former words hasn't read these: they come as a new note in place of the old one. */
export async function sendCorrected(note: Memo, changed: Partial<Memo>): Promise<SaveOutcome> {
  const { content, image_data, color, is_pinned, is_done } = { ...note, ...changed };
  // Read from the old note, so a correction reaches the same recipient whatever `changed` holds.
  const { toId, toName } = parseDmMeta(note);
  const words = { scope: 'dm', content, image_data, color, is_pinned, is_done } as const;
  const sent = await deliver(newMessage(words, { toId, toName }), '✉️ 고친 쪽지를 다시 보냈습니다.');
  // The old note goes only after the new one hasn't failed, so a failed delivery loses nothing.
  // From here on the outcome returned is that of the removal.
  return sent === 'failed' ? sent : removeRows('cal_memos', [note.id]);
}

/** False when there is nobody who sends it. `success` is said when it has been sent. */
export function sendNote(to: string, text: string, picture: string, success: string): boolean {
  if (!requireLogin()) return false;
  const content = text || '📷 첨부 이미지';
  const note = newMessage({ scope: 'dm', content, image_data: picture }, addressOf(to));
  // Not awaited: true means that the note was handed over, not that it has arrived.
  void deliver(note, success);
  return true;
}

export function sendQuickNote() {
  const draft = noteDraft();
  const { text, picture } = draft.get();
  if (!isBegun(draft.get())) return showToast('보낼 쪽지 내용이나 이미지를 입력해 주세요.', 'warn');
  const to = recipient();
  const success = `💬 [${addressOf(to).toName}]에게 쪽지를 보냈습니다.`;
  if (sendNote(to, text.trim(), picture, success)) draft.reset();
}

export const markDmAsRead = command('markDmAsRead', (id: string, isSilent = false) => {
  const note = findRow('cal_memos', id);
  // A note that is gone or already read ends here, so a repeated call neither marks nor toasts
  // again.
  if (!note || !isDmUnreadForMe(note)) return;
  markRead([note], 'DM');
  if (!isSilent) showToast('✓ 읽음 확인 처리되었습니다.');
});

export const markAllDmsRead = command('markAllDmsRead', () => {
  const { unread } = notes();
  if (!unread.length) return;
  markRead(unread, 'DM');
  showToast(`✓ 받은 쪽지 ${unread.length}건을 모두 읽음 처리했습니다.`, 'success');
});

export async function takeBackNote(id: string): Promise<void> {
  const text = '이 쪽지를 회수할까요? 받은 분의 쪽지함에서도 지워지고, 다시 되살릴 수 없습니다.';
  if (!requireLogin() || !(await confirmAction({ text, confirmLabel: '회수', danger: true }))) return;
  // Looked up after the question, since the row may have changed or gone while the dialog was
  // open.
  const note = findRow('cal_memos', id);
  if (!note || !isDmFromMe(note) || (await removeRows('cal_memos', [id])) === 'failed') return;
  showToast('↩️ 쪽지를 회수했습니다.', 'success');
}

/** What none of its people keeps any more is deleted for good, by its sender alone. */
export async function purgeLeftNotes(): Promise<void> {
  const me = state.currentUser;
  if (!me || isLoggedOut() || !isClockConfirmed()) return;
  const isFor = (user: WorkspaceUser, note: Memo) => isForAll(note) || isAddressedTo(note, user);
  const isLeft = (note: Memo) =>
    note.scope === 'dm' &&
    isDmFromMe(note) &&
    !isKeptBy(me, note) &&
    !activeUsers().some((user) => isFor(user, note) && isKeptBy(user, note));
  const ids = [...state.memos.filter(isLeft), ...emptyMarks()].map(({ id }) => id);
  await removeRows('cal_memos', ids);
}

export function focusQuickMemo(): void {
  unfoldPostits();
  // After the board's tab has been drawn.
  setTimeout(() => document.getElementById('quick-memo-input')?.focus());
}

export const replyToDmSender = command('replyToDmSender', (name: string, id?: string) => {
  // Comes before the check below, so the note is marked read even when its sender can't be
  // answered.
  if (id) markDmAsRead(id, true);
  const sender = nameInChat(name, findRow('cal_memos', id)?.owner_id);
  if (sender && !noteRecipients().some(({ name }) => name === sender))
    return showToast(`${sender}님은 지금 직원 명단에 없어 답장할 수 없습니다.`, 'warn');
  // Must precede `noteDraft()`, which picks the draft by the remembered recipient. Without a
  // sender the current recipient stays.
  if (sender) rememberRecipient(sender);
  noteDraft().set({ isReply: true });
  showBoardTab('dm', false);
  focusQuickMemo();
});
