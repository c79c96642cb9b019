import { rowsChanged } from '../core/app-events';
import { onWorkspaceSwitch } from '../core/user/workspace-switch';
import type { Feature } from '../shell/feature';
import { frameChanged } from '../shell/frame/use-frame';
import { mailAccountChanged } from './account';
import { MAILS } from './log';
import { rememberUsedKeys } from './used-keys';

export const mail: Feature = {
  name: 'mail',
  wrap() {
    mailAccountChanged.on(() => frameChanged.emit());
    onWorkspaceSwitch(() => mailAccountChanged.emit());
    rowsChanged.on(({ table }) => table === MAILS && rememberUsedKeys());
  },
  start: [rememberUsedKeys],
};
