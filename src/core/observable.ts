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
