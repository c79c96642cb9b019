/** The ledger with a large firm's books: building one side, and typing a party's name into the voucher form. */
import { state } from '../../src/core/state';
import type { CalendarEvent } from '../../src/core/types';
import { aClient, anEvent } from '../../test/fixtures';
import { aDocument, booksOf } from '../../test/ledger';
import { median } from './shared/busy';
import { inBrowser } from './shared/page';
import { compare, openFirms } from './shared/two-firms';

const RUNS = 21;
const partyName = (n: number) => `거래처 ${n}`;

/** Half jobs without money, half sales and collections over three years; in no order, as after a sync. */
function firmOf(size: number, parties: number) {
  // Scatters neighbouring numbers over 1095 days: 0 is the first day, 1 lies 254 days later.
  const dayOf = (n: number) =>
    new Date(Date.UTC(2024, 0, 1 + ((n * 7919) % 1095))).toISOString().slice(0, 10);
  const events: CalendarEvent[] = [];
  for (let party = 0; party < parties; party++) {
    const documents: CalendarEvent[] = [];
    // Deals the numbers below half the size out to the parties, each number once. With 20,000 and
    // 300, party 0 takes 0, 300 and so on up to 9900, which makes 34 documents; parties from 100
    // on get 33.
    for (let n = party; n < size / 2; n += parties) {
      const fields = { party: partyName(party), date: dayOf(n) };
      // Every third document of a party is a collection. Two sales of 110,000 against one
      // collection of 150,000 leave 70,000 open, so each party keeps a balance, which the check of
      // the voucher form relies on.
      const isCollection = documents.length % 3 === 2;
      documents.push(
        isCollection ? aDocument('collection', 150_000, fields) : aDocument('sales', 110_000, fields),
      );
      events.push(anEvent({ start_date: fields.date, client_name: fields.party }));
    }
    events.push(...booksOf(...documents));
  }
  state.events = [];
  events.sort((a, b) => (a.id < b.id ? -1 : 1));
  return {
    events,
    clients: Array.from({ length: parties }, (_, n) => aClient({ client_name: partyName(n) })),
  };
}

/**
 * The large firm comes first; the build below is timed on page 0 and depends on that order.
 */
export const firmsWithBooks = () => [firmOf(20_000, 300), firmOf(200, 30)];

interface LedgerPage {
  state: { events: CalendarEvent[] };
  invalidatePsmStatementsCache(): void;
  buildAllEnrichedPsmStatements(isSales: boolean): unknown[];
  openErpVoucherModal(id: string, presets: object): void;
}

/**
 * Sorting the same rows by date is the yardstick, so the result depends less on the speed of the
 * machine.
 */
function timeBuild(runs: number) {
  const page = window as unknown as LedgerPage;
  const rows = page.state.events.filter((event) => event.quote_data);
  const times = { build: [] as number[], sort: [] as number[] };
  for (let run = 0; run < runs; run++) {
    // Without this, later runs could be answered from the cache instead of building.
    page.invalidatePsmStatementsCache();
    // Sorting works in place, so each run needs a fresh unsorted copy. It is made before the clock
    // starts and is not timed.
    const copy = [...rows];
    const start = performance.now();
    const built = page.buildAllEnrichedPsmStatements(true);
    const middle = performance.now();
    copy.sort((a, b) => (a.start_date < b.start_date ? -1 : a.start_date > b.start_date ? 1 : 0));
    times.sort.push(performance.now() - middle);
    times.build.push(middle - start);
    // Guards against timing a build that left rows out: each event with quote data must come back
    // as one row.
    if (built.length !== rows.length) throw new Error(`${built.length} of ${rows.length} rows were built`);
  }
  return times;
}

/** From the input event to the finished layout, with the suggestion list open. */
async function timeKeystrokes(runs: number) {
  const frame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  (window as unknown as LedgerPage).openErpVoucherModal('', { direction: 'sales' });
  await frame();
  const input = document.querySelector<HTMLInputElement>('#erp-v-party')!;
  input.focus();
  const times: number[] = [];
  // Three texts for each run: initial consonants, the part that all names share, and a full name.
  // The full names use the numbers 2, 5 and so on up to 29, which exist in the small firm with its
  // 30 parties too.
  for (let run = 0; run < 3 * runs; run++) {
    await frame();
    const start = performance.now();
    input.value = ['ㄱㄹ', '거래처', `거래처 ${run % 30}`][run % 3]!;
    input.dispatchEvent(new Event('input', { bubbles: true }));
    for (let tick = 0; tick < 5; tick++) await Promise.resolve();
    document.body.getBoundingClientRect();
    times.push(performance.now() - start);
    const hint = document.querySelector('#erp-v-party-balance-hint')!.textContent!;
    // Checked in both directions: the balance must show for a full name and must be gone for the
    // other two texts. A hint left over from the input before is therefore noticed.
    if (hint.includes('미수잔액') !== (run % 3 === 2))
      throw new Error('The form was timed before its redraw');
  }
  return times;
}

export default inBrowser(async () => {
  const pages = await openFirms(firmsWithBooks());
  // Only the large firm is built, and this ends before the typing starts on both pages.
  const { build, sort } = await pages[0]!.evaluate(timeBuild, RUNS);
  const keystrokes = await Promise.all(pages.map((page) => page.evaluate(timeKeystrokes, RUNS)));
  const ms = (time: number) => `${time.toFixed(1)} ms`;
  return [
    {
      what: `building a side of 10,000 rows among 20,000 events (${ms(median(build))}) against sorting them by date (${ms(median(sort))})`,
      ratio: median(build) / median(sort),
      goal: 5,
    },
    compare("a keystroke in the voucher's party field", keystrokes),
  ];
});
