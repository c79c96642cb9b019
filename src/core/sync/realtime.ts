/** The workspace's realtime channel: broadcasts between its devices and the change feeds of its tables. */

import type { RealtimePostgresChangesPayload } from '@supabase/supabase-js';
import { broadcastReceived, channelOpened, outsideHistoryReceived, presenceChanged } from '../app-events';
import { command } from '../command';
import { announceRows } from '../data/derived';
import { rowById, rowsById } from '../data/row-index';
import { state } from '../state';
import type { AuditLog, CalendarEvent, Memo, Row, SyncedTable } from '../types';
import {
  acceptBroadcast,
  CONFIRMATION,
  confirmBroadcast,
  dropRows,
  hasUnconfirmedBroadcasts,
  noteDeleted,
  receiveRow,
  trimLog,
} from './merge/marks';
import { isPending } from './merge/merge';
import { momentOf } from './merge/moments';
import { isMessage } from './merge/readers';
import { cloudTable, comesByDatabaseAlone, isHistory, syncedTable } from './merge/tables';
import { cloud, connectedSession, userWasRemoved } from './transfer/client';
import { noteFeedStart, refreshFromCloud, scheduleRefreshFromCloud } from './transfer/pull';
import type { WorkspaceSession } from './transfer/read';
import { showConnection } from './transfer/status';

type Change = Pick<RealtimePostgresChangesPayload<Record<string, unknown>>, 'eventType' | 'new' | 'old'>;
const newRow = (change: Change) => ('id' in (change.new ?? {}) ? (change.new as unknown as Row) : undefined);

/**
 * A message's text never changes, so an unsent change is a read receipt, which must not bring back a
 * deleted message.
 */
const isKept = (row: Row) => isPending(row) && !(isMessage(row) && row._base);

/** Removes rows that were deleted for good elsewhere, except those with an unsent change of this device. */
function dropDeleted(table: SyncedTable, ids: readonly string[]): void {
  ids.forEach(noteDeleted);
  const gone = rowsById(table, ids).filter((row) => !isKept(row));
  if (!gone.length) return;
  dropRows(table, gone);
  const droppedIds = gone.map(({ id }) => id);
  announceRows(table, 'remote', droppedIds);
}

userWasRemoved.on((id) => dropDeleted('cal_users', [id]));

const isDeletedHere = (id: string) => state.pendingDeletes.some((entry) => entry.id === id);

function takeRow(table: SyncedTable, received: Row | undefined): void {
  if (!received?.id || isDeletedHere(received.id)) return;
  const { row, before } = receiveRow(table, received);
  if (row !== before) announceRows(table, 'remote', [row.id]);
}

export const applyIncomingEventDelta = command('applyIncomingEventDelta', (change: Change) => {
  if (change.eventType === 'DELETE') {
    const { id } = change.old as Partial<Row>;
    if (id) dropDeleted('cal_events', [id]);
    return;
  }
  const event = newRow(change) as CalendarEvent | undefined;
  if (!event) return scheduleRefreshFromCloud();
  const own = momentOf(rowById('cal_events', event.id)?.updated_at);
  // The echo of this device's own change.
  if (!own || own !== momentOf(event.updated_at)) takeRow('cal_events', event);
});

export const applyIncomingAuxLogDelta = command(
  'applyIncomingAuxLogDelta',
  (kind: 'email' | 'audit', change: Change) => {
    const entry = newRow(change);
    if (!entry) return;
    if (kind === 'audit' && !isHistory(entry as unknown as AuditLog))
      return outsideHistoryReceived.emit((entry as unknown as AuditLog).target_type);
    const table = kind === 'email' ? 'cal_email_logs' : 'cal_audit_logs';
    const known = rowById(table, entry.id);
    // An entry of the history never changes; a mail does: another PC has sent it.
    if (known && !(momentOf(entry.updated_at) > momentOf(known.updated_at))) return;
    receiveRow(table, entry);
    announceRows(table, 'remote', [entry.id, ...trimLog(table)]);
  },
);

const applyIncomingMemoDelta = command('applyIncomingMemoDelta', (memo: Memo | undefined) =>
  takeRow('cal_memos', memo),
);

const FEEDS: Partial<Record<SyncedTable, (change: Change) => void>> = {
  cal_memos: (change) => applyIncomingMemoDelta(newRow(change) as Memo | undefined),
  cal_events: applyIncomingEventDelta,
  cal_clients: (change) => takeRow('cal_clients', newRow(change)),
  cal_users: () => scheduleRefreshFromCloud(),
  cal_email_logs: (change) => applyIncomingAuxLogDelta('email', change),
  cal_audit_logs: (change) => applyIncomingAuxLogDelta('audit', change),
};

type Message = Record<string, unknown> & { workspaceId?: string };

let confirmation: ReturnType<typeof setTimeout> | undefined;

/** A message shows a change before the cloud has it. What the cloud hasn't got by then, or has refused, is taken back. */
function acceptMessage(table: SyncedTable, row: Row, from: unknown): boolean {
  if (!acceptBroadcast(table, row, from)) return false;
  clearTimeout(confirmation);
  confirmation = setTimeout(() => {
    if (hasUnconfirmedBroadcasts()) void refreshFromCloud();
  }, CONFIRMATION);
  return true;
}

const MESSAGES: Record<string, (message: Message) => void> = {
  'chat-del': (message) => {
    const id = String(message['id'] ?? '');
    if (id && !comesByDatabaseAlone(rowById('cal_memos', id))) dropDeleted('cal_memos', [id]);
  },
  'event-sync': (message) => {
    const event = message['event'] as CalendarEvent | undefined;
    if (!event?.id || !acceptMessage('cal_events', event, message['from'])) return;
    applyIncomingEventDelta({ eventType: 'UPDATE', new: { ...event }, old: {} });
  },
  'memo-sync': (message) => {
    const memo = message['memo'] as Memo | undefined;
    if (!memo?.id || comesByDatabaseAlone(memo) || comesByDatabaseAlone(rowById('cal_memos', memo.id)))
      return;
    if (acceptMessage('cal_memos', memo, message['from'])) applyIncomingMemoDelta(memo);
  },
};

/**
 * Opens the workspace's realtime channel in place of the previous one. Whenever its feeds start, a reload
 * follows, because changes made before that aren't replayed.
 */
export async function openChannel(session: WorkspaceSession): Promise<void> {
  const client = cloud.raw!;
  const last = cloud.channel;
  cloud.channel = null;
  // The library caches channels by name, and would return the old one until it is removed.
  if (last) await client.removeChannel(last);
  if (session !== connectedSession()) return;
  const channel = client.channel(`tq-realtime-${session.id}`, {
    config: { private: true, broadcast: { self: false } },
  });
  cloud.channel = channel;
  const isPresent = () => session === connectedSession();
  channel.on('broadcast', { event: '*' }, ({ event, payload }) => {
    const workspace = payload?.workspaceId ?? payload?.memo?.workspace_id ?? payload?.event?.workspace_id;
    if (!isPresent() || !payload || (workspace && workspace !== session.id)) return;
    if (Object.hasOwn(MESSAGES, event)) MESSAGES[event]!(payload);
    else broadcastReceived.emit({ event, payload });
  });
  channel.on('presence', { event: 'sync' }, () => void (isPresent() && presenceChanged.emit()));
  const filter = `workspace_id=eq.${session.id}`;
  for (const [name, apply] of Object.entries(FEEDS)) {
    const feed = { schema: 'public', table: cloudTable(name) };
    const take = (change: Change & { errors?: string[] | null }) => {
      // A row that is too large for a message comes without its long values.
      if (change.errors?.length) return scheduleRefreshFromCloud();
      const row = newRow(change);
      if (row) confirmBroadcast(row);
      if (isPresent()) apply(change);
    };
    channel.on('postgres_changes', { ...feed, event: 'INSERT', filter }, take);
    // Entries of the history stay as they are. The usage counters beside them change every minute.
    if (name !== 'cal_audit_logs') channel.on('postgres_changes', { ...feed, event: 'UPDATE', filter }, take);
  }
  const deletions = { schema: 'public', table: 'tq_deletions', event: 'INSERT', filter } as const;
  channel.on('postgres_changes', deletions, ({ new: deleted }) => {
    if (!isPresent()) return;
    const table = syncedTable(deleted['table_name']);
    // A list that is too long for a message is left out of it.
    if (!table || !Array.isArray(deleted['row_ids'])) scheduleRefreshFromCloud();
    else dropDeleted(table, deleted['row_ids']);
  });
  channel.on('system', {}, ({ extension, status, message }) => {
    if (extension !== 'postgres_changes' || !isPresent()) return;
    if (status === 'ok') {
      noteFeedStart();
      void refreshFromCloud();
    } else console.warn('[realtime]', message);
  });
  channel.subscribe((status) => {
    if (channel !== cloud.channel) return;
    if (status === 'CLOSED') cloud.channel = null;
    if (!isPresent()) return;
    if (status !== 'SUBSCRIBED') return showConnection('failed');
    channelOpened.emit();
    showConnection('online');
  });
}
