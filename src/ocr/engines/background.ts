/** The page's side of the worker, which starts with its first job. */
import type { Jobs } from './worker';

type Result<N extends keyof Jobs> = Awaited<ReturnType<Jobs[N]>>;

let worker: Worker | undefined;
let lastId = 0;
const waiting = new Map<number, { resolve(result: unknown): void; reject(error: Error): void }>();

function listenTo(started: Worker): Worker {
  started.onmessage = ({ data: { id, result, error } }) => {
    const job = waiting.get(id);
    waiting.delete(id);
    if (error === undefined) job?.resolve(result);
    else job?.reject(new Error(error));
  };
  // It could not start, or ran out of memory: the next job starts another one.
  started.onerror = ({ message }) => {
    started.terminate();
    worker = undefined;
    for (const job of waiting.values()) job.reject(new Error(message));
    waiting.clear();
  };
  return started;
}

/** Runs a job of worker.ts. `handOver` lists the buffers that the page doesn't need any more. */
export async function inBackground<N extends keyof Jobs>(
  name: N,
  args: Parameters<Jobs[N]>,
  handOver: Transferable[] = [],
): Promise<Result<N>> {
  // The page doesn't prepare its script at each start.
  const { default: ReadingWorker } = await import('./worker?worker&inline');
  worker ??= listenTo(new ReadingWorker());
  const id = ++lastId;
  const result = new Promise((resolve, reject) => waiting.set(id, { resolve, reject }));
  worker.postMessage({ id, name, args }, handOver);
  return result as Promise<Result<N>>;
}
