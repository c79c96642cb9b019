/** The file work of the quote learner: its folder, the files in it, and the prices learned from them. */
import fs from 'node:fs';
import path from 'node:path';
import type { Outcome, QuoteLearnDb } from '../channels';
import { loadConfig } from '../config';
import { askForFolder } from '../files/user-file';
import type { Handlers } from '../handlers';
import { appendTo, withAdditions } from './journal';
import { claimPrices, folderOf, hasPrices, watch, watchedBy } from './owner';
import { readQuoteFile } from './read';
import { scanQuoteFolder } from './scan';
import { fitsLike, readJsonSafe, writeJsonSafe } from './store';
import { startQuoteLearnWatcher, watchedFolder } from './watch';

export { startQuoteLearnWatcher, stopQuoteLearnWatcher } from './watch';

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
/**
 * The order of the keys in `PARTS` is the order of writing, so moving `history` up would break the
 * rule stated there.
 */
const PART_NAMES = Object.keys(PARTS) as (keyof QuoteLearnDb)[];

/** The workspace that the page is in. */
const present = () => loadConfig().workspaceId ?? '';

/**
 * The folder depends on which workspace owns the database, and that can change with a claim, so
 * the path is worked out at each call and not kept.
 */
const fileOf = (workspaceId: string, part: keyof QuoteLearnDb) =>
  path.join(folderOf(workspaceId), PARTS[part].file);
const journalOf = (workspaceId: string) => path.join(folderOf(workspaceId), 'unmerged.jsonl');

/**
 * Reads the four files, each starting from its `start` value, and puts the journal's additions
 * into them. So reading can write: the merged database is saved, and saving it whole removes the
 * journal. If that fails, the merged one is still returned and the journal stays for the next
 * read.
 */
function readDb(workspaceId: string): QuoteLearnDb {
  const stored = Object.fromEntries(
    PART_NAMES.map((part) => [part, readJsonSafe<object>(fileOf(workspaceId, part), PARTS[part].start)]),
  ) as unknown as QuoteLearnDb;
  const merged = withAdditions(stored, journalOf(workspaceId));
  if (merged) writeDb(workspaceId, merged);
  return merged ?? stored;
}

const SHARED_MS = 1000;
/**
 * One workspace's database at a time, for at most a second. Whatever changes the files or the
 * journal has to call `forgetSharedDb`, or a reader gets the old prices.
 */
let shared: { workspaceId: string; db: QuoteLearnDb } | undefined;

/** A start asks for the configuration and the database at once. Reading thousands of quotes takes a moment. */
function readSharedDb(workspaceId: string): QuoteLearnDb {
  if (shared?.workspaceId === workspaceId) return shared.db;
  // `readDb` runs before the assignment. It may write and so forget the shared copy, which would
  // otherwise drop the new one.
  shared = { workspaceId, db: readDb(workspaceId) };
  // `unref` keeps this timer from holding the process open.
  setTimeout(forgetSharedDb, SHARED_MS).unref();
  return shared.db;
}
function forgetSharedDb(): void {
  shared = undefined;
}

/**
 * Writes the given parts in the order of `PART_NAMES` and stops at the first failure, so the
 * history is not written after prices that could not be saved.
 */
function writeDb(workspaceId: string, db: Partial<QuoteLearnDb>): Outcome {
  forgetSharedDb();
  for (const part of PART_NAMES) {
    const value = db[part];
    // A part that is absent or has another shape than its `start` leaves its file as it is; a list
    // given as `history` is passed over, for example.
    if (!value || !fitsLike(PARTS[part].start)(value)) continue;
    const written = writeJsonSafe(fileOf(workspaceId, part), value);
    if (!written.ok) return written;
  }
  // A whole database has all that was added to the last one.
  if (PART_NAMES.every((part) => db[part])) fs.rmSync(journalOf(workspaceId), { force: true });
  return { ok: true };
}

/**
 * The stored value may not be a list; it then counts as 0.
 */
const countOf = (list: unknown) => (Array.isArray(list) ? list.length : 0);

function watchConfig() {
  const { folder, isWatched } = watchedBy(present());
  return { folderPath: folder, watchEnabled: isWatched };
}

/** Watches the folder of the present workspace, unless its user has switched that off. */
export function resumeQuoteLearnWatcher(): void {
  const { watchEnabled, folderPath } = watchConfig();
  const wanted = watchEnabled ? folderPath : '';
  // Restarts only on a difference, as this runs each time the page asks for the configuration. An
  // empty path stands for no watching.
  if (wanted !== watchedFolder()) startQuoteLearnWatcher(wanted);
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
    // Saved before the watcher starts: when saving fails, the old folder goes on being watched, in
    // line with the configuration.
    if (!watch(present(), { folder: folderPath, isWatched: true })) return NOT_SAVED;
    startQuoteLearnWatcher(folderPath);
    return { ok: true, folderPath, watchEnabled: true };
  },

  getQuoteLearnConfig() {
    // Comes first, so that a page that has moved to another workspace also gets that one's folder
    // watched.
    resumeQuoteLearnWatcher();
    const { history, quotesMaster, subcontract } = readSharedDb(present());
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
    if (!watch(present(), { isWatched: watchEnabled })) return NOT_SAVED;
    // Read after the change is saved; switching off passes an empty path, which ends the watching
    // while the folder stays in the configuration.
    startQuoteLearnWatcher(watchEnabled ? watchConfig().folderPath : '');
    return { ok: true, watchEnabled };
  },

  async scanQuoteLearnFolder() {
    const { folderPath } = watchConfig();
    if (!folderPath || !fs.existsSync(folderPath)) {
      return { ok: false, error: '학습 폴더가 지정되지 않았거나 폴더를 찾을 수 없습니다.' };
    }
    // The scan reads the history's file, which may lack what was learned last.
    const workspaceId = present();
    // Called for its effect: it merges the journal into the files, and its result is not needed.
    readDb(workspaceId);
    return { ok: true, folderPath, ...(await scanQuoteFolder(folderPath, fileOf(workspaceId, 'history'))) };
  },

  readQuoteLearnFile: (file) => readQuoteFile(watchConfig().folderPath, file),

  loadQuoteLearnDb(request) {
    const { workspaceId = present(), others } = request ?? {};
    // Claiming on load needs both the list of others and something to divide. With nothing stored,
    // loading leaves the database without an owner.
    if (others && hasPrices()) claimPrices(workspaceId, others);
    return { ok: true, ...readSharedDb(workspaceId) };
  },

  saveQuoteLearnDb({ workspaceId = present(), ...db }) {
    // Has to come before the write, since the claim decides which folder the paths lead to.
    claimPrices(workspaceId);
    return writeDb(workspaceId, db);
  },

  addToQuoteLearnDb({ workspaceId = present(), ...additions }) {
    claimPrices(workspaceId);
    // The shared copy lacks these additions; the next read takes them from the journal.
    forgetSharedDb();
    return appendTo(journalOf(workspaceId), additions);
  },

  resetQuoteLearnDb(mode) {
    const workspaceId = present();
    // Without 'all', `readDb` first merges the journal, so prices that were only there are kept.
    // With 'all' nothing is read, and the journal goes unmerged.
    const kept = mode === 'all' ? {} : readDb(workspaceId);
    const empty = Object.fromEntries(PART_NAMES.map((part) => [part, PARTS[part].start]));
    // Later spreads win: empty parts, then what is kept, then the empty history. All four parts
    // are present, so `writeDb` removes the journal as well.
    return writeDb(workspaceId, { ...empty, ...kept, history: {} });
  },
} satisfies Partial<Handlers>;
