/** Makes one script of the stand-in, which runs a program's folder. */
import fs from 'node:fs';
import path from 'node:path';
import { build } from 'esbuild';

const root = path.resolve(import.meta.dirname, '..');
export const STANDIN = path.join(root, 'node_modules/.cache/desktop-standin.cjs');

export default async function bundleStandin() {
  const { outputFiles } = await build({
    absWorkingDir: root,
    entryPoints: ['desktop-standin/run.ts'],
    bundle: true,
    write: false,
    platform: 'node',
    target: 'node20',
    format: 'cjs',
    logLevel: 'warning',
  });
  // Another run may be starting it at this moment.
  fs.mkdirSync(path.dirname(STANDIN), { recursive: true });
  fs.writeFileSync(`${STANDIN}.${process.pid}`, outputFiles[0].contents);
  fs.renameSync(`${STANDIN}.${process.pid}`, STANDIN);
}
