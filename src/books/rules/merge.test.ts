import { expect, test } from 'vitest';
import { aDocument, applyRows, booksOf, PARTY } from '../../../test/ledger';
import { combineVersions } from '../../core/sync/combine';
import { bookDocument, deleteWithSettlement, revertWithSettlement } from './booking';
import { computePartySignedBalance, findLedgerRow } from './ledgers';

test.each([
  ['sales', 'collection', true],
  ['sales', 'collection', false],
  ['purchase', 'payment', true],
  ['purchase', 'payment', false],
] as const)(
  '%s repriced on one device and settled by a %s on another (edit later: %s)',
  (kind, voucher, isEditLater) => {
    const deposit = { payStatus: 'partial', paid: 10_000 } as const;
    const [base] = booksOf(aDocument(kind, 110_000, deposit));
    const [edited] = bookDocument(aDocument(kind, 220_000, deposit, base)).rows;
    const [payment, paid] = bookDocument(aDocument(voucher, 100_000)).rows;
    applyRows([payment!, combineVersions('cal_events', { ...edited!, _base: base }, paid!, isEditLater)]);
    expect(computePartySignedBalance(PARTY, kind === 'sales')).toBe(220_000 - 10_000 - 100_000);
  },
);

test('an advance that one device puts back as it was, while another one spends it, keeps its money', () => {
  const [, original] = booksOf(
    aDocument('sales', 50_000),
    aDocument('prepaid_in', 100_000, { id: 'advance' }),
  );
  // It has paid once before, and that sale is gone.
  applyRows(bookDocument(aDocument('sales', 30_000, { id: 'gone' })).rows);
  applyRows(deleteWithSettlement(['gone']));
  const base = findLedgerRow('advance')!.rawEvent;
  const [reverted] = revertWithSettlement(original!);
  const rows = bookDocument(aDocument('sales', 40_000)).rows;
  const theirs = rows.find(({ id }) => id === 'advance')!;
  applyRows([
    ...rows.filter((row) => row !== theirs),
    combineVersions('cal_events', { ...reverted!, _base: base }, theirs, true),
  ]);
  expect(computePartySignedBalance(PARTY, true)).toBe(50_000 + 40_000 - 100_000);
});
