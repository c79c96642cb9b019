/*
 * Checks that work the program has confirmed on screen is still there after it was killed without
 * warning. Each test works through the page, kills the program and starts it again on the same
 * user data folder. That folder is all that links two starts; without it the program would begin
 * on a new, empty device. After a restart `page` has to be taken from the new program, because the
 * old one went with its browser.
 */
import { expect, onTestFinished, test } from 'vitest';
import { aClient, USERS } from './fixtures';
import { run, says } from './page';
import { startProgram } from './program';

test('a PC that an employee has taken over opens as the employee’s after a power cut in that second', async () => {
  let program = await startProgram();
  // The callback reads `program` when the test ends, so it stops whichever start is the latest.
  onTestFinished(() => program.stop());
  let { page } = program;
  await run(page, 'batchUpsertToCloud', 'cal_users', [USERS.staff]);
  await run(page, 'saveStoreLocally', true);
  await run(page, 'openLoginModal');
  await page.selectOption('#login-user-select', USERS.staff.id);
  await page.click('#btn-do-login');
  await says(page, '환영합니다');
  // Nothing but the greeting is awaited before the kill, so the login has to be on disk by the
  // time it shows.
  await program.kill();
  program = await startProgram({ userDataDir: program.userDataDir });
  ({ page } = program);
  expect(await page.textContent('#user-chip')).toContain(USERS.staff.name);
  expect(await run(page, 'hasFinancePermission')).toBe(false);
});

test('a bill and a permit that were reported as saved survive a power cut in that second', async () => {
  let program = await startProgram();
  onTestFinished(() => program.stop());
  const restart = async () => {
    await program.kill();
    program = await startProgram({ userDataDir: program.userDataDir });
  };
  let { page } = program;
  await run(page, 'openSignCalcPermitModal', 'permit');
  await page.fill('#pmt-client', '동네서점');
  await page.fill('#pmt-title', '나무 간판');
  await page.locator('#scp-pane-permit').getByRole('button', { name: '등록', exact: true }).click();
  await says(page, '만기 관리 대장에 등록되었습니다');
  await restart();

  ({ page } = program);
  await run(page, 'openSignCalcPermitModal', 'permit');
  await page.locator('#scp-pane-permit').getByText('동네서점').waitFor();
  await run(page, 'closeModal', 'sign-calc-permit-modal');
  await run(page, 'openZodazBoqStudioModal', 'io');
  await page.fill('#nb-project-title', '시청 별관');
  await page.getByText('💾 보관함 저장', { exact: true }).click();
  await says(page, '[시청 별관] 프로젝트가 누브라 내역서 보관함에 저장되었습니다');
  await restart();

  ({ page } = program);
  await run(page, 'openZodazBoqStudioModal', 'io');
  await page.locator('.nb-vault-row', { hasText: '시청 별관' }).waitFor();
  // The row shows that the vault kept the project, the field that the studio opens with it again.
  expect(await page.inputValue('#nb-project-title')).toBe('시청 별관');
});

test('what the owner was typing when an employee took over survives a power cut, for the owner alone', async () => {
  let program = await startProgram();
  onTestFinished(() => program.stop());
  let { page } = program;
  const logIn = async (id: string) => {
    await run(page, 'openLoginModal');
    await page.selectOption('#login-user-select', id);
    await page.click('#btn-do-login');
    await says(page, '환영합니다');
  };
  const typed = () => run<string[]>(page, 'unsavedWork');
  const client = aClient({ client_name: '하늘카페' });
  await run(page, 'batchUpsertToCloud', 'cal_users', [USERS.admin, USERS.staff]);
  await run(page, 'batchUpsertToCloud', 'cal_clients', [client]);
  await run(page, 'saveStoreLocally', true);
  await logIn(USERS.admin.id);
  await run(page, 'openQuoteStatementManagerModal');
  await page.fill('#qsm-client', '하늘카페');
  await run(page, 'updateQsmItemField', 0, 'unitPrice', 700_000);
  await run(page, 'openEventModal');
  await page.fill('#evt-title', '간판 보수');
  await page.fill('#evt-amount', '330000');
  const before = await typed();
  await logIn(USERS.staff.id);
  await expect.poll(typed).toEqual([]);
  // First pass: the employee's session comes back and must see nothing of the owner's. Second
  // pass: the same restart, after which the owner logs in and gets the work back.
  for (const isOwner of [false, true]) {
    await program.kill();
    program = await startProgram({ userDataDir: program.userDataDir });
    ({ page } = program);
    expect(await typed()).toEqual([]);
    // A colleague has corrected the name meanwhile.
    await run(page, 'batchUpsertToCloud', 'cal_clients', [{ ...client, client_name: '구름카페' }]);
    await run(page, 'saveStoreLocally', true);
    if (isOwner) await logIn(USERS.admin.id);
  }
  await expect.poll(typed).toEqual(before);
  expect(await page.inputValue('#evt-title')).toBe('간판 보수');
  expect(await page.inputValue('#evt-amount')).toBe('330,000');
  // The quote was typed for 하늘카페, but the client record with the same id is called 구름카페 by now,
  // and the restored quote follows the record.
  expect(await page.inputValue('#qsm-client')).toBe('구름카페');
  expect(await page.evaluate('qsmItems[0].unitPrice')).toBe(700_000);
});
