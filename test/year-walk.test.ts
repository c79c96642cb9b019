/**
 * Random books over a year's end, added up by hand: each month begins with the balance with which the one before it ended, and
 * the ledger, the papers and the assistant tell the same sums of it. `YEAR_SEED=7` repeats one walk.
 */
import { expect, test, vi } from 'vitest';
import { getFinanceSummary, receivedBetween, taxedBetween } from '../src/ai-secretary/money/figures';
import { sumOf } from '../src/books/rules/amounts';
import { findLedgerRow, unspentCredit } from '../src/books/rules/ledger/ledgers';
import { bookDocument } from '../src/books/rules/settlement/booking';
import { togglePayment } from '../src/books/rules/settlement/payment-badge';
import { quickDeleteEventById } from '../src/calendar/actions/quick-actions';
import { restoreTrashItem } from '../src/calendar/trash/trash';
import { commitRows, findRow } from '../src/core/data/rows';
import type { CalendarEvent } from '../src/core/types';
import { addDays, addMonths, lastDayOf, today } from '../src/core/values/dates';
import { INITIAL_LEDGER_VIEW, ledgerView } from '../src/ledger/view-state';
import { collectErpPrintContext } from '../src/reports/options';
import { getListing } from '../src/statements/model/listing';
import { aClient } from './fixtures';
import { aDocument } from './ledger';
import { openFirm } from './no-page';
import { randomOf, walksOf } from './random';

vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async () => true,
}));
vi.mock('../src/core/store', async (original) => ({
  ...(await original<typeof import('../src/core/store')>()),
  saveChangesNow: async () => undefined,
}));

const WALKS = walksOf('YEAR', 10);
const STEPS = 60;
const PARTIES = ['하늘카페', '금강건설', '대성목재'];
const MONTHS = Array.from({ length: 18 }, (_, n) => addMonths('2025-09', n));

interface Dated {
  day: string;
  sum: number;
}
interface Entry {
  party: string;
  isSales: boolean;
  /** Below 0 for goods that came back. */
  billed: number;
  day: string;
  paid: Dated[];
}

const within = (from: string, to: string) => (each: Dated) =>
  each.day >= from && each.day <= to ? each.sum : 0;

/** What was sold, less what came back, and paid in these days. */
function addedUp(entries: readonly Entry[], from: string, to: string) {
  const inPeriod = within(from, to);
  return {
    total: sumOf(entries, ({ day, billed }) => inPeriod({ day, sum: billed })),
    paid: sumOf(entries, ({ paid }) => sumOf(paid, inPeriod)),
  };
}

function balanceAt(entries: readonly Entry[], day: string): number {
  const { total, paid } = addedUp(entries, '', day);
  return total - paid;
}

test.each(WALKS)('walk %i: one month ends as the next one begins', async (seed) => {
  openFirm(
    PARTIES.map((client_name) => aClient({ client_name })),
    '2025-11-02T09:00:00+09:00',
  );
  const random = randomOf(seed * 7919 + 1);
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
  const book = new Map<string, Entry>();
  const trash = new Map<string, Entry>();
  const log: string[] = [];
  const where = () => `walk ${seed}\n${log.join('\n')}`;
  const save = (rows: CalendarEvent[]) => commitRows({ cal_events: rows });

  /** What came back of a sale goes with it. */
  function followTrash(): void {
    const all = [...book, ...trash];
    book.clear();
    trash.clear();
    for (const [id, entry] of all) (findRow('cal_events', id)!.is_deleted ? trash : book).set(id, entry);
  }

  const STEPS_OF: Record<string, () => Promise<unknown>> = {
    async document() {
      const kind = pick(['sales', 'sales', 'purchase', 'collection', 'payment', 'prepaid_in'] as const);
      const [party, sum, id] = [pick(PARTIES), 11_000 * (1 + random(60)), `row ${log.length}`];
      const date = addDays(today(), pick([-40, -3, 0, 0, 0]));
      log.push(`  ${id}: ${kind} ${party} ${sum} ${date}`);
      await save(bookDocument(aDocument(kind, sum, { id, party, date })).rows);
      const isBill = kind === 'sales' || kind === 'purchase';
      const isSales = kind !== 'purchase' && kind !== 'payment';
      const paid = isBill ? [] : [{ day: date, sum }];
      book.set(id, { party, isSales, day: date, billed: isBill ? sum : 0, paid });
    },
    async 'goods come back'() {
      const [party, sum, id] = [pick(PARTIES), -11_000 * (1 + random(20)), `row ${log.length}`];
      const isSales = random(2) > 0;
      const isHandedBack = random(2) > 0;
      log.push(`  ${id}: ${party} ${sum} ${isHandedBack ? 'with its money' : ''}`);
      const options = { id, party, date: today(), ...(isHandedBack && { payStatus: 'paid' as const }) };
      await save(bookDocument(aDocument(isSales ? 'sales' : 'purchase', sum, options)).rows);
      const paid = isHandedBack ? [{ day: today(), sum }] : [];
      book.set(id, { party, isSales, day: today(), billed: sum, paid });
    },
    async 'paid by the badge'() {
      const isOpen = (id: string, { party, isSales }: Entry) =>
        findLedgerRow(id)!.unpaidAmount > 0 && !unspentCredit(party, '', isSales);
      const id = pick([...book].flatMap(([id, entry]) => (isOpen(id, entry) ? id : [])));
      if (!id) return;
      const sum = findLedgerRow(id)!.unpaidAmount;
      log.push(`  ${id}: ${sum}`);
      await save(togglePayment(id));
      book.get(id)!.paid.push({ day: today(), sum });
    },
    async deleted() {
      const id = pick([...book.keys()]);
      if (!id) return;
      log.push(`  ${id}`);
      await quickDeleteEventById(id);
      followTrash();
    },
    async restored() {
      const id = pick([...trash.keys()]);
      if (!id) return;
      log.push(`  ${id}`);
      await restoreTrashItem('event', id);
      followTrash();
    },
    async 'another day'() {
      vi.setSystemTime(new Date(`${addDays(today(), 3 + random(30))}T09:00:00+09:00`));
    },
  };

  function checkMonth(month: string, isSales: boolean): void {
    const [startDate, endDate] = [`${month}-01`, lastDayOf(month)];
    const mode = isSales ? 'sales' : 'purchase';
    const entries = [...book.values()].filter((entry) => entry.isSales === isSales);
    const dayBefore = addDays(startDate, -1);
    for (const party of PARTIES) {
      const own = entries.filter((entry) => entry.party === party);
      const paper = collectErpPrintContext({ mode, scope: 'vendor', party, startDate, endDate });
      const { carry, totalSum: total, paidSum: paid, periodBalance } = paper;
      expect([carry.rawUnpaid, { total, paid }, periodBalance], `${month} ${party} ${where()}`).toEqual([
        balanceAt(own, dayBefore),
        addedUp(own, startDate, endDate),
        balanceAt(own, endDate),
      ]);
    }
    const { total, paid } = addedUp(entries, startDate, endDate);
    ledgerView.set({
      ...INITIAL_LEDGER_VIEW,
      ...{ psmActiveLedgerMode: mode, psmTreeNode: 'period', rangeStart: startDate, rangeEnd: endDate },
    });
    const { sums, carryOver } = getListing();
    expect([sums.total, sums.paid, carryOver!.rawUnpaid], `${month} ${where()}`).toEqual([
      total,
      paid,
      balanceAt(entries, dayBefore),
    ]);
    expect(getFinanceSummary(startDate, endDate)[mode].total, `${month} ${where()}`).toBe(total);
    if (isSales)
      expect(
        sumOf(receivedBetween(startDate, endDate), ({ sum }) => sum),
        where(),
      ).toBe(paid);
  }

  for (let step = 0; step < STEPS; step++) {
    const [name, take] = pick(Object.entries(STEPS_OF));
    log.push(`${step} ${today()} ${name}`);
    await take();
    if (step % 10 < 9) continue;
    for (const month of MONTHS.filter((month) => `${month}-01` <= today()))
      for (const isSales of [true, false]) checkMonth(month, isSales);
    for (const isSales of [true, false]) {
      // What came back of a sale before its invoice is taxed in that one's month.
      const { supply, vat } = taxedBetween('', '9999-12-31', isSales);
      const entries = [...book.values()].filter((entry) => entry.isSales === isSales);
      expect(supply + vat, where()).toBe(addedUp(entries, '', '9999-12-31').total);
    }
  }
});
