/** What a hurried user corrects in the job form before it is saved, and what is booked then. */

import { expect, test, vi } from 'vitest';
import { writtenDays } from '../src/books/recurrence';
import { getLedgerData } from '../src/books/rules/classify';
import { computePartySignedBalance, getPartyLedger } from '../src/books/rules/ledger/ledgers';
import { bookDocument } from '../src/books/rules/settlement/booking';
import { paymentsOf } from '../src/books/rules/settlement/part-payments';
import { titleWithSpaces } from '../src/books/titles/smart-title';
import { duplicateEvent, toggleEventPaymentPaid } from '../src/calendar/actions/quick-actions';
import { otherClientInTitle } from '../src/calendar/automatics/client-in-title';
import { takePastPrice } from '../src/calendar/automatics/event-form';
import { openMoney, takeMoney } from '../src/calendar/automatics/open-money';
import { carryOverEventToToday } from '../src/calendar/day-panel/overdue';
import { eventDraft, onEventPaymentStatusChange } from '../src/calendar/event-modal/draft';
import { applyClientAutoFill } from '../src/calendar/event-modal/open';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { openMoneyIn, quickEvent, saveMobileQuickEvent } from '../src/calendar/phone/quick-add';
import { pickForTitle } from '../src/calendar/quote-panel/item-choice';
import {
  addQuoteItemRow,
  onAmountTyped,
  onLedgerVatCheckboxChange,
  removeQuoteItemRow,
} from '../src/calendar/quote-panel/quote-draft';
import { announceRows } from '../src/core/data/derived';
import { findRow } from '../src/core/data/rows';
import { state } from '../src/core/state';
import type { CalendarEvent } from '../src/core/types';
import { addDays, today } from '../src/core/values/dates';
import type { QuoteItemCandidate } from '../src/smartinput/history/item-candidates';
import { openModals } from '../src/ui/modal/modal-stack';
import { aClient, anEvent, aUser } from './fixtures';
import { facts, openJob } from './job-form';
import { aDocument, applyRows, booksOf } from './ledger';

vi.mock('../src/core/toast', async (original) => ({
  ...(await original<typeof import('../src/core/toast')>()),
  showToast: () => undefined,
}));

// Whoever marks a sale as an expense is asked, and means it. Of several ways the main one is taken.
vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async () => true,
  askWhichWay: async ({ choices }: { choices: { value: string }[] }) => choices.at(-1)!.value,
}));

const choose = (client: string) => {
  eventDraft.set({ client });
  applyClientAutoFill(client);
};

test.each<[string, number, number, () => void]>([
  [
    'what was typed as received stays, whatever VAT and title become',
    572_000,
    572_000,
    () => {
      eventDraft.set({ title: '하늘카페 현수막 52만원 계약금 42만원 받음' });
      eventDraft.set({ paidAmount: 520_000 });
      onLedgerVatCheckboxChange(true);
      eventDraft.set({ title: '하늘카페 현수막 52만원 계약금 42만원 받음 확인' });
    },
  ],
  [
    'a received sum that is deleted was not received',
    520_000,
    0,
    () => {
      eventDraft.set({ title: '하늘카페 현수막 52만원' });
      eventDraft.set({ paidAmount: 520_000 });
      eventDraft.set({ paidAmount: 0 });
    },
  ],
  [
    'a payment that the corrected title no longer tells was not received',
    630_000,
    0,
    () => {
      eventDraft.set({ title: '하늘카페 현수막 45만원 완납' });
      onAmountTyped(630_000);
      eventDraft.set({ title: '하늘카페 현수막 45만원' });
    },
  ],
  [
    'without its rows, the job costs what its title says',
    470_000,
    0,
    () => {
      eventDraft.set({ title: '하늘카페 배너' });
      addQuoteItemRow('아크릴', 1, 660_000);
      eventDraft.set({ title: '하늘카페 배너 47만원' });
      removeQuoteItemRow(0);
    },
  ],
  [
    'what is added after a card payment is still to be paid',
    540_000,
    470_000,
    () => {
      eventDraft.set({ title: '하늘카페 배너 47만원', userManualVat: true });
      eventDraft.set({ taxInvoiceStatus: 'card' });
      addQuoteItemRow('아크릴', 1, 70_000);
    },
  ],
  [
    'a blank row gives way to those of the title',
    470_000,
    0,
    () => {
      addQuoteItemRow();
      for (const title of ['하늘카페 배너 4만', '하늘카페 배너 47만', '하늘카페 배너 47만원'])
        eventDraft.set({ title });
    },
  ],
  [
    'VAT that was ticked by mistake changes no price that was agreed on beside the rows',
    520_000,
    0,
    () => {
      eventDraft.set({ title: '하늘카페 시트 31만원' });
      addQuoteItemRow('아크릴', 1, 470_000);
      eventDraft.set({ title: '하늘카페 현수막 52만원' });
      onLedgerVatCheckboxChange(true);
      onLedgerVatCheckboxChange(false);
    },
  ],
  [
    'the price in the title of an expense is what the firm pays',
    570_000,
    0,
    () => {
      eventDraft.set({ title: '삼화소재 합판 57만원' });
      onEventPaymentStatusChange('expense');
    },
  ],
  [
    'what "paid" has filled in follows a price that is typed anew',
    600_000,
    600_000,
    () => {
      eventDraft.set({ title: '하늘카페 간판 50만원' });
      onEventPaymentStatusChange('paid');
      for (const amount of [0, 6, 600_000]) onAmountTyped(amount);
    },
  ],
  [
    'and goes with a price that is deleted',
    0,
    0,
    () => {
      eventDraft.set({ title: '하늘카페 간판 50만원' });
      onEventPaymentStatusChange('paid');
      for (const amount of [50_000, 5, 0]) onAmountTyped(amount);
    },
  ],
  [
    'but is a deposit from then on when "partly paid" is chosen',
    600_000,
    500_000,
    () => {
      eventDraft.set({ title: '하늘카페 간판 50만원' });
      for (const status of ['paid', 'partial']) onEventPaymentStatusChange(status);
      onAmountTyped(600_000);
    },
  ],
  [
    "the former client's VAT on top goes with him, also from what was paid in full",
    770_000,
    770_000,
    () => {
      eventDraft.set({ title: '금강건설 현수막 77만원 완납' });
      choose('대성');
    },
  ],
])('%s', async (_, billed, received, fill) => {
  openJob();
  fill();
  await saveEventFromModal();
  expect(Object.values(facts())).toMatchObject([{ billed, received }]);
});

test.each([
  ['하늘카페간판300만계약금100만입금', 3_000_000, 1_000_000],
  ['하늘카페/메뉴판/15만/카드', 150_000, 150_000],
  ['하늘카페 인테리어 3200만 계약금 10% 320만 입금', 32_000_000, 3_200_000],
  ['하늘카페 창고 공사 4500만 착공금 1500만 수령', 45_000_000, 15_000_000],
  ['하늘카페 커튼 68만중 10만 받음', 680_000, 100_000],
  ['하늘카페 어닝 90만 계약금 미입금', 900_000, 0],
  ['하늘카페 에어컨 가스충전 8만 법인카드', 80_000, 80_000],
  ['하늘카페 스티커 44만(V포함) 농협이체', 440_000, 440_000],
  ['하늘카페 교재 50권 17만5천 외상', 175_000, 0],
  // What may mean two things is no price.
  ['하늘카페 명함 200장 2종 각 3만원', 0, 0],
  ['하늘카페 변기 교체 재료비 9만원 별도', 0, 0],
  ['하늘카페 공장 증축 1억2천 계약금 3천 입금', 0, 0],
  // The firm pays.
  ['한빛유통 아크릴 10장 32만 외상', 0, 0],
  ['한빛유통 타일 시공비 35만 보냄', 0, 0],
  ['기계 렌탈료 55만', 0, 0],
  ['네이버 광고비 22만', 0, 0],
])('"%s" typed into the job form bills %i, of which %i has come in', async (title, billed, received) => {
  state.clients.push(aClient({ client_name: '한빛유통', grade: 'partner', memo: '[거래구분: purchase]' }));
  announceRows('cal_clients', 'remote');
  openJob();
  eventDraft.set({ title });
  await saveEventFromModal();
  const [job] = Object.values(facts());
  expect([job?.billed ?? 0, job?.received ?? 0]).toEqual([billed, received]);
});

test.each(['', ' 완납', ' 카드', ' 계좌이체 완료', ' 총 17만원'])(
  'a customer without VAT pays none of "현수막 17만원%s", typed into the form or on the phone',
  async (words) => {
    state.clients.push(aClient({ client_name: '새봄교회', memo: '[세금: no_vat]' }));
    announceRows('cal_clients', 'remote');
    const title = `새봄교회 현수막 ${words.includes('총') ? '' : '17만원'}${words}`;
    openJob();
    eventDraft.set({ title });
    await saveEventFromModal();
    for (const job of [state.events[0]!, quickEvent(title)])
      expect(job).toMatchObject({ amount: 170_000, quote_data: { vatAmount: 0 } });
  },
);

test.each([
  ['합판 5만원', 50_000, 0],
  ['합판 5만원 카드', 50_000, 50_000],
  ['시트 20만원 외상', 200_000, 0],
  ['박씨 일당 15만원', 150_000, 150_000],
  ['박반장 일당 22만원 말일 지급', 220_000, 0],
  ['크레인 25만원 지급', 250_000, 250_000],
  ['크레인 25만원 말일 지급', 250_000, 0],
  ['일당 15만원 2명', 0, 0],
  ['대림자재 방수액 반품 40만원', 0, 0],
])(
  '"%s" costs %i, of which %i is paid, marked as an expense at once or later',
  async (title, billed, received) => {
    for (const isLater of [false, true]) {
      openJob();
      eventDraft.set({ title });
      if (isLater) await saveEventFromModal();
      if (isLater) openJob(state.events.find((event) => event.payment_status !== 'expense')!.id);
      onEventPaymentStatusChange('expense');
      await saveEventFromModal();
    }
    const cost = { isSales: false, billed, received };
    expect(Object.values(facts())).toMatchObject([cost, cost]);
  },
);

test('a job with a price and a cost becomes no expense, which would drop the price', async () => {
  openJob();
  eventDraft.set({ title: '하늘카페 간판 20만원', expenseAmount: 50_000 });
  await saveEventFromModal();
  const before = facts();
  openJob(state.events[0]!.id);
  onEventPaymentStatusChange('expense');
  await saveEventFromModal();
  expect(facts()).toEqual(before);
});

test.each([
  ['unpaid', { paidAmount: 200_000 }, 200_000],
  ['paid', {}, 500_000],
])('a purchase that is made a sale (%s) stays one', async (status, deposit, received) => {
  booksOf(aDocument('purchase', 330_000, { party: '하늘카페', payStatus: 'paid' }));
  openJob(state.events[0]!.id);
  onEventPaymentStatusChange(status);
  for (const typed of [{ expenseAmount: 0 }, { amount: 500_000 }, deposit]) eventDraft.set(typed);
  await saveEventFromModal();
  expect(Object.values(facts())).toMatchObject([{ isSales: true, billed: 500_000, received, cost: 0 }]);
});

test('a past price that was taken over stays when the title goes on, and goes with its work', async () => {
  booksOf(aDocument('sales', 570_000, { party: '하늘카페', date: '2026-02-10' }));
  const [former] = state.events;
  applyRows([{ ...former!, title: '하늘카페 간판' }]);
  openJob();
  eventDraft.set({ title: '하늘카페 간판' });
  takePastPrice();
  eventDraft.set({ title: '하늘카페 간판 오전 방문' });
  expect(eventDraft.get().amount).toBe(570_000);
  eventDraft.set({ title: '하늘카페 청소' });
  expect(eventDraft.get().amount).toBe(0);
});

test('a picked item keeps its row and price when the client brings VAT on top and the title goes on', () => {
  const prices = { unitPrice: 200_000, supplyPrice: 200_000, grossPrice: 220_000 };
  openJob();
  pickForTitle({ item: { name: '간판', spec: '1식', ...prices } as QuoteItemCandidate });
  expect(eventDraft.get()).toMatchObject({ title: '간판', amount: 220_000, vatMode: 'inclusive' });
  choose('금강건설');
  for (const title of ['간판 오', '간판 오전 방문']) eventDraft.set({ title });
  const row = { name: '간판', unitPrice: 200_000 };
  expect(eventDraft.get()).toMatchObject({ amount: 220_000, vatMode: 'exclusive', quoteItems: [row] });
  eventDraft.set({ title: '간판 30만원' });
  expect(eventDraft.get()).toMatchObject({ amount: 330_000, quoteItems: [{ unitPrice: 300_000 }] });
});

test('a deposit that is typed into the copy of a visit without a price is received', async () => {
  openJob();
  eventDraft.set({ title: '하늘카페 시트', expenseAmount: 79_000 });
  await saveEventFromModal();
  duplicateEvent(state.events[0]!.id);
  openModals.set(['event-modal']);
  eventDraft.set({ paidAmount: 440_000 });
  await saveEventFromModal();
  expect(computePartySignedBalance('하늘카페', true)).toBe(-440_000);
});

test('a later visit of a monthly contract is billed by its copy, which starts no second contract', async () => {
  openJob();
  const [first, later] = ['2026-03-10', '2026-04-10'];
  const days = { startDate: first, endDate: first, recurrence: 'monthly' };
  eventDraft.set({ title: '하늘카페 정기점검', amount: 330_000, ...days });
  await saveEventFromModal();
  const { id } = state.events[0]!;
  duplicateEvent(id, later);
  expect(eventDraft.get()).toMatchObject({ startDate: later, amount: 330_000, recurrence: 'none' });
  duplicateEvent(id, first);
  expect(eventDraft.get()).toMatchObject({ startDate: first, recurrence: 'monthly' });
});

test('a copy with a remark in its title is for the client who paid for the first job', async () => {
  openJob();
  eventDraft.set({ title: '금강건설 현수막 10만원' });
  choose('대성');
  await saveEventFromModal();
  duplicateEvent(state.events[0]!.id);
  eventDraft.set({ title: '금강건설 현수막 10만원 오전' });
  expect(eventDraft.get().client).toBe('대성');
  eventDraft.set({ title: '하늘카페 현수막 10만원' });
  expect(eventDraft.get().client).toBe('하늘카페');
});

test.each([
  // Another price was agreed on for the first job than its title says.
  ['하늘카페 간판 20만원', 180_000, '별난치킨 간판 25만원', '별난치킨', 250_000],
  ['하늘카페 간판 20만원', 200_000, '별난치킨 간판 25만원', '별난치킨', 250_000],
  ['하늘카페 간판 20만원', 180_000, '대성 간판', '대성', 180_000],
  ['하늘카페 간판 점검', 0, '별난치킨 간판 점검', '별난치킨', 0],
  ['하늘카페 간판 20만원', 200_000, '간판 추가 5만원', '하늘카페', 50_000],
  ['하늘카페 간판 20만원', 200_000, '하늘카페 간판 오전 방문', '하늘카페', 200_000],
])('"%s" for %i, copied as "%s", is for %s and costs %i', async (title, amount, next, client, price) => {
  openJob();
  eventDraft.set({ title });
  choose('하늘카페');
  if (amount) onAmountTyped(amount);
  await saveEventFromModal();
  duplicateEvent(state.events[0]!.id);
  openModals.set(['event-modal']);
  for (let length = 1; length <= next.length; length++) eventDraft.set({ title: next.slice(0, length) });
  await saveEventFromModal();
  expect(state.events.find((job) => job.title === next)).toMatchObject({
    client_name: client,
    amount: price,
  });
});

test('the form of a copy shows the rows of its new title before it is saved', async () => {
  openJob();
  eventDraft.set({ title: '하늘카페 현수막 2장 6만원' });
  await saveEventFromModal();
  duplicateEvent(state.events[0]!.id);
  eventDraft.set({ title: '하늘카페 배너 3개 9만원' });
  expect(eventDraft.get()).toMatchObject({ amount: 90_000, quoteItems: [{ name: '배너', qty: 3 }] });
  eventDraft.set({ title: '하늘카페 배너' });
  expect(eventDraft.get()).toMatchObject({ amount: 60_000, quoteItems: [{ name: '현수막', qty: 2 }] });
});

test('rows that were typed into a copy stay when its title names a price', async () => {
  openJob();
  eventDraft.set({ title: '하늘카페 현수막 6만원' });
  await saveEventFromModal();
  duplicateEvent(state.events[0]!.id);
  addQuoteItemRow('아크릴', 1, 70_000);
  eventDraft.set({ title: '하늘카페 배너 9만원' });
  expect(eventDraft.get().quoteItems.map(({ name }) => name)).toEqual(['현수막', '아크릴']);
});

test('a job with a cost is still asked for its price', () => {
  openJob();
  eventDraft.set({ title: '하늘카페 간판 60', expenseAmount: 200_000 });
  expect(openMoney(eventDraft.get())[0]).toMatchObject({ kind: 'billed', sum: 600_000 });
});

test('an order that follows a cancelled one is billed by its own title', async () => {
  openJob();
  eventDraft.set({ title: '하늘카페 어닝 200만원 계약금 60만원 받음' });
  await saveEventFromModal();
  openJob(state.events[0]!.id);
  eventDraft.set({ title: '하늘카페 어닝 주문취소 계약금 환불', paidAmount: 0 });
  onAmountTyped(0);
  await saveEventFromModal();
  duplicateEvent(state.events[0]!.id);
  openModals.set(['event-modal']);
  expect(eventDraft.get().amount).toBe(0);
  eventDraft.set({ title: '하늘카페 어닝 190만원' });
  await saveEventFromModal();
  const [again] = state.events.filter(({ title }) => title === '하늘카페 어닝 190만원');
  expect(again).toMatchObject({ amount: 1_900_000, quote_data: { items: [{ unitPrice: 1_900_000 }] } });
  expect(
    Object.values(facts())
      .map(({ billed }) => billed)
      .toSorted(),
  ).toEqual([0, 1_900_000]);
});

test.each([0, 2])(
  'how a job to come will be paid is no payment, until its title says so %i days later',
  async (days) => {
    const [title, later] = ['하늘카페 셔터 수리 15만원 현금', addDays(today(), 2)];
    const received = () => Object.values(facts()).map((job) => job.received);
    openJob('', later);
    eventDraft.set({ title });
    await saveEventFromModal();
    expect([...received(), quickEvent(`모레 ${title}`).paid_amount ?? 0]).toEqual([0, 0]);
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${addDays(today(), days)}T09:00`) });
    openJob(state.events[0]!.id);
    eventDraft.set({ title: `${title} 받음` });
    await saveEventFromModal();
    expect([...received(), quickEvent(`오늘 ${title}`).paid_amount]).toEqual([150_000, 150_000]);
  },
);

test.each([
  ['별난치킨 간판 20만원', '별난치킨'],
  ['대성 간판', '대성'],
  ['간판 20만원 사장님 확인', ''],
  ['하늘카페 간판 25만원', ''],
])(
  'a stored job of 하늘카페 that is called "%s" offers the client %j and keeps its own',
  async (title, other) => {
    openJob();
    eventDraft.set({ title: '하늘카페 간판 20만원' });
    await saveEventFromModal();
    openJob(state.events[0]!.id);
    eventDraft.set({ title });
    expect(otherClientInTitle(eventDraft.get())).toBe(other);
    await saveEventFromModal();
    expect(state.events[0]!.client_name).toBe('하늘카페');
    // Nobody has answered yet.
    openJob(state.events[0]!.id);
    expect(otherClientInTitle(eventDraft.get())).toBe(other);
    eventDraft.set({ otherClient: '' });
    await saveEventFromModal();
    openJob(state.events[0]!.id);
    expect(otherClientInTitle(eventDraft.get())).toBe('');
  },
);

test.each([
  ['보성빌라 누수 점검', '보성빌라'],
  ['내일 10시 온누리약국 실측', '온누리약국'],
  ['자재 창고 정리', ''],
])('"%s" is a visit for %j, unless the user empties the field', async (title, client) => {
  openJob();
  for (let length = 1; length <= title.length; length++) eventDraft.set({ title: title.slice(0, length) });
  expect([eventDraft.get().client, quickEvent(title).client_name]).toEqual([client, client]);
  choose('');
  eventDraft.set({ title: `${title} 확인` });
  await saveEventFromModal();
  expect(state.events[0]!.client_name).toBe('');
});

test.each([
  [0, false],
  [0, true],
  [50_000, false],
])(
  'a deleted price stays deleted when the job is saved again, with a cost of %i, without its row: %s',
  async (expenseAmount, isRowRemoved) => {
    openJob();
    eventDraft.set({ title: '하늘카페 간판 20만원', expenseAmount });
    if (isRowRemoved) removeQuoteItemRow(0);
    onAmountTyped(0);
    await saveEventFromModal();
    openJob(state.events[0]!.id);
    await saveEventFromModal();
    expect(state.events[0]!.amount).toBe(0);
  },
);

test.each([false, true])(
  'a deposit that is typed after an unpriced visit was ticked as paid is received, also in its copy: %s',
  async (isCopy) => {
    openJob();
    eventDraft.set({ title: '하늘카페 시트' });
    await saveEventFromModal();
    const [{ id }] = state.events as [CalendarEvent];
    await toggleEventPaymentPaid(id);
    if (isCopy) duplicateEvent(id);
    else openJob(id);
    openModals.set(['event-modal']);
    eventDraft.set({ paidAmount: 50_000 });
    await saveEventFromModal();
    expect(computePartySignedBalance('하늘카페', true)).toBe(-50_000);
  },
);

test("a branch's sign goes to that branch, and its address isn't the client's", async () => {
  const addressAt = (title: string) => {
    openJob();
    choose('하늘카페');
    eventDraft.set({ title });
    return eventDraft.get().location;
  };
  expect(addressAt('하늘카페 합정점 간판')).toBe('');
  eventDraft.set({ location: '양화로 45' });
  await saveEventFromModal();
  expect(['하늘카페 성산점 간판', '하늘카페 명함', '하늘카페 합정점 수리'].map(addressAt)).toEqual([
    '',
    '',
    '양화로 45',
  ]);
});

test.each([
  ['하늘카페 간판 33만원 카드결제', 'card'],
  ['하늘카페 간판 30만원 부가세별도 카드결제', 'card'],
  ['하늘카페 명함 5만원 현금', 'none'],
  ['하늘카페 간판 33만원 완납', 'none'],
  ['하늘카페 간판 33만원 카드결제 계산서 발행', 'none'],
  ['하늘카페 간판 33만원 선금 10만원 카드결제', 'none'],
  ['하늘카페 간판 33만원 계산서 발행 완료', 'issued'],
  ['하늘카페 간판 33만원 계산서 발행 예정', 'none'],
  ['하늘카페 명함 5만원 현금 받음 현금영수증 발행함', 'cash_receipt'],
  ['하늘카페 명함 5만원 현금 받음 현금영수증 요청', 'none'],
])('"%s" has the proof "%s", also when it is said later, and its copy has none', async (title, proof) => {
  openJob();
  eventDraft.set({ title });
  await saveEventFromModal();
  openJob();
  eventDraft.set({ title: title.replace(/ (?:선금|카드결제|현금|완납|계산서).*/, '') });
  await saveEventFromModal();
  const later = state.events.find((job) => job.title !== title)!;
  openJob(later.id);
  eventDraft.set({ title });
  await saveEventFromModal();
  expect(state.events.map(({ tax_invoice_status }) => tax_invoice_status)).toEqual([proof, proof]);
  expect(quickEvent(title).tax_invoice_status ?? 'none').toBe(proof);
  await duplicateEvent(later.id);
  await saveEventFromModal();
  expect(state.events.filter(({ tax_invoice_status }) => tax_invoice_status !== 'none')).toHaveLength(
    proof === 'none' ? 0 : 2,
  );
});

test('what is written down afterwards as paid came in on its day, and a stored job is paid today', async () => {
  const receipts = () => getPartyLedger('하늘카페', true).flatMap(paymentsOf);
  openJob('', '2026-03-03');
  eventDraft.set({ title: '하늘카페 현수막 52만원 입금완료' });
  await saveEventFromModal();
  openJob('', '2026-03-04');
  eventDraft.set({ title: '하늘카페 돌출간판 85만원 계약금 30만원 받음' });
  await saveEventFromModal();
  const first = [
    { date: '2026-03-03', sum: 520_000 },
    { date: '2026-03-04', sum: 300_000 },
  ];
  expect(receipts()).toEqual(expect.arrayContaining(first));

  openJob(state.events.find(({ title }) => title.includes('돌출간판'))!.id);
  onEventPaymentStatusChange('paid');
  await saveEventFromModal();
  expect(receipts()).toEqual(expect.arrayContaining([...first, { date: '2026-03-10', sum: 550_000 }]));
});

test('a click on the badge of a job that its form has marked as paid puts the deposit back', async () => {
  openJob();
  eventDraft.set({ title: '대성 간판 100만원 계약금 30만원 받음' });
  await saveEventFromModal();
  const { id } = state.events.at(-1)!;
  openJob(id);
  onEventPaymentStatusChange('paid');
  await saveEventFromModal();
  expect(findRow('cal_events', id)).toMatchObject({ paid_amount: 1_000_000 });
  await toggleEventPaymentPaid(id);
  const withDeposit = { paid_amount: 300_000, payment_status: 'partial' };
  expect(findRow('cal_events', id)).toMatchObject(withDeposit);

  // And so do "unpaid" and "billed" in the form, whether "paid" was saved or only chosen there.
  for (const status of ['unpaid', 'billed'])
    for (const isSaved of [true, false]) {
      openJob(id);
      onEventPaymentStatusChange('paid');
      if (isSaved) {
        await saveEventFromModal();
        openJob(id);
      }
      onEventPaymentStatusChange(status);
      await saveEventFromModal();
      expect(findRow('cal_events', id)).toMatchObject(withDeposit);
    }
});

test('a price that was typed before the title says that VAT comes on top is billed with it', async () => {
  openJob();
  eventDraft.set({ amount: 12_000_000 });
  eventDraft.set({ title: '하늘카페 간판 1200만원 VAT별도' });
  await saveEventFromModal();
  expect(state.events.at(-1)).toMatchObject({ amount: 13_200_000 });
});

test('a job that is being typed while a colleague renames its client is booked for that client', async () => {
  openJob();
  eventDraft.set({ title: '새봄상사 주차장 표지판' });
  expect(eventDraft.get().client).toBe('새봄상사');
  state.clients = state.clients.map((client) =>
    client.client_name === '새봄상사' ? { ...client, client_name: '새봄타워' } : client,
  );
  announceRows('cal_clients', 'remote');
  eventDraft.set({ amount: 220_000 });
  await saveEventFromModal();
  expect(Object.values(facts())).toMatchObject([{ party: '새봄타워', billed: 220_000 }]);
  expect(state.events[0]!.title).toBe('새봄타워 주차장 표지판');
});

test('a deposit that is typed while a colleague collects another part of the price is received besides it', async () => {
  openJob();
  eventDraft.set({ title: '하늘카페 현판 100만원' });
  await saveEventFromModal();
  const { id } = state.events[0]!;
  openJob(id);
  eventDraft.set({ paidAmount: 300_000 });
  applyRows(bookDocument(aDocument('collection', 500_000, { date: today() })).rows);
  await saveEventFromModal();
  expect(findRow('cal_events', id)).toMatchObject({ paid_amount: 800_000, payment_status: 'partial' });
  expect(computePartySignedBalance('하늘카페', true)).toBe(200_000);
});

test.each([
  ['한진기계 창고바닥 에폭시 1천7백만원', 'billed', '한진기계', [17_000_000, 0, 0]],
  ['신월동 변기막힘 9만', 'paid', '', [90_000, 90_000, 0]],
  // What was bought for them is no money of theirs: their site is known by the title.
  ['하늘카페 현장 합판 36만원', 'spent', '', [0, 360_000, 360_000]],
  ['하늘카페 정리 5만원쯤', undefined, '하늘카페', [0, 0, 0]],
])('what the money of "%s" is, one tap says: %s', async (title, kind, client, sums) => {
  openJob();
  eventDraft.set({ title });
  expect(eventDraft.get().amount).toBe(0);
  takeMoney(openMoney(eventDraft.get()).find((option) => option.kind === kind));
  await saveEventFromModal();
  const job = state.events.at(-1)!;
  expect(job.client_name ?? '').toBe(client);
  expect([job.amount, job.paid_amount, job.expense_amount].map(Number)).toEqual(sums);
  openJob(job.id);
  expect(openMoney(eventDraft.get()), 'asked once').toEqual([]);
});

test('a sum that was chosen as an offer is no debt', async () => {
  openJob();
  eventDraft.set({ title: '금성전파사 간판견적 팔십만' });
  takeMoney(openMoney(eventDraft.get()).find(({ kind }) => kind === 'offered'));
  await saveEventFromModal();
  expect(state.events.at(-1)).toMatchObject({ amount: 800_000, payment_status: 'none' });
});

test('whom a title named when its money was chosen goes with that title', () => {
  openJob();
  eventDraft.set({ title: '한진기계 창고바닥 에폭시 1천7백만원' });
  takeMoney(openMoney(eventDraft.get())[0]);
  eventDraft.set({ title: '한진기계 창고바닥 에폭시 1천7백만원 오전' });
  expect(eventDraft.get().client).toBe('한진기계');
  eventDraft.set({ title: '하늘카페 창고바닥 에폭시' });
  expect(eventDraft.get().client).toBe('하늘카페');
});

test('a job that was put off is copied and moved without the days on which nobody works on it', async () => {
  const job = { client_name: '하늘카페', amount: 3_000_000, payment_status: 'unpaid' };
  const days = { start_date: '2026-02-23', end_date: '2026-02-25' };
  state.events = [
    anEvent({ ...job, ...days, id: 'put off' }),
    anEvent({ ...job, ...days, id: 'going on', end_date: '2026-03-11' }),
  ];
  announceRows('cal_events', 'remote');
  await carryOverEventToToday('put off');
  const shown = () => {
    const { startDate, endDate, excludedDates } = eventDraft.get();
    return [startDate, endDate, ...excludedDates];
  };
  // The sale of a copy would be one of a month that is over.
  duplicateEvent('put off');
  expect(shown()).toEqual(['2026-03-10', '2026-03-12']);
  duplicateEvent('going on');
  expect(shown()).toEqual(['2026-03-10', '2026-03-26']);
  openJob('put off');
  eventDraft.set({ startDate: '2026-02-16' });
  expect(shown()).toEqual(['2026-02-16', '2026-02-18']);

  openJob('put off');
  eventDraft.set({ endDate: '2026-03-05' });
  await saveEventFromModal();
  expect(writtenDays(findRow('cal_events', 'put off')!)).toBe('2026-02-23 ~ 2026-02-25, 2026-03-05');
});

test('what a title tells besides its first matter has a form of its own', async () => {
  openJob();
  eventDraft.set({ title: '하늘카페 간판 90만원 완료, 모레 입금 예정. 새봄상사 배너 5만원 외상' });
  await saveEventFromModal();
  expect(state.events).toEqual([]);
  // Each is shown before it is booked.
  for (const amount of [900_000, 0, 50_000]) {
    expect(eventDraft.get().amount).toBe(amount);
    openModals.set(['event-modal']);
    await saveEventFromModal();
  }
  expect(state.events.toReversed()).toMatchObject([
    { client_name: '하늘카페', start_date: today(), amount: 900_000, payment_status: 'unpaid' },
    { client_name: '하늘카페', start_date: addDays(today(), 2), amount: 0 },
    { client_name: '새봄상사', start_date: today(), amount: 50_000, payment_status: 'unpaid' },
  ]);
});

test.each([
  ['채널문자 시안', ''],
  ['하늘카페 유리시트지 5만원', '유리시트지'],
  ['하늘카페 채널문자 50만원 입금', '채널문자'],
])('"%s" is stored as it was typed, in the form and on the phone', async (title, item) => {
  const stored = () =>
    state.events.map((job) => [job.title, ...getLedgerData(job).items.map(({ name }) => name)]);
  openJob();
  eventDraft.set({ title });
  await saveEventFromModal();
  const asTyped = [[title, ...(item ? [item] : [])]];
  expect(stored()).toEqual(asTyped);
  booksOf();
  await saveMobileQuickEvent(titleWithSpaces(title), undefined, undefined, title);
  expect(stored()).toEqual(asTyped);
});

test.each([
  ['대성현장 철거 토욜 7시', '대성', '07:00'],
  // 하늘카페 may be whose it is, and needs no second card.
  ['하늘현장 철거 토욜 7시', '', '07:00'],
  ['새봄상사 작업 목욜밤 10시', '새봄상사', '22:00'],
  ['카센터 엔진오일 교환 3시', '', '15:00'],
  ['국세청 부가세 신고 마감 3시', '', '15:00'],
  ['마포구청 주차딱지 제작 3시', '마포구청', '15:00'],
  ['가온치과 회식 장소 안내 배너 3시', '가온치과', '15:00'],
  ['을지공방 철거 3시', '을지공방', '15:00'],
  ['을지공방 철거 아침 8시', '을지공방', '08:00'],
])('"%s" is for "%s" at %s, in the form and on the phone', (title, client, time) => {
  openJob();
  eventDraft.set({ title });
  expect(eventDraft.get()).toMatchObject({ client, startTime: time });
  expect(quickEvent(titleWithSpaces(title))).toMatchObject({ client_name: client, start_time: time });
});

test.each(['이준호 15만원', '카센터 12만원', '철물점 3만원'])(
  '"%s" is first asked about as a cost',
  (title) => {
    state.users = [aUser({ name: '이준호' })];
    openJob();
    eventDraft.set({ title });
    expect(eventDraft.get().amount).toBe(0);
    expect([openMoney(eventDraft.get())[0], openMoneyIn(title)[0]]).toMatchObject([
      { kind: 'spent' },
      { kind: 'spent' },
    ]);
  },
);
