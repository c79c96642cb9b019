/** What only the page's memory holds, such as a quote in a window that is closed for the moment. */
import { command } from './command';

const holders = new Map<() => boolean, { name: string; modalId?: string }>();

/**
 * `isUnsaved` says whether something would be lost now, in the modal of this id. `name` is what the user calls it. Returns
 * how to take that back.
 */
export function holdsWork(isUnsaved: () => boolean, name: string, modalId?: string): () => void {
  holders.set(isUnsaved, { name, modalId });
  return () => void holders.delete(isUnsaved);
}

/** The program asks before it quits, and updates itself later. What is typed in the modal `except` doesn't count. */
export const hasUnsavedWork = command('hasUnsavedWork', (except?: string) =>
  [...holders].some(([isUnsaved, { modalId }]) => (!except || modalId !== except) && isUnsaved()),
);

export const nameOfUnsavedWork = (): string | undefined =>
  [...holders].find(([isUnsaved]) => isUnsaved())?.[1].name;
