/** Types, lint, format, unused files and exports, and our own rules, side by side. `--write` mends what can be mended. */
import { spawn } from 'node:child_process';
import path from 'node:path';
import { findFaults } from './layers.mjs';

const bin = path.resolve(import.meta.dirname, '../node_modules/.bin');
const run = (command, ...args) =>
  new Promise((resolve) => {
    spawn(path.join(bin, command), args, { stdio: 'inherit', shell: process.platform === 'win32' }).on(
      'exit',
      resolve,
    );
  });
const write = process.argv.includes('--write') ? ['--write'] : [];
const codes = await Promise.all([
  run('tsc'),
  run('biome', 'check', '--error-on-warnings', ...write, '.'),
  run('knip', '--no-progress'),
]);
const faults = findFaults();
for (const fault of faults) console.error(fault);
process.exitCode = faults.length || codes.some((code) => code !== 0) ? 1 : 0;
