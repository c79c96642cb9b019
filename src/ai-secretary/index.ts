import type { Feature } from '../shell/feature';
import { forgetForOthers } from './conversation';
import { AssistantButton, AssistantDrawer } from './face/drawer';
import { connectDrawer } from './face/start';
import { followMemoryOfOthers, syncAiSecretaryMemoriesWithCloud } from './memory/memory';
import './pipeline';

export const aiSecretary: Feature = {
  name: 'ai-secretary',
  layers: [AssistantDrawer, AssistantButton],
  wrap() {
    forgetForOthers();
    followMemoryOfOthers();
    connectDrawer();
  },
  afterConnect: [syncAiSecretaryMemoriesWithCloud],
};
