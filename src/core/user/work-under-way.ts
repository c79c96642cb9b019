/** Work that a reload of the page would cut off, such as a mailing. */
let running = 0;

export const isWorkUnderWay = () => running > 0;

export async function finishBeforeReload<T>(work: Promise<T>): Promise<T> {
  running++;
  try {
    return await work;
  } finally {
    running--;
  }
}
