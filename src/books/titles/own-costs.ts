/** What a job costs the firm, beside its price: "어닝 165만원 재료비 60만원". No customer reads of it. */
import { type Amount, findAmounts } from '../../korean/money/amounts';
import type { Span } from '../../korean/span';
import { wordsFor } from '../../korean/vocabulary';
import { sumOf } from '../rules/amounts';

const COST = `(?<![가-힣])${wordsFor('materialCost', 'labour', 'outsourced')}`;
const LABEL = new RegExp(`${COST}[는은]?\\s*[:：]?\\s*$`);
const isPrice = ({ role, isBare }: Amount) => !isBare && (role === undefined || role === 'total');

/** Nothing when the title names no other price: of "목공 인건비 80만원" that is what was sold. */
function ownCosts(title: string): Amount[] {
  const sums = findAmounts(title).map((sum): Amount => {
    const label = isPrice(sum) && LABEL.exec(title.slice(0, sum.start));
    return label ? { ...sum, role: 'cost', start: label.index } : sum;
  });
  return sums.some(isPrice) ? sums.filter(({ role }) => role === 'cost') : [];
}

/** Where they stand, each with the comma before it: "간판 165만원, 재료비 60만원" keeps none. */
export const ownCostsIn = (title: string): Span[] =>
  ownCosts(title).map((cost) => ({ ...cost, start: title.slice(0, cost.start).search(/[\s,/+]*$/) }));

/** Of "간판 110만원 마진 20만원" nothing: that is what the firm earns. */
export const sumOfOwnCosts = (title: string) =>
  sumOf(
    ownCosts(title).filter(({ start }) => !title.startsWith('마진', start)),
    ({ value }) => value,
  );
