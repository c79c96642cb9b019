import { expect, onTestFinished, test } from 'vitest';
import { USERS } from './fixtures';
import { run, says } from './page';
import { startProgram } from './program';

test('a PC that an employee has taken over opens as the employee’s after a power cut in that second', async () => {
  let program = await startProgram();
  onTestFinished(() => program.stop());
  let { page } = program;
  await run(page, 'batchUpsertToCloud', 'cal_users', [USERS.staff]);
  await run(page, 'saveStoreLocally', true);
  await run(page, 'openLoginModal');
  await page.selectOption('#login-user-select', USERS.staff.id);
  await page.click('#btn-do-login');
  await says(page, '환영합니다');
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
  expect(await page.inputValue('#nb-project-title')).toBe('시청 별관');
});
