import type { Feature } from '../shell/feature';
import { forgetForOthers } from './conversation';
import { AssistantButton, AssistantDrawer, ButtonRoom, PhoneAssistantButton } from './face/drawer';
import { connectDrawer } from './face/start';
import { followMemoryOfOthers, syncAiSecretaryMemoriesWithCloud } from './memory/memory';
import './pipeline';
import { QuoteBar } from './quote-bar/quote-bar';
import { followStudio } from './quote-bar/run';

export const aiSecretary: Feature = {
  name: 'ai-secretary',
  layers: [AssistantDrawer, AssistantButton],
  phoneChips: [{ order: 50, Chip: PhoneAssistantButton }],
  regions: { 'below-day': ButtonRoom, 'studio-form': QuoteBar },
  wrap() {
    forgetForOthers();
    followMemoryOfOthers();
    connectDrawer();
    followStudio();
  },
  afterConnect: [syncAiSecretaryMemoriesWithCloud],
};
