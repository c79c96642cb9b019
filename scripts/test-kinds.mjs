/** What the test files start, which decides when and how they run. */
import fs from 'node:fs';
import path from 'node:path';
import { importsOf } from './layers.mjs';

const root = path.resolve(import.meta.dirname, '..');

const PAGES = 'test/browser.ts';
/** They lead a test through every screen, or every text of the tables, in a few lines. */
const TOURS = ['test/screens.ts', 'test/table-texts.ts'];
/** What starts programs, devices and clouds. */
const MACHINES = ['test/program.ts', 'test/devices.ts', 'cloud/server/index.ts'];

function* testsIn(folder) {
  for (const entry of fs.readdirSync(path.join(root, folder), { withFileTypes: true })) {
    const file = `${folder}/${entry.name}`;
    if (entry.isDirectory()) yield* testsIn(file);
    else if (/\.test\.tsx?$/.test(entry.name)) yield file;
  }
}

export const testFiles = () =>
  ['main', 'src', 'cloud', 'desktop-standin', 'scripts', 'test'].flatMap((folder) => [...testsIn(folder)]);

/** The file's own path and those of all test code that it imports. */
function reachedFrom(test) {
  const reached = new Set([test]);
  for (const file of reached) {
    // The program's own files start nothing.
    if (file !== test && !/^(test|cloud|desktop-standin)\//.test(file)) continue;
    for (const imported of importsOf(path.join(root, file))) {
      const target = ['', '.ts', '.tsx', '/index.ts'].map((end) => imported + end).find(isFile);
      if (target) reached.add(path.relative(root, target).split(path.sep).join('/'));
    }
  }
  return reached;
}

/**
 * `node` needs no browser, no program and no cloud: these files are for every moment, and for the end of a run.
 * `pages` needs a browser with pages and nothing else. `machines` is all that remains.
 * Takes the file's path from the project's folder on.
 */
export function kindOf(test) {
  const reached = reachedFrom(test);
  if (MACHINES.some((file) => reached.has(file))) return 'machines';
  return reached.has(PAGES) ? 'pages' : 'node';
}

/** Whether it takes long, however short it is. */
export function isTour(test) {
  const reached = reachedFrom(test);
  return TOURS.some((file) => reached.has(file));
}

/** Whether it can follow another file in one process: it starts nothing that goes on, and replaces nothing. */
export const sharesProcess = (test) =>
  kindOf(test) !== 'machines' &&
  ![...reachedFrom(test)].some((file) =>
    /\bvi\.(mock|doMock|stub)/.test(fs.readFileSync(path.join(root, file), 'utf8')),
  );

const isFile = (file) => fs.statSync(file, { throwIfNoEntry: false })?.isFile();
