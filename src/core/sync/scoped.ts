/** The cloud as features see it: logical table names, and the rows of one workspace only. */
import type { SupabaseClient } from '@supabase/supabase-js';
import { command } from '../command';
import { announceRows } from '../data/derived';
import { rowById } from '../data/row-index';
import { isCloudImageSyncEnabled } from '../device/local-images';
import type { Row } from '../types';
import { cloudTable, sanitizeCloudPayload, syncedTable } from './merge/tables';
import { cloud, type RawTable, type ScopedClient, type ScopedTable, type Write } from './transfer/client';
import { saveRows } from './transfer/push';
import { offloadRowImagesToStorage } from './transfer/uploads';

type Fields = Record<string, unknown>;
/** A query builder that resolves to an empty list without a request. */
function emptyQuery() {
  const answer = Promise.resolve({ data: [], error: null });
  // Every property except `then` is a function that gives this same proxy back, so a chain such as
  // `.eq(...).order(...).limit(...)` can be of any length. Awaiting it reaches the real promise.
  // `then` has to be bound to that promise, because a native `then` throws when it is called on a
  // proxy.
  const query: object = new Proxy(answer, {
    get: (_, key) => (key === 'then' ? answer.then.bind(answer) : () => query),
  });
  return query;
}

/** Rows of `state` stay pending until the cloud has them, whichever way a feature writes them. */
async function writeOwnRows(name: string, rows: readonly Row[]) {
  const table = syncedTable(name);
  // Undefined tells the caller to write directly. One row that isn't in `state` is enough to send
  // the whole batch that way, as is an empty list or a table that isn't synced.
  if (!table || !rows.length || !rows.every((row) => rowById(table, row.id))) return undefined;
  // Not awaited yet: `saveRows` marks the rows before its first pause, so the announcement below
  // already finds them pending and the screen doesn't wait for the network.
  const saving = saveRows(table, rows);
  const ids = rows.map(({ id }) => id);
  announceRows(table, 'local', ids);
  const { isUnreachable, refused, error } = await saving;
  // An error here doesn't mean that the change is lost: refused or unsent rows stay pending, and
  // `pushAll` sends them again.
  return { data: null, error: isUnreachable || refused.size ? { message: error || 'unreachable' } : null };
}

export const createWorkspaceScopedClient = command(
  'createWorkspaceScopedClient',
  (raw: SupabaseClient, workspaceIdOf: () => string): ScopedClient => ({
    storage: raw.storage,
    channel: raw.channel?.bind(raw),
    removeChannel: raw.removeChannel?.bind(raw),
    from(name: string): ScopedTable {
      const table = cloudTable(name);
      const all = raw.from(table);
      if (table === 'tq_workspaces') return all as unknown as ScopedTable;
      // Asked anew on each `from`, so one client can outlive a change of workspace. A table object
      // that is kept stays with the workspace it was made for.
      const workspaceId = workspaceIdOf();
      const isOff = table === 'tq_backups' && !isCloudImageSyncEnabled();
      const ofWorkspace = <Q>(query: Q): Q =>
        (query as { eq(column: string, value: string): Q }).eq('workspace_id', workspaceId);

      const write =
        (kind: 'upsert' | 'insert'): Write =>
        async (given, options) => {
          // While image sync is off, a write of backups reports success and sends nothing, just as
          // a select gives an empty list.
          if (isOff) return { data: null, error: null };
          const rows = (Array.isArray(given) ? given : [given]) as Row[];
          // `saveRows` sends through `cloud.raw`, so a client built around another connection must
          // write directly.
          const own = raw === cloud.raw ? await writeOwnRows(name, rows) : undefined;
          if (own) return own;
          if (table === 'tq_events' || table === 'tq_memos') {
            // Must come before the cleaning, which builds the payload from the row as the upload
            // leaves it.
            for (const row of rows) await offloadRowImagesToStorage(row, workspaceId);
          }
          const clean = rows.map((row) => sanitizeCloudPayload(row, table, workspaceId));
          // Ids are unique within a workspace only, so the conflict key needs both columns.
          // Standing last, it overrides a key given by the caller.
          const withKey = { ...options, onConflict: 'workspace_id,id' };
          return raw.from(table)[kind](Array.isArray(given) ? clean : clean[0]!, withKey as never);
        };

      return {
        select: ((...args: Parameters<RawTable['select']>) =>
          isOff ? emptyQuery() : ofWorkspace(all.select(...args))) as RawTable['select'],
        update: ((values: Fields, options?: object) => {
          const clean = sanitizeCloudPayload(values, table, workspaceId);
          // Drops keys that the cleaning has added. An update of `title` alone must not write
          // columns that its caller didn't name.
          const given = Object.entries(clean).filter(([key]) => key in values);
          return ofWorkspace(all.update(Object.fromEntries(given), options as never));
        }) as RawTable['update'],
        delete: ((options?: object) => ofWorkspace(all.delete(options as never))) as RawTable['delete'],
        upsert: write('upsert'),
        insert: write('insert'),
      };
    },
  }),
);
