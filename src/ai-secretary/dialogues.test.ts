/** Conversations about money of several turns, without a model: what the books hold in the end. */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { entriesOffered } from '../../test/entry-cards';
import { aClient, anEvent, USERS } from '../../test/fixtures';
import { aDocument, applyRows, booksOf, PARTY } from '../../test/ledger';
import { BLANK_ROW } from '../books/documents/item-rows';
import { whoseName } from '../books/party/whose';
import { writtenDays } from '../books/recurrence';
import { getLedgerData, withLedgerData } from '../books/rules/classify';
import { computePartySignedBalance, getPartyLedger } from '../books/rules/ledger/ledgers';
import { bookDocument } from '../books/rules/settlement/booking';
import { announceAllRows } from '../core/data/derived';
import { findRow } from '../core/data/rows';
import { state } from '../core/state';
import { addDays, now, parseDay, today } from '../core/values/dates';
import { methodInTitle } from '../korean/money/payment-methods';
import { studioDraft } from '../quotes/studio/draft';
import { editField, pressButton } from './button-actions';
import { buttonsOn, clearConversation, conversation } from './conversation';
import { itemsOf } from './money/figures';
import { handleUserCommand } from './pipeline';
import type { Message } from './types';

// There is no disk in this process.
vi.mock('../core/store', async (original) => ({
  ...(await original<typeof import('../core/store')>()),
  saveChangesNow: () => Promise.resolve(),
}));

const OTHER = '미소치과';
const lastText = () => JSON.stringify(conversation.get().messages.at(-1)!.blocks);

async function press(text: string): Promise<void> {
  const { id, blocks } = conversation.get().messages.at(-1)!;
  const choices = blocks.flatMap((block) => (block.kind === 'buttons' ? block.buttons : []));
  await pressButton(id, choices.find(({ label }) => label.includes(text))!);
}

beforeAll(() =>
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {}, removeItem: () => {} }),
);
beforeEach(() => {
  clearConversation();
  const clients = [PARTY, OTHER, '(주)정우건설'].map((client_name) => aClient({ client_name }));
  Object.assign(state, { currentUser: USERS.admin, clients, memos: [] });
  booksOf(
    aDocument('sales', 1_000_000, { date: today() }),
    aDocument('sales', 500_000, { date: today(), party: OTHER }),
  );
  announceAllRows();
});

test.each([
  [['손님 현수막 2장 4만원 카드', '응'], 40_000, '카드'],
  [['현수막 4만원 카드결제', '그냥 손님이요', '응'], 40_000, '카드'],
  [['지나가던 손님이 스티커 3만원 현금 결제했어', '응'], 30_000, '현금'],
  [[`${PARTY} 미수금 얼마야`, '현수막 두개 팔았어 손님 6만원 현금', '응'], 60_000, '현금'],
])('%j is sold without a client', async (turns, amount, method) => {
  for (const said of turns) await handleUserCommand(said);
  const sales = state.events.filter(({ amount: sum }) => sum === amount);
  expect(sales).toMatchObject([{ client_name: '', paid_amount: amount, payment_status: 'paid' }]);
  expect(methodInTitle(sales[0]!.title)).toBe(method);
  expect(state.clients).toHaveLength(3);
});

test.each(['현수막 17만원 외상 매출', '배너 17만원 받았어', '배너 17만원 카드로 받음'])(
  '"%s" of a customer without VAT is booked with none',
  async (said) => {
    state.clients.push(aClient({ client_name: '새봄교회', memo: '[세금: no_vat]' }));
    announceAllRows();
    await handleUserCommand(`새봄교회 ${said}`);
    await handleUserCommand('반영해');
    const sale = state.events.find(({ client_name }) => client_name === '새봄교회')!;
    expect(getLedgerData(sale)).toMatchObject({ totalAmount: 170_000, vatAmount: 0 });
  },
);

test('the card of a name that the books don’t know tells where just that sum is open or booked', async () => {
  await handleUserCommand('[Web발신] [KB]12/28 14:22 123456**123 박정민 전자금융입금 500,000 잔액35,120,000');
  expect(lastText()).toContain(`${OTHER}에 받을 돈 500,000원이 남아 있습니다`);
  expect(lastText()).not.toContain(PARTY);
  await handleUserCommand('새봄상사 현수막 50만원 외상 매출');
  const elsewhere = `장부에 [${OTHER}] ${today()} 500,000원이 있습니다`;
  expect(lastText()).toContain(elsewhere);
  // A client from the list has bought something for the first time.
  state.clients.push(aClient({ client_name: '다온상사' }));
  announceAllRows();
  await handleUserCommand('다온상사 현수막 50만원 외상 매출');
  expect(lastText()).toContain('다온상사');
  expect(lastText()).not.toContain(elsewhere);
});

test('a payment that isn’t there is cancelled without the job that it might have been for', async () => {
  booksOf(
    anEvent({ client_name: PARTY, title: `${PARTY} 간판 50만원`, amount: 500_000, start_date: today() }),
  );
  await handleUserCommand(`${PARTY} 입금 취소해줘`);
  expect(lastText()).toContain('거래를 찾지 못했습니다');
});

test('of bank messages that were pasted together each has its own card, and a yes is for none of them', async () => {
  const [known, unknown] = [`입금 1,000,000원 ${PARTY}`, `입금 500,000원 ${OTHER}윤지혜`];
  await handleUserCommand(`${known}\n${unknown}`);
  await handleUserCommand('응');
  expect(computePartySignedBalance(PARTY, true)).toBe(1_000_000);
  const [{ id, blocks }, question] = conversation.get().messages.slice(1) as [Message, Message];
  const buttonsOf = (shown: Message['blocks']) =>
    shown.flatMap((block) => (block.kind === 'buttons' ? block.buttons : []));
  await pressButton(id, buttonsOf(blocks)[0]!);
  await pressButton(question.id, buttonsOf(question.blocks)[0]!);
  await handleUserCommand('응');
  expect([PARTY, OTHER].map((party) => computePartySignedBalance(party, true))).toEqual([0, 0]);
});

test.each([
  [
    '거래명세표\n상호: 세광LED\n모듈 10 50,000 500,000\n공급가액 500,000\n부가세 50,000\n합계 550,000',
    550_000,
    0,
    50_000,
  ],
  ['세광LED 모듈 공급가액 500,000 부가세 50,000 합계 550,000', 550_000, 0, 50_000],
  // One of its lines is free of VAT.
  ['거래명세표\n상호: 세광LED\n공급가액 270,000\n세액 20,000\n합계 290,000', 290_000, 0, 20_000],
  ['간이영수증\n세광LED\n2027 1 5\n모듈 2개 20,000\n합계 20,000원', 20_000, 20_000, 1_818],
  ['세광LED\n모듈 4,800 8 38,400\n합계 38,400\n신한카드 38,400', 38_400, 38_400, 3_491],
])('the pasted paper "%s" is booked as its reader reads it', async (paper, total, paid, vatAmount) => {
  state.clients.push(aClient({ id: 's', client_name: '세광LED', grade: 'partner' }));
  announceAllRows();
  await handleUserCommand(paper);
  await handleUserCommand('등록해줘');
  const bill = state.events.find(({ client_name }) => client_name === '세광LED');
  expect(bill).toMatchObject({ expense_amount: total, paid_amount: paid, quote_data: { vatAmount } });
});

test('a pasted bill takes the place of what was noted from words at another price', async () => {
  state.clients.push(aClient({ id: 's', client_name: '세광LED', grade: 'partner' }));
  announceAllRows();
  await handleUserCommand('세광LED 모듈 275만원 외상으로 샀어');
  await handleUserCommand('등록해줘');
  await handleUserCommand(
    '거래명세표\n상호: 세광LED\n모듈 1 2,800,000 2,800,000\n공급가액 2,800,000\n부가세 280,000\n합계 3,080,000',
  );
  const { id, blocks } = conversation.get().messages.at(-1)!;
  const [replace] = blocks.flatMap((block) => (block.kind === 'buttons' ? block.buttons : []));
  expect(replace!.label).toContain('이 문서로 바꾸기');
  await pressButton(id, replace!);
  expect(computePartySignedBalance('세광LED', false)).toBe(3_080_000);
});

test('each payment that is noted answers for one line of the bank’s list, also under the owner’s name', async () => {
  const date = today();
  applyRows([
    aDocument('payment', 500_000, { party: '세광LED', date }),
    aDocument('collection', 330_000, { date }),
  ]);
  const went = `${today()} 10:11\t세광LED\t500,000\t\t1,000,000`;
  const came = `${today()} 11:00\t윤지혜\t\t330,000\t1,330,000`;
  const before = state.events.length;
  await handleUserCommand(['거래일시\t받는분\t출금액\t입금액\t잔액', went, went, came].join('\n'));
  const [, noted, card, other] = conversation.get().messages;
  expect(JSON.stringify(noted!.blocks)).toMatch(
    /이미 있는 돈.*세광LED 500,000원 출금.*윤지혜 330,000원 입금/,
  );
  expect([lastText().includes('이미 있습니다'), other]).toEqual([false, undefined]);
  const [book] = card!.blocks.flatMap((block) => (block.kind === 'buttons' ? block.buttons : []));
  await pressButton(card!.id, book!);
  await handleUserCommand(['거래일시\t받는분\t출금액\t입금액\t잔액', went, went, came].join('\n'));
  expect([state.events.length - before, lastText().includes('이미 있는 돈')]).toEqual([1, true]);
});

test('what was noted before the day of a card’s message is other money of the same sum', async () => {
  const date = addDays(today(), -2);
  const lunch = { party: '미지정 매입처', date, payStatus: 'paid', paid: 45_000 } as const;
  applyRows([{ ...aDocument('purchase', 45_000, lunch), updated_at: `${date}T13:00:00` }]);
  const day = today().slice(5).replace('-', '/');
  await handleUserCommand(`[Web발신]\n신한카드승인 정*표(1234) 45,000원 일시불 ${day} 12:33 본가설렁탕`);
  expect(entriesOffered()[0]).toMatchObject({ vendorName: '본가설렁탕', amount: 45_000 });
});

test.each([
  ['새한상회에 배너 3개 팔았어 13만원 외상', 'sales'],
  ['택시비 1만8천원', 'purchase'],
  [`${PARTY}에 후광채널 11자 121만원 나갔어`, 'sales'],
  [`${PARTY} 간판 크레인비 25만원 나갔어`, 'purchase'],
])('"%s" is offered as a %s first', async (said, entryType) => {
  await handleUserCommand(said);
  expect(entriesOffered()[0]).toMatchObject({ entryType });
});

test.each([
  [`${PARTY}에 판 입간판 2개 반품 6만원 등록해줘`, 'sales'],
  ['세광LED에 안정기 3개 반품 6만원', 'purchase'],
  [`${PARTY} 입간판 2개 반품 개당 3만원`, 'sales'],
  ['세광LED 안정기 반품하고 6만원 환불받았어', 'purchase'],
])('"%s" leads to a voucher below zero', async (said, direction) => {
  const supplier = aClient({ id: 's', client_name: '세광LED', grade: 'partner' });
  state.clients = [...state.clients, supplier];
  applyRows([aDocument('purchase', 330_000, { party: '세광LED' }), aDocument('sales', 330_000)]);
  await handleUserCommand(said);
  const [button] = conversation
    .get()
    .messages.at(-1)!
    .blocks.flatMap((block) => (block.kind === 'buttons' ? block.buttons : []));
  expect(button).toMatchObject({
    action: 'openVoucher',
    args: { id: '', voucher: { direction, sum: -60_000, memo: expect.stringMatching(/^\S.*반품$/) } },
  });
});

test.each([
  [`${PARTY} 10만원 받고 나머지는 다음달`, 100_000],
  [`${PARTY} 10만원 받고 90만원은 다음달에 준대`, 100_000],
  [`${PARTY} 100만원 중에 10만원 현금 받고 90만원은 다음달`, 100_000],
  [`${PARTY} 잔금 100만원 카드`, 1_000_000],
  [`${PARTY} 100만 받을 거 있었는데 오늘 정산 끝냄`, 1_000_000],
])('"%s" most likely pays %i of what is owed', async (said, amount) => {
  await handleUserCommand(said);
  expect(entriesOffered()[0]).toMatchObject({ entryType: 'collection', amount, vendorName: PARTY });
});

test.each([
  `${PARTY} 드디어 나머지 다 입금했어 휴`,
  `아 그 ${PARTY} 사장님이 어제 밤에 잔금 다 넣어줬더라`,
  `${PARTY} 잔금 안 들어온 줄 알았는데 들어와 있네`,
  `${PARTY} 이제 다 받았음`,
  `${PARTY} 입금됐다 백`,
  `지난 금요일에 ${PARTY}에서 100 들어온 거 넣어줘`,
])('"%s" pays all that is open', async (said) => {
  await handleUserCommand(said);
  expect(entriesOffered()[0]).toMatchObject({ entryType: 'collection', amount: 1_000_000 });
});

test.each([
  ['외상값 오늘 싹 정리했어', 400_000],
  ['외상 깔끔하게 털었어', 400_000],
  ['사장님한테 남은 돈 다 드렸어', 400_000],
  ['물건값 밀린 거 반만 우선 보냈어', 200_000],
])('"%s" pays %i of what a supplier is owed', async (words, amount) => {
  state.clients.push(aClient({ id: 's', client_name: '세광LED', memo: '[매입거래처]' }));
  applyRows([70_000, 330_000].map((sum) => aDocument('purchase', sum, { party: '세광LED', id: `b${sum}` })));
  await handleUserCommand(`세광LED ${words}`);
  expect(entriesOffered()[0]).toMatchObject({ entryType: 'payment', amount });
});

test('what was sent, they say, and hasn’t come, is not received', async () => {
  await handleUserCommand(`${PARTY} 안내판 100만 보냈다는데 아직 안 들어왔어`);
  expect(entriesOffered()).toEqual([]);
});

test.each(['십자가 240만에 달았고 절반만 받았어', '벽화 240만 했는데 반 먼저 받았어'])(
  'of "%s" half is received',
  async (words) => {
    await handleUserCommand(`새봄교회 ${words}`);
    await handleUserCommand('응');
    const job = state.events.find(({ client_name }) => client_name === '새봄교회');
    expect(job).toMatchObject({ amount: 2_400_000, paid_amount: 1_200_000 });
  },
);

test('a figure without its unit is no word for all that is open', async () => {
  for (const said of ['모레 새봄교회 십자가 달기로 160만', '응', '계약금30 받았어'])
    await handleUserCommand(said);
  expect(entriesOffered()[0]).toMatchObject({ vendorName: '새봄교회', amount: 300_000 });
});

test('of a part without its sum, the user says how much it was', async () => {
  await handleUserCommand(`${PARTY}에서 돈을 조금 보내주셨대, 다는 아니고 일부만`);
  expect(lastText()).toContain('얼마인가요');
  await handleUserCommand('다는 아니고 일부만');
  expect(entriesOffered()).toEqual([]);
  await handleUserCommand('30만원');
  expect(entriesOffered()[0]).toMatchObject({ entryType: 'collection', amount: 300_000 });
});

test('what is sold at a discount is offered at what remains', async () => {
  await handleUserCommand('초롱유치원 현수막 3장 9만원 카드결제 할인 5천원');
  expect(entriesOffered()[0]).toMatchObject({ entryType: 'sales', amount: 85_000, paymentStatus: 'paid' });
});

test.each([
  [`${PARTY} 20만원 대손처리`, 200_000],
  [`${PARTY} 폐업했대 미수금 못받으니까 대손처리해줘`, 1_000_000],
])('"%s" leads to a voucher that writes off %i', async (said, sum) => {
  await handleUserCommand(said);
  const [button] = conversation
    .get()
    .messages.at(-1)!
    .blocks.flatMap((block) => (block.kind === 'buttons' ? block.buttons : []));
  expect(button).toMatchObject({
    action: 'openVoucher',
    args: { voucher: { direction: 'collection', party: PARTY, sum, ledgerBook: '대손' } },
  });
});

test('a deposit that went back leads to its voucher, which asks no more what it was', async () => {
  booksOf(aDocument('prepaid_in', 400_000));
  await handleUserCommand(`${PARTY} 계약금 40만원 돌려줌`);
  expect(lastText()).toContain(
    '"voucher":{"direction":"payment","party":"하늘카페","sum":400000,"isRefund":true}',
  );
});

test.each([
  [`${PARTY} 간판 하자로 5만원 차감`, PARTY],
  [`${PARTY} 5만원 빼드림`, PARTY],
  ['간판 오타로 5만원 깎아줌', OTHER],
])('"%s" leads to a bill of %s', async (said, party) => {
  applyRows([
    anEvent({ id: 'sign', client_name: OTHER, title: '간판', amount: 500_000, payment_status: 'unpaid' }),
  ]);
  await handleUserCommand(said);
  const [bill] = conversation
    .get()
    .messages.at(-1)!
    .blocks.flatMap((block) => (block.kind === 'buttons' ? block.buttons : []));
  expect(bill!.action === 'openVoucher' && findRow('cal_events', bill!.args.id)?.client_name).toBe(party);
});

test('money from a name that the user corrects on the card pays what that client owes', async () => {
  await handleUserCommand('미소치꽈 50만원 입금');
  editField(conversation.get().messages.at(-1)!.id, 'party', OTHER);
  await press('받음');
  expect([computePartySignedBalance(OTHER, true), getPartyLedger('미소치꽈', true)]).toEqual([0, []]);
});

test('several jobs are moved in one sentence, each as it was said', async () => {
  const jobs = ['내일 2시 루나헤어 실측', '응', '내일 4시 해든분식 시공', '응'];
  for (const said of [...jobs, '루나헤어는 3시 해든분식은 내일 11시로 변경']) await handleUserCommand(said);
  const timeOf = (party: string) => state.events.find(({ title }) => title.includes(party))?.start_time;
  expect(['루나헤어', '해든분식'].map(timeOf)).toEqual(['15:00', '11:00']);
});

test('a bill that was paid without a word on its sum is booked once that is told', async () => {
  for (const said of ['전기요금 냈어', '12만원', '반영해']) await handleUserCommand(said);
  const bill = state.events.find(({ title }) => title.includes('전기요금'));
  expect(bill).toMatchObject({ expense_amount: 120_000, payment_status: 'expense' });
});

test('a gallery is no village, whose next word would belong to its name', async () => {
  state.clients.push(aClient({ client_name: '정동갤러리' }));
  announceAllRows();
  await handleUserCommand('정동갤러리 이익 얼마야');
  expect(lastText()).toContain('거래·미수 요약');
});

test('a message about a payment that ends politely asks nothing', async () => {
  await handleUserCommand(`${OTHER} 200,000원 이체완료했습니다. 확인 부탁드립니다`);
  await press('받음');
  expect(computePartySignedBalance(OTHER, true)).toBe(300_000);
});

const RECEIVED = `${PARTY} 20만원 받았어`;
const SOLD = `${PARTY} 명함 3만원 매출`;

test.each([
  // What corrects a card needs no 아니.
  [[RECEIVED, `아 ${OTHER}야`, '반영해'], 1_000_000, 300_000],
  [[RECEIVED, OTHER, '반영해'], 1_000_000, 300_000],
  [[`정우 20만원 입금`, OTHER, '반영해'], 1_000_000, 300_000],
  [[RECEIVED, '응', '아 30만원', '반영해'], 700_000, 500_000],
  [[SOLD, '현금으로 받았어', '반영해'], 1_000_000, 500_000],
  [[`${PARTY} 현수막`, '5만원', '응'], 1_050_000, 500_000],
  // A yes after words that nobody has understood would mean those.
  [[RECEIVED, '아니 줬어', '반영해'], 1_000_000, 500_000],
  [[`${PARTY} 배너 2개 10만원`, '각각 10만원이야', '응'], 1_000_000, 500_000],
  [[SOLD, '그건 빼고', '반영해'], 1_000_000, 500_000],
  [[SOLD, '반영해', '3장이었고 4만5천원', '반영해'], 1_045_000, 500_000],
  [[`${PARTY} 현수막 2장 7만원`, '응', '3장이었고 10만5천원', '응'], 1_105_000, 500_000],
  [[SOLD, '부가세 별도야', '반영해'], 1_033_000, 500_000],
  // One more payment is nobody's name.
  [[RECEIVED, '반영해', '10만원 더 받았어', '반영해'], 700_000, 500_000],
  [[RECEIVED, '반영해', '오늘 10만원 더', '응'], 800_000, 500_000],
  // The firm has paid its carpenter, or the client has paid for him.
  [[`${PARTY} 목수 인건비 30만원 현금`, '반영해'], 1_000_000, 500_000],
  [[`${PARTY} 설치비 30만원 현금`, '받은 돈', '반영해'], 700_000, 500_000],
  // Whose job was told last has paid it.
  [[`${PARTY} 간판 고쳐줬어 8만원`, '응', '돈 받았어', '8만원', '반영해'], 1_000_000, 500_000],
  [[RECEIVED, '반영해', `${OTHER} 간판 3만원`, '응', '3만원 받았어', '반영해'], 800_000, 500_000],
  [[`${PARTY} 현수막 달아줬어 7만원`, '응'], 1_070_000, 500_000],
  // Work that was paid at once pays no older debt, unless that is for the same thing.
  [[`${PARTY} 전등 교체해주고 8만원 받았어`, '반영해'], 1_000_000, 500_000],
  [
    [`${PARTY} 간판 30만원`, '응', `${PARTY} 간판 달아주고 20만원 받았어`, '받은 돈', '반영해'],
    1_100_000,
    500_000,
  ],
  [[`${PARTY} 간판 오늘 달았어 잔금 100만원 받음`, '반영해'], 0, 500_000],
  // Of two payments, neither is booked alone.
  [[`${PARTY} 30만원 받았고 잔금 70만원 받음`, '반영해'], 1_000_000, 500_000],
  [[`${PARTY} 120만원 추가공사 했어`, '아니 130만원', '반영해'], 2_300_000, 500_000],
  // Neither a sum nor words about its VAT are anybody's name.
  [[`${PARTY} 120만원 추가공사 마쳤나봐`, '부가세 포함이야', '반영해'], 1_000_000, 500_000],
  // What another client paid is no correction of the first one's card.
  [[RECEIVED, `${OTHER} 완납`, '반영해'], 1_000_000, 0],
  // What is left of a job in the books is no new debt.
  [[`${PARTY} 간판 잔금 100만원 못 받았어`, '반영해'], 1_000_000, 500_000],
  // After something else was done, a yes isn't for a card from before.
  [[RECEIVED, `${OTHER} 간판 30만원`, '응', `${OTHER} 간판 달았어`, '반영해'], 1_000_000, 800_000],
  // Nor is it after money that was told and couldn't be booked.
  [[SOLD, `${OTHER} 40만원 다음주에 받기로 했어`, '반영해'], 1_000_000, 500_000],
  // A yes books the half that the card shows, once.
  [[`${PARTY} 반 받았어`, '응', '반영해', '응'], 500_000, 500_000],
  [[`${PARTY} 반 받았어`, '40만원', '반영해'], 600_000, 500_000],
  // The newest card is meant.
  [[RECEIVED, '내일 하늘카페 실측', OTHER, '응', '반영해'], 800_000, 500_000],
  // A corrected sum holds what the first one did.
  [[`${PARTY} 배너 3개 5만원씩 매출`, '아니 6만원', '반영해'], 1_180_000, 500_000],
  [[`${PARTY} 배너 3개 5만원씩`, '아니 6만원씩', '응'], 1_180_000, 500_000],
  [[`${PARTY} 배너 3개 15만원 매출`, '아니 18만원', '반영해'], 1_180_000, 500_000],
  [[`${PARTY} 배너 5만원 부가세 별도`, '아니 6만원', '응'], 1_066_000, 500_000],
  // Whoever of the client gave money, it came.
  [[`${PARTY} 이장님이 간판값 20만원 줬어`, '반영해'], 800_000, 500_000],
  [[`${PARTY} 사장님 20만원 보내줬어`, '반영해'], 800_000, 500_000],
  [[`${PARTY} 자재값 20만원 줬어`, '반영해'], 1_000_000, 500_000],
  [[`${PARTY} 간판값 20만원 줬어`, '반영해'], 800_000, 500_000],
  [[`${PARTY} 2호점에서 20만원 먼저 줬어`, '반영해'], 1_000_000, 500_000],
  [[`${PARTY} 2호점에서 20만원 먼저 줬어`, PARTY, '반영해'], 800_000, 500_000],
  // A price beside its deposit is a job of its own, unless one of that price is open.
  [[`${PARTY} 간판 320만원 계약금 100만원 받음`, '응'], 3_200_000, 500_000],
  [[`${PARTY} 간판 100만원 계약금 30만원 받음`, '응'], 1_000_000, 500_000],
  [[`${PARTY} 배너 수리 25만원 반만 받았어`, '반영해'], 1_125_000, 500_000],
  // What was asked for.
  [['20만원 입금', '나중에 알려줄게', '반영해'], 1_000_000, 500_000],
  [[`${PARTY} 입금`, '전부요', '반영해'], 0, 500_000],
  [[`${PARTY} 미수 얼마야`, '돈도 다 받었어', '반영해'], 0, 500_000],
  // A number without its unit is no sum, and not all that is owed.
  [[`${PARTY} 잔금 30 입금`, '받은 돈', '반영해'], 700_000, 500_000],
  [[`${PARTY} 계약금 30 받음`, '30만원', '받은 돈', '반영해'], 700_000, 500_000],
  [[`${PARTY} 입금`, OTHER, '30만원', '반영해'], 1_000_000, 200_000],
  // Told twice, it is one entry, and a second one leaves the first where it is.
  [[RECEIVED, RECEIVED, '반영해', '반영해'], 800_000, 500_000],
  [[RECEIVED, `${OTHER} 10만원도 받았어`, '반영해'], 1_000_000, 400_000],
  [[RECEIVED, '반영해', '되돌려줘', '응'], 1_000_000, 500_000],
  // What was just booked is corrected in its place.
  [[RECEIVED, '반영해', '아니 30만원이야', '반영해'], 700_000, 500_000],
  [[RECEIVED, '반영해', `${PARTY} 말고 ${OTHER}야`, '반영해'], 1_000_000, 300_000],
  [[RECEIVED, '반영해', '고마워', '30만원이었어', '반영해', '되돌려줘', '응'], 1_000_000, 500_000],
  [[RECEIVED, '반영해', '아니다 안 받았어', '응'], 1_000_000, 500_000],
  [[RECEIVED, '반영해', '아니 30만원', '아니 됐어'], 800_000, 500_000],
  [[`${PARTY} 간판 3만원`, '응', '아니 5만원이야', '응'], 1_050_000, 500_000],
  [[RECEIVED, '반영해', '아니 30만', '반영해'], 700_000, 500_000],
  [[RECEIVED, '반영해', '아 30만이야', '반영해'], 700_000, 500_000],
  [[RECEIVED, '반영해', '아니 30', '반영해'], 700_000, 500_000],
  [[`${PARTY} 간판 3만원`, '응', `${PARTY} 말고 ${OTHER}야`, '응'], 1_000_000, 530_000],
  // What a card holds isn't in the books yet, so nothing there is called off.
  [[RECEIVED, '방금 거 취소해줘', '응'], 1_000_000, 500_000],
  [[`아까 ${PARTY} 20만원 적은 거 지워줘`, '응'], 1_000_000, 500_000],
  // The card of one client isn't corrected by what is said of another.
  [[RECEIVED, `${PARTY} 입금 20만원이 아니라 25만원이야`, '반영해'], 750_000, 500_000],
  [[RECEIVED, `${OTHER} 입금 20만원이 아니라 25만원이야`, '반영해'], 1_000_000, 500_000],
  // What is said at a job's card about its money belongs to it.
  [[`${PARTY} 현수막 5만원`, '카드로 긁었어', '반영해'], 1_000_000, 500_000],
  [[`${PARTY} 현수막 5만원`, '부가세 별도', '응'], 1_055_000, 500_000],
  [[`${PARTY} 현수막 5만원`, '아직 못 받았어', '받을 돈', '반영해'], 1_050_000, 500_000],
  [[RECEIVED, '아직 안 들어왔어', '반영해'], 1_000_000, 500_000],
  // A figure, a negation or a mistake that the entry doesn't hold.
  [[`${PARTY} 공사비 100만원 중 20은 받았고 80 남았어`, '반영해'], 1_000_000, 500_000],
  [[`${PARTY} 간판 100만원인데 80만원만 받기로 했어`, '반영해'], 1_000_000, 500_000],
  [[`아까 ${PARTY} 10만원 잘못 넣었네`, '반영해'], 1_000_000, 500_000],
  [[`${PARTY}에 인부 두명 보내고 20만원 받기로 했어`, '반영해'], 1_000_000, 500_000],
  [[`${PARTY} 지난달 외상 20만원 오늘 정리함`, '받은 돈', '반영해'], 800_000, 500_000],
  [[`${PARTY} 얼마 남았지`, '거기서 20만원 보냈대', '반영해'], 800_000, 500_000],
  // Neither paid nor owed: it is asked.
  [[`${PARTY} 30만원`, '반영해'], 1_000_000, 500_000],
  [[`${PARTY} 30만원`, '받은 돈', '반영해'], 700_000, 500_000],
  [[`${PARTY} 30만원`, '받을 돈', '반영해'], 1_300_000, 500_000],
  // What is taken off a price is no money that came or is owed.
  [[`${PARTY} 공사비 10만원 감액`, '받을 돈', '반영해'], 1_000_000, 500_000],
  [[`${OTHER} 나머지 다 들어왔어`, '반영해'], 1_000_000, 0],
  // 3천 is thousands for one and millions for another.
  [[`${PARTY} 잔금 3천 받음`, '반영해'], 1_000_000, 500_000],
  // An order that runs by itself: it is money that came, and no sale.
  [[`${PARTY} 잔금 20만원 받은거 장부에 적어줘`], 800_000, 500_000],
  // A price that was agreed on is a new job, whatever else is open, and its deposit is for that.
  [[`${PARTY} 간판 85만원에 하기로 했고 계약금 30만원 받았어`, '응'], 1_550_000, 500_000],
])('%j', async (turns, balance, otherBalance) => {
  for (const said of turns) await handleUserCommand(said);
  expect([PARTY, OTHER].map((party) => computePartySignedBalance(party, true))).toEqual([
    balance,
    otherBalance,
  ]);
  const names = new Set(state.events.map(({ client_name }) => client_name));
  expect([...names].sort()).toEqual([OTHER, PARTY].sort());
});

test('what comes in for a job that is called by its place was paid by its client', async () => {
  booksOf(
    anEvent({ id: 'roof', client_name: PARTY, title: '한길빌라 옥상방수', amount: 9_800_000 }),
    aDocument('sales', 500_000, { date: today(), party: OTHER }),
  );
  for (const said of [
    '한길빌라 옥상방수 중도금 300만원 입금',
    '반영해',
    '한길빌라 방수 80만원 들어왔어',
    '반영해',
  ])
    await handleUserCommand(said);
  expect(computePartySignedBalance(PARTY, true)).toBe(6_000_000);
});

test.each([
  ['외상', '받을 돈이요', 275_000, 0],
  ['외상', '줄 돈', 0, 275_000],
  ['외상', '우리가 줘야 돼', 0, 275_000],
  ['외상', '반영해', 0, 0],
  ['카드로 결제', '쓴 돈', 0, 0],
])('whose money it is of somebody new is asked: %s, %s', async (how, answer, owed, owing) => {
  for (const said of [`대림LED 모듈 27만5천원 ${how}`, answer, '반영해']) await handleUserCommand(said);
  expect([true, false].map((isSales) => computePartySignedBalance('대림LED', isSales))).toEqual([
    owed,
    owing,
  ]);
});

test.each([
  // It is asked whose money it is, and what was bought on credit stays owed.
  [['대림자재 우레탄 방수액 20통 160만원 외상 매입', '줄 돈', '반영해'], 1_900_000, 1_900_000],
  // What was spent on a client's job pays no older debt of the shop. Where just that sum is owed, only the user knows.
  [[`${PARTY} 현장 자재비 40만원 지출`, '대림자재', '쓴 돈', '반영해'], 300_000, 700_000],
  [[`${PARTY} 현장 자재비 30만원 지출`, '대림자재', '반영해'], 300_000, 300_000],
])('%j: %d won are owed to a shop, and it has sold for %d', async (turns, owed, bought) => {
  booksOf(
    aDocument('sales', 1_000_000, { date: today() }),
    aDocument('purchase', 300_000, { date: today(), party: '대림자재' }),
  );
  for (const said of turns) await handleUserCommand(said);
  const ledger = getPartyLedger('대림자재', false);
  expect(computePartySignedBalance('대림자재', false)).toBe(owed);
  expect(ledger.reduce((sum, { totalAmount }) => sum + totalAmount, 0)).toBe(bought);
});

test('material for a client may be what the firm has paid, and is asked about', async () => {
  for (const said of [`${PARTY} 어닝용 전선 3만원`, '쓴 돈', '반영해']) await handleUserCommand(said);
  expect(computePartySignedBalance(PARTY, true)).toBe(1_000_000);
  expect(state.events.map(({ expense_amount }) => Number(expense_amount))).toContain(30_000);
});

const SOLD_TO_NOBODY = '현수막 8만원 매출 등록';
test.each<[string[], string?]>([
  // An answer goes the way of the same order in one sentence: somebody new is shown before he owes anything.
  [[SOLD_TO_NOBODY, '별빛서점']],
  [[SOLD_TO_NOBODY, '365마트']],
  [[SOLD_TO_NOBODY, '별빛서점', '반영해'], '별빛서점'],
  // What says that nobody is known is no name, and the question stays open.
  ...['없음', '없어', '기억안나', '까먹었어', '나중에 알려줄게', '내일', '12'].map((answer): [string[]] => [
    [SOLD_TO_NOBODY, answer, '반영해'],
  ]),
  [[SOLD_TO_NOBODY, '없음', OTHER], OTHER],
  [['간식 3만원 샀어', '없어', '반영해']],
])('an answer that names nobody whom the books know books nothing by itself: %j', async (turns, party) => {
  const former = new Set(state.events);
  for (const said of turns) await handleUserCommand(said);
  const booked = state.events.filter((event) => !former.has(event));
  expect(booked.map(({ client_name }) => client_name)).toEqual(party ? [party] : []);
});

const ORDER = '현수막 8만원 매출 등록';
test.each<[string, string[], string?]>([
  ['김영희(신대방)', [], undefined],
  ['김영희(신대방)', ['김영희'], '김영희'],
  ['김영희(신대방)', ['새 거래처'], '김영희(신대방)'],
  ['김영희2', ['응'], undefined],
  ['김영희2', ['모르겠어', '김영희2'], '김영희2'],
  ['대명', ['재단법인 대명'], '재단법인 대명'],
  ['한결치과의원', ['취소', '김영희'], undefined],
  ['청담', ['청담시공'], '청담시공'],
  ['하늘카페 2호점', ['하늘카페 2호점'], '하늘카페 2호점'],
  ['김영희 님', [], '김영희'],
])('whose %s is, the user says: %j', async (name, answers, party) => {
  const known = ['김영희', '(주)대명', '재단법인 대명', '한결치과', '청담시공', '하늘카페'];
  state.clients = known.map((client_name) => aClient({ client_name }));
  for (const turns of [[`${name} ${ORDER}`], [ORDER, name]]) {
    clearConversation();
    booksOf();
    announceAllRows();
    for (const said of [...turns, ...answers]) await handleUserCommand(said);
    expect(state.events.map(({ client_name }) => client_name)).toEqual(party ? [party] : []);
  }
});

test('what was answered about a name is kept once something is booked on it', async () => {
  state.clients = ['김영희', '한결치과'].map((client_name) => aClient({ client_name }));
  booksOf();
  announceAllRows();
  for (const said of [`한결치과의원 ${ORDER}`, '한결치과']) await handleUserCommand(said);
  for (const said of [`김영희2 ${ORDER.replace(' 등록', '')}`, '김영희', '취소'])
    await handleUserCommand(said);
  clearConversation();
  expect(['한결치과의원', '김영희2'].map((name) => whoseName(name).party)).toEqual(['한결치과', '']);
});

test('whoever lets a digger on credit is asked about, and no customer by a guess', async () => {
  for (const said of ['포크레인 임대료 45만원 외상', '대성중기']) await handleUserCommand(said);
  expect(entriesOffered()).toContainEqual(
    expect.objectContaining({ entryType: 'purchase', vendorName: '대성중기', paymentStatus: 'unpaid' }),
  );
});

test.each([
  [[RECEIVED, '반영해', '아니 바다횟집이야', '반영해'], -200_000],
  [[SOLD, '반영해', `${PARTY} 말고 바다횟집이야`, '반영해'], 30_000],
  [[`${PARTY} 간판 3만원`, '응', `${PARTY} 말고 바다횟집이야`, '응'], 30_000],
])("an entry is corrected to a client whom the books don't know yet: %j", async (turns, owed) => {
  for (const said of turns) await handleUserCommand(said);
  expect([PARTY, '바다횟집'].map((party) => computePartySignedBalance(party, true))).toEqual([
    1_000_000,
    owed,
  ]);
});

test.each([
  [['정다운빌라 전기이월 28만원 등록해줘', '받을 돈'], 'opening_balance', 280_000],
  [['정다운빌라 전기이월 28만원 받을 돈'], 'opening_balance', 280_000],
  [['정다운빌라 예전 미수금 28만원 등록'], 'opening_balance', 280_000],
  [['정다운빌라 작년 미수금 28만원', '받을 돈'], 'opening_balance', 280_000],
  [['정다운빌라 지난달 미수금 28만원 등록해줘', '받을 돈'], 'opening_balance', 280_000],
  [['정다운빌라 전기이월 매입 28만원 등록'], 'opening_balance', -280_000],
  [['정다운빌라 미수금 28만원'], 'sales', 280_000],
  [['정다운빌라 28만원 받을거 있어'], 'sales', 280_000],
  [['정다운빌라 줄 돈 28만원'], 'purchase', -280_000],
  [['정다운빌라에 줄 돈 28만원 남아있어'], 'purchase', -280_000],
])(
  'what is owed by or to somebody new is no money spent, and an old debt no sale: %j',
  async (turns, voucherType, sum) => {
    for (const said of [...turns, '반영해']) await handleUserCommand(said);
    const [booked] = state.events.filter(({ client_name }) => client_name === '정다운빌라');
    expect(getLedgerData(booked!).voucherType).toBe(voucherType);
    expect(computePartySignedBalance('정다운빌라', sum > 0)).toBe(Math.abs(sum));
  },
);

test('a name of several words, or a yes to the one that was offered, answers the question whose money came in', async () => {
  const [branch, flat] = ['카페 온도 성수점', '래미안 101동 1203호'];
  state.clients = [branch, flat].map((client_name) => aClient({ client_name }));
  booksOf(...[branch, flat].map((party) => aDocument('sales', 500_000, { party, date: today() })));
  announceAllRows();
  for (const said of ['카페 온도 20만원 들어왔어', branch, '반영해', '10만원 입금', flat, '반영해'])
    await handleUserCommand(said);
  for (const said of ['1203호 5만원 입금', '응', '반영해']) await handleUserCommand(said);
  expect([branch, flat].map((party) => computePartySignedBalance(party, true))).toEqual([300_000, 350_000]);
});

test('of several who live behind such a door each has a button, every time', async () => {
  const flats = ['래미안 1203호', '푸르지오 1203호'];
  state.clients = flats.map((client_name) => aClient({ client_name }));
  booksOf(...flats.map((party) => aDocument('sales', 500_000, { party, date: today() })));
  announceAllRows();
  for (const flat of flats) {
    await handleUserCommand('1203호 30만원 입금됐어');
    const choices = conversation
      .get()
      .messages.at(-1)!
      .blocks.flatMap((block) => (block.kind === 'buttons' ? block.buttons : []));
    expect(choices.map(({ args }) => 'party' in args && args.party).toSorted()).toEqual(flats);
    const { id } = conversation.get().messages.at(-1)!;
    await pressButton(id, choices.find(({ label }) => label.includes(flat))!);
    await handleUserCommand('반영해');
    expect(computePartySignedBalance(flat, true)).toBe(200_000);
  }
});

test('who lives behind another door of the same house has an account of his own', async () => {
  const [known, neighbour] = ['래미안 302호', '래미안 405호'];
  state.clients = [aClient({ client_name: known })];
  booksOf(aDocument('sales', 500_000, { party: known, date: today() }));
  announceAllRows();
  for (const said of ['래미안 405호 타일공사 못받은 거 60만원 있어', '래미안 405호에서 20만원 들어옴'])
    for (const turn of [said, '반영해']) await handleUserCommand(turn);
  expect([known, neighbour].map((party) => computePartySignedBalance(party, true))).toEqual([
    500_000, 400_000,
  ]);
  // Its customer reads what was done there, and no word about the money.
  expect(itemsOf({ isSales: true, vendorName: neighbour }).map(({ names }) => names)).toEqual([['타일공사']]);
});

test('what is called off by its name is that entry of the books, and no other job with such a word', async () => {
  applyRows([anEvent({ title: '도배사 2명 일당 50만원', start_date: today() })]);
  for (const said of ['김반장 일당 25만원 줬어', '반영해', RECEIVED, '반영해', '김반장 일당 취소해줘'])
    await handleUserCommand(said);
  expect(lastText()).toContain('[거래명세표] 김반장 · 일당');
});

test('a worker is paid as himself, though a customer is called nearly so', async () => {
  state.clients = [aClient({ client_name: '김씨네' })];
  booksOf(aDocument('sales', 500_000, { party: '김씨네', date: today() }));
  announceAllRows();
  for (const said of ['김씨 일당 18만원 줬어', '반영해', '김씨네 20만원 입금', '반영해'])
    await handleUserCommand(said);
  expect(state.events.filter(({ expense_amount }) => expense_amount)).toMatchObject([
    { client_name: '김씨' },
  ]);
  expect(computePartySignedBalance('김씨네', true)).toBe(300_000);
});

test('the first job of a new client opens his card, as in the form', async () => {
  for (const said of ['루나헤어 인테리어 2200만원 계약금 660만원 받음', '응']) await handleUserCommand(said);
  expect(state.clients.map(({ client_name }) => client_name)).toContain('루나헤어');
  expect(computePartySignedBalance('루나헤어', true)).toBe(15_400_000);
});

test('a wage for two days is what was paid for both', async () => {
  state.clients = [...state.clients, aClient({ client_name: '박씨' })];
  for (const said of ['박씨 이틀 일당 40만원 보냄', '반영해']) await handleUserCommand(said);
  expect(state.events.filter(({ client_name }) => client_name === '박씨')).toMatchObject([
    { expense_amount: 400_000, paid_amount: 400_000 },
  ]);
});

test.each([
  ['대박철물', 120_000],
  [OTHER, 120_000],
  ['철물점', 0],
])('what was bought for a client at "%s" leaves %i won to pay there', async (shop, open) => {
  for (const said of [`${PARTY} 현장 페인트 12만원 샀어`, shop, '반영해']) await handleUserCommand(said);
  const owed = [PARTY, shop].map((party) => computePartySignedBalance(party, false));
  expect(owed).toEqual([0, open]);
  expect(itemsOf({ isSales: false, site: PARTY })).toMatchObject([{ vendorName: shop, sum: 120_000 }]);
});

// Who owes for a sign, who is owed for acrylic, and a carpenter whose wages are paid.
test.each([
  // Somebody of the client gave the money.
  [`${PARTY} 알바가 10만원 보냈대`, 'collection', PARTY, 'paid'],
  [`${PARTY} 사장님 오셔서 10만원 주고 가셨어`, 'collection', PARTY, 'paid'],
  [`${PARTY} 밀린 돈 10만원 다 줬어`, 'collection', PARTY, 'paid'],
  [`${PARTY} 외상 10만원 받아왔어`, 'collection', PARTY, 'paid'],
  [`${PARTY} 10만원만 주더라`, 'collection', PARTY, 'paid'],
  [`어제 ${PARTY} 10만원 넣었더라`, 'collection', PARTY, 'paid'],
  [`${PARTY}서 돈 들어왔네 10만원`, 'collection', PARTY, 'paid'],
  [`${PARTY} 간판값 10만원 받았어`, 'collection', PARTY, 'paid'],
  [`${PARTY} 사장님한테 10만원 주고 왔어`, 'payment', PARTY, 'paid'],
  [`${PARTY}쪽에서 공사비 10만원 쐈어`, 'collection', PARTY, 'paid'],
  [`${PARTY} 쪽에 10만원 보냈어`, 'payment', PARTY, 'paid'],
  // What is paid at once isn't what is open.
  [`${PARTY} 메뉴판 5만원 해주고 받았어`, 'sales', PARTY, 'paid'],
  [`${PARTY} 메뉴판 현금결제 5만원`, 'sales', PARTY, 'paid'],
  [`${PARTY} 메뉴판 5만원 계산하고 갔어`, 'sales', PARTY, 'paid'],
  [`${PARTY} 메뉴판 5만원 받고 끝냈어`, 'sales', PARTY, 'paid'],
  [`${PARTY} 메뉴판 5만원 바로 현금 받았어`, 'sales', PARTY, 'paid'],
  [`${PARTY} 배너 5만원 카드 긁음`, 'sales', PARTY, 'paid'],
  [`${PARTY} 명함값 5만원 줬어`, 'sales', PARTY, 'paid'],
  [`${PARTY} 스티커 만들어주고 5만원 받았어`, 'sales', PARTY, 'paid'],
  [`${PARTY} 메뉴판 납품하고 5만원 받음`, 'sales', PARTY, 'paid'],
  // Who sells to the firm is paid, whoever it is for.
  ['대한아크릴에서 수금 와서 10만원 줬어', 'payment', '대한아크릴', 'paid'],
  ['대한아크릴에서 전화와서 10만원 보냈어', 'payment', '대한아크릴', 'paid'],
  ['대한아크릴 외상 10만원 갚고 왔어', 'payment', '대한아크릴', 'paid'],
  ['대성자재 외상값 10만원 갚음', 'purchase', '대성자재', 'paid'],
  ['새봄분식 외상값 10만원 갚음', 'collection', '새봄분식', 'paid'],
  ['대한아크릴에서 아크릴 10만원 보내줬어', 'purchase', '대한아크릴', 'unpaid'],
  [`대한아크릴에서 ${PARTY} 간판 아크릴 10만원 샀어`, 'purchase', '대한아크릴', 'unpaid'],
  [`김목수 ${PARTY} 일당 18만원 줬어`, 'purchase', '김목수', 'paid'],
  // In a shop the firm pays, whoever it is for, and no older debt.
  ['대한아크릴 본드 10만원 카드로 긁었어', 'purchase', '대한아크릴', 'paid'],
  ['대한아크릴 자재값 10만원 카드로 결제했어', 'payment', '대한아크릴', 'paid'],
  [`동네철물점에서 ${PARTY} 본드 10만원 샀어`, 'purchase', '동네철물점', 'unpaid'],
  [`${PARTY} 현장 동네철물점에서 본드 10만원 결제함`, 'purchase', '동네철물점', 'paid'],
  [`${PARTY} 현장 본드 10만원 카드로 긁음`, 'purchase', '미지정 매입처', 'paid'],
  [`${PARTY} 현장 주차비 10만원 냈어`, 'purchase', '미지정 매입처', 'paid'],
  // Who works gets wages, known or not.
  [`${PARTY} 박씨 일당 10만원 입금했어`, 'purchase', '박씨', 'paid'],
  ['최기사 3일치 10만원 입금했어', 'purchase', '최기사', 'paid'],
  [`도배 이실장 10만원 현금 지급 ${PARTY} 2층`, 'purchase', '이실장', 'paid'],
  [`${PARTY} 현장 전기 이실장 전기공사 10만원 외상`, 'purchase', '이실장', 'unpaid'],
  // Whom the books don't know yet has sent money, too.
  ['새봄분식에서 10만원 보냈어', 'collection', '새봄분식', 'paid'],
  ['박순이 사모님 잔금 10만원 입금됐어', 'collection', '박순이', 'paid'],
  ['최사장한테서 10만원 받음', 'collection', '최사장', 'paid'],
  ['박사장님이 10만원 입금했어', 'collection', '박사장', 'paid'],
  ['온기네일이 배너 10만원 입금했어', 'sales', '온기네일', 'paid'],
  ['정경리가 사무용품 10만원 샀어', 'purchase', '정경리', 'unpaid'],
  [`${PARTY} 10만원 통장에 찍혔어`, 'collection', PARTY, 'paid'],
  [`${PARTY} 배너 10만원 외상으로 줬어`, 'sales', PARTY, 'unpaid'],
  [`우리건재 ${PARTY} 석고보드 10만원 외상`, 'purchase', '우리건재', 'unpaid'],
  [`${PARTY} 실리콘 우리철물 10만원 카드`, 'purchase', '우리철물', 'paid'],
  ['동네철물점에서 본드 10만원 외상', 'purchase', '동네철물점', 'unpaid'],
  ['동해목재 합판 10만원 외상', 'purchase', '동해목재', 'unpaid'],
  ['동해목재 간판 10만원 외상', 'sales', '동해목재', 'unpaid'],
  ['대한아크릴에서 본드 10만원 달아놨어', 'purchase', '대한아크릴', 'unpaid'],
  ['대한아크릴 외상값 10만원 나갔어', 'payment', '대한아크릴', 'paid'],
  [`${PARTY}에 10만원 돌려드렸어`, undefined, undefined, undefined],
  [`${PARTY} 10만원 도로 줬어`, undefined, undefined, undefined],
  // What is told besides changes nothing.
  [`${PARTY} 갔다왔어 10만원 받았고 나머지는 월말에 준대`, 'collection', PARTY, 'paid'],
  [`${PARTY} 10 들어옴`, 'collection', PARTY, 'paid'],
  [`${PARTY} 배너 10만원 했는데 돈은 나중에 준대`, 'sales', PARTY, 'unpaid'],
  ['장미미용실 스티커 만들어주고 10만원 받았어', 'sales', '장미미용실', 'paid'],
  ['대한아크릴에서 자재 10만원 가져왔고 돈은 월말에 주기로 했어', 'purchase', '대한아크릴', 'unpaid'],
  ['대한아크릴 사장님 오셔서 10만원 받아가셨어', 'payment', '대한아크릴', 'paid'],
  ['김기사님 시공비 10만원 입금해드렸어요', 'purchase', '김기사', 'paid'],
  [`${PARTY} 시공한 김기사 10만원 줬어`, 'purchase', '김기사', 'paid'],
  [`${PARTY} 박기사 10만원 줌`, 'purchase', '박기사', 'paid'],
  ['용접 김반장 10만원 입금해줌', 'purchase', '김반장', 'paid'],
  ['이목수 선금 10만원 줌', 'prepaid_out', '이목수', 'prepaid'],
  ['동네철물에서 10만원 긁음', 'purchase', '동네철물', 'paid'],
  ['장미건설 펜스현수막 120에서 10 빼고 110 입금', 'sales', '장미건설', 'paid'],
  [`${PARTY} 사장님 현금 10만원 주고 가심`, 'collection', PARTY, 'paid'],
  [`${PARTY} 외상 10만원 정리해줌`, 'collection', PARTY, 'paid'],
  [`${PARTY} 자재값 10만원 선입금 받음`, 'prepaid_in', PARTY, 'prepaid'],
  // What was owed before is no new sale.
  [`${PARTY} 외상 10만원 남음`, undefined, undefined, undefined],
  [`${PARTY} 외상 깔린거 10만원 있음`, undefined, undefined, undefined],
  [`${PARTY} 외상 10만원 걸려있음`, undefined, undefined, undefined],
  [`${PARTY} 지난달 도배 10만원 아직 안 줌`, undefined, undefined, undefined],
  ['대한아크릴 외상 10만원 남음', undefined, undefined, undefined],
  [`${PARTY} 공사 인건비 10만원 나갔어`, 'purchase', '미지정 매입처', 'paid'],
  // It is a cost, a question, an order to somebody, or nobody knows.
  [`${PARTY} 합판값 10만원 결제함`, undefined, undefined, undefined],
  [`${PARTY} 현장 갈바 카드 10만원`, undefined, undefined, undefined],
  [`${PARTY} 입찰 10만원 넣음`, undefined, undefined, undefined],
  ['성진타일 타일 10만원 입금함', undefined, undefined, undefined],
  ['한빛건설에서 철거 하도급 10만원 받기로 했어', undefined, undefined, undefined],
  [`${PARTY} 간판 10만원 받으면 될까`, undefined, undefined, undefined],
  [`${PARTY}한테 10만원 달라고 해`, undefined, undefined, undefined],
  [`내일 ${PARTY} 중도금 10만원 받는 날`, undefined, undefined, undefined],
  [`${PARTY} 계약금 돌려달래 10만원`, undefined, undefined, undefined],
  ['통장에 10만원 들어왔는데 누군지 모르겠어', undefined, undefined, undefined],
  [`${PARTY} 10만원 들어왔다가 다시 빼갔어`, undefined, undefined, undefined],
  [`${PARTY} 메뉴판 10만원인데 우리 실수라 안받기로 했어`, undefined, undefined, undefined],
  [`${PARTY}에 10만원 빌려준거 받았어`, undefined, undefined, undefined],
  ['최반장 75만원 중에 10만원만 줬어', 'purchase', '최반장', 'unpaid'],
  // Nothing has changed hands.
  [`${PARTY} 10만원 내일 보내준대`, undefined, undefined, undefined],
  [`${PARTY} 사장님이 10만원 곧 주신대`, undefined, undefined, undefined],
  [`${PARTY} 10만원 문자 보냈어`, undefined, undefined, undefined],
  [`${PARTY} 간판 10만원 맞지`, undefined, undefined, undefined],
])('"%s" is a %s of %s, %s', async (said, entryType, vendorName, paymentStatus) => {
  const items = [{ ...BLANK_ROW, name: '간판 수리' }];
  const purchase = (party: string, payStatus: 'paid' | 'unpaid') =>
    aDocument('purchase', 400_000, { party, payStatus });
  booksOf(
    aDocument('sales', 300_000, { items }),
    purchase('대한아크릴', 'unpaid'),
    purchase('김목수', 'paid'),
  );
  announceAllRows();
  await handleUserCommand(said);
  // Where nobody knows, the card presets nothing.
  const offered = entriesOffered();
  if (entryType)
    expect(offered).toContainEqual(expect.objectContaining({ entryType, vendorName, paymentStatus }));
  else expect(offered).not.toHaveLength(1);
  // Nor is it the price of a job.
  const cards = JSON.stringify(conversation.get().messages);
  expect(cards).not.toMatch(/"action":"commitEvent","args":\{"event":\{[^}]*"amount":[1-9]/);
});

test.each([
  ['간판', '간판 수리 5만원 받았어', 'sales'],
  ['간판 수리', '간판 수리 5만원 받았어', 'collection'],
  ['돌출간판', '간판 설치 끝났고 5만원 먼저 들어옴', 'collection'],
])('while "%s" is open, "%s" tells of a %s', async (name, said, entryType) => {
  booksOf(aDocument('sales', 300_000, { items: [{ ...BLANK_ROW, name }] }));
  announceAllRows();
  await handleUserCommand(`${PARTY} ${said}`);
  expect(conversation.get().ledgerDraft?.entryType).toBe(entryType);
});

test.each([
  ['푸른환경 폐기물 처리비 35만원 카드결제', '푸른환경'],
  ['세차 3만원 카드', '미지정 매입처'],
])('what "%s" may have cost was paid to %s', async (said, vendorName) => {
  await handleUserCommand(said);
  expect(lastText()).toContain(`"vendorName":"${vendorName}"`);
});

test.each([
  // Whether the job has a price already, what is said, and whether it may be that job's.
  [0, '공사 480만원이야', true],
  [0, '공사 480만원', true],
  [4_000_000, '공사 480만원이야', true],
  [4_000_000, '공사 480만원', false],
  [0, '배너 5만원', false],
])('beside a job of %i won, "%s" asks: %j', async (amount, said, asks) => {
  applyRows([anEvent({ client_name: PARTY, title: `${PARTY} 내부 공사`, start_date: today(), amount })]);
  announceAllRows();
  const count = state.events.length;
  for (const words of [`${PARTY} ${said}`, '응']) await handleUserCommand(words);
  const { messages } = conversation.get();
  expect(JSON.stringify(messages).includes('일정이 이미 있습니다')).toBe(asks);
  expect(state.events.length).toBe(asks ? count : count + 1);
});

test.each([
  [OTHER, '메뉴판 44만원에서 40만원으로 해주기로 함', '이대로 고치기', 0],
  [OTHER, '메뉴판 44만원 → 40만원', '그 일정 열기', 0],
  // Sold without a job: only the ledger holds it.
  [PARTY, '간판 100만원에서 95만원으로 해주기로 함', '거래처 원장', 0],
  ['정우건설', '메뉴판 44만원에서 40만원으로 해주기로 함', '달력에 바로 등록', 1],
])('to %s, "%s" offers "%s", and a yes adds %i jobs', async (client, said, offered, added) => {
  const job = { title: `${OTHER} 메뉴판 교체`, client_name: OTHER, start_date: today(), is_done: true };
  applyRows([anEvent({ ...job, amount: 440_000, payment_status: 'unpaid' })]);
  announceAllRows();
  const count = state.events.length;
  await handleUserCommand(`${client} ${said}`);
  expect(lastText()).toContain(offered);
  await handleUserCommand('응');
  expect(state.events.length - count).toBe(added);
});

test.each([
  ['12월분 청구 14만원', ['응'], 1],
  ['11월분 청구 14만원', ['받을 돈', '반영해'], 2],
  ['12월 간판 수리 14만원', ['응'], 2],
])(
  'after "%s", %j leaves the client with %i bills beside a job of December',
  async (said, answers, bills) => {
    vi.setSystemTime(new Date('2026-12-28T09:00:00+09:00'));
    booksOf(aDocument('sales', 140_000, { date: '2026-12-02' }));
    announceAllRows();
    for (const words of [`${PARTY} ${said}`, ...answers]) await handleUserCommand(words);
    vi.useRealTimers();
    expect(state.events.length).toBe(bills);
  },
);

test.each([
  ['김순자 여사님댁 보일러 수리 35만원이야', true],
  ['내일 김순자 보일러 수리 35만원', true],
  ['모레 김순자 보일러 수리 35만원', false],
])('beside an appointment with somebody new, "%s" asks: %j', async (said, asks) => {
  applyRows([anEvent({ title: '김순자 여사님댁 보일러 수리', start_date: addDays(today(), 1) })]);
  announceAllRows();
  await handleUserCommand(said);
  expect(JSON.stringify(conversation.get().messages).includes('일정이 이미 있습니다')).toBe(asks);
});

test.each([
  ['하루 미뤄줘', '2026-05-22', '10:00'],
  ['그거 2시로 해줘', '2026-05-21', '14:00'],
  ['시간은 2시', '2026-05-21', '14:00'],
  ['내일 말고 월요일로 옮겨줘', '2026-05-25', '10:00'],
])('after the only job of a day was shown, "%s" is about that one', async (order, day, time) => {
  vi.useFakeTimers({ now: new Date('2026-05-20T09:00:00'), toFake: ['Date'] });
  const job = { title: `${PARTY} 도배`, start_time: '10:00', end_time: '11:00', all_day: false };
  applyRows([
    anEvent({ ...job, id: 'the-job-meant', client_name: PARTY, start_date: '2026-05-21' }),
    anEvent({ ...job, id: 'another-job', client_name: OTHER, start_date: '2026-05-23' }),
  ]);
  announceAllRows();
  for (const said of ['내일 뭐 있어', order]) await handleUserCommand(said);
  const at = (id: string) => state.events.find((event) => event.id === id);
  expect(at('the-job-meant')).toMatchObject({ start_date: day, start_time: time });
  expect(at('another-job')).toMatchObject({ start_date: '2026-05-23', start_time: '10:00' });
  vi.useRealTimers();
});

test.each([
  ['내일로', '2026-05-21 ~ 2026-05-28'],
  ['이틀', '2026-05-22 ~ 2026-05-29'],
  ['6월 1일로', '2026-06-01 ~ 2026-06-08'],
])(
  'long work under way that is put off "%s" keeps the days that are done, and its money',
  async (to, rest) => {
    vi.useFakeTimers({ now: new Date('2026-05-20T09:00:00'), toFake: ['Date'] });
    const days = { start_date: '2026-05-14', end_date: '2026-05-27' };
    const job = anEvent({ ...days, title: '인테리어 공사', client_name: PARTY, amount: 3_000_000 });
    applyRows([job]);
    announceAllRows();
    await handleUserCommand(`${PARTY} 인테리어 ${to} 미뤄줘`);
    expect(writtenDays(findRow('cal_events', job.id)!)).toBe(`2026-05-14 ~ 2026-05-19, ${rest}`);
    vi.useRealTimers();
  },
);

test.each([
  [`${PARTY} 현수막 49만원에 새로 달았고 돈은 월말에 준대`, 'sales', 490_000],
  [`${PARTY}에서 35만원 들어왔는데`, 'collection', 350_000],
])('where only the user knows what became of the money, he chooses: %s', async (said, entryType, amount) => {
  const before = [...state.events];
  await handleUserCommand(said);
  expect(entriesOffered()[0]).toMatchObject({ entryType, amount });
  expect(state.events).toEqual(before);
});

test.each([
  [`${PARTY} 어닝 180만원`, '계약금 90 받았어', '응'],
  [RECEIVED, '그건 좀 그렇네', '응'],
  [RECEIVED, '그건 좀 그렇네', '반영해'],
])('a yes that books nothing says so: %s, %s, %s', async (...said) => {
  for (const each of said) await handleUserCommand(each);
  expect(lastText()).toMatch(/아직 등록(?:한 것은 없|하지 않았)/);
  expect(computePartySignedBalance(PARTY, true)).toBe(1_000_000);
});

test.each([
  ['내일 2시 미팅 있어', true],
  ['내일 아침 9시에 간판 철거 있어요.', true],
  ['내일 시공 있어요', false],
  ['내일 10시 도배 있어', false],
  ['내일 2시에 뭐 있어', false],
])('on a day with a job at ten, "%s" tells of another one: %s', async (said, isNew) => {
  const job = { title: `${PARTY} 도배`, start_time: '10:00', end_time: '11:00', all_day: false };
  applyRows([anEvent({ ...job, client_name: PARTY, start_date: addDays(today(), 1) })]);
  announceAllRows();
  const before = state.events.length;
  for (const each of [said, '응']) await handleUserCommand(each);
  expect(state.events.length > before).toBe(isNew);
});

test.each(['미뤄줘', '밀렸어'])('a job of next week that goes to a weekday %s', async (verb) => {
  // Its own weekday, and the one before, are those of the week after.
  const day = addDays(today(), 8);
  const weekday = '일월화수목금토'[parseDay(addDays(day, -1)).getDay()];
  applyRows([anEvent({ client_name: PARTY, title: `${PARTY} 도배`, start_date: day })]);
  announceAllRows();
  await handleUserCommand(`${PARTY} 도배 ${weekday}요일로 ${verb}`);
  await handleUserCommand('응');
  expect(state.events.at(-1)!.start_date).toBe(addDays(day, 6));
});

test('of a client’s jobs the one on the day that was said is moved, also when it is called otherwise', async () => {
  const [day, other] = [addDays(today(), 8), addDays(today(), 5)];
  for (const [id, start_date] of Object.entries({ meant: day, visit: other }))
    state.events.push(
      anEvent({ id, title: '채널간판', client_name: PARTY, start_date, end_date: start_date }),
    );
  announceAllRows();
  const to = parseDay(addDays(today(), 12));
  const from = parseDay(day);
  await handleUserCommand(
    `${PARTY} 시공 ${from.getMonth() + 1}월 ${from.getDate()}일에서 ${to.getMonth() + 1}월 ${to.getDate()}일로 미뤄줘`,
  );
  await press('수정');
  expect(['meant', 'visit'].map((id) => findRow('cal_events', id)!.start_date)).toEqual([
    addDays(today(), 12),
    other,
  ]);
});

test('a banner for Friday is a new job or moves the client’s awning, and a mere yes chooses neither', async () => {
  const start_date = addDays(today(), 1);
  state.events.push(anEvent({ title: '어닝 시공', client_name: PARTY, start_date, end_date: start_date }));
  announceAllRows();
  const before = structuredClone(state.events);
  await handleUserCommand(`${PARTY} 현수막 금요일로`);
  expect(lastText()).toMatch(/이 일정 수정.*새 일정으로 등록/);
  await handleUserCommand('응');
  expect(state.events).toEqual(before);
});

test.each(['서초빌라', '박영희', OTHER])(
  'an order about the job of %s moves that of no other',
  async (name) => {
    const job = anEvent({ title: `${PARTY} 실측`, client_name: PARTY, start_date: addDays(today(), 1) });
    applyRows([job]);
    await handleUserCommand(`${name} 실측 모레 3시로 옮겨줘`);
    expect(lastText()).toContain('수정할 일정을 찾지 못했습니다');
  },
);

test('an order about a job that isn’t there moves no statement', async () => {
  const days = () => state.events.map(({ start_date }) => start_date);
  const before = days();
  for (const said of [`${PARTY} 미팅 내일에서 모레로`, '응']) await handleUserCommand(said);
  expect(days()).toEqual(before);
});

test('another sum for wages that are in the books is no second entry', async () => {
  booksOf(aDocument('purchase', 180_000, { party: '정씨', payStatus: 'paid' }));
  announceAllRows();
  await handleUserCommand('아까 정씨 일당 36만원이야 이틀치라');
  await handleUserCommand('응');
  expect(state.events).toHaveLength(1);
});

test('the day of work that was done is behind', async () => {
  vi.useFakeTimers({ now: new Date('2026-05-20T09:00:00'), toFake: ['Date'] });
  for (const [said, date] of [
    [`${PARTY} 18일 배너 5만원 해줬어`, '2026-05-18'],
    [`${PARTY} 25일 배너 시공함`, '2026-05-25'],
    [`${PARTY} 18일 배너 5만원 납품하기로 했어`, '2026-06-18'],
  ]) {
    await handleUserCommand(said!);
    expect(conversation.get().messages.at(-1)!.values).toMatchObject({ date });
  }
  vi.useRealTimers();
});

test('how and when money came is taken into its card', async () => {
  for (const said of [RECEIVED, '응 근데 현금으로', '아 어제 받은거야', '반영해'])
    await handleUserCommand(said);
  const received = state.events.find(({ amount, paid_amount }) => !amount && paid_amount === 200_000);
  expect(received).toMatchObject({ payment_method: '현금', start_date: addDays(today(), -1) });
});

test('what was changed in the ledger since it was booked is not written over by a later word', async () => {
  for (const said of [RECEIVED, '반영해']) await handleUserCommand(said);
  const received = state.events.find(({ amount, paid_amount }) => !amount && paid_amount === 200_000)!;
  applyRows([{ ...received, start_date: addDays(today(), -2) }]);
  await handleUserCommand('방금 거 현금이었어');
  expect(lastText()).toContain('아직 그대로입니다');
});

test('a card that another one has replaced is named, and so is one that was not understood', async () => {
  await handleUserCommand(RECEIVED);
  await handleUserCommand(`${OTHER} 10만원도 받았어`);
  expect(lastText()).toContain('앞의 카드는 아직 등록하지 않았습니다');
  await handleUserCommand('둘 다 반영해');
  expect(lastText()).toContain('위 카드는 아직 등록하지 않았습니다');
});

test('a card that was booked by its second button waits no longer', async () => {
  for (const said of ['성진싱크 상부장 145만 외상', '성진싱크']) await handleUserCommand(said);
  await press('지출');
  const count = state.events.length;
  await handleUserCommand('반영해');
  expect(state.events).toHaveLength(count);
  await handleUserCommand(`${OTHER} 10만원 받았어`);
  expect(lastText()).not.toContain('앞의 카드는 아직 등록하지 않았습니다');
});

test('a new name that the card says it will add is whom the money is for, whichever button is pressed', async () => {
  await handleUserCommand('한일렌탈 에어컴프레셔 임대 8만8천원');
  expect(lastText()).toContain('[한일렌탈]을(를) 새로 등록');
  await press('지출');
  expect(state.events.find(({ expense_amount }) => expense_amount === 88_000)?.client_name).toBe('한일렌탈');
});

test('what somebody new hasn’t been paid yet is a choice, and no advice on how to write it', async () => {
  await handleUserCommand('대박철물한테 LED모듈 50개 200,000원 아직 안 줬어');
  await press('지출');
  expect(computePartySignedBalance('대박철물', false)).toBe(200_000);
});

test('a name that answers a question and is nobody’s yet is said to be new', async () => {
  await handleUserCommand('20만원 입금');
  await handleUserCommand('새봄분식');
  expect(lastText()).toContain('처음 보는 거래처라 [새봄분식]');
});

test('a shop that is called by its kind first doesn’t share an account with the others in its street', async () => {
  for (const said of ['성수동 카페 온기 간판 95만원 외상', '반영해']) await handleUserCommand(said);
  expect(computePartySignedBalance('성수동 카페 온기', true)).toBe(950_000);
});

test('work for a branch that isn’t known keeps its name, once the user has said whose account it is on', async () => {
  for (const said of [`${PARTY} 2호점 시트 작업 12만원 외상`, PARTY, '반영해']) await handleUserCommand(said);
  expect(state.events.some(({ title }) => title.includes('2호점 시트 작업'))).toBe(true);
});

test('half of a price is not booked as all of it, for a new client either', async () => {
  await handleUserCommand('간판없는집 네온 수리 25만원 반만 받았어');
  expect(lastText()).toContain('250,000원 (받은 돈 125,000원)');
});

test('money from one of two clients of the same name waits until the place is told', async () => {
  const clients = ['김영수(신내동)', '김영수(상봉)'].map((client_name) => aClient({ client_name }));
  Object.assign(state, { clients });
  booksOf(...clients.map(({ client_name }) => aDocument('sales', 300_000, { party: client_name! })));
  announceAllRows();
  await handleUserCommand('김영수 30만원 받았어');
  expect(lastText()).toContain('어느 거래처인가요');
  for (const said of ['신내동 김영수', '반영해']) await handleUserCommand(said);
  expect(clients.map(({ client_name }) => computePartySignedBalance(client_name!, true))).toEqual([
    0, 300_000,
  ]);
});

test('a client’s answer shows its own quotes, not those of a client whose name begins with its name', async () => {
  const branch = `${PARTY}2호점`;
  const quote = (client_name: string, quoteNo: string) =>
    anEvent({
      client_name,
      title: `${client_name} 전면간판`,
      payment_status: 'quote_draft',
      quote_data: {
        isSavedQuoteVault: true,
        quoteNo,
        totalAmount: 1_650_000,
        items: [],
        files: [],
        memo: '',
      },
    });
  state.clients.push(aClient({ client_name: branch }));
  applyRows([quote(PARTY, 'QT-2026-0001'), quote(branch, 'QT-2026-0002')]);
  announceAllRows();
  await handleUserCommand(`${PARTY} 잔액`);
  expect(lastText()).toContain('QT-2026-0001');
  expect(lastText()).not.toContain('QT-2026-0002');
  // It has no quote, though others have one for such a sign.
  await handleUserCommand(`${OTHER} 전면간판 견적 보여줘`);
  expect(lastText()).toContain('저장된 견적이 아직 없습니다');
});

test('a deposit that a colleague has typed into the job today is not booked again unasked', async () => {
  const job = (paid_amount: number, created_at: string) =>
    anEvent({
      client_name: PARTY,
      amount: 1_000_000,
      paid_amount,
      payment_status: 'partial',
      created_at,
      updated_at: now(),
    });
  const repeated = '같은 금액이 장부에 이미 있습니다';
  booksOf(job(300_000, '2026-01-02T00:00:00.000Z'));
  await handleUserCommand(`${PARTY} 30만원 받았어`);
  expect(lastText()).toContain(repeated);
  // The second half of an older job is money of its own.
  clearConversation();
  booksOf(job(500_000, '2026-01-02T00:00:00.000Z'));
  await handleUserCommand(`${PARTY} 50만원 받았어`);
  expect(lastText()).not.toContain(repeated);
  // Nor is today's instalment the deposit of last week, which was written down today.
  clearConversation();
  const deposit = { date: addDays(today(), -7), sum: 300_000 };
  booksOf(withLedgerData(job(300_000, now()), { partPayments: [deposit] }));
  await handleUserCommand(`${PARTY} 30만원 받았어`);
  expect(lastText()).not.toContain(repeated);
});

test.each([
  // The same payment, and a job that the sum on the card didn't hold.
  [RECEIVED, aDocument('collection', 200_000, { date: today() }), 800_000, 600_000],
  // A part of the payment, which was typed by a colleague as it came.
  [`${PARTY} 100만원 입금됐어`, aDocument('collection', 400_000, { date: today() }), 600_000, -400_000],
  [`${PARTY} 잔금 전액 입금됐어`, aDocument('sales', 90_000, { date: today() }), 1_090_000, 0],
])('"%s": what a colleague books while the card waits is told first', async (said, booked, before, after) => {
  await handleUserCommand(said);
  applyRows(bookDocument(booked).rows);
  await handleUserCommand('반영해');
  expect(lastText()).toContain('아직 반영하지 않았습니다');
  expect(computePartySignedBalance(PARTY, true)).toBe(before);
  await handleUserCommand('반영해');
  expect(computePartySignedBalance(PARTY, true)).toBe(after);
});

test.each([
  ['2차 기성 30만원 청구했어', '1,000,000원이 이미 청구되어 있습니다'],
  ['2차 기성금 30만원 청구했어', '1,000,000원이 이미 청구되어 있습니다'],
  ['칸막이 2차 기성 30만원', '1,000,000원이 이미 청구되어 있습니다'],
  ['중도금 30만원 청구', '금액을 어떻게 적을까요?'],
  ['공사대금 30만원 청구했어', '금액을 어떻게 적을까요?'],
])('a part of a contract that was billed as a whole, "%s", is no money received', async (said, reply) => {
  await handleUserCommand(`${PARTY} ${said}`);
  expect(lastText()).toContain(reply);
});

test.each([
  ['인테리어', 0, '도배 200만원', '밀린 200만원 받음'],
  ['간판', 0, '현수막 5만원', '새 일, 이미 받음'],
  ['간판 교체', 7, '간판 교체 100만원', '예정된 일 100만원 받음'],
])(
  'beside %s of 3,000,000 in %i days, the order to book %s first offers "%s"',
  async (work, days, said, first) => {
    const [title, date] = [`${PARTY} ${work}`, addDays(today(), days)];
    booksOf(
      anEvent({
        client_name: PARTY,
        title,
        amount: 3_000_000,
        start_date: date,
        end_date: date,
        payment_status: 'unpaid',
      }),
    );
    await handleUserCommand(`${PARTY} ${said} 입금 처리해줘`);
    expect(buttonsOn(conversation.get().messages.at(-1))[0]?.label).toContain(first);
    expect(state.events).toHaveLength(1);
  },
);

test.each([
  '[Web발신]\n하나카드 취소 62,000원 12/31 19:30 한우마을',
  '[Web발신]\n신한카드 김*표 승인취소 45,100원 대한아크릴',
  '대한아크릴 카드 45,100원 취소됐어',
  `${PARTY} 카드취소 12만원`,
])('a card payment that was called off, "%s", is no new purchase', async (said) => {
  await handleUserCommand(said);
  expect(lastText()).toContain('카드 취소는 새 거래로 적지 않습니다');
});

test.each([
  [['화장실 공사 30만원 부가세 별도로 끝냈어', '응']],
  [['간판 30만원 외상 적어줘', '아니 부가세 별도야', '반영해']],
])('VAT is on top when it was said before a question or after booking: %j', async ([first, ...answers]) => {
  const before = computePartySignedBalance(PARTY, true);
  for (const said of [`${PARTY} ${first}`, ...answers]) await handleUserCommand(said);
  expect(computePartySignedBalance(PARTY, true) - before).toBe(330_000);
});

test.each([
  ['간판 200만원 견적', '부가세 별도야', 2_200_000],
  ['간판 200만원 부가세 별도 견적', '부가세 별도야', 2_200_000],
  ['배너 3개 5만원씩 견적', '부가세 별도야', 165_000],
])('of the quote "%s" and "%s" the client reads %i', async (said, vat, amount) => {
  for (const turn of [`${PARTY} ${said}`, '견적', vat, '응']) await handleUserCommand(turn);
  expect(state.events.at(-1)).toMatchObject({ client_name: PARTY, amount });
});

test('the first thing paid by card at a supplier who was only on file is a purchase', async () => {
  state.clients.push(aClient({ client_name: '대한아크릴', grade: 'partner' }));
  announceAllRows();
  for (const said of ['대한아크릴에서 아크릴 8만원 카드로 긁음', '반영해']) await handleUserCommand(said);
  expect([true, false].map((isSales) => getPartyLedger('대한아크릴', isSales).length)).toEqual([0, 1]);
});

test.each([
  // Whatever stands at the card of a cost without a shop names the shop, and a talk about it doesn't.
  [['점심값 2만원 카드', '반영해'], '미지정 매입처'],
  [['점심값 2만원 카드', '한솥도시락', '반영해'], '한솥도시락'],
  [['점심값 2만원 카드', '몰라', '반영해'], undefined],
  // Nor is a lunch what the next question is about.
  [[`${PARTY} 얼마 남았어`, '주차비 5천원', '반영해', '잔금 얼마야?'], '미지정 매입처'],
])('%j books a cost of %s', async (said, party) => {
  for (const text of said) await handleUserCommand(text);
  const cost = state.events.find(({ expense_amount }) => expense_amount);
  expect(cost?.client_name).toBe(party);
  if (said.at(-1)!.endsWith('?')) expect(lastText()).toContain(PARTY);
});

test('a quote that is to be written is for the client whom the sentence names', async () => {
  vi.stubGlobal('document', { getElementById: () => null, querySelector: () => null, body: { dataset: {} } });
  await handleUserCommand(`${OTHER} 간판 견적서 써줘`);
  expect(studioDraft.get().client).toBe(OTHER);
});

test('money that was sent to a client settles nothing that he owes', async () => {
  await handleUserCommand(`${PARTY}에 돈 보냈어`);
  expect(lastText()).toContain('줄 돈은 없습니다');
  await handleUserCommand('30만원');
  expect(lastText()).not.toContain('1,000,000');
  expect(getPartyLedger(PARTY, true)).toHaveLength(1);
  await handleUserCommand(`${PARTY}에서 돈 보냈어`);
  expect(lastText()).toContain('1,000,000');
});

test('a day that is named in place of another, on which nothing stands, is that of a new job', async () => {
  await handleUserCommand(`${OTHER} 수요일 말고 목요일에 방문`);
  await press('달력에 바로 등록');
  const visit = state.events.find(({ title }) => title.includes('방문'));
  expect(parseDay(visit!.start_date).getDay()).toBe(4);
});

test.each([['농협', 'ATM 부스 시트지']])(
  'a sale to %s is neither repeated nor money of the firm’s own: %s',
  async (client_name, goods) => {
    await handleUserCommand(`${client_name} ${goods} 12만원`);
    await press('달력에 바로 등록');
    expect(state.events.find(({ amount }) => amount === 120_000)).toMatchObject({ client_name });
  },
);

const aJob = (day = today()) =>
  anEvent({
    ...{ title: `${OTHER} 창문 시트지 시공`, client_name: OTHER, start_date: day },
    ...{ amount: 250_000, payment_status: 'unpaid' },
  });

test('a new price changes the job of the calendar, and leaves what was received', async () => {
  const job = { ...aJob(), payment_status: 'partial', paid_amount: 100_000 };
  applyRows([job]);
  await handleUserCommand(`${OTHER} 시트지 23만원으로 깎아주기로 했어`);
  expect(findRow('cal_events', job.id)).toMatchObject({ amount: 250_000 });
  await handleUserCommand('응');
  expect(findRow('cal_events', job.id)).toMatchObject({ amount: 230_000, paid_amount: 100_000 });
});

test.each(['끝났고 돈 다받음', '어제 다 끝냈고 25만원 받았어'])(
  'a job that is "%s" is ticked off, and its money waits for a yes',
  async (told) => {
    const job = aJob(addDays(today(), -1));
    applyRows([job]);
    await handleUserCommand(`${OTHER} 시트지 ${told}`);
    expect(findRow('cal_events', job.id)).toMatchObject({ is_done: true, payment_status: 'unpaid' });
    const owed = computePartySignedBalance(OTHER, true);
    await handleUserCommand('응');
    expect(computePartySignedBalance(OTHER, true)).toBe(owed - 250_000);
  },
);

test('what somebody else has paid is his, whosever job was finished', async () => {
  const job = aJob();
  applyRows([job]);
  const owed = computePartySignedBalance(OTHER, true);
  await handleUserCommand(`${OTHER} 시트지 끝났고 ${PARTY} 30만원 들어왔어`);
  await handleUserCommand('응');
  expect(findRow('cal_events', job.id)).toMatchObject({ is_done: true, payment_status: 'unpaid' });
  expect(computePartySignedBalance(OTHER, true)).toBe(owed);
  expect(computePartySignedBalance(PARTY, true)).toBe(700_000);
});

test('each of two clients who are named in one line pays what is his', async () => {
  await handleUserCommand(`${PARTY} 30 ${OTHER} 20 입금`);
  const cards = conversation.get().messages.slice(1);
  for (const { id, blocks } of cards)
    await pressButton(id, blocks.flatMap((block) => (block.kind === 'buttons' ? block.buttons : []))[0]!);
  expect([PARTY, OTHER].map((party) => computePartySignedBalance(party, true))).toEqual([700_000, 300_000]);
});

test('what has come is booked, and the rest that is promised stands in the calendar', async () => {
  await handleUserCommand(`${PARTY} 70만원 입금됐어 나머지 30만원은 다음주에 준대`);
  await handleUserCommand('응');
  expect(computePartySignedBalance(PARTY, true)).toBe(300_000);
  const { id, blocks } = conversation.get().messages[2]!;
  await pressButton(id, blocks.flatMap((block) => (block.kind === 'buttons' ? block.buttons : []))[0]!);
  expect(state.events.filter(({ start_date }) => start_date > today())).toMatchObject([
    { title: expect.stringContaining('30만원 받기로 함'), amount: 0 },
  ]);
});

test('another job that is named right after one was entered is moved', async () => {
  const job = aJob();
  applyRows([job]);
  await handleUserCommand(`내일 ${PARTY} 실측`);
  await handleUserCommand('응');
  const day = addDays(today(), 3);
  await handleUserCommand(`그럼 미소는 ${Number(day.slice(5, 7))}월 ${Number(day.slice(8))}일로`);
  expect(findRow('cal_events', job.id)).toMatchObject({ start_date: day });
  expect(state.events.filter(({ client_name }) => client_name === OTHER)).toHaveLength(2);
});

test('a job keeps its kind when it is given a price', async () => {
  const job = { ...aJob(), amount: 0, payment_status: 'none', category: '디자인/시안', color: '#8b5cf6' };
  applyRows([job]);
  await handleUserCommand(`${OTHER} 시트지 23만원으로 바꿔줘`);
  await handleUserCommand('응');
  expect(findRow('cal_events', job.id)).toMatchObject({ amount: 230_000, category: '디자인/시안' });
});

test.each([
  ['내일 부가세 신고 잊지말기', '부가세 신고'],
  ['내일 광고 잊지말기', '광고'],
])('"%s" reminds of "%s"', async (said, title) => {
  await handleUserCommand(said);
  await handleUserCommand('응');
  expect(state.events.map((job) => job.title)).toContain(title);
});

test('a job keeps its words as they were typed, and is found by them', async () => {
  await handleUserCommand(`내일 ${PARTY} 채널문자시공 일정 잡아줘`);
  await handleUserCommand('응');
  expect(state.events.map(({ title }) => title)).toContain(`${PARTY} 채널문자시공`);
  await handleUserCommand('채널문자시공 취소해줘');
  await handleUserCommand('응');
  expect(state.events.find(({ title }) => title.includes('채널문자'))).toMatchObject({ is_deleted: true });
});
