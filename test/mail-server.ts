/** A mail provider on this machine: takes mails of anyone who knows the password, and keeps them. */
import type { AddressInfo } from 'node:net';
import { type ParsedMail, simpleParser } from 'mailparser';
import { SMTPServer } from 'smtp-server';

/**
 * `recipients` come from the envelope, which may differ from the addresses in the mail's own
 * headers.
 */
export interface ReceivedMail {
  mail: ParsedMail;
  raw: string;
  login: string;
  recipients: string[];
}

export async function startMailServer(certificate: { key: string; cert: string }, password: string) {
  const received: ReceivedMail[] = [];
  const server = new SMTPServer({
    ...certificate,
    secure: true,
    authMethods: ['LOGIN'],
    onAuth: (login, _session, done) =>
      login.password === password ? done(null, { user: login.username }) : done(new Error('Wrong password')),
    async onData(stream, { user, envelope }, done) {
      const raw = Buffer.concat(await stream.toArray());
      const recipients = envelope.rcptTo.map(({ address }) => address);
      // The mail is parsed and kept before `done` is called, so a sender who hears of success can
      // count on finding it in `received`.
      received.push({ mail: await simpleParser(raw), raw: raw.toString(), login: String(user), recipients });
      done(null, 'queued as 4711');
    },
  });
  // Port 0 lets the system pick a free one, which is known only after `listening`. The returned
  // `received` is the live array, so later mails appear in it too.
  const listening = server.listen(0, '127.0.0.1');
  await new Promise((resolve) => listening.once('listening', resolve));
  return {
    port: (listening.address() as AddressInfo).port,
    received,
    stop: () => server.close(),
  };
}
