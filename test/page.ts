/** Screen tests: the built page in a fresh context of one shared browser, which ends with its process. */
import type { Page } from 'playwright-core';
import { expect, onTestFinished } from 'vitest';
import type { StoreLists } from '../src/core/types';
import { launchPage, type PageOptions } from './browser';

const errorsOf = new WeakMap<Page, string[]>();

/** Call it inside a test. The page is closed when the test ends, and any error on it fails the test. */
export async function openPage(options?: PageOptions): Promise<Page> {
  const { page, errors, close } = await launchPage(options, true);
  errorsOf.set(page, errors);
  onTestFinished(async () => {
    const found = [...errors];
    await close();
    expect(found, 'errors on the page').toEqual([]);
  });
  return page;
}

/** For a test that provokes an error: returns the page's errors so far and forgets them. */
export const takeErrors = (page: Page) => errorsOf.get(page)!.splice(0);

/** Runs one of the page's commands and waits for its result. */
export const run = <T = unknown>(page: Page, name: string, ...args: unknown[]) =>
  page.evaluate(
    ([name, args]) => (window as unknown as Record<string, (...args: unknown[]) => T>)[name]!(...args),
    [name, args] as const,
  ) as Promise<T>;

/** Runs a command that asks before it acts, and agrees. */
export async function runAgreed(page: Page, name: string, ...args: unknown[]): Promise<void> {
  const done = run(page, name, ...args);
  await page.click('#app-confirm-ok');
  await done;
}

/** A new PIN is asked for once more when it is saved. */
export async function repeatPin(page: Page, pin: string): Promise<void> {
  await page.getByText('새 PIN 번호 확인').waitFor();
  await page.fill('#custom-prompt-input', pin);
  await page.press('#custom-prompt-input', 'Enter');
}

/** Presses what closes its own window, which may be gone before the browser has confirmed the press. */
export async function clickToClose(window: Page, selector: string): Promise<void> {
  const closed = window.waitForEvent('close');
  await Promise.any([closed, window.click(selector)]);
  await closed;
}

/** A copy of one list of the page's `state`. */
export const rowsOn = <L extends keyof StoreLists>(page: Page, list: L) =>
  page.evaluate((list) => (window as unknown as { state: StoreLists }).state[list], list) as Promise<
    StoreLists[L]
  >;

export { says, toastsOn } from './toasts';

/** What the fields of these ids hold. */
export const valuesOf = (page: Page, ...ids: string[]) =>
  Promise.all(ids.map((id) => page.inputValue(`#${id}`)));
