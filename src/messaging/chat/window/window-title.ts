import { rowsChanged, userChanged } from '../../../core/app-events';
import { debounceCall } from '../../../core/data/redraw';
import { notes } from '../../notes/rules';
import { unreadChatCount } from '../rooms';

/** The count of unread messages in front of the window's title. */
function showCount(): void {
  const count = unreadChatCount() + notes().unread.length;
  const title = document.title.replace(/^\(\d+\) /, '');
  const shown = count ? `(${count}) ${title}` : title;
  if (document.title !== shown) document.title = shown;
}

/** The browser takes its time for a new title: the message itself comes first. */
const showCountSoon = () => debounceCall('unread-count', showCount, 200);

export function followTitle(): void {
  rowsChanged.on(({ table }) => void (table === 'cal_memos' && showCountSoon()));
  userChanged.on(showCountSoon);
}
