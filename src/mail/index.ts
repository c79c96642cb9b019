/*
 * Wires mail into app events, so account changes redraw the frame and mail-log changes rerun the
 * key bookkeeping done at start.
 */
import { rowsChanged, workspaceEntered } from '../core/app-events';
import type { Feature } from '../shell/feature';
import { frameChanged } from '../shell/frame/use-frame';
import { mailAccountChanged } from './account';
import { MAILS } from './log';
import { rememberUsedKeys } from './used-keys';

export const mail: Feature = {
  name: 'mail',
  wrap() {
    mailAccountChanged.on(() => frameChanged.emit());
    // Entering another workspace changes the account without a save, so listeners are told here.
    workspaceEntered.on(() => mailAccountChanged.emit());
    rowsChanged.on(({ table }) => table === MAILS && rememberUsedKeys());
  },
  start: [rememberUsedKeys],
};
