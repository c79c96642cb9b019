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
