/** Two PCs, one cloud and a real mail server: each party gets its own statement, and gets it once. */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Cloud, startCloud } from '../cloud/server/index.ts';
import { addDays, today } from '../src/core/values/dates';
import { askHost } from './bridge';
import { aClient } from './fixtures';
import { aDocument, booksOf } from './ledger';
import { reload } from './loading';
import { startMailServer } from './mail-server';
import { rowsOn, run, says, toastsOn } from './page';
import { readPdf } from './pdf';
import { type Program, startProgram } from './program';
import { trustedServer } from './trusted-server';

const PARTY_COUNT = 4;
const MINUTE = 60_000;
/** Every mail is printed to a PDF, and there is a pause between two. */
const SLOW = { timeout: 480_000 };

/**
 * The totals are 1,100,000, 1,089,000, 1,078,000 and 1,067,000. As no two are equal, the sum in a
 * PDF shows whose statement it is, and with numbers from 10 to 13 no name is part of another.
 */
const parties = Array.from({ length: PARTY_COUNT }, (_, n) => ({
  name: `거래처${n + 10}호`,
  email: `party${n + 10}@shop.kr`,
  total: 1_100_000 - n * 11_000,
}));

const home = fs.mkdtempSync(path.join(os.tmpdir(), 'statement-mails-'));
/**
 * Node reads this variable when a process starts, so the file has to be written before the first
 * program is launched. Without it the mail server's certificate would not be accepted.
 */
const env = { NODE_EXTRA_CA_CERTS: path.join(home, 'root.pem') };
let cloud: Cloud;
let server: Awaited<ReturnType<typeof startMailServer>>;
let office: Program;
let workshop: Program;

const connected = (page: Page) => page.waitForSelector('#sync-badge.online', { state: 'attached' });
/**
 * A mail to several recipients counts for each of them, so a length of 1 means that the address
 * got exactly one mail.
 */
const receivedBy = (address: string) =>
  server.received.filter(({ recipients }) => recipients.includes(address));
const check = ({ page }: Program) => run(page, 'checkAndRunScheduledStatementEmails');
/**
 * The rules as the raw JSON text this PC has stored for the workspace hanbit. Tests search it for
 * an address to learn whether a rule, or its deletion, has arrived.
 */
const storedRules = ({ page }: Program) =>
  page.evaluate(() => localStorage.getItem('psm_auto_stmt_schedules_v1_hanbit') ?? '');

/**
 * The cloud must be running already. Its address is saved through the host, and the page is
 * reloaded to start with it; the PC is handed out only when it is online.
 */
async function startPc(): Promise<Program> {
  const pc = await startProgram({ env });
  await askHost(pc.page, 'saveConfig', { supabaseUrl: cloud.url, supabaseAnonKey: cloud.anonKey });
  await reload(pc.page);
  await connected(pc.page);
  return pc;
}

async function saveAccount({ page }: Program, pass: string) {
  await run(page, 'openPsmBatchEmailModal');
  // The settings are unfolded only when they are hidden, because the window may open with them in
  // sight.
  if (!(await page.isVisible('#pbe-smtp-provider'))) await page.click('text=계정 설정 펼치기');
  await page.selectOption('#pbe-smtp-provider', 'custom');
  const fields = { host: 'localhost', port: String(server.port), user: 'office@firm.kr', pass };
  for (const [name, text] of Object.entries(fields)) await page.fill(`#pbe-smtp-${name}`, text);
  await page.click('text=💾 계정 저장');
  // Saving goes on after the click, so the window is closed only when the page's own config holds
  // the new password.
  await page.waitForFunction(
    (saved) =>
      (window as unknown as { state: { config: { smtpPass?: string } } }).state.config.smtpPass === saved,
    pass,
  );
  await run(page, 'closeModal', 'psm-batch-email-modal');
}

/** Due from the day's first minute. */
async function addRule({ page }: Program, name: string, email: string, day: string) {
  await run(page, 'openPsmAutoScheduleModal', { ledgerMode: 'sales', prefillVendors: [{ name, email }] });
  await page.selectOption('#pas-scheduleType', 'once');
  await page.selectOption('#pas-periodMode', 'all_unpaid');
  await page.fill('#pas-onceDate', day);
  await page.selectOption('#pas-hour', { label: '12시' });
  await page.click('#pas-save-btn');
  // The wait goes by the address, so every rule needs one of its own. With a repeated address the
  // older entry would end the wait too early.
  await page.waitForSelector(`#pas-rules-list li:has-text("${email}")`);
}

// The order matters: certificate file, then cloud and mail server, then the PCs that need all
// three. The workspace is switched before the mail accounts are saved.
beforeAll(async () => {
  const certificate = await trustedServer('localhost');
  fs.writeFileSync(env.NODE_EXTRA_CA_CERTS, certificate.cert);
  [cloud, server] = await Promise.all([startCloud(), startMailServer(certificate, 'secret')]);
  [office, workshop] = await Promise.all([startPc(), startPc()]);
  for (const { page } of [office, workshop])
    await run(page, 'applyWorkspaceSwitch', 'hanbit', '한빛광고', '', '김대표');
  const sales = parties.map(({ name, total }) => aDocument('sales', total, { party: name, date: today() }));
  const clients = parties.map(({ name, email }) => aClient({ client_name: name, email }));
  // Rows are written straight to the cloud, so they must name the workspace themselves to belong
  // to the firm both PCs have switched to.
  const ofFirm = (row: object) => ({ ...row, workspace_id: 'hanbit' });
  await run(office.page, 'batchUpsertToCloud', 'cal_events', booksOf(...sales).map(ofFirm));
  await run(office.page, 'batchUpsertToCloud', 'cal_clients', clients.map(ofFirm));
  await Promise.all([office, workshop].map((pc) => saveAccount(pc, 'secret')));
}, SLOW.timeout);

// The question marks let this run after a setup that failed halfway. The programs stop before the
// servers they talk to, and the folder with the certificate goes last.
afterAll(async () => {
  await Promise.all([office?.stop(), workshop?.stop()]);
  server?.stop();
  await cloud?.stop();
  fs.rmSync(home, { recursive: true, force: true });
});

// This has to be the first test that sends mail, because it compares the length of the whole inbox
// with the batch.
test(
  'a batch stops halfway, and a second press sends the rest: one PDF each, of that party alone',
  SLOW,
  async () => {
    const { page } = office;
    await run(page, 'openPurchaseStatementManagerModal', '', 'sales');
    await run(page, 'openPsmBatchEmailModal');
    await page.click('text=✉️ 이메일OK만');
    await page.click('#pbe-send-btn');
    await page.click('#app-confirm-ok');
    // 4 / 2 - 1 = 1, so stop is pressed as soon as one mail has arrived. That leaves time for the
    // pause to take effect before all four are out.
    await expect.poll(() => server.received.length, SLOW).toBeGreaterThanOrEqual(PARTY_COUNT / 2 - 1);
    await page.click('#pbe-stop-btn');
    const stopped = await page.textContent('#pbe-progress:has-text("발송 중지됨")');
    expect(stopped).toContain(`성공 ${server.received.length}건 / 실패 0건`);
    expect(server.received.length).toBeLessThan(PARTY_COUNT);

    // The second press covers the same parties. Exactly one mail for each of them afterwards shows
    // that those already served were passed over.
    await page.click('#pbe-send-btn');
    await page.click('#app-confirm-ok');
    await page.waitForSelector('#pbe-progress:has-text("일괄 발송 완료")', SLOW);
    for (const { name, email, total } of parties) {
      expect(receivedBy(email)).toHaveLength(1);
      const pages = readPdf(receivedBy(email)[0]!.mail.attachments[0]!.content);
      const text = pages.map((page) => page.text).join('');
      // Every party name found in the PDF is collected. The set must hold the recipient's alone,
      // so a line from another party's statement would fail here.
      expect(new Set(text.match(/거래처\d+호/g))).toEqual(new Set([name]));
      expect(text).toContain(total.toLocaleString('en'));
    }
    await run(page, 'closeModal', 'psm-batch-email-modal');
  },
);

test('the test mail reaches the own address, and a wrong password is told', SLOW, async () => {
  const { page } = office;
  await run(page, 'openPsmBatchEmailModal');
  await page.click('text=계정 설정 펼치기');
  // The wrong password is only typed in, not saved, so the test mail has to use what stands in the
  // field. 535 is the SMTP reply for a failed login.
  await page.fill('#pbe-smtp-pass', 'wrong');
  await page.click('text=✉️ 내 메일로 테스트');
  expect(await page.textContent('#app-alert-modal:has-text("메일 연결 테스트 실패")')).toContain('535');
  await page.click('#app-alert-ok');
  await page.fill('#pbe-smtp-pass', 'secret');
  await page.click('text=✉️ 내 메일로 테스트');
  await says(page, '테스트 메일 발송 성공');
  // One mail without attachments: the outer list has one entry for the mail, and its own list is
  // empty.
  expect(receivedBy('office@firm.kr').map(({ mail }) => mail.attachments)).toEqual([[]]);
  await run(page, 'closeModal', 'psm-batch-email-modal');
});

test('two PCs that check in the same moment send a rule once', SLOW, async () => {
  await addRule(office, parties[0]!.name, 'once@shop.kr', today());
  // The second PC must know the rule before both check, or there would be no race between them.
  await expect.poll(() => storedRules(workshop)).toContain('once@shop.kr');
  const checkBoth = async () => {
    await Promise.all([office, workshop].map(check));
    const lists = await Promise.all([office, workshop].map(storedRules));
    return lists.map((list) => JSON.parse(list).rules[0].lastSentPeriodKey);
  };
  // Each round lets both PCs check again, until both have stored today as the period last sent. So
  // the single mail also holds against repeated checks. The rule is read as rules[0], which needs
  // it to be the first in both lists.
  await expect.poll(checkBoth, SLOW).toEqual([today(), today()]);
  expect(receivedBy('once@shop.kr')).toHaveLength(1);
});

test(
  'a PC without the mail account leaves a rule to the one that has it, and reports no failure',
  SLOW,
  async () => {
    // Empties the password only in the memory of this page; the account is saved again at the end
    // of the test.
    await workshop.page.evaluate(() => {
      const { state } = window as unknown as { state: { config: { smtpPass?: string } } };
      state.config.smtpPass = '';
    });
    await addRule(office, parties[0]!.name, 'left@shop.kr', today());
    await expect.poll(() => storedRules(workshop)).toContain('left@shop.kr');
    // The PC without an account checks first. It must neither send the rule nor mark it as done,
    // or the office would have nothing left to send. It checks once more after the mail has gone
    // out, and no toast may speak of a failure.
    await check(workshop);
    await expect.poll(() => check(office).then(() => receivedBy('left@shop.kr'))).toHaveLength(1);
    await check(workshop);
    expect((await toastsOn(workshop.page)).filter((text) => text.includes('실패'))).toEqual([]);
    await saveAccount(workshop, 'secret');
  },
);

test('a PC that was off runs no deleted rule, however much has happened since', SLOW, async () => {
  // A week ahead, so neither rule is due by the office's clock. Only the workshop, whose clock is
  // moved later, can send them.
  const day = addDays(today(), 7);
  await addRule(office, parties[1]!.name, 'kept@shop.kr', day);
  await addRule(office, parties[2]!.name, 'deleted@shop.kr', day);
  // The workshop must have stored the rule before it is switched off. Otherwise it would come back
  // without it, and the test would prove nothing.
  await expect.poll(() => storedRules(workshop)).toContain('deleted@shop.kr');
  await workshop.stop();
  // While no rule is due, a check asks nothing of the cloud.
  const requests = await office.page.evaluate(`(async () => {
    const { fetch } = window;
    let count = 0;
    window.fetch = (...args) => (count++, fetch(...args));
    await checkAndRunScheduledStatementEmails();
    window.fetch = fetch;
    return count;
  })()`);
  expect(requests).toBe(0);

  await office.page.click('#pas-rules-list li:has-text("deleted@shop.kr") [aria-label="예약 규칙 삭제"]');
  await office.page.click('#app-confirm-ok');
  await expect.poll(() => storedRules(office)).not.toContain('deleted@shop.kr');
  // These 210 entries come after the deletion, so the workshop has to learn of it from behind a
  // pile of newer changes.
  await office.page.evaluate(() => {
    const { recordAudit } = window as unknown as { recordAudit: (...args: string[]) => void };
    for (let n = 0; n < 210; n++) recordAudit('UPDATE', 'event', String(n));
  });
  // Everything that still waits in the office, the deletion included, must be in the cloud before
  // the workshop starts again.
  await run(office.page, 'flushPendingCloudSync');

  // The same data folder brings back what the workshop had stored when it went off, the deleted
  // rule among it.
  workshop = await startProgram({ env, userDataDir: workshop.userDataDir });
  await connected(workshop.page);
  await saveAccount(workshop, 'secret');
  // The cloud of this test stays in today, and says nothing of it.
  await workshop.page.route('**/rpc/visit_workspace', async (route) => {
    // The real answer is passed on without its time field. With it the page could learn that the
    // cloud is a week behind the clock set next.
    const response = await route.fetch();
    const { time: _, ...answer } = await response.json();
    await route.fulfill({ response, json: answer });
  });
  await workshop.page.clock.setSystemTime(new Date(`${day}T10:00`));
  // The kept rule proves that checks on that day do send. Only then does the missing mail to the
  // other address mean that its rule is gone.
  await expect.poll(() => check(workshop).then(() => receivedBy('kept@shop.kr')), SLOW).toHaveLength(1);
  expect(receivedBy('deleted@shop.kr')).toEqual([]);
  expect(await storedRules(workshop)).not.toContain('deleted@shop.kr');
  // Leaves the office as the only PC for the next test, so the workshop's correct password can't
  // send the rule that has to fail there. The final cleanup calls stop on it a second time.
  await workshop.stop();
});

test('with a wrong password a rule gives up after three attempts, with one notice', SLOW, async () => {
  const { page } = office;
  await saveAccount(office, 'wrong');
  const notices: string[] = [];
  const isOfRule = (text: string) => text.includes('자동 발송:') && text.includes(parties[3]!.name);
  // The page calls this function, but it runs in the test's process and fills the array here. Only
  // automatic sending notices that name this party are kept.
  await page.exposeFunction('noteToast', (text: string) => isOfRule(text) && notices.push(text));
  await page.evaluate('showToast.wrap("test", (_, text) => noteToast(text))');
  await addRule(office, parties[3]!.name, 'never@shop.kr', today());
  // Taken once, so every attempt is set at a fixed distance from it, however often the poll
  // repeats.
  const start = Date.now();
  const attemptsAfter = async (minutes: number) => {
    // However long a slow machine takes, the next attempt isn't due yet.
    await page.clock.setSystemTime(start + minutes * MINUTE);
    await check(office);
    const mails = (await rowsOn(page, 'emailLogs')).filter(
      (mail) => mail.recipient_email === 'never@shop.kr',
    );
    return mails.map((mail) => `${mail.status} ${mail.attempt_count}`);
  };
  // Minutes since the start and the attempts counted by then: one at once, a second after 2
  // minutes, a third after 10, and still three after 30. The expected list has one entry, so the
  // attempts must be counted in a single log row and not add new ones.
  for (const [minutes, count] of [
    [0, 1],
    [2, 2],
    [10, 3],
    [30, 3],
  ] as const) {
    await expect.poll(() => attemptsAfter(minutes), SLOW).toEqual([`failed ${count}`]);
  }
  // It waits until no form is open.
  expect(notices).toEqual([]);
  // The window in which the rule was added is still open. The ids are gathered before the first is
  // closed, so closing doesn't disturb the list.
  const forms = page.locator('[role="dialog"][aria-modal="true"]');
  for (const id of await forms.evaluateAll((all) => all.map((form) => form.getAttribute('data-modal-id')!)))
    await run(page, 'closeModal', id);
  // Exactly one notice for three failed attempts, and it has to name the server's 535.
  await expect.poll(() => notices).toEqual([expect.stringMatching(/실패 1건.*535/)]);
});
