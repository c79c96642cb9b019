/** Whether the money that a title names is for a job that is in the books already. */

import type { QuoteItem, VatMode } from '../../core/types';
import { compactName } from '../../core/values/text';
import { isPlace } from '../../korean/trade-words';
import { isWordFor } from '../../korean/vocabulary';
import { getQuoteVatBreakdown } from '../documents/totals';
import type { Share } from '../rules/claims/claims';
import { claimOn } from '../rules/ledger/ledgers';
import { contractOf } from './contracts';
import type { PricedTitle } from './smart-title';

/** "간판" and "욕실공사" may mean the open 돌출간판 and 욕실 리모델링, "간판 시트" is more than that. */
const mayBeSameWork = (name: string, open: string) =>
  name
    .split(' ')
    .every((word) =>
      compactName(open).includes(compactName(word.replace(/(?:공사|시공|설치|작업|[비값])$/, ''))),
    );

/** "간판 150만원 설치" is the visit for the 간판 that was sold for as much. */
const isVisitFor = (name: string, open: string) =>
  name.replace(/ ?(?:설치|시공|작업|마무리)$/, '') === open && name !== open;

const isLabour = isWordFor('labour');
/** "욕실 방수 건 50만원 입금" */
const IS_ABOUT_JOB = /(?:^| )건(?:으로)?$/;
const MONTH = String.raw`(?:\d{1,2}월|이번\s?달|이달|당월|금월|지난\s?달|전월|월말)\s?(?:분|치)?`;
/** "12월분 청구", "월말 정산", "공사대금 청구": it names no new work for sure. */
const BILLS = new RegExp(
  `^(?=.)(?:${MONTH} ?)?(?:대금|청구|정산|마감|합계|총액)?(?: ?(?:청구|대금))?$|청구$`,
);

/** Whether these words stand for jobs that are in the books with their prices. */
export const billsOpenJobs = (work: string, party: string): boolean =>
  BILLS.test(work) && claimOn(party).open.length > 0;

/** What the price comes to: a job may have been billed with VAT on top of what people call its price. */
function sumsOf({ rawSupplySum, vatHint }: PricedTitle): number[] {
  const modes: VatMode[] = vatHint && vatHint !== 'inclusive' ? [vatHint] : ['inclusive', 'exclusive'];
  return modes.map((mode) => getQuoteVatBreakdown(rawSupplySum, mode).grandTotal);
}

type SameWork = (name: string, open: string) => boolean;
const namesWorkOf = (items: PricedTitle['items'], row: Share['row'], isSame: SameWork) =>
  items.every(({ name }) => row.items.some((item) => isSame(name, item.name ?? '')));

/**
 * "302호 누수 13만원 받음" is the money for a job that is in the books, when just that is still owed. So it is when the
 * job was billed with VAT on top of what people call its price, and "간판 10만원 받음" may be a part of 간판 15만원.
 */
export function isOfOpenJob(parse: PricedTitle): boolean {
  const { isPayment, isMeansAlone, isWhole, vendorName, items, receipt } = parse;
  // "간판 100만원 절반 받음" names the whole price.
  const isWholePrice = isWhole || (receipt !== undefined && !('share' in receipt && receipt.share === 1));
  if (!vendorName) return false;
  const { open, later, total } = claimOn(vendorName);
  const sums = sumsOf(parse);
  const areOf = ({ row }: Share, isSame: SameWork) => namesWorkOf(items, row, isSame);
  if (items[0] && items.every(({ name }) => billsOpenJobs(name, vendorName))) return true;
  // "세종빌딩 관리실 30만원 입금" names who has paid, or where the job was, "인건비 80만원 받음" only a part of its price.
  const namesNoWork = ({ name }: QuoteItem) =>
    IS_ABOUT_JOB.test(name) || (!isMeansAlone && (isPlace(name) || isLabour(name)));
  if (parse.isOfContract && open[0]) return true;
  if (isPayment && (open[0] || later[0]) && items[0] && items.every(namesNoWork)) return true;
  // "2차 기성 2000만원" of a contract that was billed as a whole.
  const isStage = (text: string) => sums.some((amount) => contractOf({ party: vendorName, text, amount }));
  if (items.some(({ name }) => isStage(name))) return true;
  if (!isPayment) return open.some((job) => sums.includes(job.row.totalAmount) && areOf(job, isVisitFor));
  return (
    sums.includes(total) ||
    open.some(
      (job) =>
        sums.includes(job.amount) ||
        sums.includes(job.row.totalAmount) ||
        (!isWholePrice && sums[0]! < job.amount && areOf(job, mayBeSameWork)),
    )
  );
}

/** "현수막 10만원 입금" while just that is planned for a later day: it is paid before, and not sold twice. */
export const paysPlannedJob = (parse: PricedTitle): boolean =>
  parse.isPayment &&
  claimOn(parse.vendorName).later.some(
    ({ row, amount }) => sumsOf(parse).includes(amount) && namesWorkOf(parse.items, row, mayBeSameWork),
  );
