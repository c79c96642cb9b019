/**
 * A random walk through the ledger's own forms and buttons: sales, purchases and payments are booked, paid in part or too
 * much, corrected in every order, turned to the other side, deleted and restored. Each step says what its user meant by
 * it; that is booked, and no other row changes. `VOUCHERS_SEED=7` repeats one walk.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isSalesDirection, isSettlement, type VoucherDirection } from '../src/books/documents/directions';
import { BLANK_ROW } from '../src/books/documents/item-rows';
import { applyVatMode, sumOf } from '../src/books/rules/amounts';
import { isPayable, isVoucherRow, paidByHand } from '../src/books/rules/ledger/details';
import {
  buildAllEnrichedPsmStatements,
  claimOn,
  computePartySignedBalance,
  findLedgerRow,
  getPartyLedger,
} from '../src/books/rules/ledger/ledgers';
import { bookDocument, saveWithSettlement, settleParty } from '../src/books/rules/settlement/booking';
import { togglePayment } from '../src/books/rules/settlement/payment-badge';
import { isMarkedPaid } from '../src/books/rules/settlement/replaced-payment';
import { depositsOf } from '../src/calendar/actions/deposit-question';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { applyClientAutoFill, openEventModal } from '../src/calendar/event-modal/open';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { restoreTrashItem } from '../src/calendar/trash/trash';
import { promptPartialPayment, quickChangePaymentStatus } from '../src/clients/settlement/payments';
import { addQuickLedgerEntry, entryDraft, followUsualVat } from '../src/clients/settlement/quick-entry';
import { state } from '../src/core/state';
import { addDays, today } from '../src/core/values/dates';
import { giroDraft, submitQuickGiroBill } from '../src/giro/quick-entry';
import {
  batchSettleSelectedPurchaseStatements,
  deletePurchaseStatementById,
  settleAllUnpaidForVendor,
  sumToSettle,
  togglePurchaseStatementPayStatus,
} from '../src/ledger/row-actions';
import { ledgerView, showParty } from '../src/ledger/view-state';
import { openErpVoucherModal, saveErpVoucher } from '../src/ledger/voucher/commands';
import {
  addErpVoucherRow,
  fillErpVoucherFullUnpaid,
  onErpVoucherDirectionChange,
  onErpVoucherManualTotalInput,
  onErpVoucherPaidAmountInput,
  onErpVoucherPartyChanged,
  onErpVoucherPayStatusChange,
  recalcAllErpVoucherRows,
  recalcErpVoucherRow,
  voucherDraft,
} from '../src/ledger/voucher/draft';
import { quickDraft, submitQuickPurchaseStatement } from '../src/statements/quick-entry/form';
import { openModals } from '../src/ui/modal/modal-stack';
import { aClient, anEvent } from './fixtures';
import { aDocument, applyRows, booksOf, PARTY } from './ledger';
import { openFirm } from './no-page';
import { standingByFacts } from './payment-places';
import { randomOf, walksOf } from './random';

const user = vi.hoisted(() => ({
  typed: '',
  answer: (_title: string, _values: string[]): string | undefined => undefined,
}));
vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async () => true,
  showCustomInputModal: async () => user.typed,
  askWhichWay: async ({ title, choices }: { title: string; choices: readonly { value: string }[] }) =>
    user.answer(
      title,
      choices.map(({ value }) => value),
    ),
}));

const WALKS = walksOf('VOUCHERS', 15);
const STEPS = 40;
const PARTIES = ['하늘카페', '금강건설', '대성'];

beforeEach(() => {
  openFirm([
    aClient({ client_name: '하늘카페' }),
    aClient({ client_name: '금강건설', memo: '[세금: vat_exclusive] 월말 결제' }),
    aClient({ client_name: '대성', grade: 'partner', memo: '[매입거래처]' }),
  ]);
});
afterEach(() => void vi.useRealTimers());

/** What a row says. Money stands where it came in: on a statement, what vouchers paid of it isn't counted. */
interface Fact {
  party: string;
  isSales: boolean;
  date: string;
  billed: number;
  received: number;
}

const rows = () => [true, false].flatMap((isSales) => buildAllEnrichedPsmStatements(isSales));
const facts = (): Record<string, Fact> =>
  Object.fromEntries(
    [true, false].flatMap((isSales) =>
      buildAllEnrichedPsmStatements(isSales).map((row) => [
        row.id,
        {
          ...{ party: row.vendorName, isSales, date: row.date },
          billed: isVoucherRow(row) ? 0 : row.totalAmount,
          received: isVoucherRow(row) ? row.paidAmount : paidByHand(row),
        },
      ]),
    ),
  );

test.each(WALKS)('walk %i through the forms of the ledger books what was meant', async (seed) => {
  state.workspaceId = `vouchers ${seed}`;
  const random = randomOf(seed * 7919 + 5);
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
  const amount = () => 11_000 * (1 + random(50));
  const log: string[] = [];
  const where = () => `seed ${seed}\n${log.join('\n')}`;
  const day = () => addDays(today(), pick([0, 0, 0, -1, -20, 4]));
  let answered: string | undefined;

  const pickRow = (isWanted: (row: ReturnType<typeof rows>[number]) => boolean = () => true) => {
    const row = pick(rows().filter(isWanted));
    if (row)
      log.push(
        `  ${row.id.slice(0, 4)} ${row.vendorName} ${row.voucherType} ${row.date} ${row.totalAmount} − ${row.receivedAmount} (vouchers ${row._allocatedByVoucher})`,
      );
    return row;
  };
  const sideOf = (id: string) => facts()[id]!.isSales;
  const showSide = (isSales: boolean) =>
    ledgerView.patch({ psmActiveLedgerMode: isSales ? 'sales' : 'purchase' });

  /** Runs what changes or makes one row. */
  async function expectChange(
    act: () => unknown,
    id: string | undefined,
    fact: (() => Partial<Fact>) | undefined,
  ) {
    const before = facts();
    await act();
    const after = facts();
    const made = Object.keys(after).filter((each) => !before[each]);
    const target = id ?? made[0];
    if (!id && fact) expect(made.length, `one new row\n${where()}`).toBe(1);
    const expected = { ...before };
    if (target && fact) expected[target] = { ...before[target]!, ...fact() };
    else if (id) delete expected[id];
    expect(after, where()).toEqual(expected);
  }

  /** Fills the open voucher form in any order. Returns what its user means. */
  function fill(isNew: boolean) {
    const start = voucherDraft.get();
    const meant = { ...start };
    /** What was received: the rest, or a sum. */
    let paid = start.paid as 'all' | number;
    const isMoney = () => isSettlement(voucherDraft.get().direction);
    const edits: Record<string, () => void> = {
      total() {
        if (isMoney()) return;
        const sum = amount();
        onErpVoucherManualTotalInput('total', sum);
        expect(voucherDraft.get().total, where()).toBe(sum);
      },
      row() {
        if (isMoney()) return;
        const { items, total } = voucherDraft.get();
        const name = items.length && total > 30_000 ? pick(['시트', '할인', '반품']) : '간판';
        const change = items.length ? pick(['new', 'price', 'quantity']) : 'new';
        if (change === 'new') addErpVoucherRow({ ...BLANK_ROW, name });
        if (change === 'quantity') recalcErpVoucherRow(0, 'qty', { qty: 1 + random(4) });
        else {
          const unitPrice = name === '할인' ? 11_000 : name === '반품' ? total : amount();
          recalcErpVoucherRow(change === 'new' ? items.length : 0, 'unitPrice', { unitPrice });
        }
      },
      vat() {
        if (isMoney()) return;
        const { vatMode: before, supply, total } = voucherDraft.get();
        const mode = pick(['inclusive', 'exclusive', 'none'] as const);
        recalcAllErpVoucherRows(mode);
        const price = before === 'exclusive' ? supply : total;
        expect(voucherDraft.get().total, `${before} → ${mode} of ${price}\n${where()}`).toBe(
          applyVatMode(price, mode).total,
        );
      },
      paid() {
        if (isMoney() || voucherDraft.get().payStatus === 'paid') return;
        onErpVoucherPayStatusChange('paid');
        paid = 'all';
      },
      rest() {
        if (isMoney() || !voucherDraft.get().total || voucherDraft.get().payStatus === 'paid') return;
        fillErpVoucherFullUnpaid();
        paid = 'all';
      },
      unpaid() {
        if (isMoney() || voucherDraft.get().payStatus === 'unpaid') return;
        onErpVoucherPayStatusChange('unpaid');
        paid = 0;
      },
      sum() {
        const sum = amount();
        onErpVoucherPaidAmountInput(sum);
        paid = sum;
      },
      date() {
        // Money has come in by now.
        meant.date = isMoney() ? addDays(today(), -random(9)) : day();
        voucherDraft.set({ date: meant.date });
      },
      party() {
        meant.party = pick(PARTIES);
        voucherDraft.set({ party: meant.party });
        onErpVoucherPartyChanged(meant.party);
        if (isMoney() && isNew && typeof paid === 'number' && voucherDraft.originOf('paid') !== 'user')
          paid = voucherDraft.get().paid;
      },
      side() {
        if (isMoney() || random(3)) return;
        meant.direction = voucherDraft.get().direction === 'sales' ? 'purchase' : 'sales';
        onErpVoucherDirectionChange(meant.direction);
      },
    };
    for (let turn = random(4) + (isNew ? 1 : 0); turn > 0; turn--) {
      const [name, edit] = pick(Object.entries(edits));
      edit();
      const { total, paid: shown, payStatus, party, direction, vatMode } = voucherDraft.get();
      log.push(
        `    ${name}: ${party} ${direction} ${vatMode} ${total} − ${shown} ${payStatus} (${paid} received)`,
      );
    }
    if (!isMoney() && !voucherDraft.get().total) edits['total']!();
    if (isMoney() && !voucherDraft.get().paid) edits['sum']!();
    const form = voucherDraft.get();
    if (isNew && voucherDraft.originOf('direction') !== 'user' && !isMoney())
      meant.direction = start.direction;
    const received = paid === 'all' ? Math.max(0, form.total - form.coveredAmount) : paid;
    return { ...meant, billed: isMoney() ? 0 : form.total, received };
  }

  /** One or two rows of one side of the ledger. */
  function tickRows(): ReadonlySet<string> {
    const isSales = random(2) === 0;
    const all = buildAllEnrichedPsmStatements(isSales).filter(isPayable);
    const ids = new Set([pick(all), pick(all)].flatMap((row) => row?.id ?? []));
    if (!ids.size) return ids;
    showSide(isSales);
    ledgerView.patch({ psmSelectedStatementIds: ids });
    return ids;
  }

  const STEPS_OF: Record<string, () => unknown> = {
    async 'new document'() {
      const direction: VoucherDirection = pick([
        ...(['sales', 'sales', 'purchase', 'purchase'] as const),
        ...(['collection', 'payment', 'prepaid_in', 'prepaid_out'] as const),
      ]);
      openErpVoucherModal('', { direction, party: pick(PARTIES) });
      openModals.set(['erp-voucher-modal']);
      log.push(`  ${direction} ${voucherDraft.get().party} ${voucherDraft.get().paid}`);
      const meant = fill(true);
      const credit = depositsOf(meant.party);
      user.answer = (title, values) => {
        answered = title.startsWith('매출인가요') ? meant.direction : pick(values);
        log.push(`  ${title} ${answered}`);
        return answered;
      };
      answered = undefined;
      const isSales = isSalesDirection(meant.direction);
      const isMoney = ['payment', 'collection'].includes(meant.direction);
      if (isMoney && !claimOn(meant.party, isSales).total) {
        const before = facts();
        const moneyOfOtherSide = () =>
          sumOf(Object.values(facts()), (fact) =>
            fact.party === meant.party && fact.isSales !== isSales ? fact.received : 0,
          );
        const money = moneyOfOtherSide();
        await saveErpVoucher();
        const made = Object.entries(facts()).filter(([id]) => !before[id]);
        const isRefund = answered === 'refund';
        const billed = answered === 'cost' ? meant.received : 0;
        expect(
          made.map(([, fact]) => fact),
          where(),
        ).toEqual(
          isRefund
            ? []
            : [{ party: meant.party, isSales, date: meant.date, billed, received: meant.received }],
        );
        expect(moneyOfOtherSide(), where()).toBe(money - (isRefund ? meant.received : 0));
        return;
      }
      await expectChange(saveErpVoucher, undefined, () => ({
        ...{ party: meant.party, isSales: isSalesDirection(meant.direction), date: meant.date },
        billed: meant.billed,
        received: answered === 'included' ? Math.max(0, meant.received - credit) : meant.received,
      }));
    },
    async 'corrected document'() {
      const row = pickRow();
      if (!row) return;
      openErpVoucherModal(row.id);
      openModals.set(['erp-voucher-modal']);
      const meant = fill(false);
      await expectChange(saveErpVoucher, row.id, () => ({
        ...{ party: meant.party, isSales: isSalesDirection(meant.direction), date: meant.date },
        ...{ billed: meant.billed, received: meant.received },
      }));
    },
    async 'saved unchanged'() {
      const row = pickRow();
      if (!row) return;
      // Money that is left, or that was received here, pays what is open by now.
      const hasCredit = row.funds || claimOn(row.vendorName, sideOf(row.id)).credits.length;
      const figures = () =>
        rows().map(({ id, unpaidAmount, totalAmount, vatAmount }) => [
          ...[id, unpaidAmount, totalAmount, vatAmount],
        ]);
      const before = figures();
      openErpVoucherModal(row.id);
      openModals.set(['erp-voucher-modal']);
      await expectChange(saveErpVoucher, row.id, () => ({}));
      if (!hasCredit) expect(figures(), where()).toEqual(before);
    },
    async 'line of the manager'() {
      const isSales = random(2) === 0;
      showSide(isSales);
      const party = pick(PARTIES);
      const [sum, payStatus, date] = [amount(), pick(['unpaid', 'paid'] as const), day()];
      quickDraft.set({ date, party, items: pick(['', '간판', '시트, 배너']), amount: sum, payStatus });
      const credit = depositsOf(party);
      const { total } = applyVatMode(sum, party === '금강건설' ? 'exclusive' : 'inclusive');
      log.push(`  ${party} ${isSales ? 'sale' : 'purchase'} ${total} ${payStatus}`);
      const received = payStatus === 'paid' ? total : 0;
      answered = undefined;
      // A new party's first row on this side
      user.answer = (title, values) => {
        if (title.startsWith('매출인가요')) return isSales ? 'sales' : 'purchase';
        answered = pick(values);
        return answered;
      };
      await expectChange(submitQuickPurchaseStatement, undefined, () => ({
        ...{ party, isSales, date, billed: total },
        received: answered === 'included' ? Math.max(0, received - credit) : received,
      }));
    },
    async 'line of the settlement'() {
      const kind = pick(['unpaid', 'partial', 'paid', 'expense'] as const);
      const [party, sum, date] = [pick(PARTIES), amount(), day()];
      const part = kind === 'partial' ? amount() : 0;
      entryDraft.set({
        date,
        kind,
        client: party,
        title: pick(['간판', '시트']),
        amount: sum,
        received: part,
      });
      followUsualVat();
      const { total } = applyVatMode(sum, entryDraft.get().vatMode);
      log.push(`  ${party} ${kind} ${total} − ${part}`);
      const credit = depositsOf(party);
      const received = kind === 'paid' ? total : part;
      answered = undefined;
      user.answer = (_, values) => (answered = pick(values));
      if (kind === 'expense') {
        // Paid at once, it is owed to nobody. For a day to come, it was paid in advance, which pays no other debt.
        const before = PARTIES.map((name) => {
          const balance = computePartySignedBalance(name, false);
          return name === party && date > today() && balance <= 0 ? balance - total : balance;
        });
        await addQuickLedgerEntry();
        expect(
          PARTIES.map((name) => computePartySignedBalance(name, false)),
          where(),
        ).toEqual(before);
        return;
      }
      await expectChange(addQuickLedgerEntry, undefined, () => ({
        ...{ party, isSales: true, date, billed: total },
        received: answered === 'included' ? Math.max(0, received - credit) : received,
      }));
    },
    async 'received in part'() {
      const row = pickRow((each) => isPayable(each) && sideOf(each.id));
      if (!row) return;
      const typed = amount();
      user.typed = String(typed);
      const credit = depositsOf(row.vendorName, row.id);
      let all = typed;
      let isIncluded = false;
      user.answer = (title, values) => {
        const answer = pick(values);
        if (answer === 'more') all += row.receivedAmount;
        if (answer === 'included') isIncluded = true;
        log.push(`  ${typed} ${title} ${answer}`);
        return answer;
      };
      const byVouchers = row._allocatedByVoucher;
      await expectChange(
        () => promptPartialPayment(row.id),
        row.id,
        () => {
          if (all < byVouchers) return {};
          const received = isIncluded ? Math.max(row.receivedAmount, all - credit) : all;
          return { received: received - byVouchers };
        },
      );
    },
    async 'paid, and back'() {
      const row = pickRow(isPayable);
      if (!row) return;
      const before = facts();
      const act = (status: string) =>
        sideOf(row.id) && random(2)
          ? quickChangePaymentStatus(row.id, status)
          : togglePurchaseStatementPayStatus(row.id);
      const [first, second] = row.isPaid ? ['unpaid', 'paid'] : ['paid', 'unpaid'];
      await act(first!);
      expect(findLedgerRow(row.id)!.isPaid, where()).toBe(!row.isPaid);
      if (random(2)) {
        await act(second!);
        expect(facts(), where()).toEqual(before);
        return;
      }
      log.push('  only once');
      const after = facts();
      const received = after[row.id]!.received;
      expect(after, where()).toEqual({ ...before, [row.id]: { ...before[row.id]!, received } });
      // A part that was received before it was marked as paid is there again.
      if (first === 'unpaid') expect(received, where()).toBeLessThan(row.totalAmount);
    },
    async 'ticked rows paid'() {
      const ids = tickRows();
      if (!ids.size) return;
      const before = facts();
      const open = sumOf([...ids], (id) => findLedgerRow(id)!.unpaidAmount);
      await batchSettleSelectedPurchaseStatements('paid');
      const after = facts();
      let came = 0;
      for (const id of ids) {
        came += after[id]!.received - before[id]!.received;
        after[id] = { ...after[id]!, received: before[id]!.received };
        expect(findLedgerRow(id)!.unpaidAmount, where()).toBe(0);
      }
      expect(after, where()).toEqual(before);
      expect(came, where()).toBeLessThanOrEqual(open);
    },
    async 'all paid'() {
      const [party, isSales] = [pick(PARTIES), random(2) === 0];
      showSide(isSales);
      log.push(`  ${party} ${isSales} ${claimOn(party, isSales).balance}`);
      await settleAllUnpaidForVendor(party);
      expect(claimOn(party, isSales).total, where()).toBe(0);
    },
    async 'deleted, and restored'() {
      const row = pickRow();
      if (!row) return;
      const before = facts();
      await expectChange(() => deletePurchaseStatementById(row.id), row.id, undefined);
      if (!random(3)) return;
      log.push('  restored');
      await restoreTrashItem('event', row.id);
      expect(facts(), where()).toEqual(before);
    },
    async 'ticked rows unpaid'() {
      const ids = tickRows();
      if (!ids.size) return;
      const expected = facts();
      const paid = new Set([...ids].filter((id) => findLedgerRow(id)!.isPaid));
      log.push(...Array.from(ids, (id) => `  ${id.slice(0, 4)}`));
      await batchSettleSelectedPurchaseStatements('unpaid');
      const after = facts();
      for (const id of ids) {
        // What had been received before it was marked as paid is there again.
        const received = paid.has(id) ? after[id]!.received : 0;
        expected[id] = { ...expected[id]!, received };
        expect(findLedgerRow(id)!.isPaid, where()).toBe(false);
      }
      expect(after, where()).toEqual(expected);
    },
    async 'job on the calendar'() {
      openEventModal('', day());
      openModals.set(['event-modal']);
      const [party, billed] = [pick(PARTIES.slice(0, 2)), pick([0, amount()])];
      const received = billed ? 0 : amount();
      eventDraft.set({ title: pick(['간판 시공', '시트 작업']), client: party });
      applyClientAutoFill(party);
      eventDraft.set({ amount: billed, paidAmount: received });
      const { startDate: date } = eventDraft.get();
      user.answer = (_, values) => values[0];
      await expectChange(saveEventFromModal, undefined, () => ({
        ...{ party, isSales: true, date, billed, received },
      }));
    },
    async bill() {
      const before = facts();
      const [sum, payStatus] = [amount(), pick(['paid', 'unpaid'])];
      const known = new Set(state.events);
      giroDraft.set({ issuer: pick(['한국전력', '대성']), amount: sum, dueDate: day(), payStatus });
      await submitQuickGiroBill();
      const bill = state.events.find((event) => !known.has(event))!;
      expect(isMarkedPaid(bill), where()).toBe(payStatus === 'paid');
      applyRows(togglePayment(bill.id));
      applyRows(togglePayment(bill.id));
      expect(isMarkedPaid(state.events.find(({ id }) => id === bill.id)!), where()).toBe(
        payStatus === 'paid',
      );
      expect(facts(), where()).toEqual(before);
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
    for (const party of PARTIES)
      for (const isSales of [true, false]) {
        const balance = standingByFacts(facts(), party, isSales);
        expect(computePartySignedBalance(party, isSales), `${party}\n${where()}`).toBe(balance);
        expect(claimOn(party, isSales).total, `claim ${party}\n${where()}`).toBe(Math.max(0, balance));
      }
  }
});

test.each([
  ['sales', '대성', 'purchase'],
  ['purchase', '하늘카페', 'sales'],
] as const)(
  'begun as a %s, money without goods pays what %s has open on the other side',
  async (begun, party, side) => {
    booksOf(aDocument(side, 500_000, { party }));
    openErpVoucherModal('', { direction: begun, party: '' });
    openModals.set(['erp-voucher-modal']);
    onErpVoucherPartyChanged(party);
    onErpVoucherPaidAmountInput(300_000);
    user.answer = () => undefined;
    await saveErpVoucher();
    expect(claimOn(party, side === 'sales').total).toBe(200_000);
  },
);

test('what was typed as received stays when the price is corrected', async () => {
  openErpVoucherModal('', { direction: 'sales', party: '하늘카페' });
  openModals.set(['erp-voucher-modal']);
  onErpVoucherManualTotalInput('total', 100_000);
  onErpVoucherPaidAmountInput(100_000);
  onErpVoucherManualTotalInput('total', 120_000);
  await saveErpVoucher();
  expect(claimOn('하늘카페').total).toBe(20_000);
});

test('"all paid" receives what it says: a deposit for planned work pays what is open today', async () => {
  booksOf(
    aDocument('prepaid_in', 300_000, { date: today() }),
    aDocument('sales', 1_000_000, { date: addDays(today(), 10) }),
    aDocument('sales', 400_000, { date: today() }),
  );
  showParty(PARTY, 'sales');
  expect(sumToSettle(PARTY, true)).toBe('총 100,000원, 선입금 300,000원 충당');
  await settleAllUnpaidForVendor(PARTY);
  vi.setSystemTime(Date.now() + 11 * 86_400_000);
  expect(claimOn(PARTY).total).toBe(1_000_000);
});

test('a deposit on a job without a price yet pays no other: "all paid" receives what was asked for', () => {
  const planned = { start_date: addDays(today(), 4), payment_status: 'partial', paid_amount: 100_000 };
  const job = anEvent({ id: 'job', client_name: PARTY, title: '간판 시공', ...planned });
  booksOf(...saveWithSettlement(job), aDocument('sales', 300_000, { date: today() }));
  const open = () => sumOf(buildAllEnrichedPsmStatements(true), (row) => row.unpaidAmount);
  expect([claimOn(PARTY).total, open()]).toEqual([300_000, 300_000]);
  applyRows(settleParty(PARTY, true));
  expect([claimOn(PARTY).balance, open()]).toEqual([-100_000, 0]);
  applyRows(
    saveWithSettlement({
      ...state.events.find(({ id }) => id === 'job')!,
      amount: 500_000,
      payment_status: 'partial',
    }),
  );
  expect(claimOn(PARTY)).toMatchObject({ total: 0, planned: 400_000 });
});

test('"all paid" leaves nothing open beside a planned job that had paid with what it got above its price', () => {
  const planned = { start_date: addDays(today(), 4), amount: 60_000, paid_amount: 110_000 };
  booksOf(aDocument('sales', 57_000, { date: addDays(today(), -3) }));
  applyRows(saveWithSettlement(anEvent({ client_name: PARTY, ...planned, payment_status: 'paid' })));
  applyRows(bookDocument(aDocument('sales', 57_000, { date: today() })).rows);
  expect(claimOn(PARTY).total).toBe(64_000);
  applyRows(settleParty(PARTY, true));
  expect(getPartyLedger(PARTY, true).filter(({ unpaidAmount }) => unpaidAmount)).toEqual([]);
});

test('an agreed total that was booked over several rows is the price under another VAT mode', async () => {
  const items = [60_000, 61_000].map((total) => ({
    ...BLANK_ROW,
    name: '간판',
    unitPrice: total,
    total,
    supply: total,
  }));
  booksOf(aDocument('sales', 110_000, { items, vatMode: 'none' }));
  openErpVoucherModal(state.events[0]!.id);
  recalcAllErpVoucherRows('exclusive');
  expect(voucherDraft.get()).toMatchObject({ supply: 110_000, total: 121_000 });
});

test('the VAT mode that is chosen for a new purchase holds for its rows', () => {
  openErpVoucherModal('', { direction: 'purchase', party: '대성' });
  addErpVoucherRow({ ...BLANK_ROW, name: '시트' });
  recalcErpVoucherRow(0, 'unitPrice', { unitPrice: 100_000 });
  recalcAllErpVoucherRows('exclusive');
  expect(voucherDraft.get()).toMatchObject({ vatMode: 'exclusive', supply: 100_000, total: 110_000 });
});

test('the money for a sale that was paid at once has come, also when the work is put off', async () => {
  openErpVoucherModal('', { direction: 'sales', party: '하늘카페' });
  openModals.set(['erp-voucher-modal']);
  onErpVoucherManualTotalInput('total', 100_000);
  onErpVoucherPayStatusChange('paid');
  await saveErpVoucher();
  openErpVoucherModal(state.events[0]!.id);
  openModals.set(['erp-voucher-modal']);
  voucherDraft.set({ date: addDays(today(), 4) });
  await saveErpVoucher();
  expect(claimOn('하늘카페').balance).toBe(-100_000);
});
