/*
 * Checks how a file's prices come into the database and leave it again when a newer version
 * arrives. The first test runs whole files through the reader into a database of its own. The
 * second puts an undecided price list into the shared database, since undecidedFiles and
 * sayWhosePrices take no database and look it up themselves.
 */
import { expect, test } from 'vitest';
import { published } from '../database/published';
import {
  addTo,
  type LearnedDb,
  learnedDb,
  mergeInto,
  rebuildMergedGlobalsAndRefreshUI,
} from '../database/store';
import { quoteOf } from '../readers/extraction';
import { answerForPath } from './earlier-file';
import type { LearnFileTask } from './files';
import { processSingleFileTask } from './learn-file';
import { sayWhosePrices, undecidedEntry, undecidedFiles } from './undecided';

const emptyDb = (): LearnedDb => ({ history: new Map(), quotes: [], cases: [], workspace: 'x', unsaved: [] });
/**
 * The name is the same for all chats, so that only folder and hash can tell a new version from
 * another file.
 */
const chat = (relPath: string, sha256: string, price: string) =>
  ({
    name: 'chat.txt',
    relPath,
    sha256,
    size: 1,
    mtimeMs: 1,
    read: async () => ({
      ok: true,
      kind: 'txt',
      text: `--------------- 2026년 3월 1일 일요일 ---------------\n[누브라] [오전 10:00] 아크릴 5T 500x700 얼마인가요?\n[가나] [오전 10:01] 개당 ${price}원입니다`,
    }),
  }) as unknown as LearnFileTask;

test('a newer version of a file replaces what the older one taught, also where that is still stored', async () => {
  const db = emptyDb();
  await processSingleFileTask(chat('단가/chat.txt', 'old', '30,000'), db);
  await processSingleFileTask(chat('다른/chat.txt', 'other', '50,000'), db);
  // Taken before the newer version is read, with new arrays, so it still holds the case of 'old'
  // when it is merged back below.
  const stored = { ...db, history: [...db.history], cases: [...db.cases] };
  await processSingleFileTask(chat('단가/chat.txt', 'new', '40,000'), db);
  mergeInto(db, stored);
  expect(db.cases.map(({ source_hash }) => source_hash)).toEqual(['other', 'new']);
});

test('a list that names nobody teaches nothing until the user has said whose it is; that holds for its next version', async () => {
  const db = learnedDb();
  const item = { name: '각파이프', specs: '50x50', qty: 1, unit_price: 28_500, amount: 28_500, category: '' };
  const source = { fileName: '단가표.csv', hash: 'v1', type: 'csv' };
  const quote = quoteOf({ client: '단가표', date: '2026-12-01' }, [item], source);
  // Only the history gets the quote, so nothing of it is published yet.
  addTo(db, { history: [['v1', { relPath: '철재/단가표.csv', ...undecidedEntry(quote, []) }]] });
  rebuildMergedGlobalsAndRefreshUI();
  expect(published.get()).toMatchObject({ quotes: [], cases: [] });
  await sayWhosePrices(undecidedFiles(), 'subcontract_quote');
  expect(published.get()).toMatchObject({ quotes: [], cases: [{ vendor_reply: '28,500원' }] });
  expect(undecidedFiles()).toEqual([]);
  // The hash 'v2' was never stored: the answer comes from what was said of 'v1' at the same path.
  expect(answerForPath('철재/단가표.csv', 'v2', db)).toBe('subcontract_quote');
});
