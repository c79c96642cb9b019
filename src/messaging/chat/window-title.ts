/*
 * Keeps the unread count of chat and notes together in front of the page title, and counts again
 * when `cal_memos` or the user changes.
 */
import { rowsChanged, userChanged } from '../../core/app-events';
import { notes } from '../notes/rules';
import { unreadChatCount } from './rooms';

/** The count of unread messages in front of the window's title. */
function showCount(): void {
  const count = unreadChatCount() + notes().unread.length;
  // The former count comes off first: with 5 unread, "(3) Title" becomes "(5) Title", not "(5) (3)
  // Title".
  const title = document.title.replace(/^\(\d+\) /, '');
  const shown = count ? `(${count}) ${title}` : title;
  if (document.title !== shown) document.title = shown;
}

export function followTitle(): void {
  rowsChanged.on(({ table }) => void (table === 'cal_memos' && showCount()));
  userChanged.on(showCount);
}
