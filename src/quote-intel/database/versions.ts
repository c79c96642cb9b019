/** A document that is learned anew takes the place of its earlier versions, however either of them was learned. */
import { formatDateYMD } from '../../core/values/dates';
import { compactName } from '../../core/values/text';
import { type LearnedDb, REPLACED, replaceIn } from './store';
import type { LearnedQuote, SubcontractRecord } from './types';

/** Each quote of a workbook is a source of its own: its file's hash, and from the second on its number. */
export const sourceOf = (sha256: string, at: number) => (at ? `${sha256}#${at + 1}` : sha256);
export const isFurtherQuote = (source: string) => source.includes('#');
export const fileOf = (source: string) => source.replace(/#.*/, '');

/** What was learned of one source. */
interface Learned {
  hash: string;
  fileName: string;
  quotes: readonly LearnedQuote[];
  cases: readonly SubcontractRecord[];
}

interface Content {
  party: string;
  date: string;
  names: Set<string>;
}

function contentOf({ quotes, cases }: Pick<Learned, 'quotes' | 'cases'>): Content {
  const [quote] = quotes;
  const [record] = cases;
  const names = quote
    ? quote.items.map(({ name }) => name)
    : cases.map(({ request_context }) => request_context.replace(/\(수량.*$/, ''));
  return {
    party: compactName(quote?.client ?? record?.vendor ?? ''),
    date: quote?.date ?? record?.date ?? '',
    names: new Set(names.map(compactName)),
  };
}

const sharesMost = (a: ReadonlySet<string>, b: ReadonlySet<string>) =>
  [...a].filter((name) => b.has(name)).length * 2 > Math.min(a.size, b.size);

/**
 * Every customer's file may be called 견적서.xlsx, so a version has the same party, day and goods as well. A document
 * that names no day has that on which it was learned.
 */
export function forgetEarlierVersions(db: LearnedDb, learned: Learned): void {
  const content = contentOf(learned);
  for (const [hash, entry] of [...db.history]) {
    if (
      fileOf(hash) === fileOf(learned.hash) ||
      entry['name'] !== learned.fileName ||
      entry.status === REPLACED
    )
      continue;
    const isOfSource = ({ source_hash }: { source_hash?: string }) => source_hash === hash;
    const earlier = contentOf({ quotes: db.quotes.filter(isOfSource), cases: db.cases.filter(isOfSource) });
    const learnedOn = formatDateYMD(String(entry['parsedAt'] ?? entry['learnedAt']));
    const isSameDay = [content.date, learnedOn].includes(earlier.date);
    if (isSameDay && earlier.party === content.party && sharesMost(earlier.names, content.names))
      replaceIn(db, hash, { history: [[hash, { ...entry, status: REPLACED }]] });
  }
}
