/** Two PCs and a phone, all ticking, one cloud and a real mail server: every reminder arrives once. */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Cloud, startCloud } from '../cloud/server/index.ts';
import { formatDateYMD, formatTimeHM } from '../src/core/dates';
import { askHost } from './bridge';
import { anEvent, aUser } from './fixtures';
import { startMailServer } from './mail-server';
import { rowsOn, run } from './page';
import { openPhone, type Program, pageIsReady, reload, startProgram } from './program';
import { trustedServer } from './trusted-server';

const home = fs.mkdtempSync(path.join(os.tmpdir(), 'reminders-'));
const pcs: Program[] = [];
let cloud: Cloud;
let server: Awaited<ReturnType<typeof startMailServer>>;
let phone: Page;

const pages = () => [phone, ...pcs.map(({ page }) => page)];
const onAll = (name: string) => Promise.all(pages().map((page) => run(page, name)));
const received = (address: string) =>
  server.received
    .filter(({ recipients }) => recipients.includes(address))
    .map(({ mail }) => mail.subject)
    .sort();

async function join(page: Page) {
  await page.waitForSelector('#sync-badge.online', { state: 'attached' });
  await run(page, 'applyWorkspaceSwitch', 'hanbit', '한빛광고', '', '김대표');
}

async function saveAccount({ page }: Program) {
  await run(page, 'switchTab', 'settings');
  const fields = { host: 'localhost', port: String(server.port), user: 'office@firm.kr', pass: 'sec ret' };
  for (const [name, text] of Object.entries(fields)) await page.fill(`#cfg-smtp-${name}`, text);
  await page.click('#btn-save-smtp');
  await page.waitForSelector('.toast:has-text("SMTP 설정이 저장되었습니다")');
}

beforeAll(async () => {
  const certificate = await trustedServer('localhost');
  const rootFile = path.join(home, 'root.pem');
  fs.writeFileSync(rootFile, certificate.cert);
  [cloud, server] = await Promise.all([startCloud(), startMailServer(certificate, 'secret')]);
  for (let i = 0; i < 2; i++) {
    const pc = await startProgram({ env: { NODE_EXTRA_CA_CERTS: rootFile } });
    pcs.push(pc);
    await askHost(pc.page, 'saveConfig', { supabaseUrl: cloud.url, supabaseAnonKey: cloud.anonKey });
    await reload(pc.page);
    await join(pc.page);
  }
  const address = await askHost(pcs[0]!.page, 'getLocalMobileUrl');
  if (!address.ok) throw new Error(address.error);
  const origin = `http://127.0.0.1:${new URL(address.url).port}`;
  phone = await openPhone(`${origin}/assets/icon.png`);
  await phone.evaluate((entries) => void Object.assign(localStorage, entries), {
    zodaz_sb_url: cloud.url,
    zodaz_sb_key: cloud.anonKey,
  });
  await phone.goto(origin);
  await pageIsReady(phone);
  await join(phone);
}, 120_000);

afterAll(async () => {
  await Promise.all([phone?.close(), ...pcs.map((pc) => pc.stop())]);
  server?.stop();
  await cloud?.stop();
  fs.rmSync(home, { recursive: true, force: true });
});

/** A member whose briefing and whose alert are both due now. */
async function addMemberWithJob(email: string) {
  const user = aUser({ email, morning_mail_time: '00:00' });
  const start = new Date(Date.now() + 30 * 60_000);
  const day = formatDateYMD(start);
  const event = anEvent({
    owner_id: user.id,
    all_day: false,
    email_alert_enabled: true,
    start_date: day,
    end_date: day,
    start_time: formatTimeHM(start),
  });
  await run(pcs[0]!.page, 'batchUpsertToCloud', 'cal_events', [event]);
  await run(pcs[0]!.page, 'batchUpsertToCloud', 'cal_users', [user]);
  await onAll('refreshFromCloud');
}

const statesOn = async (page: Page, email: string) =>
  (await rowsOn(page, 'emailLogs'))
    .filter((mail) => mail.recipient_email === email)
    .map((mail) => `${mail.status} ${mail.attempt_count}`);

async function expectOnceEach(email: string) {
  const settle = async () => {
    await onAll('runSchedulerTick');
    await onAll('refreshFromCloud');
    return Promise.all(pages().map((page) => statesOn(page, email)));
  };
  await expect.poll(settle).toEqual(pages().map(() => ['sent 1', 'sent 1']));
  await settle();
  expect(received(email)).toEqual([
    expect.stringContaining('이직원님 브리핑'),
    expect.stringContaining('⏰ [일정 30분 전 알림] 하늘카페 간판 시공'),
  ]);
}

test('what the phone has queued waits until a PC can send it', async () => {
  await addMemberWithJob('early@firm.kr');
  for (let i = 0; i < 4; i++) await run(phone, 'runSchedulerTick');
  await expect
    .poll(async () => new Set(await statesOn(pcs[1]!.page, 'early@firm.kr')))
    .toEqual(new Set(['pending 0']));
  await Promise.all(pcs.map(saveAccount));
  await expectOnceEach('early@firm.kr');
});

test('three devices that tick in the same moment send each mail once, and none after a restart', async () => {
  await addMemberWithJob('race@firm.kr');
  await expectOnceEach('race@firm.kr');
  await Promise.all(pages().map(reload));
  await Promise.all(pages().map((page) => page.waitForSelector('#sync-badge.online', { state: 'attached' })));
  await expectOnceEach('race@firm.kr');
  expect(server.received).toHaveLength(4);
});
