/** A large firm against a small one. */
import type { Page } from 'playwright-core';
import { median } from './busy';
import { firmOf, SIZES } from './firm';
import { launchPage } from './page';

/** The large one's page first. */
export async function openFirms(firms = SIZES.map(firmOf)): Promise<Page[]> {
  const pages: Page[] = [];
  for (const firm of firms) pages.push((await launchPage({ ...firm, now: 'real' })).page);
  return pages;
}

/** What is measured in each. They take turns, so that a busy moment of the machine falls on both. */
export async function inTurns<F, T>(
  firms: readonly F[],
  rounds: number,
  measure: (firm: F, round: number) => Promise<T>,
): Promise<T[][]> {
  const results = firms.map((): T[] => []);
  for (let round = 0; round < rounds; round++)
    for (const [at, firm] of firms.entries()) results[at]!.push(await measure(firm, round));
  return results;
}

/** The large one's times against the small one's. */
export function compare(what: string, times: readonly (readonly number[])[], goal = 2) {
  const [many = 0, few = 0] = times.map(median);
  const figures = `${many.toFixed(1)} ms, ${few.toFixed(1)} ms`;
  return { what: `${what}, 20,000 events against 200 (${figures})`, ratio: many / few, goal };
}
