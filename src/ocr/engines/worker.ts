/** Runs in a worker, so that the page stays usable while a picture is read. One job after the other. */

import {
  classifyOrientation,
  closeReadingModels,
  detectLines,
  openOrientationModel,
  openReadingModels,
  recogniseLine,
  startInference,
} from './paddle-inference';
import { cleanPage, type RgbaImage } from './page-cleaning';
import { setInRows } from './text-rows';

/**
 * Takes over the bitmap, which is closed after drawing and can't be used again. White goes on
 * first because transparent pixels would otherwise read as zeros.
 */
function drawPixels(picture: ImageBitmap, width: number, height: number): RgbaImage {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, width, height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, width, height);
  picture.close();
  return { width, height, data: context.getImageData(0, 0, width, height).data };
}

/**
 * The keys are the names that messages ask for, so renaming one changes the protocol with the
 * page.
 */
const jobs = {
  drawPixels,
  cleanPage,
  setInRows,
  startInference,
  openOrientationModel,
  classifyOrientation,
  openReadingModels,
  detectLines,
  recogniseLine,
  closeReadingModels,
};
export type Jobs = typeof jobs;

let last: Promise<unknown> = Promise.resolve();

/**
 * Catches a job's failure and posts it under the same id. If it rejected instead, every later job
 * in the chain would be skipped.
 */
async function run({ data: { id, name, args } }: MessageEvent): Promise<void> {
  try {
    const result = await (jobs[name as keyof Jobs] as (...args: unknown[]) => unknown)(...args);
    self.postMessage({ id, result });
  } catch (error) {
    self.postMessage({ id, error: String((error as Error)?.message ?? error) });
  }
}
// Each message is hung onto the end of the chain, so jobs run in order of arrival.
self.onmessage = (message) => {
  last = last.then(() => run(message));
};
