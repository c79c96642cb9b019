import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { dayChanged, rowsChanged, workspaceChanged } from '../core/app-events';
import { afterPaint } from '../core/data/redraw';
import { hasOwnWindow } from '../core/host';
import type { Subscribable } from '../core/observable';
import type { SyncedTable } from '../core/types';
import { inSlices, type Steps } from '../core/values/slices';
import phone from './phone-layout.json';
import { useLatest, useRevision } from './revision';

export * from './revision';

/** Redraws whenever one of the sources emits. The result changes each time: a dependency for `useMemo`. */
export function useEmitter(...sources: Subscribable[]): number {
  const [revision, redraw] = useRevision();
  useLayoutEffect(() => {
    const subscriptions = sources.map((source) => source.on(() => redraw()));
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe();
    };
  }, sources);
  return revision;
}

/** Reads an observable or a draft. With `select`, redraws only when the selected part has changed. */
export function useObservable<T>(source: Subscribable & { get(): T }): T;
export function useObservable<T, S>(source: Subscribable & { get(): T }, select: (value: T) => S): S;
export function useObservable<T>(source: Subscribable & { get(): T }, select = (value: T): unknown => value) {
  const [, redraw] = useRevision();
  const latest = useLatest({ select, shown: select(source.get()) });
  useLayoutEffect(() => {
    const check = () => {
      if (!Object.is(latest.current.shown, latest.current.select(source.get()))) redraw();
    };
    // A child's effect may have changed it between this render and the subscription.
    check();
    return source.on(check);
  }, [source]);
  return latest.current.shown;
}

/**
 * Redraws when rows of these tables change, the workspace does or a new day begins: what is due, overdue or this
 * month's is read from the rows with today's date. The result is a dependency for `useMemo`.
 */
export function useRows(...tables: SyncedTable[]): number {
  const [revision, redraw] = useRevision();
  useLayoutEffect(() => rowsChanged.on(({ table }) => void (tables.includes(table) && redraw())), tables);
  return revision + useEmitter(workspaceChanged, dayChanged);
}

/** What `read` last returned after a paint, for sums that the screen around them needn't wait for. */
export function useAfterPaint<T>(read: () => T, prepare: () => Steps<void>): T {
  const [value, setValue] = useState(read);
  const isDue = useRef(false);
  // Not an effect of its own: before another redraw, those that are due run at once.
  useLayoutEffect(() => {
    if (isDue.current) return;
    isDue.current = true;
    afterPaint(async () => {
      await inSlices(prepare());
      isDue.current = false;
      setValue(read);
    });
  });
  return value;
}

/** False in the first picture of a screen, for what takes long and can follow it. */
export function useIsPainted(): boolean {
  const [isPainted, setPainted] = useState(false);
  useEffect(() => {
    const timer = setTimeout(setPainted, 0, true);
    return () => clearTimeout(timer);
  }, []);
  return isPainted;
}

/**
 * A narrow window, or a phone, which keeps its layout on its side: there it is wider, and lower than any other layout
 * can be. The desktop app never gets it, however narrow its window.
 */
export const isPhoneLayout = () => Boolean(globalThis.matchMedia?.(phone.media).matches) && !hasOwnWindow();

/** The page's window has got another size. */
export const windowResized: Subscribable = {
  on(listener) {
    window.addEventListener('resize', listener);
    return () => window.removeEventListener('resize', listener);
  },
};

const phoneLayout = { ...windowResized, get: isPhoneLayout };
export const usePhoneLayout = () => useObservable(phoneLayout);
