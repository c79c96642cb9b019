/*
 * Shows calendar events as the rows of the settlement table, with what was billed and received,
 * the state, and the buttons to change them. Each cell component gets only the event and reads its
 * figures itself through getEventLedgerNums, so no sum is passed from one column to another.
 * COLUMNS ties the cells to their headers, and SettlementTable feeds it the rows that the filters
 * leave. Settlement vouchers are the special case throughout: they get a dash, an applied sum, a
 * badge of their own and a single button. The buttons hand the event's id to commands that live
 * elsewhere.
 */
import type { ComponentChildren } from 'preact';
import { isSettlementVoucher } from '../../books/rules/classify';
import { settledAs, tellClosings } from '../../books/rules/ledger/details';
import { getEventLedgerNums, isPlanned, settledAmount } from '../../books/rules/ledger/event-figures';
import { costOfJob, discountOn } from '../../books/site-costs';
import { mayLeaveForm, openEventModal } from '../../calendar/event-modal/open';
import type { CalendarEvent } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { shownMethod } from '../../korean/money/payment-methods';
import { openErpVoucherModal } from '../../ledger/voucher/commands';
import { openEventQuotePrintById } from '../../papers/event-outputs';
import {
  ActionMenu,
  Badge,
  type Column,
  closeModal,
  DataTable,
  EmptyState,
  PartyName,
  quietEmoji,
  SmallButton,
  type Tone,
} from '../../ui';
import { clientOf } from '../combined-document';
import { openClientHistoryModal } from '../history/view';
import { promptPartialPayment, proofOf, quickChangePaymentStatus, toggleTaxInvoiceStatus } from './payments';
import {
  getFilteredSettlementEvents,
  isPaidUp,
  isVatOnTop,
  rowFigures,
  SETTLEMENT_MODAL,
  settlementFilters,
} from './query';

type RowProps = { event: CalendarEvent };

/**
 * The statuses whose badge is fixed. 'paid' is missing because its label depends on the closings,
 * and State sorts out whatever else is not listed here.
 */
const STATUS_BADGES = new Map<string, [label: string, tone: Tone]>([
  ['partial', ['💵 부분입금', 'warn']],
  ['billed', ['🧾 청구완료', 'info']],
  ['expense', ['📤 지출/원가', 'muted']],
]);

interface LinkProps {
  /**
   * Serves as the tooltip and, when no children are given, as the visible text too.
   */
  title: string;
  /**
   * The result is ignored, so an async function may be passed, but nothing waits for it.
   */
  open: () => unknown;
  children?: ComponentChildren;
}

function LeavingLink({ title, open, children = title }: LinkProps) {
  // The settlement modal closes before `open` runs. For a job's title this means that mayLeaveForm
  // is asked when the list is already gone.
  const leave = () => {
    closeModal(SETTLEMENT_MODAL);
    open();
  };
  return (
    <button class="text-button" title={title} onClick={leave}>
      {children}
    </button>
  );
}

/** "[시공/설치] 전면간판" of "[시공/설치] 하늘카페 전면간판": the client has a column of its own. */
function jobOf(event: CalendarEvent): string {
  // 김영희님 and 하늘카페2호점 are whole words.
  const name = ` ${clientOf(event)} `;
  // The added spaces let a name at the very start or end match as well. The form with the dot goes
  // first, otherwise the dot would stay behind: "하늘카페 · 간판" becomes "간판". Only the first
  // occurrence is taken out.
  const job = ` ${event.title} `.replace(`${name}· `, ' ').replace(name, ' ').trim();
  // Falls back to the full title when nothing, or only a bracketed tag, would remain: "[시공/설치]
  // 하늘카페" would shrink to "[시공/설치]", which names no job.
  return /[^\s\]]$/.test(job) ? job : event.title;
}

function Title({ event }: RowProps) {
  const { revenue } = getEventLedgerNums(event);
  // The cost is looked up only for events with positive revenue, so an expense never shows a
  // profit line. With a revenue of 1,000,000, a discount of 50,000 and a cost of 300,000, the line
  // tells a profit of 650,000.
  const cost = revenue > 0 ? costOfJob(event) : 0;
  return (
    <>
      <LeavingLink title={event.title} open={async () => (await mayLeaveForm()) && openEventModal(event.id)}>
        {jobOf(event)}
      </LeavingLink>
      {cost > 0 && (
        <small>
          원가/지출: -{formatWon(cost)} (순수익 {formatWon(revenue - discountOn(event) - cost)})
        </small>
      )}
    </>
  );
}

function Billed({ event }: RowProps) {
  const { status, revenue, expense } = getEventLedgerNums(event);
  // Tested before the status, so a voucher gets the dash whatever its status is. Its sum is told
  // in the received column instead.
  if (isSettlementVoucher(event)) return <span class="tone-muted">-</span>;
  // An expense is shown with its sign turned: 50,000 spent reads as minus 50,000, and a negative
  // expense comes out positive.
  return status === 'expense' ? <b class="tone-out">{formatWon(-expense)}</b> : <b>{formatWon(revenue)}</b>;
}

function Received({ event }: RowProps) {
  const nums = getEventLedgerNums(event);
  // If nothing was collected but closings exist, they take the main line. Beside a positive
  // collected sum they stand below it in small print, so they are not told twice.
  const { status, collected, remaining, closings } = nums;
  if (status === 'expense') return <span class="tone-muted">지출항목</span>;
  // What the voucher settled beyond what rowFigures counts as collected on this row. If 300,000
  // was settled and the row itself counts 100,000, then 200,000 is shown as applied. Only the
  // voucher branch uses it.
  const applied = settledAmount(nums) - rowFigures(event).collected;
  return (
    <>
      {collected || !closings.length ? `수금: ${formatWon(collected)}` : tellClosings(closings).join(' · ')}
      {collected > 0 && tellClosings(closings).map((text) => <small key={text}>{text}</small>)}
      {isSettlementVoucher(event) ? (
        <small title="청구 건의 수금액에 들어 있어 합계에는 한 번만 더해집니다">
          반영: {formatWon(applied)}
        </small>
      ) : isPlanned(event) ? (
        <small>예정: {formatWon(remaining)}</small>
      ) : (
        <small class={remaining > 0 ? 'settle-open' : undefined}>잔액: {formatWon(remaining)}</small>
      )}
    </>
  );
}

function State({ event }: RowProps) {
  const { status, closings } = getEventLedgerNums(event);
  // The order decides: first paid, then the fixed badges, then planned, and unpaid is what
  // remains. A partly paid job that is also planned therefore keeps its partial badge.
  const [label, tone] =
    status === 'paid'
      ? ([`✅ ${settledAs(closings, '전액완납')}`, 'success'] as const)
      : (STATUS_BADGES.get(status) ??
        (isPlanned(event) ? (['🗓️ 예정', 'muted'] as const) : (['⚠️ 미수금', 'danger'] as const)));
  // A voucher has no proof button, because its badge replaces both the status and the toggle. In
  // the last line the filter drops an empty method or a false VAT note, so no separator stands
  // alone.
  return (
    <>
      {isSettlementVoucher(event) ? (
        <Badge tone="info">{`💵 ${settledAs(closings, '수금')} 전표`}</Badge>
      ) : (
        <>
          <Badge tone={tone}>{label}</Badge>
          <SmallButton
            variant="ghost"
            class="settle-proof"
            title="클릭하여 증빙 상태 전환"
            onClick={() => toggleTaxInvoiceStatus(event.id)}
          >
            {proofOf(event).badge}
          </SmallButton>
        </>
      )}
      <small>
        {[shownMethod(event.payment_method), isVatOnTop(event) && '부가세별도'].filter(Boolean).join(' · ')}
      </small>
    </>
  );
}

function Controls({ event }: RowProps) {
  const { id } = event;
  const { status, revenue, expense } = getEventLedgerNums(event);
  // Vouchers and negative sums get no quick status change and can only be opened as vouchers. A
  // sum of zero still gets the usual buttons.
  if (isSettlementVoucher(event) || revenue < 0 || expense < 0)
    return <SmallButton onClick={() => openErpVoucherModal(id)}>✏️ 전표 열기</SmallButton>;
  // Shared by two places: a visible button while money is open, and a menu entry once the job is
  // paid. An expense gets it in neither.
  const receive = { label: '💵 선금/부분', onClick: () => promptPartialPayment(id) };
  return (
    <>
      {status === 'paid' && (
        <SmallButton variant="ghost" onClick={() => quickChangePaymentStatus(id, 'unpaid')}>
          ⚠️ 미수전환
        </SmallButton>
      )}
      {status !== 'paid' && status !== 'expense' && (
        <>
          <SmallButton onClick={() => quickChangePaymentStatus(id, 'paid')}>✅ 완납</SmallButton>
          <SmallButton onClick={receive.onClick}>{quietEmoji(receive.label)}</SmallButton>
        </>
      )}
      <ActionMenu
        size="sm"
        items={[
          status === 'paid' && receive,
          { label: '🧾 계산서', title: '증빙 상태 전환', onClick: () => toggleTaxInvoiceStatus(id) },
          { label: '📐 견적서', onClick: () => openEventQuotePrintById(id) },
          { label: '🧾 거래명세서', onClick: () => openEventQuotePrintById(id, null, 'statement') },
        ]}
      />
    </>
  );
}

const COLUMNS: Column<CalendarEvent>[] = [
  {
    header: '일자',
    width: 86,
    card: 'plain',
    // The label asks isPaidUp first, so the expense wording is reached only when that says no. The
    // slice needs paid_at to begin with year, month and day: "2026-03-02" gives "03-02".
    cell: (event) => (
      <>
        {event.start_date || '-'}
        {event.paid_at && (
          <small>
            {isPaidUp(event)
              ? settledAs(getEventLedgerNums(event).closings, '완납')
              : getEventLedgerNums(event).status === 'expense'
                ? '지급'
                : '입금'}
            :{event.paid_at.slice(5, 10)}
          </small>
        )}
      </>
    ),
  },
  {
    header: '거래처 / 연락처',
    width: 108,
    card: 'plain',
    class: 'settle-client',
    // Without a client there is no name to open a history for, so plain text replaces the link.
    // The phone number is shown either way.
    cell: (event) => (
      <>
        {clientOf(event) ? (
          <LeavingLink title={clientOf(event)} open={() => openClientHistoryModal(clientOf(event))}>
            <PartyName name={clientOf(event)} />
          </LeavingLink>
        ) : (
          '미지정'
        )}
        {event.contact_phone && <small>{event.contact_phone}</small>}
      </>
    ),
  },
  {
    header: '건명 (일정·장부 내역)',
    card: 'title',
    class: 'settle-title',
    // The job's cost and profit stand below the title.
    wrap: true,
    cell: (event) => <Title event={event} />,
  },
  {
    header: '총 청구액 / 지출',
    width: 96,
    align: 'right',
    card: 'amount',
    cell: (event) => <Billed event={event} />,
  },
  {
    header: '기입금 / 남은 미수금',
    width: 120,
    align: 'right',
    card: 'plain',
    cell: (event) => <Received event={event} />,
  },
  {
    header: '증빙 · 결제수단',
    width: 204,
    minor: true,
    card: 'plain',
    cell: (event) => <State event={event} />,
  },
  {
    header: '1클릭 수금 · 증빙 제어',
    width: 176,
    align: 'right',
    card: 'actions',
    cell: (event) => <Controls event={event} />,
  },
];

/**
 * The filters' state doubles as the scroll key, which ties the key to the choice of filters and
 * not to the rows found.
 */
export const SettlementTable = () => (
  <DataTable
    grow
    bodyId="settlement-tbody"
    rows={getFilteredSettlementEvents().filteredRows}
    columns={COLUMNS}
    scrollKey={settlementFilters.get()}
    empty={
      <EmptyState icon="💰">
        조회 조건에 해당하는 매출/지출/미수금 내역이 없습니다.
        <br />
        (상단 [⚡ 장부 1줄 빠른 기장] 또는 일정 등록 창에서 금액을 입력하면 자동 집계됩니다.)
      </EmptyState>
    }
  />
);
