/*
 * Pins down which calendar date a Korean phrase means when it leaves the year, month or week open.
 * Phrases go through findDays with a fixed today, so results don't depend on the clock, and the
 * verb, particle or price beside the day has to tip it behind or ahead. One group also passes the
 * days found on to ownDays, which must drop those that only say what a payment is for.
 */
import { expect, test } from 'vitest';
import { findDays } from './days';
import { ownDays } from './looking';

/**
 * Three days in a row across the turn of the year, so that looking the wrong way lands in another
 * month or year: from 2027-01-01, 31일 is either 2026-12-31 or 2027-01-31.
 */
const [SATURDAY, NEW_YEARS_EVE, NEW_YEAR] = ['2027-01-02', '2026-12-31', '2027-01-01'];

// Near twins differ in one word to hold the order of checks in lookingAt: 끝냈어 is tested before the
// deadline 까지 and gives 1 January, but 완료 only after it, so 금요일까지 시공 완료 gives 8 January.
test.each([
  [SATURDAY, '안전표지 24만 월요일 납품', '2027-01-04'],
  [SATURDAY, '금요일까지 납품', '2027-01-08'],
  [SATURDAY, '금요일까지 시공 끝냈어', '2027-01-01'],
  [SATURDAY, '금요일까지 시공 완료', '2027-01-08'],
  [SATURDAY, '월요일 시공 완료', '2026-12-28'],
  [SATURDAY, '월요일 시공 예정', '2027-01-04'],
  [SATURDAY, '금요일로 잡았어 환풍구 공사 55만', '2027-01-08'],
  [SATURDAY, '월요일에 하기로 했어', '2027-01-04'],
  [SATURDAY, '간판 달았어 월요일에', '2026-12-28'],
  [SATURDAY, '월요일에 시트지 바꿨어', '2026-12-28'],
  [SATURDAY, '시공 월요일로 바뀌었어', '2027-01-04'],
  [SATURDAY, '금요일 2시 햇살요양원 실측', '2027-01-08'],
  [SATURDAY, '월요일 2시 방문 햇님유치원', '2027-01-04'],
  [SATURDAY, '월요일 2시 왔다식당 점검', '2027-01-04'],
  [SATURDAY, '월요일 2시 입금 확인 방문', '2027-01-04'],
  [SATURDAY, '월요일 한마음교회 방음', '2027-01-04'],
  [SATURDAY, '월요일 간판 달음', '2026-12-28'],
  [SATURDAY, '수요일 하늘카페 간판철거 20만', '2027-01-06'],
  [NEW_YEARS_EVE, '5일 납품', '2027-01-05'],
  [NEW_YEARS_EVE, '28일 시공 완료', '2026-12-28'],
  [NEW_YEARS_EVE, '5일에 한 도배', '2026-12-05'],
  [NEW_YEARS_EVE, '12월 29일 배너 납품했고 5만', '2026-12-29'],
  [NEW_YEARS_EVE, '28일 입금 30만원', '2026-12-28'],
  [NEW_YEARS_EVE, '월요일에 보내야 돼', '2027-01-04'],
  [NEW_YEARS_EVE, '5일까지 송금', '2027-01-05'],
  [NEW_YEARS_EVE, '28일 매출 30만원 등록해줘', '2026-12-28'],
  [NEW_YEAR, '31일까지 계단 논슬립', '2027-01-31'],
  [NEW_YEAR, '31일에 조명 시공했어', '2026-12-31'],
  [NEW_YEAR, '수요일에 준대', '2027-01-06'],
  [NEW_YEAR, '5월 10일 간판 30만원', '2027-05-10'],
  [NEW_YEAR, '청구서\n5월 10일 간판 30만원', '2026-05-10'],
  // A remark decides nothing, and what was paid ahead leaves the work ahead.
  [NEW_YEAR, '15일에 자재값 63만원 결제해야 돼 까먹으면 안 됨', '2027-01-15'],
  [NEW_YEAR, '15일에 63만원 보내야 함 왜케 많이 나왔냐', '2027-01-15'],
  [NEW_YEAR, '15일 자재값 63만원 결제 잊지 말자', '2027-01-15'],
  [NEW_YEAR, '20일에 배너 3만원 납품했는데 까먹고 있었네', '2026-12-20'],
  [NEW_YEAR, '720만에 계약했어 9일 착공이고 계약금 200만 받음', '2027-01-09'],
  [NEW_YEAR, '720만에 계약했어 9일부터 들어가고 계약금 200만 받음', '2027-01-09'],
  [NEW_YEAR, '9일 착공했고 계약금 200만 받음', '2026-12-09'],
])('on %s, "%s" is on %s', (today, text, day) => {
  expect(findDays(text, { today })[0]?.from).toBe(day);
});

/**
 * A Saturday, with the 28th two days ahead and its last occurrence in November.
 */
const TWO_DAYS_BEFORE = '2026-12-26';
test.each([
  ['28일 시공 완료', '2026-11-28', '2026-12-28'],
  ['28일에 시공했어', '2026-11-28', undefined],
  ['28일에 시공했으면 좋겠대', '2026-12-28', undefined],
  // That day is a Saturday itself.
  ['토요일에 시공했어', '2026-12-26', '2026-12-19'],
  ['토요일까지 시공', '2026-12-26', '2027-01-02'],
])('what was done has no day to come, and "%s" may be on %s or %s', (text, from, otherDay) => {
  const [day] = findDays(text, { today: TWO_DAYS_BEFORE });
  expect([day?.from, day?.otherDay]).toEqual([from, otherDay]);
});

// 3일 beside 연휴 is a length, giving the 24th to the 26th and not the 3rd.
test.each([
  ['추석 휴무 24~26일', '2026-09-24 2026-09-26'],
  ['일당 추석 전에 줘야 돼 23일로 잡아줘', '2026-09-23 2026-09-23'],
  ['추석 연휴 3일 휴무', '2026-09-24 2026-09-26'],
])('a holiday beside a day says what it is about: "%s"', (text, days) => {
  const [day] = findDays(text, { today: '2026-09-21' });
  expect(`${day?.from} ${day?.to}`).toBe(days);
});

test.each(['설 상품권 주문하기', '크리스마스 트리 30만원'])(
  'a holiday that names goods is no day: "%s"',
  (text) => expect(findDays(text, { today: NEW_YEAR })).toEqual([]),
);

// 설치할 is still to come while 받았어 tells of money that has moved, so ownDays returns an empty list
// instead of falling back on the day it was given.
test.each(['28일 쓸 거 25만원 선불로 보냈어', '금요일 설치할 간판 선금 50만원 받았어'])(
  'what it is for says nothing of when it was paid: "%s"',
  (text) => expect(ownDays(text, findDays(text, { today: NEW_YEAR }))).toEqual([]),
);

// 달았고 closes the first clause, so Monday falls back to 28 December while Friday, with no past verb
// behind it, goes on to 8 January.
test('each day follows the verb of its own clause', () => {
  const days = findDays('월요일에 간판 달았고 금요일에 배너 시공', { today: SATURDAY });
  expect(days.map(({ from }) => from)).toEqual(['2026-12-28', '2027-01-08']);
});
