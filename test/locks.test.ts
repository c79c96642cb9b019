/*
 * Sets a finance PIN, a screen lock password and one config value, stops the program, and starts
 * it again on the same userDataDir. The second run must return the value and open each lock with
 * its old secret. The order matters: the screen overlay is answered before the finance chip is
 * clicked.
 */
import { expect, onTestFinished, test } from 'vitest';
import { askHost } from './bridge';
import { repeatPin, run, says } from './page';
import { startProgram } from './program';

test('the finance lock and the screen lock are there after the program has been quit', async () => {
  let program = await startProgram();
  // The closure reads the variable when the test ends, so after the restart it stops the second
  // program and not the first.
  onTestFinished(() => program.stop());
  let { page } = program;
  await page.click('#finance-role-chip');
  await page.fill('#finance-new-pin', '9753');
  await page.keyboard.press('Enter');
  await repeatPin(page, '9753');
  await page.getByText('직원모드(매출숨김)').waitFor();
  await run(page, 'openPersonalLockQuickSetup');
  const fields = page.locator('#personal-lock-quick-modal input');
  for (const i of [0, 1]) await fields.nth(i).fill('비밀');
  await page.getByText('설정만 저장').click();
  await says(page, '화면 잠금 비밀번호가 설정되었습니다');
  await askHost(page, 'saveConfig', { smtpPass: 'secret' });
  await program.stop();

  program = await startProgram({ userDataDir: program.userDataDir });
  ({ page } = program);
  expect(await askHost(page, 'getConfig')).toMatchObject({ smtpPass: 'secret' });
  expect(program.log()).not.toContain('was protected by another user or PC');
  const password = page.locator('#personal-cal-lock-overlay input');
  await password.fill('비밀');
  expect(await page.isVisible('#user-chip')).toBe(false);
  await password.press('Enter');
  expect(await run(page, 'hasFinancePermission')).toBe(false);
  await page.click('#finance-role-chip');
  await page.fill('#finance-pin-input', '9753');
  await page.keyboard.press('Enter');
  await page.getByText('매출·견적 열람중').waitFor();
});
