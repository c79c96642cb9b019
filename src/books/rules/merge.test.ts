import { expect, test } from 'vitest';
import { aDocument, applyRows, booksOf, PARTY } from '../../../test/ledger';
import { combineVersions } from '../../core/sync/combine';
import { bookDocument } from './booking';
import { computePartySignedBalance } from './ledgers';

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
