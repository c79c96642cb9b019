/*
 * Starts the program once and drives both tests through that one instance, against a mail server
 * in this process and a temporary folder. The certificate made in the setup serves the mail server
 * and is also written to the file that the program gets as an extra root, so a connection to
 * `localhost` is accepted. The settings name the folder before the program starts, which is the
 * state the second test counts on.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { HOST_ID } from '../main/host';
import { askHost } from './bridge';
import { startMailServer } from './mail-server';
import { type Program, startProgram } from './program';
import { trustedServer } from './trusted-server';

const home = fs.mkdtempSync(path.join(os.tmpdir(), 'services-'));
const folder = path.join(home, '과거 견적서');
let server: Awaited<ReturnType<typeof startMailServer>>;
let program: Program;

beforeAll(async () => {
  const certificate = await trustedServer('localhost');
  server = await startMailServer(certificate, 'secret');
  const rootFile = path.join(home, 'root.pem');
  fs.writeFileSync(rootFile, certificate.cert);
  fs.mkdirSync(folder);
  program = await startProgram({
    env: { NODE_EXTRA_CA_CERTS: rootFile },
    init(userDataDir) {
      const data = path.join(userDataDir, 'nv_data');
      fs.mkdirSync(data, { recursive: true });
      const config = path.join(data, `zodaz_config_${HOST_ID}.json`);
      fs.writeFileSync(config, JSON.stringify({ quoteLearnFolder: folder }));
    },
  });
});
afterAll(async () => {
  // If the setup fails midway, program or server is still unset; the optional calls let the folder
  // be removed even then.
  await program?.stop();
  server?.stop();
  fs.rmSync(home, { recursive: true, force: true });
});

test('the page sends a mail with a document, and hears why another was refused', async () => {
  const account = { host: 'localhost', port: server.port, user: 'sign@firm.kr', pass: 'secret' };
  const request = { ...account, to: 'hong@client.kr', pdfHtml: '<h1>3월 명세표</h1>', pdfFileName: '명세표' };
  expect(await askHost(program.page, 'sendHtmlPdfEmail', request)).toMatchObject({
    ok: true,
    pdfFileName: '명세표.pdf',
  });
  expect(server.received.map(({ mail }) => mail.attachments[0]!.filename)).toEqual(['명세표.pdf']);
  // The text after the code is the message that the mail server's `onAuth` gives, passed on to the
  // page.
  expect(await askHost(program.page, 'sendEmail', { ...request, pass: 'wrong' })).toEqual({
    ok: false,
    error: 'SMTP 오류 (535): 535 Wrong password',
  });
});

test('the folder of the last run is watched again, and its files are learned from there', async () => {
  // Not awaited yet: the listener has to be in place before the first file is written. The first
  // call resolves the promise.
  const news = program.page.evaluate(
    () =>
      new Promise((resolve) => {
        const { calendarApp } = globalThis as unknown as {
          calendarApp: Record<string, (use: unknown) => void>;
        };
        calendarApp['onQuoteLearnFolderChanged']!(resolve);
      }),
  );
  const file = path.join(folder, '간판.csv');
  let rows = 0;
  // Each write has new content, `간판,1` and then `간판,2`, so a watcher that starts late still meets
  // a change. Once the interval is cleared, `rows` is the number in the file.
  const arriving = setInterval(() => fs.writeFileSync(file, `간판,${++rows}`), 2500);
  expect(await news).toMatchObject({ folderPath: folder, fileName: '간판.csv' });
  clearInterval(arriving);

  const scan = await askHost(program.page, 'scanQuoteLearnFolder');
  expect(scan).toMatchObject({ ok: true, totalFiles: 1, pendingFiles: [{ fullPath: file, kind: 'excel' }] });
  expect(await askHost(program.page, 'readQuoteLearnFile', file)).toMatchObject({ text: `간판,${rows}` });
  expect(await askHost(program.page, 'readQuoteLearnFile', '/etc/passwd')).toMatchObject({ ok: false });
});
