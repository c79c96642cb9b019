import type { Feature } from '../shell/feature';
import { followFinanceRight } from './conversation';
import {
  followMemoryOfOthers,
  followRenamedParties,
  syncAiSecretaryMemoriesWithCloud,
} from './memory/memory';
import { handleUserCommand } from './pipeline';
import { QuoteBar } from './quote-bar/quote-bar';
import { followStudio } from './quote-bar/run';
import { answeringRefusals, hearRefusals } from './refusals';
import { AssistantButton, AssistantDrawer, ButtonRoom, PhoneAssistantButton } from './screen/drawer';
import { connectDrawer } from './screen/start';

export const aiSecretary: Feature = {
  name: 'ai-secretary',
  layers: [AssistantDrawer, AssistantButton],
  phoneChips: [{ order: 50, Chip: PhoneAssistantButton }],
  regions: { 'below-day': ButtonRoom, 'studio-form': QuoteBar },
  wrap() {
    hearRefusals();
    handleUserCommand.wrap('refusals', (inner, ...order) => answeringRefusals(() => inner(...order)));
    followFinanceRight();
    followMemoryOfOthers();
    followRenamedParties();
    connectDrawer();
    followStudio();
  },
  afterConnect: [syncAiSecretaryMemoriesWithCloud],
};
