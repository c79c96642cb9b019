/** Whatever was entered, and by whichever words, a new value changes that entry, and none is added. */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { aClient, USERS } from '../../test/fixtures';
import { aDocument, booksOf } from '../../test/ledger';
import { announceAllRows } from '../core/data/derived';
import { state } from '../core/state';

import { pressButton } from './button-actions';
import { buttonsOn, clearConversation, conversation, findMessage } from './conversation';
import { handleUserCommand } from './pipeline';

vi.mock('../core/store', async (original) => ({
  ...(await original<typeof import('../core/store')>()),
  saveChangesNow: () => Promise.resolve(),
}));
beforeAll(() => {
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {}, removeItem: () => {} });
  // No correction crosses a month, which is asked about.
  vi.useFakeTimers({ now: new Date('2026-05-20T09:00:00'), toFake: ['Date'] });
});
beforeEach(() => {
  clearConversation();
  Object.assign(state, { currentUser: USERS.admin, clients: [], memos: [] });
  booksOf();
  announceAllRows();
});

const ENTRIES = [
  { said: '별빛미용실 간판 40만원 받았어', party: '별빛미용실', goods: '간판', column: 'paid_amount' },
  {
    said: '우진목재에서 합판 40만원어치 외상으로 샀어',
    party: '우진목재',
    goods: '합판',
    column: 'expense_amount',
  },
  { said: '달님약국 썬팅 40만원', party: '달님약국', goods: '썬팅', column: 'amount' },
] as const;
const enter = async (said: string) => {
  for (const words of [said, '반영해']) await handleUserCommand(words);
};
const correct = async (said: string) => {
  const count = state.events.length;
  await enter(said);
  expect(state.events).toHaveLength(count);
};

test.each([
  '40만원 아니고 45만원이야',
  '40 말고 45만원이었어',
  '미안 45만원',
  'ㅋㅋ 아니다 45만원이었네 ㅠㅠ',
  '아니네 45만원임ㅋㅋ',
  '영수증 보니까 45만원이네',
  '금액 45만원으로 수정',
  '가격은 45만원에 해주기로 했어',
  'GOODS은 45만원',
  '부가세가 빠져서 45만원으로 고쳐줘',
  '아 맞다 만원 빼주기로 했지 45만으로 해줘',
  '계산 잘못했다 45만원',
  '사장님이 깎아달래서 45만원에 해줬어',
  'GOODS값 45만원으로 정정해줘',
  'PARTY 45만원으로 바꿔줘',
  'PARTY 거는 40만원이 아니라 45만원이었네 고쳐줘',
])('a sum: "%s"', async (words) => {
  for (const { said, party, goods, column } of ENTRIES) {
    clearConversation();
    booksOf();
    await enter(said);
    await correct(words.replace('PARTY', party).replace('GOODS', goods));
    expect(state.events.map((event) => event[column])).toEqual([450_000]);
  }
});

test.each([
  ['날짜 어제로 바꿔줘', { start_date: '2026-05-19' }],
  ['오늘이 아니라 월요일이었네', { start_date: '2026-05-18' }],
  ['PARTY 말고 누리건재였어', { client_name: '누리건재' }],
  ['카드 아니고 현금이었어', { payment_method: '현금' }],
  ['45만원이고 어제 거네 고쳐줘', { start_date: '2026-05-19' }],
])('another fact: "%s"', async (words, changed) => {
  for (const { said, party } of ENTRIES.slice(0, 2)) {
    clearConversation();
    booksOf();
    await enter(said);
    await correct(words.replace('PARTY', party));
    expect(state.events).toMatchObject([changed]);
  }
});

test('a wrong party of an entry from another day is corrected in that entry', async () => {
  booksOf(aDocument('purchase', 320_000, { party: '두레목재', date: '2026-05-19', id: 'the-bill' }));
  announceAllRows();
  await handleUserCommand('어제 적은 합판 32만원, 두레목재 아니고 삼나무상사야');
  const [first] = buttonsOn(conversation.get().messages.at(-1)!);
  expect(first).toMatchObject({ action: 'openVoucher', args: { id: 'the-bill' } });
});

test.each(['원장님', '목사님'])('%s, without a name, pays for the entry before', async (title) => {
  await enter(ENTRIES[2].said);
  await enter(`${title}이 10만원 먼저 주셨어`);
  expect(state.events).toContainEqual(
    expect.objectContaining({ client_name: '달님약국', paid_amount: 100_000, amount: 400_000 }),
  );
});

test('an earlier entry is named by its party, and another party or other goods mean none of them', async () => {
  await enter(ENTRIES[0].said);
  await enter(ENTRIES[1].said);
  await correct('별빛미용실은 40 아니고 45만원이었어');
  for (const words of ['배너 9만원으로 고쳐줘', '점심값 9만원으로 고쳐줘', '하나약국 간판 9만원으로 고쳐줘'])
    await correct(words);
  expect(state.events.map(({ amount, expense_amount }) => amount || expense_amount)).toEqual(
    expect.arrayContaining([450_000, 400_000]),
  );
});

test.each([
  ['별빛은 45만원이야', { amount: 450_000 }],
  ['간판 두 개래 80만원', { amount: 800_000 }],
  ['별빛거는 지워 안 한대', { is_deleted: true }],
  ['간판은 어제 날짜로해줘', { start_date: '2026-05-19' }],
  ['간판은 만원 더 받기로 했어', { amount: 410_000 }],
  // What was sold stays near its day.
  ['간판 날짜 18일로 고쳐줘', { start_date: '2026-05-18' }],
])('of two entries the one that is named in part: "%s"', async (words, changed) => {
  for (const said of [ENTRIES[0].said, '달님약국 썬팅 30만원']) await enter(said);
  await correct(words);
  expect(state.events).toMatchObject([changed, { amount: 300_000, start_date: '2026-05-20' }]);
  expect(state.events[1]!.is_deleted).toBeFalsy();
});

test.each([
  ['설치비 40만원이야', { amount: 400_000 }],
  ['40만원 받기로 했어', { amount: 400_000 }],
  ['4시래', { start_time: '16:00' }],
  ['금욜로바꿈', { start_date: '2026-05-22' }],
  ['안 가도 된대', { is_deleted: true }],
])('a job gets what it lacked: "%s"', async (words, changed) => {
  await enter('내일 3시 다솜공방 간판 설치');
  await correct(words);
  expect(state.events).toMatchObject([changed]);
});

test('of what the firm owes a part is paid, and goods and money that went back are their party’s', async () => {
  await enter(ENTRIES[1].said);
  await enter('10만원만 먼저 줬어');
  expect(state.events[0]).toMatchObject({ paid_amount: 100_000 });
  await handleUserCommand('2장 반품했어 5만6천원');
  expect(JSON.stringify(conversation.get().messages.at(-1)?.blocks)).toContain('우진목재');
});

test.each([
  ['오후꺼는 5시로', ['10:00', '17:00']],
  ['공방은 11시래', ['11:00', '14:00']],
  ['내일거 하루씩 미뤄', ['10:00', '14:00']],
])('of two jobs on one day the one that is meant: "%s"', async (words, times) => {
  for (const said of ['내일 10시 다솜공방 실측', '내일 2시 달님약국 썬팅']) await enter(said);
  await handleUserCommand(words);
  expect(state.events.map(({ start_date, start_time }) => [start_date, start_time])).toEqual(
    times.map((time) => ['2026-05-21', time]),
  );
});

test('all jobs of a day are called off, whatever the reason', async () => {
  for (const said of ['내일 10시 다솜공방 실측', '내일 2시 달님약국 썬팅', '내일꺼 다취소 비온대'])
    await enter(said);
  await handleUserCommand('응');
  expect(state.events).toMatchObject([{ is_deleted: true }, { is_deleted: true }]);
});

test('the sum with its VAT is the same money, and the parts of a sum are no new one', async () => {
  for (const [words, amount] of [
    ['부가세 별도라 44만원', 440_000],
    ['10만원은 카드 30만원은 현금', 400_000],
  ] as const) {
    clearConversation();
    booksOf();
    for (const said of [ENTRIES[2].said, words]) await enter(said);
    expect(state.events).toMatchObject([{ amount }]);
  }
});

test('the price of the whole job is no correction of its deposit', async () => {
  for (const said of ['달님약국 계약금 30만원 받았어', '총 120만이야']) await enter(said);
  expect(state.events[0]).toMatchObject({ paid_amount: 300_000 });
  clearConversation();
  booksOf();
  for (const said of [ENTRIES[2].said, '거기 10만원 받았어', '총액은 45만원이야']) await enter(said);
  expect(state.events.map(({ amount }) => amount || 0).toSorted()).toEqual([0, 450_000]);
});

test('a contract that is called off takes no receipt of its deposit with it', async () => {
  booksOf(aDocument('prepaid_in', 1_000_000, { party: '다솜공방', memo: '계약금' }));
  announceAllRows();
  for (const words of ['다솜공방 계약 취소됐어', '응']) await handleUserCommand(words);
  expect(state.events[0]!.is_deleted).toBeFalsy();
});

test('where the words fit several entries, nothing is deleted before the user has chosen', async () => {
  for (const said of ['새봄약국 간판 40만원', '달님약국 썬팅 30만원', '약국 거 하나 취소됐어'])
    await enter(said);
  expect(state.events.map((event) => Boolean(event.is_deleted))).toEqual([false, false]);
});

test.each([
  ['반만 먼저 받았어', 200_000],
  ['계약금10 받았어', 100_000],
  ['일부만 받았어', 0],
])('a part of its price has come: "%s"', async (words, paid) => {
  await enter(ENTRIES[2].said);
  await handleUserCommand(words);
  const card = conversation.get().messages.at(-1);
  const [button] = buttonsOn(card).filter(({ action }) => action === 'bookEntry');
  if (button) await pressButton(card!.id, button);
  expect(state.events[0]!.paid_amount || 0).toBe(paid);
});

test.each([
  '2만원 썼어',
  '주유 7만 카드',
  '월세 66만 이체',
  '점심 3만원만 썼어',
  '또 20만원',
  '서진잉크 잉크 4통 카드 긁었다 22만4천원',
  '토요일에 현정이네 손잡이 바꿔주기로 함 8만원',
])('a new matter is no correction: "%s"', async (words) => {
  for (const { said } of ENTRIES) {
    clearConversation();
    booksOf();
    await enter(said);
    for (const turn of [words, '반영해']) await handleUserCommand(turn);
    expect(state.events.some((event) => (event.amount || event.expense_amount) === 400_000)).toBe(true);
  }
});

test.each(['김반장 일당 20만원', '김반장 일당 20만원 줬어', '김반장 20만원 줬어'])(
  'who is paid again is paid twice: "%s"',
  async (words) => {
    await enter('김반장 일당 18만원 줬어');
    await enter(words);
    expect(state.events.map((event) => event.paid_amount)).toEqual([200_000, 180_000]);
  },
);

test('of two wages, the day tells which one is corrected', async () => {
  for (const said of ['이기사 5월 19일 일당 15만원 줬어', '이기사 일당 15만원 줬어']) await enter(said);
  await correct('이기사 5월 19일 일당 17만원으로 고쳐줘');
  expect(new Map(state.events.map((event) => [event.start_date, event.expense_amount]))).toEqual(
    new Map([
      ['2026-05-19', 170_000],
      ['2026-05-20', 150_000],
    ]),
  );
});

test('a sale that wasn’t paid stays a sale', async () => {
  await enter(ENTRIES[0].said);
  await correct('아 아직 돈 안 받았네 착각했어');
  expect(state.events).toMatchObject([{ amount: 400_000, payment_status: 'unpaid' }]);
});

const JOBS = [
  { said: '내일 10시 푸른솔치과 간판 설치', kind: '치과' },
  { said: '내일 10시 해오름헬스 타일 시공', kind: '헬스장' },
  { said: '내일 10시 다솜공방 실측', kind: '공방' },
] as const;
const REASONS = [
  '',
  '비 온대 ',
  '자재가 덜 와서 ',
  '내일은 쉬는 날이라 ',
  '비 온다네.. ',
  '내일 못 간다고 했어 ',
  '급한 일이 생겨서 ',
];
const enterJob = async (said: string) => {
  clearConversation();
  booksOf();
  for (const words of [said, '응']) await handleUserCommand(words);
  expect(state.events).toMatchObject([{ start_date: '2026-05-21', start_time: '10:00' }]);
};

test.each<[words: string, changed: object, isAsked?: 'asked']>([
  ['모레로 미뤄줘', { start_date: '2026-05-22', start_time: '10:00' }],
  ['월요일로 넘겨야겠어', { start_date: '2026-05-25' }],
  ['KIND 월요일에 하기로 했어', { start_date: '2026-05-25' }, 'asked'],
  ['모레 같은 시간에 가', { start_date: '2026-05-22', start_time: '10:00' }, 'asked'],
  ['월요일 같은 시간으로 미뤘어', { start_date: '2026-05-25', start_time: '10:00' }],
  ['3시로 바꿔줘', { start_date: '2026-05-21', start_time: '15:00' }],
  ['KIND에서 모레로 미루자고 하시네요', { start_date: '2026-05-22' }],
  ['손님이 하루 미루자네', { start_date: '2026-05-22' }],
  ['하루 미뤄야 될 것 같아', { start_date: '2026-05-22' }],
  ['한 주 뒤로 밀렸어', { start_date: '2026-05-28' }],
  ['3일 늦춰졌어', { start_date: '2026-05-24' }],
  ['오늘 5시에 오래', { start_date: '2026-05-20', start_time: '17:00' }, 'asked'],
  ['그거 월요일에 한 거야', { start_date: '2026-05-18' }, 'asked'],
  ['목요일 아니고 금요일', { start_date: '2026-05-22' }],
  ['오늘 KIND 완료로 바꿔줘', { start_date: '2026-05-21', is_done: true }, 'asked'],
])('the job that was just entered, whatever the reason: "%s"', async (words, changed, isAsked) => {
  for (const { said, kind } of JOBS)
    for (const reason of REASONS) {
      await enterJob(said);
      await handleUserCommand(reason + words.replace('KIND', kind));
      if (isAsked) {
        expect([reason, ...state.events]).toMatchObject([reason, { start_date: '2026-05-21' }]);
        await handleUserCommand('응');
      }
      expect([reason, ...state.events]).toMatchObject([reason, changed]);
    }
});

test.each(['그거 취소해줘 딴데서 한대', '내일 KIND 취소됐어', '비 온대서 취소래', 'KIND 안 하기로 했대'])(
  'it is called off: "%s"',
  async (words) => {
    for (const { said, kind } of JOBS) {
      await enterJob(said);
      for (const turn of [words.replace('KIND', kind), '응']) await handleUserCommand(turn);
      expect(state.events).toMatchObject([{ is_deleted: true }]);
    }
  },
);

test.each([
  '서윤카페 월요일로 미뤄졌대',
  '별빛미용실 시공 토욜로 미뤄짐 | 응',
  '비 온대 서윤카페는 월요일로',
  '월요일에 은행 가야 돼',
  '월요일에 배너 달기로 했어',
  '모레 3시 미팅',
  '배너 취소됐대 지워줘',
  '월요일에 뭐 있어?',
  '오늘 브리핑 해줘',
  '모레 일정',
  '오늘 매출 정리해줘',
])('another matter leaves it as it is: "%s"', async (words) => {
  state.clients = [aClient({ client_name: '별빛미용실' })];
  for (const { said } of JOBS) {
    await enterJob(said);
    const before = { ...state.events[0] };
    for (const turn of words.split(' | ')) await handleUserCommand(turn);
    expect(state.events[0]).toEqual(before);
  }
});

test.each(['오늘 브리핑 해줘', '내일 일정'])('"%s" leaves a card that waits as it is', async (words) => {
  await handleUserCommand('모레 3시 다솜공방 실측');
  const { id } = conversation.get().messages.at(-1)!;
  await handleUserCommand(words);
  expect(findMessage(id)?.values).toMatchObject({ date: '2026-05-22', time: '15:00' });
});

test.each(['깎아달래서 75만원에 하기로 했어', '조명 하나 추가해서 75만원이야', '75만원으로 바꿔줘'])(
  'its price: "%s"',
  async (words) => {
    for (const said of ['모레 다솜공방 간판 시공 80만원', '다솜공방 간판 80만원 외상']) {
      clearConversation();
      booksOf();
      for (const turn of [said, '응', words, '반영해']) await handleUserCommand(turn);
      expect(state.events).toMatchObject([{ amount: 750_000 }]);
    }
  },
);

test.each([
  ['금요일로 미뤄달래', '22'],
  ['사장님 출장이라 다음주 월요일에 보내준대', '25'],
  ['아 내일은 쉬는날이라 금요일에 준대', '22'],
])('money that was promised comes later: "%s"', async (words, day) => {
  for (const turn of ['다솜공방 잔금 70만원 내일 준대', '응', words]) await handleUserCommand(turn);
  expect(state.events).toMatchObject([{ start_date: `2026-05-${day}`, amount: 0 }]);
});

test('the rest after a part payment is remembered with its party and what is left', async () => {
  booksOf(aDocument('sales', 600_000, { party: '하늘카페' }));
  for (const turn of ['하늘카페에서 40만 입금', '응', '나머진 5월 29일에 준다네요', '응'])
    await handleUserCommand(turn);
  const reminder = { start_date: '2026-05-29', title: expect.stringMatching(/하늘카페.*20만원/), amount: 0 };
  expect(state.events).toMatchObject([{}, {}, reminder]);
});

test('when a bill is paid is told of its party and its sum', async () => {
  for (const [said, words, title] of [
    [ENTRIES[1].said, '금요일에 보내줄게', '우진목재 400,000원'],
    ['모레 다솜공방 간판 시공 80만원', '금요일에 준대', '다솜공방 800,000원'],
  ] as const) {
    clearConversation();
    booksOf();
    for (const turn of [said, '반영해', words, '응']) await handleUserCommand(turn);
    expect(state.events.find((event) => event.title.includes(title))).toMatchObject({
      start_date: '2026-05-22',
    });
  }
});

test.each(['30만원만 들어왔네', '간판 30만원만 받았어'])(
  'of money that was noted as received only a part has come: "%s"',
  async (words) => {
    await enter(ENTRIES[0].said);
    await correct(words);
    expect(state.events).toMatchObject([{ amount: 300_000 }]);
  },
);

test.each([
  ['이기사 일당 17만 5천원', '17만 5천원', 175_000],
  ['이기사 17만원 일당', '10만원', 100_000],
])('%s that was promised is still a wage when %s are paid', async (wage, sum, amount) => {
  await enter(`${wage} 줘야 돼`);
  await handleUserCommand(`${sum} 줬어`);
  expect(conversation.get().ledgerDraft).toMatchObject({ vendorName: '이기사', itemName: '일당', amount });
});

test.each([
  ['푸른환경 25만원 보냈어', 250_000],
  ['10만원 먼저 보냈어', 100_000],
])('of money that was promised, as much is paid as is said: "%s"', async (words, amount) => {
  await enter('폐기물 처리비 25만원 푸른환경에 다음 주까지 주기로 했어');
  await handleUserCommand(words);
  expect(conversation.get().ledgerDraft).toMatchObject({ vendorName: '푸른환경', amount });
});

test('a bill that was just noted is paid, and the same is sold to another', async () => {
  await enter(ENTRIES[1].said);
  await enter('그거 지금 바로 보냈어');
  expect(state.events[0]).toMatchObject({ paid_amount: 400_000 });
  clearConversation();
  booksOf();
  await enter(ENTRIES[0].said);
  await enter('하나약국은 9만원이었어');
  expect(state.events.map(({ client_name, amount }) => [client_name, amount])).toEqual(
    expect.arrayContaining([['하나약국', 90_000]]),
  );
});

test.each([
  [
    '별빛미용실 배너 6만원 외상',
    '하나약국도 똑같이',
    { client_name: '하나약국', amount: 60_000, paid_amount: 0 },
  ],
  [
    '별빛미용실 배너 6만원 외상',
    '명함도 4만원',
    { client_name: '별빛미용실', amount: 40_000, paid_amount: 0 },
  ],
  ['김반장 일당 20만원 줬어', '이반장은 18만원', { client_name: '이반장', expense_amount: 180_000 }],
  ['점심 3만2천원 카드', '커피도 9천원', { expense_amount: 9000 }],
  ['톨비 4800원', '올때도 4800원', { expense_amount: 4800 }],
  [
    '우진목재 합판 3장 9만원 샀어',
    '한 장 더 샀네 3만원',
    { client_name: '우진목재', expense_amount: 30_000 },
  ],
  ['어제 주차 5천원', '오늘도 5천원', { start_date: '2026-05-20', expense_amount: 5000 }],
  ['모레 9시 라온카페 주방 타일 45만원', '오후에는 하나약국 실측', { start_date: '2026-05-22' }],
  ['금요일 10시 가람분식 실측', '하나약국도 같은 날 2시', { start_date: '2026-05-22', start_time: '14:00' }],
])('"%s", and "%s": what is left out is as before', async (first, then, entry) => {
  await enter(first);
  const before = state.events.map((event) => ({ ...event }));
  await enter(then);
  const { length } = before;
  expect(state.events).toHaveLength(length + 1);
  expect(state.events).toEqual(expect.arrayContaining([...before, expect.objectContaining(entry)]));
});

test('the job that was entered while an older entry’s card waits is the one that is moved', async () => {
  for (const words of ['별빛미용실 메뉴판 22만원 받았어', '내일 2시 가람분식 실측', '응'])
    await handleUserCommand(words);
  await handleUserCommand('비 온대서 모레로 미뤄야 될 것 같아');
  expect(state.events).toMatchObject([{ title: '가람분식 실측', start_date: '2026-05-22' }]);
});

test('an owed price that is corrected by what has come is paid', async () => {
  await enter('별빛미용실 배너 6만원 외상');
  await correct('아니 7만원 받았어');
  expect(state.events).toMatchObject([{ amount: 70_000, paid_amount: 70_000 }]);
});

test('the site that something was bought for is no supplier', async () => {
  await enter(ENTRIES[1].said);
  await correct('그거 별빛미용실 현장 거야');
  expect(state.events).toMatchObject([{ client_name: '우진목재' }]);
});

test('a word that points to somebody is no name and no goods', async () => {
  await enter('그 집 25만원으로 해줘');
  expect(state.events).toEqual([]);
});

test.each(['우리', '저희'])('%s is the firm, and not who was spoken of last', async (we) => {
  await enter(ENTRIES[0].said);
  await enter(`${we} 직원 회식 금요일 7시`);
  await handleUserCommand(`${we} 사무실 와이파이 비번은 sign2027이야 기억해`);
  expect(state.events).toContainEqual(expect.objectContaining({ title: `${we} 직원 회식`, client_name: '' }));
  expect(state.memos).toMatchObject([{ content: `${we} 사무실 와이파이 비번은 sign2027이야` }]);
});

test('who can’t come at the day of his only job has it moved, once that is confirmed', async () => {
  for (const words of ['내일 못 간다고 했어 모레 같은 시간에 가', '비 와서 모레 하기로 했어']) {
    await enterJob(JOBS[0].said);
    clearConversation();
    await handleUserCommand(`푸른솔치과 ${words}`);
    expect(state.events).toMatchObject([{ start_date: '2026-05-21' }]);
    await handleUserCommand('응');
    expect(state.events).toMatchObject([{ start_date: '2026-05-22' }]);
  }
});

test('a weekday is the one nearest to the job’s own day', async () => {
  for (const [words, day] of [
    ['목요일로 바꿔줘', '28'],
    ['월요일로 미뤄줘', '2026-06-01'],
    ['금요일로 당겨줘', '22'],
  ] as const) {
    clearConversation();
    booksOf();
    for (const turn of ['다음주 화요일 2시 다솜공방 실측', '응', words]) await handleUserCommand(turn);
    expect(state.events[0]!.start_date).toContain(day);
  }
});
