/*
 * Joins the assistant to the shell: its layers, regions and phone chip are declared as data, while
 * wrap connects the listeners and hooks between its modules. The key panel and the memory panel
 * share the drawer, so opening one puts the other away.
 */
import { keyPanelOpen, showDrawerForKeys } from '../ai-engine/screens/wizard';
import type { Feature } from '../shell/feature';
import { makeWayOnPhone } from '../shell/panels-on-phone';
import { followFinanceRight } from './conversation';
import { followRenamesInAdminFacts, readWithNewRights } from './memory/administrators';
import {
  followMemoryOfOthers,
  followRenamedParties,
  memoryPanelRequested,
  syncAiSecretaryMemoriesWithCloud,
} from './memory/memory';
import { handleUserCommand } from './pipeline';
import { QuoteBar } from './quote-bar/quote-bar';
import { followStudio } from './quote-bar/run';
import { answeringRefusals, hearRefusals } from './refusals';
import { AssistantButton, AssistantDrawer, ButtonRoom, PhoneAssistantButton } from './screen/drawer';
import { showMemoryPanel } from './screen/memory-panel';
import { drawer } from './screen/panel';
import { keepChat } from './screen/stored-chat';
import { followPopout, showDrawer } from './screen/window';

export const aiSecretary: Feature = {
  name: 'ai-secretary',
  layers: [AssistantDrawer, AssistantButton],
  phoneChips: [{ order: 50, Chip: PhoneAssistantButton }],
  regions: { 'below-day': ButtonRoom, 'studio-form': QuoteBar },
  wrap() {
    hearRefusals();
    // Each call of handleUserCommand now runs inside answeringRefusals, with its arguments passed
    // on unchanged.
    handleUserCommand.wrap('refusals', (inner, ...order) => answeringRefusals(() => inner(...order)));
    followFinanceRight();
    followMemoryOfOthers();
    followRenamedParties();
    followRenamesInAdminFacts();
    readWithNewRights();
    keepChat();
    followPopout();
    makeWayOnPhone(drawer);
    // Supplies the body of a hook that the key wizard declares, so the wizard needn't import the
    // drawer. The memory panel is hidden before the drawer shows.
    showDrawerForKeys.fill(() => {
      showMemoryPanel(false);
      showDrawer();
    });
    memoryPanelRequested.on(() => {
      // The reverse of the hook above: without this the key panel could stay open beside the
      // memory panel.
      keyPanelOpen.set(false);
      showMemoryPanel(true);
      showDrawer();
    });
    followStudio();
  },
  afterConnect: [syncAiSecretaryMemoriesWithCloud],
};
