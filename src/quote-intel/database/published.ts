/** The learned prices as everybody reads them: each quote once, with their statistics. Replaced, never changed. */
import { derived } from '../../core/data/derived';
import { observable, pageValue } from '../../core/observable';
import { wrapCases } from './records';
import type { PricingSummary } from './summary';
import type { LearnedQuote, SubcontractRecord } from './types';

export interface Published {
  quotes: readonly LearnedQuote[];
  summary: PricingSummary;
  cases: readonly SubcontractRecord[];
}

export const published = observable<Published>({ quotes: [], summary: {}, cases: [] });

export const hasLearned = ({ quotes, cases }: Published) => quotes.length + cases.length > 0;

export const getPricingSummary = () => published.get().summary;

/** Computed at the first call after a publication. */
export const fromPublished = <T>(build: (source: Published) => T): (() => T) =>
  derived([published.get], () => build(published.get()));

const casesOf = fromPublished(({ cases }) => wrapCases(cases, '하청/매입 학습DB'));

pageValue('__TEKVO_QUOTE_MASTER__', () => published.get().quotes);
pageValue('__TEKVO_PRICING_SUMMARY__', getPricingSummary);
pageValue('__TEKVO_SUBCONTRACT_ACRYLIC__', casesOf);
