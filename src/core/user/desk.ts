/**
 * What people have typed, opened or chosen in this window. Each feature says once what it holds of them, beside the
 * values themselves. A change of the user or of the firm and the program's end all ask this list, and no feature by name.
 */
import { command } from '../command';
import { readStoredPictures, withStoredPictures } from '../device/stored-pictures';

/** Remembers a value as it is now, and returns how to bring it back. Observables and drafts have one: `keep`. */
export interface Keep {
  (): () => void;
  /** The value itself, where it can wait on the disk. */
  value?: { read: () => unknown; write: (value: unknown) => void };
}

const isRecord = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;

/** A record that an earlier version of the program has stored, with the fields that it didn't know. */
export function withNewFields<T>(stored: T, initial: T): T {
  if (!isRecord(stored) || !isRecord(initial)) return stored;
  return Object.keys(initial).every((key) => key in stored) ? stored : { ...initial, ...stored };
}

/** For variables of a module. */
export function keeping<T>(read: () => T, write: (value: T) => void): Keep {
  const initial = read();
  const keep = () => {
    const value = read();
    return () => write(value);
  };
  return Object.assign(keep, {
    value: { read, write: (stored: unknown) => write(withNewFields(stored as T, initial)) },
  });
}

/** Several values that are brought back in this order. */
export function together(...keeps: readonly Keep[]): Keep {
  const keep = () => {
    const bringBack = keeps.map((each) => each());
    return () => {
      for (const each of bringBack) each();
    };
  };
  const read = () => keeps.map(({ value }) => value?.read());
  const write = (values: unknown) => {
    for (const [at, { value }] of keeps.entries()) value?.write((values as unknown[])[at]);
  };
  return Object.assign(keep, { value: { read, write } });
}

interface Work {
  /** What its user calls it. */
  name: () => string;
  /** Whether something would be lost now. */
  isUnsaved: () => boolean;
  /** The modal in which it is typed. */
  modalId?: string | undefined;
  /** Whether the modal is to be open again for its writer, though closing it would lose nothing. */
  comesBack?: (() => boolean) | undefined;
}

const works = new Set<Work>();
const kept: { keep: Keep; toStart: () => void }[] = [];

interface Holding {
  isUnsaved: () => boolean;
  isOfUse: () => boolean;
  storedAs?: string | undefined;
  values: readonly Keep[];
}
const holdings: Holding[] = [];

/** For what is typed in a window that comes and goes. Returns how to take that back. */
export function holdsWork(work: Work): () => void {
  works.add(work);
  return () => void works.delete(work);
}

interface HoldingOptions extends Partial<Omit<Work, 'name'>> {
  /** With `isUnsaved`: what would be lost with the page, also while its window is closed. */
  name?: string;
  /**
   * Under this name the values outlive the program while somebody else works here, if `structuredClone` can copy them.
   * Never for a password or a PIN.
   */
  storedAs?: string;
  /** Whether its user goes on with it, though he has passed it on already: no update waits for that. */
  isOfUse?: () => boolean;
}

/** Values that belong to whoever works here: they are gone for the next user and firm, and there again for their own. */
export function holds(
  values: readonly Keep[],
  { name, isUnsaved = () => false, isOfUse = isUnsaved, modalId, storedAs }: HoldingOptions = {},
): void {
  for (const keep of values) kept.push({ keep, toStart: keep() });
  if (name) holdsWork({ name: () => name, isUnsaved, modalId });
  if (storedAs && holdings.some((other) => other.storedAs === storedAs))
    throw new Error(`Two holdings are stored as "${storedAs}"`);
  if (name || storedAs) holdings.push({ isUnsaved, isOfUse, storedAs, values });
}

/** Whether a page that ends by itself would take something along. */
export const holdsSomethingOfUse = () => holdings.some(({ isOfUse }) => isOfUse());

/** Remembers all of it for the user who is leaving, and returns how to bring it back. */
export function keepDesk(): () => void {
  const bringBack = kept.map(({ keep }) => keep());
  // Twice, because what follows one value may write into another.
  return () => {
    for (const each of [...bringBack, ...bringBack]) each();
  };
}

/**
 * Remembers what stands in the windows before some of them close under their user. The returned function is called once
 * they are closed, and returns another one: that brings back what they have emptied, unless it was written anew since.
 */
export function keepAcrossClosing(): () => () => void {
  const before = kept.flatMap(({ keep }) => {
    const read = keep.value?.read;
    return read ? { read, value: read(), bringBack: keep() } : [];
  });
  return () => {
    const lost = before.flatMap(({ read, value, bringBack }) => {
      const left = read();
      return Object.is(left, value) ? [] : { read, left, bringBack };
    });
    return () => {
      for (const { read, left, bringBack } of lost) if (Object.is(read(), left)) bringBack();
    };
  };
}

function asStored(values: readonly unknown[]) {
  try {
    const stored = withStoredPictures(values);
    structuredClone(stored.copy);
    return stored;
  } catch {
    return undefined;
  }
}

export type StoredValues = ReadonlyMap<string, readonly unknown[]>;

/**
 * What of the desk can wait on the disk at once, and whether that is all of the work which has a name. `complete` comes
 * where pictures are still being encoded.
 */
export function storableDesk(): {
  values: StoredValues;
  isWhole: boolean;
  complete: Promise<StoredValues> | undefined;
} {
  const values = new Map<string, readonly unknown[]>();
  const unfinished: Promise<[string, readonly unknown[]]>[] = [];
  let isWhole = true;
  for (const { storedAs, values: keeps, isUnsaved } of holdings) {
    const stored = storedAs && asStored(keeps.map(({ value }) => value?.read()));
    if (!storedAs || !stored) isWhole &&= !isUnsaved();
    else if (stored.coming.length)
      unfinished.push(Promise.all(stored.coming).then(() => [storedAs, stored.copy]));
    else values.set(storedAs, stored.copy);
  }
  const complete = unfinished.length
    ? Promise.all(unfinished).then((finished) => new Map([...values, ...finished]))
    : undefined;
  return { values, isWhole, complete };
}

/** As they were before they were stored. */
export const readStored = async (stored: StoredValues): Promise<StoredValues> =>
  new Map(
    await Promise.all(
      [...stored].map(async ([name, read]) => [name, await readStoredPictures(read)] as const),
    ),
  );

/** To be called on an empty desk. */
export function bringStoredBack(stored: StoredValues): void {
  // Twice, as above.
  for (const [name, read] of [...stored, ...stored]) {
    const { values = [] } = holdings.find(({ storedAs }) => storedAs === name) ?? {};
    for (const [at, { value }] of values.entries()) value?.write(read[at]);
  }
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

export const isWrittenIn = (modal: string) =>
  [...works].some(({ modalId, isUnsaved, comesBack }) => modalId === modal && (isUnsaved() || comesBack?.()));
