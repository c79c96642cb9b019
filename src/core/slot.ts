/** For the few calls that must go up the layers or in a circle. Prefer an import, a command or an event. */
import type { AnyFunction } from './command';

export interface Slot<F extends AnyFunction> {
  /** Calls the owner's function; returns undefined while the slot is empty. */
  (...args: Parameters<F>): ReturnType<F> | undefined;
  readonly isFilled: boolean;
  fill(implementation: F): void;
}

const slots = new Set<{ name: string; isFilled: () => boolean }>();

/** Declared beside its caller, filled by its owner. */
export function slot<F extends AnyFunction>(name: string): Slot<F> {
  let filled: F | undefined;
  const isFilled = () => filled !== undefined;
  slots.add({ name, isFilled });
  const fill = (implementation: F) => {
    if (filled) throw new Error(`The slot "${name}" is filled twice`);
    filled = implementation;
  };
  const call = Object.assign((...args: Parameters<F>) => filled?.(...args), { fill });
  return Object.defineProperty(call, 'isFilled', { get: isFilled }) as Slot<F>;
}

export const emptySlots = () => [...slots].flatMap(({ name, isFilled }) => (isFilled() ? [] : [name])).sort();
