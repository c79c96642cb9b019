/*
 * Puts the key card into the settings and, in wrap, ties app events to the keys: cloud and history
 * events start a sync, while a workspace switch only announces changed keys.
 */
import { cloudReloaded, outsideHistoryReceived, workspaceChanged } from '../core/app-events';
import type { Feature } from '../shell/feature';
import { aiKeysChanged } from './health';
import { syncKeyEntries } from './keys/key-entries';
import { hasUnsentKeys } from './keys/key-marks';
import { AiKeyCard } from './screens/settings-card';

export const aiEngine: Feature = {
  name: 'ai-engine',
  settings: [{ order: 50, Card: AiKeyCard }],
  wrap() {
    cloudReloaded.on(({ mayHaveMissed }) => {
      if (mayHaveMissed || hasUnsentKeys()) void syncKeyEntries();
    });
    outsideHistoryReceived.on((type) => type.endsWith('_ai_key') && syncKeyEntries());
    // Keys are stored by workspace name, so a switch changes them without a write.
    workspaceChanged.on(aiKeysChanged.emit);
  },
};
