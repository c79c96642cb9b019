/** The file work of the quote learner: its folder, the files in it, and the prices learned from them. */
import fs from 'node:fs';
import path from 'node:path';
import type { Outcome, QuoteLearnDb } from '../channels';
import { loadConfig, saveConfig } from '../config';
import { askForFolder } from '../files/user-file';
import type { Handlers } from '../handlers';
import { DATA_DIR } from '../store/data-folder';
import { appendTo, withAdditions } from './journal';
import { readQuoteFile } from './read';
import { scanQuoteFolder } from './scan';
import { fitsLike, readJsonSafe, writeJsonSafe } from './store';
import { isWatching, startQuoteLearnWatcher } from './watch';

export { startQuoteLearnWatcher, stopQuoteLearnWatcher } from './watch';

const STORE_DIR = path.join(DATA_DIR, 'quote_learning');

/** The history comes last: a file counts as learned only when its prices are safe. */
const PARTS = {
  quotesMaster: { file: 'learned_quotes_master.json', start: [] },
  pricingSummary: { file: 'learned_pricing_summary.json', start: {} },
  subcontract: {
    file: 'learned_subcontract.json',
    start: { vendor: '하청/카톡학습', total_quote_cases: 0, all_records: [] },
  },
  history: { file: 'quote_learning_history.json', start: {} },
} satisfies { [Part in keyof QuoteLearnDb]: { file: string; start: QuoteLearnDb[Part] } };
const PART_NAMES = Object.keys(PARTS) as (keyof QuoteLearnDb)[];

const fileOf = (part: keyof QuoteLearnDb) => path.join(STORE_DIR, PARTS[part].file);

const JOURNAL = path.join(STORE_DIR, 'unmerged.jsonl');

function readDb(): QuoteLearnDb {
  const stored = Object.fromEntries(
    PART_NAMES.map((part) => [part, readJsonSafe<object>(fileOf(part), PARTS[part].start)]),
  ) as unknown as QuoteLearnDb;
  const merged = withAdditions(stored, JOURNAL);
  if (merged) writeDb(merged);
  return merged ?? stored;
}

const SHARED_MS = 1000;
let shared: QuoteLearnDb | undefined;

/** A start asks for the configuration and the database at once. Reading thousands of quotes takes a moment. */
function readSharedDb(): QuoteLearnDb {
  if (shared) return shared;
  shared = readDb();
  setTimeout(forgetSharedDb, SHARED_MS).unref();
  return shared;
}
function forgetSharedDb(): void {
  shared = undefined;
}

function writeDb(db: Partial<QuoteLearnDb>): Outcome {
  forgetSharedDb();
  for (const part of PART_NAMES) {
    const value = db[part];
    if (!value || !fitsLike(PARTS[part].start)(value)) continue;
    const written = writeJsonSafe(fileOf(part), value);
    if (!written.ok) return written;
  }
  // A whole database has all that was added to the last one.
  if (PART_NAMES.every((part) => db[part])) fs.rmSync(JOURNAL, { force: true });
  return { ok: true };
}

const countOf = (list: unknown) => (Array.isArray(list) ? list.length : 0);

/** The watcher's part of the configuration, as the page last left it. */
function watchConfig() {
  const { quoteLearnFolder = '', quoteLearnWatchEnabled } = loadConfig();
  return { folderPath: quoteLearnFolder, watchEnabled: quoteLearnWatchEnabled !== false };
}

/** Watches the chosen folder again, unless the user has switched that off. */
export function resumeQuoteLearnWatcher(): void {
  const { folderPath, watchEnabled } = watchConfig();
  if (watchEnabled && !isWatching()) startQuoteLearnWatcher(folderPath);
}

const NOT_SAVED = {
  ok: false,
  error: '설정을 저장하지 못했습니다. 디스크 공간과 폴더 권한을 확인해 주세요.',
} as const;

export const quoteLearnHandlers = {
  async pickQuoteLearnFolder() {
    const folderPath = await askForFolder(
      '과거 견적서 · 하청 단가 자동 학습 폴더 선택 (하위 폴더 자동 포함)',
    );
    if (!folderPath) return { ok: false, canceled: true };
    if (!saveConfig({ quoteLearnFolder: folderPath, quoteLearnWatchEnabled: true })) return NOT_SAVED;
    startQuoteLearnWatcher(folderPath);
    return { ok: true, folderPath, watchEnabled: true };
  },

  getQuoteLearnConfig() {
    resumeQuoteLearnWatcher();
    const { history, quotesMaster, subcontract } = readSharedDb();
    return {
      ok: true,
      ...watchConfig(),
      historyCount: Object.keys(history).length,
      learnedQuotesCount: quotesMaster.length,
      learnedSubcontractCount: countOf(subcontract.all_records),
    };
  },

  setQuoteLearnWatch(isOn) {
    const watchEnabled = Boolean(isOn);
    if (!saveConfig({ quoteLearnWatchEnabled: watchEnabled })) return NOT_SAVED;
    startQuoteLearnWatcher(watchEnabled ? watchConfig().folderPath : '');
    return { ok: true, watchEnabled };
  },

  async scanQuoteLearnFolder() {
    const { folderPath } = watchConfig();
    if (!folderPath || !fs.existsSync(folderPath)) {
      return { ok: false, error: '학습 폴더가 지정되지 않았거나 폴더를 찾을 수 없습니다.' };
    }
    // The scan reads the history's file, which may lack what was learned last.
    readDb();
    return { ok: true, folderPath, ...(await scanQuoteFolder(folderPath, fileOf('history'))) };
  },

  readQuoteLearnFile: (file) => readQuoteFile(watchConfig().folderPath, file),

  loadQuoteLearnDb: () => ({ ok: true, ...readSharedDb() }),

  saveQuoteLearnDb: writeDb,

  addToQuoteLearnDb(additions) {
    forgetSharedDb();
    return appendTo(JOURNAL, additions);
  },

  resetQuoteLearnDb(mode) {
    const kept = mode === 'all' ? {} : readDb();
    const empty = Object.fromEntries(PART_NAMES.map((part) => [part, PARTS[part].start]));
    return writeDb({ ...empty, ...kept, history: {} });
  },
} satisfies Partial<Handlers>;
