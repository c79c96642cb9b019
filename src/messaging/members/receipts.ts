/** Reading messages, and learning that others have read them. */
import { broadcastReceived } from '../../core/app-events';
import { changeRows } from '../../core/rows';
import { state } from '../../core/state';
import { broadcastToWorkspace, showReader, titleWithReader } from '../../core/sync';
import type { Memo } from '../../core/types';
import { isLoggedOut } from '../../people/device-user';
import { markAlerted } from './alerted';
import { getMyReadTokenForMsg } from './message';

/** The others see it at once, and have it for good with the change of the rows. */
export function markRead(memos: readonly Memo[], room: string): void {
  if (isLoggedOut()) return;
  markAlerted(memos.map(({ id }) => id));
  for (const reader of new Set(memos.map(getMyReadTokenForMsg))) {
    const isNews = (memo: Memo) =>
      getMyReadTokenForMsg(memo) === reader && titleWithReader(memo, reader) !== undefined;
    const ids = memos.filter(isNews).map(({ id }) => id);
    if (!ids.length) continue;
    broadcastToWorkspace('chat-read', { ids, reader, room, workspaceId: state.workspaceId });
    void changeRows('cal_memos', ids, (memo) => ({ title: titleWithReader(memo, reader) ?? memo.title }));
  }
}

export function followReceipts(): void {
  broadcastReceived.on(({ event, payload: { ids, reader } }) => {
    if (event !== 'chat-read' || !Array.isArray(ids) || typeof reader !== 'string' || !reader.trim()) return;
    showReader(ids.map(String), reader.trim());
  });
}
