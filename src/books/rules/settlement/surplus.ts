/** Goods that came back, or a discount after the payment: what was received is more than the price now. */

import { findRow } from '../../../core/data/rows';
import type { CalendarEvent } from '../../../core/types';
import { hasFinancePermission } from '../../../core/user/rights';
import { formatWon } from '../../../core/values/money';
import { computePartyCurrentUnpaid, unspentCredit } from '../ledger/ledgers';

/** It pays the client's other jobs, and only what is left of it waits for the next one. */
function whereItIs(surplus: number, party: string): string {
  const left = Math.min(surplus, unspentCredit(party));
  if (left === surplus) return '선입금으로 남았습니다';
  if (left > 0) return `이 거래처의 다른 미수금을 갚고 ${formatWon(left)}은 선입금으로 남았습니다`;
  return '이 거래처의 다른 미수금을 갚는 데 쓰였습니다';
}

/** Where money is noted that was given back: the voucher form is sure to know of it while the client has credit. */
export const howToRefund = (party: string, sum = 1): string =>
  unspentCredit(party) >= sum && !computePartyCurrentUnpaid(party, false)
    ? '매입처 장부의 [지급 등록]에 적고 [받은 돈 환불]을 골라 주세요'
    : '그 돈을 받은 거래를 열어 청구액과 받은 금액을 줄여 주세요';

/** Says so once the job is stored. `received` is what had come in for it. */
export function noteOnSurplus(
  before: Pick<CalendarEvent, 'amount'>,
  { id, amount, client_name }: CalendarEvent,
  received: unknown,
): string {
  const surplus = Number(received) - Number(amount);
  if (!(Number(before.amount) > Number(amount)) || !(surplus > 0) || !hasFinancePermission()) return '';
  // What a collection has paid too much is the collection's again, and no longer in the job's field.
  const isOnJob = Number(findRow('cal_events', id)?.paid_amount) > Number(amount);
  // Without a price, a job keeps what came for it, and pays no other with it.
  const place = isOnJob && !Number(amount) ? '선입금으로 남았습니다' : whereItIs(surplus, client_name ?? '');
  const refund = isOnJob ? '받은 금액에서도 빼 주세요' : howToRefund(client_name ?? '', surplus);
  return ` 받은 돈이 청구액보다 ${formatWon(surplus)} 많아 ${place}. 돌려주었으면 ${refund}.`;
}
