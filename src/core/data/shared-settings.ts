/**
 * Settings of the whole firm travel as audit rows: each save adds a row with the setting's action. A device keeps
 * only the newest audit rows of all kinds, which may hold none of a setting, so the cloud is asked by action.
 */
import { state } from '../state';
import { cloud, connectedSession, messageOf, recordAudit } from '../sync';
import { connectionStatus } from '../sync/transfer/status';
import type { AuditLog } from '../types';

const TARGET_TYPE = 'system_setting';
/** Several, because devices' clocks differ: the newest by its time need not be the last one written. */
const FETCHED_ROWS = 5;

export const publishSetting = (action: string, id: string, title: string, value: unknown) =>
  recordAudit(action, TARGET_TYPE, id, title, null, value);

export const knownSettingRows = (action: string): AuditLog[] =>
  state.auditLogs.filter((row) => row.action_type === action && row.target_type === TARGET_TYPE);

/** Newest first; none without a cloud. Undefined when there is one and it hasn't answered for this workspace. */
export async function fetchSettingRows(action: string): Promise<AuditLog[] | undefined> {
  if (connectionStatus().connection === 'none') return [];
  const session = connectedSession();
  if (!session || !cloud.scoped) return undefined;
  const { data, error } = await cloud.scoped
    .from('cal_audit_logs')
    .select('*')
    .eq('target_type', TARGET_TYPE)
    .eq('action_type', action)
    .order('created_at', { ascending: false })
    .limit(FETCHED_ROWS);
  if (error) console.warn('Setting lookup warning:', messageOf(error));
  return data && session === connectedSession() ? (data as AuditLog[]) : undefined;
}
