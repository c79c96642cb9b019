/*
 * Checks how the document list adds up, filters, and keeps its ticks and its client when rows
 * change. Events and clients are put straight into the shared state. Where listeners or lookups
 * must notice them, announceAllRows is called before the step under test.
 */
import { expect, onTestFinished, test } from 'vitest';
import { aClient, anEvent } from '../../../test/fixtures';
import { aDocument, anOpeningBalance } from '../../../test/ledger';
import { announceAllRows } from '../../core/data/derived';
import { state } from '../../core/state';
import { addDays, today } from '../../core/values/dates';
import {
  addUp,
  allDocuments,
  filterDocuments,
  listSelection,
  listView,
  untickMovedDocuments,
} from './documents';

test('what is planned for tomorrow is listed, and owed by nobody yet', () => {
  // The day is counted from today, so the outcome doesn't depend on when the test runs.
  const job = (client_name: string, day: number, amount: number) =>
    anEvent({ client_name, amount, start_date: addDays(today(), day), payment_status: 'unpaid' });
  state.events = [job('하늘카페', 1, 3_300_000), job('바다횟집', 0, 110_000)];
  const documents = allDocuments();
  expect(addUp(documents)).toMatchObject({ unpaid: 110_000, unpaidCount: 1, planned: 3_300_000 });
  const unpaid = filterDocuments(documents, { tab: 'unpaid', period: 'all', client: '', query: '' });
  expect(unpaid.map(({ event }) => event.client_name)).toEqual(['바다횟집']);
});

test('a debt from earlier books is owed, and neither it nor work that was called off asks for a tax invoice', () => {
  const items = [{ name: '인테리어', spec: '1식', qty: 1, unitPrice: 15_000_000, note: '' }];
  const calledOff = anEvent({ amount: 0, quote_data: { items, files: [], memo: '' } });
  state.events = [anOpeningBalance('sales', 4_400_000), aDocument('sales', 110_000), calledOff];
  // 4,400,000 + 110,000 = 4,510,000 is owed. One of three rows wants an invoice: the opening
  // balance is excluded, and the cancelled job has no revenue despite its item of 15,000,000.
  expect(addUp(allDocuments())).toMatchObject({ unpaid: 4_510_000, untaxedCount: 1 });
});

test("in one client's list, a ticked job that a colleague has given to another loses its tick", () => {
  // The filter is shared by the whole module. The rename test below sets its client only where
  // none is set, so this one must be cleared even after a failure.
  onTestFinished(() => listView.patch({ client: '' }));
  state.events = ['kept', 'moved', 'ticked before'].map((id) =>
    anEvent({ id, client_name: id === 'kept' ? '하늘카페' : '바다횟집' }),
  );
  announceAllRows();
  listView.patch({ client: '하늘카페' });
  listSelection.set(new Set(['kept', 'moved', 'ticked before']));
  // 'ticked before' also belongs to another client, but only the ids passed in are checked, so its
  // tick stays.
  untickMovedDocuments(['moved', 'kept']);
  expect([...listSelection.get()]).toEqual(['kept', 'ticked before']);
});

test('the list stays with its client when a colleague renames it', () => {
  const client = aClient({ client_name: '금강건설' });
  for (const client_name of ['금강건설', '금강종합건설']) {
    state.clients = [{ ...client, client_name }];
    announceAllRows();
    // True in the first round only; in the second, the new name has to arrive through the rename
    // itself.
    if (!listView.get().client) listView.patch({ client: client_name });
  }
  expect(listView.get().client).toBe('금강종합건설');
});
