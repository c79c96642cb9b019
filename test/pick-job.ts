import type { Page } from 'playwright-core';

/** Finds a job in a sign tool's field by its words, and chooses it. */
export async function pickJob(page: Page, field: string, words: string): Promise<void> {
  await page.fill(field, words);
  await page.locator('.combo-option').first().click();
}
