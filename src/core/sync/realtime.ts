/** The workspace's live channel: messages between its devices and every change of its rows. */

import type { RealtimePostgresChangesPayload } from '@supabase/supabase-js';
import { broadcastReceived, channelOpened } from '../app-events';
import { command } from '../command';
import { announceRows } from '../derived';
import { state } from '../state';
import { saveStoreLocally } from '../store';
import type { CalendarEvent, Memo, Row, SyncedTable } from '../types';
import { cloud, openStay } from './client';
import { mayBeTold, noteArrived, noteGone, receiveRow, rowsOf, setRows, trimLog } from './marks';
import { isPending } from './merge';
import { momentOf } from './moments';
import { refreshFromCloud, scheduleRefreshFromCloud } from './pull';
import type { Stay } from './read';
import { showConnection } from './status';
import { cloudTable } from './tables';

type Change = Pick<RealtimePostgresChangesPayload<Record<string, unknown>>, 'eventType' | 'new' | 'old'>;
const newRow = (change: Change) => ('id' in (change.new ?? {}) ? (change.new as unknown as Row) : undefined);

/** Removes a row that was deleted for good elsewhere; not one with a change of this device's own. */
function removeRow(table: SyncedTable, id: string | undefined): void {
  if (!id) return;
  noteGone(id);
  const rows = rowsOf(table);
  const kept = rows.filter((row) => row.id !== id || isPending(row));
  if (kept.length === rows.length) return;
  setRows(table, kept);
  afterChange(table, id);
}

const isDeletedHere = (id: string) => state.pendingDeletes.some((entry) => entry.id === id);

function afterChange(table: SyncedTable, id: string) {
  void saveStoreLocally();
  announceRows(table, 'remote', [id]);
}

export const applyIncomingEventDelta = command('applyIncomingEventDelta', (change: Change) => {
  if (change.eventType === 'DELETE') {
    removeRow('cal_events', (change.old as Partial<Row>).id);
    return;
  }
  const event = newRow(change) as CalendarEvent | undefined;
  if (!event) {
    scheduleRefreshFromCloud();
    return;
  }
  if (isDeletedHere(event.id)) return;
  const own = momentOf(state.events.find((row) => row.id === event.id)?.updated_at);
  // The echo of this device's own change.
  if (own && own === momentOf(event.updated_at)) return;
  const { row, before } = receiveRow('cal_events', event);
  if (row !== before) afterChange('cal_events', row.id);
});

export const applyIncomingAuxLogDelta = command(
  'applyIncomingAuxLogDelta',
  (kind: 'email' | 'audit', change: Change) => {
    const entry = newRow(change);
    if (!entry) return;
    const table = kind === 'email' ? 'cal_email_logs' : 'cal_audit_logs';
    const known = rowsOf(table).find((row) => row.id === entry.id);
    // An entry of the history never changes; a mail does: another PC has sent it.
    if (known && !(momentOf(entry.updated_at) > momentOf(known.updated_at))) return;
    receiveRow(table, entry);
    trimLog(table);
    afterChange(table, entry.id);
  },
);

export const applyIncomingMemoDelta = command('applyIncomingMemoDelta', (memo: Memo | undefined) => {
  if (!memo?.id || isDeletedHere(memo.id)) return;
  const { row, before } = receiveRow('cal_memos', memo);
  if (row !== before) afterChange('cal_memos', row.id);
});

function applyClientChange(change: Change): void {
  if (change.eventType === 'DELETE') {
    removeRow('cal_clients', (change.old as Partial<Row>).id);
    return;
  }
  const client = newRow(change);
  if (!client || isDeletedHere(client.id)) return;
  const { row, before } = receiveRow('cal_clients', client);
  if (row !== before) afterChange('cal_clients', row.id);
}

const FEEDS: Partial<Record<SyncedTable, (change: Change) => void>> = {
  cal_memos: (change) => {
    if (change.eventType === 'DELETE') removeRow('cal_memos', (change.old as Partial<Row>).id);
    else applyIncomingMemoDelta(newRow(change) as Memo | undefined);
  },
  cal_events: applyIncomingEventDelta,
  cal_clients: applyClientChange,
  cal_users: () => scheduleRefreshFromCloud(),
  cal_email_logs: (change) => applyIncomingAuxLogDelta('email', change),
  cal_audit_logs: (change) => applyIncomingAuxLogDelta('audit', change),
};

type Message = Record<string, unknown> & { workspaceId?: string };

const MESSAGES: Record<string, (message: Message) => void> = {
  'chat-del': (message) => {
    if (message['id']) removeRow('cal_memos', String(message['id']));
  },
  'event-sync': (message) => {
    const event = message['event'] as CalendarEvent | undefined;
    if (!event?.id || !mayBeTold('cal_events', event, message['from'])) return;
    applyIncomingEventDelta({ eventType: 'UPDATE', new: { ...event }, old: {} });
  },
  'memo-sync': (message) => {
    const memo = message['memo'] as Memo | undefined;
    if (memo?.id && mayBeTold('cal_memos', memo, message['from'])) applyIncomingMemoDelta(memo);
  },
};

/**
 * Opens the live channel of a workspace in place of the last one. Whenever its feeds begin, a reload follows:
 * nobody has told this device what happened before.
 */
export async function openChannel(stay: Stay): Promise<void> {
  const client = cloud.raw!;
  const last = cloud.channel;
  cloud.channel = null;
  // The library knows a channel by its name: until the last one is gone, it would hand that one out again.
  if (last) await client.removeChannel(last);
  if (stay !== openStay()) return;
  const channel = client.channel(`tq-realtime-${stay.id}`, {
    config: { private: true, broadcast: { self: false } },
  });
  cloud.channel = channel;
  const isPresent = () => stay === openStay();
  channel.on('broadcast', { event: '*' }, ({ event, payload }) => {
    const workspace = payload?.workspaceId ?? payload?.memo?.workspace_id ?? payload?.event?.workspace_id;
    if (!isPresent() || !payload || (workspace && workspace !== stay.id)) return;
    if (Object.hasOwn(MESSAGES, event)) MESSAGES[event]!(payload);
    else broadcastReceived.emit({ event, payload });
  });
  const filter = `workspace_id=eq.${stay.id}`;
  for (const [name, apply] of Object.entries(FEEDS)) {
    const feed = { schema: 'public', table: cloudTable(name) };
    const take = (change: Change & { errors?: string[] | null }) => {
      // A row that is too large for a message comes without its long values.
      if (change.errors?.length) {
        scheduleRefreshFromCloud();
        return;
      }
      const row = newRow(change);
      if (row) noteArrived(row);
      if (isPresent()) apply(change);
    };
    channel.on('postgres_changes', { ...feed, event: 'INSERT', filter }, take);
    channel.on('postgres_changes', { ...feed, event: 'UPDATE', filter }, take);
    // Of a deleted row only the id is told, so there is nothing to filter by.
    channel.on('postgres_changes', { ...feed, event: 'DELETE' }, take);
  }
  channel.on('system', {}, ({ extension, status, message }) => {
    if (extension !== 'postgres_changes' || !isPresent()) return;
    if (status === 'ok') void refreshFromCloud();
    else console.warn('[realtime]', message);
  });
  channel.subscribe((status) => {
    if (channel !== cloud.channel) return;
    if (status === 'CLOSED') cloud.channel = null;
    if (!isPresent()) return;
    if (status !== 'SUBSCRIBED') {
      showConnection('failed');
      return;
    }
    channelOpened.emit();
    showConnection('online');
  });
}
