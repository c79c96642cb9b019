/** Whatever was entered, and by whichever words, a new value changes that entry, and none is added. */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { USERS } from '../../test/fixtures';
import { booksOf } from '../../test/ledger';
import { announceAllRows } from '../core/data/derived';
import { state } from '../core/state';

import { clearConversation } from './conversation';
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
  '영수증 보니까 45만원이네',
  '금액 45만원으로 수정',
  '부가세가 빠져서 45만원으로 고쳐줘',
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

test('a sale that wasn’t paid stays a sale', async () => {
  await enter(ENTRIES[0].said);
  await correct('아 아직 돈 안 받았네 착각했어');
  expect(state.events).toMatchObject([{ amount: 400_000, payment_status: 'unpaid' }]);
});
