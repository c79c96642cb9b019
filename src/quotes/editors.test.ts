/*
 * Drives the quote studio and the event form in a browser page, to check that other features can
 * add parts to them and that pasted tables become the right rows. The paste tests send text
 * through one helper and then read the rows, the memo or the notices that result.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { anEvent } from '../../test/fixtures';
import { buildSample } from '../../test/kit/build';
import { openPage, rowsOn, run } from '../../test/page';

test('another feature’s parts of a form follow what is typed there and change it', async () => {
  const page = await openPage({
    setUp: buildSample('test/form-regions-sample.tsx'),
    events: [anEvent({ id: 'job', title: '약국 간판' })],
  });
  await run(page, 'openQuoteStatementManagerModal');
  await page.fill('#qsm-client', '하늘카페');
  await page.fill('.qsm-inp-name', '배너');
  await page.getByText('배너 참고단가').click();
  await page.locator('.summary', { hasText: '하늘카페 120000' }).waitFor();
  expect(await page.inputValue('.qsm-inp-price')).toBe('120,000');

  await run(page, 'openEventModal', 'job');
  await page.selectOption('#evt-permit-as-track', 'as_1y');
  await page.click('#btn-save-event');
  await expect
    .poll(async () => (await rowsOn(page, 'events'))[0]!.quote_data)
    .toMatchObject({ permitAsTrack: 'as_1y' });
});

/**
 * The paste event carries its own data, so the system clipboard and its permissions aren't
 * involved. It is cancelable, which lets the page take over the paste.
 */
const pasteInStudio = (page: Page, text: string) =>
  page
    .locator('#qsm-items-list input')
    .first()
    .evaluate((input, copied) => {
      const clipboardData = new DataTransfer();
      clipboardData.setData('text/plain', copied);
      input.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    }, text);

test('a table whose cells stand on lines of their own becomes rows, or goes whole into the memo and is told of', async () => {
  const page = await openPage();
  await run(page, 'openQuoteStatementManagerModal');
  const paste = (cells: string) => pasteInStudio(page, `품명\n규격\n수량\n단가\n금액\n${cells}`);
  // The second item has no size, so its cells don't line up with the five headings. Its sum still
  // fits: 3 times 30,000 is 90,000.
  await paste('현수막\n5x1m\n2\n50,000\n100,000\n배너\n3\n30,000\n90,000');
  expect(await page.evaluate('qsmItems.map(({ name, qty }) => name + qty).join()')).toBe('현수막2,배너3');
  // Here 2 times 50,000 isn't 120,000, so no split can be confirmed and the text goes to the memo
  // whole.
  await paste('간판\n2\n50,000\n120,000');
  await page.getByText('품목으로 나눌 수 없습니다').waitFor();
  await page.click('#app-confirm-ok');
  await expect.poll(() => page.inputValue('#qsm-memo')).toContain('간판\n2\n50,000');
});

test('one sum for several pieces is that of all or of each, as the user says or the books know', async () => {
  // This past event is what the books know: one banner costs 45,000.
  const items = [{ name: '현수막', qty: 1, unitPrice: 45_000 }];
  const page = await openPage({
    events: [
      anEvent({
        title: '현수막',
        amount: 45_000,
        quote_data: { items, vatMode: 'none', files: [], memo: '' },
      }),
    ],
  });
  await run(page, 'openQuoteStatementManagerModal');
  await pasteInStudio(page, '돌출간판\t2개\t900,000\n현수막\t3장\t45,000\n배너\t1개\t30,000');
  const sums = () => page.evaluate('qsmItems.map(({ qty, unitPrice }) => qty * unitPrice).join()');
  // The 45,000 for three banners matches the known price of one, which makes 135,000. Nothing is
  // known of the first sign, so its 900,000 counts for both pieces, with 1,800,000 as the offered
  // alternative.
  expect(await sums()).toBe('900000,135000,30000');
  await page.locator('.qsm-inp-spec').first().fill('양면');
  await page.getByRole('button', { name: '1,800,000원으로 바꾸기' }).click();
  expect(await sums()).toBe('1800000,135000,30000');
  // The choice can be taken back, and the size typed in between must survive both changes.
  await page.getByRole('button', { name: '900,000원으로 바꾸기' }).click();
  expect(await page.inputValue('.qsm-inp-spec')).toBe('양면');
  await page.locator('.left-out-rows').getByRole('button', { name: '닫기' }).click();
  expect([await sums(), await page.locator('.left-out-rows').count()]).toEqual(['900000,135000,30000', 0]);
});
