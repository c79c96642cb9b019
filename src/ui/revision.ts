/** The hooks that know nothing of the program's state, so that a script of its own can bundle them. */
import { useLayoutEffect, useReducer, useRef } from 'preact/hooks';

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

/** Closes what is open when something else is pressed. */
export function usePressOutside(isInside: (pressed: Element) => unknown, close: () => void, isOpen = true) {
  const latest = useLatest({ isInside, close });
  useLayoutEffect(() => {
    if (!isOpen) return undefined;
    const look = ({ target }: Event) =>
      void (latest.current.isInside(target as Element) || latest.current.close());
    document.addEventListener('pointerdown', look, true);
    return () => document.removeEventListener('pointerdown', look, true);
  }, [isOpen]);
}
