/** Two PCs and a phone in one workspace, with their cloud and a real mail server. */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { startCloud } from '../cloud/server/index.ts';
import { askHost } from './bridge';
import { pageIsReady, reload } from './loading';
import { startMailServer } from './mail-server';
import { run, says } from './page';
import { openPhone, type Program, startProgram } from './program';
import { trustedServer } from './trusted-server';

export type Office = Awaited<ReturnType<typeof startOffice>>;

/**
 * The badge only has to be in the document, not visible. The workspace is switched once the device
 * is connected.
 */
async function join(page: Page) {
  await page.waitForSelector('#sync-badge.online', { state: 'attached' });
  await run(page, 'applyWorkspaceSwitch', 'hanbit', '한빛광고', '', '김대표');
}

export async function startOffice() {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'office-'));
  // The PCs have to trust the mail server's certificate. Node reads `NODE_EXTRA_CA_CERTS` once,
  // when a process starts, so the file must be written before the first PC is started.
  const certificate = await trustedServer('localhost');
  const rootFile = path.join(folder, 'root.pem');
  fs.writeFileSync(rootFile, certificate.cert);
  const [cloud, mailServer] = await Promise.all([startCloud(), startMailServer(certificate, 'secret')]);

  // The cloud's address is saved through the host, and the reload lets the page start with it.
  async function startPc() {
    const pc = await startProgram({ env: { NODE_EXTRA_CA_CERTS: rootFile } });
    await askHost(pc.page, 'saveConfig', { supabaseUrl: cloud.url, supabaseAnonKey: cloud.anonKey });
    await reload(pc.page);
    return pc;
  }
  const pcs = await Promise.all([startPc(), startPc()]);
  for (const { page } of pcs) await join(page);

  const address = await askHost(pcs[0].page, 'getLocalMobileUrl');
  if (!address.ok) throw new Error(address.error);
  const origin = `http://127.0.0.1:${new URL(address.url).port}`;
  // Local storage belongs to an origin, so the phone first opens a mere picture there. That way
  // the cloud's address is stored before the app's page loads for the first time.
  const phone = await openPhone(`${origin}/assets/icon.png`);
  await phone.evaluate((entries) => void Object.assign(localStorage, entries), {
    zodaz_sb_url: cloud.url,
    zodaz_sb_key: cloud.anonKey,
  });
  await phone.goto(origin);
  await pageIsReady(phone);
  await join(phone);

  return {
    pcs,
    phone,
    mailServer,
    /** A folder for the test's own files. */
    folder,
    // Fills in the form on the given PC alone; a test that sends from the other one calls it
    // again. Each key completes the id of its field, as `host` does in `#cfg-smtp-host`.
    async saveMailAccount({ page }: Program) {
      await run(page, 'switchTab', 'settings');
      const port = String(mailServer.port);
      const fields = { host: 'localhost', port, user: 'office@firm.kr', pass: 'sec ret' };
      for (const [name, text] of Object.entries(fields)) await page.fill(`#cfg-smtp-${name}`, text);
      await page.click('#btn-save-smtp');
      await says(page, 'SMTP 설정이 저장되었습니다');
    },
    // The devices close before the servers they talk to, and the folder goes last, as it holds the
    // certificate file that the PCs were started with.
    async stop() {
      await Promise.all([phone.close(), ...pcs.map((pc) => pc.stop())]);
      mailServer.stop();
      await cloud.stop();
      fs.rmSync(folder, { recursive: true, force: true });
    },
  };
}
