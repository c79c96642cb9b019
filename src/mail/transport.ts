/** How this copy gets a mail out: through the host's SMTP client, through a web hook, or not at all. */

import type { Outcome } from '../../main/channels';
import { readLocal } from '../core/device/local-storage';
import { fetchWithTimeout } from '../core/fetch';
import { hostBridge, isDesktop } from '../core/host';
import type { EmailLog } from '../core/types';
import { hasMailAccount } from './account';

const WAITING_FOR_PC = '클라우드 발송 대기중 (PC 데스크톱 앱 실행 시 자동 발송됨)';
const WAITING_FOR_ACCOUNT = 'SMTP 계정(이메일) 또는 앱 비밀번호가 설정되지 않았습니다.';
const HOOK_TIMEOUT_MS = 18_000;

const hookUrl = () => readLocal('zodaz_smtp_webhook')?.trim();

/** A PC without an account leaves the mail to one that has one, as a phone does. */
export const canSendHere = () => (isDesktop() ? hasMailAccount() : Boolean(hookUrl()));

export const waitingText = () => (isDesktop() ? WAITING_FOR_ACCOUNT : WAITING_FOR_PC);

/** A phone leaves its mails to the office's PC. */
export const isLeftToPc = (error: string | undefined) => error === WAITING_FOR_PC;

/** The row was queued by a copy that can't send. */
export const isWaitingForSender = ({ last_error }: EmailLog) =>
  last_error === WAITING_FOR_PC || last_error === WAITING_FOR_ACCOUNT;

export async function transmit(mail: EmailLog): Promise<Outcome> {
  const message = { to: mail.recipient_email ?? '', subject: mail.subject, html: mail.body_html };
  const sendEmail = hostBridge()?.sendEmail;
  if (sendEmail) return sendEmail(message);
  const request = {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(message),
  };
  const answer = await fetchWithTimeout(hookUrl()!, request, HOOK_TIMEOUT_MS);
  return answer.ok ? { ok: true } : { ok: false, error: `HTTP ${answer.status}` };
}
