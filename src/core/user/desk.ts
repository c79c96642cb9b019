/**
 * What people have typed, opened or chosen in this window. Each feature says once what it holds of them, beside the
 * values themselves. A change of the user or of the firm and the program's end all ask this list, and no feature by name.
 */
import { command } from '../command';

/** Remembers a value as it is now, and returns how to bring it back. Observables and drafts have one: `keep`. */
export type Keep = () => () => void;

/** For variables of a module. */
export const keeping =
  <T>(read: () => T, write: (value: T) => void): Keep =>
  () => {
    const value = read();
    return () => write(value);
  };

interface Work {
  /** What its user calls it. */
  name: () => string;
  /** Whether something would be lost now. */
  isUnsaved: () => boolean;
  /** The modal in which it is typed. */
  modalId?: string | undefined;
}

const works = new Set<Work>();
const kept: { keep: Keep; toStart: () => void }[] = [];

/** For what is typed in a window that comes and goes. Returns how to take that back. */
export function holdsWork(work: Work): () => void {
  works.add(work);
  return () => void works.delete(work);
}

/**
 * Values that belong to whoever works here: they are gone for the next user and firm, and there again for their own.
 * `unsaved` names what would be lost with the page, also while its window is closed.
 */
export function holds(values: readonly Keep[], unsaved?: Omit<Work, 'name'> & { name: string }): void {
  for (const keep of values) kept.push({ keep, toStart: keep() });
  if (unsaved) holdsWork({ ...unsaved, name: () => unsaved.name });
}

/** Remembers all of it for the user who is leaving, and returns how to bring it back. */
export function keepDesk(): () => void {
  const bringBack = kept.map(({ keep }) => keep());
  // Twice, because what follows one value may write into another.
  return () => {
    for (const each of [...bringBack, ...bringBack]) each();
  };
}

let desks = 0;

/** As the program starts. */
export function emptyDesk(): void {
  desks++;
  for (const { toStart } of [...kept, ...kept]) toStart();
}

/** For what takes a while: returns a test for whether the user is still the one who began it. */
export function watchDesk(): () => boolean {
  const present = desks;
  return () => present === desks;
}

/** The names of what would be lost if the page ended now. */
export const unsavedWork = command('unsavedWork', (): string[] => {
  const lost = [...works].filter(({ isUnsaved }) => isUnsaved());
  return [...new Set(lost.map(({ name }) => name()))];
});

/** The program updates itself later. */
export const hasUnsavedWork = command('hasUnsavedWork', () => unsavedWork().length > 0);

export const isUnsavedIn = (modal: string) =>
  [...works].some(({ modalId, isUnsaved }) => modalId === modal && isUnsaved());
