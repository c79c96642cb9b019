/**
 * The same work is easily billed twice: its order is photographed, or its sale typed into the ledger, and the work
 * itself is planned in the calendar with its price. The forms ask before the client owes it again.
 */

import { toWon } from '../../books/rules/amounts';
import { billsStage, namesRest } from '../../books/rules/claims/stages';
import { ledgerSideOf } from '../../books/rules/classify';
import { unspentCredit } from '../../books/rules/ledger/ledgers';
import { sameSaleOf } from '../../books/rules/repeats';
import { contractOf, type NewBill, openBillFor } from '../../books/titles/contracts';
import type { CalendarEvent } from '../../core/types';
import { formatWon } from '../../core/values/money';
import { inBrackets } from '../../core/values/text';
import { confirmAction } from '../../ui';
import { visitDepositQuestion } from './deposit-question';
import { isBilledBesides, offerQuestion } from './stage-question';

interface DatedBill extends NewBill {
  date: string;
  /** Typed into the calendar, not into the ledger. */
  isJob?: boolean;
  /** The job's, where it may be stored. */
  id?: string;
  /** What is noted with it as received: the form then asks whether that is a deposit which is known already. */
  received?: number;
}

/**
 * The rest of a contract, typed without its deposit, would be lowered by that deposit once more. Asks about a bill or a
 * purchase for which that may be so.
 */
export function restQuestion(
  { party, text, amount }: NewBill,
  isSales = true,
): (() => Promise<boolean>) | undefined {
  const credit =
    namesRest(text) && party.trim() && billsStage(text, amount) ? unspentCredit(party, '', isSales) : 0;
  if (!credit) return undefined;
  const inBooks = `장부에 [${party.trim()}] ${isSales ? '선입금' : '선지급금'} ${formatWon(credit)}이 있고, 저장하면 저절로 빠집니다.`;
  return () =>
    confirmAction({
      title: '선금을 이미 뺀 금액인가요?',
      text: `${inBooks}\n이 ${formatWon(amount)}이 선금을 이미 뺀 잔금이면, 내역에서 '잔금'을 지우고 빼기 전 금액 ${formatWon(amount + credit)}을 적어 주세요.`,
      confirmLabel: '그대로 등록',
    });
}

/** Nothing for most bills, which are booked at once. The answer is false when the user goes back to the form. */
export function billingQuestion(bill: DatedBill): (() => Promise<boolean>) | undefined {
  const askIfBilled = billedQuestion(bill);
  const askAboutDeposit = bill.received ? undefined : visitDepositQuestion(bill.party, bill.amount, bill.id);
  if (!askIfBilled || !askAboutDeposit) return askIfBilled ?? askAboutDeposit;
  return async () => (await askIfBilled()) && askAboutDeposit();
}

function billedQuestion(bill: DatedBill): (() => Promise<boolean>) | undefined {
  const askAboutOffer = offerQuestion(bill);
  if (askAboutOffer) return askAboutOffer;
  const contract = contractOf(bill) ?? (bill.isJob ? openBillFor(bill) : undefined);
  if (contract) return () => isBilledBesides(bill, contract);
  const rest = restQuestion(bill);
  if (rest) return rest;
  const sale = sameSaleOf(bill);
  if (!sale) return undefined;
  const [party, amount] = [bill.party.trim(), formatWon(bill.amount)];
  const text = bill.isJob
    ? `장부에 [${party}] ${sale.date} 매출 ${amount}이 이미 있습니다.\n그 매출의 작업 일정이면 청구액을 0으로 고쳐 저장해 주세요. 그대로 저장하면 ${amount}을 한 번 더 청구합니다.`
    : `달력의 ${sale.date} 일정 ${inBrackets(sale.title)}에 ${amount}이 이미 청구되어 있습니다.\n같은 일이면 장부에 또 적지 않아도 됩니다. 그대로 저장하면 ${amount}을 한 번 더 청구합니다.`;
  return () => confirmAction({ title: '이미 적은 매출인가요?', text, confirmLabel: '따로 더 청구' });
}

/** The question about a job that wasn't typed into its form, but said or written in a line. */
export function questionOnJob(job: CalendarEvent): (() => Promise<boolean>) | undefined {
  const { id, client_name, title, start_date: date } = job;
  return ledgerSideOf(job) === 'sales'
    ? billingQuestion({
        ...{ id, party: client_name ?? '', text: title, date, isJob: true },
        ...{ amount: toWon(job.amount), received: toWon(job.paid_amount) },
      })
    : undefined;
}
