/**
 * Random walks through the books by the commands of the forms, lists and buttons. Each step says what it changes;
 * nothing else may change, and every place that tells what is owed tells what follows. `WALK=7` repeats one walk.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { getTopUnpaidVendors } from '../src/ai-secretary/money/figures';
import { revertAuditChange } from '../src/backups/revert';
import { isSalesDirection, isSettlement, type VoucherDirection } from '../src/books/documents/directions';
import { getClientDirectoryMap } from '../src/books/party/directory';
import { getPartyMasterConfig } from '../src/books/party/master';
import { resolveParty } from '../src/books/party/vendors';
import { sumOf } from '../src/books/rules/amounts';
import { withLedgerData } from '../src/books/rules/classify';
import { isPayable, isVoucherRow, paidByHand } from '../src/books/rules/ledger/details';
import {
  buildAllEnrichedPsmStatements,
  claimOn,
  findLedgerRow,
  getPartyLedger,
} from '../src/books/rules/ledger/ledgers';
import { moveEventToDate } from '../src/calendar/actions/move-event';
import { duplicateEvent, toggleEventPaymentPaid } from '../src/calendar/actions/quick-actions';
import { bindEventAutomatics } from '../src/calendar/automatics/event-form';
import { briefingFigures } from '../src/calendar/briefing/figures';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { applyClientAutoFill, openEventModal } from '../src/calendar/event-modal/open';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { onQuoteVatModeChange } from '../src/calendar/quote-panel/quote-draft';
import { restoreTrashItem } from '../src/calendar/trash/trash';
import { INITIAL_FILTERS, periodTally, settlementFilters } from '../src/clients/settlement/query';
import { state } from '../src/core/state';
import { addDays, today } from '../src/core/values/dates';
import { openErpPartyModal, partyDraft, saveErpPartyModal } from '../src/ledger/party/editor-commands';
import {
  batchDeleteSelectedPurchaseStatements,
  settleAllUnpaidForVendor,
  togglePurchaseStatementPayStatus,
} from '../src/ledger/row-actions';
import { ledgerView } from '../src/ledger/view-state';
import { openErpVoucherModal, saveErpVoucher } from '../src/ledger/voucher/commands';
import {
  onErpVoucherManualTotalInput,
  onErpVoucherPaidAmountInput,
  onErpVoucherPartyChanged,
  voucherDraft,
} from '../src/ledger/voucher/draft';
import { onQsmClientInput } from '../src/quotes/studio/client';
import { addUp, allDocuments } from '../src/quotes/studio/documents';
import { readStudio, studioDraft } from '../src/quotes/studio/draft';
import { resetQsmStudio } from '../src/quotes/studio/open';
import {
  loadSavedQuoteFromVault,
  promoteVaultQuoteToCalendar,
  saveQsmToQuoteVault,
} from '../src/quotes/vault/commands';
import { savedQuotes, vaultDataOf } from '../src/quotes/vault/saved-quote';
import { getSideOverview } from '../src/statements/model/parties';
import { openModals } from '../src/ui/modal/modal-stack';
import { computeStudioFigures } from '../src/widgets/figures';
import { aClient, anEvent, TODAY } from './fixtures';
import { aDocument, booksOf, PARTY } from './ledger';
import { openFirm } from './no-page';
import { randomOf } from './random';

let answer = '';
// Else all that is received comes in besides the deposits, and a changed quote renews its job.
vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async () => true,
  askWhichWay: async ({ choices }: { choices: readonly { value: string }[] }) =>
    [answer, 'update'].find((wanted) => choices.some(({ value }) => value === wanted)) ?? choices[0]!.value,
}));
bindEventAutomatics();

const WALKS = process.env['WALK'] ? [Number(process.env['WALK'])] : Array.from({ length: 12 }, (_, n) => n);
const STEPS = 50;
const WHOLE_LEDGER = { window: { startDate: '', endDate: '', monthOnly: '' } };
const DIRECTIONS = ['sales', 'purchase', 'collection', 'payment', 'prepaid_in', 'prepaid_out'] as const;

beforeEach(() => {
  openFirm(
    [
      aClient({ client_name: '하늘카페', biz_number: '111-11-11111' }),
      aClient({ client_name: '금강건설', memo: '[세금: vat_exclusive] 월말 결제' }),
      aClient({ client_name: '대성', grade: 'partner', memo: '[매입거래처]' }),
      aClient({ client_name: '새봄상사' }),
    ],
    `${TODAY}T09:00:00+09:00`,
  );
  return () => void vi.useRealTimers();
});

interface Fact {
  party: string;
  isSales: boolean;
  date: string;
  billed: number;
  /** Without what vouchers have paid. */
  received: number;
}
type Facts = Record<string, Fact>;
/** By the ids of events. */
type Changes = Record<string, Partial<Fact> | undefined>;

const factsNow = (): Facts =>
  Object.fromEntries(
    [true, false].flatMap((isSales) =>
      buildAllEnrichedPsmStatements(isSales).map((row) => {
        const { id, vendorName: party, date, totalAmount } = row;
        const [billed, received] = isVoucherRow(row) ? [0, row.paidAmount] : [totalAmount, paidByHand(row)];
        return [id, { party, isSales, date, billed, received }];
      }),
    ),
  );

function owedBy(facts: Facts, isSales: boolean): Map<string, number> {
  const balances = new Map<string, number>();
  for (const { party, billed, received, date, ...fact } of Object.values(facts)) {
    if (fact.isSales !== isSales) continue;
    // What came in for planned work stays with it, and only what is above its price pays others.
    const owed = date <= today() ? billed - received : billed && Math.min(0, billed - received);
    balances.set(party, (balances.get(party) ?? 0) + owed);
  }
  return new Map([...balances].filter(([, balance]) => balance > 0));
}

/** What all clients owe together, as each place tells it. */
function toldReceivables(names: readonly string[]) {
  settlementFilters.set({ ...INITIAL_FILTERS, period: 'all' });
  return {
    settlement: periodTally().remaining.sum,
    clients: sumOf(names, (name) => getClientDirectoryMap().get(name)?.totalUnpaid ?? 0),
    quotes: addUp(allDocuments()).unpaid,
    start: computeStudioFigures().receivables.sum,
    manager: getSideOverview(true, WHOLE_LEDGER).totalUnpaid,
    briefing: briefingFigures(today()).unpaidTotal,
    assistant: sumOf(getTopUnpaidVendors(99), ({ unpaid }) => unpaid),
  };
}

test.each(WALKS)('walk %i changes only what each step says, and all places agree', async (seed) => {
  state.workspaceId = `books walk ${seed}`;
  const random = randomOf(seed * 7919 + 1);
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
  const amount = () => 1000 * (1 + random(500));
  const day = () => addDays(today(), pick([0, 0, -1, -20, -40, 3, 15]));
  const names = ['하늘카페', '금강건설', '대성', '새봄상사'];
  const log: string[] = [];
  let count = 0;
  // Rows of one moment stand in the order of their ids.
  const randomOfIds = randomOf(seed * 7919 + 1);
  vi.spyOn(crypto, 'getRandomValues').mockImplementation((bytes) => {
    (bytes as Uint8Array).forEach((_, at, all: Uint8Array) => {
      all[at] = randomOfIds(256);
    });
    return bytes;
  });

  const rows = () => [true, false].flatMap((isSales) => buildAllEnrichedPsmStatements(isSales));
  const statements = () => rows().filter(isPayable);
  const showSide = (isSales: boolean) =>
    ledgerView.patch({ psmActiveLedgerMode: isSales ? 'sales' : 'purchase' });

  /** Runs a step that makes one document, and says what that is to be. */
  async function making(act: () => Promise<unknown>, fact: () => Fact): Promise<Changes> {
    const before = new Set(state.events.map(({ id }) => id));
    const expected = fact();
    await act();
    const [made, ...others] = state.events.filter(({ id }) => !before.has(id));
    expect(others, log.join('\n')).toEqual([]);
    return { [made!.id]: expected };
  }

  const STEPS_OF: Record<string, () => Promise<Changes | undefined>> = {
    async job() {
      openEventModal('', day());
      openModals.set(['event-modal']);
      const party = pick(names);
      eventDraft.set({ title: `간판 시공 ${++count}`, client: party });
      applyClientAutoFill(party);
      const billed = amount();
      const received = pick([0, 0, billed, 1000, billed + 50_000]);
      eventDraft.set({ amount: billed, paidAmount: received });
      const { startDate: date } = eventDraft.get();
      return making(saveEventFromModal, () => ({ party, isSales: true, date, billed, received }));
    },
    async 'changed job'() {
      const row = pick(statements().filter(({ voucherType }) => voucherType === 'sales'));
      if (!row) return {};
      openEventModal(row.id);
      openModals.set(['event-modal']);
      const change = pick(['price', 'vat', 'received', 'client', 'title', 'nothing']);
      const [party, sum] = [pick(names), amount()];
      if (change === 'price') eventDraft.set({ amount: sum });
      if (change === 'vat') onQuoteVatModeChange(pick(['inclusive', 'exclusive', 'none']));
      if (change === 'received') eventDraft.set({ paidAmount: sum });
      if (change === 'title') eventDraft.set({ title: `${eventDraft.get().title} 추가` });
      if (change === 'client') {
        eventDraft.set({ client: party });
        applyClientAutoFill(party);
      }
      const { amount: billed, paidAmount } = eventDraft.get();
      await saveEventFromModal();
      // Vouchers say what they have paid, and nobody else.
      const received = paidAmount - row._allocatedByVoucher;
      if (received < 0) return {};
      return { [row.id]: change === 'client' ? { party } : { billed, received } };
    },
    async document() {
      const direction: VoucherDirection = pick(DIRECTIONS);
      const [party, date, sum] = [pick(names), day(), amount()];
      openErpVoucherModal('', { direction, party });
      openModals.set(['erp-voucher-modal']);
      voucherDraft.set({ date });
      const isMoney = isSettlement(direction);
      if (isMoney) onErpVoucherPaidAmountInput(sum);
      else onErpVoucherManualTotalInput('total', sum);
      const [billed, received] = isMoney ? [0, sum] : [sum, 0];
      const isSales = isSalesDirection(direction);
      return making(saveErpVoucher, () => ({ party, isSales, date, billed, received }));
    },
    async 'wages, or money given back'() {
      const party = pick(names);
      // What is owed to the party is paid first, and nothing asked.
      if (claimOn(party, false).total) return {};
      const paidAhead = claimOn(party).credits.at(-1);
      const sum = paidAhead?.amount ?? amount();
      answer = paidAhead ? 'refund' : 'cost';
      openErpVoucherModal('', { direction: 'payment', party });
      openModals.set(['erp-voucher-modal']);
      onErpVoucherPaidAmountInput(sum);
      if (!paidAhead)
        return making(saveErpVoucher, () => ({
          ...{ party, isSales: false, date: today() },
          ...{ billed: sum, received: sum },
        }));
      const { received } = factsNow()[paidAhead.row.rawEvent.id]!;
      await saveErpVoucher();
      return { [paidAhead.row.rawEvent.id]: { received: received - sum } };
    },
    async 'changed document'() {
      const row = pick(rows());
      // Nothing is left of money that was given back, and the form asks for a sum.
      if (!row?.totalAmount && !row?.funds) return {};
      openErpVoucherModal(row.id);
      openModals.set(['erp-voucher-modal']);
      const party = pick([row.vendorName, pick(names)]);
      voucherDraft.set({ party });
      onErpVoucherPartyChanged(party);
      const { paid: received } = voucherDraft.get();
      await saveErpVoucher();
      // Paid in full, it is paid by the other party too.
      return { [row.id]: { party, received } };
    },
    async 'badge, twice'() {
      const all = statements();
      const overpaid = all.filter(({ funds }) => funds > 0);
      const row = pick(overpaid.length ? overpaid : all);
      for (const click of row ? [toggleEventPaymentPaid, togglePurchaseStatementPayStatus] : [])
        await click(row!.id);
      return {};
    },
    async 'all paid'() {
      const [party, isSales] = [pick(names), random(2) === 0];
      showSide(isSales);
      await settleAllUnpaidForVendor(party);
      const isOpen = (row: { date: string; unpaidAmount: number }) =>
        row.date <= today() && row.unpaidAmount > 0;
      expect(getPartyLedger(party, isSales).filter(isOpen), log.join('\n')).toEqual([]);
      return undefined;
    },
    async "a party's documents deleted and restored"() {
      const isSales = random(2) === 0;
      const ids = new Set(getPartyLedger(pick(names), isSales).map(({ id }) => id));
      if (random(2)) for (const id of [...ids].reverse()) if (ids.delete(id)) ids.add(id);
      if (!ids.size) return {};
      showSide(isSales);
      ledgerView.patch({ psmSelectedStatementIds: ids });
      await batchDeleteSelectedPurchaseStatements();
      for (const id of ids) expect(findLedgerRow(id)).toBeUndefined();
      for (const id of ids) await restoreTrashItem('event', id);
      return {};
    },
    async 'a document deleted'() {
      const row = pick(rows());
      if (!row) return {};
      showSide(row.vendorName !== '' && getPartyLedger(row.vendorName, true).includes(row));
      ledgerView.patch({ psmSelectedStatementIds: new Set([row.id]) });
      await batchDeleteSelectedPurchaseStatements();
      return { [row.id]: undefined };
    },
    async copy() {
      const row = pick(statements());
      if (!row) return {};
      duplicateEvent(row.id);
      openModals.set(['event-modal']);
      const { vendorName: party, totalAmount: billed } = row;
      const isSales = row.voucherType === 'sales';
      const { startDate: date } = eventDraft.get();
      return making(saveEventFromModal, () => ({ party, isSales, date, billed, received: 0 }));
    },
    async 'moved to another day'() {
      const [row, date] = [pick(rows()), day()];
      if (!row) return {};
      await moveEventToDate(row.id, date);
      return { [row.id]: { date } };
    },
    async quote() {
      resetQsmStudio();
      const party = pick(names);
      studioDraft.set({ client: party });
      onQsmClientInput(party);
      studioDraft.set({
        title: `간판 ${++count}`,
        items: [{ name: '간판', qty: 2, unitPrice: amount() }],
      });
      await saveQsmToQuoteVault();
      return {};
    },
    async 'quote becomes a job, or renews it'() {
      const quote = pick(savedQuotes());
      if (!quote) return {};
      await loadSavedQuoteFromVault(quote.id);
      studioDraft.set({ items: [{ name: '간판', qty: 1, unitPrice: amount() }] });
      const { grandTotal: billed } = readStudio().priced;
      await saveQsmToQuoteVault();
      const job = findLedgerRow(vaultDataOf(quote).linkedEventId);
      const party = resolveParty(quote.client_name!).name;
      const promote = async () => promoteVaultQuoteToCalendar(quote.id);
      if (!job) return making(promote, () => ({ party, isSales: true, date: today(), billed, received: 0 }));
      // Who pays for it may have been changed since it was offered.
      await promote();
      return { [job.id]: { billed } };
    },
    async 'party renamed, or merged with another'() {
      const former = pick(names);
      const name = pick([`${former}${++count}`, `${former}${count}`, pick(names)]);
      if (name === former) return {};
      const moved = rows().filter(({ vendorName }) => vendorName === former);
      openErpPartyModal(former);
      openModals.set(['erp-party-modal']);
      partyDraft.set({ name });
      await saveErpPartyModal();
      // What one of the two has paid too much pays what the other left open.
      const ledger = getPartyLedger(name, true);
      const isLeftOver = ledger.some(
        (row) => isVoucherRow(row) && !row.isPrepaid && row.unallocatedCredit > 0,
      );
      if (moved.length && isLeftOver)
        expect(ledger.filter(({ unpaidAmount }) => unpaidAmount > 0)).toEqual([]);
      names.splice(names.indexOf(former), 1, ...(names.includes(name) ? [] : [name]));
      return Object.fromEntries(moved.map(({ id }) => [id, { party: name }]));
    },
    async 'last change undone and redone'() {
      for (let turn = 0; turn < 2; turn++) {
        const entry = state.auditLogs.find((each) => each.target_type === 'event' && each.before_data);
        if (entry) await revertAuditChange(entry.id);
      }
      return {};
    },
    async 'another day'() {
      vi.setSystemTime(new Date(`${addDays(today(), 1 + random(5))}T09:00:00+09:00`));
      return {};
    },
  };

  for (let step = 0; step < STEPS; step++) {
    const [name, take] = pick(Object.entries(STEPS_OF));
    log.push(`${step} ${name}`);
    const before = factsNow();
    const changes = await take();
    answer = '';
    openModals.set([]);
    const facts = factsNow();
    const where = `walk ${seed}\n${log.join('\n')}`;
    if (changes) {
      const expected = { ...before };
      for (const [id, fields] of Object.entries(changes))
        if (fields) expected[id] = { ...before[id]!, ...fields };
        else delete expected[id];
      expect(facts, where).toEqual(expected);
    }
    for (const isSales of [true, false]) {
      const owed = owedBy(facts, isSales);
      const told = new Map(names.map((party) => [party, claimOn(party, isSales).total]));
      expect(new Map([...told].filter(([, sum]) => sum)), where).toEqual(owed);
    }
    const sum = sumOf([...owedBy(facts, true).values()], Number);
    const receivables = toldReceivables(names);
    expect(receivables, where).toEqual(
      Object.fromEntries(Object.keys(receivables).map((place) => [place, sum])),
    );
  }
});

test('what a voucher has paid of a job is received once, whatever its price or paid amount is changed to', async () => {
  const vatOnTop = { items: [], files: [], memo: '', vatMode: 'exclusive' as const };
  const job = anEvent({ id: 'job', client_name: PARTY, amount: 110_000, quote_data: vatOnTop });
  booksOf(job, aDocument('collection', 110_000));
  for (const change of [() => onQuoteVatModeChange('none'), () => eventDraft.set({ paidAmount: 50_000 })]) {
    openEventModal('job');
    openModals.set(['event-modal']);
    change();
    await saveEventFromModal();
    expect([findLedgerRow('job')!.totalAmount, claimOn(PARTY).balance]).toEqual([100_000, -10_000]);
  }
});

test('a number and an address that were removed from the card are on no paper any more', async () => {
  const [wrong, site] = ['010-1234-5678', '010-9999-0000'];
  openFirm([aClient({ client_name: '하늘카페', contact_phone: wrong, email: 'wrong@shop.kr' })]);
  const job = (id: string, contact_phone: string) =>
    withLedgerData(anEvent({ id, client_name: '하늘카페', contact_phone }), { clientEmail: 'wrong@shop.kr' });
  booksOf(job('copy', wrong), job('site', site));
  openErpPartyModal('하늘카페');
  openModals.set(['erp-party-modal']);
  partyDraft.set({ phone: '', email: '' });
  await saveErpPartyModal();
  expect(getPartyMasterConfig('하늘카페')).toMatchObject({ phone: '', email: '' });
  expect(state.events.map(({ contact_phone }) => contact_phone)).toEqual(['', site]);
  expect(getClientDirectoryMap().get('하늘카페')).toMatchObject({ email: '' });
});

test('what one client has paid too much pays the job of another one that turns out to be the same', async () => {
  const job = anEvent({ id: 'job', client_name: '하늘카페', amount: 110_000 });
  booksOf(job, aDocument('collection', 150_000, { party: '금강건설' }));
  openErpPartyModal('금강건설');
  openModals.set(['erp-party-modal']);
  partyDraft.set({ name: '하늘카페' });
  await saveErpPartyModal();
  expect([findLedgerRow('job')!.isPaid, claimOn('하늘카페').balance]).toEqual([true, -40_000]);
});
