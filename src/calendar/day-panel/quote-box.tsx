import { sumOfItems, toLine } from '../../books/documents/totals';
import { eventVatMode } from '../../books/quotes/event-quote';
import { getEventQuoteData } from '../../core/quote-data';
import type { CalendarEvent } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { copyEventQuoteForKakaoById, openEventQuotePrintById } from '../../papers/event-outputs';
import { Button, Icon } from '../../ui';
import { AttachmentList } from '../attachments/attachment-list';

export function QuoteBox({ event }: { event: CalendarEvent }) {
  const { items, memo, files } = getEventQuoteData(event);
  if (!items.length && !memo && !files.length) return null;
  const vatMode = eventVatMode(event);
  const sum = sumOfItems(items, vatMode);
  return (
    <div class="day-event-quote">
      <strong>
        <Icon emoji="📐" /> 견적 내역{sum > 0 && ` (합계 ${formatWon(sum)})`}
      </strong>
      {items.map((item, index) => {
        const { name, note, qty, amount } = toLine(item, vatMode);
        return (
          <p key={index} class="day-event-quote-line">
            <span>
              • {name || '품목'}
              {note && ` (${note})`} × {qty}
            </span>
            <span>{formatWon(amount)}</span>
          </p>
        );
      })}
      {memo && <p class="day-event-quote-memo">{memo}</p>}
      {files.length > 0 && <AttachmentList files={files} eventId={event.id} />}
      <div class="day-event-quote-actions">
        <Button size="sm" title="견적 내역 카톡 복사" onClick={() => copyEventQuoteForKakaoById(event.id)}>
          💬견적복사
        </Button>
        <Button size="sm" title="견적서 양식 인쇄/보기" onClick={() => openEventQuotePrintById(event.id)}>
          🖨️견적서
        </Button>
      </div>
    </div>
  );
}
