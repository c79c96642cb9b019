/*
 * Drives the page in a browser through Playwright and checks how the sidebar, docked modals,
 * splitters, title bar and keyboard behave together. Every test opens a page of its own, with the
 * stored settings, role, window size or time that it needs. Sizes are measured on the screen, so
 * expected widths are multiplied by the font scale in use. Where a choice has to last, the test
 * reloads the page or looks into localStorage.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { buildSample } from '../../../test/kit/build';
import { reload } from '../../../test/loading';
import { openPage, run, toastsOn } from '../../../test/page';

/**
 * Finds a sidebar entry by its menu key.
 */
const entry = (key: string) => `[data-sb-menu="${key}"]`;
/**
 * The key is handed over as an argument because the inner function runs in the page and can't see
 * the test's variables.
 */
const stored = (page: Page, key: string) => page.evaluate((key) => localStorage.getItem(key), key);
/**
 * Rounded, since a zoomed box can have a fraction of a pixel.
 */
const widthOf = async (page: Page, selector: string) =>
  Math.round((await page.locator(selector).boundingBox())!.width);
/**
 * One array of menu keys per list of the sidebar, in the order shown. An item without a key
 * appears as null.
 */
const sections = (page: Page) =>
  page.$$eval('.studio-sb-list', (lists) =>
    lists.map((list) => [...list.children].map((item) => item.getAttribute('data-sb-menu'))),
  );

/**
 * Takes hold of the middle of the element. The distances are screen pixels, so under a zoom of
 * 1.25 a pull of 100 changes a size by 80.
 */
async function drag(page: Page, selector: string, dx: number, dy = 0) {
  const box = (await page.locator(selector).boundingBox())!;
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  // Goes there in three moves, so the splitter gets positions in between as a real pointer would
  // send them.
  await page.mouse.move(x + dx, y + dy, { steps: 3 });
  await page.mouse.up();
}

// The modal's left edge is the sidebar's scaled width, rounded up, plus a gap of 8. Unfolded at
// 100% that is 222 + 8 = 230.
test('a module lies beside the sidebar, and gives way to the next choice of the menu', async () => {
  const page = await openPage();
  await page.click(entry('settings'));
  await page.click('.studio-sb-footer button:has-text("설명서")');
  const modal = page.locator('#user-manual-modal');
  const leftEdge = async () => (await modal.boundingBox())?.x;
  await expect.poll(leftEdge).toBe(230);
  // Large letters fold the sidebar, as a narrower window does.
  await run(page, 'applyFontScale', 120);
  // Folded: 52 * 1.2 = 62.4, rounded up to 63, and the gap makes 71.
  await expect.poll(leftEdge).toBe(Math.ceil(52 * 1.2) + 8);
  await page.setViewportSize({ width: 1500, height: 820 });
  // The wider window unfolds the sidebar again: 222 * 1.2 = 266.4, so 267 + 8 = 275.
  await expect.poll(leftEdge).toBe(Math.ceil(222 * 1.2) + 8);
  // While the manual is open, no entry of the sidebar is marked.
  expect(await page.locator('.studio-sb-btn.active').count()).toBe(0);

  await modal.locator('.modal-close').click();
  // Closing the modal gives the mark back to the tab that was in front before.
  await page.waitForSelector(`${entry('settings')}.active`);
  expect(await page.evaluate(() => Reflect.get(window, 'activeStudioMenu'))).toBe('settings');

  await run(page, 'studioSidebarNav', 'manual');
  await page.click(entry('calendar'));
  await page.waitForSelector('#tab-calendar.active');
  expect(await modal.isVisible()).toBe(false);
});

// Two lasting toasts stand next to an ordinary one, to show that closing one of them leaves the
// other.
test('a warning that must not be missed outlasts the other messages until it is closed, and is in nobody’s way', async () => {
  const page = await openPage();
  const toast = (text: string) => page.locator('.toast', { hasText: text });
  for (const text of ['받은 금액이 다릅니다', '맞는 쪽을 확인해 주세요'])
    await run(page, 'showToast', text, 'lasting');
  await run(page, 'showToast', '저장했습니다', 'warn');
  // Waiting until the ordinary toast has gone by itself proves that the lasting ones had the time
  // to vanish too.
  await toast('저장했습니다').waitFor({ state: 'detached' });
  const { x, y, width, height } = (await toast('받은 금액').boundingBox())!;
  // A click on the toast's upper left part must not close it; only the one near its lower right
  // corner does.
  await page.mouse.click(x + 20, y + 12);
  expect(await toast('받은 금액').isVisible()).toBe(true);
  await page.mouse.click(x + width - 20, y + height - 16);
  await toast('받은 금액').waitFor({ state: 'detached' });
  expect(await toast('맞는 쪽').isVisible()).toBe(true);
});

// Staff get a message and keep what they had open; an administrator's open history tab is taken
// away when the user changes.
test('the history is refused to staff before anything closes, and left when an administrator hands over', async () => {
  const staff = await openPage({ role: 'staff' });
  await run(staff, 'studioSidebarNav', 'manual');
  await staff.click(entry('audit'));
  expect(await toastsOn(staff)).toContain('👑 관리자(Admin) 전용 메뉴입니다.');
  // The manual is still there, so the role was checked before the menu closed anything.
  expect(await staff.isVisible('#user-manual-modal')).toBe(true);
  expect(await staff.locator('.studio-sb-btn.entry-locked').count()).toBe(5);
  // Unlike the history, the settlement isn't simply refused: a PIN dialog appears.
  await staff.click(entry('settlement'));
  await staff.locator('#finance-pin-reason').waitFor();

  const admin = await openPage({ storage: { zodaz_theme: 'midnight' } });
  await admin.click('.tab-btn[data-tab=audit]');
  await admin.waitForSelector('#btn-create-backup');
  // Passed as a string, so that it runs among the page's own globals, which the test can't import.
  // It swaps the user without a login.
  await admin.evaluate('state.currentUser = state.users.find(({ role }) => role === "staff"); renderAll()');
  await admin.waitForSelector('#tab-calendar.active');
  // The screen is gone from the document, not merely hidden.
  expect(await admin.locator('#btn-create-backup').count()).toBe(0);
});

// The clock stands still during the drop, so the test decides how much time lies between the drop
// and the next click.
test('the menu keeps the order that it was dragged into until it is reset', async () => {
  const page = await openPage();
  const original = await sections(page);
  await page.clock.setFixedTime(new Date('2026-03-10T08:00:00+09:00'));
  // A point 4 pixels below the upper edge of the target puts the dragged entry before it, not
  // after it.
  await page.dragAndDrop(entry('settings'), entry('calendar'), { targetPosition: { x: 60, y: 4 } });
  await expect.poll(async () => (await sections(page))[0]!.slice(0, 2)).toEqual(['settings', 'calendar']);

  // At the same instant as the drop, a click counts as the tail of the drag and opens nothing: the
  // calendar stays the active menu.
  await page.click(entry('settings'));
  expect(await page.evaluate(() => Reflect.get(window, 'activeStudioMenu')), 'right after the drop').toBe(
    'calendar',
  );
  // One second later the same click is a real one.
  await page.clock.setFixedTime(new Date('2026-03-10T08:00:01+09:00'));
  await page.click(entry('settings'));
  await page.waitForSelector('#tab-settings.active');

  // The keyboard moves the entry one place down, which undoes the drag. The reload then shows that
  // this order was stored.
  await page.press(entry('settings'), 'Alt+ArrowDown');
  await reload(page);
  expect((await sections(page))[0]!.slice(0, 2)).toEqual(['calendar', 'settings']);
  await page.getByText('↺ 순서초기화').click();
  await expect.poll(() => sections(page)).toEqual(original);
  // A reset removes the stored order instead of storing the original one.
  expect(await stored(page, 'zodaz_studio_sb_menu_order_v1')).toBeNull();
});

// Starts at a zoom of 1.25 with a side panel of 300, so screen pixels and stored sizes differ.
test('splitters follow the pointer under a zoom, stop at their limits and outlive a start', async () => {
  const page = await openPage({
    viewport: { width: 1600, height: 900 },
    storage: { zodaz_font_scale: '125', zodaz_side_width: '300' },
  });
  await drag(page, '#col-resizer', -100);
  // 100 screen pixels to the left are 100 / 1.25 = 80 stored ones, and 300 + 80 = 380. A precision
  // of -0.7 allows a difference of about 2.5.
  expect(Number(await stored(page, 'zodaz_side_width'))).toBeCloseTo(380, -0.7);
  await drag(page, '#studio-sb-resizer', 900);
  await reload(page);
  // The pull of 900 goes far beyond the limit, and the sidebar stops at 380.
  expect(await widthOf(page, '#studio-left-sidebar')).toBe(380 * 1.25);
  // 380 * 1.25 = 475, with up to 5 pixels of tolerance.
  expect(await widthOf(page, '#right-side-panel')).toBeCloseTo(475, -1);

  await page.dblclick('#studio-sb-resizer');
  await page.dblclick('#col-resizer');
  // A double click brings back the normal width of 360, which is 450 on the screen.
  await expect.poll(() => widthOf(page, '#right-side-panel')).toBe(360 * 1.25);
  // The splitters can be moved from the keyboard as well, and that width is stored too.
  await page.press('#studio-sb-resizer', 'ArrowRight');
  expect(Number(await stored(page, 'zodaz_studio_sb_width_v1'))).toBeGreaterThan(230);
});

// First a wide window with the cards above each other, then an upright one with the cards side by
// side.
test('the day and the post-it board share the side panel, above each other or side by side', async () => {
  const page = await openPage({
    setUp: buildSample('test/postit-sample.tsx'),
    storage: { zodaz_theme: 'frost' },
  });
  const box = async (id: string) => (await page.locator(id).boundingBox())!;
  const ratio = () => stored(page, 'zodaz_top_ratio');
  await drag(page, '#row-resizer-2', 0, -700);
  // However far it is pulled up, the board keeps 110 pixels.
  await expect.poll(async () => (await box('#bottom-memo-card')).height).toBe(110);
  await drag(page, '#row-resizer', 0, -600);
  // Pulling the splitter between the cards stops at the lowest share, 22, and discards the height
  // that the board had been given.
  expect([await ratio(), await stored(page, 'zodaz_memo_board_custom_h_v1')]).toEqual(['22', null]);
  expect((await box('#top-day-card')).height / (await box('#bottom-memo-card')).height).toBeCloseTo(22 / 78);

  await page.setViewportSize({ width: 1000, height: 1300 });
  // After the swap the board is on the left, so the ratio now describes the board's share of the
  // width.
  await page.click('#btn-portrait-swap-panels');
  await drag(page, '#row-resizer', 700);
  expect(await ratio()).toBe('78');
  const [board, day] = [await box('#bottom-memo-card'), await box('#top-day-card')];
  expect(board.x).toBeLessThan(day.x);
  // The left card has 78 of 100 parts, the right one 22.
  expect(board.width / day.width).toBeCloseTo(78 / 22);
  await page.dblclick('#row-resizer');
  expect(await ratio()).toBe('50');
});

// Starts from 85, and `look` gathers what each choice leaves on the document, to compare it before
// and after a reload.
test('the title bar’s menu changes theme, font scale and layout, for good', async () => {
  const page = await openPage({ storage: { zodaz_font_scale: '85' } });
  await page.click('#btn-titlebar-menu');
  await page.selectOption('#theme-selector', 'studio_command');
  await page.click('#btn-font-down', { clickCount: 2 });
  await page.click('#btn-layout-mode');
  const look = () =>
    page.evaluate(() => [
      document.documentElement.dataset.theme,
      document.body.dataset.studio,
      document.body.classList.contains('portrait-mode'),
      document.getElementById('font-scale-label')!.textContent,
      document.documentElement.style.getPropertyValue('--modal-text-zoom'),
    ]);
  // The chosen `studio_command` sets two marks, a theme and a studio. The page goes down to 80%,
  // while the text in modals stays at 0.85.
  const chosen = ['emerald', 'command', true, '80%', '0.85'];
  await expect.poll(look).toEqual(chosen);
  await reload(page);
  expect(await look()).toEqual(chosen);
});

// Compares the height of drawn text on the page and in a modal, because both are scaled in
// different ways.
test('a phone’s large letters are as large in a modal', async () => {
  const page = await openPage({ phone: true, storage: { zodaz_font_scale: '122' } });
  const sizeOf = (selector: string) =>
    page.locator(selector).evaluate((element) => {
      // A range around the contents measures the text alone, without the button's padding.
      const text = document.createRange();
      text.selectNodeContents(element);
      return text.getBoundingClientRect().height;
    });
  const onPage = await sizeOf('#m-btn-today');
  await run(page, 'openTrashModal');
  // Takes the last button of the footer and allows it 15% more than the page's text.
  expect(await sizeOf('#trash-modal .modal-footer .btn >> nth=-1')).toBeLessThan(onPage * 1.15);
});

// Settings are in front when the widget opens, yet the day card has to be drawn.
test('the mini widget shows the day, whichever tab was in front', async () => {
  const page = await openPage();
  await page.click(entry('settings'));
  await page.click('#btn-mini-widget');
  await page.setViewportSize({ width: 430, height: 700 });
  await page.waitForSelector('#top-day-card');
  // The widget leaves the calendar out until its button asks for the whole view.
  expect(await page.isVisible('.calendar-board')).toBe(false);
  await page.getByText('전체달력').click();
  await page.waitForSelector('.calendar-board');
});

// The keys are pressed inside the search field, which must not swallow them.
test('Alt+N starts a job on the selected day, also while typing', async () => {
  const page = await openPage();
  await page.click('.day-cell[data-date="2026-03-18"]');
  await page.press('#calendar-search', 'Alt+N');
  await page.waitForSelector('#evt-title:focus');
  expect(await page.inputValue('#evt-start-date')).toBe('2026-03-18');
});

// From 26 March, down is a week later, 2 April, and left is 1 April.
test('the arrow keys walk through the days, into the next month, and Enter starts a job there', async () => {
  const page = await openPage({ now: '2026-03-26T09:00:00+09:00' });
  await page.focus('#calendar-grid');
  for (const key of ['ArrowDown', 'ArrowLeft', 'Enter']) await page.keyboard.press(key);
  expect(await page.textContent('#current-month-label')).toBe('2026년 4월');
  expect(await page.inputValue('#evt-start-date')).toBe('2026-04-01');
});

// The hover unfolds the menu above the page without moving what is docked beside it.
test('in a narrow window the opened menu lies over a docked modal, which leaves only the folded menu free', async () => {
  const page = await openPage({ viewport: { width: 1024, height: 700 } });
  const menu = page.locator('#studio-left-sidebar');
  const widthOfMenu = async () => (await menu.boundingBox())!.width;
  await menu.hover({ position: { x: 20, y: 300 } });
  await expect.poll(widthOfMenu).toBeGreaterThan(150);
  await menu.getByText('거래처 히스토리').click();
  const modal = page.locator('#client-history-modal');
  await modal.waitFor();
  // The modal begins left of 100 although the open menu is wider than 150, so the two overlap.
  expect((await modal.boundingBox())!.x).toBeLessThan(100);
  // Its name can be read and clicked there.
  await menu.getByText('지로 · 공과금').click();
  // This click would fail if the modal covered the entry's name.
  await page.waitForSelector('#giro-bill-manager-modal');
});
