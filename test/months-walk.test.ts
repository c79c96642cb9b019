/**
 * Random walks over a year's end. What was billed, spent and received stays in its month, whatever becomes of the work; and
 * where a button changes a month that is over, it has named the sums and asked. `MONTHS_SEED=7` repeats one walk.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { changeAll } from '../src/ai-secretary/actions/events/many-events';
import type { Message } from '../src/ai-secretary/types';
import { fallsOn, lastDayOfWork } from '../src/books/recurrence';
import { sumOf } from '../src/books/rules/amounts';
import { isPayable, moneyIn } from '../src/books/rules/ledger/details';
import { getDatedRows } from '../src/books/rules/ledger/ledgers';
import { moveEventToDate } from '../src/calendar/actions/move-event';
import {
  quickDeleteEventById,
  toggleEventDone,
  toggleEventPaymentPaid,
} from '../src/calendar/actions/quick-actions';
import {
  carryOverAllOverdueToToday,
  carryOverEventToToday,
  finishSettledEvents,
  getOverdueIncompleteEvents,
  undoCarryOver,
} from '../src/calendar/day-panel/overdue';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { monthStats } from '../src/calendar/toolbar/month-stats';
import { restoreTrashItem } from '../src/calendar/trash/trash';
import { toggleTaxInvoiceStatus } from '../src/clients/settlement/payments';
import { INITIAL_FILTERS, periodTally, settlementFilters } from '../src/clients/settlement/query';
import { findRow } from '../src/core/data/rows';
import { state } from '../src/core/state';
import { addDays, monthOf, today } from '../src/core/values/dates';
import { formatWon } from '../src/core/values/money';
import { studioDraft } from '../src/quotes/studio/draft';
import { resetQsmStudio } from '../src/quotes/studio/open';
import { saveQsmStudioToCalendar } from '../src/quotes/studio/save';
import { openModals } from '../src/ui/modal/modal-stack';
import { openJob } from './job-form';
import { openFirm } from './no-page';
import { randomOf, walksOf } from './random';

const user = vi.hoisted(() => ({ asked: [] as string[], isWilling: true, way: '' }));
vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async ({ text }: { text: string }) => {
    user.asked.push(text);
    return user.isWilling;
  },
  askWhichWay: async ({ text }: { text: string }) => {
    user.asked.push(text);
    return user.isWilling ? user.way : undefined;
  },
}));
vi.mock('../src/core/store', async (original) => ({
  ...(await original<typeof import('../src/core/store')>()),
  saveChangesNow: async () => undefined,
}));

const WALKS = walksOf('MONTHS', 15);
const STEPS = 50;
const MONTHS = ['2026-11', '2026-12', '2027-01', '2027-02'];

beforeEach(() => openFirm([], '2026-12-26T09:00:00+09:00'));
afterEach(() => void vi.useRealTimers());

interface Sum {
  day: string;
  sum: number;
}
/** A job as a bookkeeper notes it, who knows nothing of the calendar. */
interface Entry {
  sale: Sum;
  cost: Sum;
  received: Sum[];
  /** What is billed once the work is done. */
  offer?: number;
}
type Month = Record<'sales' | 'costs' | 'receipts', number>;

const inMonth = (month: string, sums: readonly Sum[]) =>
  sumOf(
    sums.filter(({ day }) => monthOf(day) === month),
    ({ sum }) => sum,
  );

function kept(entries: Iterable<Entry>): Month[] {
  const all = [...entries];
  return MONTHS.map((month) => ({
    sales: inMonth(
      month,
      all.map(({ sale }) => sale),
    ),
    costs: inMonth(
      month,
      all.map(({ cost }) => cost),
    ),
    receipts: inMonth(
      month,
      all.flatMap(({ received }) => received),
    ),
  }));
}

/** As the ledger, the settlement and the calendar tell it. */
function told(): Month[] {
  settlementFilters.set(INITIAL_FILTERS);
  return MONTHS.map((month) => {
    [state.currentYear, state.currentMonth] = [Number(month.slice(0, 4)), Number(month.slice(5)) - 1];
    const rows = getDatedRows(true).filter(({ date }) => monthOf(date) === month);
    const sales = sumOf(rows.filter(isPayable), ({ totalAmount }) => totalAmount);
    const { revenue, expense, collected } = periodTally();
    expect([revenue.sum, monthStats().sales]).toEqual([sales, sales]);
    expect(collected.sum).toBe(sumOf(rows, moneyIn));
    return { sales, costs: expense.sum, receipts: collected.sum };
  });
}

test.each(WALKS)('walk %i over a year’s end leaves each month’s money where it belongs', async (seed) => {
  state.workspaceId = `months walk ${seed}`;
  const random = randomOf(seed * 7919 + 3);
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
  const book = new Map<string, Entry>();
  const trash = new Map<string, Entry>();
  const log: string[] = [];
  const where = () => `walk ${seed}\n${log.join('\n')}`;
  const amount = () => 1000 * (11 + random(900));
  let count = 0;

  const entryOf = (id: string) => book.get(id)!;
  const pickJob = (isWanted: (id: string) => boolean = () => true) => {
    const id = pick([...book.keys()].filter(isWanted));
    if (!id) return undefined;
    const { title, start_date, end_date, is_done } = findRow('cal_events', id)!;
    log.push(`  ${title} ${start_date}~${end_date} ${is_done} ${JSON.stringify(entryOf(id))}`);
    return id;
  };
  const restOf = ({ sale, received }: Entry) => sale.sum - sumOf(received, ({ sum }) => sum);
  const moveMoney = (id: string, day: string) => {
    const { sale, cost } = entryOf(id);
    Object.assign(entryOf(id), { sale: { ...sale, day }, cost: { ...cost, day } });
  };

  const STEPS_OF: Record<string, () => Promise<unknown>> = {
    async job() {
      const day = addDays(today(), pick([-25, -6, -1, 0, 0, 3, 12]));
      const billed = pick([0, amount(), amount()]);
      const received = pick([0, 0, billed, Math.floor(billed / 2)]);
      const cost = pick([0, 0, 7000 + ++count]);
      openJob('', day);
      eventDraft.set({ title: `간판 ${++count}`, client: `고객${count}상사` });
      eventDraft.set({ amount: billed, paidAmount: received, expenseAmount: cost });
      eventDraft.set({ endDate: addDays(day, pick([0, 0, 2, 9])) });
      const known = new Set(state.events);
      await saveEventFromModal();
      const made = state.events.find((event) => !known.has(event))!;
      log.push(`  ${made.title} ${day} ${billed} − ${received}, ${cost}`);
      // One that is written down afterwards was paid on its own day.
      const [paidOn = day] = [day, today()].sort();
      book.set(made.id, {
        sale: { day, sum: billed },
        cost: { day, sum: cost },
        received: [{ day: paidOn, sum: received }],
      });
    },
    async quote() {
      const [day, offer] = [addDays(today(), pick([-6, -1, 0, 3])), amount()];
      resetQsmStudio();
      const items = [{ name: '현수막', qty: 1, unitPrice: offer }];
      studioDraft.set({ title: `현수막 ${++count}`, client: `고객${count}상사`, date: day, items });
      studioDraft.set({ vatMode: 'inclusive', paymentStatus: 'none' });
      const known = new Set(state.events);
      await saveQsmStudioToCalendar();
      const made = state.events.find((event) => !known.has(event))!;
      log.push(`  ${made.title} ${day} offered for ${offer}`);
      const nothing = { day, sum: 0 };
      book.set(made.id, { sale: nothing, cost: nothing, received: [], offer });
    },
    async purchase() {
      const [day, cost] = [addDays(today(), pick([-6, -1, 0])), 9000 + ++count];
      openJob('', day);
      eventDraft.set({ title: `합판 ${++count}`, client: `자재${count}`, paymentStatus: 'expense' });
      eventDraft.set({ expenseAmount: cost });
      const known = new Set(state.events);
      await saveEventFromModal();
      const made = state.events.find((event) => !known.has(event))!;
      log.push(`  ${made.title} ${day} ${cost}`);
      book.set(made.id, { sale: { day, sum: 0 }, cost: { day, sum: cost }, received: [] });
    },
    async 'paid by the badge'() {
      const id = pickJob((each) => restOf(entryOf(each)) > 0);
      if (!id) return;
      await toggleEventPaymentPaid(id);
      entryOf(id).received.push({ day: today(), sum: restOf(entryOf(id)) });
    },
    async 'badge, and back'() {
      const id = pickJob((each) => entryOf(each).sale.sum > 0);
      if (!id) return;
      user.isWilling = true;
      await toggleEventPaymentPaid(id);
      await toggleEventPaymentPaid(id);
    },
    async 'part payment in the form'() {
      const id = pickJob((each) => restOf(entryOf(each)) > 4000);
      if (!id) return;
      openJob(id);
      const sum = 1000 + random(3000);
      eventDraft.set({ paidAmount: eventDraft.get().paidAmount + sum });
      await saveEventFromModal();
      entryOf(id).received.push({ day: today(), sum });
    },
    async 'another price'() {
      const id = pickJob((each) => entryOf(each).sale.sum > 0);
      if (!id) return;
      openJob(id);
      const billed = entryOf(id).sale.sum + 5000;
      eventDraft.set({ amount: billed });
      await saveEventFromModal();
      if (!user.isWilling && user.asked.length) return;
      entryOf(id).sale.sum = billed;
      if (entryOf(id).offer) entryOf(id).offer = billed;
    },
    async invoice() {
      const id = pickJob();
      if (id) await toggleTaxInvoiceStatus(id);
    },
    async tick() {
      // A quote that is done stays billed once its form was saved or something was paid.
      const id = pickJob((each) => !entryOf(each).sale.sum || !entryOf(each).offer);
      if (!id) return;
      await toggleEventDone(id);
      const { offer = 0 } = entryOf(id);
      const { start_date: day, is_done: isDone } = findRow('cal_events', id)!;
      if (offer && isDone) entryOf(id).sale = { day, sum: offer };
    },
    'all carried over': () => carryOverAllOverdueToToday(),
    async 'one carried over'() {
      const id = pick(getOverdueIncompleteEvents())?.id;
      if (id) await carryOverEventToToday(id);
    },
    'what is settled ticked': () => finishSettledEvents(),
    'last step taken back': () => undoCarryOver(),
    async dragged() {
      const id = pickJob();
      if (!id) return;
      const { start_date: first, end_date: last } = findRow('cal_events', id)!;
      const [from, day] = [pick([first, last!]), addDays(today(), pick([-20, -3, 0, 1, 8, 20]))];
      log.push(`  from ${from} to ${day}`);
      await moveEventToDate(id, day, from);
      const moved = findRow('cal_events', id)!;
      if (user.isWilling || !user.asked.length) expect(fallsOn(moved, day), where()).toBe(true);
      if (moved.start_date !== first) moveMoney(id, moved.start_date);
    },
    async 'moved by the assistant'() {
      const ids = [...new Set([pickJob(), pickJob()])].filter((id) => id !== undefined);
      const day = addDays(today(), pick([-6, 0, 4]));
      log.push(`  to ${day}`);
      await changeAll({ ids, order: { mode: 'reschedule', newDate: day } }, { id: '' } as Message);
      for (const id of ids) if (findRow('cal_events', id)!.start_date === day) moveMoney(id, day);
    },
    async 'another day in the form'() {
      const id = pickJob();
      if (!id) return;
      const day = addDays(today(), pick([-20, -3, 0, 1, 8, 20]));
      log.push(`  to ${day}`);
      openJob(id);
      eventDraft.set({ startDate: day });
      await saveEventFromModal();
      if (user.isWilling || !user.asked.length) moveMoney(id, day);
    },
    async deleted() {
      const id = pickJob();
      if (!id) return;
      await quickDeleteEventById(id);
      if (!user.isWilling) return;
      trash.set(id, entryOf(id));
      book.delete(id);
    },
    async restored() {
      const id = pick([...trash.keys()]);
      if (!id) return;
      await restoreTrashItem('event', id);
      if (!user.isWilling && user.asked.length) return;
      book.set(id, trash.get(id)!);
      trash.delete(id);
    },
    async 'another day'() {
      vi.setSystemTime(new Date(`${addDays(today(), 1 + random(4))}T09:00:00+09:00`));
    },
  };

  for (let step = 0; step < STEPS; step++) {
    const steps = Object.entries(STEPS_OF);
    const [name, take] = step < 6 ? steps[random(3)]! : pick(steps);
    Object.assign(user, { asked: [], isWilling: random(4) > 0, way: pick(['move', 'extend']) });
    log.push(`${step} ${today()} ${name}${user.isWilling ? '' : ', unwilling'}`);
    const before = kept(book.values());
    await take();
    openModals.set([]);
    for (const text of user.asked) log.push(`    ${text.replaceAll('\n', ' ')}`);
    // However often it was put off, it is in the calendar.
    for (const id of book.keys()) {
      const event = findRow('cal_events', id)!;
      expect(fallsOn(event, event.start_date) && fallsOn(event, lastDayOfWork(event)), where()).toBe(true);
    }
    const months = kept(book.values());
    expect(told(), where()).toEqual(months);
    // Whoever enters something new has typed its day and its sum.
    if (['job', 'quote', 'purchase'].includes(name)) continue;
    const said = user.asked.join();
    for (const [at, month] of MONTHS.entries())
      for (const kind of ['sales', 'costs', 'receipts'] as const) {
        const change = Math.abs(months[at]![kind] - before[at]![kind]);
        if (change && month < monthOf(today())) expect(said, where()).toContain(formatWon(change));
      }
  }
});
