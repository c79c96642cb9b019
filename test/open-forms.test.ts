/**
 * Two people at one sale: each in the job form, the voucher form or the quote centre. Whatever the one changes while the
 * other's form is open, or has changed before, is still there when that form is saved.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { conversation } from '../src/ai-secretary/conversation';
import { watchRenames } from '../src/books/party/rename';
import { newQuoteItem, withItemField } from '../src/books/quotes/rows';
import { findLedgerRow } from '../src/books/rules/ledger/ledgers';
import { isDaysWork } from '../src/books/visibility';
import { moveEventToDate } from '../src/calendar/actions/move-event';
import { eventDraft, onEventPaymentStatusChange } from '../src/calendar/event-modal/draft';
import { openEventModal, showColleaguesVersion } from '../src/calendar/event-modal/open';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { quickLine } from '../src/calendar/phone/quick-line';
import { applyQuoteTotalToLedger, updateQuoteItemField } from '../src/calendar/quote-panel/quote-draft';
import { entryDraft } from '../src/clients/settlement/quick-entry';
import { rowsChanged } from '../src/core/app-events';
import { announceRows } from '../src/core/data/derived';
import { state } from '../src/core/state';
import type { CalendarEvent, QuoteData } from '../src/core/types';
import { emptyDesk, keepDesk } from '../src/core/user/desk';
import { partyDraft } from '../src/ledger/party/editor-commands';
import { openErpVoucherModal, saveErpVoucher } from '../src/ledger/voucher/commands';
import {
  onErpVoucherPaidAmountInput,
  onErpVoucherPayStatusChange,
  recalcErpVoucherRow,
  voucherDraft,
} from '../src/ledger/voucher/draft';
import { ocrDraft } from '../src/ocr/studio/state';
import { studioDraft } from '../src/quotes/studio/draft';
import { loadEventIntoQsmStudio, resetQsmStudio } from '../src/quotes/studio/open';
import { saveQsmStudioToCalendar } from '../src/quotes/studio/save';
import { loadSavedQuoteFromVault } from '../src/quotes/vault/commands';
import { printForm } from '../src/reports/options';
import { permitForm } from '../src/signtools/permits/register';
import { reportDraft } from '../src/signtools/photo-report/report';
import { dpsState } from '../src/signtools/proofs/board';
import { quickDraft } from '../src/statements/quick-entry/form';
import { exportChoice } from '../src/taxmail/hometax/selection';
import { ruleDraft } from '../src/taxmail/schedule/manager/form';
import { openModals } from '../src/ui/modal/modal-stack';
import { aClient, anEvent } from './fixtures';
import { aDocument, booksOf, PARTY } from './ledger';
import { withoutPage } from './no-page';

vi.mock('../src/calendar/actions/deposit-question', async (original) => ({
  ...(await original<typeof import('../src/calendar/actions/deposit-question')>()),
  askAboutDeposit: async ({ typed }: { typed: number }) => ({ received: typed, usesCredit: false }),
}));
// Of several ways the main one is taken.
vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  askWhichWay: async ({ choices }: { choices: { value: string }[] }) => choices.at(-1)!.value,
  confirmAction: async () => true,
}));
vi.mock('../src/core/toast', async (original) => ({
  ...(await original<typeof import('../src/core/toast')>()),
  showToast: () => undefined,
}));

beforeEach(() => {
  withoutPage('2026-04-01T09:00:00+09:00');
});

const ID = '10000000-0000-4000-8000-000000000001';
const DAY = '2026-03-20';

/** Each edit is named after what it changes. */
const FORMS = {
  job: {
    open: () => {
      openEventModal(ID);
      openModals.set(['event-modal']);
    },
    save: () => saveEventFromModal(),
    edits: {
      title: () => eventDraft.set({ title: '정문 간판' }),
      date: () => eventDraft.set({ startDate: DAY, endDate: DAY }),
      location: () => eventDraft.set({ location: '마포구 1' }),
      cost: () => eventDraft.set({ expenseAmount: 90_000 }),
      // A delivery that is still to come.
      isDone: () => eventDraft.set({ isDone: !eventDraft.get().isDone }),
      total: () => {
        updateQuoteItemField(0, 'unitPrice', 1_500_000);
        applyQuoteTotalToLedger();
      },
      received: () => onEventPaymentStatusChange('paid'),
    },
  },
  voucher: {
    open: () => {
      openErpVoucherModal(ID);
      openModals.set(['erp-voucher-modal']);
    },
    save: () => saveErpVoucher(),
    edits: {
      date: () => voucherDraft.set({ date: DAY }),
      total: () => recalcErpVoucherRow(0, 'unitPrice', { unitPrice: 1_500_000 }),
      received: () => onErpVoucherPayStatusChange('paid'),
      'received ': () => onErpVoucherPaidAmountInput(700_000),
    },
  },
  studio: {
    open: () => loadEventIntoQsmStudio(ID),
    save: () => saveQsmStudioToCalendar(),
    edits: {
      title: () => studioDraft.set({ title: '정문 간판' }),
      location: () => studioDraft.set({ location: '마포구 1' }),
      total: () =>
        studioDraft.set({
          items: studioDraft.get().items.map((row) => withItemField(row, 'unitPrice', 1_500_000)),
        }),
      received: () => studioDraft.set({ paymentStatus: 'paid' }),
    },
  },
};
const EDITS = Object.entries(FORMS).flatMap(([name, { edits, ...form }]) =>
  Object.entries(edits).map(([field, edit]) => ({
    name: `${name}: ${field}`,
    field: field.trim(),
    form,
    edit,
  })),
);

function setRows(rows: readonly CalendarEvent[]): void {
  state.events = structuredClone([...rows]);
  announceRows('cal_events', 'remote');
}

function fields(): Record<string, unknown> {
  const event = state.events.find(({ id }) => id === ID)!;
  return {
    title: event.title.replace(/^\[[^\]]*\] /, ''),
    date: event.start_date,
    location: event.location || '',
    cost: event.expense_amount || 0,
    isDone: Boolean(event.is_done),
    total: findLedgerRow(ID)!.totalAmount,
    received: findLedgerRow(ID)!.receivedAmount,
  };
}

const sale = {
  job: () =>
    anEvent({
      id: ID,
      client_name: PARTY,
      amount: 1_000_000,
      paid_amount: 300_000,
      payment_status: 'partial',
      quote_data: { items: [newQuoteItem('간판', 1, 1_000_000)], files: [], memo: '' },
    }),
  voucher: () => aDocument('sales', 1_000_000, { id: ID, paid: 300_000, payStatus: 'partial' }),
};

test.each(
  Object.entries(sale).flatMap(([kind, make]) =>
    ['before', 'while'].map((moment) => [moment, kind, make] as const),
  ),
)('what was changed %s a form was open stays in the %s', async (moment, _kind, make) => {
  const begin = (rows: readonly CalendarEvent[]) => {
    state.clients = [aClient({ client_name: PARTY })];
    announceRows('cal_clients', 'remote');
    resetQsmStudio();
    setRows(rows);
  };
  const start = structuredClone(booksOf(make()));
  const before = fields();
  const alone = new Map<string, { rows: CalendarEvent[]; after: Record<string, unknown> }>();
  for (const { name, form, edit } of EDITS) {
    begin(start);
    await form.open();
    edit();
    await form.save();
    openModals.set([]);
    alone.set(name, { rows: structuredClone(state.events), after: fields() });
  }
  const lost: string[] = [];
  for (const mine of EDITS) {
    for (const theirs of EDITS.filter(({ field }) => field !== mine.field)) {
      const { rows, after } = alone.get(theirs.name)!;
      begin(moment === 'before' ? rows : start);
      await mine.form.open();
      mine.edit();
      if (moment === 'while') setRows(rows);
      await mine.form.save();
      openModals.set([]);
      const wanted = {
        ...before,
        [theirs.field]: after[theirs.field],
        [mine.field]: alone.get(mine.name)!.after[mine.field],
      };
      // "Paid" stands for the price that was read.
      if (moment === 'before' && theirs.field === 'total' && wanted['received'] === before['total'])
        wanted['received'] = after['total'];
      const saved = fields();
      for (const [field, value] of Object.entries(wanted))
        if (saved[field] !== value)
          lost.push(`${mine.name} after ${theirs.name}: ${field} is ${saved[field]}, not ${value}`);
    }
  }
  expect(lost).toEqual([]);
});

test.each([
  ['job', () => eventDraft.set({ paidAmount: 500_000 })],
  ['voucher', () => onErpVoucherPaidAmountInput(500_000)],
] as const)('money that both note, one of them in the %s, is received from both', async (name, type) => {
  const rows = booksOf(sale.job());
  setRows(rows);
  FORMS[name].open();
  type();
  setRows(rows.map((row) => ({ ...row, paid_amount: 400_000 })));
  await FORMS[name].save();
  expect(fields()).toMatchObject({ received: 600_000 });
});

test('a quote that a colleague has agreed on stays agreed when another price is typed over it', async () => {
  const offer = { items: [newQuoteItem('간판', 1, 1_000_000)], files: [], memo: '' };
  const quote = (quoteStage: string, linkedEventId: string) =>
    anEvent({
      ...{ id: 'quote', title: '간판', client_name: PARTY, payment_status: 'quote_draft' },
      quote_data: {
        ...offer,
        isSavedQuoteVault: true,
        version: 1,
        totalAmount: 1_000_000,
        quoteStage,
        linkedEventId,
      } as QuoteData,
    });
  setRows([quote('상담중', '')]);
  await loadSavedQuoteFromVault('quote');
  setRows([quote('계약확정', ID), { ...sale.job(), paid_amount: 0, payment_status: 'unpaid' }]);
  FORMS.studio.edits.total();
  await saveQsmStudioToCalendar();
  const [agreed, job] = ['quote', ID].map((id) => state.events.find((event) => event.id === id)!);
  expect(agreed).toMatchObject({ quote_data: { version: 2, quoteStage: '계약확정' } });
  expect(job).toMatchObject({ amount: 1_500_000 });
});

test("a voucher's new goods and total reach the memo that stands on the calendar, and the crew's notes stay", async () => {
  setRows(booksOf(aDocument('sales', 1_000_000, { id: ID })));
  const [sale] = state.events;
  setRows([{ ...sale!, description: `${sale!.description}\n사다리차 필요` }]);
  FORMS.voucher.open();
  FORMS.voucher.edits.total();
  await FORMS.voucher.save();
  const { description } = state.events[0]!;
  expect(description).toContain('합계 1,500,000원\n사다리차 필요');
  expect(description).not.toContain('1,000,000');
});

test('a form in which nothing was typed shows what a colleague changes; one that is being edited stays', async () => {
  const total = { job: () => eventDraft.get().amount, voucher: () => voucherDraft.get().total };
  const stored = booksOf(sale.job());
  rowsChanged.on(showColleaguesVersion);
  for (const name of ['job', 'voucher'] as const) {
    setRows(stored);
    FORMS[name].open();
    for (const amount of [1_200_000, 1_400_000]) {
      setRows(stored.map((event) => ({ ...event, amount })));
      expect(total[name]()).toBe(1_200_000);
      FORMS[name].edits.date();
    }
    openModals.set([]);
  }
});

test('the open form of a job counts the money of a voucher that arrives after the paid job', () => {
  const rows = booksOf(sale.job());
  FORMS.job.open();
  const paid = booksOf(...rows, aDocument('collection', 300_000, { id: 'voucher' }));
  for (const arrived of [paid.filter(({ id }) => id === ID), paid]) {
    state.events = structuredClone(arrived);
    announceRows('cal_events', 'remote', [arrived.at(-1)!.id]);
  }
  expect(eventDraft.get().paidAmount).toBe(600_000);
  openModals.set([]);
});

test.each([
  ['', false],
  [' while another user works here', true],
])(
  'what waits to be saved is for its party, under the name that a colleague gives it%s',
  (_when, isPutAway) => {
    const client = aClient({ client_name: PARTY });
    const nameIt = (client_name: string) => {
      state.clients = [{ ...client, client_name }];
      announceRows('cal_clients', 'remote');
    };
    nameIt(PARTY);
    const holders = {
      job: [eventDraft, 'client'],
      voucher: [voucherDraft, 'party'],
      'quick voucher': [quickDraft, 'party'],
      collection: [entryDraft, 'client'],
      quote: [studioDraft, 'client'],
      scan: [ocrDraft, 'vendorName'],
      'party itself': [partyDraft, 'formerName'],
      'scheduled mail': [ruleDraft, 'vendorName'],
      'photo report': [reportDraft, 'client'],
      proof: [dpsState, 'client'],
      permit: [permitForm, 'client'],
      report: [printForm, 'party'],
    } as const;
    type AnyDraft = { get(): Record<string, unknown>; set(fields: object): void };
    const drafts = Object.entries(holders).map(([name, [draft, field]]) => ({
      ...{ name, field },
      draft: draft as unknown as AnyDraft,
    }));
    for (const { draft, field } of drafts) draft.set({ [field]: PARTY });
    conversation.patch({ lastContext: { lastVendor: PARTY, lastDate: '', lastAction: '' } });
    exportChoice.patch({ ticked: new Set([PARTY]) });
    studioDraft.set({ title: `${PARTY} 메뉴보드` });
    quickLine.patch({ text: `오후 2시 ${PARTY} 실측` });
    const [bringBack, tellRenames] = [keepDesk(), watchRenames()];
    if (isPutAway) emptyDesk();
    nameIt('하늘베이커리');
    if (isPutAway) {
      bringBack();
      tellRenames();
    }
    const stale = drafts.filter(({ draft, field }) => draft.get()[field] !== '하늘베이커리');
    expect(stale.map(({ name }) => name)).toEqual([]);
    expect(conversation.get().lastContext.lastVendor).toBe('하늘베이커리');
    expect([...exportChoice.get().ticked]).toEqual(['하늘베이커리']);
    expect(studioDraft.get().title).toBe('하늘베이커리 메뉴보드');
    expect(quickLine.get().text).toBe('오후 2시 하늘베이커리 실측');
  },
);

const LATER = '2026-04-04';

test.each([
  ['by dragging it', () => moveEventToDate(ID, LATER)],
  [
    'in its form',
    () => {
      FORMS.job.open();
      eventDraft.set({ startDate: LATER, endDate: LATER });
      return FORMS.job.save();
    },
  ],
])('a sale from the ledger that is put off %s is still to be delivered', async (_name, putOff) => {
  setRows(booksOf(aDocument('sales', 1_000_000, { id: ID, date: '2026-04-01' })));
  await putOff();
  expect(state.events[0]).toMatchObject({ start_date: LATER, is_done: false });
  expect(isDaysWork(state.events[0]!)).toBe(true);
});
