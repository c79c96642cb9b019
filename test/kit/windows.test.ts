/*
 * Opens the sample's modals, its long table and its document viewer in a browser and checks them
 * by what is on the screen: which window is in front, where a box lies, which rows can be seen.
 * The tests steer the page through commands called by name with run, and through real mouse, key
 * and touch events. The sample is built once, and each test opens its own page, so sizes and zooms
 * stored by one don't reach another.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { reload } from '../loading';
import { openPage, run, takeErrors, toastsOn } from '../page';
import { buildSample } from './build';

const setUp = buildSample();
const BOX = '#sample-form .modal-box';

const boxOf = async (page: Page, selector = BOX) => (await page.locator(selector).boundingBox())!;
/**
 * The raw text as stored, or null if the key is absent.
 */
const stored = (page: Page, key: string) => page.evaluate((key) => localStorage.getItem(key), key);
/**
 * Asks the browser what lies at the middle of the window and which modal that belongs to. This
 * tests the real stacking, not a class or a number; without a modal there the result is undefined.
 */
const inFront = (page: Page) =>
  page.evaluate(
    () => document.elementFromPoint(innerWidth / 2, innerHeight / 2)?.closest('.modal-backdrop')?.id,
  );

/**
 * Grabs the element at its middle and moves in two steps, so that the page sees a movement and not
 * just a jump.
 */
async function drag(page: Page, selector: string, dx: number, dy: number) {
  const { x, y, width, height } = await boxOf(page, selector);
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + width / 2 + dx, y + height / 2 + dy, { steps: 2 });
  await page.mouse.up();
}

test('the modal shown last is in front, holds the focus and gives it back', async () => {
  const page = await openPage({ setUp });
  // A closed modal has no content in the page at all.
  expect(await page.locator('#sample-form > *').count()).toBe(0);
  await run(page, 'openModal', 'sample-form');
  await page.focus('#sample-save');
  // Save is the last control of the form, so Tab goes round to the header and Shift+Tab comes
  // back.
  await page.keyboard.press('Tab');
  expect(await page.locator('#sample-form .modal-header :focus').count()).toBe(1);
  await page.keyboard.press('Shift+Tab');

  // Shown by its class alone, without openModal, the ledger must still come to the front and hand
  // the focus back when it closes.
  await page.evaluate(() => document.getElementById('sample-ledger')!.classList.remove('hidden'));
  expect(await inFront(page)).toBe('sample-ledger');
  await page.keyboard.press('Escape');
  expect(await inFront(page)).toBe('sample-form');
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('sample-save');

  await run(page, 'openModal', 'sample-ledger');
  await run(page, 'bringModalToFront', 'sample-form');
  expect(await inFront(page)).toBe('sample-form');
});

test('Escape closes one window at a time, and asks before it closes a form that was typed into', async () => {
  const page = await openPage({ setUp });
  await run(page, 'openModal', 'sample-form');
  await page.click('.modal-window-menu');
  // The first Escape closes just the window's menu.
  await page.keyboard.press('Escape');
  expect(await inFront(page)).toBe('sample-form');
  await page.fill('#sample-title', '간판');
  await page.keyboard.press('Escape');
  await page.getByText('저장하지 않은 내용은 사라집니다.').waitFor();
  // Escape at the question means no: the form stays with its text, and the next Escape asks again.
  await page.keyboard.press('Escape');
  expect(await page.inputValue('#sample-title')).toBe('간판');
  await page.keyboard.press('Escape');
  // Several buttons can bear this name; the question's is the last in the page.
  await page.getByRole('button', { name: '닫기', exact: true }).last().click();
  await page.waitForSelector('#sample-form > *', { state: 'detached' });
});

test('a box is moved, resized and maximised; only its size outlives the page', async () => {
  const page = await openPage({ setUp, viewport: { width: 1200, height: 900 } });
  await run(page, 'openModal', 'sample-form');
  const first = await boxOf(page);
  await drag(page, `${BOX} .dir-e`, 100, 0);
  // Pulling the right edge leaves the left one where it was.
  expect(await boxOf(page)).toMatchObject({ x: first.x, width: first.width + 100 });
  await drag(page, `${BOX} h2`, 780, -600);
  const moved = await boxOf(page);
  // The pull is limited: the middle of the box stops 540 px right of the page's middle, so enough
  // of it stays within reach.
  expect(moved.x + moved.width / 2).toBe(600 + 540);
  // Rounded, since a fraction of a pixel above the top edge doesn't matter.
  expect(Math.round(moved.y)).toBeGreaterThanOrEqual(0);

  await page.dblclick(`${BOX} h2`);
  // Maximised, the box leaves 24 px on either side: 1200 - 48 = 1152.
  expect(await boxOf(page)).toMatchObject({ x: 24, width: 1152, height: 846 });
  await page.click(`${BOX} .modal-window-menu`);
  await page.getByText('🗗 복원').click();
  expect(await boxOf(page)).toEqual(moved);

  await reload(page);
  await page.waitForSelector('#sample-form', { state: 'attached' });
  await run(page, 'openModal', 'sample-form');
  // The size is kept but not the place. The box is centred again, so its extra 100 px lie half on
  // each side and the left edge is 50 px further out.
  expect(await boxOf(page)).toMatchObject({ x: first.x - 50, width: first.width + 100 });
  await drag(page, `${BOX} .dir-w`, 500, 0);
  // A pull of 500 px stops at the least width.
  expect((await boxOf(page)).width).toBe(380);
  await page.click(`${BOX} .modal-window-menu`);
  await page.getByText('↺ 기본크기').click();
  // The default size also removes the stored one, so the next start finds nothing to restore.
  expect([await boxOf(page), await stored(page, 'cal_modal_pref_v1_sample-form')]).toEqual([first, null]);
});

test('the text zoom follows the font scale until the user chooses one, and spares the header', async () => {
  // The stored text zoom of 70 doesn't count as the user's choice here: the menu shows 120%, the
  // font scale.
  const page = await openPage({
    setUp,
    storage: { zodaz_font_scale: '120', zodaz_modal_text_zoom_v1: '70' },
  });
  await run(page, 'openModal', 'sample-form');
  const heights = async () => [
    (await boxOf(page, '#sample-title')).height,
    (await boxOf(page, `${BOX} .modal-close`)).height,
  ];
  // The field grows with the text while the close button keeps its size. Zooming gives fractions,
  // hence the rounding.
  expect((await heights()).map(Math.round)).toEqual([38, 32]);
  await page.click(`${BOX} .modal-window-menu`);
  await page.getByText('🔍 120%').click();
  await page.getByTitle('팝업 안 글자 작게').click();
  await page.getByTitle('팝업 안 글자 작게').click();
  expect((await toastsOn(page)).at(-1)).toContain('85%로 조절');
  // After the two presses the zoom is the user's own, so a new font scale leaves it at 85%.
  await run(page, 'applyFontScale', 130);
  expect(await page.locator('#cfg-modal-zoom-select :checked').textContent()).toBe('85% (사용자 설정)');
  // Too large a zoom is cut to 165, and one that isn't a number becomes 100.
  expect([await run(page, 'setModalTextZoom', 200), await run(page, 'setModalTextZoom', 'x')]).toEqual([
    165, 100,
  ]);
});

/** The keys of the rows that lie wholly between the table's header and its totals. */
const rowsInView = (page: Page) =>
  page.locator('#sample-table').evaluate((table) => {
    // The lower of the two edges counts, because the header's bottom can lie above the table's
    // visible top.
    const top = Math.max(
      table.getBoundingClientRect().top,
      table.querySelector('th')!.getBoundingClientRect().bottom,
    );
    const bottom = table.querySelector('tfoot')!.getBoundingClientRect().top;
    return [...table.querySelectorAll<HTMLElement>('[data-key]')].flatMap((row) => {
      const box = row.getBoundingClientRect();
      // Two pixels of tolerance keep a row from being missed through rounding.
      return box.top >= top - 2 && box.bottom <= bottom + 2 ? [row.dataset.key] : [];
    });
  });

// Runs once in the wide layout and once on a phone.
test.each([{ phone: false }, { phone: true }])('a table of 20,000 uneven rows (%o)', async ({ phone }) => {
  const page = await openPage({ setUp, phone });
  const table = page.locator('#sample-table');
  await run(page, 'openModal', 'sample-ledger');
  await page.getByText('전표가 없습니다.').waitFor();
  await run(page, 'sampleEntries', 20_000);
  // Only the rows near the view are drawn, even with 20,000 in the list.
  expect(await table.locator('tr').count()).toBeLessThan(60);
  await page.check('#sample-all');
  // One less than all, since row-4 refuses selection.
  expect(await page.textContent('#sample-checked')).toBe('19999');

  await page.click('#sample-bottom');
  expect((await rowsInView(page)).at(-1)).toBe('row-19999');
  // Both rows are far from what was drawn so far, so the jump has to work with estimated heights
  // and still arrive.
  for (const key of ['row-9000', 'row-15000']) {
    await page.fill('#sample-find', key);
    expect(await rowsInView(page)).toContain(key);
  }

  // Scrolling up draws rows that were only estimated; what is on screen must move by just the distance.
  for (let step = 0; step < 12; step++) {
    // Follows the first row that is wholly in view. After scrolling up by 150 px it must lie 150
    // px lower, whatever the real heights of the rows newly drawn above it.
    const row = `[data-key=${(await rowsInView(page))[0]}]`;
    const { y } = await boxOf(page, row);
    await table.evaluate(
      (box) =>
        new Promise((done) => {
          // Listens before scrolling, so the event can't be missed, and measures only after it.
          box.addEventListener('scroll', done, { once: true });
          box.scrollBy(0, -150);
        }),
    );
    expect(Math.abs((await boxOf(page, row)).y - y - 150)).toBeLessThan(3);
  }

  // End goes to row-19999 and ArrowUp to row-19998. Space takes that row out of the full
  // selection, which leaves 19,998, and Enter opens it.
  for (const key of ['End', 'ArrowUp', 'Space', 'Enter']) await table.press(key);
  expect([await page.textContent('#sample-opened'), await page.textContent('#sample-checked')]).toEqual([
    'row-19998',
    '19998',
  ]);
  await run(page, 'sampleEntries', 100);
  // The list shrinks while it is scrolled far down; the view must come back to rows that exist.
  await expect.poll(async () => (await rowsInView(page)).at(-1)).toBe('row-99');
});

const frameOf = (page: Page) => page.frameLocator('#inapp-a4-viewer-iframe');
const zoomOf = (page: Page) => page.textContent('#inapp-a4-zoom-label');

test('the viewer shows a document with working controls, under whatever is opened from it', async () => {
  const page = await openPage({ setUp });
  const frame = frameOf(page);
  await run(page, 'sampleDocument', false);
  expect(await frame.locator('h1').textContent()).toBe('견적서 <b>');
  await frame.locator('h1').fill('고친 제목');
  await frame.getByText('파랑').click();
  await page.getByText('🔍 한눈에').click();
  const sheet = (await frame.locator('.a4-sheet.theme-blue').boundingBox())!;
  // The overview zoom fits the whole sheet into the frame's height.
  expect(sheet.height).toBeLessThan((await boxOf(page, '#inapp-a4-viewer-iframe')).height);
  // The zoom stops at both ends: 35% less 10 shows 30% and not 25%, and 125% plus 10 shows 130%
  // and not 135%.
  for (const [from, step, shown] of [
    [0.35, -0.1, '30%'],
    [1.25, 0.1, '130%'],
  ] as const) {
    await run(page, 'applyInAppA4ViewerZoom', from);
    await run(page, 'stepInAppA4ViewerZoom', step);
    expect(await zoomOf(page)).toBe(shown);
  }
  await page.setViewportSize({ width: 1150, height: 820 });
  // A new window size fits the sheet again and drops the zoom set by hand.
  await expect.poll(() => zoomOf(page)).toBe('100%');

  await frame.getByText('공급자 설정').click();
  expect(await inFront(page)).toBe('sample-form');
  await page.keyboard.press('Escape');
  // Escape closed the form but not the viewer, and the edited title is still there.
  expect(await frame.locator('h1').textContent()).toBe('고친 제목');
  await run(page, 'sampleDocument', false);
  // The click puts the focus inside the frame, from where Escape must still close the viewer.
  await frame.getByText('견적서 <b>').click();
  await frame.getByText('파랑').waitFor();
  await page.keyboard.press('Escape');
  await page.waitForSelector('#inapp-a4-viewer-iframe', { state: 'detached' });
});

test('a page written into the handle is shown, and printed once it has loaded', async () => {
  const page = await openPage({ setUp });
  // The handle is used like a window from window.open, written to in pieces and told to print
  // straight away. Load events don't bubble, so the listener captures them. It replaces the
  // frame's print only at load; a print made earlier would leave window.printed unset.
  await page.evaluate(`
    const handle = openInAppPrintWindow();
    document.addEventListener('load', ({ target: { contentWindow: view } }) => {
      if (view) view.print = () => { window.printed = view.document.body.textContent; };
    }, true);
    handle.document.write('<html><head><link href="https://fonts.example/a.css" rel="stylesheet"></head>');
    handle.document.write('<body><div class="page-wrap"><div>청구서</div></div></body></html>');
    handle.document.close();
    handle.print();
  `);
  await frameOf(page).locator('.a4-fit-target').waitFor();
  expect(await page.evaluate('window.printed')).toBe('청구서');
});

test('on a phone the sheet fits, is read-only, zooms by a double tap and ignores the click after a scroll', async () => {
  const page = await openPage({ setUp, phone: true });
  const frame = frameOf(page);
  await run(page, 'sampleDocument', false);
  await frame.locator('.a4-fit-target h1[contenteditable=false]').waitFor();
  expect(await zoomOf(page)).toBe('47%');

  // With the clock stopped, the time between two taps is exactly what the test lets pass.
  await page.clock.pauseAt(new Date('2026-03-10T08:00:00+09:00'));
  // Each number is the height of one finger; with none given, no finger is left on the screen, as
  // at the end of a touch.
  const touch = (type: string, ...tops: number[]) =>
    frame.locator('h1').dispatchEvent(type, {
      touches: tops.map((clientY, identifier) => ({ identifier, clientX: 0, clientY })),
    });
  // The second tap completes a pair and zooms in. The third begins a new pair and changes nothing,
  // and the fourth zooms out again.
  for (const shown of ['47%', '83%', '83%', '47%']) {
    await touch('touchstart', 0);
    await touch('touchend');
    await page.clock.runFor(100);
    expect(await zoomOf(page)).toBe(shown);
  }

  await touch('touchstart', 0);
  await touch('touchmove', 40);
  await touch('touchend');
  // The finger moved 40 px, so the click that follows at once belongs to the scroll and is
  // ignored. After 400 ms a click counts again.
  for (const isTaken of [0, 1]) {
    await frame.getByText('파랑').dispatchEvent('click');
    expect(await frame.locator('.theme-blue').count()).toBe(isTaken);
    await page.clock.runFor(400);
  }
});

test('a library that could not be loaded is tried again at its next use', async () => {
  const page = await openPage({ setUp });
  // Just the first request fails. The second use must ask anew and not repeat the remembered
  // failure.
  await page.route('**/assets/html2pdf*', (route) => route.abort(), { times: 1 });
  expect(await run(page, 'sampleLoadLibrary')).toBe('undefined');
  expect(await run(page, 'sampleLoadLibrary')).toBe('function');
});

test('a screen that fails shows a message in its place and can be drawn again', async () => {
  const page = await openPage({ setUp });
  await run(page, 'openModal', 'sample-broken');
  await page.getByText('이 화면을 표시하지 못했습니다').waitFor();
  // The failure is also reported, exactly once.
  expect(takeErrors(page)).toHaveLength(1);
  await page.getByText('다시 시도').click();
  await page.getByText('다시 그렸습니다').waitFor();
});
