/** Who has read a chat or direct message. A reader once recorded on any device is never lost. */
import { command } from '../../command';
import type { Memo, Row } from '../../types';
import { parseRecord } from '../../values/json';
import { momentOf } from './moments';
import { sameValue } from './values';

/** A message's text never changes, only the list of who has read it. */
export const isMessage = (row: Row) => ['chat', 'dm'].includes((row as Partial<Memo>).scope ?? '');

type MessageMeta = { devId?: string; readBy?: unknown } & Record<string, unknown>;

/** A message's particulars stand as JSON in its title. */
const metaOf = ({ title }: Pick<Memo, 'title'>): MessageMeta => parseRecord(title);
const readersOf = (meta: MessageMeta) =>
  Array.isArray(meta.readBy) ? meta.readBy.map(String).filter(Boolean) : [];

/** The title that holds the readers of both versions; null for what is no message. */
export const _mergeMemoReadByCrdt = command(
  '_mergeMemoReadByCrdt',
  (local: Memo, incoming: Memo): string | null => {
    if (!isMessage(incoming.scope ? incoming : local)) return null;
    if (incoming.title === local.title) return incoming.title ?? '';
    const [ours, theirs] = [metaOf(local), metaOf(incoming)];
    const base = momentOf(incoming.updated_at) >= momentOf(local.updated_at) ? theirs : ours;
    const devId = theirs.devId || ours.devId;
    const readBy = [...new Set([...readersOf(ours), ...readersOf(theirs)])];
    const merged: MessageMeta = { ...base, ...(devId && { devId }), readBy };
    // Otherwise devices that list the same readers in another order would write over each other without end.
    const isNews = (key: string) =>
      key === 'readBy' ? readBy.length > readersOf(theirs).length : !sameValue(merged[key], theirs[key]);
    return Object.keys(merged).some(isNews) ? JSON.stringify(merged) : (incoming.title ?? '');
  },
);

/** The title with one more reader; undefined when the message lists them already. */
export function titleWithReader(memo: Memo, reader: string): string | undefined {
  const meta = metaOf(memo);
  const readBy = readersOf(meta);
  if (!isMessage(memo) || readBy.includes(reader)) return undefined;
  return JSON.stringify({ ...meta, readBy: [...readBy, reader] });
}
