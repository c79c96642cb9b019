/** The one outgoing mail account of this PC. The host keeps it, the password sealed, and sends with it. */

import { emitter } from '../core/emitter';
import { hostBridge } from '../core/host';
import { state } from '../core/state';

export interface MailAccount {
  host: string;
  port: number;
  user: string;
  pass: string;
  fromName: string;
}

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

/** False when there is no host or it couldn't write; the previous account then stays. */
export async function saveMailAccount({ host, port, user, pass, fromName }: MailAccount): Promise<boolean> {
  const saved = await hostBridge()?.saveConfig?.({
    smtpHost: host.trim(),
    smtpPort: port || DEFAULT_SMTP_PORT,
    smtpUser: user.trim(),
    smtpPass: pass.trim(),
    smtpFromName: fromName.trim(),
  });
  if (!saved) return false;
  state.config = saved;
  mailAccountChanged.emit();
  return true;
}
