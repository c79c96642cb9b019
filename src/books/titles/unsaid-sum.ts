/** What money comes to whose sum nobody has said: the books know it, where the words name one bill, or those of a month. */

import { today } from '../../core/values/dates';
import { isSupply } from '../../korean/trade-words';
import { wordsFor } from '../../korean/vocabulary';
import { type Share, sumOfShares } from '../rules/claims/claims';
import { askedOn } from '../rules/claims/instalments';
import { claimOn } from '../rules/ledger/ledgers';
import { monthsIn } from './months';
import { portionsIn, shareOf } from './payment-note';
import { hasProduct } from './priced-parts';
import { withoutNames } from './title-client';

/** 간판 and 공사 may stand for any job, and a 채널 for a 간판. */
const ANY_JOB = /간판|사인|공사|시공|작업|제작/;

/** Whether an open job may be the one that money was received for. One that doesn't say what it was for may be. */
export function mayBeFor(title: string, product: string): boolean {
  if (!hasProduct(title) || / 외 \d+건/.test(title)) return true;
  return (
    ANY_JOB.test(product) ||
    // The end of a word names the thing: the 현수막 of 행사 현수막 and 현수막값.
    product.split(' ').some((word) => title.includes(word.replace(/[값비대]$/, '').slice(-2)))
  );
}

/** 자재비, 물건값 and 대금 are paid for anything. */
export const OF_ANYTHING = /^(?:(?:자재|재료|물건|물품|거래|외상)[값비대]|대금)/;
/** 모듈값, 수리비를, 현수막: what the money was for. */
const thingsIn = (text: string) =>
  withoutNames(text)
    .split(/\s+/)
    .map((word) => word.replace(/(?<=[값비])(?:[을를은는이가도]|으로)$/, ''))
    .filter(
      (word) => !OF_ANYTHING.test(word) && (/..[값비]$/.test(word) || hasProduct(word) || isSupply(word)),
    );

/** 간판 1차로 500만 들어왔다: what is open may be for that. */
export const mayPayFor = (text: string, open: readonly Share[]): boolean =>
  thingsIn(text)[0] !== undefined &&
  open.some(
    ({ row }) => hasProduct(row.title) && mayBeFor(withoutNames(row.title), thingsIn(text).join(' ')),
  );

/** 일부만 입금: only the user knows how much. */
export const IS_SOME = /(?<![가-힣])(?:일부|조금)/;
const IS_PART = new RegExp(
  `${wordsFor('deposit', 'stage', 'advanceIn', 'advanceOut')}|${IS_SOME.source}|먼저|우선`,
);

/**
 * `isSales`: whether a client pays, where that is told. Nothing where several bills may be meant, or an unknown part of one.
 */
export function unsaidSum(text: string, party: string, isSales?: boolean): number | undefined {
  const sides = isSales === undefined ? [true, false] : [isSales];
  const [claim, other] = sides.map((side) => claimOn(party, side)).filter(({ total }) => total > 0);
  const share = shareOf(portionsIn(text, true));
  if (!claim || other || IS_PART.test(text) || askedOn(claim) !== claim.total) return undefined;
  const months = monthsIn(text, today());
  const ofMonth = claim.open.filter(
    ({ row: { date } }) => !months[0] || months.some(({ from, to }) => date >= from && date <= to),
  );
  const things = thingsIn(text);
  const titleOf = ({ row }: Share) => withoutNames(row.title);
  const called = ofMonth.filter((bill) =>
    things.some((thing) => titleOf(bill).includes(thing.replace(/[값비]$/, ''))),
  );
  const meant = called[0]
    ? called
    : ofMonth.filter((bill) => !things[0] || mayBeFor(titleOf(bill), things.join(' ')));
  const isClear = meant.length === 1 || (months[0] && meant[0]);
  // 간판값 절반 보내왔어: of the price, and not of what is left of it.
  const isWhole = meant.every(({ row, amount }) => amount === row.totalAmount);
  if (!isClear || (share && !isWhole)) return undefined;
  return Math.min(claim.total, Math.round(sumOfShares(meant) * (share || 1)));
}
