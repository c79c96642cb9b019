/** The two hooks that know nothing of the program's state, so that a script of its own can bundle them. */
import { useReducer, useRef } from 'preact/hooks';

/** A counter and the function that redraws the component by advancing it. */
export function useRevision(): [number, () => void] {
  return useReducer<number, void>((count) => count + 1, 0);
}

/** A ref to the value of the latest render, for listeners that outlive a render. */
export function useLatest<T>(value: T): { current: T } {
  const ref = useRef(value);
  ref.current = value;
  return ref;
}
