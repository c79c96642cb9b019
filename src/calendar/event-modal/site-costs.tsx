/** The purchases that lower the job's profit, where they may have been made for another job of its client. */
import { toWon } from '../../books/rules/amounts';
import { boughtFor, sharedCostsOf, workOf } from '../../books/site-costs';
import { commitRows, findRow } from '../../core/data/rows';
import { toastWhenSaved } from '../../core/outcome';
import type { CalendarEvent } from '../../core/types';
import { requireFinance } from '../../core/user/rights';
import { shortDay } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { Select } from '../../ui';

/**
 * Both the message after saving and the choices in the list use this, so a job reads the same in
 * each.
 */
const nameOf = (job: CalendarEvent) => `${shortDay(job.start_date)} ${workOf(job)}`;

/**
 * Hands requireFinance the same call again as its callback. The rows are looked up only after that
 * check, so a repeated call reads them anew instead of using old copies.
 */
async function giveTo(jobId: string, purchaseId: string): Promise<void> {
  if (!requireFinance('매입의 연결 현장 변경', () => giveTo(jobId, purchaseId))) return;
  const [job, purchase] = [findRow('cal_events', jobId), findRow('cal_events', purchaseId)];
  // If either id finds no row, nothing is saved and no message appears.
  if (!job || !purchase) return;
  await toastWhenSaved(
    commitRows({ cal_events: [boughtFor(job, purchase)] }, { audit: purchase.title }),
    `✅ ${purchase.client_name} 매입 ${formatWon(toWon(purchase.expense_amount))}을 [${nameOf(job)}]의 원가로 넣었습니다.`,
  );
}

/**
 * For a guess the list gets an extra entry, which is selected instead of this job. The job itself
 * then remains a choice that can be picked, and picking it goes through giveTo like any other.
 */
export function SiteCosts({ job }: { job: CalendarEvent }) {
  const costs = sharedCostsOf(job);
  if (!costs.length) return null;
  return (
    <ul class="evt-site-costs" aria-label="연결 현장 매입">
      {costs.map(({ purchase, sum, jobs, isGuess }) => (
        <li key={purchase.id}>
          <span>
            {shortDay(purchase.start_date)} {purchase.client_name} <b>{formatWon(sum)}</b>
          </span>
          <Select
            aria-label="어느 일정의 매입인가요?"
            title={isGuess ? '날짜가 가까운 일정의 원가로 넣었습니다. 맞는 일정을 고르세요.' : undefined}
            options={[
              ...(isGuess ? [{ value: '', label: `추정: ${nameOf(job)}` }] : []),
              ...jobs.map((each) => ({ value: each.id, label: nameOf(each) })),
            ]}
            value={isGuess ? '' : job.id}
            onChange={(id) => giveTo(id, purchase.id)}
          />
        </li>
      ))}
    </ul>
  );
}
