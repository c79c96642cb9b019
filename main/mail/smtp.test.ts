/*
 * Tries `sendSmtpEmail` over real TLS connections against two kinds of local servers. `provider`
 * starts a mail server that takes mails in and parses them, for checking what arrives; `talker`
 * follows a small script of answers, for refusals, cut connections and silence. Both use one
 * certificate, made once for three host names. Whichever server was started last puts its closing
 * function into `stop`, which runs after each test together with the return to real timers.
 */
import { randomBytes } from 'node:crypto';
import type { AddressInfo, Server } from 'node:net';
import tls from 'node:tls';
import { generate } from 'selfsigned';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { startMailServer } from '../../test/mail-server';
import { trustedServer } from '../../test/trusted-server';
import { type OutgoingMail, sendSmtpEmail, UnconfirmedMailError } from './smtp';

let certificate: { key: string; cert: string };
let stop: (() => void) | undefined;

beforeAll(async () => {
  certificate = await trustedServer('localhost', 'smtp.naver.com', 'smtp.gmail.com');
});
afterEach(() => {
  vi.useRealTimers();
  stop?.();
});

async function provider() {
  // The server expects the password without the space that `mail.pass` contains, so every login
  // that succeeds here shows that the space is dropped before sending.
  const server = await startMailServer(certificate, 'abcdefgh');
  stop = server.stop;
  return server;
}

const portOf = async (server: Server) => {
  // `address()` gives null until the server listens, and `listen` returns before that.
  if (!server.listening) await new Promise((resolve) => server.once('listening', resolve));
  return (server.address() as AddressInfo).port;
};

const mail: Omit<OutgoingMail, 'port'> = {
  host: 'localhost',
  user: 'sign@firm.kr',
  pass: 'abcd efgh',
  fromName: '한빛간판',
  to: 'hong@client.kr',
  subject: '견적서',
  html: '<p>안녕하세요</p>',
};

test('a mail arrives as it was written, with its files byte for byte', async () => {
  const { port, received } = await provider();
  const photo = randomBytes(200_000);
  // Longer than one encoded word can hold, and with an emoji made of several code points, so the
  // subject is split over several words and has to come together again unchanged.
  const subject = '【한빛간판】 2024년 3월 거래명세표 및 시공 사진 전달드립니다 👷🏻‍♂️ (재발송)';
  const fileName = '거래명세표 "3월" (주)대성 — 아주 긴 이름을 가진 시공 현장의 최종 확정본.pdf';

  // The recipients are separated by both ";" and ",", one entry is a name without an address, and
  // one holds two addresses. Three addresses must remain, in their order. The photo's Base64 is
  // broken every 60 characters, as some sources deliver it.
  const result = await sendSmtpEmail({
    ...mail,
    port,
    fromName: '김대표, "한빛" <간판>',
    to: '홍길동 <hong@client.kr>; 김철수  ,lee@client.co.kr<kim@client.kr>',
    subject,
    html: '.\r\n..첫 줄\r\n.\r\n끝',
    attachments: [
      { filename: fileName, contentBase64: photo.toString('base64').replace(/(.{60})/g, '$1\n') },
      {
        filename: 'a.txt',
        contentBase64: Buffer.from('.\r\nQUIT').toString('base64'),
        contentType: 'text/plain',
      },
      { filename: '', contentBase64: 'AAAA' },
    ],
  });

  expect(result.messageId).toBe('250 queued as 4711');
  const { mail: arrived, raw, recipients } = received[0]!;
  const everybody = ['hong@client.kr', 'lee@client.co.kr', 'kim@client.kr'];
  expect(recipients).toEqual(everybody);
  expect(arrived.to).toMatchObject({ value: everybody.map((address) => ({ address })) });
  expect(arrived.from!.value).toEqual([{ name: '김대표, "한빛" <간판>', address: 'sign@firm.kr' }]);
  expect(arrived.subject).toBe(subject);
  // A line with a lone "." would end the message if it went out as plain text; Base64 carries it
  // through. The line ends read "\n" after parsing.
  expect(arrived.html).toBe('.\n..첫 줄\n.\n끝');
  // Three files went in, but the one without a name is read back without an entry of its own here.
  // Quotation marks in a name become "_", and a missing type becomes PDF.
  expect(arrived.attachments.map(({ filename, contentType }) => [filename, contentType])).toEqual([
    [fileName.replaceAll('"', '_'), 'application/pdf'],
    ['a.txt', 'text/plain'],
  ]);
  expect(arrived.attachments[0]!.content.equals(photo)).toBe(true);
  expect(arrived.attachments[1]!.content.toString()).toBe('.\r\nQUIT');
  // 998 characters is the limit for a line of a mail, not counting its line end.
  expect(Math.max(...raw.split('\r\n').map((line) => line.length))).toBeLessThan(998);
});

test('a mail without files is one HTML text; an account name is completed for its provider', async () => {
  const { port, received } = await provider();
  // The bare account name gets the provider's domain, and the spaces around the host do no harm.
  await sendSmtpEmail({ ...mail, port, host: ' smtp.naver.com ', user: 'hanbit', subject: '', fromName: '' });
  expect(received[0]).toMatchObject({
    login: 'hanbit@naver.com',
    mail: { subject: '(제목 없음)', html: '<p>안녕하세요</p>', attachments: [] },
  });
  expect(received[0]!.raw).toMatch(/^Content-Type: text\/html; charset=UTF-8\r$/m);
});

/** A server that answers each command by its first word; without an answer it stays silent. */
async function talker(answers: Record<string, string>, identity = certificate) {
  const heard: string[] = [];
  const server = tls.createServer(identity, (socket) => {
    // Without a listener, an error on a socket, such as a reset by the client, would be thrown and
    // end the test run.
    socket.on('error', () => {});
    const say = (text?: string) => {
      if (text === 'CUT') socket.destroy();
      else if (text) socket.write(`${text}\r\n`);
    };
    say(answers['hello'] ?? '220 ready');
    socket.setEncoding('utf8').on('data', (line: string) => {
      heard.push(line);
      // Each chunk of data counts as one command. "MAIL FROM:<…>" is looked up as `MAIL`, a Base64
      // line as itself, and the message, which starts with its date header, as `Date`.
      say(answers[line.trim().split(/[ :]/)[0]!]);
    });
  });
  server.on('tlsClientError', () => {});
  stop = () => server.close();
  return { port: await portOf(server.listen(0)), heard };
}

/**
 * The steps of a login that succeeds. User and password are keyed by their Base64 form, so the
 * script goes on only if exactly these are sent; tests overwrite single answers to make a step
 * fail.
 */
const login = {
  EHLO: '250-hello\r\n250-AUTH LOGIN\r\n250 OK',
  AUTH: '334 VXNlcm5hbWU6',
  [btoa(mail.user)]: '334 UGFzc3dvcmQ6',
  [btoa('abcdefgh')]: '235 welcome',
};

// The hint behind the arrow depends on the provider and the failed step: a refused login gets one,
// an unknown recipient does not. Of a refusal in several lines only the last is shown, and a
// password that the server repeats is replaced by "***".
test.each([
  [
    'a wrong password',
    'smtp.gmail.com',
    { ...login, [btoa('abcdefgh')]: '535 5.7.8 no' },
    /^SMTP 오류 \(535\): 535 5\.7\.8 no → Google 계정/,
  ],
  [
    'a login that is switched off',
    'smtp.naver.com',
    { AUTH: '500 Login disabled', EHLO: '250 hi' },
    /Login disabled → 네이버 메일/,
  ],
  [
    'an unknown recipient',
    'smtp.gmail.com',
    { ...login, MAIL: '250 OK', RCPT: '550 who?' },
    /^SMTP 오류 \(550\): 550 who\?$/,
  ],
  [
    'a refusal in several lines',
    'localhost',
    { hello: '421-too busy\r\n421 come back later' },
    /^SMTP 오류 \(421\): 421 come back later$/,
  ],
  [
    'a server that repeats the password',
    'localhost',
    { ...login, [btoa('abcdefgh')]: `500 ${btoa('abcdefgh')}?` },
    /^SMTP 오류 \(500\): 500 \*\*\*\?$/,
  ],
  ['a cut connection', 'localhost', { ...login, MAIL: 'CUT' }, /^SMTP 연결이 예기치 않게 종료되었습니다\.$/],
])('%s is reported', async (_what, host, answers, error) => {
  const { port } = await talker(answers);
  await expect(sendSmtpEmail({ ...mail, host, port })).rejects.toThrow(error);
});

// Only the middle case is open: the message was handed over, but no answer came. Before the
// go-ahead nothing was handed over, and a 554 is a clear refusal.
test.each([
  ['before the message', { DATA: 'CUT' }, false],
  ['after the message', { DATA: '354 go on', Date: 'CUT' }, true],
  ['with a refusal of the message', { DATA: '354 go on', Date: '554 spam' }, false],
])('a connection that ends %s: whether the mail may have arrived', async (_when, answers, isUnconfirmed) => {
  const { port } = await talker({ ...login, MAIL: '250 OK', RCPT: '250 OK', ...answers });
  const error = await sendSmtpEmail({ ...mail, port }).catch((error) => error);
  expect(error.message).toMatch(/종료되었습니다|554/);
  expect(error instanceof UnconfirmedMailError).toBe(isUnconfirmed);
});

test.each([
  [18, []],
  [35, [{ filename: 'a.pdf', contentBase64: 'AAAA' }]],
])('a server that falls silent is given up after %i seconds', async (seconds, attachments) => {
  // Just these two are faked: the sockets and the `setImmediate` below must go on in real time,
  // while the timeout's clock stands still until it is moved by hand.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { port, heard } = await talker({ hello: '220 ready', EHLO: '200 beside the point' });
  let outcome = 'waiting';
  const sent = sendSmtpEmail({ ...mail, port, attachments }).catch((error) => {
    outcome = error.message;
  });
  // Waits until the client has said its first command, so that the silence falls into the middle
  // of the conversation.
  while (!heard.length) await new Promise(setImmediate);
  // One millisecond short of the limit the mail must still be waiting; the next one ends it. The
  // limit is 18 seconds without files and 35 with one.
  await vi.advanceTimersByTimeAsync(seconds * 1000 - 1);
  expect(outcome).toBe('waiting');
  await vi.advanceTimersByTimeAsync(1);
  await sent;
  expect(outcome).toBe(`SMTP 서버 응답 시간 초과 (${seconds}초)`);
});

test('nothing is said to a server that shows a certificate of its own making or of another name', async () => {
  const forged = await generate([{ name: 'commonName', value: 'localhost' }], { algorithm: 'sha256' });
  const { port, heard } = await talker(login, { key: forged.private, cert: forged.cert });
  await expect(sendSmtpEmail({ ...mail, port })).rejects.toThrow(/self.signed/);
  // The next `talker` overwrites `stop`, so the first server has to be closed here.
  stop?.();
  const stranger = await talker(login);
  await expect(sendSmtpEmail({ ...mail, host: '127.0.0.1', port: stranger.port })).rejects.toThrow(
    /altnames/,
  );
  // Not even a greeting was sent, so neither server saw the account or the password.
  expect([...heard, ...stranger.heard]).toEqual([]);
});

// A blank password and a domain without a dot count as missing. A line break in the user or in a
// file's type would start a command or header of its own, so it is refused before anything is
// sent.
test.each([
  [{ pass: ' ' }, 'SMTP 계정(이메일) 또는 앱 비밀번호가 설정되지 않았습니다.'],
  [{ to: '김철수, hong@client' }, '유효한 수신자 이메일 주소가 없습니다.'],
  [{ user: 'a@firm.kr>\r\nRCPT TO:<b@firm.kr' }, '줄바꿈'],
  [
    { attachments: [{ filename: 'a', contentBase64: 'AAAA', contentType: 'text/plain\r\nBcc: b@firm.kr' }] },
    '형식 정보',
  ],
])('%j never reaches a server', async (change, error) => {
  const { port, heard } = await talker(login);
  await expect(sendSmtpEmail({ ...mail, port, ...change })).rejects.toThrow(error);
  expect(heard).toEqual([]);
});
