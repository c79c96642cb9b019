/** The parties that still owe or are owed, as a searched list and as a text. */
import { LAST_DAY } from '../../core/values/dates';
import { matchesKoreanChosungSearch } from '../../core/values/hangul';
import { formatWon } from '../../core/values/money';
import { byName, type PsmPartyEntry, type SideOverview } from '../model/parties';

export type UnpaidOrder = 'amount_desc' | 'oldest_asc' | 'name_asc';

/** `parties` are in the order of their amounts, which decides between equals. */
export function findUnpaidParties(parties: readonly PsmPartyEntry[], query: string, order: UnpaidOrder) {
  // Name, owner, phone and sample item are joined into one string, so a query can match any of
  // them. `filter` makes a new array, which is why the sorting below may work in place without
  // disturbing the caller's list.
  const found = parties.filter(({ name, card, sampleItem }) =>
    matchesKoreanChosungSearch([name, card.ceoName, card.phone, sampleItem].join(' '), query),
  );
  if (order === 'name_asc') return found.sort(byName);
  if (order !== 'oldest_asc') return found;
  // A party without a date is treated as if it had the last possible day and so comes after the
  // dated ones. Equal dates keep the order by amount, as the sort is stable.
  return found.sort((a, b) => (a.oldestUnpaidDate || LAST_DAY).localeCompare(b.oldestUnpaidDate || LAST_DAY));
}

/**
 * Gives an empty string when both are missing, and no stray separator when one is.
 */
export const contactOf = ({ card: { ceoName, phone } }: PsmPartyEntry, separator: string) =>
  [ceoName, phone].filter(Boolean).join(separator);

export const unpaidListText = ({ unpaidParties, totalUnpaid }: SideOverview, noun: string, day: string) =>
  [
    `[${noun} 거래처 현황 - ${day}]`,
    `총 ${unpaidParties.length}곳 / 합계: ${formatWon(totalUnpaid)}`,
    '-'.repeat(25),
    ...unpaidParties.map(
      ({ name, unpaidAmount, unpaidCount, card: { phone } }, index) =>
        `${index + 1}. ${name}: ${formatWon(unpaidAmount)} (${unpaidCount}건)${phone && ` / ${phone}`}`,
    ),
  ].join('\n');
