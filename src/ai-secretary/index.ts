import type { Feature } from '../shell/feature';
import { followFinanceRight } from './conversation';
import { followMemoryOfOthers, syncAiSecretaryMemoriesWithCloud } from './memory/memory';
import { AssistantButton, AssistantDrawer, ButtonRoom, PhoneAssistantButton } from './screen/drawer';
import { connectDrawer } from './screen/start';
import './pipeline';
import { QuoteBar } from './quote-bar/quote-bar';
import { followStudio } from './quote-bar/run';

export const aiSecretary: Feature = {
  name: 'ai-secretary',
  layers: [AssistantDrawer, AssistantButton],
  phoneChips: [{ order: 50, Chip: PhoneAssistantButton }],
  regions: { 'below-day': ButtonRoom, 'studio-form': QuoteBar },
  wrap() {
    followFinanceRight();
    followMemoryOfOthers();
    connectDrawer();
    followStudio();
  },
  afterConnect: [syncAiSecretaryMemoriesWithCloud],
};
