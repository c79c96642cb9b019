/** Writing, reading and answering notes. */
import { command } from '../../core/command';
import { findRow } from '../../core/data/rows';
import { readLocal, writeLocal } from '../../core/device/local-storage';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import { requireLogin } from '../../people/login-modal';
import { unfoldPostits } from '../../shell/frame/side-panel';
import { observable } from '../../ui';
import { notePlace, quickMemos, showBoardTab } from '../board/state';
import { deliver } from '../members/delivery';
import { ALL, newMessage } from '../members/message';
import { markRead } from '../members/receipts';
import { addressOf, collectOfficeRecipientCandidates } from '../members/recipients';
import { isDmUnreadForMe, notes } from './rules';

const LAST_RECIPIENT = 'zodaz_last_dm_to';

/** Which notes the board lists. */
export const noteFilter = observable<'all' | 'in' | 'out'>('all');

const lastRecipient = () => state.lastDmRecipient || readLocal(LAST_RECIPIENT) || ALL;

/** `ALL`, or the name of a member who can still be written to. */
export function recipient(): string {
  const wanted = lastRecipient();
  return collectOfficeRecipientCandidates().some(({ name }) => name === wanted) ? wanted : ALL;
}

export function rememberRecipient(name: string): void {
  state.lastDmRecipient = name;
  writeLocal(LAST_RECIPIENT, name);
}

export const noteDraft = () => quickMemos.of(notePlace(recipient()));

const isBegun = ({ text, picture }: { text: string; picture: string }) => Boolean(text.trim() || picture);

/** The user sends the note that they see to somebody else, who may have one waiting. */
export function readdressNote(name: string): void {
  const [shown, waiting] = [recipient(), quickMemos.of(notePlace(name))];
  if (isBegun(noteDraft().get()) && !isBegun(waiting.get()))
    quickMemos.rename(notePlace(shown), notePlace(name));
  rememberRecipient(name);
  noteDraft().set({ isReply: false });
}

export function renameRecipient(former: string, name: string): void {
  quickMemos.rename(notePlace(former), notePlace(name));
  if (lastRecipient() === former) rememberRecipient(name);
}

/** False when there is nobody who sends it. `success` is said when it has been sent. */
export function sendNote(to: string, text: string, picture: string, success: string): boolean {
  if (!requireLogin()) return false;
  const content = text || '📷 첨부 이미지';
  const note = newMessage({ scope: 'dm', content, image_data: picture }, addressOf(to));
  void deliver(note, success);
  return true;
}

export function sendQuickNote(): void {
  const draft = noteDraft();
  const { text, picture } = draft.get();
  if (!isBegun(draft.get())) {
    showToast('보낼 쪽지 내용이나 이미지를 입력해 주세요.', 'warn');
    return;
  }
  const to = recipient();
  const success = `💬 [${addressOf(to).toName}]에게 쪽지를 보냈습니다.`;
  if (sendNote(to, text.trim(), picture, success)) draft.reset();
}

export const markDmAsRead = command('markDmAsRead', (id: string, isSilent = false) => {
  const note = findRow('cal_memos', id);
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

export function focusQuickMemo(): void {
  unfoldPostits();
  // After the board's tab has been drawn.
  setTimeout(() => document.getElementById('quick-memo-input')?.focus());
}

export const replyToDmSender = command('replyToDmSender', (sender: string, id?: string) => {
  if (id) markDmAsRead(id, true);
  if (sender) rememberRecipient(sender);
  noteDraft().set({ isReply: true });
  showBoardTab('dm', false);
  focusQuickMemo();
});
