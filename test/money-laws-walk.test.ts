/**
 * Two laws over two months, in which the owner and an employee work on the same jobs. Only an action about money changes
 * money: whatever is done with the work, no balance and no month's figure changes. And what clients are asked for adds up:
 * by every card, message and paper, now and later, to what the ledger has open. `LAWS_SEED=7` repeats one walk.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { changeAll } from '../src/ai-secretary/actions/events/many-events';
import type { Message } from '../src/ai-secretary/types';
import { sumOf } from '../src/books/rules/amounts';
import {
  getLedgerData,
  isOffer,
  isPurchaseStatementEvent,
  isSettlementVoucher,
} from '../src/books/rules/classify';
import { balanceChange } from '../src/books/rules/ledger/chronology';
import { receivedIn, turnoverOf } from '../src/books/rules/ledger/details';
import { collectionOf } from '../src/books/rules/ledger/event-figures';
import { claimOn, getDatedRows, getPartyLedger, unspentCredit } from '../src/books/rules/ledger/ledgers';
import { bookDocument } from '../src/books/rules/settlement/booking';
import { moveEventToDate } from '../src/calendar/actions/move-event';
import {
  toggleEventDone,
  toggleEventPaymentPaid,
  toggleEventStar,
} from '../src/calendar/actions/quick-actions';
import { saidOption } from '../src/calendar/automatics/money-choice';
import {
  carryOverAllOverdueToToday,
  carryOverEventToToday,
  finishSettledEvents,
  getOverdueIncompleteEvents,
  undoCarryOver,
} from '../src/calendar/day-panel/overdue';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { openMoneyIn, saveMobileQuickEvent } from '../src/calendar/phone/quick-add';
import { INITIAL_FILTERS, periodTally, settlementFilters } from '../src/clients/settlement/query';
import { commitRows, findRow } from '../src/core/data/rows';
import { state } from '../src/core/state';
import type { CalendarEvent } from '../src/core/types';
import { addDays, monthOf, today } from '../src/core/values/dates';
import { openErpVoucherModal, saveErpVoucher } from '../src/ledger/voucher/commands';
import { studioDraft } from '../src/quotes/studio/draft';
import { resetQsmStudio } from '../src/quotes/studio/open';
import { saveQsmStudioToCalendar } from '../src/quotes/studio/save';
import { openModals } from '../src/ui/modal/modal-stack';
import { aClient, USERS } from './fixtures';
import { openJob } from './job-form';
import { aDocument } from './ledger';
import { openFirm } from './no-page';
import { toldOf } from './payment-places';
import { randomOf, walksOf } from './random';

/** Whoever is asked about money while working with a job leaves it where it is. */
const LEAVES_MONEY = ['extend', 'keep', 'stay'];
const user = vi.hoisted(() => ({ asked: [] as string[], choose: (values: string[]) => values[0] }));
vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async ({ title = '', text }: { title?: string; text: string }) => {
    user.asked.push(`${title} ${text}`);
    return !title.includes('장부') && !title.includes('금액');
  },
  askWhichWay: async ({ title, choices }: { title: string; choices: readonly { value: string }[] }) => {
    user.asked.push(title);
    return user.choose(choices.map(({ value }) => value));
  },
}));
vi.mock('../src/core/store', async (original) => ({
  ...(await original<typeof import('../src/core/store')>()),
  saveChangesNow: async () => undefined,
}));

const WALKS = walksOf('LAWS', 15);
const STEPS = 60;
const CLIENTS = ['누리한의원', '다래빌라', '킹콩부대찌개', '해피독'];
const MONTHS = ['2026-11', '2026-12', '2027-01', '2027-02'];

beforeEach(() =>
  openFirm(
    CLIENTS.map((client_name) => aClient({ client_name })),
    '2026-12-10T09:00:00+09:00',
  ),
);
afterEach(() => void vi.useRealTimers());

/** Each client's balance, and each month's sales, costs and receipts. */
function books() {
  settlementFilters.set(INITIAL_FILTERS);
  const rows = getDatedRows(true);
  return {
    balances: CLIENTS.map((client) => sumOf(getPartyLedger(client, true), balanceChange)),
    months: MONTHS.map((month) => {
      [state.currentYear, state.currentMonth] = [Number(month.slice(0, 4)), Number(month.slice(5)) - 1];
      const ofMonth = rows.filter(({ date }) => monthOf(date) === month);
      const { revenue, expense, collected } = periodTally();
      expect([revenue.sum, collected.sum]).toEqual([sumOf(ofMonth, turnoverOf), receivedIn(ofMonth)]);
      return [revenue.sum, expense.sum, collected.sum];
    }),
  };
}

/** What has come in for a job that has no price yet, unless its user has found it to be for another one. */
const depositOf = (event: CalendarEvent) =>
  event.is_deleted ||
  event.amount ||
  isSettlementVoucher(event) ||
  isPurchaseStatementEvent(event) ||
  getLedgerData(event).paysOthers
    ? 0
    : Number(event.paid_amount) || 0;

/** What the client has to pay in all, as each place tells it. */
function askedOf(client: string) {
  const { planned, total } = claimOn(client);
  const jobs = state.events.filter((event) => event.client_name === client && !isOffer(event));
  const { owed } = toldOf(client);
  return {
    claim: total + planned,
    cards: sumOf(jobs, (event) => collectionOf(event).rest),
    ...Object.fromEntries(Object.entries(owed).map(([place, sum]) => [place, sum + planned])),
  };
}

test.each(WALKS)('walk %i: work moves no money, and what is asked adds up', async (seed) => {
  state.workspaceId = `laws walk ${seed}`;
  const random = randomOf(seed * 7919 + 5);
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
  const amount = () => 10_000 * (1 + random(300));
  const log: string[] = [];
  const where = () => `walk ${seed}\n${log.join('\n')}`;
  let count = 0;

  const pickJob = (isWanted: (id: string) => boolean = () => true) => {
    const jobs = state.events.filter(({ id, is_deleted }) => !is_deleted && isWanted(id));
    const event = pick(jobs);
    if (event) {
      const { title, client_name, start_date, end_date, is_done, amount: price, paid_amount: paid } = event;
      log.push(`  ${client_name} ${title} ${start_date}~${end_date} ${is_done} ${price} − ${paid}`);
    }
    return event?.id;
  };
  const inForm = async (id: string, change: () => void) => {
    openJob(id);
    change();
    await saveEventFromModal();
  };
  const book = (direction: 'prepaid_in' | 'collection', party: string, sum: number) =>
    commitRows({ cal_events: bookDocument(aDocument(direction, sum, { party, date: today() })).rows });

  const MONEY: Record<string, () => Promise<unknown>> = {
    async job() {
      const [party, day] = [pick(CLIENTS), addDays(today(), pick([-20, -2, 0, 0, 9, 30]))];
      openJob('', day);
      eventDraft.set({ title: `간판 ${++count}`, client: party });
      const billed = amount();
      const received = pick([0, 0, 10_000, Math.floor(billed / 2), billed, billed + 20_000]);
      const expenseAmount = pick([0, 0, 7000]);
      eventDraft.set({ amount: billed, paidAmount: received, expenseAmount });
      log.push(`  ${party} ${day} ${billed} − ${received}`);
      await saveEventFromModal();
    },
    async 'deposit before there is a price'() {
      const [party, day, paidAmount] = [pick(CLIENTS), addDays(today(), pick([-2, 0, 9, 30])), amount()];
      openJob('', day);
      eventDraft.set({ title: `간판 ${++count}`, client: party });
      eventDraft.set({ paidAmount });
      log.push(`  ${party} ${day} − ${paidAmount}`);
      await saveEventFromModal();
    },
    async priced() {
      const id = pickJob((each) => depositOf(findRow('cal_events', each)!) > 0);
      const billed = amount();
      log.push(`  at ${billed}`);
      if (id) await inForm(id, () => eventDraft.set({ amount: billed }));
    },
    async quote() {
      const [client, date, unitPrice] = [pick(CLIENTS), addDays(today(), pick([-3, 0, 9])), amount()];
      resetQsmStudio();
      studioDraft.set({
        title: `현수막 ${++count}`,
        client,
        date,
        items: [{ name: '현수막', qty: 1, unitPrice }],
      });
      studioDraft.set({ vatMode: 'inclusive', paymentStatus: 'none' });
      log.push(`  ${client} ${date} ${unitPrice}`);
      await saveQsmStudioToCalendar();
    },
    async 'money received'() {
      const [client, sum, direction] = [pick(CLIENTS), amount(), pick(['prepaid_in', 'collection'] as const)];
      log.push(`  ${direction} ${client} ${sum}`);
      await book(direction, client, sum);
    },
    async 'deposit told in a line'() {
      const line = `${pick(CLIENTS)} ${pick(['계약금', '선금', '간판 착수금'])} ${1 + random(300)}만원 받음`;
      const options = openMoneyIn(line);
      const certain = saidOption(line, options);
      const mayBe = options.filter(
        ({ isAhead, kind }) => isAhead && kind !== 'repaid' && kind !== 'prepaid_out',
      );
      const choice = certain ?? pick(mayBe);
      log.push(`  ${line} → ${choice?.kind} ${choice?.bill?.name ?? ''}`);
      await saveMobileQuickEvent(line, undefined, choice);
    },
    async 'goods came back'() {
      const [party, sum] = [pick(CLIENTS), amount()];
      log.push(`  ${party} ${sum}`);
      await commitRows({ cal_events: bookDocument(aDocument('sales', -sum, { party, date: today() })).rows });
    },
    async 'money given back'() {
      const party = pick(CLIENTS);
      const sum = unspentCredit(party);
      log.push(`  ${party} ${sum}`);
      if (!sum) return;
      openErpVoucherModal('', { direction: 'payment', party, sum, isRefund: true });
      openModals.set(['erp-voucher-modal']);
      await saveErpVoucher();
    },
    async 'paid tick'() {
      const id = pickJob((each) => Boolean(findRow('cal_events', each)!.amount));
      if (id) await toggleEventPaymentPaid(id);
    },
    async 'another day'() {
      vi.setSystemTime(new Date(`${addDays(today(), 1 + random(6))}T09:00:00+09:00`));
    },
  };

  const WORK: Record<string, () => Promise<unknown>> = {
    async 'done tick'() {
      const id = pickJob();
      if (id) await toggleEventDone(id);
    },
    async 'done tick, and back'() {
      const id = pickJob();
      for (let turn = 0; id && turn < 2; turn++) await toggleEventDone(id);
    },
    async 'done in the form'() {
      const id = pickJob();
      if (id) await inForm(id, () => eventDraft.set({ isDone: !eventDraft.get().isDone }));
    },
    async 'done by the assistant'() {
      const id = pickJob();
      if (id) await changeAll({ ids: [id], order: { mode: 'complete' } }, { id: '' } as Message);
    },
    async renamed() {
      const id = pickJob();
      const title = pick(['간판 실측', '간판 시공', '시트 교체', '현장 방문']);
      log.push(`  to ${title}`);
      if (id) await inForm(id, () => eventDraft.set({ title }));
    },
    async 'noted, coloured and photographed'() {
      const id = pickJob();
      if (id)
        await inForm(id, () =>
          eventDraft.set({
            description: '사다리차 필요',
            color: '#f59e0b',
            images: ['data:image/png;base64,AA=='],
          }),
        );
    },
    async star() {
      const id = pickJob();
      if (id) await toggleEventStar(id);
    },
    async moved() {
      // The day of a payment is money.
      const id = pickJob((each) => !isSettlementVoucher(findRow('cal_events', each)));
      if (!id) return;
      const { start_date } = findRow('cal_events', id)!;
      const day = addDays(start_date, pick([-2, 1, 3, 20]));
      // What nobody has done or paid yet takes place, and is owed, in another month then.
      const isPlanned = start_date >= today() && monthOf(day) !== monthOf(start_date);
      log.push(`  to ${day}`);
      if (!isPlanned) await moveEventToDate(id, day);
    },
    'all carried over': () => carryOverAllOverdueToToday(),
    async 'one carried over'() {
      const id = pick(getOverdueIncompleteEvents())?.id;
      if (id) await carryOverEventToToday(id);
    },
    'what is settled ticked': () => finishSettledEvents(),
    'last step taken back': () => undoCarryOver(),
  };

  for (let step = 0; step < STEPS; step++) {
    const isMoney = step < 6 || random(3) === 0;
    const [name, take] = pick(Object.entries(isMoney ? MONEY : WORK).slice(0, step < 6 ? 3 : undefined));
    user.asked = [];
    user.choose = (values) =>
      isMoney ? pick(values) : (values.find((value) => LEAVES_MONEY.includes(value)) ?? values[0]);
    const before = books();
    state.currentUser = isMoney || random(2) ? USERS.admin : USERS.staff;
    log.push(`${step} ${today()} ${name} by ${state.currentUser.name}`);
    await take();
    openModals.set([]);
    state.currentUser = USERS.admin;
    for (const text of user.asked) log.push(`    ${text.replaceAll('\n', ' ')}`);
    if (!isMoney) expect(books(), where()).toEqual(before);
    for (const [at, client] of CLIENTS.entries()) {
      if (!getPartyLedger(client, true).length) continue;
      const asked = askedOf(client);
      // Of work without a price nothing can be owed yet, and its deposit pays for no other.
      const ofClient = state.events.filter(({ client_name }) => client_name === client);
      const open = Math.max(0, books().balances[at]! + sumOf(ofClient, depositOf));
      expect(asked, `${client}\n${where()}`).toEqual(
        Object.fromEntries(Object.keys(asked).map((place) => [place, open])),
      );
    }
  }
});
