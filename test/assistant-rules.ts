/** Books with customers and a supplier, and what the assistant's rules make of a sentence there. */
import { readWithoutModel } from '../src/ai-secretary/language/last-resort';
import { readSentence } from '../src/ai-secretary/language/reading';
import { parseLocalKoreanCommand } from '../src/ai-secretary/language/rules';
import { announceAllRows } from '../src/core/data/derived';
import { state } from '../src/core/state';
import { entriesOf } from './entry-cards';
import { aClient, USERS } from './fixtures';
import { aDocument, booksOf } from './ledger';

/** A Wednesday. */
export const today = '2025-03-05';
export const parties = [
  '법무법인 정도',
  '내일디자인',
  '대한아크릴',
  '한빛상사',
  '한솔문구',
  '청담시공',
  '하늘카페',
];

export function openBooks(): void {
  Object.assign(state, {
    currentUser: USERS.admin,
    clients: parties.map((client_name) => aClient({ client_name })),
  });
  booksOf(
    aDocument('sales', 3_000_000),
    aDocument('sales', 3_000_000, { party: '한빛상사' }),
    aDocument('purchase', 3_000_000, { party: '대한아크릴' }),
  );
  announceAllRows();
}

export interface Read {
  action: string;
  params: Record<string, string> & { ledgerEntry?: Record<string, unknown> };
}
export const read = (text: string, more = {}) =>
  parseLocalKoreanCommand(text, { today, parties, ...more }) as Read | undefined;

/** What the card can book, without a model's help. Where it is certain, that is one entry. */
export const cardsOf = (text: string, more = {}) => {
  const around = { today, parties, ...more };
  return entriesOf(parseLocalKoreanCommand(text, around) ?? readWithoutModel(readSentence(text, around)));
};
