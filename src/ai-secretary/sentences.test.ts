/**
 * Hundreds of sentences about money, made from patterns whose meaning is known: without a model, each gives the right
 * card, one that offers the truth among others, or a question, and never another card. So does the same sentence with other words for the same things.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { entriesOffered } from '../../test/entry-cards';
import { aClient, USERS } from '../../test/fixtures';
import { aDocument, booksOf } from '../../test/ledger';
import { dice, sayOne } from '../../test/said';
import { MOST_OTHERS, reworded } from '../../test/synonyms';
import { BLANK_ROW } from '../books/documents/item-rows';
import { NO_SUPPLIER } from '../books/party/vendors';
import { announceAllRows } from '../core/data/derived';
import { state } from '../core/state';
import { clearConversation, conversation } from './conversation';
import { handleUserCommand } from './pipeline';

// There is no disk in this process.
vi.mock('../core/store', async (original) => ({
  ...(await original<typeof import('../core/store')>()),
  saveChangesNow: () => Promise.resolve(),
}));

/** How each is said, and what it means on a card. */
const WORDS = {
  DAY: {
    '': '20',
    어제: '19',
    그제: '18',
    '18일': '18',
    '12일에': '12',
    '5/12': '12',
    '지난주 금요일': '15',
  },
  SUM: { '30만원': 300_000, 삼십만원: 300_000, '300,000원': 300_000, '15만5천원': 155_000, '8만5천': 85_000 },
  CLIENT: {
    하늘카페: '하늘카페',
    미소치과: '미소치과',
    정우건설: '(주)정우건설',
    '정우건설(주)': '(주)정우건설',
  },
  VENDOR: { 대한아크릴: '대한아크릴', 종로타일: '종로타일' },
  // Nobody of these is in the books yet.
  SHOP: { 대박철물: '대박철물', 동네철물점: '동네철물점', 만물상사: '만물상사', 서울목재: '서울목재' },
  // Nobody knows yet whether they buy or sell.
  NEWCOMER: { 대림LED: '대림LED', 한진크레인: '한진크레인', 바다횟집: '바다횟집' },
  // Names that end as costs do: 용달비.
  GUEST: { 명가갈비: '명가갈비', 하얀나비: '하얀나비' },
  WORKER: { 김목수: '김목수', 박씨: '박씨', 이반장: '이반장', 최기사: '최기사' },
  // Of these nobody keeps accounts by shop.
  COST: Object.fromEntries(
    ['기름값', '주차비', '식대', '통행료', '하이패스 충전'].map((cost) => [cost, NO_SUPPLIER]),
  ),
  // A driver comes with it, whom nobody keeps accounts for either.
  MACHINE: Object.fromEntries(
    ['크레인', '스카이차', '용달', '지게차'].map((machine) => [machine, NO_SUPPLIER]),
  ),
  SIGN: { 명함: '', 배너: '', 메뉴판: '', 스티커: '', '포스터 10장': '' },
  SUPPLY: { 실리콘: '', 페인트: '', '합판 3장': '', 본드: '', 나사못: '', 방수액: '' },
};
type Token = keyof typeof WORDS;

/** Of (…|…) one is said. Without a card, whatever is said must be a question or a refusal, or be left to the user. */
const MEANINGS: [card: [type: string, party: Token, status: string] | 'no card', patterns: string[]][] = [
  [
    ['collection', 'CLIENT', 'paid'],
    [
      'DAY CLIENT(에서|쪽에서| 사장님이) (잔금|밀린 돈|) SUM (보냈어|보내줬어|쐈어|넣어줬어|부쳤어|송금했어요|주고 갔어)',
      'CLIENT DAY (잔금|유보금|외상값|공사대금|) SUM (받았어|받음|들어왔어요|입금됨|입금 확인했어|수금함|통장에 찍혔어)',
      'SUM CLIENT (받았어|들어옴|입금됐어)',
      'CLIENT DAY SUM 받고 (현금영수증|계산서|영수증) (발행했어|끊었어|써줬어)',
    ],
  ],
  [['purchase', 'COST', 'paid'], ['DAY (CLIENT 현장|) COST SUM (냈어|나갔어|카드로 긁음|결제했어|썼어)']],
  [
    ['purchase', 'MACHINE', 'paid'],
    [
      'DAY MACHINE( 부르는데|) SUM (썼어|나갔어|현금 줬어|카드로 결제했어)',
      'MACHINE 사장님한테 SUM (송금했어|보냈어)',
      'MACHINE( 임대|) SUM (지출|지급)',
    ],
  ],
  [
    ['sales', 'CLIENT', 'unpaid'],
    [
      'DAY CLIENT SIGN SUM (외상|외상으로 줬어|납품했어|해줬어|만들어줬어|갖다줌|나갔어|달아놨어)',
      'CLIENT SIGN (납품|외상으로 해줌) SUM',
      'CLIENT 간판 SUM (시공 후 입금|설치 끝나고 현금|완료 후 이체)',
    ],
  ],
  [
    ['sales', 'CLIENT', 'paid'],
    [
      'DAY CLIENT SIGN SUM (현금으로 받았어|카드로 긁었어|해주고 받았어|팔고 현금 받음|계산하고 갔어|현금결제)',
      'CLIENT SIGN (현금결제|계산했어|받았어) SUM',
    ],
  ],
  [
    ['purchase', 'SHOP', 'paid'],
    [
      'DAY SHOP에서 SUPPLY SUM (카드로 샀어|카드로 긁었어|결제함|법인카드로 결제|현금 주고 샀어|사고 이체했어)',
      'CLIENT 현장 SHOP에서 SUPPLY SUM (카드로 긁음|결제했어|현금으로 샀어)',
    ],
  ],
  [
    ['purchase', 'SHOP', 'unpaid'],
    [
      'DAY SHOP에서 SUPPLY SUM (샀어|사옴|외상으로 샀어|외상|달아놨어|외상으로 가져왔어)',
      'SHOP에서 CLIENT SUPPLY SUM (샀어|외상으로 가져옴)',
    ],
  ],
  [
    ['purchase', 'VENDOR', 'paid'],
    ['DAY VENDOR(에서|) SUPPLY SUM (카드로 긁었어|카드로 샀어|현금 주고 샀어)'],
  ],
  [
    ['purchase', 'VENDOR', 'unpaid'],
    ['VENDOR(에서|) SUPPLY SUM (가져왔는데 월말 결제야|가져왔고 다음달 결제예요|월말 결제)'],
  ],
  // 잔금 of what nobody has billed: a sale that is paid.
  [['sales', 'GUEST', 'paid'], ['GUEST 간판 SUM 현금']],
  [['sales', 'NEWCOMER', 'paid'], ['NEWCOMER 간판 (다 달았고|) 잔금 SUM(도|) (받았어|입금됐어)']],
  [
    ['payment', 'VENDOR', 'paid'],
    [
      'DAY VENDOR(에|한테|) (외상값|자재값|대금|) SUM (보냈어|갚았어|부쳤어|입금함|송금했어|줬어|쐈어|이체함)',
      'VENDOR 외상값 (갚음|정리했어|보냄) SUM',
    ],
  ],
  [
    ['purchase', 'WORKER', 'paid'],
    [
      'DAY WORKER(한테|) (일당|인건비|3일치) SUM (줬어|보냄|지급했어|이체함|입금했어|챙겨줬어)',
      'CLIENT WORKER (일당|인건비) SUM (줬어|입금했어)',
    ],
  ],
  [
    'no card',
    [
      'DAY CLIENT(에|한테|) SUM (환불해줬어|돌려줬어|돌려보냈어|돌려드렸어|도로 줬어)',
      'VENDOR에서 DAY SUM (환불받음|돌려받았어|환불 들어왔어)',
      'CLIENT 현장 SUPPLY SUM (샀어|카드로 긁음|결제함|외상)',
      'DAY NEWCOMER (모듈|자재|SMPS|시트지|) SUM (외상|외상으로|장부에 적어줘)',
      'SUPPLY SUM 가져왔는데 월말 결제야',
      'CLIENT 잔금 SUM (시공 후 입금|설치 끝나고 현금|완료 후 이체)',
      'CLIENT SIGN SUM 내일 현금',
    ],
  ],
];
const EACH = 50;

beforeAll(() => {
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {}, removeItem: () => {} });
  vi.useFakeTimers({ now: new Date('2026-05-20T14:00:00'), toFake: ['Date'] });
  const open = (direction: 'sales' | 'purchase', name: string) => (party: string) =>
    aDocument(direction, 3_000_000, { party, date: '2026-05-04', items: [{ ...BLANK_ROW, name }] });
  const [clients, vendors] = [WORDS.CLIENT, WORDS.VENDOR].map((names) => [...new Set(Object.values(names))]);
  Object.assign(state, {
    currentUser: USERS.admin,
    clients: [...clients!, ...vendors!].map((client_name) => aClient({ client_name })),
    memos: [],
  });
  booksOf(...clients!.map(open('sales', '간판 제작')), ...vendors!.map(open('purchase', '몰딩')));
  announceAllRows();
});

/** What the card that waits can book: an entry, one of several, or a job with its price. */
function cardsShown() {
  const entries = entriesOffered();
  if (entries[0])
    return entries.map((entry) => [
      ...[entry.entryType, entry.vendorName, entry.paymentStatus, entry.amount, entry.date],
    ]);
  const job = conversation
    .get()
    .messages.flatMap(({ blocks }) =>
      blocks.flatMap((block) => (block.kind === 'buttons' ? block.buttons : [])),
    )
    .find((button) => button.action === 'commitEvent');
  if (job?.action !== 'commitEvent') return [];
  const { party, paymentStatus, amount, date } = job.args.event;
  return [['sales', party, paymentStatus, amount, date]];
}

test.each(MEANINGS)('%j', async (card, patterns) => {
  const pick = dice(2026);
  const wrong: unknown[] = [];
  let [asked, understood] = [0, 0];
  for (let count = 0; count < EACH; count++) {
    const { said, meant } = sayOne(patterns, WORDS, pick);
    for (const text of new Set([said, reworded(said, count % MOST_OTHERS)])) {
      asked++;
      clearConversation();
      await handleUserCommand(text);
      const [likeliest, ...others] = cardsShown();
      if (!likeliest) continue;
      const expected = card !== 'no card' && [
        card[0],
        meant[card[1]],
        card[2],
        meant.SUM,
        `2026-05-${meant.DAY ?? '20'}`,
      ];
      const isRight = (shown: unknown) => JSON.stringify(shown) === JSON.stringify(expected);
      if (isRight(likeliest)) understood++;
      // The user picks from several, and what is meant has to be among them.
      else if (!others[0] || (expected && !others.some(isRight))) wrong.push([text, likeliest, ...others]);
    }
  }
  expect(wrong).toEqual([]);
  // The rest was asked back.
  if (card !== 'no card') expect(understood).toBeGreaterThan(asked * 0.8);
});
