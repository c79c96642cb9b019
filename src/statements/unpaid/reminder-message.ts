/** The text that asks a client for what is open. */

import { customerViewOf } from '../../books/customer-view';
import { nameOnPapers } from '../../books/party/namesakes';
import { firmName, getQuoteSupplierConfig } from '../../books/profile';
import { awaitedSince, sumOfShares } from '../../books/rules/claims/claims';
import { instalmentsDue } from '../../books/rules/claims/instalments';
import { claimOn } from '../../books/rules/ledger/ledgers';
import { addressOf, isPrivateCustomer } from '../../books/titles/new-client';
import { findRow } from '../../core/data/rows';
import { daysBetween, shortDay, today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';

export type ReminderTone = 'polite' | 'monthly' | 'overdue';

/**
 * From this many days on, the reminder window starts with the overdue tone and the badge turns to
 * its severest form.
 */
export const LONG_OVERDUE_DAYS = 30;
const MAX_LINES = 8;
const MAX_TITLE = 26;
const RULE = '--------------------------';

/** How long a client's money has been awaited, in days. */
export function longestOverdue(party: string): number {
  // Gives 0 when nothing is open or no first day is found. A first day that is still to come would
  // give a negative number, which is raised to 0.
  const { total, open } = claimOn(party);
  const first = total && awaitedSince(open.map(({ row }) => row));
  return first ? Math.max(0, daysBetween(first, today())) : 0;
}

/**
 * Writes the whole message anew from the books, the firm's profile and today's date, and changes
 * nothing. Callers rely on this when they compare a fresh text with an earlier one to learn
 * whether the sums have moved.
 */
export function buildUnpaidKakaoMessage(party: string, tone: ReminderTone): string {
  const claim = claimOn(party);
  const { total, open, credits } = claim;
  // Splits the claim into what is asked now and what comes later. `later` is taken off the total,
  // `waiting` supplies the lines that explain the difference, and `name`, if there is one,
  // replaces the usual label of the total.
  const turn = instalmentsDue(claim);
  const { bankAccount, telFax } = getQuoteSupplierConfig();
  // A blank account drops the account line below and also its mention in the polite text.
  const account = bankAccount.trim();
  const firm = firmName();
  // The claim is looked up by the party's name in the books, but the greeting uses the name that
  // goes on papers.
  const name = nameOnPapers(party);
  const isPrivate = isPrivateCustomer(name);
  const reader = addressOf(name, isPrivate ? ' 고객님' : ' 담당자님');
  const tel = telFax.trim();
  // The contract's own 잔금 is another sum than what is left of it now.
  const rest = turn.later ? '남은 금액' : '잔금';
  // Lists the first eight open rows. A row that is partly settled also shows its full sum: 300,000
  // open of 500,000 is written as 300,000 with the 500,000 in brackets. The memo names the work,
  // failing that the title of the calendar entry with the same id, and failing that a general
  // phrase.
  const lines = open.slice(0, MAX_LINES).map(({ row: { id, date, projectMemo, totalAmount }, amount }) => {
    const job = findRow('cal_events', id);
    const work = projectMemo || (job && customerViewOf(job).title) || '제작/시공 건';
    // Spreading the string cuts it by code points, so an emoji made of a surrogate pair isn't
    // split in half at the limit.
    const title = [...work].slice(0, MAX_TITLE).join('').trimEnd();
    return `• ${date && `${shortDay(date).replaceAll('-', '/')} `}${title}: ${formatWon(amount)}${amount < totalAmount ? ` (총 ${formatWon(totalAmount)} 중 ${rest})` : ''}`;
  });
  // With 11 open rows, eight are listed and this line stands for the other 3. The count in the
  // heading and the total still cover all of them.
  if (open.length > MAX_LINES) lines.push(`• 외 ${open.length - MAX_LINES}건`);
  const credit = sumOfShares(credits);
  if (credit > 0) lines.push(`• 선입금 차감: -${formatWon(credit)}`);
  for (const [label, sum] of turn.waiting) lines.push(`• ${label}: -${formatWon(sum)}`);

  // The block of sums that the three tones share. With a total of 1,000,000 and 400,000 due later,
  // it asks for 600,000.
  const bill = (heading: string, totalLabel: string) => [
    '',
    `📋 [${heading} (${open.length}건)]`,
    ...lines,
    RULE,
    `💰 ${turn.name || totalLabel}: ${formatWon(total - turn.later)}`,
    ...(account ? [`🏦 입금계좌: ${account}`] : []),
    '',
  ];
  const phone = (label: string) => (tel ? [`📞 ${label}: ${tel}`] : []);
  const texts: Record<ReminderTone, string[]> = {
    polite: [
      `안녕하세요, ${reader}. ${firm}입니다 😊`,
      `진행해 드렸던 작업 건 관련하여 정산 내역${account ? '과 입금 계좌' : ''} 안내드립니다.`,
      ...bill('진행 내역', '정산 요청 금액'),
      '확인 부탁드리며, 항상 찾아주셔서 감사드립니다! 오늘도 좋은 하루 되세요 🙏',
      ...phone(firm),
    ],
    monthly: [
      `[${firm} 정산 내역 안내]`,
      '',
      `안녕하세요, ${reader}. ${firm}입니다.`,
      '항상 믿고 맡겨주셔서 진심으로 감사드립니다.',
      '',
      '장부 마감 정산 차 현재 미입금 내역 안내드리오니 확인 부탁드립니다.',
      ...bill('정산 대상 내역', '미정산 합계'),
      '세금계산서 발행이나 거래명세표가 필요하시면 언제든 말씀해 주세요. 감사합니다!',
      ...phone('문의'),
    ],
    overdue: [
      `[${firm} 미결제 대금 확인 요청 안내]`,
      '',
      `안녕하세요, ${isPrivate ? reader : addressOf(name, ' 대표님(담당자님)')}. ${firm}입니다.`,
      '바쁘신 일정 중에 번거롭게 해드려 죄송합니다.',
      '',
      '다름이 아니라 아래 진행 건의 입금 내역이 아직 확인되지 않아 조심스레 안내 말씀드립니다.',
      ...bill('미수 내역 안내', '미입금 잔액'),
      '혹시 이미 입금하셨거나 착오가 있다면 말씀 부탁드리며, 확인 후 편하실 때 처리해 주시면 감사하겠습니다. 좋은 하루 보내세요!',
      ...phone('연락처'),
    ],
  };
  // A tone that isn't among the three, which the types can't rule out at run time, falls back to
  // the polite text.
  return (texts[tone] ?? texts.polite).join('\n');
}
