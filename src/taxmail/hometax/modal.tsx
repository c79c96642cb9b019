/*
 * Renders the export dialog: period, list of parties, notices, switches and the two export
 * buttons. The choice lives in the exportChoice store and not in the components; controls write to
 * it, the dialog observes it and derives the catalog, the chosen parties and the number of invoice
 * lines afresh on each render. Those derived values go down as props to the summary, while the
 * ledger's rows are subscribed to separately, so that edits elsewhere show up here as well. The
 * buttons take no arguments: the commands read the same store themselves.
 */
import { useMemo } from 'preact/hooks';
import { getQuoteSupplierConfig } from '../../books/profile';
import { sumOf } from '../../books/rules/amounts';
import {
  correctionDay,
  correctionOf,
  isInvoicedToOther,
  salesToCorrect,
  tellCorrection,
} from '../../books/rules/issued-papers';
import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { askAboutCorrection } from '../../ledger/row-actions';
import { ledgerView } from '../../ledger/view-state';
import {
  Badge,
  Button,
  Checkbox,
  type Column,
  closeModal,
  DataTable,
  Field,
  FormGrid,
  Icon,
  Modal,
  ModalContent,
  Notice,
  type Option,
  quietEmoji,
  Section,
  Select,
  SmallButton,
  Spacer,
  Stack,
  TextInput,
  Toolbar,
  useObservable,
  useRows,
} from '../../ui';
import { isBizNumber, PORTAL_ROW_LIMIT, tellMistyped } from '../workbook/invoice-rows';
import { copyPsmHometaxTsv, HOMETAX_MODAL, runPsmHometaxExcelDownload } from './commands';
import {
  allSales,
  bulkSelectVendors,
  type ExportChoice,
  type ExportScope,
  exportChoice,
  type HtxVendorEntry,
  monthsListed,
  monthsToInvoice,
  narrowExport,
  salesLeftOut,
  searchVendors,
  tickedSales,
  toggleVendorAt,
  vendorCatalog,
} from './selection';

/**
 * Lets the user pick the scope and, for the scope of a month, the month. Both go through
 * narrowExport instead of a plain patch of the store.
 */
function Period({ choice, tickedRows }: { choice: ExportChoice; tickedRows: number }) {
  const sales = allSales();
  const { onlyUnpaid, onlyUnissued } = choice;
  // monthsListed is given just the two switches, so the ledger's sales and the day are listed as
  // dependencies by hand. Without them the sums would stay as they were after an edit or past
  // midnight.
  const months = useMemo(
    () => monthsListed({ onlyUnpaid, onlyUnissued }),
    [sales, onlyUnpaid, onlyUnissued, today()],
  );
  // Takes a month written as "2026-02" and gives "2026년 02월 (…)".
  const label = (ym: string, detail: string) => `${ym.slice(0, 4)}년 ${ym.slice(5)}월 (${detail})`;
  const monthOptions = months.map(({ ym, count, total }) => ({
    value: ym,
    label: label(ym, count ? `${count}건 · ${formatWon(total)}` : '발행할 내역 없음'),
  }));
  // The chosen month may be none of those listed, for instance when the modal was opened for it by
  // name. It is put in front as an option, since a select can't show a value that it has no option
  // for.
  if (!months.some(({ ym }) => ym === choice.month))
    monthOptions.unshift({ value: choice.month, label: label(choice.month, '내역 없음') });
  const scopes: Option<ExportScope>[] = [
    { value: 'month', label: '📅 월별 지정 생성' },
    { value: 'all', label: '🌐 전체 기간 (모든 월·모든 거래처)' },
    ...(tickedRows ? [{ value: 'selected', label: `☑️ 체크한 전표만 (${tickedRows}건)` } as const] : []),
    { value: 'current', label: '📋 현재 화면 조회 전체' },
  ];
  // With the last ticked statement gone, the option for ticked ones is gone too, so the select
  // shows the month instead. This changes what is displayed here; the stored choice is left alone.
  const scope = choice.scope === 'selected' && !tickedRows ? 'month' : choice.scope;
  return (
    <FormGrid>
      <Field id="htx-scope-select" label="1. 기간 / 범위 선택">
        <Select value={scope} options={scopes} onChange={(scope) => narrowExport({ scope })} />
      </Field>
      <div id="htx-month-row" hidden={scope !== 'month'}>
        <Field id="htx-month-select" label="📆 발급 대상 월">
          <Select value={choice.month} options={monthOptions} onChange={(month) => narrowExport({ month })} />
        </Field>
      </div>
    </FormGrid>
  );
}

/**
 * Up to two months are written out, as "26.02·26.03"; more become a range with their count, as
 * "26.01~26.03(3개월)". The range takes the first and last entry, so the months must come in order.
 */
function monthTag(months: readonly string[]): string {
  const short = months.map((ym) => `${ym.slice(2, 4)}.${ym.slice(5)}`);
  return short.length > 2 ? `${short[0]}~${short.at(-1)}(${short.length}개월)` : short.join('·');
}

/**
 * Depends on the scope because of the month tag alone: within a chosen month a single month says
 * nothing new, so the tag appears there from two months on, and in other scopes from one.
 */
const columnsOf = (scope: ExportScope): Column<HtxVendorEntry>[] => [
  {
    header: '거래처',
    card: 'title',
    cell: ({ name, isCurrent }) => (
      <>
        {isCurrent && <Badge tone="primary">현재</Badge>} <b title={name}>{name}</b>
      </>
    ),
  },
  {
    header: '',
    wrap: true,
    card: 'plain',
    // A typo is tested before a missing number, so a number that is there but wrong asks to be
    // checked and isn't shown as fine.
    cell: ({ hasBizNo, hasTypo, lacksOwner, lacksAddress, monthList, cardCount }) => (
      <>
        <Badge tone={hasBizNo && !hasTypo ? 'success' : 'warn'}>
          {hasTypo ? '⚠️번호확인' : hasBizNo ? '사업자OK' : '⚠️번호없음'}
        </Badge>{' '}
        {lacksOwner && <Badge tone="warn">대표자명 없음</Badge>} {lacksAddress && <Badge>주소 없음</Badge>}{' '}
        {cardCount > 0 && <Badge tone="warn">카드 {cardCount}건</Badge>}{' '}
        {monthList.length > (scope === 'month' ? 1 : 0) && <Badge>{monthTag(monthList)}</Badge>}
      </>
    ),
  },
  {
    header: '전표 · 금액',
    width: 164,
    align: 'right',
    card: 'amount',
    cell: ({ count, total }) => `${count}건 · ${formatWon(total)}`,
  },
];

/**
 * Keeps the notice short: of eight sales five are listed and the rest is told as "외 3건". The
 * number in the heading counts them in full.
 */
const MOST_CORRECTIONS = 5;

/**
 * Adds the plus that an amount doesn't carry by itself, so 90,909 reads "+90,909원"; zero gets no
 * sign.
 */
const withSign = (sum: number) => `${sum > 0 ? '+' : ''}${formatWon(sum)}`;

/** The portal's form for a correction asks for the difference. */
function Difference({ event }: { event: CalendarEvent }) {
  // The assertion holds because Corrections passes in only what salesToCorrect returned. If the
  // sale has moved to another party, the difference concerns the old one, and the text adds the
  // whole price to invoice to the new one, unless the sale is deleted.
  const { supply, vat } = correctionOf(event)!;
  return (
    <>
      (작성일자 {correctionDay(event)} · 수정할 공급가액 <b>{withSign(supply)}</b> · 세액{' '}
      <b>{withSign(vat)}</b>
      {!event.is_deleted &&
        isInvoicedToOther(event) &&
        `, 새 거래처에는 ${formatWon(event.amount || 0)} 새로 발행`}
      )
    </>
  );
}

/** An upload can't correct them. */
function Corrections() {
  // Subscribes for the sake of rendering again; the sales are then read through salesToCorrect.
  // Once a correction is marked as issued, its entry therefore leaves the list without the modal
  // being reopened.
  useRows('cal_events');
  const sales = salesToCorrect();
  if (!sales.length) return null;
  return (
    <Notice id="htx-corrections" tone="warn">
      🧾 발행한 뒤 금액이나 거래처가 바뀌었거나 반품·할인·삭제로 <b>수정세금계산서</b>가 필요한 매출{' '}
      {sales.length}
      건입니다. 엑셀로는 발행할 수 없으니, 홈택스에서 직접 발행한 뒤 완료로 표시해 주세요.
      <ul>
        {sales.slice(0, MOST_CORRECTIONS).map((event) => (
          <li key={event.id}>
            {event.start_date} {tellCorrection(event)} <Difference event={event} />{' '}
            <SmallButton onClick={() => askAboutCorrection(event.id)}>발행 완료</SmallButton>
          </li>
        ))}
        {sales.length > MOST_CORRECTIONS && <li>외 {sales.length - MOST_CORRECTIONS}건</li>}
      </ul>
    </Notice>
  );
}

/** The ledger's sum of these days holds them too. */
function LeftOut({ choice }: { choice: ExportChoice }) {
  // Takes the whole choice, as its switches decide what is left out and for which reason. With
  // nothing left out the line isn't rendered at all.
  const groups = salesLeftOut(choice);
  if (!groups.length) return null;
  const told = groups.map(({ reason, count, total }) => `${reason} ${count}건 ${formatWon(total)}`);
  return (
    <p id="htx-left-out" class="hint">
      목록과 합계에서 뺀 매출: {told.join(' · ')}
    </p>
  );
}

/**
 * For an empty list: names up to three months that still have something to invoice, as "2026-02
 * (3건)". Without such a month the empty string drops the second sentence with its label.
 */
function textOfNone(): string {
  const open = monthsToInvoice().slice(0, 3);
  const months = open.map(({ ym, count }) => `${ym} (${count}건)`).join(', ');
  return `⚠️ 선택한 월/조건에 해당하는 거래처가 없습니다.${months && ` 세금계산서 미발행 월: ${months}`}`;
}

/**
 * Tells what the export would contain and what speaks against it, before anything is written. The
 * figures cover the ticked parties, also those that the search hides at the moment.
 */
function Summary(props: { listed: number; chosen: readonly HtxVendorEntry[]; invoices: number }) {
  const { listed, chosen, invoices } = props;
  // Numbers, owners and addresses are counted in parties; the sums further down count statements.
  // One party with three card payments is thus 1곳 in the former and 3건 in the latter.
  const unnumbered = chosen.filter(({ hasBizNo }) => !hasBizNo).length;
  const own = getQuoteSupplierConfig().bizNo;
  // Our own number goes in beside the buyers', so a typo in either is named in the same remark.
  const mistyped = tellMistyped(
    own,
    chosen.map(({ name, bizNo }) => [name, bizNo]),
  );
  const unnamed = chosen.filter(({ lacksOwner }) => lacksOwner).length;
  const unplaced = chosen.filter(({ lacksAddress }) => lacksAddress).length;
  const invoiced = sumOf(chosen, ({ invoicedCount }) => invoicedCount);
  const byCard = sumOf(chosen, ({ cardCount }) => cardCount);
  const free = sumOf(chosen, ({ freeCount }) => freeCount);
  const unfinished = sumOf(chosen, ({ unfinishedCount }) => unfinishedCount);
  // A remark that doesn't apply has to be false: the filter at the end goes by type, and an empty
  // string would pass it and leave a stray separator. That is why counts are compared with 0 and
  // the text with ''.
  const remarks = [
    unnumbered > 0 && `⚠️사업자번호 미등록 ${unnumbered}곳`,
    mistyped !== '' && `⚠️잘못 적힌 사업자번호: ${mistyped}`,
    !unnumbered && !mistyped && '✅사업자번호 OK',
    !isBizNumber(own) && '⚠️우리 회사 사업자번호 미등록',
    unnamed > 0 && `⚠️대표자명 미등록 ${unnamed}곳(홈택스 필수 항목)`,
    unplaced > 0 && `사업장 주소 미등록 ${unplaced}곳`,
    invoiced > 0 && `⚠️계산서 발행완료 ${invoiced}건 포함(중복발행 주의)`,
    byCard > 0 && `⚠️카드로 받은 ${byCard}건 포함(카드전표와 이중신고 주의)`,
    free > 0 && `⚠️부가세 없는 ${free}건 포함(면세는 세금계산서가 아니라 계산서로 발행)`,
    unfinished > 0 && `⚠️아직 끝나지 않은 작업 ${unfinished}건 포함(계약 전체 금액이 맞는지 확인)`,
    invoices > PORTAL_ROW_LIMIT && `⚠️100건 초과(${invoices}줄)`,
  ].filter((remark) => typeof remark === 'string');
  // The warning sign at the start of a remark decides the tone, so it is more than decoration. A
  // missing address has none and leaves the notice green, whereas a missing owner's name turns it.
  const isFine = chosen.length > 0 && !remarks.some((remark) => remark.startsWith('⚠️'));
  return (
    <Notice id="htx-vendor-summary" role="status" tone={isFine ? 'success' : 'warn'}>
      {!listed && textOfNone()}
      {listed > 0 && !chosen.length && `⚠️ 거래처를 1곳 이상 체크해 주세요. (전체 ${listed}곳)`}
      {chosen.length > 0 && (
        <>
          선택: <b>{chosen.length}</b>/{listed}개 거래처 · 전표 <b>{sumOf(chosen, ({ count }) => count)}건</b>{' '}
          (발행 <b>{invoices}줄</b>) · <b>{formatWon(sumOf(chosen, ({ total }) => total))}</b> ·{' '}
          {remarks.join(' · ')}
        </>
      )}
    </Notice>
  );
}

/**
 * The switches that simply set their own field. mergeAllMonths isn't among them, because it can
 * change a second one.
 */
type SwitchName = 'groupByVendor' | 'onlyUnpaid' | 'onlyUnissued' | 'markIssued';

/**
 * Merging months also switches grouping on, since buildInvoices looks at groupByVendor first and
 * would otherwise make one invoice per statement whatever mergeAllMonths says. Switching it off
 * again leaves the grouping as it is.
 */
const InvoiceSwitches = ({ choice }: { choice: ExportChoice }) => {
  const bind = (name: SwitchName) => ({
    value: choice[name],
    // The field's name is used as the key of the change, so one helper serves the four checkboxes.
    onChange: (isOn: boolean) => narrowExport({ [name]: isOn }),
  });
  return (
    <Stack gap={1}>
      <Checkbox id="htx-group-by-vendor" {...bind('groupByVendor')}>
        ✅ 동일 거래처 월 합산 1건으로 묶기 (거래처별·월별 1줄 추천)
      </Checkbox>
      <Checkbox
        id="htx-merge-all-months"
        value={choice.mergeAllMonths}
        onChange={(isOn) =>
          exportChoice.patch({ mergeAllMonths: isOn, ...(isOn && { groupByVendor: true }) })
        }
      >
        📦 여러 달 밀린 미수금도 거래처당 딱 1줄로 합산 (작성일자: 오늘 날짜)
      </Checkbox>
      <Checkbox id="htx-only-unpaid" {...bind('onlyUnpaid')}>
        🚨 미수금(미입금) 전표만 추리기
      </Checkbox>
      <Checkbox id="htx-only-unissued" {...bind('onlyUnissued')}>
        ⏳ 아직 [계산서 완료] 처리되지 않은 미발행 전표만 추리기
      </Checkbox>
      <Checkbox id="htx-auto-mark-issued" {...bind('markIssued')}>
        🧾 엑셀 다운로드(복사) 시 내보낸 전표를 [계산서 완료]로 자동 표시 (중복발행 방지)
      </Checkbox>
    </Stack>
  );
};

/**
 * The first of each pair is the mode handed to bulkSelectVendors. The last one is offered only
 * while the ledger has a party selected, as there is no current party otherwise.
 */
const BULK_CHOICES = [
  ['all', '☑️ 전체선택'],
  ['none', '☐ 전체해제'],
  ['bizOnly', '✅ 사업자OK만'],
  ['currentOnly', '🏢 현재거래처만'],
] as const;

/**
 * Reads the stores once and hands the results down, so that the table, the summary and the
 * download button speak of the same catalog and the same ticks.
 */
function HometaxExport() {
  // Clients matter as well as events: a number or an owner's name added to a client's card has to
  // clear its badge while the modal is open.
  useRows('cal_events', 'cal_clients');
  const view = useObservable(ledgerView);
  const choice = useObservable(exportChoice);
  const { scope, month, search, ticked } = choice;
  const catalog = vendorCatalog();
  // Narrows what the table shows and nothing else. A click on a row looks its entry up with
  // catalog.indexOf, so the search has to return the catalog's own objects; a copy would give -1.
  const found = useMemo(() => searchVendors(catalog, search), [catalog, search]);
  // Taken from the catalog and not from the found ones, so a search doesn't drop ticks from the
  // sums. A ticked name that the catalog no longer holds isn't counted.
  const chosen = catalog.filter(({ name }) => ticked.has(name));
  // The sizes can be added up because no invoice spans two parties: the key of a group holds the
  // party's name or the id of a single statement. One group for one party and two for another,
  // taxed and free, give 3 lines.
  const invoices = sumOf(chosen, ({ invoiceGroups }) => invoiceGroups.size);
  return (
    <ModalContent
      title="🏛️ 홈택스 전자세금계산서 월별·거래처 다중 일괄발급 엑셀"
      footer={
        <>
          <Button onClick={() => closeModal(HOMETAX_MODAL)}>취소</Button>
          <Spacer />
          <Button
            title="홈택스 [일괄작성 양식내리기] 원본 엑셀의 A7 셀에 Ctrl+V로 값 붙여넣기"
            onClick={copyPsmHometaxTsv}
          >
            📋 A7~BG 데이터 복사
          </Button>
          <Button id="htx-download-btn" variant="primary" onClick={runPsmHometaxExcelDownload}>
            📥 홈택스 정식 엑셀(.xls) 다운로드{invoices > 0 && ` (${invoices}건)`}
          </Button>
        </>
      }
    >
      <p class="hint">
        <Icon emoji="✅" /> <b>정식 Excel 97-2003(.xls · BIFF8)</b> · 홈택스 공식 <b>59열(A~BG)</b> ·{' '}
        <code>엑셀업로드양식</code> 7행 시작 규격.
        <br />
        원하는 거래처만 체크해서 <b>1개 엑셀 파일로 한 번에 일괄 생성</b>할 수 있습니다. (당월 합산은 오늘
        날짜로 자동 보정)
      </p>
      <Period choice={choice} tickedRows={tickedSales().size} />
      <Section grow class="party-choice" title="2. 거래처 선택 (매출처 다중 체크)">
        <Toolbar>
          <TextInput
            id="htx-vendor-search"
            type="search"
            aria-label="거래처 검색"
            placeholder="🔍 거래처명 검색 (초성·일부 입력 가능)..."
            value={search}
            onChange={(search) => exportChoice.patch({ search })}
          />
          {BULK_CHOICES.filter(([mode]) => mode !== 'currentOnly' || view.psmSelectedVendor).map(
            ([mode, label]) => (
              <SmallButton key={mode} onClick={() => bulkSelectVendors(mode)}>
                {quietEmoji(label)}
              </SmallButton>
            ),
          )}
        </Toolbar>
        <DataTable
          grow
          id="htx-vendor-list"
          rows={found}
          rowKey={({ name }) => name}
          columns={columnsOf(scope)}
          scrollKey={scope + month + search}
          selection={{ keys: ticked, onChange: (ticked) => exportChoice.patch({ ticked }) }}
          onRowClick={(entry) => toggleVendorAt(catalog.indexOf(entry), !ticked.has(entry.name))}
          empty={
            catalog.length
              ? `'${search.trim()}' 검색 결과가 없습니다.`
              : '선택한 기간/조건에 해당하는 매출·거래 내역이 없습니다.'
          }
        />
      </Section>
      <LeftOut choice={choice} />
      <Corrections />
      <Summary listed={catalog.length} chosen={chosen} invoices={invoices} />
      <InvoiceSwitches choice={choice} />
    </ModalContent>
  );
}

/**
 * The content is a component of its own inside the Modal, so the subscriptions and the catalog
 * belong to HometaxExport and not to this frame.
 */
export const HometaxExportModal = () => (
  <Modal id={HOMETAX_MODAL} size="xl" width="760px" class="taxmail floating" closesUnasked closeOnBackdrop>
    <HometaxExport />
  </Modal>
);
