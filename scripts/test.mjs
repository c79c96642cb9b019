/**
 * `npm test`: sets up what is missing, checks types and style, builds, and runs every test once.
 * `npm test -- WORD` runs the test files that have WORD, or one of several, in their path, without the check.
 * `npm test -- --fast [WORD]` runs only those that need no browser, no program and no cloud: seconds.
 */
import { spawn, spawnSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { installBrowser, installHeadlessBrowser, installPackages } from './setup.mjs';
import { kindOf, testFiles } from './test-kinds.mjs';

const root = path.resolve(import.meta.dirname, '..');
const run = (...args) =>
  spawnSync(process.execPath, args, { cwd: root, stdio: ['ignore', 'inherit', 'inherit'] }).status === 0;

const options = process.argv.slice(2);
const words = options.filter((option) => !option.startsWith('-'));
const isFastOnly = options.includes('--fast');
const filters = isFastOnly
  ? testFiles().filter(
      (file) => kindOf(file) === 'node' && (!words.length || words.some((word) => file.includes(word))),
    )
  : words;
if (isFastOnly && !filters.length) throw new Error('No test file that runs in Node alone has this word');

installPackages();
if (!isFastOnly) {
  installBrowser();
  installHeadlessBrowser();
}

/** What the whole run does beside the build. */
const runBeside = (script) =>
  filters.length
    ? 0
    : new Promise((resolve) => {
        spawn(process.execPath, [script], { cwd: root, stdio: 'inherit' }).on('exit', resolve);
      });
// The first tests don't need it either.
const check = runBeside('scripts/check.mjs');
const database = runBeside('scripts/new-database.mjs');
if (!isFastOnly && !run('scripts/build.mjs')) process.exit(1);
await database;

const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'test-figures-'));
const file = path.join(folder, 'figures.json');
const isPassed = run(
  'node_modules/vitest/vitest.mjs',
  'run',
  ...filters,
  ...options.filter((option) => option.startsWith('-') && option !== '--fast'),
  '--reporter=dot',
  '--reporter=json',
  `--outputFile.json=${file}`,
);
const figures = fs.existsSync(file) ? JSON.parse(fs.readFileSync(file, 'utf8')) : { testResults: [] };
fs.rmSync(folder, { recursive: true });

/** The ten files for which the whole run waited longest, each with its minutes and seconds. */
function printSlowest() {
  const text = (ms) => {
    const seconds = Math.round(ms / 1000);
    return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
  };
  const files = figures.testResults.map(({ name, startTime, endTime }) => ({
    name: path.relative(root, name),
    ms: endTime - startTime,
  }));
  const slowest = files.sort((a, b) => b.ms - a.ms).slice(0, 10);
  console.log(`\nThe whole run took ${text(performance.now())}. Its slowest files:`);
  for (const { name, ms } of slowest) console.log(`  ${text(ms).padStart(6)}  ${name}`);
}
if (!filters.length) printSlowest();

const tests = figures.testResults.flatMap(({ assertionResults }) => assertionResults);
const count = (status) => tests.filter((test) => test.status === status).length;
const passed = count('passed');
// A file that can't even be read fails without naming a test.
const unreadable = figures.testResults.filter(
  ({ status, assertionResults }) =>
    status === 'failed' && !assertionResults.some((test) => test.status === 'failed'),
).length;
const skipped = tests.length - passed - count('failed');

const isClean = (await check) === 0;
if (!isClean) console.log('Types, lint or format: see the messages above.');
console.log(
  `${passed} passed, ${count('failed') + unreadable} failed${skipped ? `, ${skipped} skipped` : ''}`,
);
process.exitCode = isClean && isPassed && passed > 0 ? 0 : 1;
