/*
 * Drives the app in a browser page opened as a phone and checks what its holder can tap, see and
 * is told. The first two tests run once for each way of holding it and measure boxes on the
 * rendered page, so they wait for a part to appear before they measure it. The last two cut the
 * cloud off in different ways and wait for the words that the page then shows. Each test opens a
 * page of its own, so neither stored settings nor routes carry over.
 */
import { expect, test } from 'vitest';
import { demoFirm } from './demo-firm';
import { anEvent } from './fixtures';
import { openPage, run } from './page';
import { openScreen } from './screens';

const PHOTO =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

/**
 * The same two sides swapped, so only the way of holding differs. The keys complete the test
 * names.
 */
const HELD = { upright: { width: 390, height: 844 }, 'on its side': { width: 844, height: 390 } };

test.each(Object.entries(HELD))(
  'on a phone that is held %s, buttons are as large as a thumb',
  async (_, viewport) => {
    const firm = demoFirm();
    const job = anEvent({ image_data: PHOTO });
    const page = await openPage({ ...firm, events: [...firm.events, job], phone: true, viewport });
    // The callback runs inside the page, so it can use nothing from this scope and hands back
    // plain data. Hidden buttons are left out, and the name is there so that a failure tells which
    // button is too small.
    const sizesIn = (buttons: string) =>
      page.locator(buttons).evaluateAll((found) =>
        found
          .filter((button) => button.checkVisibility())
          .map((button) => {
            const { width, height } = button.getBoundingClientRect();
            return {
              name: button.getAttribute('title') || button.textContent,
              isLarge: Math.min(width, height) > 43,
            };
          }),
      );
    const expectLarge = async (buttons: string, least: number) => {
      const sizes = await sizesIn(buttons);
      // A selector that matches nothing gives an empty list, which would pass the next check
      // unnoticed. Hence the least count.
      expect(sizes.length, buttons).toBeGreaterThanOrEqual(least);
      expect(sizes.filter(({ isLarge }) => !isLarge)).toEqual([]);
    };
    await openScreen(page, ['.m-nav-item[data-mtab=postit]']);
    await page.waitForSelector('.postit');
    await expectLarge('.postit-tools button', 12);
    await run(page, 'openEventModal', job.id);
    await page.waitForSelector('.image-strip');
    await expectLarge('#event-modal :is(.image-strip, .modal-footer, .modal-header) button', 7);
    await run(page, 'closeModal', 'event-modal');
    await openScreen(page, [['toggleOfficeChatPanel', true]]);
    await page.waitForSelector('#office-chat-notice-bar');
    await expectLarge('#office-chat-notice-bar > button:not(.chat-notice-text)', 2);
    expect(await page.isVisible('#office-chat-popout-btn'), 'a second window').toBe(false);
  },
);

test.each(Object.entries(HELD))(
  'on a phone that is held %s, nothing lies on days and buttons',
  async (_, viewport) => {
    const page = await openPage({ ...demoFirm(), phone: true, viewport });
    // Takes the last match, as boundingBox refuses a locator that matches several elements.
    const boxOf = async (selector: string) => (await page.locator(selector).last().boundingBox())!;
    const grid = await boxOf('.calendar-grid');
    expect((await boxOf('#mobile-fab-add')).y).toBeGreaterThanOrEqual(grid.y);
    expect((await boxOf('#mobile-bottom-nav')).y).toBeLessThanOrEqual((await boxOf('#mobile-fab-add')).y);
    await openScreen(page, [
      ['openMobileDaySheet'],
      ['showToast', '⚠️ 금강건설 현수막이 장부에 두 번 있는 것 같습니다. 확인해 주세요.', 'lasting'],
    ]);
    const header = await boxOf('#mobile-day-sheet > header');
    // Polled, because the toast may not have come to rest yet. Its top must be at or below the
    // header's lower edge.
    await expect
      .poll(async () => (await boxOf('.toast-lasting')).y)
      .toBeGreaterThanOrEqual(header.y + header.height);
  },
);

test('a phone says when the firm’s cloud is out of reach, though it has internet', async () => {
  const page = await openPage({ phone: true });
  await openScreen(page, [['openEventModal']]);
  expect(await page.isVisible('#cloud-status-line')).toBe(false);
  // Only this host fails, so the browser still counts as online.
  await page.route('http://cloud.test/**', (route) => route.abort());
  await page.evaluate(() => {
    localStorage.setItem('zodaz_sb_url', 'http://cloud.test');
    localStorage.setItem('zodaz_sb_key', 'key');
  });
  await run(page, 'initSupabaseConnection');
  await page.locator('#cloud-status-line', { hasText: '로컬 DB 모드 (미연결)' }).waitFor();
});

test('a phone that starts without internet says so before it gives up reaching the cloud', async () => {
  const page = await openPage({
    phone: true,
    storage: { zodaz_sb_url: 'http://cloud.test', zodaz_sb_key: 'key' },
    async setUp(context) {
      // The handler neither answers nor aborts, so the request stays pending and no failure can
      // prompt the message.
      await context.route('http://cloud.test/**', () => {});
      // Runs before the page's own scripts, so they find the phone offline from the start.
      await context.addInitScript(() => Object.defineProperty(navigator, 'onLine', { value: false }));
    },
  });
  await page.getByText('📡 오프라인 상태').waitFor();
});
