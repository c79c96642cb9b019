/**
 * A random walk through every place where money that came in or went out is entered or taken back: the settlement, a
 * client's history, the day's list, the voucher form, the quick lines, the assistant. The walk keeps a book of its own of
 * what each step said it would do, and every place that tells what a client owes must agree with it.
 * `PAYMENTS_SEED=7` repeats one walk.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { bookFromCard, bookOrder } from '../src/ai-secretary/actions/ledger/book';
import { cardOf } from '../src/ai-secretary/actions/ledger/entry-card';
import { settleParty } from '../src/ai-secretary/actions/ledger/open-questions';
import { clearConversation, conversation } from '../src/ai-secretary/conversation';
import { deleteErpLedgerEntryFromAi } from '../src/ai-secretary/money/booking';
import { getTopUnpaidVendors } from '../src/ai-secretary/money/figures';
import { revertAuditChange } from '../src/backups/revert';
import { usualVatMode } from '../src/books/documents/carry-over';
import { isSalesDirection, isSettlement } from '../src/books/documents/directions';
import { getGiroBillDetails } from '../src/books/documents/giro-bill';
import { pausesIn } from '../src/books/recurrence';
import { applyVatMode, sumOf } from '../src/books/rules/amounts';
import { openAfterCredit } from '../src/books/rules/claims/claims';
import { getLedgerData } from '../src/books/rules/classify';
import { refundsOf } from '../src/books/rules/ledger/dated-payments';
import { isVoucherRow, paidByHand, sumOfClosings, wasThereFor } from '../src/books/rules/ledger/details';
import { collectionOf, getEventLedgerNums } from '../src/books/rules/ledger/event-figures';
import { claimOn, findLedgerRow, getDatedLedger, getPartyLedger } from '../src/books/rules/ledger/ledgers';
import { isMarkedPaid } from '../src/books/rules/settlement/replaced-payment';
import type { StatementDetails } from '../src/books/rules/types';
import { depositsOf } from '../src/calendar/actions/deposit-question';
import { moveEventToDate } from '../src/calendar/actions/move-event';
import {
  quickDeleteEventById,
  toggleEventDone,
  toggleEventPaymentPaid,
} from '../src/calendar/actions/quick-actions';
import { eventDraft, onEventPaymentStatusChange } from '../src/calendar/event-modal/draft';
import { applyClientAutoFill, openEventModal } from '../src/calendar/event-modal/open';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { restoreTrashItem } from '../src/calendar/trash/trash';
import { settleAllClientUnpaid } from '../src/clients/history/money';
import { promptPartialPayment, quickChangePaymentStatus } from '../src/clients/settlement/payments';
import { addQuickLedgerEntry, entryDraft, followUsualVat } from '../src/clients/settlement/quick-entry';
import { announceRows } from '../src/core/data/derived';
import { findRow } from '../src/core/data/rows';
import { state } from '../src/core/state';
import { addDays, today } from '../src/core/values/dates';
import { formatWon } from '../src/core/values/money';
import { toggleGiroBillPaidStatus } from '../src/giro/operations';
import { giroDraft, submitQuickGiroBill } from '../src/giro/quick-entry';
import { deletePurchaseVendor } from '../src/ledger/party/removal';
import { ledgerView } from '../src/ledger/view-state';
import {
  deleteErpVoucherFromModal,
  openErpVoucherModal,
  saveErpVoucher,
} from '../src/ledger/voucher/commands';
import { onErpVoucherPaidAmountInput, voucherDraft } from '../src/ledger/voucher/draft';
import { onQsmClientInput } from '../src/quotes/studio/client';
import { studioDraft } from '../src/quotes/studio/draft';
import { resetQsmStudio } from '../src/quotes/studio/open';
import { saveQsmStudioToCalendar } from '../src/quotes/studio/save';
import { buildPrintContext } from '../src/reports/context';
import { completeOptions } from '../src/reports/options';
import { quickDraft, submitQuickPurchaseStatement } from '../src/statements/quick-entry/form';
import { openModals } from '../src/ui/modal/modal-stack';
import { computeStudioFigures } from '../src/widgets/figures';
import { aClient } from './fixtures';
import { openFirm } from './no-page';
import { receiptsOf, standingOf, toldOf, wonIn } from './payment-places';
import { randomOf } from './random';

const user = vi.hoisted(() => ({
  typed: '',
  said: [] as string[],
  confirm: (_text: string): boolean => true,
  choose: (_title: string, _values: string[]): string | undefined => undefined,
}));
vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async ({ title = '', text }: { title?: string; text: string }) =>
    user.confirm(`${title} ${text}`),
  showCustomInputModal: async () => user.typed,
  askWhichWay: async ({ title, choices }: { title: string; choices: readonly { value: string }[] }) =>
    user.choose(
      title,
      choices.map(({ value }) => value),
    ),
}));
vi.mock('../src/core/store', async (original) => ({
  ...(await original<typeof import('../src/core/store')>()),
  saveChangesNow: async () => undefined,
}));
vi.mock('../src/core/toast', async (original) => ({
  ...(await original<typeof import('../src/core/toast')>()),
  showToast: (text: string) => void user.said.push(text),
}));

const WALKS = process.env['PAYMENTS_SEED']
  ? [Number(process.env['PAYMENTS_SEED'])]
  : Array.from(
      { length: Number(process.env['PAYMENTS_WALKS'] ?? 15) },
      (_, n) => n + Number(process.env['PAYMENTS_FROM'] ?? 0),
    );
const STEPS = Number(process.env['PAYMENTS_STEPS'] ?? 40);
const CLIENTS = ['하늘카페', '하늘', '금강건설', '새봄상사', '김영수', '대박치킨'];
const VENDORS = ['대성', '한빛조명', '새봄상사'];

beforeEach(() => {
  openFirm([
    ...CLIENTS.map((client_name) =>
      aClient({ client_name, memo: client_name === '금강건설' ? '[세금: vat_exclusive]' : '' }),
    ),
    ...VENDORS.slice(0, 2).map((client_name) =>
      aClient({ client_name, grade: 'partner', memo: '[매입거래처]' }),
    ),
  ]);
  clearConversation();
});
afterEach(() => void vi.useRealTimers());

/** What one period's paper ends with, the next one begins with, and the last asks for what is owed today. */
function expectPapersFollow(party: string, isSales: boolean, where: () => string): void {
  const ledger = getDatedLedger(party, isSales);
  const starts = ['2026-02-01', '2026-03-01', addDays(today(), -1), today()];
  let carried: number | undefined;
  for (const [at, startDate] of ledger.length ? starts.entries() : []) {
    const endDate = addDays(starts[at + 1] ?? addDays(today(), 1), -1);
    const mode = isSales ? 'sales' : 'purchase';
    const options = completeOptions({ mode, scope: 'vendor', party, startDate, endDate, issueDate: today() });
    const { carry, totalSum, paidSum, closings, periodBalance, finalBalance } = buildPrintContext(
      options,
      ledger,
    );
    const told = [carry.rawUnpaid, carry.rawUnpaid + totalSum - paidSum - sumOfClosings(closings)];
    expect(told, `${party} from ${startDate}\n${where()}`).toEqual([carried ?? told[0], periodBalance]);
    carried = periodBalance;
    if (endDate === today()) expect(finalBalance, where()).toBe(claimOn(party, isSales).total);
  }
}

/** A job, a statement or a payment, as its user knows it. */
interface Line {
  party: string;
  isSales: boolean;
  date: string;
  billed: number;
  /** Money that was entered here. */
  received: number;
  /** A payment by itself. */
  isMoney?: boolean;
  /** No money came: it closes these sales, as far as money leaves them open, and no other. */
  writtenOff?: readonly { id: string; amount: number }[];
  /** What it closes was sold for less. */
  isDiscount?: boolean;
  /** A price that nobody owes yet. */
  offer?: number;
  isPaid?: boolean;
  /** The write-offs that close it no more. */
  denied?: string[];
}

/** Steps that may bring money back on the day on which it came in. */
const RESTORING = new Set([
  'paid tick',
  'state in the settlement',
  'last step taken back in the history',
  'payment corrected',
]);

const received = (id: string): number => {
  const row = findLedgerRow(id);
  return row ? (isVoucherRow(row) ? row.paidAmount : paidByHand(row)) : 0;
};

test.each(WALKS)('walk %i through the payments: every place tells what was entered', async (seed) => {
  state.workspaceId = `payments ${seed}`;
  const random = randomOf(seed * 7919 + 17);
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
  const amount = () => 11_000 * (1 + random(50));
  const day = () => addDays(today(), pick([0, 0, 0, -1, -20, 4]));
  const log: string[] = [];
  const where = () => `seed ${seed}\n${log.join('\n')}`;
  const book = new Map<string, Line>();
  const trash = new Map<string, Line>();
  const bills = new Map<string, number>();

  /** What the user has answered since the step began. */
  let answers: string[] = [];
  let isDropped = false;
  user.choose = (title, values) => {
    // Each line is meant for the side that is open.
    if (title.startsWith('매출인가요')) return ledgerView.get().psmActiveLedgerMode;
    // And each quote for a job of its own.
    if (title.startsWith('달력에 있는 그 일인가요')) return 'other';
    const answer = random(8) ? pick(values) : undefined;
    log.push(`    ${title} ${answer}`);
    if (answer) answers.push(answer);
    else isDropped = true;
    return answer;
  };
  user.confirm = (text) => {
    // What a month that is over has in its books isn't the subject here.
    const isYes = text.startsWith('지난 달 장부') || random(6) > 0;
    log.push(`    ${text.trim().split('\n')[0]} ${isYes ? '예' : '아니요'}`);
    if (!isYes) isDropped = true;
    return isYes;
  };

  const line = (id: string) => book.get(id)!;
  const tell = (id: string) => {
    const { party, date, billed, received, isSales } = line(id);
    const row = findLedgerRow(id);
    log.push(
      `  ${id.slice(0, 4)} ${party} ${isSales ? '' : 'purchase '}${date} ${billed} − ${received} (vouchers ${row?._allocatedByVoucher}, open ${row?.unpaidAmount})`,
    );
  };
  const pickLine = (isWanted: (line: Line, id: string) => boolean = () => true) => {
    const id = pick([...book].filter(([each, one]) => isWanted(one, each)))?.[0];
    if (id) tell(id);
    return id;
  };
  const isJob = ({ isMoney }: Line) => !isMoney;
  const isSale = (one: Line) => one.isSales && isJob(one);

  /** Runs what makes one row, unless its user goes back or calls it a refund. */
  async function making(act: () => unknown, meant: () => Line) {
    const before = new Set(state.events.map(({ id }) => id));
    await act();
    const [made, ...others] = state.events.filter(({ id }) => !before.has(id));
    expect(others, where()).toEqual([]);
    expect(Boolean(made), `booked\n${where()}`).toBe(!isDropped && !answers.includes('refund'));
    if (made) book.set(made.id, meant());
    return made?.id;
  }

  /** A payment that its user has called a refund is taken from what was paid the other way. */
  function followRefund(party: string, isSales: boolean, sum: number) {
    if (isDropped || !answers.includes('refund')) return;
    let back = 0;
    for (const [id, one] of book) {
      if (one.party !== party || one.isSales !== isSales) continue;
      back += one.received - received(id);
      one.received = received(id);
    }
    expect(back, where()).toBe(sum);
  }

  /** A sale with money that may be the client's deposit. */
  function sale(
    act: () => unknown,
    { typed, ...rest }: Omit<Line, 'isSales' | 'received'> & { typed: number },
  ) {
    const credit = depositsOf(rest.party);
    return making(act, () => {
      const received = answers.includes('included') ? Math.max(0, typed - credit) : typed;
      return { ...rest, isSales: true, received };
    });
  }
  /** What is offered is owed once somebody has billed it, or entered something about its payment. */
  function followOffers() {
    for (const [id, one] of book) {
      if (!one.offer) continue;
      one.billed = findRow('cal_events', id)!.payment_status === 'none' ? 0 : one.offer;
    }
  }
  /** Who calls a sale unpaid that was written off as a whole says that it is owed after all. */
  function denyWriteOffs(id: string) {
    const one = line(id);
    const noted = [...book].flatMap(([own, { writtenOff, party }]) =>
      party === one.party && !one.denied?.includes(own)
        ? (writtenOff ?? []).filter((each) => each.id === id).map(({ amount }) => ({ own, amount }))
        : [],
    );
    if (noted.length && sumOf(noted, ({ amount }) => amount) >= one.billed)
      one.denied = [...(one.denied ?? []), ...noted.map(({ own }) => own)];
  }
  /** What is written off of a sale counts for no other one, whatever becomes of the sale. */
  function followWriteOffs() {
    const closed = new Map<string, number>();
    for (const [own, one] of book) {
      if (!one.writtenOff) continue;
      one.received = sumOf(one.writtenOff, ({ id, amount }) => {
        const [sale, row] = [book.get(id), findLedgerRow(id)];
        if (!row || sale?.party !== one.party) return 0;
        const byMoney = sale.received + row._allocatedByVoucher - sumOfClosings(row._closings);
        if (sale.denied?.includes(own)) return 0;
        const before = closed.get(id) ?? 0;
        const open = Math.max(0, Math.min(amount, sale.billed - byMoney - before));
        closed.set(id, before + open);
        return open;
      });
    }
  }
  /** What comes in when this is marked as paid: what is open, less the party's money that is there for it. */
  function missingOn(id: string): number {
    const row = findLedgerRow(id);
    if (!row) return line(id).offer ?? 0;
    const { isSales, party } = line(id);
    const credits = getPartyLedger(party, isSales).filter((each) => each.id !== id && !each.isKeptForJob);
    const sumThere = (isThere: (each: StatementDetails) => boolean) =>
      sumOf(credits, (each) => (isThere(each) ? each.unallocatedCredit : 0));
    const open = Math.max(0, row.unpaidAmount - sumThere((each) => wasThereFor(each, row)));
    // Of what came later, the older sales have their part.
    const asked = openAfterCredit(claimOn(party, isSales)).find((share) => share.row.id === id)?.amount ?? 0;
    const later = sumThere((each) => !wasThereFor(each, row) && each.date <= today());
    return open - Math.min(later, Math.max(0, open - asked));
  }

  /** What had been received when a sale or purchase was last marked as paid or unpaid. */
  const marked = new Map<string, Set<number>>();
  const noteMark = (id: string, sum: number) => marked.set(id, (marked.get(id) ?? new Set()).add(sum));
  const noteMarks = (before: ReadonlyMap<string, Line>) => {
    for (const [id, one] of book) {
      const was = before.get(id);
      one.isPaid = isMarkedPaid(findRow('cal_events', id)!);
      if (was && was.isPaid !== one.isPaid) noteMark(id, was.received);
    }
  };
  const deniedBefore = new Map<string, string[] | undefined>();
  async function toggled(id: string, act: () => unknown) {
    const wasPaid = isMarkedPaid(findRow('cal_events', id)!);
    const missing = missingOn(id);
    const one = line(id);
    const before = one.received;
    const byVouchers = findLedgerRow(id)?._allocatedByVoucher ?? 0;
    await act();
    expect(isMarkedPaid(findRow('cal_events', id)!), where()).toBe(!wasPaid);
    const now = received(id);
    log.push(`    ${wasPaid ? 'unpaid' : `paid (missing ${missing})`}: ${before} → ${now}`);
    // A second click puts back what the first one replaced, be it that vouchers had paid the rest.
    const isPutBack = marked.get(id)?.has(now) || (wasPaid && byVouchers > 0 && now === before);
    if (!isPutBack) expect(now, where()).toBe(wasPaid ? 0 : before + missing);
    if (wasPaid) {
      deniedBefore.set(id, one.denied);
      denyWriteOffs(id);
    } else if (isPutBack || now === before) {
      const denied = deniedBefore.get(id);
      if (denied) one.denied = denied;
      else delete one.denied;
    }
    noteMark(id, before);
    one.received = now;
  }

  const TITLES = ['간판 시공', '시트 작업', '칸막이 공사', '칸막이 계약금', '칸막이 중도금', '칸막이 잔금'];

  const STEPS_OF: Record<string, () => unknown> = {
    async 'job on the calendar'() {
      const [party, date, title] = [pick(CLIENTS), day(), pick(TITLES)];
      openEventModal('', date);
      openModals.set(['event-modal']);
      eventDraft.set({ title, client: party });
      applyClientAutoFill(party);
      const billed = amount();
      const typed = pick([0, 0, billed, 11_000, billed + 22_000]);
      const recurrence = pick(['none', 'none', 'none', 'weekly']);
      const [endDate, expenseAmount] = [addDays(date, random(3) ? 0 : 3), pick([0, 0, 5000])];
      eventDraft.set({ amount: billed, paidAmount: typed, recurrence, endDate, expenseAmount });
      log.push(`  ${party} ${title} ${date} to ${endDate} ${recurrence} ${billed} − ${typed}`);
      await sale(saveEventFromModal, { party, date, billed, typed });
    },
    async 'quote on the calendar'() {
      resetQsmStudio();
      const [party, offer] = [pick(CLIENTS), amount()];
      studioDraft.set({ client: party });
      onQsmClientInput(party);
      const items = [{ name: '칸막이', qty: 1, unitPrice: offer }];
      studioDraft.set({ title: '칸막이 공사', items, vatMode: 'inclusive', paymentStatus: 'none' });
      log.push(`  ${party} ${offer}`);
      await making(saveQsmStudioToCalendar, () => ({
        ...{ party, isSales: true, date: today(), billed: 0, received: 0 },
        offer,
      }));
    },
    async 'done tick'() {
      const id = pickLine(isSale);
      if (!id) return;
      await toggleEventDone(id);
    },
    async 'paid tick'() {
      const id = pickLine(isJob);
      if (id) await toggled(id, () => toggleEventPaymentPaid(id));
    },
    async 'paid tick, and back'() {
      const id = pickLine(isJob);
      if (!id) return;
      const before = structuredClone([...book]);
      await toggled(id, () => toggleEventPaymentPaid(id));
      await toggled(id, () => toggleEventPaymentPaid(id));
      expect([...book], where()).toEqual(before);
    },
    async 'state in the settlement'() {
      const id = pickLine((one) => isSale(one) && one.billed > 0);
      if (!id) return;
      const isPaid = isMarkedPaid(findRow('cal_events', id)!);
      await toggled(id, () => quickChangePaymentStatus(id, isPaid ? 'unpaid' : 'paid'));
    },
    async 'sum in the settlement'() {
      const id = pickLine((one) => isSale(one) && one.billed > 0);
      if (!id) return;
      const typed = pick([amount(), amount(), 0]);
      user.typed = formatWon(typed);
      const { receivedAmount, _allocatedByVoucher: byVouchers, vendorName } = findLedgerRow(id)!;
      const credit = depositsOf(vendorName, id);
      log.push(`  typed ${typed} beside ${receivedAmount}`);
      await promptPartialPayment(id);
      if (isDropped) return;
      const all = answers.includes('more') ? typed + receivedAmount : typed;
      if (all < byVouchers) return;
      expect(wonIn(user.said.join(), '남은 미수금'), where()).toBe(
        collectionOf(findRow('cal_events', id)!).rest,
      );
      line(id).received =
        (answers.includes('included') ? Math.max(receivedAmount, all - credit) : all) - byVouchers;
    },
    async 'all of a client paid'() {
      const party = pick(CLIENTS);
      const { balance, total } = claimOn(party);
      log.push(`  ${party} ${balance}`);
      await settleAllClientUnpaid(party);
      if (isDropped) return;
      let came = 0;
      for (const [id, one] of book) {
        if (one.party !== party || !one.isSales) continue;
        came += received(id) - one.received;
        one.received = received(id);
      }
      expect(came, where()).toBe(total);
    },
    async 'line of the settlement'() {
      const kind = pick(['unpaid', 'partial', 'paid'] as const);
      const [party, sum, date, title] = [pick(CLIENTS), amount(), day(), pick(TITLES)];
      const part = kind === 'partial' ? amount() : 0;
      entryDraft.set({ date, kind, client: party, title, amount: sum, received: part });
      followUsualVat();
      const { total } = applyVatMode(sum, entryDraft.get().vatMode);
      log.push(`  ${party} ${title} ${kind} ${date} ${total} − ${part}`);
      const typed = kind === 'paid' ? total : part;
      await sale(addQuickLedgerEntry, { party, date, billed: total, typed });
    },
    async 'line of the manager'() {
      const isSales = random(3) > 0;
      ledgerView.patch({ psmActiveLedgerMode: isSales ? 'sales' : 'purchase' });
      const party = pick(isSales ? CLIENTS : VENDORS);
      const [sum, payStatus, date] = [amount(), pick(['unpaid', 'paid', 'prepaid'] as const), day()];
      const items = pick(['', '간판', '칸막이 계약금', '칸막이 잔금']);
      quickDraft.set({ date, party, items, amount: sum, payStatus });
      log.push(`  ${party} ${items} ${payStatus} ${date} ${sum}`);
      const isMoney = payStatus === 'prepaid' && items !== '간판' && items !== '칸막이 잔금';
      const { total } = applyVatMode(sum, usualVatMode(party, isSales, items ? [items] : []));
      if (isMoney)
        return making(submitQuickPurchaseStatement, () => ({
          ...{ party, isSales, date, billed: 0, received: sum },
          isMoney,
        }));
      const typed = payStatus === 'unpaid' ? 0 : total;
      if (isSales) return sale(submitQuickPurchaseStatement, { party, date, billed: total, typed });
      return making(submitQuickPurchaseStatement, () => ({
        party,
        isSales,
        date,
        billed: total,
        received: typed,
      }));
    },
    async 'payment received or made'() {
      const direction = pick([
        'collection',
        'collection',
        'collection',
        'prepaid_in',
        'payment',
        'prepaid_out',
      ] as const);
      const isSales = isSalesDirection(direction);
      // Who is a client too may be given back what they paid, as below.
      const party = pick(isSales ? CLIENTS : VENDORS.slice(0, 2));
      const { total: owed } = claimOn(party, isSales);
      openErpVoucherModal('', { direction, party });
      openModals.set(['erp-voucher-modal']);
      const typed = pick([owed || amount(), amount(), owed + 11_000]);
      onErpVoucherPaidAmountInput(typed);
      log.push(`  ${direction} ${party} ${typed} of ${owed}`);
      await making(saveErpVoucher, () => {
        const isCost = answers.includes('cost');
        const one = { party, isSales, date: today(), billed: isCost ? typed : 0, received: typed };
        return isCost ? one : { ...one, isMoney: true };
      });
      followRefund(party, !isSales, typed);
    },
    async 'let off or written off'() {
      const isSales = random(4) > 0;
      const party = pick((isSales ? CLIENTS : VENDORS).filter((name) => claimOn(name, isSales).total));
      if (!party) return;
      const { total: owed } = claimOn(party, isSales);
      openErpVoucherModal('', { direction: isSales ? 'collection' : 'payment', party });
      openModals.set(['erp-voucher-modal']);
      const sum = pick([owed, Math.min(owed, 11_000), Math.ceil(owed / 2)]);
      onErpVoucherPaidAmountInput(sum);
      const ledgerBook = pick(['대손', '할인']);
      voucherDraft.set({ ledgerBook });
      log.push(`  ${ledgerBook} ${party} ${sum} of ${owed}`);
      const isDiscount = ledgerBook === '할인';
      const one = { party, isSales, date: today(), billed: 0, received: sum, isMoney: true, isDiscount };
      const id = await making(saveErpVoucher, () => one);
      if (!id) return;
      line(id).writtenOff = findLedgerRow(id)!._paidStatements;
      expect(
        sumOf(line(id).writtenOff!, ({ amount }) => amount),
        where(),
      ).toBe(sum);
    },
    async refund() {
      const party = pick(CLIENTS);
      const { credits } = claimOn(party);
      const credit = pick(credits);
      if (!credit || claimOn(party, false).total) return;
      const paid = pick([credit.amount, Math.min(credit.amount, 11_000)]);
      openErpVoucherModal('', { direction: 'payment', party });
      openModals.set(['erp-voucher-modal']);
      onErpVoucherPaidAmountInput(paid);
      log.push(`  ${party} ${paid} of ${credit.amount}`);
      await making(saveErpVoucher, () => {
        const isCost = answers.includes('cost');
        const one = { party, isSales: false, date: today(), billed: isCost ? paid : 0, received: paid };
        return isCost ? one : { ...one, isMoney: true };
      });
      followRefund(party, true, paid);
    },
    async 'payment corrected'() {
      const id = pickLine(({ isMoney, writtenOff }) => Boolean(isMoney && !writtenOff));
      if (!id) return;
      openErpVoucherModal(id);
      openModals.set(['erp-voucher-modal']);
      const paid = amount();
      onErpVoucherPaidAmountInput(paid);
      log.push(`  now ${paid}`);
      await saveErpVoucher();
      line(id).received = paid;
    },
    async 'payment or sale deleted in its form'() {
      const id = pickLine((one) => !one.offer);
      if (!id) return;
      openErpVoucherModal(id);
      openModals.set(['erp-voucher-modal']);
      await deleteErpVoucherFromModal();
      if (isDropped) return;
      trash.set(id, line(id));
      book.delete(id);
    },
    async 'discount after billing'() {
      const id = pickLine((one) => isSale(one) && one.billed > 30_000 && !one.offer);
      if (!id) return;
      openEventModal(id);
      openModals.set(['event-modal']);
      const billed = pick([line(id).billed - 11_000, Math.round(line(id).billed / 2)]);
      eventDraft.set({ amount: billed });
      log.push(`  now ${billed}`);
      await saveEventFromModal();
      if (!isDropped) line(id).billed = billed;
    },
    async 'deposit before there is a price'() {
      const [party, date, received] = [pick(CLIENTS), day(), amount()];
      openEventModal('', date);
      openModals.set(['event-modal']);
      eventDraft.set({ title: '간판 시공', client: party });
      applyClientAutoFill(party);
      eventDraft.set({ paidAmount: received });
      log.push(`  ${party} ${date} ${received}`);
      await sale(saveEventFromModal, { party, date, billed: 0, typed: received });
    },
    async 'form of a job'() {
      const id = pickLine((one, each) => isSale(one) && !one.offer && Boolean(findLedgerRow(each)));
      if (!id) return;
      openEventModal(id);
      openModals.set(['event-modal']);
      const { receivedAmount: before, _allocatedByVoucher: byVouchers, unpaidAmount } = findLedgerRow(id)!;
      const change = pick(['paid', 'sum', 'price', 'day', 'client']);
      const one = { ...line(id) };
      const credit = depositsOf(one.party, id);
      if (change === 'paid') onEventPaymentStatusChange('paid');
      if (change === 'sum') eventDraft.set({ paidAmount: amount() });
      if (change === 'price') one.billed = amount();
      if (change === 'day') one.date = day();
      eventDraft.set({ amount: one.billed, startDate: one.date });
      if (change === 'client') {
        one.party = pick(CLIENTS);
        eventDraft.set({ client: one.party });
        applyClientAutoFill(one.party);
      }
      const { paidAmount: typed, amount: price, paymentStatus } = eventDraft.get();
      log.push(`  ${change}: ${one.party} ${one.date} ${price} − ${typed} ${paymentStatus}`);
      await saveEventFromModal();
      if (isDropped || (typed < byVouchers && typed)) return;
      const isAdded = answers.includes('more');
      const all = isAdded ? typed + before : typed;
      if (change === 'paid' || change === 'sum')
        one.received = Math.max(
          0,
          (answers.includes('included') ? Math.max(before, all - credit) : all) - byVouchers,
        );
      if (change === 'paid' && unpaidAmount)
        expect(isMarkedPaid(findRow('cal_events', id)!), where()).toBe(true);
      book.set(id, one);
    },
    async 'last step taken back in the history'() {
      const [entry, ...more] = state.auditLogs.slice(0, state.auditLogs.length - previous.audits);
      // The history takes back changes of events alone.
      if (!entry?.before_data || entry.target_type !== 'event') return;
      if (more.length || !previous.book.length) return;
      log.push(`  ${entry.target_title}`);
      await revertAuditChange(entry.id);
      book.clear();
      trash.clear();
      for (const [id, one] of previous.book) book.set(id, one);
      for (const [id, one] of previous.trash) trash.set(id, one);
      for (const [id, sum] of previous.bills) bills.set(id, sum);
    },
    async 'deleted on the calendar'() {
      const id = pickLine();
      if (!id) return;
      await quickDeleteEventById(id);
      if (isDropped) return;
      trash.set(id, line(id));
      book.delete(id);
    },
    async restored() {
      const id = pick([...trash.keys()]);
      if (!id) return;
      book.set(id, trash.get(id)!);
      trash.delete(id);
      await restoreTrashItem('event', id);
      tell(id);
    },
    async 'another day for it'() {
      const id = pickLine();
      if (!id) return;
      // Money has come in by now.
      const date = line(id).isMoney ? addDays(today(), -random(9)) : day();
      const event = findRow('cal_events', id)!;
      const isSeries = event.recurrence_type === 'weekly';
      // Dragged from its second day, or a single visit.
      const from = isSeries
        ? addDays(event.start_date, 7)
        : pick([event.start_date, event.end_date || event.start_date]);
      // What is done of work that was carried over stays.
      const isGoingOn = from > event.start_date && date >= event.start_date && pausesIn(event).length > 0;
      log.push(`  from ${from} to ${date}`);
      const isMoved = await moveEventToDate(id, date, from);
      if (isMoved && !isSeries) line(id).date = findRow('cal_events', id)!.start_date;
      const isKept = isSeries || isGoingOn || from === date || isDropped || answers.includes('extend');
      expect(line(id).date === event.start_date, where()).toBe(isKept);
    },
    async 'order to the assistant'() {
      const entryType = pick([
        'sales',
        'purchase',
        'collection',
        'collection',
        'payment',
        'prepaid_in',
        'prepaid_out',
      ] as const);
      const isSales = isSalesDirection(entryType);
      const [vendorName, sum] = [pick(isSales ? CLIENTS : VENDORS), amount()];
      const paymentStatus = pick(['paid', 'unpaid']);
      const ledgerEntry = { entryType, vendorName, amount: sum, itemName: '간판', paymentStatus };
      log.push(`  ${entryType} ${vendorName} ${sum} ${paymentStatus}`);
      const id = await making(
        async () => {
          await bookOrder({ params: { ledgerEntry }, reply: '' } as unknown as Parameters<
            typeof bookOrder
          >[0]);
          const { ledgerDraft } = conversation.get();
          if (ledgerDraft) await bookFromCard({ entry: ledgerDraft }, cardOf(ledgerDraft)!);
        },
        () => {
          if (isSettlement(entryType))
            return { party: vendorName, isSales, date: today(), billed: 0, received: sum, isMoney: true };
          const { total } = applyVatMode(sum, usualVatMode(vendorName, isSales, ['간판']));
          return {
            ...{ party: vendorName, isSales, date: today(), billed: total },
            received: paymentStatus === 'paid' ? total : 0,
          };
        },
      );
      if (random(4) || !id) return;
      log.push('  cancelled');
      await deleteErpLedgerEntryFromAi(id);
      trash.set(id, line(id));
      book.delete(id);
    },
    async 'all paid, told to the assistant'() {
      const party = pick(CLIENTS);
      const { total } = claimOn(party);
      log.push(`  ${party} ${total}`);
      if (!total || claimOn(party, false).total) return;
      await making(
        async () => {
          settleParty({ params: { vendorName: party, isAll: true } } as unknown as Parameters<
            typeof settleParty
          >[0]);
          const { ledgerDraft } = conversation.get();
          await bookFromCard({ entry: ledgerDraft! }, cardOf(ledgerDraft!)!);
        },
        () => ({ party, isSales: true, date: today(), billed: 0, received: total, isMoney: true }),
      );
      expect(claimOn(party).total, where()).toBe(0);
    },
    async 'client removed, and back'() {
      const party = pick(CLIENTS);
      const ids = getPartyLedger(party, true).map(({ id }) => id);
      const records = state.clients;
      ledgerView.patch({ psmActiveLedgerMode: 'sales' });
      await deletePurchaseVendor(party);
      if (isDropped) return;
      expect(claimOn(party).total, where()).toBe(0);
      for (const id of ids) await restoreTrashItem('event', id);
      state.clients = records;
      announceRows('cal_clients', 'remote');
    },
    async bill() {
      const known = new Set(state.events);
      const [sum, payStatus] = [amount(), pick(['paid', 'unpaid'])];
      giroDraft.set({ issuer: pick(['한국전력', '하늘카페']), amount: sum, dueDate: day(), payStatus });
      await submitQuickGiroBill();
      const bill = state.events.find((event) => !known.has(event));
      expect(Boolean(bill), where()).toBe(!isDropped);
      if (bill) bills.set(bill.id, payStatus === 'paid' ? 0 : sum);
    },
    async 'bill paid or not'() {
      const id = pick([...bills.keys()]);
      if (!id) return;
      const act = pick([toggleGiroBillPaidStatus, toggleEventDone]);
      await act(id);
      const { totalAmount } = getGiroBillDetails(findRow('cal_events', id)!);
      bills.set(id, bills.get(id) ? 0 : totalAmount);
    },
    async 'another day'() {
      vi.setSystemTime(Date.now() + 86_400_000 * (1 + random(4)));
    },
  };

  /** Money that has come in stays on its day, unless it is corrected itself. */
  function expectReceipts(
    client: string,
    before: ReadonlyMap<string, number>,
    lines: ReadonlyMap<string, Line>,
  ) {
    const after = receiptsOf(client);
    const own = [...book].filter(([, one]) => one.party === client && one.isSales && !one.writtenOff);
    expect(sumOf([...after.values()], Number), `receipts of ${client}\n${where()}`).toBe(
      sumOf(own, ([, one]) => one.received),
    );
    const isCorrected = [...lines].some(([id, was]) => {
      const is = book.get(id);
      const isOwn = was.party === client && was.isSales && !was.writtenOff;
      return (
        isOwn &&
        (!is || is.party !== client || is.received < was.received || (is.isMoney && is.date !== was.date))
      );
    });
    if (isCorrected) return;
    // A payment of which something was given back comes out of the trash with its refund.
    const refunds = own.flatMap(([id]) => (lines.has(id) ? [] : refundsOf(findRow('cal_events', id)!)));
    const refundedOn = (day: string) =>
      sumOf(
        refunds.filter(({ date }) => date === day),
        ({ sum }) => sum,
      );
    for (const [day, sum] of before)
      expect(after.get(day) ?? 0, `${client} on ${day}\n${where()}`).toBeGreaterThanOrEqual(
        sum + refundedOn(day),
      );
    const came = sumOf(own, ([id, one]) => (lines.get(id) ? one.received - lines.get(id)!.received : 0));
    const isOld = own.every(([id]) => lines.has(id));
    if (isOld && came && !RESTORING.has(log.findLast((text) => /^\d/.test(text))!.replace(/^\d+ /, '')))
      expect((after.get(today()) ?? 0) - (before.get(today()) ?? 0), `${client} today\n${where()}`).toBe(
        came,
      );
  }
  const snapshot = () =>
    structuredClone({
      book: [...book],
      trash: [...trash],
      bills: [...bills],
      audits: state.auditLogs.length,
    });
  let previous = snapshot();
  for (let step = 0; step < STEPS; step++) {
    const [name, take] = pick(Object.entries(STEPS_OF));
    const before = snapshot();
    log.push(`${step} ${name}`);
    vi.setSystemTime(Date.now() + 60_000);
    const cameIn = new Map(CLIENTS.map((client) => [client, receiptsOf(client)]));
    [answers, isDropped] = [[], false];
    user.said = [];
    await take();
    for (const text of user.said) log.push(`    » ${text}`);
    previous = before;
    followOffers();
    followWriteOffs();
    noteMarks(new Map(before.book));
    openModals.set([]);
    if (conversation.get().ledgerDraft) clearConversation();

    const owedBy = (party: string, isSales: boolean) =>
      standingOf(
        [...book]
          .filter(([, one]) => one.party === party && one.isSales === isSales)
          .map(([id, one]) => ({ ...one, paysOthers: getLedgerData(findRow('cal_events', id)!).paysOthers })),
      );
    let receivables = 0;
    for (const client of CLIENTS) {
      expectPapersFollow(client, true, where);
      expectReceipts(client, cameIn.get(client)!, new Map(before.book));
      const owed = Math.max(0, owedBy(client, true));
      receivables += owed;
      const own = [...book.values()].filter((one) => one.party === client && one.isSales);
      const told = getPartyLedger(client, true).length ? toldOf(client) : undefined;
      expect(claimOn(client).balance, `${client}\n${where()}`).toBe(owedBy(client, true));
      if (!told) continue;
      const all = (place: object, sum: number) =>
        expect(place, `${client}\n${where()}`).toEqual(
          Object.fromEntries(Object.keys(place).map((key) => [key, sum])),
        );
      all(told.owed, owed);
      all(
        told.billed,
        sumOf(own, ({ billed, isDiscount, received }) => (isDiscount ? -received : billed)),
      );
      all(
        told.received,
        sumOf(own, (one) => (one.writtenOff ? 0 : one.received)),
      );
    }
    for (const party of VENDORS) expectPapersFollow(party, false, where);
    const payables = sumOf([...new Set([...CLIENTS, ...VENDORS])], (name) =>
      Math.max(0, owedBy(name, false)),
    );
    const figures = computeStudioFigures();
    expect([figures.receivables.sum, figures.payables.sum, figures.unpaidBills.sum], where()).toEqual([
      receivables,
      payables,
      sumOf([...bills.values()], Number),
    ]);
    expect(
      sumOf(getTopUnpaidVendors(99), ({ unpaid }) => unpaid),
      where(),
    ).toBe(receivables);
    for (const [id, one] of book) {
      if (one.isMoney || !one.isSales) continue;
      const nums = getEventLedgerNums(findRow('cal_events', id));
      const row = findLedgerRow(id);
      const { billed, received: byHand } = one;
      const inAll = byHand + (row?._allocatedByVoucher ?? 0);
      const status = !billed
        ? one.isPaid
          ? 'paid'
          : inAll
            ? 'partial'
            : 'none'
        : inAll >= billed
          ? 'paid'
          : inAll > 0
            ? 'partial'
            : 'unpaid';
      expect([id, nums.status === 'billed' ? 'unpaid' : nums.status, nums.remaining], where()).toEqual([
        id,
        status,
        Math.max(0, billed - inAll),
      ]);
    }
  }
});
