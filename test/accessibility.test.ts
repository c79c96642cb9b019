/*
 * Opens the screens in SCREENS one after another and fails if axe-core finds a serious or critical
 * violation on one of them, once for each of two themes. A single page serves all screens of a
 * theme: axe is loaded into it once, then a screen is opened, its animations are finished, it is
 * checked, and its modals are hidden.
 */
import fs from 'node:fs';
import { createRequire } from 'node:module';
import type Axe from 'axe-core';
import { expect, test } from 'vitest';
import { demoFirm } from './demo-firm';
import { openPage } from './page';
import { openScreen, SCREENS } from './screens';

const axe = fs.readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

/** Names of fields and buttons, contrast, roles: what keeps somebody from using a screen. */
test.each([{ theme: 'frost' }, { theme: 'midnight' }])(
  'no screen has a serious barrier (%o)',
  async ({ theme }) => {
    const page = await openPage({ ...demoFirm(), storage: { zodaz_theme: theme } });
    await page.evaluate(axe);
    const barriers: Record<string, string[]> = {};
    for (const [name, steps] of Object.entries(SCREENS)) {
      await openScreen(page, steps);
      // Half-faded text has no contrast.
      await page.evaluate(() => {
        // Endless animations are left alone, because finish() throws on them.
        for (const animation of document.getAnimations())
          if (animation.effect?.getComputedTiming().iterations === 1) animation.finish();
      });
      const { violations } = await page.evaluate(() =>
        // Describing the thousands of nodes that pass would take most of the time.
        (window as unknown as { axe: typeof Axe }).axe.run({ resultTypes: ['violations'] }),
      );
      const serious = violations.filter(({ impact }) => impact === 'serious' || impact === 'critical');
      if (serious.length)
        barriers[name] = serious.map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html).join('\n')}`);
      // The page is shared, so a modal left open would cover the next screen.
      await page.evaluate(() => {
        for (const modal of document.querySelectorAll<HTMLElement>('.modal-backdrop:not(.hidden)'))
          modal.classList.add('hidden');
      });
    }
    expect(barriers).toEqual({});
  },
);
