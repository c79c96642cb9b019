/** For the few calls that must go up the layers or in a circle. Prefer an import, a command or an event. */
import type { AnyFunction } from './command';

export interface Slot<F extends AnyFunction> {
  /** Calls the owner's function; returns undefined while the slot is empty. */
  (...args: Parameters<F>): ReturnType<F> | undefined;
  fill(implementation: F): void;
}

const empty = new Set<string>();

/** Declared beside its caller, filled by its owner. */
export function slot<F extends AnyFunction>(name: string): Slot<F> {
  let filled: F | undefined;
  empty.add(name);
  const fill = (implementation: F) => {
    if (filled) throw new Error(`The slot "${name}" is filled twice`);
    filled = implementation;
    empty.delete(name);
  };
  return Object.assign((...args: Parameters<F>) => filled?.(...args), { fill });
}

export const emptySlots = () => [...empty].sort();
