/*
 * Checks the switches of the window and the change between firms, both by what a user can see. The
 * first test works the page and the host's shortcuts in turn, then reads the host's config and
 * reloads, so a setting has to survive outside the page's memory. The second enters two new codes
 * and comes back to the first firm, whose name and event must still be there.
 */
import { expect, onTestFinished, test } from 'vitest';
import { askHost } from './bridge';
import { anEvent, WORKSPACE } from './fixtures';
import { reload } from './loading';
import { openPage, rowsOn, run } from './page';
import { startProgram } from './program';
import { says } from './toasts';

test('the title bar’s switches reach the host, and show what the host’s own shortcuts change', async () => {
  const program = await startProgram();
  onTestFinished(program.stop);
  const { page, standin } = program;

  await page.click('#btn-pin');
  await page.click('#btn-titlebar-menu');
  // The slider counts in percent and the config in fractions: 25 is kept as 0.25 and shown as 25%
  // after the reload.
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

test('a firm that this device has been in is entered by its code under its own name, and not as a new one', async () => {
  const page = await openPage({ events: [anEvent()], workspaceName: '한빛광고' });
  const enter = async (code: string) => {
    await run(page, 'openWorkspaceModal');
    await page.fill('#ws-input-code', code);
    await page.click('#btn-ws-apply');
  };
  const isNamed = (name: string) => page.locator('#current-workspace-name', { hasText: name }).waitFor();
  for (const code of ['second-firm-1', 'third-firm-12']) {
    await enter(code);
    await page.click('#app-confirm-ok');
    await isNamed('내 달력');
  }
  // Unlike the new codes above, this one gets no click on a confirmation. A question here would
  // leave the old name standing and the wait below would fail.
  await enter(WORKSPACE);
  await isNamed('한빛광고');
  expect(await rowsOn(page, 'events')).toHaveLength(1);
});
