/*
 * Opens stored calendar events in three forms, saves them without an edit and checks that their
 * ledger figures are the same as before; a second test follows one page through typing, picking
 * and paying. The helpers at the top build the events, which reach the browser through openPage.
 * Figures are read through the ledger rules, so a form is judged by what the books would show and
 * not just by the stored fields.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { aClient, anEvent } from '../../test/fixtures';
import { openPage, rowsOn, run } from '../../test/page';
import { ledgerSideOf } from '../books/rules/classify';
import { getStatementDetails } from '../books/rules/ledger/details';
import type { CalendarEvent } from '../core/types';

/** Registered on credit, so it prefers VAT on top. */
const clients = [aClient({ client_name: '가나상사' })];

/**
 * data is spread last, so a case can replace the empty items or add keys of its own. The title
 * says 9만원, which is the amount of no case in STATEMENTS, so a form that reread the title on
 * saving would be caught.
 */
const stored = (name: string, fields: Partial<CalendarEvent>, data = {}) =>
  anEvent({
    title: `${name} 9만원`,
    client_name: '가나상사',
    payment_status: 'unpaid',
    ...fields,
    quote_data: { items: [], files: [], memo: '', ...data },
  });
const row = (name: string, unitPrice: number, qty = 1) => ({ name, spec: '1식', qty, unitPrice });
const sale = (taxMode: string | undefined, supplyAmount: number, vatAmount: number) => ({
  isSalesStatement: true,
  taxMode,
  supplyAmount,
  vatAmount,
  totalAmount: supplyAmount + vatAmount,
});

/**
 * Several cases hold figures that a recalculation would lose. The rows of "haggled" add up to
 * 50,000 against an amount of 45,000, and "typed VAT" holds 50,010 + 4,990 = 55,000, where
 * splitting that total at ten percent would give 50,000 + 5,000.
 */
const STATEMENTS = [
  stored('no rows', { amount: 50_000 }),
  stored('rows', { amount: 30_000 }, { items: [row('현수막', 15_000, 2)], vatMode: 'inclusive' }),
  stored('haggled', { amount: 45_000 }, { items: [row('배너', 30_000), row('거치대', 20_000)] }),
  stored('on top', { amount: 33_000, vat_included: true }, { items: [row('시트', 30_000)] }),
  stored('deposit', { amount: 70_000, paid_amount: 20_000, payment_status: 'billed', expense_amount: 9000 }),
  stored('paid', { amount: 70_000, paid_amount: 70_000, payment_status: 'paid' }, sale('no_vat', 70_000, 0)),
  stored('typed VAT', { amount: 55_000, vat_included: true }, sale('vat_exclusive', 50_010, 4990)),
  stored('imported', { amount: 55_000 }, { ...sale(undefined, 50_010, 4990), sourceRecord: {} }),
  stored('imported, no VAT', { amount: 40_000 }, { ...sale(undefined, 40_000, 0), sourceRecord: {} }),
  stored('free', { amount: 0 }, { ...sale('vat_10', 0, 0), items: [row('보수', 0)] }),
  // What a return gives back would pay the statements above.
  stored('return', { client_name: '다온상사', amount: -11_000 }, sale('vat_10', -10_000, -1000)),
  stored('purchase', { expense_amount: 22_000, payment_status: 'expense' }, { items: [row('자재', 22_000)] }),
  stored(
    'collection',
    { client_name: '다온상사', paid_amount: 5000, payment_status: 'paid' },
    { voucherType: 'collection', isCollectionVoucher: true, paidAmount: 5000 },
  ),
];
const GIRO = stored('giro', { payment_status: 'giro' }, { isGiroBill: true, totalAmount: 81_000 });

/**
 * Joins the side and six amounts into one string, so a single comparison covers them and a failure
 * prints them together. A missing amount counts as 0, so storing 0 where nothing was is no
 * difference.
 */
function figuresOf(event: CalendarEvent) {
  const side = ledgerSideOf(event);
  const { totalAmount, supplyAmount, vatAmount, paidAmount } = getStatementDetails(event, side === 'sales');
  return [
    side,
    event.amount || 0,
    event.expense_amount || 0,
    totalAmount,
    supplyAmount,
    vatAmount,
    paidAmount,
  ].join();
}

const FORMS: [string, CalendarEvent[], (page: Page, id: string) => Promise<unknown>, string][] = [
  ['event modal', [...STATEMENTS, GIRO], (page, id) => run(page, 'openEventModal', id), 'saveEventFromModal'],
  ['voucher form', STATEMENTS, (page, id) => run(page, 'openErpVoucherModal', id), 'saveErpVoucher'],
  [
    'studio',
    STATEMENTS,
    (page, id) => run(page, 'openQuoteStatementManagerModal', '', id),
    'saveQsmStudioToCalendar',
  ],
];

test.each(FORMS)(
  'the %s saves an unchanged row with its figures',
  { timeout: 120_000 },
  async (_, events, open, save) => {
    const page = await openPage({ events, clients });
    // One page serves all rows in turn. The save command gets no id and works on the form that was
    // just opened, so both calls are awaited in this order.
    for (const { id } of events) {
      await open(page, id);
      await run(page, save);
    }
    const saved = await rowsOn(page, 'events');
    expect(saved).toHaveLength(events.length);
    for (const before of events) {
      const after = saved.find(({ id }) => id === before.id)!;
      // A new updated_at proves that the row was written; without it, a save that did nothing
      // would pass the next check. Soft expectations let the loop go on to the remaining rows
      // after a failure.
      expect.soft(after.updated_at, before.title).not.toBe(before.updated_at);
      expect.soft(figuresOf(after), before.title).toBe(figuresOf(before));
    }
  },
);

test('neither Enter, a pick nor a preference replaces what was typed, paid or deleted', {
  timeout: 120_000,
}, async () => {
  // Both events hold the same item, at 70,000 and at 20,000, so an amount taken over from the
  // other one shows.
  const past = stored('', { title: '간판 수리', amount: 70_000 }, { items: [row('간판 수리', 70_000)] });
  const job = stored(
    '',
    { title: '간판', amount: 20_000, start_date: '2020-01-01' },
    { items: [row('간판 수리', 20_000)] },
  );
  const page = await openPage({ events: [past, job, ...STATEMENTS], clients });
  const values = (...selectors: string[]) => Promise.all(selectors.map((one) => page.inputValue(one)));

  await run(page, 'openEventModal', job.id);
  await page.click('#quote-panel-box > summary');
  await page.focus('.q-inp-name');
  await page.waitForSelector('.quote-ac-item');
  // With no option active, Enter has no suggestion to put in place of the typed words.
  expect(await page.locator('.combo-option.active').count()).toBe(0);
  await page.fill('#evt-title', '간판 수');
  await page.waitForSelector('.quote-ac-item');
  expect(await page.locator('.combo-option.active').count()).toBe(0);
  await page.fill('#evt-title', '현수막');
  await page.click('.quote-ac-item strong');
  // The pick neither changes the job's amount nor adds a second item row.
  expect(await values('#evt-amount')).toEqual(['20,000']);
  expect(await page.locator('.quote-item-row').count()).toBe(1);

  await run(page, 'openEventModal');
  await page.fill('#evt-title', '다온상사 현수막 3만원');
  await page.selectOption('#evt-payment-status', 'paid');
  await page.click('#evt-receipt-fold > summary');
  await page.selectOption('#evt-payment-method', '카드결제');
  const paid = ['#evt-amount', '#evt-payment-status', '#evt-tax-invoice'];
  expect(await values(...paid)).toEqual(['30,000', 'paid', 'card']);
  // Card had set the tax proof to card, and cash takes it back to none. The amount stays at the
  // 30,000 read from the title, where VAT on top would make it 33,000.
  await page.selectOption('#evt-payment-method', '현금');
  expect(await values(...paid)).toEqual(['30,000', 'paid', 'none']);
  await run(page, 'openTransactionStatementPreview');
  expect(await page.frameLocator('iframe').locator('#top-grand-val').textContent()).toBe('₩ 30,000');
  await page.keyboard.press('Escape');
  await page.waitForSelector('iframe', { state: 'hidden' });

  await run(page, 'openEventModal');
  await page.fill('#evt-title', '가나상사 간판 수리');
  // The title names a job that once cost 70,000 but no price, so the amount stays empty and is
  // stored as 0.
  expect(await values('#evt-amount')).toEqual(['']);
  await page.click('#btn-save-event');
  await page.waitForSelector('#event-modal', { state: 'hidden' });
  expect((await rowsOn(page, 'events')).find(({ title }) => title === '가나상사 간판 수리')?.amount).toBe(0);

  await run(page, 'openPurchaseStatementManagerModal', '가나상사', 'sales');
  await run(page, 'toggleQuickPurchaseStatementForm');
  await page.fill('#psm-q-total', '5만');
  await page.fill('#psm-q-items', 'ㄱㅍㅅㄹ');
  await page.keyboard.press('Enter');
  // Enter completes the consonants to the item's name, while the typed 5만 is formatted and not
  // replaced by an earlier price.
  expect(await values('#psm-q-items', '#psm-q-total')).toEqual(['간판 수리', '50,000']);
});
