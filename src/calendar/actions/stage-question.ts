/** What is asked before a bill that may be a part of a contract, or another price for it, is booked besides. */

import { toWon } from '../../books/rules/amounts';
import { namesRest } from '../../books/rules/claims/stages';
import { withLedgerData } from '../../books/rules/classify';
import { type contractOf, type NewBill, offerAsWhole, offerOf } from '../../books/titles/contracts';
import { changeRows, findRow } from '../../core/data/rows';
import type { CalendarEvent } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { inBrackets } from '../../core/values/text';
import { askWhichWay, confirmAction } from '../../ui';

/** Whether it is to be billed besides the contract. */
export function isBilledBesides(bill: NewBill, contract: NonNullable<ReturnType<typeof contractOf>>) {
  const [amount, whole] = [formatWon(bill.amount), formatWon(contract.totalAmount)];
  // What is left of the contract would be claimed and invoiced along with its stages.
  const otherwise = namesRest(bill.text)
    ? `한참 뒤에 받을 돈이면, 그 공사의 청구액을 ${amount} 줄인 뒤 따로 청구해 주세요.`
    : '금액이 바뀌었으면 그 공사의 청구액을 고치고, 단계마다 세금계산서를 발행하면 청구액을 비우고 단계마다 따로 청구해 주세요.';
  return confirmAction({
    title: '이미 청구한 공사의 일부인가요?',
    text: `${bill.party.trim()}에는 ${inBrackets(contract.title)} ${whole}이 이미 청구되어 있습니다.\n이 ${amount}이 그 일부면 여기에는 금액을 적지 말고, 돈이 들어온 날 수금으로 적어 주세요. ${otherwise}`,
    confirmLabel: '따로 더 청구',
  });
}

/** Nothing when no quote on the calendar waits to be billed for the same work. */
export function offerQuestion(bill: NewBill): (() => Promise<boolean>) | undefined {
  const offer = offerOf(bill) ?? offerAsWhole(bill);
  return offer && (() => isBilledBeforeOffer(bill, offer));
}

/** Whether the bill is to be booked. The quote to which it belongs won't be billed by itself any more. */
async function isBilledBeforeOffer(bill: NewBill, offer: CalendarEvent): Promise<boolean> {
  const isWhole = toWon(offer.amount) === bill.amount;
  const ifSame = isWhole
    ? '이 일정이 그 견적의 일이면 견적은 또 청구하지 않습니다.'
    : `이 ${formatWon(bill.amount)}이 그 일부면 전체를 또 청구하지 않습니다. 남은 단계도 이렇게 따로 적어 주세요.`;
  const answer = await askWhichWay({
    title: isWhole ? '견적을 낸 그 일인가요?' : '이 공사의 일부인가요?',
    text: `달력의 ${inBrackets(offer.title)} ${formatWon(toWon(offer.amount))}은 아직 청구하지 않은 견적입니다.\n${ifSame}`,
    choices: { other: '다른 일', part: isWhole ? '견적을 낸 그 일' : '이 공사의 일부' },
  });
  const current = findRow('cal_events', offer.id);
  if (answer === 'part' && current)
    void changeRows('cal_events', offer.id, {
      quote_data: withLedgerData(current, { hasStageBills: true }).quote_data,
    });
  return answer !== undefined;
}
