/** Hands one mail to the user's own mail provider: SMTP inside TLS from the first byte on. */
import net from 'node:net';
import tls from 'node:tls';
import type { MailAccount, MailAttachment } from '../channels';
import { trustedRoots } from '../trusted-roots';
import { composeMessage } from './message';

export interface OutgoingMail extends MailAccount {
  to?: string;
  subject?: string;
  html?: string;
  attachments?: MailAttachment[];
}

const NAVER_DOMAIN = 'naver.com';
const GMAIL_DOMAIN = 'gmail.com';
export const NAVER_SMTP_HOST = `smtp.${NAVER_DOMAIN}`;
export const GMAIL_SMTP_HOST = `smtp.${GMAIL_DOMAIN}`;

const PROVIDER_HINTS = [
  [
    NAVER_DOMAIN,
    ' → 네이버 메일 [환경설정 → POP3/IMAP 설정 → IMAP/SMTP 사용함] 활성화 및 2단계 인증 시 [애플리케이션 비밀번호]를 확인해 주세요.',
  ],
  [GMAIL_DOMAIN, ' → Google 계정 2단계 인증 후 발급한 16자리 [앱 비밀번호]를 입력해 주세요.'],
] as const;

const CONNECTION_HINT = ' → 인터넷 연결과 메일 서버(SMTP) 주소를 확인해 주세요.';

/** Also takes addresses as they are copied from an address book: 홍길동 <hong@firm.kr>. */
const recipientsOf = (to: string) =>
  to.split(/[,;\s<>]+/).filter((piece) => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(piece));

function refuseLineBreaks(text: string, error: string): void {
  if (/[\r\n]/.test(text)) throw new Error(error);
}

export async function sendSmtpEmail(mail: OutgoingMail): Promise<{ ok: true; messageId: string }> {
  const host = mail.host.trim();
  const account = mail.user.trim();
  const user = !account.includes('@') && host.includes(NAVER_DOMAIN) ? `${account}@${NAVER_DOMAIN}` : account;
  // Providers show application passwords in groups, and people copy them so.
  const pass = mail.pass.replace(/\s/g, '');
  if (!account || !pass) throw new Error('SMTP 계정(이메일) 또는 앱 비밀번호가 설정되지 않았습니다.');
  refuseLineBreaks(user, 'SMTP 계정(이메일)에 줄바꿈이 들어 있습니다. 메일 설정을 확인해 주세요.');

  const recipients = recipientsOf(mail.to || '');
  if (!recipients.length) throw new Error('유효한 수신자 이메일 주소가 없습니다.');

  const attachments = (mail.attachments ?? []).filter((file) => file.filename && file.contentBase64);
  for (const { filename, contentType = '' } of attachments) {
    refuseLineBreaks(contentType, `첨부 파일 "${filename}"의 형식 정보가 올바르지 않습니다.`);
  }

  const domain = user.split('@')[1]?.replace(/[^A-Za-z0-9.-]/g, '') || NAVER_DOMAIN;
  const message = composeMessage({
    from: user,
    fromName: mail.fromName,
    recipients,
    domain,
    subject: mail.subject || '(제목 없음)',
    html: mail.html || '',
    attachments,
  });
  const secret = Buffer.from(pass).toString('base64');
  const messageId = await converse(host, Number(mail.port) || 465, attachments.length ? 35 : 18, secret, [
    [220, `EHLO ${domain}`],
    [250, 'AUTH LOGIN'],
    [334, Buffer.from(user).toString('base64')],
    [334, secret],
    [235, `MAIL FROM:<${user}>`],
    ...recipients.map((address): Turn => [250, `RCPT TO:<${address}>`]),
    [250, 'DATA'],
    [354, message],
    [250, 'QUIT'],
  ]);
  return { ok: true, messageId };
}

/** The connection ended after the whole message had gone out and before the server's verdict. */
export class UnconfirmedMailError extends Error {}

/** The reply code to wait for, and what to say then. */
type Turn = [code: number, answer: string];

/** Goes through the turns; resolves with the reply that the last one waited for. */
function converse(
  host: string,
  port: number,
  seconds: number,
  secret: string,
  turns: Turn[],
): Promise<string> {
  return new Promise((resolve, reject) => {
    const socket = tls.connect({
      host,
      port,
      servername: net.isIP(host) ? '' : host,
      secureContext: trustedRoots(),
    });
    const fail = (error: Error) => {
      clearTimeout(deadline);
      socket.destroy();
      reject(error);
    };
    // Only the last turn, the reply to the message, is still open.
    const breakOff = (error: Error) =>
      fail(turn === turns.length - 1 ? new UnconfirmedMailError(error.message) : error);
    const deadline = setTimeout(
      () => breakOff(new Error(`SMTP 서버 응답 시간 초과 (${seconds}초)`)),
      seconds * 1000,
    );

    let turn = 0;
    const hear = (line: string) => {
      const isContinued = line[3] === '-';
      if (line.length < 3 || isContinued || turn === turns.length) return;
      const code = Number(line.slice(0, 3));
      // A server's error message may quote the command, and with it the password.
      if (code >= 400) fail(new Error(refusal(host, code, line.replaceAll(secret, '***'))));
      const [awaited, answer] = turns[turn]!;
      if (code !== awaited) return;
      turn++;
      socket.write(`${answer}\r\n`);
      if (turn < turns.length) return;
      clearTimeout(deadline);
      socket.destroySoon();
      resolve(line);
    };

    let rest = '';
    socket.setEncoding('utf8');
    socket.on('data', (text: string) => {
      const lines = (rest + text).split('\r\n');
      rest = lines.pop()!;
      for (const line of lines) hear(line);
    });
    socket.on('error', (error) => {
      // A server with several addresses fails once for each of them.
      const [first] = error instanceof AggregateError ? error.errors : [error];
      breakOff(first.syscall ? new Error(`${first.message}${CONNECTION_HINT}`) : first);
    });
    socket.on('close', () => breakOff(new Error('SMTP 연결이 예기치 않게 종료되었습니다.')));
  });
}

function refusal(host: string, code: number, line: string): string {
  const isAboutLogin = code === 535 || /auth|password|login/i.test(line);
  const hint = isAboutLogin && PROVIDER_HINTS.find(([domain]) => host.includes(domain))?.[1];
  return `SMTP 오류 (${code}): ${line}${hint || ''}`;
}
