import { expect, onTestFinished, test } from 'vitest';
import { askHost } from './bridge';
import { reload } from './loading';
import { startProgram } from './program';
import { says } from './toasts';

test('the title bar’s switches reach the host, and show what the host’s own shortcuts change', async () => {
  const program = await startProgram();
  onTestFinished(program.stop);
  const { page, standin } = program;

  await page.click('#btn-pin');
  await page.click('#btn-titlebar-menu');
  await page.fill('#opacity-slider', '25');
  await standin.pressShortcut('Alt+L');
  await page.waitForSelector('body.position-locked #btn-click-through.active');
  expect(await page.locator('.toast', { hasText: '위치·크기' }).count()).toBe(0);
  await expect
    .poll(() => askHost(page, 'getConfig'))
    .toMatchObject({ isPinned: true, opacity: 0.25, isClickThrough: true });

  await reload(page);
  await page.click('#btn-titlebar-menu');
  expect(await page.textContent('#opacity-label')).toBe('25%');
  expect(await page.getAttribute('#btn-pin', 'aria-pressed')).toBe('true');
  await page.getByText('위치잠금중').click();
  await says(page, '고정이 해제되어');

  await standin.pressShortcut('Alt+W');
  await page.waitForSelector('body.mini-widget-mode');
  await standin.pressShortcut('Alt+N');
  await page.waitForSelector('#evt-title');
});
