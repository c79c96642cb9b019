/** The workspace's Google key: its form, and where this device keeps it. */

import { readLocal, removeLocal, writeLocal } from '../../core/device/local-storage';
import type { StoredKey } from '../../core/device/stored';
import { saveHostConfig } from '../../core/host';
import { observable } from '../../core/observable';
import { state } from '../../core/state';
import { CLASSIC_GOOGLE_PREFIX, NEW_GOOGLE_PREFIX } from '../models/providers';
import { markChanged, workspaceName } from './key-marks';

const KEY = 'zodaz_ocr_gemini_key_';
const DEVICE_KEY: StoredKey = `${KEY}_local_device__`;
const NO_WORKSPACE_KEY: StoredKey = `${KEY}default`;

export const getWorkspaceOcrKeyStorageName = (): StoredKey => `${KEY}${workspaceName()}`;
const clearedFlag = (): StoredKey => `${KEY}cleared_${workspaceName()}`;

export const sanitizeOcrGeminiKey = (raw: unknown): string =>
  String(raw ?? '')
    .replace(/^[\s"'`]*bearer\s+/i, '')
    .replace(/[^\x21-\x7e]|["'`]/g, '');

const startsWith = (key: string, prefix: string) => key.toLowerCase().startsWith(prefix.toLowerCase());

export function isValidOcrGeminiKey(raw: unknown): boolean {
  const key = sanitizeOcrGeminiKey(raw);
  if (key.length < 20) return false;
  return (
    startsWith(key, CLASSIC_GOOGLE_PREFIX) || startsWith(key, NEW_GOOGLE_PREFIX) || /^[\w.-]{25,}$/.test(key)
  );
}

const validKey = (raw: unknown) => (isValidOcrGeminiKey(raw) ? sanitizeOcrGeminiKey(raw) : '');

/** Names a key in storage without holding it whole. */
export function getOcrKeyFingerprint(raw: unknown): string {
  const key = sanitizeOcrGeminiKey(raw);
  if (!key) return 'none';
  return `${key.slice(0, 6)}_${key.length}_${key.slice(-6)}`.replace(/[^\w.-]/g, '_');
}

/** What the user has entered into the key guide and not saved yet, and for which workspace. */
const typed = observable<{ workspace: string; text?: string }>({ workspace: '' });
export const typedGoogleKey = {
  get: () => (typed.get().workspace === workspaceName() ? typed.get().text : undefined),
  set: (text: string | undefined) => typed.set({ workspace: workspaceName(), text }),
  on: typed.on,
};

export const isGoogleKeyCleared = () => readLocal(clearedFlag()) === '1';

export function keepFirmsGoogleKey(key: string): void {
  writeLocal(getWorkspaceOcrKeyStorageName(), key);
  removeLocal(clearedFlag());
}

/** Keeps the key that was typed here for this workspace and, as a fallback for others, for this device. */
export function keepGoogleKey(key: string): void {
  keepFirmsGoogleKey(key);
  writeLocal(DEVICE_KEY, key);
}

export function forgetGoogleKey(): void {
  for (const name of [getWorkspaceOcrKeyStorageName(), DEVICE_KEY, NO_WORKSPACE_KEY]) removeLocal(name);
  writeLocal(clearedFlag(), '1');
  typedGoogleKey.set(undefined);
}

/** The key that this device keeps for the present workspace, or an empty text. */
export function keptGoogleKey(): string {
  const own = validKey(readLocal(getWorkspaceOcrKeyStorageName()));
  if (own || isGoogleKeyCleared()) return own;
  // The device's key serves a workspace without one, but doesn't become that workspace's own.
  return (
    validKey(state.config.ocrGeminiKey) ||
    validKey(readLocal(DEVICE_KEY)) ||
    validKey(readLocal(NO_WORKSPACE_KEY))
  );
}

/** The key to ask Google with, or an empty text. One that was entered and not saved counts, and is kept here. */
export function getWorkspaceOcrGeminiKey(): string {
  const entered = validKey(typedGoogleKey.get());
  if (entered) {
    keepGoogleKey(entered);
    markChanged('gemini', false);
    typedGoogleKey.set(undefined);
  }
  return keptGoogleKey();
}

/** The host's file outlives the browser's storage; a refusal leaves the device's copies. */
export const keepOnHost = (ocrGeminiKey: string) => saveHostConfig({ ocrGeminiKey }).catch(() => {});

const modeKey = (key: string): StoredKey => `gemini_aq_mode_${key.slice(-6)}`;

/** Keys of the newer form may work on the Vertex AI API only; verifying one finds out. */
export const isNewGoogleKey = (key: string) => startsWith(key, NEW_GOOGLE_PREFIX);
export const needsVertex = (key: string) => isNewGoogleKey(key) && readLocal(modeKey(key)) === 'vertex';
export const noteKeyMode = (key: string, mode: 'gla' | 'vertex') => writeLocal(modeKey(key), mode);
