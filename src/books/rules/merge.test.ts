/*
 * Merges two versions of one event that were changed apart from each other, and checks what
 * survives in the merged row. A test builds a common base, derives one version per device, and
 * hands `combineVersions` its own version with the base under `_base`, then the other version,
 * then whether the own one is later. Where the outcome must not depend on who saved last, both
 * values of that flag are run. Tests about balances put their rows into the books with `booksOf`
 * or `applyRows` first, because `computePartySignedBalance` and `findLedgerRow` read from there.
 * Others look at the merged event alone, or ask `overwrittenIn` and `mayBePaidTwice` what a person
 * should be told.
 */
import { expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { aBill } from '../../../test/giro';
import { aDocument, applyRows, booksOf, PARTY } from '../../../test/ledger';
import { getEventQuoteData } from '../../core/data/quote-data';
import { recordInvoicedSum, recordPaymentDays } from '../../core/data/rows';
import { combineVersions } from '../../core/sync/merge/combine';
import type { CalendarEvent } from '../../core/types';
import { getGiroBillDetails, giroPatch, paidPatch } from '../documents/giro-bill';
import { withJobMoney } from '../jobs';
import { getLedgerData, isOffer, withLedgerData } from './classify';
import { asCorrected, invoiceToCorrect, tellCorrection } from './issued-papers';
import { computePartySignedBalance, findLedgerRow } from './ledger/ledgers';
import {
  bookDocument,
  deleteWithSettlement,
  revertWithSettlement,
  saveWithSettlement,
} from './settlement/booking';
import { mayBePaidTwice, overwrittenIn } from './settlement/overwritten';
import { withReceived } from './settlement/payment';

test.each([
  ['sales', 'collection', true],
  ['sales', 'collection', false],
  ['purchase', 'payment', true],
  ['purchase', 'payment', false],
] as const)(
  '%s repriced on one device and settled by a %s on another (edit later: %s)',
  (kind, voucher, isEditLater) => {
    // The base and the new price carry the same deposit, so the merge has to count these 10,000
    // once, beside the voucher.
    const deposit = { payStatus: 'partial', paid: 10_000 } as const;
    const [base] = booksOf(aDocument(kind, 110_000, deposit));
    const [edited] = bookDocument(aDocument(kind, 220_000, deposit, base)).rows;
    // The new price has not been applied yet, so this voucher settles the sale or purchase at its
    // old price, as a device would that knows nothing of the edit.
    const [payment, paid] = bookDocument(aDocument(voucher, 100_000)).rows;
    applyRows([payment!, combineVersions('cal_events', { ...edited!, _base: base }, paid!, isEditLater)]);
    // This leaves 110,000. Had the old price of 110,000 come back with the settled version, the
    // deposit and the voucher would have brought the balance to 0.
    expect(computePartySignedBalance(PARTY, kind === 'sales')).toBe(220_000 - 10_000 - 100_000);
  },
);

test.each([true, false])(
  'a memo typed on one device outlives a new price from another (price later: %s)',
  (isLater) => {
    const [base] = booksOf(aDocument('sales', 110_000, { memo: '1회 기성' }));
    const [repriced] = bookDocument(aDocument('sales', 220_000, { memo: '1회 기성' }, base)).rows;
    // The other device's version is the base with a single field replaced, so whatever else
    // differs in the merge comes from the new price.
    const merge = (theirs: object) =>
      combineVersions('cal_events', { ...repriced!, _base: base }, { ...base!, ...theirs }, isLater);
    // A typed description wins over the one that goes with the new price, while the price itself
    // still gets through, whichever is later.
    expect(merge({ description: '4/15 중간검사' })).toMatchObject({
      description: '4/15 중간검사',
      amount: 220_000,
    });
    // Here the other device has left the description alone, so it has to show the new total
    // instead of staying as it was in the base.
    expect(merge({ location: '주정리' }).description).toMatch(/합계 220,000원/);
  },
);

test.each([true, false])(
  'a new price holds, though another device has fitted the rows to the former one (price later: %s)',
  (isLater) => {
    const [first] = booksOf(aDocument('sales', 110_000));
    // The total is stored twice, as the event's amount and in its ledger data. Both are raised, so
    // that the base consistently says 220,000.
    const [base] = saveWithSettlement(
      withLedgerData({ ...first!, amount: 220_000 }, { totalAmount: 220_000 }),
    );
    // One version goes back to 110,000, the other is written again with the base's own 220,000.
    // Only the first has changed the price, so 110,000 must hold even when the other is later.
    const [repriced, fitted] = [110_000, 220_000].map((total) => aDocument('sales', total, {}, base));
    expect(combineVersions('cal_events', { ...repriced!, _base: base! }, fitted!, isLater)).toMatchObject({
      amount: 110_000,
    });
  },
);

/** On either device, whichever has saved last. */
function correctionsTold(base: CalendarEvent, one: CalendarEvent, other: CalendarEvent) {
  // Four merges: either version may be the own one, and either may be the later one.
  const merged = [true, false].flatMap((isLater) => [
    combineVersions('cal_events', { ...one, _base: base }, other, isLater),
    combineVersions('cal_events', { ...other, _base: base }, one, isLater),
  ]);
  // Equal answers collapse in the set, so a caller that expects a single entry also demands that
  // all four merges agree. An entry of `undefined` means that nothing is to be corrected.
  return [...new Set(merged.map((event) => (invoiceToCorrect(event) ? tellCorrection(event) : undefined)))];
}

// The text names the invoiced party and sum, then what has changed: a new sum, a new client or the
// deletion. A new title doesn't touch the invoice and asks for nothing.
test.each([
  [{ amount: 850_000 }, '장미미용실 900,000원 → 850,000원'],
  [{ client_name: '하늘카페' }, '장미미용실 900,000원 → 하늘카페'],
  [{ is_deleted: true }, '장미미용실 900,000원 → 삭제'],
  [{ title: '보일러 교체' }, undefined],
])('an invoice that one device issues while another one enters %o is to be corrected: %s', (change, told) => {
  // No invoice exists yet in the base. Neither version alone calls for a correction; the need
  // arises only when the invoice of one meets the change of the other.
  const base = anEvent({ client_name: '장미미용실', amount: 900_000, payment_status: 'unpaid' });
  const invoiced = { ...base, tax_invoice_status: 'issued' };
  const changed = { ...base, ...change };
  expect(correctionsTold(base, invoiced, changed)).toEqual([told]);
});

test.each([
  [{ amount: 130_000 }, '장미미용실 120,000원 → 130,000원'],
  [{ is_deleted: true }, '장미미용실 120,000원 → 삭제'],
  [{ title: '보일러 교체' }, undefined],
])(
  'a correction that one device issues while another one enters %o leaves to be corrected: %s',
  (change, told) => {
    const invoiced = anEvent({ client_name: '장미미용실', amount: 110_000, tax_invoice_status: 'issued' });
    // Invoiced at 110,000 and then raised to 120,000, with the invoiced row passed along as the
    // one before. The base therefore already waits for a correction.
    const base = recordInvoicedSum({ ...invoiced, amount: 120_000 }, invoiced)!;
    const corrected = asCorrected(base);
    const changed = recordInvoicedSum({ ...base, ...change }, base)!;
    // The difference is told from 120,000, which the correction has just covered, and no longer
    // from 110,000. If only the title has changed, the correction has settled the matter.
    expect(correctionsTold(base, corrected, changed)).toEqual([told]);
  },
);

test('an advance that one device puts back as it was, while another one spends it, keeps its money', () => {
  const [, original] = booksOf(
    aDocument('sales', 50_000),
    aDocument('prepaid_in', 100_000, { id: 'advance' }),
  );
  // It has paid once before, and that sale is gone.
  applyRows(bookDocument(aDocument('sales', 30_000, { id: 'gone' })).rows);
  // Deleting the sale gives the advance its money back, but the advance has been rewritten twice
  // by now. The base is therefore read afresh below instead of reusing `original`.
  applyRows(deleteWithSettlement(['gone']));
  const base = findLedgerRow('advance')!.rawEvent;
  const [reverted] = revertWithSettlement(original!);
  // These rows are not applied yet. The sale's share of the advance is found in `theirs`, which
  // must go through the merge before it reaches the books.
  const rows = bookDocument(aDocument('sales', 40_000)).rows;
  const theirs = rows.find(({ id }) => id === 'advance')!;
  applyRows([
    ...rows.filter((row) => row !== theirs),
    combineVersions('cal_events', { ...reverted!, _base: base }, theirs, true),
  ]);
  // This is -10,000, a credit: two sales of 50,000 and 40,000 against the whole advance. The
  // deleted sale of 30,000 has no part in it.
  expect(computePartySignedBalance(PARTY, true)).toBe(50_000 + 40_000 - 100_000);
});

// Both start from a lone 간판 at 100. Two separate additions make three rows and 300. A lowered
// price joins the added row as 70 + 100. In the last case 전면간판 replaces 간판 on one side only, and
// the merge keeps two rows at 200 rather than three at 300.
test.each([
  [
    'both have added a row, and the price follows the rows',
    ['간판', '철거'],
    ['간판', '고소차'],
    300,
    '간판 고소차 철거',
  ],
  ['one has added a row, the other has lowered a price', ['간판', '철거'], ['간판:70'], 170, '간판:70 철거'],
  ['what one has rewritten is not billed twice', ['간판', '철거'], ['전면간판'], 200, '간판 철거'],
])('a quote that two devices change: %s', (_, own, theirs, amount, names) => {
  // A row is written as name and price, so '간판:70' costs 70, while a plain '철거' costs 100.
  const priceOf = (row: string) => Number(row.split(':')[1] ?? 100);
  const sumOf = (rows: readonly string[]) => rows.reduce((sum, row) => sum + priceOf(row), 0);
  const job = (...rows: string[]) =>
    anEvent({
      id: 'job',
      amount: sumOf(rows),
      quote_data: {
        items: rows.map((row) => ({ name: row.split(':')[0]!, qty: 1, unitPrice: priceOf(row) })),
        files: [],
        memo: '',
        vatMode: 'inclusive',
      },
    });
  // As it is offered, and with the figures of the books once it is billed.
  const billed = (...rows: string[]) =>
    withJobMoney(job(...rows), { total: sumOf(rows), vatMode: 'inclusive', status: 'unpaid' });
  for (const version of [job, billed]) {
    const mine = { ...version(...own), _base: version('간판') };
    const merged = combineVersions('cal_events', mine, version(...theirs), false);
    expect(merged.amount).toBe(amount);
    // A job without a total in its ledger data passes by the fallback. With one, that total must
    // agree with the event's amount, or the books would bill another sum than the quote shows.
    expect(getLedgerData(merged).totalAmount ?? amount).toBe(amount);
    expect(
      getEventQuoteData(merged)
        .items.map(({ name, unitPrice }) => (unitPrice === 100 ? name : `${name}:${unitPrice}`))
        .join(' '),
    ).toBe(names);
  }
});

test.each([true, false])(
  'a saved quote loses neither of two new offers, nor its job (own one later: %s)',
  (isOwnLater) => {
    const quote = (version: number, totalAmount: number, fields = {}) =>
      anEvent({
        id: 'quote',
        title: `간판 ${totalAmount}`,
        payment_status: 'quote_draft',
        quote_data: {
          ...{
            items: [{ name: '간판', unitPrice: totalAmount }],
            files: [],
            memo: '',
            isSavedQuoteVault: true,
          },
          ...{ version, totalAmount, versionHistory: [], quoteStage: '상담중', linkedEventId: '', ...fields },
        },
      });
    const base = quote(1, 100);
    // Still version 1 with the same sum: only the stage and the linked job have moved on. The own
    // version 2 has left both as in the base, so they must come through beside the new offer, and
    // the history stays empty.
    const promoted = quote(1, 100, { quoteStage: '계약확정', linkedEventId: 'job' });
    const merged = combineVersions('cal_events', { ...quote(2, 200), _base: base }, promoted, isOwnLater);
    expect(merged).toMatchObject({
      title: '간판 200',
      quote_data: {
        version: 2,
        totalAmount: 200,
        versionHistory: [],
        quoteStage: '계약확정',
        linkedEventId: 'job',
      },
    });
    // The later offer is kept as the current one, and the earlier one must turn up in the history.
    const [kept, earlier] = isOwnLater ? [200, 300] : [300, 200];
    // An offline device has tried to send its version, and nobody knows whether that arrived.
    for (const sent of [{}, { _sent: [quote(2, 200)] }]) {
      const own = { ...quote(2, 200), _base: base, ...sent };
      // Both devices have numbered their offer 2. The merge therefore becomes version 3 and files
      // the beaten offer as version 2, whether or not a sent copy is noted.
      expect(combineVersions('cal_events', own, quote(2, 300), isOwnLater)).toMatchObject({
        title: `간판 ${kept}`,
        quote_data: { version: 3, totalAmount: kept, versionHistory: [{ version: 2, totalAmount: earlier }] },
      });
    }
    // The other device has already built version 3 on the sent offer, which stands in its history.
    // Merging must recognise it there, and neither raise the number nor file it a second time.
    const own = { ...quote(2, 200), _base: base, _sent: [quote(2, 200)] };
    const history = [{ version: 2, totalAmount: 200, items: [{ name: '간판', unitPrice: 200 }] }];
    const built = quote(3, 300, { versionHistory: history });
    expect(getEventQuoteData(combineVersions('cal_events', own, built, false))).toMatchObject({
      version: 3,
      versionHistory: history,
    });
  },
);

test.each([true, false])(
  'a bill that one device pays and another corrects is paid (paid later: %s)',
  (isLater) => {
    const base = aBill({ totalAmount: 14_000 });
    const paid = { ...base, ...paidPatch(base, true), _base: base };
    // The correction starts from the unpaid base, so it still says unpaid. That mustn't undo the
    // payment, just as the payment's old total of 14,000 mustn't undo the 15,000.
    const corrected = { ...base, ...giroPatch(base, { totalAmount: 15_000, vehicleNo: '12가3456' }) };
    const merged = combineVersions('cal_events', paid, corrected, isLater);
    expect(getGiroBillDetails(merged)).toMatchObject({
      isPaid: true,
      totalAmount: 15_000,
      vehicleNo: '12가3456',
    });
  },
);

test.each([true, false])(
  'receipts that two devices add to one job are both in its cost (own later: %s)',
  (isLater) => {
    const job = (...totals: number[]) => {
      // The receipts differ in nothing but their total, so that is all by which the merge can tell
      // the shared one from the new ones.
      const costReceipts = totals.map((total) => ({ party: '자재상', date: '2026-03-10', total }));
      const quote_data = { items: [], files: [], memo: '', costReceipts };
      return anEvent({
        amount: 500,
        id: 'job',
        expense_amount: totals.reduce((sum, total) => sum + total, 0),
        quote_data,
      });
    };
    const merged = combineVersions('cal_events', { ...job(10, 50), _base: job(10) }, job(10, 70), isLater);
    // 10 + 50 + 70: the shared receipt counts once. Taking either device's sum whole would give 60
    // or 80.
    expect(merged.expense_amount).toBe(130);
    expect(getLedgerData(merged).costReceipts).toHaveLength(3);
  },
);

test('of a sum that both devices have entered, the one that is lost is named', () => {
  const before = anEvent({ id: 'job', amount: 500, start_date: '2026-03-10', end_date: '2026-03-10' });
  const [mine] = saveWithSettlement({ ...before, paid_amount: 500, start_date: '2026-03-11' });
  const [theirs] = saveWithSettlement({ ...before, paid_amount: 200, amount: 600 });
  const merged = combineVersions('cal_events', { ...mine!, _base: before }, theirs!, false);
  // Only the received sum was entered on both sides, 500 against 200. The day was moved by one
  // device and the price by the other, so neither is a loss to be named.
  expect(overwrittenIn(mine!, theirs!, before, merged)).toEqual([
    { label: '받은 금액', kept: '200원', lost: '500원', isMoney: true },
  ]);
});

// The columns are the sums known before, those on either device, and the total expected. Equal new
// sums count as one payment: 100 + 300, not 100 + 300 + 300. If both together exceed the price of
// 1000, as 100 + 900 + 200 would, the later version's 300 holds.
test.each([
  ['different payments, which all count', [100], [100, 300], [100, 200], 600],
  ['the same payment', [100], [100, 300], [100, 300], 400],
  ['two of which they share one', [], [300, 200], [300], 500],
  ['the first payments', [], [300], [200], 500],
  ['more than it costs: the later one holds', [100], [100, 900], [100, 200], 300],
  ['a payment, which one corrects and the other adds to', [100], [50], [100, 200], 300],
] as const)('of one job both devices note %s', (_, known, mine, theirs, received) => {
  const noted = (sums: readonly number[]) => {
    let job = anEvent({ id: 'job', amount: 1000 });
    for (const sum of sums) {
      // The paid amount is a running total, so [100, 300] is entered as 100 and then 400.
      // Recording after every step, against the job just before it, lets the single payments be
      // told apart.
      job = recordPaymentDays(withReceived(job, true, Number(job.paid_amount ?? 0) + sum), job)!;
    }
    return job;
  };
  const [before, own, other] = [known, mine, theirs].map(noted);
  // The total must be the same whether or not the own version is noted as sent before.
  for (const sent of [[], [own!]]) {
    const merged = combineVersions('cal_events', { ...own!, _base: before!, _sent: sent }, other!, false);
    expect(merged.paid_amount).toBe(received);
  }
});

test('whatever both have typed differently is named, and a day that goes with the other’s hours', () => {
  const before = anEvent({ id: 'job', title: '간판', all_day: false });
  // One device moves the day, the other changes only the end time. Day and hours are still treated
  // as one entry, as the moved day with the other's hours would be a time that nobody chose.
  const mine = { ...before, title: '간판 2면', start_date: '2026-03-12', end_date: '2026-03-12' };
  const theirs = anEvent({ ...before, title: 'LED 간판', end_time: '18:00' });
  const merged = combineVersions('cal_events', { ...mine, _base: before }, theirs, false);
  expect(overwrittenIn(mine, theirs, before, merged)).toMatchObject([
    { label: '제목', kept: 'LED 간판', lost: '간판 2면' },
    { label: '날짜', kept: '2026-03-10 09:00 ~ 18:00', lost: '2026-03-12 09:00 ~ 10:00' },
  ]);
});

test('what both write into one quote and its notes is kept, and what only one of them can have written is named', () => {
  const job = (description: string, ...cells: [spec: string, note: string, qty: number][]) => {
    // Names go by position, so a job takes at most two cells: the first is 간판, the second 크레인.
    const items = cells.map(([spec, note, qty], at) => ({
      name: ['간판', '크레인'][at]!,
      ...{ spec, note, qty, unitPrice: 100 },
    }));
    const event = anEvent({ id: 'job', description, quote_data: { items, files: [], memo: '' } });
    const total = items.reduce((sum, { qty }) => sum + qty * 100, 0);
    return withJobMoney(event, { total, vatMode: 'inclusive', status: 'unpaid' });
  };
  const before = job('후문', ['1면', '', 1], ['반일', '', 1]);
  const mine = job('정문', ['1면', '급함', 1], ['1일', '', 1]);
  const theirs = job('옥상', ['1면', '느긋', 3], ['반일', '', 1]);
  const merged = combineVersions('cal_events', { ...mine, _base: before }, theirs, false);
  // Fields of a row merge one by one. The spec 1일 comes from one device and the quantity 3 from
  // the other; the note was changed on both, so the later 느긋 stays. The total follows the merged
  // rows: 3 × 100 + 1 × 100.
  expect(getLedgerData(merged)).toMatchObject({
    totalAmount: 400,
    items: [
      { spec: '1면', note: '느긋', qty: 3 },
      { spec: '1일', note: '', qty: 1 },
    ],
  });
  // Only 급함 is listed as lost among the items. The 1일 was kept, and 반일 was the base's value, which
  // nobody had entered anew.
  expect(overwrittenIn(mine, theirs, before, merged)).toEqual([
    { label: '메모', kept: '옥상', lost: '정문', isMoney: false },
    { label: '품목', kept: '간판 ×3 / 느긋 / 1일', lost: '급함', isMoney: true },
  ]);
});

test('money that both devices have booked for one sale may be the same, unless the sale has room for both', () => {
  const before = anEvent({ id: 'job', amount: 500 });
  const paid = (paid_amount: number) => saveWithSettlement({ ...before, paid_amount })[0]!;
  const isSuspicious = (mine: number, theirs: number) => mayBePaidTwice(paid(mine), paid(theirs), before);
  // 500 twice exceeds the price of 500 and may be one payment. With 500 and 0 only one device has
  // booked any money, and 200 + 300 fills the price exactly, so both have room.
  expect([isSuspicious(500, 500), isSuspicious(500, 0), isSuspicious(200, 300)]).toEqual([
    true,
    false,
    false,
  ]);
});

test('the same quote put on the calendar on two devices is owed as soon as one of them has agreed on it', () => {
  const rows = { items: [{ name: '간판', qty: 1, unitPrice: 100_000 }], files: [], memo: '' };
  const as = (status: string) =>
    withJobMoney(anEvent({ id: 'job', client_name: PARTY, quote_data: rows }), { total: 100_000, status });
  // There is no `_base` here: both devices created the job themselves, so no common earlier
  // version can show which status is the newer one.
  const merged = (own: string, other: string, isOwnLater: boolean) => {
    const [job] = booksOf(combineVersions('cal_events', as(own), as(other), isOwnLater));
    return [job!.payment_status, findLedgerRow('job')?.unpaidAmount];
  };
  for (const isOwnLater of [true, false])
    for (const [status, unpaid] of [
      ['unpaid', 100_000],
      ['paid', 0],
    ] as const) {
      // An agreed status beats the offer from either side, even when the offer is later. Otherwise
      // a sale that was agreed on would drop out of what the party owes.
      expect(merged('offer', status, isOwnLater)).toEqual([status, unpaid]);
      expect(merged(status, 'offer', isOwnLater)).toEqual([status, unpaid]);
    }
  // An offer whose costs change elsewhere stays one.
  const [offer, base] = [as('offer'), as('offer')];
  // No status is given with the new price or with the new cost, so the merge must bring 120,000
  // and 30,000 together without turning the offer into a debt.
  const repriced = { ...withJobMoney(offer, { total: 120_000 }), _base: base };
  const job = combineVersions('cal_events', repriced, withJobMoney(base, { cost: 30_000 }), true);
  expect([job.amount, job.expense_amount, isOffer(job)]).toEqual([120_000, 30_000, true]);
});
