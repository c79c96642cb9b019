/** Writing, reading and answering notes. */
import { command } from '../../core/command';
import { readLocal, writeLocal } from '../../core/device/local-storage';
import { addRow, findRow } from '../../core/rows';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import { isLoggedOut } from '../../people/device-user';
import { openLoginModal } from '../../people/login-modal';
import { observable } from '../../ui';
import { quickMemo, showBoardTab } from '../board/state';
import { markAlerted } from '../members/alerted';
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

export function chooseRecipient(name: string): void {
  state.lastDmRecipient = name;
  writeLocal(LAST_RECIPIENT, name);
}

export function renameRecipient(former: string, name: string): void {
  if (lastRecipient() === former) chooseRecipient(name);
}

/** False when nothing was sent. The note is shown at once; saving and sending it go on. */
export function sendNote(to: string, text: string, picture = ''): boolean {
  if (isLoggedOut()) {
    openLoginModal();
    return false;
  }
  const content = text || '📷 첨부 이미지';
  const note = newMessage({ scope: 'dm', content, image_data: picture }, addressOf(to));
  void addRow('cal_memos', note);
  markAlerted([note.id]);
  return true;
}

export function sendQuickNote(): void {
  const { text, picture } = quickMemo.get();
  if (!text.trim() && !picture) {
    showToast('보낼 쪽지 내용이나 이미지를 입력해 주세요.', 'warn');
    return;
  }
  const to = recipient();
  if (!sendNote(to, text.trim(), picture)) return;
  quickMemo.reset();
  showToast(`💬 [${addressOf(to).toName}]에게 쪽지를 보냈습니다.`, 'success');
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
  // After the board's tab has been drawn.
  setTimeout(() => document.getElementById('quick-memo-input')?.focus());
}

export const replyToDmSender = command('replyToDmSender', (sender: string, id?: string) => {
  if (id) markDmAsRead(id, true);
  if (sender) chooseRecipient(sender);
  quickMemo.set({ isReply: true });
  showBoardTab('dm', false);
  focusQuickMemo();
});
