/** Runs the scripts that are written in TypeScript, against a fresh build of the program. */
import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import * as esbuild from 'esbuild';

const root = path.resolve(import.meta.dirname, '..');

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

export const buildProgram = () =>
  execFileSync(process.execPath, [path.join(root, 'scripts/build.mjs')], { stdio: 'inherit' });

const folders = [];
process.on('exit', () => {
  for (const folder of folders) fs.rmSync(folder, { recursive: true, force: true });
});

/** The default export of a TypeScript file. */
export async function loadScript(file) {
  // Inside node_modules, so that the bundle finds its packages.
  const folder = fs.mkdtempSync(path.join(root, 'node_modules/.script-'));
  folders.push(folder);
  const outfile = path.join(folder, 'script.mjs');
  await esbuild.build({
    entryPoints: [file],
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
  return (await import(pathToFileURL(outfile).href)).default;
}
