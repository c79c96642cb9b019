/**
 * A word may take the place of another that says the same: each text of the tables of cases is read once more with its
 * synonyms from the vocabulary, as a title and by the assistant, and must give the same kind, sum and party.
 */

import { beforeAll, expect, test } from 'vitest';
import { aClient, USERS } from '../../test/fixtures';
import { aDocument, booksOf } from '../../test/ledger';
import { MOST_OTHERS, reworded } from '../../test/synonyms';
import { textsOfTables } from '../../test/table-texts';
import { readMoney } from '../books/titles/money';
import { announceAllRows } from '../core/data/derived';
import { state } from '../core/state';
import { readWithoutModel } from './language/last-resort';
import { parseLocalKoreanCommand } from './language/rules';
import { readTold } from './language/told-clauses';

const TABLES = [
  'src/books/titles/smart-title',
  'src/calendar/automatics/open-money',
  'src/books/titles/sale-of-title',
  'src/ai-secretary/language/rules',
  'src/ai-secretary/language/ledger/orders',
  'src/ai-secretary/language/ledger/told',
  'src/ai-secretary/dialogues',
  'src/ai-secretary/questions',
  'test/one-reading',
];

const PARTIES = [
  '하늘카페',
  '한빛상사',
  '한솔문구',
  '바다횟집',
  '다온분식',
  '내일디자인',
  '청담시공',
  '대한아크릴',
];
beforeAll(() => {
  state.currentUser = USERS.admin;
  state.clients = PARTIES.map((client_name) => aClient({ client_name }));
  booksOf(aDocument('purchase', 500_000, { party: '대한아크릴' }));
  announceAllRows();
});

/** What a title bills and to whom, or else what the user can choose. */
function ofTitle(title: string): [string, unknown] {
  const { price, options = [] } = readMoney(title);
  return price
    ? [price.vendorName, [price.rawSupplySum, price.receipt, price.vatHint]]
    : [options[0]?.party ?? '', options.map(({ kind, sum }) => [kind, sum])];
}

const isVendor = (party: string) => party === '대한아크릴';
const around = {
  ...{ today: '2025-03-05', parties: PARTIES, isVendor, isOwed: isVendor },
  hasOpenSale: (party: string) => party === '하늘카페',
};
/** What the assistant does, without a model. */
function ofSentence(text: string): [string, unknown] {
  const order = parseLocalKoreanCommand(text, around) ?? readWithoutModel(readTold(text, around));
  const {
    ledgerEntry,
    vendorName = '',
    amount,
    missing,
  } = (order?.params ?? {}) as {
    ledgerEntry?: { vendorName?: string; amount?: number; entryType?: string; paymentStatus?: string };
    vendorName?: string;
    amount?: number;
    missing?: string;
  };
  const { entryType, paymentStatus } = ledgerEntry ?? {};
  return [
    ledgerEntry?.vendorName ?? vendorName,
    [order?.action, missing, entryType, paymentStatus, ledgerEntry?.amount ?? amount],
  ];
}

/** One table at a time: together they take minutes on a busy machine. */
const CASES = TABLES.flatMap((table) => [
  ['title', table, ofTitle] as const,
  ['sentence to the assistant', table, ofSentence] as const,
]);

test.each(CASES)('a %s says the same with a synonym: %s', (_, table, read) => {
  const differing: string[] = [];
  for (const text of textsOfTables([table])) {
    const others = new Set(Array.from({ length: MOST_OTHERS }, (_, places) => reworded(text, places)));
    others.delete(text);
    if (!others.size) continue;
    const [party, answer] = read(text);
    for (const other of others) {
      const [otherParty, otherAnswer] = read(other);
      const isSame =
        JSON.stringify(answer) === JSON.stringify(otherAnswer) &&
        (party === otherParty ||
          Array.from({ length: MOST_OTHERS }, (_, places) => reworded(party, places)).includes(otherParty));
      if (!isSame)
        differing.push(`${text} → ${other}: ${JSON.stringify([party, answer, otherParty, otherAnswer])}`);
    }
  }
  expect(differing).toEqual([]);
});
