/**
 * Random changes of an invoiced sale on two devices that can't see each other. Merged, both know for which sum the tax office
 * has its invoice, and no quarter that was declared has other figures.
 */
import { expect, test, vi } from 'vitest';
import { taxedBetween } from '../src/ai-secretary/money/figures';
import { asCorrected, invoiceOf, invoiceToCorrect, priceOf } from '../src/books/rules/issued-papers';
import { recordInvoicedSum } from '../src/core/data/rows';
import { combineVersions } from '../src/core/sync/merge/combine';
import type { CalendarEvent } from '../src/core/types';
import { anEvent } from './fixtures';
import { applyRows, booksOf } from './ledger';
import { randomOf } from './random';

const LIVES = Number(process.env['MERGED_INVOICES'] ?? 300);
/**
 * Each date falls after the tenth of its quarter's first month, so the quarters of earlier rounds
 * are closed by then. The index of a round is also the index of its quarter.
 */
const ROUNDS = [
  { today: '2026-02-10', quarter: ['2026-01-01', '2026-03-31'] },
  { today: '2026-05-20', quarter: ['2026-04-01', '2026-06-30'] },
  { today: '2026-08-20', quarter: ['2026-07-01', '2026-09-30'] },
  { today: '2026-11-20', quarter: ['2026-10-01', '2026-12-31'] },
] as const;

const told = () =>
  ROUNDS.map(({ quarter: [from, to] }) => {
    const { supply, vat } = taxedBetween(from, to, true);
    return supply + vat;
  });

test('what two devices do to one invoice comes to what the tax office has of it', () => {
  for (let seed = 0; seed < LIVES; seed++) {
    // Everything random in a life comes from its seed, so the life named in a failure can be
    // repeated.
    const random = randomOf(seed * 7919 + 3);
    const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
    const log: string[] = [];
    // The test's own account of the tax office, compared with what the merged sale says. Only an
    // issued invoice or correction moves it.
    let atOffice = 110_000;
    let known = anEvent({
      start_date: ROUNDS[0].today,
      client_name: '하늘카페',
      amount: atOffice,
      tax_invoice_status: 'issued',
      payment_status: 'unpaid',
    });

    const issuers = new Set<number>();
    /** The next version of the sale on one of the devices. */
    function changed(sale: CalendarEvent, device: number, mayIssue: boolean): CalendarEvent {
      // A change that doesn't apply to the sale gives undefined, and the step then passes without
      // a trace in the log.
      const changes: Record<string, () => Partial<CalendarEvent> | undefined> = {
        price: () => (sale.is_deleted ? undefined : { amount: 11_000 * random(12) }),
        client: () => ({ client_name: pick(['하늘카페', '대성']) }),
        trash: () => ({ is_deleted: !sale.is_deleted }),
        day: () => ({ start_date: pick(ROUNDS).today }),
        title: () => ({ title: `간판 ${random(100)}` }),
        invoice: () =>
          mayIssue && !invoiceOf(sale) && priceOf(sale) ? { tax_invoice_status: 'issued' } : undefined,
        correction: () => (mayIssue && invoiceToCorrect(sale) ? asCorrected(sale) : undefined),
      };
      const [name, change] = pick(Object.entries(changes));
      const fields = change();
      if (!fields) return sale;
      const after = { ...sale, ...fields };
      if (name === 'invoice' || name === 'correction') {
        atOffice = priceOf(after);
        issuers.add(device);
      }
      log.push(`  device ${device}: ${name} ${priceOf(after)} ${after.start_date}`);
      // Needs the version before the change as well; without a result, the changed sale stands as
      // it is.
      return recordInvoicedSum(after, sale) ?? after;
    }

    booksOf(known);
    for (const [round, { today }] of ROUNDS.entries()) {
      // Nine in the morning at +09:00 is midnight UTC, so the date is the same in both.
      vi.setSystemTime(new Date(`${today}T09:00:00+09:00`));
      const before = told();
      issuers.clear();
      // In about one round of four both devices may issue; otherwise only device 0 may.
      const areBothIssuing = random(4) === 0;
      const versions = [0, 1].map((device) => {
        let sale = known;
        for (let steps = random(4); steps > 0; steps--)
          sale = changed(sale, device, areBothIssuing || device === 0);
        return sale;
      }) as [CalendarEvent, CalendarEvent];
      const isLater = random(2) > 0;
      // Each device merges with its own version first and the opposite answer to which is later,
      // as both would do it in reality.
      const [merged, mirrored] = [versions, versions.toReversed()].map(([own, other], index) =>
        combineVersions('cal_events', { ...own!, _base: known }, other!, isLater === (index === 0)),
      );
      // The merged sale without its base is what both devices start from in the next round.
      const { _base, ...stored } = merged as CalendarEvent & { _base?: unknown };
      known = stored;
      applyRows([known]);
      const after = told();
      const where = `life ${seed}, merged on ${today} at ${priceOf(known)}\n${log.join('\n')}`;
      const sumsOfInvoice = [merged, mirrored].map((sale) => invoiceOf(sale!)?.sum ?? 0);
      // Of two corrections that nobody knew of each other, either may be the last.
      if (issuers.size > 1) atOffice = sumsOfInvoice[0]!;
      expect(sumsOfInvoice, where).toEqual([atOffice, atOffice]);
      // In August `round` is 2, so the first two quarters must stand still while the current one
      // may move.
      expect(after.slice(0, round), where).toEqual(before.slice(0, round));
      // A sale declared at 110,000 and now priced 55,000 keeps its 110,000 in the closed quarter,
      // so the other quarters must come to −55,000 together.
      expect(
        after.reduce((sum, quarter) => sum + quarter, 0),
        where,
      ).toBe(priceOf(known));
    }
  }
});
