import { emitter } from './emitter';
import { type Keep, keeping } from './user/desk';

export interface Subscribable<T = unknown> {
  /** Returns the function that unsubscribes. */
  on(listener: (news: T) => void): () => void;
}

/** A value that screens follow with `useObservable`. Replace it; a change made in place is not seen. */
export interface Observable<T> extends Subscribable<T> {
  get(): T;
  set(value: T): void;
  /** For a record: replaces the given fields. */
  patch(fields: Partial<T>): void;
  /** For `holds` (desk.ts). */
  keep: Keep;
}

export function observable<T>(initial: T): Observable<T> {
  const changed = emitter<T>();
  let current = initial;
  const set = (value: T) => {
    if (Object.is(value, current)) return;
    current = value;
    changed.emit(value);
  };
  const get = () => current;
  return {
    get,
    set,
    patch: (fields) => set({ ...current, ...fields }),
    on: changed.on,
    keep: keeping(get, set),
  };
}

/** For `holds`, where not all fields of a view belong to whoever works here. */
export const keepFields = <T extends object>(view: Observable<T>, ...names: (keyof T)[]): Keep =>
  keeping(
    () => Object.fromEntries(names.map((name) => [name, view.get()[name]])) as Partial<T>,
    (fields) => view.patch(fields),
  );

type Writable<T> = { get(): T } & ({ patch(fields: Partial<T>): void } | { set(fields: Partial<T>): void });

/** A value under the name by which the page's other scripts read and write it. */
export const pageValue = <T>(name: string, get: () => T, set?: (value: T) => void) =>
  Object.defineProperty(globalThis, name, { configurable: true, get, ...(set && { set }) });

/** Fields of a view or a draft, likewise. */
export function pageValues<T extends object>(source: Writable<T>, names: Record<string, keyof T>): void {
  const write = 'patch' in source ? source.patch : source.set;
  for (const [name, field] of Object.entries(names)) {
    const set = (value: T[keyof T]) => write({ [field]: value } as Partial<T>);
    pageValue(name, () => source.get()[field], set);
  }
}
