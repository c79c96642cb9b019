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

test('a table whose cells stand on lines of their own becomes rows, or goes whole into the memo and is told of', async () => {
  const page = await openPage();
  await run(page, 'openQuoteStatementManagerModal');
  const paste = (cells: string) =>
    page
      .locator('#qsm-items-list input')
      .first()
      .evaluate((input, text) => {
        const clipboardData = new DataTransfer();
        clipboardData.setData('text/plain', text);
        input.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
      }, `품명\n규격\n수량\n단가\n금액\n${cells}`);
  await paste('현수막\n5x1m\n2\n50,000\n100,000\n배너\n3\n30,000\n90,000');
  expect(await page.evaluate('qsmItems.map(({ name, qty }) => name + qty).join()')).toBe('현수막2,배너3');
  await paste('간판\n2\n50,000\n120,000');
  await page.getByText('품목으로 나눌 수 없습니다').waitFor();
  await page.click('#app-confirm-ok');
  await expect.poll(() => page.inputValue('#qsm-memo')).toContain('간판\n2\n50,000');
});
