/** The page's core as a device in a test has it. */
import * as browserBackups from '../src/backups/browser.ts';
import * as cloudBackups from '../src/backups/cloud.ts';
import * as restore from '../src/backups/restore.ts';
import * as revert from '../src/backups/revert.ts';
import * as save from '../src/backups/save.ts';
import * as snapshot from '../src/backups/snapshot.ts';
import * as cloud from '../src/workspaces/cloud.ts';
import * as codes from '../src/workspaces/codes.ts';
import * as enter from '../src/workspaces/enter.ts';
import * as invitation from '../src/workspaces/invitation.ts';
import * as join from '../src/workspaces/join.ts';
import * as passcode from '../src/workspaces/passcode.ts';

export { settings } from '#settings';
export * as ai from '../src/ai-engine/api.ts';
export { syncKeyEntries } from '../src/ai-engine/keys/key-entries.ts';
export * as events from '../src/core/app-events.ts';
export * as rows from '../src/core/data/rows.ts';
export { state } from '../src/core/state.ts';
export * as store from '../src/core/store/index.ts';
export * as sync from '../src/core/sync/index.ts';
export * as owner from '../src/core/sync/transfer/owner.ts';
export * as receipts from '../src/messaging/members/receipts.ts';
export * as people from '../src/people/device-user.ts';

/**
 * Merges the six modules by spreading them into one object, so a task on a device calls
 * core.backups.name whichever module holds it. Names must differ across the six: where two modules
 * export the same one, the later spread silently wins.
 */
export const backups = { ...browserBackups, ...cloudBackups, ...restore, ...revert, ...save, ...snapshot };
/**
 * Built the same way. The spread copies values once, when the bundle loads: functions work as
 * before, but a variable that its module reassigns later would keep its first value here.
 */
export const workspaces = { ...cloud, ...codes, ...enter, ...invitation, ...join, ...passcode };
