import fs from 'node:fs';
import { createRequire } from 'node:module';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { AxeResults } from 'axe-core';
import type { Page } from 'playwright-core';
import { closeBrowser, launchPage, showScrollBars } from '../../test/browser';
import { demoFirm } from '../../test/demo-firm';
import { openScreen, PHONE_SCREENS, SCREENS } from '../../test/screens';
import { clippedAmounts } from './clipped-amounts';

const SIZES = {
  window: { width: 1180, height: 820 },
  small: { width: 1024, height: 700 },
  phone: { width: 390, height: 844 },
};
const THEMES = { light: 'studio_minimal', dark: 'studio_sidebar' };
const AT_ONCE = 3;

const axe = fs.readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');
const folder = path.join(os.tmpdir(), 'screens');

async function seriousBarriers(page: Page): Promise<string[]> {
  const { violations } = await page.evaluate(() =>
    (window as unknown as { axe: { run(): Promise<AxeResults> } }).axe.run(),
  );
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .map(
      ({ id, nodes }) =>
        `${id}: ${nodes[0]!.html.slice(0, 160)}${nodes.length > 1 ? ` and ${nodes.length - 1} more` : ''}`,
    );
}

/** Opens a screen once, and looks at it in each size and theme. */
async function visit(name: string, phone: boolean): Promise<string[]> {
  const { page, errors } = await launchPage({ ...demoFirm(), phone });
  const faults: string[] = [];
  try {
    await openScreen(page, (phone ? PHONE_SCREENS : SCREENS)[name]!);
    await page.evaluate(axe);
    await page.addStyleTag({ content: '#toast-container { display: none !important }' });
    for (const [size, viewport] of Object.entries(SIZES)) {
      if ((size === 'phone') !== phone) continue;
      await page.setViewportSize(viewport);
      for (const [theme, key] of Object.entries(THEMES)) {
        await openScreen(page, [['applyThemeAndStudioLayout', key]]);
        // Sums, documents and fade-ins follow their command by a moment.
        await pause(600);
        const picture = `${name}-${size}-${theme}.png`;
        await page.screenshot({ path: path.join(folder, picture) });
        const seen = [
          ...(await page.evaluate(clippedAmounts)).map((amount) => `amount cut off: ${amount}`),
          ...(await seriousBarriers(page)),
        ];
        faults.push(...seen.map((fault) => `${picture}  ${fault}`));
      }
    }
  } catch (error) {
    faults.push(`${name}${phone ? ' on a phone' : ''}  ${error}`);
  }
  faults.push(...errors.map((error) => `${name}${phone ? ' on a phone' : ''}  ${error}`));
  await page.context().close();
  return faults;
}

/** Returns the number of faults, which it has printed. */
export default async function takeTour(only: readonly string[]): Promise<number> {
  fs.mkdirSync(folder, { recursive: true });
  showScrollBars();
  const visits = [SCREENS, PHONE_SCREENS].flatMap((screens, i) =>
    Object.keys(screens)
      .filter((name) => !only.length || only.includes(name))
      .map((name) => () => visit(name, i === 1)),
  );
  let count = 0;
  const guide = async () => {
    for (let next = visits.shift(); next; next = visits.shift()) {
      const faults = await next();
      count += faults.length;
      for (const fault of faults) console.log(fault);
    }
  };
  await Promise.all(Array.from({ length: AT_ONCE }, guide));
  await closeBrowser();
  console.log(`${count || 'No'} faults. The pictures are in ${folder}`);
  return count;
}
