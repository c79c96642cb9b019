/** Sums that a text names besides the one that is meant: what one piece costs, and what a card company has counted up. */
import { findAmounts } from '../../korean/money/amounts';
import { findQuantities } from '../../korean/quantities';
import { collapseSpaces, wordsLeft } from '../../korean/text';
import { wordsFor } from '../../korean/vocabulary';
import { daysOfWork } from './appointment';

/** On a card's slip: 누적 1,234,000원 */
const COUNTED_UP = /누(?:적|계)(?:\s?(?:금액|액))?\s*[:：]?\s*[\d,]+\s?원?/g;

/** "목수 2명 28만원씩 56만원" names one sum, and what each of them gets. */
export function withoutUnitPrice(text: string): string {
  const amounts = findAmounts(text);
  const counts = findQuantities(text).map(({ value }) => value);
  const all = counts.reduce((product, count) => product * count, daysOfWork(text));
  const units = amounts.filter(({ per, value, end }, at) => {
    const total = amounts[at + 1];
    const times = per && total && !total.per ? total.value / value : 0;
    const isBeside = total && /^[\s,=(]*(?:해서|이면|이니까?)?\s*$/.test(text.slice(end, total.start));
    return times > 1 && Number.isInteger(times) && (isBeside || times === all || counts.includes(times));
  });
  return units[0] ? collapseSpaces(wordsLeft(text, units)) : text;
}

const COST = `(?:${wordsFor('materialCost', 'labour', 'outsourced')})[은는]?`;
const OWN_COST = new RegExp(String.raw`[\s,/]*${COST}\s*[:：]?\s*\d[\d,.]*\s?[백천만]*원?`, 'g');
/** "간판 150 (외주 90)" has one price, and what the firm itself pays out of it. */
const withoutOwnCosts = (text: string) =>
  text.replace(/(?<=\d.*)\([^()]*\)/g, (said) => said.replace(OWN_COST, ' '));

export const withSumsOfDeal = (text: string): string =>
  collapseSpaces(withoutOwnCosts(text.replace(COUNTED_UP, ' ')).replace(/\(\s*\)/g, ' '));
