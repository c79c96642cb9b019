/*
 * Checks the sums the assistant reports about parties, days and payment methods against small
 * ledgers with known answers. Each test fills the books with booksOf and then asks the figures.
 * Two of them go on to store changes to a job through commitRows, because there the answer depends
 * on what was stored before, so their steps have to run in order. Where the result hangs on the
 * current day, the clock is faked and given back at the end.
 */
import { expect, test, vi } from 'vitest';
import { aClient, anEvent } from '../../../test/fixtures';
import { aDocument, anOpeningBalance, booksOf, PARTY } from '../../../test/ledger';
import { withJobMoney } from '../../books/jobs';
import { bookDocument, saveWithSettlement } from '../../books/rules/settlement/booking';
import { togglePayment } from '../../books/rules/settlement/payment-badge';
import { announceAllRows } from '../../core/data/derived';
import { commitRows, findRow } from '../../core/data/rows';
import { state } from '../../core/state';
import { getVendorUnpaidSummary, itemsOf, paidByMethod, receivedBetween, unpaidByParty } from './figures';

// Carried over is 100,000 + 330,000 - 30,000 = 400,000. With March's 220,000 and less the 170,000
// received (150,000 by voucher, 20,000 on the sale), 450,000 is open. The sale of the 28th lies
// after the faked today, so it is only planned.
test('what was carried over, sold and received comes to the balance', () => {
  vi.useFakeTimers({ now: new Date('2026-03-20T09:00:00') });
  booksOf(
    anOpeningBalance('sales', 100_000),
    aDocument('sales', 330_000, { date: '2026-02-10', paid: 30_000 }),
    aDocument('collection', 150_000, { date: '2026-03-02' }),
    aDocument('sales', 220_000, { date: '2026-03-05', paid: 20_000 }),
    aDocument('sales', 990_000, { date: '2026-03-28' }),
  );
  expect(getVendorUnpaidSummary(PARTY)).toMatchObject({
    carryUnpaid: 400_000,
    curTotal: 220_000,
    received: 170_000,
    balance: 450_000,
    planned: 990_000,
  });
  // The collection of 150,000 first covers the opening 100,000; the other 50,000 lowers February's
  // open 300,000 to 250,000.
  expect(unpaidByParty('2026-02-01', '2026-02-28')).toEqual([{ name: PARTY, sum: 250_000 }]);
  // Whoever begins to use the program in March brings the old debt along then.
  booksOf(anOpeningBalance('sales', 100_000, PARTY, '2026-03-10'));
  // An opening balance dated in the current month still counts as carried over, and not as this
  // month's turnover.
  expect(getVendorUnpaidSummary(PARTY)).toMatchObject({ carryUnpaid: 100_000, curTotal: 0, received: 0 });
  vi.useRealTimers();
});

// The 230,000 is the voucher of 150,000 and the job of 80,000. The purchase belongs to the other
// side's ledgers, and the 40,000 booked as 상계 brought no money in.
test('what came in on a day: vouchers, and jobs marked as paid then, each once', () => {
  booksOf(
    aDocument('sales', 330_000, { date: '2026-03-02' }),
    aDocument('collection', 150_000, { date: '2026-03-05' }),
    { ...aDocument('sales', 80_000, { date: '2026-03-03', paid: 80_000 }), paid_at: '2026-03-05' },
    aDocument('purchase', 50_000, { date: '2026-03-05', paid: 50_000 }),
    aDocument('collection', 40_000, { date: '2026-03-05', ledgerBook: '상계' }),
  );
  expect(receivedBetween('2026-03-05', '2026-03-05')).toEqual([{ name: PARTY, sum: 230_000 }]);
  // The job is dated the 3rd but was paid on the 5th, so nothing came in on its own day.
  expect(receivedBetween('2026-03-02', '2026-03-04')).toEqual([]);
});

test('what was paid in parts came in on the days of its parts, whatever is changed on the job later', async () => {
  booksOf();
  // Three in the afternoon in Korea is the same calendar day in UTC.
  const on = (day: string) => vi.setSystemTime(new Date(`${day}T15:00:00+09:00`));
  const cameIn = () =>
    ['2026-03-02', '2026-03-03', '2026-03-04', '2026-03-05'].map(
      (day) => receivedBetween(day, day)[0]?.sum ?? 0,
    );
  // Starts from the stored row if there is one, so each save builds on the payments the earlier
  // steps left behind.
  const save = (change: Parameters<typeof withJobMoney>[1], title = '현수막') => {
    const stored = findRow('cal_events', 's') ?? anEvent({ id: 's', client_name: PARTY });
    return commitRows({ cal_events: saveWithSettlement(withJobMoney({ ...stored, title }, change)) });
  };
  const press = () => commitRows({ cal_events: togglePayment('s') });
  // Only Date is faked; real timers keep running for the awaited commits.
  vi.useFakeTimers({ now: 0, toFake: ['Date'] });
  on('2026-03-02');
  await save({ total: 80_000, received: 30_000, status: 'partial' });
  on('2026-03-03');
  // A new title alone must not move the 30,000 to this day.
  await save({}, '현수막 2장');
  expect(cameIn()).toEqual([30_000, 0, 0, 0]);
  // Marking the job as paid adds just the missing 50,000 today; pressing again takes back that
  // part and leaves the first.
  await press();
  expect(cameIn()).toEqual([30_000, 50_000, 0, 0]);
  await press();
  expect(cameIn()).toEqual([30_000, 0, 0, 0]);
  await press();
  // One more is ordered after the payment, and paid when it is fetched.
  on('2026-03-04');
  await save({ total: 120_000, status: 'partial' });
  on('2026-03-05');
  // Of the 120,000 now received, 80,000 was already there, so the 5th gets 40,000.
  await save({ received: 120_000, status: 'paid' });
  expect(cameIn()).toEqual([30_000, 50_000, 0, 40_000]);
  // This time the job was paid by a save, and taking the mark off clears every part. The next
  // press brings them all back on their own days, not on today.
  await press();
  expect(cameIn()).toEqual([0, 0, 0, 0]);
  await press();
  expect(cameIn()).toEqual([30_000, 50_000, 0, 40_000]);
  vi.useRealTimers();
});

// The job was paid in full on the 3rd, then grew from 100,000 to 150,000. The voucher of the 5th
// settles the difference, and each sum has to stay on its day, counted once.
test('a transfer that pays the rest leaves what the job was paid with before on its day', async () => {
  const paid = { amount: 100_000, paid_amount: 100_000, payment_status: 'paid', paid_at: '2026-03-03' };
  booksOf(anEvent({ id: 's', client_name: PARTY, start_date: '2026-03-03', ...paid }));
  const job = findRow('cal_events', 's')!;
  await commitRows({
    cal_events: saveWithSettlement(withJobMoney(job, { total: 150_000, status: 'partial' })),
  });
  await commitRows({
    cal_events: bookDocument(aDocument('collection', 50_000, { date: '2026-03-05' })).rows,
  });
  expect(findRow('cal_events', 's')).toMatchObject({ payment_status: 'paid', paid_amount: 150_000 });
  expect(receivedBetween('2026-03-03', '2026-03-03')).toEqual([{ name: PARTY, sum: 100_000 }]);
  expect(receivedBetween('2026-03-05', '2026-03-05')).toEqual([{ name: PARTY, sum: 50_000 }]);
});

// Words that only look like a method must not count: 카드 200장 is goods, and 현금영수증 is a receipt.
// Cash is 30,000 + 50,000, transfer 80,000 + 20,000 from the voucher. No method, or two at once,
// lands under undefined: 70,000 + 90,000.
test('the cash box of a day: what was chosen or written behind the price says how it was paid', () => {
  const paid = (title: string, sum: number, payment_method = '') =>
    anEvent({
      ...{ title, client_name: PARTY, amount: sum, paid_amount: sum, payment_status: 'paid' },
      ...{ paid_at: '2026-03-05', payment_method },
    });
  booksOf(
    paid('명함 3만원 현금 받음', 30_000),
    paid('카드 200장 5만원 현금으로 완납', 50_000),
    paid('현수막 8만원 이체 완납 현금영수증', 80_000),
    paid('스티커 4만원', 40_000, '카드결제'),
    paid('배너 7만원 완납', 70_000),
    paid('간판 9만원 현금 카드 반반', 90_000),
    aDocument('collection', 20_000, { date: '2026-03-05', payMethod: '은행' }),
  );
  expect(paidByMethod('2026-03-05', '2026-03-05', true)).toEqual([
    { method: '현금', sum: 80_000 },
    { method: '카드', sum: 40_000 },
    { method: '계좌이체', sum: 100_000 },
    { method: undefined, sum: 160_000 },
  ]);
});

// A worker's name is not enough: 박기사 기름값 is fuel, so it is neither wages nor material.
test('who worked is paid wages, and no price of material', () => {
  const costs = ['목수 2명', '타일 박기사', '합판', '일당', '점심 식대', '박기사 기름값'];
  booksOf(
    ...costs.map((memo) => aDocument('purchase', 50_000, { memo, paid: 50_000 })),
    // What is still owed from earlier books was bought long ago.
    anOpeningBalance('purchase', 780_000),
  );
  const namesOf = (thing: string) => itemsOf({ isSales: false, thing }).flatMap(({ names }) => names);
  expect(namesOf('인건비').sort()).toEqual(['목수 2명', '일당', '타일 박기사']);
  expect(namesOf('자재비')).toEqual(['합판']);
});

// One client's name begins another's, so a plain text search would give 하늘카페 the purchase for
// 하늘카페2호점 too. The sums differ by one won to show which purchase went where.
test('a client’s costs are the purchases for him, however his name is written there', () => {
  const clients = ['(주)모아커피', '하늘카페', '하늘카페2호점'];
  state.clients = clients.map((client_name) => aClient({ client_name }));
  booksOf(
    ...clients.map((party) => aDocument('sales', 900_000, { party })),
    ...['모아커피 강남점 목자재', '하늘카페 합판', '하늘카페2호점 합판'].map((memo, at) =>
      aDocument('purchase', 50_000 + at, { party: '삼진자재', memo }),
    ),
  );
  // The clients were assigned to the state directly, not committed, so derived lists have to be
  // told that rows changed.
  announceAllRows();
  const costs = clients.map((site) => itemsOf({ isSales: false, site }).map(({ sum }) => sum));
  expect(costs).toEqual([[50_000], [50_001], [50_002]]);
});
