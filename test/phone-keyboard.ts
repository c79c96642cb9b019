/** A phone's keyboard, which a headless browser doesn't have. It takes up to half of the screen. */
import type { BrowserContext, Page } from 'playwright-core';

/** Android's leaves the page less room. An iPhone's covers it, and only the visual viewport says so. */
export type KeyboardKind = 'resizes' | 'covers';

const heightOn = ({ width, height }: { width: number; height: number }) => (width < height ? 336 : 200);

/** `setUp` of a page on which the keyboard is to cover something. */
export const canBeCovered = (context: BrowserContext) =>
  context.addInitScript(() => {
    const { visualViewport: view } = window;
    if (!view) return;
    let covered = 0;
    const fullHeight = Object.getOwnPropertyDescriptor(VisualViewport.prototype, 'height')!;
    Object.defineProperty(view, 'height', { get: () => fullHeight.get!.call(view) - covered });
    addEventListener('keyboard', (event) => {
      covered = (event as CustomEvent<number>).detail;
      view.dispatchEvent(new Event('resize'));
    });
  });

async function setKeyboard(page: Page, kind: KeyboardKind, isOpen: boolean): Promise<void> {
  const { width, height } = page.viewportSize()!;
  const change = heightOn({ width, height }) * (isOpen ? 1 : -1);
  if (kind === 'resizes') return page.setViewportSize({ width, height: height - change });
  await page.evaluate(
    (detail) => void dispatchEvent(new CustomEvent('keyboard', { detail })),
    Math.max(0, change),
  );
}

export const openKeyboard = (page: Page, kind: KeyboardKind) => setKeyboard(page, kind, true);
export const closeKeyboard = (page: Page, kind: KeyboardKind) => setKeyboard(page, kind, false);
