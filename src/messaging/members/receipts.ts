/** Reading messages, and learning that others have read them. */
import { broadcastReceived } from '../../core/app-events';
import { changeRows, findRow } from '../../core/data/rows';
import { state } from '../../core/state';
import { broadcastToWorkspace, showReader, titleWithReader } from '../../core/sync';
import type { Memo } from '../../core/types';
import { isLoggedOut } from '../../people/device-user';
import { markAlerted } from './alerted';
import { getMyMemberIdentity } from './identity';
import { parseDmMeta } from './message';
import { memberNames } from './recipients';

/**
 * Who has read a message besides its sender. Its row lists a member under each name that they have had and, in old rows, by
 * their id or once for each device.
 */
export function readersOf(memo: Memo): string[] {
  const known = new Set([...memberNames(), parseDmMeta(memo).toName]);
  known.delete(memo.owner_name?.trim() ?? '');
  const names = parseDmMeta(memo).readBy.map(
    (token) => findRow('cal_users', token)?.name ?? token.split('@')[0]!.trim(),
  );
  return [...new Set(names)].filter((name) => known.has(name));
}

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
