/** Lines of learned price tables that no item was made of: the user says whether they are prices. */
import { observable } from '../../core/observable';
import { learnedDb, persistLearnedDb, rebuildMergedGlobalsAndRefreshUI, replaceIn } from '../database/store';
import type { LearnedQuoteItem } from '../database/types';
import { sumOfAmounts } from '../readers/amounts';
import { casesOf, quoteOf } from '../readers/extraction';

/**
 * One line together with what is needed to store it later: the hash ties it to the records of its
 * document, and isCost decides whether it becomes a case or an item of a quote.
 */
export interface LineLeftOut {
  hash: string;
  fileName: string;
  client: string;
  date: string;
  /** The prices are what the firm pays. */
  isCost: boolean;
  item: LearnedQuoteItem;
}

export const linesLeftOut = observable<readonly LineLeftOut[]>([]);

/**
 * Hands replaceIn the document's full records, the earlier ones and the new one, because they take
 * the place of what is stored under the hash.
 */
function learn({ hash, fileName, client, date, isCost, item }: LineLeftOut): void {
  const db = learnedDb();
  const ofFile = ({ source_hash }: { source_hash?: string }) => source_hash === hash;
  const cases = isCost ? casesOf({ client, date }, [item], hash) : [];
  const stored = db.quotes.filter(ofFile);
  // A document may have no stored quote under its hash; the line then starts one without items.
  const [quote = quoteOf({ client, date }, [], { fileName, hash, type: 'excel' })] = stored;
  const items = [...quote.items, item];
  const quotes = isCost ? stored : [{ ...quote, items, total_supply_amount: sumOfAmounts(items) }];
  replaceIn(db, hash, { quotes, cases: [...db.cases.filter(ofFile), ...cases] });
}

export async function learnLines(lines: readonly LineLeftOut[]): Promise<void> {
  for (const line of lines) learn(line);
  // Lines are compared by identity, so callers must pass the very objects held in linesLeftOut; an
  // equal copy would be learned and still stay in the list.
  linesLeftOut.set(linesLeftOut.get().filter((line) => !lines.includes(line)));
  rebuildMergedGlobalsAndRefreshUI();
  await persistLearnedDb();
}
