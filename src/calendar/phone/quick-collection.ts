/** "하늘카페 78만원 입금" on the quick line, while the client owes something: no job, but money for an earlier one. */
import { bookEntry, repeatNote } from '../../books/entries';
import { isSupplier } from '../../books/party/directory';
import { BOOK_OF_METHOD } from '../../books/rules/books';
import { computePartySignedBalance } from '../../books/rules/ledgers';
import { takeAppointment } from '../../books/titles/appointment';
import { withoutNames } from '../../books/titles/title-client';
import { mayWriteInScope } from '../../books/visibility';
import { toastWhenSaved } from '../../core/outcome';
import { hasFinancePermission, requireFinance } from '../../core/rights';
import { showToast } from '../../core/toast';
import { shortDay, today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { findAmounts } from '../../korean/amounts';
import { findParties } from '../../korean/parties';
import { methodIn } from '../../korean/payment-methods';
import { tellsOfCollection } from '../automatics/unbooked-price';
import { type QuickCategory, quickEvent } from './quick-add';

interface QuickCollection {
  party: string;
  amount: number;
  date: string;
}

/** "하늘카페에 5만원 송금", "하늘카페 5만원 환불": the money went the other way. */
const isGiven = (line: string, party: string) =>
  /환불|반환|돌려/.test(line) ||
  (!/받|들어[왔옴]/.test(line) &&
    findParties(line, [party]).some(({ start, end }) =>
      /(?:에게?|한테|께)$/.test(line.slice(start, end).trim()),
    ));

/** "하늘카페 수금 5만원" may be what somebody has done or has still to do, so it is worth the question. */
const isCollection = (line: string, party: string) =>
  tellsOfCollection(line, party) ||
  (/(?<![가-힣])수금(?=\s*(?:$|\d))/.test(line) && computePartySignedBalance(party, true) > 0);

/** The one payment that the line tells of. It counts once the user says so. */
export function offeredCollection(line: string, chosen?: QuickCategory): QuickCollection | undefined {
  const [sum, ...more] = findAmounts(line);
  if (!sum || more.length || sum.per || sum.value <= 0 || !hasFinancePermission()) return undefined;
  const { client_name: party, amount: price, start_date } = quickEvent(line, chosen);
  if (!party || price || isSupplier(party) || isGiven(line, party) || !isCollection(line, party))
    return undefined;
  // Nothing has come in on a day to come, but the sheet of one may be open.
  const isToCome = start_date > today();
  if (isToCome && takeAppointment(line).day) return undefined;
  return { party, amount: sum.value, date: isToCome ? today() : start_date };
}

const balanceText = (balance: number) =>
  balance < 0 ? `선입금 ${formatWon(-balance)}` : `남은 미수 ${formatWon(balance)}`;

export function describeCollection({ party, amount, date }: QuickCollection): string {
  const left = computePartySignedBalance(party, true) - amount;
  const day = date === today() ? '' : `${shortDay(date)} `;
  return `${day}${party} 수금 ${formatWon(amount)} 장부에 적기 → ${balanceText(left)}`;
}

/** False when nothing was booked. */
export function bookCollection({ party, amount, date }: QuickCollection, line: string): boolean {
  if (!requireFinance('수금 등록') || !mayWriteInScope('shared')) return false;
  const method = (['현금', '카드'] as const).find((each) => each === methodIn(withoutNames(line)));
  const booked = bookEntry({
    direction: 'collection',
    party,
    amount,
    date,
    ...(method && { payMethod: method, ledgerBook: BOOK_OF_METHOD[method] }),
    columns: ({ description }) => ({ description: `${description}\n${line.trim()}` }),
  });
  if ('problem' in booked) {
    showToast(booked.problem, 'warn');
    return false;
  }
  void toastWhenSaved(
    booked.outcome,
    `✓ ${booked.party} 수금 ${formatWon(amount)}을 장부에 적었습니다. ${balanceText(booked.balanceAfter)}${repeatNote(booked)}`,
  );
  return true;
}
