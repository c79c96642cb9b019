/** Work that would be cut in two if the page were reloaded, or another firm entered, in the middle of it. */
import { nextTask } from '../values/slices';

let running = 0;

export const isWorkUnderWay = () => running > 0;

/** For what a reload of the page would cut off. */
export async function finishBeforeReload<T>(work: Promise<T>): Promise<T> {
  running++;
  try {
    return await work;
  } finally {
    running--;
  }
}

const ofFirm = new Set<Promise<unknown>>();

/**
 * Another firm is entered only when this is over, so that whatever follows from it is written where it was begun. For what
 * ends by itself within seconds: who leaves waits for it, so it must not wait for a person or a model. What may take longer
 * asks `watchFirm` (store) or `watchDesk` afterwards whose data this is.
 */
export function finishBeforeLeaving<T>(work: Promise<T>): Promise<T> {
  ofFirm.add(work);
  const end = () => void ofFirm.delete(work);
  work.then(end, end);
  return finishBeforeReload(work);
}

export const isFirmAtWork = () => ofFirm.size > 0;

export async function untilFirmIsDone(): Promise<void> {
  while (isFirmAtWork()) {
    await Promise.allSettled(ofFirm);
    // Whoever waited for it begins the next step now.
    await nextTask();
  }
}
