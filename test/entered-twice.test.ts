/** The same sale, purchase or payment, entered by a colleague in another place: whoever enters it second hears of it. */

import { beforeEach, expect, test, vi } from 'vitest';
import { dayOfSamePayment, noteOnRepeatedBill } from '../src/books/rules/repeats';
import type { MoneyKind } from '../src/books/titles/money';
import { toggleEventPaymentPaid } from '../src/calendar/actions/quick-actions';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { openMoneyIn, saveMobileQuickEvent } from '../src/calendar/phone/quick-add';
import { addQuickLedgerEntry, entryDraft } from '../src/clients/settlement/quick-entry';
import { state } from '../src/core/state';
import { addDays, today } from '../src/core/values/dates';
import { ledgerView } from '../src/ledger/view-state';
import { openErpVoucherModal, saveErpVoucher } from '../src/ledger/voucher/commands';
import { onErpVoucherManualTotalInput, onErpVoucherPaidAmountInput } from '../src/ledger/voucher/draft';
import { studioDraft } from '../src/quotes/studio/draft';
import { resetQsmStudio } from '../src/quotes/studio/open';
import { saveQsmStudioToCalendar } from '../src/quotes/studio/save';
import { quickDraft, submitQuickPurchaseStatement } from '../src/statements/quick-entry/form';
import { openModals } from '../src/ui/modal/modal-stack';
import { anEvent } from './fixtures';
import { openJob } from './job-form';
import { aDocument, booksOf } from './ledger';

const told = vi.hoisted((): string[] => []);
// There is no disk in this process.
vi.mock('../src/core/store', async (original) => ({
  ...(await original<typeof import('../src/core/store')>()),
  saveChangesNow: () => Promise.resolve(),
}));
vi.mock('../src/core/toast', async (original) => ({
  ...(await original<typeof import('../src/core/toast')>()),
  showToast: (text: string) => void told.push(text),
}));
vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async ({ text }: { text: string }) => told.push(text) > 0,
}));

const [CLIENT, SUPPLIER, SUM] = ['하늘카페', '대성', 550_000];

async function enterVoucher(direction: 'sales' | 'purchase' | 'collection' | 'payment'): Promise<void> {
  const isSales = direction === 'sales' || direction === 'collection';
  openErpVoucherModal('', { direction, party: isSales ? CLIENT : SUPPLIER });
  openModals.set(['erp-voucher-modal']);
  if (direction === 'sales' || direction === 'purchase') onErpVoucherManualTotalInput('total', SUM);
  else onErpVoucherPaidAmountInput(SUM);
  await saveErpVoucher();
}

function enterLine(isSales: boolean, payStatus: 'paid' | 'unpaid' = 'unpaid') {
  ledgerView.patch({ psmActiveLedgerMode: isSales ? 'sales' : 'purchase' });
  quickDraft.reset();
  quickDraft.set({
    date: today(),
    party: isSales ? CLIENT : SUPPLIER,
    items: '간판',
    amount: SUM,
    payStatus,
  });
  return submitQuickPurchaseStatement();
}

function enterSettlement(kind: 'unpaid' | 'expense', title: string) {
  entryDraft.reset();
  entryDraft.set({ kind, title, client: kind === 'expense' ? SUPPLIER : CLIENT, amount: SUM });
  return addQuickLedgerEntry();
}

function enterJob(fields: Parameters<typeof eventDraft.set>[0]) {
  openJob();
  eventDraft.set(fields);
  return saveEventFromModal();
}

function enterQuote() {
  resetQsmStudio();
  const items = [{ name: '간판', qty: 1, unitPrice: SUM }];
  studioDraft.set({ client: CLIENT, title: '간판', items, vatMode: 'inclusive', paymentStatus: 'unpaid' });
  return saveQsmStudioToCalendar();
}

/** Types a line on the phone and taps what its money is. */
const enterMoney = (kind: MoneyKind, line: string) =>
  saveMobileQuickEvent(line, undefined, openMoneyIn(line).find((option) => option.kind === kind)!);

const SALES = {
  'the job form': () => enterJob({ title: '간판', client: CLIENT, amount: SUM }),
  "the phone's line": () => saveMobileQuickEvent(`${CLIENT} 간판 55만원`),
  "the ledger's line": () => enterLine(true),
  "the settlement's line": () => enterSettlement('unpaid', '간판'),
  'the voucher form': () => enterVoucher('sales'),
  'the quote centre': enterQuote,
};
const PURCHASES = {
  'the job form': () =>
    enterJob({ title: '합판', client: SUPPLIER, paymentStatus: 'expense', expenseAmount: SUM }),
  "the phone's line": () => enterMoney('spent', `${SUPPLIER} 합판 55만원 외상`),
  "the ledger's line": () => enterLine(false),
  "the settlement's line": () => enterSettlement('expense', '합판 외상'),
  'the voucher form': () => enterVoucher('purchase'),
};
const PAYMENTS = {
  'the badge of the job': () => toggleEventPaymentPaid('bill'),
  "the phone's line": () => void enterMoney('received', `${CLIENT} 55만원 입금`),
  'the voucher form': () => enterVoucher('collection'),
};
const EXPENSES = {
  'the badge of the purchase': () => toggleEventPaymentPaid('bill'),
  "the phone's line": () => void enterMoney('repaid', `${SUPPLIER} 55만원 송금`),
  "the ledger's line, as a new purchase": () => enterLine(false, 'paid'),
  "the settlement's line, as a new expense": () => enterSettlement('expense', '합판'),
  'the voucher form': () => enterVoucher('payment'),
};

const ago = (days: number) => ({ date: addDays(today(), -days) });
/** Of such a bill, no payment of its whole sum is the rest. */
const STARTED = { paid: 50_000, payStatus: 'partial' } as const;
const FIRST = {
  sale: () => [anEvent({ title: '간판', client_name: CLIENT, amount: SUM, start_date: today() })],
  purchase: () => [
    aDocument('purchase', 90_000, { party: SUPPLIER, ...ago(30) }),
    aDocument('purchase', SUM, { party: SUPPLIER, ...ago(0) }),
  ],
  // The voucher has paid the older bill, and only a part of its own.
  payment: () => [
    aDocument('sales', 300_000, { party: CLIENT, ...ago(30) }),
    aDocument('sales', SUM, { party: CLIENT, id: 'bill', ...STARTED, ...ago(20) }),
    aDocument('collection', SUM, { party: CLIENT, ...ago(1) }),
  ],
  expense: () => [
    aDocument('purchase', 300_000, { party: SUPPLIER, ...ago(30) }),
    aDocument('purchase', SUM, { party: SUPPLIER, id: 'bill', ...STARTED, ...ago(20) }),
    aDocument('payment', SUM, { party: SUPPLIER, ...ago(0) }),
  ],
};

beforeEach(() => {
  state.selectedDate = today();
});

test.each(
  Object.entries({ sale: SALES, purchase: PURCHASES, payment: PAYMENTS, expense: EXPENSES }).flatMap(
    ([kind, ways]) => Object.entries(ways).map(([way, enter]) => [kind, way, enter] as const),
  ),
)('a %s that the books hold, entered again by %s', async (kind, _, enter) => {
  const stored = FIRST[kind as keyof typeof FIRST]();
  for (const [rows, isRepeated] of [
    [stored.slice(0, -1), false],
    [stored, true],
  ] as const) {
    booksOf(...rows);
    told.length = 0;
    await enter();
    await vi.waitFor(() => expect(told).not.toEqual([]));
    expect(/이미 (있습니다|청구되어|적은 돈)/.test(told.join()), told.join()).toBe(isRepeated);
  }
});

test.each([
  ['간판', 0, true],
  ['하늘카페 간판 시공 55만원', 0, true],
  ['현수막', 0, false],
  // Paid, it was another order.
  ['간판', SUM, false],
])(
  'typed once more weeks later, "%s" with %i received names its open bill: %s',
  async (title, paid, isNamed) => {
    const payment_status = paid ? 'paid' : 'unpaid';
    const first = { client_name: CLIENT, amount: SUM, paid_amount: paid, payment_status };
    const ways = [SALES['the job form'], SALES["the phone's line"], SALES["the ledger's line"]];
    for (const enter of ways) {
      booksOf(anEvent({ ...first, title, start_date: addDays(today(), -40) }));
      told.length = 0;
      await enter();
      await vi.waitFor(() => expect(told).not.toEqual([]));
      const message = told.join();
      const names = message.includes(title) && message.includes('미수로 이미 있습니다');
      // What may be the money for that bill isn't billed again before the user has said so.
      expect(names || message.includes('어떤 돈인지 고르실 수 있습니다'), message).toBe(isNamed);
    }
  },
);

test.each([
  ['배너 55만원 계산서 발행', true],
  ['배너 55만원', false],
])('beside an open 현수막 of just that sum, "%s" is told of it: %s', (title, isNamed) => {
  const sale = { client_name: CLIENT, amount: SUM, payment_status: 'unpaid' };
  booksOf(anEvent({ ...sale, title: '현수막', start_date: addDays(today(), -40) }));
  const bill = anEvent({ ...sale, title, start_date: today() });
  expect(noteOnRepeatedBill(bill).includes('[현수막] 550,000원이 미수로 이미')).toBe(isNamed);
});

test.each([
  ['간판 공사 1500만원 계약금 500 중도금 500 잔금 500', false],
  ['간판 공사 1500만원', true],
])('the same sum comes again for "%s" and may be noted twice: %s', (title, isRepeated) => {
  const contract = { title, client_name: CLIENT, amount: 15_000_000, payment_status: 'partial' } as const;
  const start_date = addDays(today(), -4);
  booksOf(anEvent({ ...contract, paid_amount: 5_000_000, paid_at: start_date, start_date }));
  expect(dayOfSamePayment(CLIENT, true, { date: today(), sum: 5_000_000 }) !== undefined).toBe(isRepeated);
});

test.each([
  ['신한카드 결제대금 86만원 출금', '카드로 산 110,000원은 산 날에'],
  ['카드단말기 86만원 구입', ''],
])('of "%s" the form says: %s', (title, note) => {
  const bought = { client_name: SUPPLIER, payment_status: 'expense', start_date: addDays(today(), -20) };
  booksOf(
    anEvent({ ...bought, title: '시트지 11만원 카드', expense_amount: 110_000, paid_amount: 110_000 }),
    anEvent({ ...bought, title: '시트지 5만원 현금', expense_amount: 50_000, paid_amount: 50_000 }),
  );
  const bill = anEvent({
    id: 'bill',
    title,
    payment_status: 'expense',
    expense_amount: 860_000,
    start_date: today(),
  });
  expect(noteOnRepeatedBill(bill)).toContain(note);
  if (!note) expect(noteOnRepeatedBill(bill)).toBe('');
});
