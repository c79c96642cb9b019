/** The listed rows as cards, with their items and photos. */
import { useLayoutEffect } from 'preact/hooks';
import { toNumber } from '../../books/rules/amounts';
import { isPaymentOnRow } from '../../books/rules/ledger/dated-payments';
import {
  closedBy,
  closingsOf,
  isPayable,
  isRefundRow,
  isVoucherRow,
  sumOfClosings,
  tellClosings,
} from '../../books/rules/ledger/details';
import type { EnrichedStatement } from '../../books/rules/types';
import { mayLeaveForm, openEventModal } from '../../calendar/event-modal/open';
import type { QuoteItem } from '../../core/types';
import { formatAmount, formatWon } from '../../core/values/money';
import { openEventGalleryLightbox } from '../../images/event-images';
import {
  deletePurchaseStatementById,
  togglePurchaseStatementPayStatus,
  togglePurchaseStatementTaxStatus,
} from '../../ledger/row-actions';
import { ledgerView } from '../../ledger/view-state';
import { openErpVoucherModal } from '../../ledger/voucher/commands';
import { printQuoteForEventId } from '../../papers/event-outputs';
import { cx, EmptyState, Icon, quietEmoji, SmallButton, Spacer, Toolbar, useObservable } from '../../ui';
import { selectPsmVendor } from '../manager';
import { type Listing, newestRows } from '../model/listing';
import { cardPayLabel, cardTaxLabel, endOfAdvance } from '../model/row-labels';
import { nounsOf } from '../nouns';
import { scrollPsmTableToBottom, scrollPsmTableToTop } from '../scrolling';
import { expandAllRows } from '../state';
import { RowCheckbox, Tag, useRowLimit } from './parts';

interface CardProps {
  row: EnrichedStatement;
  isSales: boolean;
}

function ItemRow({ item, position }: { item: QuoteItem; position: number }) {
  // A quantity that comes out as 0 counts as 1, so a line with just a price still has an amount.
  const qty = toNumber(item.qty) || 1;
  const price = toNumber(item.unitPrice);
  // A supply above 0 written on the item wins over the product. With no supply, a blank quantity
  // and a price of 30,000, the row shows 1 and 30,000. Results of 0 or less are printed as a dash.
  const supply = toNumber(item.supply) > 0 ? toNumber(item.supply) : qty * price;
  return (
    <tr>
      <td>{position}</td>
      <td>{item.name || '-'}</td>
      <td>{item.spec || '-'}</td>
      <td class="number">{qty}</td>
      <td class="number">{price > 0 ? formatAmount(price) : '-'}</td>
      <td class="number">{supply > 0 ? formatWon(supply) : '-'}</td>
    </tr>
  );
}

/**
 * Vouchers carry no payment or tax badge. Among them only an advance that is not kept for a job
 * gets a tag; other vouchers show nothing here.
 */
function States({ row, isSales }: CardProps) {
  if (isVoucherRow(row)) {
    // While credit is left, the tag tells how much. Once it is used up, the wording comes from
    // endOfAdvance instead.
    const rest =
      row.unallocatedCredit > 0 ? `잔여 ${formatWon(row.unallocatedCredit)}` : endOfAdvance(row).text;
    const text = `💰 ${isSales ? '선입금' : '선지급금'} (${rest})`;
    return row.isPrepaid && !row.isKeptForJob ? <Tag label={{ text, tone: 'credit' }} /> : null;
  }
  // The payment badge reacts to clicks only on a payable row, as onClick is otherwise false. The
  // tax badge can be clicked on every row that gets this far.
  return (
    <>
      <Tag
        class="psm-pay-badge"
        label={cardPayLabel(row, isSales)}
        onClick={isPayable(row) && (() => togglePurchaseStatementPayStatus(row.id))}
      />
      <Tag
        class="psm-tax-badge"
        label={cardTaxLabel(row, isSales)}
        onClick={() => togglePurchaseStatementTaxStatus(row.id)}
      />
    </>
  );
}

function Amounts({ row, isSales }: CardProps) {
  if (!isVoucherRow(row)) {
    const closings = closingsOf(row);
    // The paid amount includes the closings, which are listed by themselves right after it. Taking
    // them off keeps them from being told twice: 100,000 paid with closings of 30,000 reads as
    // 70,000 followed by the closings.
    const paid = formatWon(row.paidAmount - sumOfClosings(closings));
    return (
      <span>
        공급가액 {formatWon(row.supplyAmount)} + 부가세 {formatWon(row.vatAmount)} = 합계{' '}
        {formatWon(row.totalAmount)} ({[`결제: ${paid}`, ...tellClosings(closings)].join(' · ')})
      </span>
    );
  }
  // These two names are the last resort for a voucher. A refund is named first, then whatever
  // closedBy returns, and only if that is null or undefined does the advance or settlement wording
  // apply.
  const advance = isSales ? '💰 선입금(선수금) 입금액' : '💸 선지급금(선급금) 출금액';
  const settlement = isSales ? '💵 외상매출 수금액' : '💸 외상매입 지급액';
  return (
    <b>
      {isRefundRow(row) ? '환불' : (closedBy(row) ?? (row.isPrepaid ? advance : settlement))}:{' '}
      {formatWon(row.paidAmount)}
    </b>
  );
}

function StatementCard({ row, isSales }: CardProps) {
  const { images } = row;
  // The event's id is what ticking, the photos, the editor, printing and deleting on this card
  // work with.
  const { id } = row.rawEvent;
  // A payment that belongs to another row is no entry of its own, so its card has neither a tick
  // box nor a delete button.
  const isEntry = !isPaymentOnRow(row);
  // The selector reduces the view to a yes or no for this card, the only part of the selection it
  // needs.
  const isTicked = useObservable(ledgerView, (view) => view.psmSelectedStatementIds.has(id));
  const isVoucher = isVoucherRow(row);
  // Shared by the photo tag and the thumbnail; both open the gallery at the first picture.
  const showPhotos = () => openEventGalleryLightbox(id, 0);
  const action = (label: string, onClick: () => unknown) => (
    <SmallButton variant="ghost" onClick={onClick}>
      {quietEmoji(label)}
    </SmallButton>
  );
  // The headline figure is the paid amount for a voucher and the total for any other row. Opening
  // the calendar event first waits for mayLeaveForm, and a refusal leaves everything as it is.
  // Printing a statement is offered only for rows that are not vouchers.
  return (
    <article class={cx('psm-card', isTicked && 'is-ticked', row.isPaid && 'is-paid')}>
      <Toolbar>
        {isEntry && <RowCheckbox id={id} inCard />}
        <span>{quietEmoji(`📅 ${row.date}`)}</span>
        <button
          class="psm-party-link"
          title={`이 ${nounsOf(isSales).party}만 모아보기`}
          onClick={() => selectPsmVendor(row.vendorName)}
        >
          <Icon emoji="🏢" /> {row.vendorName}
        </button>
        <span class="tone-muted">{quietEmoji(`📒 ${row.ledgerBook}`)}</span>
        {row.projectMemo && <span class="tone-muted">{quietEmoji(`📌 ${row.projectMemo}`)}</span>}
        {images.length > 0 && <Tag label={{ text: '📸 원본사진', tone: 'info' }} onClick={showPhotos} />}
        <span class="psm-card-state">
          <States row={row} isSales={isSales} />
          <strong>{formatWon(isVoucher ? row.paidAmount : row.totalAmount)}</strong>
        </span>
      </Toolbar>
      <div class="psm-card-body">
        {images.length > 0 && (
          <button class="psm-card-photo" onClick={showPhotos}>
            <img src={images[0]} alt="원본사진" loading="lazy" decoding="async" />
            <span>{quietEmoji('🔍 확대')}</span>
          </button>
        )}
        <table class="table">
          <thead>
            <tr>
              <th>No</th>
              <th>품목명</th>
              <th>규격</th>
              <th class="number">수량</th>
              <th class="number">단가</th>
              <th class="number">공급가액</th>
            </tr>
          </thead>
          <tbody>
            {row.items.map((item, index) => (
              <ItemRow key={index} item={item} position={index + 1} />
            ))}
          </tbody>
        </table>
      </div>
      <Toolbar class="psm-card-foot">
        <Amounts row={row} isSales={isSales} />
        <Spacer />
        <span>
          {action('📝 전표·품목 수정', () => openErpVoucherModal(id))}
          {action('📅 일정상세', async () => (await mayLeaveForm()) && openEventModal(id))}
          {!isVoucher &&
            action(isSales ? '🖨️ 거래명세서 인쇄' : '🖨️ 명세서 인쇄', () =>
              printQuoteForEventId(id, 'statement'),
            )}
          {isEntry && action('🗑️ 삭제', () => deletePurchaseStatementById(id))}
        </span>
      </Toolbar>
    </article>
  );
}

/** The cards run in the reverse of the table's order. */
export function StatementCards({ listing, scrollKey }: { listing: Listing; scrollKey: string }) {
  const { rows, isSales } = listing;
  // An ascending table has its newest row at the bottom, so the same flag puts the newest card at
  // the top.
  const isNewestFirst = useObservable(ledgerView, (view) => view.psmTableSortAsc);
  const limit = useRowLimit(80, 40);
  // Scrolls to the end where the newest card is. Only a new scrollKey triggers it, so a change of
  // order or of rows under the same key leaves the position alone. It stands before the return for
  // an empty list because hooks must run in the same order on each draw.
  useLayoutEffect(() => (isNewestFirst ? scrollPsmTableToTop() : scrollPsmTableToBottom()), [scrollKey]);
  if (!rows.length) {
    return (
      <EmptyState icon={isSales ? '💰' : '📦'}>
        <p>조회된 {nounsOf(isSales).doc} 내역이 없습니다.</p>
        상단 <b>[➕ 새 전표 입력]</b> 또는 <b>[📸 사진 찍어 등록(OCR)]</b> 버튼으로 등록해 보세요!
      </EmptyState>
    );
  }
  // Only the newest rows up to the limit are drawn, and the flag passed to newestRows is the
  // reverse of newest first. With 130 rows and a limit of 80, the button reports 50 folded rows;
  // clicking it sets the shared expandAllRows.
  return (
    <>
      {newestRows(rows, limit, !isNewestFirst).map((row) => (
        <StatementCard key={row.id} row={row} isSales={isSales} />
      ))}
      {rows.length > limit && (
        <button class="psm-unfold" onClick={() => expandAllRows.set(true)}>
          <Icon emoji="⚡" /> 초고속 표시: 최근 {limit}건 표시 중 (이전 {formatAmount(rows.length - limit)}건
          접힘) — <b>[📜 모두 펼치기]</b>
        </button>
      )}
    </>
  );
}
