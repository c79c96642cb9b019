import { quietEmoji, withoutEmoji } from '../quiet-emoji';
import './data-table.css';
import type { ComponentChildren, Ref, RefObject } from 'preact';
import { useImperativeHandle, useLayoutEffect, useMemo, useRef, useState } from 'preact/hooks';
import { clamp } from '../../core/values/numbers';
import { runAction } from '../button';
import { cx } from '../classes';
import { isOnControl } from '../dom/is-on-control';
import { Checkbox } from '../forms/inputs';
import { usePhoneLayout } from '../hooks';
import { EmptyState } from '../layout';
import { useVirtualRows } from './virtual-rows';

export interface Column<T> {
  header: ComponentChildren;
  cell: (row: T, index: number) => ComponentChildren;
  /** In px. Columns without one share what is left. */
  width?: number;
  /** Left out where the table has no room for all columns, so that amounts and actions stay in sight. */
  minor?: boolean;
  align?: 'right' | 'center';
  /** Lets the text take more lines instead of cutting it. */
  wrap?: boolean;
  /** Its cell in the totals row. Empty cells after a text join it, so a label has room. */
  total?: ComponentChildren;
  /** Its place on a phone's card. By default it is a small fact, labelled with the header. */
  card?: 'title' | 'amount' | 'plain' | 'actions' | 'hidden';
  class?: string;
  /** How many columns its cell takes in this row; those that it covers are not asked. */
  span?: (row: T) => number;
}

interface RowSelection<T> {
  keys: ReadonlySet<string>;
  onChange: (keys: Set<string>) => void;
  canSelect?: (row: T) => boolean;
  /** The id of the checkbox in the header. */
  allId?: string;
}

export interface TableHandle {
  scrollToTop(): void;
  scrollToBottom(): void;
  scrollToRow(key: string): void;
  scrollBy(pixels: number): void;
}

interface DataTableProps<T> {
  /** Keep the array the same between redraws (`derived`, `useMemo`) when it can be long. */
  rows: readonly T[];
  columns: readonly (Column<T> | false)[];
  /** Unique; by default the row's `id`, else its position. */
  rowKey?: (row: T, index: number) => string;
  empty: ComponentChildren;
  id?: string;
  bodyId?: string;
  class?: string;
  /** Takes the height that is left in its column. Otherwise as high as its rows, up to `maxHeight`. */
  grow?: boolean;
  maxHeight?: number;
  /** The kit styles `subtotal` and `dimmed`. */
  rowClass?: (row: T) => string | false | undefined;
  /** An `id`, a `title` or `data-*` attributes. */
  rowAttributes?: (row: T) => Record<string, string | undefined>;
  /** What it returns for a row is drawn across all columns, as a group's heading. */
  groupRow?: (row: T) => ComponentChildren;
  selection?: RowSelection<T>;
  /** The row that is shown as the current one. */
  activeKey?: string | null;
  onRowClick?: (row: T) => unknown;
  /** A double click or Enter; on a phone a tap, unless `onRowClick` takes that. */
  onRowOpen?: (row: T) => unknown;
  /** Scrolls to the start (or the end) at first and whenever this changes, such as with a filter. */
  scrollKey?: unknown;
  startAtEnd?: boolean;
  /** False keeps the columns on a phone, scrolling sideways. */
  cards?: boolean;
  tableRef?: Ref<TableHandle>;
}

const CHECK_WIDTH = 36;
const LEAST_FLEXIBLE_WIDTH = 110;

const defaultKey = (row: unknown, index: number) => String((row as { id?: unknown }).id ?? index);
/** Asks only the rows that are new at their place. The same array as long as no row comes or goes. */
function useKeys<T>(rows: readonly T[], rowKey: (row: T, index: number) => string): readonly string[] {
  const last = useRef<{ rows: readonly T[]; keys: readonly string[] }>({ rows: [], keys: [] });
  // The length is a dependency for the sake of arrays that grow in place.
  return useMemo(() => {
    const before = last.current;
    let isSame = rows.length === before.keys.length;
    const keys = rows.map((row, index) => {
      const known = before.keys[index];
      if (known !== undefined && row === before.rows[index]) return known;
      const key = rowKey(row, index);
      isSame &&= key === known;
      return key;
    });
    last.current = { rows, keys: isSame ? before.keys : keys };
    return last.current.keys;
  }, [rows, rows.length]);
}

const leastWidthOf = <T,>(columns: readonly Column<T>[]) =>
  columns.reduce((sum, { width }) => sum + (width ?? LEAST_FLEXIBLE_WIDTH), 0);

/** The last of the minor columns goes first. */
function useFittingColumns<T>(box: RefObject<HTMLElement | null>, columns: Column<T>[], otherWidth: number) {
  const [room, setRoom] = useState(Number.POSITIVE_INFINITY);
  const hasMinor = columns.some(({ minor }) => minor);
  useLayoutEffect(() => {
    if (!hasMinor) return undefined;
    const observer = new ResizeObserver(([entry]) => setRoom(entry!.contentRect.width));
    observer.observe(box.current!);
    return () => observer.disconnect();
  }, [hasMinor]);
  const fitting = [...columns];
  while (leastWidthOf(fitting) + otherWidth > room) {
    const last = fitting.findLastIndex(({ minor }) => minor);
    if (last < 0) break;
    fitting.splice(last, 1);
  }
  return fitting;
}

/** What a cell's text lacks to be seen whole. */
function lackOf(cell: HTMLTableCellElement): number {
  const text = document.createRange();
  text.selectNodeContents(cell);
  const { paddingLeft, paddingRight } = getComputedStyle(cell);
  const room = cell.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
  // Of the two, only the text's size on the screen is enlarged with the page.
  const zoom = cell.getBoundingClientRect().width / cell.offsetWidth;
  // A second line that ends in dots is measured only as far as it is seen.
  const cut = [...cell.querySelectorAll('small')].map((line) => line.scrollWidth - line.clientWidth);
  return Math.max(text.getBoundingClientRect().width / zoom - room, ...cut);
}

/** How many columns stand before that of a cell. */
function columnsBefore({ previousElementSibling: before }: Element): number {
  if (!before || before.matches('.check')) return 0;
  return columnsBefore(before) + (before as HTMLTableCellElement).colSpan;
}

/**
 * Amounts are never cut: their column is as wide as the longest that it has shown. Returns the columns, and what
 * measures them once they are drawn.
 */
function useWholeAmounts<T>(given: readonly (Column<T> | false)[]) {
  const [known, setKnown] = useState<{ of: number; widths: readonly (number | undefined)[] }>();
  // In another layout they would be those of other columns.
  const widths = known?.of === given.length ? known.widths : [];
  const columns = given.map((column, at) =>
    column && widths[at] ? { ...column, width: widths[at] } : column,
  );

  function measure(table: HTMLElement, drawn: readonly Column<T>[]) {
    const wanted = [...widths];
    for (const cell of table.querySelectorAll<HTMLTableCellElement>('td.number:not([data-card="actions"])')) {
      const lack = lackOf(cell);
      if (lack < 0.5 || cell.colSpan > 1) continue;
      const at = columns.indexOf(drawn[columnsBefore(cell)]!);
      wanted[at] = Math.max(wanted[at] ?? 0, Math.ceil(cell.offsetWidth + lack));
    }
    if (wanted.some((width, at) => width !== widths[at])) setKnown({ of: given.length, widths: wanted });
  }
  return { columns, measure };
}

const cellAttributes = <T,>(column: Column<T>) => ({
  class: cx(column.align === 'right' ? 'number' : column.align, column.wrap && 'wrap', column.class),
  'data-card': column.card ?? 'fact',
  'data-label': typeof column.header === 'string' ? withoutEmoji(column.header) : undefined,
});

function drawCells<T>(columns: readonly Column<T>[], row: T, index: number) {
  let nextFree = 0;
  return columns.map((column, position) => {
    if (position < nextFree) return null;
    const span = column.span?.(row) ?? 1;
    nextFree = position + span;
    return (
      <td key={position} colSpan={span} {...cellAttributes(column)}>
        {column.cell(row, index)}
      </td>
    );
  });
}

/** A text that is cut off can be read in its tooltip. */
function explainCutText({ target }: Event) {
  const cell = (target as Element).closest('td');
  if (cell && cell.scrollWidth > cell.clientWidth) cell.title = cell.textContent;
  // An empty title would hide that of the row.
  else cell?.removeAttribute('title');
}

function Totals<T>({ columns, hasSelection }: { columns: Column<T>[]; hasSelection: boolean }) {
  const cells: { column: Column<T>; span: number }[] = [];
  for (const column of columns) {
    const last = cells.at(-1);
    if (last && column.total === undefined && last.column.align !== 'right') last.span++;
    else cells.push({ column, span: 1 });
  }
  return (
    <tfoot>
      <tr>
        {hasSelection && <td data-card="hidden" />}
        {cells.map(({ column, span }, index) => (
          <td
            key={index}
            colSpan={span}
            {...cellAttributes(column)}
            data-card={column.align === 'right' ? 'fact' : 'plain'}
          >
            {column.total}
          </td>
        ))}
      </tr>
    </tfoot>
  );
}

function SelectAll<T>(props: { rows: readonly T[]; keys: readonly string[]; selection: RowSelection<T> }) {
  const { keys: chosen, onChange, canSelect, allId } = props.selection;
  const keys = canSelect ? props.keys.filter((_, index) => canSelect(props.rows[index]!)) : props.keys;
  const count = chosen.size && keys.filter((key) => chosen.has(key)).length;
  return (
    <Checkbox
      id={allId}
      aria-label="전체 선택"
      value={count > 0 && count === keys.length}
      indeterminate={count > 0 && count < keys.length}
      onChange={(isOn) => onChange(new Set(isOn ? keys : []))}
    />
  );
}

const Gap = ({ height }: { height: number }) =>
  height > 0 ? <tbody class="data-table-gap" style={{ '--gap': `${height}px` }} /> : null;

/** A list of any length: only the rows near the viewport are drawn. On a phone each row is a card. */
export function DataTable<T>(props: DataTableProps<T>) {
  const { rows, rowKey = defaultKey, selection, onRowClick, onRowOpen } = props;
  const box = useRef<HTMLDivElement>(null);
  const isPhone = usePhoneLayout();
  const asCards = isPhone && props.cards !== false;
  const whole = useWholeAmounts(props.columns);
  const allColumns = whole.columns.filter((column) => column !== false);
  const fittingColumns = useFittingColumns(box, allColumns, selection ? CHECK_WIDTH : 0);
  const columns = asCards ? allColumns : fittingColumns;
  const keys = useKeys(rows, rowKey);
  const { start, end, before, after, onScroll, scrollToIndex } = useVirtualRows(
    box,
    keys,
    asCards ? 84 : 36,
    {
      table: props.id,
      key: props.scrollKey,
      fromEnd: props.startAtEnd,
    },
  );
  useLayoutEffect(() => {
    if (!asCards) whole.measure(box.current!, columns);
  }, [rows, rows.length, start, end, columns.length, asCards]);
  const [cursor, setCursor] = useState<string>();
  const clickedRow = useRef<string | undefined>(undefined);
  const onTap = onRowClick ?? (isPhone ? onRowOpen : undefined);

  useImperativeHandle(props.tableRef ?? null, () => ({
    scrollToTop: () => scrollToIndex(0),
    scrollToBottom: () => scrollToIndex(Number.POSITIVE_INFINITY),
    scrollToRow: (key) => void (keys.includes(key) && scrollToIndex(keys.indexOf(key))),
    scrollBy: (pixels) => box.current?.scrollBy({ top: pixels }),
  }));

  const canSelect = (row: T) => selection !== undefined && (selection.canSelect?.(row) ?? true);

  function toggle(key: string) {
    const chosen = new Set(selection!.keys);
    if (!chosen.delete(key)) chosen.add(key);
    selection!.onChange(chosen);
  }

  /** When the first half of a double click has moved its row, the second would hit another. */
  function keepToRow(event: MouseEvent) {
    const key = (event.target as Element).closest('tr')?.dataset['key'];
    if (event.detail < 2) clickedRow.current = key;
    else if (key !== clickedRow.current) {
      event.preventDefault();
      event.stopPropagation();
    }
  }

  function onKeyDown(event: KeyboardEvent) {
    // Rows without an action leave the arrow keys to scrolling.
    if (event.target !== box.current || !rows.length || !(onRowClick || onRowOpen || selection)) return;
    const at = keys.indexOf(cursor ?? props.activeKey ?? '');
    const from = at < 0 ? start - 1 : at;
    const moves: Record<string, number> = {
      ArrowDown: from + 1,
      ArrowUp: from - 1,
      PageDown: from + 10,
      PageUp: from - 10,
      Home: 0,
      End: rows.length - 1,
    };
    const row = rows[at];
    if (event.key in moves) {
      const next = clamp(moves[event.key]!, 0, rows.length - 1);
      setCursor(keys[next]);
      scrollToIndex(next);
    } else if (row === undefined || props.groupRow?.(row)) return;
    else if (event.key === 'Enter') void runAction(() => (onRowOpen ?? onRowClick)?.(row));
    else if (event.key === ' ' && canSelect(row)) toggle(keys[at]!);
    else return;
    event.preventDefault();
  }

  function drawRow(row: T, index: number) {
    const key = keys[index]!;
    const heading = props.groupRow?.(row);
    const marks = cx(key === cursor && 'cursor', props.rowClass?.(row));
    if (heading) {
      return (
        <tr key={key} data-index={index} class={cx('group', marks)}>
          <td colSpan={columns.length + (selection ? 1 : 0)}>{heading}</td>
        </tr>
      );
    }
    const handle = (action?: (row: T) => unknown) => (event: Event) => {
      if (isOnControl(event)) return;
      setCursor(key);
      void runAction(() => action?.(row));
    };
    return (
      <tr
        key={key}
        data-index={index}
        data-key={key}
        {...props.rowAttributes?.(row)}
        class={cx(marks, selection?.keys.has(key) && 'selected', key === props.activeKey && 'active')}
        onClick={handle(onTap)}
        onDblClick={handle(isPhone ? undefined : onRowOpen)}
      >
        {selection && (
          <td class="check">
            {canSelect(row) && (
              <Checkbox aria-label="선택" value={selection.keys.has(key)} onChange={() => toggle(key)} />
            )}
          </td>
        )}
        {drawCells(columns, row, index)}
      </tr>
    );
  }

  const leastWidth = leastWidthOf(columns);
  return (
    <div
      ref={box}
      id={props.id}
      class={cx('data-table', props.grow && 'fills', asCards && 'cards', onTap && 'clickable', props.class)}
      style={{ maxHeight: props.maxHeight && `${props.maxHeight}px` }}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling region must be reachable by keyboard
      tabIndex={0}
      onScroll={onScroll}
      onKeyDown={onKeyDown}
      onClickCapture={keepToRow}
      onDblClickCapture={keepToRow}
      onPointerOver={explainCutText}
    >
      <table class="table" style={{ '--least-width': `${leastWidth + (selection ? CHECK_WIDTH : 0)}px` }}>
        <thead>
          <tr>
            {selection && (
              <th class="check" style={{ width: `${CHECK_WIDTH}px` }}>
                <SelectAll rows={rows} keys={keys} selection={selection} />
              </th>
            )}
            {columns.map((column, position) => (
              <th
                key={position}
                class={cellAttributes(column).class}
                style={{ width: column.width && `${column.width}px` }}
              >
                {quietEmoji(column.header)}
              </th>
            ))}
          </tr>
        </thead>
        <Gap height={before} />
        <tbody id={props.bodyId}>
          {rows.slice(start, end).map((row, index) => drawRow(row, start + index))}
        </tbody>
        <Gap height={after} />
        {rows.length > 0 && columns.some(({ total }) => total !== undefined) && (
          <Totals columns={columns} hasSelection={selection !== undefined} />
        )}
      </table>
      {rows.length === 0 &&
        (typeof props.empty === 'string' ? <EmptyState>{props.empty}</EmptyState> : props.empty)}
    </div>
  );
}
