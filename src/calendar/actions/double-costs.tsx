/** Asks whether the cost that was typed into a job is money that the purchase ledger holds, too. */

import { costOfPurchases, type LikelyDouble, likelyDoublesOf } from '../../books/double-costs';
import { toWon } from '../../books/rules/amounts';
import { withCostAnswer } from '../../books/rules/job-costs';
import { titleWithoutTag } from '../../books/rules/ledger/details';
import { commitRows, findRow } from '../../core/data/rows';
import { toastWhenSaved } from '../../core/outcome';
import type { CalendarEvent } from '../../core/types';
import { hasFinancePermission, requireFinance } from '../../core/user/rights';
import { formatWon } from '../../core/values/money';
import { inBrackets } from '../../core/values/text';
import { askWhichWay } from '../../ui';
import { askForSite } from './site-question';

const Question = ({ job, purchases }: LikelyDouble) => (
  <>
    {`${inBrackets(job.title)} 일정에 적은 원가 ${formatWon(toWon(job.expense_amount))}에 이 매입이 들어 있나요?\n\n`}
    {purchases.map(
      (event) =>
        `• ${event.start_date} ${formatWon(toWon(event.expense_amount))} ${titleWithoutTag(event.title)}\n`,
    )}
    {'\n들어 있으면 순수익에서 한 번만 뺍니다.'}
  </>
);

/** False when the user doesn't go on. */
async function ask({ job, purchases }: LikelyDouble): Promise<boolean> {
  const answer = await askWhichWay({
    title: '같은 비용인가요?',
    text: <Question job={job} purchases={purchases} />,
    choices: {
      ...(purchases.length > 1 && { each: '하나씩 확인' }),
      separate: '따로 든 비용',
      included: '들어 있음',
    },
  });
  if (!answer) return false;
  if (answer === 'each') {
    for (const purchase of purchases) if (!(await ask({ job, purchases: [purchase] }))) return false;
    return true;
  }
  const current = findRow('cal_events', job.id);
  if (!current) return true;
  const isSeparate = answer === 'separate';
  const sum = formatWon(costOfPurchases(purchases));
  await toastWhenSaved(
    commitRows({ cal_events: [withCostAnswer(current, purchases, isSeparate)] }, { audit: job.title }),
    isSeparate ? `✅ ${sum}은 따로 든 비용으로 둡니다.` : `✅ ${sum}을 지출에서 한 번만 셉니다.`,
  );
  return true;
}

export async function askAboutDoubleCosts(doubles: readonly LikelyDouble[]): Promise<void> {
  if (!requireFinance('원가 확인', () => askAboutDoubleCosts(doubles))) return;
  for (const double of doubles) if (!(await ask(double))) return;
}

/**
 * Call it once a purchase, or the cost of a job, is booked: nobody may have said for whose job it was, and the other one of
 * the two may have been booked before.
 */
export async function askAboutCost(event: CalendarEvent): Promise<void> {
  if (!toWon(event.expense_amount) || !hasFinancePermission()) return;
  await askForSite(event);
  await askIfBookedTwice(event);
}

/** The same for a purchase whose site was asked for before it was booked. */
export async function askIfBookedTwice(event: CalendarEvent): Promise<void> {
  if (toWon(event.expense_amount) && hasFinancePermission())
    await askAboutDoubleCosts(likelyDoublesOf(event));
}
