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
import { cleanPage } from './page-cleaning';

const jobs = {
  cleanPage,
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

async function run({ data: { id, name, args } }: MessageEvent): Promise<void> {
  try {
    const result = await (jobs[name as keyof Jobs] as (...args: unknown[]) => unknown)(...args);
    self.postMessage({ id, result });
  } catch (error) {
    self.postMessage({ id, error: String((error as Error)?.message ?? error) });
  }
}
self.onmessage = (message) => {
  last = last.then(() => run(message));
};
