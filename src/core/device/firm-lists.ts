/**
 * The firm's lists in localStorage: item buttons, kinds of work, fixed prices, bookmarks. The host has a copy beside the store
 * file, so that they are there when that folder is taken to another PC. Which of them all devices have, and how, is in
 * `data/shared-lists.ts`.
 */

import type { AppConfig } from '../../../main/config-types';
import { workspaceEntered } from '../app-events';
import { emitter } from '../emitter';
import { hostBridge, saveHostConfig } from '../host';
import { state } from '../state';
import { isRecord } from '../values/json';
import { unionOf } from '../values/union';
import { noteChange } from './changed-at';
import {
  localChanged,
  ownsPlainKeys,
  readLocal,
  readLocalJson,
  removeLocal,
  workspaceKey,
  writeLocal,
} from './local-storage';
import { FIRM_LISTS, type FirmListName, isCollection, isOfFirstFirm, type StoredKey } from './stored';

/** They came out of a backup, from another device or with the folder of another PC. */
export const firmListsRestored = emitter();
/** The user has changed the open firm's list, or brought an earlier one back. */
export const firmListChanged = emitter<FirmListName>();

const keyOf = (name: FirmListName, workspaceId: string): StoredKey =>
  isOfFirstFirm(name) ? workspaceKey(name, workspaceId) : `${name}_${workspaceId || 'default'}`;

export const readOwnFirmList = (name: FirmListName): unknown => readLocalJson(keyOf(name, state.workspaceId));

const FIRST_LISTS_OF = 'zodaz_first_lists_workspace';
/** The lists of this PC's first calendar are this firm's too, until it has its own. */
export const giveFirstLists = (workspaceId: string) => void writeLocal(FIRST_LISTS_OF, workspaceId);
export const areFirstListsGiven = () => readLocal(FIRST_LISTS_OF) !== null;
const hasFirstLists = () =>
  ownsPlainKeys(state.workspaceId) || readLocal(FIRST_LISTS_OF) === state.workspaceId;

export const readFirmList = (name: FirmListName): unknown =>
  readOwnFirmList(name) ?? (isOfFirstFirm(name) && hasFirstLists() ? readLocalJson(name) : undefined);

/** False when localStorage refuses. */
export function writeFirmList(name: FirmListName, list: unknown): boolean {
  const isKept = writeLocal(keyOf(name, state.workspaceId), JSON.stringify(list));
  if (isKept) {
    noteChange(state.workspaceId, name);
    firmListChanged.emit(name);
  }
  return isKept;
}

/** The host's configuration has room for the lists of one firm, which is the PC's first. */
export const firmConfig = (): Partial<AppConfig> | undefined => (hasFirstLists() ? state.config : undefined);
export async function saveFirmConfig(lists: Partial<AppConfig>): Promise<void> {
  if (firmConfig()) await saveHostConfig(lists);
}

/** Where the open firm's list lies, for those who read it by themselves. */
export const firmListKey = (name: FirmListName) => keyOf(name, state.workspaceId);

export function readFirmLists(workspaceId: string): Partial<Record<FirmListName, unknown>> {
  const lists = FIRM_LISTS.map((name) => [name, readLocalJson(keyOf(name, workspaceId))] as const);
  return Object.fromEntries(lists.filter(([, list]) => list !== undefined));
}

/** All entries of both; of two versions of the same, that of `first`. What isn't such a list is left out. */
export function unionOfLists(name: FirmListName, first: unknown, second: unknown): unknown {
  const [sound, other] = [first, second].filter(isCollection(name) ? isRecord : Array.isArray);
  return unionOf(sound, other);
}

/** Of an entry that both have, the copy's version comes back, unless what is here stays. What only one has is kept. */
export function restoreFirmLists(
  workspaceId: string,
  copies: unknown,
  staysPresent: (name: FirmListName) => boolean,
): void {
  for (const name of FIRM_LISTS) {
    const copy = Object(copies)[name];
    if (copy === undefined) continue;
    const key = keyOf(name, workspaceId);
    const present = readLocalJson(key);
    const list = staysPresent(name) ? unionOfLists(name, present, copy) : unionOfLists(name, copy, present);
    if (list === undefined) continue;
    writeLocal(key, JSON.stringify(list));
    if (present !== undefined && workspaceId === state.workspaceId) firmListChanged.emit(name);
  }
  firmListsRestored.emit();
}

/** The open firm's lists become exactly these. */
export function putFirmLists(lists: unknown): void {
  const present = readFirmLists(state.workspaceId);
  for (const name of FIRM_LISTS) {
    const list = Object(lists)[name];
    if (list !== undefined) writeFirmList(name, list);
    else if (present[name] !== undefined) removeLocal(keyOf(name, state.workspaceId));
  }
  firmListsRestored.emit();
}

const RECORD = 'firm_lists';
const SAVE_AFTER_MS = 1000;

async function takeFromHost(): Promise<void> {
  const { workspaceId } = state;
  const reply = await hostBridge()?.loadWorkRecord?.({ workspaceId, name: RECORD });
  const lists = Object(reply?.ok ? reply.value : undefined);
  const missing = FIRM_LISTS.filter(
    (name) => lists[name] !== undefined && readLocal(keyOf(name, workspaceId)) === null,
  );
  if (!missing.length) return;
  restoreFirmLists(workspaceId, Object.fromEntries(missing.map((name) => [name, lists[name]])), () => true);
}

/** Another firm has come, whose lists may lie there alone. */
async function bringInStep(): Promise<void> {
  await takeFromHost().catch((error) => console.warn('[firm lists]', error));
  saveOnHost();
}

const isFirmList = (key: string) => FIRM_LISTS.some((name) => key === name || key.startsWith(`${name}_`));

let pending: ReturnType<typeof setTimeout> | undefined;

function saveOnHost(): void {
  const { workspaceId } = state;
  const text = JSON.stringify(readFirmLists(workspaceId));
  hostBridge()
    ?.saveWorkRecord?.({ workspaceId, name: RECORD, text })
    .catch((error) => console.warn('[firm lists]', error));
}

/** Call it at the start. What is missing here comes from the host first. */
export async function keepFirmListsOnHost(): Promise<void> {
  if (!hostBridge()?.saveWorkRecord) return;
  await bringInStep();
  workspaceEntered.on(() => void bringInStep());
  localChanged.on((key) => {
    if (!isFirmList(key)) return;
    clearTimeout(pending);
    pending = setTimeout(saveOnHost, SAVE_AFTER_MS);
  });
}
