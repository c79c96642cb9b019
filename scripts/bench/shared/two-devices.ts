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

/**
 * The least that can take: from a broadcast on one device until the other has painted a single word of it. On one
 * machine the frame takes several times as long as the way there.
 */
export async function timeWords(near: Page, far: Page, count: number): Promise<number[]> {
  await far.evaluate(() => {
    const page = window as unknown as OurPage & { word?: { text: string; at: number } };
    const place = document.body.appendChild(document.createElement('b'));
    place.style.cssText = 'position: fixed; top: 0; left: 0';
    page.realtimeChannel!.on('broadcast', { event: 'bench-word' }, ({ payload: { text } }) => {
      requestAnimationFrame(() => {
        place.textContent = text;
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => {
          page.word = { text, at: performance.timeOrigin + performance.now() };
        };
        port2.postMessage(0);
      });
    });
  });
  const times: number[] = [];
  for (let i = 0; i < count; i++) {
    const text = `word ${i}`;
    const start = await near.evaluate((text) => {
      const at = performance.timeOrigin + performance.now();
      void (window as unknown as OurPage).realtimeChannel!.send({
        type: 'broadcast',
        event: 'bench-word',
        payload: { text },
      });
      return at;
    }, text);
    const seen = await far.waitForFunction((wanted) => {
      const { word } = window as unknown as { word?: { text: string; at: number } };
      return word?.text === wanted && word.at;
    }, text);
    times.push(Number(await seen.jsonValue()) - start);
    await near.waitForTimeout(100);
  }
  return times;
}
