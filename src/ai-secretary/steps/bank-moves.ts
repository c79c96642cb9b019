/** What a bank's list or messages tell: money that the books hold already is said to be there, and isn't entered again. */

import { markProven } from '../../books/entries';
import { resolveParty } from '../../books/party/vendors';
import { type MoneyFact, purposesOfList } from '../../books/rules/purpose';
import { shortDay, today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import type { BankMove } from '../../korean/bank-message';
import { say } from '../conversation';
import { readDay } from '../language/values';
import { canAccessFinanceForAi } from '../money/rights';
import { list, paragraph } from '../parts';

/**
 * A day that can't be read counts as today, so the fact still has a date.
 */
const factOf = ({ day, name, sum, hasCome }: BankMove): MoneyFact => ({
  party: resolveParty(name).name,
  isSales: hasCome,
  sum,
  date: readDay(day, today(), 'back') || today(),
  isMoved: true,
  names: 'nothing',
  isPaper: true,
});

/** The moves that are still to be booked, as sentences. */
export function newMovesOf(moves: readonly BankMove[]): readonly string[] {
  const toldOf = (each: readonly BankMove[]) => each.map(({ told }) => told);
  // Without the right to see finances, every move goes back as told, and nothing is said of what
  // the books hold.
  if (!moves[0] || !canAccessFinanceForAi()) return toldOf(moves);
  const facts = moves.map(factOf);
  // Results are matched by position: purposes[at] belongs to moves[at] and facts[at], so none of
  // the three may be filtered or sorted before this is done.
  const purposes = purposesOfList(facts);
  const noted = moves.flatMap((move, at) => {
    const [purpose] = purposes[at]!;
    return purpose?.is === 'noted' ? { move, row: purpose.row, date: facts[at]!.date } : [];
  });
  if (!noted[0]) return toldOf(moves);
  // The date handed on is the bank's, which may differ from row.date; the list below shows both.
  // The message doesn't wait for the marking.
  for (const { row, date } of noted) void markProven(row.id, date);
  say('idle', [
    paragraph('📒 장부에 이미 있는 돈이라 다시 적지 않았습니다.'),
    list(
      noted.map(({ move, row, date }) => ({
        text: `${shortDay(date)} ${move.name} ${formatWon(move.sum)} ${move.hasCome ? '입금' : '출금'}`,
        note: `장부: [${row.vendorName}] ${row.date} ${row.title}`,
      })),
    ),
    paragraph(`다른 돈이면 "${noted[0].move.told}"처럼 따로 말씀해 주세요.`),
  ]);
  // Compared by object, not by content: of two equal deposits of 50,000 won with one noted, the
  // other is still returned.
  return toldOf(moves.filter((move) => !noted.some((each) => each.move === move)));
}
