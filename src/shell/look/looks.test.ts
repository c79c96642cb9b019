/*
 * Measures the look in a real browser page: the contrast of texts in each theme, the room in the
 * title bar, names for screen readers and the layout of pills. Each case opens a page of its own
 * and reads what the browser computed. Functions handed to `evaluate` run inside that page, so
 * they see their arguments and the page's globals, but no constants of this module.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { demoFirm } from '../../../test/demo-firm';
import { anEvent } from '../../../test/fixtures';
import { openPage, run } from '../../../test/page';
import { THEMES } from './themes';

const TEXTS = ['text-main', 'text-sub', 'text-muted', 'sun-color', 'sat-color'];
const TONES = ['primary', 'success', 'warn', 'danger'];
const SURFACES = ['bg-glass', 'bg-panel', 'bg-card', 'bg-solid'];

/** The pairs that screens may use, whether or not one is on the screen now. */
const PAIRS = [
  ...[...TEXTS, 'info-text', ...TONES.map((tone) => `${tone}-text`)].flatMap((text) =>
    SURFACES.map((surface) => [text, surface]),
  ),
  ...TONES.map((tone) => [`${tone}-text`, `${tone}-soft`]),
  ['on-primary', 'primary'],
  ['on-primary', 'primary-hover'],
  ['done-text', 'done-bg'],
];

/**
 * Has to run before `faintTexts`, which walks `#app-root` only. Being `fixed`, the samples push
 * nothing else on the page aside.
 */
const addSamples = (page: Page) =>
  page.evaluate((pairs) => {
    for (const [text, surface] of pairs) {
      const sample = document.createElement('div');
      sample.textContent = `${text} on ${surface}`;
      sample.style.cssText = `position: fixed; color: var(--${text}); background: var(--${surface})`;
      document.getElementById('app-root')!.append(sample);
    }
  }, PAIRS);

/** Every visible text below 4.5 : 1 against what is painted behind it, on a mid-grey desktop. */
function faintTexts() {
  const pixel = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!;
  // Blends the colour over what the pixel already holds, as it is never cleared, and returns the
  // relative luminance plus 0.05. The order of calls therefore matters: #808080 gives about 0.27,
  // and half-transparent black painted next darkens that grey.
  function paint(color: string, alpha = 1) {
    Object.assign(pixel, { fillStyle: color, globalAlpha: alpha });
    pixel.fillRect(0, 0, 1, 1);
    const [r, g, b] = [...pixel.getImageData(0, 0, 1, 1).data].map((byte) =>
      byte <= 10 ? byte / 3294 : ((byte / 255 + 0.055) / 1.055) ** 2.4,
    );
    return 0.2126 * r! + 0.7152 * g! + 0.0722 * b! + 0.05;
  }
  const faint = new Set<string>();
  const texts = document.createTreeWalker(document.getElementById('app-root')!, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const { parentElement: element, textContent } = texts.currentNode;
    // Texts without a letter or digit, such as a lone emoji or ✕, are not measured.
    if (!/[\p{L}\d]/u.test(textContent!) || !element!.checkVisibility({ opacityProperty: true })) continue;
    const layers: CSSStyleDeclaration[] = [];
    // Outermost element first, so that each background is painted over those behind it.
    for (let each = element; each; each = each.parentElement) layers.unshift(getComputedStyle(each));
    let behind = paint('#808080');
    let opacity = 1;
    for (const layer of layers) {
      // Opacity also fades what is inside an element: 0.5 within 0.5 leaves 0.25.
      opacity *= Number(layer.opacity);
      behind = paint(layer.backgroundColor, opacity);
    }
    // Painted last, over the finished background, so a translucent letter colour counts as it is
    // seen. The next text starts with opaque grey, which covers this ink.
    const ink = paint(layers.at(-1)!.color, opacity);
    const ratio = Math.max(ink, behind) / Math.min(ink, behind);
    if (ratio < 4.5) faint.add(`${ratio.toFixed(2)} .${element!.className} ${textContent}`);
  }
  return [...faint];
}

test.each(THEMES.map(({ key }) => key))('all text can be read in the look %s', async (zodaz_theme) => {
  const page = await openPage({ ...demoFirm(), storage: { zodaz_theme } });
  // Colours are read once, without polling, so one caught in the middle of a transition would give
  // a misleading ratio.
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await run(page, 'renderStudioThemeWidgets');
  await page.click('#btn-titlebar-menu');
  await addSamples(page);
  expect(await page.evaluate(faintTexts)).toEqual([]);
});

test.each([
  [1920, 1040],
  [1180, 820],
  [800, 1280],
  [540, 560],
])('at %i × %i the title bar holds its controls apart, and each is within reach', async (width, height) => {
  const page = await openPage({
    viewport: { width, height },
    workspaceName: '주식회사 한빛종합광고기획 경기북부지사',
    storage: { zodaz_theme: 'midnight' },
    // An init script runs before the page's own scripts, so they find `calendarApp` from the
    // start.
    setUp: (context) =>
      context.addInitScript('window.calendarApp = { minimize() {}, togglePin() {}, setClickThrough() {} }'),
  });
  const collisions = () =>
    page.$$eval('.titlebar button', (buttons) => {
      const boxes = buttons
        .filter((each) => each.checkVisibility())
        .map((each) => each.getBoundingClientRect());
      // Counts buttons that reach past the left edge of the next one, or the last past the
      // window's edge; half a pixel is allowed for fractional positions.
      return boxes.filter((box, i) => box.right > (boxes[i + 1]?.left ?? innerWidth) + 0.5).length;
    });
  await expect.poll(collisions).toBe(0);
  await page.click('#btn-titlebar-menu');
  for (const id of ['btn-pin', 'btn-mini-widget', 'btn-open-manual', 'btn-click-through', 'btn-close']) {
    expect(await page.isVisible(`#${id}`), id).toBe(true);
  }
});

test('every control of the main window has a name for a screen reader', async () => {
  const page = await openPage(demoFirm());
  await page.click('#btn-titlebar-menu');
  const controls = (await page.locator('#app-root').ariaSnapshot()).match(
    /- (button|combobox|searchbox|textbox|slider|separator|radio|checkbox)\b.*/g,
  )!;
  // A snapshot line carries the name in quotes, and an emoji alone within them doesn't count as
  // one.
  expect(controls.filter((line) => !/".*[\p{L}\d].*"/u.test(line))).toEqual([]);
});

test.each([1920, 1180])('in a window %i px wide a pill begins with its client, uncut', async (width) => {
  const events = Array.from({ length: 4 }, () => anEvent({ title: '[실측/견적] 가나상회' }));
  const page = await openPage({ events, viewport: { width, height: 900 } });
  const top = async (selector: string) => Math.round((await page.locator(selector).first().boundingBox())!.y);
  expect(await top('.pill-name')).toBe(await top('.pill-text'));
  expect(await page.isVisible('.pill-kind')).toBe(false);
  // Text that is cut off would make `scrollWidth` larger than `clientWidth`.
  expect(await page.$eval('.pill-name', (name) => name.scrollWidth <= name.clientWidth)).toBe(true);
});
