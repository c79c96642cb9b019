/**
 * Money on account: "서가람 계약금 200만 받음", "한목수 선금 100만 지급". It pays the party's open bill, and where there is none it waits for
 * the next one. By itself it is no sale and no cost.
 */
import { findAmounts } from '../../korean/money/amounts';
import { wordsLeft } from '../../korean/text';
import { wordsFor } from '../../korean/vocabulary';
import { isWages } from '../documents/carry-over';
import { claimOn } from '../rules/ledger/ledgers';
import { hasOffer } from './contracts';
import { namesGoods } from './priced-parts';
import { nameOfBill } from './settled-debt';
import { withoutNames } from './title-client';

const AHEAD = wordsFor('deposit', 'advanceIn', 'advanceOut');
const NAMES_AHEAD = new RegExp(AHEAD);
const LABELS_SUM = new RegExp(String.raw`${AHEAD}(?:으로|은|는|이|:)?\s*\d`);

/** Of "현수막 5만원 선입금" all of the price came before, and wages are earned when they are paid. */
export function namesAdvance(text: string): boolean {
  if (!NAMES_AHEAD.test(text) || isWages(text)) return false;
  const sums = findAmounts(text);
  const isOfPrice = namesGoods(withoutNames(wordsLeft(text, sums)));
  return LABELS_SUM.test(text) || sums.some(({ role }) => role === 'deposit') || !isOfPrice;
}

/**
 * The open bills that the advance may be for, with their names where the user has to choose: one whose work the text names,
 * else all that are as high. `mayWait`: it may also be for what isn't billed yet.
 */
export function billsForAdvance(text: string, party: string, isSales: boolean, sum: number) {
  const { open, later } = claimOn(party, isSales);
  const all = [...open, ...later];
  const high = all.filter(({ amount }) => amount >= sum);
  const rows = (high[0] ? high : all).map(({ row }) => row);
  const words = withoutNames(wordsLeft(text, findAmounts(text)))
    .split(/\s+/)
    .filter(namesGoods);
  const isNamed = ({ title, items }: (typeof rows)[number]) =>
    words.some((word) => [title, ...items.map(({ name }) => name)].some((work) => work.includes(word)));
  const named = rows.filter(isNamed);
  const bills = named[0] ? named : rows;
  const isOffered = isSales && hasOffer(party);
  return {
    bills: bills.map((row) => ({ id: row.id, name: nameOfBill(row, party) })),
    isOnly: all.length === 1 && !isOffered,
    mayWait: !bills[0] || bills.length > 1 || (isOffered && !named[0]),
  };
}
