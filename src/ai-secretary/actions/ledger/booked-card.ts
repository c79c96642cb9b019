/** The card of an entry that was booked, from which it is cancelled, or shown in the calendar. */

import { isAdvance, isSettlement, SETTLEMENT_KINDS } from '../../../books/documents/directions';
import { findLedgerEvent } from '../../../books/rules/ledger/ledgers';
import { noteOnOpenBill } from '../../../books/rules/repeats';
import { askIfBookedTwice } from '../../../calendar/actions/double-costs';
import { mayChangeMonths } from '../../../calendar/actions/month-question';
import { showToast } from '../../../core/toast';
import { formatWon } from '../../../core/values/money';
import { changeButtons, changeMessage, closeButtons, keepEntered, say } from '../../conversation';
import {
  type AiLedgerEntryResult,
  deleteErpLedgerEntryFromAi,
  toggleErpLedgerCalendarVisibilityFromAi,
} from '../../money/booking';
import { bold, button, buttons, card, paragraph, signedText } from '../../parts';
import type { AiLedgerSpec, Message, MessageButton, Pill } from '../../types';
import { itemText, KINDS, paymentWord } from './entry-facts';

/**
 * A settlement has one sum and no VAT split. Others show how the total is made up, as 50,000 +
 * 5,000 = 55,000, and name the credit that was set off against it unless that is 0.
 */
function amountText(booked: AiLedgerEntryResult) {
  const { entryType, isSales, supplyAmount, vatAmount, totalAmount, autoCreditAppliedAmt } = booked;
  if (isSettlement(entryType))
    return [`• 금액: ${SETTLEMENT_KINDS[entryType].bookedAs}액 `, bold(formatWon(totalAmount))];
  const credit = `${isSales ? '선입' : '선지급'} ${formatWon(autoCreditAppliedAmt)}`;
  return [
    `• 금액: 공급가 ${formatWon(supplyAmount)} + 부가세 ${formatWon(vatAmount)} = `,
    bold(formatWon(totalAmount)),
    ...(autoCreditAppliedAmt ? [` (기존 ${credit} 자동충당!)`] : []),
  ];
}

/**
 * The pill tells the present state, while the button below offers the opposite. Both take the same
 * flag, at first drawing and after each switch, so that they can't disagree.
 */
const calendarPill = (isShown: boolean): Pill =>
  isShown
    ? { text: '📅 달력 함께 표시', tone: 'info' }
    : { text: '📒 장부 전용 · 달력 미표시', tone: 'muted' };

const calendarButton = (id: string, isShown: boolean): MessageButton =>
  button(isShown ? '🙈 달력 숨김' : '📅 달력에도 표시', 'switchCalendar', { id }, 'ghost');

/**
 * Draws the card from the result of the booking, with the balance before and after, and returns a
 * one-line account of the same for the caller. The cancel button carries the event's id and the
 * entry, which cancelBooked needs later.
 */
export function renderCommittedCard(booked: AiLedgerEntryResult): string {
  const { entry, ev, vendorName: party, isSales, totalAmount, beforeBalance, afterBalance, waits } = booked;
  const { entryType, date, showOnCalendar } = booked;
  const { badge, balance, screen } = KINDS[entryType];
  const tone = isAdvance(entryType) ? 'primary' : 'success';
  // Left out for a corrected entry; an empty note adds no row to the card.
  const openBill = entry.editedId ? '' : noteOnOpenBill(ev);
  say('hero', [
    paragraph([
      bold(`✅ [${party}] ${entry.editedId ? '거래를 고쳤습니다!' : '거래내역에 실제 반영했습니다!'}`),
    ]),
    {
      ...card(
        `• 일자 / 거래처: ${date} · ${party}`,
        `• 품목 / 적요: ${itemText(entry)}`,
        amountText(booked),
        [
          `• 실제 ${balance}: ${signedText(beforeBalance, isSales)} → `,
          bold(signedText(afterBalance, isSales), afterBalance < 0 ? 'primary' : 'danger'),
        ],
        openBill !== '' && ['•', openBill],
      ),
      pills: [{ text: `${badge} · ${paymentWord(entry)}`, tone }, calendarPill(showOnCalendar)],
    },
    buttons(
      button('📒 거래처 원장', 'openScreen', { screen, party }),
      isSales &&
        button(
          '🧾 거래명세표 PDF',
          'openDocument',
          { party, docType: 'combined_ledger_statement' },
          'confirm',
        ),
      button('✏️ 전표 수정', 'openVoucher', { id: ev.id }, 'ghost'),
      calendarButton(ev.id, showOnCalendar),
      {
        label: '🗑️ 방금 등록 취소',
        look: 'ghost',
        busyLabel: '⏳ 취소 중...',
        action: 'cancelEntry',
        args: { id: ev.id, entry },
      },
    ),
  ]);
  const done = entry.editedId ? '(으)로 고쳤습니다!' : ' 실제 반영 완료!';
  showToast(`✅ [${party}] ${badge} ${formatWon(totalAmount)}${done}${waits}`, 'success');
  keepEntered({ id: ev.id, entry });
  // Not awaited: the card stands and the text is returned while this question may still be open.
  void askIfBookedTwice(ev);
  return `거래내역 실제 반영 완료 [${party} / ${date} / ${entry.itemName} / ${formatWon(totalAmount)} / 변경 후 ${balance} ${formatWon(afterBalance)}]`;
}

export async function cancelBooked(
  { id, entry }: { id: string; entry: AiLedgerSpec },
  message: Message,
): Promise<void> {
  // If the event is no longer found, there is no month to ask about, and the deletion itself
  // decides whether the cancelling succeeds.
  const event = findLedgerEvent(id);
  if (event && !(await mayChangeMonths([{ before: event }]))) return;
  // Awaited before the card is touched, so a failure leaves the buttons in place for another try.
  const cancelled = await deleteErpLedgerEntryFromAi(id);
  if (!cancelled.ok) return showToast(`취소 실패: ${cancelled.error}`, 'error');
  // The balance comes from the deletion, since the card still holds the one from the time of
  // booking. What that balance is called depends on the entry's kind, as on the card.
  const { vendorName, afterBalance } = cancelled;
  closeButtons(
    message.id,
    `↩️ 방금 등록을 취소(삭제)했습니다. 현재 ${KINDS[entry.entryType].balance}: ${formatWon(afterBalance)}`,
  );
  showToast(`↩️ [${vendorName}] 방금 등록한 거래내역을 취소했습니다.`, 'info');
}

/**
 * Switches first and redraws after, by the state that comes back and not by what the card showed.
 * When the switch fails, the card stays as it was.
 */
export async function switchCalendar({ id }: { id: string }, message: Message): Promise<void> {
  const switched = await toggleErpLedgerCalendarVisibilityFromAi(id);
  if (!switched.ok) return;
  const isShown = switched.showOnCalendar;
  // Relies on the order of pills set by renderCommittedCard: the first, with kind and payment, is
  // kept, and the second is replaced. Adding a third pill there would lose it here.
  changeMessage(message.id, ({ blocks }) => ({
    blocks: blocks.map((block) =>
      block.kind === 'card' && block.pills
        ? { ...block, pills: [block.pills[0]!, calendarPill(isShown)] }
        : block,
    ),
  }));
  // The new button keeps the id, so the next press switches back; the card's other buttons pass
  // through unchanged.
  changeButtons(message.id, (each) =>
    each.action === 'switchCalendar' ? calendarButton(id, isShown) : each,
  );
  showToast(
    isShown
      ? '📅 달력 화면에도 함께 표시되도록 변경했습니다.'
      : '🙈 달력에서는 숨기고 거래내역(장부) 전용으로 변경했습니다.',
    'info',
  );
}
