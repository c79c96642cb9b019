import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useMemo, useRef } from 'preact/hooks';
import { cx } from '../../ui/classes';
import { useVirtualRows } from '../../ui/table/virtual-rows';
import { num } from '../model/numbers';

export interface Head {
  name: string;
  /** In px; columns without one share what is left. */
  width?: number;
  isNumber?: boolean;
}

interface Props<T> {
  rows: readonly T[];
  /** The cells of one row. */
  children: (row: T, index: number) => ComponentChildren;
  heads?: readonly Head[];
  onRowClick?: (row: T, index: number) => void;
  rowHeight?: number;
  /** New rows come last, and are brought into sight. */
  followsEnd?: boolean;
  /** Stands in place of the rows when there are none. */
  empty?: string;
  /** Below the rows, in sight all the time. */
  foot?: ComponentChildren;
  class?: string;
}

const LEAST_WIDTH = 90;

/** A column of numbers that grows with the longest of them, so that none is cut. */
export function numberHead<T>(name: string, least: number, rows: readonly T[], field: keyof T): Head {
  const digits = rows.reduce((most, row) => Math.max(most, String(num(row[field])).length), 0);
  return { name, width: Math.max(least, Math.ceil(digits * 8.2) + 24), isNumber: true };
}

/** Puts the cursor into the row that was just added. A long table draws it only after scrolling to it. */
export function writeIntoLastRow(): void {
  queueMicrotask(() => {
    const row = document.querySelector('.nb-main-panel .nb-table [data-index]:last-child');
    const field = row?.querySelector('input');
    field?.focus();
    field?.select();
  });
}

/** A table whose rows exist only near the viewport, under a head that stays at the top. */
export function VirtualTable<T>(props: Props<T>) {
  const { rows, heads = [], empty, onRowClick, rowHeight = 35 } = props;
  const box = useRef<HTMLDivElement>(null);
  const keys = useMemo(() => rows.map((_, index) => String(index)), [rows.length]);
  const { start, end, before, after, onScroll, scrollToIndex } = useVirtualRows(box, keys, rowHeight);
  const known = useRef(rows.length);
  useLayoutEffect(() => {
    if (props.followsEnd && rows.length > known.current) scrollToIndex(rows.length - 1);
    known.current = rows.length;
  }, [rows.length]);
  const gap = (height: number) =>
    height > 0 && (
      <tbody aria-hidden="true">
        <tr style={{ height: `${height}px` }} />
      </tbody>
    );
  const leastWidth = heads.reduce((sum, { width = LEAST_WIDTH }) => sum + width, 0);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also while it has no field
    <div ref={box} class={cx('nb-table', props.class)} tabIndex={0} onScroll={onScroll}>
      <table style={{ minWidth: `${leastWidth}px` }}>
        {heads.length > 0 && (
          <thead>
            <tr>
              {heads.map(({ name, width, isNumber }) => (
                <th key={name} class={cx(isNumber && 'nb-num')} style={{ width: width && `${width}px` }}>
                  {name}
                </th>
              ))}
            </tr>
          </thead>
        )}
        {gap(before)}
        <tbody>
          {rows.slice(start, end).map((row, offset) => {
            const index = start + offset;
            return (
              <tr
                key={index}
                data-index={index}
                class={cx(onRowClick && 'nb-clickable')}
                onClick={onRowClick && (() => onRowClick(row, index))}
              >
                {props.children(row, index)}
              </tr>
            );
          })}
        </tbody>
        {gap(after)}
        {props.foot && <tfoot>{props.foot}</tfoot>}
      </table>
      {rows.length === 0 && empty && <p class="nb-empty">{empty}</p>}
    </div>
  );
}
