/*
 * Pins the wording of the event notice, the day's route and the thank-you message, and the dates
 * and titles of follow-up events. One fixture job feeds most tests, which spread it into variants
 * instead of changing it. The notice and the route read the map address and the workspace name
 * from the shared state, so a test sets these before it builds a text, and the hook clears them
 * afterwards.
 */
import { afterEach, expect, test } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { aDocument, booksOf } from '../../../test/ledger';
import { occurrenceOn } from '../../books/recurrence';
import { state } from '../../core/state';
import { followUpOf, followUpPeriod } from './follow-up-event';
import { customerCareText, eventNoticeText, routeText } from './messenger-texts';

// The state outlives a test. Without the reset, the workspace name set for the notice would also
// head the route text, which expects the default name.
afterEach(() => {
  state.config = {};
  state.workspaceName = '';
});

/**
 * The start date and the times come from the fixture; the expected lines show them as 2026-03-10
 * and 09:00~10:00. The second half of the description, on the margin, must not turn up in any text
 * for the client.
 */
const job = anEvent({
  title: '[시공] 간판 교체',
  end_date: '2026-03-12',
  all_day: false,
  client_name: '하늘카페',
  contact_phone: '010-1234-5678',
  location: '마포 1',
  amount: 1_100_000,
  payment_status: 'billed',
  subtasks: [
    { text: '철거', done: true },
    { text: '설치', done: false },
  ],
  description: '야간, 마진 30%',
});

test('the notice of an event has its amount only for who may see money', () => {
  Object.assign(state.config, { naverMapSearchUrl: 'https://map.example/p/search/' });
  const lines = [
    '📋 [누브라 AI 비서 일정 안내]',
    '• 일정: [시공/설치] [시공] 간판 교체',
    '• 일시: 2026-03-10 ~ 2026-03-12 (09:00~10:00)',
    '• 거래처: 하늘카페',
    '• 연락처: 010-1234-5678',
    '• 장소/주소: 마포 1',
    '• 네이버지도: https://map.example/p/search/%EB%A7%88%ED%8F%AC%201',
    '• 금액: 1,100,000원 (청구완료)',
    '• 진행체크: ✅철거 / ⬜설치',
    '• 상세메모: 야간',
  ];
  expect(eventNoticeText(job, true).split('\n')).toEqual(lines);
  // Index 7 is the amount line. toSpliced returns a copy without it, so every other line must stay
  // the same for a reader without the right to see money.
  expect(eventNoticeText(job, false).split('\n')).toEqual(lines.toSpliced(7, 1));
  state.workspaceName = '한빛광고';
  expect(eventNoticeText(job, true)).toMatch(/^📋 \[한빛광고 일정 안내]/);
});

test('whoever collects on site reads what the client has already paid, also besides the job', () => {
  // The deposit is a document of its own here, and only the books bring it together with the job:
  // 1,100,000 less 300,000 leaves 800,000.
  const stored = booksOf(job, aDocument('prepaid_in', 300_000)).find(({ id }) => id === job.id)!;
  expect(eventNoticeText(stored, true)).toContain('1,100,000원 (선금 300,000원 받음 · 잔금 800,000원)');
  // Here the deposit stands on the job itself, and 1,100,000 less 500,000 leaves 600,000.
  const deposit = { ...job, paid_amount: 500_000, payment_status: 'partial' };
  expect(eventNoticeText(deposit, true)).toContain('(선금 500,000원 받음 · 잔금 600,000원');
});

test('a later visit of a repeating job, which is not billed yet, asks the client for no money', () => {
  // Ending on its first day makes each visit a single day, so the April notice shows one date and
  // no range.
  const monthly = anEvent({ ...job, end_date: job.start_date, recurrence_type: 'monthly' });
  expect(eventNoticeText(monthly, true)).toContain('• 금액: 1,100,000원');
  const april = eventNoticeText(monthly, true, occurrenceOn(monthly, '2026-04-10'));
  expect(april).toContain('• 일시: 2026-04-10');
  expect(april).not.toContain('금액');
});

test('the route separates its stops by an empty line', () => {
  Object.assign(state.config, { naverMapSearchUrl: 'https://map.example/p/search/' });
  // The first stop has no phone, place or memo: those lines are missing, and its client line keeps
  // a trailing space. Each number is a digit followed by the two code points that make it a keycap
  // emoji.
  expect(
    routeText('2026-03-10', [anEvent({ title: '실측', client_name: '미소치과' }), job]).split('\n'),
  ).toEqual([
    '🚗 [누브라 AI 비서 2026-03-10 방문·이동 동선 (2코스)]',
    '',
    '1\uFE0F\u20E3 [종일] 실측',
    '   • 거래처/연락처: 미소치과 ',
    '',
    '2\uFE0F\u20E3 [09:00] [시공] 간판 교체',
    '   • 거래처/연락처: 하늘카페 (010-1234-5678)',
    '   • 장소/주소: 마포 1',
    '   • 지도: https://map.example/p/search/%EB%A7%88%ED%8F%AC%201',
    '   • 메모: 야간',
  ]);
});

test('the thank-you message leaves out what the form lacks', () => {
  // A client of one space counts as no name, and a title that is only a tag leaves no subject, so
  // both fall back to general words.
  const facts = {
    title: '[상담]',
    client: ' ',
    sender: '김대표',
    date: '2026-03-10',
    time: '',
    place: '',
    amount: 0,
    memo: '',
  };
  const lines = customerCareText(facts).split('\n');
  expect(lines[2]).toBe('안녕하세요, 고객님! 김대표입니다 😊');
  // A name that already ends in the honorific doesn't get a second one.
  expect(customerCareText({ ...facts, client: '2층 사모님' })).toContain('안녕하세요, 2층 사모님! 김대표');
  expect(lines.slice(5, -1)).toEqual(['📌 주요 내용: 상담/방문', '📅 일 시: 2026-03-10', '']);
  // The tag, the price, the VAT remark and the copy mark all drop out of the title, which leaves
  // the bare item.
  const copied = { ...facts, title: '[시공] 간판 5만원 부가세 별도 (복제)' };
  const full = customerCareText({ ...copied, time: '09:00', amount: 50_000, memo: '1년 보증' });
  expect(full).toContain('📌 주요 내용: 간판\n');
  expect(full).toContain('(09:00)\n💰 안내 금액: 50,000원\n📝 전달 메모: 1년 보증\n\n');
});

test.each([
  ['1w', '2026-12-28', '2027-01-04', '[다음방문/수업] 간판 교체'],
  ['1m', '2026-01-31', '2026-03-03', '[월정기관리] 간판 교체'],
  ['6m', '2026-09-15', '2027-03-15', '[6개월점검] 간판 교체'],
  ['unknown', '2028-02-29', '2029-03-01', '[1주년만기/점검] 간판 교체'],
])('the follow-up %s of a job that ends on %s falls on %s', (key, end_date, start_date, title) => {
  // The period counts from the end date, as the start is 2026-01-01 in each row. A day that the
  // target month lacks runs over into the next: one month after January 31 is February 31, which
  // is March 3 in 2026. An unknown key means one year.
  const followUp = followUpOf({ ...job, start_date: '2026-01-01', end_date }, followUpPeriod(key));
  expect(followUp).toMatchObject({ start_date, title, client_name: '하늘카페' });
  expect(followUp.amount).toBeUndefined();
});
