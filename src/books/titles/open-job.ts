/** Whether the money that a title names is for a job that is in the books already. */

import type { QuoteItem, VatMode } from '../../core/types';
import { today } from '../../core/values/dates';
import { compactName } from '../../core/values/text';
import { wordsLeft } from '../../korean/text';
import { isBookWord } from '../../korean/trade-words';
import { getQuoteVatBreakdown } from '../documents/totals';
import { type Claim, type Share, sumOfShares } from '../rules/claims/claims';
import { isOwed } from '../rules/claims/instalments';
import { claimOn } from '../rules/ledger/ledgers';
import { contractOf } from './contracts';
import { isOfMonths, monthsIn } from './months';
import { hasProduct, namesGoods } from './priced-parts';
import { type PricedTitle, titleWithSpaces, workInTitle } from './smart-title';
import { IS_CLAIMED } from './spending';
import { withoutClient } from './title-client';
import { OF_ANYTHING } from './unsaid-sum';

/** "간판" and "욕실공사" may mean the open 돌출간판 and 욕실 리모델링, "간판 시트" is more than that, and "간판 교체하고" isn't. */
const mayBeSameWork = (name: string, open: string) =>
  name
    .split(' ')
    .filter((word, at) => !at || !word.endsWith('고'))
    .every((word) =>
      compactName(open).includes(compactName(word.replace(/(?:공사|시공|설치|작업|건으로|[비값건])$/, ''))),
    );

const MONTH = String.raw`(?:\d{1,2}월|이번\s?달|이달|당월|금월|지난\s?달|전월|월말)\s?(?:분|치)?`;
/** "12월분 청구", "월말 정산", "공사대금 청구": it names no new work for sure. */
const BILLS = new RegExp(
  `^(?=.)(?:${MONTH} ?)?(?:대금|청구|정산|마감|합계|총액)?(?: ?(?:청구|대금))?$|청구$`,
);

/** Whether these words stand for jobs that are in the books with their prices. A bill does so only with one of these sums. */
export const billsOpenJobs = (work: string, party: string, billed?: readonly number[]): boolean =>
  BILLS.test(work) &&
  (billed ? billed.some((sum) => isOwed(claimMeant(work, party), sum)) : claimOn(party).open.length > 0);

/** What the price comes to: a job may have been billed with VAT on top of what people call its price. */
function sumsOf({ rawSupplySum, vatHint }: PricedTitle): number[] {
  const modes: VatMode[] = vatHint && vatHint !== 'inclusive' ? [vatHint] : ['inclusive', 'exclusive'];
  return modes.map((mode) => getQuoteVatBreakdown(rawSupplySum, mode).grandTotal);
}

const namesWorkOf = (items: readonly Pick<QuoteItem, 'name'>[], row: Share['row']) =>
  items.every(({ name }) => row.items.some((item) => mayBeSameWork(name, item.name ?? '')));

/** 공사대금, 제작비 */
const OF_ANY_WORK = /^(?:공사|시공|제작|작업|설치|인쇄|납품)(?:비용?|대금|값)$/;
/** The 현수막 of "11월 현수막 22만원 계산서 발행": the work that a claim names. */
export function workClaimed(text: string, party: string): string[] {
  const said = withoutClient(workInTitle(text), party).replace(IS_CLAIMED, '');
  return wordsLeft(said, monthsIn(said, today()))
    .split(/[\s,/+]+/)
    .map((word) => word.replace(/(?:과|와|이?랑|하고)$/, ''))
    .filter(
      (word) => !BILLS.test(word) && !isBookWord(word) && !OF_ANYTHING.test(word) && !OF_ANY_WORK.test(word),
    )
    .filter((word) => hasProduct(word.replace(/[값대]$/, '')));
}

/** What is open of the work and the month that a claim names; nothing where it says 추가. */
export function claimMeant(text: string, party: string): Claim {
  const claim = claimOn(party);
  const months = monthsIn(text, today());
  const work = workClaimed(text, party).map((name) => ({ name }));
  // 간판과 메뉴판 333만원: one invoice for several jobs
  const names = (row: Share['row']) => work.some((one) => namesWorkOf([one], row));
  const isAllOpen = work.every((one) => claim.open.some(({ row }) => namesWorkOf([one], row)));
  const open =
    text.includes('추가') || !isAllOpen
      ? []
      : claim.open.filter(
          ({ row }) => isOfMonths(months, row) && (!work[0] || / 외 /.test(text) || names(row)),
        );
  return open.length === claim.open.length ? claim : { ...claim, open, total: sumOfShares(open) };
}

/**
 * "302호 누수 13만원 받음" is the money for a job that is in the books, when just that is still owed. So it is when the
 * job was billed with VAT on top of what people call its price, and "간판 10만원 받음" may be a part of 간판 15만원.
 */
export function isOfOpenJob(parse: PricedTitle): boolean {
  const { isPayment, isWhole, vendorName, items, receipt } = parse;
  const { open, later, total } = claimOn(vendorName);
  if (!vendorName || (!open[0] && !later[0])) return false;
  // "45만원 중 20만원 입금": more likely of what he owes than of a sale of today.
  if (receipt !== undefined && !items.some(({ name }) => namesGoods(titleWithSpaces(name)))) return true;
  if (parse.changesOrder) return true;
  const sums = sumsOf(parse);
  // "셔터 공사비 반만 들어왔어 90만원": of a bill that is twice as much
  const share = receipt && 'share' in receipt ? receipt.share : 1;
  if (share < 1 && open.some(({ amount }) => Math.round(amount * share) === sums[0])) return true;
  // "2차 기성 2000만원" of a contract that was billed as a whole.
  const isStage = (text: string) => sums.some((amount) => contractOf({ party: vendorName, text, amount }));
  const isOfBooks = ({ name }: QuoteItem) =>
    billsOpenJobs(name, vendorName, parse.isClaimed && sums) || isStage(name);
  if (parse.isOfContract || items.some(isOfBooks)) return true;
  // "하늘카페 5만원" names no work, and just that is owed.
  const namesNoThing = items.every(({ name }) => name === '매출 내역');
  // "간판 150만원 설치" is the visit for the 간판 that was sold for as much.
  const isVisitFor = (row: Share['row']) =>
    namesWorkOf(items, row) && items.every(({ name }) => row.items.every((item) => item.name !== name));
  if (!isPayment)
    return open.some(({ row, amount }) =>
      namesNoThing ? sums.includes(amount) : sums.includes(row.totalAmount) && isVisitFor(row),
    );
  // "간판 100만원 절반 받음" names the whole price.
  const isWholePrice = isWhole || (receipt !== undefined && !('share' in receipt && receipt.share === 1));
  return (
    sums.includes(total) ||
    open.some(
      ({ amount, row }) =>
        sums.includes(amount) ||
        sums.includes(row.totalAmount) ||
        (!isWholePrice && sums[0]! < amount && namesWorkOf(items, row)),
    )
  );
}

/** "현수막 10만원 입금" while just that is planned for a later day: it is paid before, and not sold twice. */
export const paysPlannedJob = (parse: PricedTitle): boolean =>
  parse.isPayment &&
  claimOn(parse.vendorName).later.some(
    ({ row, amount }) => sumsOf(parse).includes(amount) && namesWorkOf(parse.items, row),
  );
