/**
 * What a changed rule does to all that people write: every Korean text of the tests and of the comments, and some with each word of the
 * vocabulary, are read by this checkout and by an earlier commit, and what differs is printed. `npm run readings -- COMMIT`;
 * without one, the last.
 */
import { execFile, execFileSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';

const root = path.resolve(import.meta.dirname, '..');
const [commit = 'HEAD'] = process.argv.slice(2);
const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'readings-'));
const before = path.join(folder, 'before');
const git = (...args) =>
  execFileSync('git', args, { cwd: root, stdio: ['ignore', 'pipe', 'inherit'], encoding: 'utf8' }).trim();

const PARTS = Math.max(1, os.availableParallelism() >> 1);

async function readingsOf(checkout) {
  const script = path.join(checkout, 'scripts/readings/run.mjs');
  const parts = Array.from({ length: PARTS }, async (_, part) => {
    const result = path.join(folder, `${path.basename(checkout)}-${part}.json`);
    await promisify(execFile)(process.execPath, [script, result, part, PARTS]);
    return JSON.parse(fs.readFileSync(result, 'utf8'));
  });
  return Object.assign({}, ...(await Promise.all(parts)));
}

/** Several changes of one day are compared with the same commit, whose readings are kept for that. */
async function readingsBefore() {
  const day = new Date().toDateString().replaceAll(' ', '-');
  const kept = path.join(os.tmpdir(), `readings-of-${git('rev-parse', commit)}-${day}.json`);
  if (fs.existsSync(kept)) return JSON.parse(fs.readFileSync(kept, 'utf8'));
  git('worktree', 'add', '--detach', before, commit);
  fs.symlinkSync(path.join(root, 'node_modules'), path.join(before, 'node_modules'));
  fs.cpSync(path.join(root, 'scripts/readings'), path.join(before, 'scripts/readings'), { recursive: true });
  const readings = await readingsOf(before);
  fs.writeFileSync(`${kept}.new`, JSON.stringify(readings));
  fs.renameSync(`${kept}.new`, kept);
  return readings;
}

try {
  const [was, now] = await Promise.all([readingsBefore(), readingsOf(root)]);
  const read = Object.keys(now).filter((text) => text in was);
  const differing = read.filter((text) => now[text] !== was[text]);
  for (const text of differing) console.log(`${text}\n  was ${was[text]}\n  now ${now[text]}`);
  console.log(`${differing.length} of ${read.length} readings differ`);
} finally {
  if (fs.existsSync(before)) git('worktree', 'remove', '--force', before);
  fs.rmSync(folder, { recursive: true, force: true });
}
process.exit();
