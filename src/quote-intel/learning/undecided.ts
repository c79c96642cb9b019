/** Learned files that don't say whose prices they hold. Until the user has said it, nobody is shown any of them. */
import { now } from '../../core/values/dates';
import { fromPublished } from '../database/published';
import { readQuotes } from '../database/records';
import { learnedDb, persistLearnedDb, rebuildMergedGlobalsAndRefreshUI, replaceIn } from '../database/store';
import type { LearnedQuote, LearnedQuoteItem, LearnHistoryEntry } from '../database/types';
import { forgetEarlierVersions } from '../database/versions';
import { casesOf, type DocType } from '../readers/extraction';
import { forgetFileAtPath } from './earlier-file';
import { linesLeftOut } from './left-out';

/** The status of such a file in the history, which keeps its prices. */
const UNDECIDED = 'undecided';

/**
 * A view of one history entry: quote and leftOut are read out of it, and entry is kept whole
 * because its other facts are written back with the answer.
 */
export interface UndecidedFile {
  hash: string;
  quote: LearnedQuote;
  leftOut: LearnedQuoteItem[];
  entry: LearnHistoryEntry;
}

/**
 * Spread over a history entry, where its status takes the place of the one set before. The quote
 * goes into a list because readQuotes, which reads it back, takes one.
 */
export const undecidedEntry = (quote: LearnedQuote, leftOut: readonly LearnedQuoteItem[]) => ({
  status: UNDECIDED,
  prices: [quote],
  leftOut,
});

/** Changed with the history, which is published after each change. */
export const undecidedFiles = fromPublished((): readonly UndecidedFile[] =>
  [...learnedDb().history].flatMap(([hash, entry]) => {
    // The stored prices pass through readQuotes again; an entry with another status, or one whose
    // quote can't be read, gives no file.
    const [quote] = entry.status === UNDECIDED ? readQuotes(entry['prices']) : [];
    const leftOut = Array.isArray(entry['leftOut']) ? (entry['leftOut'] as LearnedQuoteItem[]) : [];
    return quote ? [{ hash, quote, leftOut, entry }] : [];
  }),
);

function learn({ hash, quote, leftOut, entry }: UndecidedFile, docType: DocType): void {
  const db = learnedDb();
  const isCost = docType === 'subcontract_quote';
  // The prices move out of the history into the quotes or cases, so the entry keeps only the facts
  // of the file. With its new status it no longer counts as undecided.
  const { prices: _, leftOut: __, ...facts } = entry;
  const { client, date, file_name: fileName } = quote;
  const learned = {
    quotes: isCost || !quote.items.length ? [] : [{ ...quote, source_hash: hash }],
    cases: isCost ? casesOf(quote, quote.items, hash) : [],
  };
  const recordCount = learned.quotes.length + learned.cases.length;
  // What earlier versions taught goes only now: until the answer, their prices stayed in use.
  forgetFileAtPath(String(entry['relPath'] ?? ''), hash, db);
  forgetEarlierVersions(db, { hash, fileName, ...learned });
  replaceIn(db, hash, {
    ...learned,
    history: [[hash, { ...facts, status: 'learned', docType, recordCount, parsedAt: now() }]],
  });
  // Lines that no item was made of had to wait for the answer as well, since each needs isCost.
  const lines = leftOut.map((item) => ({ hash, fileName, client, date, isCost, item }));
  linesLeftOut.set([...linesLeftOut.get(), ...lines]);
}

/**
 * One answer for all the files given. They are learned without an await in between, then published
 * and saved once.
 */
export async function sayWhosePrices(files: readonly UndecidedFile[], docType: DocType): Promise<void> {
  for (const file of files) learn(file, docType);
  rebuildMergedGlobalsAndRefreshUI();
  await persistLearnedDb();
}
