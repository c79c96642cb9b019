/** Reading messages, and learning that others have read them. */
import { broadcastReceived } from '../../core/app-events';
import { changeRows } from '../../core/data/rows';
import { state } from '../../core/state';
import { broadcastToWorkspace, showReader, titleWithReader } from '../../core/sync';
import type { Memo } from '../../core/types';
import { isLoggedOut } from '../../people/device-user';
import { markAlerted } from './alerted';
import { getMyMemberIdentity } from './identity';

/** The others see it at once, and have it for good with the change of the rows. */
export function markRead(memos: readonly Memo[], room: string): void {
  if (isLoggedOut()) return;
  markAlerted(memos.map(({ id }) => id));
  const reader = getMyMemberIdentity().name;
  const ids = memos.filter((memo) => titleWithReader(memo, reader) !== undefined).map(({ id }) => id);
  if (!ids.length) return;
  broadcastToWorkspace('chat-read', { ids, reader, room, workspaceId: state.workspaceId });
  void changeRows('cal_memos', ids, (memo) => ({ title: titleWithReader(memo, reader) ?? memo.title }));
}

export function followReceipts(): void {
  broadcastReceived.on(({ event, payload: { ids, reader } }) => {
    if (event !== 'chat-read' || !Array.isArray(ids) || typeof reader !== 'string' || !reader.trim()) return;
    showReader(ids.map(String), reader.trim());
  });
}
