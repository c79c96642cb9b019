/**
 * What was bought for a job may be in the job's cost and stand in the purchase ledger as well. Each shows it, and
 * whatever adds up both takes it off once. A captured receipt is known to be the purchase; of a cost that was typed,
 * only the user knows.
 */
import { derived } from '../../core/data/derived';
import { eventsWhere, perEvent } from '../../core/data/event-views';
import type { CalendarEvent } from '../../core/types';
import { orderInMessage } from '../../korean/chat';
import { findAmounts } from '../../korean/money/amounts';
import { findVat } from '../../korean/money/vat';
import { withoutLegalForm } from '../../korean/names/parties';
import { withSpacedDoors } from '../../korean/names/residents';
import { isTooLong } from '../../korean/read-once';
import { withSpaces } from '../../korean/spacing';
import { wordsLeft } from '../../korean/text';
import { isAct, isForAnyJob, isNobody } from '../../korean/trade-words';
import { isWordFor } from '../../korean/vocabulary';
import { resolveParty } from '../party/vendors';
import { sumOf, toWon } from './amounts';
import { getLedgerData, hasOwnMoneyForm, ledgerSideOf, withLedgerData } from './classify';
import { isPayable, titleWithoutTag } from './ledger/details';
import { findLedgerRow, getPartyLedger } from './ledger/ledgers';
import type { CostReceipt } from './types';

type Test = (event: CalendarEvent) => boolean;

/** What a sum of costs and purchases holds. */
export interface Scope {
  isInPeriod: Test;
  /** Of any day: a client's events, say. By default all. */
  isIncluded?: Test;
}
export const ALL: Test = () => true;

export const costReceiptsOf = (job: CalendarEvent) => getLedgerData(job).costReceipts ?? [];
export const includedIn = (job: CalendarEvent) => costReceiptsOf(job).filter(({ isSeparate }) => !isSeparate);

/** Jobs whose cost the user has compared with purchases. */
export const jobsWithAnswers = eventsWhere((event) => !event.is_deleted && costReceiptsOf(event).length > 0);
const jobsWithReceipts = eventsWhere((event) => !event.is_deleted && includedIn(event).length > 0);

function purchaseOf({ purchaseId, party, date, total }: CostReceipt, taken: ReadonlyMap<string, unknown>) {
  const rows = purchaseId
    ? [findLedgerRow(purchaseId)].filter((row) => row !== undefined)
    : getPartyLedger(resolveParty(party).name, false).filter(
        (row) => row.date === date && row.totalAmount === total,
      );
  return rows.find((row) => isPayable(row) && !taken.has(row.id));
}

/** The purchases that jobs hold in their cost, and how much of each. */
export function purchasesInJobs(isIncluded: Test): Map<string, { purchase: CalendarEvent; sum: number }> {
  const found = new Map<string, { purchase: CalendarEvent; sum: number }>();
  for (const job of jobsWithReceipts().filter(isIncluded)) {
    let rest = toWon(job.expense_amount);
    for (const receipt of includedIn(job)) {
      const row = purchaseOf(receipt, found);
      if (!row) continue;
      const sum = Math.min(rest, receipt.total, row.totalAmount);
      found.set(row.id, { purchase: row.rawEvent, sum });
      rest -= sum;
    }
  }
  return found;
}

const purchasesInAllJobs = derived(['cal_events', 'cal_clients'], () => purchasesInJobs(ALL));
/** How much of this purchase stands in the cost of a job, too. */
export const costHeldInJobs = (purchaseId: string): number => purchasesInAllJobs().get(purchaseId)?.sum ?? 0;

/** Such a purchase counts once, with its job: in the job's month, whenever the material was delivered. */
export const costsCountedTwice = ({ isInPeriod, isIncluded = ALL }: Scope): number =>
  sumOf([...purchasesInJobs(isIncluded).values()], ({ purchase, sum }) =>
    isIncluded(purchase) && isInPeriod(purchase) ? sum : 0,
  );

export const hasCosts = (event: CalendarEvent) =>
  !event.is_deleted &&
  toWon(event.expense_amount) > 0 &&
  !hasOwnMoneyForm(event) &&
  ledgerSideOf(event) !== 'purchase';
export const jobsWithCosts = eventsWhere(hasCosts);

/** What was typed as the cost of jobs, also of those that nobody pays for. */
export const costsOfJobs = ({ isInPeriod, isIncluded = ALL }: Scope): number =>
  sumOf(jobsWithCosts().filter(isInPeriod).filter(isIncluded), (job) => toWon(job.expense_amount));

export const wordsOf = (text: string) =>
  withSpacedDoors(withoutLegalForm(text)).match(/[\p{L}\p{N}]{2,}/gu) ?? [];

const isAboutMoney = isWordFor(
  ...(['deposit', 'stage', 'rest', 'transfer', 'receive', 'means', 'came', 'pay'] as const),
  ...(['credit', 'owed', 'unpaid', 'discount'] as const),
);
/**
 * Also the goods in words without a space between them: "돌출간판제작 자재" is for the job "돌출간판 제작". What is done with them stays
 * out, for many a job is called 제작.
 */
export function wordsWithParts(text: string, { start_date, client_name }: CalendarEvent): string[] {
  const spaced = isTooLong(text) ? '' : withSpaces(text, start_date, client_name ? [client_name] : []);
  const parts = wordsOf(spaced).filter((word) => !isAct(word));
  const words: readonly string[] = wordsOf(text);
  // "거실 장판" is for the job "거실장판", too.
  const joined = words.slice(1).map((word, at) => words[at] + word);
  return [...new Set([...words, ...parts, ...joined])];
}

/** The words of a title without those about its price: "간판 180만원 (부가세 별도) 계약금 이체" has the one 간판. */
const textOfWork = ({ title }: CalendarEvent) => {
  const order = orderInMessage(titleWithoutTag(title));
  return wordsLeft(order, [...findVat(order), ...findAmounts(order)]);
};
export const wordsOfWork = perEvent((event): readonly string[] =>
  wordsOf(textOfWork(event)).filter((word) => !isAboutMoney(word)),
);
/** Only to tell a customer's jobs apart. */
export const goodsWordsOf = perEvent((event): readonly string[] =>
  wordsWithParts(textOfWork(event), event).filter((word) => !isAboutMoney(word)),
);

/** The words of a job's title that may name its site: no goods, no rooms, no sizes. */
export const siteWordsOf = perEvent((event): readonly string[] =>
  wordsOfWork(event).filter((word) => !/^\d/.test(word) && !isNobody(word) && !isForAnyJob(word)),
);
/** How long before and after a job its material may be bought. */
export const DAYS_AROUND = 31;

/** The job with the user's answer: its cost holds these purchases, or they are money apart from it. */
export const withCostAnswer = (
  job: CalendarEvent,
  purchases: readonly CalendarEvent[],
  isSeparate: boolean,
): CalendarEvent =>
  withLedgerData(job, {
    costReceipts: [
      ...costReceiptsOf(job),
      ...purchases.map((event) => ({
        party: event.client_name ?? '',
        date: event.start_date,
        total: toWon(event.expense_amount),
        purchaseId: event.id,
        ...(isSeparate && { isSeparate }),
      })),
    ],
  });
