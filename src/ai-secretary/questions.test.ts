/**
 * Hundreds of questions, made from patterns, about books whose figures are known: without a model, each gets the right
 * figures or hears that there is no answer. None proposes to book something, and none is answered for somebody else.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { aClient, anEvent, USERS } from '../../test/fixtures';
import { aDocument, applyRows, booksOf } from '../../test/ledger';
import { dice, sayOne } from '../../test/said';
import { BLANK_ROW } from '../books/documents/item-rows';
import { announceAllRows } from '../core/data/derived';
import { findRow } from '../core/data/rows';
import { state } from '../core/state';
import type { CalendarEvent } from '../core/types';
import { formatWon } from '../core/values/money';
import { clearConversation, conversation, say } from './conversation';
import type { IntentOf } from './intent';
import { handleUserCommand } from './pipeline';

// There is no disk in this process, and no screen.
vi.mock('../core/store', async (original) => ({
  ...(await original<typeof import('../core/store')>()),
  saveChangesNow: () => Promise.resolve(),
}));
vi.mock('./actions/screens', async (original) => ({
  ...(await original<typeof import('./actions/screens')>()),
  openScreen: ({ params }: IntentOf<'open_modal'>) =>
    void say('idle', `opens ${params.modalKey} ${params.vendorName ?? ''}`),
}));

/** What was sold or bought, and what of it was paid on another day. */
const SALES: [party: string, date: string, sum: number, paidOn?: string, paid?: number][] = [
  ['하늘카페', '2025-11-10', 100_000, '2025-12-01', 100_000],
  ['하늘카페', '2026-03-12', 210_000],
  ['하늘카페', '2026-05-04', 320_000, '2026-05-11', 30_000],
  ['하늘카페 2호점', '2026-04-08', 430_000],
  ['미소치과', '2026-05-18', 540_000, '2026-05-19', 240_000],
  ['(주)정우건설', '2026-02-02', 6_500_000, '2026-03-02', 1_500_000],
  ['3월분식', '2026-05-20', 70_000, '2026-05-20', 70_000],
];
const PURCHASES: typeof SALES = [
  ['대한아크릴', '2026-05-06', 880_000, '2026-05-15', 80_000],
  ['종로타일', '2026-04-16', 190_000],
];
const PHONES: Record<string, string> = {
  하늘카페: '010-1111-0001',
  '하늘카페 2호점': '010-1111-0002',
  미소치과: '010-1111-0003',
  '(주)정우건설': '010-1111-0004',
  '3월분식': '010-1111-0005',
  대한아크릴: '010-1111-0006',
  종로타일: '010-1111-0007',
};

/** How each is said, and what it means. */
const WORDS = {
  CLIENT: {
    하늘카페: '하늘카페',
    '하늘카페 2호점': '하늘카페 2호점',
    하늘카페2호점: '하늘카페 2호점',
    미소치과: '미소치과',
    정우건설: '(주)정우건설',
    '3월분식': '3월분식',
  },
  VENDOR: { 대한아크릴: '대한아크릴', 종로타일: '종로타일' },
  STRANGER: { 새봄분식: '새봄분식', 박사장님: '박사장', 나래미용실: '나래미용실' },
  // All but this month.
  SPAN: {
    오늘: ['2026-05-20', '2026-05-20'],
    어제: ['2026-05-19', '2026-05-19'],
    '18일에': ['2026-05-18', '2026-05-18'],
    월요일에: ['2026-05-18', '2026-05-18'],
    지난주: ['2026-05-10', '2026-05-16'],
    '이번 주': ['2026-05-17', '2026-05-23'],
    지난달: ['2026-04-01', '2026-04-30'],
    '3월에': ['2026-03-01', '2026-03-31'],
    작년: ['2025-01-01', '2025-12-31'],
    올해: ['2026-01-01', '2026-12-31'],
    '1분기': ['2026-01-01', '2026-03-31'],
    상반기: ['2026-01-01', '2026-06-30'],
  },
  /** Over by now. */
  EARLIER: {
    어제: ['2026-05-19', '2026-05-19'],
    지난주: ['2026-05-10', '2026-05-16'],
    지난달: ['2026-04-01', '2026-04-30'],
    '3월에': ['2026-03-01', '2026-03-31'],
    작년에: ['2025-01-01', '2025-12-31'],
  },
} satisfies Record<string, Record<string, unknown>>;
type Meant = ReturnType<typeof sayOne<typeof WORDS>>['meant'];

const total = (sums: readonly number[]) => formatWon(sums.reduce((sum, one) => sum + one, 0));
const within = (date: string | undefined, [from = '', to = '']: readonly string[] = []) =>
  date !== undefined && date >= from && date <= to;
const owed = (rows: typeof SALES, party?: string) =>
  total(rows.filter(([name]) => !party || name === party).map(([, , sum, , paid = 0]) => sum - paid));

/** What clients still owed when a span ended. */
function openOn([, end = '']: readonly string[] = []): string[] {
  const sums = SALES.filter(([, date]) => date <= end).map(
    ([, , sum, paidOn = '', paid = 0]) => sum - (paidOn <= end ? paid : 0),
  );
  return end < '2026-05-20' ? [`${end} 기준 남아 있던 돈: 받을 돈 ${total(sums)}`] : [];
}

/** What the answer holds, and the questions. What follows a | is asked next. */
const QUESTIONS: [name: string, answer: (meant: Meant) => string[], patterns: string[]][] = [
  [
    'what a client owes',
    ({ CLIENT }) => [`${CLIENT} 거래·미수 요약`, `최종 미수잔액: ${owed(SALES, CLIENT)}`],
    [
      'CLIENT (미수|미수금|외상|외상값|잔금|받을 돈|받을돈) (얼마야|얼마|있나|있어?|얼마 남았지|얼마예요|좀 알려주세요|)',
      'CLIENT (얼마 남았어|얼마남았나요|얼마 밀렸어|얼마 받아야돼|밀린 돈|받을거 있나|돈 다 줬나|완납했나|정산 끝났나|입금했어?)',
      'CLIENT 전화번호 | (얼마 남았어|미수는?|거기 미수 얼마야|외상 얼마 남았지|돈 다 줬나|입금했어?)',
      '미소치과 미수 얼마야 | (그럼|) CLIENT(는|은)?',
    ],
  ],
  [
    'what is owed to a vendor',
    ({ VENDOR }) => [`${VENDOR} 매입·미지급 요약`, `매입 미지급잔액: ${owed(PURCHASES, VENDOR)}`],
    [
      'VENDOR(에|한테|) (줄 돈|줄돈|외상값|외상|미지급) (얼마야|얼마|있나|얼마 남았지|)',
      'VENDOR (얼마 줘야돼|얼마 남았어|돈 보냈나|결제했나|밀린거)',
      'VENDOR 전화번호 | (얼마 남았어|얼마 줘야돼|외상 얼마 남았지|줄 돈은?)',
    ],
  ],
  [
    'what came in',
    ({ SPAN }) => [
      `받은 돈: ${total(SALES.filter(([, , , paidOn]) => within(paidOn, SPAN)).map(([, , , , paid = 0]) => paid))}`,
    ],
    [
      'SPAN (들어온 돈|받은 돈|입금된 거) (얼마야|얼마|있어|)',
      'SPAN (얼마 들어왔어|얼마 들어왔지|입금 얼마야|수금 얼마 했어|누가 입금했어)',
      '하늘카페 미수 | 이번달 얼마 들어왔어 | (그럼|) SPAN은?',
    ],
  ],
  [
    'what was sold',
    ({ SPAN }) => [
      `매출 합계: ${total(SALES.filter(([, date]) => within(date, SPAN)).map(([, , sum]) => sum))} `,
      ...openOn(SPAN),
    ],
    ['SPAN (매출|매출 얼마야|얼마 팔았어|얼마 벌었지|매출좀 알려줘)', '이번달 매출 얼마야 | SPAN은?'],
  ],
  [
    'what was spent',
    ({ SPAN }) => [
      `매입 합계: ${total(PURCHASES.filter(([, date]) => within(date, SPAN)).map(([, , sum]) => sum))} `,
    ],
    ['SPAN (비용|지출|나간 돈|매입) (얼마야|얼마|)', 'SPAN (얼마 썼어|얼마 나갔지)'],
  ],
  [
    'what a client has paid so far',
    ({ CLIENT }) => {
      const paid = SALES.filter(([party, , , paidOn]) => party === CLIENT && paidOn).map((sale) => sale[4]!);
      return [`${CLIENT} 거래·미수 요약`, ...(paid.length ? [`지금까지 받은 돈: ${total(paid)}`] : [])];
    },
    [
      'CLIENT (공사비 얼마 받았지|지금까지 얼마 줬어|언제 돈 줬지|마지막 입금 언제야|현금으로 줬나|계약금 들어왔나)',
      'CLIENT에서 (|이번달 )(들어온|받은) 돈',
    ],
  ],
  [
    'what money was spent on',
    ({ SPAN }) => {
      const bought = PURCHASES.filter(([, date]) => within(date, SPAN));
      return bought.length
        ? [`매입: ${total(bought.map(([, , sum]) => sum))}`, ...bought.map(([party]) => `${party} · 배너`)]
        : ['적힌 매입이 없습니다'];
    },
    ['SPAN (뭐에 돈 썼어|어디에 썼지|자재비 얼마 들었어)', '이번달 얼마 썼어 | SPAN 뭐에 썼지'],
  ],
  [
    'a cost that isn’t in the books is not all costs together',
    () => ['값에 적힌 매입이 없습니다'],
    ['SPAN (술값|장갑값|꽃값) 얼마 썼어'],
  ],
  [
    'what a client has paid on earlier days',
    ({ CLIENT, EARLIER }) => {
      const paid = SALES.filter(([party, , , paidOn]) => party === CLIENT && within(paidOn, EARLIER));
      return [`받은 돈: ${total(paid.map(([, , , , sum = 0]) => sum))}•`];
    },
    ['CLIENT EARLIER (얼마 입금했어|얼마 들어왔지|돈 들어왔나)', 'EARLIER CLIENT 얼마 받았지'],
  ],
  [
    'what was sold to a client',
    ({ CLIENT, SPAN }) => {
      const sold = SALES.filter(([party, date]) => party === CLIENT && within(date, SPAN));
      return [sold.length ? `매출: ${total(sold.map(([, , sum]) => sum))}` : '적힌 매출이 없습니다'];
    },
    ['CLIENT SPAN (얼마 팔았어|매출 얼마야)', 'SPAN CLIENT(에|) 얼마 팔았어'],
  ],
  [
    'who owes',
    () => [`받을 돈 합계: ${owed(SALES)}`],
    [
      '(총 미수금|미수 총 얼마야|받을 돈 얼마야|누가 제일 많이 안 줬어|미수 누구누구 있지|제일 많이 밀린 데 어디야|이번주 받을 돈|내일 받을 돈)',
      '(누구한테 얼마 받아야 해|누가 우리한테 돈 줘야 해|우리한테 줄 돈 제일 많이 밀린 데가 어디야)',
      'VENDOR 전화번호 | (미수금 얼마 남았어|미수는?|받을 돈은?)',
    ],
  ],
  [
    'who owes for the longest time',
    () => ['가장 오래된', '1. (주)정우건설', '2. 하늘카페 (2026-03-12부터)'],
    [
      '(제일 오래된 미수 누구야|누가 제일 오래 안 줬어|돈 제일 오래 안 준 사람 누구야|제일 오래 밀린 데 어디야)',
    ],
  ],
  [
    'what the firm owes in all',
    () => [`줄 돈 합계: ${owed(PURCHASES)}`],
    [
      '(줄 돈|줄돈|외상으로 산 거|갚을 돈) (얼마야|총 얼마야|있어?)',
      '(누구한테 얼마 줘야 해|돈 줄 데 어디야)',
      '미수금 얼마야 | 줄 돈은?',
    ],
  ],
  [
    'a phone number',
    ({ CLIENT, VENDOR }) => [PHONES[CLIENT ?? VENDOR ?? '']!],
    [
      '(CLIENT|VENDOR) (전화번호|번호|전번|연락처|핸드폰|주소|메일) (뭐야|좀|알려주세요|)',
      'CLIENT 미수 얼마야 | (전화번호는?|번호 뭐야|주소는|연락처좀)',
    ],
  ],
  [
    'the next and the last job',
    ({ CLIENT }) => [`${CLIENT} 간판 점검`],
    [
      'CLIENT (언제 가|언제 했지|몇시야|마지막 작업 언제야|지난번에 뭐 했지|간판 언제 달아|간판 얼마였지|간판 얼마야|일정)',
      'CLIENT 미수 | (일정은?|언제 가기로 했지|언제 했지)',
    ],
  ],
  [
    'a free day',
    () => ['하늘카페 간판 점검'],
    [
      '(다음주|담주) (언제 비어|빈 날 있나|비는날 알려줘|한가한 날|언제 시간 돼)',
      '(하늘카페 미수|이번달 매출 얼마야|하늘카페 전화번호) | (그럼|) 다음주는?',
      '26일 (비나|비었어?|시간 되나|비어있나)',
    ],
  ],
  [
    'nobody’s figures for a stranger',
    ({ STRANGER }) => [`[${STRANGER}] 거래처를 장부에서 찾지 못했습니다`],
    ['STRANGER (미수|외상) (얼마야|있나)', 'STRANGER 얼마 남았어'],
  ],
];
const EACH = 40;
const NO_ANSWER = /바로 답해 드리지 못하지만|자동 명령에 딱 맞지 않네요/;

beforeAll(() => {
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {}, removeItem: () => {} });
  vi.useFakeTimers({ now: new Date('2026-05-20T14:00:00'), toFake: ['Date'] });
  Object.assign(state, {
    currentUser: USERS.admin,
    clients: Object.entries(PHONES).map(([client_name, phone]) => aClient({ client_name, phone })),
    memos: [],
  });
  const book = (rows: typeof SALES, direction: 'sales' | 'purchase') =>
    rows.flatMap(([party, date, sum, paidOn, paid = 0]) => [
      aDocument(direction, sum, { party, date, items: [{ ...BLANK_ROW, name: '배너' }] }),
      ...(paidOn
        ? [aDocument(direction === 'sales' ? 'collection' : 'payment', paid, { party, date: paidOn })]
        : []),
    ]);
  booksOf(...book(SALES, 'sales'), ...book(PURCHASES, 'purchase'));
  applyRows(
    Object.keys(PHONES).map((client_name) =>
      anEvent({ client_name, title: `${client_name} 간판 점검`, start_date: '2026-05-26' }),
    ),
  );
  announceAllRows();
});

const SHOWN = ['text', 'note', 'title', 'rows', 'cards', 'aside'];
/** All that a message says, without its buttons. */
function wordsOf(part: unknown): string {
  if (typeof part === 'string') return part;
  if (Array.isArray(part)) return part.map(wordsOf).join('');
  return SHOWN.map((key) => wordsOf((part as Record<string, unknown> | undefined)?.[key] ?? [])).join('');
}

test('the job of a branch is not done because its namesake is', async () => {
  clearConversation();
  applyRows([
    anEvent({
      id: 'b',
      client_name: '하늘카페 2호점',
      title: '하늘카페 2호점 유리 시공',
      start_date: '2026-05-20',
    }),
  ]);
  await handleUserCommand('하늘카페 유리 시공 끝났어');
  expect(wordsOf(conversation.get().messages.at(-1)!.blocks)).toContain('이렇게 바꿀까요?');
  expect(state.events.find(({ id }) => id === 'b')!.is_done).toBeFalsy();
});

test.each(QUESTIONS)('%s', async (_, answer, patterns) => {
  const pick = dice(2026);
  const wrong: string[][] = [];
  let unanswered = 0;
  for (let count = 0; count < EACH; count++) {
    const { said, meant } = sayOne(patterns, WORDS, pick);
    clearConversation();
    for (const question of said.split(' | ')) await handleUserCommand(question);
    const { messages, waiting, ledgerDraft } = conversation.get();
    const told = wordsOf(messages.at(-1)!.blocks);
    const isRight = answer(meant).every((words) => told.includes(words)) && !waiting && !ledgerDraft;
    if (NO_ANSWER.test(told)) unanswered++;
    else if (!isRight) wrong.push([said, told.slice(0, 200)]);
  }
  expect(wrong).toEqual([]);
  expect(unanswered).toBeLessThan(EACH * 0.1);
});

test('who compares with last month gets the sales of both', async () => {
  clearConversation();
  await handleUserCommand('지난달보다 매출 어때');
  const told = wordsOf(conversation.get().messages.map(({ blocks }) => blocks));
  for (const words of ['2026년 4월', '매출 합계: 430,000원', '2026년 5월', '매출 합계: 930,000원'])
    expect(told).toContain(words);
});

test('the VAT of a month is what its papers hold', async () => {
  clearConversation();
  await handleUserCommand('이번달 부가세 얼마나 나와');
  const told = wordsOf(conversation.get().messages.at(-1)!.blocks);
  // Of 320,000, 540,000 and 70,000 sold, and 880,000 bought
  for (const words of ['매출 세액: 84,546원', '매입 세액: 80,000원', '4,546원'])
    expect(told).toContain(words);
});

test('the VAT names what the tax office has otherwise', async () => {
  const sale = anEvent({
    ...{ id: 'invoiced', client_name: '하늘카페', start_date: '2026-05-02', amount: 220_000 },
    tax_invoice_status: 'issued',
    quote_data: { items: [], files: [], memo: '', invoicedSum: 110_000 } as CalendarEvent['quote_data'],
  });
  applyRows([sale]);
  clearConversation();
  await handleUserCommand('이번달 부가세 얼마나 나와');
  const told = wordsOf(conversation.get().messages.at(-1)!.blocks);
  expect(told).toContain('발행할 매출 1건: 세액 +10,000원');
  // A quarter that was declared stays as it was.
  applyRows([{ ...sale, start_date: '2026-02-02' }]);
  clearConversation();
  await handleUserCommand('1분기 부가세 얼마나 나와');
  expect(wordsOf(conversation.get().messages.at(-1)!.blocks)).not.toContain('수정세금계산서');
  applyRows([{ ...sale, tax_invoice_status: 'unissued', is_deleted: true }]);
});

test('the VAT of a half-year is told by quarters, too', async () => {
  clearConversation();
  await handleUserCommand('올해 상반기 부가세 신고 자료 뽑아줘');
  const told = wordsOf(conversation.get().messages.at(-1)!.blocks);
  expect(told).toMatch(/1분기 매출: 공급가 6,100,000원 · 세액 610,000원.*2분기 매출: .*세액 123,637원/s);
});

test('over a month, work that goes on for days is one job', async () => {
  const days = { start_date: '2025-12-20', end_date: '2026-01-08' };
  applyRows([anEvent({ id: 'long', client_name: '하늘카페', title: '천장 공사', ...days })]);
  clearConversation();
  await handleUserCommand('작년 12월 일정 알려줘');
  const told = wordsOf(conversation.get().messages.at(-1)!.blocks);
  expect(told.match(/천장 공사[^📌]*/gu)).toEqual([expect.stringContaining('~01-08')]);
  applyRows([{ ...findRow('cal_events', 'long')!, is_deleted: true }]);
});

test('a job that is called by its place is its client’s, and no sale of "공사비"', async () => {
  const ask = async (question: string) => {
    clearConversation();
    await handleUserCommand(question);
    return wordsOf(conversation.get().messages.map(({ blocks }) => blocks));
  };
  const job = {
    amount: 9_000_000,
    paid_amount: 4_000_000,
    payment_status: 'partial',
    start_date: '2026-05-12',
    expense_amount: 1_800_000,
  };
  const terms = '계약금 400만원 중도금 300만원 잔금 200만원';
  const PROFIT = '이익 7,200,000원 (매출 9,000,000원 − 비용 1,800,000원)';
  applyRows([anEvent({ id: 'r', client_name: '김민수', title: `래미안 욕실 공사 ${terms}`, ...job })]);
  for (const question of [
    '래미안 현장 얼마 들었어',
    '이번 달에 래미안 공사에 얼마 썼어',
    '래미안 욕실 공사에 들어간 돈',
    '김민수 공사 원가 얼마야',
  ])
    expect(await ask(question)).toContain('일정의 지출 칸에 적은 돈은 따로 1,800,000원');
  for (const question of [
    '래미안 공사비 얼마 받았지',
    '래미안 공사 얼마 남았어?',
    '래미안 현장 얼마 남았어',
    '래미안 현장 이익 얼마야',
    '래미안 욕실 마진',
  ]) {
    const told = await ask(question);
    for (const words of [
      '[김민수]',
      '최종 미수잔액: 5,000,000원',
      '이번에 청구하는 금액: 중도금 3,000,000원',
      '지금까지 받은 돈: 4,000,000원',
      PROFIT,
    ])
      expect(told).toContain(words);
  }
  applyRows([
    anEvent({ id: 'going', client_name: '정미소', title: '정미소 증축', ...job, end_date: '2099-01-01' }),
  ]);
  expect(await ask('정미소 공사 이익 얼마야')).toContain(`끝나지 않은 일의 예상 ${PROFIT}`);
  expect(await ask('자이 공사비 얼마 받았지')).toContain('[자이] 거래처를 장부에서 찾지 못했습니다');
  applyRows([anEvent({ id: 's', client_name: '박영희', title: '래미안 도배 부가세별도', ...job })]);
  for (const question of ['래미안 공사비 얼마 받았지', '래미안 현장 얼마 들었어']) {
    const told = await ask(question);
    expect(told).toContain('거래처가 여럿입니다');
    expect(told.split(PROFIT)).toHaveLength(3);
  }
  expect(await ask('부가세 얼마 내야 돼')).toContain('장부의 부가세');
  applyRows(['r', 's', 'going'].map((id) => anEvent({ id, is_deleted: true })));
});

test('of work that is still to come, nobody is sent a bill over nothing', async () => {
  clearConversation();
  const deposit = { payment_status: 'partial', amount: 3_200_000, paid_amount: 1_000_000 };
  applyRows([anEvent({ id: 'p', client_name: '최사장', start_date: '2026-05-30', ...deposit })]);
  for (const [paper, told] of Object.entries({ 거래명세서: '예정된 작업', 대금청구서: '문서 발행 기준일' })) {
    await handleUserCommand(`최사장 ${paper} 띄워줘`);
    expect(wordsOf(conversation.get().messages.at(-1)!.blocks)).toContain(told);
  }
});

test('a bill over another sum than the one that was ordered isn’t opened at once', async () => {
  clearConversation();
  const planned = { title: '욕실 공사 계약금 30만 잔금 70만', amount: 1_000_000, payment_status: 'unpaid' };
  applyRows([anEvent({ client_name: '윤미용실', start_date: '2026-05-30', ...planned })]);
  for (const [order, told] of [
    ['정우건설 2차 기성 300만원 청구서 보내줘', '3,000,000원이 아니라 지금 받을 5,000,000원'],
    ['윤미용실 계약금 20만원 청구서 보내줘', '200,000원이 아니라 지금 받을 300,000원'],
  ]) {
    await handleUserCommand(order!);
    expect(wordsOf(conversation.get().messages.at(-1)!.blocks)).toContain(told);
  }
});

test('what a client’s job has cost is what was bought for it, whoever sold it', async () => {
  clearConversation();
  const items = [{ ...BLANK_ROW, name: '하늘카페 합판' }];
  applyRows([
    aDocument('purchase', 120_000, { party: '종로타일', date: '2026-05-12', items }),
    anEvent({
      client_name: '하늘카페',
      start_date: '2026-05-12',
      amount: 500_000,
      payment_status: 'unpaid',
      expense_amount: 80_000,
    }),
  ]);
  await handleUserCommand('하늘카페 공사에 들어간 돈');
  const told = wordsOf(conversation.get().messages.at(-1)!.blocks);
  for (const words of ['매입: 120,000원 (1건)', '종로타일 · 하늘카페 합판', '따로 80,000원'])
    expect(told).toContain(words);
});

test('every purchase is one kind of cost: who worked is labour, whatever he did, and no material', async () => {
  clearConversation();
  const bought = [
    ['미지정 매입처', '철거 일용직', 450_000],
    ['김반장', '창호 설치', 600_000],
    ['성진창호', '하도급비', 3_300_000],
    ['동방건재', '시멘트', 480_000],
  ] as const;
  applyRows(
    bought.map(([party, name, sum]) =>
      aDocument('purchase', sum, { party, date: '2026-01-10', items: [{ ...BLANK_ROW, name }] }),
    ),
  );
  for (const [kind, total] of Object.entries({
    인건비: '1,050,000원 (2건)',
    하도급비: '3,300,000원 (1건)',
    자재비: '480,000원 (1건)',
  })) {
    await handleUserCommand(`1월 ${kind} 얼마 나갔어`);
    expect(wordsOf(conversation.get().messages.at(-1)!.blocks), kind).toContain(`매입: ${total}`);
  }
  // Paid for a client's job, on whose entry it stands
  const quote_data = { isSalesStatement: true, items: [], files: [], memo: '' };
  const costs = { start_date: '2026-01-12', client_name: '길목식당', quote_data };
  applyRows([
    anEvent({ ...costs, title: '길목식당 철거팀 노임 130만원', expense_amount: 1_300_000 }),
    anEvent({ ...costs, title: '길목식당 폐기물', expense_amount: 200_000 }),
  ]);
  for (const [kind, sum] of [
    ['인건비', '따로 1,300,000원'],
    ['식대', undefined],
  ]) {
    await handleUserCommand(`1월 ${kind} 얼마 나갔어`);
    const told = wordsOf(conversation.get().messages.at(-1)!.blocks);
    if (sum) expect(told).toContain(sum);
    else expect(told).not.toContain('따로');
  }
});
