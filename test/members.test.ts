/** An owner's PC and a member's device on one cloud: who sees the money, and who can become whom. */
import fs from 'node:fs';
import { createRequire } from 'node:module';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { hashPin } from '../src/people/pin';
import {
  foundFirm,
  isKnownToWork,
  logIn,
  openDevice,
  openNewDevice,
  seesMoney,
  shows,
  startFirmCloud,
  stopFirmCloud,
  stored,
  userOn,
} from './firm-devices';
import { USERS } from './fixtures';
import { goTo, reload } from './loading';
import { repeatPin, rowsOn, run, says, toastsOn } from './page';

// The cloud is started once for all tests here. They stay apart because each founds a firm under a
// code of its own, so a new test needs a code that isn't used yet.
beforeAll(startFirmCloud);
afterAll(stopFirmCloud);

/**
 * Gives whoever is logged in on this page a PIN. It is entered twice, in the dialog and through
 * `repeatPin`, and the wait for the hidden dialog keeps the caller from going on while it is still
 * open.
 */
async function setOwnPin(page: Page, pin: string) {
  await run(page, 'openUserModal', await page.evaluate('state.currentUser.id'));
  await page.fill('#usr-pin', pin);
  await page.click('#btn-save-user');
  await repeatPin(page, pin);
  await page.waitForSelector('#user-modal', { state: 'hidden' });
}

/** Reads the share centre's QR code as a camera would. */
async function scanQrCode(page: Page): Promise<string> {
  // Run as a plain script in the page, the library puts `jsQR` on `window`, where the code below
  // picks it up.
  await page.evaluate(fs.readFileSync(createRequire(import.meta.url).resolve('jsqr'), 'utf8'));
  return page.locator('#ws-qr-img').evaluate(async (image: HTMLImageElement) => {
    // An image that isn't decoded yet could be drawn as nothing, and no code would be found.
    await image.decode();
    const context = new OffscreenCanvas(440, 440).getContext('2d')!;
    context.drawImage(image, 0, 0, 440, 440);
    const { jsQR } = window as unknown as {
      jsQR(data: Uint8ClampedArray, w: number, h: number): { data: string };
    };
    // The size has to match the pixels handed over: 440 × 440 pixels of four bytes each are
    // 774,400 bytes.
    return jsQR(context.getImageData(0, 0, 440, 440).data, 440, 440).data;
  });
}

test('a member joins by the QR code, gains and loses the finance right, and is removed', async () => {
  const owner = await foundFirm('firm-1');
  await run(owner, 'openUserModal');
  await owner.fill('#usr-name', '박기사');
  await owner.fill('#usr-pin', '4444');
  await owner.click('#btn-save-user');
  await repeatPin(owner, '4444');
  await says(owner, '저장되었습니다');
  // The login and the permission toggle take the account by its id, not by its name, so it is read
  // back after the save.
  const { id } = await userOn(owner, '박기사');
  await run(owner, 'openWorkspaceShareCenter');
  await owner.selectOption('#ws-qr-staff-select', '박기사');

  // Just the query of the scanned address is used, so the host named in the code plays no part.
  const member = await openNewDevice(new URL(await scanQrCode(owner)).search);
  await says(member, '회사 캘린더에 연결되었습니다');
  await logIn(member, id, '4444');
  await shows(member, '박기사', 'STAFF');
  await member.getByText('바다식당').first().waitFor();
  // The amount may be written in full or in units of ten thousand: 1,234,000 / 10,000 is 123.4.
  // The job's name is awaited first, because on a page that is still empty the missing amount
  // would prove nothing.
  expect(await member.innerText('body')).not.toMatch(/1,234,000|123\.4만|123만/);

  await run(owner, 'toggleUserFinancePermissionQuick', id);
  await shows(member, '박기사', 'MANAGER');
  await logIn(member, id, '4444');
  expect(await seesMoney(member)).toBe(true);
  expect(await member.innerText('body')).toMatch(/1,234,000|123\.4만|123만/);
  // Seeing money is not the right to hand that right on: the manager's try to raise a colleague is
  // answered with the request to log in as owner or administrator.
  await run(member, 'toggleUserFinancePermissionQuick', USERS.staff.id);
  await says(member, '대표/관리자 계정으로 로그인한 뒤에');
  // Saving one's own account stores the finance flag on this device.
  await expect
    .poll(async () => {
      // The cloud confirms the login a moment later.
      await run(member, 'openUserModal', id);
      // As long as the dialog doesn't open for him, the department field stays hidden, and the
      // next try opens the dialog again.
      return member.isVisible('#usr-dept');
    })
    .toBe(true);
  await member.fill('#usr-dept', '경리');
  await member.click('#btn-save-user');
  await expect.poll(async () => (await userOn(owner, '박기사')).department).toBe('경리');
  await run(owner, 'toggleUserFinancePermissionQuick', id);
  await shows(member, '박기사', 'STAFF');
  expect(await seesMoney(member)).toBe(false);

  // Not awaited, since the deletion asks for confirmation; waiting here would keep the test from
  // reaching the clicks that answer it.
  void run(owner, 'deleteUserAccountQuick', id);
  await owner.click('#app-confirm-ok');
  await owner.getByText('퇴사자의 기기 잠그기').waitFor();
  await owner.click('#app-confirm-ok');
  await owner.waitForSelector('#ws-cur-passcode-edit');
  // The firm has no passcode yet, and a guess opens nothing either, now or later.
  for (const [typed, answer] of [
    ['', '비밀번호를 입력해 주세요'],
    ['0000', '비밀번호가 일치하지 않습니다'],
  ] as const) {
    await member.fill('#lock-staff-pass-input', typed);
    await member.click('#btn-unlock-staff-pass');
    await says(member, answer);
    // The lock has to outlast a reload, after an empty entry as well as after a wrong one.
    await reload(member);
    await member.waitForSelector('#staff-pass-lock');
  }
  // Whoever sits there now has been given its code.
  await member.fill('#lock-staff-pass-input', 'firm-1');
  await member.click('#btn-unlock-staff-pass');
  await member.waitForSelector('#login-modal:not(.hidden)');
  // Past the lock, the device is still barred. Neither an account without a PIN nor a link with
  // another employee's name brings it back in, and it ends as a viewer who sees no money.
  await logIn(member, USERS.staff.id, '');
  await says(member, '이 기기에서는 로그인할 수 없습니다');
  await goTo(member, `${member.url()}?ws=firm-1&role=staff&user=이직원`);
  await says(member, '직원 계정이 삭제되었습니다');
  await shows(member, '로그인 필요', 'VIEWER');
  expect(await seesMoney(member)).toBe(false);
});

// The office device notes 220,000 on the job while it is offline, and the phone notes the same sum
// as a voucher. The two meet once the office is back online. The warning then follows the person
// and not the device: the office lacks it while an employee is logged in, and has it after the
// administrator's login.
test('a deposit noted on two devices is told to whoever may see money, on any of them, until it has been read', async () => {
  const phone = await foundFirm('firm-apart');
  const office = await openDevice({ zodaz_workspace_id: 'firm-apart' });
  await office.waitForSelector('#sync-badge.online');
  await logIn(office, USERS.admin.id, '1111');
  await shows(office, '김대표', 'ADMIN');
  // The cloud has to know of this login before the line is cut, as it can't be told afterwards.
  await isKnownToWork(office, 'firm-apart', USERS.admin.id);
  const job = (await rowsOn(office, 'events')).find(({ amount }) => amount === 1_234_000)!;
  await office.context().setOffline(true);
  await run(office, 'openEventModal', job.id);
  await office.fill('#evt-paid-amount', '220000');
  await office.click('#btn-save-event');
  await says(office, '일정이 수정되었습니다.');
  // The change of person happens offline, so the administrator's edit is still unsent when the
  // employee takes over.
  await logIn(office, USERS.staff.id, '');
  await shows(office, '이직원', 'STAFF');
  await run(phone, 'openErpVoucherModal', '', { direction: 'collection', party: '바다식당' });
  await phone.fill('#erp-v-paid-amount', '220000');
  await run(phone, 'saveErpVoucher');
  // Whoever sends later notices it.
  await expect
    .poll(async () => (await rowsOn(phone, 'events')).some(({ _pendingSync }) => _pendingSync))
    .toBe(false);
  await office.context().setOffline(false);

  const warning = (page: Page) => page.locator('.toast-lasting', { hasText: '두 번 적었다면' });
  await warning(phone).waitFor();
  // Looked at after the warning has reached the phone; any earlier, its absence here would say
  // little.
  expect(await toastsOn(office)).not.toContainEqual(expect.stringContaining('두 번 적었다면'));
  await logIn(office, USERS.admin.id, '1111');
  // The event is dispatched straight to the toast, without the checks of a real click, so
  // something lying over it doesn't matter. Reading it here has to take it off the phone as well.
  await warning(office).dispatchEvent('click');
  await warning(phone).waitFor({ state: 'detached' });
});

test.each([
  ['without a PIN', ''],
  ['with a PIN', '3333'],
])(
  'what somebody has changed on a broken line keeps his rights when a viewer %s works there next',
  async (name, pin) => {
    // The case's name goes into the code, giving `firm without a PIN` and `firm with a PIN`, so
    // the two runs share no rows.
    const code = `firm ${name}`;
    // An empty PIN stays an empty string instead of being hashed, which would turn "no PIN" into a
    // PIN.
    const viewer = { ...USERS.viewer, pin_code: pin && hashPin(pin) };
    const phone = await foundFirm(code, undefined, { users: [viewer] });
    const office = await openDevice({ zodaz_workspace_id: code });
    await office.waitForSelector('#sync-badge.online');
    await logIn(office, USERS.admin.id, '1111');
    await shows(office, '김대표', 'ADMIN');
    await isKnownToWork(office, code, USERS.admin.id);
    const job = (await rowsOn(office, 'events')).find(({ amount }) => amount === 1_234_000)!;
    // The line is back for a moment when the cloud is told who works there now.
    await office.route('**/rest/v1/**', (route) =>
      /\/(?:work_as|log_in)$/.test(route.request().url()) ? route.continue() : route.abort(),
    );
    await run(office, 'openEventModal', job.id);
    await office.fill('#evt-paid-amount', '220000');
    await office.click('#btn-save-event');
    await says(office, '일정이 수정되었습니다.');
    await logIn(office, viewer.id, pin);
    await shows(office, viewer.name, 'VIEWER');
    // This attempt runs into the broken line with the viewer at work, so the edit has to survive a
    // failed sync and the change of person.
    await run(office, 'manualCloudSyncNow');
    await office.unroute('**/rest/v1/**');
    // An attempt that began on the broken line may still be failing.
    await expect.poll(() => run(office, 'manualCloudSyncNow')).toBe(true);
    // A viewer may not change a payment, so 220,000 on the phone shows that the edit was sent with
    // the rights of the administrator who made it.
    await expect
      .poll(async () => (await rowsOn(phone, 'events')).find(({ id }) => id === job.id)!.paid_amount)
      .toBe(220_000);
  },
);

test('a login counts, though the cloud was asked before it who works there and answers later', async () => {
  await foundFirm('firm-12');
  const pc = await openDevice({ zodaz_workspace_id: 'firm-12' });
  let isAsked = false;
  let answer = () => {};
  // The resolver is kept outside the promise so that the test decides when the held reply is let
  // go. After that the promise stays resolved, and later requests pass without a stop.
  const isAnswered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // The cloud is asked at once and just its reply is held back. The reply therefore tells who
  // worked here before the login, but reaches the page after it.
  await pc.route('**/rpc/work_as', async (route) => {
    const response = await route.fetch();
    isAsked = true;
    await isAnswered;
    await route.fulfill({ response });
  });
  // With the route in place, the reload makes the page ask again. The login waits for `isAsked`,
  // or the cloud might be asked after it and the late reply would no longer be an outdated one.
  await reload(pc);
  await expect.poll(() => isAsked).toBe(true);
  await logIn(pc, USERS.admin.id, '1111');
  answer();
  await isKnownToWork(pc, 'firm-12', USERS.admin.id);
  expect(await run(pc, 'manualCloudSyncNow')).toBe(true);
  // The outdated reply must not overwrite what the login brought: the stored right is still
  // `admin`, and nobody is told to log in again.
  expect(await stored(pc, 'zodaz_device_rights_firm-12')).toBe('admin');
  expect((await toastsOn(pc)).join()).not.toContain('다시 로그인해야');
});

test('what an employee has noted offline waits while he may only read, and he is told so', async () => {
  const owner = await foundFirm('firm-11');
  const phone = await openNewDevice('?ws=firm-11&role=staff&user=박기사');
  await shows(phone, '박기사', 'STAFF');
  await expect.poll(() => userOn(owner, '박기사')).toBeTruthy();
  await phone.waitForSelector('#sync-badge.online');
  await phone.context().setOffline(true);
  // The page needs a moment to notice the lost line. Saved before that, the event might be sent
  // the ordinary way instead of being kept for later.
  await phone.waitForSelector('#sync-badge:not(.online)');
  await run(phone, 'openEventModal');
  await phone.fill('#evt-title', '옥상 실측');
  await run(phone, 'saveEventFromModal');
  await says(phone, '온라인 복구 시 자동 동기화');
  // Changes the employee's role on the owner's device and returns when the dialog is closed and
  // the badge is online. The phone is let back on the line after that, so it meets the new role.
  const setRole = async (role: string) => {
    await run(owner, 'openUserModal', (await userOn(owner, '박기사')).id);
    await owner.selectOption('#usr-role', role);
    await owner.click('#btn-save-user');
    await owner.waitForSelector('#user-modal', { state: 'hidden' });
    await owner.waitForSelector('#sync-badge.online');
  };
  await setRole('viewer');
  await phone.context().setOffline(false);
  // The one event noted offline is reported as not accepted, and the message of a successful sync
  // must not appear beside it.
  await says(phone, '클라우드가 1건을 받지 않아');
  expect((await toastsOn(phone)).join()).not.toContain('대기 일정을 자동 동기화했습니다');
  await shows(phone, '박기사', 'VIEWER');
  // Nothing is typed again on the phone: with the right restored, the waiting event has to reach
  // the owner by itself.
  await setRole('staff');
  await expect
    .poll(async () => (await rowsOn(owner, 'events')).map(({ title }) => title))
    .toContain('옥상 실측');
});

test('who scans the standard QR code says who they are: two phones are two people', async () => {
  const owner = await foundFirm('firm-6');
  await run(owner, 'openWorkspaceShareCenter');
  const link = new URL(await scanQrCode(owner)).search;
  // Without a name in the link the device has to ask for one, which is what the answers below are
  // for.
  expect(link).not.toContain('user=');
  const answer = async (phone: Page, name: string) => {
    await phone.fill('#custom-prompt-input', name);
    await phone.press('#custom-prompt-input', 'Enter');
  };
  const first = await openNewDevice(link);
  // The general word for an employee is no name, so the question is put again. The same word in
  // the link of the second phone leads to the question too.
  await answer(first, '직원');
  await says(first, '본인 이름을 입력해 주세요');
  await answer(first, '박기사');
  await shows(first, '박기사', 'STAFF');
  expect(await first.isVisible('#login-modal')).toBe(false);
  await says(owner, "'박기사'님이 회사 캘린더 직원 목록에 추가되었습니다");

  // An invitation of an older version names everybody the same.
  const second = await openNewDevice(`${link}&user=직원`);
  // The name is already taken by the first phone's owner, so the page offers another one instead
  // of making both phones one person.
  await answer(second, '박기사');
  await second.getByText('다른 이름 입력').click();
  await answer(second, '최기사');
  await shows(second, '최기사', 'STAFF');
  // The chosen name has to be remembered: after a reload the phone is still the same person.
  await reload(second);
  await shows(second, '최기사', 'STAFF');
  await expect
    .poll(async () => (await rowsOn(owner, 'users')).map(({ name }) => name))
    .toEqual(expect.arrayContaining(['박기사', '최기사']));
});

test('the owner’s second device tells of a stranger, not of the manager whom the owner has registered', async () => {
  const owner = await foundFirm('firm-9');
  const second = await openNewDevice('?ws=firm-9&role=admin');
  await second.fill('#finance-pin-input', '1111');
  await second.keyboard.press('Enter');
  await shows(second, '김대표', 'ADMIN');
  await run(owner, 'openUserModal');
  await owner.fill('#usr-name', '정경리');
  await owner.selectOption('#usr-role', 'manager');
  await owner.click('#btn-save-user');
  // The second device must know the manager before the stranger joins. Otherwise the check at the
  // end could pass merely because the news of her hadn't arrived.
  await expect.poll(async () => (await userOn(second, '정경리'))?.role).toBe('manager');

  await openNewDevice('?ws=firm-9&role=staff&user=박기사');
  await says(second, "👋 '박기사'님이 회사 캘린더 직원 목록에 추가되었습니다. 모르는 분이면");
  expect((await toastsOn(second)).join()).not.toContain('정경리');
});

test('a link that is older than the passcode asks for the new one', async () => {
  const owner = await foundFirm('firm-7');
  await run(owner, 'openWorkspaceShareCenter');
  // The link is read before the passcode is set, so it can't carry the new one.
  const link = new URL(await scanQrCode(owner)).search;
  await owner.fill('#ws-cur-passcode-edit', 'moon2027');
  await owner.click('#btn-save-cur-ws-passcode');
  await says(owner, '비밀번호가 저장되었습니다');
  // Nothing is left to lose.
  await owner.keyboard.press('Escape');
  await owner.waitForSelector('#workspace-modal', { state: 'hidden' });

  const phone = await openNewDevice(`${link}&user=박기사`);
  // The first passcode is wrong and the second is right, so the question has to be there again
  // after a failed try.
  for (const passcode of ['sun2027', 'moon2027']) {
    await phone.getByText('회사 비밀번호가 필요합니다').waitFor();
    await phone.fill('#custom-prompt-input', passcode);
    await phone.press('#custom-prompt-input', 'Enter');
  }
  await shows(phone, '박기사', 'STAFF');
  await phone.getByText('바다식당').first().waitFor();
});

test('a link opens no account that has a PIN; staff enter it once, and open the link every day', async () => {
  const owner = await foundFirm('firm-5');
  await run(owner, 'openUserModal', USERS.staff.id);
  await owner.fill('#usr-pin', '3333');
  await owner.click('#btn-save-user');
  await repeatPin(owner, '3333');
  await says(owner, '저장되었습니다');
  const link = `?ws=firm-5&role=staff&user=${USERS.staff.name}`;
  const device = await openNewDevice(link);
  await device.waitForSelector('#login-modal:not(.hidden)');
  await shows(device, '로그인 필요', 'VIEWER');
  // The link still serves to pick the account in the login dialog, so that just the PIN is left to
  // enter.
  expect(await device.inputValue('#login-user-select')).toBe(USERS.staff.id);
  await device.fill('#login-pin-input', '3333');
  await device.click('#btn-do-login');
  await shows(device, USERS.staff.name, 'STAFF');
  // The link is appended to the current address, which works as long as the page has dropped the
  // query of the link it was opened with.
  await goTo(device, device.url() + link);
  await says(device, '회사 캘린더에 연결되었습니다');
  await shows(device, USERS.staff.name, 'STAFF');

  // Another name in the link is another person, and doesn't rename this one.
  await goTo(device, `${device.url()}?ws=firm-5&role=staff&user=새직원`);
  await says(device, '회사 캘린더에 연결되었습니다');
  await shows(device, '새직원', 'STAFF');
  // The old account must still be there under its name, beside the new one.
  expect((await rowsOn(device, 'users')).map(({ name }) => name)).toContain(USERS.staff.name);

  // Who chooses the first PIN goes on editing the account, and the cloud takes each change.
  for (const [field, text] of [
    ['#usr-pin', '5555'],
    ['#usr-dept', '도장반'],
  ] as const) {
    await run(device, 'openUserModal', (await userOn(device, '새직원')).id);
    await device.fill(field, text);
    await device.click('#btn-save-user');
    if (field === '#usr-pin') await repeatPin(device, text);
    await device.waitForSelector('#user-modal', { state: 'hidden' });
  }
  await expect.poll(async () => (await userOn(owner, '새직원'))?.department).toBe('도장반');
});

test('an admin link makes an owner only with an administrator’s own PIN', async () => {
  await foundFirm('firm-2');
  const device = await openNewDevice('?ws=firm-2&role=admin&user=김대표');
  // 2222 is the PIN of the firm's manager, as the login in a later test shows. A PIN that is valid
  // for somebody else in the firm is not enough here.
  await device.fill('#finance-pin-input', '2222');
  await device.keyboard.press('Enter');
  await says(device, 'PIN 번호가 일치하지 않습니다');
  await device.getByText('취소 (직원모드 유지)').click();
  await shows(device, '로그인 필요', 'VIEWER');
  // Cancelling leaves the device with the staff role and without a view of the money, though the
  // link asked for an administrator.
  expect([await stored(device, 'zodaz_member_role'), await seesMoney(device)]).toEqual(['staff', false]);

  await goTo(device, `${device.url()}?ws=firm-2&role=admin`);
  await device.fill('#finance-pin-input', '1111');
  await device.keyboard.press('Enter');
  await shows(device, '김대표', 'ADMIN');
  await reload(device);
  await device.waitForSelector('#sync-badge.online');
  await shows(device, '김대표', 'ADMIN');
  expect(await stored(device, 'zodaz_member_role')).toBe('boss');
});

test('the code alone makes no administrator, costs a PC none of its own workspace, and a PIN login raises it', async () => {
  const owner = await foundFirm('firm-3');
  const pc = await openNewDevice();
  await pc.waitForSelector('#sync-badge.online');
  // The PC's own workspace code is kept for the way back, after the switch to the firm has
  // replaced it.
  const ownCode = (await stored(pc, 'zodaz_workspace_id'))!;
  await pc.click('#finance-role-chip');
  await pc.fill('#finance-new-pin', '7777');
  await pc.keyboard.press('Enter');
  await repeatPin(pc, '7777');
  await says(pc, '[직원 공유 모드]');

  await run(pc, 'applyWorkspaceSwitch', 'firm-3', '', '', '김대표');
  await shows(pc, '로그인 필요', 'VIEWER');
  // The name given with the switch picks the owner's account in the login dialog, but doesn't open
  // it.
  expect(await pc.inputValue('#login-user-select')).toBe(USERS.admin.id);
  // The PIN set in the PC's own workspace must not count as an administrator's PIN in the firm.
  expect(await run(pc, 'isValidFinanceAdminPin', '7777')).toBe(false);

  await logIn(pc, USERS.admin.id, '1111');
  await run(pc, 'toggleUserFinancePermissionQuick', USERS.staff.id);
  // The firm's own manager and the employee just raised make two. Counted on the owner's device,
  // they show that the cloud accepted the change after the PIN login.
  await expect
    .poll(async () => (await rowsOn(owner, 'users')).filter(({ role }) => role === 'manager'))
    .toHaveLength(2);

  // Back in its own workspace the PC has to log in as well, and there its own PIN 7777 is valid
  // again.
  await run(pc, 'applyWorkspaceSwitch', ownCode, '', '', '김대표');
  await shows(pc, '로그인 필요', 'VIEWER');
  await pc.fill('#login-pin-input', '7777');
  await pc.click('#btn-do-login');
  await shows(pc, '관리자', 'ADMIN');
});

test('a firm’s staff link costs nobody the calendar that he has on his device, nor does the firm’s lock', async () => {
  const owner = await foundFirm('firm-10');
  await run(owner, 'saveQuoteSupplierConfig', { companyName: '한빛', bankAccount: '국민 111' });
  const pc = await openNewDevice();
  await pc.waitForSelector('#sync-badge.online');
  const ownCode = (await stored(pc, 'zodaz_workspace_id'))!;
  await run(pc, 'openEventModal');
  await pc.fill('#evt-title', '내 거래처 간판');
  await run(pc, 'saveEventFromModal');
  await pc.waitForSelector('#sync-badge.online');
  await goTo(pc, `${pc.url()}?ws=firm-10&role=staff&user=외주기사`);
  await shows(pc, '외주기사', 'STAFF');
  // Only then does the device know whose the firm's account and seal are.
  await expect.poll(() => stored(pc, 'zodaz_device_owner_firm-10')).toBe('false');
  expect(await seesMoney(pc)).toBe(false);
  expect(await run(pc, 'getQuoteSupplierConfig')).toMatchObject({ bankAccount: '국민 111' });
  // Tells whether the PC is back in its own calendar with full rights. It is asked after each of
  // the three ways home: by the code, out of the locked firm, and out of it with a PIN on the
  // calendar. The polls allow for the switch still being under way.
  const isHome = async () => {
    await expect
      .poll(async () => (await rowsOn(pc, 'events')).map(({ title }) => title))
      .toContain('내 거래처 간판');
    await expect.poll(() => seesMoney(pc)).toBe(true);
    // Nor does he take the firm's account and seal along.
    expect(await run(pc, 'syncQuoteSupplierConfigWithCloud')).toBeNull();
  };
  await run(pc, 'openWorkspaceModal');
  // While the PC is in the firm, this dialog has to show the code of its own workspace, or the
  // user would have no way to type it in below.
  await pc.locator('#workspace-modal').getByText(ownCode, { exact: true }).waitFor();
  await pc.fill('#ws-input-code', ownCode);
  await pc.click('#btn-ws-apply');
  await isHome();

  await run(pc, 'applyWorkspaceSwitch', 'firm-10');
  await shows(pc, '외주기사', 'STAFF');
  expect(await seesMoney(pc)).toBe(false);
  await run(owner, 'openWorkspaceModal');
  await owner.fill('#ws-cur-passcode-edit', 'moon2027');
  // A new passcode locks the device that is still in the firm with the old state, and the lock
  // offers the way out that is clicked next.
  await owner.click('#btn-save-cur-ws-passcode');
  await pc.click('#btn-leave-locked-firm');
  await pc.waitForSelector('#staff-pass-lock', { state: 'detached' });
  await isHome();
  // The firm has shut him out, and its code is no longer shown here.
  await run(pc, 'openWorkspaceModal');
  expect(await pc.innerText('#workspace-modal')).not.toContain('firm-10');
  await run(pc, 'closeModal', 'workspace-modal');

  // Whoever has found the device opens no calendar that has a PIN.
  await setOwnPin(pc, '5678');
  await run(pc, 'applyWorkspaceSwitch', 'firm-10', '', 'moon2027');
  await shows(pc, '외주기사', 'STAFF');
  await run(owner, 'openWorkspaceModal');
  await owner.fill('#ws-cur-passcode-edit', 'sun2027');
  await owner.click('#btn-save-cur-ws-passcode');
  await pc.click('#btn-leave-locked-firm');
  // The same way out that led straight home before now ends at the login, because the calendar has
  // a PIN.
  await pc.waitForSelector('#login-pin-input');
  await shows(pc, '로그인 필요', 'VIEWER');
  await pc.fill('#login-pin-input', '5678');
  await pc.click('#btn-do-login');
  await isHome();
});

test('a PC that was an owner by the code alone needs a login once the owner has set a PIN', async () => {
  // The empty second argument founds the firm with an owner who has no PIN; until one is set, the
  // code and the owner's name are enough to come in as administrator.
  const owner = await foundFirm('firm-4', '');
  const pc = await openNewDevice('?ws=firm-4&user=김대표');
  await says(pc, '회사 캘린더에 연결되었습니다');
  await shows(pc, '김대표', 'ADMIN');
  const managers = await openNewDevice('?ws=firm-4&user=김대표');
  await says(managers, '회사 캘린더에 연결되었습니다');
  await shows(managers, '김대표', 'ADMIN');
  await logIn(managers, USERS.manager.id, '2222');
  await isKnownToWork(managers, 'firm-4', USERS.manager.id);
  await run(owner, 'openUserModal', USERS.admin.id);
  await owner.fill('#usr-pin', '1111');
  await owner.click('#btn-save-user');
  await repeatPin(owner, '1111');
  await shows(pc, '로그인 필요', 'VIEWER');
  // Both devices must have heard of the new PIN before the money is looked at, or the old state
  // would be read. This one loses the stored role that the code gave it, but keeps the rights of
  // its manager's login.
  await expect.poll(() => stored(managers, 'zodaz_member_role')).toBe('staff');
  // Whoever has logged in with their own PIN goes on working.
  expect(await Promise.all([pc, managers, owner].map(seesMoney))).toEqual([false, true, true]);
});

test('an employee whose PC came in by the code alone can’t become the owner who has no PIN yet', async () => {
  const owner = await foundFirm('firm-8', '');
  const pc = await openNewDevice();
  await pc.waitForSelector('#sync-badge.online');
  await run(pc, 'applyWorkspaceSwitch', 'firm-8', '', '', '이과장');
  await shows(pc, '이과장', 'ADMIN');
  // The new person has to arrive on the owner's device first, since the next step takes the id
  // from that row.
  await expect
    .poll(async () => (await rowsOn(owner, 'users')).some(({ name }) => name === '이과장'))
    .toBe(true);
  await run(owner, 'openUserModal', (await userOn(owner, '이과장')).id);
  await owner.selectOption('#usr-role', 'staff');
  await owner.click('#btn-save-user');
  await shows(pc, '이과장', 'STAFF');
  // The owner's account has no PIN to ask for, so an empty one might seem to fit. The login is
  // refused for that very reason, and the employee remains without a view of the money.
  await logIn(pc, USERS.admin.id, '');
  await says(pc, '아직 PIN 번호가 없어');
  expect(await seesMoney(pc)).toBe(false);
});
