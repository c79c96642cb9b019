/**
 * The workspace's rule list. It is kept in localStorage and in the host's configuration, and travels to the other
 * devices as a shared setting. The newest copy replaces the others whole, so a change is published only after the
 * cloud was asked for its list, and is applied on top of that.
 */

import { backsUp } from '../../backups/parts';
import { fetchSettingRows, knownSettingRows, publishSetting } from '../../core/data/shared-settings';
import { readLocalJson, writeLocal } from '../../core/device/local-storage';
import type { StoredKey } from '../../core/device/stored';
import { emitter } from '../../core/emitter';
import { saveHostConfig } from '../../core/host';
import { state } from '../../core/state';
import { sameValue } from '../../core/sync/merge/values';
import { hasProvenFinance } from '../../core/sync/transfer/owner';
import type { AuditLog } from '../../core/types';
import { instant } from '../../core/values/dates';
import {
  isSameMailing,
  mergeRules,
  readRule,
  restoredRules,
  type StatementScheduleRule,
  withRecipient,
} from './rule';

const ACTION = 'PSM_AUTO_EMAIL_SCHEDULES';

interface StatementScheduleList {
  updatedAt: string;
  rules: unknown[];
  /** While this device has unpublished changes: the shared list that they were made to. */
  base?: StatementScheduleList;
}
type Copy = Partial<StatementScheduleList> | undefined;

export const rulesChanged = emitter();

const storageKey = (): StoredKey => `psm_auto_stmt_schedules_v1_${state.workspaceId || 'default'}`;

function deviceCopies(): Copy[] {
  const configured = state.config.psmAutoStmtSchedules;
  return [
    readLocalJson<Copy>(storageKey()),
    configured?.workspaceId === state.workspaceId ? configured : undefined,
  ];
}

const copyIn = (row: AuditLog): Copy => ({ updatedAt: row.created_at, ...(row.after_data as Copy) });

/** Of equally new copies, the first. */
const newestOf = (copies: readonly Copy[]) =>
  copies
    .filter((copy): copy is StatementScheduleList => Array.isArray(copy?.rules))
    .sort((a, b) => instant(b.updatedAt) - instant(a.updatedAt))[0];

function currentList(): StatementScheduleList {
  const own = newestOf(deviceCopies());
  if (own?.base) return own;
  return newestOf([own, ...knownSettingRows(ACTION).map(copyIn)]) ?? { updatedAt: '', rules: [] };
}

function rulesOf({ rules }: StatementScheduleList): StatementScheduleRule[] {
  const stored = rules.filter((rule) => rule && typeof rule === 'object') as Partial<StatementScheduleRule>[];
  return stored.map((rule) => readRule(withRecipient(rule, stored)));
}

export const loadPsmAutoSchedules = () => rulesOf(currentList());

/** What a PC notes after a scheduled mail stays on it while the cloud takes no rules from it. */
export const hasUnpublishedRules = () => currentList().base !== undefined && hasProvenFinance();

/** Later than these lists, also when one came from a PC whose clock is ahead. */
const stampAfter = (...lists: StatementScheduleList[]) =>
  new Date(Math.max(Date.now(), ...lists.map(({ updatedAt }) => instant(updatedAt) + 1))).toISOString();

function keepOnDevice(list: StatementScheduleList): void {
  writeLocal(storageKey(), JSON.stringify(list));
  const psmAutoStmtSchedules = { ...list, workspaceId: state.workspaceId };
  state.config = { ...state.config, psmAutoStmtSchedules };
  void saveHostConfig({ psmAutoStmtSchedules });
  rulesChanged.emit();
}

export function savePsmAutoSchedules(rules: readonly StatementScheduleRule[]): void {
  const current = currentList();
  keepOnDevice({ updatedAt: stampAfter(current), rules: [...rules], base: current.base ?? current });
  void refreshRules();
}

/** Changes the rule as it is now. False when it is gone. */
export function changeRule(
  id: string,
  change: (rule: StatementScheduleRule) => Partial<StatementScheduleRule>,
): boolean {
  const rules = loadPsmAutoSchedules();
  if (!rules.some((rule) => rule.id === id)) return false;
  savePsmAutoSchedules(rules.map((rule) => (rule.id === id ? { ...rule, ...change(rule) } : rule)));
  return true;
}

/** Its rules travel as audit rows, which no restore reads. */
export const backUpRules = () =>
  backsUp('statement-rules', {
    read: loadPsmAutoSchedules,
    restore(copy, { isMerge, nameOf }) {
      const rules = rulesOf({ updatedAt: '', rules: Array.isArray(copy) ? copy : [] });
      const named = rules.map((rule) => ({ ...rule, vendorName: nameOf(rule.vendorName) }));
      const present = loadPsmAutoSchedules();
      const restored = restoredRules(named, present, isMerge);
      if (!sameValue(restored, present)) savePsmAutoSchedules(restored);
    },
    put: (rules) => savePsmAutoSchedules((rules as StatementScheduleRule[] | undefined) ?? []),
  });

/** A rule under the former name would find nothing to send. */
export function renamePartyInRules({ former, name }: { former: string; name: string }): void {
  const rules = loadPsmAutoSchedules();
  if (!rules.some(({ vendorName }) => vendorName === former)) return;
  savePsmAutoSchedules(
    rules.flatMap((rule) => {
      if (rule.vendorName !== former) return rule;
      const renamed = { ...rule, vendorName: name };
      // The party may have been merged into one that has such a rule.
      return rules.some((other) => isSameMailing(other, renamed)) ? [] : renamed;
    }),
  );
}

/** Keeps another device's newer list, since its audit row will drop out of this device's history. */
export function adoptNewerRules(rows: readonly AuditLog[] = knownSettingRows(ACTION)): void {
  if (!rows.length) return;
  const own = newestOf(deviceCopies());
  const shared = own?.base ?? own;
  const newest = newestOf([shared, ...rows.map(copyIn)]);
  if (!newest || newest === shared) return;
  if (own?.base) {
    const rules = mergeRules(rulesOf(own.base), rulesOf(own), rulesOf(newest));
    keepOnDevice({ updatedAt: stampAfter(own, newest), rules, base: newest });
  } else keepOnDevice(newest);
}

function publishRules(): void {
  const own = currentList();
  if (!own.base || !hasProvenFinance()) return;
  const list = { updatedAt: stampAfter(own), rules: own.rules };
  keepOnDevice(list);
  const title = `거래명세서 예약·자동발송 규칙 (${list.rules.length}건)`;
  void publishSetting(ACTION, 'psm_auto_stmt_schedules', title, list);
}

/**
 * Takes the cloud's list and publishes this device's changes. False when there is a cloud and it can't be asked:
 * the list may then be out of date.
 */
export async function refreshRules(): Promise<boolean> {
  const rows = await fetchSettingRows(ACTION);
  if (!rows) return false;
  adoptNewerRules(rows);
  publishRules();
  return true;
}
