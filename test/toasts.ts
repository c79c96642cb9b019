/** Toasts fade after four seconds, which a busy machine can take to look. So every page keeps a record of them. */
import type { BrowserContext, Page } from 'playwright-core';
import { PATIENCE } from './patience';

type Recorded = { shownToasts?: string[] };

function record(): void {
  const page = window as unknown as Recorded;
  if (page.shownToasts) return;
  const texts: string[] = [];
  page.shownToasts = texts;
  const follow = () => {
    const area = document.getElementById('toast-container');
    if (!area) return;
    const add = (toasts: Iterable<Node>) => {
      for (const toast of toasts) texts.push(toast.textContent ?? '');
    };
    add(area.children);
    new MutationObserver((changes) => {
      for (const { addedNodes } of changes) add(addedNodes);
    }).observe(area, { childList: true });
  };
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', follow);
  else follow();
}

/** For the pages that this context will open or reload. */
export const recordToasts = (context: BrowserContext) => context.addInitScript(record);
/** For a page that has been loaded without. */
export const recordToastsOn = (page: Page) => page.evaluate(record);

/** The texts of all toasts since the page was loaded. */
export const toastsOn = (page: Page) =>
  page.evaluate(() => (window as unknown as Recorded).shownToasts ?? []);

/** Waits until a toast with this text has been shown, or finds that it was. */
export async function says(page: Page, text: string): Promise<void> {
  const wasShown = (part: string) =>
    (window as unknown as Recorded).shownToasts?.some((toast) => toast.includes(part));
  await page.waitForFunction(wasShown, text, { polling: 50, timeout: PATIENCE }).catch(async () => {
    const shown = (await toastsOn(page)).join('\n') || 'none';
    throw new Error(`No toast said "${text}". Shown were:\n${shown}`);
  });
}
