/** What only the page's memory holds, such as a quote in a window that is closed for the moment. */
import { command } from './command';

const holders = new Set<() => boolean>();

/** `isUnsaved` says whether something would be lost now. Returns how to take that back. */
export function holdsWork(isUnsaved: () => boolean): () => void {
  holders.add(isUnsaved);
  return () => void holders.delete(isUnsaved);
}

/** The program asks before it quits, and updates itself later. */
export const hasUnsavedWork = command('hasUnsavedWork', () => [...holders].some((isUnsaved) => isUnsaved()));
