/** The cells of a document's row in the ledger table. */
import type { ComponentChildren } from 'preact';
import { invoiceToCorrect } from '../../books/rules/issued-papers';
import { isPaymentOnRow } from '../../books/rules/ledger/dated-payments';
import { closedBy, isPayable, isVoucherRow, settledBy } from '../../books/rules/ledger/details';
import type { EnrichedStatement } from '../../books/rules/types';
import { today } from '../../core/values/dates';
import { formatAmount } from '../../core/values/money';
import { openEventGalleryLightbox } from '../../images/event-images';
import {
  deletePurchaseStatementById,
  togglePurchaseStatementPayStatus,
  togglePurchaseStatementTaxStatus,
} from '../../ledger/row-actions';
import { printQuoteForEventId } from '../../papers/event-outputs';
import { cx, PartyName, SmallButton } from '../../ui';
import { onErpRowClick, selectPsmVendor } from '../manager';
import type { Listing } from '../model/listing';
import { dueLabel, payLabel, summaryOf, taxLabel, typeOf } from '../model/row-labels';
import { isOpeningBalance } from '../model/sums';
import { balanceTone, RowCheckbox, Tag } from './parts';

export const DASH = <span class="psm-dash">-</span>;

/**
 * Decides on both the print button and, together with `invoiceToCorrect`, the tax badge: vouchers
 * and zero memos are no documents.
 */
const isDocument = (row: EnrichedStatement) => !isVoucherRow(row) && !row.isZeroMemo;

/**
 * `false` and 0 differ here: `false` gives the dash, 0 is printed as a figure. Callers use this by
 * writing `condition && value`, so the condition has to be a real boolean.
 */
const amount = (value: number | false, tone?: string | false) =>
  value === false ? DASH : <span class={cx(tone)}>{formatAmount(value)}</span>;

/**
 * The party's name is shown as a link only in lists that are not already limited to one party. The
 * memo is repeated in the tooltip, where it can be read when the cell is too narrow.
 */
function summary(row: EnrichedStatement, { party, isSales }: Listing) {
  const { text, memo } = summaryOf(row, isSales);
  const due = dueLabel(row, today());
  return (
    <div class="psm-summary">
      {!party && (
        <button class="psm-party-link" title={row.vendorName} onClick={() => selectPsmVendor(row.vendorName)}>
          <PartyName name={row.vendorName} />
        </button>
      )}
      <b title={memo ? `${text} (${memo})` : text}>{text}</b>
      {memo && <span class="psm-memo">({memo})</span>}
      {due && <Tag label={due} />}
    </div>
  );
}

/**
 * The actions take the id of the raw event, while the tick box and the two badges in
 * `documentCells` use the row's own id. A payment shown on a row gets no delete button, just as it
 * gets no tick box.
 */
function actions(row: EnrichedStatement) {
  const { id } = row.rawEvent;
  const button = (icon: string, title: string, onClick: () => unknown) => (
    <SmallButton icon={icon} title={title} onClick={onClick} />
  );
  return (
    <span class="psm-row-actions">
      {button('✏️', '전표 상세/품목 편집', () => onErpRowClick(id))}
      {row.images.length > 0 && button('📸', '원본사진 보기', () => openEventGalleryLightbox(id, 0))}
      {isDocument(row) && button('🖨️', '거래명세서 인쇄', () => printQuoteForEventId(id, 'statement'))}
      {!isPaymentOnRow(row) && button('🗑️', '삭제', () => deletePurchaseStatementById(id))}
    </span>
  );
}

/**
 * Returns the cells by name, not in order, so a layout can pick and place those it needs. The
 * names are also the source of the type `Cells`.
 */
export function documentCells(row: EnrichedStatement, listing: Listing) {
  const { id } = row;
  const type = typeOf(row, listing.isSales);
  const paid = settledBy(row);
  // With a total of 0, supply, VAT and total all become dashes. With a supply of 50,000, VAT of 0
  // and a total of 50,000, the VAT is printed as a 0 without a tone. `paid` follows the same
  // pattern: 0 is a dash, and the green tone is left out when `closedBy` finds something.
  const hasTotal = row.totalAmount !== 0;
  return {
    tick: !isPaymentOnRow(row) && <RowCheckbox id={id} />,
    date: row.date,
    type: <Tag label={type} class={type.class} />,
    summary: summary(row, listing),
    supply: amount(hasTotal && row.supplyAmount),
    vat: amount(hasTotal && row.vatAmount, row.vatAmount > 0 && 'tone-info'),
    total: amount(hasTotal && row.totalAmount),
    paid: amount(paid !== 0 && paid, !closedBy(row) && 'tone-success'),
    // What is planned is owed by nobody yet.
    balance: amount(
      row._vendorRunningBalance,
      row.date > today() ? 'tone-muted' : balanceTone(row._vendorRunningBalance),
    ),
    book: row.isZeroMemo ? DASH : row.ledgerBook,
    status: (
      <div class="psm-status">
        <Tag
          class="psm-pay-badge"
          label={payLabel(row, listing.isSales)}
          onClick={isPayable(row) && (() => togglePurchaseStatementPayStatus(id))}
        />
        {(isDocument(row) || invoiceToCorrect(row.rawEvent)) && !isOpeningBalance(row) && (
          <Tag
            class="psm-tax-badge"
            label={taxLabel(row, listing.isSales)}
            onClick={() => togglePurchaseStatementTaxStatus(id)}
          />
        )}
        {actions(row)}
      </div>
    ),
  };
}

/**
 * Partial, because a row need not fill each column; a cell renamed in `documentCells` is renamed
 * here as well.
 */
export type Cells = Partial<Record<keyof ReturnType<typeof documentCells>, ComponentChildren>>;
