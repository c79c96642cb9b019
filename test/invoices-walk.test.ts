/**
 * Random lives of invoiced sales. Whatever becomes of them, a quarter whose invoices can't be issued any more keeps the
 * figures with which it was declared, and all quarters together hold what was sold. `INVOICES_SEED=7` repeats one walk.
 */
import { expect, test, vi } from 'vitest';
import { taxedBetween } from '../src/ai-secretary/money/figures';
import { returnsOf } from '../src/books/rules/reductions';
import { bookDocument } from '../src/books/rules/settlement/booking';
import { duplicateEvent, quickDeleteEventById } from '../src/calendar/actions/quick-actions';
import { eventDraft } from '../src/calendar/event-modal/draft';
import { saveEventFromModal } from '../src/calendar/event-modal/save';
import { restoreTrashItem } from '../src/calendar/trash/trash';
import { commitRows, findRow } from '../src/core/data/rows';
import { state } from '../src/core/state';
import { addDays, today } from '../src/core/values/dates';
import { markInvoiceCorrected, togglePurchaseStatementTaxStatus } from '../src/ledger/row-actions';
import { openModals } from '../src/ui/modal/modal-stack';
import { openJob } from './job-form';
import { aDocument } from './ledger';
import { randomOf, walksOf } from './random';

vi.mock('../src/ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../src/ui/modal/dialogs')>()),
  confirmAction: async () => true,
}));
vi.mock('../src/core/store', async (original) => ({
  ...(await original<typeof import('../src/core/store')>()),
  saveChangesNow: async () => undefined,
}));

const WALKS = walksOf('INVOICES', 12);
const STEPS = 60;

const QUARTERS = ['2026-01', '2026-04', '2026-07', '2026-10', '2027-01'].map((start) => {
  const [year, month] = start.split('-').map(Number) as [number, number];
  const after = month === 10 ? `${year + 1}-01` : `${year}-${String(month + 3).padStart(2, '0')}`;
  return { from: `${start}-01`, to: addDays(`${after}-01`, -1), lastDayToInvoice: `${after}-10` };
});

const told = () =>
  QUARTERS.map(({ from, to }) => {
    const { supply, vat } = taxedBetween(from, to, true);
    return supply + vat;
  });

test.each(WALKS)('walk %i leaves the quarters that are declared as they were', async (seed) => {
  vi.setSystemTime(new Date('2026-02-10T09:00:00+09:00'));
  const random = randomOf(seed * 7919 + 5);
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
  const prices = new Map<string, number>();
  const invoiced = new Set<string>();
  const trash = new Set<string>();
  const log: string[] = [];
  const where = () => `walk ${seed}\n${log.join('\n')}`;
  const amount = () => 11_000 * (1 + random(90));
  const inBooks = (isWanted: (id: string) => boolean = () => true) =>
    pick([...prices.keys()].filter((id) => !trash.has(id) && prices.get(id)! >= 0 && isWanted(id)));

  async function save(id: string, fields: Parameters<typeof eventDraft.set>[0]) {
    openJob(id);
    eventDraft.set(fields);
    const known = new Set(state.events);
    await saveEventFromModal();
    openModals.set([]);
    return state.events.find((event) => !known.has(event))!.id;
  }

  const STEPS_OF: Record<string, () => Promise<unknown>> = {
    async sale() {
      const sum = amount();
      const client = pick(['하늘카페', '대성']);
      const id = await save('', { title: `간판 ${prices.size}`, client, amount: sum });
      prices.set(id, sum);
      log.push(`  ${id} ${sum}`);
    },
    async 'goods come back'() {
      const sum = -amount();
      const event = aDocument('sales', sum, { party: pick(['하늘카페', '대성']), date: today() });
      await commitRows({ cal_events: bookDocument(event).rows });
      prices.set(event.id, sum);
      log.push(`  ${event.id} ${sum}`);
    },
    async invoice() {
      const id = inBooks((each) => !invoiced.has(each) && prices.get(each) !== 0);
      if (!id) return;
      await togglePurchaseStatementTaxStatus(id);
      expect(findRow('cal_events', id)!.tax_invoice_status, where()).toBe('issued');
      invoiced.add(id);
      log.push(`  ${id}`);
    },
    async price() {
      const id = inBooks((each) => invoiced.has(each));
      if (!id) return;
      const sum = pick([0, amount(), amount()]);
      log.push(`  ${id} ${prices.get(id)} → ${sum}`);
      await save(id, { amount: sum });
      prices.set(id, sum);
    },
    async client() {
      const id = inBooks((each) => invoiced.has(each));
      if (id) await save(id, { client: pick(['하늘카페', '대성']) });
    },
    async copied() {
      const id = inBooks((each) => prices.get(each) !== 0);
      if (!id) return;
      log.push(`  ${id}`);
      duplicateEvent(id);
      openModals.set(['event-modal']);
      const known = new Set(state.events);
      await saveEventFromModal();
      openModals.set([]);
      prices.set(state.events.find((event) => !known.has(event))!.id, prices.get(id)!);
    },
    async moved() {
      const id = inBooks((each) => invoiced.has(each));
      if (!id) return;
      const [, day = ''] = ['2026-01-01', addDays(today(), pick([-70, -20, 0, 20]))].sort();
      log.push(`  ${id} to ${day}`);
      openJob(id);
      eventDraft.set({ startDate: day });
      await saveEventFromModal();
      openModals.set([]);
    },
    async 'correction issued'() {
      const id = pick([...invoiced]);
      log.push(`  ${id}`);
      if (id) await markInvoiceCorrected(id);
    },
    async deleted() {
      const id = inBooks((each) => findRow('cal_events', each)!.tax_invoice_status === 'issued');
      if (!id) return;
      log.push(`  ${id}`);
      await quickDeleteEventById(id);
      trash.add(id);
    },
    async restored() {
      // Of a sale whose correction to nothing was issued, a new one is made, without the goods that had come back.
      const mayReturn = (id: string) =>
        findRow('cal_events', id)!.tax_invoice_status === 'issued' || !returnsOf([id]).length;
      const id = pick([...trash].filter(mayReturn));
      if (!id) return;
      log.push(`  ${id}`);
      await restoreTrashItem('event', id);
      trash.delete(id);
    },
    async 'another day'() {
      vi.setSystemTime(new Date(`${addDays(today(), 1 + random(25))}T09:00:00+09:00`));
    },
  };

  for (let step = 0; step < STEPS; step++) {
    const [name, take] = pick(Object.entries(STEPS_OF).slice(0, step < 8 ? 3 : undefined));
    log.push(`${step} ${today()} ${name}`);
    const [day, before] = [today(), told()];
    await take();
    const after = told();
    // What came back of a sale is deleted along with it.
    const sold = [...prices].reduce(
      (sum, [id, price]) => sum + (findRow('cal_events', id)!.is_deleted ? 0 : price),
      0,
    );
    expect(
      after.reduce((sum, quarter) => sum + quarter, 0),
      where(),
    ).toBe(sold);
    for (const [at, { lastDayToInvoice }] of QUARTERS.entries())
      if (day > lastDayToInvoice) expect(after[at], where()).toBe(before[at]);
  }
});
