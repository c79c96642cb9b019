import { isOffer } from '../../books/rules/classify';
import { noteOnRepeatedBill, noteOnSameSum } from '../../books/rules/repeats';
import { noteOnSurplus } from '../../books/rules/settlement/surplus';
import { today } from '../../core/values/dates';
import { inBrackets } from '../../core/values/text';
import { keepsItsMoney } from './job';
import type { JobChange } from './job-change';

function noteOnNewJob({ job, quote, doc: { date } }: JobChange, plannedOn?: string): string {
  // An accepted quote seldom has a day for its work yet, and would count as undone tomorrow.
  const advice = quote && date === today() ? ' 작업일이 정해지면 일정을 그날로 옮겨 주세요.' : '';
  const repeated = noteOnRepeatedBill(job) || noteOnSameSum(plannedOn, date);
  return `내역이 달력(${date})과 통합 장부에 등록되었습니다!${advice}${repeated}`;
}

/** What the user hears of the saved job. `plannedOn`: a colleague has planned the same work with its price on that day. */
export function noteOnSave(change: JobChange, plannedOn?: string): string {
  const { job, stored, doc } = change;
  const name = `💾 ${inBrackets(job.title)}`;
  if (isOffer(job) && !(stored && isOffer(stored)))
    return `${name} 견적이 달력(${doc.date})에 등록되었습니다. 청구하기 전까지 미수금에 들어가지 않습니다.`;
  if (!stored) return `${name} ${noteOnNewJob(change, plannedOn)}`;
  const keepsPayment = doc.paymentStatus === doc.loadedPaymentStatus && !keepsItsMoney(stored);
  const surplus = keepsPayment ? noteOnSurplus(stored, job, stored.paid_amount) : '';
  return `${name} 일정 및 견적·거래명세 내역이 업데이트되었습니다!${surplus}`;
}
