/**
 * The contract, quote or bill in the books that a new bill may be a part of, or another price for. A stage of a contract
 * that was billed as a whole, such as its 중도금, is money to collect: billed by itself, the client would owe it twice.
 */

import { eventsBy } from '../../core/data/event-views';
import type { CalendarEvent } from '../../core/types';
import { instant } from '../../core/values/dates';
import { hasSum } from '../../korean/money/amounts';
import { isLaid, isOfTrade, isSupply } from '../../korean/trade-words';
import { COUNTER } from '../../korean/units';
import { resolveParty } from '../party/vendors';
import { sumOf, toWon } from '../rules/amounts';
import { billsStage, isStageBill, namesStage } from '../rules/claims/stages';
import { getLedgerData, isMeasuringVisit, isOffer, partyOf } from '../rules/classify';
import { isPayable } from '../rules/ledger/details';
import { claimOn, getPartyLedger } from '../rules/ledger/ledgers';
import { sumsIn } from './named-sums';
import { LOTS } from './payout';
import { IS_NEW_WORK } from './priced-parts';
import { parseScheduleSmartTitle, workInTitle } from './smart-title';
import { withoutClient } from './title-client';

export interface NewBill {
  party: string;
  /** Its title or memo. */
  text: string;
  amount: number;
}

const isStageOf = ({ party, text, amount }: NewBill) =>
  amount > 0 && party.trim() !== '' && billsStage(text, amount);

/** The contract that this bill seems to be a part of. Who bills each stage by itself has none. */
export const contractOf = (bill: NewBill) =>
  isStageOf(bill)
    ? getPartyLedger(resolveParty(bill.party).name, true).find(
        (row) => isPayable(row) && row.unpaidAmount >= bill.amount && !isStageBill(row),
      )
    : undefined;

/** Where a contract goes on, people write about its money as freely as about new work: "마루 변경으로 30만원". */
const LEAST_CONTRACT = 3_000_000;
/** "오픈 이벤트 현수막" and "베란다 도배" end in work, "마루 변경", "석고보드 40장" and "우레탄 5통" don't. */
function endsInWork(words: readonly string[]): boolean {
  const last = words.findLast((word) => !/^[\dA-Za-z]/.test(word)) ?? '';
  if (words.some((word) => LOTS.test(word))) return false;
  return last === '' || (isOfTrade(last) && (!isSupply(last) || isLaid(last)));
}

/** The words of each item that the title prices. */
function pricedItemsOf({ party, text, amount }: NewBill): string[][] {
  if (amount <= 0 || !party.trim()) return [];
  const parse = parseScheduleSmartTitle(text, party);
  if (parse.hasPrice && parse.items.length > 1) return parse.items.map(({ name }) => name.split(' '));
  // All of its words: an item's name leaves out how it came about, as in "마루 변경으로". Without a price of its own, the
  // user has said that it is billed: "하자보수비 30만원 에이스방수 부담", "간판 450인데 430으로 해주기로".
  return parse.hasPrice || hasSum(text) || sumsIn(text).includes(amount)
    ? [withoutClient(workInTitle(text), party).split(' ')]
    : [];
}

/** Of "현수막 두 장 합쳐서 18만" the pieces are counted up, and no bills. */
const SETTLES_PRICE = new RegExp(
  String.raw`(?:으로|에)\s?(?:해\s?[주줌드]|하기로|합의|확정|끝내|마무리)|네고|(?<![가-힣])(?:최종|(?<!(?:\d|[한두세네])\s?${COUNTER}\s)합(?:쳐|해)서?|총(?:액|금액|공사비)?(?=\s*\d))`,
);

/** The open bill whose money a priced title may be about: "마루 변경으로 30만원", "화장실 최종 450만원", "간판 300만원에 해주기로". */
export function openBillFor(bill: NewBill) {
  const items = pricedItemsOf(bill);
  const isSettled = items.length > 0 && SETTLES_PRICE.test(bill.text);
  if (IS_NEW_WORK.test(bill.text) || (!isSettled && items.every(endsInWork))) return undefined;
  const least = isSettled ? bill.amount / 2 : Math.max(bill.amount, LEAST_CONTRACT);
  const { open } = claimOn(resolveParty(bill.party).name);
  return open.find(({ row }) => row.totalAmount >= least)?.row;
}

const offers = (areInStages: boolean) =>
  eventsBy((event) =>
    !event.is_deleted && isOffer(event) && Boolean(getLedgerData(event).hasStageBills) === areInStages
      ? partyOf(event, true)
      : undefined,
  );
const offersTo = offers(false);
const offersInStages = offers(true);
/** The quotes on the calendar that aren't billed yet, or stage by stage. */
const allOffersTo = (party: string) =>
  [offersTo, offersInStages].flatMap((find) => find(resolveParty(party).name));
export const hasOffer = (party: string): boolean => allOffersTo(party).length > 0;

/** The contract that a bill for one of its stages needn't name. */
export function onlyOfferTo(party: string): CalendarEvent | undefined {
  const [offer, other] = party.trim() ? allOffersTo(party) : [];
  return other ? undefined : offer;
}

/** The client's contract is billed stage by stage, so that its 중도금 pays nothing that he owes besides. */
export const paysNextStage = (text: string, party: string): boolean =>
  namesStage(text) && offersInStages(resolveParty(party).name).length > 0;

/** What nobody has billed yet of a quote that is billed stage by stage. Nothing before its first bill. */
export function restOfStages(offer: CalendarEvent): number {
  const party = resolveParty(partyOf(offer, true)).name;
  const total = toWon(offer.amount);
  const isOnly = offersInStages(party).length < 2;
  const words = withoutClient(workInTitle(offer.title), party).split(/\s+/);
  const bills = getPartyLedger(party, true).filter(
    (row) =>
      isPayable(row) &&
      instant(row.rawEvent.created_at) >= instant(offer.created_at) &&
      (isStageBill(row) || row.totalAmount === total) &&
      (isOnly || words.some((word) => word.length > 1 && row.title.includes(word))),
  );
  return bills.length ? Math.max(0, total - sumOf(bills, (row) => row.totalAmount)) : 0;
}

/** The quote in the calendar whose first stage this bill seems to be: the one with a word of it, or the only one. */
export function offerOf(bill: NewBill): CalendarEvent | undefined {
  if (!isStageOf(bill)) return undefined;
  const offers = offersTo(resolveParty(bill.party).name).filter(({ amount }) => toWon(amount) >= bill.amount);
  const words = bill.text.split(/\s+/).filter((word) => word.length > 1 && !namesStage(word));
  return offers.find(({ title = '' }) => words.some((word) => title.includes(word))) ?? offers[0];
}

/** The quote in the calendar whose work this job of the same price seems to be. */
export const offerAsWhole = ({ party, amount }: NewBill): CalendarEvent | undefined =>
  amount > 0 && party.trim()
    ? offersTo(resolveParty(party).name).find(
        (offer) => toWon(offer.amount) === amount && !isMeasuringVisit(offer.title),
      )
    : undefined;
