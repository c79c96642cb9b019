/** The listed bills as cards, under a warning of those that can't wait. */

import { type GiroBillDetails, sumToPay, totalOf } from '../../books/documents/giro-bill';
import { sumOf } from '../../books/rules/amounts';
import { formatWon } from '../../core/values/money';
import { openEventGalleryLightbox } from '../../images/event-images';
import {
  Badge,
  Checkbox,
  type Column,
  DataTable,
  EmptyState,
  Icon,
  quietEmoji,
  SmallButton,
  Toolbar,
} from '../../ui';
import { jumpToGiroCalendarDate, onGbmRowCheckChange, selectGbmIssuer, toggleGbmSelectAll } from '../centre';
import { giroView, urgentBills } from '../listing';
import {
  batchDeleteSelectedGiroBills,
  batchSettleSelectedGiroBills,
  deleteGiroBillById,
  tickedBills,
  toggleGiroBillCalendarVisibility,
  toggleGiroBillPaidStatus,
} from '../operations';
import { CategoryBadge, Copyable, PortalButton } from './parts';

/**
 * Needs at least one bill: the first is read without a check, and BillList adds this row only when
 * urgentBills returns something. The headline counts and totals all the bills given, while the
 * line below it, the calendar jump and the calendar remark are about the first alone, so whoever
 * supplies the list must put the most pressing bill first.
 */
function Radar({ bills }: { bills: readonly GiroBillDetails[] }) {
  const first = bills[0]!;
  // The badge is left out when this sum is 0, as there is then no surcharge to avoid. Two bills
  // with differences of 3,000 and 0 give 3,000 and show it.
  const surcharge = sumOf(bills, (bill) => bill.surchargeDiff);
  return (
    <div class="gbm-radar">
      <div>
        <b class="tone-danger">
          {quietEmoji(
            `🚨 납부기한 임박·경과 고지서 ${bills.length}건 (총 ${formatWon(totalOf(bills))}) 감지!`,
          )}
        </b>{' '}
        {surcharge > 0 && (
          <Badge tone="warn">🛡️ 기한 내 납부 시 연체가산금 {formatWon(surcharge)} 즉시 방어</Badge>
        )}
        <p>
          가장 급한 고지서: [{first.issuerName}] {first.ddayLabel} ({first.dueDate}) ·{' '}
          {formatWon(first.totalAmount)}
          {first.showOnCalendar && ' — 스케줄 달력에도 자동 연동되어 있습니다.'}
        </p>
      </div>
      <Toolbar>
        <SmallButton onClick={() => giroView.patch({ payFilter: 'overdue_soon' })}>
          ⚡ 임박·경과 건만 모아보기
        </SmallButton>
        <SmallButton onClick={() => jumpToGiroCalendarDate(first.dueDate)}>📅 납기일 달력 확인</SmallButton>
      </Toolbar>
    </div>
  );
}

/**
 * The order of the tests is the rule: paid wins over overdue, and overdue over due soon. A bill
 * with both isPaid and isOverdue set comes out as 'success', not 'danger'. The card's data-tone
 * and its D-day badge both take this value, so they can't disagree.
 */
function toneOf({ isPaid, isOverdue, isDueSoon }: GiroBillDetails) {
  if (isPaid) return 'success';
  if (isOverdue) return 'danger';
  return isDueSoon ? 'warn' : 'muted';
}

/**
 * The tick is read from giroView while drawing, without subscribing here; Centre observes giroView
 * and redraws the list. The buttons hand over the bill's id, issuer name or due date and leave the
 * change itself to the centre and operations modules.
 */
function BillCard({ bill }: { bill: GiroBillDetails }) {
  const { id, issuerName, virtualAccount, electronicPayNo } = bill;
  // A paid bill asks for just its own total, which keeps the arrears line below from showing. For
  // an unpaid one the line appears if sumToPay is higher: with a total of 50,000 and a sumToPay of
  // 80,000 it names 80,000, while the large figure on the card stays 50,000.
  const asked = bill.isPaid ? bill.totalAmount : sumToPay(bill);
  return (
    <article class="gbm-card" data-tone={toneOf(bill)}>
      <Checkbox
        aria-label={`${issuerName} 선택`}
        value={giroView.get().gbmSelectedBillIds.has(id)}
        onChange={(isTicked) => onGbmRowCheckChange(id, isTicked)}
      />
      <div class="gbm-card-head">
        <button
          class="text-button"
          title="이 청구기관(상호)만 모아보기"
          onClick={() => selectGbmIssuer(issuerName)}
        >
          <Icon emoji="🏛️" /> {issuerName}
        </button>
        <CategoryBadge of={bill.giroCategory} />
        {bill.ddayLabel && (
          <Badge tone={toneOf(bill)}>
            {bill.ddayLabel} ({(bill.isPaid && bill.paidAt) || bill.dueDate})
          </Badge>
        )}
      </div>
      <strong class="gbm-card-amount">{formatWon(bill.totalAmount)}</strong>
      <div class="gbm-card-facts">
        {bill.vehicleNo && <b>{quietEmoji(`🚛 ${bill.vehicleNo}`)}</b>}
        {bill.projectMemo && <span>{quietEmoji(`📝 ${bill.projectMemo}`)}</span>}
        {asked > bill.totalAmount && <span>{quietEmoji(`🧾 지난 미납까지 ${formatWon(asked)} 청구`)}</span>}
        {virtualAccount && <Copyable caption="🏦 가상계좌" text={virtualAccount} label="가상계좌번호" />}
        {electronicPayNo && <Copyable caption="🔢 납부번호" text={electronicPayNo} label="전자납부번호" />}
        {!bill.isPaid && bill.surchargeDiff > 0 && (
          <span class="tone-warn">
            {quietEmoji(`⚠️ 납기후 ${formatWon(bill.afterDueAmount)} (+${formatWon(bill.surchargeDiff)})`)}
          </span>
        )}
        {bill.images.length > 0 && (
          <SmallButton variant="ghost" onClick={() => openEventGalleryLightbox(id, 0)}>
            📸 고지서 원본사진
          </SmallButton>
        )}
      </div>
      <div class="gbm-card-actions">
        <PortalButton of={bill.giroCategory} variant="ghost" />
        <SmallButton
          variant="ghost"
          title="달력에서 이 납부기한 날짜 스케줄 바로 확인하기"
          onClick={() => jumpToGiroCalendarDate(bill.dueDate)}
        >
          📅 납기일 달력보기
        </SmallButton>
        <SmallButton
          variant="ghost"
          title="달력 칸에 납부기한 알림을 표시할지 전환합니다"
          onClick={() => toggleGiroBillCalendarVisibility(id)}
        >
          {bill.showOnCalendar ? '📅 달력표시 ON' : '🙈 달력숨김'}
        </SmallButton>
        <SmallButton variant="ghost" onClick={() => deleteGiroBillById(id)}>
          🗑️ 삭제
        </SmallButton>
        <SmallButton class="gbm-pay" onClick={() => toggleGiroBillPaidStatus(id)}>
          {bill.isPaid ? '✅ 납부완료 (클릭시 미납 전환)' : '🚨 미납 (클릭시 납부완료 처리)'}
        </SmallButton>
      </div>
    </article>
  );
}

/** The warning is the first row, so that it scrolls away with the cards. */
type Row = GiroBillDetails | { id: 'radar'; urgent: readonly GiroBillDetails[] };

/**
 * A single column draws both kinds of row, and the presence of an `urgent` key tells them apart. A
 * bill must therefore never gain a field of that name, or it would be drawn as the warning.
 */
const COLUMNS: Column<Row>[] = [
  {
    header: '고지서',
    cell: (row) => ('urgent' in row ? <Radar bills={row.urgent} /> : <BillCard bill={row} />),
  },
];

/**
 * Shown by DataTable in place of rows, which needs the row list to be truly empty; BillList sees
 * to that by leaving the warning out when there are no bills.
 */
const NoBills = () => (
  <EmptyState icon="🏛️">
    조회된 지로 · 통행료 · 범칙금 · 세금 · 건강보험 내역이 없습니다.
    <br />
    우측 상단 [📸 지로·고지서 사진 찍어 등록(OCR)] 또는 [✍️ 지로 3초 수기 등록]을 눌러 고지서를 간편하게
    보관하세요!
  </EmptyState>
);

export function BillList({ bills }: { bills: readonly GiroBillDetails[] }) {
  // The ticks are split off because scrollKey is built from what remains: ticking a card leaves
  // the key as it was, while a new search, period or issuer changes it.
  const { gbmSelectedBillIds, ...filters } = giroView.get();
  const issuer = filters.gbmSelectedIssuer;
  // Without the test for more than 0, an empty list would show "select all" as ticked, since 0
  // equals 0. With three bills listed, two ticks leave it clear and three fill it.
  const tickedCount = tickedBills().length;

  const urgent = urgentBills();
  // Twelve bills with two urgent ones make 13 rows, so the title counts `bills` and not `rows`.
  // With no bills listed the warning is dropped even if urgent bills exist, because its row would
  // keep the empty state from appearing.
  const rows: readonly Row[] = bills.length && urgent.length ? [{ id: 'radar', urgent }, ...bills] : bills;
  return (
    <>
      <Toolbar class="gbm-list-bar">
        <Checkbox
          id="gbm-select-all-chk"
          value={tickedCount > 0 && tickedCount === bills.length}
          onChange={toggleGbmSelectAll}
        >
          전체 선택
        </Checkbox>
        <h3 id="gbm-list-title" class="truncate">
          {issuer
            ? quietEmoji(`📋 [${issuer}] 지로·고지서 내역`)
            : quietEmoji('📋 전체 지로·공과금 상세 고지 내역')}{' '}
          ({bills.length}
          건)
        </h3>
        {tickedCount > 0 && <Badge tone="primary">{tickedCount}건 선택</Badge>}
        <SmallButton class="gbm-batch" onClick={() => batchSettleSelectedGiroBills()}>
          ✅ 선택 고지서 일괄 납부완료 처리
        </SmallButton>
        <SmallButton onClick={() => batchDeleteSelectedGiroBills()}>🗑️ 선택 일괄 삭제</SmallButton>
      </Toolbar>
      <DataTable
        id="gbm-bills-container"
        class="card-list"
        grow
        cards={false}
        rows={rows}
        columns={COLUMNS}
        scrollKey={JSON.stringify(filters)}
        empty={<NoBills />}
      />
    </>
  );
}
