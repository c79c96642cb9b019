/*
 * Drives the sample page in a browser and measures its floating chat panel, the button that opens
 * it and the window it can be moved to. The page is built once, when this module loads, and each
 * test opens its own copy through the shared setUp. Places are checked twice: as boxes on the
 * screen and as what was saved in localStorage for the next start.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { reload } from '../loading';
import { clickToClose, openPage, run, says } from '../page';
import { buildSample } from './build';

const setUp = buildSample();
const PANEL = '#sample-chat';

const boxOf = async (page: Page, selector = PANEL) => (await page.locator(selector).boundingBox())!;
/**
 * A key that was never stored reads as null, since the text 'null' is parsed in its place.
 */
const stored = (page: Page, key: string) =>
  page.evaluate((key) => JSON.parse(localStorage.getItem(key) ?? 'null'), key);

/**
 * Grabs 7 px from the left edge, at half the height. That point hits a narrow resize edge as well
 * as the header, and is clear of the header's button at the other end.
 */
async function drag(page: Page, selector: string, dx: number, dy: number) {
  const { x, y, height } = await boxOf(page, selector);
  await page.mouse.move(x + 7, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + 7 + dx, y + height / 2 + dy, { steps: 2 });
  await page.mouse.up();
}

test('a floating panel is moved, resized and enlarged, and keeps its place for the next start', async () => {
  const page = await openPage({ setUp, viewport: { width: 1200, height: 800 } });
  await page.click('#sample-fab');
  // The panel docks 18 px from the right and 62 px from the bottom, so its corner is at 1182, 738.
  expect(await boxOf(page)).toEqual({ x: 1200 - 18 - 348, y: 800 - 62 - 476, width: 348, height: 476 });
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('sample-say');

  await page.dblclick(`${PANEL} b`);
  // Enlarging keeps that lower right corner: the left edge moves from 834 to 662, the top from 262
  // to 58.
  expect(await boxOf(page)).toEqual({ x: 1182 - 520, y: 738 - 680, width: 520, height: 680 });
  await page.dblclick(`${PANEL} b`);
  await drag(page, `${PANEL} .panel-header`, -2000, 2000);
  // Pulled far out, the panel stops 8 px from the left, with 80 px of it still showing above the
  // foot (800 - 80).
  expect(await boxOf(page)).toMatchObject({ x: 8, y: 720 });
  await drag(page, `${PANEL} .panel-header`, 300, -420);
  // The right edge stays, also where the panel can't get narrower.
  await drag(page, `${PANEL} .dir-w`, 500, 0);
  // The last drag left the panel at 308, 300 with its right edge at 656. At the least width of 290
  // the left edge is therefore 366.
  const narrowed = { x: 308 + 348 - 290, y: 300, width: 290, height: 476 };
  expect(await boxOf(page)).toEqual(narrowed);
  expect(await stored(page, 'zodaz_chat_panel_rect_v1')).toEqual({ w: 290, h: 476, left: 366, top: 300 });

  await reload(page);
  await page.click('#sample-fab');
  expect(await boxOf(page)).toEqual(narrowed);
  await page.setViewportSize({ width: 800, height: 360 });
  // The lower window pushes the saved top of 300 up to 280 (360 - 80) and cuts the height to 344.
  await expect.poll(() => boxOf(page)).toMatchObject({ x: 366, y: 280, height: 344 });
});

test('a panel stays usable above a modal, whose keys it doesn’t trigger', async () => {
  const page = await openPage({ setUp });
  await page.click('#sample-fab');
  await run(page, 'openModal', 'sample-ledger');
  await page.click('#sample-say');
  // Escape pressed in the panel's own field leaves the modal open; after a click on the modal it
  // closes it.
  await page.keyboard.press('Escape');
  expect(await page.locator('#sample-ledger .modal-box').count()).toBe(1);
  await page.click('#sample-ledger .modal-header h2');
  await page.keyboard.press('Escape');
  expect(await page.locator('#sample-ledger .modal-box').count()).toBe(0);
});

test('a floating button is dragged without being pressed', async () => {
  const page = await openPage({ setUp, viewport: { width: 1200, height: 800 } });
  await drag(page, '#sample-fab', 300, 200);
  expect(await page.locator(PANEL).count()).toBe(0);
  const place = await boxOf(page, '#sample-fab');
  expect(await stored(page, 'zodaz_fab_pos_chat_v1')).toEqual({ left: place.x, top: place.y });
  // After a drag the button must still answer a real press.
  await page.focus('#sample-fab');
  await page.keyboard.press('Enter');
  await page.locator(PANEL).waitFor();
});

test('a panel’s window follows it, and docks again', async () => {
  const page = await openPage({ setUp });
  await page.click('#sample-fab');
  const popup = page.waitForEvent('popup');
  await page.getByText('분리').click();
  const chat = await popup;
  await chat.getByText('안녕하세요 <b>').waitFor();
  expect(await page.locator(PANEL).isVisible()).toBe(false);
  // A message added while the panel is hidden must reach the window, and be in the panel after
  // docking.
  await run(page, 'sampleSay', '새 메시지');
  await chat.getByText('새 메시지').waitFor();
  await clickToClose(chat, 'text=달력으로');
  await page.locator(PANEL).getByText('새 메시지').waitFor();

  // A blocked popup yields null. The panel must then stay visible, or the chat would be nowhere.
  await page.evaluate(() => {
    window.open = () => null;
  });
  await page.getByText('분리').click();
  await says(page, '팝업 차단을 해제하세요.');
  expect(await page.locator(PANEL).isVisible()).toBe(true);
});
