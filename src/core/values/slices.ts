const SLICE_MS = 8;

/** A message and not a timer, which a hidden page would get only once a second. */
export const nextTask = () =>
  new Promise<void>((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(0);
  });

/** A long loop that lets the page draw and take input in between. Returning false from `step` ends it. */
export const forEachInSlices = <T>(items: Iterable<T>, step: (item: T) => unknown): Promise<void> =>
  inSlices(eachItem(items, step));

function* eachItem<T>(items: Iterable<T>, step: (item: T) => unknown): Steps<void> {
  for (const item of items) {
    if (step(item) === false) return;
    yield;
  }
}

/** A computation with a `yield` wherever the page may draw and take input. */
export type Steps<T> = Generator<void, T>;

export function atOnce<T>(steps: Steps<T>): T {
  for (;;) {
    const { done, value } = steps.next();
    if (done) return value;
  }
}

export async function inSlices<T>(steps: Steps<T>): Promise<T> {
  let deadline = performance.now() + SLICE_MS;
  for (;;) {
    const { done, value } = steps.next();
    if (done) return value;
    if (performance.now() < deadline) continue;
    await nextTask();
    deadline = performance.now() + SLICE_MS;
  }
}

const IDLE_LIMIT = 1200;

/** Runs it when the page has nothing better to do. Safari can't tell. */
export const whenIdle = (run: () => void) =>
  typeof requestIdleCallback === 'function'
    ? requestIdleCallback(run, { timeout: IDLE_LIMIT })
    : setTimeout(run, 0);
