/** Every way to change a job, times the ways to name it: the way changes nothing about what is to be done. */
import { expect, test } from 'vitest';
import { parseLocalKoreanCommand } from '../rules';

/** A Wednesday. */
const today = '2025-03-05';
/**
 * Only the first name occurs in the sentences below. The parser knows both, and vendorName must
 * still come out as the first.
 */
const parties = ['금성부동산', '대한아크릴'];
/**
 * The job is named with and without its work. The 오늘 in front is the day on which it stands, so
 * "오늘 금성부동산 실측 네시반으로" must still give an empty newDate.
 */
const JOBS = [
  '금성부동산 실측',
  '금성부동산',
  '금성부동산 간판 시공',
  '오늘 금성부동산 실측',
  '금성부동산 일정',
];

// Ways in one row are split at "|" and share one result. An empty newTime or newDate means that
// this part stays as it is. In "하루 당겨서 목요일에 하기로 했어요" the shift counts and the weekday is dropped,
// hence moveDays -1 and no newDate. What is told and not ordered gives isOrdered false.
test.each<[ways: string, action: string, params: object]>([
  [
    '네시반으로|네시반으로 옮겨줘|네시반으로 변경|4시반으로 미뤄줘|네시반으로 해줘|두시 말고 네시반|두시말고 네시반|2시말고 4시반으로|두시 아니고 네시반이야|2시에서 4시반으로',
    'update_event',
    { mode: 'reschedule', newTime: '16:30', newDate: '' },
  ],
  [
    '내일로|내일로 옮겨줘|내일로 변경|내일로 하자|오늘 말고 내일|오늘말고 내일로|오늘 아니고 내일|오늘에서 내일로|내일로 연기',
    'update_event',
    { mode: 'reschedule', newTime: '', newDate: '2025-03-06' },
  ],
  [
    '오늘 두시 말고 내일 네시|내일 4시로|내일 네시로 옮겨줘',
    'update_event',
    { mode: 'reschedule', newTime: '16:00', newDate: '2025-03-06' },
  ],
  [
    '하루 당겨서 목요일에 하기로 했어요|하루 앞당겨서 하재',
    'update_event',
    { mode: 'reschedule', moveDays: -1, isOrdered: false },
  ],
  [
    '일요일은 시끄럽다고 안된대 그담날로 해줘|일욜은 안된대 그담날로|그 다음날로 옮겨줘',
    'update_event',
    { mode: 'reschedule', moveDays: 1, isOrdered: false },
  ],
  [
    '미뤄서 금요일에 하기로 했어|목요일은 안된대 금요일로 해줘',
    'update_event',
    { mode: 'reschedule', newDate: '2025-03-07', isOrdered: false },
  ],
  [
    '45만 아니고 52만이래 고쳐줘|45에서 52로 올리기로 했으니까 고쳐놔|52만으로 올려|52만원으로 깎아주기로 했어',
    'update_event',
    { mode: 'amount', newPrice: 520_000 },
  ],
  ['취소|취소해줘|취소됐어|취소됨|지워줘|삭제|취소한대|안 한대', 'delete_event', {}],
  ['입금 취소해줘|수금 내역 지워줘', 'delete_event', { isInBooks: true, isLastCreated: true }],
  [
    '끝|끝남|끝났어|완료|납품 완료|납품함|납품했어|갖다줌|가져다 드렸어|완료했어|마쳤어|완료 처리해줘|완료로 바꿔줘|완료로 표시',
    'update_event',
    { mode: 'complete', isDone: true },
  ],
  [
    '완료 취소해줘|미완료로 바꿔줘|미완료 처리해줘|완료 표시 해제|완료 표시 지워줘',
    'update_event',
    { mode: 'complete', isDone: false },
  ],
])('%s', (ways, action, params) => {
  // The first row has 10 ways, so it parses 50 sentences in one test, which stops at the first
  // that fails.
  for (const job of JOBS)
    for (const way of ways.split('|')) {
      const text = `${job} ${way}`;
      // The row's title lists all its ways, so the message has to name the sentence that failed.
      // toMatchObject lets further params pass, such as keyword or week.
      expect(parseLocalKoreanCommand(text, { today, parties }), text).toMatchObject({
        action,
        params: { ...params, vendorName: '금성부동산' },
      });
    }
});

// 신정이라 gives the reason and must not be read as the client. Of the two days the last one is the
// goal: 10일, counted from 5 March, is 10 March.
test('a day that doesn’t suit takes no name with it', () => {
  expect(
    parseLocalKoreanCommand('내일 신정이라 금성부동산 안된대 10일로 바꿔줘', { today, parties }),
  ).toMatchObject({ params: { vendorName: '금성부동산', newDate: '2025-03-10' } });
});

// "두시 말고 네시" has no verb of moving, so the job may be new and `otherwise` carries it with the new
// time, 16:00. 옮겨줘 takes for granted that the job exists.
test('a job that isn’t in the calendar yet is proposed, unless it is ordered to be moved', () => {
  const read = (text: string) => parseLocalKoreanCommand(text, { today, parties });
  const job = { action: 'create_event', params: { title: '금성부동산 실측', startTime: '16:00' } };
  expect(read('금성부동산 실측 두시 말고 네시')).toMatchObject({ params: { otherwise: job } });
  expect(read('금성부동산 실측 네시로 옮겨줘')?.params).not.toHaveProperty('otherwise');
});
