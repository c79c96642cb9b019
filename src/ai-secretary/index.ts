import type { Feature } from '../shell/feature';
import { forgetForOthers } from './conversation';
import { followMemoryOfOthers, syncAiSecretaryMemoriesWithCloud } from './memory/memory';
import './pipeline';

export const aiSecretary: Feature = {
  name: 'ai-secretary',
  wrap() {
    forgetForOthers();
    followMemoryOfOthers();
  },
  afterConnect: [syncAiSecretaryMemoriesWithCloud],
};
