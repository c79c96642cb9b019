/** Two owners share a PC: each finds there what is his firm's, and neither anything of the other's. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import type { WorkspaceUser } from '../src/core/types';
import { hashPin } from '../src/people/pin';
import { askHost } from './bridge';
import {
  openDevice,
  openNewDevice,
  operatorsKey,
  shows,
  startFirmCloud,
  stopFirmCloud,
  stored,
} from './firm-devices';
import { everythingOn, typeEverything, wordsOn } from './firm-things';
import { anEvent, aUser, WORKSPACE } from './fixtures';
import { reload } from './loading';
import { run } from './page';
import { startProgram } from './program';

beforeAll(startFirmCloud);
afterAll(stopFirmCloud);

/**
 * The pin is kept as it is typed, while the owner's record holds only its hash. The word marks
 * whatever this firm enters, so that it can be found again on any device.
 */
interface Firm {
  code: string;
  owner: WorkspaceUser;
  pin: string;
  word: string;
}
const aFirm = (code: string, name: string, pin: string, word: string): Firm => ({
  ...{ code, pin, word },
  owner: aUser({ name, role: 'admin', pin_code: hashPin(pin) }),
});
const SIGNS = aFirm('firm-signs', '장사장', '1111', '간판집것');
const ROOMS = aFirm('firm-rooms', '배소장', '5555', '인테리어것');

/**
 * The badge only has to be in the document, as it need not be visible in every layout.
 */
const isOnline = (page: Page) => page.waitForSelector('#sync-badge.online', { state: 'attached' });

/**
 * A device whose storage already holds the firm and its owner, so nobody has to found or join it.
 * It returns once the device is online; startSharedPc reads the cloud's settings from such a
 * device.
 */
async function openOwnPc({ code, owner }: Firm): Promise<Page> {
  const store = { saveCount: 1, workspaceId: code, users: [owner], events: [anEvent()] };
  const page = await openDevice({
    zodaz_workspace_id: code,
    zodaz_current_user_id: owner.id,
    [`zodaz_calendar_db_${code}`]: JSON.stringify(store),
  });
  await isOnline(page);
  return page;
}

/** The PC of the first firm, in which its settings lay before there was a second. */
async function startSharedPc(firm: Firm, ownPc: Page): Promise<Page> {
  const program = await startProgram();
  onTestFinished(() => program.stop());
  const { page } = program;
  // The address and key are taken from the owner's own PC, so that both devices work on the same
  // cloud.
  await askHost(page, 'saveConfig', {
    supabaseUrl: (await stored(ownPc, 'zodaz_sb_url'))!,
    supabaseAnonKey: (await stored(ownPc, 'zodaz_sb_key'))!,
    workspaceId: firm.code,
  });
  // Both keys are written before the reload, since the program has to start with them. The second
  // names the firm to which settings stored without a firm's code belong.
  await page.evaluate((code) => {
    Object.assign(localStorage, { zodaz_workspace_id: code, zodaz_plain_keys_workspace: code });
  }, firm.code);
  await reload(page);
  await isOnline(page);
  await run(page, 'openLoginModal');
  await enterPin(page, firm);
  return page;
}

/**
 * Needs the login window to be open already, and ends when the owner is shown as ADMIN.
 */
async function enterPin(page: Page, { owner, pin }: Firm) {
  await page.selectOption('#login-user-select', owner.id);
  await page.fill('#login-pin-input', pin);
  await page.click('#btn-do-login');
  await shows(page, owner.name, 'ADMIN');
}

/** The window proposes the name of the one who leaves. */
async function enter(page: Page, firm: Firm) {
  await run(page, 'openWorkspaceModal');
  await page.fill('#ws-input-code', firm.code);
  await page.click('#btn-ws-apply');
  await page.waitForSelector('#login-modal:not(.hidden)');
  // Between two firms nobody is logged in: the owner who leaves must not keep his rights in the
  // firm that is entered.
  await shows(page, '로그인 필요', 'VIEWER');
  await enterPin(page, firm);
  await isOnline(page);
}

const TABLES = ['tq_users', 'tq_events', 'tq_memos', 'tq_clients', 'tq_audit_logs', 'tq_email_logs'];
/** All rows, but for how long each device is at work. */
async function inCloud({ code }: Firm) {
  // Sorted by id, so that two readings of the same rows are equal whatever order the cloud gives
  // them in.
  const answers = await Promise.all(
    TABLES.map((table) => operatorsKey().from(table).select().eq('workspace_id', code).order('id')),
  );
  // Rows of tables without a target_type have undefined there and stay in.
  return answers.map(({ data }) => data!.filter(({ target_type }) => target_type !== 'member_usage_stats'));
}

test('whatever one firm has, the other one’s cloud, PC and lists stay as they were', async () => {
  const [signsPc, roomsPc] = [await openOwnPc(SIGNS), await openOwnPc(ROOMS)];
  const shared = await startSharedPc(SIGNS, signsPc);
  await typeEverything(shared, SIGNS.word);
  // Taken after the first firm has typed its things and before the shared PC has entered the
  // second. Any later difference comes from the visits.
  const before = { cloud: await inCloud(ROOMS), things: await everythingOn(roomsPc) };
  // The second time, the PC knows both owners.
  for (const firm of [ROOMS, SIGNS, ROOMS]) await enter(shared, firm);
  // The last visit was to the second firm, so the first one's word may be found in no list.
  // Joined, the findings must give an empty string.
  expect(Object.values(await wordsOn(shared, [SIGNS.word])).join('')).toBe('');
  expect({ cloud: await inCloud(ROOMS), things: await everythingOn(roomsPc) }).toEqual(before);

  const beforeSigns = await inCloud(SIGNS);
  await typeEverything(shared, ROOMS.word);
  await enter(shared, SIGNS);
  const found = await wordsOn(shared, [SIGNS.word, ROOMS.word]);
  // The set has one member only if every place searched shows the first firm's word. A place left
  // empty would add '' to it, and one with the other firm's things would add their word.
  expect(new Set(Object.values(found))).toEqual(new Set([SIGNS.word]));
  expect(await inCloud(SIGNS)).toEqual(beforeSigns);

  // Alone, the user is in neither firm, so both words have to be gone.
  await run(shared, 'openWorkspaceModal');
  await shared.click('#btn-ws-solo-quick');
  await shared.click('#app-confirm-ok');
  await shared.locator('#workspace-chip', { hasText: `${SIGNS.owner.name}님의 달력` }).waitFor();
  expect(Object.values(await wordsOn(shared, [SIGNS.word, ROOMS.word])).join('')).toBe('');
});

// The columns are the PIN hash of the user in the earlier calendar, further firms on the device,
// and the first work item expected. 벽화 is the list stored without a firm's code; 실측/견적 is what a
// firm shows that doesn't take it over.
test.each([
  ['keeps the lists of the calendar before it', '', [], '벽화'],
  ['has none of a firm in which somebody has a PIN', hashPin('1111'), [], '실측/견적'],
  ['has none beside a third one', '', ['firm-third'], '실측/견적'],
])('a firm that was founded with an earlier version %s', async (_, pin_code, others, found) => {
  const storeOf = (workspaceId: string, users: WorkspaceUser[]) => [
    `zodaz_calendar_db_${workspaceId}`,
    JSON.stringify({ saveCount: 1, workspaceId, users, events: [anEvent()] }),
  ];
  // Gives each case its own firm in the shared cloud: the lengths of the name found and of the
  // others make 20, 50 and 51.
  const code = `firm-earlier-${found.length}${others.length}`;
  const page = await openDevice({
    ...Object.fromEntries([
      storeOf(WORKSPACE, [aUser({ role: 'admin', pin_code })]),
      ...[code, ...others].map((id) => storeOf(id, [SIGNS.owner])),
    ]),
    zodaz_workspace_id: code,
    zodaz_plain_keys_workspace: WORKSPACE,
    zodaz_work_items: JSON.stringify([{ id: 'own', icon: '', name: '벽화', color: '#112233' }]),
  });
  await isOnline(page);
  expect((await run<{ name: string }[]>(page, 'getWorkItems'))[0]!.name).toBe(found);
});

test.each([
  ['joins his firm and agrees', '가져오기', ['국민 1-1', '벽화']],
  ['founds another one', '비워 두고 시작', ['', '실측/견적']],
])(
  'who has used the program alone takes its profile and lists along only if he %s',
  async (_, answer, found) => {
    // The answer makes the code, so the two cases never meet in one firm: 비워 두고 시작 becomes
    // firm-비워-두고-시작.
    const firm = aFirm(`firm ${answer}`.replaceAll(' ', '-'), '김대표', '1111', '');
    const isHis = answer === '가져오기';
    // Only a firm that is joined exists beforehand. That decides the next step below: its owner's
    // PIN, or a confirmation that a new firm is founded.
    const ownPc = isHis ? await openOwnPc(firm) : undefined;
    const page = await openNewDevice();
    await isOnline(page);
    // Profile and list are saved while the user is still alone, as they are what the question is
    // about.
    await run(page, 'saveQuoteSupplierConfig', { companyName: '한빛', bankAccount: '국민 1-1' });
    await run(page, 'saveWorkItems', [{ id: 'own', icon: '', name: '벽화', color: '#112233' }]);
    await run(page, 'openWorkspaceModal');
    await page.fill('#ws-input-username', firm.owner.name);
    await page.fill('#ws-input-code', firm.code);
    await page.click('#btn-ws-apply');
    if (isHis) await enterPin(page, firm);
    else await page.click('#app-confirm-ok');
    await page.getByRole('button', { name: answer }).click();
    const chosenOn = async (device: Page) => [
      (await run<{ bankAccount: string }>(device, 'getQuoteSupplierConfig')).bankAccount,
      (await run<{ name: string }[]>(device, 'getWorkItems'))[0]!.name,
    ];
    // After joining, the owner's other PC is asked, which proves that the lists went through the
    // cloud and not just into this page. That takes a while, hence the poll.
    await expect.poll(() => chosenOn(ownPc ?? page)).toEqual(found);
  },
);
