/**
 * A row that the cloud doesn't list counts as deleted only if it is the database that this device last synced
 * with. A new one, or one restored from a backup, merely lacks the row. So the cloud counts each device's
 * visits, and when it has forgotten some, the device uploads what is missing.
 */

import { rowsOf } from '../../data/row-index';
import { readLocal, readLocalJson, writeLocal } from '../../device/local-storage';
import type { StoredKey } from '../../device/stored';
import { markDirty } from '../../store';
import type { CalendarEvent, Memo, Row, SyncedTable } from '../../types';
import { dropRows, markPending, noteDeleted } from '../merge/marks';
import { isPending } from '../merge/merge';
import { momentOf } from '../merge/moments';
import { cloud, type Standing } from './client';
import { compareClock } from './clock';
import type { Answer, WorkspaceSession } from './read';

interface VisitCounter {
  visitor: string;
  visits: number;
}

export interface CloudVisit {
  /** This device has never synced with this workspace. */
  isFirst: boolean;
  /** It has, but the cloud has no record of the last sync. */
  cloudWasReset: boolean;
  counter: VisitCounter;
  standing: Standing;
}

const syncedKey = (session: WorkspaceSession): StoredKey => `zodaz_cloud_init_${session.id}`;
const visitKey = (session: WorkspaceSession): StoredKey => `zodaz_cloud_visit_${session.id}`;

/** For a device whose localStorage is full or disabled. */
const syncedSessions = new WeakSet<WorkspaceSession>();
export const hasSyncedBefore = (session: WorkspaceSession) =>
  syncedSessions.has(session) || Boolean(readLocal(syncedKey(session)));

type Answered = VisitCounter & Standing & { is_owner: boolean; time?: string };

/** None for a device that is no member, to which row-level security shows only empty tables. */
export async function visitCloud(session: WorkspaceSession): Promise<CloudVisit | undefined> {
  const last = readLocalJson<VisitCounter>(visitKey(session));
  // The database refuses a call with an argument that it doesn't know.
  const { visitor, visits } = last ?? {};
  const { data, error } = await cloud.raw!.rpc('visit_workspace', { code: session.id, visitor, visits });
  if (error) throw error;
  if (!data) return undefined;
  const { is_owner: isOwner, time, ...answer } = data as Answered;
  compareClock(time);
  const counter = { visitor: answer.visitor, visits: answer.visits };
  const standing: Standing = { role: isOwner ? 'owner' : 'staff', ...answer };
  const cloudWasReset = Boolean(last) && visitor !== counter.visitor;
  return { isFirst: !hasSyncedBefore(session), cloudWasReset, counter, standing };
}

/** From here on, what this cloud lacks counts as deleted. */
export function rememberVisit(session: WorkspaceSession, { counter }: CloudVisit): void {
  syncedSessions.add(session);
  writeLocal(syncedKey(session), '1');
  writeLocal(visitKey(session), JSON.stringify(counter));
}

function sendAsNew(table: SyncedTable, row: Row): void {
  // A base version from another database means nothing in this one.
  noteDeleted(row.id);
  row._base = undefined;
  markPending(table, row);
}

function markLostRows(table: SyncedTable, { heads, changed }: Answer): void {
  const there = new Set(heads.map((head) => head.id));
  for (const row of rowsOf(table)) {
    if (!there.has(row.id)) sendAsNew(table, row);
    const theirs = changed.get(row.id);
    const version = momentOf(row.updated_at);
    if (!theirs || isPending(row) || momentOf(theirs.updated_at) >= version) continue;
    // The version stays what it is: a colleague may have a later one still.
    Object.assign(row, { _pendingSync: version, _base: theirs });
    markDirty(table, row.id);
  }
}

/** What was written under a generated account is for the member of that name, whom the cloud has just named. */
function leaveToNamesakes(accounts: readonly string[]): void {
  if (!accounts.length) return;
  for (const table of ['cal_events', 'cal_memos'] as const) {
    for (const row of rowsOf(table) as (CalendarEvent | Memo)[]) {
      if (!accounts.includes(row.owner_id ?? '')) continue;
      row.owner_id = null;
      markDirty(table, row.id);
    }
  }
}

/**
 * Runs before a complete read is merged: rows that the cloud never had or has lost become pending, and seed
 * rows are dropped when the workspace turns out not to be empty. Returns the ids of the dropped rows.
 */
export function reconcileWithCloud(
  answers: ReadonlyMap<SyncedTable, Answer>,
  { isFirst, cloudWasReset, standing }: CloudVisit,
) {
  const isEmpty = [...answers.values()].every(({ heads }) => !heads.length);
  const dropped = new Map<SyncedTable, string[]>();
  for (const [table, answer] of answers) {
    // With an empty list of users nobody could log in.
    const hasNobody = table === 'cal_users' && !answer.heads.length;
    const seeds = isEmpty || hasNobody ? [] : rowsOf(table).filter((row) => row._isSeed);
    dropRows(table, seeds);
    const seedIds = seeds.map(({ id }) => id);
    if (seedIds.length) dropped.set(table, seedIds);
    if (cloudWasReset) markLostRows(table, answer);
    // The cloud takes an administrator from an owner only.
    else if (hasNobody ? standing.role === 'owner' : isFirst && !answer.heads.length) {
      for (const row of rowsOf(table)) if (!isPending(row) && !row.is_deleted) sendAsNew(table, row);
    }
  }
  leaveToNamesakes(dropped.get('cal_users') ?? []);
  return dropped;
}
