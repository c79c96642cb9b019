/** Random bills of one party and their payments, against a law of a few lines: which bill is open afterwards. */
import { expect, test } from 'vitest';
import { TODAY } from '../../../../test/fixtures';
import { aDocument, applyRows, booksOf } from '../../../../test/ledger';
import { randomOf, walksOf } from '../../../../test/random';
import { addDays } from '../../../core/values/dates';
import { findLedgerRow } from '../ledger/ledgers';
import { bookDocument } from './booking';

test.each(walksOf('PAID', 30))(
  'life %i: a payment pays the bill that it names, of two the one of its sum, else the oldest that is there',
  (seed) => {
    const random = randomOf(seed * 7919 + 3);
    const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
    const [isSales, log] = [random(2) === 0, [] as string[]];
    const bills = ['현수막', '명함', '', '현수막', '배너'].map((name, at) => ({
      name,
      id: `bill ${at}`,
      // The last one is still to come.
      date: addDays(TODAY, at * 3 - 10),
      open: 10_000 * (1 + random(9)),
    }));
    booksOf(
      ...bills.map(({ id, name: memo, date, open }) =>
        aDocument(isSales ? 'sales' : 'purchase', open, { id, memo, date }),
      ),
    );
    for (let turn = 0; turn < 4; turn++) {
      const due = bills.filter(({ open }) => open);
      if (!due[0]) break;
      const named = pick([undefined, ...due.filter(({ name, date }) => name && date <= TODAY)]);
      // Often just what one of them has open.
      const paid = Math.min(pick([pick(due).open, 5000]), ...(named ? [named.open] : []));
      const memo = named ? pick([named.name, `${named.name} 대금 입금`]) : '';
      const ledgerBook = pick(['', '', '할인', '대손', '상계']);
      log.push(`${paid} ${memo} ${ledgerBook}`);
      const meant = bills.filter(({ name, date }) => date <= TODAY && (!named || name === named.name));
      // What is let off is no whole bill; what is given up or set off is one also without its name.
      const isWhole = ledgerBook ? ledgerBook !== '할인' : named;
      const whole = isWhole ? meant.filter(({ open }) => open === paid).slice(0, 1) : [];
      let left = paid;
      for (const bill of [...whole, ...(named ? meant : []), ...bills]) {
        const part = Math.min(left, bill.open);
        bill.open -= part;
        left -= part;
      }
      applyRows(bookDocument(aDocument(isSales ? 'collection' : 'payment', paid, { memo, ledgerBook })).rows);
      const open = bills.map(({ id }) => findLedgerRow(id)!.unpaidAmount);
      expect(open, log.join('\n')).toEqual(bills.map((bill) => bill.open));
    }
  },
);

test('of two months that are open at one price, a payment pays the one that it names', () => {
  const months = ['10월분 관리비', '11월분 관리비'];
  booksOf(
    ...months.map((memo, at) =>
      aDocument('sales', 220_000, { id: memo, memo, date: addDays(TODAY, at - 9) }),
    ),
  );
  applyRows(bookDocument(aDocument('collection', 220_000, { memo: months[1]! })).rows);
  expect(months.map((id) => findLedgerRow(id)!.unpaidAmount)).toEqual([220_000, 0]);
});
