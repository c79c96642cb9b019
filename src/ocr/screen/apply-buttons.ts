/** Which screen the form can be handed to, by what is open and who asked. */
import type { CaptureRequest } from '../../books/capture';
import type { DocMode } from '../reading/document';
import type { ApplyMode } from '../save/apply';

/**
 * `isMain` is set for open events only, and there on one of the two buttons.
 */
interface ApplyButton {
  label: string;
  isMain?: boolean;
}

interface ApplyButtons {
  /** The result goes into the open event, so nothing is booked from here. */
  isForEvent: boolean;
  expense?: ApplyButton;
  full?: ApplyButton & { mode: ApplyMode };
}

/**
 * The first branch that fits wins, so the order is the rule: giro, the event that asked, the other
 * screens that asked, then an event that merely happens to be open.
 */
export function applyButtonsOf(
  mode: DocMode,
  source: CaptureRequest['source'],
  openModals: readonly string[],
): ApplyButtons {
  if (mode === 'giro') return { isForEvent: false };
  const isSales = mode === 'sales';
  const isOpen = (id: string) => openModals.includes(id);
  // Asking isn't enough; the event must still be open. Once both event branches are passed, this
  // is false in each later answer.
  const isForEvent = (source === 'event' || source === 'event_quote') && isOpen('event-modal');
  if (isForEvent && isSales)
    return {
      isForEvent,
      expense: { label: '💸 [지출원가]에만 합산 반영' },
      full: {
        mode: 'quote_sales',
        label: '✅ 현재 일정에 [거래처·품목·청구금액] 전체 적용',
        isMain: true,
      },
    };
  // For a purchase the cost button is the main one, while for a sale it is the full transfer.
  if (isForEvent)
    return {
      isForEvent,
      expense: { label: '💸 현재 일정 [매입·지출원가]로 자동 반영', isMain: true },
      full: { mode: 'full', label: '📐 매출·견적란으로 반영' },
    };
  if (source === 'settlement' && isOpen('settlement-modal'))
    return {
      isForEvent,
      expense: {
        label: isSales ? '💰 정산소 [빠른 기장·매출] 채우기' : '💸 정산소 [빠른 기장] 입력란에 채우기',
      },
      full: { mode: 'full', label: '📐 일정창 열어 거래처·품목 전체 채우기' },
    };
  if (source === 'qsm' && isOpen('quote-statement-manager-modal'))
    return {
      isForEvent,
      expense: { label: '💸 명세서 스튜디오 거래처·합계 반영' },
      full: { mode: 'full', label: '📐 명세서 스튜디오 거래처·품목 전체 채우기' },
    };
  // A source whose own window is closed can land here as well. An open purchase manager rules it
  // out.
  if (isOpen('event-modal') && !isOpen('purchase-statement-manager-modal'))
    return {
      isForEvent,
      expense: { label: isSales ? "💰 현재 창 '매출·청구액'에 반영" : "💸 현재 창 '매입·원가'에 반영" },
      full: { mode: 'full', label: '📐 현재 일정에 거래처·품목·금액 전체 채우기' },
    };
  return { isForEvent };
}
