/** The workspace's live channel: messages between its devices and every change of its rows. */
import type { RealtimePostgresChangesPayload } from '@supabase/supabase-js';
import { callSupplied, command } from '../command';
import { debounceCall, scheduleBackgroundRenderAll } from '../redraw';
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
function removeRow(table: SyncedTable, id: string | undefined): boolean {
  if (!id) return false;
  noteGone(id);
  const rows = rowsOf(table);
  const kept = rows.filter((row) => row.id !== id || isPending(row));
  if (kept.length === rows.length) return false;
  setRows(table, kept);
  return true;
}

const isDeletedHere = (id: string) => state.pendingDeletes.some((entry) => entry.id === id);

function afterEventChange() {
  callSupplied('invalidatePsmStatementsCache');
  void saveStoreLocally();
  scheduleBackgroundRenderAll();
  const manager = globalThis.document?.getElementById('purchase-statement-manager-modal');
  if (!manager || manager.classList.contains('hidden')) return;
  debounceCall(
    'rtPsmRefresh',
    () => callSupplied('renderPurchaseStatementManager', { preserveScroll: true }),
    180,
  );
}

export const applyIncomingEventDelta = command('applyIncomingEventDelta', (change: Change) => {
  if (change.eventType === 'DELETE') {
    if (removeRow('cal_events', (change.old as Partial<Row>).id)) afterEventChange();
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
  if (row !== before) afterEventChange();
});

const shownTab = () =>
  globalThis.document?.querySelector<HTMLElement>('.tab-btn.active')?.dataset['tab'] ?? 'calendar';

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
    const tab = shownTab();
    if (tab !== 'settings' && tab !== kind) return;
    callSupplied(kind === 'email' ? 'renderEmailLogsTable' : 'renderBackupsAndAudit');
  },
);

/** Settings that travel as memos, and who reads them 30 ms after they have come. */
const SETTINGS_MEMOS = {
  supplier_cfg: 'syncQuoteSupplierConfigWithCloud',
  ai_memory: 'syncAiSecretaryMemoriesWithCloud',
} as const;

const redrawMessages = (scroll = false) => callSupplied('renderOfficeChatPanel', scroll);

export const applyIncomingMemoDelta = command('applyIncomingMemoDelta', (memo: Memo | undefined) => {
  if (!memo?.id || isDeletedHere(memo.id)) return;
  const known = state.memos.find((row) => row.id === memo.id);
  const [own, incoming] = [momentOf(known?.updated_at), momentOf(memo.updated_at)];
  const isOlder = own > 0 && incoming > 0 && incoming < own;
  const { row, before } = receiveRow('cal_memos', memo);
  if (row === before) return;
  void saveStoreLocally();
  const sync = SETTINGS_MEMOS[(row as Memo).scope as keyof typeof SETTINGS_MEMOS];
  if (sync) setTimeout(() => callSupplied(sync), 30);
  if (isOlder) {
    redrawMessages();
    callSupplied('renderMemosPanel');
    return;
  }
  callSupplied('checkAndNotifyIncomingDm', row);
  callSupplied('checkAndNotifyIncomingChat', row);
  if ((row as Memo).scope === 'chat') {
    callSupplied('updateOfficeChatBadges');
    redrawMessages(!before);
    return;
  }
  callSupplied('renderMemosPanel');
  redrawMessages();
  callSupplied('updateTrashBadge');
});

function removeMemo(id: string | undefined): void {
  removeRow('cal_memos', id);
  callSupplied('renderMemosPanel');
  redrawMessages();
}

/** Clients are part of every derived list, so a change of one redraws like a change of an event. */
function applyClientChange(change: Change): void {
  if (change.eventType === 'DELETE') {
    if (removeRow('cal_clients', (change.old as Partial<Row>).id)) afterEventChange();
    return;
  }
  const client = newRow(change);
  if (!client || isDeletedHere(client.id)) return;
  const { row, before } = receiveRow('cal_clients', client);
  if (row !== before) afterEventChange();
}

const FEEDS: Partial<Record<SyncedTable, (change: Change) => void>> = {
  cal_memos: (change) => {
    if (change.eventType !== 'DELETE') {
      applyIncomingMemoDelta(newRow(change) as Memo | undefined);
      return;
    }
    removeMemo((change.old as Partial<Row>).id);
    callSupplied('updateTrashBadge');
  },
  cal_events: applyIncomingEventDelta,
  cal_clients: applyClientChange,
  cal_users: () => scheduleRefreshFromCloud(),
  cal_email_logs: (change) => applyIncomingAuxLogDelta('email', change),
  cal_audit_logs: (change) => applyIncomingAuxLogDelta('audit', change),
};

type Message = Record<string, unknown> & { workspaceId?: string };

const isFromAnotherDevice = (message: Message) =>
  message['devId']
    ? message['devId'] !== callSupplied('getMyClientDeviceId')
    : message['name'] !== callSupplied('getMyMemberIdentity')?.name;

const MESSAGES: Record<string, (message: Message) => void> = {
  'chat-read': (message) => callSupplied('applyIncomingChatReadReceipt', message),
  'chat-room-view': (message) => callSupplied('applyIncomingChatRoomView', message),
  'chat-presence': (message) => {
    callSupplied('recordMemberOnlineHeartbeat', message);
    if (message['askPong'] && isFromAnotherDevice(message)) callSupplied('announceMyOfficePresence', false);
  },
  'chat-del': (message) => {
    if (message['id']) removeMemo(String(message['id']));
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
  for (const [event, take] of Object.entries(MESSAGES)) {
    channel.on('broadcast', { event }, ({ payload }) => {
      const workspace = payload?.workspaceId ?? payload?.memo?.workspace_id ?? payload?.event?.workspace_id;
      if (isPresent() && payload && (!workspace || workspace === stay.id)) take(payload);
    });
  }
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
    callSupplied('announceMyOfficePresence', true);
    const chat = globalThis as { _isOfficeChatOpen?: boolean; _activeChatTarget?: string };
    if (chat._isOfficeChatOpen)
      callSupplied('broadcastMyChatRoomView', chat._activeChatTarget ?? 'ALL', true);
    showConnection('online');
  });
}
