/*
 * Checks the phone calendar's small helpers and, above all, how one typed line becomes a job with
 * its client, day, kind of work and money. `quickEvent` gives what is booked straight away,
 * `openMoneyIn` the readings that are still open for the money, and the describing functions the
 * words shown to the user. The tests share one `state`: they fill in the user, clients, events or
 * ledger they need and call `announceAllRows` before reading a line, so derived data follow.
 * Several put the lists back at the end for the tests after them.
 */
import { expect, test, vi } from 'vitest';
import { aClient, anEvent, USERS } from '../../../test/fixtures';
import { aDocument, booksOf } from '../../../test/ledger';
import { INDUSTRY_PACKS } from '../../books/quotes/packs';
import { applyAutoSalesLedgerAndStrictUnpaid } from '../../books/titles/sale-of-title';
import { DEFAULT_WORK_ITEMS } from '../../books/work-kinds';
import { announceAllRows } from '../../core/data/derived';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import type { CalendarEvent, QuoteData } from '../../core/types';
import { addDays, today } from '../../core/values/dates';
import { swipeDirection } from '../grid';
import { openFirst, relativeDay } from './day-sheet';
import {
  answersInLine,
  describeQuickEvent,
  noteOnUnbookedMoney,
  openMoneyIn,
  openNameIn,
  questionOnName,
  quickEvent,
  saveMobileQuickEvent,
} from './quick-add';
import { describeVoucher } from './quick-collection';
import { describeExpense } from './quick-expense';

// The columns are the way across, the way down and the expected turn; a swipe to the left goes
// forward. The last two rows turn nothing: 50 down is too steep for 70 across, and 50 across is
// too short even when level.
test.each([
  [-70, 30, 1],
  [70, -30, -1],
  [-70, 50, 0],
  [-50, 0, 0],
])('a swipe by %i, %i turns the calendar by %i', (dx, dy, periods) => {
  expect(swipeDirection(dx, dy)).toBe(periods);
});

test('the sheet names near days and lists open jobs first', () => {
  // The second argument fixes the day counted from, so the test doesn't depend on the clock. The
  // last day lies across the turn of the year and is still 7 days off.
  const days = ['2026-12-24', '2026-12-25', '2026-12-26', '2026-12-27', '2027-01-02'];
  expect(days.map((day) => relativeDay(day, '2026-12-26'))).toEqual([
    '2일 전',
    '어제',
    '오늘',
    '내일',
    '7일 후',
  ]);
  // Jobs 0 and 2 are done and 1 is open, so 1 comes first and 0 stays before 2.
  const jobs = [true, false, true].map((is_done, i) => ({ id: `${i}`, is_done }) as CalendarEvent);
  expect(openFirst(jobs).map(({ id }) => id)).toEqual(['1', '0', '2']);
});

test('the line of a firm of another trade has its own kinds of work, and reads money as before', () => {
  state.currentUser = USERS.admin;
  state.clients = [aClient({})];
  announceAllRows();
  const lines = [
    '하늘카페 욕실 철거 80만원',
    '하늘카페 수리 5만원',
    '하늘카페 50만원 수금',
    '하늘카페 자재선정',
  ];
  const read = () =>
    lines.map((line) => {
      // The category is held apart because it may differ between the two trades, while the money
      // must come out the same.
      const { category, ...job } = quickEvent(line);
      return { category, money: [job.amount, job.paid_amount, job.payment_status, openMoneyIn(line)] };
    });
  // The list of work is set and read within the same step, so each result belongs to its own list.
  // The copy keeps the shared constant out of `state`.
  const [signs, rooms] = [DEFAULT_WORK_ITEMS, INDUSTRY_PACKS.field.workItems].map((workItems) => {
    state.config.workItems = [...workItems];
    return read();
  });
  // Later tests read their lines without a list of their own in the settings.
  state.config.workItems = undefined;
  expect(rooms!.map(({ category }) => category)).toEqual([
    '설치/시공작업',
    'A/S·사후점검',
    '수금/정산완료',
    '설계/자재선정',
  ]);
  expect(rooms!.map(({ money }) => money)).toEqual(signs!.map(({ money }) => money));
});

// Each row lists just the fields it is about, since `toMatchObject` ignores the others. An empty
// string is a real expectation: the field must be there and hold nothing, as for a branch or a
// line whose client has to be asked.
test.each([
  [
    '하늘카페 간판 실측',
    { client_name: '하늘카페', contact_phone: '010-1000-2000', location: '성수동 1', category: '실측/견적' },
  ],
  [
    '하늘카페 현수막 출력 5만원',
    { client_name: '하늘카페', location: '성수동 1', amount: 50_000, category: '출력/제작' },
  ],
  ['하늘카페 점검 연락처 010-3333-4444', { contact_phone: '010-3333-4444', category: 'A/S·점검' }],
  // Whether the branch pays for itself, nobody has said.
  ['하늘카페 2호점 실측', { client_name: '', contact_phone: '', location: '' }],
  // A visit's client is new only by a whole name, wherever it stands.
  ['별빛식당 간판 실측', { client_name: '별빛식당', contact_phone: '', location: '' }],
  ['실측 010-3333-4444 별빛식당', { client_name: '별빛식당', contact_phone: '010-3333-4444' }],
  ['김도윤 실장님 미팅', { client_name: '김도윤' }],
  // Whose work it is, is asked.
  ['하늘카페 옆 별빛약국 간판 실측', { client_name: '' }],
  ['치과 예약', { client_name: '' }],
  ['철물점 자재 찾기', { client_name: '' }],
  [
    '내일 열두시 권선구 세권로 45에서 하늘카페 실측',
    { title: '하늘카페 실측', start_time: '12:00', location: '권선구 세권로 45' },
  ],
  [
    '대구 수성구 달구벌대로 2400 2층 하늘카페 배너 5만원',
    { title: '하늘카페 배너 5만원', amount: 50_000, location: '대구 수성구 달구벌대로 2400 2층' },
  ],
  ['하늘카페 출입구 가로 300 세로 200 시트', { client_name: '하늘카페', location: '성수동 1' }],
  ['하늘카페간판실측내일2시', { client_name: '하늘카페', start_time: '14:00' }],
])('"%s" is a job of its client, with or without a price', (line, job) => {
  state.currentUser = USERS.admin;
  // The phone number and the place are what the rows expect to be filled in from the client. A
  // number or an address typed in the line goes before them.
  state.clients = [aClient({ contact_phone: '010-1000-2000', location: '성수동 1' })];
  announceAllRows();
  expect(quickEvent(line)).toMatchObject(job);
  // An employee's job has its client too, though no price is booked for it.
  state.currentUser = USERS.staff;
  // The amount is taken out of the expectation for the employee and checked alone: '하늘카페 현수막 출력
  // 5만원' gives 50,000 for the admin and 0 here, with the client unchanged. A missing amount counts
  // as 0.
  const { amount, ...rest } = job as { amount?: number };
  expect(quickEvent(line)).toMatchObject(rest);
  expect(quickEvent(line).amount ?? 0, `${amount} for an employee`).toBe(0);
});

// All days are counted from Tuesday, 2026-03-10. A weekday leads to the next one, so 금요일 is the
// 13th, but with finished work to the last one, so 월요일 is the 9th. '3일 시공했습니다' means the 3rd,
// while '목공 3일 했습니다' tells how long the work took and stays on the 10th.
test.each([
  ['하늘카페 간판 설치 금요일 사다리차', '2026-03-13'],
  ['누수 점검 15일 2명', '2026-03-15'],
  ['하늘카페 배너 5만원 내일', '2026-03-11'],
  ['토 하늘카페 간판 철거', '2026-03-14'],
  ['금 스카시 간판 철거', '2026-03-10'],
  // Something else is on that day.
  ['하늘카페 20일 행사 현수막 5만원', '2026-03-10'],
  ['하늘카페 간판 설치 20일 오픈', '2026-03-10'],
  ['하늘카페 배너 5만원 내일 준대', '2026-03-10'],
  ['김반장 일당 18만원 금요일에 주기로', '2026-03-13'],
  ['하늘카페 창틀 실리콘 9만원 금요일에 준대', '2026-03-10'],
  // With nothing else to do or done, it reminds of the money.
  ['하늘카페 금요일에 28만원 보내준대', '2026-03-13'],
  ['하늘카페 간판 80만 선금 40만 받음 잔금 40만 4/10', '2026-03-10'],
  ['하늘카페 현수막 9만9천 중 5만 받고 나머지 월말', '2026-03-10'],
  ['하늘카페 잔금 50만 금요일', '2026-03-13'],
  ['하늘카페 전체수리 3300만 잔금 1300만 3/16~5/8', '2026-03-16'],
  ['하늘카페 3/16~5/8 행사 현수막 5만원', '2026-03-10'],
  ['하늘카페 도어락 12만 월말', '2026-03-10'],
  ['전기세 12만 월말', '2026-03-31'],
  ['하늘카페 설치 하루 전 연락', '2026-03-10'],
  ['하늘카페 현수막 2장 금요일 9만원', '2026-03-13'],
  ['하늘카페 간판 월요일 시공 완료', '2026-03-09'],
  ['하늘카페 목공 3일 했습니다', '2026-03-10'],
  ['하늘카페 간판 3일 시공했습니다', '2026-03-03'],
  ['하늘카페 간판 주말 시공', '2026-03-14'],
  ['하늘카페 도장 다음달 초 시공 80만원', '2026-04-01'],
  ['하늘카페 주말 세일 배너 5만원', '2026-03-10'],
])('"%s" is on %s', (line, day) => {
  // Only `Date` is replaced, so real timers keep running. The offset is written out to fix the
  // moment whatever the machine's time zone.
  vi.useFakeTimers({ now: new Date('2026-03-10T09:00:00+09:00'), toFake: ['Date'] });
  // Reset, so that a day selected by an earlier test can't become the day of these lines.
  state.selectedDate = '';
  expect(quickEvent(line).start_date).toBe(day);
  vi.useRealTimers();
});

// The second column is the money already received. Half of 1,500,000 is 750,000; a bare 30 after
// 착수금 is read in ten thousands as 300,000; a down payment of 300,000 and a further 500,000 add up
// to 800,000. In '받음 30' the number stands behind the word and counts for nothing.
test.each([
  ['하늘카페 문짝 수리 8만원 현금 받음', 80_000],
  ['하늘카페 간판 150만원 완납', 1_500_000],
  ['하늘카페 간판 150만원 현금 결제', 1_500_000],
  ['하늘카페 간판 150만원 선금 50% 받음', 750_000],
  ['하늘카페 간판 150만 받음 30', 0],
  ['하늘카페 간판 150만 착수금 30 받음', 300_000],
  ['하늘카페 간판 150만 계약금 30만 입금', 300_000],
  ['하늘카페 간판 150만 착수금 30만 받고 중도금 50만 받음', 800_000],
  ['김씨 간판 5만원 그중 2만원 받음', 20_000],
  ['김씨 간판 3만원 배너 2만원 합 5만원 중 2만원 받음', 20_000],
  ['김씨 간판 5만원 받았음', 50_000],
  ['김씨 간판 5만원 입금됨', 50_000],
])('of "%s" %d won have come in', (line, received) => {
  state.currentUser = USERS.admin;
  const { paid_amount, quote_data } = quickEvent(line);
  expect(paid_amount ?? 0).toBe(received);
  // The first item must be named after the work, without price or payment words. The pattern
  // leaves room for the loose 30 and for the second piece of work in two of the rows.
  expect((quote_data as QuoteData).items[0]!.name).toMatch(/^(?:문짝 수리|간판)(?: 30| 배너)?$/);
});

/** The possible kinds of the line's money, each with its sum in ten thousands. */
const openIn = (line: string) => openMoneyIn(line).map(({ kind, sum }) => `${kind} ${sum / 10_000}`);

// The client with a business number gets a tenth on top, so 50,000 becomes 55,000, and the text
// says so. The firm that isn't among the clients keeps the plain 50,000.
test('a price to which the VAT is added says so before it is saved', () => {
  state.currentUser = USERS.admin;
  state.clients = [aClient({ client_name: '금강건설', biz_number: '123-45-67890' })];
  announceAllRows();
  expect(describeQuickEvent('금강건설 배너 5만원')).toContain('55,000원 (부가세 더함) 미수');
  expect(describeQuickEvent('온누리약국 배너 5만원')).toContain('50,000원 미수');
  state.clients = [];
  announceAllRows();
});

test.each(['275만원에서 270만원으로', '275만원 → 270만원', '간판 275만원인데 270만원으로 해드림'])(
  '"%s" is no second bill by itself',
  (words) => {
    state.currentUser = USERS.admin;
    state.clients = ['한솔약국', '온누리약국'].map((name) => aClient({ id: name, client_name: name }));
    // Only the first of the two clients has a sale of 2,750,000 in the books. The loop below
    // expects the same for both: no amount booked, and a bill of 2,700,000 offered, which `openIn`
    // writes as 270.
    booksOf(aDocument('sales', 2_750_000, { party: '한솔약국' }));
    announceAllRows();
    for (const client of ['한솔약국', '온누리약국']) {
      expect(quickEvent(`${client} ${words}`).amount ?? 0).toBe(0);
      expect(openIn(`${client} ${words}`)).toContain('billed 270');
    }
    state.clients = [];
    booksOf();
  },
);

test.each([
  ['대명 10만원 입금', '재단법인 대명'],
  ['서초빌라 302호 잔금 10만원 입금', '이상민'],
])('"%s" is asked to be of %s, and is then first of all for what he owes', (line, party) => {
  state.currentUser = USERS.admin;
  const owed = { amount: 200_000, payment_status: 'unpaid' };
  // Two debtors of 200,000 each. In the first row the typed name fits both, and in the second it
  // stands only in a job's title, so in either case the line alone doesn't settle who paid.
  const titles = { [party]: '[시공] 서초빌라 302호 욕실', '(주)대명': '간판' };
  state.events = Object.entries(titles).map(([client_name, title]) =>
    anEvent({ client_name, title, ...owed }),
  );
  announceAllRows();
  expect(questionOnName(line, undefined, undefined)).toBeDefined();
  // With a client it would be his debt.
  expect(questionOnName('대명 폐기물 25만', undefined, undefined)).toBeUndefined();
  // The answer is stored under the name found in the line, and the next reading of the same line
  // picks it up: the first option is then 100,000 received from that party.
  answersInLine.answer(openNameIn(line)!, party);
  expect(openMoneyIn(line)[0]).toEqual({ kind: 'received', sum: 100_000, party });
  // Answers are kept outside `state`, so resetting the lists wouldn't remove them.
  answersInLine.clear();
  booksOf();
});

test('money for a job that is in the books is no second sale', () => {
  state.currentUser = USERS.admin;
  // The job is read by the same function and given an id, so the books hold 130,000 for this room
  // before the payment line is read.
  state.events = [{ ...quickEvent('302호 누수 13만원'), id: 'job' }];
  announceAllRows();
  const line = '302호 누수 13만원 받음';
  const payment = quickEvent(line);
  expect(payment.client_name).toBe('302호');
  // The line repeats the work and the sum of the booked job, so it adds no sale, and its 130,000
  // is offered first as money received.
  expect(payment.amount ?? 0).toBe(0);
  expect(openIn(line)[0]).toBe('received 13');
  expect(quickEvent('302호 누수 13만원 입금').amount ?? 0).toBe(0);
  // Other work in the same room is a new sale: paid in full if the line says the money came in,
  // and unpaid if it doesn't, even at the sum of the job already booked.
  expect(quickEvent('302호 전등 5만원 받음')).toMatchObject({ amount: 50_000, paid_amount: 50_000 });
  expect(quickEvent('302호 전등 13만원')).toMatchObject({ amount: 130_000, paid_amount: 0 });
  state.events = [];
  announceAllRows();
  // The job is gone from the list now, so nothing is left to compare with. The payment must still
  // not turn into a sale when it is worked through again.
  const later = applyAutoSalesLedgerAndStrictUnpaid(payment);
  expect(later.amount ?? 0, 'saved once more when the debt is settled').toBe(0);
});

// The second column is the amount booked, where `undefined` means none at all. A third column,
// where present, names a reading that must still be offered. Only the last row brings new work, an
// addition for 620,000.
test.each([
  ['한솔주택관리 변기 건 6만원 입금', undefined],
  ['한솔주택관리 12월분 청구 129만원', undefined],
  ['한솔주택관리 월말 정산 129만원', undefined],
  ['한솔주택관리 12월분 마감 129만원 청구', undefined],
  ['한솔주택관리 12월 합계 129만원', undefined],
  ['한솔주택관리 옥상 공사대금 청구 120만원', undefined],
  ['한솔주택관리 옥상 난간 청구 20만원', undefined, 'billed 20'],
  ['한솔주택관리 12월분 30만원', undefined, 'billed 30'],
  ['한솔주택관리 11월분 청구 62만원', undefined],
  ['한솔주택관리 12월분 추가 공사 62만원', 620_000],
])('"%s" names no work beside the jobs of the month: %s', (line, amount, truth = '') => {
  vi.useFakeTimers({ now: new Date('2026-12-28T09:00:00+09:00'), toFake: ['Date'] });
  state.currentUser = USERS.admin;
  const jobs = ['한솔주택관리 변기 교체 9만원', '한솔주택관리 옥상 방수 120만원'];
  // The jobs of 90,000 and 1,200,000 make up the 1,290,000 that several rows bill or settle. Their
  // day is moved to 2 December, so they belong to the month that 12월분 speaks of.
  state.events = jobs.map((job, i) => ({ ...quickEvent(job), id: `job${i}`, start_date: '2026-12-02' }));
  announceAllRows();
  expect(quickEvent(line).amount).toBe(amount);
  if (truth) expect(openIn(line)).toContain(truth);
  vi.useRealTimers();
  state.events = [];
  announceAllRows();
});

test('money that a line only tells of is called unbooked', () => {
  state.currentUser = USERS.admin;
  state.events = [{ ...quickEvent('별빛식당 간판 점검 5만원'), id: 'job' }];
  announceAllRows();
  // The note is text for the user; the test only asks whether there is one.
  const isNoted = (line: string) => noteOnUnbookedMoney(quickEvent(line)) !== '';
  expect(isNoted('별빛식당 5만원 현금 받음')).toBe(true);
  expect(isNoted('별빛식당 5만원 받으러 가기')).toBe(false);
  expect(isNoted('별빛식당 5만원 환불')).toBe(true);
  expect(isNoted('별빛식당 공사 취소 5만원 중에 3만원 돌려드림')).toBe(true);
  // A changed price offers no reading to choose from, so the note is all that tells the user that
  // nothing was booked.
  expect([openIn('별빛식당 금액 4만원으로 변경'), isNoted('별빛식당 금액 4만원으로 변경')]).toEqual([
    [],
    true,
  ]);
  expect(isNoted('별빛식당 잔금 완납'), 'without a sum').toBe(true);
  expect(isNoted('별빛식당 잔금 받음'), 'without a sum').toBe(true);
  // The line names no sum. The 5 comes from the open job of 50,000.
  expect(openIn('별빛식당 잔금 완납')).toEqual(['received 5']);
  expect(isNoted('별빛식당 잔금 5 받음'), 'as short as people write').toBe(true);
  expect(isNoted('별빛식당 잔금 받으러 가기')).toBe(false);
  expect(isNoted('별빛식당 자재 받음')).toBe(false);
  expect(isNoted('별빛식당 배너 3만원 현금 받음'), 'booked with its sale').toBe(false);
  expect(isNoted('하늘카페 5만원 현금 받음'), 'for work that is open').toBe(true);
  expect(isNoted('정우중기 포크레인 60만원 지출')).toBe(true);
  expect(isNoted('별빛식당 폐기물 35만원 지출'), 'what a job has cost').toBe(true);
  // From here on two names are known clients, one of them a supplier. A payment from the known
  // client is now offered first as 'paid 5', and a bare 30 is read as 300,000.
  state.clients = [aClient(), aClient({ id: 's', client_name: '대성목재', grade: 'partner' })];
  announceAllRows();
  expect(openIn('하늘카페 5만원 현금 받음')[0]).toBe('paid 5');
  expect(openIn('하늘카페 30 받음')).toContain('paid 30');
  expect(isNoted('대성목재 합판 10장 45만원 외상')).toBe(true);
  expect(isNoted('점심 3만2천원')).toBe(true);
  expect(isNoted('동화자재 석고보드 32만원 외상'), "a shop that the books don't know").toBe(true);
  expect(isNoted('대성목재 방문')).toBe(false);
  // A driver who was paid in cash must not take the note for a booking either.
  state.currentUser = USERS.staff;
  expect(isNoted('별빛식당 배너 3만원 현금 받음')).toBe(true);
  expect(isNoted('별빛식당 배너 배송')).toBe(false);
});

// The second column is a reading that must be among those offered; `undefined` means that there is
// none at all, as for money that is only expected or that was booked with its own sale.
test.each([
  ['하늘카페 78만원 입금', 'received 78'],
  ['하늘카페 잔금 120만원 입금완료', 'received 120'],
  ['하늘카페 돌출간판 120만원 입금', 'received 120'],
  ['하늘카페 수금 78만원', 'received 78'],
  ['하늘카페 잔금 78만원 입금 확인', 'received 78'],
  ['하늘카페 미수금 78만원', 'received 78'],
  ['하늘카페 78만원 입금 예정', undefined],
  ['내일 하늘카페 78만원 입금', undefined],
  ['하늘카페에서 5만원 송금', 'received 5'],
  ['하늘카페 관리실 30만원 입금', 'received 30'],
  ['미소치과 관리실 30만원 입금', 'received 30'],
  ['별빛식당 주방 30만원 입금', 'paid 30'],
  ['하늘카페에 5만원 송금', 'spent 5'],
  ['하늘카페 5만원 환불 입금', undefined],
  ['하늘카페 배너 3만원 현금 받음', undefined],
  // It may be the firm that sent it.
  ['하늘카페 목수 2품 56만원 송금', 'spent 56'],
  ['하늘카페 타일기사 60만원 줌', 'spent 60'],
  ['별빛식당 78만원 입금', 'paid 78'],
  ['별빛식당 계약금 50만원 받음', 'prepaid_in 50'],
  ['별빛식당 계약금 50 받음', 'prepaid_in 50'],
  ['미소치과 간판 잔금 230 입금됨', 'received 230'],
  ['미소치과 잔금 230 입금 예정', undefined],
  ['미소치과 볼트 50 받음', 'received 50'],
  ['미소치과 230 입금', 'received 230'],
  ['미소치과 간판 나머지 230만원 받음', 'received 230'],
  ['미소치과 계약금 100만원 입금', 'received 100'],
  ['미소치과 230만원 받음', 'received 230'],
  ['미소치과 간판 330만원 입금', 'received 330'],
  ['미소치과 배너 330만원 입금', undefined],
  ['하늘카페 120만원 완납', 'received 120'],
  ['하늘카페 150만원 중 50만원 받음', 'received 50'],
  ['하늘카페 돌출간판 잔금 120만원 중 50만원 입금', 'received 50'],
  ['미소치과 400만원 완납', 'received 330'],
])('the money of "%s" may be: %s', (line, truth) => {
  state.currentUser = USERS.admin;
  state.clients = ['하늘카페', '별빛식당', '미소치과'].map((name) =>
    aClient({ id: name, client_name: name }),
  );
  // The list is emptied and announced first, so the two jobs below are read against empty books
  // and not against what an earlier row left.
  state.events = [];
  announceAllRows();
  // The second job is still to come.
  state.events = [
    { ...quickEvent('하늘카페 돌출간판 120만원'), id: 'job' },
    { ...quickEvent('모레 미소치과 간판 교체 330만원'), id: 'planned' },
  ];
  announceAllRows();
  // Other readings may stand beside the expected one; without an expected one the list must be
  // empty.
  if (truth) expect(openIn(line)).toContain(truth);
  else expect(openIn(line)).toEqual([]);
  // The same line offers an employee nothing about money.
  state.currentUser = USERS.staff;
  expect(openIn(line), 'for an employee').toEqual([]);
});

// The columns are the line, the words for the expense and the part already paid. Goods on credit
// have 0 paid, while cash, card or transfer pays the whole sum. `undefined` stands for a line that
// must not be offered as an expense.
test.each([
  ['대성목재 합판 10장 45만원 외상', '대성목재 지출 450,000원', 0],
  ['대성목재 합판 10장 45만원 카드', '대성목재 지출 450,000원', 450_000],
  ['동화자재 석고보드 32만원 외상', '동화자재 지출 320,000원', 0],
  // What is owed or sent needs somebody, so the name is no goods here.
  ['한국아크릴 자재 33만원 외상', '한국아크릴 지출 330,000원', 0],
  ['한국아크릴 33만원 송금', '한국아크릴 지출 330,000원', 330_000],
  ['한양채널 채널 제작 88만원 외상', '한양채널 지출 880,000원', 0],
  ['출력소 현수막 5장 12만원 외상', '출력소 지출 120,000원', 0],
  ['폐기물 처리 35만원 현금', '지출 350,000원', 350_000],
  ['5만원 현금', '지출 50,000원', 50_000],
  ['점심 3만2천원', '지출 32,000원', 32_000],
  ['을지로 조명 사옴 8만원', '지출 80,000원', 80_000],
  ['박씨 일당 15만원', '지출 150,000원', 150_000],
  ['박씨 일당 15만원 아직 안 줌', '박씨 지출 150,000원', 0],
  // The guest sells nothing.
  ['미소치과 접대비 15만원', '지출 150,000원', 150_000],
  ['미소치과 개업 화환 10만원', '지출 100,000원', 100_000],
  ['미소치과 헌금 10만', '지출 100,000원', 100_000],
  ['미소치과 헌금함 10만', undefined, 0],
  ['미소치과 명절 선물세트 6만원', '지출 60,000원', 60_000],
  ['미소치과 개업 선물 화분 5만원', '지출 50,000원', 50_000],
  ['하늘카페 배너 5만원', undefined, 0],
  ['대성목재 방문', undefined, 0],
])('"%s" may be spent: "%s", of which %i is paid', (line, said, paid) => {
  state.currentUser = USERS.admin;
  state.clients = [aClient(), aClient({ id: 's', client_name: '대성목재', grade: 'partner' })];
  state.events = [];
  announceAllRows();
  const option = openMoneyIn(line).find(({ kind }) => kind === 'spent');
  // Covers both kinds of miss: an expense nobody expected fails, and so does an expected one that
  // isn't offered, since a text never equals `undefined`.
  if (!said || !option) return expect(option).toBe(said);
  const text = describeQuickEvent(line, undefined, option);
  expect(text).toContain(said);
  // The last column matters here only as zero or not: the words for money not yet handed over must
  // appear exactly when nothing is paid.
  expect(text.includes('아직 안 준 돈')).toBe(!paid);
});

// An old debt to a supplier is paid back, returned goods bring money in, and an old debt of a
// customer is carried over. The lunch of 32,000 is an expense, written as 3.2 ten thousands.
test.each([
  ['대성목재 작년 외상값 45만원', 'repaid 45'],
  ['대성목재 합판 반품 40만원', 'received 40'],
  ['새봄카페 작년 외상 50만원', 'carried 50'],
  ['내일 점심 3만2천원', 'spent 3.2'],
])('"%s" is nothing that was bought today, and may be: %s', (line, truth) => {
  state.currentUser = USERS.admin;
  state.clients = [aClient(), aClient({ id: 's', client_name: '대성목재', grade: 'partner' })];
  booksOf();
  announceAllRows();
  expect(openIn(line)).toContain(truth);
});

// The payment is set against a job of 3,300,000: after 1,000,000 there are 2,300,000 to come, the
// exact sum leaves 0, and 3,500,000 leaves 200,000 paid in advance.
test.each([
  [1_000_000, '이후 예정 2,300,000원'],
  [3_300_000, '남은 미수 0원'],
  [3_500_000, '선입금 200,000원'],
])('of %i won for a job of 3,300,000 that is to come, "%s" is told', (amount, left) => {
  state.currentUser = USERS.admin;
  // Emptied and announced before the job is read, so a row doesn't meet the job of the row before
  // it.
  state.events = [];
  announceAllRows();
  state.events = [{ ...quickEvent('모레 미소치과 간판 교체 330만원'), id: 'planned' }];
  announceAllRows();
  const party = '미소치과';
  expect(describeVoucher({ direction: 'collection', party, sum: amount, date: '' })).toContain(`→ ${left}`);
});

// Of 1,000,000 with 967,000 paid, 33,000 are left. With nothing paid the text names no rest, and
// with all paid nothing is added.
test.each([
  [0, ' (아직 안 준 돈)'],
  [967_000, ' (줄 돈 33,000원 남음)'],
  [1_000_000, ''],
])('of wages of a million with %i paid, the line says "%s"', (paid_amount, owed) => {
  const wages = { client_name: '박반장', payment_status: 'expense', expense_amount: 1_000_000, paid_amount };
  expect(describeExpense(anEvent(wages))).toBe(`박반장 지출 1,000,000원${owed}`);
});

test('money that is noted on the sheet of a day to come counts today, and the line says so', () => {
  const voucher = { direction: 'collection', party: '미소치과', sum: 10_000, date: today() } as const;
  expect(describeVoucher(voucher)).toMatch(/^미소치과/);
  // The voucher keeps today's date and only the day of the sheet moves four days on. The word for
  // today is put in front because the two differ.
  expect(describeVoucher(voucher, addDays(today(), 4))).toMatch(/^오늘 미소치과/);
});

// Against the 44,000 owed, a transfer of 44,000 leaves 0 and one of 20,000 leaves 24,000. The
// 80,000 paid by card for goods is told as an expense of its own and leaves the debt out.
test.each([
  ['대성아크릴 4만4천원 송금', '대성아크릴 지급 44,000원 → 남은 미지급 0원'],
  ['대성아크릴 포맥스 4만4천원 계좌이체함', '대성아크릴 지급 44,000원 → 남은 미지급 0원'],
  ['대성아크릴 외상값 2만원 보냄', '대성아크릴 지급 20,000원 → 남은 미지급 24,000원'],
  ['대성아크릴 포맥스 8만원 카드 결제', '대성아크릴 지출 80,000원'],
  ['대성아크릴 세금계산서 받음 4만4천원 송금', '대성아크릴 지급 44,000원 → 남은 미지급 0원'],
])('"%s" to a supplier who is owed 44,000 won is most likely: %s', (line, said) => {
  state.currentUser = USERS.admin;
  state.clients = [aClient({ client_name: '대성아크릴', grade: 'partner' })];
  state.events = booksOf(aDocument('purchase', 44_000, { party: '대성아크릴' }));
  announceAllRows();
  // The first reading offered is the one described, so the order of the list is tested along with
  // the words.
  expect(describeQuickEvent(line, undefined, openMoneyIn(line)[0])).toContain(said);
  expect(
    openMoneyIn(line).map(({ kind }) => kind),
    'from one who owes nothing',
  ).not.toContain('received');
});

// Money still to be sent, an invoice that has come in and returned goods each name a sum, yet
// neither a sale nor an expense may come of it.
test.each([
  '대성아크릴 4만4천원 송금 예정',
  '대성아크릴 세금계산서 4만4천원 받음',
  '대성아크릴 포맥스 4만4천원 반품',
])('"%s" books nothing by itself', (line) => {
  const { amount, expense_amount } = quickEvent(line);
  expect([amount ?? 0, expense_amount ?? 0]).toEqual([0, 0]);
});

// Two refusals: one for the role, whatever the text, and one for a line of blanks from somebody
// who may add jobs. Both answer false and leave the list of events empty.
test('a viewer adds nothing for everybody, and nobody adds nothing', async () => {
  state.events = [];
  state.currentUser = { id: 'v', name: '손님', role: 'viewer' };
  expect(await saveMobileQuickEvent('현수막 출력')).toBe(false);
  state.currentUser = { id: 's', name: '직원', role: 'staff' };
  expect(await saveMobileQuickEvent('   ')).toBe(false);
  expect(state.events).toEqual([]);
});

test('a job that neither this device nor the cloud has taken is no success', async () => {
  const kinds: unknown[] = [];
  // The wrapper takes the place of the real message: it notes the kind and doesn't call the
  // function it was handed.
  showToast.wrap('listen', (_, _message, kind) => void kinds.push(kind));
  // No store is loaded, as after a start that couldn't read it.
  const saving = saveMobileQuickEvent('현수막 출력');
  // Before any wait: afterwards the lists may be another firm's.
  expect(state.auditLogs.map((entry) => entry.target_title)).toEqual(['현수막 출력']);
  await saving;
  // Exactly one message, and an error: a success shown first and taken back later would fail here
  // too.
  expect(kinds).toEqual(['error']);
});
