/** What a title names besides the price of its job: money that may have come in, and what the job costs the firm. */

import { findAmounts } from '../../korean/money/amounts';
import { findVerbs } from '../../korean/verbs';
import type { MoneyOption } from './money';
import { sumOfOwnCosts } from './own-costs';
import { namesAllParts, parseScheduleSmartTitle, receivedOf } from './smart-title';

/** "90만원 중 40 받음" is most likely 40만원. */
function bareReceipt(title: string): number {
  const said = findVerbs(title).find(({ verb, mood }) => verb === 'receive' && mood === 'done');
  const figure = said && /(?<![\d-])\d+(?=\s*$)/.exec(title.slice(0, said.start));
  return Number(figure?.[0] ?? 0) * 10_000;
}

/** What may have come in for a job of that price; 0 when only the user knows how much. A deposit needn't have come yet. */
function receivedIn(title: string, client: string, price: number): number | undefined {
  const parse = parseScheduleSmartTitle(title, client);
  if (!parse.hasPrice) return undefined;
  if (!parse.receipt && namesAllParts(title, parse.rawSupplySum)) return undefined;
  const deposit = findAmounts(title).find(({ role }) => role === 'deposit')?.value;
  const sum = receivedOf(parse.receipt, price) || deposit || bareReceipt(title);
  if (sum) return Math.min(sum, price);
  return parse.isPayment ? (parse.isPart ? 0 : price) : undefined;
}

interface PricedJob {
  title: string;
  client: string;
  amount: number;
  paidAmount: number;
  expenseAmount: number;
}

export function moneyBeside({ title, client, amount, paidAmount, expenseAmount }: PricedJob): MoneyOption[] {
  const received = paidAmount ? undefined : receivedIn(title, client, amount);
  const cost = expenseAmount ? 0 : sumOfOwnCosts(title);
  return [
    ...(received === undefined ? [] : [{ kind: 'paid' as const, sum: received, party: client }]),
    ...(cost ? [{ kind: 'spent' as const, sum: cost, party: client }] : []),
  ];
}
