/** One paper, payment or job that has been entered twice: photographed, typed by a colleague, or said again. */
import type { CalendarEvent } from '../../core/types';
import { resolveParty } from '../party/vendors';
import { ledgerSideOf } from './classify';
import { isPayable } from './details';
import { getPartyLedger, ledgerRowOf } from './ledgers';
import type { EnrichedStatement } from './types';

const sumOfRow = (row: EnrichedStatement) => (isPayable(row) ? row.totalAmount : row.funds);

/** The party's rows of that day and sum: bills, or money. */
export const rowsLike = (party: string, isSales: boolean, isBill: boolean, date: string, sum: number) =>
  getPartyLedger(resolveParty(party).name, isSales).filter(
    (row) => row.date === date && isPayable(row) === isBill && sumOfRow(row) === sum,
  );

/** The other rows that may be the same deal or payment as this event; none for what moves no money. */
export function repeatsOf(event: CalendarEvent): EnrichedStatement[] {
  const row = ledgerRowOf(event);
  const sum = row ? sumOfRow(row) : 0;
  if (!row || !sum) return [];
  const isSales = ledgerSideOf(event) === 'sales';
  return rowsLike(row.vendorName, isSales, isPayable(row), row.date, sum).filter(({ id }) => id !== event.id);
}

export const REPEATED = ' 같은 날짜에 같은 금액이 이미 있습니다. 두 번 적은 것이 아닌지 확인해 주세요.';
