import { expect, test } from 'vitest';
import { anEvent, TODAY } from '../../../test/fixtures';
import { aDocument, booksOf, PARTY } from '../../../test/ledger';
import { contractOf } from './stage-question';

test.each([
  ['사무실 인테리어 중도금', 11_000_000, 'contract'],
  ['2차 기성 청구', 11_000_000, 'contract'],
  // More than is open, other work, and a word that only begins like a stage.
  ['잔금', 44_000_000, undefined],
  ['추가 붙박이장', 1_000_000, undefined],
  ['기성품 문짝', 1_000_000, undefined],
])('%s of %d won belongs to %s', (text, amount, id) => {
  booksOf(anEvent({ id: 'contract', client_name: PARTY, title: '인테리어', amount: 33_000_000 }));
  expect(contractOf({ party: PARTY, text, amount })?.id).toBe(id);
});

test('who bills each stage by itself is asked nothing', () => {
  booksOf(aDocument('sales', 11_000_000, { memo: '1차 기성', date: TODAY }));
  expect(contractOf({ party: PARTY, text: '2차 기성', amount: 11_000_000 })).toBeUndefined();
});
