/*
 * Saves a key in the studio window, stops the program and searches every file it left on disk for
 * the plain key. A second start on the same folder must still know the key and use it for a query,
 * whose error is then examined.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { run } from './page';
import { startProgram } from './program';

const filesOf = (folder: string) =>
  fs
    .readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => fs.readFileSync(path.join(entry.parentPath, entry.name)));

test('the desktop seals the procurement key, and asks the service itself', async () => {
  const userDataDir = fs.mkdtempSync(path.join(os.tmpdir(), 'procurement-key-'));
  onTestFinished(() => fs.rmSync(userDataDir, { recursive: true, force: true }));
  const first = await startProgram({ userDataDir });
  await run(first.page, 'openZodazBoqStudioModal', 'pps');
  await first.page.fill('[aria-label="공공데이터포털 인증키"]', 'portal-secret-key');
  await first.page.getByText('🔑 인증키 저장').click();
  await first.page.getByText('✅ 인증키 등록됨').waitFor();
  await first.stop();
  expect(filesOf(userDataDir).some((content) => content.includes('portal-secret-key'))).toBe(false);

  const second = await startProgram({ userDataDir });
  // Vitest calls these in reverse order, so the program ends before its folder is removed.
  onTestFinished(() => second.stop());
  await run(second.page, 'openZodazBoqStudioModal', 'pps');
  await second.page.getByText('✅ 인증키 등록됨').waitFor();
  await second.page.getByText('🔍 조달청 실시간 조회', { exact: true }).click();
  const status = second.page.locator('#nb-body [role=status]', { hasText: '❌' });
  // An error is expected here. It must neither blame the browser's cross-origin rule nor repeat
  // the key.
  expect(await status.textContent()).not.toMatch(/CORS|portal-secret-key/);
});
