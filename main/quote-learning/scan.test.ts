/*
 * Checks the folder walk and the scan against real files, with a history file that lies beside the
 * quote folder. The put helper creates files, and learn plays the part of the learner: it scans,
 * then stores an entry with a chosen status for the pending files. Calling learn and then scanning
 * again shows what the history makes of files that were moved, failed or added. Each test starts
 * in a fresh temporary directory, so neither files nor history carry over.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { scanQuoteFolder, walkQuoteLearnFiles } from './scan';

/**
 * This is 18 × 1024 × 1024: a file of exactly this size is found, and one byte more leaves it out.
 */
const MOST_BYTES = 18_874_368;

let home: string;
let folder: string;
let historyFile: string;

beforeEach(() => {
  home = fs.mkdtempSync(path.join(os.tmpdir(), 'quotes-'));
  folder = path.join(home, '견적서');
  historyFile = path.join(home, 'history.json');
});
afterEach(() => fs.rmSync(home, { recursive: true }));

/**
 * The content defaults to the name, so that files with different names also have different
 * digests. A number instead makes a file of that many bytes without writing them out.
 */
function put(name: string, content: string | number = name): void {
  const file = path.join(folder, name);
  fs.mkdirSync(path.dirname(file), { recursive: true });
  fs.writeFileSync(file, typeof content === 'string' ? content : '');
  if (typeof content === 'number') fs.truncateSync(file, content);
}

/** Scans, and notes every pending file as the learner does with the given result. */
async function learn(status: string) {
  const scan = await scanQuoteFolder(folder, historyFile);
  // Entries are keyed by digest, so two pending files with the same bytes end up as one entry.
  const entries = scan.pendingFiles.map(({ sha256, relPath, size, mtimeMs }) => [
    sha256,
    { relPath, size, mtimeMs, status },
  ]);
  // The history is read again after the scan, because the scan itself may have stored new paths
  // for moved files.
  fs.writeFileSync(historyFile, JSON.stringify({ ...readHistory(), ...Object.fromEntries(entries) }));
  return scan;
}
const readHistory = () =>
  fs.existsSync(historyFile)
    ? JSON.parse(fs.readFileSync(historyFile, 'utf8'))
    : ({} as Record<string, object>);
const names = (files: { relPath: string }[]) => files.map(({ relPath }) => relPath).sort();

test('only quote files of a reasonable size and depth are found, and no link is followed', async () => {
  // The second one lies in a folder at depth 6, the deepest that is visited; the folder 7 below it
  // is not.
  const listed = ['큰 파일.PDF', '1/2/3/4/5/6/깊은.xlsx', '카톡.txt', '2019/사진.webp'];
  put(listed[0]!, MOST_BYTES);
  for (const name of listed.slice(1)) put(name);
  put('너무 큰.pdf', MOST_BYTES + 1);
  put('빈.pdf', 0);
  for (const name of ['1/2/3/4/5/6/7/더 깊은.xlsx', '~$열린.xlsx', '.숨은.csv', '로고.gif', 'txt']) put(name);
  // These names have an accepted extension, so it is their folder that keeps them out. The odd
  // capitals check that case does not matter.
  for (const name of ['$Recycle.Bin/버린.csv', 'Node_Modules/a.txt', '.git/a.txt']) put(name);
  fs.writeFileSync(path.join(home, '남의.txt'), 'secret');
  fs.symlinkSync(path.join(home, '남의.txt'), path.join(folder, '링크.txt'));
  // This link leads back to a parent of the folder, so following it would find the same files
  // again.
  fs.symlinkSync(home, path.join(folder, '폴더링크'));

  const found = await walkQuoteLearnFiles(folder);
  expect(names(found)).toEqual(listed.sort());
  expect(found.find(({ ext }) => ext === '.pdf')).toMatchObject({
    fullPath: path.join(folder, '큰 파일.PDF'),
    name: '큰 파일.PDF',
    kind: 'pdf',
    size: MOST_BYTES,
  });
  expect(await walkQuoteLearnFiles(path.join(home, 'gone'))).toEqual([]);
});

test('a learned file stays learned wherever it is moved; a failed one is tried again', async () => {
  put('a.xlsx');
  put('b.csv');
  expect(await learn('learned')).toMatchObject({ totalFiles: 2, skippedCount: 0 });
  put('c.txt', 'same');
  put('d.txt', 'same');
  // Both files are pending although their bytes are the same, since no learned entry has that
  // digest yet.
  expect(names((await learn('error')).pendingFiles)).toEqual(['c.txt', 'd.txt']);

  fs.mkdirSync(path.join(folder, '보관'));
  fs.renameSync(path.join(folder, 'a.xlsx'), path.join(folder, '보관/새 이름.xlsx'));
  const scan = await scanQuoteFolder(folder, historyFile);
  // b.csv is skipped by its path, size and time, the moved file by its digest. The two others have
  // an entry with the status error and stay pending.
  expect(scan).toMatchObject({ totalFiles: 4, skippedCount: 2 });
  expect(names(scan.pendingFiles)).toEqual(['c.txt', 'd.txt']);
  expect(Object.values(readHistory())).toContainEqual(
    expect.objectContaining({ relPath: '보관/새 이름.xlsx' }),
  );
});

test('the host goes on working during a scan, and what the learner saves meanwhile is kept', async () => {
  for (let n = 0; n < 40; n++) put(`${n}.txt`);
  await learn('learned');
  fs.renameSync(path.join(folder, '0.txt'), path.join(folder, 'moved.txt'));
  for (let n = 100; n < 140; n++) put(`${n}.txt`);

  const scan = scanQuoteFolder(folder, historyFile);
  let turns = 0;
  const count = setInterval(() => turns++, 0);
  // Nothing is awaited since the scan began, so the scan has already read the history and holds a
  // copy without this entry. Writing that copy back would lose it.
  fs.writeFileSync(
    historyFile,
    JSON.stringify({ ...readHistory(), new: { relPath: 'new.pdf', status: 'learned' } }),
  );
  // Of the 80 files, 39 are known by path and the moved one by digest, which leaves the 40 new
  // ones.
  expect((await scan).pendingFiles).toHaveLength(40);
  clearInterval(count);

  // The timer can tick only when the scan gives way to the event loop.
  expect(turns).toBeGreaterThan(3);
  expect(readHistory()['new']).toEqual({ relPath: 'new.pdf', status: 'learned' });
  expect(names(Object.values(readHistory()) as { relPath: string }[])).toContain('moved.txt');
});

test('a history that cannot be read now is an error, since without it everything would be learned again', async () => {
  put('a.txt');
  // A folder in place of the file makes reading fail with an error other than a missing file.
  fs.mkdirSync(historyFile);
  await expect(scanQuoteFolder(folder, historyFile)).rejects.toThrow('EISDIR');
});
