/** The settlement dashboard: what a period brought in, what it cost and what is still open. */
import { askAboutDoubleCosts } from '../../calendar/actions/double-costs';
import { callCommand } from '../../core/command';
import './dashboard.css';
import { useMemo } from 'preact/hooks';
import { captureDocument } from '../../books/capture';
import { costOfPurchases } from '../../books/double-costs';
import { sumOf } from '../../books/rules/amounts';
import { allClaims } from '../../books/rules/ledger/ledgers';
import { redrawRequested } from '../../core/app-events';
import { state } from '../../core/state';
import { formatKRWShort, formatWon } from '../../core/values/money';
import { openQuoteSupplierModal } from '../../profile/supplier-form';
import { openQuoteStatementManagerModal } from '../../quotes/studio/open';
import {
  ActionMenu,
  Button,
  closeModal,
  FoldedOnPhone,
  Kpi,
  KpiRow,
  Modal,
  ModalContent,
  quietEmoji,
  Select,
  Spacer,
  TextInput,
  Toolbar,
  useEmitter,
  useIsPainted,
  useObservable,
  usePhoneLayout,
  useRows,
} from '../../ui';
import { openClientHistoryModal } from '../history/view';
import { EntryBar } from './entry-bar';
import { settlementRedrawRequested } from './open';
import {
  copySettlementStatementForKakao,
  exportSettlementCsv,
  openSettlementQuotePrint,
  printSettlementStatement,
} from './outputs';
import {
  chosenClient,
  likelyDoublesInPeriod,
  listedClients,
  periods,
  periodTally,
  SETTLEMENT_MODAL,
  STATUS_FILTERS,
  settlementFilters,
} from './query';
import { SettlementTable } from './table';

/**
 * The month in state counts from 0, so a currentMonth of 6 reads as 7월. A key without a branch
 * here falls through to the all-time label, so a new period needs its own branch.
 */
function periodLabel(period: string): string {
  if (period === 'current_month') return `${state.currentYear}년 ${state.currentMonth + 1}월`;
  if (period === 'current_year') return `${state.currentYear}년 전체`;
  return period === 'recent_3m' ? '최근 3개월' : '전체 누적';
}

/**
 * Takes no props and reads the shared filters itself. It is drawn again because Dashboard, which
 * holds the subscriptions, redraws.
 */
function Figures() {
  // Planned work counts in revenue but is not yet money to collect, which is why its sum gets a
  // separate note beside the open balance.
  const { revenue, collected, closed, remaining, planned, expense, costsTwice } = periodTally();
  // The month's own figure says nothing about what is open from before it.
  const owed = allClaims().sum;
  // Until useIsPainted turns true the search for doubles is skipped and the list is empty, so the
  // figures do not wait for it. The hook sits in the condition and therefore runs on every draw,
  // as hooks must.
  const likelyDoubles = useIsPainted() ? likelyDoublesInPeriod() : [];
  // This sum is also the switch for the expense tile: at 0 the tile shows its plain count and
  // cannot be clicked. Above 0 the warning replaces that note, and a click hands the same list to
  // askAboutDoubleCosts.
  const unsure = sumOf(likelyDoubles, ({ purchases }) => costOfPurchases(purchases));
  const net = revenue.sum - expense.sum;
  // Revenue of 1,000,000 and expenses of 750,000 leave 250,000, a margin of 25%. Without revenue
  // the margin is set to 0 to avoid dividing by zero, so expenses alone give a negative net beside
  // 0%.
  const margin = revenue.sum > 0 ? Math.round((net / revenue.sum) * 100) : 0;
  // Builds the ids from one name. It is spread first in each tile, so a later prop wins: the net
  // tile replaces the "-cnt" note id with its own "-sub" id.
  const figure = (name: string, sum: number) => ({
    id: `settle-kpi-${name}`,
    noteId: `settle-kpi-${name}-cnt`,
    value: formatWon(sum),
  });
  // Conditional note parts become false and are filtered out before joining, so no stray separator
  // remains. With 300,000 open in the period, the overall total appears only if it is larger, say
  // 500,000.
  return (
    <KpiRow>
      <Kpi
        {...figure('total', revenue.sum)}
        label="📊 총 매출액 (청구합계)"
        note={`${periodLabel(settlementFilters.get().period)} 매출 ${revenue.count}건`}
      />
      <Kpi
        {...figure('paid', collected.sum)}
        label="✅ 수금 완료액 (선금+완납)"
        tone="success"
        note={[`${collected.count}건 수금 반영`, closed.sum > 0 && `상계·대손 ${formatWon(closed.sum)} 별도`]
          .filter(Boolean)
          .join(' · ')}
        title="이 기간에 들어온 돈이고, 장부의 수금 합계와 같습니다. 지난달 매출을 이번 달에 받은 돈도 들어 있습니다."
      />
      <Kpi
        {...figure('unpaid', remaining.sum)}
        label="🚨 실제 남은 미수금 (잔금)"
        tone={remaining.sum > 0 && 'danger'}
        note={[
          `${remaining.count}건 미수 잔액`,
          owed > remaining.sum && `전체 ${formatKRWShort(owed)}`,
          planned.sum > 0 && `예정 작업 ${formatKRWShort(planned.sum)} 별도`,
        ]
          .filter(Boolean)
          .join(' · ')}
        title={
          planned.sum > 0 ? '예정 작업의 금액은 매출에는 들어 있고, 작업이 끝나야 받을 돈입니다.' : undefined
        }
      />
      <Kpi
        {...figure('billed', expense.sum)}
        label="💸 총 지출 (외주·자재·경비)"
        note={
          unsure
            ? `⚠️ ${formatWon(unsure)} 중복 확인`
            : `${expense.count}건 지출·원가${costsTwice ? ` (중복 ${formatWon(costsTwice)} 제외)` : ''}`
        }
        title={unsure ? '일정에 적은 원가와 매입 장부에 같은 비용이 있는 것 같습니다.' : undefined}
        onClick={unsure ? () => askAboutDoubleCosts(likelyDoubles) : undefined}
      />
      <Kpi
        {...figure('net', net)}
        noteId="settle-kpi-net-sub"
        label="💎 순수익 (매출 - 지출 마진)"
        tone={net < 0 ? 'danger' : 'info'}
        note={`마진율 ${margin}% (매출-지출, 부가세 포함)`}
      />
    </KpiRow>
  );
}

/** Thousands of options: not drawn again at every letter of the search. */
function ClientFilter() {
  const [names, chosen] = [listedClients(), chosenClient()];
  // Returning the same element lets Preact skip the whole option list. That works only while
  // listedClients returns the identical array for an unchanged list; a fresh array on each call
  // would defeat the memo. With no client chosen, the value falls back to 'all' so that the first
  // option is selected.
  return useMemo(
    () => (
      <Select
        id="settle-client-filter"
        aria-label="거래처"
        value={chosen || 'all'}
        options={[{ value: 'all', label: `🏢 전체 거래처 (${names.length})` }, ...names]}
        onChange={(client) => settlementFilters.patch({ client })}
      />
    ),
    [names, chosen],
  );
}

/**
 * Each control patches just its own field of the shared filters, leaving the others as they were.
 * The new value comes back through the redraw that Dashboard's subscription causes.
 */
function Filters() {
  const { period, status, search } = settlementFilters.get();
  // Keeps the active filters readable in the fold's title: period, then client, then a single ✔ if
  // a status or a search text is set. Empty parts drop out.
  const summary = [periodLabel(period), chosenClient(), (status !== 'all' || search) && '✔'].filter(Boolean);
  return (
    <FoldedOnPhone title={`🔍 기간·검색 · ${summary.join(' · ')}`}>
      <Toolbar class="filter-row">
        <Select
          id="settle-period-filter"
          aria-label="기간"
          value={period}
          options={periods()}
          onChange={(period) => settlementFilters.patch({ period })}
        />
        <ClientFilter />
        <Select
          id="settle-status-filter"
          aria-label="정산 상태"
          value={status}
          options={STATUS_FILTERS}
          onChange={(status) => settlementFilters.patch({ status })}
        />
        <TextInput
          id="settle-search-input"
          type="search"
          placeholder="🔍 거래처, 제목, 결제수단 검색..."
          value={search}
          onChange={(search) => settlementFilters.patch({ search })}
        />
      </Toolbar>
    </FoldedOnPhone>
  );
}

/**
 * Shared by the phone menu and the wide button row. Labels serve as keys in that row, so they must
 * stay unique.
 */
const OUTPUTS = [
  { label: '📐 견적서 발행', onClick: () => openSettlementQuotePrint('quote') },
  { label: '🧾 거래명세서 발행', onClick: () => openSettlementQuotePrint('statement') },
  { label: '💬 청구서 카톡복사', onClick: () => copySettlementStatementForKakao() },
  { label: '🖨️ 정산표 인쇄', onClick: () => printSettlementStatement() },
  { label: '📊 엑셀(CSV)', onClick: () => exportSettlementCsv() },
  {
    label: '🏛️ 홈택스 엑셀',
    title: '국세청 홈택스 전자세금계산서 일괄발급용 엑셀(.xls) 1클릭 다운로드',
    onClick: () => callCommand('exportHometaxBulkExcel'),
  },
];

/**
 * Builds a click handler that closes the dashboard before opening the next screen. The client is
 * read at the click, after closing, so closing must not reset the client filter.
 */
const leaveFor = (open: (client: string) => unknown) => () => {
  closeModal(SETTLEMENT_MODAL);
  return open(chosenClient());
};

/**
 * Entries wrapped in leaveFor replace the dashboard and carry the chosen client along. The photo
 * capture and the logo settings are called directly, without closing it or passing a client.
 */
const otherScreens = () => [
  {
    label: '💰 매출처·전표 센터',
    onClick: leaveFor((client) => callCommand('openPurchaseStatementManagerModal', client, 'sales')),
  },
  {
    label: '📦 매입처·명세표 센터',
    onClick: leaveFor((client) => callCommand('openPurchaseStatementManagerModal', client, 'purchase')),
  },
  {
    label: '📸 매출전표 사진등록(OCR)',
    onClick: () => captureDocument({ source: 'psm_sales' }),
  },
  { label: '🧾 견적·거래명세서 스튜디오', onClick: leaveFor(openQuoteStatementManagerModal) },
  { label: '🏢 거래처원장 열기', onClick: leaveFor(openClientHistoryModal) },
  '-',
  { label: '🏢 로고·도장 설정', onClick: () => openQuoteSupplierModal() },
];

/**
 * usePhoneLayout is called inside the markup but on every draw, so hook order holds. Moving it
 * into a branch would break that.
 */
const Footer = () => (
  <>
    <ActionMenu label="다른 화면" items={otherScreens()} />
    <Spacer />
    {usePhoneLayout() ? (
      <ActionMenu label="📤 발행·내보내기" items={OUTPUTS} />
    ) : (
      OUTPUTS.map(({ label, title, onClick }) => (
        <Button key={label} title={title} onClick={onClick}>
          {quietEmoji(label)}
        </Button>
      ))
    )}
  </>
);

/**
 * Holds the subscriptions for the figures and filters below, which read shared state without
 * subscribing to it. Dropping one of these three hooks would leave them showing old values after
 * that kind of change.
 */
function Dashboard() {
  useRows('cal_events');
  useEmitter(settlementRedrawRequested, redrawRequested);
  useObservable(settlementFilters);
  const title = usePhoneLayout()
    ? '💰 통합 장부·정산소'
    : '💰 통합 장부 · 매출/지출 · 선금/미수금 · 세금계산서 정산소';
  return (
    <ModalContent title={title} footer={<Footer />}>
      <Figures />
      <EntryBar />
      <Filters />
      <SettlementTable />
    </ModalContent>
  );
}

/**
 * The id must be the one leaveFor passes to closeModal, or the dashboard would stay open behind
 * the next screen.
 */
export const SettlementModal = () => (
  <Modal id={SETTLEMENT_MODAL} size="xl" width="1360px" class="settlement modal-dense" closesUnasked>
    <Dashboard />
  </Modal>
);
