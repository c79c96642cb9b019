/** Photos and files take a moment to be read and compressed. They belong to the form that they were given to. */
import { eventDraft } from './draft';

let openings = 0;
const running = new Set<Promise<unknown>>();

eventDraft.on(({ origin, keys }) => {
  if (origin !== 'initial' || !keys.includes('id')) return;
  openings++;
  running.clear();
});

/** Returns a test for whether the modal still holds the form that it holds now. */
export function watchForm(): () => boolean {
  const opening = openings;
  return () => opening === openings;
}

/** Makes a save wait for this work. */
export function readBeforeSave<T>(work: Promise<T>): Promise<T> {
  running.add(work);
  return work.finally(() => running.delete(work));
}

export const isReadingFiles = () => running.size > 0;

/** False when another event has been opened meanwhile. */
export async function filesAreRead(): Promise<boolean> {
  const isSameForm = watchForm();
  while (isSameForm() && running.size) await Promise.allSettled(running);
  return isSameForm();
}
