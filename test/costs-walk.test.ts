/**
 * A random walk through every place where the firm notes what it spends: the job form and the words of its title, the
 * voucher form, the quick line, the assistant, and what is corrected there later. The walk keeps a book of its own of
 * costs and of what was paid for them, and every place that tells a cost or a debt must agree with it.
 * `COSTS_SEED=7` repeats one walk.
 */
import { expect, test, vi } from 'vitest';
import { bookFromCard, bookOrder } from '../src/ai-secretary/actions/ledger/book';
import { cardOf } from '../src/ai-secretary/actions/ledger/entry-card';
import { clearConversation, conversation } from '../src/ai-secretary/conversation';
import { getFinanceSummary, getTopUnpaidVendors } from '../src/ai-secretary/money/figures';
import { revertAuditChange } from '../src/backups/revert';
import { usualVatMode } from '../src/books/documents/carry-over';
import { likelyDoubles } from '../src/books/double-costs';
import { getClientDirectoryMap } from '../src/books/party/directory';
import { applyVatMode, sumOf } from '../src/books/rules/amounts';
import { costReceiptsOf, jobsWithAnswers } from '../src/books/rules/job-costs';
import { isVoucherRow, paidByHand } from '../src/books/rules/ledger/details';
import { claimOn, findLedgerRow } from '../src/books/rules/ledger/ledgers';
import {
  duplicateEvent,
  quickDeleteEventById,
  toggleEventPaymentPaid,
} from '../src/calendar/actions/quick-actions';
import { eventDraft, onEventPaymentStatusChange } from '../src/calendar/event-modal/draft';
import { applyClientAutoFill } from '../src/calendar/event-modal/open';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { restoreTrashItem } from '../src/calendar/trash/trash';
import { INITIAL_FILTERS, periodTally, settlementFilters } from '../src/clients/settlement/query';
import { findRow } from '../src/core/data/rows';
import { state } from '../src/core/state';
import { isWorkUnderWay } from '../src/core/user/work-under-way';
import { addDays, today } from '../src/core/values/dates';
import { settleAllUnpaidForVendor } from '../src/ledger/row-actions';
import { ledgerView } from '../src/ledger/view-state';
import { openErpVoucherModal, saveErpVoucher } from '../src/ledger/voucher/commands';
import {
  onErpVoucherManualTotalInput,
  onErpVoucherPaidAmountInput,
  onErpVoucherPartyChanged,
  onErpVoucherPayMethodChange,
} from '../src/ledger/voucher/draft';
import { quickDraft, submitQuickPurchaseStatement } from '../src/statements/quick-entry/form';
import { openModals } from '../src/ui/modal/modal-stack';
import { computeStudioFigures } from '../src/widgets/figures';
import { aClient } from './fixtures';
import { openJob } from './job-form';
import { openFirm } from './no-page';
import { randomOf, walksOf } from './random';

vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async () => true,
  // Money for somebody to whom nothing is owed is an advance.
  askWhichWay: async ({ choices }: { choices: readonly { value: string }[] }) => choices[0]!.value,
}));
vi.mock('../src/core/toast', async (original) => ({
  ...(await original<typeof import('../src/core/toast')>()),
  showToast: () => undefined,
}));

const WALKS = walksOf('COSTS', 12);
const STEPS = 30;
const CLIENTS = ['하늘카페', '금강건설'];
const VENDORS = ['대성건재', '한빛조명', '박반장'];
const NOBODY = '미지정 매입처';

/** What a title says about the payment of its cost, and whether the firm still owes it. */
const NOTES: readonly (readonly [string, boolean])[] = [
  ['', false],
  [' 외상', false],
  [' 말일 결제', false],
  [' 현금 결제', true],
  [' 법인카드', true],
  [' 송금 완료', true],
];

interface Line {
  party: string;
  date: string;
  cost: number;
  /** Money that was entered here. */
  paid: number;
  /** The cost of a customer's job, which is owed to nobody. */
  isOfJob?: boolean;
  /** By card or in cash: whatever it comes to is paid. */
  isPaidAtOnce?: boolean;
}

const paidOn = (id: string): number => {
  const row = findLedgerRow(id);
  return row ? (isVoucherRow(row) ? row.paidAmount : paidByHand(row)) : 0;
};

test.each(WALKS)('walk %i through the costs: every place tells what was entered', async (seed) => {
  openFirm([
    ...CLIENTS.map((client_name) => aClient({ client_name })),
    ...VENDORS.map((client_name) =>
      aClient({
        client_name,
        grade: 'partner',
        memo: client_name === '한빛조명' ? '[매입거래처] [세금: vat_exclusive]' : '[매입거래처]',
      }),
    ),
  ]);
  clearConversation();
  state.workspaceId = `costs ${seed}`;
  const random = randomOf(seed * 7919 + 23);
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
  const amount = () => 11_000 * (1 + random(50));
  const day = () => addDays(today(), -pick([0, 0, 0, 1, 20]));
  const log: string[] = [];
  const where = () => `seed ${seed}\n${log.join('\n')}`;
  const book = new Map<string, Line>();
  const trash = new Map<string, Line>();

  async function making(act: () => Promise<unknown>, line: Line) {
    const before = new Set(state.events.map(({ id }) => id));
    log.push(`  ${JSON.stringify(line)}`);
    await act();
    const made = state.events.filter(({ id }) => !before.has(id));
    expect(made.length, where()).toBe(1);
    book.set(made[0]!.id, line);
    return made[0]!.id;
  }
  const pickLine = (isWanted: (line: Line, id: string) => boolean) => {
    const [id, line] = pick([...book].filter(([id, line]) => isWanted(line, id))) ?? [];
    if (!id || !line) return undefined;
    const { title, payment_method } = findRow('cal_events', id)!;
    log.push(`  ${id.slice(0, 4)} "${title}" ${payment_method} ${JSON.stringify(line)}`);
    return { id, line };
  };
  const isPurchase = (line: Line) => line.cost > 0 && !line.isOfJob;

  const STEPS_OF: Record<string, () => Promise<unknown>> = {
    async 'title of a job'() {
      const [vendor, cost, [note, isPaid]] = [pick([...VENDORS, '']), amount(), pick(NOTES)];
      const title = `${vendor} 합판 ${cost.toLocaleString('en')}원${note}`.trim();
      const [when, method, date] = [
        pick(['first', 'then', 'later']),
        pick(['', '', '카드결제', '계좌이체']),
        day(),
      ];
      log.push(`  "${title}" ${when} ${method}`);
      openJob('', date);
      if (when === 'first') onEventPaymentStatusChange('expense');
      eventDraft.set({ title });
      if (when === 'then') onEventPaymentStatusChange('expense');
      const isPaidAtOnce = isPaid || method === '카드결제';
      const line = { party: vendor || NOBODY, date, cost, paid: isPaidAtOnce ? cost : 0, isPaidAtOnce };
      if (when !== 'later') {
        eventDraft.set({ paymentMethod: method });
        return making(saveEventFromModal, line);
      }
      const id = await making(saveEventFromModal, line);
      openJob(id);
      onEventPaymentStatusChange('expense');
      eventDraft.set({ paymentMethod: method });
      await saveEventFromModal();
    },
    async 'cost field of a job'() {
      const [party, cost, date] = [pick([...VENDORS, ...CLIENTS]), amount(), day()];
      const price = CLIENTS.includes(party) ? pick([0, amount()]) : 0;
      openJob('', date);
      eventDraft.set({ title: price ? '간판 시공' : '합판', client: party });
      applyClientAutoFill(party);
      eventDraft.set({ amount: price, expenseAmount: cost });
      if (!price && VENDORS.includes(party) && random(2)) onEventPaymentStatusChange('expense');
      const isOfJob = CLIENTS.includes(party);
      return making(saveEventFromModal, { party, date, cost, paid: 0, isOfJob });
    },
    async 'voucher form'() {
      const [party, cost, date, method] = [
        pick(VENDORS),
        amount(),
        today(),
        pick(['외상', '카드', '현금', '은행'] as const),
      ];
      openErpVoucherModal('', { direction: 'purchase', party });
      openModals.set(['erp-voucher-modal']);
      const steps = [
        () => onErpVoucherManualTotalInput('total', cost),
        () => onErpVoucherPayMethodChange(method),
      ];
      for (const step of random(2) ? steps : steps.toReversed()) step();
      log.push(`  ${method}`);
      // A method that is chosen there says how it is to be paid.
      const isPaidAtOnce = ['카드', '현금'].includes(method);
      return making(saveErpVoucher, { party, date, cost, paid: 0, isPaidAtOnce });
    },
    async 'quick line'() {
      ledgerView.patch({ psmActiveLedgerMode: 'purchase' });
      const [party, sum, date, proof] = [
        pick(VENDORS),
        amount(),
        day(),
        pick(['unissued', 'issued', 'card'] as const),
      ];
      quickDraft.reset({ ...quickDraft.get(), payStatus: 'unpaid', taxStatus: 'unissued' });
      quickDraft.set({ date, party, items: '합판', amount: sum });
      quickDraft.set({ taxStatus: proof });
      const { total: cost } = applyVatMode(sum, usualVatMode(party, false, ['합판']));
      const isPaidAtOnce = proof === 'card';
      log.push(`  ${proof}`);
      return making(submitQuickPurchaseStatement, {
        ...{ party, date, cost, paid: isPaidAtOnce ? cost : 0, isPaidAtOnce },
      });
    },
    async 'order to the assistant'() {
      const [vendorName, sum, paymentStatus] = [pick(VENDORS), amount(), pick(['paid', 'unpaid'])];
      const paymentMethod = paymentStatus === 'paid' ? pick(['카드', '계좌이체']) : '';
      const ledgerEntry = {
        ...{ entryType: 'purchase', vendorName, amount: sum, itemName: '합판', paymentStatus, paymentMethod },
      };
      log.push(`  ${paymentMethod}`);
      return making(
        async () => {
          const order = { params: { ledgerEntry }, reply: '' };
          await bookOrder(order as unknown as Parameters<typeof bookOrder>[0]);
          const { ledgerDraft } = conversation.get();
          if (ledgerDraft) await bookFromCard({ entry: ledgerDraft }, cardOf(ledgerDraft)!);
        },
        {
          // It costs what was said.
          ...{ party: vendorName, date: today(), cost: sum, paid: paymentStatus === 'paid' ? sum : 0 },
          isPaidAtOnce: paymentMethod === '카드',
        },
      );
    },
    async payment() {
      const party = pick(VENDORS);
      const { total } = claimOn(party, false);
      const paid = pick([total || amount(), amount()]);
      openErpVoucherModal('', { direction: 'payment', party });
      openModals.set(['erp-voucher-modal']);
      onErpVoucherPaidAmountInput(paid);
      return making(saveErpVoucher, { party, date: today(), cost: 0, paid });
    },
    async 'corrected in the job form'() {
      const found = pickLine((line) => isPurchase(line));
      if (!found) return;
      const { id, line } = found;
      const isPaid = line.isPaidAtOnce && line.paid === line.cost;
      const now = { ...line };
      openJob(id);
      const change = pick(['sum', 'vendor', 'day', 'method', 'place']);
      if (change === 'sum') {
        now.cost = amount();
        eventDraft.set({ expenseAmount: now.cost });
      }
      if (change === 'vendor') {
        now.party = pick(VENDORS);
        eventDraft.set({ client: now.party });
        applyClientAutoFill(now.party);
      }
      if (change === 'day') {
        now.date = day();
        eventDraft.set({ startDate: now.date, endDate: now.date });
      }
      if (
        change === 'method' &&
        !line.paid &&
        !line.isPaidAtOnce &&
        !findLedgerRow(id)?._allocatedByVoucher
      ) {
        eventDraft.set({ paymentMethod: '카드결제' });
        now.isPaidAtOnce = true;
        now.paid = now.cost;
      }
      if (change === 'place') eventDraft.set({ location: `${random(99)}동` });
      if (isPaid) now.paid = now.cost;
      log.push(`    ${change}: ${JSON.stringify(now)}`);
      await saveEventFromModal();
      book.set(id, now);
    },
    async 'corrected in the voucher form'() {
      const found = pickLine((line) => isPurchase(line) && line.party !== NOBODY);
      if (!found) return;
      const { id, line } = found;
      const { payment_method, title } = findRow('cal_events', id)!;
      const isByMethod = /카드|현금/.test(payment_method || title);
      const isPaid = isByMethod && line.paid === line.cost;
      const now = { ...line };
      openErpVoucherModal(id);
      openModals.set(['erp-voucher-modal']);
      const change = pick(['sum', 'vendor']);
      if (change === 'sum') {
        now.cost = amount();
        onErpVoucherManualTotalInput('total', now.cost);
      } else {
        now.party = pick(VENDORS);
        onErpVoucherPartyChanged(now.party);
      }
      if (isPaid) now.paid = now.cost;
      log.push(`    ${change}: ${JSON.stringify(now)}`);
      await saveErpVoucher();
      book.set(id, now);
    },
    async 'ticked as paid, or not'() {
      const found = pickLine(isPurchase);
      if (!found) return;
      await toggleEventPaymentPaid(found.id);
      found.line.paid = paidOn(found.id);
    },
    async 'all paid'() {
      const party = pick(VENDORS);
      ledgerView.patch({ psmActiveLedgerMode: 'purchase' });
      await settleAllUnpaidForVendor(party);
      expect(claimOn(party, false).total, where()).toBe(0);
      for (const [id, line] of book) if (line.party === party) line.paid = paidOn(id);
    },
    async 'last change taken back in the history'() {
      const found = pickLine(isPurchase);
      if (!found) return;
      const known = new Set(state.auditLogs);
      openJob(found.id);
      eventDraft.set({ expenseAmount: amount() });
      await saveEventFromModal();
      const entry = state.auditLogs.find((each) => !known.has(each));
      if (entry) await revertAuditChange(entry.id);
    },
    async 'paid by card after all, or on account'() {
      const found = pickLine((line, id) => isPurchase(line) && !findLedgerRow(id)?._allocatedByVoucher);
      if (!found) return;
      const { id, line } = found;
      const isCard = !line.paid;
      // What was paid by transfer stays paid, however its method is corrected.
      if (!isCard && !/카드|현금/.test(findRow('cal_events', id)!.payment_method ?? '')) return;
      openErpVoucherModal(id);
      openModals.set(['erp-voucher-modal']);
      onErpVoucherPayMethodChange(isCard ? '카드' : '외상');
      log.push(`    ${isCard ? 'card' : 'on account'}`);
      await saveErpVoucher();
      book.set(id, { ...line, paid: isCard ? line.cost : 0, isPaidAtOnce: isCard });
    },
    async 'every month'() {
      const [cost, date] = [amount(), addDays(today(), -40)];
      openJob('', date);
      eventDraft.set({
        title: '대성건재 창고 사용료',
        client: '대성건재',
        expenseAmount: cost,
        recurrence: 'monthly',
      });
      onEventPaymentStatusChange('expense');
      return making(saveEventFromModal, { party: '대성건재', date, cost, paid: 0 });
    },
    async 'noted on its job, too'() {
      const found = pickLine((line) => isPurchase(line) && VENDORS.includes(line.party));
      if (!found) return;
      const { cost, date } = found.line;
      // Found to be apart from one job, it isn't asked about again because of its sum alone.
      const isAnswered = jobsWithAnswers().some((job) =>
        costReceiptsOf(job).some(({ purchaseId }) => purchaseId === found.id),
      );
      openJob('', date);
      eventDraft.set({ title: '간판 시공', client: '하늘카페', expenseAmount: cost });
      const id = await making(saveEventFromModal, { party: '하늘카페', date, cost, paid: 0, isOfJob: true });
      const doubles = likelyDoubles({ isInPeriod: (event) => event.id === id });
      if (!isAnswered) expect(doubles, where()).toHaveLength(1);
    },
    async copy() {
      // A title that names another sum than was paid in the end says nothing about the copy.
      const found = pickLine((line, id) => {
        const { title } = findRow('cal_events', id)!;
        return (
          isPurchase(line) && (!/\d원/.test(title) || title.includes(` ${line.cost.toLocaleString('en')}원`))
        );
      });
      if (!found) return;
      const { line } = found;
      duplicateEvent(found.id);
      openModals.set(['event-modal']);
      const { startDate: date } = eventDraft.get();
      return making(saveEventFromModal, { ...line, date, paid: line.isPaidAtOnce ? line.cost : 0 });
    },
    async 'deleted, and restored'() {
      const found = pickLine(() => true);
      if (!found) return;
      const { id, line } = found;
      await quickDeleteEventById(id);
      book.delete(id);
      expectBook();
      if (!random(3)) return trash.set(id, line);
      await restoreTrashItem('event', id);
      book.set(id, line);
    },
  };

  function expectBook() {
    const lines = [...book.values()];
    const costs = (own: readonly Line[]) => sumOf(own, ({ cost }) => cost);
    let payables = 0;
    for (const party of [...VENDORS, ...CLIENTS, NOBODY]) {
      const own = lines.filter((line) => line.party === party);
      const owed = sumOf(own, ({ cost, paid, isOfJob, date }) =>
        isOfJob || date > today() ? 0 : cost - paid,
      );
      payables += Math.max(0, owed);
      // What was paid for a day to come pays no other debt.
      const ahead = sumOf(own, ({ paid, isOfJob, date }) => (isOfJob || date <= today() ? 0 : paid));
      const balance = owed > 0 ? owed : owed - ahead;
      expect(claimOn(party, false).balance, `${party}\n${where()}`).toBe(balance);
      if (party === NOBODY) continue;
      expect(getClientDirectoryMap().get(party)?.totalExpense ?? 0, `card of ${party}\n${where()}`).toBe(
        costs(own),
      );
    }
    expect(computeStudioFigures().payables.sum, where()).toBe(payables);
    expect(
      sumOf(getTopUnpaidVendors(99, false), ({ unpaid }) => unpaid),
      where(),
    ).toBe(payables);
    const month = lines.filter(({ date }) => date.startsWith('2026-03'));
    const { purchase, jobCosts, twice } = getFinanceSummary('2026-03-01', '2026-03-31');
    expect([purchase.total, jobCosts, twice], where()).toEqual([
      costs(month.filter(({ isOfJob }) => !isOfJob)),
      costs(month.filter(({ isOfJob }) => isOfJob)),
      0,
    ]);
    settlementFilters.set({ ...INITIAL_FILTERS, period: 'all' });
    expect(periodTally().expense.sum, where()).toBe(costs(lines));
  }

  for (let step = 0; step < STEPS; step++) {
    const [name, take] = pick(Object.entries(STEPS_OF));
    log.push(`${step} ${name}`);
    vi.setSystemTime(Date.now() + 60_000);
    await take();
    // Whether it was booked twice is asked once it is stored.
    await vi.waitUntil(() => !isWorkUnderWay());
    openModals.set([]);
    if (conversation.get().ledgerDraft) clearConversation();
    expectBook();
  }
});
