/*
 * Checks to which job or customer the cost of a purchase, a wage or a noted expense is put down,
 * when the site is known only from a memo, a title or the party's name. A test opens a firm with
 * some client cards, fills its books with jobs and costs, and reads the sums back with
 * `boughtForJob`, `boughtForClient` or `earnedFrom`. Some then rename, delete, restore or reassign
 * rows through `applyRows` and read again, so their steps build on each other. The books and the
 * client list are shared state, and the clock has to be put back when a test ends.
 */
import { expect, test, vi } from 'vitest';
import { aClient, anEvent } from '../../test/fixtures';
import { aDocument, applyRows, booksOf } from '../../test/ledger';
import { openFirm } from '../../test/no-page';
import { INITIAL_FILTERS, periodTally, settlementFilters } from '../clients/settlement/query';
import { announceRows } from '../core/data/derived';
import { findRow } from '../core/data/rows';
import { state } from '../core/state';
import type { CalendarEvent } from '../core/types';
import { renamedEvents } from './party/rename';
import { getLedgerData, withLedgerData } from './rules/classify';
import { withCostAnswer } from './rules/job-costs';
import { deleteWithSettlement, restoreWithSettlement, saveWithSettlement } from './rules/settlement/booking';
import {
  boughtFor,
  boughtForClient,
  boughtForJob,
  earnedFrom,
  sharedCostsOf,
  sitesNamedIn,
} from './site-costs';
import { openClientIn } from './titles/smart-title';

const CHURCH = '안양교회';
/**
 * Opens the firm with a customer who has several jobs, one with a single job, and a supplier. What
 * it returns gives the real clock back, so it is called last, after the sums have been read.
 */
const open = () => {
  openFirm([CHURCH, '안양식당', '대성건재'].map((client_name) => aClient({ client_name })));
  return () => void vi.useRealTimers();
};
/**
 * The id is fixed, so a book can hold one of these. Its day, 12 March, is what the dates of the
 * jobs below are measured against.
 */
const bought = (memo: string, total = 3_850_000) =>
  aDocument('purchase', total, { id: 'bought', party: '대성건재', date: '2026-03-12', memo });
/**
 * `fields` comes last and so wins over these defaults. A job without dates of its own begins on 10
 * March, two days before the purchase.
 */
const job = (fields: Partial<CalendarEvent>) =>
  anEvent({
    client_name: CHURCH,
    amount: 22_000_000,
    payment_status: 'unpaid',
    start_date: '2026-03-10',
    ...fields,
  });
/**
 * Three jobs of one customer compete for the purchase of 12 March. Only "hall" has dates that span
 * that day, 2 to 20 March, which is why the bare name of the church leads to it in the table
 * below, while words from another title lead to that job.
 */
const jobs = () => [
  job({ id: 'sign', title: '안양교회 십자가간판' }),
  job({ id: 'hall', title: '안양교회 본당 방송실 공사', start_date: '2026-03-02', end_date: '2026-03-20' }),
  job({ id: 'film', title: '안양교회 유리문 선팅', start_date: '2026-03-11' }),
  job({ id: 'meal', title: '안양식당 선팅', client_name: '안양식당' }),
];

// Each row holds the memo, the client and the job that should bear the cost. Empty ones mean that
// nobody does: the memo names no site, or two customers at once.
test.each([
  ['안양교회', CHURCH, 'hall'],
  ['안양교회 십자가간판 자재', CHURCH, 'sign'],
  ['안양교회 선팅', CHURCH, 'film'],
  ['안양교회 유리문선팅 자재', CHURCH, 'film'],
  ['안양교회 십자가 간판', CHURCH, 'sign'],
  ['십자가간판', CHURCH, 'sign'],
  ['안양식당', '안양식당', 'meal'],
  ['안양식당꺼', '안양식당', 'meal'],
  ['사무실 비품', '', ''],
  ['안양교회, 안양식당', '', ''],
])('what was bought with "%s" as its site counts once, whatever was typed first', (memo, client, id) => {
  const close = open();
  // The same rows in both orders, since the result may not depend on which was entered first.
  for (const documents of [
    [bought(memo), ...jobs()],
    [...jobs(), bought(memo)],
  ]) {
    booksOf(...documents);
    // Compares with the exact sum, so a cost that was counted twice, 7,700,000, or split between
    // two keys would be missing from the list and fail the test as well.
    const counted = (read: (key: string) => number, keys: readonly string[]) =>
      keys.filter((key) => read(key) === 3_850_000);
    // The supplier is asked for too: the purchase is in his name, but he isn't the one it was
    // bought for.
    expect(counted(boughtForClient, [CHURCH, '안양식당', '대성건재'])).toEqual(client ? [client] : []);
    expect(
      counted((key) => boughtForJob(findRow('cal_events', key)!), ['sign', 'hall', 'film', 'meal']),
    ).toEqual(id ? [id] : []);
  }
  close();
});

test('costs stay with the job with which they counted when another of its customer is entered', () => {
  const close = open();
  // The instant of entry, which is set apart from the day of the work. The number goes into the
  // text as it is, so it needs two digits.
  const at = (day: number) => ({ created_at: `2026-03-${day}T09:00:00.000Z` });
  const first = job({ id: 'first', title: '간판', ...at(10) });
  const quote_data = { items: [], memo: '', files: [], isSalesStatement: true };
  // Wages noted under the customer's own name: they have no price and no payment status, only the
  // 200,000 that was spent.
  const wages = { amount: 0, expense_amount: 200_000, payment_status: 'none', quote_data } as const;
  const costs = [
    { ...bought(CHURCH), ...at(12) },
    job({ ...wages, title: '안양교회 철거 김반장 20만원', start_date: '2026-03-14', ...at(14) }),
  ];
  booksOf(first, ...costs);
  // As long as "extra" isn't in the books, the first job stands in for it, so only the first of
  // the two sums means anything then.
  const counted = () => ['first', 'extra'].map((id) => boughtForJob(findRow('cal_events', id) ?? first));
  const [sum] = counted();
  // The purchase and the wages together: 3,850,000 + 200,000.
  expect(sum).toBe(4_050_000);
  // On the very day of the costs.
  for (const title of ['안양교회 추가', '안양교회 간판 추가 작업'])
    for (const start_date of ['2026-03-12', '2026-03-14']) {
      // The second job is entered on the 15th, after both costs of the 12th and 14th. Neither its
      // day nor a title that repeats "간판" may draw them away from the first.
      booksOf(first, ...costs, job({ id: 'extra', title, start_date, ...at(15) }));
      expect(counted(), title).toEqual([sum, 0]);
    }
  // What was bought before either was entered counts with the first of them.
  booksOf({ ...bought(CHURCH), ...at(10) }, { ...first, ...at(11) }, job({ id: 'extra', ...at(12) }));
  expect(counted()).toEqual([3_850_000, 0]);
  close();
});

// Columns: the start of both jobs, when the second was entered, and which one bears the purchase
// of 12 March. In the first row the old job began 11 days before it and the next begins 4 days
// after; in the second row the next is 16 days off, and the old one keeps the cost. The last two
// rows differ only in the entry: two days after the purchase is too late to take it over, ten
// minutes after is not.
test.each([
  // Over for long, while the next one was about to begin
  ['2026-03-01', '2026-03-16', '2026-03-14T09:00:00.000Z', 'next'],
  ['2026-03-01', '2026-03-28', '2026-03-14T09:00:00.000Z', 'done'],
  ['2026-03-06', '2026-03-12', '2026-03-14T09:00:00.000Z', 'done'],
  // Typed in one sitting
  ['2026-03-06', '2026-03-12', '2026-03-12T03:10:00.000Z', 'next'],
])('of jobs on %s and %s, the later one entered at %s, a purchase counts with the %s one', (...row) => {
  const close = open();
  const [done, next, created_at, id] = row;
  booksOf(
    job({ id: 'done', title: '안양교회 배너', start_date: done }),
    { ...bought(CHURCH), created_at: '2026-03-12T03:00:00.000Z' },
    job({ id: 'next', title: '안양교회 간판', start_date: next, created_at }),
  );
  expect(['done', 'next'].filter((key) => boughtForJob(findRow('cal_events', key)!))).toEqual([id]);
  close();
});

test('work that is planned or still goes on has earned nothing yet, and its costs are its own', () => {
  const close = open();
  const [sign, hall] = jobs();
  const next = job({ id: 'next', title: '안양교회 현판', start_date: '2027-03-02' });
  booksOf({ ...sign!, expense_amount: 1_000_000 }, hall!, next, bought('안양교회 본당 방송실'));
  // Only "sign" counts as earned, with its 22,000,000 and its typed cost of 1,000,000. "hall",
  // which runs until 20 March, and "next" in 2027 make up the 44,000,000 to come, and the purchase
  // for "hall" is money spent ahead.
  const sums = { billed: 22_000_000, cost: 1_000_000, toCome: 44_000_000, spentAhead: 3_850_000 };
  expect(earnedFrom(CHURCH)).toEqual(sums);
  // It sells to the firm as well.
  applyRows([aDocument('purchase', 500_000, { party: CHURCH, date: '2026-03-11', memo: '사무실 비품' })]);
  // What the firm buys from its customer is neither billed to him nor a cost of his jobs, so the
  // 500,000 changes nothing.
  expect(earnedFrom(CHURCH)).toEqual(sums);
  close();
});

test('the cost follows a new name, a deletion and a restore, and counts once beside a typed one', () => {
  const close = open();
  booksOf(job({ id: 'sign' }), bought(CHURCH));
  const costs = () => {
    // The name is read at each call, because the client gets another one midway.
    settlementFilters.set({ ...INITIAL_FILTERS, period: 'all', client: state.events[0]!.client_name! });
    return [boughtForJob(findRow('cal_events', 'sign')!), periodTally().expense.sum];
  };
  expect(costs()).toEqual([3_850_000, 3_850_000]);
  const name = '안양제일교회';
  // The card takes the new name before the events do. It is replaced in the state directly, so the
  // change has to be announced before anything is read.
  state.clients = state.clients.map((client) =>
    client.client_name === CHURCH ? { ...client, client_name: name } : client,
  );
  announceRows('cal_clients', 'local');
  applyRows(renamedEvents(CHURCH, name));
  expect([findRow('cal_events', 'sign')!.client_name, ...costs()]).toEqual([name, 3_850_000, 3_850_000]);
  // Deleting either side, the purchase or the job, ends the cost, and restoring it brings back
  // both sums.
  for (const id of ['bought', 'sign']) {
    applyRows(deleteWithSettlement([id]));
    expect(boughtForJob(findRow('cal_events', 'sign')!)).toBe(0);
    applyRows(restoreWithSettlement([id]));
    expect(costs()).toEqual([3_850_000, 3_850_000]);
  }
  const typed = { ...findRow('cal_events', 'sign')!, expense_amount: 5_000_000 };
  // With this answer the typed cost already holds the purchase. The expenses are then 5,000,000
  // and not 8,850,000, and the job has nothing bought besides.
  applyRows(
    saveWithSettlement(withCostAnswer(withLedgerData(typed, {}), [findRow('cal_events', 'bought')!], false)),
  );
  expect(costs()).toEqual([0, 5_000_000]);
  close();
});

// In the first title "상도동" points to the job of another customer. The second shares only "추가" and
// "주말" with that job, which are no names of a place. The third fits it best, but doesn't mention
// the customer under whom it was entered, and so he stands.
test.each([
  ['삼진기획 실사출력 20만원 상도동 지출', 'home'],
  // Nobody's site.
  ['삼진기획 추가 자재 20만원 주말 지출', 'sign'],
  // He was chosen in the field.
  ['상도동 도배', 'sign'],
])('"%s", spent under the name of a customer, is a cost of %s', (title, id) => {
  const close = open();
  const client_name = '삼진기획';
  booksOf(
    job({ id: 'sign', title: '삼진기획 간판', client_name }),
    job({ id: 'home', title: '김영희 주말 추가 상도동 도배', client_name: '김영희' }),
    anEvent({
      client_name,
      start_date: '2026-03-11',
      title,
      expense_amount: 200_000,
      payment_status: 'expense',
    }),
  );
  const costs = ['sign', 'home'].filter((key) => boughtForJob(findRow('cal_events', key)!));
  expect(costs).toEqual([id]);
  close();
});

test('what was spent under a name is no cost of his job once his card says that he supplies the firm', () => {
  const close = open();
  const spent = { title: '안양교회 페인트', expense_amount: 100_000, payment_status: 'expense' };
  booksOf(job({ id: 'sign' }), anEvent({ client_name: CHURCH, start_date: '2026-03-11', ...spent }));
  const cost = () => boughtForJob(findRow('cal_events', 'sign')!);
  expect(cost()).toBe(100_000);
  // Only the card changes here; the events stay as they were.
  state.clients = [aClient({ client_name: CHURCH, memo: '[거래구분: purchase]' })];
  announceRows('cal_clients', 'local');
  expect(cost()).toBe(0);
  close();
});

test('a purchase that was typed into the calendar names its site in the title', () => {
  const close = open();
  const title = '대성건재 페인트 10만원 외상 안양교회 현장';
  const typed = { client_name: '대성건재', title, expense_amount: 100_000, payment_status: 'expense' };
  booksOf(
    job({ id: 'sign', title: '안양교회 간판' }),
    anEvent({ id: 'typed', start_date: '2026-03-12', ...typed }),
  );
  expect(boughtForJob(findRow('cal_events', 'sign')!)).toBe(100_000);
  // This row is only looked at and never applied. The title stays as typed and the job goes into
  // `projectMemo`, but the book still knows the site from the title alone, which the renaming
  // below relies on.
  const chosen = boughtFor(findRow('cal_events', 'sign')!, findRow('cal_events', 'typed')!);
  expect([chosen.title, getLedgerData(chosen).projectMemo]).toEqual([title, '안양교회 간판']);
  const name = '안양제일교회';
  state.clients = [aClient({ client_name: name }), aClient({ client_name: '대성건재' })];
  announceRows('cal_clients', 'local');
  applyRows(renamedEvents(CHURCH, name));
  expect(boughtForClient(name)).toBe(100_000);
  close();
});

test('what a title says of its price names no site', () => {
  const close = open();
  const rent = {
    title: '사무실 월세 80만원+부가세 이체',
    expense_amount: 880_000,
    payment_status: 'expense',
  };
  // Shares "80만원", "부가세" and "이체" with the rent, so matching on such words would make the rent a
  // cost of this sign.
  const sign = job({ id: 'sign', title: '안양교회 간판 180만원 (부가세 별도) 계약금 이체' });
  booksOf(sign, anEvent({ id: 'rent', start_date: '2026-03-12', client_name: '', ...rent }));
  expect([boughtForJob(sign), sitesNamedIn(rent.title, '', '2026-03-12').sites]).toEqual([0, []]);
  expect(openClientIn('부가세 2기 38만원 납부')).toBeUndefined();
  close();
});

test('who is only paid has no site, though the title of his wages names him first', () => {
  const close = open();
  // An earlier payment that shows him as someone who is paid. The wages below have no client and
  // begin with his name, so the church named after it has to be found as the site. Its sum is
  // 900,000, without these 50,000.
  const paid = {
    client_name: '대성건재',
    start_date: '2026-03-11',
    title: '대성건재 페인트',
    expense_amount: 50_000,
  };
  const typed = { client_name: '', title: '대성건재 목공 90만원 안양교회 현장', expense_amount: 900_000 };
  booksOf(
    job({ id: 'sign', title: '안양교회 간판' }),
    anEvent({ id: 'before', payment_status: 'expense', ...paid }),
    anEvent({ id: 'typed', payment_status: 'expense', start_date: '2026-03-12', ...typed }),
  );
  expect(boughtForClient(CHURCH)).toBe(900_000);
  close();
});

test('of two customers of one name, a purchase counts with the one whose door it names', () => {
  const close = open();
  const [first, second] = ['한솔빌라 1103호 이정호', '래미안 502호 이정호'];
  const spent = { client_name: '대성건재', expense_amount: 100_000, payment_status: 'expense' };
  booksOf(
    job({ client_name: first, title: '이정호 도배' }),
    job({ client_name: second, title: '이정호 욕실' }),
    anEvent({ start_date: '2026-03-12', title: '대성건재 본드 10만 이정호 502호 현금', ...spent }),
    anEvent({ start_date: '2026-03-12', title: '대성건재 본드 10만 이정호 현금', ...spent }),
  );
  // Both purchases name 이정호, but only one has the door 502호. The other fits two customers and
  // counts with neither, so the second has 100,000 and not 200,000.
  expect([first!, second!].map((client) => boughtForClient(client))).toEqual([0, 100_000]);
  close();
});

test('of two jobs of one name, a purchase counts with the one that the user has chosen, until another site is written', () => {
  const close = open();
  booksOf(
    job({ id: 'sign', title: '안양교회 십자가간판' }),
    job({ id: 'again', title: '안양교회 십자가간판', start_date: '2026-03-25' }),
    bought('안양교회 추가분'),
  );
  const costs = () => ['sign', 'again'].map((id) => boughtForJob(findRow('cal_events', id)!));
  // Flattens each shared cost to whether its job was guessed, followed by the ids of the jobs that
  // it could belong to.
  const shared = (id: string) =>
    sharedCostsOf(findRow('cal_events', id)!).map(({ isGuess, jobs }) => [
      isGuess,
      ...jobs.map((each) => each.id),
    ]);
  // Until the user chooses, the job of 10 March bears the cost and not that of the 25th. It is
  // marked as a guess, and listed only with the job that bears it.
  expect([costs(), shared('sign'), shared('again')]).toEqual([[3_850_000, 0], [[true, 'sign', 'again']], []]);
  applyRows([boughtFor(findRow('cal_events', 'again')!, findRow('cal_events', 'bought')!)]);
  // The title of the chosen job takes the place of the customer's name, and the rest of the memo
  // is kept.
  expect(getLedgerData(findRow('cal_events', 'bought')).projectMemo).toBe('안양교회 십자가간판 추가분');
  expect([costs(), shared('again')]).toEqual([[0, 3_850_000], [[false, 'sign', 'again']]]);
  applyRows(renamedEvents(CHURCH, '안양제일교회'));
  // The choice holds only while the memo is the one it was made for, so renaming the customer must
  // not undo it.
  expect(costs()).toEqual([0, 3_850_000]);
  // Another site in the memo ends the choice, and neither job of the church bears the cost any
  // more.
  applyRows([withLedgerData(findRow('cal_events', 'bought')!, { projectMemo: '안양식당' })]);
  expect(costs()).toEqual([0, 0]);
  close();
});

// Columns: what was written, the sites found in it, and whether it is still open which of them is
// meant. That is so where a door or a name fits two customers; with the door and the name together
// only one is left.
test.each([
  ['푸른빌라 타일', '푸른빌라', false],
  // By the title of the job that goes on there.
  ['현대아파트 석고보드랑 목재', '최민호 현대아파트', false],
  ['302호', '빛나빌라 302호, 한빛빌라 302호', true],
  ['김영희 타일', '김영희(신대방), 김영희(망원)', true],
  ['1103호 이정호 도배지', '한솔빌라 1103호 이정호', false],
  ['이정호 도배지', '한솔빌라 1103호 이정호, 래미안 502호 이정호', true],
  ['시멘트 10포', '', false],
  // Bought for stock, though a job has the same goods in its title.
  ['LED모듈, 양면테이프', '', false],
  ['대신타일 타일', '', false],
])('"%s" was bought for: %s', (text, sites, isOpen) => {
  const names = [
    '푸른빌라',
    '빛나빌라 302호',
    '한빛빌라 302호',
    '김영희(신대방)',
    '김영희(망원)',
    '대신타일',
  ];
  openFirm(names.map((client_name) => aClient({ client_name })));
  // 최민호 and 이정호 have no card here, so they can be found only through their jobs.
  booksOf(
    job({ title: '망원 현대아파트 인테리어', client_name: '최민호' }),
    job({ title: '최민호 LED모듈 양면테이프 교체', client_name: '최민호' }),
    job({ title: '이정호 도배', client_name: '한솔빌라 1103호 이정호' }),
    job({ title: '이정호 욕실', client_name: '래미안 502호 이정호' }),
  );
  // The supplier is passed along, so his own name at the start of the last text is no site,
  // although he has a card like the customers.
  const named = sitesNamedIn(text, '대신타일', '2026-03-12');
  vi.useRealTimers();
  expect([named.sites.join(', '), named.isOpen]).toEqual([sites, isOpen]);
});

test('a cost that was noted by itself for a client lowers what his job has earned', () => {
  const close = open();
  const quote_data = { items: [], memo: '', files: [], isSalesStatement: true };
  const note = { client_name: CHURCH, expense_amount: 600_000, payment_status: 'none', quote_data };
  booksOf(
    ...jobs(),
    anEvent({ ...note, id: 'wage', title: '안양교회 본당 철거 김반장 60만원', start_date: '2026-03-05' }),
    anEvent({ ...note, id: 'lift', title: '안양교회 십자가간판 사다리차 60만원', start_date: '2026-03-10' }),
  );
  const costs = ['sign', 'hall', 'meal'].map((id) => boughtForJob(findRow('cal_events', id)!));
  // Each note goes to the job whose words it has, "본당" or "십자가간판". The sum for the client stays 0,
  // as these costs are in his own name and already with his jobs.
  expect([...costs, boughtForClient(CHURCH)]).toEqual([600_000, 600_000, 0, 0]);
  close();
});

test('what is bought while a contract goes on is no cost of the little job beside it', () => {
  const close = open();
  booksOf(
    job({ id: 'contract', title: '안양교회 리모델링 2200만원 계약금 600만원 입금' }),
    job({ id: 'extra', title: '안양교회 에어컨 이전', amount: 220_000, start_date: '2026-03-12' }),
    bought(CHURCH),
  );
  // The little job begins on the very day of the purchase, yet the contract, begun two days
  // before, bears all of it.
  expect(['contract', 'extra'].map((id) => boughtForJob(findRow('cal_events', id)!))).toEqual([3_850_000, 0]);
  close();
});
