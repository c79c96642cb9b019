/** The events of the lower layers. A sender doesn't know its listeners. */
import { emitter } from './emitter';
import type { Row, SyncedTable } from './types';

export interface RowsChange {
  table: SyncedTable;
  /** Added, changed or removed rows; undefined when any row may have changed, as after a load. */
  ids?: readonly string[];
  /** `local`: changed in this window. `remote`: by another device or window, or loaded from the store. */
  source: 'local' | 'remote';
}

/** Emitted through `announceRows` (derived.ts), after `state` has changed. */
export const rowsChanged = emitter<RowsChange>();
/** A change of this device met a colleague's. Where both changed the same, only one of the two values holds. */
export const changesCombined = emitter<{ table: SyncedTable; own: Row; theirs: Row; merged: Row }>();
/**
 * The cloud has taken the present or an earlier version of rows that this device has changed. `added`: those that it
 * didn't have.
 */
export const rowsAccepted = emitter<{
  table: SyncedTable;
  ids: readonly string[];
  added: readonly string[];
}>();
/** Another workspace was entered: what is remembered of the former one's rows is for nobody any more. */
export const workspaceEntered = emitter();
/** Another workspace was entered and has its name, or this one was renamed. */
export const workspaceChanged = emitter();
/** Another user works here, or the user's rights have changed. */
export const userChanged = emitter();
/** Another user or firm is about to take this window over: what is open and half-typed is put away. */
export const deskLeft = emitter();
/** The next user and firm are known. */
export const deskTaken = emitter();
/** Local midnight has passed. */
export const dayChanged = emitter();
/** Every 15 seconds. */
export const schedulerTicked = emitter();
/** `renderAll` was called. */
export const redrawRequested = emitter();
/** The workspace's realtime channel is open, for the first time or again. */
export const channelOpened = emitter();
/**
 * A reload from the cloud has read every table. Rows that a reload doesn't read need their own query only when
 * `mayHaveMissed`: the change feeds weren't running all the time since the last one.
 */
export const cloudReloaded = emitter<{ mayHaveMissed: boolean }>();
/** A row of the audit table came in that is no entry of the history: it has this `target_type`. */
export const outsideHistoryReceived = emitter<string>();
/** A message of another device on the workspace's realtime channel. */
export const broadcastReceived = emitter<{ event: string; payload: Record<string, unknown> }>();
/** A device of the workspace has come online or gone, or another user works there. */
export const presenceChanged = emitter();
