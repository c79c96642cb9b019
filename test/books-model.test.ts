/**
 * The forms' own save functions on two devices that are offline for a while, against a model of a few lines: for each
 * party, balance = billed − received. Every reader must give that figure on both devices.
 */
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { startCloud } from '../cloud/server/index.ts';
import type { EnrichedStatement } from '../src/books/rules/types';
import { layLine } from './devices';
import { aClient } from './fixtures';
import { openPage, rowsOn, run, takeErrors } from './page';
import { randomOf } from './random';

/**
 * Two browser pages, each behind its own line to one local cloud, take random steps through the
 * app's own window functions while the lines are cut. Each step also enters its result in a shared
 * model of billed and received by document id, and a step that is not a deletion or restoring is
 * compared with that page's ledger at once. After the lines are mended and both pages synced,
 * ledgers, signed balances and the figures that readers show must all follow from the model.
 * Claims, renewed in each phase, keep the two pages from changing the same fact of a document.
 */
const PARTIES = ['하늘카페', '금강건설'];
/**
 * Decides the sequence of random choices. Failure messages name it together with the log of steps,
 * so a failing run can be started again with the same BOOKS_SEED.
 */
const SEED = Number(process.env['BOOKS_SEED'] ?? 1);
const PHASES = 3;
const STEPS = 5;

interface Fact {
  party: string;
  isSales: boolean;
  billed: number;
  /** By hand; a voucher's whole amount. */
  received: number;
  isDeleted?: boolean;
}

const fill = async (page: Page, fields: Record<string, string | number>) => {
  for (const [selector, value] of Object.entries(fields)) await page.fill(selector, String(value));
};

type NewDocument = Pick<Fact, 'party' | 'billed' | 'received'>;

/** Every form that makes a sale. The party is typed with a space that its record doesn't have. */
const SALES_FORMS: Record<string, (page: Page, typed: string, doc: NewDocument) => Promise<unknown>> = {
  async 'voucher form'(page, typed, { billed, received }) {
    await run(page, 'openErpVoucherModal', '', { direction: 'sales', party: typed });
    await fill(page, { '#erp-v-total-sum': billed, '#erp-v-paid-amount': received });
    await run(page, 'saveErpVoucher');
  },
  async 'event modal'(page, typed, { billed, received }) {
    await run(page, 'openEventModal', '', '2026-03-10');
    await fill(page, { '#evt-title': '현수막 시공', '#evt-client': typed });
    await fill(page, { '#evt-amount': billed, '#evt-paid-amount': received });
    await run(page, 'saveEventFromModal');
  },
  async 'quote studio'(page, typed, { billed, received }) {
    await run(page, 'openQuoteStatementManagerModal');
    await run(page, 'resetQsmStudio');
    await fill(page, { '#qsm-client': typed, '#qsm-title': '간판', '.qsm-inp-price': billed });
    // The client's preference would put the VAT on top.
    await page.selectOption('#qsm-vat-mode', 'inclusive');
    // Without a status it would only be an offer.
    await page.selectOption('#qsm-payment-status', received ? 'paid' : 'unpaid');
    await run(page, 'saveQsmStudioToCalendar');
  },
  async 'quick statement'(page, typed, { billed, received }) {
    await run(page, 'openPurchaseStatementManagerModal', '', 'sales');
    // The form may still be open from an earlier step, and toggling it then would hide the fields
    // that are filled next.
    if (!(await page.isVisible('#psm-q-vendor'))) await run(page, 'toggleQuickPurchaseStatementForm');
    await fill(page, { '#psm-q-vendor': typed, '#psm-q-items': '시트', '#psm-q-total': billed });
    await page.selectOption('#psm-q-pay-status', received ? 'paid' : 'unpaid');
    await run(page, 'submitQuickPurchaseStatement');
  },
  async 'quick ledger line'(page, typed, { billed, received }) {
    await run(page, 'openSettlementModal');
    await fill(page, {
      '#ql-client': typed,
      '#ql-title': '배너',
      '#ql-amount': billed,
      '#ql-paid': received,
    });
    await run(page, 'addQuickLedgerEntry');
  },
};
/** These can only say "paid in full". */
const ALL_OR_NOTHING = ['quote studio', 'quick statement'];

/**
 * Either one can carry out the action 'mark'. Both take only the id, so what they did has to be
 * read from the ledger afterwards.
 */
const MARKS = ['toggleEventPaymentPaid', 'togglePurchaseStatementPayStatus'];

/**
 * Runs inside the page and hands back plain figures, as only serialisable values leave it. Money
 * by hand is what is left without the vouchers' share: 50,000 received with 30,000 allocated by
 * vouchers gives 20,000 by hand.
 */
const ledgerOf = (page: Page, isSales: boolean) =>
  page.evaluate(
    (isSales) =>
      (Reflect.get(window, 'buildAllEnrichedPsmStatements')(isSales) as EnrichedStatement[]).map(
        ({ id, receivedAmount, _allocatedByVoucher, totalAmount, voucherType }) => ({
          id,
          total: totalAmount,
          byHand: receivedAmount - _allocatedByVoucher,
          byVouchers: _allocatedByVoucher,
          isVoucher: voucherType === 'collection' || voucherType === 'payment',
        }),
      ),
    isSales,
  );

test('both devices show what was billed less what was received, whoever wrote it', async () => {
  const cloud = await startCloud();
  // Each device has a line of its own, so both can be cut from the cloud while the cloud itself
  // keeps running.
  const lines = [await layLine(cloud.url), await layLine(cloud.url)];
  onTestFinished(async () => {
    for (const line of lines) line.close();
    await cloud.stop();
  });
  // Both devices start with the same client records under the same ids, so a party means the same
  // on either side before anything is synced.
  const open = (url: string, phone: boolean) =>
    openPage({
      now: 'real',
      phone,
      clients: PARTIES.map((client_name, at) => aClient({ id: `client ${at}`, client_name })),
      storage: { zodaz_sb_url: url, zodaz_sb_key: cloud.anonKey },
      viewport: { width: 1180, height: 820 },
    });
  const devices = [await open(lines[0]!.url, false), await open(lines[1]!.url, false)];
  onTestFinished(() => {
    // The browser logs each attempt to connect over a cut line.
    for (const page of devices)
      expect(takeErrors(page).filter((error) => !error.startsWith('WebSocket connection'))).toEqual([]);
  });
  for (const page of devices) await page.waitForSelector('#sync-badge.online');
  // Whatever the forms are told here has come in besides the deposits.
  for (const page of devices)
    await page.evaluate(() => {
      const answer = () => {
        const buttons = document.querySelectorAll<HTMLElement>('#app-fork-modal button');
        for (const button of buttons) if (/따로 받은 돈|미리 준 돈/.test(button.textContent!)) button.click();
      };
      // The question may be added to the page at any time while a step is running, so the whole
      // body is watched and answered from within the page.
      new MutationObserver(answer).observe(document.body, { childList: true, subtree: true });
    });

  const random = randomOf(SEED);
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
  // Keyed by event id and shared by both devices: it holds at once what the merged books must show
  // after the next sync.
  const model = new Map<string, Fact>();
  const log: string[] = [];
  /** Which device has changed which fact of which document since the last sync. */
  const claims = new Map<string, Page>();

  async function create(page: Page) {
    const before = new Set((await rowsOn(page, 'events')).map(({ id }) => id));
    const party = pick(PARTIES);
    // Turns '하늘카페' into '하늘 카페', while the model keeps the name without the space. The document
    // must still be booked to the existing party.
    const typed = `${party.slice(0, 2)} ${party.slice(2)}`;
    const amount = 1000 * (1 + random(900));
    const kind = pick([...Object.keys(SALES_FORMS), 'collection', 'prepaid_in', 'purchase', 'payment']);
    const isSale = kind in SALES_FORMS;
    // Forms with only a paid or unpaid choice get the whole amount. For the others the part is in
    // whole thousands and below the price: with an amount of 5,000 it is one of 0 to 4,000.
    const part = ALL_OR_NOTHING.includes(kind) ? amount : 1000 * random(amount / 1000);
    const isVoucher = !isSale && kind !== 'purchase';
    // A voucher bills nothing and counts wholly as received. Two of the three picks leave a sale
    // unpaid, and a purchase starts unpaid.
    const doc = {
      party,
      isSales: isSale || kind === 'collection' || kind === 'prepaid_in',
      billed: isVoucher ? 0 : amount,
      received: isVoucher ? amount : isSale ? pick([0, 0, part]) : 0,
    };
    log.push(`${kind} ${JSON.stringify(doc)}`);
    if (isSale) await SALES_FORMS[kind]!(page, typed, doc);
    else {
      await run(page, 'openErpVoucherModal', '', { direction: kind, party: typed });
      await page.fill(kind === 'purchase' ? '#erp-v-total-sum' : '#erp-v-paid-amount', String(amount));
      await run(page, 'saveErpVoucher');
    }
    // The page doesn't tell which id it gave, so the new row is found by comparing the ids before
    // and after. A form that makes a second row fails here.
    const [created, ...others] = (await rowsOn(page, 'events')).filter(({ id }) => !before.has(id));
    expect(others, log.join('\n')).toEqual([]);
    model.set(created!.id, doc);
    await expectRow(page, created!.id);
  }

  /** Billed and received by document, as the books on that device have them. */
  async function factsOn(page: Page) {
    // Both sides go into one record by id. A voucher's total is put as 0 billed, as in the model;
    // otherwise its amount would count as a bill too.
    const rows = [...(await ledgerOf(page, true)), ...(await ledgerOf(page, false))];
    return Object.fromEntries(rows.map((row) => [row.id, [row.isVoucher ? 0 : row.total, row.byHand]]));
  }
  const expectedFacts = () =>
    Object.fromEntries(
      [...model].flatMap(([id, { billed, received, isDeleted }]) =>
        isDeleted ? [] : [[id, [billed, received]]],
      ),
    );

  /** A writer's mistake shows at once, before others have built on it. */
  async function expectRow(page: Page, id: string) {
    expect((await factsOn(page))[id], log.join('\n')).toEqual(expectedFacts()[id]);
  }

  async function change(page: Page, claim: (id: string, fact: string) => boolean) {
    const events = await rowsOn(page, 'events');
    const known = events.filter(({ id }) => model.has(id));
    // Before the first sync a device knows only its own documents, and there may be none yet.
    // Creating one keeps the step from being lost and `pick` from getting an empty list.
    if (!known.length) return create(page);
    const { id, is_deleted } = pick(known);
    // The very object in the model, so assigning to its fields below changes what both devices are
    // expected to show.
    const fact = model.get(id)!;
    const row = (await ledgerOf(page, fact.isSales)).find((each) => each.id === id);
    const action = pick(['price', 'received', 'mark', 'delete', 'price in studio']);
    const amount = 1000 * (1 + random(900));
    log.push(`${action} ${amount} ${id} ${JSON.stringify(fact)}`);
    // A deleted document can only be restored, whichever action was picked. The claim comes before
    // the change, so a refused step leaves both page and model as they were.
    if (is_deleted || action === 'delete') {
      if (!claim(id, 'deleted')) return;
      if (is_deleted) await run(page, 'restoreTrashItem', 'event', id);
      else await run(page, 'quickDeleteEventById', id, null, true);
      fact.isDeleted = !is_deleted;
      return;
    }
    // Purchases and vouchers are only created, deleted and restored here. Prices and payments are
    // changed on sales alone.
    if (!row || row.isVoucher || !fact.isSales) return;
    if (action === 'price' || action === 'price in studio') {
      if (!claim(id, 'billed')) return;
      fact.billed = amount;
      if (action === 'price') {
        await run(page, 'openEventModal', id);
        await page.fill('#evt-amount', String(amount));
        await run(page, 'saveEventFromModal');
      } else {
        await run(page, 'openQuoteStatementManagerModal', '', id);
        await page.selectOption('#qsm-vat-mode', 'inclusive');
        await page.locator('.qsm-inp-price').first().fill(String(amount));
        await run(page, 'saveQsmStudioToCalendar');
      }
    } else if (claim(id, 'received')) {
      if (action === 'received') {
        // The field takes the sum of both kinds of money. With 30,000 from vouchers and 50,000
        // picked, 80,000 is typed and the model notes 50,000 by hand.
        const received = row.byVouchers + amount;
        fact.received = amount;
        await run(page, 'openEventModal', id);
        await page.fill('#evt-paid-amount', String(received));
        await run(page, 'saveEventFromModal');
      } else {
        await run(page, pick(MARKS), id);
        // What a mark leaves by hand depends on the document's state, so it is taken from this
        // page's ledger. The other device must arrive at the same figure after the sync.
        fact.received = (await ledgerOf(page, true)).find((each) => each.id === id)!.byHand;
      }
    } else return;
    // What the other device changed of it isn't known here yet.
    const isKnownHere = [...claims].every(([key, owner]) => owner === page || !key.startsWith(id));
    if (isKnownHere) await expectRow(page, id);
  }

  // Signed on purpose: 100,000 billed and 120,000 received gives −20,000, a credit of the party.
  // Deleted documents don't count.
  const expected = (party: string, isSales: boolean) =>
    [...model.values()]
      .filter((fact) => !fact.isDeleted && fact.party === party && fact.isSales === isSales)
      .reduce((balance, { billed, received }) => balance + billed - received, 0);

  /** What the screens, papers and texts say a party owes. */
  async function readersOf(page: Page, party: string) {
    await run(page, 'openSettlementModal');
    await page.selectOption('#settle-period-filter', 'all');
    await page.selectOption('#settle-client-filter', party);
    const dashboard = await page.textContent('#settle-kpi-unpaid');
    const values = await page.evaluate((party) => {
      const command = (name: string) => Reflect.get(window, name) as (...args: unknown[]) => unknown;
      const report = (unpaidOnly: boolean) =>
        command('collectErpPrintContext')({
          mode: 'sales',
          scope: 'vendor',
          party,
          startDate: '',
          endDate: '',
          unpaidOnly,
        }) as { finalBalance: number };
      const directory = command('getClientDirectoryMap')() as Map<string, { totalUnpaid: number }>;
      return {
        history: directory.get(party)?.totalUnpaid ?? 0,
        paper: report(false).finalBalance,
        openItems: report(true).finalBalance,
      };
    }, party);
    // The dashboard gives text, so everything but digits is dropped: '120,000원' becomes 120000.
    return { ...values, dashboard: Number(dashboard!.replace(/\D/g, '')) };
  }

  for (let phase = 0; phase < PHASES; phase++) {
    // After a sync both devices start from the same books, so each fact is free again for
    // whichever changes it first.
    claims.clear();
    for (const line of lines) line.cut();
    for (const page of devices) {
      const claim = (id: string, fact: string) => {
        const key = `${id} ${fact}`;
        // The first device to ask owns the fact for this phase and may change it repeatedly. The
        // other one is refused, since two offline changes of one fact have no single right result
        // for the model.
        if (!claims.has(key)) claims.set(key, page);
        return claims.get(key) === page;
      };
      for (let step = 0; step < STEPS; step++) await (random(2) ? create(page) : change(page, claim));
      await run(page, 'closeStudioWorkspaceModals');
    }
    for (const line of lines) line.mend();
    // The first device needs what the second one sends.
    for (const page of [...devices, devices[0]!]) await run(page, 'manualCloudSyncNow');
    for (const [at, page] of devices.entries()) {
      for (const party of PARTIES) {
        const where = `seed ${SEED}, phase ${phase}, device ${at}, ${party}\n${log.join('\n')}`;
        // Waits until the merged rows have arrived and been booked. Documents are compared before
        // balances, so a failure points to the row and not just to a sum.
        await expect.poll(() => factsOn(page), { message: where }).toEqual(expectedFacts());
        const balances = () =>
          Promise.all([true, false].map((isSales) => run(page, 'computePartySignedBalance', party, isSales)));
        await expect
          .poll(balances, { message: where })
          .toEqual([expected(party, true), expected(party, false)]);
        // Readers tell what is owed and show a credit as 0, while `computePartySignedBalance`
        // above must give the negative figure.
        const owed = Math.max(0, expected(party, true));
        expect(await readersOf(page, party), where).toEqual({
          history: owed,
          paper: owed,
          openItems: owed,
          dashboard: owed,
        });
      }
    }
  }
});
