/*
 * Checks the manual twice: the filter by itself with invented command names, then the modal in a
 * real page, from the sidebar button to the printed sheet.
 */
import { expect, test } from 'vitest';
import { openPage, run } from '../../test/page';
import { available, item } from './cards';

test('the manual describes only what the program has', () => {
  const section = { title: '견적', needs: 'open', items: [item('쓰기', ''), item('초성', '', 'complete')] };
  const leads = (...commands: string[]) =>
    available(section, (name) => commands.includes(name))?.items.map(({ lead }) => lead);
  // The second item's command exists, but the card's own doesn't, and that decides.
  expect(leads('complete')).toBeUndefined();
  expect(leads('open')).toEqual(['쓰기']);
  expect(leads('open', 'complete')).toEqual(['쓰기', '초성']);
});

test('a tab narrows the manual to its card, and printing takes all cards all the same', async () => {
  const page = await openPage();
  await page.click('.studio-sb-footer button:has-text("설명서")');
  const titles = () => page.locator('.manual-sec-card:visible h3').allTextContents();
  await expect.poll(titles).toContain('직원과 함께, 안전하게');
  const all = await titles();
  const body = page.locator('#user-manual-modal-body');
  // Scrolled down first, so that the 0 after the click shows that the tab reset it.
  await body.evaluate((element) => element.scrollTo(0, 300));

  await page.click('.manual-tab-btn[data-mtab=m8]');
  await expect.poll(titles).toEqual(['직원과 함께, 안전하게']);
  expect(await body.evaluate(({ scrollTop }) => scrollTop)).toBe(0);
  // With no card visible, the full list in print can't come from what the screen shows.
  await run(page, 'switchManualTab', 'unknown');
  await expect.poll(titles).toEqual([]);

  await page.click('#user-manual-modal .modal-header button:has-text("인쇄")');
  await expect
    .poll(() => page.frameLocator('#inapp-a4-viewer-iframe').locator('h3').allTextContents())
    .toEqual(all);
});
