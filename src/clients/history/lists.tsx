/** The directory's cards, the rows of the history and the photos, under their tabs and the search. */

import { useMemo, useState } from 'preact/hooks';
import type { ClientDirectoryEntry } from '../../books/party/directory';
import { readable } from '../../books/readable';
import { claimOfLedger } from '../../books/rules/claims/claims';
import {
  isOpeningBalance,
  isPurchaseStatementEvent,
  isSettlementVoucher,
  looksDone,
} from '../../books/rules/classify';
import { invoiceToCorrect } from '../../books/rules/issued-papers';
import { holderOfProof, settledAs, tellClosings } from '../../books/rules/ledger/details';
import {
  collectionOf,
  getEventLedgerNums,
  isPlanned,
  settledAmount,
} from '../../books/rules/ledger/event-figures';
import { findLedgerRow, getPartyLedger } from '../../books/rules/ledger/ledgers';
import { amountBadgeOf } from '../../calendar/day-panel/amount-badge';
import { mayLeaveForm, openEventModal } from '../../calendar/event-modal/open';
import { getEventImages } from '../../core/device/images';
import type { CalendarEvent } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { safeColor } from '../../core/values/colors';
import { formatKRWShort } from '../../core/values/money';
import { openEventGalleryLightbox } from '../../images/event-images';
import { openEventQuotePrintById, printQuoteForEventId } from '../../papers/event-outputs';
import {
  Badge,
  type Column,
  closeModal,
  DataTable,
  EmptyState,
  Icon,
  quietEmoji,
  SmallButton,
  useObservable,
} from '../../ui';
import { chooseClient } from './profile';
import { clientSearch, eventSearchOf } from './search';
import { GradeBadge } from './summary';
import { HISTORY_MODAL, historyView } from './view';

/** The beginning of a text, without half a number. */
function firstLetters(text: string, count: number): string {
  // Spreading splits by code points, so an emoji isn't cut in half. A code point takes at most two
  // units, so 2 * count units are enough to find count of them, and a long memo need not be spread
  // whole.
  const start = [...text.slice(0, 2 * count)].slice(0, count).join('');
  // A cut inside "잔금 1,200,000" might leave "잔금 1,2", which reads as another sum. The digits,
  // commas and dots at the end are removed, giving "잔금 …". A text that fits whole keeps its
  // number.
  return start === text ? text : `${start.replace(/[\d,.]+$/, '')}…`;
}

/**
 * The first case that fits is the one shown: unpaid, planned, prepaid, sales, purchases, then what
 * is owed to the party. The order matters, since a client with sales and a debt must appear as a
 * debtor. Without the finance right the address stands here and no ledger is read.
 */
function CardAside(entry: ClientDirectoryEntry) {
  const { name, totalUnpaid, totalRevenue, totalExpense, location } = entry;
  if (!hasFinancePermission())
    return <span class="truncate">{location ? quietEmoji(`📍 ${location}`) : '주소미등록'}</span>;
  if (totalUnpaid > 0)
    return <b class="tone-danger">{quietEmoji(`🚨 미수 ${formatKRWShort(totalUnpaid)}`)}</b>;
  const { balance, planned } = claimOfLedger(getPartyLedger(name, true));
  if (planned > 0) return <span>{quietEmoji(`🗓️ 예정 ${formatKRWShort(planned)}`)}</span>;
  // A negative balance means that more came in than was owed. The sign is turned for display, so
  // -50000 is told as 50000 prepaid.
  if (balance < 0) return <b class="tone-info">{quietEmoji(`💰 선입 ${formatKRWShort(-balance)}`)}</b>;
  if (totalRevenue > 0) return <b class="tone-success">{quietEmoji(`✅ ${formatKRWShort(totalRevenue)}`)}</b>;
  if (totalExpense > 0) return <span>{quietEmoji(`📦 매입 ${formatKRWShort(totalExpense)}`)}</span>;
  // This reads the other side of the party's ledger, with false where sales take true. It is
  // reached just when the entry has neither sales, purchases nor an open claim to show.
  const owed = claimOfLedger(getPartyLedger(name, false)).total;
  return <span>{owed > 0 ? quietEmoji(`📦 줄 돈 ${formatKRWShort(owed)}`) : '금액없음'}</span>;
}

const CARD_COLUMNS: Column<ClientDirectoryEntry>[] = [
  {
    header: '거래처',
    // The owing style depends on the finance right as well as on the debt. Otherwise the look of
    // the card would tell a user without that right who owes money.
    cell: (entry) => (
      <div class={hasFinancePermission() && entry.totalUnpaid > 0 ? 'cli-card owing' : 'cli-card'}>
        <strong class="truncate">{quietEmoji(`🏢 ${entry.name}`)}</strong>
        <GradeBadge grade={entry.grade} />
        <p class="truncate">
          {entry.manager && quietEmoji(`👤 ${entry.manager} · `)}
          <Icon emoji="📞" /> {entry.phone || '연락처미등록'}
        </p>
        <footer>
          <span>
            일정 {entry.count}건{entry.photoCount > 0 && ` · 📷${entry.photoCount}`}
          </span>
          <CardAside {...entry} />
        </footer>
      </div>
    ),
  },
];

const TAX_LABELS = new Map([
  ['issued', '🧾계산서발행'],
  ['unissued', '⏳계산서미발행'],
  ['card', '💳카드'],
  ['cash_receipt', '🧾현금영수증'],
]);
/** The supplier writes the invoice of a purchase. Nobody owes one for what has no VAT, such as wages. */
function labelOfProof(event: CalendarEvent, isBought: boolean) {
  // A needed correction outranks whatever status is stored. After that the status comes from the
  // event that holderOfProof names, which need not be this one. An unknown or absent status gives
  // no label.
  if (invoiceToCorrect(event)) return '🧾수정발행 필요';
  const { tax_invoice_status: status } = holderOfProof(event);
  if (status === 'unissued' && findLedgerRow(event.id)?.isNoVat) return undefined;
  // On a purchase the word for issuing becomes the one for receiving: 계산서미발행 turns into 계산서미수취.
  // The card and cash receipt labels don't contain the word and stay the same.
  return TAX_LABELS.get(status ?? '')?.replace('발행', isBought ? '수취' : '발행');
}

/**
 * The cases are tried in order: purchases, vouchers and negative sales use the calendar's badge,
 * then come expenses, nothing billed, fully settled, planned, and last the open or partly paid
 * ones. Moving a case changes the result, as several can be true of one event.
 */
function AmountBadge({ event }: { event: CalendarEvent }) {
  const nums = getEventLedgerNums(event);
  if (isPurchaseStatementEvent(event) || isSettlementVoucher(event) || nums.revenue < 0) {
    const badge = amountBadgeOf(event);
    return badge ? <Badge tone={badge.kind === 'paid' ? 'success' : undefined}>{badge.text}</Badge> : null;
  }
  const { status, revenue, remaining: unpaid, expense, closings } = nums;
  const { received, rest } = collectionOf(event);
  if (status === 'expense') return <Badge>💸 지출 {formatKRWShort(expense)}</Badge>;
  // An opening balance is owed without being a sale.
  const billed = revenue || settledAmount(nums) + unpaid;
  // Billed is the revenue or, where that is 0, what was settled plus what is unpaid. With 30000
  // settled and 70000 unpaid an opening balance counts as 100000, and an event with neither gets
  // no badge.
  if (!billed) return null;
  // Both figures must be zero before an event counts as settled. This stands before the planned
  // case, so a planned job that is paid in full shows as paid.
  if (!unpaid && !rest) {
    // The parts are listed when money came in and something else closed the rest: 90000 received
    // and a closing of 10000 appear as two sums. With one kind alone, the whole billed sum stands
    // under a single name, 완납 if there was no closing.
    const parts = [{ name: '수금', sum: received }, ...closings];
    const settled =
      closings.length && received ? parts : [{ name: settledAs(closings, '완납'), sum: billed }];
    return (
      <Badge tone="success">
        {`✅ ${settled.map(({ name, sum }) => `${name} ${formatKRWShort(sum)}`).join(' · ')}`}
      </Badge>
    );
  }
  if (isPlanned(event)) return <Badge>🗓️ 예정 {formatKRWShort(rest)}</Badge>;
  const settled = [...(received ? [`선금 ${formatKRWShort(received)}`] : []), ...tellClosings(closings)];
  if (!settled.length) return <Badge tone="danger">🚨 미수 {formatKRWShort(rest)}</Badge>;
  // The rest can be 0 here while the unpaid figure is not, since the settled case needs both to be
  // 0. If the formatted rest is empty, 0원 fills its place.
  return <Badge tone="warn">{`🌓 ${settled.join(' · ')} / 미수 ${formatKRWShort(rest) || '0원'}`}</Badge>;
}

/**
 * The tax label, the amount and the paper buttons need the finance right. Vouchers and opening
 * balances get no buttons, and a purchase has the statement but no quote.
 */
function HistoryRow({ event }: { event: CalendarEvent }) {
  const showsMoney = hasFinancePermission();
  const { title, description: memo } = readable(event);
  const isBought = isPurchaseStatementEvent(event);
  const taxLabel = labelOfProof(event, isBought);
  return (
    <div class="cli-row" style={{ '--event': safeColor(event.color) }}>
      <p class="truncate">
        <span class="tone-muted">[{event.start_date}]</span> <Icon emoji="🏢" /> {event.client_name || '-'} ·{' '}
        <b>{title}</b>
        {looksDone(event) && ' '}
        {looksDone(event) && <Icon emoji="✅" />}
      </p>
      <div>
        {showsMoney && taxLabel && <small>({quietEmoji(taxLabel)})</small>}
        {showsMoney && <AmountBadge event={event} />}
      </div>
      <small class="truncate">
        <Icon emoji="📍" /> {event.location || '-'} · <Icon emoji="📞" /> {event.contact_phone || '-'}
        {memo && (
          <>
            {' · '}
            <Icon emoji="📝" /> {firstLetters(memo, 40)}
          </>
        )}
      </small>
      <div>
        {showsMoney && !isSettlementVoucher(event) && !isOpeningBalance(event) && (
          <>
            {!isBought && (
              <SmallButton variant="ghost" onClick={() => openEventQuotePrintById(event.id)}>
                📐 견적서
              </SmallButton>
            )}
            <SmallButton variant="ghost" onClick={() => printQuoteForEventId(event.id)}>
              {isBought ? '🧾 매입명세표' : '🧾 거래명세서'}
            </SmallButton>
          </>
        )}
        <Badge>{event.category || '업무'}</Badge>
      </div>
    </div>
  );
}

const ROW_COLUMNS: Column<CalendarEvent>[] = [
  { header: '일정', cell: (event) => <HistoryRow event={event} /> },
];

/** The history is also opened from the form of a new job, to look up an earlier one. */
async function openEvent({ id }: CalendarEvent) {
  // Asking comes before closing: if the user stays with the unsaved form, the history is still
  // there with its client and search.
  if (!(await mayLeaveForm())) return;
  closeModal(HISTORY_MODAL);
  openEventModal(id);
}

/** Tiles are added in batches while the grid is scrolled: each holds a whole photo. */
const PHOTO_BATCH = 60;

function Photos({ events }: { events: readonly CalendarEvent[] }) {
  const [limit, setLimit] = useState(PHOTO_BATCH);
  // The index counts within one event and not over the whole grid, because the lightbox is opened
  // with an event id and the place of the picture in that event.
  const photos = events.flatMap((event) =>
    getEventImages(event).map((src, index) => ({ event, src, index })),
  );
  if (!photos.length) {
    return (
      <EmptyState icon="🖼️">
        첨부된 사진·이미지가 없습니다.
        <br />
        일정에 사진을 첨부하면 거래처별로 이곳에 자동 정리됩니다.
      </EmptyState>
    );
  }
  return (
    <div
      class="cli-photos"
      onScroll={({ currentTarget: grid }) => {
        // The next batch comes when less than two screens are left below the top edge. With a grid
        // 600 high and 3000 of content, that is beyond a scrollTop of 1800. Several scroll events
        // before a redraw see the same limit, so they add one batch together.
        if (grid.scrollHeight - grid.scrollTop < 2 * grid.clientHeight) setLimit(limit + PHOTO_BATCH);
      }}
    >
      {photos.slice(0, limit).map(({ event, src, index }) => (
        <button key={`${event.id}:${index}`} onClick={() => openEventGalleryLightbox(event.id, index)}>
          <img src={src} alt="" loading="lazy" decoding="async" />
          <b class="truncate">{quietEmoji(`🏢 ${event.client_name || '-'}`)}</b>
          <span class="truncate">{readable(event).title}</span>
          <small>{event.start_date}</small>
        </button>
      ))}
    </div>
  );
}

/**
 * Lists passes an empty client while a search is active. A search without a hit therefore doesn't
 * claim that the chosen client has no events at all.
 */
const NoHistory = ({ client }: { client: string }) =>
  client ? (
    <EmptyState icon="🏢">
      아직 이 거래처의 일정이 없습니다.
      <br />
      상단 <b>[+ 이 거래처 일정·장부 등록]</b>을 누르면 첫 일정을 적을 수 있습니다.
    </EmptyState>
  ) : (
    <EmptyState icon="🏢">
      등록된 거래처 및 일정 이력이 없습니다.
      <br />
      상단 <b>[➕ 신규/정보등록]</b> 버튼이나 일정 등록 시 거래처명을 입력해 보세요!
    </EmptyState>
  );

/** `revision` changes with the rows and the user's rights. */
export function Lists({ revision }: { revision: number }) {
  const { client, tab, search } = useObservable(historyView);
  // The revision isn't used inside the callback. It is a dependency so that the search is built
  // again after rows or rights have changed; typing alone reuses it.
  const findEvents = useMemo(() => eventSearchOf(client), [client, revision]);
  const events = useMemo(() => findEvents(search), [findEvents, search]);
  // Cards belong to the directory, so a chosen client leaves them empty. Here findEvents serves
  // purely as a dependency, through which a change of client or revision reaches the cards.
  const cards = useMemo(() => (client ? [] : clientSearch()(search)), [findEvents, search]);
  // A new client or search gives a new key. Photos is mounted afresh by it and starts again with
  // one batch, and the tables take it as their scroll key.
  const listKey = `${client}\n${search}`;
  // This return has to stay below the hooks above, which must run in the same order at each
  // drawing whichever tab is open.
  if (tab === 'photos') return <Photos key={listKey} events={events} />;
  const list = { class: 'card-list', grow: true, cards: false, scrollKey: listKey };
  return (
    <>
      {cards.length > 0 && (
        <DataTable
          {...list}
          id="client-directory-cards"
          rows={cards}
          columns={CARD_COLUMNS}
          empty=""
          onRowClick={({ name }) => chooseClient(name)}
        />
      )}
      <DataTable
        {...list}
        id="client-history-rows"
        rows={events}
        columns={ROW_COLUMNS}
        empty={cards.length ? '해당하는 일정 이력이 없습니다.' : <NoHistory client={search ? '' : client} />}
        onRowClick={openEvent}
      />
    </>
  );
}
