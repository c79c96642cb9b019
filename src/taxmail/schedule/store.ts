/**
 * The workspace's rule list. It is kept in localStorage and in the host's configuration, and travels to the other
 * devices as a shared setting. The newest copy replaces the others whole.
 */
import { instant } from '../../core/dates';
import { emitter } from '../../core/emitter';
import { saveHostConfig } from '../../core/host';
import { readLocalJson, writeLocal } from '../../core/local-storage';
import { fetchSettingRows, knownSettingRows, publishSetting } from '../../core/shared-settings';
import { state } from '../../core/state';
import type { AuditLog } from '../../core/types';
import { readRule, type StatementScheduleRule } from './rule';

const ACTION = 'PSM_AUTO_EMAIL_SCHEDULES';

interface StatementScheduleList {
  updatedAt: string;
  rules: unknown[];
}
type Copy = Partial<StatementScheduleList> | undefined;

export const rulesChanged = emitter();

const storageKey = () => `psm_auto_stmt_schedules_v1_${state.workspaceId || 'default'}`;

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

const currentList = () => newestOf([...deviceCopies(), ...knownSettingRows(ACTION).map(copyIn)]);

export const loadPsmAutoSchedules = (): StatementScheduleRule[] =>
  (currentList()?.rules ?? []).flatMap((rule) => (rule && typeof rule === 'object' ? readRule(rule) : []));

function keepOnDevice({ updatedAt, rules }: StatementScheduleList): void {
  writeLocal(storageKey(), JSON.stringify({ updatedAt, rules }));
  const psmAutoStmtSchedules = { workspaceId: state.workspaceId, updatedAt, rules };
  state.config = { ...state.config, psmAutoStmtSchedules };
  void saveHostConfig({ psmAutoStmtSchedules });
  rulesChanged.emit();
}

export function savePsmAutoSchedules(rules: readonly StatementScheduleRule[]): void {
  // Later than the list that it replaces, also when that came from a PC whose clock is ahead.
  const updatedAt = new Date(Math.max(Date.now(), instant(currentList()?.updatedAt) + 1)).toISOString();
  const list = { updatedAt, rules: [...rules] };
  keepOnDevice(list);
  void publishSetting(
    ACTION,
    'psm_auto_stmt_schedules',
    `거래명세서 예약·자동발송 규칙 (${rules.length}건)`,
    list,
  );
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

/** Keeps another device's newer list, since its audit row will drop out of this device's history. */
export function adoptNewerRules(rows: readonly AuditLog[] = knownSettingRows(ACTION)): void {
  if (!rows.length) return;
  const own = newestOf(deviceCopies());
  const newest = newestOf([own, ...rows.map(copyIn)]);
  if (newest && newest !== own) keepOnDevice(newest);
}

/** False when there is a cloud and it can't be asked: the list may then be out of date. */
export async function refreshRules(): Promise<boolean> {
  const rows = await fetchSettingRows(ACTION);
  if (rows) adoptNewerRules(rows);
  return rows !== undefined;
}
