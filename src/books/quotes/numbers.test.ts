/*
 * Checks how a first save numbers a quote while the connection has failed, and that such a number
 * leaves the ordinary sequence where it was.
 */
import { expect, onTestFinished, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { state } from '../../core/state';
import { showConnection } from '../../core/sync/transfer/status';
import { nextQuoteNumber, numberToSave } from './numbers';

test('a quote that is saved offline takes no number that another device may give meanwhile', () => {
  // The connection status outlives the test, so it is put back even when an expectation throws.
  onTestFinished(() => showConnection('waiting'));
  const next = nextQuoteNumber();
  showConnection('failed');
  const offline = numberToSave(undefined);
  expect(offline.quoteNo).toMatch(/-[1-9]\d{3}$/);
  // Prefix and year agree; just the last four digits are drawn at random.
  expect(offline.quoteNo.slice(0, -4)).toBe(next.slice(0, -4));
  // The sequence goes on as if it weren't there.
  const items = { items: [], files: [], memo: '', isSavedQuoteVault: true };
  // Spreading the offline result brings in hasJobsNumber, which keeps this event out of the count.
  state.events = [anEvent({ quote_data: { ...items, ...offline }, payment_status: 'quote_draft' })];
  showConnection('online');
  expect(numberToSave(undefined)).toEqual({ quoteNo: next });
});
