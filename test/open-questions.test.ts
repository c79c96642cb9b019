/** A question stands open while a colleague changes the rows that it speaks of. What is booked afterwards is true by then. */
import { beforeEach, expect, test, vi } from 'vitest';
import { claimOn } from '../src/books/rules/ledger/ledgers';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { openEventModal } from '../src/calendar/event-modal/open';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { promptPartialPayment } from '../src/clients/settlement/payments';
import { addQuickLedgerEntry, entryDraft, type LedgerEntry } from '../src/clients/settlement/quick-entry';
import { announceRows } from '../src/core/data/derived';
import { state } from '../src/core/state';
import type { CalendarEvent } from '../src/core/types';
import { openErpPartyModal, partyDraft, saveErpPartyModal } from '../src/ledger/party/editor-commands';
import { batchSettleSelectedPurchaseStatements } from '../src/ledger/row-actions';
import { ledgerView } from '../src/ledger/view-state';
import { openErpVoucherModal, saveErpVoucher } from '../src/ledger/voucher/commands';
import { voucherDraft } from '../src/ledger/voucher/draft';
import { rowsOfAddressee } from '../src/papers/addressee';
import { quickDraft, submitQuickPurchaseStatement } from '../src/statements/quick-entry/form';
import { untickMovedRows } from '../src/statements/ticks';
import { openModals } from '../src/ui/modal/modal-stack';
import { aClient, anEvent, TODAY } from './fixtures';
import { aDocument, booksOf, PARTY } from './ledger';
import { withoutPage } from './no-page';

/** What the person answers, by a word of the question; while `until` stands open, the colleague comes in. */
const person = vi.hoisted(() => ({
  answers: {} as Record<string, string>,
  until: '',
  colleague: undefined as (() => void) | undefined,
}));
vi.mock('../src/ui/modal/dialogs', async (original) => {
  const answer = async ({ title, text }: { title?: string; text: unknown }) => {
    const question = `${title}\n${text}`;
    if (person.until && question.includes(person.until)) {
      const { colleague } = person;
      person.colleague = undefined;
      colleague?.();
    }
    return Object.entries(person.answers).find(([words]) => question.includes(words))?.[1];
  };
  return {
    ...(await original<typeof import('../src/ui/modal/dialogs')>()),
    askWhichWay: answer,
    confirmAction: async (question: { text: unknown }) => (await answer(question)) !== undefined,
    chooseAction: answer,
    showCustomInputModal: async (title: string, text: string) => answer({ title, text }),
  };
});
vi.mock('../src/core/toast', async (original) => ({
  ...(await original<typeof import('../src/core/toast')>()),
  showToast: () => undefined,
}));

const change = (id: string, fields: Partial<CalendarEvent>) => () => {
  state.events = state.events.map((event) => (event.id === id ? { ...event, ...fields } : event));
  announceRows('cal_events', 'remote', [id]);
};

beforeEach(() => {
  withoutPage(`${TODAY}T09:00:00+09:00`);
  state.clients = [aClient({ client_name: PARTY })];
  announceRows('cal_clients', 'remote');
  Object.assign(person, { answers: {}, until: '', colleague: undefined });
});

const renameParty = (former = PARTY) => {
  const named = <T extends { client_name?: string | null }>(row: T): T =>
    row.client_name === former ? { ...row, client_name: '하늘베이커리' } : row;
  state.events = state.events.map(named);
  state.clients = state.clients.map(named);
  announceRows('cal_clients', 'remote');
  announceRows('cal_events', 'remote');
};

/** A sale of 1,000,000 won, of which 300,000 are typed as received. */
const SALES = {
  'job form': () => {
    openEventModal(null, TODAY);
    openModals.set(['event-modal']);
    eventDraft.set({ title: `${PARTY} 간판`, client: PARTY, amount: 1_000_000 });
    eventDraft.set({ paymentStatus: 'partial', paidAmount: 300_000 });
    return saveEventFromModal();
  },
  voucher: () => {
    openErpVoucherModal('', { direction: 'sales', party: PARTY });
    openModals.set(['erp-voucher-modal']);
    const sums = { vatMode: 'none', supply: 1_000_000, vat: 0, total: 1_000_000 } as const;
    voucherDraft.set({ ...sums, paid: 300_000, payStatus: 'partial' });
    return saveErpVoucher();
  },
  'line of the settlement': () => {
    const sums = { amount: 1_000_000, received: 300_000, kind: 'partial', vatMode: 'none' };
    entryDraft.set({ ...sums, client: PARTY, title: '간판' } as Partial<LedgerEntry>);
    return addQuickLedgerEntry();
  },
};

const DEPOSIT = aDocument('collection', 300_000, { id: 'known' });
const IS_DEPOSIT = '이미 적어 둔 돈인가요?';

interface Case {
  known: CalendarEvent[];
  save: () => unknown;
  /** The question that is open while the colleague works. */
  until: string;
  colleague: () => void;
  answers: Record<string, string>;
  /** What is owed to the firm, less what it owes. */
  balance: number;
}
const CASES: Record<string, Case> = {
  ...Object.fromEntries(
    Object.entries(SALES).map(([name, save]) => [
      `${name}: a deposit that was held to be in it is taken out of the books`,
      {
        ...{ known: [DEPOSIT], save, until: IS_DEPOSIT, balance: 700_000 },
        colleague: change('known', { is_deleted: true }),
        answers: { [IS_DEPOSIT]: 'included' },
      },
    ]),
  ),
  'job form: the party gets another name': {
    ...{ known: [DEPOSIT], save: SALES['job form'], until: IS_DEPOSIT, balance: 700_000 },
    colleague: () => renameParty(),
    answers: { [IS_DEPOSIT]: 'included' },
  },
  'part payment: another part is noted': {
    known: [
      anEvent({
        id: 'known',
        start_date: '2025-12-20',
        client_name: PARTY,
        amount: 1_000_000,
        payment_status: 'unpaid',
      }),
      aDocument('prepaid_in', 100_000),
    ],
    save: () => promptPartialPayment('known'),
    until: IS_DEPOSIT,
    colleague: change('known', { paid_amount: 200_000, payment_status: 'partial' }),
    answers: { '입금액 입력': '300000', [IS_DEPOSIT]: 'new', '모두 얼마인가요?': 'more' },
    balance: 400_000,
  },
  'invoice: its delivery is deleted': {
    known: [aDocument('purchase', 110_000, { id: 'known' })],
    save: () => {
      ledgerView.patch({ psmActiveLedgerMode: 'purchase' });
      quickDraft.set({ party: PARTY, items: '시트지', amount: 110_000, taxStatus: 'issued' });
      return submitQuickPurchaseStatement();
    },
    until: '이미 적은 거래의 계산서인가요?',
    colleague: change('known', { is_deleted: true }),
    answers: { '이미 적은 거래의 계산서인가요?': 'billed' },
    balance: -110_000,
  },
  'refund: the payment is corrected': {
    known: [DEPOSIT],
    save: () => {
      openErpVoucherModal('', { direction: 'payment', party: PARTY });
      openModals.set(['erp-voucher-modal']);
      voucherDraft.set({ paid: 50_000 });
      return saveErpVoucher();
    },
    until: '무엇에 준 돈인가요?',
    colleague: () => {
      const corrected = aDocument('collection', 200_000, { id: 'known' }, state.events[0]);
      change('known', corrected)();
    },
    answers: { '무엇에 준 돈인가요?': 'refund' },
    balance: -150_000,
  },
};

test.each(Object.entries(CASES))('%s', async (_name, { known, save, balance, ...scene }) => {
  booksOf(...known);
  Object.assign(person, scene);
  await save();
  expect(person.colleague).toBeUndefined();
  const party = state.clients[0]!.client_name!;
  expect(claimOn(party).balance - claimOn(party, false).balance).toBe(balance);
});

test('the question about ticked rows says that a colleague has given one of them to another party', async () => {
  booksOf(...['known', 'other'].map((id) => aDocument('sales', 100_000, { id })));
  ledgerView.patch({ psmActiveLedgerMode: 'sales', psmSelectedStatementIds: new Set(['known', 'other']) });
  change('other', { client_name: '루나' })();
  Object.assign(person, { until: '거래처 2곳', colleague: () => undefined });
  await batchSettleSelectedPurchaseStatements('paid');
  expect(person.colleague).toBeUndefined();
});

test("in one party's ledger, a ticked row that a colleague has given to another loses its tick", () => {
  booksOf(...['known', 'other'].map((id) => aDocument('sales', 100_000, { id })));
  const psmSelectedStatementIds = new Set(['known', 'other']);
  ledgerView.patch({ psmActiveLedgerMode: 'sales', psmSelectedVendor: PARTY, psmSelectedStatementIds });
  change('other', { client_name: '루나' })();
  untickMovedRows();
  expect([...ledgerView.get().psmSelectedStatementIds]).toEqual(['known']);
});

test('a paper for one of several clients lists his rows as they are once he is chosen', async () => {
  const rows = [
    anEvent({ id: 'known', client_name: PARTY, amount: 100_000 }),
    anEvent({ client_name: '루나' }),
  ];
  booksOf(...rows);
  const colleague = change('known', { amount: 150_000 });
  Object.assign(person, { until: '발행', colleague, answers: { 발행: PARTY } });
  expect(await rowsOfAddressee(() => state.events, '거래명세서')).toMatchObject({
    client: PARTY,
    rows: [{ amount: 150_000 }],
  });
});

test('a party is merged with the one that was asked about, under the name that this has by then', async () => {
  state.clients = [aClient({ client_name: PARTY }), aClient({ client_name: '루나' })];
  announceRows('cal_clients', 'remote');
  booksOf(aDocument('sales', 500_000));
  openErpPartyModal(PARTY);
  openModals.set(['erp-party-modal']);
  partyDraft.set({ name: '루나' });
  Object.assign(person, {
    until: '합칠까요',
    colleague: () => renameParty('루나'),
    answers: { 합칠까요: 'yes' },
  });
  await saveErpPartyModal();
  const names = state.clients.filter((client) => !client.is_deleted).map((client) => client.client_name);
  expect([names, claimOn('하늘베이커리').balance]).toEqual([['하늘베이커리'], 500_000]);
});
