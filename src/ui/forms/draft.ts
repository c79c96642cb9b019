import { useState } from 'preact/hooks';
import { emitter } from '../../core/emitter';
import type { Subscribable } from '../../core/observable';
import { type Keep, keeping, withNewFields } from '../../core/user/desk';
import { useObservable } from '../hooks';

/** Who wrote a field last: nobody since the reset, the user, or the automatic of that name. */
type Origin = 'initial' | 'user' | (string & {});

interface DraftChange<T> {
  keys: (keyof T)[];
  origin: Origin;
}

export interface Binding<V> {
  value: V;
  onChange(value: V): void;
}

/** The record that a form edits. Other features change the draft, never the fields. */
export interface Draft<T> extends Subscribable<DraftChange<T>> {
  get(): T;
  /** Writes unconditionally; by default on the user's behalf. */
  set(fields: Partial<T>, origin?: Origin): void;
  /**
   * Writes the fields that are empty or were last written by this automatic (or by one named in `over`).
   * Returns the keys that it was allowed to write.
   */
  autofill(automatic: string, fields: Partial<T>, over?: readonly string[]): (keyof T)[];
  originOf(key: keyof T): Origin;
  /** The fields that the user has written since the reset. */
  typed(): Partial<T>;
  /** Starts over from these values, or from those that the draft was created with. */
  reset(values?: T): void;
  /** Whether the user has changed anything since the reset. */
  isDirty(): boolean;
  /** For `holds` (core/desk.ts): with who wrote each field. */
  keep: Keep;
  /** The props that tie an input to a field. */
  bind<K extends keyof T>(key: K): Binding<T[K]>;
}

const isEmpty = (value: unknown) =>
  typeof value === 'string' ? !value.trim() : Array.isArray(value) ? value.length === 0 : !value;

export function createDraft<T extends object>(initial: T): Draft<T> {
  const changed = emitter<DraftChange<T>>();
  const origins = new Map<keyof T, Origin>();
  let values = initial;
  const keysOf = (fields: Partial<T>) => Object.keys(fields) as (keyof T)[];
  const originOf = (key: keyof T) => origins.get(key) ?? 'initial';

  function set(fields: Partial<T>, origin: Origin = 'user') {
    const keys = keysOf(fields).filter((key) => !Object.is(values[key], fields[key]));
    for (const key of keysOf(fields)) origins.set(key, origin);
    // Listeners that write back what is there already must not call each other without end.
    if (keys.length === 0) return;
    values = { ...values, ...fields };
    changed.emit({ keys, origin });
  }

  function autofill(automatic: string, fields: Partial<T>, over: readonly string[] = []) {
    const replaceable = [automatic, ...over];
    const keys = keysOf(fields).filter((key) => isEmpty(values[key]) || replaceable.includes(originOf(key)));
    set(Object.fromEntries(keys.map((key) => [key, fields[key]])) as Partial<T>, automatic);
    return keys;
  }

  return {
    get: () => values,
    on: changed.on,
    set,
    autofill,
    originOf,
    typed: () =>
      Object.fromEntries(
        Object.entries(values).filter(([key]) => originOf(key as keyof T) === 'user'),
      ) as Partial<T>,
    reset(next = initial) {
      origins.clear();
      values = next;
      changed.emit({ keys: keysOf(next), origin: 'initial' });
    },
    isDirty: () => [...origins.values()].includes('user'),
    keep: keeping(
      () => ({ values, origins: [...origins] }),
      (kept) => {
        const isSame = values === kept.values;
        values = withNewFields(kept.values, initial);
        origins.clear();
        for (const [key, origin] of kept.origins) origins.set(key, origin);
        if (!isSame) changed.emit({ keys: keysOf(values), origin: 'initial' });
      },
    ),
    bind: (key) => ({
      value: values[key],
      onChange: (value) => set({ [key]: value } as unknown as Partial<T>),
    }),
  };
}

/** A draft that lives as long as the component, for a form that nothing else needs to reach. */
export function useDraft<T extends object>(initial: () => T): Draft<T> {
  const [draft] = useState(() => createDraft(initial()));
  useObservable(draft);
  return draft;
}
