/*
 * Runs the compression in a real Chromium, because it needs the canvas and its image encoders.
 * `compress.ts` is bundled in memory and loaded once into a page that the tests share. The helper
 * draws a picture there, compresses it, and returns only type, size and weight to the test.
 */
import path from 'node:path';
import * as esbuild from 'esbuild';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findChromium } from '../../../desktop-standin/browser';
import type { smartCompressImageDataUrl } from './compress';

let browser: Browser;
let page: Page;
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium() });
  page = await browser.newPage();
  const { outputFiles } = await esbuild.build({
    entryPoints: [path.join(import.meta.dirname, 'compress.ts')],
    bundle: true,
    write: false,
  });
  await page.addScriptTag({ content: outputFiles[0]!.text });
});
afterAll(() => browser.close());

type Options = Parameters<typeof smartCompressImageDataUrl>[1];

/** A picture of the given size with as much detail as asked for, and what becomes of it. */
const compress = (width: number, height: number, detail: number, options?: Options) =>
  page.evaluate(
    async ([w, h, grain, wishes]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width: w, height: h });
      const context = canvas.getContext('2d')!;
      // Each small rectangle adds detail that is hard to compress; the remainders keep its corner
      // inside the canvas.
      for (let i = 0; i < grain; i++) {
        context.fillStyle = `hsl(${(i * 47) % 360} 80% ${(i * 31) % 100}%)`;
        context.fillRect((i * 7919) % w, (i * 104_729) % h, 3, 3);
      }
      const { smartCompressImageDataUrl: run } = window as unknown as {
        smartCompressImageDataUrl: typeof smartCompressImageDataUrl;
      };
      const result = await run(canvas.toDataURL('image/png'), wishes);
      const image = new Image();
      image.src = result;
      await image.decode();
      // Four base64 characters carry three bytes, hence 0.75 of what follows the comma.
      const kb = Math.round(((result.length - result.indexOf(',') - 1) * 0.75) / 1024);
      return { type: result.slice(5, result.indexOf(';')), size: [image.width, image.height], kb };
    },
    [width, height, detail, options] as const,
  );

test('a picture becomes as small as asked for, and no smaller', async () => {
  const photo = await compress(4000, 3000, 2000);
  // The longer side shrinks to the default 1180, and 3000 × 1180 / 4000 gives 885.
  expect(photo).toMatchObject({ type: 'image/webp', size: [1180, 885] });
  expect(photo.kb).toBeLessThanOrEqual(105);
  expect(await compress(300, 200, 100, { preferJpeg: true })).toMatchObject({
    type: 'image/jpeg',
    size: [300, 200],
  });
  // Too much detail for any quality: once more at four fifths.
  expect((await compress(1600, 1200, 3000, { targetKB: 1 })).size).toEqual([944, 708]);
});

test('what is no picture of this device comes back as it is', async () => {
  // The web address and the SVG return before any loading; the broken PNG returns once loading
  // fails.
  const sources = ['https://x/a.webp', 'data:image/svg+xml,<svg/>', 'data:image/png;base64,broken', ''];
  const results = await page.evaluate(
    (list) =>
      Promise.all(
        list.map((source) =>
          (
            window as unknown as { smartCompressImageDataUrl: typeof smartCompressImageDataUrl }
          ).smartCompressImageDataUrl(source),
        ),
      ),
    sources,
  );
  expect(results).toEqual(sources);
});
