/** Connects the drawer with the parts of the program that open it. */
import { keyPanelOpen, showDrawerForKeys } from '../../ai-engine/screens/wizard';
import { makeWayOnPhone } from '../../shell/panels-on-phone';
import { memoryPanelRequested } from '../memory/memory';
import { showMemoryPanel } from './memory-panel';
import { drawer } from './panel';
import { keepChat } from './stored-chat';
import { followPopout, showDrawer } from './window';

export function connectDrawer(): void {
  keepChat();
  followPopout();
  makeWayOnPhone(drawer);
  // Keys and memory take turns in the drawer: the memory panel is put away here, and the key panel
  // in the handler below, before `showDrawer` docks an open pop-out or else opens the drawer.
  showDrawerForKeys.fill(() => {
    showMemoryPanel(false);
    showDrawer();
  });
  memoryPanelRequested.on(() => {
    keyPanelOpen.set(false);
    showMemoryPanel(true);
    showDrawer();
  });
}
