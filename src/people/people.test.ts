/*
 * Drives the program in a real browser page to check who may log in, see the money and change
 * accounts. A test opens a page with members and jobs of its own, acts through the visible
 * controls or through commands called with run, and then reads toasts, the user chip or the stored
 * rows. The helpers below carry out the two ways of typing a PIN, for a login and for the money.
 * Neither waits for an outcome, so a test has to wait for a toast or a state before it relies on
 * one.
 */
import type { BrowserContext, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { anEvent, aUser, TODAY, USERS, WORKSPACE } from '../../test/fixtures';
import { reload } from '../../test/loading';
import { openPage, repeatPin, rowsOn, run, says, toastsOn } from '../../test/page';
import type { WorkspaceUser } from '../core/types';
import { uuid } from '../core/values/ids';
import { hashPin, matchesPinHash } from './pin';

const { admin, manager, staff, viewer } = USERS;
/**
 * The administrator's PIN is stored as a hash and the staff member's as plain text, so that logins
 * are tried against both forms. The tests treat the manager and the viewer as accounts without a
 * PIN.
 */
const users = [{ ...admin, pin_code: hashPin('1111') }, manager, { ...staff, pin_code: '3333' }, viewer];
const STAFF_DEVICE = { zodaz_member_role: 'staff' };

const seesMoney = (page: Page) => run<boolean>(page, 'hasFinancePermission');
const userOf = async (page: Page, id: string) =>
  (await rowsOn(page, 'users')).find((user) => user.id === id)!;
const chip = (page: Page) => page.textContent('#user-chip');

/**
 * Goes through the modal as a person would. After a refusal the modal stays open, and a second
 * call just chooses and types again. An empty pin stands for an account that has none.
 */
async function logIn(page: Page, id: string, pin: string) {
  await run(page, 'openLoginModal');
  await page.selectOption('#login-user-select', id);
  await page.fill('#login-pin-input', pin);
  await page.click('#btn-do-login');
}

/**
 * The box for the finance PIN must be open already, or must be about to open: fill waits for the
 * field to appear. A wrong PIN leaves it open, so that several can be tried in a row.
 */
async function enterFinancePin(page: Page, pin: string) {
  await page.fill('#finance-pin-input', pin);
  await page.press('#finance-pin-input', 'Enter');
}

test('a new member’s PIN is stored hashed, and the finance box decides between staff and manager', async () => {
  const page = await openPage({ users });
  await run(page, 'switchTab', 'users');
  await page.click('#btn-add-user');
  // Saved once with nothing filled in, to see that the name is asked for before anything is
  // stored.
  await page.click('#btn-save-user');
  await says(page, '직원 이름을 입력해 주세요.');
  // The blanks around the name have to go and the markup has to stay plain text: ' <b>정경리 ' is
  // expected as '<b>정경리' in the toast, the row and the audit log.
  await page.fill('#usr-name', ' <b>정경리 ');
  await page.fill('#usr-pin', 'q7z9');
  await page.check('#usr-can-finance');
  await page.click('#btn-save-user');
  await repeatPin(page, 'q7z9');
  await says(page, "✅ '<b>정경리' 계정의 이름·권한(💰매출·견적 열람가능)이 저장되었습니다.");

  // The new row is expected at the end of the members, while the audit log has its latest entry
  // first.
  const added = (await rowsOn(page, 'users')).at(-1)!;
  expect(added).toMatchObject({ name: '<b>정경리', role: 'manager', department: '일반' });
  expect(matchesPinHash('q7z9', added.pin_code!)).toBe(true);
  expect((await rowsOn(page, 'auditLogs'))[0]).toMatchObject({ target_title: '직원 등록: <b>정경리' });

  // Taking the finance right away must turn the manager into staff and leave the PIN as it was,
  // hash and all.
  await page.locator('#users-tbody tr', { hasText: '<b>정경리' }).getByText('매출권한 해제').click();
  await says(page, '열람이 제한되었습니다');
  expect(await userOf(page, added.id)).toMatchObject({ role: 'staff', pin_code: added.pin_code });
});

test('a member renames their own account with its jobs, keeps PIN and role, and can edit nobody else', async () => {
  // The first job is the member's by id, the second has no owner id and is theirs by name alone,
  // though deleted, and the third belongs to somebody else. A rename has to reach the first two.
  const events = [
    anEvent({ owner_id: staff.id, owner_name: '옛 이름' }),
    anEvent({ owner_id: null, owner_name: staff.name, is_deleted: true }),
    anEvent(),
  ];
  const page = await openPage({ users, events, role: 'staff' });
  await run(page, 'openUserModal', admin.id);
  await run(page, 'openUserModal');
  await run(page, 'deleteUserAccountQuick', viewer.id);
  // Three calls were made and two toasts are expected: the attempt to delete the viewer adds none.
  expect(await toastsOn(page)).toEqual([
    '다른 직원의 설정은 관리자(Admin)만 변경할 수 있습니다.',
    '새 직원 등록은 관리자(Admin)만 가능합니다.',
  ]);

  await run(page, 'openUserModal', staff.id);
  // Called directly, as the change of role isn't for this member to make. The saved row must still
  // say staff.
  await run(page, 'onUserRoleSelectChange', 'admin');
  await page.fill('#usr-name', '이반장');
  await page.click('#btn-save-user');
  await says(page, '저장되었습니다');
  const saved = await userOf(page, staff.id);
  expect(saved.role).toBe('staff');
  // The PIN was stored as plain 3333. Saving the profile turns it into a hash that the same digits
  // still match, and the audit log must not carry the plain form.
  expect(matchesPinHash('3333', saved.pin_code!)).toBe(true);
  expect(JSON.stringify(await rowsOn(page, 'auditLogs'))).not.toContain('"3333"');
  expect((await rowsOn(page, 'events')).map((event) => event.owner_name)).toEqual([
    '이반장',
    '이반장',
    admin.name,
  ]);
  expect(await chip(page)).toContain('이반장');
});

test('a new colleague who types a name at the owner’s old PC doesn’t rename the owner unasked', async () => {
  const page = await openPage({ users });
  // Not awaited yet: the switch waits for an answer to its question, and awaiting it here would
  // hang the test before the cancel button is clicked.
  const joined = run(page, 'applyWorkspaceSwitch', WORKSPACE, '', '', '박기사');
  await page.click('#app-confirm-cancel');
  await joined;
  expect((await rowsOn(page, 'users')).map(({ name }) => name)).toEqual(users.map(({ name }) => name));
  expect(await page.innerText('#user-chip')).toContain(admin.name);
});

test('nobody takes a colleague’s name, and a rename leaves a namesake’s rows alone', async () => {
  const old = { owner_name: staff.name };
  // Both jobs bear the staff member's name, but the first one has the administrator's id as owner.
  // The id counts before the name, so the rename to '이반장' must change the second row alone.
  const events = [
    anEvent({ ...old, scope: 'personal', title: '대표 병원', owner_id: admin.id }),
    anEvent({ ...old, title: '시공', owner_id: staff.id }),
  ];
  const page = await openPage({ users, events, role: 'staff' });
  const rename = async (name: string) => {
    await run(page, 'openUserModal', staff.id);
    await page.fill('#usr-name', name);
    await page.click('#btn-save-user');
  };
  // The blanks around the name must not make it pass for a different one.
  await rename(` ${admin.name} `);
  await says(page, '같은 이름의 직원이 이미 있습니다.');
  expect((await userOf(page, staff.id)).name).toBe(staff.name);
  await rename('이반장');
  await says(page, '저장되었습니다');
  expect((await rowsOn(page, 'events')).map(({ owner_name }) => owner_name)).toEqual([staff.name, '이반장']);

  // What the boss changes while the form is open holds.
  await run(page, 'openUserModal', staff.id);
  // Writes to the state behind the open form, as a change from elsewhere would. The form was
  // opened with '이반장' and only its email is edited, so saving must keep '이부장' and add the address.
  await page.evaluate((id) => {
    const { state } = window as unknown as { state: { users: WorkspaceUser[] } };
    state.users = state.users.map((user) => (user.id === id ? { ...user, name: '이부장' } : user));
  }, staff.id);
  await page.fill('#usr-email', 'lee@firm.kr');
  await page.click('#btn-save-user');
  await expect.poll(() => userOf(page, staff.id)).toMatchObject({ name: '이부장', email: 'lee@firm.kr' });
});

test('who comes back after he has left has his private words again, and a namesake doesn’t', async () => {
  // No member has this id: the job is what is left of somebody who is gone.
  const former = { owner_id: uuid(), owner_name: '박기사' };
  const page = await openPage({ users, events: [anEvent({ ...former, scope: 'personal', title: '치과' })] });
  // Registers a member whose name is found on old jobs, answers the question whether it is the
  // same person, and returns the id of the new row. That id shows the decision: '다른 분' must give a
  // fresh one, '같은 분' the former owner's.
  const enter = async (name: string, answer: string) => {
    await run(page, 'openUserModal');
    await page.fill('#usr-name', name);
    await page.click('#btn-save-user');
    await page.getByRole('button', { name: answer, exact: true }).click();
    await says(page, `'${name}' 계정의`);
    return (await rowsOn(page, 'users')).find((user) => user.name === name)!.id;
  };
  const namesake = await enter('박기사', '다른 분');
  expect(namesake).not.toBe(former.owner_id);
  // Renaming the namesake frees the name for the second registration. It must not take the old job
  // along, which bears the name but not the namesake's id.
  await run(page, 'openUserModal', namesake);
  await page.fill('#usr-name', '박기사2');
  await page.click('#btn-save-user');
  await says(page, "'박기사2' 계정의");
  expect((await rowsOn(page, 'events'))[0]!.owner_name).toBe('박기사');
  expect(await enter('박기사', '같은 분')).toBe(former.owner_id);
});

test('the floating buttons cover none of many members', async () => {
  const many = Array.from({ length: 9 }, (_, i) => aUser({ name: `직원 ${i}` }));
  const page = await openPage({ users: [admin, ...many] });
  await run(page, 'switchTab', 'users');
  // A covered button takes no click.
  const buttons = page.locator('#users-tbody tr', { hasText: '직원 8' }).getByRole('button');
  await buttons.last().scrollIntoViewIfNeeded();
  // Scrolled to the very end, where the last row stands as far from the lower edge as it can get.
  await page.locator('.users-screen').evaluate((screen) => screen.scrollTo(0, screen.scrollHeight));
  const covered = await buttons.evaluateAll((all) =>
    all.filter((button) => {
      const { left, right, top, bottom } = button.getBoundingClientRect();
      // Asks which element lies topmost at the middle of the button. An icon within the button
      // counts as the button itself. A point outside the window gives null, which no button
      // contains, so a button that can't be seen is reported as well.
      return !button.contains(document.elementFromPoint((left + right) / 2, (top + bottom) / 2));
    }),
  );
  expect(covered).toEqual([]);
});

test('a deleted member leaves the attendee lists for good, and deleting oneself hands over no rights', async () => {
  // A second administrator with a PIN, since the last one isn't allowed to go.
  const partner = aUser({ name: '공동대표', role: 'admin', pin_code: hashPin('5555') });
  const page = await openPage({
    users: [...users, partner],
    events: [anEvent({ attendees: [staff.id, viewer.id] })],
  });
  // The staff member goes first, while the administrator is still there to delete him. Then the
  // administrator deletes himself.
  for (const { id, name } of [staff, admin]) {
    await run(page, 'openUserModal', id);
    await page.click('#btn-delete-user');
    await page.click('#app-confirm-ok');
    await says(page, `${name} 계정이 삭제되었습니다.`);
  }
  await reload(page);
  await page.waitForSelector('#login-modal:not(.hidden)');
  // The number in _pendingSync marks the shortened attendee list as a change that has yet to be
  // sent, which is what makes it last beyond this device.
  expect((await rowsOn(page, 'events'))[0]).toMatchObject({
    attendees: [viewer.id],
    _pendingSync: expect.any(Number),
  });
  expect([await chip(page), await seesMoney(page)]).toEqual(['로그인 필요VIEWER', false]);
});

test('what somebody had half typed goes from the disk when they are removed from the firm', async () => {
  const page = await openPage({ users });
  // Reads the keys of the store directly, past the program, and keeps those that begin with 'desk
  // ', so that other entries don't count.
  const onDisk = () =>
    page.evaluate(
      () =>
        new Promise<string[]>((resolve) => {
          indexedDB.open('zodaz_desks').onsuccess = ({ target }) => {
            const { result: db } = target as IDBOpenDBRequest;
            db.transaction('desks').objectStore('desks').getAllKeys().onsuccess = (event) =>
              resolve((event.target as IDBRequest<string[]>).result.filter((key) => key.startsWith('desk ')));
          };
        }),
    );
  for (const [{ id, name }, pin] of [
    [staff, '3333'],
    [viewer, ''],
    [admin, '1111'],
  ] as const) {
    await logIn(page, id, pin);
    await page.locator('#user-chip', { hasText: name }).waitFor();
    // The administrator logs in only so that the viewer's desk is put away too, and types nothing.
    // Staff's went to the disk when the viewer came, the viewer's now, which makes two.
    if (id === admin.id) break;
    await run(page, 'openEventModal');
    await page.fill('#evt-title', `${name}의 일`);
  }
  await expect.poll(async () => (await onDisk()).length).toBe(2);
  await run(page, 'openUserModal', staff.id);
  await page.click('#btn-delete-user');
  await page.click('#app-confirm-ok');
  // Of the two desks, the viewer's must be the one left.
  await expect.poll(onDisk).toEqual([expect.stringContaining(viewer.id)]);
});

test('the last administrator can neither become staff nor go, until there is another one with a PIN', async () => {
  const page = await openPage({ users });
  const becomeStaff = async () => {
    await run(page, 'openUserModal', admin.id);
    await page.selectOption('#usr-role', 'staff');
    await page.click('#btn-save-user');
  };
  // Saving as staff and deleting are both tried while there is one administrator. The form stays
  // open after the first refusal, so the delete button can be clicked in it, and the second toast
  // is the sign that this was refused too.
  await becomeStaff();
  await says(page, '한 명뿐인 관리자입니다');
  await page.click('#btn-delete-user');
  await expect.poll(async () => (await toastsOn(page)).length).toBe(2);
  expect((await userOf(page, admin.id)).role).toBe('admin');
  // The manager becomes an administrator without a PIN, which isn't enough yet: the next attempt
  // is refused with another reason.
  await run(page, 'openUserModal', manager.id);
  await page.selectOption('#usr-role', 'admin');
  await page.click('#btn-save-user');
  await says(page, '저장되었습니다');
  await becomeStaff();
  await says(page, 'PIN 번호를 먼저 정한 뒤에');
  await run(page, 'openUserModal', manager.id);
  await page.fill('#usr-pin', '7777');
  await page.click('#btn-save-user');
  await repeatPin(page, '7777');
  await page.waitForSelector('#user-modal', { state: 'hidden' });
  await becomeStaff();
  // With a second administrator who has a PIN, the change is no longer refused but has to be
  // confirmed, since whoever makes it loses rights of his own.
  await page.getByText('저장하면 매출·견적·장부와 직원 권한, 백업을 더 볼 수 없고').waitFor();
  await page.click('#app-confirm-ok');
  await expect.poll(async () => (await userOf(page, admin.id)).role).toBe('staff');
});

test('the staff mode of the owner’s PC outlasts a saved profile, and no new PIN or role is the way out of it', async () => {
  const page = await openPage({ users });
  // The administrator has a PIN, so this click locks the money at once.
  await page.click('#finance-role-chip');
  // A profile saved without any change must not unlock the money, even though it is the
  // administrator's own.
  await run(page, 'openUserModal', admin.id);
  await page.click('#btn-save-user');
  await says(page, '저장되었습니다');
  expect(await seesMoney(page)).toBe(false);

  await run(page, 'openUserModal', admin.id);
  await page.fill('#usr-pin', '0000');
  await page.click('#btn-save-user');
  // The new PIN can't vouch for itself: the box asks for the present one. 0000 is refused and 1111
  // stays stored. Only after 1111 is the new PIN to be typed again, and then saved.
  await enterFinancePin(page, '0000');
  await says(page, 'PIN 번호가 일치하지 않습니다');
  expect(matchesPinHash('1111', (await userOf(page, admin.id)).pin_code!)).toBe(true);
  await enterFinancePin(page, '1111');
  await repeatPin(page, '0000');
  await expect.poll(async () => matchesPinHash('0000', (await userOf(page, admin.id)).pin_code!)).toBe(true);
});

test('no account without a PIN, no backup and no other calendar is a way out of the staff mode', async () => {
  const page = await openPage({ users, events: [anEvent()] });
  await page.click('#finance-role-chip');
  // loginRefusal turns the manager away here: the account has office rights and no PIN, while the
  // money is locked and could be unlocked.
  await logIn(page, manager.id, '');
  await says(page, '먼저 잠금을 풀어 주세요');
  // The hint beneath the PIN field comes from loginRefusal too, so it must not say that the field
  // can be left empty when that would be refused.
  expect(await page.textContent('#login-modal'), 'what would be refused').not.toContain('비워 두세요');
  await run(page, 'closeModal', 'login-modal');
  await run(page, 'switchTab', 'audit');
  await page.getByText('백업과 변경 이력이 잠겨 있습니다').waitFor();
  expect(await page.locator('#btn-export-json').count()).toBe(0);

  const firm = await page.evaluate<string>('state.workspaceId');
  // In a calendar of his own anybody may set a PIN and open the money with it. Back in the firm
  // the money has to be locked again.
  await run(page, 'applyWorkspaceSwitch', 'my-own', '', '', '아무개');
  await page.click('#finance-role-chip');
  await page.getByText('대표 PIN 비밀번호 변경하기').click();
  await page.fill('#finance-new-pin', '0000');
  await page.getByText('변경저장').click();
  await repeatPin(page, '0000');
  await enterFinancePin(page, '0000');
  await expect.poll(() => seesMoney(page)).toBe(true);
  await run(page, 'applyWorkspaceSwitch', firm, '', '', admin.name);
  expect(await seesMoney(page)).toBe(false);
  await logIn(page, staff.id, '3333');
  // Typing the administrator's name while switching must leave the staff member as the user and
  // bring up the login.
  await run(page, 'applyWorkspaceSwitch', firm, '', '', admin.name);
  await page.waitForSelector('#login-modal');
  expect(await chip(page)).toContain(staff.name);
  await run(page, 'closeModal', 'login-modal');
  await page.click('#finance-role-chip');
  // 0000 was set in the other calendar and must not count here. The firm's own 1111 still does.
  await enterFinancePin(page, '0000');
  await says(page, 'PIN 번호가 일치하지 않습니다');
  await enterFinancePin(page, '1111');
  await expect.poll(() => seesMoney(page)).toBe(true);
});

// In the first case a real login comes before the detour through another calendar. In the second
// the stored user id matches no member, and the typed name is new. Both must end with nobody
// logged in and one administrator in the list.
test.each([
  ['an employee, by way of a calendar of his own', staff.id, admin.name],
  ['whoever was logged out, under a new name', 'none', '새사람'],
])('%s, becomes no administrator at the owner’s PC', async (_, id, typed) => {
  const page = await openPage({ users, storage: { zodaz_current_user_id: id } });
  if (id === staff.id) {
    await logIn(page, staff.id, '3333');
    await run(page, 'applyWorkspaceSwitch', 'my-own', '', '', '아무개');
  }
  await run(page, 'applyWorkspaceSwitch', WORKSPACE, '', '', typed);
  await page.waitForSelector('#login-modal');
  expect(await chip(page)).toContain('로그인 필요');
  expect((await rowsOn(page, 'users')).filter(({ role }) => role === 'admin')).toHaveLength(1);
  expect(await seesMoney(page)).toBe(false);
});

test('a viewer who is given the finance right becomes a manager, the role that holds it', async () => {
  const page = await openPage({ users });
  await run(page, 'openUserModal', viewer.id);
  await page.check('#usr-can-finance');
  // The role changes in the form as soon as the box is ticked, before anything is saved.
  expect(await page.inputValue('#usr-role')).toBe('manager');
  await page.click('#btn-save-user');
  await says(page, '매출·견적 열람가능');
  expect(await userOf(page, viewer.id)).toMatchObject({ role: 'manager', can_view_finance: true });
});

test('a login takes the user’s own PIN and sets the finance lock after that user', async () => {
  const page = await openPage({ users });
  // 1111 is a valid PIN, but the administrator's. It must not let anybody in under the staff
  // member's name, and the user stays as before.
  await logIn(page, staff.id, '1111');
  await says(page, 'PIN 번호가 일치하지 않습니다.');
  expect(await chip(page)).toContain(admin.name);
  // The blank before the digits is trimmed by doLogin, so this login succeeds.
  await logIn(page, staff.id, ' 3333');
  await reload(page);
  expect([await chip(page), await seesMoney(page)]).toEqual(['이직원 (시공팀)STAFF', false]);
  await logIn(page, admin.id, '1111');
  expect(await seesMoney(page)).toBe(true);
});

test('whoever deletes their own account leaves the PC to nobody', async () => {
  // He has a PIN, so the administrator who deletes himself isn't the last one.
  const partner = aUser({ name: '박이사', role: 'admin', pin_code: hashPin('2222') });
  const page = await openPage({ users: [...users, partner], role: 'admin' });
  // The command waits for the confirmation that is clicked below, so its promise is left alone.
  void run(page, 'deleteUserAccountQuick', admin.id);
  await page.getByText('지금 로그인한 본인 계정 [김대표]').waitFor();
  await page.click('#app-confirm-ok');
  await says(page, '계정이 삭제되었습니다');
  await expect.poll(() => chip(page)).toContain('로그인 필요');
  expect(await seesMoney(page)).toBe(false);
});

test('on a staff device, the owner’s name or a manager without a PIN opens nothing', async () => {
  const page = await openPage({ users, role: 'admin', storage: STAFF_DEVICE });
  // The chip names the administrator but shows STAFF: on such a device the stored user alone gives
  // no rights, and it takes a login with the PIN to get ADMIN.
  expect([await chip(page), await seesMoney(page)]).toEqual(['김대표 (시공팀)STAFF', false]);
  await run(page, 'openUserModal', admin.id);
  await says(page, 'PIN 번호로 로그인한 뒤에 변경할 수 있습니다');
  // An account with office rights and no PIN is refused on a staff device, whatever is typed.
  await logIn(page, manager.id, '');
  await says(page, '아직 PIN 번호가 없어');
  expect(await seesMoney(page)).toBe(false);
  await logIn(page, admin.id, '1111');
  expect([await chip(page), await seesMoney(page)]).toEqual(['김대표 (시공팀)ADMIN', true]);
});

// The second value is what the job has become by the time the PIN is typed. A job still unpaid is
// then marked as paid. One that was paid meanwhile must be left so, since a blind toggle would
// turn it back to unpaid.
test.each([
  ['toggleEventPaymentPaid', 'unpaid', '전액 완납'],
  ['toggleEventPaymentPaid', 'paid', '그 사이 다른 기기에서 이미 처리되었습니다'],
  ['togglePurchaseStatementPayStatus', 'unpaid', '[수금완료]'],
  ['togglePurchaseStatementPayStatus', 'paid', '그 사이 다른 기기에서 이미 처리되었습니다'],
])('a PIN for "%s" on a job that is %s by then leaves it paid', async (toggle, payment_status, text) => {
  const job = anEvent({ client_name: '하늘카페', amount: 550_000, payment_status: 'unpaid' });
  const page = await openPage({ users, role: 'staff', events: [job] });
  await run(page, toggle, job.id);
  const paid_amount = payment_status === 'paid' ? job.amount : 0;
  // Written while the box for the PIN is open, between the request and its execution. A paid job
  // carries 550,000 as paid, an unpaid one 0.
  await run(page, 'batchUpsertToCloud', 'cal_events', [{ ...job, payment_status, paid_amount }]);
  await enterFinancePin(page, '1111');
  await says(page, text);
  expect(await rowsOn(page, 'events')).toMatchObject([{ payment_status: 'paid', paid_amount: 550_000 }]);
});

test('a guarded command runs once after the right PIN, and neither a cancelled nor a replaced one does', async () => {
  const jobs = [1, 2, 3].map((amount) =>
    anEvent({ client_name: '하늘카페', amount, payment_status: 'unpaid' }),
  );
  const page = await openPage({ users, role: 'staff', events: jobs });
  const [cancelled, replaced, asked] = jobs.map(({ id }) => id);
  // The first request is cancelled. The second is still waiting when the third takes its place. So
  // of the amounts 1, 2 and 3, only the job with 3 may end up paid.
  await run(page, 'toggleEventPaymentPaid', cancelled);
  await page.getByText('취소 (직원모드 유지)').click();
  await run(page, 'toggleEventPaymentPaid', replaced);
  await run(page, 'toggleEventPaymentPaid', asked);
  // The staff member's own PIN is good for a login but doesn't open the money. The waiting command
  // must survive this wrong try and run after the right one.
  await enterFinancePin(page, '3333');
  await says(page, '❌ PIN 번호가 일치하지 않습니다.');
  await enterFinancePin(page, '1111');
  await says(page, '전액 완납');
  const paid = (await rowsOn(page, 'events')).filter(({ payment_status }) => payment_status === 'paid');
  expect(paid.map(({ id }) => id)).toEqual([asked]);

  await reload(page);
  expect(await seesMoney(page)).toBe(true);
  // The unlocking holds for the window in which it was done, even after a reload. A new window of
  // the same browser starts locked.
  const nextWindow = await page.context().newPage();
  await nextWindow.goto(page.url());
  await nextWindow.getByText('직원모드(매출숨김)').waitFor();
});

test('whoever locks the money for a moment goes on with what he was writing', async () => {
  const page = await openPage({ users: [{ ...admin, pin_code: hashPin('1111') }, staff] });
  await run(page, 'openErpVoucherModal', '', { direction: 'collection', party: '하늘카페' });
  await page.fill('#erp-v-paid-amount', '220000');
  // The first click on the chip locks and takes the form with the money off the page. The second
  // asks for the PIN, after which the form must be back with its amount, shown with separators.
  await run(page, 'onFinanceHeaderChipClick');
  await page.waitForSelector('#erp-v-paid-amount', { state: 'detached' });
  await run(page, 'onFinanceHeaderChipClick');
  await page.fill('#finance-pin-input', '1111');
  await page.press('#finance-pin-input', 'Enter');
  await expect.poll(() => page.inputValue('#erp-v-paid-amount')).toBe('220,000');

  // This one forgets its text when it is closed.
  await run(page, 'closeModal', 'erp-voucher-modal');
  await run(page, 'openPurchaseStatementManagerModal', '', 'sales');
  await run(page, 'openPsmBatchEmailModal');
  await page.getByText('메일 제목 · 본문 문구 편집').click();
  await page.fill('#pbe-subject', '이번 달 원장입니다');
  await run(page, 'onFinanceHeaderChipClick');
  await page.waitForSelector('#pbe-subject', { state: 'detached' });
  await run(page, 'onFinanceHeaderChipClick');
  await page.fill('#finance-pin-input', '1111');
  await page.press('#finance-pin-input', 'Enter');
  // Opening the form anew wouldn't bring this subject back, so the lock must have kept it.
  await expect.poll(() => page.inputValue('#pbe-subject')).toBe('이번 달 원장입니다');
});

test('locking asks for a PIN first while none exists; it becomes the administrator’s, and the lock outlasts a restart', async () => {
  const page = await openPage();
  // Without any PIN a lock could be opened by nobody or by everybody, so the click leads to the
  // form for a new one and the money stays visible until it is saved.
  await page.click('#finance-role-chip');
  await page.fill('#finance-new-pin', '975');
  await page.getByText('변경저장').click();
  await says(page, '4자리 이상');
  expect(await seesMoney(page)).toBe(true);
  await page.fill('#finance-new-pin', '9753');
  await page.getByText('변경저장').click();
  // Typed with the last two digits swapped, 9735 for 9753. Nothing may be stored or locked after
  // that.
  await repeatPin(page, '9735');
  await says(page, '두 번 입력한 PIN 번호가 서로 다릅니다');
  expect(await seesMoney(page)).toBe(true);
  // The field still holds 9753 from before, so saving again is enough to be asked for the
  // repetition.
  await page.getByText('변경저장').click();
  await repeatPin(page, '9753');
  await says(page, '[직원 공유 모드]로 전환되었습니다');
  await reload(page);
  expect(await seesMoney(page)).toBe(false);

  await run(page, 'openEventModal');
  await page.click('#finance-locked-banner button');
  await page.getByText('대표 PIN 비밀번호 변경하기').click();
  await page.fill('#finance-new-pin', '8642');
  // The present PIN is left out on purpose: once one exists, a new one is refused without it.
  await page.getByText('변경저장').click();
  await says(page, '현재 PIN 번호가 일치하지 않습니다.');
  await page.fill('#finance-old-pin', '9753');
  await page.getByText('변경저장').click();
  await repeatPin(page, '8642');
  await says(page, 'PIN 번호가 변경되었습니다');
  expect(matchesPinHash('8642', (await userOf(page, admin.id)).pin_code!)).toBe(true);
  // Changing the PIN doesn't open the money by itself. The new one does, and the ledger then
  // appears in the job that was opened above.
  await enterFinancePin(page, '8642');
  await page.waitForSelector('#ledger-panel-box');
});

test('after five wrong PINs a device takes none for five minutes, neither for the money nor for a login', async () => {
  const page = await openPage({ users, role: 'staff' });
  await run(page, 'promptFinanceUnlock');
  // Three wrong tries at the money and two at a login make five. They are counted together, and
  // the reload in between must not start the count again.
  for (const pin of ['1', '2', '3']) await enterFinancePin(page, pin);
  await reload(page);
  for (const pin of ['4', '5']) await logIn(page, admin.id, pin);
  // The right PIN, which is refused all the same while the pause lasts.
  await logIn(page, admin.id, '1111');
  await says(page, '5분 뒤에 다시 시도해 주세요');
  await run(page, 'promptFinanceUnlock');
  await enterFinancePin(page, '1111');
  expect(await seesMoney(page)).toBe(false);
  // Moves the page's clock to the end of the day, well past the pause, so that the same PIN in the
  // same box is taken.
  await page.clock.setFixedTime(Date.parse(`${TODAY}T23:59:00+09:00`));
  await enterFinancePin(page, '1111');
  await expect.poll(() => seesMoney(page)).toBe(true);
});

test('no two people with different rights have one PIN, of which only an administrator is told', async () => {
  // Saves a PIN and tells whether the stored value has changed. isTaken means that the PIN is
  // accepted and so has to be typed again, not that somebody else has it. As the outcome may be a
  // refusal, it waits for any further toast instead of a certain text.
  const savePin = async (page: Page, id: string, pin: string, isTaken: boolean) => {
    const { pin_code } = await userOf(page, id);
    const said = (await toastsOn(page)).length;
    await run(page, 'openUserModal', id);
    await page.fill('#usr-pin', pin);
    await page.click('#btn-save-user');
    if (isTaken) await repeatPin(page, pin);
    await expect.poll(async () => (await toastsOn(page)).length).toBeGreaterThan(said);
    return (await userOf(page, id)).pin_code !== pin_code;
  };
  const owner = await openPage({ users });
  // The administrator is stopped in both directions: staff can't get his 1111, nor he their 3333.
  expect(await savePin(owner, staff.id, '1111', false)).toBe(false);
  expect(await savePin(owner, admin.id, '3333', false)).toBe(false);
  expect(await savePin(owner, staff.id, '5555', true)).toBe(true);
  const employee = await openPage({ users, role: 'staff' });
  // The same 1111 is taken from an employee without a word, since a refusal would tell him that it
  // is somebody's PIN.
  expect(await savePin(employee, staff.id, '1111', true)).toBe(true);
});

test('a PIN that is too long or too short is refused, and none is cut', async () => {
  const page = await openPage();
  await page.click('#finance-role-chip');
  await page.fill('#finance-new-pin', '1234567890');
  await page.getByText('변경저장').click();
  await says(page, '8자리까지');
  await run(page, 'closeModal', 'finance-pin-modal');
  await run(page, 'openUserModal', admin.id);
  for (const [at, pin] of ['1234567890', '123'].entries()) {
    await page.fill('#usr-pin', pin);
    await page.click('#btn-save-user');
    // One toast is there from the finance form, so the two refusals here bring the count to 2 and
    // then 3.
    await expect.poll(async () => (await toastsOn(page)).length).toBe(at + 2);
  }
  expect((await userOf(page, admin.id)).pin_code).toBe('');
});

test('a forgotten PIN is replaced after a day where an administrator works, unless its owner opens the lock meanwhile', async () => {
  const page = await openPage({ users });
  await page.click('#finance-role-chip');
  // Presupposes that the money is locked, as the chip would lock it otherwise. That is why a click
  // on the chip comes before each first use.
  const ask = async () => {
    await page.click('#finance-role-chip');
    await page.getByRole('button', { name: 'PIN 번호를 잊으셨나요?' }).click();
  };
  await ask();
  await page.click('#app-confirm-ok');
  await page.getByText('부터 새 PIN 번호를 정할 수 있습니다').waitFor();
  // Whoever knows the PIN shows that it isn't forgotten. Opening the lock cancels the request, so
  // the waiting has to start from the beginning.
  await enterFinancePin(page, '1111');
  await says(page, '누군가 신청해 둔 대표 PIN 번호 초기화를 취소했습니다');

  await page.click('#finance-role-chip');
  await ask();
  await page.click('#app-confirm-ok');
  await page.getByText('부터 새 PIN 번호를 정할 수 있습니다').waitFor();
  // Exactly one day after eight in the morning of the test's day. Asking again then leads straight
  // to the prompt for the new PIN.
  await page.clock.setSystemTime(new Date(Date.parse(`${TODAY}T08:00:00+09:00`) + 24 * 60 * 60 * 1000));
  await run(page, 'closeModal', 'finance-pin-modal');
  await ask();
  await page.fill('#custom-prompt-input', '8642');
  await page.press('#custom-prompt-input', 'Enter');
  await repeatPin(page, '8642');
  await says(page, '새 PIN 번호를 정했습니다');
  await enterFinancePin(page, '1111');
  await says(page, 'PIN 번호가 일치하지 않습니다');
  await enterFinancePin(page, '8642');
  await expect.poll(() => seesMoney(page)).toBe(true);

  // On a staff device there is no request to wait for: the text refers to whoever runs the firm's
  // cloud.
  const staffDevice = await openPage({ users, role: 'staff', storage: STAFF_DEVICE });
  await staffDevice.click('#finance-role-chip');
  await staffDevice.getByRole('button', { name: 'PIN 번호를 잊으셨나요?' }).click();
  await staffDevice.getByText('회사 클라우드를 운영하는 분에게').waitFor();
});

/** At the first start, the database for half-typed work opens late, as on a busy phone. */
const slowStorage = (context: BrowserContext) =>
  context.addInitScript(() => {
    // The script runs at each load of the page. A reload is left at its normal speed, so that only
    // the first start is slow.
    if (
      performance.getEntriesByType('navigation').some((start) => 'type' in start && start.type === 'reload')
    )
      return;
    // Catches the assignment to onsuccess and registers the handler as a listener that calls it
    // later.
    Object.defineProperty(IDBOpenDBRequest.prototype, 'onsuccess', {
      set(this: IDBOpenDBRequest, opened: (event: Event) => void) {
        // Worked out only when the event fires, because result throws while the request is still
        // pending. Opening zodaz_desks is held back by two seconds, other databases by none.
        const late = () => (this.result.name === 'zodaz_desks' ? 2000 : 0);
        this.addEventListener('success', (event) => setTimeout(() => opened.call(this, event), late()));
      },
    });
  });

test('a job that is half filled in outlives the page, for the same person', async () => {
  const page = await openPage({ users, role: 'staff', phone: true, setUp: slowStorage });
  const title = () => page.locator('#evt-title:visible');
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '어닝 교체');
  await reload(page);
  // Nobody opens the form after the reload: it has to come back by itself, with its text.
  await title().waitFor();
  expect(await title().inputValue()).toBe('어닝 교체');

  // The login puts the staff member's form away. The administrator must find an empty one, even
  // after a reload, and the text waits for the next login of its author.
  await logIn(page, admin.id, '1111');
  await reload(page);
  await run(page, 'openEventModal');
  expect(await title().inputValue()).toBe('');
  await run(page, 'closeModal', 'event-modal');
  await logIn(page, staff.id, '3333');
  await title().waitFor();
  expect(await title().inputValue()).toBe('어닝 교체');

  // What was saved isn't typed any more.
  await page.tap('#event-modal >> text=일정 저장');
  await title().waitFor({ state: 'hidden' });
  // If saving had left the stored text behind, this reload would bring it back into a new job.
  await reload(page);
  await run(page, 'openEventModal');
  expect(await title().inputValue()).toBe('');
});
