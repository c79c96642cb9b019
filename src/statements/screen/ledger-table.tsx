/** The listed rows as a ledger: carry-over, months, a running balance and the period's sums. */

import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useMemo } from 'preact/hooks';
import type { CarryOverSummary } from '../../books/rules/ledger/chronology';
import { today } from '../../core/values/dates';
import { formatAmount, formatWon } from '../../core/values/money';
import { ledgerView } from '../../ledger/view-state';
import { openErpVoucherModal } from '../../ledger/voucher/commands';
import { openErpPrintModal } from '../../reports/modal/commands';
import {
  Button,
  Checkbox,
  type Column,
  cx,
  DataTable,
  EmptyState,
  Icon,
  quietEmoji,
  SmallButton,
  useObservable,
} from '../../ui';
import { onErpRowClick, togglePsmTableDateSort } from '../manager';
import type { Listing } from '../model/listing';
import { type Line, tableLines } from '../model/listing';
import type { PsmMonthGroup, RowSums } from '../model/sums';
import { nounsOf } from '../nouns';
import { sharePsmMonthDirect } from '../quick-share';
import { ledgerTable } from '../scrolling';
import { expandAllRows } from '../state';
import { areAllTicked, togglePsmMonthCheck } from '../ticks';
import { balanceTone, Tag, useRowLimit } from './parts';
import { type Cells, DASH, documentCells } from './row-cells';

/** `stacked` has the same cells as `wide`, in two lines. `compact` goes without the book, `narrow` without supply and VAT too. */
export type TableLayout = 'wide' | 'stacked' | 'compact' | 'narrow' | 'phone';

/**
 * Makes the line for what was open before the window starts. `rawUnpaid` keeps its sign: -5000 is
 * drawn as the credit noun and 5000, so the word carries the meaning of the minus. The four amount
 * columns hold dashes because the line stands for earlier dealings and adds nothing to the
 * period's sums. There is no `tick`, as it is no document that could be selected.
 */
function carryCells({ unpaid, rawUnpaid, count }: CarryOverSummary, listing: Listing): Cells {
  const nouns = nounsOf(listing.isSales);
  // `unpaid` is tested first, so the credit note needs both no open amount and a raw balance below
  // zero. All else reads as nothing carried over.
  const note =
    unpaid > 0 ? `${nouns.unpaid} 잔액 이월` : rawUnpaid < 0 ? `${nouns.credit}금 이월` : '이월 0원';
  return {
    date: `${listing.window.startDate} 이전`,
    type: <Tag label={{ text: '이월', tone: 'warn' }} class="erp-type-carry" />,
    summary: (
      <div class="psm-summary">
        <b>이월기초잔액</b>
        <span class="psm-memo"> (전기 누적 {count}건)</span>
      </div>
    ),
    ...{ supply: DASH, vat: DASH, total: DASH, paid: DASH },
    balance: (
      <span class={balanceTone(rawUnpaid)}>
        {rawUnpaid < 0 && `${nouns.credit} `}
        {formatAmount(Math.abs(rawUnpaid))}
      </span>
    ),
    book: listing.party?.card.ledgerBook ?? DASH,
    status: note,
  };
}

/** The column holds the rows' sums, and names those that were no money. */
const settledCell = ({ paid, closings }: RowSums) => (
  <>
    {(paid !== 0 || !closings.length) && <span class="tone-success">{formatAmount(paid)}</span>}
    {closings.map(({ name, sum }) => (
      <small key={name} class="psm-planned">
        {name} {formatAmount(sum)}
      </small>
    ))}
  </>
);

/**
 * `total` is taken out of the sums for its own cell and put back for `settledCell`, which takes a
 * whole RowSums. Zero amounts leave their cell empty, but `paid` is still drawn at 0 when there
 * are closings to name.
 */
function monthCells({ ym, ids, count, total, ...sums }: PsmMonthGroup): Cells {
  // Worked out from the ticks at each drawing and stored nowhere, so ticking the month's last open
  // row by hand also turns the month on. The checkbox hands over its new state, while the button
  // has to pass the opposite of this one.
  const isTicked = areAllTicked(ids);
  const share = (label: string, title: string, as: 'kakao_pdf' | 'image') => (
    <SmallButton variant="ghost" title={title} onClick={(click) => sharePsmMonthDirect(ym, as, click)}>
      {label}
    </SmallButton>
  );
  // `ym` has the form 2024-05: the first four characters are the year, and those from index 5 on
  // are the month, past the separator.
  return {
    tick: ids.length > 0 && (
      <Checkbox
        class="erp-month-chk"
        title={`${ym}월 전표 일괄 선택/해제`}
        value={isTicked}
        onChange={(isOn) => togglePsmMonthCheck(ym, isOn)}
      />
    ),
    date: (
      <div class="psm-month">
        <button onClick={() => togglePsmMonthCheck(ym, !isTicked)}>
          <Icon emoji="📅" /> {ym.slice(0, 4)}년 {ym.slice(5)}월 내역 ({count}건)
          <span class={cx('erp-month-sel-pill', isTicked && 'tone-primary')}>
            {isTicked ? quietEmoji('✔ 월 전체선택됨') : '클릭 시 이 달 전체선택'}
          </span>
        </button>
        {share('💬 카톡PDF', `${ym}월 내역만 바로 A4 PDF로 카톡 공유`, 'kakao_pdf')}
        {share('🖼️ 이미지복사', `${ym}월 내역만 바로 원본 이미지로 복사 (카톡 Ctrl+V)`, 'image')}
      </div>
    ),
    total: total !== 0 && formatAmount(total),
    paid: (sums.paid !== 0 || sums.closings.length > 0) && settledCell({ total, ...sums }),
  };
}

/**
 * The caption sits in the `tick` cell because that is the first column of every layout. The sums
 * belong to the period, whereas the balance comes from the selected party, if there is one, or
 * else from the listing.
 */
function footerCells(listing: Listing): Cells {
  const { rows, sums, carryOver, credit, isSales, taxed, window } = listing;
  const carried = carryOver?.unpaid ? ` · 이월 ${formatWon(carryOver.unpaid)} 포함` : '';
  const declared = taxed ? ` · 신고 기준 세액 ${formatWon(taxed.vat)}` : '';
  // A settled party's ledger must not close with the debts of all the others.
  const { balance, planned } = listing.selected ?? listing;
  const nouns = nounsOf(isSales);
  // Without rows there is no sum line at all. The `rows.at(-1)!` further down relies on this
  // return.
  if (!rows.length) return {};
  // Money that came in after the listed period is in the balance, not in the sums beside it.
  const isPast = Boolean(window.endDate) && window.endDate < today();
  // An open end is never past, and neither is a window that ends today. Only an earlier end gets
  // the remark that the balance is as of today.
  return {
    tick: quietEmoji(`📊 조회기간 합계 (${rows.length}건${carried}${declared})`),
    supply: formatAmount(sums.supply),
    vat: formatAmount(sums.vat),
    total: formatAmount(sums.total),
    paid: settledCell(sums),
    balance: (
      <span class={balanceTone(balance)}>
        {balance < 0 && <small class="psm-planned">{nouns.credit} </small>}
        {formatAmount(Math.abs(balance))}
        {credit > 0 && (
          <small class="psm-planned">
            {nouns.credit} {formatAmount(credit)}
          </small>
        )}
        {/* The last row's balance holds it. */}
        {planned > 0 && rows.at(-1)!.date > today() && (
          <small class="psm-planned">예정 {formatAmount(planned)}</small>
        )}
        {isPast && <small class="psm-planned">오늘 현재</small>}
      </span>
    ),
    status: (
      <SmallButton class="psm-report" onClick={() => openErpPrintModal()}>
        🖨️ 기간보고서·PDF
      </SmallButton>
    ),
  };
}

/**
 * Keyed like the rows' cells, so `contentAt` stacks the captions in the same way: where the type
 * is drawn beneath the date, its caption is too.
 */
const headerCells = (isOldestFirst: boolean): Cells => ({
  tick: '선택',
  date: (
    <button title="클릭하여 날짜 오름차순/내림차순 전환" onClick={togglePsmTableDateSort}>
      날 짜 {isOldestFirst ? '▲' : '▼'}
    </button>
  ),
  type: '구분',
  summary: '적 요 · 세부 품목 내역',
  supply: '공급가액',
  vat: '세 액',
  total: '거래금액',
  paid: '결 제 액',
  balance: '잔액(누적)',
  book: '결제장부',
  status: '상태 · 관리',
});

type CellName = keyof Cells;
/**
 * `below` names a second cell, drawn small beneath the first in the same column. In the table
 * layouts only the summary goes without a width, and it takes the room that the others leave.
 */
type Placement = Pick<Column<Line>, 'width' | 'align' | 'card'> & { cell: CellName; below?: CellName };

/**
 * A width of 0, as on the phone, passes through `widthOf` unchanged, so such a column is not
 * widened for long sums.
 */
const money = (cell: CellName, width: number, below?: CellName): Placement => ({
  cell,
  width,
  below,
  align: 'right',
});

/**
 * The order in each list is the order on screen, and `columnsOf` counts on it: the date comes
 * second and the total somewhere after it. A cell that is not placed is not drawn, so the phone
 * shows no supply, VAT or book.
 */
const PLACEMENTS: Record<TableLayout, readonly Placement[]> = {
  wide: [
    { cell: 'tick', width: 40 },
    { cell: 'date', width: 94 },
    { cell: 'type', width: 58 },
    { cell: 'summary' },
    money('supply', 104),
    money('vat', 92),
    money('total', 108),
    money('paid', 108),
    money('balance', 120),
    { cell: 'book', width: 92 },
    { cell: 'status', width: 310 },
  ],
  stacked: [
    { cell: 'tick', width: 28 },
    { cell: 'date', below: 'type', width: 76 },
    { cell: 'summary' },
    money('supply', 80, 'vat'),
    money('total', 80),
    money('paid', 80, 'book'),
    money('balance', 90),
    { cell: 'status', width: 116 },
  ],
  compact: [
    { cell: 'tick', width: 28 },
    { cell: 'date', below: 'type', width: 78 },
    { cell: 'summary' },
    money('supply', 80, 'vat'),
    money('total', 80, 'paid'),
    money('balance', 92),
    { cell: 'status', width: 116 },
  ],
  narrow: [
    { cell: 'tick', width: 28 },
    { cell: 'date', below: 'type', width: 78 },
    { cell: 'summary' },
    money('total', 76, 'paid'),
    money('balance', 82),
    { cell: 'status', width: 108 },
  ],
  phone: [
    { cell: 'tick', card: 'plain' },
    { cell: 'date', below: 'type', card: 'plain' },
    { cell: 'summary', card: 'title' },
    { ...money('total', 0), card: 'amount' },
    { ...money('paid', 0), card: 'amount' },
    money('balance', 0),
    { cell: 'status', card: 'plain' },
  ],
};

/** Wide enough for the sum below the column, which may be longer than each of its rows. */
function widthOf({ cell, below, width }: Placement, { sums, balance }: Listing): number | undefined {
  // Only amounts have an entry here. A name like `date` finds nothing and counts as 0, whose short
  // text does not widen the column.
  const all: Partial<Record<CellName, number>> = { ...sums, balance };
  const lengths = [cell, below].map((name) => formatAmount(Math.abs((name && all[name]) || 0)).length);
  // The longer of the two stacked sums decides, at 6.7 per character plus 8. A sum of 12
  // characters needs 81 + 8 = 89, so a column of 80 grows to 89 and one of 104 stays as it is.
  return width && Math.max(width, Math.ceil(Math.max(...lengths) * 6.7) + 8);
}

/** Of the column that says what a row is about. */
const LEAST_SUMMARY = { wide: 200, stacked: 110, compact: 110 };
/** The border and the scroll bar. */
const FRAME = 12;

/** The fullest layout for this width. */
export function layoutFor(room: number, listing: Listing): TableLayout {
  // The summary has no width and adds 0 to the sum, so its least width is taken off the room
  // instead. With no column widened, `wide` adds up to 1126 and needs a room of 1126 + 200 + 12 =
  // 1338; `stacked` needs 672 and `compact` 596. Long sums raise these limits, so the same room
  // can give another layout for another listing.
  const fits = (layout: keyof typeof LEAST_SUMMARY) =>
    PLACEMENTS[layout].reduce((sum, placement) => sum + (widthOf(placement, listing) ?? 0), 0) <=
    room - FRAME - LEAST_SUMMARY[layout];
  // Tried from the fullest down, so the first that fits is the best. `narrow` is the last resort
  // and is not measured, and `phone` never comes from here.
  return (['wide', 'stacked', 'compact'] as const).find(fits) ?? 'narrow';
}

/**
 * An empty lower cell leaves out its element altogether. A month line has no `type`, for instance,
 * so its date column holds the month block alone.
 */
const contentAt = ({ cell, below }: Placement, cells: Cells): ComponentChildren =>
  below && cells[below] ? (
    <>
      {cells[cell]}
      <small>{cells[below]}</small>
    </>
  ) : (
    cells[cell]
  );

function columnsOf(layout: TableLayout, listing: Listing, isOldestFirst: boolean): Column<Line>[] {
  const placements = PLACEMENTS[layout];
  const [header, footer] = [headerCells(isOldestFirst), footerCells(listing)];
  // DataTable asks column by column, but the cells of a line are made together. The first column
  // asked fills the entry and the others read it, which in `wide` saves making them eleven times.
  // The map must not outlive this call: ticks are read while the cells are made, and old entries
  // would show old ticks.
  const drawn = new Map<Line, Cells>();
  const cellsOf = (line: Line): Cells => {
    if (line.kind === 'month') return monthCells(line.month);
    if (line.kind === 'carry') return carryCells(line.carryOver, listing);
    // A folded line has no cells; its text comes from `unfoldButton` in LedgerTable.
    return line.kind === 'document' ? documentCells(line.row, listing) : {};
  };
  // The month's text runs from the date column, at index 1, up to the one before the total. In
  // `wide` the total has index 6, so it spans 5 columns; in `stacked` index 4 gives 3, and in
  // `narrow` index 3 gives 2.
  const monthSpan = placements.findIndex(({ cell }) => cell === 'total') - 1;
  return placements.map((placement) => ({
    ...placement,
    width: widthOf(placement, listing),
    class: `psm-col-${placement.cell}`,
    header: contentAt(placement, header),
    total: contentAt(placement, footer),
    span: (line) => (line.kind === 'month' && placement.cell === 'date' ? monthSpan : 1),
    cell(line) {
      if (!drawn.has(line)) drawn.set(line, cellsOf(line));
      return contentAt(placement, drawn.get(line)!);
    },
  }));
}

function attributesOf(line: Line) {
  if (line.kind === 'month') return { 'data-ym': line.month.ym };
  return line.kind === 'document'
    ? { 'data-st-id': line.id, title: '클릭하여 세부 품목·전표 수정창 열기' }
    : {};
}

/**
 * Serves two cases: a table without lines, and a carry-over line that has no document after it. In
 * the second case LedgerTable draws it beneath the table itself.
 */
const NoRows = () => (
  <EmptyState icon="🧾" action={<Button onClick={() => openErpVoucherModal()}>➕ 전표 추가</Button>}>
    조회된 거래 내역이 없습니다. 상단 <b>[➕ 전표 추가]</b> 또는 <b>[📸 OCR 사진등록]</b>으로 첫 전표를 등록해
    보세요!
  </EmptyState>
);

/**
 * The layout is chosen by the caller; this component turns the listing into lines and wires up
 * ticks, focus and folding.
 */
export function LedgerTable(props: { listing: Listing; layout: TableLayout; scrollKey: string }) {
  const { listing, layout } = props;
  const isMerged = layout === 'compact' || layout === 'narrow';
  // The whole view is observed, since the ticks, the focused document and the sort order all
  // change what is drawn.
  const view = useObservable(ledgerView);
  const { psmTableSortAsc: isOldestFirst, psmFocusedStatementId: focusedId } = view;
  const limit = useRowLimit(listing.party ? 600 : 300, listing.party ? 100 : 60);
  // Ticks and focus are not among the dependencies, so selecting a row reuses the same lines and
  // only their cells and classes are made anew.
  const lines = useMemo(() => tableLines(listing, limit, isOldestFirst), [listing, limit, isOldestFirst]);
  // A document that was just saved may be dated anywhere in the list.
  useLayoutEffect(() => ledgerTable.current?.scrollToRow(focusedId), [focusedId]);

  // A document can have several classes at once, whereas each other kind of line has exactly one,
  // looked up by its kind.
  const classOf = (line: Line) =>
    line.kind === 'document'
      ? cx(
          view.psmSelectedStatementIds.has(line.id) && 'erp-row-checked',
          line.id === focusedId && 'erp-row-focused',
          line.row.isZeroMemo && 'dimmed',
        )
      : { month: 'erp-month-divider-row', carry: 'erp-carryover-row', folded: 'psm-folded-row' }[line.kind];

  const unfoldButton = (line: Line) =>
    line.kind === 'folded' && (
      <button class="psm-unfold" onClick={() => expandAllRows.set(true)}>
        <Icon emoji="⚡" /> 초고속 조회를 위해 최근 {formatAmount(limit)}건을 먼저 표시 중입니다 (이전{' '}
        {formatAmount(line.count)}건 접힘 · 총 합계/미수잔액은 전체 {formatAmount(listing.rows.length)}건 100%
        반영됨) — <b>[📜 이전 내역 모두 펼치기]</b>
      </button>
    );

  // With the oldest first the newest rows are at the bottom, so the table opens at its end. A
  // click opens document lines only; months, carry-over and folded lines bring their own buttons
  // or none.
  return (
    <>
      <DataTable
        grow
        class={cx('erp-ledger-table-wrap', `psm-${layout}`, isMerged && 'psm-stacked psm-merged')}
        tableRef={ledgerTable}
        rows={lines}
        columns={columnsOf(layout, listing, isOldestFirst)}
        rowClass={classOf}
        rowAttributes={attributesOf}
        groupRow={unfoldButton}
        onRowClick={(line) => line.kind === 'document' && onErpRowClick(line.row.rawEvent.id)}
        startAtEnd={isOldestFirst}
        scrollKey={props.scrollKey}
        empty={<NoRows />}
      />
      {listing.carryOver && !listing.rows.length && <NoRows />}
    </>
  );
}
