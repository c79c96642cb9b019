/*
 * Checks that a folder change reported during a learning run is kept and leads to a second scan.
 * The host is a stub whose scans hand out prepared lists, and the order in which files are read is
 * the result that counts.
 */
import { expect, test, vi } from 'vitest';
import { learnFolder } from '../database/store';
import { followFolder } from './folder';

const aFile = (name: string) => ({ name, relPath: name, fullPath: name, sha256: name, kind: 'txt', size: 9 });

test('a file that arrives while another is being learned is learned after it', async () => {
  let arrive = () => {};
  // Each scan shifts one list off: first a.txt, then b.txt, then nothing.
  const found = [[aFile('a.txt')], [aFile('b.txt')], []];
  const read: string[] = [];
  const db = { history: {}, pricingSummary: {}, subcontract: {}, quotesMaster: [] };
  vi.stubGlobal('calendarApp', {
    loadQuoteLearnDb: async () => ({ ok: true, ...db }),
    saveQuoteLearnDb: async () => ({ ok: true }),
    addToQuoteLearnDb: async () => ({ ok: true }),
    onQuoteLearnFolderChanged: (tell: () => void) => {
      arrive = tell;
    },
    scanQuoteLearnFolder: async () => ({ ok: true, pendingFiles: found.shift() ?? [], skippedCount: 0 }),
    readQuoteLearnFile: async (name: string) => {
      read.push(name);
      // Reports the change in the middle of the run, when a new scan cannot start yet.
      if (name === 'a.txt') arrive();
      return { ok: true, ext: '.txt', kind: 'txt', text: '' };
    },
  });
  learnFolder.set({ path: 'quotes', isWatched: true });
  followFolder();
  arrive();
  await expect.poll(() => read).toEqual(['a.txt', 'b.txt']);
});
