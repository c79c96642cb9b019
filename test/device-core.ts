/** The page's core as a device in a test has it. */
export { settings } from '#settings';
export * as ai from '../src/ai-engine/api.ts';
export { syncKeyEntries } from '../src/ai-engine/keys/key-entries.ts';
export * as backups from '../src/backups/api.ts';
export * as events from '../src/core/app-events.ts';
export * as rows from '../src/core/data/rows.ts';
export { state } from '../src/core/state.ts';
export * as store from '../src/core/store/index.ts';
export * as sync from '../src/core/sync/index.ts';
export * as owner from '../src/core/sync/transfer/owner.ts';
export * as receipts from '../src/messaging/members/receipts.ts';
export * as people from '../src/people/device-user.ts';
export * as workspaces from '../src/workspaces/api.ts';
