/**
 * A deposit that was booked by itself is the client's credit until a job uses it. Typed into the job as well, it would
 * count twice, so the form asks.
 */
import { sumOf } from '../../books/rules/amounts';
import { getLedgerData } from '../../books/rules/classify';
import { findLedgerRow, jobsWithDeposit, unspentCredit } from '../../books/rules/ledger/ledgers';
import { changeRows } from '../../core/data/rows';
import { showToast } from '../../core/toast';
import { formatWon } from '../../core/values/money';
import { inBrackets } from '../../core/values/text';
import { askWhichWay } from '../../ui';

export interface ReceivedMoney {
  party: string;
  /** The job, when it is stored. */
  id?: string;
  /** What the job had received in all, and what the user typed. */
  before: number;
  typed: number;
}

export const depositsOf = (party: string, id?: string) =>
  unspentCredit(party, id) + sumOf(jobsWithDeposit(party, id), (row) => row.unallocatedCredit);

export const mayHoldDeposit = ({ party, id, before, typed }: ReceivedMoney): boolean =>
  typed > before && party.trim() !== '' && depositsOf(party, id) > 0;

/** A deposit that was noted on the visit before, say: its money was for the job that is billed now. */
async function useDepositsOfVisits(party: string, id: string | undefined, needed: number): Promise<void> {
  let missing = needed;
  const used = jobsWithDeposit(party, id).filter((row) => {
    const isUsed = missing > 0;
    missing -= row.unallocatedCredit;
    return isUsed;
  });
  if (!used.length) return;
  const ids = used.map(({ id }) => id);
  await changeRows('cal_events', ids, (row) => ({ quote_data: { ...getLedgerData(row), paysOthers: true } }));
}

/**
 * A deposit is easily noted on the visit, and the work billed by an entry of its own: its client would be asked for all of
 * it. Nothing where no deposit waits for a price.
 */
export function visitDepositQuestion(
  party: string,
  amount: number,
  id?: string,
): (() => Promise<boolean>) | undefined {
  const visits = amount > 0 && party.trim() ? jobsWithDeposit(party, id) : [];
  if (!visits.length) return undefined;
  const sum = formatWon(sumOf(visits, (row) => row.unallocatedCredit));
  return async () => {
    const answer = await askWhichWay({
      title: '이 일의 선금인가요?',
      text: `금액이 아직 없는 일정 ${inBrackets(visits[0]!.title)}에 ${party.trim()} 선금 ${sum}이 적혀 있습니다.\n이 일의 선금이면 이번 청구액에서 빠집니다.`,
      choices: { other: '다른 일의 선금', own: '이 일의 선금' },
    });
    if (answer === 'own') await useDepositsOfVisits(party, id, amount);
    return Boolean(answer);
  };
}

/** What the job received besides the client's credit, and whether it uses that. Null when the user doesn't go on. */
export async function askAboutDeposit(
  money: ReceivedMoney,
): Promise<{ received: number; usesCredit: boolean } | null> {
  const { party, id, before, typed } = money;
  const credit = depositsOf(party, id);
  const answer = await askWhichWay({
    title: '이미 적어 둔 돈인가요?',
    text: `장부에 ${party.trim()} 선입금 ${formatWon(credit)}이 따로 적혀 있습니다.\n받은 금액으로 적은 ${formatWon(typed)}에 그 돈이 들어 있나요?`,
    choices: { new: '따로 받은 돈', included: '들어 있음' },
  });
  if (!answer) return null;
  const usesCredit = answer === 'included';
  if (usesCredit) await useDepositsOfVisits(party, id, typed - before - unspentCredit(party, id));
  return { received: usesCredit ? Math.max(before, typed - credit) : typed, usesCredit };
}

/**
 * All that has come in so far, or what came in now: the second part of a payment is easily typed alone. `seen`: what had come
 * in when the form was opened, if a colleague has noted more since. Undefined also when one does so before the answer, which
 * speaks of another sum then.
 */
export async function sumReceived(
  readBefore: () => number,
  typed: number,
  total: number,
  seen: number = readBefore(),
  isSales: boolean = true,
): Promise<number | undefined> {
  const before = readBefore();
  const sum = before + (before > seen && typed > seen ? typed - seen : typed);
  if (!before || !typed || sum > total) return typed;
  const answer = await askWhichWay({
    title: `${isSales ? '받은' : '준'} 돈이 모두 얼마인가요?`,
    text: `이 건에는 이미 ${formatWon(before)}이 ${isSales ? '입금' : '지급'}되어 있습니다.`,
    choices: {
      all: `모두 ${formatWon(typed)}`,
      more: `더 ${isSales ? '받아' : '주어'} 모두 ${formatWon(sum)}`,
    },
  });
  const present = readBefore();
  if (answer && present !== before) {
    showToast(
      `💵 그 사이 ${isSales ? '입금액이' : '지급액이'} ${formatWon(present)}으로 바뀌어 적지 않았습니다. 바뀐 금액을 보고 다시 입력해 주세요.`,
      'warn',
    );
    return undefined;
  }
  return answer && (answer === 'more' ? sum : typed);
}

/** Money that came in by a voucher must not vanish from the books by a smaller figure typed here. */
export function coversVouchers(id: string, received: number): boolean {
  const byVouchers = findLedgerRow(id)?._allocatedByVoucher ?? 0;
  if (received >= byVouchers) return true;
  showToast(
    `수금 전표로 ${formatWon(byVouchers)}이 입금된 건입니다. 그보다 줄이려면 수금 전표를 수정해 주세요.`,
    'warn',
  );
  return false;
}
