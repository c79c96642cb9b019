/** Change feeds: which device is told of which row change. */
import type { Transaction } from '@electric-sql/pglite';
import { become, type Caller, type Database, type RowChange } from './database.ts';
import { condition, identifier } from './filters.ts';
import { log } from './log.ts';

export interface FeedWish {
  event: string;
  schema: string;
  table: string;
  filter?: string;
}

export interface Listener {
  caller: Caller;
  feeds: (FeedWish & { id: string })[];
}

export interface DatedChange extends RowChange {
  /** The columns of the primary key. */
  key: Record<string, unknown>;
  moment: string;
  errors: string[] | null;
}

const MAX_RECORD = 1024 * 1024;

/** Of a row that is too large only the short values travel, as on the hosted service. */
export function toMessage(db: Database, change: RowChange, moment: string): DatedChange {
  const key = Object.fromEntries(db.tables.get(change.table)!.key.map((name) => [name, change.record[name]]));
  if (JSON.stringify(change.record).length <= MAX_RECORD) return { ...change, key, moment, errors: null };
  const short = Object.entries(change.record).filter(([, value]) => JSON.stringify(value).length <= 64);
  const errors = ['Error 413: Payload Too Large'];
  return { ...change, record: Object.fromEntries(short), key, moment, errors };
}

/** Fails when the listener may not read a table or a filter makes no sense, so that it can't fail later. */
export const tryFeeds = (db: Database, { caller, feeds }: Listener): Promise<void> =>
  db.asServer(async (tx) => {
    await become(tx, caller);
    for (const feed of feeds) {
      if (feed.schema !== 'public' || !db.tables.has(feed.table)) {
        throw new Error(`no such table: ${feed.schema}.${feed.table}`);
      }
      await readable(tx, db, feed, []);
    }
  });

interface Message<L> {
  listener: L;
  message: unknown;
}

/** The messages for all listeners whose wishes name a change and whom the row rules let see its row. */
export async function findReaders<L extends Listener>(
  db: Database,
  listeners: L[],
  changes: DatedChange[],
): Promise<Message<L>[]> {
  try {
    return await readersAmong(db, listeners, changes);
  } catch (error) {
    if (listeners.length <= 1) {
      log('change feed', error);
      return [];
    }
    // A filter can fail on the content of a row: that is the loss of whoever set it, and nobody else's.
    const each = await Promise.all(listeners.map((listener) => findReaders(db, [listener], changes)));
    return each.flat();
  }
}

const readersAmong = <L extends Listener>(db: Database, listeners: L[], changes: DatedChange[]) =>
  db.asServer(async (tx) => {
    const messages: Message<L>[] = [];
    for (const listener of listeners) {
      const wanted = listener.feeds
        .map((feed) => ({
          feed,
          named: changes.filter((c) => c.table === feed.table && ['*', c.operation].includes(feed.event)),
        }))
        .filter(({ named }) => named.length);
      if (!wanted.length) continue;
      await become(tx, listener.caller);
      const feedsOf = new Map<DatedChange, string[]>();
      for (const { feed, named } of wanted) {
        for (const change of await readable(tx, db, feed, named)) {
          feedsOf.set(change, [...(feedsOf.get(change) ?? []), feed.id]);
        }
      }
      for (const change of changes) {
        const ids = feedsOf.get(change);
        if (ids) messages.push({ listener, message: { ids, data: describe(db, change) } });
      }
    }
    return messages;
  });

/** The changes whose rows the present role can read and the filter lets through. */
async function readable(tx: Transaction, db: Database, feed: FeedWish, changes: DatedChange[]) {
  const table = db.tables.get(feed.table)!;
  const name = `public.${identifier(feed.table)}`;
  const params: unknown[] = [JSON.stringify(changes.map(({ key }) => key))];
  const [column = '', ...filter] = feed.filter?.split('=') ?? [];
  const matches = feed.filter
    ? condition({ name: feed.table, table }, column, filter.join('='), params)
    : 'true';
  const sameKey = table.key.map(identifier).map((key) => `t.${key} = changed.${key}`);
  // `offset 0` keeps it one index lookup for each change, whatever the planner thinks of the table's size.
  const { rows } = await tx.query<{ place: number }>(
    `select changed.ordinality::int - 1 as place
     from json_populate_recordset(null::${name}, $1::text::json) with ordinality changed
     where exists (select from ${name} t where ${sameKey.join(' and ')} and ${matches} offset 0)`,
    params,
  );
  return rows.map(({ place }) => changes[place]!);
}

function describe(db: Database, { table, operation, key, record, moment, errors }: DatedChange) {
  const { columns } = db.tables.get(table)!;
  return {
    schema: 'public',
    table,
    commit_timestamp: moment,
    type: operation,
    columns: [...columns].map(([name, type]) => ({ name, type })),
    record,
    old_record: operation === 'INSERT' ? {} : key,
    errors,
  };
}
