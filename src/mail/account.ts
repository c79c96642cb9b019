/**
 * The open firm's outgoing mail account on this PC. The host keeps it, the password sealed, sends with it, and puts it away
 * while another firm is open.
 */

import type { MailAccount } from '../../main/channels';
import { emitter } from '../core/emitter';
import { hostBridge } from '../core/host';
import { state } from '../core/state';
import { isStaffDevice } from '../core/sync';
import { hasFinancePermission } from '../core/user/rights';
import { requireAdministrator } from '../people/finance-lock';
import { isAdministratorHere } from '../people/pins';

export const DEFAULT_SMTP_PORT = 465;
/** Signs the reminders to the firm's own people, unless somebody has chosen another name. */
export const REMINDER_SENDER = '누브라 AI 비서 일정알림';
export const mailAccountChanged = emitter();

export function getMailAccount(): MailAccount {
  const { smtpHost = '', smtpPort, smtpUser = '', smtpPass = '', smtpFromName = '' } = state.config;
  const port = Number(smtpPort) || DEFAULT_SMTP_PORT;
  return { host: smtpHost, port, user: smtpUser, pass: smtpPass, fromName: smtpFromName };
}

export const hasMailAccount = () => Boolean(state.config.smtpUser && state.config.smtpPass);

/**
 * Whether the person here may read, test and change the account. An administrator's is his own; on his own PC an employee
 * enters one for himself.
 */
export function mayUseMailAccount(): boolean {
  const isAdministrators = hasMailAccount() && !state.config.smtpOfStaff;
  return isAdministratorHere() || (!isAdministrators && (isStaffDevice() || hasFinancePermission()));
}

export const requireMailAccount = (retry?: () => unknown) =>
  mayUseMailAccount() || requireAdministrator('메일 발송 계정 설정', retry);

/** The saved password, if it was entered for this server. */
export const passwordFor = (host: string) => {
  const saved = getMailAccount();
  return host.trim() === saved.host ? saved.pass : '';
};

/** False when there is no host or it couldn't write; the previous account then stays. */
export async function saveMailAccount({ host, port, user, pass, fromName }: MailAccount): Promise<boolean> {
  const saved = await hostBridge()?.saveConfig?.({
    smtpHost: host.trim(),
    smtpPort: port || DEFAULT_SMTP_PORT,
    smtpUser: user.trim(),
    smtpPass: pass.trim(),
    smtpFromName: fromName.trim(),
    smtpOfStaff: !isAdministratorHere(),
  });
  if (!saved) return false;
  state.config = saved;
  mailAccountChanged.emit();
  return true;
}
