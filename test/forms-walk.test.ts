/**
 * A random walk through the forms, as a hurried user takes it: names half typed, parties changed and chosen again,
 * details typed in between. Whatever they did, every balance is what the forms showed as billed less what they showed as
 * received, and only the party that was saved has got new details, which its card lacked. `FORMS_SEED=7` repeats one walk.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { type PartyDetails, readClient } from '../src/books/party/client-record';
import { getPartyMasterConfig } from '../src/books/party/master';
import { resolveParty } from '../src/books/party/vendors';
import { applyVatMode } from '../src/books/rules/amounts';
import { isPayable } from '../src/books/rules/ledger/details';
import { computePartySignedBalance, findLedgerRow } from '../src/books/rules/ledger/ledgers';
import { togglePayment } from '../src/books/rules/settlement/payment-badge';
import { eventDraft, onEventPaymentStatusChange } from '../src/calendar/event-modal/draft';
import { applyClientAutoFill, openEventModal } from '../src/calendar/event-modal/open';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { addQuickLedgerEntry, entryDraft, followUsualVat } from '../src/clients/settlement/quick-entry';
import { announceRows } from '../src/core/data/derived';
import { state } from '../src/core/state';
import { openErpPartyModal, partyDraft, saveErpPartyModal } from '../src/ledger/party/editor-commands';
import { openErpVoucherModal, saveErpVoucher } from '../src/ledger/voucher/commands';
import {
  fillErpVoucherFullUnpaid,
  onErpVoucherDirectionChange,
  onErpVoucherManualTotalInput,
  onErpVoucherPaidAmountInput,
  onErpVoucherPartyChanged,
  onErpVoucherPayMethodChange,
  onErpVoucherPayStatusChange,
  recalcAllErpVoucherRows,
  voucherDraft,
} from '../src/ledger/voucher/draft';
import { onQsmClientInput } from '../src/quotes/studio/client';
import { studioDraft } from '../src/quotes/studio/draft';
import { resetQsmStudio } from '../src/quotes/studio/open';
import { saveQsmStudioToCalendar } from '../src/quotes/studio/save';
import { openModals } from '../src/ui/modal/modal-stack';
import { aClient, TODAY } from './fixtures';
import { applyRows } from './ledger';
import { openFirm } from './no-page';
import { randomOf, walksOf } from './random';

vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async () => true,
  // Another client pays for the work at the same place.
  askWhichWay: async ({ choices }: { choices: readonly { value: string }[] }) => choices.at(-1)!.value,
}));
// Whoever is typed here is meant, also when a longer name begins like it.
vi.mock('../src/calendar/actions/party-question', () => ({
  partyQuestion: () => undefined,
  partyMeant: (party: string) => party,
  payerOf: async (party: string) => party,
}));
// All that is received here comes in besides the deposits.
vi.mock('../src/calendar/actions/deposit-question', async (original) => ({
  ...(await original<typeof import('../src/calendar/actions/deposit-question')>()),
  askAboutDeposit: async ({ typed }: { typed: number }) => ({ received: typed, usesCredit: false }),
}));

const WALKS = walksOf('FORMS', 25);
const STEPS = 30;
const SUPPLIER = '대성';
const CUSTOMERS = ['하늘카페', '하늘', '금강건설', '대성건설', '새봄', '새봄상사'];

beforeEach(() => {
  openFirm([
    aClient({
      client_name: '하늘카페',
      biz_number: '111-11-11111',
      contact_phone: '02-1',
      location: '마포구',
      memo: '단골',
    }),
    aClient({ client_name: '금강건설', biz_number: '222-22-22222', memo: '[세금: vat_exclusive] 월말 결제' }),
    aClient({ client_name: SUPPLIER, biz_number: '333-33-33333', grade: 'partner', memo: '[매입거래처]' }),
  ]);
});

const cards = () => new Map(state.clients.map((client) => [client.client_name!, readClient(client)]));
const balancesOf = (names: readonly string[]) =>
  Object.fromEntries(
    names.map((name) => [
      name,
      computePartySignedBalance(name, true) - computePartySignedBalance(name, false),
    ]),
  );

type Detail = Exclude<keyof PartyDetails, 'location'>;
const DETAILS: readonly Detail[] = ['manager', 'bizNumber', 'email', 'phone'];

test.each(WALKS)('walk %i through the forms leaves right balances and cards', async (seed) => {
  // This device keeps the parties' settings by workspace.
  state.workspaceId = `walk ${seed}`;
  const random = randomOf(seed * 7919 + 1);
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
  const chance = () => random(2) === 0;
  const amount = () => 1000 * (1 + random(500));
  const names = [...CUSTOMERS, SUPPLIER];
  const owed = balancesOf(names);
  const log: string[] = [];
  let count = 0;

  /** Types and chooses parties until it is content, and details in between. Returns what was typed for the last one. */
  function wander(
    type: (name: string) => void,
    settle: (name: string) => void,
    edit?: (detail: Detail, text: string) => void,
  ) {
    let party = '';
    const typed = new Map<Detail, string>();
    for (let turn = 1 + random(3); turn > 0; turn--) {
      const former = party;
      party = pick(CUSTOMERS);
      if (party !== former) typed.clear();
      type(party.slice(0, 1 + random(party.length)));
      type(party);
      settle(party);
      if (edit && chance()) {
        const detail = pick(DETAILS);
        typed.set(detail, `${detail} ${++count}`);
        edit(detail, typed.get(detail)!);
      }
      log.push(`  ${party} ${JSON.stringify([...typed])}`);
    }
    return { party, typed };
  }

  function pickStatement() {
    const rows = state.events.flatMap(({ id }) => findLedgerRow(id) ?? []).filter(isPayable);
    return rows.length ? pick(rows) : undefined;
  }

  const STEPS_OF: Record<string, () => Promise<void>> = {
    async 'event form'() {
      openEventModal('', TODAY);
      openModals.set(['event-modal']);
      eventDraft.set({ title: `작업 ${++count}` });
      const before = cards();
      const { party, typed } = wander(
        (client) => eventDraft.set({ client }),
        applyClientAutoFill,
        (detail, text) => eventDraft.set({ [detail]: text }),
      );
      const billed = chance() ? amount() : 0;
      const received = billed && chance() ? pick([billed, 1000]) : 0;
      eventDraft.set({ amount: billed, paidAmount: received, ...(!billed && { expenseAmount: amount() }) });
      await saveEventFromModal();
      owed[party]! += billed - received;
      expectCards(before, party, lackedBy(before, party, typed));
    },
    async 'voucher form'() {
      const direction = pick(['sales', 'collection', 'prepaid_in'] as const);
      openErpVoucherModal('', { direction, party: chance() ? pick(CUSTOMERS) : '' });
      openModals.set(['erp-voucher-modal']);
      const sum = amount();
      const isSale = direction === 'sales';
      if (isSale) onErpVoucherManualTotalInput('total', sum);
      const { party } = wander((name) => voucherDraft.set({ party: name }), onErpVoucherPartyChanged);
      if (isSale) expect(voucherDraft.get()).toMatchObject({ direction, total: sum });
      if (isSale && chance()) recalcAllErpVoucherRows(pick(['inclusive', 'exclusive', 'none']));
      const payInFull = pick([
        () => onErpVoucherPayStatusChange('paid'),
        fillErpVoucherFullUnpaid,
        undefined,
      ]);
      if (isSale) payInFull?.();
      if (chance()) onErpVoucherPayMethodChange(pick(['현금', '카드', '은행']));
      if (!isSale && (chance() || !voucherDraft.get().paid)) onErpVoucherPaidAmountInput(sum);
      const { total, paid } = voucherDraft.get();
      log.push(`  ${direction} ${total} − ${paid}`);
      await saveErpVoucher();
      owed[party]! += (isSale ? total : 0) - paid;
    },
    async 'payment that was a delivery'() {
      openErpVoucherModal('', { direction: 'collection', party: pick(CUSTOMERS) });
      openModals.set(['erp-voucher-modal']);
      onErpVoucherDirectionChange('sales');
      onErpVoucherManualTotalInput('total', amount());
      const { party, total } = voucherDraft.get();
      await saveErpVoucher();
      owed[party]! += total;
    },
    async 'stored statement'() {
      const row = pickStatement();
      if (!row) return;
      openErpVoucherModal(row.id);
      openModals.set(['erp-voucher-modal']);
      const action = pick(['paid', 'filled', 'method', 'party']);
      log.push(`  ${action}: ${row.vendorName} ${row.totalAmount} − ${row.receivedAmount}`);
      if (action === 'paid') onErpVoucherPayStatusChange('paid');
      if (action === 'filled') fillErpVoucherFullUnpaid();
      if (action === 'method') onErpVoucherPayMethodChange('현금');
      if (action === 'paid' || action === 'filled') owed[row.vendorName]! -= row.unpaidAmount;
      if (action === 'party') {
        const { party } = wander((name) => voucherDraft.set({ party: name }), onErpVoucherPartyChanged);
        // What vouchers have paid stays the money of whom it came from.
        const moved = row.totalAmount - (row.receivedAmount - row._allocatedByVoucher);
        owed[row.vendorName]! -= moved;
        owed[party]! += moved;
      }
      await saveErpVoucher();
    },
    async 'stored job'() {
      const row = pickStatement();
      if (!row) return;
      const change = pick(['paid', 'title', 'client']);
      log.push(`  ${change}: ${row.vendorName} ${row.totalAmount} − ${row.receivedAmount}`);
      openEventModal(row.id);
      openModals.set(['event-modal']);
      if (change === 'paid') {
        onEventPaymentStatusChange('paid');
        owed[row.vendorName]! -= row.unpaidAmount;
      }
      if (change === 'title') eventDraft.set({ title: `${eventDraft.get().title} 추가` });
      if (change === 'client') {
        const { party } = wander((client) => eventDraft.set({ client }), applyClientAutoFill);
        const moved = row.totalAmount - (row.receivedAmount - row._allocatedByVoucher);
        owed[row.vendorName]! -= moved;
        owed[party]! += moved;
      }
      await saveEventFromModal();
    },
    async 'ledger line'() {
      entryDraft.set({
        title: `배너 ${++count}`,
        amount: amount(),
        received: 0,
        kind: pick(['unpaid', 'paid']),
      });
      const { party } = wander((client) => entryDraft.set({ client }), followUsualVat);
      if (chance()) entryDraft.set({ vatMode: pick(['inclusive', 'exclusive']) });
      const { amount: typed, vatMode, kind } = entryDraft.get();
      await addQuickLedgerEntry();
      if (kind === 'unpaid') owed[party]! += applyVatMode(typed, vatMode).total;
    },
    async 'quote studio'() {
      resetQsmStudio();
      const before = cards();
      const { party, typed } = wander(
        (client) => studioDraft.set({ client }),
        onQsmClientInput,
        (detail, text) => studioDraft.set({ [detail]: text }),
      );
      const unitPrice = amount();
      const paymentStatus = pick(['none', 'unpaid'] as const);
      studioDraft.set({
        title: `간판 ${++count}`,
        items: [{ name: '간판', qty: 1, unitPrice }],
        vatMode: 'inclusive',
        paymentStatus,
      });
      await saveQsmStudioToCalendar();
      // What is only offered is no debt.
      if (paymentStatus === 'unpaid') owed[party]! += unitPrice;
      expectCards(before, party, lackedBy(before, party, typed));
    },
    async 'new card'() {
      const before = cards();
      const party = pick(CUSTOMERS);
      openErpPartyModal();
      openModals.set(['erp-party-modal']);
      const manager = `담당 ${++count}`;
      partyDraft.set({ name: party, role: 'sales', manager });
      await saveErpPartyModal();
      expectCards(before, party, new Map([['manager', manager]]));
    },
    async 'the badge, twice'() {
      const row = pickStatement();
      if (!row) return;
      applyRows(togglePayment(row.id));
      expect(findLedgerRow(row.id)!.isPaid, log.join('\n')).toBe(!row.isPaid);
      applyRows(togglePayment(row.id));
    },
  };

  /** Of what was typed for a job, what its client's card gets. */
  function lackedBy(before: ReturnType<typeof cards>, party: string, typed: ReadonlyMap<Detail, string>) {
    const card = before.get(resolveParty(party).name);
    return new Map([...typed].filter(([detail]) => !card?.[detail]));
  }

  /** Only the saved party's card has changed, and of it only this, unless it is new. */
  function expectCards(before: ReturnType<typeof cards>, saved: string, news: ReadonlyMap<Detail, string>) {
    const { name } = resolveParty(saved);
    for (const [other, card] of before)
      if (other !== name) expect(cards().get(other), log.join('\n')).toEqual(card);
    const former = before.get(name);
    expect(cards().get(name), log.join('\n')).toMatchObject({
      ...(former && {
        bizNumber: former.bizNumber,
        phone: former.phone,
        location: former.location,
        memo: expect.stringContaining(former.memo.replace(/\[.*?\]\s*/g, '')),
      }),
      ...Object.fromEntries(news),
    });
    expect(getPartyMasterConfig(name).role, `${name}\n${log.join('\n')}`).toBe(
      name === SUPPLIER ? 'purchase' : 'sales',
    );
  }

  for (let step = 0; step < STEPS; step++) {
    const [name, take] = pick(Object.entries(STEPS_OF));
    log.push(name);
    await take();
    openModals.set([]);
    expect(balancesOf(names), `seed ${seed}\n${log.join('\n')}`).toEqual(owed);
  }
  expect(state.clients.map((client) => client.client_name)).not.toContain('미지정 매출처');
});

test('a job for another person of the same name leaves the card of the first one alone', async () => {
  state.clients = [aClient({ client_name: '김영수', contact_phone: '010-1111-1111', location: '마포구' })];
  announceRows('cal_clients', 'remote');
  const before = cards();
  openEventModal('', TODAY);
  openModals.set(['event-modal']);
  eventDraft.set({ title: '간판', client: '김영수', phone: '010-2222-2222', location: '강남구' });
  await saveEventFromModal();
  expect(state.events).toMatchObject([{ client_name: '김영수', contact_phone: '010-2222-2222' }]);
  expect(cards()).toEqual(before);
});
