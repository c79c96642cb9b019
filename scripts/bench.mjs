/**
 * Prints one line for each thing that must be fast: what was measured, the ratio, the goal, met or short.
 * It fails only when it can't measure, and goes on with the next file. `npm run bench -- calendar` runs the cases of one.
 */
import fs from 'node:fs';
import path from 'node:path';
import { installBrowser, installHeadlessBrowser, installPackages } from './setup.mjs';

installPackages();
installBrowser();
installHeadlessBrowser();
// It uses packages.
const { buildProgram, loadScript } = await import('./load-script.mjs');

const root = path.resolve(import.meta.dirname, '..');
const cases = path.join(root, 'scripts/bench');
const chosen = process.argv.slice(2);

buildProgram();

const files = fs.readdirSync(cases).filter((file) => file.endsWith('.ts'));
for (const file of files) {
  if (chosen.length && !chosen.includes(path.basename(file, '.ts'))) continue;
  try {
    const measure = await loadScript(path.join(cases, file));
    for (const { what, ratio, goal, atLeast } of [await measure()].flat()) {
      const met = atLeast ? ratio >= goal : ratio <= goal;
      const limit = `${atLeast ? 'at least' : 'at most'} ${goal}`;
      console.log(`${met ? 'met  ' : 'short'}  ${ratio.toFixed(2)} (goal: ${limit})  ${what}`);
    }
  } catch (error) {
    console.error(`${file} can't measure:`, error);
    process.exitCode = 1;
  }
}
process.exit();
