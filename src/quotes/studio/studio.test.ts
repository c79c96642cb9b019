/*
 * Drives the quote studio in a browser page and checks what reaches the stored rows, the
 * clipboard, the printed paper and the toasts. A test seeds its own page through openStudio, then
 * works partly by clicks and typing and partly by run, which calls a command of the page by its
 * name. Jobs and saved quotes share one table and are told apart by their payment status, which
 * the helpers below rely on. Within a test the order of steps matters, because later saves build
 * on the version, the link and the payment that earlier ones left. A colleague's change is played
 * by writing rows past the open studio.
 */
import type { Page } from 'playwright-core';
import { describe, expect, test } from 'vitest';
import type { PageOptions } from '../../../test/browser';
import { aClient, anEvent, TODAY } from '../../../test/fixtures';
import { aDocument, booksOf, PARTY } from '../../../test/ledger';
import { openPage, rowsOn, run, runAgreed, says, toastsOn } from '../../../test/page';
import { getSalesStatementDetails } from '../../books/rules/ledger/details';
import { getEventQuoteData } from '../../core/data/quote-data';
import type { CalendarEvent, QuoteItem, VatMode } from '../../core/types';
import { addDays } from '../../core/values/dates';

/**
 * Opens a page with the given rows and then the studio in it. With an event id that job or saved
 * quote is loaded; with the empty default the studio opens without one.
 */
async function openStudio(options: PageOptions = {}, eventId = '') {
  const page = await openPage({
    ...options,
    // This stands after the spread and therefore replaces a setUp in the options. The permissions
    // are needed both by clipboardOf and by the tests that write a table for the studio to paste.
    setUp: (context) => context.grantPermissions(['clipboard-read', 'clipboard-write']),
  });
  await run(page, 'openQuoteStatementManagerModal', '', eventId);
  return page;
}

const clipboardOf = (page: Page) => page.evaluate(() => navigator.clipboard.readText());
/**
 * The exclamation mark only quiets the type checker. For an id that isn't there the result is
 * undefined, and the expectation on it then fails.
 */
const eventOn = async (page: Page, id: string) =>
  (await rowsOn(page, 'events')).find((row) => row.id === id)!;
/**
 * Deleted quotes are included, unlike in jobsOn. The numbering and deletion tests below depend on
 * that, as they expect the deleted rows in this list.
 */
const vaultOn = async (page: Page) =>
  (await rowsOn(page, 'events')).filter((row) => row.payment_status === 'quote_draft');
const jobsOn = async (page: Page) =>
  (await rowsOn(page, 'events')).filter((row) => row.payment_status !== 'quote_draft' && !row.is_deleted);

/**
 * Reads the total and the text of the open paper, then closes the viewer so that the test can go
 * on in the studio and print again. Both are read first, while the frame is still there.
 */
async function readPaper(page: Page) {
  const paper = page.frameLocator('#inapp-a4-viewer-iframe');
  const total = await paper.locator('#bot-grand-val').textContent();
  const text = await paper.locator('body').innerText();
  await run(page, 'closeInAppPrintableViewer');
  return { total, text };
}

/**
 * Quote data with the given rows and nothing else. VAT is included by default, so the total equals
 * the sum of the rows unless a test asks for another mode.
 */
const quoteData = (items: QuoteItem[], vatMode: VatMode = 'inclusive') => ({
  items,
  files: [],
  memo: '',
  vatMode,
});

describe('the studio', () => {
  test('a price that is no number is neither printed nor saved', async () => {
    const page = await openStudio();
    await page.fill('.qsm-inp-name', '간판');
    // The memo alone would give a sum of 500,000. It is filled in to show that an unreadable price
    // in a row stops the document and doesn't make the studio fall back on the memo.
    await page.fill('#qsm-memo', '간판 50만원');
    await page.fill('.qsm-inp-price', '-5%');
    for (const command of ['printFromQsmStudio', 'copyFromQsmStudioKakao', 'saveQsmToQuoteVault'])
      await run(page, command);
    await says(page, "'-5%'은(는) 숫자로 읽지 못했습니다");
    // Neither a row nor a paper may exist after the three commands. The toast is awaited first, so
    // that this isn't checked before the refusal has been told.
    expect([await rowsOn(page, 'events'), await page.locator('#inapp-a4-viewer-iframe').count()]).toEqual([
      [],
      0,
    ]);
  });

  test('a saved quote is in the history, and Escape asks only while something is unsaved', async () => {
    const page = await openStudio();
    await page.fill('#qsm-client', 'OO카페');
    await page.click('#qsm-preset-tags >> text=+돌출간판');
    await page.locator('.qsm-inp-price:focus').pressSequentially('60만');
    // The first Escape meets unsaved rows and brings up the question. The second closes the
    // question and leaves the studio open, which the click on the save button then needs.
    await page.keyboard.press('Escape');
    await page.getByText('저장하지 않은 내용은 사라집니다.').waitFor();
    await page.keyboard.press('Escape');
    await page.click('#btn-qsm-save-calendar');
    // The save is still running when the click returns. Without waiting for its toast, the last
    // Escape could come while the document counts as unsaved.
    await expect.poll(() => toastsOn(page)).toContainEqual(expect.stringContaining('달력'));
    await page.keyboard.press('Escape');
    await page.locator('.quote-centre').waitFor({ state: 'detached' });
    // One entry is expected for the save. Its title also shows how an empty title field is filled:
    // category, client and item.
    expect(await rowsOn(page, 'auditLogs')).toMatchObject([
      { action_type: 'CREATE', target_title: '[실측/견적] OO카페 돌출간판' },
    ]);
  });

  test('what was saved, and a client that nobody typed, are left without a question', async () => {
    const page = await openStudio();
    await page.fill('#qsm-client', '하늘카페');
    await page.fill('.qsm-inp-name', '간판');
    await page.fill('.qsm-inp-price', '550000');
    await page.click('#btn-qsm-save-vault');
    // The quote is in the vault already when the title changes. Booking it carries the new title
    // back into the saved quote and makes that version 2, so nothing is left unsaved and Escape
    // closes without a question.
    await page.fill('#qsm-title', '전면간판 교체');
    await page.click('#btn-qsm-save-calendar');
    await says(page, '등록되었습니다');
    await page.keyboard.press('Escape');
    await page.locator('.quote-centre').waitFor({ state: 'detached' });
    expect(await vaultOn(page)).toMatchObject([{ title: '전면간판 교체', quote_data: { version: 2 } }]);

    // Here the client comes with the opening and isn't typed. If such a name counted as unsaved
    // work, closing would ask, and the next round would not find its own client in the field.
    for (const client of ['하늘카페', '푸른호텔', '바다횟집']) {
      await run(page, 'openQuoteStatementManagerModal', client);
      expect(await page.inputValue('#qsm-client')).toBe(client);
      await run(page, 'closeModal', 'quote-statement-manager-modal');
    }
  });

  test('a copied table without goods reaches the printed memo only if the user says so', async () => {
    const page = await openStudio();
    // The refusal runs first, since the memo has to be still empty after it. The two cells hold
    // names without a price or a quantity, so they can't become an item row.
    for (const [answer, memo] of [
      ['#app-confirm-cancel', ''],
      ['#app-confirm-ok', '박과장\t대성철강'],
    ] as const) {
      await page.evaluate(() => navigator.clipboard.writeText('박과장\t대성철강'));
      await page.getByText('엑셀 표 붙여넣기').click();
      await page.click(answer);
      // The click on the answer doesn't wait for the dialog to go. The next round opens the same
      // one and must not press a button of the old.
      await page.locator('#app-confirm-modal').waitFor({ state: 'detached' });
      await expect.poll(() => page.inputValue('#qsm-memo')).toBe(memo);
    }
  });

  test('the same total stands in the studio, on paper, in both texts, in the vault and on the job', async () => {
    const page = await openStudio();
    await page.fill('#qsm-client', 'OO카페');
    await page.click('#qsm-client-details > summary');
    await page.fill('#qsm-bizno', '1234567890');
    await page.selectOption('#qsm-category', '시공/설치');
    await page.click('#qsm-preset-tags >> text=+돌출간판');
    await page.locator('.qsm-inp-price:focus').pressSequentially('60만');
    await page.getByText('빈 품목 줄 추가').click();
    // The header row and the leading numbers are not goods. The first item has a size, a quantity
    // of 4 and a price of 25,000, which makes 100,000. The second has just a name and 7,005, which
    // is read as one piece at that price.
    await page.evaluate(() =>
      navigator.clipboard.writeText('No\t품명\n1\t시트\t1m\t4\t25,000\n2\t배너\t7,005'),
    );
    await page.getByText('엑셀 표 붙여넣기').click();
    // The third row is awaited because the paste runs after the click. The blank row added before
    // is not in the way: exactly three subtotals are expected below.
    await page.locator('.qsm-item-row').nth(2).waitFor();
    await page.selectOption('#qsm-vat-mode', 'exclusive');
    expect(await page.locator('.qsm-row-subtotal').allTextContents()).toEqual([
      '600,000원',
      '100,000원',
      '7,005원',
    ]);
    // 600,000 + 100,000 + 7,005 is 707,005. A tenth of that is 70,700.5, rounded up to 70,701, and
    // the total is 777,706. The later checks compare this one figure wherever it turns up, so
    // rounding at another step would show.
    expect(await page.textContent('#qsm-total-summary')).toBe(
      '공급가 707,005원 + VAT 70,701원 = 총 777,706원',
    );

    await run(page, 'copyFromQsmStudioTax');
    expect(await clipboardOf(page)).toMatch(
      /사업자등록번호: 123-45-67890\n• 대표자\/담당자명: \(미입력\).*품목명: 돌출간판 외 2건.*: 777,706원 \(부가세 별도/s,
    );
    await page.click('.studio-more');
    await page.getByText('A4 거래명세서 인쇄/PDF').click();
    expect((await readPaper(page)).total).toBe('₩ 777,706');
    // Neither the text for the tax office nor a printed statement puts a quote into the vault.
    expect(await vaultOn(page)).toEqual([]);

    // The second press comes before the first is answered for good. It must meet a draft that
    // names its job already, and update that one; two jobs would mean the sum is owed twice.
    await page.locator('#btn-qsm-save-calendar').dblclick();
    expect(await jobsOn(page)).toMatchObject([
      {
        title: '[시공/설치] OO카페 돌출간판 외 2건',
        amount: 777_706,
        payment_status: 'none',
        tax_invoice_status: 'unissued',
        vat_included: true,
        color: '#10b981',
      },
    ]);
    expect(await rowsOn(page, 'clients')).toMatchObject([
      { client_name: 'OO카페', biz_number: '123-45-67890' },
    ]);
    expect(await page.textContent('#qsm-kpi-total')).toBe('777,706원');
    await run(page, 'copyFromQsmStudioKakao');
    expect(await clipboardOf(page)).toContain('합계금액(VAT 포함): 777,706원');
    expect(await vaultOn(page), 'a job is not copied into the vault').toEqual([]);
    await page.click('#btn-qsm-save-vault');
    expect(await page.textContent('#qsm-vault-list')).toContain('공급가 707,005원 · 합계 777,706원');

    // The title was made from the fields and not typed, so a new category makes it anew and
    // changes the colour too. The list still holds one job, which shows that the save updated it.
    await page.selectOption('#qsm-category', 'A/S·점검');
    await page.click('#btn-qsm-save-calendar');
    await expect
      .poll(() => jobsOn(page))
      .toMatchObject([{ title: '[A/S·점검] OO카페 돌출간판 외 2건', color: '#ef4444' }]);
  });

  test('the price of a job that is planned without one is written into that', async () => {
    // The planned job is for the same party, has no price and lies a week ahead. That makes it a
    // likely home for the quote, and the save asks before it writes there.
    const planned = anEvent({ id: 'planned', title: '하늘카페 시공', start_date: addDays(TODAY, 7) });
    const page = await openStudio({ events: [{ ...planned, client_name: PARTY }] });
    await page.fill('#qsm-client', PARTY);
    await page.click('#qsm-preset-tags >> text=+돌출간판');
    await page.locator('.qsm-inp-price:focus').pressSequentially('60만');
    await page.selectOption('#qsm-payment-status', 'unpaid');
    await page.click('#btn-qsm-save-calendar');
    // With this answer the job keeps its id and its planned day, and takes the price and the
    // payment status from the studio. The list below must hold this one job, so none was made
    // beside it.
    await page.getByRole('button', { name: '그 일정에 적기' }).click();
    await expect
      .poll(() => jobsOn(page))
      .toMatchObject([
        { id: 'planned', start_date: planned.start_date, amount: 600_000, payment_status: 'unpaid' },
      ]);
  });

  test('Enter leads from cell to cell, and from a price to the next row', async () => {
    const page = await openStudio();
    await page.focus('.qsm-inp-name');
    for (const [at, cells] of [
      ['깃대', '5m', '2', '60000'],
      ['깃발', '1식', '1', '150000'],
      ['방수', '3mm', '80㎡', '45000'],
    ].entries()) {
      // Waiting for the focus in the name cell of this row proves that Enter on the last price has
      // led there. It also keeps the typing from going into the row above.
      await page.locator('.qsm-item-row').nth(at).locator('.qsm-inp-name:focus').waitFor();
      for (const cell of cells) {
        await page.keyboard.insertText(cell);
        await page.keyboard.press('Enter');
      }
    }
    await page.locator('.qsm-item-row').nth(3).locator('.qsm-inp-name:focus').waitFor();
    // An empty last row is left by no further one.
    for (let time = 0; time < 4; time++) await page.keyboard.press('Enter');
    // In the third row the quantity was typed with its unit: 80㎡ becomes the number 80, and the
    // unit moves into the spec as "3mm / ㎡". Comparing the whole list also checks its length, so a
    // fifth row would fail.
    expect(await page.evaluate('qsmItems')).toMatchObject([
      { name: '깃대', spec: '5m', qty: 2, unitPrice: 60_000 },
      { name: '깃발', spec: '1식', qty: 1, unitPrice: 150_000 },
      { name: '방수', spec: '3mm / ㎡', qty: 80, unitPrice: 45_000 },
      { name: '' },
    ]);
  });

  test('rows are cleared only after a question', async () => {
    const page = await openStudio();
    await run(page, 'addQsmItemRow', '간판', 1, 300_000);
    await run(page, 'addQsmItemRow', '배너', 1, 50_000);
    // Gives the filled rows and the rows on screen. Two items are written and a blank one follows,
    // hence 2 and 3. After clearing, one blank row is left to type into.
    const written = () => page.evaluate('[getQsmValidItems().length, qsmItems.length]');
    await page.click('text=🗑️ 비우기');
    await page.click('#app-confirm-cancel');
    expect(await written()).toEqual([2, 3]);
    await page.click('text=🗑️ 비우기');
    await page.click('#app-confirm-ok');
    await expect.poll(written).toEqual([0, 1]);
  });

  test('a part payment is shown, and stays when the job is saved', async () => {
    const job = anEvent({ amount: 100_000, paid_amount: 40_000, payment_status: 'partial' });
    const page = await openStudio({ events: [job] }, job.id);
    // The select has no value for a part payment. It shows the state under the value 'none', and
    // saving with that untouched must leave the 40,000 alone.
    expect(await page.locator('#qsm-payment-status option:checked').textContent()).toBe('🌓 부분입금');
    await run(page, 'saveQsmStudioToCalendar');
    const stored = await eventOn(page, job.id);
    expect(stored).toMatchObject({ payment_status: 'partial', paid_amount: 40_000 });
    // "Paid" was a mistake, and is taken back.
    for (const [status, paid_amount] of [
      ['paid', 100_000],
      ['unpaid', 40_000],
    ] as const) {
      await page.selectOption('#qsm-payment-status', status);
      await run(page, 'saveQsmStudioToCalendar');
      expect(await eventOn(page, job.id)).toMatchObject({ paid_amount });
    }

    // A colleague books the rest, which is taken back here.
    const paid = { payment_status: 'paid', paid_amount: 100_000 };
    // This time the full payment comes from elsewhere and not from a choice in this studio. Taking
    // it back therefore leaves 0, not the deposit of 40,000 as in the loop above, and needs a
    // confirmation.
    await run(page, 'batchUpsertToCloud', 'cal_events', [{ ...stored, ...paid }]);
    const shown = page.locator('#qsm-payment-status option:checked');
    // An option inside a closed select doesn't count as visible for Playwright, so the wait is for
    // its being attached. The studio must have taken in the colleague's payment before the test
    // changes it.
    await shown.filter({ hasText: '수금완료' }).waitFor({ state: 'attached' });
    await page.selectOption('#qsm-payment-status', 'unpaid');
    // The save isn't awaited here because it waits for the answer itself. Awaiting it before the
    // click would block the test.
    const saving = run(page, 'saveQsmStudioToCalendar');
    await page.click('text=그래도 바꾸기');
    await saving;
    expect(await eventOn(page, job.id)).toMatchObject({ payment_status: 'unpaid', paid_amount: 0 });
  });

  test('a discount on a job that was paid says what becomes of the rest', async () => {
    const items = [{ name: '간판', qty: 1, unitPrice: 100_000 }];
    const paid = { amount: 100_000, paid_amount: 100_000, payment_status: 'paid', client_name: '미소치과' };
    const job = anEvent({ ...paid, quote_data: { items, files: [], memo: '', vatMode: 'inclusive' } });
    const page = await openStudio({ events: [job] }, job.id);
    // The job was paid with 100,000 and now costs 80,000. The payment isn't cut: the 20,000 above
    // the new price is kept as a deposit, and the toast says what to do if it was given back.
    await page.fill('.qsm-inp-price', '80000');
    await run(page, 'saveQsmStudioToCalendar');
    await says(page, '20,000원 많아 선입금으로 남았습니다. 돌려주었으면 받은 금액에서도');
  });

  test('a quote keeps its total and number after its first output has registered the client', async () => {
    const page = await openStudio();
    await page.fill('#qsm-client', '새한빛');
    await page.click('#qsm-client-details > summary');
    await page.fill('#qsm-phone', '010-1234-5678');
    await page.click('#qsm-preset-tags >> text=+돌출간판');
    await page.locator('.qsm-inp-price:focus').pressSequentially('100만');
    // The first round registers the client and saves the quote, and the second finds both there.
    // The same total and the same number in both rounds mean that the new client record changed no
    // price and that no second quote was made.
    for (let time = 0; time < 2; time++) {
      // Emptied first, so that the second round can't pass on the text which the first one left.
      await page.evaluate(() => navigator.clipboard.writeText(''));
      await run(page, 'copyFromQsmStudioKakao');
      expect(await clipboardOf(page)).toContain('합계금액(VAT 포함): 1,000,000원');
      await run(page, 'printFromQsmStudio');
      const paper = await readPaper(page);
      expect(paper.total).toBe('₩ 1,000,000');
      expect(paper.text).toContain(`QT-${TODAY.slice(0, 4)}-0001`);
    }
    const [saved] = await vaultOn(page);
    // After the reset nothing of the document is left in the studio, so the total that follows
    // comes from the saved quote.
    await run(page, 'resetQsmStudio');
    await run(page, 'loadSavedQuoteFromVault', saved!.id);
    expect(await page.textContent('#qsm-total-summary')).toContain('합계 1,000,000원');
    await run(page, 'promoteVaultQuoteToCalendar', saved!.id);
    expect(await jobsOn(page)).toMatchObject([{ amount: 1_000_000 }]);
  });

  test('a quote that went out to a short name is asked about when it is saved, and then follows its client', async () => {
    const page = await openStudio({
      clients: [aClient({ client_name: '새한빛사인', biz_number: '2208162517' })],
    });
    // The typed name is only the beginning of the registered one, so the quote is printed without
    // that client's details and at 100,000. Saving then asks whom it is for.
    await page.fill('#qsm-client', '새한빛');
    await page.click('#qsm-client-details > summary');
    await page.fill('#qsm-phone', '010-1234-5678');
    await page.fill('.qsm-inp-name', '배너');
    await page.fill('.qsm-inp-price', '100000');
    await run(page, 'printFromQsmStudio');
    expect((await readPaper(page)).total).toBe('₩ 100,000');
    await page.selectOption('#qsm-payment-status', 'unpaid');
    await page.click('#btn-qsm-save-calendar');
    await page.getByRole('button', { name: '새한빛사인', exact: true }).click();
    await says(page, '달력');
    const client_name = '새한빛사인';
    // With the registered client chosen, 10% VAT is added to the 100,000, and the title is made
    // with the full name. The saved quote follows to the same client, and the short name doesn't
    // become a second client.
    expect(await jobsOn(page)).toMatchObject([
      { client_name, amount: 110_000, title: '[실측/견적] 새한빛사인 배너' },
    ]);
    expect(await vaultOn(page)).toMatchObject([{ client_name }]);
    expect(await rowsOn(page, 'clients')).toHaveLength(1);
  });

  test('where an agreed amount differs from the rows, the paper names the difference', async () => {
    // The rows come to 1,000,000 but 900,000 was agreed. The agreed amount is the total, and the
    // paper has a discount of -100,000 so that its lines add up to it.
    const items = [{ name: '돌출간판', qty: 1, unitPrice: 1_000_000 }];
    const job = anEvent({ id: 'agreed', amount: 900_000, quote_data: quoteData(items) });
    const page = await openStudio({ events: [job] }, 'agreed');
    expect(await page.textContent('#qsm-total-summary')).toContain('합계 900,000원');
    for (const print of ['printFromQsmStudio', 'openEventQuotePrintById']) {
      // The studio prints what it has open and takes no id. The other command prints the stored
      // job by its id. Both must give the same paper.
      await (print === 'printFromQsmStudio' ? run(page, print) : run(page, print, 'agreed'));
      const paper = await readPaper(page);
      expect(paper.total).toBe('₩ 900,000');
      expect(paper.text).toMatch(/할인.*-100,000/s);
    }

    // Its saved quote offers the same, whenever it is opened.
    await run(page, 'saveQsmToQuoteVault');
    await run(page, 'loadSavedQuoteFromVault', (await vaultOn(page))[0]!.id);
    expect(await page.textContent('#qsm-total-summary')).toContain('합계 900,000원');

    // With other rows, what the client was let off isn't in the total any more.
    await page.fill('.qsm-inp-price', '1100000');
    await page.getByText('합의 금액 900,000원 대신').waitFor();
    await run(page, 'saveQsmToQuoteVault');
    await page.getByText('합의 금액 900,000원 대신').waitFor({ state: 'detached' });
  });

  test("a client's details fill the gaps, never those of a client with a longer name, and survive a save", async () => {
    const page = await openStudio({
      clients: [
        aClient({ client_name: '하늘', biz_number: '111-11-11111', manager_name: '남' }),
        aClient({
          client_name: '하늘카페',
          manager_name: '김하늘',
          email: 'a@b.kr || 음식',
          contact_phone: '02-1',
          memo: '단골',
        }),
      ],
    });
    await page.click('#qsm-client-details > summary');
    await page.fill('#qsm-phone', '010-2');
    // Typed letter by letter, the name passes through the shorter one, which is a client too. That
    // one's business number must not stay behind, so the number is expected to be empty at the
    // end.
    await page.locator('#qsm-client').pressSequentially('하늘카페');
    await page.press('#qsm-client', 'Tab');
    const values = ['bizno', 'manager', 'email', 'biztype', 'phone'].map((id) =>
      page.inputValue(`#qsm-${id}`),
    );
    // The phone number typed beforehand wins over the one on record. The email column holds the
    // address and the business type in one text, parted by "||", and the studio shows them in two
    // fields.
    expect(await Promise.all(values)).toEqual(['', '김하늘', 'a@b.kr', '음식', '010-2']);

    // Called without its argument, the command leaves what is on record: neither the emptied
    // address nor the other business type gets into the client, and the typed phone number doesn't
    // either. The button of the form passes true.
    await page.fill('#qsm-email', '');
    await page.fill('#qsm-biztype', '카페');
    await run(page, 'saveQsmClientToCrm');
    expect((await rowsOn(page, 'clients')).filter((row) => row.client_name === '하늘카페')).toMatchObject([
      { email: 'a@b.kr || 음식', contact_phone: '02-1', memo: '단골' },
    ]);
  });

  test('rows that are for nobody yet stay between openings, and go to the next client', async () => {
    const page = await openStudio();
    // The rows are filled in without a client. Closing the studio keeps them, and the next
    // opening, which names a client, puts them into a job for that one.
    await page.fill('.qsm-inp-name', '어닝');
    await page.fill('.qsm-inp-price', '550000');
    await run(page, 'closeModal', 'quote-statement-manager-modal');
    await run(page, 'openQuoteStatementManagerModal', '바다횟집');
    await run(page, 'saveQsmStudioToCalendar');
    expect(await jobsOn(page)).toMatchObject([{ client_name: '바다횟집', amount: 550_000 }]);
  });

  test('stays shut without the finance right', async () => {
    const page = await openStudio({ role: 'staff' });
    expect(await page.isVisible('#quote-statement-manager-modal')).toBe(false);
  });
});

describe('saving a loaded job', () => {
  // BILLED is spread over PAID where a job is to lose its payment but keep its amount. The order
  // of the two spreads decides that.
  const PAID = { amount: 110_000, payment_status: 'paid', paid_amount: 110_000, paid_at: '2026-03-02' };
  const BILLED = { payment_status: 'unpaid', paid_amount: 0, paid_at: null };

  // A case has a name, the books, the changes made in the studio and a part of the expected
  // result. The first row of the books is the job that is loaded; others are vouchers around it.
  // The remainder follows from amount and payment: 110,000 with a deposit of 30,000 leaves 80,000
  // when billed, and a paid 110,000 leaves 10,000 once the price is 120,000. "Billed" and "unpaid"
  // take back a payment in full but not a deposit.
  test.each<[string, CalendarEvent[], { price?: number; status?: string }, object]>([
    [
      'a billed amount gets its VAT only once',
      [anEvent({ amount: 1_000_004, vat_included: true })],
      {},
      { amount: 1_000_004, payment_status: 'unpaid' },
    ],
    [
      'a discount, though it has no name, counts but is not all that is billed',
      [anEvent({ amount: 500_000, quote_data: quoteData([{ name: '', qty: 1, unitPrice: -50_000 }]) })],
      {},
      { amount: 500_000 },
    ],
    [
      'the quote for a site visit is no debt, as the select says',
      [anEvent({ client_name: '하늘카페', quote_data: quoteData([{ name: '간판', qty: 1, unitPrice: 0 }]) })],
      { price: 220_000 },
      { amount: 220_000, payment_status: 'none' },
    ],
    [
      "a statement's figures and payment follow",
      booksOf(aDocument('sales', 110_000)),
      { price: 220_000, status: 'paid' },
      {
        amount: 220_000,
        paid_at: TODAY,
        ledger: { supplyAmount: 200_000, vatAmount: 20_000, unpaidAmount: 0 },
      },
    ],
    [
      'a paid job keeps its payment and the day of it',
      [anEvent(PAID)],
      { price: 120_000 },
      { paid_amount: 110_000, paid_at: '2026-03-02', ledger: { unpaidAmount: 10_000 } },
    ],
    [
      'billed takes a payment in full back',
      [anEvent(PAID)],
      { status: 'billed' },
      { payment_status: 'billed', paid_amount: 0, paid_at: null, ledger: { unpaidAmount: 110_000 } },
    ],
    [
      'billed leaves a deposit',
      [anEvent({ ...PAID, payment_status: 'partial', paid_amount: 30_000 })],
      { status: 'billed' },
      { paid_amount: 30_000, ledger: { unpaidAmount: 80_000 } },
    ],
    [
      'what was billed by mistake is an offer again',
      [
        anEvent({
          ...PAID,
          ...BILLED,
          quote_data: quoteData([{ name: '간판', qty: 1, unitPrice: 110_000 }]),
        }),
      ],
      { status: 'none' },
      { amount: 110_000, payment_status: 'none', paid_amount: 0 },
    ],
    [
      'a part payment stays',
      [anEvent({ ...PAID, payment_status: 'partial', paid_amount: 30_000 })],
      { price: 120_000 },
      { payment_status: 'partial', ledger: { unpaidAmount: 90_000 } },
    ],
    [
      "what a voucher paid doesn't grow with the price",
      booksOf(aDocument('sales', 110_000), aDocument('collection', 110_000)),
      { price: 150_000 },
      { ledger: { paidAmount: 110_000, unpaidAmount: 40_000 } },
    ],
    [
      'a voucher keeps its money',
      booksOf(aDocument('collection', 50_000)),
      { price: 1, status: 'unpaid' },
      { amount: 0, ledger: { paidAmount: 50_000, unallocatedCredit: 50_000 } },
    ],
  ])('%s', async (_, events, { price, status }, expected) => {
    const { id } = events[0]!;
    const page = await openStudio({ events }, id);
    // A case without a price or a status leaves that field untouched, which is a case of its own:
    // saving an unchanged job must not change its money.
    if (price) await page.fill('.qsm-inp-price', String(price));
    if (status) await page.selectOption('#qsm-payment-status', status);
    expect(await run(page, 'saveQsmStudioToCalendar')).toBe(true);
    const saved = await eventOn(page, id);
    // The figures worked out from the saved row are put beside its columns, so one expectation can
    // name both. A case lists just the fields it is about.
    expect({ ...saved, ledger: getSalesStatementDetails(saved) }).toMatchObject(expected);
  });

  test('a payment that was booked meanwhile stays', async () => {
    const job = anEvent({ amount: 110_000, payment_status: 'unpaid' });
    const page = await openStudio({ events: [job] }, job.id);
    // The payment is booked after the studio has loaded the job as unpaid. Nobody touched the
    // select, so the save must take the newer state and not write back the one it loaded.
    await run(page, 'toggleEventPaymentPaid', job.id);
    await run(page, 'saveQsmStudioToCalendar');
    expect(await eventOn(page, job.id)).toMatchObject({ payment_status: 'paid', paid_amount: 110_000 });
  });

  test('a job that a colleague has deleted comes back with its deposit, or not at all', async () => {
    const job = anEvent({ amount: 110_000, payment_status: 'partial', paid_amount: 30_000 });
    const page = await openStudio({ events: [job] }, job.id);
    // Only the stored row is marked as deleted; the studio still has the job open with its id. The
    // next save finds it in the trash and asks whether to bring it back.
    await run(page, 'batchUpsertToCloud', 'cal_events', [{ ...job, is_deleted: true }]);
    await page.fill('#qsm-memo', '야간 시공');
    await page.click('#btn-qsm-save-calendar');
    // Refusing ends the save and leaves the job deleted. The second press asks again, and the
    // restored job has its old id and the deposit of 30,000, not a fresh unpaid state.
    await page.click('#app-confirm-cancel');
    expect(await jobsOn(page)).toEqual([]);
    await page.click('#btn-qsm-save-calendar');
    await page.getByText('되살려 저장').click();
    await expect.poll(() => jobsOn(page)).toMatchObject([{ id: job.id, paid_amount: 30_000 }]);
  });

  test.each([undefined, 120_000])(
    '"billed" in the place of a mistaken "paid" brings the deposit back (%s)',
    async (price) => {
      const job = anEvent({ amount: 110_000, payment_status: 'partial', paid_amount: 30_000 });
      const page = await openStudio({ events: [job] }, job.id);
      // "Paid" is saved first and raises the payment to the full 110,000. "Billed" then has to
      // return to the 30,000 received before, and the second run changes the price in the same
      // step to show that this doesn't depend on an equal amount.
      for (const status of ['paid', 'billed']) {
        if (price && status === 'billed') await page.fill('.qsm-inp-price', String(price));
        await page.selectOption('#qsm-payment-status', status);
        await run(page, 'saveQsmStudioToCalendar');
      }
      expect(await eventOn(page, job.id)).toMatchObject({ amount: price ?? 110_000, paid_amount: 30_000 });
    },
  );
});

describe('the vault', () => {
  // A saved quote has 0 in its amount and the offered sum in quote_data.totalAmount, so it isn't
  // owed. The given fields are spread last and can replace the rows or the total; the columns do
  // the same for the row around them.
  const savedQuote = (fields: object, columns: Partial<CalendarEvent> = {}) =>
    anEvent({
      title: '간판',
      client_name: '하늘카페',
      payment_status: 'quote_draft',
      amount: 0,
      quote_data: {
        ...quoteData([{ unitPrice: 330_000, name: '간판' }]),
        isSavedQuoteVault: true,
        totalAmount: 330_000,
        ...fields,
      },
      ...columns,
    });

  test('whoever bills the second quote for a work is told that the first is still billed', async () => {
    const quote = (quoteNo: string, title: string, price: number) =>
      savedQuote(
        { ...quoteData([{ unitPrice: price, name: '간판' }]), quoteNo, totalAmount: price },
        { id: quoteNo, title },
      );
    const page = await openStudio({
      events: [
        quote('QT-1', '간판 A안', 330_000),
        quote('QT-2', '간판 B안', 250_000),
        quote('QT-3', '명함', 20_000),
      ],
    });
    // The business card quote goes second, to show that another work for the same client brings no
    // warning. The other sign quote does, though its price differs: 250,000 against the 330,000
    // that is billed already.
    for (const [id, title, note] of [
      ['QT-1', '간판 A안', false],
      ['QT-3', '명함', false],
      ['QT-2', '간판 B안', true],
    ] as const) {
      await run(page, 'promoteVaultQuoteToCalendar', id);
      await says(page, `${title} 내역이 달력`);
      // Looks at the latest toast alone, since those of the earlier rounds may still be there. The
      // line before has waited until it is this quote's own.
      expect((await toastsOn(page)).at(-1)?.includes('간판 A안 330,000원이 미수로 이미 있습니다')).toBe(note);
    }
  });

  test('printing keeps a quote, a change makes a version, and the one before can be brought back', async () => {
    const page = await openStudio({
      events: [
        savedQuote({ quoteNo: 'QT-2026-0007' }, { is_deleted: true }),
        savedQuote({ quoteNo: 'QT-2025-0031' }, { is_deleted: true }),
      ],
    });
    // Number, version, total and the totals of the earlier versions of the first quote in the
    // list. The deleted quotes are in that list too and are expected behind the new one.
    const versions = async () => {
      const { quoteNo, version, totalAmount, versionHistory } = getEventQuoteData((await vaultOn(page))[0]);
      return [
        quoteNo,
        version,
        totalAmount,
        (versionHistory as { totalAmount: number }[]).map((each) => each.totalAmount),
      ];
    };
    async function print() {
      await run(page, 'printFromQsmStudio');
      await readPaper(page);
    }
    await page.fill('.qsm-inp-name', '현수막');
    await page.fill('.qsm-inp-price', '100');
    await print();
    await page.fill('#qsm-title', '제목만 바꿈');
    await print();
    // The number 0007 of the current year is taken, though its quote is deleted, so this one gets
    // 0008. The 0031 belongs to another year and doesn't count. Two prints gave one version: a
    // changed title alone makes no new one, and the stored title stays as it was.
    expect(await versions()).toEqual(['QT-2026-0008', 1, 100, []]);
    expect((await vaultOn(page))[0]).toMatchObject({
      title: '현수막',
      client_name: '미지정 고객',
      amount: 0,
    });

    await page.fill('.qsm-inp-price', '200');
    await print();
    await page.fill('.qsm-inp-price', '300');
    // Two saves at the same moment must count as one. The 200 was printed as version 2, so the 300
    // becomes version 3 and not 4.
    await page.evaluate('Promise.all([saveQsmToQuoteVault(), saveQsmToQuoteVault()])');
    await page.getByRole('button', { name: '이전 v2' }).click();
    expect(await page.inputValue('.qsm-inp-price')).toBe('200');
    expect(await page.inputValue('#qsm-client')).toBe('');
    expect(await versions()).toEqual(['QT-2026-0008', 3, 300, [100, 200]]);
    await page.getByText('보관함 수정저장 (v4)').click();
    // While it saves, it takes no other press.
    await says(page, 'v4 버전으로 보관함에 저장되었습니다');
    // The old price returns as version 4, and the 300 stays in the history. Going back therefore
    // loses nothing.
    expect(await versions()).toEqual(['QT-2026-0008', 4, 200, [100, 200, 300]]);

    await page.click('.studio-more');
    await page.click('#btn-qsm-save-vault-new');
    // The separate save takes the next number and starts again at version 1 with an empty history,
    // though its rows come from the loaded quote.
    await expect.poll(versions).toEqual(['QT-2026-0009', 1, 200, []]);
  });

  test('each press of the save button is a version, of which fifteen earlier ones are kept; copying an unchanged quote is none', async () => {
    // The quote starts at version 16 with the fifteen earlier ones, which fills the history to its
    // limit.
    const versionHistory = Array.from({ length: 15 }, (_, n) => ({ version: n + 1 }));
    const quote = savedQuote({ version: 16, versionHistory });
    const page = await openStudio({ events: [quote] }, quote.id);
    await run(page, 'copyFromQsmStudioKakao');
    await run(page, 'autoSaveCurrentQsmToVaultIfNeeded');
    expect(await eventOn(page, quote.id)).toMatchObject({ quote_data: { version: 16 } });
    await page.selectOption('#qsm-quote-stage', '견적발송');
    await run(page, 'saveQsmToQuoteVault');
    expect(await eventOn(page, quote.id)).toMatchObject({
      quote_data: { version: 17, quoteStage: '견적발송' },
    });
    // Version 16 joins the history when 17 is saved, so the oldest has to go: fifteen are left,
    // from 2 to 16.
    const kept = getEventQuoteData(await eventOn(page, quote.id))['versionHistory'] as { version: number }[];
    expect([kept.length, kept[0]!.version, kept.at(-1)!.version]).toEqual([15, 2, 16]);
  });

  test("promoting makes one unpaid job, whatever was in the studio, and a new one when it's in the trash", async () => {
    const paid = anEvent({ amount: 1000, payment_status: 'paid' });
    const trashed = anEvent({ is_deleted: true });
    // The quote is linked to a job in the trash, while a different, paid job is open in the
    // studio. Promoting must neither revive the first nor write into the second.
    const quote = savedQuote({ linkedEventId: trashed.id });
    const page = await openStudio({ events: [paid, trashed, quote] }, paid.id);
    await run(page, 'promoteVaultQuoteToCalendar', quote.id);
    const reached = { start_date: '2026-03-20', end_date: '2026-03-21', category: '시공/설치' };
    // The new job gets other days and another category before the quote is promoted again. The
    // second promotion has to find this job by its link and keep what was changed in it.
    await run(page, 'batchUpsertToCloud', 'cal_events', [{ ...(await jobsOn(page))[0], ...reached }]);
    await run(page, 'promoteVaultQuoteToCalendar', quote.id);
    const jobs = await jobsOn(page);
    expect(jobs).toMatchObject([
      { ...reached, amount: 330_000, payment_status: 'unpaid', paid_amount: 0 },
      { id: paid.id },
    ]);
    // The job's quote data must not have the mark of a saved quote, or the job could be taken for
    // one. The quote in turn now names the new job instead of the deleted one.
    expect(getEventQuoteData(jobs[0]).isSavedQuoteVault).toBeUndefined();
    expect((await eventOn(page, quote.id)).quote_data).toMatchObject({
      linkedEventId: jobs[0]!.id,
      quoteStage: '계약확정',
    });
    // Saving a new price in the vault changes the quote but not the job made from it, and the
    // toast says so.
    await page.getByLabel('단가(원)').first().fill('400000');
    await run(page, 'saveQsmToQuoteVault');
    await says(page, '달력·장부의 작업은 330,000원 그대로입니다');
  });

  test('what is agreed on later is ordered that day, unless the quote has a day that somebody chose', async () => {
    // The day tells the three apart. Where it is the day the quote was written, nobody chose it,
    // and the order takes the day of the agreement. The second quote was written a week after the
    // day it has, so somebody set that day and it stays.
    const written = savedQuote({}, { start_date: '2026-02-20', created_at: '2026-02-20T01:00:00.000Z' });
    const chosen = savedQuote({}, { start_date: '2026-02-20', created_at: '2026-02-27T01:00:00.000Z' });
    const opened = savedQuote({}, { start_date: '2026-02-20', created_at: '2026-02-20T02:00:00.000Z' });
    const page = await openStudio({ events: [written, chosen, opened] });
    for (const [quote, date] of [
      [written, TODAY],
      [chosen, '2026-02-20'],
    ] as const) {
      await run(page, 'promoteVaultQuoteToCalendar', quote.id);
      const { linkedEventId } = getEventQuoteData(await eventOn(page, quote.id));
      expect((await eventOn(page, String(linkedEventId))).start_date).toBe(date);
    }
    // The order has its own day, and the quote keeps the one on which it was written.
    expect((await eventOn(page, written.id)).start_date).toBe('2026-02-20');

    // The same rule by the other way: the quote is opened, set to unpaid and saved from the
    // studio, without promoting it from the list.
    await run(page, 'loadSavedQuoteFromVault', opened.id);
    await page.selectOption('#qsm-payment-status', 'unpaid');
    await run(page, 'saveQsmStudioToCalendar');
    const agreed = getEventQuoteData(await eventOn(page, opened.id));
    expect((await eventOn(page, String(agreed.linkedEventId))).start_date).toBe(TODAY);
    expect(agreed).toMatchObject({ quoteStage: '계약확정' });
  });

  test('a quote that is agreed on in the list is owed once it is on the calendar, also when it is opened again', async () => {
    const quotes = ['하늘카페', '별빛약국'].map((client_name) =>
      savedQuote({ quoteStage: '견적발송' }, { client_name }),
    );
    const page = await openStudio({ events: quotes }, quotes[0]!.id);
    // The first quote is open in the studio while its stage changes in the list, and the second
    // one isn't. Both must end as unpaid, so the open studio has to learn of the stage, and
    // loading must take it from the quote.
    for (const { id } of quotes) await run(page, 'cycleVaultQuoteStage', id);
    await run(page, 'saveQsmStudioToCalendar');
    await run(page, 'loadSavedQuoteFromVault', quotes[1]!.id);
    await run(page, 'saveQsmStudioToCalendar');
    expect((await jobsOn(page)).map((job) => job.payment_status)).toEqual(['unpaid', 'unpaid']);
  });

  test('a new price for an old quote is offered from today on, and ordered when it is agreed on', async () => {
    const written = savedQuote({}, { start_date: '2026-01-20', created_at: '2026-01-20T01:00:00.000Z' });
    const page = await openStudio({ events: [written] }, written.id);
    // Printed again unchanged, the quote has its old day. With a new price it is a new offer and
    // gets today's.
    await run(page, 'printFromQsmStudio');
    expect((await readPaper(page)).text).toContain('2026-01-20');
    await page.getByLabel('단가(원)').first().fill('400000');
    await run(page, 'printFromQsmStudio');
    expect((await readPaper(page)).text).toContain(TODAY);

    const ordered = addDays(TODAY, 3);
    // The clock moves on three days between offer and agreement, so that the day of the order can
    // be told from that of the new price.
    await page.clock.setSystemTime(`${ordered}T09:00:00+09:00`);
    await run(page, 'promoteVaultQuoteToCalendar', written.id);
    const linkedEventId = String(getEventQuoteData(await eventOn(page, written.id)).linkedEventId);
    expect((await eventOn(page, linkedEventId)).start_date).toBe(ordered);

    // Once that order is paid, another price is the offer for the next one.
    await run(page, 'toggleEventPaymentPaid', linkedEventId);
    const later = addDays(TODAY, 40);
    await page.clock.setSystemTime(`${later}T09:00:00+09:00`);
    await run(page, 'loadSavedQuoteFromVault', written.id);
    await page.getByLabel('단가(원)').first().fill('420000');
    await run(page, 'printFromQsmStudio');
    expect((await readPaper(page)).text).toContain(later);
  });

  test("a quote that is taken over for another client leaves the first one's job alone", async () => {
    const job = anEvent({
      client_name: '하늘카페',
      amount: 330_000,
      paid_amount: 330_000,
      payment_status: 'paid',
    });
    const quote = savedQuote({ linkedEventId: job.id });
    const page = await openStudio({ events: [job, quote] }, quote.id);
    await page.fill('#qsm-client', '바다횟집');
    await page.click('.studio-more');
    await page.click('#btn-qsm-save-vault-new');
    // The list now holds the quote and its copy, and the copy is the one with another id. It must
    // not have inherited the link to the first client's job.
    const copy = (await vaultOn(page)).find(({ id }) => id !== quote.id)!;
    await run(page, 'promoteVaultQuoteToCalendar', copy.id);
    // An unchanged updated_at shows that the first job wasn't written to at all, which equal
    // amounts alone would not prove.
    expect(await jobsOn(page)).toMatchObject([
      { client_name: '바다횟집', amount: 330_000, payment_status: 'unpaid' },
      { client_name: '하늘카페', updated_at: job.updated_at },
    ]);
  });

  test('a price that was offered with VAT included stays on paper and on the job, whatever the client prefers', async () => {
    const page = await openStudio({
      clients: [aClient({ client_name: '하늘카페', biz_number: '123-45-67890' })],
    });
    await page.fill('#qsm-client', '하늘카페');
    await page.fill('.qsm-inp-price', '330000');
    // The mode is picked by hand here. The client has a business number, yet the 330,000 must stay
    // what was offered; with VAT on top it would be 363,000.
    await page.selectOption('#qsm-vat-mode', 'none');
    await page.selectOption('#qsm-vat-mode', 'inclusive');
    const { id } = await run<CalendarEvent>(page, 'saveQsmToQuoteVault');
    await run(page, 'loadSavedQuoteFromVault', id);
    expect(await page.inputValue('#qsm-vat-mode')).toBe('inclusive');
    // Emptied so that the paper and the job are made from the saved quote and not from what is
    // still open.
    await run(page, 'resetQsmStudio');
    await run(page, 'printSavedVaultQuote', id);
    expect((await readPaper(page)).total).toBe('₩ 330,000');
    await run(page, 'promoteVaultQuoteToCalendar', id);
    expect(await jobsOn(page)).toMatchObject([{ amount: 330_000 }]);
  });

  test('stages filter the list, and after a deletion the next save is a new quote', async () => {
    const quote = savedQuote({ quoteNo: 'QT-2026-0001', quoteStage: '보류' });
    const page = await openStudio({ events: [quote] }, quote.id);
    await page.click('#qsm-vault-stage-tabs >> text=보류');
    // The chip moves the quote on from 보류, the last stage, to 상담중, the first. It drops out of the
    // filtered list, and the studio follows because it has the same quote open.
    await page.click('#qsm-vault-list .status-chip');
    await page.getByText('선택한 상태/검색어에 해당하는').waitFor();
    expect(await page.inputValue('#qsm-quote-stage')).toBe('상담중');

    const deleting = run(page, 'deleteVaultQuote', quote.id);
    await page.click('#app-confirm-ok');
    await deleting;
    await run(page, 'saveQsmToQuoteVault');
    // The next save must not write into the deleted quote. It makes a new one, and the number 0001
    // stays taken.
    expect(await vaultOn(page)).toMatchObject([
      { quote_data: { quoteNo: 'QT-2026-0002' } },
      { is_deleted: true },
    ]);
  });
});

describe('the list', () => {
  const sale = { client_name: '하늘카페', payment_status: 'unpaid' };
  // Two at 50,000 without VAT come to 100,000, and the tax makes it the stored 110,000. The title
  // doesn't contain "LED", which the search below relies on.
  const net = anEvent({
    ...sale,
    title: '채널',
    start_date: '2026-03-07',
    amount: 110_000,
    quote_data: quoteData([{ name: 'LED 채널', qty: 2, unitPrice: 50_000 }], 'exclusive'),
  });
  const lump = anEvent({
    ...sale,
    title: '[시공/설치] 어닝',
    start_date: '2025-12-10',
    amount: 220_000,
    tax_invoice_status: 'issued',
  });
  const unbilled = anEvent({
    title: '시트',
    start_date: '2025-12-09',
    // Its material is bought already.
    expense_amount: 40_000,
    quote_data: { ...quoteData([{ name: '시트', unitPrice: 300_000 }]), isSalesStatement: true },
  });
  // A payment received, not a sale. It is listed among the documents but adds nothing to the sums
  // of what was sold or is owed.
  const [voucher] = booksOf(aDocument('collection', 50_000, { party: '바다횟집', date: '2026-02-01' }));
  const events = [
    lump,
    net,
    unbilled,
    voucher!,
    aDocument('purchase', 9000),
    anEvent({ title: '회식', category: '개인' }),
  ];
  const listedOn = async (page: Page) =>
    (await run<CalendarEvent[]>(page, 'getFilteredQsmEvents')).map(({ id }) => id);

  test('tabs, period and search', async () => {
    const page = await openStudio({ events });
    // Newest first. The purchase and the private event are left out.
    expect(await listedOn(page)).toEqual([net.id, voucher!.id, lump.id, unbilled.id]);
    const figures = () => page.locator('.document-list .kpi-value').allTextContents();
    // The sales are 110,000 + 220,000 + 300,000. The 300,000 is not billed yet, so 330,000 is
    // owed. One job waits for its tax invoice, as the other billed one has it.
    await expect.poll(figures).toEqual(['총 4건', '630,000원', '330,000원', '1건']);
    await page.getByText('⏳ 계산서 미발행').click();
    expect(await listedOn(page)).toEqual([net.id]);
    // The chip marks the invoice as issued, so the job leaves the tab that shows those without
    // one.
    await page.click('#qsm-history-list .status-chip');
    await page.getByText('조건에 해당하는 견적·거래명세 내역이 없습니다.').waitFor();
    await page.getByText('📋 전체 내역').click();
    await page.selectOption('#qsm-period-filter', 'recent_3m');
    // The two oldest jobs are a day apart, on either side of where the three months begin, which
    // checks the limit to the day.
    expect(await listedOn(page)).toEqual([net.id, voucher!.id, lump.id]);
    // The search ignores the leading blank and the case, and finds the word in a row of the quote.
    await page.fill('#qsm-search-input', ' led');
    expect(await listedOn(page)).toEqual([net.id]);
  });

  test('the client filter offers every client, by revenue, and no supplier', async () => {
    const jobs = Array.from({ length: 130 }, (_, n) => anEvent({ client_name: `가게 ${n}`, amount: n + 1 }));
    const bought = anEvent({ client_name: '대한아크릴', payment_status: 'expense', expense_amount: 9000 });
    const page = await openStudio({ events: [...jobs, bought] });
    await page.focus('#qsm-client-filter');
    // The first option isn't a client, so the one at index 130 is the last of the 130 clients. The
    // supplier would come on top of these and is expected to be missing.
    await page.locator('#qsm-client-filter option').nth(130).waitFor({ state: 'attached' });
    const options = await page.locator('#qsm-client-filter option').allTextContents();
    expect([options[1], options.at(-1)]).toEqual(['가게 129 (1건)', '가게 0 (1건)']);
  });

  test('a selection outlives the filter, prints at its sum, and is settled without touching a voucher', async () => {
    const page = await openStudio({ events });
    await page.selectOption('#qsm-client-filter', '하늘카페');
    await page.check('#qsm-select-all-chk');
    await page.selectOption('#qsm-client-filter', '바다횟집');
    await page.check('#qsm-select-all-chk');
    // Two jobs of the first client and the other client's voucher are selected. The voucher counts
    // as the third document but adds no sum: 110,000 + 220,000.
    expect(await page.textContent('#qsm-selected-summary')).toContain('3건 선택됨 (선택 합계: 330,000원)');

    await page.getByText('선택 건 합산 거래명세서 발행').click();
    const paper = await readPaper(page);
    expect(paper.total).toBe('₩ 330,000');
    // The job without rows stands with its title and whole amount. The one with rows has its unit
    // price with VAT, 55,000, so that 2 of them make the 110,000 it is owed at. The older job
    // comes first.
    expect(paper.text).toMatch(/어닝\s+12-10 시공\/내역.*LED 채널\s+03-07 작업\s+2 식\s+55,000\s+110,000/s);
    await run(page, 'copyConsolidatedFromQsmKakao');
    expect(await clipboardOf(page)).toMatch(/2\. \[03-07\] LED 채널.*330,000원/s);

    await runAgreed(page, 'settleSelectedFromQsm');
    // Three are selected but two are settled, because a voucher isn't something to be paid. Its
    // 50,000 must be the same afterwards.
    expect(await toastsOn(page)).toContainEqual(expect.stringContaining('선택한 2건이 일괄 수금완료'));
    expect(await eventOn(page, lump.id)).toMatchObject({ payment_status: 'paid', paid_amount: 220_000 });
    expect(getSalesStatementDetails(await eventOn(page, voucher!.id)).paidAmount).toBe(50_000);
  });
});

test('a discount on one of several jobs is called one', async () => {
  const quote_data = quoteData([{ name: '시트', qty: 1, unitPrice: 110_000 }]);
  const job = { client_name: '하늘카페', title: '[시공/설치] 하늘카페 시트', payment_status: 'unpaid' };
  // Both jobs have the same row of 110,000, but the second was agreed at 90,000. The combined text
  // needs a line of -20,000 to arrive at 200,000.
  const events = [110_000, 90_000].map((amount) => anEvent({ ...job, amount, quote_data }));
  const page = await openStudio({ events });
  await page.check('#qsm-select-all-chk');
  await run(page, 'copyConsolidatedFromQsmKakao');
  expect(await clipboardOf(page)).toMatch(/할인 : 1 × -20,000원.*200,000원/s);
});

test('a message about a job that is partly paid asks for the rest', async () => {
  const quote_data = quoteData([{ name: '시트', qty: 1, unitPrice: 110_000 }]);
  const job = anEvent({ client_name: '하늘카페', amount: 110_000, quote_data });
  const page = await openStudio({ events: [{ ...job, payment_status: 'partial', paid_amount: 50_000 }] });
  // The price, what was received and the rest: 110,000 - 50,000 = 60,000. The pattern is used for
  // the list, the studio and the open job, so that all three texts have to agree.
  const rest = /110,000원\n.*입금하신 금액: 50,000원\n.*남은 금액: 60,000원/;
  await run(page, 'copyEventQuoteForKakaoById', job.id);
  expect(await clipboardOf(page)).toMatch(rest);
  await run(page, 'openQuoteStatementManagerModal', '', job.id);
  await run(page, 'copyFromQsmStudioKakao');
  expect(await clipboardOf(page)).toMatch(rest);
  // With another client in the field, the document is no longer about the job that was partly
  // paid. The text must not mention a payment that this client didn't make.
  await page.fill('#qsm-client', '바다횟집');
  await run(page, 'copyFromQsmStudioKakao');
  expect(await clipboardOf(page)).toMatch(/바다횟집(?!.*입금하신).*110,000원/s);
  await run(page, 'openEventModal', job.id);
  await run(page, 'copyQuoteForKakao');
  expect(await clipboardOf(page)).toMatch(rest);
});

test('a message from the open job calls a discount one, and adds what was typed as received', async () => {
  const job = anEvent({ client_name: PARTY, amount: 110_000, payment_status: 'unpaid' });
  const page = await openStudio({
    events: booksOf(job, aDocument('collection', 10_000, { ledgerBook: '할인' })),
  });
  await run(page, 'openEventModal', job.id);
  await run(page, 'copyQuoteForKakao');
  expect(await clipboardOf(page)).toMatch(/110,000원\n• 할인 10,000원\n.*남은 금액: 100,000원/);
  // The field holds what is settled in total, including the discount of 10,000. From 60,000 typed,
  // 50,000 is therefore named as received, and 50,000 of the 110,000 is left.
  await page.fill('#evt-paid-amount', '60000');
  await run(page, 'copyQuoteForKakao');
  expect(await clipboardOf(page)).toMatch(/입금하신 금액: 50,000원\n• 할인 10,000원\n.*남은 금액: 50,000원/);
});

test('a combined message asks for no money twice', async () => {
  const job = { client_name: '하늘카페', amount: 110_000 };
  const paid = { ...job, payment_status: 'paid', paid_amount: 110_000 };
  const events = [anEvent({ ...job, payment_status: 'unpaid' }), anEvent(paid)];
  const page = await openStudio({ events });
  await page.check('#qsm-select-all-chk');
  await run(page, 'copyConsolidatedFromQsmKakao');
  // The sum covers both jobs, 220,000, and the paid one is taken off again, so the rest is just
  // the unpaid 110,000.
  expect(await clipboardOf(page)).toMatch(/220,000원\n.*입금하신 금액: 110,000원\n.*남은 금액: 110,000원/);
});

test('a quote that is taken over for another client names no detail of the first one', async () => {
  const quote_data = { ...quoteData([]), clientBizNo: '111-11-11111', clientManager: '정하늘' };
  const job = anEvent({ client_name: '하늘카페', contact_phone: '010-111', location: '마포구', quote_data });
  const known = { biz_number: '222-22-22222', contact_phone: '02-222', location: '을지로' };
  const page = await openStudio(
    { events: [job], clients: [aClient(), aClient({ client_name: '금강건설', ...known })] },
    job.id,
  );
  await page.click('#qsm-client-details > summary');
  const details = async () => [await page.inputValue('#qsm-bizno'), await page.inputValue('#qsm-manager')];
  // The order of the names matters. The first is a different client, so the details of the loaded
  // one vanish. The second is the loaded client with a blank in the name, and they come back. The
  // third has its own number on record but no manager, and that field must not keep the first
  // client's.
  for (const [client, ...expected] of [
    ['하늘', '', ''],
    ['하늘 카페', '111-11-11111', '정하늘'],
    ['금강건설', '222-22-22222', ''],
  ]) {
    await page.fill('#qsm-client', client!);
    await page.press('#qsm-client', 'Tab');
    expect(await details()).toEqual(expected);
  }
  const saved = run(page, 'saveQsmStudioToCalendar');
  await page.click('#app-fork-modal button:has-text("기존 일정 갱신")');
  await saved;
  // The job goes to the new client but keeps its own site. The client's record in turn keeps its
  // own address and doesn't take over the site.
  expect(await eventOn(page, job.id)).toMatchObject({ client_name: '금강건설', location: '마포구' });
  expect((await rowsOn(page, 'clients')).find(({ client_name }) => client_name === '금강건설')).toMatchObject(
    known,
  );
});

test('a new job that is marked as paid asks about the deposit that is booked already, which counts once', async () => {
  const page = await openStudio({ events: booksOf(aDocument('prepaid_in', 1_000_000)) });
  await page.fill('#qsm-client', PARTY);
  await page.locator('.qsm-inp-name').first().fill('간판');
  await page.locator('.qsm-inp-price').first().fill('300만');
  await page.selectOption('#qsm-payment-status', 'paid');
  const saved = run(page, 'saveQsmStudioToCalendar');
  // The answer says that the 1,000,000 received before is part of the 3,000,000. The balance is
  // then 0; counted on top, the deposit would leave the party with a credit of 1,000,000.
  await page.click('#app-fork-modal button:has-text("들어 있음")');
  expect(await saved).toBe(true);
  expect(await run(page, 'computePartySignedBalance', PARTY, true)).toBe(0);
  expect(await jobsOn(page)).toContainEqual(
    expect.objectContaining({ payment_status: 'paid', amount: 3_000_000 }),
  );
});

test('a job that a colleague has repriced keeps its new price when the open studio saves a note', async () => {
  const job = anEvent({
    client_name: '하늘카페',
    amount: 1_000_000,
    payment_status: 'unpaid',
    // What undoing a change leaves of a field that the earlier version lacked.
    client_email: null as unknown as undefined,
    quote_data: quoteData([{ name: '간판', qty: 1, unitPrice: 1_000_000 }]),
  });
  const page = await openStudio({ events: [job] }, job.id);
  // Two rounds, because the second starts from a job that this studio has saved itself. The studio
  // must compare with that newer state, or it would take the colleague's second price for an old
  // one.
  for (const [note, amount] of [
    ['후문으로 진입', 1_300_000],
    ['정문으로 진입', 1_200_000],
  ] as const) {
    const items = [{ name: '간판', qty: 1, unitPrice: amount }];
    const repriced = { ...(await eventOn(page, job.id)), amount, quote_data: quoteData(items) };
    await run(page, 'batchUpsertToCloud', 'cal_events', [repriced]);
    await page.fill('#qsm-memo', note);
    await run(page, 'saveQsmStudioToCalendar');
    // The two changes touch different fields, so both survive: the price and rows of the
    // colleague, and the memo typed here.
    expect(await eventOn(page, job.id)).toMatchObject({ amount, quote_data: { memo: note, items } });
  }
  await run(page, 'closeModal', 'quote-statement-manager-modal');
  const quote_data = quoteData([{ name: '간판', qty: 1, unitPrice: 1_500_000 }]);
  // Nothing is unsaved and the studio is closed when the price changes once more. Opening it
  // without an id brings the same job back, and it must be read anew.
  await run(page, 'batchUpsertToCloud', 'cal_events', [{ ...job, amount: 1_500_000, quote_data }]);
  await run(page, 'openQuoteStatementManagerModal');
  expect(await page.inputValue('.qsm-inp-price')).toBe('1,500,000');
});

test('rows that a colleague has added to the quote are there when the open studio prints and saves its own', async () => {
  const rows = (...names: string[]) => names.map((name) => ({ name, qty: 1, unitPrice: 100_000 }));
  const job = anEvent({ client_name: '하늘카페', amount: 100_000, quote_data: quoteData(rows('간판')) });
  const page = await openStudio({ events: [job] }, job.id);
  // The studio's own new row is set directly in the page's variable. The colleague then adds a
  // different row to the same stored job.
  await page.evaluate("qsmItems = [...qsmItems, { name: '철거', qty: 1, unitPrice: 100000 }]");
  await run(page, 'batchUpsertToCloud', 'cal_events', [
    { ...job, amount: 200_000, quote_data: quoteData(rows('간판', '고소차')) },
  ]);
  await run(page, 'printFromQsmStudio');
  // The printed paper has the three rows already, each at 100,000, so the merge happens on output
  // and not just on saving. The save afterwards keeps this studio's row before the colleague's.
  expect((await readPaper(page)).total).toBe('₩ 300,000');
  await run(page, 'saveQsmStudioToCalendar');
  expect(await eventOn(page, job.id)).toMatchObject({
    amount: 300_000,
    quote_data: { items: [{ name: '간판' }, { name: '철거' }, { name: '고소차' }] },
  });
});

test('what a colleague changes in the job of a saved quote stays when the studio that booked it saves again', async () => {
  const rows = (qty: number) => [{ name: '간판', spec: '1식', qty, unitPrice: 100_000 }];
  const saved = {
    ...quoteData(rows(2)),
    isSavedQuoteVault: true,
    quoteNo: 'QT-2026-0001',
    totalAmount: 200_000,
  };
  const quote = { title: '정문 간판', client_name: '하늘카페', payment_status: 'quote_draft' as const };
  const page = await openStudio({ events: [anEvent({ ...quote, id: 'quote', quote_data: saved })] }, 'quote');
  await run(page, 'saveQsmStudioToCalendar');
  const [job] = (await jobsOn(page)).filter(({ id }) => id !== 'quote');
  // Besides the amount, the place and the phone number change, which this studio has never shown
  // for the job. They are expected again after each of the saves below.
  const changed = { location: '들안로 12', contact_phone: '010-1111-2222', amount: 300_000 };
  await run(page, 'batchUpsertToCloud', 'cal_events', [
    { ...job, ...changed, quote_data: { ...quoteData(rows(3)), totalAmount: 300_000 } },
  ]);
  await run(page, 'printFromQsmStudio', 'statement');
  expect((await readPaper(page)).total).toBe('₩ 300,000');
  // Each amount is saved twice, to show that repeating a save neither brings old rows back nor
  // adds one again. Three at 100,000 make 300,000, and the extra row of 50,000 makes 350,000.
  for (const amount of [300_000, 300_000, 350_000, 350_000]) {
    // The extra row is added in the third round alone. In the fourth the studio has two rows, and
    // the check on their number keeps a second one out.
    if (amount === 350_000 && (await page.locator('.qsm-item-row').count()) === 1)
      await page.evaluate(
        "qsmItems = [...qsmItems, { name: '운반', spec: '1식', qty: 1, unitPrice: 50000 }]",
      );
    await run(page, 'saveQsmStudioToCalendar');
    expect(await eventOn(page, job!.id)).toMatchObject({ ...changed, amount });
  }
});

test('a saved quote that a colleague has repriced keeps its new price and stage when the open studio prints and saves it', async () => {
  const saved = (version: number, unitPrice: number, quoteStage: string) =>
    anEvent({
      id: 'quote',
      title: '간판',
      client_name: '미지정 고객',
      payment_status: 'quote_draft',
      quote_data: {
        ...quoteData([{ name: '간판', qty: 1, unitPrice }]),
        ...{ isSavedQuoteVault: true, quoteNo: 'QT-2026-0001', version, quoteStage, totalAmount: unitPrice },
      },
    });
  const page = await openStudio({ events: [saved(1, 100_000, '상담중')] }, 'quote');
  await run(page, 'batchUpsertToCloud', 'cal_events', [saved(2, 130_000, '견적발송')]);
  await run(page, 'printFromQsmStudio');
  expect((await readPaper(page)).total).toBe('₩ 130,000');
  await says(page, '합계가 100,000원에서 130,000원으로 바뀌었습니다');
  // The print takes over the colleague's price but stores nothing new: the version is still the 2
  // that the colleague wrote.
  expect(await eventOn(page, 'quote')).toMatchObject({ quote_data: { version: 2 } });

  await page.getByText('빈 품목 줄 추가').click();
  // A row is added and saved as version 3, then removed and saved as version 4. The removed row
  // must not return from the stored quote, and the colleague's price and stage stay through both
  // saves.
  await page.locator('.qsm-inp-name').nth(1).fill('철거');
  await run(page, 'saveQsmToQuoteVault');
  await page.locator('.qsm-item-row .item-remove').nth(1).click();
  await run(page, 'saveQsmToQuoteVault');
  expect(await eventOn(page, 'quote')).toMatchObject({
    client_name: '미지정 고객',
    quote_data: { version: 4, quoteStage: '견적발송', items: [{ name: '간판', unitPrice: 130_000 }] },
  });
  expect(await page.locator('.qsm-inp-name').count()).toBe(1);

  await page.fill('.qsm-inp-price', '140000');
  await run(page, 'saveQsmStudioToCalendar');
  await run(page, 'saveQsmToQuoteVault');
  // Booking with the new price revises the quote to version 5, and the save button makes 6.
  expect(await eventOn(page, 'quote')).toMatchObject({ quote_data: { version: 6, totalAmount: 140_000 } });

  const next = saved(6, 170_000, '견적발송');
  // The colleague's quote has the same version number as the one here but another price, so the
  // number alone can't tell them apart. Its history names the 140,000 as the price before.
  Object.assign(next.quote_data!, { versionHistory: [{ totalAmount: 140_000 }] });
  await run(page, 'printFromQsmStudio');
  // A minute ahead, so that the incoming row counts as newer than the one this studio has just
  // stored.
  const updated_at = new Date(Date.now() + 60_000).toISOString();
  await run(page, 'applyIncomingEventDelta', { eventType: 'UPDATE', new: { ...next, updated_at } });
  await says(page, '열려 있는 문서와 다릅니다');
  await run(page, 'saveQsmStudioToCalendar');
  // The toast has told of the difference, and the save then books the colleague's 170,000, not the
  // 140,000 last typed here.
  expect(await jobsOn(page)).toContainEqual(expect.objectContaining({ amount: 170_000 }));
});
