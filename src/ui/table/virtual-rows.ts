/** Which rows of a long list are near the viewport. Rows may differ in height: drawn ones are measured. */
import type { RefObject } from 'preact';
import { useLayoutEffect, useMemo, useRef } from 'preact/hooks';
import { clamp } from '../../core/values/numbers';
import { useRevision } from '../revision';

/** Up to this many rows are simply all drawn. */
const FEW_ROWS = 60;
/** The drawn range moves in steps of this many rows, so that most scroll events redraw nothing. */
const STEP = 6;

/** The last row that begins at or above `y`. */
function indexAt(offsets: Float64Array, y: number): number {
  let [low, high] = [0, offsets.length - 2];
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if (offsets[middle]! <= y) low = middle;
    else high = middle - 1;
  }
  return low;
}

const isSameList = (a: readonly string[], b: readonly string[]) =>
  a === b || (a.length === b.length && a.every((key, at) => key === b[at]));

/** Scrolls as little as needed to show a row between the sticky header and the sticky totals. */
function reveal(box: HTMLElement, top: number, bottom: number) {
  const heightOf = (selector: string) => box.querySelector<HTMLElement>(selector)?.offsetHeight ?? 0;
  const room = box.clientHeight - heightOf('thead') - heightOf('tfoot');
  box.scrollTop = Math.min(top, Math.max(box.scrollTop, bottom - room));
}

/** How high the rows of each table, and the box around them, were the last time. */
const usualHeights = new Map<string, { row: number; box: number }>();

interface ShownList {
  /** Names the table: when it is opened again, it is expected to be as high as before. */
  table?: string | undefined;
  /** Names the list: another one is shown from its first row, or its last. */
  key: unknown;
  fromEnd?: boolean;
}

/**
 * `box` scrolls and holds the drawn rows, each with its `data-index`. `guess` is the height of a row that
 * has never been drawn; when it changes, the layout has, and all measurements are dropped.
 */
export function useVirtualRows(
  box: RefObject<HTMLElement | null>,
  given: readonly string[],
  guess: number,
  list?: ShownList,
) {
  const [, redraw] = useRevision();
  // A changed row seldom changes which rows there are, and adding up their heights takes longer than to see that.
  const lastKeys = useRef(given);
  if (!isSameList(given, lastKeys.current)) lastKeys.current = given;
  const keys = lastKeys.current;
  const table = list?.table && `${list.table} ${guess}`;
  const usual = usualHeights.get(table ?? '');
  const sizes = useMemo(
    () => ({ measured: new Map<string, number>(), typical: usual?.row ?? guess }),
    [guess],
  );
  const offsets = useMemo(() => sumUp(new Float64Array(keys.length + 1)), [keys, sizes]);
  /** Kept from the scroll events: reading it while rendering would force a layout. */
  const scrollTop = useRef(0);
  const target = useRef<number | null>(null);
  /** The size of the box for which the rows were drawn and measured. */
  const size = useRef({ width: 0, height: 0 });

  // While rendering: an effect would have to draw the rows a second time.
  const lastList = useRef<ShownList | undefined>(undefined);
  if (list && (list.key !== lastList.current?.key || list.fromEnd !== lastList.current?.fromEnd)) {
    if (list.fromEnd) target.current = Number.POSITIVE_INFINITY;
    else if (scrollTop.current > 0) target.current = 0;
    lastList.current = list;
  }

  function sumUp(sums: Float64Array) {
    for (let i = 0; i < keys.length; i++)
      sums[i + 1] = sums[i]! + (sizes.measured.get(keys[i]!) ?? sizes.typical);
    return sums;
  }

  function visibleRange(): [start: number, end: number] {
    if (keys.length <= FEW_ROWS) return [0, keys.length];
    // A box that doesn't scroll is as high as all its rows.
    const height = Math.min(window.innerHeight, size.current.height || (usual?.box ?? window.innerHeight));
    const wanted =
      target.current === null ? scrollTop.current : offsets[Math.min(target.current, keys.length)]!;
    const top = Math.min(wanted, offsets[keys.length]! - 1);
    // A target may end up at either edge, so the rows on both sides of it have to be measured.
    const above = target.current === null ? top : top - height;
    const start = (Math.floor(indexAt(offsets, above) / STEP) - 1) * STEP;
    const end = (Math.ceil(indexAt(offsets, top + height) / STEP) + 1) * STEP;
    return [Math.max(0, start), Math.min(keys.length, end)];
  }

  const [start, end] = visibleRange();
  const [before, after] = [offsets[start]!, offsets[keys.length]! - offsets[end]!];

  function measure(element: HTMLElement): boolean {
    let isChanged = false;
    const isFirst = !sizes.measured.size;
    const heights: number[] = [];
    for (const row of element.querySelectorAll<HTMLElement>(':scope > table > tbody > [data-index]')) {
      const key = keys[Number(row.dataset.index)]!;
      isChanged ||= row.offsetHeight !== sizes.measured.get(key);
      sizes.measured.set(key, row.offsetHeight);
      heights.push(row.offsetHeight);
    }
    if (isFirst && heights.length) {
      sizes.typical = heights.sort((a, b) => a - b)[heights.length >> 1]!;
      if (table) usualHeights.set(table, { row: sizes.typical, box: size.current.height });
    }
    return isChanged;
  }

  function followScroll() {
    // A scroll event may arrive after the list has gone.
    if (!box.current) return;
    scrollTop.current = box.current.scrollTop;
    const [nextStart, nextEnd] = visibleRange();
    // Some rows too many do no harm until the next scroll.
    if (nextStart < start || nextEnd > end) redraw();
  }

  useLayoutEffect(() => {
    const element = box.current!;
    // A hidden table has nothing to measure.
    if (!element.clientHeight) return;
    size.current = { width: element.clientWidth, height: element.clientHeight };
    // At the end, rows shorter than estimated have already made the browser pull the position back.
    const isAtEnd = element.scrollTop + element.clientHeight >= element.scrollHeight - 1;
    const position = isAtEnd ? Math.max(scrollTop.current, element.scrollTop) : element.scrollTop;
    const first = indexAt(offsets, position);
    const firstTop = offsets[first]!;
    if (measure(element)) sumUp(offsets);
    // Rows above the viewport that turned out taller or shorter must not move what the user is reading.
    if (offsets[first] !== firstTop) element.scrollTop = position + offsets[first]! - firstTop;
    if (offsets[start] !== before || offsets[keys.length]! - offsets[end]! !== after) {
      scrollTop.current = element.scrollTop;
      redraw();
      return;
    }
    if (target.current !== null) {
      const index = clamp(target.current, 0, keys.length - 1);
      if (index === keys.length - 1) element.scrollTop = element.scrollHeight;
      else if (index >= 0) reveal(element, offsets[index]!, offsets[index + 1]!);
      target.current = null;
    }
    followScroll();
  });

  useLayoutEffect(() => {
    const element = box.current!;
    const observer = new ResizeObserver(() => {
      const { width, height } = size.current;
      if (element.clientWidth !== width || element.clientHeight !== height) redraw();
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, []);

  /** Takes effect with the next render, so it may be called together with a change of the rows. */
  function scrollToIndex(index: number) {
    target.current = index;
    redraw();
  }

  return { start, end, before, after, onScroll: followScroll, scrollToIndex };
}
