/** Since when this device has each of the workspace's keys, and which changes the cloud hasn't seen yet. */
import { readLocalJson, writeLocal } from '../../core/device/local-storage';
import type { StoredKey } from '../../core/device/stored';
import { state } from '../../core/state';
import type { ProviderId } from '../models/providers';

export interface KeyMark {
  since: string;
  isUnsent?: boolean;
  /** A colleague has typed it: it serves the firm's calendar here, and no other. */
  isFirms?: boolean;
}

/** As it stands in the names under which keys are stored. */
export const workspaceName = () => String(state.workspaceId ?? '').trim() || 'default';

const marksKey = (): StoredKey => `zodaz_ai_key_marks_${workspaceName()}`;
export const readMarks = (): Partial<Record<ProviderId, KeyMark>> => Object(readLocalJson(marksKey()));

export const hasUnsentKeys = () => Object.values(readMarks()).some(({ isUnsent }) => isUnsent);

export const markKey = (provider: ProviderId, mark: KeyMark) =>
  writeLocal(marksKey(), JSON.stringify({ ...readMarks(), [provider]: mark }));

/** The user has just changed the key: later than the one before, however wrong the devices' clocks are. */
export function markChanged(provider: ProviderId, isUnsent: boolean): void {
  const last = Date.parse(readMarks()[provider]?.since ?? '') || 0;
  markKey(provider, { since: new Date(Math.max(Date.now(), last + 1)).toISOString(), isUnsent });
}
