import type { Page } from 'playwright-core';

/** A window has its address long before its script has run, and its script long before its rows. */
export async function pageIsReady(page: Page): Promise<void> {
  const isReady = () => document.readyState === 'complete' && !document.querySelector('#app-root[aria-busy]');
  await page.waitForFunction(isReady, undefined, { polling: 20 });
}

/** The phone's page goes back in its history when a window closes, which cancels a navigation that has begun. */
export const goTo = (page: Page, url: string) => page.goto(url).catch(() => page.goto(url));

export async function reload(page: Page): Promise<void> {
  await page.reload({ timeout: 10_000 }).catch(() => page.reload());
  await pageIsReady(page);
}

/** To be called before a picture is drawn; what comes back waits until its file could outlive the page. */
export async function followEncoding(page: Page): Promise<() => Promise<unknown>> {
  await page.evaluate(() => {
    const { toBlob } = HTMLCanvasElement.prototype;
    HTMLCanvasElement.prototype.toBlob = function (done, ...format) {
      const note = (file: Blob | null) => {
        done(file);
        document.body.dataset['encoded'] = 'yes';
      };
      toBlob.call(this, note, ...format);
    };
  });
  return () => page.waitForSelector('[data-encoded]', { state: 'attached' });
}
