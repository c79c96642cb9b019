/**
 * A random walk through the form of a job with all that it fills in by itself, as a hurried user takes it: titles with
 * prices and payments, corrected while they are typed, VAT ticked before and after, rows, past prices, copies. What the
 * form shows when it is saved is booked, a correction changes nothing else, and nobody else's balance moves.
 * `JOBS_SEED=7` repeats one walk.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getQuoteVatBreakdown, priceDocument } from '../src/books/documents/totals';
import { resolveParty } from '../src/books/party/vendors';
import { sumOf } from '../src/books/rules/amounts';
import { bookDocument } from '../src/books/rules/booking';
import { getLedgerData } from '../src/books/rules/classify';
import { isVoucherRow, paidByHand } from '../src/books/rules/details';
import {
  buildAllEnrichedPsmStatements,
  claimOn,
  computePartySignedBalance,
  findLedgerRow,
} from '../src/books/rules/ledgers';
import { parseScheduleSmartTitle } from '../src/books/titles/smart-title';
import { deleteEvent } from '../src/calendar/actions/delete-event';
import { duplicateEvent } from '../src/calendar/actions/quick-actions';
import { bindEventAutomatics, recognized, takePastPrice } from '../src/calendar/automatics/event-form';
import { eventDraft, onEventPaymentStatusChange } from '../src/calendar/event-modal/draft';
import { applyClientAutoFill, openEventModal } from '../src/calendar/event-modal/open';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import {
  addQuoteItemRow,
  addVatToTypedAmount,
  onAmountTyped,
  onLedgerVatCheckboxChange,
  onQuoteVatModeChange,
  removeQuoteItemRow,
  updateQuoteItemField,
} from '../src/calendar/quote-panel/quote-draft';
import { restoreTrashItem } from '../src/calendar/trash/trash';
import { announceRows } from '../src/core/derived';
import { findRow } from '../src/core/rows';
import { state } from '../src/core/state';
import { addDays, today } from '../src/core/values/dates';
import { openModals } from '../src/ui/modal/modal-stack';
import { aClient, USERS } from './fixtures';
import { aDocument, applyRows, booksOf } from './ledger';
import { randomOf } from './random';

// What is typed as received is all that came in for the job, besides the deposits.
vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async () => true,
  askWhichWay: async ({ choices }: { choices: readonly { value: string }[] }) => choices[0]!.value,
}));
vi.mock('../src/core/toast', async (original) => ({
  ...(await original<typeof import('../src/core/toast')>()),
  showToast: () => undefined,
}));
bindEventAutomatics();

const WALKS = process.env['JOBS_SEED']
  ? [Number(process.env['JOBS_SEED'])]
  : Array.from({ length: Number(process.env['JOBS_WALKS'] ?? 8) }, (_, n) => n);
const STEPS = 25;
const CLIENTS = ['하늘카페', '금강건설', '대성', '새봄상사'];

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-10T09:00:00+09:00'), toFake: ['Date'] });
  const nothing = () => null;
  vi.stubGlobal('document', { getElementById: nothing, querySelector: nothing, body: { dataset: {} } });
  vi.stubGlobal('window', { addEventListener: nothing });
  state.clients = [
    aClient({ client_name: '하늘카페' }),
    aClient({ client_name: '금강건설', memo: '[세금: vat_exclusive] 월말 결제' }),
    aClient({ client_name: '대성' }),
    aClient({ client_name: '새봄상사' }),
  ];
  state.currentUser = USERS.admin;
  state.auditLogs = [];
  announceRows('cal_clients', 'remote');
  booksOf();
});
afterEach(() => void vi.useRealTimers());

/** What is booked for each event. What vouchers paid of a job isn't counted. */
const facts = () =>
  Object.fromEntries(
    [true, false].flatMap((isSales) =>
      buildAllEnrichedPsmStatements(isSales).map((row) => {
        const [billed, received] = isVoucherRow(row)
          ? [0, row.paidAmount]
          : [row.totalAmount, paidByHand(row)];
        const cost = Number(findRow('cal_events', row.id)!.expense_amount) || 0;
        return [row.id, { party: row.vendorName, isSales, date: row.date, billed, received, cost }];
      }),
    ),
  );
const form = () => {
  const { title, client, amount, paidAmount, paymentStatus, expenseAmount, vatMode, startDate } =
    eventDraft.get();
  return { title, client, amount, paidAmount, paymentStatus, expenseAmount, vatMode, startDate };
};
const inShort = () => {
  const { title, client, amount, paidAmount, paymentStatus, expenseAmount, vatMode } = form();
  const rows = eventDraft
    .get()
    .quoteItems.map(({ name, qty, unitPrice, total }) => `${name}×${qty}@${unitPrice}=${total}`);
  return `"${title}" [${client}] ${amount} ${vatMode} − ${paidAmount} ${paymentStatus} cost ${expenseAmount} ${rows.join(', ')}`;
};

test.each(WALKS)('walk %i through the job form books what it shows', async (seed) => {
  state.workspaceId = `jobs ${seed}`;
  const random = randomOf(seed * 7919 + 11);
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
  const man = () => 1 + random(90);
  const log: string[] = [];
  const where = () => `seed ${seed}\n${log.join('\n')}`;
  const day = () => addDays(today(), pick([0, 0, 0, -1, -20, 4]));

  function aTitle() {
    const [party, work, price] = [
      pick(['', '', ...CLIENTS]),
      pick(['간판', '시트', '현수막 2장', '배너 교체']),
      man(),
    ];
    const [money, billed, received] = pick<readonly [string, number, number]>([
      ['', 0, 0],
      [' 미수', 0, 0],
      [` ${price}만원`, price, 0],
      [` ${price}만원`, price, 0],
      [` ${price}만원 완납`, price, price],
      [` ${price}만원 현금 완납`, price, price],
      [` ${price + 10}만원 계약금 ${price}만원 받음`, price + 10, price],
    ]);
    return {
      text: `${party} ${work}${money}`.trim(),
      party,
      billed: billed * 10_000,
      received: received * 10_000,
    };
  }

  /** As it is typed, with what the automatics make of half a title. */
  function type(text: string) {
    const old = eventDraft.get().title;
    let same = 0;
    while (same < text.length && text[same] === old[same]) same++;
    for (let end = Math.max(Math.min(same + 1, text.length), text.length - 8); end <= text.length; end++)
      eventDraft.set({ title: text.slice(0, end) });
  }

  const isTyped = () => eventDraft.originOf('amount') === 'user';
  const keeps = (act: () => void, keys: readonly ('amount' | 'paidAmount' | 'client')[]) => {
    const before = form();
    act();
    for (const key of keys) expect(form()[key], `${key}: ${inShort()}\n${where()}`).toBe(before[key]);
  };
  const isStored = () => Boolean(eventDraft.get().id);
  const EDITS: Record<string, () => void> = {
    title() {
      const title = aTitle();
      keeps(
        () => type(title.text),
        [
          ...(isTyped() ? (['amount'] as const) : []),
          ...(eventDraft.originOf('paidAmount') === 'user' ? (['paidAmount'] as const) : []),
        ],
      );
    },
    remark() {
      const { title } = eventDraft.get();
      if (!title.endsWith('확인')) keeps(() => type(`${title} 확인`), ['amount', 'paidAmount', 'client']);
    },
    client() {
      const client = pick(CLIENTS);
      keeps(
        () => {
          eventDraft.set({ client: client.slice(0, 2) });
          eventDraft.set({ client });
          applyClientAutoFill(client);
        },
        isTyped() || isStored() ? ['amount', 'paidAmount'] : [],
      );
      expect(eventDraft.get().client, where()).toBe(client);
    },
    amount() {
      const sum = man() * 10_000;
      keeps(
        () => {
          onAmountTyped(Math.floor(sum / 10));
          onAmountTyped(sum);
          addVatToTypedAmount();
        },
        eventDraft.originOf('paidAmount') === 'user' ? ['paidAmount'] : [],
      );
      expect([sum, Math.round(sum * 1.1)], where()).toContain(eventDraft.get().amount);
    },
    'VAT box'() {
      onLedgerVatCheckboxChange(!eventDraft.get().vatIncluded);
    },
    'VAT box by mistake'() {
      if (eventDraft.get().vatIncluded) return;
      keeps(() => {
        onLedgerVatCheckboxChange(true);
        onLedgerVatCheckboxChange(false);
      }, ['amount', 'paidAmount']);
    },
    'VAT select'() {
      eventDraft.set({ userManualVat: true });
      onQuoteVatModeChange(pick(['inclusive', 'exclusive', 'none']));
    },
    row() {
      const unitPrice = man() * 10_000;
      const at = eventDraft.get().quoteItems.length;
      addQuoteItemRow();
      updateQuoteItemField(at, 'name', '아크릴');
      const { amount } = eventDraft.get();
      updateQuoteItemField(at, 'unitPrice', unitPrice);
      const { quoteItems: items, vatMode, amount: now } = eventDraft.get();
      expect([amount, priceDocument({ items, vatMode }).grandTotal], where()).toContain(now);
    },
    'row removed'() {
      removeQuoteItemRow(0);
    },
    received() {
      const sum = pick([man() * 10_000, eventDraft.get().amount, 0]);
      keeps(() => eventDraft.set({ paidAmount: sum }), ['amount', 'client']);
    },
    status() {
      const status = pick(['paid', 'unpaid', 'billed']);
      keeps(() => onEventPaymentStatusChange(status), ['amount', 'client']);
      log.push(`      ${status}`);
    },
    cost() {
      keeps(() => eventDraft.set({ expenseAmount: man() * 1000 }), ['amount', 'paidAmount', 'client']);
    },
    'past price'() {
      const { past } = recognized.get();
      if (!past) return;
      takePastPrice();
      expect(eventDraft.get().amount, where()).toBe(past.totalAmount);
    },
    day() {
      keeps(() => eventDraft.set({ startDate: day() }), ['amount', 'paidAmount', 'client']);
    },
  };
  function edit(name = pick(Object.keys(EDITS))) {
    log.push(`    ${name}`);
    EDITS[name]!();
    log.push(`      ${inShort()}`);
  }

  /** Saves the form, which makes or changes one event and books what it shows. */
  async function save() {
    const before = facts();
    const known = new Set(state.events.map(({ id }) => id));
    const { id } = eventDraft.get();
    const byVouchers = findLedgerRow(id)?._allocatedByVoucher ?? 0;
    addVatToTypedAmount();
    const shown = form();
    const isPaidChosen = ['user', 'initial'].includes(eventDraft.originOf('paymentStatus'));
    await saveEventFromModal();
    if (openModals.get().includes('event-modal')) {
      log.push('    refused');
      openModals.set([]);
      expect(facts(), where()).toEqual(before);
      return;
    }
    const made = state.events.filter((event) => !known.has(event.id));
    expect(made.length, where()).toBe(id ? 0 : 1);
    const target = id || made[0]!.id;
    const after = facts();
    const { [target]: booked, ...others } = after;
    const { [target]: former, ...othersBefore } = before;
    expect(others, `others\n${where()}`).toEqual(othersBefore);
    const { amount: billed, expenseAmount: cost, startDate: date } = shown;
    // "Paid", chosen without a sum, is paid in full.
    const isPaid = shown.paymentStatus === 'paid' && isPaidChosen;
    const received = Math.max(0, (isPaid ? shown.paidAmount || billed : shown.paidAmount) - byVouchers);
    const event = findRow('cal_events', target)!;
    log.push(`    booked ${target.slice(0, 4)} ${JSON.stringify(booked)}`);
    expect(Number(event.expense_amount) || 0, where()).toBe(cost);
    if (!billed && !received) {
      expect([booked?.isSales && booked.billed, booked?.received].filter(Boolean), where()).toEqual([]);
      return;
    }
    const party = shown.client ? resolveParty(shown.client).name : booked?.party;
    expect(booked, where()).toEqual({ party, isSales: true, date, billed, received, cost });
  }

  const open = (id: string) => {
    openEventModal(id, id ? undefined : day());
    openModals.set(['event-modal']);
  };
  const jobs = () => state.events.filter((event) => !event.is_deleted && !getLedgerData(event).voucherType);
  const pickJob = () => {
    const job = pick(jobs());
    if (job)
      log.push(`  ${job.id.slice(0, 4)} ${job.title} ${job.client_name} ${job.amount} − ${job.paid_amount}`);
    return job;
  };
  /** Without what every save writes. */
  const storedOf = (id: string) => ({ ...findRow('cal_events', id)!, updated_at: '', _pendingSync: 0 });

  const STEPS_OF: Record<string, () => Promise<unknown>> = {
    async 'title alone'() {
      open('');
      let title = aTitle();
      type(title.text);
      log.push(`    ${inShort()}`);
      if (random(2)) {
        title = aTitle();
        type(title.text);
        log.push(`    ${inShort()}`);
      }
      const payer = random(3) ? title.party : pick(CLIENTS);
      if (payer !== title.party) {
        eventDraft.set({ client: payer });
        applyClientAutoFill(payer);
        log.push(`    ${inShort()}`);
      }
      const { vatMode, amount, paidAmount, client } = eventDraft.get();
      // Just what is owed, and received: the title pays that job.
      if (title.received && !amount && claimOn(payer).total) return;
      if (payer !== '금강건설') expect(vatMode, where()).toBe('inclusive');
      const billed = vatMode === 'exclusive' ? Math.round(title.billed * 1.1) : title.billed;
      const received = title.received === title.billed ? billed : title.received;
      expect([client, amount, paidAmount], where()).toEqual([payer, billed, received]);
      await save();
    },
    async 'new job'() {
      open('');
      edit('title');
      for (let turn = 1 + random(5); turn > 0; turn--) edit();
      await save();
    },
    async 'saved unchanged'() {
      const job = pickJob();
      if (!job) return;
      const before = storedOf(job.id);
      open(job.id);
      log.push(`    ${inShort()}`);
      await save();
      // Without a price, nothing but the usual VAT mode of the client may be filled in.
      if (job.amount) expect(storedOf(job.id), where()).toEqual(before);
    },
    async corrected() {
      const job = pickJob();
      if (!job) return;
      open(job.id);
      log.push(`    ${inShort()}`);
      const { amount, paidAmount } = form();
      const name = pick(Object.keys(EDITS));
      edit(name);
      if (name === 'title') {
        const { title, client, vatMode } = form();
        const parse = parseScheduleSmartTitle(title, client);
        const price = parse.hasPrice ? parse.rawSupplySum : 0;
        expect([amount, getQuoteVatBreakdown(price, vatMode).grandTotal], where()).toContain(form().amount);
        if (amount) expect(form().paidAmount, where()).toBe(paidAmount);
      }
      await save();
    },
    async copy() {
      const job = pickJob();
      if (!job) return;
      duplicateEvent(job.id);
      openModals.set(['event-modal']);
      log.push(`    ${inShort()}`);
      expect(eventDraft.get().paidAmount, where()).toBe(0);
      if (random(2)) edit();
      await save();
    },
    async 'deleted, and restored'() {
      const job = pickJob();
      if (!job) return;
      const before = facts();
      await deleteEvent(job.id);
      const { [job.id]: _, ...others } = before;
      expect(facts(), where()).toEqual(others);
      if (!random(4)) return;
      await restoreTrashItem('event', job.id);
      expect(facts(), where()).toEqual(before);
    },
    async payment() {
      const party = pick(CLIENTS);
      const sum = man() * 10_000;
      log.push(`  ${party} ${sum}`);
      applyRows(bookDocument(aDocument('collection', sum, { party, date: today() })).rows);
    },
    async 'another day'() {
      vi.setSystemTime(Date.now() + 86_400_000);
    },
  };

  for (let step = 0; step < STEPS; step++) {
    const [name, take] = pick(Object.entries(STEPS_OF));
    log.push(`${step} ${name}`);
    vi.setSystemTime(Date.now() + 60_000);
    await take();
    openModals.set([]);
    for (const party of CLIENTS) {
      const own = Object.values(facts()).filter((fact) => fact.party === party && fact.isSales);
      const balance = sumOf(own, ({ billed, received, date }) =>
        date <= today() ? billed - received : Math.min(0, billed - received),
      );
      expect(computePartySignedBalance(party, true), `${party}\n${where()}`).toBe(balance);
    }
  }
});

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
    "the former client's VAT on top goes with him, also from what was paid in full",
    770_000,
    770_000,
    () => {
      eventDraft.set({ title: '금강건설 현수막 77만원 완납' });
      choose('대성');
    },
  ],
])('%s', async (_, billed, received, fill) => {
  openEventModal('', today());
  openModals.set(['event-modal']);
  fill();
  await saveEventFromModal();
  expect(Object.values(facts())).toMatchObject([{ billed, received }]);
});

test('a past price that was taken over stays when the title goes on, and goes with its work', async () => {
  booksOf(aDocument('sales', 570_000, { party: '하늘카페', date: '2026-02-10' }));
  const [former] = state.events;
  applyRows([{ ...former!, title: '하늘카페 간판' }]);
  openEventModal('', today());
  eventDraft.set({ title: '하늘카페 간판' });
  takePastPrice();
  eventDraft.set({ title: '하늘카페 간판 오전 방문' });
  expect(eventDraft.get().amount).toBe(570_000);
  eventDraft.set({ title: '하늘카페 청소' });
  expect(eventDraft.get().amount).toBe(0);
});

test('a deposit that is typed into the copy of a visit without a price is received', async () => {
  openEventModal('', today());
  openModals.set(['event-modal']);
  eventDraft.set({ title: '하늘카페 시트', expenseAmount: 79_000 });
  await saveEventFromModal();
  duplicateEvent(state.events[0]!.id);
  openModals.set(['event-modal']);
  eventDraft.set({ paidAmount: 440_000 });
  await saveEventFromModal();
  expect(computePartySignedBalance('하늘카페', true)).toBe(-440_000);
});

test('a copy with a remark in its title is for the client who paid for the first job', async () => {
  openEventModal('', today());
  openModals.set(['event-modal']);
  eventDraft.set({ title: '금강건설 현수막 10만원' });
  choose('대성');
  await saveEventFromModal();
  duplicateEvent(state.events[0]!.id);
  eventDraft.set({ title: '금강건설 현수막 10만원 오전' });
  expect(eventDraft.get().client).toBe('대성');
  eventDraft.set({ title: '하늘카페 현수막 10만원' });
  expect(eventDraft.get().client).toBe('하늘카페');
});

test.each([0, 50_000])(
  'a deleted price stays deleted when the job is saved again, with a cost of %i',
  async (expenseAmount) => {
    openEventModal('', today());
    openModals.set(['event-modal']);
    eventDraft.set({ title: '하늘카페 간판 20만원', expenseAmount });
    onAmountTyped(0);
    await saveEventFromModal();
    openEventModal(state.events[0]!.id);
    openModals.set(['event-modal']);
    await saveEventFromModal();
    expect(state.events[0]!.amount).toBe(0);
  },
);
