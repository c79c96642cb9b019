/*
 * Checks on a phone-sized page that a text line and the buttons beside it stay usable while the
 * on-screen keyboard is open. The first test walks through the screens of `PHONE_SCREENS`: it
 * marks one line per screen with `data-line`, taps the nearest button and compares the click that
 * the page noted. That mark is shared state, since it decides whether clicks are swallowed, so
 * each marked screen has to be cleared before the next one opens. The other tests type for real,
 * with a keyboard that resizes the page, and follow the line through taps and a turn of the phone.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { demoFirm } from './demo-firm';
import { openPage } from './page';
import { canBeCovered, closeKeyboard, openKeyboard } from './phone-keyboard';
import { openScreen, PHONE_SCREENS } from './screens';

const FIELD =
  ':is(input:is([type=text], [type=search], [type=tel], :not([type])), textarea, [contenteditable=true]):read-write';

/** The last line of what is in front, if it has any. */
const markLine = (page: Page) =>
  page.evaluate((selector) => {
    // A field counts only if its own middle is what a finger would hit there, so one that lies
    // under a modal or panel is passed over. It is scrolled into view first, because
    // `elementFromPoint` gives null outside the viewport.
    const isInFront = (field: HTMLElement) => {
      if (!field.checkVisibility()) return false;
      field.scrollIntoView({ block: 'nearest' });
      const { left, top, width, height } = field.getBoundingClientRect();
      return field.contains(document.elementFromPoint(left + width / 2, top + height / 2));
    };
    const line = [...document.querySelectorAll<HTMLElement>(selector)].findLast(isInFront);
    if (line) line.dataset['line'] = '';
    return Boolean(line);
  }, FIELD);

const DOUBLE_TAP_MS = 400;

interface Aim {
  name: string;
  x: number;
  y: number;
}

/** The buttons that can be tapped beside the keyboard, the nearest to the field first. */
const buttonsAbove = (page: Page) =>
  page.evaluate(() => {
    const field = document.activeElement!.getBoundingClientRect();
    const found: (Aim & { distance: number })[] = [];
    for (const button of document.querySelectorAll<HTMLElement>('button:not(:disabled)')) {
      const { left, top, width, height } = button.getBoundingClientRect();
      const [x, y] = [left + width / 2, top + height / 2];
      // The visual viewport is what the keyboard leaves free. With 500 px left, a button whose
      // middle is at 520 is skipped, and one at 480 counts if nothing covers it.
      if (!width || y > visualViewport!.height || !button.contains(document.elementFromPoint(x, y))) continue;
      const name = (button.title || button.textContent || button.id).trim();
      // Distance is measured up or down from the field's lower edge: with that at 300, middles at
      // 280 and 350 give 20 and 50.
      found.push({ name, x, y, distance: Math.abs(y - field.bottom) });
    }
    return found.sort((a, b) => a.distance - b.distance);
  });

/** Instead of doing anything, the page notes what is clicked while a line is typed. */
const noteClicks = (page: Page) =>
  page.evaluate(() => {
    const note = (click: Event) => {
      // Without a marked line clicks pass as usual, so the steps that open the next screen still
      // work.
      if (!document.querySelector('[data-line]')) return;
      click.preventDefault();
      click.stopImmediatePropagation();
      const button = (click.target as Element).closest<HTMLElement>('button');
      // A click beside any button notes an empty name, so the wait for `data-clicked` still ends
      // and the miss is reported.
      document.body.dataset['clicked'] = (button?.title || button?.textContent || button?.id || '').trim();
    };
    // Capturing on the document comes before the button's own handlers.
    document.addEventListener('click', note, true);
  });

const closeScreen = (page: Page) =>
  page.evaluate(() => {
    delete document.querySelector<HTMLElement>('[data-line]')!.dataset['line'];
    // Left in place, the old name would end the next screen's wait before its tap was clicked.
    delete document.body.dataset['clicked'];
    const { closeModal } = window as unknown as { closeModal: (id: string) => void };
    for (const { id } of document.querySelectorAll('.modal-backdrop:not(.hidden)')) closeModal(id);
    for (const panel of document.querySelectorAll<HTMLElement>('.floating-panel'))
      panel.style.display = 'none';
  });

test('the first tap beside every line reaches its button while a keyboard covers the page', async () => {
  const page = await openPage({ ...demoFirm(), phone: true, setUp: canBeCovered });
  const missed: string[] = [];
  let lines = 0;
  await noteClicks(page);
  for (const [screen, steps] of Object.entries(PHONE_SCREENS)) {
    await openScreen(page, steps);
    if (!(await markLine(page))) continue;
    lines++;
    await page.focus('[data-line]');
    await openKeyboard(page, 'covers');
    const [aim] = await buttonsAbove(page);
    if (aim) {
      // Two quick taps at one place are a double tap, of which the second clicks nothing.
      await pause(DOUBLE_TAP_MS);
      await page.touchscreen.tap(aim.x, aim.y);
      // The click may follow its tap a moment later.
      await page.locator('body[data-clicked]').waitFor({ state: 'attached' });
      const clicked = await page.evaluate(() => document.body.dataset['clicked']);
      if (clicked !== aim.name) missed.push(`${screen}: ${clicked} instead of ${aim.name}`);
    }
    await closeKeyboard(page, 'covers');
    await closeScreen(page);
  }
  expect(missed).toEqual([]);
  // An empty `missed` proves nothing if no lines were found, so at least 21 are required.
  expect(lines).toBeGreaterThan(20);
});

/** Lines at the bottom of a screen, with what is tapped beside them one after the other. */
const PLACES: {
  open: Parameters<typeof openScreen>[1];
  line: string;
  text: string;
  taps: string[];
  done: string;
}[] = [
  {
    open: [['openMobileDaySheet']],
    line: '#m-quick-evt-input',
    text: '금강건설 3만원 통장 입금',
    taps: ['#m-quick-money >> text=/밀린.*받음/', '#m-btn-quick-save'],
    done: '#m-sheet-checklist li:has-text("금강건설"):has-text("수금")',
  },
  {
    open: [['openMobileDaySheet']],
    line: '#m-quick-evt-input',
    text: '어닝 교체',
    taps: ['.m-cat-circle >> text=디자인', '#m-btn-quick-save'],
    done: '#m-sheet-checklist li:has-text("어닝 교체"):has-text("디자인")',
  },
  {
    open: [['openMobileDaySheet']],
    line: '#m-quick-evt-input',
    text: '어닝 20일 시공 완료',
    taps: ['.m-quick-day >> text=12월 20일'],
    done: '#m-quick-read:has-text("12/20")',
  },
  {
    open: [['toggleOfficeChatPanel', true]],
    line: '#office-chat-input',
    text: '사다리차 도착했습니다',
    taps: ['#office-chat-panel >> text=전송'],
    done: '#office-chat-messages >> text=사다리차 도착했습니다',
  },
  {
    open: ['.m-nav-item[data-mtab=postit]'],
    line: '#quick-memo-input',
    text: '스카이차 예약',
    taps: ['#btn-add-memo'],
    done: '.postit >> text=스카이차 예약',
  },
  {
    open: [['toggleAiSecretaryDrawer']],
    line: '#ais-input',
    text: '내일 일정',
    taps: ['#ais-send-btn'],
    done: 'text=내일 (2026-12-17',
  },
];

test.each(
  PLACES.flatMap((place) => [
    { ...place, viewport: { width: 390, height: 844 } },
    { ...place, viewport: { width: 844, height: 390 } },
  ]),
)('"$text" is typed and tapped beside the keyboard, $viewport.width px wide', async (place) => {
  const { open, line, text, taps, done, viewport } = place;
  const page = await openPage({ ...demoFirm(), phone: true, viewport });
  await openScreen(page, open);
  await page.tap(line);
  await openKeyboard(page, 'resizes');
  await page.keyboard.insertText(text);
  for (const button of taps) {
    // A tap may have moved the focus to its button, so the line gets it back before the next one.
    await page.focus(line);
    await page.locator(button).scrollIntoViewIfNeeded();
    const { x, y, width, height } = (await page.locator(button).boundingBox())!;
    // Not the locator's own tap, which waits until nothing moves.
    await page.touchscreen.tap(x + width / 2, y + height / 2);
  }
  await closeKeyboard(page, 'resizes');
  await page.waitForSelector(done);
});

// Each row has the size before the turn, the size after it with the keyboard still open, and the
// full height once that closes. In the first, 190 of 390 px stay visible, so the keyboard takes
// 200; in the second 508 of 844, so it takes 336.
test.each([
  [{ width: 390, height: 844 }, { width: 844, height: 190 }, 390],
  [{ width: 844, height: 390 }, { width: 390, height: 508 }, 844],
])(
  'a line stays in sight when the phone of %o is turned while it is typed',
  async (viewport, turned, full) => {
    const page = await openPage({ ...demoFirm(), phone: true, viewport });
    await openScreen(page, [['openMobileDaySheet']]);
    const line = page.locator('#m-quick-evt-input');
    await line.tap();
    await openKeyboard(page, 'resizes');
    const isKeyboardKnown = () => page.evaluate(() => document.body.classList.contains('keyboard-open'));
    await expect.poll(isKeyboardKnown).toBe(true);
    await page.setViewportSize(turned);
    const isInSight = async () => {
      const { y, height } = (await line.boundingBox())!;
      return y >= 0 && y + height <= turned.height;
    };
    await expect.poll(isInSight).toBe(true);
    expect(await isKeyboardKnown()).toBe(true);
    // Only the height grows here, at the same width: that is the keyboard going, not another turn.
    await page.setViewportSize({ width: turned.width, height: full });
    await expect.poll(isKeyboardKnown).toBe(false);
  },
);
