/** The list with its header: ticking, the view, and the scroll buttons. */
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { formatWon } from '../../core/values/money';
import { ledgerView } from '../../ledger/view-state';
import { openErpVoucherModal } from '../../ledger/voucher/commands';
import {
  Checkbox,
  Segmented,
  Select,
  SmallButton,
  useEmitter,
  useObservable,
  usePhoneLayout,
} from '../../ui';
import { setPsmViewStyle } from '../manager';
import type { Listing } from '../model/listing';
import { entryIds } from '../model/sums';
import { nounsOf } from '../nouns';
import {
  newestRequested,
  scrollPsmTableToBottom,
  scrollPsmTableToTop,
  stepPsmTableScroll,
} from '../scrolling';
import { areAllTicked, onPsmMonthBatchCheckChange, togglePsmSelectAll } from '../ticks';
import { StatementCards } from './cards';
import { RowSearch } from './filter-bar';
import { LedgerTable, layoutFor, type TableLayout } from './ledger-table';

/**
 * The list tests only for 'table'; any other value shows the cards.
 */
const VIEWS = [
  { value: 'table', id: 'btn-psm-view-table', label: '📋 원장 표' },
  { value: 'cards', id: 'btn-psm-view-card', label: '🃏 카드·사진' },
];

/**
 * The icon serves as the key of its button, so it must be unique. Steps are in pixels, negative
 * for up. The header calls `scroll()` without the click event, which would otherwise arrive as an
 * argument.
 */
const SCROLL_BUTTONS: [icon: string, word: string, title: string, scroll: () => void][] = [
  ['⏫', ' 맨위', '맨 위(초기 내역)로 이동 (Home 키)', scrollPsmTableToTop],
  ['▲', '', '위로 이동 (↑ / PgUp 키)', () => stepPsmTableScroll(-260)],
  ['▼', '', '아래로 이동 (↓ / PgDn 키)', () => stepPsmTableScroll(260)],
  ['⏬', ' 최신(맨아래)', '맨 아래 최근 거래 내역으로 이동', scrollPsmTableToBottom],
];

/**
 * A party takes precedence over a book; with neither, the title speaks of all documents of the
 * side.
 */
function titleOf({ party, book, rows, isSales }: Listing): string {
  const subject = party
    ? `[${party.name}] 거래원장`
    : book
      ? `[${book}] 장부`
      : `전체 ${nounsOf(isSales).doc}`;
  return `📋 ${subject} 내역 (${rows.length}건)`;
}

function ListHeader({ listing }: { listing: Listing }) {
  // Subscribes to the whole view, so the header follows each tick, while `StatementList` reads the
  // view without a hook and does not redraw its rows for that.
  const { psmSelectedStatementIds: ticks, psmViewStyle } = useObservable(ledgerView);
  const isPhone = usePhoneLayout();
  const { rows } = listing;
  // Months without a row that can be ticked are left out. `filter` has made a new array, so
  // `reverse` below can turn it in place without touching the listing.
  const tickable = [...listing.months.values()].filter(({ ids }) => ids.length);
  // `ym` is cut by position and must look like "2024-03": the first four characters give 2024,
  // those from index 5 give 03.
  const months = tickable.reverse().map(({ ym, ids, total }) => ({
    value: ym,
    label: `${areAllTicked(ids) ? '✅ [선택됨]' : '⬜'} ${ym.slice(0, 4)}년 ${ym.slice(5)}월 (${ids.length}행 · ${formatWon(total)})`,
  }));
  // This is the option with the empty value. The select's value is fixed at '', so it works as a
  // menu: choosing a month triggers the handler but is not kept as a choice.
  const batchLabel = isPhone ? '☑️ 월별' : `☑️ 월별 일괄선택 (${months.length}개월)...`;
  return (
    <header class="psm-list-header">
      <Checkbox
        id="psm-select-all-chk"
        value={areAllTicked(entryIds(rows), ticks)}
        onChange={togglePsmSelectAll}
      >
        전체 선택
      </Checkbox>
      <Select<string>
        id="psm-month-batch-select"
        aria-label="월별 일괄선택"
        value=""
        options={[{ value: '', label: batchLabel }, ...months]}
        onChange={onPsmMonthBatchCheckChange}
      />
      <span id="psm-statement-list-title" class="truncate psm-roomy" title={titleOf(listing)}>
        {titleOf(listing)}
      </span>
      {!isPhone && <RowSearch />}
      <span class="psm-scroll-buttons">
        {SCROLL_BUTTONS.map(([icon, word, title, scroll]) => (
          <SmallButton key={icon} variant="ghost" title={title} onClick={() => scroll()}>
            {icon}
            <span class="psm-roomy">{word}</span>
          </SmallButton>
        ))}
      </span>
      <Segmented<string> value={psmViewStyle} options={VIEWS} onChange={setPsmViewStyle} />
      <SmallButton class="psm-roomy" onClick={() => openErpVoucherModal()}>
        ➕ 전표 추가
      </SmallButton>
    </header>
  );
}

/**
 * The box around the list is rendered in both views, which is why the effect can rely on
 * `box.current` being there. Its id is what the scrolling functions and the row boxes look up in
 * the document, so it must not change alone.
 */
export function StatementList({ listing }: { listing: Listing }) {
  const { psmViewStyle, payFilter, taxFilter, search } = ledgerView.get();
  const isPhone = usePhoneLayout();
  const box = useRef<HTMLDivElement>(null);
  // Only a starting value: the layout effect measures the box and replaces it before the first
  // paint.
  const [widthLayout, setWidthLayout] = useState<TableLayout>('stacked');
  // The layout depends on the listing as well as on the width, so another listing needs a new
  // measurement. The cleanup disconnects the old observer, whose `measure` still holds the
  // previous listing.
  useLayoutEffect(() => {
    const measure = () => setWidthLayout(layoutFor(box.current!.clientWidth, listing));
    const observer = new ResizeObserver(measure);
    observer.observe(box.current!);
    measure();
    return () => observer.disconnect();
  }, [listing]);
  // A phone layout overrides whatever the width gave. The result is part of the scroll key below,
  // so a change of layout also starts the list at its newest row.
  const layout = isPhone ? 'phone' : widthLayout;
  // Another list starts at its newest row; a change of a row leaves the list where it is.
  const scrollKey = JSON.stringify([
    useEmitter(newestRequested),
    [listing.isSales, listing.party?.name, listing.book, listing.window],
    [payFilter, taxFilter, search, layout],
  ]);
  return (
    <>
      <ListHeader listing={listing} />
      <div ref={box} id="psm-statements-container" data-view={psmViewStyle}>
        {psmViewStyle === 'table' ? (
          <LedgerTable listing={listing} layout={layout} scrollKey={scrollKey} />
        ) : (
          <StatementCards listing={listing} scrollKey={scrollKey} />
        )}
      </div>
    </>
  );
}
