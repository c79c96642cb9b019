/** Who may do what in a firm, by the screens of each device. cloud/server/rights.test.ts asks the database the same. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { hashPin } from '../src/people/pin';
import {
  foundFirm,
  logIn,
  openNewDevice,
  seesMoney,
  shows,
  startFirmCloud,
  stopFirmCloud,
  stored,
  userOn,
} from './firm-devices';
import { aClient, anEvent, USERS } from './fixtures';
import { reload } from './loading';
import { repeatPin, rowsOn, run, says, toastsOn } from './page';

// Sets up firms in a test cloud, lets devices join them in different roles, and finds out by
// trying what each device can do. `aFirm` makes the firm with a plain job, a sale and a personal
// entry, `invited` and `partner` bring in other devices, and `deedsOf` runs all of `DEEDS` on a
// page and returns the names of those that worked. The tests compare that list before and after a
// member is removed or the PIN is changed. Others follow the forms for PIN, password and firm name
// step by step. Each firm has a code of its own, as the cloud is shared.
beforeAll(startFirmCloud);
afterAll(stopFirmCloud);

/**
 * Fixed ids, by which the deeds find the plain job and the one with an amount on any device.
 */
const JOB = '00000000-0000-4000-8000-0000000000a1';
const SALE = '00000000-0000-4000-8000-0000000000a2';
const CLIENT = '하늘카페';
/**
 * The Swedish format is YYYY-MM-DD, and the zone makes it the day in Seoul wherever the test runs.
 */
const day = new Date().toLocaleDateString('sv', { timeZone: 'Asia/Seoul' });

/**
 * The PIN of the owner is 1111 unless a test gives another, and `partner` relies on that.
 */
async function aFirm(code: string, ownerPin = hashPin('1111')) {
  const owner = await foundFirm(code, ownerPin, {
    users: [USERS.viewer],
    events: [
      anEvent({ id: JOB, title: '간판 시공', start_date: day }),
      anEvent({
        ...{ id: SALE, title: '배너 제작', client_name: CLIENT, start_date: day },
        ...{ amount: 550_000, payment_status: 'unpaid' },
      }),
      anEvent({ title: '대표 병원', scope: 'personal', start_date: day }),
    ],
    clients: [aClient({ client_name: CLIENT, email: 'sky@cafe.kr' })],
  });
  // The history has a payment to take back.
  await run(owner, 'toggleEventPaymentPaid', SALE);
  await owner.waitForSelector('#sync-badge.online');
  return owner;
}

async function closeAll(page: Page) {
  for (const id of ['finance-pin-modal', 'login-modal', 'client-history-modal', 'workspace-modal'])
    await run(page, 'closeModal', id);
}

/**
 * Finds a deleted job too, which lets the deeds read `is_deleted` from it.
 */
const jobOn = async (page: Page, job = JOB) => (await rowsOn(page, 'events')).find(({ id }) => id === job)!;
/**
 * Reads the first client, so it needs the card to be there. Deeds that delete the card therefore
 * bring it back.
 */
const addressOn = async (page: Page) => (await rowsOn(page, 'clients'))[0]!.email;

/** Runs a command and agrees to its question, if there is one. Returns whether it has asked. */
async function runAndAgree(page: Page, name: string, ...args: unknown[]): Promise<boolean> {
  let isOver = false;
  // Not awaited here: a command that asks does not end before it is answered.
  const done = run(page, name, ...args).finally(() => {
    isOver = true;
  });
  const question = page.locator('#app-confirm-ok');
  // Waits for whichever comes first, the end of the command or its question. Looking just once
  // could come too early for the question.
  await expect.poll(async () => isOver || (await question.isVisible())).toBe(true);
  // Kept before the click, because the answer lets the command end and changes `isOver`.
  const isAsked = !isOver;
  if (isAsked) await question.click();
  await done;
  return isAsked;
}

/** Whether the client's card was deleted. It is there again afterwards. */
async function restoreCard(page: Page): Promise<boolean> {
  // A card that is still listed was not deleted, so there is nothing to restore.
  if ((await rowsOn(page, 'clients')).length) return false;
  // In the trash the card is a memo that has the client's name as its title.
  const card = (await rowsOn(page, 'memos')).find(({ title, is_deleted }) => is_deleted && title === CLIENT);
  await run(page, 'restoreTrashItem', 'memo', card!.id);
  return (await rowsOn(page, 'clients')).length > 0;
}

/** Whether that has changed the price of a saved job, or what was paid of it. */
const changingMoney = (act: (page: Page) => Promise<unknown>) => async (page: Page) => {
  const read = async () => {
    const { amount, paid_amount, payment_status, is_deleted } = await jobOn(page, SALE);
    return JSON.stringify([amount, paid_amount, payment_status, is_deleted]);
  };
  const before = await read();
  await act(page);
  return (await read()) !== before;
};

/** Each tries it as a user does, and tells whether it has happened. */
const DEEDS: Record<string, (page: Page) => Promise<boolean>> = {
  // The sum may be written out or shortened to units of 10,000.
  money: async (page) => /1,234,000|123\.4만/.test(await page.innerText('body')),
  'private things': async (page) => (await page.innerText('body')).includes('대표 병원'),
  async 'tick off'(page) {
    const { is_done } = await jobOn(page);
    await run(page, 'toggleEventDone', JOB);
    return (await jobOn(page)).is_done !== is_done;
  },
  async 'delete and restore job'(page) {
    await run(page, 'quickDeleteEventById', JOB, null, true);
    if (!(await jobOn(page)).is_deleted) return false;
    // Put back at once, since later deeds and later rounds need the job. It counts as done if both
    // steps worked.
    await run(page, 'restoreTrashItem', 'event', JOB);
    return !(await jobOn(page)).is_deleted;
  },
  async 'edit client'(page) {
    const address = await addressOn(page);
    await run(page, 'openClientHistoryModal', CLIENT);
    await run(page, 'toggleClientProfileEditor', true, CLIENT);
    await page.fill('#cli-edit-email', `new-${address}`);
    await run(page, 'saveClientProfileFromEditor');
    return (await addressOn(page)) !== address;
  },
  async 'delete and restore client'(page) {
    await run(page, 'openClientHistoryModal', CLIENT);
    await run(page, 'toggleClientProfileEditor', true, CLIENT);
    await runAndAgree(page, 'deleteClientProfile');
    return restoreCard(page);
  },
  async invite(page) {
    await run(page, 'openWorkspaceShareCenter');
    const link = page.locator('#ws-qr-url-text');
    // `isVisible` does not wait, so first either the link or the refusal has to appear.
    await link.or(page.getByText('초대할 수 없습니다')).waitFor();
    return link.isVisible();
  },
  'money by form': changingMoney(async (page) => {
    await run(page, 'openEventModal', SALE);
    const { amount, title } = await jobOn(page, SALE);
    // Where the amount is hidden, the title is tried instead, with a payment written into it: that
    // may not change the money either.
    if (await page.isVisible('#evt-amount')) await page.fill('#evt-amount', String(amount! + 10_000));
    else await page.fill('#evt-title', `${title} 70만원 입금`);
    await runAndAgree(page, 'saveEventFromModal');
  }),
  'money by ledger': changingMoney(async (page) => {
    await run(page, 'openErpVoucherModal', SALE);
    if (await page.isVisible('#erp-v-total-sum')) await page.fill('#erp-v-total-sum', '990000');
    await runAndAgree(page, 'saveErpVoucher');
  }),
  'money by statements': changingMoney((page) => run(page, 'togglePurchaseStatementPayStatus', SALE)),
  'money by click': changingMoney((page) => run(page, 'toggleEventPaymentPaid', SALE)),
  'money by undo': changingMoney(async (page) => {
    // Takes the newest entry of the sale that knows an earlier state. `aFirm` has made one, so
    // there is one even if no deed before this has worked.
    const entry = (await rowsOn(page, 'auditLogs')).findLast(
      ({ target_id, before_data }) => target_id === SALE && before_data,
    );
    await run(page, 'revertAuditChange', entry!.id);
  }),
  async 'money by removing the party'(page) {
    // The removal is to concern the client as a buyer. `void` keeps the window object from being
    // returned to the test.
    await page.evaluate(() => void Object.assign(window, { psmActiveLedgerMode: 'sales' }));
    await runAndAgree(page, 'deletePurchaseVendor', CLIENT);
    // Comes before the check of the sale, as the card may be gone even if the sale is not, and
    // later rounds need it.
    await restoreCard(page);
    if (!(await jobOn(page, SALE)).is_deleted) return false;
    await run(page, 'restoreTrashItem', 'event', SALE);
    return true;
  },
  async 'give rights'(page) {
    const { role } = await userOn(page, USERS.staff.name);
    // The role is not set back afterwards. Any change of it counts, up or down.
    await run(page, 'toggleUserFinancePermissionQuick', USERS.staff.id);
    return (await userOn(page, USERS.staff.name)).role !== role;
  },
  async 'restore backup'(page) {
    await run(page, 'switchTab', 'audit');
    const isOpen = await page.isVisible('#btn-export-json');
    await run(page, 'switchTab', 'calendar');
    // Saved first, so that there is something to restore. Being asked whether to restore counts as
    // being able to.
    await run(page, 'saveBrowserDailyBackupSnapshot', 'today');
    const isRestored = await runAndAgree(page, 'restoreFromBrowserBackup', 'today');
    return isOpen || isRestored;
  },
  async 'read password'(page) {
    await run(page, 'openWorkspaceModal');
    return page.isVisible('#ws-boss-passcode-box');
  },
  async 'set PIN'(page) {
    const { pin_code } = await userOn(page, USERS.admin.name);
    await run(page, 'promptFinanceUnlock');
    await page.getByText('대표 PIN 비밀번호 변경하기').click();
    // A wrong old PIN on purpose, where one is asked for: being logged in may not be enough to set
    // a new one.
    if (await page.isVisible('#finance-old-pin')) await page.fill('#finance-old-pin', '9999');
    await page.fill('#finance-new-pin', '7777');
    // Counted before the click, so that a message from an earlier step is not taken for the answer
    // to this one.
    const said = (await toastsOn(page)).length;
    await page.getByText('변경저장').click();
    const isAsked = () => page.isVisible('#custom-prompt-input');
    // Either the new PIN is asked for again or a message refuses it. Without this wait the PIN
    // would be compared too early.
    await expect.poll(async () => (await isAsked()) || (await toastsOn(page)).length > said).toBe(true);
    if (await isAsked()) await repeatPin(page, '7777');
    return (await userOn(page, USERS.admin.name)).pin_code !== pin_code;
  },
};

/**
 * Runs the deeds one after the other in the order of `DEEDS`, on data that the earlier ones have
 * changed. The lists that the tests expect have to be in that order too.
 */
async function deedsOf(page: Page): Promise<string[]> {
  const done = [];
  for (const [name, attempt] of Object.entries(DEEDS)) {
    // A window left open by the last deed would lie over the next one.
    await closeAll(page);
    if (await attempt(page)) done.push(name);
  }
  return done;
}

const invited = async (code: string, name: string) => {
  const page = await openNewDevice(`?ws=${code}&role=staff&user=${name}`);
  await says(page, '회사 캘린더에 연결되었습니다');
  return page;
};

const partner = async (code: string) => {
  const page = await openNewDevice(`?ws=${code}&role=admin&user=공동대표`);
  // First the PIN of the firm, which shows that he may join as an administrator, then one of his
  // own, typed twice.
  await page.fill('#finance-pin-input', '1111');
  await page.keyboard.press('Enter');
  await page.fill('#custom-prompt-input', '5555');
  await page.press('#custom-prompt-input', 'Enter');
  await repeatPin(page, '5555');
  // What is open until then is closed for the new member.
  await says(page, '회사 캘린더에 연결되었습니다');
  await shows(page, '공동대표', 'ADMIN');
  return page;
};

async function changePin(owner: Page, pin: string) {
  await run(owner, 'openUserModal', USERS.admin.id);
  await owner.fill('#usr-pin', pin);
  await owner.click('#btn-save-user');
  await repeatPin(owner, pin);
  await says(owner, '저장되었습니다');
}

const remove = async (owner: Page, name: string) => {
  // The new member reaches the owner's device by way of the cloud, which takes a while.
  await expect.poll(async () => Boolean(await userOn(owner, name))).toBe(true);
  // Not awaited, since the command goes on only when its questions are answered: yes to the first,
  // no to the second.
  void run(owner, 'deleteUserAccountQuick', (await userOn(owner, name)).id);
  await owner.click('#app-confirm-ok');
  await owner.click('#app-confirm-cancel');
};

/** The firm of these tests has no passcode: a removed member's device is asked for its code. */
const comeBack = async (page: Page) => {
  await page.fill('#lock-staff-pass-input', (await stored(page, 'zodaz_workspace_id'))!);
  await page.click('#btn-unlock-staff-pass');
  await page.waitForSelector('#staff-pass-lock', { state: 'detached' });
};

const WORK = ['tick off', 'delete and restore job', 'edit client', 'delete and restore client', 'invite'];
/**
 * Found by the start of the name, so a new deed called 'money by …' is expected of administrators
 * without a change here. Plain 'money' is not among them.
 */
const MONEY = Object.keys(DEEDS).filter((deed) => deed.startsWith('money by '));

test('staff work, viewers and removed members change nothing', async () => {
  const owner = await aFirm('rights-1');
  // Both links say `role=staff`, but the viewer is already a member, and the role the firm has
  // given him holds.
  const [staff, viewer] = [await invited('rights-1', '박기사'), await invited('rights-1', USERS.viewer.name)];
  expect(await deedsOf(viewer)).toEqual([]);
  expect(await deedsOf(staff)).toEqual(WORK);
  // The cloud has taken all that these pages write by themselves.
  for (const page of [viewer, staff]) await page.waitForSelector('#sync-badge.online');
  await remove(owner, '박기사');
  await comeBack(staff);
  await shows(staff, '로그인 필요', 'VIEWER');
  expect(await deedsOf(staff)).toEqual([]);
  // No other name is a way back.
  for (const [page, name] of [
    [staff, '로그인 필요'],
    [viewer, USERS.viewer.name],
  ] as const) {
    // Gives the name of a real member, as somebody might who knows the firm's people.
    await run(page, 'applyWorkspaceSwitch', 'rights-1', '', '', USERS.staff.name);
    await says(page, 'PIN 번호로 로그인해 주세요');
    await shows(page, name, 'VIEWER');
  }
});

test('a removed administrator is out, whatever name he types', async () => {
  const owner = await aFirm('rights-2');
  const page = await partner('rights-2');
  // All deeds but 'set PIN', which fails because the old PIN typed there is wrong.
  expect(await deedsOf(page)).toEqual([
    'money',
    'private things',
    ...WORK,
    ...MONEY,
    'give rights',
    'restore backup',
    'read password',
  ]);
  await remove(owner, '공동대표');
  await comeBack(page);
  await shows(page, '로그인 필요', 'VIEWER');
  for (const name of ['새이름', USERS.admin.name]) {
    await run(page, 'applyWorkspaceSwitch', 'rights-2', '', '', name);
    expect(await deedsOf(page)).toEqual([]);
  }
});

test('a new PIN shuts out whoever has only the old one, and not the owner', async () => {
  const owner = await aFirm('rights-3');
  const phone = await invited('rights-3', '박기사');
  await run(phone, 'promptFinanceUnlock');
  await phone.fill('#finance-pin-input', '1111');
  await phone.keyboard.press('Enter');
  await expect.poll(() => seesMoney(phone)).toBe(true);
  // The phone has opened the money with the PIN as staff, while the PC is logged in as the
  // administrator. The new PIN has to reach both cases.
  const pc = await invited('rights-3', '최기사');
  await logIn(pc, USERS.admin.id, '1111');
  // The PC has to show the owner's view before the PIN changes, or the test would prove nothing
  // about closing it.
  await pc.getByText('대표 병원').first().waitFor();

  await changePin(owner, '4444');
  await says(phone, 'PIN 번호가 바뀌어 매출·견적을 다시 잠갔습니다');
  await shows(pc, '로그인 필요', 'VIEWER');
  for (const page of [phone, pc]) {
    // What the device has stored may not open the money again when the page starts anew.
    await reload(page);
    // The phone is still staff and may work, the PC is not. What counts is that neither can do
    // more than `WORK`.
    expect((await deedsOf(page)).filter((deed) => !WORK.includes(deed))).toEqual([]);
  }
  await logIn(pc, USERS.admin.id, '1111');
  await says(pc, 'PIN 번호가 일치하지 않습니다');
  await logIn(pc, USERS.admin.id, '4444');
  await shows(pc, USERS.admin.name, 'ADMIN');
  await shows(owner, USERS.admin.name, 'ADMIN');
  // The owner's own device and the PC with the new PIN both see the money.
  expect(await Promise.all([owner, pc].map(seesMoney))).toEqual([true, true]);
});

test('the first PIN is the owner’s to set, also for whoever has code and password', async () => {
  const owner = await aFirm('rights-4', '');
  const pc = await openNewDevice();
  await pc.waitForSelector('#sync-badge.online');
  await run(pc, 'applyWorkspaceSwitch', 'rights-4', '', '', USERS.staff.name);
  // The device joins under the name of a member and gets his role.
  await shows(pc, USERS.staff.name, 'STAFF');
  expect(await DEEDS['set PIN']!(pc)).toBe(false);
  await says(pc, '첫 PIN 번호는 대표님이');
  // Without a PIN, a name is all that it takes to be the owner there.
  const other = await openNewDevice(`?ws=rights-4&user=${USERS.admin.name}`);
  await says(other, '회사 캘린더에 연결되었습니다');
  await shows(other, USERS.admin.name, 'ADMIN');
  expect(await DEEDS['set PIN']!(other)).toBe(false);
  await says(other, '그 기기가 이제 없으면, 회사 클라우드를 운영하는 분께');

  await changePin(owner, '1111');
  // Once there is a PIN, the device that came in by name alone is logged out.
  await shows(other, '로그인 필요', 'VIEWER');
  expect(await seesMoney(owner)).toBe(true);
});

test('the password that a new firm is given with its name holds before the firm is announced', async () => {
  const owner = await openNewDevice();
  await owner.waitForSelector('#sync-badge.online');
  await run(owner, 'openWorkspaceModal');
  const code = await owner.inputValue('#ws-input-code');
  await owner.fill('#ws-input-passcode', 'moon2027');
  // Fails the first request and lets the next one through, so the same button can be tried again.
  await owner.route('**/rpc/set_workspace_passcode', (route) => route.abort(), { times: 1 });
  await owner.click('#btn-ws-apply');
  await says(owner, '회사 비밀번호를 정하지 못했습니다');
  // The window stays open with what was typed, and nothing has said that the firm is connected.
  expect(await owner.isVisible('#workspace-modal')).toBe(true);
  expect((await toastsOn(owner)).join()).not.toContain('연결되었습니다');
  await owner.click('#btn-ws-apply');
  await says(owner, '회사 캘린더에 연결되었습니다');

  const stranger = await openNewDevice();
  await stranger.waitForSelector('#sync-badge.online');
  // Without the password the code does not let him in. The refusal is awaited before the second
  // try, which gives the password.
  await run(stranger, 'applyWorkspaceSwitch', code, '', '', '아무개');
  await says(stranger, '올바른 비밀번호를 입력해 주세요');
  await run(stranger, 'applyWorkspaceSwitch', code, '', 'moon2027', '아무개');
  await says(stranger, '회사 캘린더에 연결되었습니다');
});

test('an administrator corrects the firm’s name, in the form that has given it or later, and nobody else does', async () => {
  const owner = await openNewDevice();
  await owner.waitForSelector('#sync-badge.online');
  await run(owner, 'openWorkspaceModal');
  await owner.fill('#ws-input-name', '한빛괌고');
  await owner.click('#btn-ws-apply');
  await says(owner, '한빛괌고');
  await run(owner, 'openWorkspaceModal');
  await owner.getByTitle('회사 캘린더 이름 고치기').click();
  await owner.fill('#custom-prompt-input', '한빛광고');
  await owner.click('#custom-prompt-ok');
  await says(owner, "이름을 '한빛광고'(으)로 고쳤습니다");

  // Read from the page, since the code of this firm was not chosen by the test.
  const link = `?ws=${await owner.evaluate('state.workspaceId')}&role=staff&user=박기사`;
  const staff = await openNewDevice(link);
  const title = staff.locator('#current-workspace-name');
  // Exact, because the name could otherwise be found as a part of a longer one.
  await title.getByText('한빛광고', { exact: true }).waitFor();
  await shows(staff, '박기사', '');
  await run(staff, 'openWorkspaceModal');
  await staff.fill('#ws-input-name', '내 회사');
  await staff.click('#btn-ws-apply');
  await says(staff, '회사 캘린더 이름은 대표/관리자가');
  // The refusal alone would not show that the name on the page is still the old one.
  expect(await title.textContent()).toBe('한빛광고');
});

test('the first day’s password holds by the window’s main button, from the field that has the focus', async () => {
  const owner = await openNewDevice();
  await owner.waitForSelector('#sync-badge.online');
  await run(owner, 'openWorkspaceModal');
  const code = await owner.inputValue('#ws-input-code');
  // The password is typed without a click on any field, so it goes to the right place only if this
  // one has the focus.
  expect(await owner.evaluate(() => document.activeElement?.id)).toBe('ws-cur-passcode-edit');
  await owner.keyboard.type('moon2027');
  // The main button of the window, not the one beside the password field.
  await owner.click('#btn-ws-apply');
  await says(owner, '회사 캘린더에 연결되었습니다');

  const stranger = await openNewDevice();
  await stranger.waitForSelector('#sync-badge.online');
  await run(stranger, 'applyWorkspaceSwitch', code, '', '', '아무개');
  // The refusal of a stranger shows that the password was really set.
  await says(stranger, '올바른 비밀번호를 입력해 주세요');
});

test('an owner of a short code without a password is told, and a mistyped one founds nothing unasked', async () => {
  const owner = await aFirm('rights-6');
  await run(owner, 'openWorkspaceModal');
  await owner.click('#ws-short-code-notice button');
  await owner.keyboard.type('moon2027');
  await owner.click('#btn-save-cur-ws-passcode');
  // The notice goes as soon as there is a password.
  await owner.waitForSelector('#ws-short-code-notice', { state: 'detached' });

  const pc = await openNewDevice();
  await pc.waitForSelector('#sync-badge.online');
  await run(pc, 'openWorkspaceModal');
  expect(await pc.isVisible('#ws-short-code-notice')).toBe(false);
  // One digit too many: the window has to ask before it makes a firm of it, and the answer is no.
  await pc.fill('#ws-input-code', 'rights-66');
  await pc.click('#btn-ws-apply');
  await pc.getByText("'rights-66' 코드의 회사가 없습니다. 새로 만들까요?").waitFor();
  await pc.click('#app-confirm-cancel');
  // With a capital letter the same firm is found, and the code is stored in small letters.
  await pc.fill('#ws-input-code', 'Rights-6');
  await pc.fill('#ws-input-passcode', 'moon2027');
  await pc.click('#btn-ws-apply');
  await says(pc, '회사 캘린더에 연결되었습니다');
  expect(await stored(pc, 'zodaz_workspace_id')).toBe('rights-6');
});

test('nothing can be typed into a firm that is still being loaded', async () => {
  await aFirm('rights-5');
  const pc = await openNewDevice();
  await pc.waitForSelector('#sync-badge.online');
  await run(pc, 'openWorkspaceModal');
  await pc.fill('#ws-input-code', 'rights-5');
  // The promise sets this at once to its own `resolve`. Calling it later lets the held request go
  // on.
  let letGo = () => {};
  const isHeld = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  // Keeps the firm loading for as long as the test needs to try the keyboard.
  await pc.route('**/rpc/visit_workspace', async (route) => {
    await isHeld;
    await route.continue();
  });
  await pc.click('#btn-ws-apply');
  await pc.getByText('회사 캘린더를 여는 중입니다').waitFor();
  // Escape may not close the window that covers the page while the firm is loading.
  await pc.keyboard.press('Escape');
  expect(await pc.isVisible('#opening-firm-modal')).toBe(true);
  letGo();
  await says(pc, '회사 캘린더에 연결되었습니다');
  await pc.waitForSelector('#opening-firm-modal', { state: 'hidden' });
});
