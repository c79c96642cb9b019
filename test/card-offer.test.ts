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
    await page.press(`#${form}-client`, 'Tab');
    await page.evaluate(
      (id) => document.querySelector(id)!.closest('details')?.setAttribute('open', ''),
      manager,
    );
    await page.fill(`#${form}-location`, OF_SITE.location);
    await page.fill(manager, OF_SITE.manager);
    await page.click(save);
    await page.click('.toast >> text=카드도 바꾸기');
    await expect
      .poll(async () => (await rowsOn(page, 'clients'))[0])
      .toMatchObject({
        ...OF_CARD,
        manager_name: OF_SITE.manager,
        memo: expect.stringContaining(`[대표자: ${OF_CARD.manager_name}]`),
      });
  },
);
