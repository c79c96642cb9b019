/** Lines of learned price tables that no item was made of: the user says whether they are prices. */
import { observable } from '../../core/observable';
import { learnedDb, persistLearnedDb, rebuildMergedGlobalsAndRefreshUI, replaceIn } from '../database/store';
import type { LearnedQuoteItem } from '../database/types';
import { casesOf } from '../readers/extraction';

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

function learn({ hash, client, date, isCost, item }: LineLeftOut): void {
  const db = learnedDb();
  const ofFile = ({ source_hash }: { source_hash?: string }) => source_hash === hash;
  const cases = isCost ? casesOf({ client, date }, [item], hash) : [];
  const quotes = db.quotes.filter(ofFile).map((quote) =>
    isCost
      ? quote
      : {
          ...quote,
          items: [...quote.items, item],
          total_supply_amount: quote.total_supply_amount + item.amount,
        },
  );
  replaceIn(db, hash, { quotes, cases: [...db.cases.filter(ofFile), ...cases] });
}

export async function learnLines(lines: readonly LineLeftOut[]): Promise<void> {
  for (const line of lines) learn(line);
  linesLeftOut.set(linesLeftOut.get().filter((line) => !lines.includes(line)));
  rebuildMergedGlobalsAndRefreshUI();
  await persistLearnedDb();
}
