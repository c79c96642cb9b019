/**
 * Prints one line for each thing that must be fast: what was measured, the ratio, the goal, met or short.
 * It fails only when it can't measure. `npm run bench -- calendar` runs the cases of one file.
 */
import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import * as esbuild from 'esbuild';

const root = path.resolve(import.meta.dirname, '..');
const cases = path.join(root, 'scripts/bench');
const chosen = process.argv.slice(2);

/** A bundled file still finds what lies beside it. */
const ownFolders = {
  name: 'own-folders',
  setup(build) {
    build.onLoad({ filter: /\.(ts|mjs)$/ }, ({ path: file }) => ({
      contents: fs
        .readFileSync(file, 'utf8')
        .replaceAll('import.meta.dirname', JSON.stringify(path.dirname(file)))
        .replaceAll('import.meta.url', JSON.stringify(pathToFileURL(file).href)),
      loader: 'ts',
    }));
  },
};

execFileSync(process.execPath, [path.join(root, 'scripts/build.mjs')], { stdio: 'inherit' });

const files = fs.readdirSync(cases).filter((file) => file.endsWith('.ts'));
const compiled = fs.mkdtempSync(path.join(root, 'node_modules/.bench-'));
try {
  for (const file of files) {
    if (chosen.length && !chosen.includes(path.basename(file, '.ts'))) continue;
    const outfile = path.join(compiled, file.replace(/\.ts$/, '.mjs'));
    await esbuild.build({
      entryPoints: [path.join(cases, file)],
      outfile,
      bundle: true,
      platform: 'node',
      format: 'esm',
      packages: 'external',
      alias: {
        '#settings': path.join(root, 'settings.ts'),
        electron: path.join(root, 'desktop-standin/electron.ts'),
      },
      plugins: [ownFolders],
      logLevel: 'warning',
    });
    const { default: measure } = await import(pathToFileURL(outfile).href);
    for (const { what, ratio, goal, atLeast } of [await measure()].flat()) {
      const met = atLeast ? ratio >= goal : ratio <= goal;
      const limit = `${atLeast ? 'at least' : 'at most'} ${goal}`;
      console.log(`${met ? 'met  ' : 'short'}  ${ratio.toFixed(2)} (goal: ${limit})  ${what}`);
    }
  }
} catch (error) {
  console.error(error);
  process.exitCode = 1;
} finally {
  fs.rmSync(compiled, { recursive: true, force: true });
}
process.exit();
