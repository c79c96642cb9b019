import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { aClient, anEvent, USERS } from '../../test/fixtures';
import { aDocument, applyRows, booksOf, PARTY } from '../../test/ledger';
import { type ModelServer, startModelServer } from '../../test/model-server';
import { multiAiProviders } from '../ai-engine/api';
import { withJobMoney } from '../books/jobs';
import { getLedgerData } from '../books/rules/classify';
import { claimOn, computePartySignedBalance } from '../books/rules/ledger/ledgers';
import { bookDocument, saveWithSettlement } from '../books/rules/settlement/booking';
import { boughtForClient } from '../books/site-costs';
import { openTrashModal } from '../calendar/trash/trash-modal';
import { announceAllRows } from '../core/data/derived';
import { state } from '../core/state';
import { addDays, addMonths, monthOf, parseDay, today } from '../core/values/dates';
import { openInAppPrintableViewer } from '../output/viewer';
import { editField, pressButton } from './button-actions';
import { attachPicture, buttonsOn, clearConversation, conversation, setValue } from './conversation';
import { aiSecretaryMemory } from './memory/memory';
import { handleUserCommand } from './pipeline';
import type { Message, MessageButton } from './types';

// There is neither a canvas nor a disk in this process.
vi.mock('../profile/seal', () => ({ generateAutoStampDataUrl: () => '' }));
vi.mock('../core/store', async (original) => ({
  ...(await original<typeof import('../core/store')>()),
  saveChangesNow: () => Promise.resolve(),
}));

const user = vi.hoisted(() => ({ asked: [] as string[], agrees: true }));
vi.mock('../ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../ui/modal/dialogs')>()),
  confirmAction: async ({ title = '', text }: { title?: string; text: string }) => {
    user.asked.push(`${title} ${text}`);
    return user.agrees;
  },
}));

const KEY = `AIza${'c'.repeat(35)}`;
let models: ModelServer;
beforeAll(async () => {
  const memory = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    get length() {
      return memory.size;
    },
    key: (i: number) => [...memory.keys()][i] ?? null,
    getItem: (key: string) => memory.get(key) ?? null,
    setItem: (key: string, text: string) => void memory.set(key, text),
    removeItem: (key: string) => void memory.delete(key),
  });
  models = await startModelServer();
  models.redirectSettings();
  await multiAiProviders.verifyAndSaveAnyKey(KEY);
});
afterAll(() => models.stop());

beforeEach(() => {
  models.reset();
  opensTrash.mockClear();
  clearConversation();
  Object.assign(state, { currentUser: USERS.admin, clients: [aClient()], memos: [] });
  booksOf(aDocument('sales', 1_250_000, { date: today() }));
  announceAllRows();
});

const opensTrash = vi.fn();
openTrashModal.wrap('test', () => opensTrash());

const balance = () => computePartySignedBalance(PARTY, true);
const messages = () => conversation.get().messages;
const last = () => messages().at(-1)!;
const textOf = (message: Message) => JSON.stringify(message.blocks);
const answers = (reply: string, action = 'none', params = {}) =>
  models.script('gemini', { json: { reply, action, params } });
const lastPrompt = (): string => models.requests.at(-1)!.body.contents[0].parts[0].text;

function buttonOf(message: Message, action: string): MessageButton {
  const all = message.blocks.flatMap((block) => ('buttons' in block && block.buttons) || []);
  return all.find((button) => button.action === action)!;
}

test('VAT that nobody has named is shown before it is booked', async () => {
  state.clients = [aClient({ memo: '[거래방식: 세금계산서]' })];
  announceAllRows();
  await handleUserCommand(`${PARTY} 현수막 10만원 매출 등록해줘`);
  expect(balance()).toBe(1_250_000);
  expect(textOf(last())).toContain('110,000원');
  await pressButton(last().id, buttonOf(last(), 'bookEntry'));
  expect(balance()).toBe(1_360_000);
});

test('a job is billed as the same words in its form, for the client that its card names', async () => {
  state.clients = [aClient({ memo: '[거래방식: 세금계산서]' }), aClient({ client_name: '미소치과' })];
  announceAllRows();
  for (const [words, client, sum] of [
    ['시공 10만원', PARTY, '110,000원'],
    ['시공 10만원', '미소치과', '100,000원'],
    ['시공 10만원 부가세 별도', PARTY, '110,000원'],
  ] as const) {
    await handleUserCommand(`내일 ${PARTY} ${words} 일정 등록`);
    const card = last();
    editField(card.id, 'party', client);
    expect(textOf(last())).toContain(`${sum} (미수)`);
    await pressButton(card.id, buttonOf(card, 'commitEvent'));
    expect(state.events.at(-1)).toMatchObject({
      client_name: client,
      amount: Number(sum.replace(/\D/g, '')),
    });
  }
});

test('a pasted chat becomes one job on its day, whose memo keeps all that was written', async () => {
  const chat = `${PARTY} 사장님 : 입간판 1개 15만원 맞죠? ${PARTY} 사장님 : ${addDays(today(), 5).slice(5).replace('-', '월 ')}일까지요 ${PARTY} 사장님 : 010-1234-5678입니다`;
  await handleUserCommand(chat);
  await handleUserCommand('응');
  expect(state.events.at(-1)).toMatchObject({
    ...{ title: `${PARTY} 입간판 1개`, start_date: addDays(today(), 5), amount: 150_000 },
    description: expect.stringContaining(chat),
  });
});

test('where two days fit, a yes means the one that is shown, and the other has its button', async () => {
  const weekday = '일월화수목금토'[parseDay(today()).getDay()];
  await handleUserCommand(`${PARTY} 간판 ${weekday}요일에 달았어 60만원`);
  const other = buttonsOn(last()).findLast(({ action }) => action === 'commitEvent')!;
  expect(other.args).toMatchObject({ otherDate: addDays(today(), -7) });
  await handleUserCommand('응');
  expect(state.events.at(-1)).toMatchObject({ amount: 600_000, start_date: today() });
});

test.each([
  ['현금', '현금출납부'],
  ['어음', '받을어음'],
])('%s stands in its own book, whatever book the party has', async (method, book) => {
  await handleUserCommand(`${PARTY} 계약금 2만원 ${method}으로 받음`);
  expect(textOf(last())).toContain(`결제: ${method}`);
  await pressButton(last().id, buttonOf(last(), 'bookEntry'));
  const booked = state.events.find((event) => event.paid_amount === 20_000)!;
  expect(booked.payment_method).toBe(method);
  expect(getLedgerData(booked).ledgerBook).toBe(book);
});

test.each([
  [undefined, 300_000],
  ['', 0],
])(
  'what was bought for a customer counts as cost there, unless its card says otherwise',
  async (site, cost) => {
    booksOf(
      aDocument('sales', 1_250_000, { date: today() }),
      aDocument('purchase', 50_000, { date: today(), party: '동화자재' }),
    );
    announceAllRows();
    await handleUserCommand(`${PARTY} 합판 30만 동화자재에서 외상으로 삼`);
    const card = last();
    expect(card.values).toMatchObject({ party: '동화자재', site: PARTY });
    if (site !== undefined) editField(card.id, 'site', site);
    await pressButton(card.id, buttonOf(card, 'bookEntry'));
    expect(computePartySignedBalance('동화자재', false)).toBe(350_000);
    expect(boughtForClient(PARTY)).toBe(cost);
  },
);

test('a sale, a payment and its undo: the ledger agrees with each answer', async () => {
  await handleUserCommand(`${PARTY} 거래내역에 현수막 50,000원 추가해줘`);
  expect(balance()).toBe(1_300_000);
  expect(textOf(last())).toContain('1,300,000원');
  await handleUserCommand(`${PARTY} 미수금 30만원 입금 처리해줘`);
  expect(balance()).toBe(1_000_000);
  await pressButton(last().id, buttonOf(last(), 'cancelEntry'));
  expect(balance()).toBe(1_300_000);
  expect(textOf(last())).toContain('방금 등록을 취소(삭제)했습니다. 현재 미수잔액: 1,300,000원');
});

test('an entry that a colleague has corrected is shown before it is cancelled', async () => {
  await handleUserCommand(`${PARTY} 미수금 30만원 입금 처리해줘`);
  const before = balance();
  const payment = state.events.find(({ paid_amount }) => paid_amount === 300_000)!;
  applyRows(bookDocument(aDocument('collection', 200_000, { date: today() }, payment)).rows);
  await pressButton(last().id, buttonOf(last(), 'cancelEntry'));
  expect(balance()).toBe(before + 100_000);
  expect(textOf(last())).toContain('삭제(휴지통 이동)할까요?');
});

test('a sum that its pieces can’t share evenly is one line on paper', async () => {
  await handleUserCommand(`${PARTY} 배너 3장 13만원 매출 등록해줘`);
  const [line] = getLedgerData(state.events.find(({ title }) => title.includes('배너'))!).items;
  expect(line).toMatchObject({ name: '배너', spec: '3장', qty: 1, unitPrice: 130_000 });
});

test('the balance that it names is the ledger’s, less what the client has paid in advance', async () => {
  booksOf(
    aDocument('sales', 500_000, { date: today() }),
    aDocument('prepaid_in', 200_000, { date: today() }),
  );
  await handleUserCommand(`${PARTY} 미수금 얼마야`);
  expect(textOf(last())).toMatch(/최종 미수잔액: ",\{"text":"300,000원"/);
});

test('a vendor is asked about with what was bought there', async () => {
  booksOf(aDocument('purchase', 110_000, { date: today() }));
  await handleUserCommand(`${PARTY} 이번달 매입 얼마야`);
  expect(textOf(last())).toMatch(/당기 매입: 110,000원 \(1건\).*매입 미지급잔액: ",\{"text":"110,000원"/);
});

test('a client who also sells to the firm: what is owed to them is named, even when it is nothing', async () => {
  booksOf(
    aDocument('sales', 550_000, { date: today() }),
    aDocument('purchase', 110_000, { date: today(), paid: 110_000 }),
  );
  await handleUserCommand(`${PARTY}에 줄 돈 얼마야`);
  expect(textOf(last())).toMatch(/최종 미수잔액: ",\{"text":"550,000원".*매입 미지급잔액: ",\{"text":"0원"/);
});

test('a card books once, whether it is pressed twice or confirmed by a word', async () => {
  const order = `${PARTY} 현수막 5만원 매출`;
  await handleUserCommand(order);
  const card = last();
  const confirm = buttonOf(card, 'bookEntry');
  await Promise.all([pressButton(card.id, confirm), pressButton(card.id, confirm)]);
  expect(balance()).toBe(1_300_000);

  await handleUserCommand(order);
  const second = last().id;
  await handleUserCommand('응 반영해');
  expect(balance()).toBe(1_350_000);
  expect(textOf(messages().find(({ id }) => id === second)!)).toContain('거래내역 반영 완료');

  await handleUserCommand(order);
  await handleUserCommand('취소');
  expect(conversation.get().ledgerDraft).toBeNull();
  expect(balance()).toBe(1_350_000);
  await handleUserCommand('취소');
  expect(textOf(last())).toContain('기다리는 등록이 없습니다');
});

test('what is said twice on one day is asked about, and named', async () => {
  const order = `${PARTY} 25만원 입금 처리해줘`;
  await handleUserCommand(order);
  expect(balance()).toBe(1_000_000);
  await handleUserCommand(order);
  expect(balance()).toBe(1_000_000);
  expect(textOf(last())).toContain('장부에 이미 있습니다');
});

test('more money than is open is asked about first, and a nod books none', async () => {
  await handleUserCommand(`${PARTY} 1,350만원 입금 처리해줘`);
  await handleUserCommand('응');
  expect(balance()).toBe(1_250_000);
  expect(textOf(last())).toContain('반영해');
  await handleUserCommand('반영해');
  expect(balance()).toBe(1_250_000 - 13_500_000);
});

test('a card shows the sum that will be booked', async () => {
  await handleUserCommand(`${PARTY} 배너 3개 5만원씩 부가세 별도 매출 등록`);
  expect(textOf(last())).toContain('165,000원');
  await handleUserCommand('반영해');
  expect(balance()).toBe(1_250_000 + 165_000);
});

test('a typed yes answers the newest card', async () => {
  await handleUserCommand(`내일 ${PARTY} 실측 일정 잡아줘`);
  await handleUserCommand(`${PARTY} 5만원 입금됐어`);
  await handleUserCommand('등록해줘');
  expect(balance()).toBe(1_200_000);
  expect(state.events.some(({ title }) => title.includes('실측'))).toBe(false);
});

test('a yes that follows a correction means what was corrected, and nothing when that wasn’t understood', async () => {
  models.script('gemini', { status: 500 });
  await handleUserCommand(`${PARTY} 5만원 입금됐어`);
  await handleUserCommand('아니 그거 말고');
  await handleUserCommand('반영해');
  await handleUserCommand(`내일 3시 ${PARTY} 실측 잡아줘`);
  await handleUserCommand('아니 그거 말고');
  await handleUserCommand('응');
  expect(balance()).toBe(1_250_000);
  expect(state.events).toHaveLength(1);

  await handleUserCommand(`${PARTY} 5만원 입금됐어`);
  await handleUserCommand('아니 7만원이야');
  await handleUserCommand('반영해');
  expect(balance()).toBe(1_180_000);
  await handleUserCommand(`내일 3시 ${PARTY} 실측 잡아줘`);
  await handleUserCommand('아니 4시로');
  await handleUserCommand('응');
  expect(state.events.at(-1)).toMatchObject({ title: `${PARTY} 실측`, start_time: '16:00' });
});

test('a sum is corrected as it was told, also after it was booked', async () => {
  models.script('gemini', { status: 500 });
  await handleUserCommand(`${PARTY} 8만원 받았어`);
  await handleUserCommand('아니 5만원만 받았어');
  await handleUserCommand('반영해');
  expect(balance()).toBe(1_200_000);
  const corrections = [
    '아니 7만원이야',
    '아 7만원이었다',
    '7만원으로 고쳐줘',
    `아니 그거 ${PARTY}가 입금한거야`,
  ];
  for (const correction of corrections) {
    clearConversation();
    booksOf(aDocument('sales', 1_250_000, { date: today() }));
    await handleUserCommand(`${PARTY} 5만원 받았어`);
    await handleUserCommand('반영해');
    await handleUserCommand(correction);
    expect(textOf(last()), correction).toContain('이렇게 고칠까요?');
    expect(balance()).toBe(1_200_000);
  }
  // It is one payment still, wherever it is corrected.
  for (const words of ['아니 6만원만 받았어', '반영해', '고마워', '방금 거 현금이었어', '반영해'])
    await handleUserCommand(words);
  expect(balance()).toBe(1_190_000);
  expect(state.events.filter(({ amount }) => !amount)).toMatchObject([
    { paid_amount: 60_000, payment_method: '현금' },
  ]);
  // "얼마인가요? 현재 미수잔액은 1,190,000원입니다."
  await handleUserCommand(`${PARTY} 입금됐어`);
  await handleUserCommand('응');
  await handleUserCommand('반영해');
  expect(balance()).toBe(0);
});

test('a corrected job keeps what somebody has noted and received for it since it was entered', async () => {
  await handleUserCommand('내일 한강상사 간판 시공 50만원 잡아줘');
  await handleUserCommand('응');
  const later = addDays(today(), 9);
  const noted = { description: '사다리차 예약', start_date: later, end_date: later };
  const job = { ...state.events.at(-1)!, ...noted };
  applyRows(saveWithSettlement(withJobMoney(job, { received: 200_000 })));
  await handleUserCommand('아니 60만원');
  await handleUserCommand('응');
  expect(state.events.at(-1)).toMatchObject({
    ...{ amount: 600_000, paid_amount: 200_000, payment_status: 'partial' },
    ...noted,
  });
});

test('what the firm itself has spent by card stays a cost when its place is told', async () => {
  models.script('gemini', { status: 500 });
  for (const [cost, place, spent] of [
    ['오늘 주유 7만원 카드로 결제', '한일주유소', 70_000],
    ['점심 식대 3만2천원 카드 결제', '할매순대', 32_000],
  ] as const) {
    await handleUserCommand(cost);
    expect(textOf(last())).toContain('쓴 돈');
    await handleUserCommand(place);
    await handleUserCommand('반영해');
    expect(state.events.find((event) => event.client_name === place)).toMatchObject({
      ...{ amount: 0, expense_amount: spent, paid_amount: spent, payment_method: '카드' },
      tax_invoice_status: 'card',
    });
  }
});

test('what pays an open bill is not offered as one more cost without a word', async () => {
  models.script('gemini', { status: 500 });
  const bill = { isGiroBill: true, totalAmount: 834_000, dueDate: today() };
  state.events.push(
    anEvent({ client_name: '한마음손해보험', payment_status: 'giro', quote_data: JSON.stringify(bill) }),
  );
  announceAllRows();
  await handleUserCommand('자동차보험 834,000원 납부했어');
  await handleUserCommand('한마음손해보험');
  expect(textOf(last())).toContain('[한마음손해보험] 834,000원 고지서가 미납');
  await handleUserCommand('취소');
  await handleUserCommand('점심 식대 834,000원 카드 결제');
  await handleUserCommand('할매순대');
  expect(textOf(last())).not.toContain('고지서');
  await handleUserCommand('취소');
  const day = addDays(today(), -1);
  const time = `${day.slice(5).replace('-', '/')} 10:22`;
  await handleUserCommand(`[Web발신]\n농협 출금 834,000원\n${time} 한마음손해보험\n잔액 1,234,567원`);
  await pressButton(last().id, buttonOf(last(), 'payBill'));
  expect(state.events.filter((event) => event.client_name === '한마음손해보험')).toMatchObject([
    { payment_status: 'giro', paid_amount: 834_000, paid_at: day },
  ]);
});

test('the number of a model or of pieces stays in the title when the price is owed', async () => {
  models.script('gemini', { status: 500 });
  await handleUserCommand('하늘카페 명함 1000 2만원 외상');
  expect(buttonOf(last(), 'commitEvent').args).toMatchObject({
    event: { amount: 20_000, title: '하늘카페 명함 1000' },
  });
});

test('money that is still to come goes on the calendar as it was told, and not into the books', async () => {
  models.script('gemini', { status: 500 });
  const day = addDays(today(), 3);
  await handleUserCommand(`박영호 일당 20만원 ${day}에 주기로 했어`);
  await handleUserCommand('응');
  expect(state.events.at(-1)).toMatchObject({
    start_date: day,
    payment_status: 'none',
    title: expect.stringContaining('박영호 일당'),
  });
});

test('an appointment with somebody new is no note', async () => {
  models.script('gemini', { status: 500 });
  await handleUserCommand('새말슈퍼 간판 불 안들어온대 내일 3시 가봐야됨');
  await handleUserCommand('응');
  expect(state.events.at(-1)).toMatchObject({ start_time: '15:00' });
  expect(state.memos).toEqual([]);
});

test('a question about a sum or a party is answered by it alone', async () => {
  models.script('gemini', { status: 500 });
  await handleUserCommand(`${PARTY} 입금됨`);
  expect(textOf(last())).toContain('1,250,000원');
  await handleUserCommand('30만원');
  await handleUserCommand('반영해');
  expect(balance()).toBe(950_000);
  await handleUserCommand(`${PARTY} 완납`);
  await handleUserCommand('반영해');
  expect(balance()).toBe(0);
  // Who was spoken of is a customer, so the material was bought elsewhere.
  state.clients = [aClient(), aClient({ client_name: '대한아크릴' })];
  announceAllRows();
  await handleUserCommand('갈바 12만원 외상으로 샀어');
  expect(textOf(last())).toContain('어디에 쓰셨나요?');
  await handleUserCommand('대한아크릴');
  await handleUserCommand('반영해');
  expect(computePartySignedBalance('대한아크릴', false)).toBe(120_000);
  expect(computePartySignedBalance(PARTY, false)).toBe(0);
  // A shop that isn't known yet, and is called like its goods.
  await handleUserCommand(`${PARTY} 간판 자재비 15만원 외상으로 샀어`);
  await handleUserCommand('성진아크릴');
  expect(textOf(last())).toContain('[성진아크릴]');
  await handleUserCommand('반영해');
  // The next one of that kind isn't taken for the shop that was spoken of last.
  await handleUserCommand('동양조명 레일조명 20만원 외상 매입');
  expect(textOf(last())).toContain('[동양조명]');
});

test('what a job costs the firm itself stands on its card and is booked with it', async () => {
  await handleUserCommand(`내일 ${PARTY} 간판 150만원 원가 60만원 일정 등록`);
  const card = last();
  expect(textOf(card)).toContain('600,000원');
  await pressButton(card.id, buttonOf(card, 'commitEvent'));
  expect(state.events.at(-1)).toMatchObject({ amount: 1_500_000, expense_amount: 600_000 });
});

test('a purchase whose kind was asked for counts with the site that its words name', async () => {
  const client = '푸른빌라 302호 김영희';
  applyRows(saveWithSettlement(anEvent({ title: '욕실', client_name: client, amount: 8_500_000 })));
  await handleUserCommand('한성타일에서 푸른빌라 욕실타일 120만원 외상으로 가져옴');
  await pressButton(last().id, buttonOf(last(), 'bookEntry'));
  expect(boughtForClient(client)).toBe(1_200_000);
});

test('a card that would take money from a month that is over says how much', async () => {
  const day = addDays(today(), -40);
  const sheet = { title: `${PARTY} 추가 시트`, client_name: PARTY, start_date: day, end_date: day };
  applyRows(saveWithSettlement(anEvent({ ...sheet, amount: 150_000, payment_status: 'unpaid' })));
  await handleUserCommand(`${PARTY} 추가 시트 취소됐어`);
  expect(textOf(last())).toMatch(/지난 달 장부가 바뀝니다.*150,000원 줄어듦/);
});

test('whatever changes booked money of a month that is over asks first, as the calendar does', async () => {
  const received = () => 1_250_000 - balance();
  await handleUserCommand(`${PARTY} ${addDays(today(), -40)}에 30만원 입금 등록해줘`);
  expect(received()).toBe(300_000);
  const steps: [words: string, sum: number, change: string][] = [
    ['20만원이었어', 200_000, '100,000원 줄어듦'],
    ['오늘 받은 거야', 200_000, '200,000원 줄어듦'],
  ];
  for (const [words, sum, change] of steps) {
    const before = received();
    await handleUserCommand(words);
    for (const agrees of [false, true]) {
      Object.assign(user, { asked: [], agrees });
      await handleUserCommand('반영해');
      expect(user.asked.join()).toMatch(new RegExp(`지난 달 장부가 바뀝니다.*${change}`, 's'));
      expect(received()).toBe(agrees ? sum : before);
    }
  }
});

test('an entry of a month that is over is cancelled after a question', async () => {
  await handleUserCommand(`${PARTY} ${addDays(today(), -40)}에 30만원 입금 등록해줘`);
  const [{ id }, cancel] = [last(), buttonOf(last(), 'cancelEntry')];
  for (const agrees of [false, true]) {
    Object.assign(user, { asked: [], agrees });
    await pressButton(id, cancel);
    expect(user.asked.join()).toContain('300,000원 줄어듦');
    expect(balance()).toBe(agrees ? 1_250_000 : 950_000);
  }
});

test('what was entered yesterday is offered for deletion, whatever day it stands on', async () => {
  const created_at = new Date(Date.now() - 24 * 3_600_000).toISOString();
  const entered = anEvent({ title: '갈바 간판', start_date: addDays(today(), 5), created_at });
  state.events = [entered, anEvent({ title: '어제 한 시공', start_date: addDays(today(), -1) })];
  announceAllRows();
  await handleUserCommand('어제 넣은거 취소해줘');
  expect(buttonOf(last(), 'deleteEvent').args).toEqual({ id: entered.id });
  await handleUserCommand(`${PARTY} 매출 5만원 등록해줘`);
  await handleUserCommand('방금꺼 취소');
  await pressButton(last().id, buttonOf(last(), 'deleteEvent'));
  expect(balance()).toBe(0);
});

test('what one client cancels is no other client’s job of the same name and price', async () => {
  state.clients = [aClient(), aClient({ id: 'other', client_name: '행복부동산' })];
  const ofOther = anEvent({ title: '하늘카페 배너 2개 6만원', client_name: '하늘카페', amount: 60_000 });
  const own = { ...ofOther, id: 'own', title: '행복부동산 배너 2개 6만원', client_name: '행복부동산' };
  for (const [events, offered] of [
    [[ofOther], undefined],
    [[ofOther, own], { id: 'own' }],
  ] as const) {
    state.events = [...events];
    announceAllRows();
    await handleUserCommand('행복부동산 배너 2개 6만원 취소됐어');
    expect(buttonOf(last(), 'deleteEvent')?.args).toEqual(offered);
  }
});

test('an event card is saved with what was typed into it, and a refusal is not announced as done', async () => {
  const order = `내일 오후 2시 ${PARTY} 실측 일정 잡아줘`;
  await handleUserCommand(order);
  setValue(last().id, 'time', '16:30');
  await handleUserCommand('잡아줘');
  const event = state.events.find(({ title }) => title === `${PARTY} 실측`)!;
  expect(event).toMatchObject({ start_time: '16:30', end_time: '17:30', all_day: false, client_name: PARTY });
  expect(textOf(last())).toContain('등록 완료했습니다');

  state.currentUser = USERS.viewer;
  await handleUserCommand(order);
  await handleUserCommand('응');
  expect(state.events.filter(({ title }) => title === `${PARTY} 실측`)).toHaveLength(1);
  expect(textOf(last())).not.toContain('등록 완료');
});

test('a visit is for the client whom its title names, also for one who is not known yet', async () => {
  await handleUserCommand('내일 10시 온누리약국 실측');
  await handleUserCommand('응');
  expect(state.events.at(-1)).toMatchObject({ title: '온누리약국 실측', client_name: '온누리약국' });
});

test('a job with a sum is owed by somebody, also by a client who is not known yet', async () => {
  await handleUserCommand('내일 달빛포차 간판 시공 50만원 잡아줘');
  await handleUserCommand('응');
  expect(claimOn('달빛포차')).toMatchObject({ total: 0, planned: 500_000 });
});

test('an event of another day than the one that was said is not changed without asking', async () => {
  state.events = [anEvent({ id: 'job-1234-5678', title: '한빛 간판 시공', start_date: '2026-01-05' })];
  announceAllRows();
  await handleUserCommand('내일 한빛 시공 완료 처리해줘');
  expect(state.events[0]!.is_done).toBe(false);
  await handleUserCommand('응');
  expect(state.events[0]!.is_done).toBe(true);
  await pressButton(last().id, buttonOf(last(), 'undoUpdate'));
  expect(state.events[0]!.is_done).toBe(false);
});

test('a job that a colleague has moved on since the assistant moved it stays there', async () => {
  const [day, next, later] = [0, 1, 5].map((days) => addDays(today(), days));
  const job = anEvent({ id: 'job-1', title: '한빛 간판 시공', start_date: day!, end_date: day! });
  state.events = [job];
  announceAllRows();
  await handleUserCommand('오늘 한빛 간판 시공 내일로 옮겨줘');
  expect(state.events[0]!.start_date).toBe(next);
  state.events = [{ ...job, start_date: later!, end_date: later! }];
  announceAllRows();
  await pressButton(last().id, buttonOf(last(), 'undoUpdate'));
  expect(state.events[0]!.start_date).toBe(later);
});

test('a whole day moves after one question, and back by one press; what was changed since then stays', async () => {
  const [day, next] = [today(), addDays(today(), 1)];
  state.events = [
    anEvent({ id: 'job-1', title: '하늘 간판 시공', start_date: day }),
    anEvent({ id: 'job-2', title: '한빛 실측', start_date: day }),
    ...booksOf(aDocument('sales', 50_000, { date: day, showOnCalendar: true })),
  ];
  announceAllRows();
  const days = () => state.events.map(({ start_date }) => start_date);
  await handleUserCommand('오늘 일정 전부 내일로 미뤄줘');
  expect(days()).toEqual([day, day, day]);
  await handleUserCommand('응');
  expect(days(), 'a sale stays on its day').toEqual([next, next, day]);
  state.events = state.events.map((event) =>
    event.id === 'job-2' ? { ...event, start_date: addDays(day, 5) } : event,
  );
  announceAllRows();
  await handleUserCommand('되돌려줘');
  expect(days()).toEqual([day, addDays(day, 5), day]);
  const open = () => state.events.filter((event) => !event.is_done && !event.is_deleted).length;
  const before = open();
  for (const order of ['오늘꺼 다했다', '오늘 일정 전부 삭제해줘']) {
    await handleUserCommand(order);
    await handleUserCommand('응');
    expect(open(), order).toBe(before - 1);
    await handleUserCommand('되돌려줘');
    expect(open(), order).toBe(before);
  }
});

test('a job that is named is moved, whatever was entered just before', async () => {
  for (const before of [`${PARTY} 5만원 받았어`, `내일 ${PARTY} 현수막 5만원`]) {
    clearConversation();
    booksOf(aDocument('sales', 1_250_000, { date: today() }));
    const job = { id: 'other-job', title: '금성부동산 실측', client_name: '금성부동산', start_date: today() };
    applyRows([anEvent({ ...job, start_time: '14:00', all_day: false })]);
    for (const said of [before, '응', '금성부동산 실측 두시말고 네시반']) await handleUserCommand(said);
    const moved = state.events.filter(({ start_time }) => start_time === '16:30');
    expect(
      moved.map(({ id }) => id),
      before,
    ).toEqual(['other-job']);
  }
});

test.each([
  ['comes back by a word, and is named', '', '복구되었습니다! ['],
  ['waits in the trash where something else was deleted since', 'sale', '마지막에 지운 것이 맨 위에'],
])('what was deleted by its card’s button %s', async (_, since, answer) => {
  const sale = { ...aDocument('sales', 50_000), id: 'sale' };
  booksOf(anEvent({ id: 'job-1', title: `${PARTY} 도배`, start_date: today() }), sale);
  await handleUserCommand(`${PARTY} 도배 삭제해줘`);
  const { id, blocks } = last();
  const [remove] = blocks.flatMap((block) => (block.kind === 'buttons' ? block.buttons : []));
  await pressButton(id, remove!);
  expect(state.events[0]!.is_deleted).toBe(true);
  if (since) applyRows([{ ...sale, is_deleted: true, updated_at: `${addDays(today(), 1)}T00:00:00Z` }]);
  await handleUserCommand('방금 삭제한 거 되돌려줘');
  expect(state.events.filter(({ is_deleted }) => is_deleted).length).toBe(since ? 2 : 0);
  expect(textOf(last())).toContain(answer);
});

test('what was deleted elsewhere is looked for in the trash, and nothing else is offered for deletion', async () => {
  state.events = [anEvent({ id: 'job-1', title: `${PARTY} 도배`, start_date: today() })];
  announceAllRows();
  const orders = [
    '방금 삭제한 거 되돌려줘',
    '아까 지운 수금 살려줘',
    '방금 지운 거 취소해줘',
    '휴지통 열어줘',
    '지운 일정 어디서 찾아?',
  ];
  for (const order of orders) {
    await handleUserCommand(order);
    expect(conversation.get().waiting, order).toBe(null);
  }
  expect(opensTrash).toHaveBeenCalledTimes(orders.length);
});

test('right after a job was entered or changed, the next words can correct it or take it back', async () => {
  state.events = [];
  announceAllRows();
  await handleUserCommand(`내일 2시 ${PARTY} 실측 잡아줘`);
  await handleUserCommand('아니 그거 말고 모레로');
  await handleUserCommand('응');
  expect(state.events[0]).toMatchObject({ start_date: addDays(today(), 2), start_time: '14:00' });
  await handleUserCommand('아 아니다 3시로');
  expect(state.events[0]).toMatchObject({ start_date: addDays(today(), 2), start_time: '15:00' });
  await handleUserCommand('되돌려줘');
  expect(state.events[0]!.start_time).toBe('14:00');
  await handleUserCommand('오늘 일정');
  await handleUserCommand('아니 5시');
  expect(state.events[0]!.start_time, 'it was spoken of something else since then').toBe('14:00');
});

test('to take off a sign is work, unless the calendar has a job of that name: then the user says which', async () => {
  models.script('gemini', { status: 500 });
  state.events = [];
  announceAllRows();
  await handleUserCommand(`${PARTY} 간판 지워줘`);
  expect(buttonOf(last(), 'commitEvent')).toBeDefined();
  state.events = [anEvent({ id: 'job-1', title: `${PARTY} 간판 시공`, start_date: today() })];
  announceAllRows();
  await handleUserCommand(`${PARTY} 간판 지워줘`);
  const card = last();
  expect(buttonOf(card, 'commitEvent')).toBeDefined();
  await handleUserCommand('응');
  expect(state.events).toMatchObject([{ id: 'job-1', is_deleted: false }]);
  await pressButton(card.id, buttonOf(card, 'askDelete'));
  await handleUserCommand('응');
  expect(state.events).toMatchObject([{ id: 'job-1', is_deleted: true }]);
});

test('the history names each job that was entered or changed here', async () => {
  Object.assign(state, { events: [], auditLogs: [] });
  announceAllRows();
  const history = () => state.auditLogs.splice(0).map((log) => `${log.action_type} ${log.target_title}`);
  for (const work of ['실측', '간판 시공']) {
    await handleUserCommand(`내일 ${PARTY} ${work} 일정 등록해줘`);
    await handleUserCommand('응');
  }
  expect(history()).toEqual([`CREATE ${PARTY} 간판 시공`, `CREATE ${PARTY} 실측`]);
  await handleUserCommand(`${PARTY} 실측 3시로 바꿔줘`);
  expect(history()).toEqual([`UPDATE ${PARTY} 실측`]);
  await handleUserCommand('내일 일정 전부 모레로 미뤄줘');
  await handleUserCommand('응');
  expect(history().toSorted()).toEqual([`UPDATE ${PARTY} 간판 시공`, `UPDATE ${PARTY} 실측`]);
});

test('what was entered last goes, also when it was entered on the phone after a job was moved here', async () => {
  vi.stubGlobal('matchMedia', () => ({ matches: true }));
  state.selectedDate = today();
  state.events = [anEvent({ id: 'job-1', title: `${PARTY} 도배`, start_date: today() })];
  announceAllRows();
  await handleUserCommand(`${PARTY} 도배 모레로 옮겨줘`);
  expect(state.selectedDate, 'the next job on the phone is still of today').toBe(today());
  const typed = anEvent({ id: 'job-2', title: '박씨 변기', created_at: new Date().toISOString() });
  state.events = [...state.events, typed];
  announceAllRows();
  await handleUserCommand('방금 넣은 거 취소해줘');
  await handleUserCommand('응');
  expect(state.events).toMatchObject([
    { start_date: addDays(today(), 2), is_deleted: false },
    { title: '박씨 변기', is_deleted: true },
  ]);
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
});

test('a model that only claims to have done it leaves the card that the words allow', async () => {
  state.events = [];
  announceAllRows();
  answers('네, 일정을 등록했습니다!');
  await handleUserCommand(`내일 ${PARTY} 시안 보내기`);
  expect(state.events).toEqual([]);
  await handleUserCommand('응');
  expect(state.events).toMatchObject([{ title: `${PARTY} 시안 보내기`, start_date: addDays(today(), 1) }]);
});

test('another price gives another card, and only that one is registered', async () => {
  state.events = [];
  announceAllRows();
  await handleUserCommand(`내일 ${PARTY} 시공 50만원 잡아줘`);
  await handleUserCommand('아니 60만원');
  await handleUserCommand('응');
  expect(state.events).toMatchObject([{ title: `${PARTY} 시공`, amount: 600_000 }]);
});

test('a job that is still to come is not marked as done without asking', async () => {
  state.events = [anEvent({ id: 'job-1234-5678', title: '한빛 간판 시공', start_date: addDays(today(), 3) })];
  announceAllRows();
  await handleUserCommand('한빛 시공 끝났어');
  expect(state.events[0]!.is_done).toBe(false);
});

test('a job that is over is neither moved nor completed again without asking', async () => {
  state.events = [
    anEvent({ id: 'job-1234-5678', title: '한빛 간판 시공', start_date: today(), is_done: true }),
  ];
  announceAllRows();
  await handleUserCommand('한빛 간판 시공 모레로 미뤄줘');
  expect(state.events[0]!.start_date).toBe(today());
  await handleUserCommand('한빛 간판 시공 완료');
  expect(textOf(last())).toContain('이미 완료되어');
});

test('moving one meeting leaves the weekly series where it is', async () => {
  const start_date = today();
  state.events = [anEvent({ id: 'weekly-1234', title: '주간 회의', start_date, recurrence_type: 'weekly' })];
  announceAllRows();
  await handleUserCommand('주간 회의 모레로 미뤄줘');
  expect(state.events[0]!.start_date).toBe(start_date);
  expect(textOf(last())).toContain('모든 회차');
  await handleUserCommand('주간 회의 끝');
  expect(state.events[0]!.is_done).toBe(false);
});

const ENTRY = { entryType: 'sales', vendorName: PARTY, itemName: '배너', amount: 50_000, autoExecute: true };

test.each([
  [
    'a question',
    '배너 언제 등록했지?',
    `${PARTY} 매출 배너 50,000원은 3월 4일에 등록되었습니다`,
    'none',
    {},
    0,
  ],
  [
    'an order',
    `${PARTY} 배너 5만원 넣어줘`,
    '추가해 드렸습니다',
    'create_ledger_entry',
    { ledgerEntry: ENTRY },
    1,
  ],
  [
    'another amount',
    `${PARTY} 배너 6만원 넣어줘`,
    '네',
    'create_ledger_entry',
    { ledgerEntry: ENTRY },
    'card',
  ],
  ['no order', `${PARTY} 배너 얘기 좀 해봐`, '네', 'create_ledger_entry', { ledgerEntry: ENTRY }, 'card'],
  ['an offer', `${PARTY} 배너 5만원이야`, `${PARTY} 매출 50,000원으로 추가해 드릴까요?`, 'none', {}, 'card'],
])('%s and what a model makes of it', async (_, text, reply, action, params, booked) => {
  answers(reply, action, params);
  await handleUserCommand(text);
  expect(balance()).toBe(1_250_000 + (booked === 1 ? 50_000 : 0));
  expect(conversation.get().ledgerDraft !== null).toBe(booked === 'card');
  if (booked === 0) expect(textOf(last())).toContain(reply);
});

const JOB = { id: 'job-1234-5678', title: `${PARTY} 시공`, client_name: PARTY };
const withJob = () => {
  state.events = [...state.events, anEvent({ ...JOB, start_date: today() })];
  announceAllRows();
};
const job = () => state.events.find(({ id }) => id === JOB.id)!;

test.each([
  ['장부에 추가해 드렸어요. 더 도와드릴까요?', 'none', {}],
  ['네, 취소 처리해 드렸습니다.', 'none', {}],
  ['✅ 매출 5만원, 입력 끝! 바로 반영할게요.', 'none', {}],
  ['이미 처리했으니 걱정 마세요', 'create_event', { title: '시공', date: '2030-01-02' }],
  ['장부에 기장했습니다. 더 있나요?', 'create_ledger_entry', { ledgerEntry: ENTRY }],
  ['옮겼습니다', 'update_event', { eventId: JOB.id, newDate: '2030-1-2' }],
  ['제목을 바꿨습니다', 'update_event', { eventId: JOB.id, newTitle: '모두 무료' }],
  ['완료했습니다', 'update_event', { eventId: JOB.id, mode: 'done' }],
  ['화면을 열었습니다', 'open_modal', { modalKey: 'nowhere' }],
  ['견적서를 저장했습니다', 'draft_quote', { quoteDraft: { items: [{ name: '간판', unitPrice: 1000 }] } }],
  ['기억을 지웠습니다', 'delete_memory', { keyword: '현수막' }],
])(
  'a model that says "%s" changes nothing, and the program doesn’t say it did',
  async (reply, action, params) => {
    withJob();
    const before = JSON.stringify(state.events);
    answers(reply, action, { ...params, saveMemory: { fact: '현수막 단가는 1만원' } });
    await handleUserCommand('오늘 일정 보고 조언 좀 부탁');
    expect(models.requests).not.toEqual([]);
    expect(JSON.stringify(state.events)).toBe(before);
    expect(aiSecretaryMemory.getAll()).toEqual([]);
    const told = messages().flatMap((message) => (message.role === 'bot' ? textOf(message) : []));
    expect(told.join()).not.toMatch(/드렸|했[습으]|끝!|할게요|[겼꿨었]습니다/);
  },
);

test('what a model tells of the firm stays, with a word that nothing was changed', async () => {
  const reply = '이번 달 매출은 125만원입니다. 하늘카페 시공이 완료되었습니다.';
  answers(reply);
  await handleUserCommand('이번 달 매출 분석 좀 해줘');
  expect(textOf(last())).toContain(reply);
  expect(textOf(last())).toContain('바뀌지는 않았습니다');
});

test('all events of a day are listed first, and then deleted by one press', async () => {
  withJob();
  await handleUserCommand('오늘 일정 전부 삭제해줘');
  expect(textOf(last())).toContain(JOB.title);
  expect(job().is_deleted).toBeFalsy();
  await pressButton(last().id, buttonOf(last(), 'deleteEvents'));
  expect(job().is_deleted).toBe(true);
});

test('a card books for the party and the day that were typed into it', async () => {
  await handleUserCommand(`${PARTY} 현수막 5만원 매출`);
  setValue(last().id, 'party', '달빛포차');
  setValue(last().id, 'date', '2026-01-05');
  await handleUserCommand('네, 등록해줘');
  expect(balance()).toBe(1_250_000);
  expect(state.events.find(({ client_name }) => client_name === '달빛포차')!.start_date).toBe('2026-01-05');
});

test('where only the user knows what the money is, one press says it and books it', async () => {
  models.script('gemini', { status: 500 });
  const kindOf = (label: string) =>
    last()
      .blocks.flatMap((block) => (block.kind === 'buttons' ? block.buttons : []))
      .find((button) => button.label.endsWith(label))!;
  // Nobody is named, so the party comes from the card's field.
  await handleUserCommand('간판값 170만');
  editField(last().id, 'party', '이정호');
  await handleUserCommand('반영해');
  expect(textOf(last())).toContain('맞는 버튼을 눌러 주세요');
  const card = messages().at(-3)!;
  await pressButton(card.id, buttonOf(card, 'bookEntry'));
  expect(computePartySignedBalance('이정호', true)).toBe(1_700_000);
  // What a client's job takes was bought from somebody else.
  await handleUserCommand(`${PARTY} 30만원`);
  await pressButton(last().id, kindOf('지출'));
  const cost = state.events.find(({ expense_amount }) => expense_amount);
  expect(cost).toMatchObject({ client_name: '미지정 매입처', expense_amount: 300_000 });
  await handleUserCommand(`${PARTY} 30만원`);
  await handleUserCommand('아니 20만원');
  await pressButton(last().id, kindOf('밀린 20만원 받음'));
  expect(balance()).toBe(1_050_000);
  // What is only offered, or has come in part, is a job of the calendar.
  await handleUserCommand('법무법인 서한 회의실 인테리어 견적 1200만');
  await pressButton(last().id, kindOf('1,200만원 견적'));
  const offer = state.events.find(({ client_name }) => client_name === '법무법인 서한');
  expect([offer?.amount, computePartySignedBalance('법무법인 서한', true)]).toEqual([12_000_000, 0]);
  await handleUserCommand('카페모모 인테리어 800만 계약금 200만 받음');
  await pressButton(last().id, kindOf('200만원 받음'));
  expect(computePartySignedBalance('카페모모', true)).toBe(6_000_000);
});

test('a card shows, and pays off, the balance of the party that was typed into it', async () => {
  const owes = (party: string, amount: number) => aDocument('sales', amount, { party, date: today() });
  booksOf(owes(PARTY, 1_250_000), owes('달빛포차', 300_000));
  await handleUserCommand(`${PARTY} 잔금 다 받았어`);
  expect(textOf(last())).toContain('현재 미수잔액: 1,250,000원');
  editField(last().id, 'party', '달빛포차');
  expect(textOf(last())).toContain('현재 미수잔액: 300,000원');
  expect(textOf(last())).not.toContain('1,250,000원');
  await pressButton(last().id, buttonOf(last(), 'bookEntry'));
  expect([balance(), computePartySignedBalance('달빛포차', true)]).toEqual([1_250_000, 0]);
});

test('a viewer teaches no prices, and sees whatever else they have saved', async () => {
  models.script('gemini', { status: 500 });
  state.currentUser = USERS.viewer;
  await handleUserCommand('기억해: 현수막 단가는 1만원');
  expect(textOf(last())).toContain('대표/관리자만');
  await handleUserCommand('기억해: 견적서는 메일로 보낸다');
  expect(aiSecretaryMemory.getAll()).toMatchObject([{ fact: '견적서는 메일로 보낸다' }]);
  await pressButton(last().id, buttonOf(last(), 'undoMemory'));
  expect(textOf(last())).toMatch(/취소했습니다.*showMemories/);
});

test.each([
  [`${PARTY} 앞으로 선불만 받기`, ' 기억해줘'],
  ['현관 비밀번호는 1234*', ' 이라고 기억해줘'],
  ['담당은 박반장', '이라고 기억해줘'],
  ['계산서는 말일에 끊는다', '고 기억해'],
])('without a model, what is to be remembered may stand before the order: %s%s', async (fact, order) => {
  models.script('gemini', { status: 500 });
  await handleUserCommand(fact + order);
  expect(aiSecretaryMemory.getAll()).toMatchObject([{ fact }]);
});

test('without a model, an order that lacks something is asked about', async () => {
  models.script('gemini', { status: 500 });
  await handleUserCommand(`${PARTY} 미수`);
  await handleUserCommand('별빛식당 간판 77만원 매출 등록해줘');
  expect(textOf(last())).toContain('처음 보는 거래처');
  await handleUserCommand('반영해');
  expect(computePartySignedBalance('별빛식당', true)).toBe(770_000);
  await handleUserCommand(`${PARTY} 미수금 전액 입금 처리해줘`);
  expect(textOf(last())).toContain(`[${PARTY}] 얼마인가요?`);
});

test('money from the person behind two clients may be for either', async () => {
  models.script('gemini', { status: 500 });
  state.clients = [PARTY, '온누리'].map((client_name) => aClient({ client_name, manager_name: '오정식' }));
  announceAllRows();
  await handleUserCommand('오정식 100만원 입금');
  expect(textOf(last())).toMatch(new RegExp(`어느 거래처인가요.*${PARTY}.*온누리`));
  await pressButton(last().id, buttonOf(last(), 'chooseParty'));
  await pressButton(last().id, buttonOf(last(), 'bookEntry'));
  expect(balance()).toBe(250_000);
});

test('a model that says it is done is not believed', async () => {
  answers('옮겼습니다', 'update_event', { keyword: '없는 일', newDate: '2026-12-24' });
  await handleUserCommand('그거 다음날로 미뤄');
  expect(textOf(last())).toContain('수정할 일정을 찾지 못했습니다');
  answers('등록했습니다', 'create_event', { title: '스카이차', date: '2026-12-20' });
  await handleUserCommand('스카이차 좀 불러');
  expect(textOf(last())).toContain('등록할까요?');
});

test('a provider that refuses is told from a sentence that nobody understands', async () => {
  models.script('gemini', { status: 500 });
  await handleUserCommand('갈바 두께는?');
  expect(textOf(last())).toContain('연결된 AI가 지금 답하지 않습니다');
});

test('a model reads the firm, but for staff no amount', async () => {
  answers('네');
  const question = `${PARTY} 단가 비교해서 분석해줘`;
  aiSecretaryMemory.addOrUpdate({ fact: '현판은 77,000원' });
  await handleUserCommand(question);
  expect(lastPrompt()).toMatch(/총미수잔액:1,250,000원/);
  expect(lastPrompt()).toContain('77,000');
  booksOf(aDocument('purchase', 110_000, { date: today() }));
  await handleUserCommand(question);
  expect(lastPrompt()).toMatch(/총미지급잔액:110,000원[\s\S]*매입 110,000원 \| 미지급 \| 계산서 없음/);
  state.currentUser = USERS.staff;
  clearConversation();
  await handleUserCommand(question);
  expect(lastPrompt()).toContain('[날짜 기준표]');
  expect(lastPrompt()).not.toMatch(/1,250,000|110,000|77,000/);
});

test("a model's Markdown isn't shown as it is written", async () => {
  answers('## 요약\n* **하늘카페** 2건', 'none', { copyText: '**미수** 안내' });
  await handleUserCommand('요약해서 문구 써줘');
  expect(last().blocks[0]).toEqual({
    kind: 'text',
    text: ['요약\n• ', { text: '하늘카페', bold: true }, ' 2건'],
  });
  expect(last().blocks).toContainEqual({ kind: 'copy', text: '미수 안내' });
});

test('a picture that is only to be read takes nothing of the firm along', async () => {
  answers('📸 사진 속 텍스트 판독 완료!', 'none', { copyText: '간판 시안' });
  attachPicture({
    mimeType: 'image/jpeg',
    base64: 'AAAA',
    dataUrl: 'data:image/jpeg;base64,AAAA',
    name: '캡처',
  });
  await handleUserCommand('');
  expect(models.requests.at(-1)!.body.contents[0].parts).toHaveLength(2);
  expect(lastPrompt()).not.toMatch(/날짜 기준표|하늘카페/);
  expect(last().blocks).toContainEqual({ kind: 'copy', text: '간판 시안' });
});

test('a pasted key without credit is kept, and the credit asked for', async () => {
  models.script('openai', { status: 429, code: 'insufficient_quota', message: 'No quota' });
  await handleUserCommand(`sk-proj-${'g'.repeat(40)}`);
  expect(textOf(last())).toMatch(/크레딧이 없습니다.*checkCredit/);
  await multiAiProviders.clearProviderKey('openai');
});

test('a key inside a longer message reaches neither the model nor the conversation', async () => {
  answers('네');
  await handleUserCommand(`${'이 문장은 꽤 길어서 키를 건네는 말이 아닙니다. '.repeat(5)} ${KEY}`);
  expect(lastPrompt()).not.toContain(KEY);
  expect(JSON.stringify(conversation.get())).not.toContain(KEY);
});

test('a fact comes along with any answer, and a model opens no tip', async () => {
  answers('메모할게요', 'create_memo', { title: '아크릴 주문', saveMemory: { fact: '아크릴은 을지로에서' } });
  await handleUserCommand('아크릴은 을지로에서 산다고 적고 기억 좀');
  expect(aiSecretaryMemory.getAll()[0]).toMatchObject({ fact: '아크릴은 을지로에서' });
  clearConversation();
  answers('<img src=x onerror=alert(1)>', 'open_modal_tip', { modalKey: 'users' });
  await handleUserCommand('도와줘');
  expect(last().blocks).toEqual([{ kind: 'text', text: '<img src=x onerror=alert(1)>' }]);
});

test('a fact that was kept by a press can be taken back', async () => {
  answers('네', 'none', { saveMemory: { fact: '일요일은 쉰다' } });
  await handleUserCommand('우리는 일요일은 쉬는 편이야');
  await pressButton(last().id, buttonOf(last(), 'saveMemory'));
  await pressButton(last().id, buttonOf(last(), 'undoMemory'));
  expect(textOf(last())).toContain('취소했습니다');
});

test('an answer that comes after the conversation was cleared is dropped', async () => {
  answers('네', 'create_ledger_entry', { ledgerEntry: ENTRY });
  const asked = handleUserCommand('배너 얘기 좀 해봐');
  await expect.poll(() => models.requests).not.toEqual([]);
  clearConversation();
  await asked;
  expect(messages()).toEqual([]);
});

test('a model’s entry for nobody asks for the party, and another sum than the typed one is named', async () => {
  answers('', 'create_ledger_entry', { ledgerEntry: { vendorName: '화장실', amount: 50_000 } });
  await handleUserCommand('화장실 표지판 5만원');
  expect(textOf(last())).toContain('어느 거래처');
  answers('', 'create_ledger_entry', { ledgerEntry: { vendorName: PARTY, amount: 350_000 } });
  await handleUserCommand(`${PARTY} 현수막 35000`);
  expect(textOf(last())).toContain('말씀하신 금액은 35,000원인데 AI는 350,000원');
  answers('', 'create_ledger_entry', { ledgerEntry: { vendorName: '하늘상사', amount: 35_000 } });
  await handleUserCommand(`${PARTY} 현수막 35000`);
  expect(textOf(last())).toContain(`말씀하신 거래처는 [${PARTY}]인데`);
  answers('', 'create_ledger_entry', { ledgerEntry: { vendorName: PARTY, amount: '삼백' } });
  await handleUserCommand(`${PARTY} 간판 삼백에 계약`);
  expect(textOf(last())).toContain('금액을 함께');
  answers('', 'create_event', { title: '간판', vendorName: PARTY, amount: 9_000_000 });
  await handleUserCommand(`담주쯤 ${PARTY} 간판 달러 가기로`);
  expect(textOf(last())).not.toContain('9,000,000');
  expect(balance()).toBe(1_250_000);
});

test('a statement without a month is that of the latest work, also when money came since', async () => {
  const paper = vi.fn();
  openInAppPrintableViewer.wrap('test', (_inner, _html, title) => paper(title));
  const month = addMonths(monthOf(today()), -1);
  const job = { client_name: PARTY, start_date: `${month}-05`, end_date: `${month}-05`, amount: 330_000 };
  booksOf(anEvent({ ...job, payment_status: 'paid', paid_amount: 330_000, paid_at: today() }));
  await handleUserCommand(`${PARTY} 거래명세표`);
  expect(paper).toHaveBeenCalledWith(`${PARTY}_거래명세표_${month}`);
  await handleUserCommand(`${PARTY} 이번달 거래명세표`);
  expect(textOf(last())).toContain('이번 달에 나간 거래가 없습니다');
});

test('a day is told in the order of its hours', async () => {
  const day = today();
  state.events = ['15:00', '10:00'].map((start_time) =>
    anEvent({ title: `일정 ${start_time}`, start_date: day, all_day: false, start_time }),
  );
  announceAllRows();
  await handleUserCommand('오늘 일정 보여줘');
  expect(textOf(last())).toMatch(/일정 10:00.*일정 15:00/);
});
