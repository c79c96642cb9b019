/** The quotes and sales documents of the calendar, under the vault. */

import { useMemo } from 'preact/hooks';
import { invoiceToCorrect } from '../../books/rules/issued-papers';
import { holderOfProof } from '../../books/rules/ledger/details';
import { type ListPeriod, namesOfShownPeriods } from '../../books/rules/ledger/filters';
import { provesPayment } from '../../books/rules/settlement/payment';
import { userChanged } from '../../core/app-events';
import { state } from '../../core/state';
import { formatAmount, formatWon } from '../../core/values/money';
import { profileChanged } from '../../profile/sync';
import {
  Badge,
  Card,
  type Column,
  DataTable,
  EmptyState,
  Hint,
  Kpi,
  KpiRow,
  type Option,
  Segmented,
  Select,
  SmallButton,
  TextInput,
  Toolbar,
  useEmitter,
  useIsPainted,
  useObservable,
  useRows,
} from '../../ui';
import {
  addUp,
  allDocuments,
  filterDocuments,
  type ListedDocument,
  listedClients,
  listSelection,
  listView,
  selectedDocuments,
} from './documents';
import { studioDraft } from './draft';
import {
  copyConsolidatedFromQsmKakao,
  copyEventTaxInvoiceFromQsm,
  printConsolidatedFromQsm,
  settleSelectedFromQsm,
  switchQsmTab,
  toggleQsmEventTaxStatus,
} from './list-actions';
import { loadEventIntoQsmStudio } from './open';

/**
 * The keys are the tabs of the list's filter, each with its test in documents.ts; a key without
 * one there would show everything. The tabs are laid out from this object.
 */
const TABS = {
  all: '📋 전체 내역',
  quote: '📐 견적·상담 단계',
  statement: '🧾 시공·거래명세 대상',
  unpaid: '🚨 미수금 남음',
  untaxed: '⏳ 계산서 미발행',
};

/**
 * The order decides. An invoice that needs correcting is shown first, even if it was issued. Card
 * or cash comes before the issued state, because isTaxIssued is true for such proof too and would
 * label it 발행완료.
 */
function invoiceStateOf({ event, isTaxIssued }: ListedDocument): [label: string, tone: string] {
  if (invoiceToCorrect(event)) return ['수정필요', 'danger'];
  if (provesPayment(holderOfProof(event).tax_invoice_status)) return ['카드·현금', 'success'];
  return isTaxIssued ? ['발행완료', 'success'] : ['미발행', 'muted'];
}

/**
 * Built anew at each drawing, since the names of month and year are taken from the state and would
 * go stale in a constant.
 */
function periods(): Option<ListPeriod>[] {
  const { month, year } = namesOfShownPeriods(state);
  return [
    { value: 'all', label: '🌐 전체 기간' },
    { value: 'current_month', label: `📅 ${month}` },
    { value: 'recent_3m', label: '🗓️ 최근 3개월' },
    { value: 'current_year', label: `📆 ${year}` },
  ];
}

const COLUMNS: Column<ListedDocument>[] = [
  { header: '일자', width: 94, card: 'plain', cell: ({ date }) => date },
  {
    header: '건명 · 거래처',
    card: 'title',
    cell: ({ event }) => (
      <>
        {event.title}
        <small>{event.client_name}</small>
      </>
    ),
  },
  {
    header: '합계 (공급가 + 세액)',
    width: 176,
    align: 'right',
    card: 'amount',
    // Taking priced from the row is what prices it, so rows are priced as their cells are drawn. A
    // total of 1,100,000 stands above 1,000,000 + 100,000. A total of 0 is shown as not yet
    // settled, not as a price of nothing.
    cell: ({ priced, isVoucher }) => {
      if (isVoucher) return <Badge tone="in">수금 전표</Badge>;
      if (!priced.grandTotal) return <span class="tone-muted">금액 미정</span>;
      return (
        <>
          <b>{formatWon(priced.grandTotal)}</b>
          <small>{`${formatAmount(priced.supply)} + ${formatAmount(priced.vat)}`}</small>
        </>
      );
    },
  },
  {
    header: '미수금',
    width: 104,
    align: 'right',
    // One figure at most is shown: a debt of today hides what is planned. With neither, the cell
    // is false and stays empty.
    cell: ({ owed, planned }) =>
      owed > 0 ? (
        <span class="tone-danger">{formatWon(owed)}</span>
      ) : (
        planned > 0 && (
          <>
            {formatWon(planned)}
            <small>예정</small>
          </>
        )
      ),
  },
  {
    header: '계산서',
    width: 84,
    minor: true,
    align: 'center',
    // The label is only a reading of the row; the click passes on the id and leaves the change to
    // the command. Rows that need no invoice of their own return null, so there is nothing to
    // click.
    cell: (row) => {
      if (row.isVoucher || row.isOpening) return null;
      const [label, tone] = invoiceStateOf(row);
      return (
        <SmallButton
          class={`status-chip tone-${tone}`}
          title="클릭하여 세금계산서 발행 상태 변경"
          onClick={() => toggleQsmEventTaxStatus(row.id)}
        >
          {label}
        </SmallButton>
      );
    },
  },
  {
    header: '',
    width: 186,
    align: 'right',
    card: 'actions',
    // Vouchers and opening balances get no buttons: they can't be loaded into the studio or copied
    // for an invoice from here.
    cell: ({ id, isVoucher, isOpening }) =>
      !(isVoucher || isOpening) && (
        <>
          <SmallButton onClick={() => loadEventIntoQsmStudio(id)}>✏️ 스튜디오 불러오기</SmallButton>
          <SmallButton
            icon="🏛️"
            title="홈택스 세금계산서 발행 정보 복사"
            onClick={() => copyEventTaxInvoiceFromQsm(id)}
          />
        </>
      ),
  },
];

/** The rows are shown before all of them are added up. */
function Figures({ rows }: { rows: readonly ListedDocument[] }) {
  // Adding up reads the price of every row, which is the slow part. Until the first painting an
  // empty list is added up instead, and the amounts show '…' so that their zeros aren't taken for
  // results. The number of rows is known without pricing and is right at once.
  const isPainted = useIsPainted();
  const sums = useMemo(() => addUp(isPainted ? rows : []), [rows, isPainted]);
  const sum = (amount: number) => (isPainted ? formatWon(amount) : '…');
  return (
    <KpiRow>
      <Kpi
        id="qsm-kpi-count"
        label="📑 조회된 견적·거래명세 건수"
        value={`총 ${formatAmount(rows.length)}건`}
        note={<span id="qsm-kpi-count-sub">{`세부 산출품목 보유 ${formatAmount(sums.withItems)}건`}</span>}
      />
      <Kpi
        id="qsm-kpi-total"
        label="💰 총 합계금액 (공급가 + 세액)"
        value={sum(sums.total)}
        note={<span id="qsm-kpi-total-sub">{`공급가 ${sum(sums.supply)} / 세액 ${sum(sums.vat)}`}</span>}
      />
      <Kpi
        id="qsm-kpi-unpaid"
        label="🚨 미수금 잔액 (입금 대기)"
        value={sum(sums.unpaid)}
        tone={sums.unpaid > 0 && 'danger'}
        note={
          <span id="qsm-kpi-unpaid-sub">
            {`미수 ${formatAmount(sums.unpaidCount)}건`}
            {sums.planned > 0 && ` · 이후 예정 ${formatWon(sums.planned)} 별도`}
          </span>
        }
      />
      <Kpi
        id="qsm-kpi-untaxed"
        label="🏛️ 세금계산서 발행 대상/미발행"
        value={isPainted ? `${formatAmount(sums.untaxedCount)}건` : '…'}
        note="1클릭 홈택스 복사 지원"
      />
    </KpiRow>
  );
}

/** Thousands of options: not drawn again at every letter of the search. */
function ClientFilter({ client }: { client: string }) {
  // Undefined means not read yet, which differs from an empty list: the label then leaves out the
  // number of clients instead of saying 0.
  const clients = useIsPainted() ? listedClients() : undefined;
  // This works because listedClients returns the same array while nothing in it has changed. A
  // client missing from it is added as an option of its own, since the select would otherwise hold
  // a value that it doesn't offer. That also covers the time before the clients are read.
  return useMemo(() => {
    const options = (clients ?? []).map(({ name, count }) => ({
      value: name,
      label: `${name} (${count}건)`,
    }));
    // The centre was opened for a client without documents.
    if (client && !clients?.some(({ name }) => name === client))
      options.push({ value: client, label: client });
    // The first option has the value '', which the filter takes as no client at all, so choosing
    // it shows everyone's documents again.
    return (
      <Select
        id="qsm-client-filter"
        aria-label="거래처"
        value={client}
        options={[
          {
            value: '',
            label: clients ? `🏢 전체 거래처 보기 (${options.length}곳)` : '🏢 전체 거래처 보기',
          },
          ...options,
        ]}
        onChange={(client) => listView.patch({ client })}
      />
    );
  }, [clients, client]);
}

function SelectionBar({ selected }: { selected: readonly ListedDocument[] }) {
  // The sum covers all ticked documents, also those that a filter hides. With two ticked jobs of
  // 110,000 and one of them listed, it still says 220,000, so it may exceed the total in the
  // figures above.
  return (
    <Toolbar class="selection-bar">
      <Hint id="qsm-selected-summary" class={selected.length ? 'tone-primary' : undefined}>
        {selected.length
          ? `☑️ 현재 ${selected.length}건 선택됨 (선택 합계: ${formatWon(addUp(selected).total)}) — 우측 버튼으로 합산 거래명세서·견적서를 발행하세요!`
          : '체크박스로 여러 건을 선택하면 한 장의 합산 거래명세서·견적서로 묶어서 발행할 수 있습니다'}
      </Hint>
      <SmallButton onClick={() => printConsolidatedFromQsm('statement')}>
        🧾 선택 건 합산 거래명세서 발행
      </SmallButton>
      <SmallButton onClick={() => printConsolidatedFromQsm('quote')}>📄 선택 건 합산 견적서 발행</SmallButton>
      <SmallButton onClick={copyConsolidatedFromQsmKakao}>💬 합산 카톡 복사</SmallButton>
      <SmallButton onClick={settleSelectedFromQsm}>✅ 일괄 완납</SmallButton>
    </Toolbar>
  );
}

export function DocumentList() {
  // The result isn't used: the call is there to draw the list again when jobs or clients change.
  // The documents come from a plain function call below, which subscribes the component to
  // nothing.
  useRows('cal_events', 'cal_clients');
  // Another user may see other documents, so a change of user has to draw the list again even when
  // no row has changed.
  useEmitter(userChanged, profileChanged);
  const view = useObservable(listView);
  const selection = useObservable(listSelection);
  // Only the id is picked from the draft, to mark the loaded row. Typing in other fields of the
  // form leaves it the same.
  const loadedId = useObservable(studioDraft, (form) => form.eventId);
  const all = allDocuments();
  // Ticking a row changes neither dependency, so the same array is handed on and Figures, whose
  // memo depends on it, doesn't add everything up again.
  const rows = useMemo(() => filterDocuments(all, view), [all, view]);
  // The function takes no arguments but reads both the documents and the ticks. They are listed as
  // dependencies for that reason; without either, the selection would go stale.
  const selected = useMemo(selectedDocuments, [all, selection]);

  /** The table knows only the listed rows: what was ticked under another filter stays. */
  function select(ticked: Set<string>) {
    // Say A and B are ticked and the filter lists only B. Unticking B hands over an empty set; A
    // isn't among the listed ids and is put back, so A remains. Ticks of deleted documents aren't
    // in selected and are dropped here.
    const listed = new Set(rows.map(({ id }) => id));
    for (const { id } of selected) if (!listed.has(id)) ticked.add(id);
    listSelection.set(ticked);
  }

  // The figures get the filtered rows and the selection bar the ticked ones, so changing a filter
  // moves the first and leaves the second as it is.
  return (
    <Card class="document-list" title="📑 견적·거래명세 내역">
      <Hint>💡 [✏️ 스튜디오 불러오기]를 누르면 지난 건을 고쳐서 다시 발행할 수 있습니다.</Hint>
      <Figures rows={rows} />
      <Segmented
        id="qsm-status-tabs"
        variant="tabs"
        value={view.tab}
        options={TABS}
        onChange={switchQsmTab}
      />
      <Toolbar class="list-filters">
        <Select
          id="qsm-period-filter"
          aria-label="기간"
          value={view.period}
          options={periods()}
          onChange={(period) => listView.patch({ period })}
        />
        <ClientFilter client={view.client} />
        <TextInput
          id="qsm-search-input"
          type="search"
          placeholder="거래처·건명·품목·메모 검색..."
          value={view.query}
          onChange={(query) => listView.patch({ query })}
        />
      </Toolbar>
      <SelectionBar selected={selected} />
      <DataTable
        id="qsm-history-list"
        rows={rows}
        columns={COLUMNS}
        activeKey={loadedId}
        scrollKey={view}
        selection={{ keys: selection, onChange: select, allId: 'qsm-select-all-chk' }}
        empty={
          <EmptyState icon="🧾">
            조건에 해당하는 견적·거래명세 내역이 없습니다.
            <Hint>위 [⚡ 3초 즉시 작성 스튜디오]에서 바로 새 견적서나 거래명세서를 작성·발행해 보세요!</Hint>
          </EmptyState>
        }
      />
    </Card>
  );
}
