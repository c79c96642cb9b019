/** The left pane: the days, the payment books and the parties of the side. */

import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useMemo, useRef } from 'preact/hooks';
import type { VatMode } from '../../core/types';
import { formatAmount, formatKRWShort, formatWon } from '../../core/values/money';
import { openErpPartyModal } from '../../ledger/party/editor-commands';
import { cleanupEmptyPurchaseVendors, deletePurchaseVendor } from '../../ledger/party/removal';
import { ledgerView } from '../../ledger/view-state';
import {
  Badge,
  cx,
  EmptyState,
  Icon,
  isComposing,
  PartyName,
  quietEmoji,
  SmallButton,
  TextInput,
  useObservable,
} from '../../ui';
import { useVirtualRows } from '../../ui/table/virtual-rows';
import {
  filterPsmVendorSidebarFast,
  onPsmVendorItemPointerSelect,
  selectFirstVisiblePsmVendor,
  selectNeighbouringParty,
  togglePsmTreeGroup,
  togglePsmVendorSort,
  visibleParties,
} from '../manager';
import type { Listing } from '../model/listing';
import { getBookStats, overdueDays, type PsmPartyEntry } from '../model/parties';
import { nounsOf } from '../nouns';
import { bookNode, selectPsmTreeNode } from '../period';
import { partyQuery } from '../state';

/**
 * In pixels, and used twice: `useVirtualRows` computes positions from it, and each node gets it as
 * its inline height. With 44, the node at index 100 starts at 4400px. A node of any other height
 * would shift the drawn slice away from where the scroll position expects it.
 */
const PARTY_NODE_HEIGHT = 44;

/**
 * The keys are the node names handed to `selectPsmTreeNode` and compared with `psmTreeNode`; their
 * order here is the order of the buttons.
 */
const DATE_NODES = { today: '📌 오늘거래', daily: '📅 일일거래', period: '🗓️ 기간거래' };

/**
 * Being a `Record` over `VatMode`, this fails to compile when a mode is added without a badge.
 */
const VAT_BADGES: Record<VatMode, [text: string, title: string]> = {
  none: ['면세', '세금계산서 미처리 (세액 0원)'],
  exclusive: ['+10%별도', '세액 별도 (+10% 부가세 별도가산)'],
  inclusive: ['10%포함', '부가세 10% 포함(자동역산)'],
};

const SELECTED = <span class="psm-selected-pill">{quietEmoji('✔ 선택')}</span>;

/**
 * `children` is typed as a string because `quietEmoji` takes the label as text. Callers therefore
 * pass one template literal, not text mixed with expressions, which JSX would turn into an array.
 */
function TreeNode(props: { node: string; isActive: boolean; badge: ComponentChildren; children: string }) {
  return (
    <button
      class={cx('erp-tree-node', props.isActive && 'active')}
      aria-pressed={props.isActive}
      onClick={() => selectPsmTreeNode(props.node)}
    >
      {props.isActive && SELECTED}
      <span class="truncate">{quietEmoji(props.children)}</span>
      <span class="psm-node-figure">{props.badge}</span>
    </button>
  );
}

/**
 * The order of the cases matters, because only one figure is shown. Debt comes first: with 5,000
 * unpaid and 2,000 prepaid the node shows just the 5,000. A credit is shown only when nothing is
 * unpaid, and the green zero only when there is neither.
 */
function PartyBalance({ party, isSales }: { party: PsmPartyEntry; isSales: boolean }) {
  const { prepaid, prepaidLong } = nounsOf(isSales);
  if (party.unpaidAmount > 0)
    return <b class="tone-danger">{quietEmoji(`🚨 ${formatAmount(party.unpaidAmount)}`)}</b>;
  if (!party.prepaidCredit) return <b class="tone-success">{quietEmoji('✅ 0')}</b>;
  return (
    <b class="tone-credit" title={`${prepaidLong} 보유 잔액`}>
      {quietEmoji(`💰 ${prepaid} ${formatAmount(party.prepaidCredit)}`)}
    </b>
  );
}

/**
 * The pick button and the small actions are siblings inside a div, since a button must not contain
 * other buttons. This also keeps a click on edit or delete from reaching the handlers that select
 * the party. Those handlers run on both mouse down and click, told apart by the third argument;
 * the click is also what the keyboard triggers.
 */
function PartyNode({
  party,
  isSales,
  isActive,
}: {
  party: PsmPartyEntry;
  isSales: boolean;
  isActive: boolean;
}) {
  const { name, card } = party;
  const [vat, vatTitle] = VAT_BADGES[card.vatCalc];
  // The badge appears from one day on: 12 days give "D+12", while 0 gives no badge.
  const days = overdueDays(party);
  return (
    <div
      class={cx('erp-tree-node psm-party', isActive && 'active')}
      style={{ height: `${PARTY_NODE_HEIGHT}px` }}
    >
      <button
        class="psm-party-pick"
        title={name}
        aria-pressed={isActive}
        onMouseDown={(event) => onPsmVendorItemPointerSelect(name, event, true)}
        onClick={(event) => onPsmVendorItemPointerSelect(name, event)}
      >
        <span>
          <span class="psm-party-name">
            {isActive && SELECTED}
            {card.code && <small>[{card.code}]</small>}
            <b class="truncate">
              <PartyName name={name} />
            </b>
            {days > 0 && (
              <Badge tone="warn" title={`최초 미정산일: ${party.oldestUnpaidDate} (${days}일 경과)`}>
                D+{days}
              </Badge>
            )}
          </span>
          <small title={vatTitle}>{vat}</small>
        </span>
        <span>
          <small class="psm-party-sum">
            {party.statementCount}건 ·&nbsp;{formatWon(party.totalAmount)}
          </small>
          <PartyBalance party={party} isSales={isSales} />
        </span>
      </button>
      <span class="psm-party-actions">
        <SmallButton icon="✏️" title="장부/세금 설정 수정" onClick={() => openErpPartyModal(name)} />
        <SmallButton
          icon="✕"
          title={`이 ${nounsOf(isSales).party} 삭제`}
          onClick={(click) => deletePurchaseVendor(name, click)}
        />
      </span>
    </div>
  );
}

/**
 * Draws only the parties from `start` up to `end`; the paddings `before` and `after` stand in for
 * the rest, so that the scrollbar keeps the length of the whole list. `scrollTop` is read from
 * this box, so the box itself must stay the scrolling element.
 */
function PartyList({ parties, listing }: { parties: readonly PsmPartyEntry[]; listing: Listing }) {
  const { isSales } = listing;
  const selected = listing.party?.name;
  // Read without a hook: `PartyGroup` subscribes to the query and redraws this list when it
  // changes.
  const query = partyQuery.get().trim();
  const box = useRef<HTMLDivElement>(null);
  // Kept between redraws so that the virtual rows get the same array for as long as `parties` is
  // the same one.
  const names = useMemo(() => parties.map(({ name }) => name), [parties]);
  const { start, end, before, after, onScroll, scrollToIndex } = useVirtualRows(
    box,
    names,
    PARTY_NODE_HEIGHT,
  );
  // Runs before the browser paints, so no jump is seen. `names` is deliberately no dependency of
  // the scrolling: a list recomputed after a changed amount leaves the user's position alone, and
  // only another selection, query or side moves it.
  useLayoutEffect(() => {
    const index = names.indexOf(selected ?? '');
    // A selected party is brought into view. If it is not in the list, the index is -1 and
    // `Math.max` turns it into 0, so a scrolled list returns to its top; one that is already there
    // is left alone.
    if (index >= 0 || box.current!.scrollTop > 0) scrollToIndex(Math.max(0, index));
  }, [selected, query, isSales]);
  return (
    <div ref={box} id="psm-vendor-party-list-box" onScroll={onScroll}>
      <div style={{ paddingBlock: `${before}px ${after}px` }}>
        {parties.slice(start, end).map((party) => (
          <PartyNode key={party.name} party={party} isSales={isSales} isActive={party.name === selected} />
        ))}
      </div>
      {!parties.length && (
        <EmptyState>
          <p>{query ? `'${query}' 검색 결과가 없습니다.` : `등록된 ${nounsOf(isSales).party}가 없습니다.`}</p>
          상단 <b>[+ 장부 추가]</b>로 추가해 보세요!
        </EmptyState>
      )}
    </div>
  );
}

/**
 * `count` is a string because the callers put their own unit into it, such as "12곳".
 */
interface GroupProps extends Record<'emoji' | 'title' | 'count', string> {
  /**
   * Goes to `togglePsmTreeGroup` and also into the ids of the header's two spans.
   */
  group: 'party' | 'ledger';
  isOpen: boolean;
  children: ComponentChildren;
}

/**
 * The children of a closed group are not mounted, so a party list that is folded and opened again
 * starts with fresh scroll state, and its layout effect runs anew to find the selected party.
 */
const TreeGroup = ({ group, isOpen, emoji, title, count, children }: GroupProps) => (
  <>
    <button class="psm-group" aria-expanded={isOpen} onClick={() => togglePsmTreeGroup(group)}>
      <span id={`psm-vendor-${group}-hdr-title`}>
        {isOpen ? '▾' : '▸'} <Icon emoji={emoji} /> {title}
      </span>
      <span id={`psm-vendor-${group}-hdr-cnt`}>{count}</span>
    </button>
    {isOpen && children}
  </>
);

function PartyGroup({ listing }: { listing: Listing }) {
  const query = useObservable(partyQuery);
  const { psmPartyGroupOpen: isOpen, psmSortMode } = ledgerView.get();
  const all = listing.overview.parties;
  // `visibleParties` is given only the parties. The query and the sort mode are not passed to it,
  // so they have to stand in the dependencies, or typing and sorting would leave the old list in
  // place.
  const parties = useMemo(() => visibleParties(all), [all, query, psmSortMode]);
  return (
    <TreeGroup
      {...{ group: 'party', isOpen, emoji: '🏢', count: `${parties.length}곳` }}
      title={`${nounsOf(listing.isSales).party} 원장${query.trim() && ` (검색결과 ${parties.length}곳)`}`}
    >
      <PartyList parties={parties} listing={listing} />
    </TreeGroup>
  );
}

/**
 * The figure of a book without entries is a dash, not a zero sum. `bookNode` turns the name into
 * the node that a click selects, whereas the active mark compares the plain name with
 * `listing.book`.
 */
function BookGroup({ listing: { overview, isSales, book } }: { listing: Listing }) {
  const isOpen = ledgerView.get().psmLedgerGroupOpen;
  const books = useMemo(() => getBookStats(overview.parties, isSales), [overview]);
  return (
    <TreeGroup
      {...{ group: 'ledger', isOpen, emoji: '💳', title: '입출금 결제장부', count: `${books.length}` }}
    >
      <div class="psm-books">
        {books.map(({ name, count, total }) => (
          <TreeNode
            key={name}
            node={bookNode(name)}
            isActive={name === book}
            badge={count ? `${count}건 · ${formatKRWShort(total)}` : '-'}
          >{`📁 ${name}`}</TreeNode>
        ))}
      </div>
    </TreeGroup>
  );
}

function PartySearch() {
  const query = useObservable(partyQuery);
  const input = useRef<HTMLInputElement>(null);
  const placeholder = '⚡ 거래처 초고속 검색 (초성: ㄱㄴㅅㅅ · Enter 선택)';

  // While an input method is composing a Hangul syllable, the arrows are left to it. Otherwise
  // they step through the parties, down by 1 and up by -1, and `preventDefault` keeps the caret
  // from jumping within the text.
  function stepThroughParties(event: KeyboardEvent) {
    if (isComposing(event) || (event.key !== 'ArrowDown' && event.key !== 'ArrowUp')) return;
    event.preventDefault();
    selectNeighbouringParty(event.key === 'ArrowDown' ? 1 : -1);
  }

  // Emptying the query also removes the ✕ button that was just pressed, so the focus is put back
  // into the field.
  function clear() {
    filterPsmVendorSidebarFast('');
    input.current?.focus();
  }

  return (
    <div class="psm-party-search">
      <TextInput
        id="psm-vendor-search-input"
        inputRef={input}
        placeholder={placeholder}
        title={placeholder}
        aria-label="거래처 검색"
        value={query}
        onChange={filterPsmVendorSidebarFast}
        onEnter={selectFirstVisiblePsmVendor}
        onKeyDown={stepThroughParties}
      />
      {query && <SmallButton icon="✕" title="검색어 지우기" onClick={clear} />}
    </div>
  );
}

/**
 * The cleanup button works out its names at the moment of the click and from `visibleParties`, so
 * a search that narrows the list also narrows which parties are handed over. The "all" node is
 * active only while neither a party nor a book is chosen, even if `psmTreeNode` is still 'all'.
 */
export function PartyPane({ listing }: { listing: Listing }) {
  const { overview, party, book } = listing;
  const { psmTreeNode, psmSortMode } = ledgerView.get();
  const noun = nounsOf(listing.isSales).party;
  // The badge changes its meaning: a shortened sum while anything is unpaid, otherwise the number
  // of rows in the period.
  const owed =
    overview.totalUnpaid > 0 ? (
      <b class="tone-danger">{formatKRWShort(overview.totalUnpaid)}</b>
    ) : (
      <b class="tone-success">{overview.periodRowCount}건</b>
    );
  return (
    <aside class="psm-pane">
      <h3 id="psm-sidebar-title">{quietEmoji(`📒 장부와 ${noun} 원장`)}</h3>
      <div class="psm-pane-tools">
        <SmallButton
          id="psm-btn-sort-toggle"
          title="가나다순 / 미수·외상순 정렬 전환"
          onClick={togglePsmVendorSort}
        >
          {psmSortMode === 'alpha' ? '🔤 가나다순' : '🚨 외상순'}
        </SmallButton>
        <SmallButton
          id="psm-btn-cleanup"
          title="전표가 0장인 빈 거래처를 한 번에 정리합니다"
          onClick={() =>
            cleanupEmptyPurchaseVendors(visibleParties(overview.parties).map(({ name }) => name))
          }
        >
          🧹 0장 정리
        </SmallButton>
        <SmallButton id="psm-btn-add-party" onClick={() => openErpPartyModal()}>
          + 장부 추가
        </SmallButton>
      </div>
      <PartySearch />
      <nav id="psm-vendor-sidebar-list">
        <TreeNode node="all" isActive={!party && !book && psmTreeNode === 'all'} badge={owed}>
          {`📊 장부와 ${noun} 통합 (${overview.parties.length})`}
        </TreeNode>
        <div class="psm-date-nodes">
          {Object.entries(DATE_NODES).map(([node, label]) => (
            <button
              key={node}
              class={cx('erp-tree-node', node === psmTreeNode && 'active')}
              onClick={() => selectPsmTreeNode(node)}
            >
              {quietEmoji(label)}
              {node === psmTreeNode && ' ✔'}
            </button>
          ))}
        </div>
        <BookGroup listing={listing} />
        <PartyGroup listing={listing} />
      </nav>
    </aside>
  );
}
