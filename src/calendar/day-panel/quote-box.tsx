/*
 * Draws the quote of an event in the day panel: its priced rows, its memo and its files. The quote
 * data decides whether there is anything to draw, while names, amounts and the total come from
 * pricing the event. A purchase goes through the same markup with another heading and without the
 * buttons, which hand over the event's id and not the rows drawn here.
 */
import { priceEventDocument } from '../../books/quotes/event-quote';
import { isPurchaseStatementEvent, isSettlementVoucher } from '../../books/rules/classify';
import { memoWithoutCosts } from '../../books/visibility';
import { getEventQuoteData } from '../../core/data/quote-data';
import type { CalendarEvent } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { copyEventQuoteForKakaoById, openEventQuotePrintById } from '../../papers/event-outputs';
import { Icon, SmallButton } from '../../ui';
import { AttachmentList } from '../attachments/attachment-list';

export function QuoteBox({ event }: { event: CalendarEvent }) {
  const { items, files, ...quote } = getEventQuoteData(event);
  // What a captured paper said stands in the event's memo already.
  const memo = memoWithoutCosts(quote.memo);
  // Money alone has no rows that anybody ordered.
  if (isSettlementVoucher(event)) return null;
  // A total alone doesn't open the box: it needs a row, a memo that is left after its costs are
  // taken out, or a file.
  if (!items.length && !memo && !files.length) return null;
  // These lines are priced from the event and not from `items`, so the markup asks for `items`
  // before it draws them. The total is left out at 0.
  const { lines, grandTotal } = priceEventDocument(event);
  // What was bought is no offer to anybody.
  const isBought = isPurchaseStatementEvent(event);
  return (
    <div class="day-event-quote">
      <strong>
        <Icon emoji={isBought ? '📦' : '📐'} /> {isBought ? '매입 품목' : '견적 내역'}
        {items.length > 0 && grandTotal > 0 && ` (합계 ${formatWon(grandTotal)})`}
      </strong>
      {items.length > 0 &&
        lines.map(({ name, note, qty, amount }, index) => (
          <p key={index} class="day-event-quote-line">
            <span>
              • {name || '품목'}
              {note && ` (${note})`} × {qty}
            </span>
            <span>{formatWon(amount)}</span>
          </p>
        ))}
      {memo && <p class="day-event-quote-memo">{memo}</p>}
      {files.length > 0 && <AttachmentList files={files} eventId={event.id} />}
      {!isBought && (
        <div class="day-event-quote-actions">
          <SmallButton title="견적 내역 카톡 복사" onClick={() => copyEventQuoteForKakaoById(event.id)}>
            💬견적복사
          </SmallButton>
          <SmallButton title="견적서 양식 인쇄/보기" onClick={() => openEventQuotePrintById(event.id)}>
            🖨️견적서
          </SmallButton>
        </div>
      )}
    </div>
  );
}
