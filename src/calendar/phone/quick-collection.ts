/** Money for what is in the books already, told on the quick line: "하늘카페 78만원 입금", "대성목재 45만원 송금". */
import { isAdvance, isSalesDirection, isSettlement } from '../../books/documents/directions';
import { bookEntry } from '../../books/entries';
import { claimOn } from '../../books/rules/ledger/ledgers';
import { purposesOf } from '../../books/rules/purpose';
import type { EnrichedStatement } from '../../books/rules/types';
import type { MoneyOption } from '../../books/titles/money';
import { nameOfMoney } from '../../books/titles/money-name';
import { withoutNames } from '../../books/titles/title-client';
import { withoutDeduction } from '../../books/titles/told-sums';
import { mayWriteInScope } from '../../books/visibility';
import { toastWhenSaved } from '../../core/outcome';
import { refuse } from '../../core/refuse';
import { requireFinance } from '../../core/user/rights';
import { shortDay, today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { partNamedIn } from '../../korean/money/breakdowns';
import { methodNotByBank } from '../../korean/money/payment-methods';
import { confirmAction } from '../../ui';
import { partyMeant, payerOf } from '../actions/party-question';
import { labelsOf } from '../automatics/money-choice';
import { voucherOf } from '../automatics/open-money';
import { dayUnlessToday } from './quick-expense';

/**
 * Taken from what voucherOf returns, without its empty result, so callers must rule that out
 * first.
 */
type Voucher = NonNullable<ReturnType<typeof voucherOf>>;

/**
 * Wording by direction: `left` is for what stays open, `credit` for what goes beyond it. Under
 * sales and purchase stand balances carried over from before, not new trade.
 */
const WORDS = {
  collection: { name: '수금', left: '남은 미수', credit: '선입금' },
  payment: { name: '지급', left: '남은 미지급', credit: '선지급' },
  prepaid_in: { name: '선입금', left: '남은 미수', credit: '선입금' },
  prepaid_out: { name: '선지급', left: '남은 미지급', credit: '선지급' },
  sales: { name: '이월 미수', left: '미수', credit: '선입금' },
  purchase: { name: '이월 미지급', left: '미지급', credit: '선지급' },
} as const;

/** What is open after it. Money for work that is still to come pays that, and is no credit to the owner. */
function whatIsLeft({ direction, party, sum }: Voucher): string {
  const { left, credit } = WORDS[direction];
  const isCarried = direction === 'sales' || direction === 'purchase';
  const { balance, total, planned } = claimOn(party, isSalesDirection(direction));
  // A carried balance adds to the claim where a payment lowers it: 100,000 open and 50,000 carried
  // gives 150,000.
  const moved = isCarried ? -sum : sum;
  // `owed` is what stays due now; `rest` also counts work still planned.
  const [owed, rest] = [balance - moved, total + planned - moved];
  // Say nothing is due and 500,000 is planned. Paying 500,000 makes `owed` negative but `rest` 0,
  // so 0 is shown as left and not a credit.
  if (owed >= 0 || (planned && !rest)) return `${left} ${formatWon(Math.max(0, owed))}`;
  // In the same case, paying 200,000 leaves 300,000 of planned work to pay.
  if (rest > 0) return `이후 예정 ${formatWon(rest)}`;
  // Paying 600,000 there leaves a credit of 100,000, only what exceeds the plan. With nothing
  // planned, the whole overshoot of `owed` is credit.
  return `${credit} ${formatWon(planned ? -rest : -owed)}`;
}

/** `shownDay`: the one whose form or sheet is open. On a day to come the money still counts today. */
export function describeVoucher(voucher: Voucher, shownDay = today()): string {
  const { direction, party, sum, date } = voucher;
  const isToday = date === today();
  // Today's date goes unsaid unless a later day is on show, where the reader could take the money
  // for that day's.
  const day = isToday ? (shownDay > date ? '오늘 ' : '') : `${shortDay(date)} `;
  return `${day}${party} ${WORDS[direction].name} ${formatWon(sum)} → ${whatIsLeft(voucher)}`;
}

/** What a form books when it is saved. */
export function describePayment(payment: MoneyOption, shownDay: string): string {
  // Not every option makes a voucher; one that doesn't is described by its party and label.
  const voucher = voucherOf(payment, shownDay);
  return voucher ? describeVoucher(voucher, shownDay) : `${payment.party} ${labelsOf([payment])[0]}`;
}

/** An advance may come from somebody new. */
function partyOfVoucher({ direction, party, sum }: Voucher): Promise<string | undefined> | string {
  // Only collections and advances go through a question about the party; other directions keep the
  // name they came with. An undefined answer stops the booking.
  if (direction === 'collection') return payerOf(party, sum);
  return isAdvance(direction) ? partyMeant(party) : party;
}

/** Money that may be told of a second time, some days later or by a colleague. */
function notedAs({ direction, party, sum, date }: Voucher, line: string) {
  const isSales = isSalesDirection(direction);
  const [first] = purposesOf({ party, isSales, sum, date, isMoved: true, names: nameOfMoney(line) });
  // Only the first purpose found counts, and only if it is a row already noted.
  return first?.is === 'noted' ? first.row : undefined;
}

const isOtherThan = ({ vendorName, date }: EnrichedStatement, sum: number) =>
  confirmAction({
    title: '이미 적은 돈인가요?',
    text: `장부에 [${vendorName}] ${shortDay(date)} ${formatWon(sum)}이 이미 있습니다. 그 돈이면 취소해 주세요.`,
    confirmLabel: '다른 돈입니다',
  });

/** False when nothing was booked. `typed` is noted in the books. */
export async function bookVoucher(voucher: Voucher, line: string, typed = line): Promise<boolean> {
  const { direction, sum, date, paysFor } = voucher;
  const { name } = WORDS[direction];
  // Rights are checked before the first question, so nobody answers for an entry they may not
  // make.
  if (!requireFinance(`${name} 등록`) || !mayWriteInScope('shared')) return false;
  const party = await partyOfVoucher(voucher);
  if (party === undefined) return false;
  // The search uses the party just settled, which may differ from the one in the voucher.
  const noted = isSettlement(direction) ? notedAs({ ...voucher, party }, line) : undefined;
  if (noted && !(await isOtherThan(noted, sum))) return false;
  // whatIsLeft subtracts the sum itself, so it has to read the claim before bookEntry; afterwards
  // the sum would count twice.
  const left = whatIsLeft({ ...voucher, party });
  // Names are taken out first, so that a word within one isn't read as a way of paying.
  const method = methodNotByBank(withoutNames(line));
  const { deduction } = withoutDeduction(line);
  const booked = bookEntry({
    direction,
    party,
    amount: sum,
    date,
    ...(direction === 'sales' || direction === 'purchase'
      ? { items: [{ name: '전기이월' }] }
      : method && { payMethod: method }),
    ...(isSettlement(direction) && { memo: partNamedIn(line) }),
    ...(paysFor && { data: { paysFor } }),
    // The typed line goes below the description that the entry already has, and doesn't replace
    // it.
    columns: ({ description }) => ({ description: `${description}\n${typed.trim()}` }),
  });
  if ('problem' in booked) return refuse(booked.problem);
  // Whoever has just confirmed that this is other money isn't told of the repeat again.
  const note = noted ? '' : booked.repeatNote;
  // Only `sum` is booked. The reduction told in the line is left to the user, and the toast says
  // so.
  const lowered = deduction ? `. 깎아 준 ${formatWon(deduction)}은 청구한 거래를 열어 따로 줄여 주세요` : '';
  // The toast follows the outcome of saving without being awaited, so the true returned below
  // means that the entry was accepted, not that it is already stored.
  void toastWhenSaved(
    booked.outcome,
    `✓ ${booked.party} ${name} ${formatWon(sum)}을 ${dayUnlessToday(date)}장부에 적었습니다. ${left}${lowered}${note && '.'}${note}`,
  );
  return true;
}
