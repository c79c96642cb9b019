/*
 * Checks in a page how a client's card takes up contacts typed elsewhere: in two job forms and in
 * the form of a scanned paper. Each test opens a page with one stored client, fills a form, saves
 * it and accepts the offer in the toast; then it reads the card back from the stored rows. What
 * differs from the card must wait for that click.
 */
import { expect, test } from 'vitest';
import { aClient } from './fixtures';
import { openPage, rowsOn, run } from './page';

const CLIENT = '하늘카페';
const OF_CARD = { manager_name: '강하늘', location: '서울시 종로구 본사로 1' };
const OF_SITE = { manager: '박반장', location: '전주시 신축현장 302호' };

test.each([
  ['openEventModal', 'evt', '#evt-client-manager', '#btn-save-event'],
  ['openQuoteStatementManagerModal', 'qsm', '#qsm-manager', '#btn-qsm-save-calendar'],
])(
  '%s offers a new contact to the card once it is saved, and never the site',
  async (open, form, manager, save) => {
    const page = await openPage({ clients: [aClient({ client_name: CLIENT, ...OF_CARD })] });
    await run(page, open);
    await page.fill(`#${form}-title`, '간판 교체');
    await page.fill(`#${form}-client`, CLIENT);
    // Leaving the field comes before the site's values are typed, so nothing filled in for the
    // client can replace them.
    await page.press(`#${form}-client`, 'Tab');
    await page.evaluate(
      (id) => document.querySelector(id)!.closest('details')?.setAttribute('open', ''),
      manager,
    );
    await page.fill(`#${form}-location`, OF_SITE.location);
    await page.fill(manager, OF_SITE.manager);
    await page.click(save);
    await page.click('.toast >> text=카드도 바꾸기');
    // The location stays the card's own although the job was saved with another; the former
    // manager's name is kept in the memo.
    await expect
      .poll(async () => (await rowsOn(page, 'clients'))[0])
      .toMatchObject({
        ...OF_CARD,
        manager_name: OF_SITE.manager,
        memo: expect.stringContaining(`[대표자: ${OF_CARD.manager_name}]`),
      });
  },
);

test("a scanned paper completes its party's card, and offers what was typed otherwise", async () => {
  const stored = {
    manager_name: '강하늘',
    contact_phone: '02-123-4567',
    grade: 'vip',
    memo: '[계좌: 국민 1]',
  };
  const page = await openPage({ clients: [aClient({ client_name: CLIENT, ...stored })] });
  await run(page, 'openOcrReceiptModal', { source: 'purchase_ledger', party: CLIENT });
  await page.evaluate(() =>
    document.querySelector('#ocr-ceo-name')!.closest('details')?.setAttribute('open', ''),
  );
  const typed = { '#ocr-total-amount': '55000', '#ocr-ceo-name': '김서준', '#ocr-phone': '02-765-4321' };
  for (const [field, text] of Object.entries({
    ...typed,
    '#ocr-email': 'sky@example.com',
    '#ocr-bank-account': '신한 2',
  }))
    await page.fill(field, text);
  await run(page, 'saveOcrResultAsStandaloneExpense');
  const card = async () => (await rowsOn(page, 'clients'))[0];
  // Before the click the e-mail is already on the card, while manager, phone and the account in
  // the memo still have their stored values.
  expect(await card()).toMatchObject({ ...stored, email: 'sky@example.com' });
  await page.click('.toast >> text=카드도 바꾸기');
  await expect.poll(card).toMatchObject({
    manager_name: '김서준',
    contact_phone: '02-765-4321',
    memo: expect.stringContaining('[계좌: 신한 2]'),
  });
});
