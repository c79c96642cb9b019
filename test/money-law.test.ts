/**
 * What money is for is decided once: each line of the law gives the same books, whichever way the money is entered. The table
 * of what it decides is in `src/books/rules/purpose.test.ts`.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { pressButton } from '../src/ai-secretary/button-actions';
import { buttonsOn, clearConversation, conversation } from '../src/ai-secretary/conversation';
import { handleUserCommand } from '../src/ai-secretary/pipeline';
import type { VoucherDirection } from '../src/books/documents/directions';
import { sumOf } from '../src/books/rules/amounts';
import { isPayable } from '../src/books/rules/ledger/details';
import { claimOn, getPartyLedger } from '../src/books/rules/ledger/ledgers';
import { noteOnRepeatedBill } from '../src/books/rules/repeats';
import { bookDocument, deleteWithSettlement } from '../src/books/rules/settlement/booking';
import { boughtForClient } from '../src/books/site-costs';
import { openMoney, takeMoney } from '../src/calendar/automatics/open-money';
import { getOverdueIncompleteEvents } from '../src/calendar/day-panel/overdue';
import { getUnbookedEvents } from '../src/calendar/day-panel/unbooked';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { openMoneyIn, saveMobileQuickEvent } from '../src/calendar/phone/quick-add';
import { changeRows } from '../src/core/data/rows';
import { state } from '../src/core/state';
import { today } from '../src/core/values/dates';
import { openErpVoucherModal, saveErpVoucher } from '../src/ledger/voucher/commands';
import { voucherDraft } from '../src/ledger/voucher/draft';
import { openModals } from '../src/ui/modal/modal-stack';
import { aClient, anEvent } from './fixtures';
import { openJob } from './job-form';
import { aDocument, applyRows } from './ledger';
import { openFirm } from './no-page';

vi.mock('../src/core/store', async (original) => ({
  ...(await original<typeof import('../src/core/store')>()),
  saveChangesNow: () => Promise.resolve(),
}));

/** Of questions the first answer is taken, too. */
vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: () => Promise.resolve(true),
  askWhichWay: ({ choices }: { choices: object }) =>
    Promise.resolve(Array.isArray(choices) ? choices[0].value : Object.keys(choices)[0]),
}));

beforeAll(() => void vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => null }));
afterAll(() => void vi.useRealTimers());

interface Money {
  party: string;
  isSales: boolean;
  /** What is said of it besides its sum: "잔금 입금". */
  words: string;
  isAdvance: boolean;
}

const SUM = 600_000;

/** Where the money may be several things, the first button is pressed. */
const WAYS: Record<string, (money: Money) => Promise<unknown>> = {
  async 'a title'({ party, words }) {
    openJob();
    eventDraft.set({ title: `${party} ${words.replace(/\S+$/, `60만원 $&`)}` });
    const [first, other] = openMoney(eventDraft.get());
    if (first && other && ['spent', 'billed', 'paid'].includes(first.kind)) takeMoney(first);
    await saveEventFromModal();
  },
  async "the phone's line"({ party, words }) {
    const line = `${party} ${words.replace(/\S+$/, `60만원 $&`)}`;
    await saveMobileQuickEvent(line, undefined, openMoneyIn(line)[0]);
  },
  async 'the assistant'({ party, words }) {
    clearConversation();
    await handleUserCommand(`${party} ${words.replace(/\S+$/, `60만원 $&`).replace(/[입송]금$/, '$&했어')}`);
    const card = conversation.get().messages.findLast(({ role }) => role === 'bot')!;
    await pressButton(card.id, buttonsOn(card)[0]!);
  },
  async "the job form's fields"({ party, words, isSales }) {
    openJob();
    eventDraft.set({ title: words, client: party });
    eventDraft.set(isSales ? { paidAmount: SUM } : { expenseAmount: SUM });
    await saveEventFromModal();
  },
  async 'the voucher form'({ party, words, isSales, isAdvance }) {
    const [moved, ahead] = isSales
      ? (['collection', 'prepaid_in'] as const)
      : (['payment', 'prepaid_out'] as const);
    openErpVoucherModal('', { direction: isAdvance ? ahead : moved, party });
    openModals.set(['erp-voucher-modal']);
    voucherDraft.set({ paid: SUM, memo: words });
    await saveErpVoucher();
  },
};
const ALL = Object.keys(WAYS);
const SAID = ALL.slice(0, 3);

const open = (isSales: boolean, noted?: 'bill' | 'advance') => {
  const party = isSales ? '하늘카페' : '대성목재';
  openFirm([aClient({ client_name: party })], '2026-12-14T09:00:00+09:00');
  state.selectedDate = today();
  const directions: Record<string, [VoucherDirection, VoucherDirection]> = {
    bill: ['sales', 'purchase'],
    advance: ['prepaid_in', 'prepaid_out'],
  };
  // So that the books know on which side they are.
  const first = aDocument(isSales ? 'sales' : 'purchase', 10_000, {
    party,
    date: '2026-10-01',
    payStatus: 'paid',
    paid: 10_000,
  });
  applyRows(bookDocument(first).rows);
  const direction = noted && directions[noted]![isSales ? 0 : 1];
  if (direction) applyRows(bookDocument(aDocument(direction, 1_000_000, { party, date: '2026-12-04' })).rows);
  return party;
};

test.each<
  [noted: 'bill' | 'advance' | undefined, words: string, billed: number, balance: number, ways: string[]]
>([
  [undefined, '선금', 0, -SUM, ALL],
  // A job keeps its deposit: see below.
  ['bill', '선금', 1_000_000, 400_000, ALL.filter((way) => !way.includes('fields'))],
  ['advance', '선금', 0, -1_600_000, ALL],
  // A field can't tell a new sale from money for a bill that is still to be written.
  [undefined, '잔금', SUM, 0, SAID],
  [undefined, '', SUM, 0, SAID],
  ['bill', '잔금', 1_000_000, 400_000, ALL],
  ['bill', '', 1_000_000, 400_000, ALL],
  ['advance', '잔금', 1_600_000, 0, ALL],
  ['bill', 'GOODS', 1_600_000, 1_000_000, SAID],
  ['advance', 'GOODS', SUM, -1_000_000, SAID],
])('with %s, "%s" is %d billed and %d owed', async (noted, name, billed, balance, ways) => {
  for (const isSales of [true, false]) {
    const goods = isSales ? '현수막 2장' : '합판 20장';
    const words = `${name.replace('GOODS', goods)} ${isSales ? '입금' : '송금'}`.trim();
    const booked: Record<string, [number, number]> = {};
    for (const way of ways) {
      const party = open(isSales, noted);
      await WAYS[way]!({ party, words, isSales, isAdvance: name === '선금' });
      const bills = getPartyLedger(party, isSales).filter(isPayable);
      booked[way] = [sumOf(bills, (row) => row.totalAmount) - 10_000, claimOn(party, isSales).balance];
    }
    expect(booked, words).toEqual(Object.fromEntries(ways.map((way) => [way, [billed, balance]])));
  }
});

test('whoever bills work for a site is owed it, less his advance, by each way', async () => {
  for (const way of SAID) {
    const known = open(false, 'advance');
    for (const [party, advance] of [
      [known, 1_000_000],
      ['세진설비', 0],
    ] as const) {
      applyRows(bookDocument(aDocument('sales', 9_000_000, { party: '도담식당', date: '2026-12-01' })).rows);
      await WAYS[way]!({ party, words: '배관 도담식당', isSales: false, isAdvance: false });
      expect(claimOn(party, false).balance, `${party}: ${way}`).toBe(SUM - advance);
    }
  }
});

test.each([
  ['수금 방문', 400_000],
  ['간판 잔금', 400_000],
  ['일부 입금', 400_000],
  ['국민은행 입금', 400_000],
  ['결제 받음', 400_000],
  ['간판 계약금', 1_000_000],
  ['배너 제작', 1_000_000],
])('after "%s" with 600,000 received, the client is asked for %d', async (title, asked) => {
  const party = open(true, 'bill');
  await WAYS["the job form's fields"]!({ party, words: title, isSales: true, isAdvance: false });
  expect(claimOn(party).total).toBe(asked);
  // It was noted with the money, so another title changes nothing.
  const job = state.events.find((event) => event.title === title)!;
  await changeRows('cal_events', job.id, { title: '다른 제목' });
  expect(claimOn(party).total).toBe(asked);
});

test('a promise that came true is settled, until its payment is taken back', async () => {
  const party = open(true, 'bill');
  const day = '2026-12-10';
  applyRows(bookDocument(aDocument('collection', 400_000, { party, date: day })).rows);
  const reminder = { title: `${party} 잔금 60만원 준대`, client_name: party, start_date: day, end_date: day };
  applyRows([{ ...anEvent(reminder), created_at: `${day}T09:00:00+09:00` }]);
  expect(getOverdueIncompleteEvents()).toHaveLength(1);
  await WAYS["the phone's line"]!({ party, words: '입금', isSales: true, isAdvance: false });
  expect([...getOverdueIncompleteEvents(), ...getUnbookedEvents()]).toEqual([]);
  const payment = state.events.find((event) => event.paid_amount === SUM)!;
  applyRows(deleteWithSettlement([payment.id]));
  expect(getOverdueIncompleteEvents()).toHaveLength(1);
});

test('a payment of the firm’s own that was noted ahead is settled by it, or named beside it', () => {
  open(true);
  const day = '2026-12-10';
  const noted = { client_name: '', start_date: day, end_date: day };
  applyRows([{ ...anEvent({ ...noted, title: '급여 60만원' }), created_at: `${day}T09:00:00+09:00` }]);
  expect(getOverdueIncompleteEvents()).toHaveLength(1);
  const cost = { ...noted, payment_status: 'expense' as const, expense_amount: 600_000 };
  const paid = (title: string) => anEvent({ ...cost, title, paid_amount: 600_000, paid_at: day });
  applyRows([paid('급여 60만원 이체'), anEvent({ ...cost, title: '카드값 60만원' })]);
  expect(getUnbookedEvents()).toEqual([]);
  expect(noteOnRepeatedBill(paid('카드값 60만원 나감'))).toContain(
    '[카드값 60만원] 600,000원이 줄 돈으로 이미',
  );
});

test('tiles that go back lower the cost of the site for which they were bought', async () => {
  const party = open(false);
  const site = '도담식당';
  for (const [direction, fields] of [
    ['sales', { party: site }],
    ['purchase', { party, memo: `${site} 타일` }],
  ] as const)
    applyRows(bookDocument(aDocument(direction, 500_000, { date: '2026-12-05', ...fields })).rows);
  expect(boughtForClient(site)).toBe(500_000);
  openErpVoucherModal('', { direction: 'purchase', party, sum: -100_000, memo: '타일 반품' });
  openModals.set(['erp-voucher-modal']);
  await saveErpVoucher();
  expect(boughtForClient(site)).toBe(400_000);
});
