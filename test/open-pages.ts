import type { Page } from 'playwright-core';

/** The pages that the running test file has open. */
export const openPages = new Set<Page>();

export function addOpenPage(page: Page): void {
  openPages.add(page);
  page.on('close', () => openPages.delete(page));
}
