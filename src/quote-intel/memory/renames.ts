/** A client's past quotes are found by his name: they follow when he gets another one. */
import { onPartyRenamed } from '../../books/party/rename';
import { compactName } from '../../core/values/text';
import {
  isReadyToLearn,
  learnedDb,
  persistLearnedDb,
  rebuildMergedGlobalsAndRefreshUI,
} from '../database/store';
import type { LearnedQuote } from '../database/types';
import { cleanHistClientName } from './quotes';

async function renameClient(former: string, name: string): Promise<void> {
  if (!(await isReadyToLearn(true))) return;
  const db = learnedDb();
  // Compares the cleaned name, so a quote whose client field holds only a placeholder is still
  // matched by the name taken from its file.
  const isTheirs = ({ client, file_name }: LearnedQuote) =>
    compactName(cleanHistClientName(client, file_name)) === compactName(former);
  // Without a match nothing is rebuilt or written.
  if (!db.quotes.some(isTheirs)) return;
  // A renamed quote becomes a new object; the others are carried over as they are.
  db.quotes = db.quotes.map((quote) => (isTheirs(quote) ? { ...quote, client: name } : quote));
  db.unsaved = undefined;
  // Runs before the write is awaited, so what is shown doesn't wait for it.
  rebuildMergedGlobalsAndRefreshUI();
  await persistLearnedDb(db);
}

export const followRenamedClients = () => onPartyRenamed((former, name) => void renameClient(former, name));
