/** A contract is billed as a whole, or stage by stage: its own sum is then lowered by what each stage bills. */
import type { CalendarEvent } from '../../../core/types';
import { findAmounts } from '../../../korean/money/amounts';
import { addUpTo, PRICE_PART, withoutBreakdown } from '../../../korean/money/breakdowns';
import { wordsLeft } from '../../../korean/text';
import { wordsFor } from '../../../korean/vocabulary';
import { sumOf } from '../amounts';
import { partyOf } from '../classify';
import { isPayable } from '../ledger/details';
import { getPartyLedger } from '../ledger/ledgers';
import type { StatementDetails } from '../types';

/** "2차 청구", "1차 30% 청구": a bill for a part, whatever the part is called. */
const PART_BILL = String.raw`[1-9]\s?차\s?(?:\d+\s?%\s?)?청구|중간\s?(?:정산|청구)`;
const STAGE = new RegExp(`${wordsFor('deposit', 'stage', 'rest')}|${PART_BILL}`);
const PART = wordsFor('deposit', 'rest');
const shareOf = (part: string) => String.raw`[\s,(/]*(?:${part})\s*[:：]?\s*\d+\s*%`;
/** 990만원, 계약금 50% 잔금 50%. But "990만원 기성 30%" bills that stage. */
const SHARES = new RegExp(
  String.raw`(?<=[만원](?:\s*(?:VAT|부가세)\s*(?:별도|포함))?[\s,(/]*)(?:(?:${shareOf(PRICE_PART)}){2,}|(?:${shareOf(PART)})+)(?!\s*\d)`,
  'gi',
);
/** 선급금 30% 기성 40% 잔금 30%: all of a contract whose price stands elsewhere. */
const ALL_SHARES = new RegExp(`(?:${shareOf(PRICE_PART)}){2,}`, 'g');
const withoutShares = (text: string) =>
  text
    .replace(ALL_SHARES, (said) =>
      sumOf([...said.matchAll(/\d+(?=\s*%)/g)], ([share]) => Number(share)) === 100 ? ' ' : said,
    )
    .replace(SHARES, ' ');

export const namesStage = (text: string) => STAGE.test(text);

const REST = new RegExp(wordsFor('rest'));
/** "간판 잔금": what is left of a price. */
export const namesRest = (text: string) => REST.test(text);

const DOWN_PAYMENT = new RegExp(wordsFor('deposit', 'advanceIn', 'advanceOut'));
/** "간판 계약금": money for work that is billed later. */
export const namesDownPayment = (text: string) => DOWN_PAYMENT.test(text);

/**
 * Whether a bill of this sum is for a stage. "칸막이 990만원 계약금 300만원" is the whole contract, and says besides what
 * is paid down.
 */
export function billsStage(typed: string, total: number): boolean {
  const text = withoutBreakdown(typed);
  if (!namesStage(text)) return false;
  const isTotal = (value: number) => value === total || Math.round(value * 1.1) === total;
  const [price, ...others] = findAmounts(text);
  // "칸막이 990만원 1차 기성 500만원 2차 기성 490만원"
  if (price && isTotal(price.value) && addUpTo(price, others)) return false;
  const parts = findAmounts(text).filter(
    ({ role, value }) => (role === 'deposit' || role === 'balance') && !isTotal(value),
  );
  return namesStage(withoutShares(wordsLeft(text, parts)));
}

export const isStageBill = ({ title, projectMemo, items, totalAmount }: StatementDetails) =>
  [title, projectMemo, ...items.map(({ name }) => name)].some((text) => billsStage(text, totalAmount));

/** Whether another bill of the client names a stage. What this one lacks to its lines may then be no discount. */
export const isBilledInStages = (sale: CalendarEvent) =>
  getPartyLedger(partyOf(sale, true), true).some(
    (row) => row.id !== sale.id && isPayable(row) && isStageBill(row),
  );
