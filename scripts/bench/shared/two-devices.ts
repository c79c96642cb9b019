/** Two pages of one firm, and how long a message takes between them. */
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import type { RealtimeChannel } from '@supabase/supabase-js';
import type { Browser, Page } from 'playwright-core';
import type { Cloud } from '../../../cloud/server/index.ts';

const root = path.resolve(import.meta.dirname, '../../..');

interface OurPage {
  realtimeChannel: RealtimeChannel | null;
  /** What was painted here last of what the other device has sent. */
  seen?: { text: string; at: number };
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

/** Notes from now on when the first element of this kind is painted with another text. */
export const watchText = (page: Page, selector: string) =>
  page.evaluate((selector) => {
    const ours = window as unknown as OurPage;
    const look = () => {
      const text = document.querySelector(selector)?.textContent ?? '';
      if (text === ours.seen?.text) return;
      // The redraw is part of a frame: when the next task runs, that frame is painted.
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => {
        // Other parts of the page change too, and are no part of it.
        if (ours.seen?.text !== text) ours.seen = { text, at: performance.timeOrigin + performance.now() };
      };
      port2.postMessage(0);
    };
    new MutationObserver(look).observe(document.body, {
      subtree: true,
      childList: true,
      characterData: true,
    });
  }, selector);

/** Until each text is painted on the other device. `send` says when it has sent one. */
export async function timeTexts(
  far: Page,
  count: number,
  pauseMs: number,
  send: (text: string) => Promise<number>,
): Promise<number[]> {
  const times: number[] = [];
  for (let i = 0; i < count; i++) {
    const text = `text ${i}`;
    const start = await send(text);
    const seen = await far.waitForFunction((wanted) => {
      const { seen } = window as unknown as OurPage;
      return seen?.text.includes(wanted) && seen.at;
    }, text);
    times.push(Number(await seen.jsonValue()) - start);
    await far.waitForTimeout(pauseMs);
  }
  return times;
}

/**
 * The least that can take: from a broadcast on one device until the other has painted a single word of it. On one
 * machine the frame takes several times as long as the way there.
 */
export async function timeWords(near: Page, far: Page, count: number): Promise<number[]> {
  await far.evaluate(() => {
    const page = window as unknown as OurPage;
    const place = document.body.appendChild(document.createElement('b'));
    place.style.cssText = 'position: fixed; top: 0; left: 0';
    page.realtimeChannel!.on('broadcast', { event: 'bench-word' }, ({ payload: { text } }) => {
      requestAnimationFrame(() => {
        place.textContent = text;
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => {
          page.seen = { text, at: performance.timeOrigin + performance.now() };
        };
        port2.postMessage(0);
      });
    });
  });
  return timeTexts(far, count, 100, (text) =>
    near.evaluate((text) => {
      const at = performance.timeOrigin + performance.now();
      void (window as unknown as OurPage).realtimeChannel!.send({
        type: 'broadcast',
        event: 'bench-word',
        payload: { text },
      });
      return at;
    }, text),
  );
}
