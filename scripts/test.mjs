/**
 * `npm test`: sets up what is missing, checks types and style, builds, and runs every test once.
 * `npm test -- WORD` runs the test files that have WORD in their path.
 */
import { spawnSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { installBrowser, installPackages } from './setup.mjs';

const root = path.resolve(import.meta.dirname, '..');
const run = (...args) =>
  spawnSync(process.execPath, args, { cwd: root, stdio: ['ignore', 'inherit', 'inherit'] }).status === 0;

installPackages();
installBrowser();

const isClean = run('scripts/check.mjs');
if (!run('scripts/build.mjs')) process.exit(1);

const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'test-figures-'));
const file = path.join(folder, 'figures.json');
const isPassed = run(
  'node_modules/vitest/vitest.mjs',
  'run',
  ...process.argv.slice(2),
  '--reporter=default',
  '--reporter=json',
  `--outputFile.json=${file}`,
);
const figures = fs.existsSync(file) ? JSON.parse(fs.readFileSync(file, 'utf8')) : { testResults: [] };
fs.rmSync(folder, { recursive: true });

const tests = figures.testResults.flatMap(({ assertionResults }) => assertionResults);
const count = (status) => tests.filter((test) => test.status === status).length;
const passed = count('passed');
// A file that can't even be read fails without naming a test.
const unreadable = figures.testResults.filter(
  ({ status, assertionResults }) =>
    status === 'failed' && !assertionResults.some((test) => test.status === 'failed'),
).length;
const skipped = tests.length - passed - count('failed');

if (!isClean) console.log('Types, lint or format: see the messages above.');
console.log(
  `${passed} passed, ${count('failed') + unreadable} failed${skipped ? `, ${skipped} skipped` : ''}`,
);
process.exitCode = isClean && isPassed && passed > 0 ? 0 : 1;
