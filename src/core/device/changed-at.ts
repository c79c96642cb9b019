/** When the lists and records that carry no time of their own were last changed on this PC: of two versions the later counts. */
import { now } from '../values/dates';
import { readLocalJson, writeLocal } from './local-storage';
import type { StoredKey } from './stored';

type ChangeTimes = Readonly<Record<string, string>>;

const keyOf = (workspaceId: string): StoredKey => `zodaz_changed_at_${workspaceId}`;
export const changeTimes = (workspaceId: string): ChangeTimes => readLocalJson(keyOf(workspaceId)) ?? {};

export const keepChangeTimes = (workspaceId: string, times: ChangeTimes) =>
  void writeLocal(keyOf(workspaceId), JSON.stringify(times));

export const noteChange = (workspaceId: string, name: string) =>
  keepChangeTimes(workspaceId, { ...changeTimes(workspaceId), [name]: now() });
