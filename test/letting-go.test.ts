/** A firm lets somebody go, loses a phone or its keys: what is left on each device, by its screens. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  foundFirm,
  logIn,
  openNewDevice,
  operatorsKey,
  shows,
  startFirmCloud,
  stopFirmCloud,
  userOn,
} from './firm-devices';
import { USERS } from './fixtures';
import { reload } from './loading';
import { repeatPin, rowsOn, run, says } from './page';

// All tests share one cloud, so each uses a firm code of its own, 'go-1' to 'go-6'. Every device
// is a separate page, and what one does reaches another only through the cloud, which is why the
// effects are waited for and not read at once.
beforeAll(startFirmCloud);
afterAll(stopFirmCloud);

/**
 * An empty passcode removes the password, and the page confirms that with another message. Waiting
 * for it means the change has been taken before the window closes.
 */
async function setPasscode(page: Page, passcode: string) {
  await run(page, 'openWorkspaceModal');
  await page.fill('#ws-cur-passcode-edit', passcode);
  await page.click('#btn-save-cur-ws-passcode');
  await says(page, passcode ? '비밀번호가 저장되었습니다' : '비밀번호가 해제되었습니다');
  await run(page, 'closeModal', 'workspace-modal');
}

/**
 * The id is looked up on the same device, so the person's row must have arrived there first. The
 * window closing is the sign that the PIN, typed twice, was accepted.
 */
async function setPin(page: Page, name: string, pin: string) {
  await run(page, 'openUserModal', (await userOn(page, name)).id);
  await page.fill('#usr-pin', pin);
  await page.click('#btn-save-user');
  await repeatPin(page, pin);
  await page.waitForSelector('#user-modal', { state: 'hidden' });
}

async function remove(page: Page, name: string) {
  // Not awaited, since the call is still open while its questions wait for the clicks below. The
  // first is confirmed, and what is asked after it is declined, so a test that wants a new
  // password sets it itself.
  void run(page, 'deleteUserAccountQuick', (await userOn(page, name)).id);
  await page.click('#app-confirm-ok');
  await page.click('#app-confirm-cancel');
}

/**
 * A locator looks at the page anew at each use, so the same one serves to wait for the lock to
 * appear and to go.
 */
const lockOf = (page: Page) => page.locator('#staff-pass-lock');
async function enterPasscode(page: Page, passcode: string) {
  await lockOf(page).waitFor();
  await page.fill('#lock-staff-pass-input', passcode);
  await page.press('#lock-staff-pass-input', 'Enter');
}

const byAdminLink = async (code: string, name: string, pin: string) => {
  const page = await openNewDevice(`?ws=${code}&role=admin`);
  await page.fill('#finance-pin-input', pin);
  await page.keyboard.press('Enter');
  await shows(page, name, 'ADMIN');
  return page;
};

test('an employee who founded the calendar has nothing from that once the owner has a PIN', async () => {
  const employee = await openNewDevice();
  await employee.waitForSelector('#sync-badge.online');
  await run(employee, 'applyWorkspaceSwitch', 'go-1', '한빛', '', '이과장');
  await shows(employee, '이과장', 'ADMIN');
  const owner = await openNewDevice();
  await owner.waitForSelector('#sync-badge.online');
  await run(owner, 'applyWorkspaceSwitch', 'go-1', '', '', '김대표');
  await shows(owner, '김대표', 'ADMIN');
  // The owner's row must have reached the employee's device, because setPin takes the id from
  // there.
  await expect.poll(async () => Boolean(await userOn(employee, '김대표'))).toBe(true);
  // Kept as a promise: before the owner's PIN is saved, the page asks the employee for a PIN of
  // his own, and that has to be answered while setPin is still waiting.
  const isSet = setPin(employee, '김대표', '1111');
  // Without one of his own he would be in the staff mode at once.
  await employee.getByText('본인 PIN 번호 먼저').waitFor();
  await employee.fill('#custom-prompt-input', '2222');
  await employee.press('#custom-prompt-input', 'Enter');
  await repeatPin(employee, '2222');
  await isSet;
  // The PIN was set on another device, so the owner's own is logged out until he enters it.
  await shows(owner, '로그인 필요', 'VIEWER');
  await logIn(owner, (await userOn(owner, '김대표')).id, '1111');
  await shows(owner, '김대표', 'ADMIN');
  await shows(employee, '이과장', 'ADMIN');

  // The employee chose 1111 himself and so knows it. The owner therefore takes a new PIN before he
  // removes him and sets a password; only after all three is the lock expected.
  await setPin(owner, '김대표', '4444');
  await remove(owner, '이과장');
  await setPasscode(owner, 'moon2027');
  await lockOf(employee).waitFor();
});

test('who is let go of stays out, also where the password that his device had was removed', async () => {
  const owner = await foundFirm('go-6');
  await setPasscode(owner, 'moon2027');
  const phone = await openNewDevice('?ws=go-6&role=staff&user=이직원&pass=moon2027');
  await shows(phone, '이직원', 'STAFF');
  await setPasscode(owner, '');
  // It asks every minute, and at each start.
  await reload(phone);
  // The device must have learnt that there is no password any more before he is removed. Otherwise
  // the lock could be due to the old password, and not to the removal.
  await expect.poll(() => phone.evaluate(`localStorage.getItem('zodaz_workspace_passcode')`)).toBe('');
  await remove(owner, '이직원');
  await lockOf(phone).waitFor();
  // The lock has to outlast a restart, not only appear on the page that was open.
  await reload(phone);
  await lockOf(phone).waitFor();
});

test('a lost phone on which the owner’s PIN was entered shows nothing after a new password and a new PIN', async () => {
  const owner = await foundFirm('go-2');
  const phone = await byAdminLink('go-2', '김대표', '1111');
  await setPasscode(owner, 'moon2027');
  // It is an administrator's own device still, but shows the new password to nobody who hasn't entered the PIN since.
  await run(phone, 'openWorkspaceModal');
  await phone.getByText('다른 기기에서 비밀번호를 바꾸었습니다').first().waitFor();
  // The field stays empty, so the new password can't be read off the phone.
  expect(await phone.inputValue('#ws-cur-passcode-edit')).toBe('');
  await run(phone, 'closeModal', 'workspace-modal');
  // The password alone has left the phone usable, as its window could still be opened. The lock is
  // expected once the PIN that was entered there is replaced.
  await setPin(owner, '김대표', '4444');
  await lockOf(phone).waitFor();
});

test('a manager who wants to lock a lost phone is told who can, and he does it at her PC', async () => {
  await foundFirm('go-5');
  const phone = await openNewDevice('?ws=go-5&role=staff&user=박기사');
  await shows(phone, '박기사', 'STAFF');
  const pc = await openNewDevice('?ws=go-5&role=staff&user=새직원');
  await says(pc, '회사 캘린더에 연결되었습니다');
  await logIn(pc, USERS.manager.id, '2222');
  await shows(pc, USERS.manager.name, 'MANAGER');
  await run(pc, 'openWorkspaceModal');
  await pc.locator('#workspace-modal').getByText('대표/관리자만 잠글 수 있습니다').waitFor();
  await run(pc, 'closeModal', 'workspace-modal');
  await run(pc, 'switchTab', 'users');
  // The administrator logs in on the manager's PC without leaving the firm, and the button for the
  // password is then within reach.
  await pc.getByRole('button', { name: '대표/관리자 로그인' }).click();
  await pc.fill('#login-pin-input', '1111');
  await pc.click('#btn-do-login');
  await shows(pc, USERS.admin.name, 'ADMIN');
  await pc.getByRole('button', { name: '회사 비밀번호 바꾸기' }).click();
  await pc.fill('#ws-cur-passcode-edit', 'moon2027');
  await pc.click('#btn-save-cur-ws-passcode');
  await lockOf(phone).waitFor();
});

test('after a new password a manager’s changes arrive, and an employee’s own address', async () => {
  const owner = await foundFirm('go-3');
  await setPin(owner, USERS.staff.name, '3333');
  // Both come in by the same staff link under a new name, and then log in as a person the firm
  // already has. The id and PIN decide who they are, not the link.
  const join = async (id: string, pin: string) => {
    const page = await openNewDevice('?ws=go-3&role=staff&user=새직원');
    await says(page, '회사 캘린더에 연결되었습니다');
    await logIn(page, id, pin);
    return page;
  };
  const [manager, staff] = [await join(USERS.manager.id, '2222'), await join(USERS.staff.id, '3333')];
  await shows(manager, USERS.manager.name, 'MANAGER');
  await shows(staff, USERS.staff.name, 'STAFF');
  await setPasscode(owner, 'moon2027');
  // The new password locks both devices. Each must be open again before it changes anything, since
  // the point is that changes made afterwards still arrive.
  for (const page of [manager, staff]) {
    await enterPasscode(page, 'moon2027');
    await lockOf(page).waitFor({ state: 'hidden' });
  }
  await run(manager, 'switchTab', 'settings');
  await manager.fill('#cfg-sup-bank', '국민 123-45');
  await manager.getByText('우리 회사 기본정보 즉시 저장').click();
  await says(manager, '저장되었습니다');
  await run(staff, 'openUserModal', USERS.staff.id);
  await staff.fill('#usr-email', 'staff@firm.kr');
  await staff.click('#btn-save-user');
  // Read on the owner's device, not the manager's, so a match proves that the change went through
  // the cloud.
  const shared = async () =>
    (await rowsOn(owner, 'memos')).find(({ scope }) => scope === 'supplier_cfg')?.content;
  await expect.poll(shared).toContain('국민 123-45');
  await expect.poll(async () => (await userOn(owner, USERS.staff.name)).email).toBe('staff@firm.kr');
});

test('the operator of the cloud lets in an owner who has lost his device, his password and his PIN', async () => {
  const lost = await foundFirm('go-4');
  await setPasscode(lost, 'forgotten');
  const operator = operatorsKey();
  // By default only the password is replaced and the PINs stay. A refused call throws, so the test
  // stops there and not at a later wait.
  const reset = (new_passcode: string, forget_pins = false) =>
    operator.rpc('reset_access', { code: 'go-4', new_passcode, forget_pins }).throwOnError();

  await reset('sun2027');
  const owner = await openNewDevice();
  await owner.waitForSelector('#sync-badge.online');
  await run(owner, 'applyWorkspaceSwitch', 'go-4', '', 'sun2027', USERS.admin.name);
  // After the first reset the old PIN 1111 still counts; only the password is new.
  await logIn(owner, USERS.admin.id, '1111');
  await shows(owner, USERS.admin.name, 'ADMIN');

  await reset('star2027', true);
  await lockOf(lost).waitFor();
  await enterPasscode(owner, 'star2027');
  await lockOf(owner).waitFor({ state: 'hidden' });
  // The second reset has also forgotten the PINs, so an empty one lets him in. He then sets 7777
  // and logs in with it, which shows that the new PIN took hold.
  await logIn(owner, USERS.admin.id, '');
  await setPin(owner, USERS.admin.name, '7777');
  await logIn(owner, USERS.admin.id, '7777');
  await shows(owner, USERS.admin.name, 'ADMIN');
});
