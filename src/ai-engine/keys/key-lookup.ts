/** Finds the workspace's Google key where the device itself has none: in the host's file and in the cloud. */
import { hostBridge } from '../../core/host';
import { state } from '../../core/state';
import { getWorkspaceOcrGeminiKey, isGoogleKeyCleared } from './google-key';
import { syncKeyEntries } from './key-entries';

/** An empty text when there is none. Never rejects. */
export async function ensureWorkspaceOcrGeminiKeyLoaded(): Promise<string> {
  const known = getWorkspaceOcrGeminiKey();
  if (known || isGoogleKeyCleared()) return known;
  const config = await hostBridge()
    ?.getConfig?.()
    .catch(() => undefined);
  if (config) state.config = { ...state.config, ...config };
  if (!getWorkspaceOcrGeminiKey()) await syncKeyEntries();
  return getWorkspaceOcrGeminiKey();
}
