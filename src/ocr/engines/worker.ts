/** Runs in a worker, so that the page stays usable while a picture is read. */
import { cleanPage } from './page-cleaning';

export const jobs = { cleanPage };
export type Jobs = typeof jobs;

self.onmessage = async ({ data: { id, name, args } }: MessageEvent) => {
  try {
    const result = await (jobs[name as keyof Jobs] as (...args: unknown[]) => unknown)(...args);
    self.postMessage({ id, result });
  } catch (error) {
    self.postMessage({ id, error: String((error as Error)?.message ?? error) });
  }
};
