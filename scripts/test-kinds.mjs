/** Which test files need no browser, no program and no cloud: the ones for every moment, and for the end of a run. */
import fs from 'node:fs';
import path from 'node:path';
import { importsOf } from './layers.mjs';

const root = path.resolve(import.meta.dirname, '..');

/** What starts a browser, the program or a cloud. Everything else runs in Node alone. */
const SLOW = ['test/browser.ts', 'test/program.ts', 'test/devices.ts', 'cloud/server/index.ts'];

function* testsIn(folder) {
  for (const entry of fs.readdirSync(path.join(root, folder), { withFileTypes: true })) {
    const file = `${folder}/${entry.name}`;
    if (entry.isDirectory()) yield* testsIn(file);
    else if (/\.test\.tsx?$/.test(entry.name)) yield file;
  }
}

export const testFiles = () =>
  ['main', 'src', 'cloud', 'desktop-standin', 'scripts', 'test'].flatMap((folder) => [...testsIn(folder)]);

/** Takes the file's path from the project's folder on. */
export function runsInNodeAlone(test) {
  const reached = new Set([test]);
  for (const file of reached) {
    if (SLOW.includes(file)) return false;
    // The program's own files start nothing.
    if (file !== test && !/^(test|cloud|desktop-standin)\//.test(file)) continue;
    for (const imported of importsOf(path.join(root, file))) {
      const target = ['', '.ts', '.tsx', '/index.ts'].map((end) => imported + end).find(isFile);
      if (target) reached.add(path.relative(root, target).split(path.sep).join('/'));
    }
  }
  return true;
}
const isFile = (file) => fs.statSync(file, { throwIfNoEntry: false })?.isFile();
