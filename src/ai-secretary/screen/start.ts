/** Connects the drawer with the parts of the program that open it. */
import { keyPanelOpen, showDrawerForKeys } from '../../ai-engine/screens/wizard';
import { deskCleared } from '../../people/clear-desk';
import { makeWayOnPhone } from '../../shell/panels-on-phone';
import { memoryPanelRequested } from '../memory/memory';
import { composer } from './composer';
import { showMemoryPanel } from './memory-panel';
import { drawer } from './panel';
import { keepChat } from './stored-chat';
import { followPopout, showDrawer } from './window';

export function connectDrawer(): void {
  keepChat();
  followPopout();
  makeWayOnPhone(drawer);
  deskCleared.on(() => composer.patch({ text: '' }));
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
