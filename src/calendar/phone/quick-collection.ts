/**
 * "하늘카페 78만원 입금" on the quick line while the client has something to pay, or "대성목재 45만원 송금" while that supplier is owed:
 * no job and no purchase, but money for an earlier one.
 */

import { bookEntry } from '../../books/entries';
import { isSupplier } from '../../books/party/directory';
import { BOOK_OF_METHOD } from '../../books/rules/books';
import { claimOn } from '../../books/rules/ledgers';
import { takeAppointment } from '../../books/titles/appointment';
import { partPaidIn, paymentNotesIn } from '../../books/titles/payment-note';
import { hasToPay, mayBePaidByUs, tellsOfCollection, tellsOfDebt } from '../../books/titles/settled-debt';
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
import { readText } from '../../korean/read';
import { findVerbs } from '../../korean/verbs';
import { type QuickCategory, quickEvent, withReceivedUnit } from './quick-add';

interface QuickCollection {
  direction: 'collection' | 'payment';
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

/** "하늘카페 수금 5만원" and "5만원 입금 확인" may be done or still to do, so they are worth the question. */
const mayBeCollection = (line: string) =>
  /(?<![가-힣])수금(?=\s*(?:$|\d))/.test(line) ||
  paymentNotesIn(line, readText(line).spans).some(({ says }) => says === 'may-come');

const isCollection = (line: string, party: string) =>
  tellsOfCollection(line, party) || (mayBeCollection(line) && !mayBePaidByUs(line) && hasToPay(party));

const isPayment = (line: string, party: string) =>
  tellsOfDebt(line, party) &&
  findVerbs(line).every(({ mood, isNegated }) => (mood === 'done' || mood === 'noun') && !isNegated);

/** The one payment that the line tells of. It counts once the user says so. */
export function offeredCollection(typed: string, chosen?: QuickCategory): QuickCollection | undefined {
  const line = withReceivedUnit(typed);
  // "잔금 520만원 중 300만원 입금"
  const part = partPaidIn(line, readText(line).spans)?.part;
  const [sum, ...more] = part ? [part] : findAmounts(line);
  if (!sum || more.length || sum.per || sum.value <= 0 || !hasFinancePermission()) return undefined;
  const { client_name: party, amount: price, start_date } = quickEvent(line, chosen);
  if (!party || price) return undefined;
  const direction = isSupplier(party) ? 'payment' : 'collection';
  const isTold =
    direction === 'payment' ? isPayment(line, party) : !isGiven(line, party) && isCollection(line, party);
  if (!isTold) return undefined;
  // Nothing has come in on a day to come, but the sheet of one may be open.
  const isToCome = start_date > today();
  if (isToCome && takeAppointment(line).day) return undefined;
  const { total, planned } = claimOn(party, direction === 'collection');
  // "간판 220만원 완납", of which 120만원 came before
  const most = /완납/.test(line) ? total + planned : 0;
  const amount = most ? Math.min(sum.value, most) : sum.value;
  return { direction, party, amount, date: isToCome ? today() : start_date };
}

const WORDS = {
  collection: { name: '수금', left: '남은 미수', credit: '선입금' },
  payment: { name: '지급', left: '남은 미지급', credit: '선지급' },
} as const;

/** What is open after it. Money for work that is still to come pays that, and is no credit to the owner. */
function whatIsLeft({ direction, party, amount }: QuickCollection): string {
  const { left, credit } = WORDS[direction];
  const { balance, total, planned } = claimOn(party, direction === 'collection');
  const [owed, rest] = [balance - amount, total + planned - amount];
  if (owed >= 0 || (planned && !rest)) return `${left} ${formatWon(Math.max(0, owed))}`;
  if (rest > 0) return `이후 예정 ${formatWon(rest)}`;
  return `${credit} ${formatWon(planned ? -rest : -owed)}`;
}

export function describeCollection(collection: QuickCollection): string {
  const { direction, party, amount, date } = collection;
  const day = date === today() ? '' : `${shortDay(date)} `;
  return `${day}${party} ${WORDS[direction].name} ${formatWon(amount)} 장부에 적기 → ${whatIsLeft(collection)}`;
}

/** False when nothing was booked. */
export function bookCollection(collection: QuickCollection, line: string): boolean {
  const { direction, party, amount, date } = collection;
  const { name } = WORDS[direction];
  const left = whatIsLeft(collection);
  if (!requireFinance(`${name} 등록`) || !mayWriteInScope('shared')) return false;
  const method = (['현금', '카드'] as const).find((each) => each === methodIn(withoutNames(line)));
  const booked = bookEntry({
    direction,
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
    `✓ ${booked.party} ${name} ${formatWon(amount)}을 장부에 적었습니다. ${left}${booked.repeatNote}`,
  );
  return true;
}
