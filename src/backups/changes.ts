/** What a change did to an event, for whoever looks for the one to take back. */

import { isRecurring, writtenDays } from '../books/recurrence';
import { getLedgerData, isPurchaseStatementEvent } from '../books/rules/classify';
import type { AuditLog, CalendarEvent } from '../core/types';
import { formatWon } from '../core/values/money';

/**
 * A status that isn't among these keys is told as empty, just like a missing one, so a change
 * between the two goes unmentioned.
 */
const INVOICES: Record<string, string> = {
  issued: '발행',
  unissued: '미발행',
  card: '카드',
  cash_receipt: '현금영수증',
};
const VAT_MODES: Record<string, string> = { exclusive: '별도', inclusive: '포함', none: '없음' };

/**
 * A missing or unreadable amount counts as 0, so going from null to 0 is no change.
 */
const paidOn = ({ paid_amount }: CalendarEvent) => formatWon(Number(paid_amount) || 0);

/**
 * The order here is the order in the sentence. Each reader gives the text to be shown, and these
 * texts are compared, not the stored values. Received and paid share one stored amount: one of the
 * two is always empty, so an event that becomes a purchase statement is told in both, as '없음'
 * after the one and before the other.
 */
const FIELDS: readonly (readonly [label: string, read: (event: CalendarEvent) => string])[] = [
  ['제목', ({ title }) => title],
  ['날짜', (event) => (event.start_date ? writtenDays(event) : '')],
  ['시간', ({ start_time, all_day }) => (all_day ? '종일' : (start_time ?? ''))],
  ['거래처', ({ client_name }) => client_name ?? ''],
  ['금액', ({ amount }) => formatWon(Number(amount) || 0)],
  ['받은 금액', (event) => (isPurchaseStatementEvent(event) ? '' : paidOn(event))],
  ['지급한 금액', (event) => (isPurchaseStatementEvent(event) ? paidOn(event) : '')],
  ['지출', ({ expense_amount }) => formatWon(Number(expense_amount) || 0)],
  ['부가세', (event) => VAT_MODES[getLedgerData(event).vatMode ?? ''] ?? ''],
  ['계산서', ({ tax_invoice_status }) => INVOICES[tax_invoice_status ?? ''] ?? ''],
  ['완료', ({ is_done }) => (is_done ? '예' : '아니요')],
  ['반복 종료일', ({ recurrence_until }) => recurrence_until ?? ''],
  ['뺀 날짜', (event) => (isRecurring(event) ? (event.excluded_dates ?? []).join(', ') : '')],
];

/** "금액 385,000원 → 330,000원"; empty when only its notes, photos or other details differ. */
export function tellChange({
  before_data,
  after_data,
}: Pick<AuditLog, 'before_data' | 'after_data'>): string {
  const [before, after] = [before_data, after_data] as (CalendarEvent | null | undefined)[];
  // An event that was just created, deleted or brought back has no fields to compare.
  if (!before || !after || Boolean(before.is_deleted) !== Boolean(after.is_deleted)) return '';
  return FIELDS.flatMap(([label, read]) => {
    const [from, to] = [read(before), read(after)];
    return from === to ? [] : `${label} ${from || '없음'} → ${to || '없음'}`;
  }).join(' · ');
}
