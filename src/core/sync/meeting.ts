/**
 * A row that the cloud doesn't list was deleted, but only in the cloud that this device was in step with.
 * Another one, or an older copy of it, merely lacks the row. So the cloud counts each device's visits, and one
 * that has forgotten some gets back what it has lost.
 */
import { readLocal, readLocalJson, writeLocal } from '../local-storage';
import { rowsOf } from '../row-index';
import { markDirty } from '../store';
import type { Row, SyncedTable } from '../types';
import { cloud } from './client';
import { dropRows, markPending, noteGone } from './marks';
import { isPending } from './merge';
import { momentOf } from './moments';
import type { Answer, Stay } from './read';

interface Visit {
  visitor: string;
  visits: number;
}

export interface Meeting {
  /** This device has never been in step with this workspace. */
  isFirst: boolean;
  /** It has, but this cloud doesn't remember the last time. */
  isElsewhere: boolean;
  visit: Visit;
  isOwner: boolean;
}

const metKey = (stay: Stay) => `zodaz_cloud_init_${stay.id}`;
const visitKey = (stay: Stay) => `zodaz_cloud_visit_${stay.id}`;

/** For a device whose small memory takes nothing. */
const met = new WeakSet<Stay>();
export const hasMet = (stay: Stay) => met.has(stay) || Boolean(readLocal(metKey(stay)));

/** None for a device that is no member: to it the cloud answers every question with an empty list. */
export async function visitCloud(stay: Stay): Promise<Meeting | undefined> {
  const last = readLocalJson<Visit>(visitKey(stay));
  const { data, error } = await cloud.raw!.rpc('visit_workspace', { code: stay.id, ...last });
  if (error) throw error;
  if (!data) return undefined;
  const { is_owner: isOwner, ...visit } = data as Visit & { is_owner: boolean };
  const isElsewhere = Boolean(last) && last?.visitor !== visit.visitor;
  return { isFirst: !hasMet(stay), isElsewhere, visit, isOwner };
}

/** From here on, what this cloud lacks counts as deleted. */
export function rememberMeeting(stay: Stay, { visit }: Meeting): void {
  met.add(stay);
  writeLocal(metKey(stay), '1');
  writeLocal(visitKey(stay), JSON.stringify(visit));
}

function sendAsNew(table: SyncedTable, row: Row): void {
  // What another cloud had of it is no version of this one's.
  noteGone(row.id);
  row._base = undefined;
  markPending(table, row);
}

function giveBack(table: SyncedTable, { heads, changed }: Answer): void {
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

/**
 * Before a whole read is laid over the device's rows: what the cloud has never had or has lost is marked to go
 * up, and what the program had put into an empty workspace goes when the workspace isn't empty after all.
 * Returns the ids of the rows that went.
 */
export function meet(answers: ReadonlyMap<SyncedTable, Answer>, { isFirst, isElsewhere }: Meeting) {
  const isEmpty = [...answers.values()].every(({ heads }) => !heads.length);
  const dropped = new Map<SyncedTable, string[]>();
  for (const [table, answer] of answers) {
    // Somebody must be able to log in.
    const hasNobody = table === 'cal_users' && !answer.heads.length;
    const seeds = isEmpty || hasNobody ? [] : rowsOf(table).filter((row) => row._isSeed);
    dropRows(table, seeds);
    if (seeds.length)
      dropped.set(
        table,
        seeds.map(({ id }) => id),
      );
    if (isElsewhere) giveBack(table, answer);
    else if (hasNobody || (isFirst && !answer.heads.length)) {
      for (const row of rowsOf(table)) if (!isPending(row) && !row.is_deleted) sendAsNew(table, row);
    }
  }
  return dropped;
}
