/** Conversations with a model that answers well, badly, late or not at all: what the books hold in the end. */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { aClient, anEvent, USERS } from '../../test/fixtures';
import { aDocument, booksOf, PARTY } from '../../test/ledger';
import { type ModelReply, type ModelServer, startModelServer } from '../../test/model-server';
import { multiAiProviders } from '../ai-engine/api';
import { computePartySignedBalance } from '../books/rules/ledger/ledgers';
import { announceAllRows } from '../core/data/derived';
import { state } from '../core/state';
import { addDays, today } from '../core/values/dates';
import { clearConversation, conversation } from './conversation';
import { executeParsedIntent } from './dispatch';
import { intent } from './intent';
import { handleUserCommand } from './pipeline';

// There is no disk in this process.
vi.mock('../core/store', async (original) => ({
  ...(await original<typeof import('../core/store')>()),
  saveChangesNow: () => Promise.resolve(),
}));

let models: ModelServer;
beforeAll(async () => {
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => void stored.set(key, text),
    removeItem: (key: string) => void stored.delete(key),
  });
  models = await startModelServer();
  models.redirectSettings();
  await multiAiProviders.verifyAndSaveAnyKey(`AIza${'c'.repeat(35)}`);
});
afterAll(() => models.stop());

const BRANCH = `${PARTY} 2호점`;
const OTHER = '정우건업';
const ALIKE = '(주)정우건설';
const VISIT = {
  id: 'visit-1234',
  title: `${OTHER} 실측`,
  client_name: OTHER,
  start_date: addDays(today(), 1),
};
const JOB = {
  id: 'job-1234-5678',
  title: `${PARTY} 시공`,
  client_name: PARTY,
  start_date: addDays(today(), 2),
};

beforeEach(() => {
  models.reset();
  clearConversation();
  const clients = [PARTY, BRANCH, OTHER, ALIKE].map((client_name) => aClient({ client_name }));
  Object.assign(state, { currentUser: USERS.admin, clients, memos: [] });
  booksOf(
    aDocument('sales', 1_000_000, { date: today() }),
    aDocument('sales', 500_000, { date: today(), party: OTHER }),
  );
  state.events = [...state.events, anEvent(VISIT), anEvent(JOB)];
  announceAllRows();
});

const messages = () => conversation.get().messages;
const textsSince = (count: number) => JSON.stringify(messages().slice(count));
const balances = () => [PARTY, OTHER].map((party) => computePartySignedBalance(party, true));

const says = (reply: string, action = 'none', params = {}): { json: unknown } => ({
  json: { reply, action, params },
});
const books = (entry: object) => says('등록했습니다', 'create_ledger_entry', { ledgerEntry: entry });
const RECEIVED = {
  entryType: 'collection',
  vendorName: PARTY,
  amount: 200_000,
  date: today(),
  autoExecute: true,
};
const SOLD = { entryType: 'sales', vendorName: PARTY, itemName: '간판', amount: 500_000, date: today() };

type Turn = string | readonly [said: string, reply: ModelReply];
async function talk(turns: readonly Turn[]): Promise<void> {
  for (const turn of turns) {
    const [said, reply] = typeof turn === 'string' ? [turn, { status: 500 }] : turn;
    models.script('gemini', reply);
    await handleUserCommand(said);
  }
}

const CAME = `${PARTY}에서 돈 20만원 왔대나봐`;
const OTHER_CAME = `${OTHER}에서 돈 20만원 왔대나봐`;
const MADE: Turn = [`${PARTY} 간판 하나 또 해줬어 50만원`, books(SOLD)];
const HALF = '근데 그거 반값으로 해주기로 했는데';
const YES = '반영해';

test.each([`${PARTY}3`, PARTY])(
  'whose a longer name is, the user says, whatever the model reads: %s',
  async (meant) => {
    const before = new Set(state.events.map(({ id }) => id));
    await talk([[`${PARTY}3에서 돈 20만원 왔대나봐`, books(RECEIVED)], [meant, books(RECEIVED)], YES]);
    const booked = state.events.filter(({ id }) => !before.has(id));
    expect(booked).toMatchObject([{ client_name: meant, paid_amount: 200_000 }]);
  },
);

test.each<[string, readonly Turn[], number, number]>([
  ['right', [[CAME, books(RECEIVED)], YES], 800_000, 500_000],
  ['not confirmed', [[CAME, books(RECEIVED)]], 1_000_000, 500_000],
  ['a nod', [[CAME, books(RECEIVED)], '응'], 800_000, 500_000],
  [
    'talk around it',
    [[CAME, `네!\n\`\`\`json\n${JSON.stringify(books(RECEIVED).json)}\n\`\`\`\n감사합니다`], YES],
    800_000,
    500_000,
  ],
  ['no sum', [[CAME, books({ ...RECEIVED, amount: undefined })], YES], 1_000_000, 500_000],
  [
    'misnamed fields',
    [[CAME, books({ type: 'collection', client: PARTY, price: 200_000 })], YES],
    1_000_000,
    500_000,
  ],
  [
    'an action that isn’t one',
    [[CAME, says('입금 등록 완료', 'add_payment', RECEIVED)], YES],
    800_000,
    500_000,
  ],
  ['a sum as text', [[CAME, books({ ...RECEIVED, amount: '20만원' })], YES], 800_000, 500_000],
  ['20 for 20만', [[CAME, books({ ...RECEIVED, amount: 20 })], YES], 800_000, 500_000],
  ['ten times the sum', [[CAME, books({ ...RECEIVED, amount: 2_000_000 })], YES], 800_000, 500_000],
  [
    'ten times the sum, corrected',
    [[CAME, books({ ...RECEIVED, amount: 2_000_000 })], '아니 30만원', YES],
    700_000,
    500_000,
  ],
  [
    'VAT within its sum',
    [
      [
        `${PARTY} 현수막 또 해줬지 5만원 부가세 별도`,
        books({ ...SOLD, amount: 55_000, vatMode: 'inclusive' }),
      ],
      YES,
    ],
    1_055_000,
    500_000,
  ],
  [
    'half of what is said',
    [[`${PARTY}에서 50만원인데 절반만 왔대나봐`, books({ ...RECEIVED, amount: 250_000 })], YES],
    750_000,
    500_000,
  ],
  [
    'somebody new beside a client',
    [
      [
        `${PARTY} 소개로 온 새봄분식 현수막 해줬지 5만원`,
        books({ ...SOLD, vendorName: '새봄분식', amount: 50_000 }),
      ],
      YES,
    ],
    1_000_000,
    500_000,
  ],
  [
    'the branch for the firm',
    [[`${PARTY} 현수막 하나 해줬지 7만원`, books({ ...SOLD, vendorName: BRANCH, amount: 70_000 })], YES],
    1_070_000,
    500_000,
  ],
  [
    'a client that sounds alike',
    [[OTHER_CAME, books({ ...RECEIVED, vendorName: ALIKE })], YES],
    1_000_000,
    300_000,
  ],
  ['corrected by talk', [MADE, [HALF, says('네, 25만원으로 하겠습니다.')], YES], 1_000_000, 500_000],
  [
    'corrected by a claim',
    [MADE, ['부가세는 빼야지', says('네, 뺐습니다.')], '등록해줘', YES],
    1_000_000,
    500_000,
  ],
  [
    'corrected by talk, then by a card',
    [MADE, [HALF, says('네, 25만원이요.')], [YES, books({ ...SOLD, amount: 250_000 })], YES],
    1_250_000,
    500_000,
  ],
  ['corrected by a card', [MADE, [HALF, books({ ...SOLD, amount: 250_000 })], YES], 1_250_000, 500_000],
  ['no answer to a correction', [MADE, [HALF, { status: 500 }], YES], 1_000_000, 500_000],
  ['done without an action', [[CAME, says('등록했습니다.')]], 1_000_000, 500_000],
  ['done without an action, confirmed', [[CAME, says('등록했습니다.')], YES], 800_000, 500_000],
  [
    'cut off',
    [
      [CAME, '{"reply":"등록했습니다","action":"create_ledger_entry","params":{"ledgerEntry":{"amount":2000'],
      YES,
    ],
    800_000,
    500_000,
  ],
  [
    'two at once',
    [
      [
        `${PARTY}는 20만원 왔고 ${OTHER}도 왔다던데`,
        JSON.stringify([books(RECEIVED).json, books(RECEIVED).json]),
      ],
      YES,
    ],
    1_000_000,
    500_000,
  ],
  [
    'the last entry again',
    [[CAME, books(RECEIVED)], YES, ['고마워 수고했어', books(RECEIVED)]],
    800_000,
    500_000,
  ],
  ['nothing', [[CAME, '']], 1_000_000, 500_000],
  // Without a model, and by words that are said of other things too.
  ['넣었대', [`${PARTY} 사장님 20만원 넣었대`, YES], 800_000, 500_000],
  ['찍혔어', [`${PARTY} 20만원 찍혔어`, '응'], 800_000, 500_000],
  ['송금 왔어', [`${PARTY} 송금 20만원 왔어`, YES], 800_000, 500_000],
  ['쪽에서', [`${PARTY} 쪽에서 20만원 보냈어`, YES], 800_000, 500_000],
])('%s', async (_, turns, balance, otherBalance) => {
  await talk(turns);
  expect(balances()).toEqual([balance, otherBalance]);
});

test('what the firm has spent is not booked for the client who was spoken of', async () => {
  const spent = { entryType: 'purchase', itemName: '폐기물 처리비', amount: 120_000, date: today() };
  const said = '폐기물 처리비 12만원 나감';
  await talk([[CAME, books(RECEIVED)], YES, [said, books(spent)], YES]);
  expect(computePartySignedBalance(PARTY, false)).toBe(0);
  await talk([[said, books(spent)], ['대한환경', books({ ...spent, vendorName: '대한환경' })], YES]);
  const booked = state.events.find(({ client_name }) => client_name === '대한환경');
  expect(booked).toMatchObject({ expense_amount: 120_000 });
});

test('the 3일 of three days of wages is no day of the books', async () => {
  const wages = { entryType: 'purchase', vendorName: '김반장', amount: 750_000, date: today() };
  await talk([['김반장 인건비 3일 75만원 계좌로 쏨', books(wages)], YES]);
  expect(state.events.find(({ client_name }) => client_name === '김반장')?.start_date).toBe(today());
});

test('what is said while a model thinks books neither the card it may correct nor the one to come', async () => {
  const late = async (first: readonly Turn[], said: string, reply: { json: unknown }, next: string) => {
    clearConversation();
    await talk(first);
    let answer = () => {};
    const after = new Promise<void>((resolve) => {
      answer = resolve;
    });
    const { length } = models.requests;
    models.script('gemini', { ...reply, after });
    const asked = handleUserCommand(said);
    await expect.poll(() => models.requests.length).toBeGreaterThan(length);
    await talk([next]);
    answer();
    await asked;
    await talk([YES]);
  };
  await late([MADE], HALF, says('네, 25만원으로 하겠습니다.'), YES);
  await late([], CAME, books(RECEIVED), `${OTHER} 10만원 입금됐어`);
  await late(
    [],
    `${PARTY} 배너 5만원 넣어줘`,
    books({ ...SOLD, itemName: '배너', amount: 50_000, autoExecute: true }),
    '취소',
  );
  expect(balances()).toEqual([1_000_000, 500_000]);
});

test.each<[string, string, ReturnType<typeof says>, object]>([
  [
    'day',
    `다음달 5일쯤 ${PARTY} 간판 달러 가야 돼`,
    says('', 'create_event', { title: '간판', vendorName: PARTY, date: addDays(today(), 1) }),
    { title: '간판', start_date: expect.stringMatching(/-05$/) },
  ],
  [
    'client',
    `모레 ${OTHER} 들러서 이것저것 보고 오려고`,
    says('', 'create_event', { title: `${PARTY} 방문`, vendorName: PARTY, date: addDays(today(), 2) }),
    { title: `${OTHER} 방문`, client_name: OTHER },
  ],
  [
    'event',
    `${OTHER} 사장님이 하루 늦게 와달래`,
    says('', 'update_event', { eventId: JOB.id, newDate: addDays(today(), 2) }),
    { ...JOB, id: VISIT.id, title: VISIT.title, client_name: OTHER },
  ],
])('a job’s %s is the one that was said, whatever the model read', async (_, said, reply, expected) => {
  await talk([[said, reply], '응']);
  expect(state.events).toContainEqual(expect.objectContaining(expected));
  expect(state.events).toContainEqual(expect.objectContaining(JOB));
});

test('a job moves to the day and the time that a model wrote in short', async () => {
  const day = addDays(today(), 4);
  const order = { eventId: JOB.id, newDate: day.replaceAll('-0', '-'), newTime: '9:30' };
  await talk([[`${PARTY} 시공 그거 다른 날에 해야겠더라`, says('', 'update_event', order)], '응']);
  const moved = { id: JOB.id, start_date: day, start_time: '09:30' };
  expect(state.events).toContainEqual(expect.objectContaining(moved));
  await executeParsedIntent(intent('update_event', { ...order, newTime: '8:15' }));
  expect(state.events).toContainEqual(expect.objectContaining({ ...moved, start_time: '08:15' }));
});

test('a sum that the books don’t hold is said to be the model’s, beside the ledger’s own', async () => {
  const question = `${PARTY} 상태 어떤 것 같아?`;
  await talk([[question, says(`${PARTY}의 미수금은 3,450,000원입니다.`)]]);
  expect(textsSince(0)).toMatch(/3,450,000원은 장부에 있는 금액이 아니라.*미수잔액은 1,000,000원/);
  const { length } = messages();
  await talk([[question, says(`${PARTY}의 미수금은 1,000,000원입니다.`)]]);
  expect(textsSince(length)).not.toContain('AI가 적은');
});

test('a text that was asked for is shown, also when the model only says that it has written it', async () => {
  const copyText = '사장님, 미수금 1,000,000원 확인 부탁드립니다.';
  await talk([
    [`${PARTY} 사장님께 드릴 미수금 안내 문구 써줄래`, says('작성했습니다', 'none', { copyText })],
  ]);
  expect(textsSince(0)).toContain(copyText);
  expect(textsSince(0)).not.toContain('아직 아무것도');
});

test('who is asked about is who was said, and a price that only the model named is kept by a press', async () => {
  await talk([[`${OTHER} 형편 어떤 것 같아`, says('', 'query_vendor', { vendorName: PARTY })]]);
  expect(textsSince(1)).toContain('500,000원');
  expect(textsSince(1)).not.toContain(PARTY);
  const saveMemory = { fact: `${PARTY} 현수막은 40,000원` };
  await talk([[`앞으로 ${PARTY}는 좀 깎아줘야겠어`, says('기억했습니다', 'none', { saveMemory })]]);
  expect(textsSince(0)).toContain('앞으로도 기억할까요?');
});
