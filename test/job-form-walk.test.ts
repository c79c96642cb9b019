/**
 * A random walk through the form of a job with all that it fills in by itself, as a hurried user takes it: titles with
 * prices and payments, corrected while they are typed, VAT ticked before and after, rows, past prices, copies. What the
 * form shows when it is saved is booked, a correction changes nothing else, and nobody else's balance moves.
 * `JOBS_SEED=7` repeats one walk.
 */
import { expect, test, vi } from 'vitest';
import { revertAuditChange } from '../src/backups/revert';
import { getQuoteVatBreakdown, priceDocument } from '../src/books/documents/totals';
import { withJobMoney } from '../src/books/jobs';
import { isSupplier } from '../src/books/party/directory';
import { resolveParty } from '../src/books/party/vendors';
import { agreedTotals, eventVatMode } from '../src/books/quotes/event-quote';
import { getLedgerData, isOffer } from '../src/books/rules/classify';
import { claimOn, computePartySignedBalance, findLedgerRow } from '../src/books/rules/ledger/ledgers';
import {
  bookDocument,
  deleteWithSettlement,
  saveWithSettlement,
} from '../src/books/rules/settlement/booking';
import { paymentsOf } from '../src/books/rules/settlement/part-payments';
import { togglePayment } from '../src/books/rules/settlement/payment-badge';
import { parseScheduleSmartTitle, receivedOf } from '../src/books/titles/smart-title';
import { deleteEvent } from '../src/calendar/actions/delete-event';
import { moveEventToDate } from '../src/calendar/actions/move-event';
import {
  duplicateEvent,
  toggleEventDone,
  toggleEventPaymentPaid,
} from '../src/calendar/actions/quick-actions';
import { takePastPrice } from '../src/calendar/automatics/event-form';
import { recognized } from '../src/calendar/automatics/title-reading';
import { amountBadgeOf } from '../src/calendar/day-panel/amount-badge';
import { eventDraft, onEventPaymentStatusChange } from '../src/calendar/event-modal/draft';
import { applyClientAutoFill, openedForm } from '../src/calendar/event-modal/open';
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
import { findRow } from '../src/core/data/rows';
import { state } from '../src/core/state';
import type { CalendarEvent } from '../src/core/types';
import { addDays, today } from '../src/core/values/dates';
import { applyOcrResultToTarget } from '../src/ocr/save/apply';
import { ocrDraft, studio } from '../src/ocr/studio/state';
import { openModals } from '../src/ui/modal/modal-stack';
import { facts, openJob } from './job-form';
import { aDocument, applyRows } from './ledger';
import { standingByFacts } from './payment-places';
import { randomOf, walksOf } from './random';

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
const WALKS = walksOf('JOBS', 8);
const STEPS = 25;
const SUPPLIER = '삼화소재';
const TYPED_ROWS = ['아크릴', '포맥스'];
const CLIENTS = ['하늘카페', '금강건설', '대성', '새봄상사'];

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
  const EDITS: Record<string, () => void | Promise<void>> = {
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
      if (eventDraft.get().paymentStatus === 'expense') return;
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
      onLedgerVatCheckboxChange(eventDraft.get().vatMode !== 'exclusive');
    },
    'VAT box by mistake'() {
      if (eventDraft.get().vatMode === 'exclusive') return;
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
      const isAgain = eventDraft.get().paymentStatus === 'expense';
      keeps(() => onEventPaymentStatusChange(status), [...(isAgain ? [] : (['amount'] as const)), 'client']);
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
    'other kind'() {
      const status = pick(['expense', 'unpaid']);
      // Who is only bought from is read as a supplier from then on.
      if (status === 'expense') eventDraft.set({ client: SUPPLIER });
      keeps(() => onEventPaymentStatusChange(status), ['client']);
      log.push(`      ${status}`);
    },
    weekly() {
      const recurrenceUntil = addDays(eventDraft.get().startDate, 30);
      keeps(
        () => eventDraft.set({ recurrence: 'weekly', recurrenceUntil }),
        ['amount', 'paidAmount', 'client'],
      );
    },
    async photo() {
      if (eventDraft.get().paidAmount) return;
      const total = man() * 11_000;
      const vendorName = pick(CLIENTS);
      studio.patch({ source: 'event', mode: 'sales' });
      ocrDraft.set({
        ...{ vendorName, total, supply: total / 1.1, vat: total - total / 1.1, savesClient: false },
        items: [{ name: '포맥스', spec: '', qty: 1, unitPrice: total / 1.1 }],
      });
      await applyOcrResultToTarget('full');
      expect(eventDraft.get().amount, where()).toBe(total);
    },
    day() {
      keeps(() => eventDraft.set({ startDate: day() }), ['amount', 'paidAmount', 'client']);
    },
  };
  async function edit(name = pick(Object.keys(EDITS))) {
    log.push(`    ${name}`);
    await EDITS[name]!();
    log.push(`      ${inShort()}`);
  }

  /** The customer's paper lists the typed rows, or the one piece at its price; the calendar tells what the ledger does. */
  function expectPaperAndBadge(event: CalendarEvent, shown: readonly string[]) {
    const { items } = getLedgerData(event);
    const names = items.map(({ name }) => name);
    const typed = shown.filter((name) => TYPED_ROWS.includes(name));
    const { text = '', kind } = amountBadgeOf(event) ?? {};
    log.push(`    ${names.join(', ')} ${text}`);
    if (shown.length > 1) expect(names, where()).toEqual(expect.arrayContaining(typed));
    const row = findLedgerRow(event.id);
    // An advance that had paid planned work may be used up by what is owed today.
    if (row?.totalAmount && row.date <= today()) expect(kind === 'paid', where()).toBe(!row.unpaidAmount);
    expect(text, where()).not.toContain('장부에 없음');
    if (typed.length || items.length !== 1 || !event.amount) return;
    const vatMode = eventVatMode(event);
    const booked = agreedTotals(event, vatMode);
    const { lines } = priceDocument({ items, vatMode, ...(booked && { booked }) });
    expect(lines, where()).toHaveLength(1);
  }

  /** Saves the form, which makes or changes one event and books what it shows. */
  async function save() {
    const before = facts();
    const known = new Set(state.events.map(({ id }) => id));
    const { id } = eventDraft.get();
    const byVouchers = findLedgerRow(id)?._allocatedByVoucher ?? 0;
    addVatToTypedAmount();
    const shown = form();
    const rows = eventDraft.get().quoteItems.map(({ name }) => name);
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
    expectPaperAndBadge(event, rows);
    if (shown.paymentStatus !== 'expense') expect(Number(event.expense_amount) || 0, where()).toBe(cost);
    const isPurchase = shown.paymentStatus === 'expense' || (former?.isSales === false && !billed);
    if (isPurchase) {
      const paid = cost || billed;
      const party = shown.client ? resolveParty(shown.client).name : booked?.party;
      // "시트 37만원 현금 완납", marked as an expense, was paid at once.
      const isPaidAtOnce = shown.title.includes('완납') && booked?.received === paid;
      const received = isPaidAtOnce ? paid : Math.max(0, shown.paidAmount - byVouchers);
      if (paid)
        expect(booked, where()).toEqual({
          ...{ party, isSales: false, date, billed: paid },
          ...{ received, cost: paid },
        });
      return;
    }
    if (!billed && !received) {
      expect([booked?.isSales && booked.billed, booked?.received].filter(Boolean), where()).toEqual([]);
      return;
    }
    const party = shown.client ? resolveParty(shown.client).name : booked?.party;
    expect(booked, where()).toEqual({ party, isSales: true, date, billed, received, cost });
  }

  const open = (id: string) => openJob(id, day());
  const jobs = () => state.events.filter((event) => !event.is_deleted && !getLedgerData(event).voucherType);
  const pickJob = () => {
    const job = pick(jobs());
    if (job)
      log.push(`  ${job.id.slice(0, 4)} ${job.title} ${job.client_name} ${job.amount} − ${job.paid_amount}`);
    return job;
  };
  /** Without what every save writes. The days of its payments may be told by the one on which it was paid. */
  const storedOf = (id: string) => {
    const event = findRow('cal_events', id)!;
    const row = findLedgerRow(id);
    return {
      ...{
        ...event,
        updated_at: '',
        _pendingSync: 0,
        payments: row && paymentsOf(row).filter(({ sum }) => sum),
      },
      quote_data: { ...getLedgerData(event), partPayments: undefined },
    };
  };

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
      if (isSupplier(payer)) return;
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
      await edit('title');
      for (let turn = 1 + random(5); turn > 0; turn--) await edit();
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
      await edit(name);
      if (name === 'title') {
        const { title, client, vatMode } = form();
        const parse = parseScheduleSmartTitle(title, client);
        const price = parse.hasPrice ? parse.rawSupplySum : 0;
        expect([amount, getQuoteVatBreakdown(price, vatMode).grandTotal], where()).toContain(form().amount);
        // Who writes into the title what has come in has been paid that.
        const said = receivedOf(parse.hasPrice ? parse.receipt : undefined, form().amount);
        if (amount) expect([paidAmount, said], where()).toContain(form().paidAmount);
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
      if (random(2)) await edit();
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
    async dragged() {
      const job = pickJob();
      if (!job) return;
      const before = facts();
      const to = day();
      const from = job.start_date;
      await moveEventToDate(job.id, to);
      const isSeries = job.recurrence_type !== 'none';
      const { [job.id]: moved, ...others } = facts();
      const { [job.id]: former, ...othersBefore } = before;
      expect(others, where()).toEqual(othersBefore);
      expect(moved, where()).toEqual(former && { ...former, date: isSeries ? from : to });
    },
    async done() {
      const job = pickJob();
      if (!job) return;
      const before = facts();
      await toggleEventDone(job.id);
      if (isOffer(job) || job.payment_status === 'none') return;
      expect(facts(), where()).toEqual(before);
    },
    async 'ticked as paid, and back'() {
      const job = pickJob();
      if (!job) return;
      const before = facts();
      const badge = amountBadgeOf(job)?.text;
      await toggleEventPaymentPaid(job.id);
      const { [job.id]: ticked, ...others } = facts();
      const { [job.id]: former, ...othersBefore } = before;
      log.push(
        `    ${badge} → ${amountBadgeOf(findRow('cal_events', job.id)!)?.text} ${JSON.stringify(ticked)}`,
      );
      expect(others, where()).toEqual(othersBefore);
      expect(ticked?.billed, where()).toEqual(former?.billed ?? ticked?.billed);
      if (random(2)) return;
      await toggleEventPaymentPaid(job.id);
      expect(amountBadgeOf(findRow('cal_events', job.id)!)?.text, where()).toBe(badge);
      expect(facts(), where()).toEqual(before);
    },
    async 'corrected, and taken back'() {
      const job = pickJob();
      if (!job) return;
      const before = facts();
      open(job.id);
      await edit();
      await save();
      const entry = {
        id: `${state.auditLogs.length}`,
        before_data: job,
        after_data: findRow('cal_events', job.id),
      };
      state.auditLogs = [entry as (typeof state.auditLogs)[number]];
      await revertAuditChange(entry.id);
      expect(facts(), where()).toEqual(before);
    },
    async 'a colleague meanwhile'() {
      const job = pickJob();
      if (!job) return;
      open(job.id);
      const act = pick(['pays', 'moves', 'reprices', 'deletes']);
      log.push(`    ${act}`);
      const day = addDays(today(), -3);
      const stored = findRow('cal_events', job.id)!;
      if (act === 'pays') applyRows(togglePayment(job.id));
      if (act === 'moves') applyRows([{ ...stored, start_date: day, end_date: day }]);
      if (act === 'reprices' && job.amount)
        applyRows(saveWithSettlement(withJobMoney(stored, { total: man() * 10_000 })));
      const expected = facts();
      if (act === 'deletes') applyRows(deleteWithSettlement([job.id]));
      const own = expected[job.id];
      if (own?.isSales && own.billed && random(2)) {
        onAmountTyped(man() * 10_000);
        // What came in by vouchers stays theirs, whatever the new price leaves of it for the next job.
        const { amount } = eventDraft.get();
        if (amount !== openedForm.get().amount) own.billed = amount;
      } else eventDraft.set({ location: `place ${random(99)}` });
      log.push(`    ${inShort()}`);
      await saveEventFromModal();
      expect(facts(), where()).toEqual(expected);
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
    for (const [party, isSales] of [...CLIENTS, SUPPLIER].flatMap((name) => [
      [name, true] as const,
      [name, false] as const,
    ])) {
      const balance = standingByFacts(facts(), party, isSales);
      expect(computePartySignedBalance(party, isSales), `${party}\n${where()}`).toBe(balance);
    }
  }
});
