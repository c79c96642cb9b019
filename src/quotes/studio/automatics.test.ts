/*
 * Loads one quote twice and compares the grand totals that the studio ends up with. The listeners
 * are bound once, then each job is put into the state and announced before it is loaded, since
 * loading looks its row up. Only the quote number differs between the two.
 */
import { expect, test, vi } from 'vitest';
import { aClient, anEvent } from '../../../test/fixtures';
import { announceAllRows } from '../../core/data/derived';
import { state } from '../../core/state';
import type { QuoteData } from '../../core/types';
import { bindStudioAutomatics } from './automatics';
import { readStudio } from './draft';
import { formOf, showInStudio } from './form-of';

test('a quote that has gone out opens at its price; one that hasn’t gets the VAT of its client', () => {
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} });
  bindStudioAutomatics();
  const quote: QuoteData = {
    items: [{ name: '간판', unitPrice: 1000 }],
    files: [],
    memo: '',
    vatMode: 'inclusive',
  };
  state.clients = [aClient({ client_name: '하늘카페', memo: '[세금: vat_exclusive] [거래구분: sales]' })];
  const totals = [{ ...quote, quoteNo: 'QT-2026-0001' }, quote].map((quote_data, id) => {
    const job = anEvent({ id: `job-${id}`, client_name: '하늘카페', quote_data });
    state.events = [job];
    announceAllRows();
    showInStudio({ ...formOf(job), eventId: job.id });
    return readStudio().priced.grandTotal;
  });
  // The numbered quote stays inclusive, so 1000 is its whole price. The other turns exclusive by
  // its client's memo: 1000 + 100 VAT = 1100.
  expect(totals).toEqual([1000, 1100]);
});
