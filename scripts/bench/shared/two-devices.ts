/** Two pages of one firm, and how long a message takes between them. */
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import type { RealtimeChannel } from '@supabase/supabase-js';
import type { Browser, Page } from 'playwright-core';
import type { Cloud } from '../../../cloud/server/index.ts';

const root = path.resolve(import.meta.dirname, '../../..');

interface OurPage {
  realtimeChannel: RealtimeChannel | null;
}

export async function openDevice(browser: Browser, cloud: Cloud, workspace: string): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1180, height: 820 } });
  await page.addInitScript(
    ([url, key, code]) => {
      localStorage.setItem('zodaz_sb_url', url!);
      localStorage.setItem('zodaz_sb_key', key!);
      localStorage.setItem('zodaz_workspace_id', code!);
    },
    [cloud.url, cloud.anonKey, workspace],
  );
  await page.goto(pathToFileURL(path.join(root, 'build/src/index.html')).href);
  await page.waitForFunction(() => (window as unknown as OurPage).realtimeChannel?.state === 'joined');
  await page.waitForSelector('.event-pill');
  return page;
}

/** There and back, in milliseconds, with nothing done on either side. */
export async function timeRoundTrips(near: Page, far: Page, count: number): Promise<number[]> {
  await far.evaluate(() => {
    const channel = (window as unknown as OurPage).realtimeChannel!;
    channel.on('broadcast', { event: 'bench-there' }, ({ payload }) => {
      void channel.send({ type: 'broadcast', event: 'bench-back', payload });
    });
  });
  return near.evaluate(async (count) => {
    const channel = (window as unknown as OurPage).realtimeChannel!;
    let answered = (_: unknown) => {};
    channel.on('broadcast', { event: 'bench-back' }, (message) => answered(message));
    const times: number[] = [];
    for (let i = 0; i < count; i++) {
      await new Promise((resolve) => setTimeout(resolve, 50));
      const start = performance.now();
      const answer = new Promise((resolve) => {
        answered = resolve;
      });
      void channel.send({ type: 'broadcast', event: 'bench-there', payload: { i } });
      await answer;
      times.push(performance.now() - start);
    }
    return times;
  }, count);
}
