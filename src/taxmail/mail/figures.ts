/** What a statement mail says about a party and a period. */

import { toLine, unpricedLines } from '../../books/documents/totals';
import { isNoParty } from '../../books/party/vendors';
import { sumOf } from '../../books/rules/amounts';
import { isUnfinished, tellTurn } from '../../books/rules/claims/instalments';
import { closingsSince, moneyIn } from '../../books/rules/ledger/details';
import { getDatedLedger, getDatedLedgers } from '../../books/rules/ledger/ledgers';
import type { LedgerSide } from '../../books/rules/types';
import { perInputs } from '../../core/data/event-views';
import { lastDayOf, today } from '../../core/values/dates';
import { buildPrintContext, requestedSum } from '../../reports/context';
import { completeOptions } from '../../reports/options';
import { isBillable } from '../months';
import type { DocType } from './documents';

export const ALL_MONTHS = '__ALL__';

export interface StatementPeriod {
  /** A month, or `ALL_MONTHS` with open bounds. */
  ym: string;
  startDate: string;
  endDate: string;
  periodLabel: string;
}

export const periodOf = (ym: string): StatementPeriod =>
  ym === ALL_MONTHS
    ? { ym, startDate: '', endDate: '', periodLabel: '전체 기간' }
    : {
        ym,
        startDate: `${ym}-01`,
        endDate: lastDayOf(ym),
        periodLabel: `${ym.slice(0, 4)}년 ${Number(ym.slice(5))}월`,
      };

export interface StatementOrder {
  party: string;
  side: LedgerSide;
  docType: DocType;
  period: StatementPeriod;
  unpaidOnly: boolean;
}

/** Whole, so that nothing that was last chosen in the print modal gets into a mail. */
export const reportOptions = ({ party, side, period, unpaidOnly }: Omit<StatementOrder, 'docType'>) =>
  completeOptions({
    mode: side,
    scope: 'vendor',
    party,
    startDate: period.startDate,
    endDate: period.endDate,
    issueDate: today(),
    unpaidOnly,
  });

export type PartyFigures = ReturnType<typeof figuresOf>;

/** Those of the document, so that the mail says what its PDF says. */
export function figuresOf(order: Omit<StatementOrder, 'docType'>) {
  const { party: name, side } = order;
  const context = buildPrintContext(reportOptions(order), getDatedLedger(name, side === 'sales'));
  const { rows, since, totalSum: total, paidSum: paid, closings } = context;
  const { carry, finalBalance: unpaid, credit, turn } = context;
  const billed = rows.filter(isBillable);
  return {
    name,
    count: billed.length,
    total,
    /** Negative when the party had paid ahead. */
    carried: carry.rawUnpaid,
    /** What came in during the period, and what was closed without money. */
    paid,
    closings,
    /** The same of what came after it, and the last day of that. */
    since: since.length
      ? { day: since.at(-1)!.date, paid: sumOf(since, moneyIn), closings: closingsSince(since) }
      : undefined,
    /** What may be claimed today for the time up to the period's end. */
    unpaid,
    /** What is left of the money that the party has paid ahead. */
    credit,
    /** What of that is asked for now. */
    requested: requestedSum(context),
    /** The same in words, with the day of the rest; empty when all that is unpaid is asked for. */
    asked: tellTurn(turn, unpaid).join(' · '),
    /** Statements of the period whose work goes on. */
    unfinished: side === 'sales' ? billed.filter((row) => isUnfinished(row, context.issueDate)).length : 0,
    /** Items of its bills that add nothing to them. */
    unpriced:
      side === 'sales'
        ? billed.flatMap(({ items, vatMode }) =>
            unpricedLines(items.map((item) => toLine(item, vatMode))).map(({ name }) => name),
          )
        : [],
  };
}

const known = perInputs<string, PartyFigures>();

/** The parties with statements in the period, and those that still owe something from before it. */
export function figuresByParty(side: LedgerSide, period: StatementPeriod, unpaidOnly: boolean) {
  const day = today();
  return Array.from(getDatedLedgers(side === 'sales'), ([party, ledger]) =>
    known(`${side} ${party}`, [ledger, period.ym, unpaidOnly, day], () =>
      figuresOf({ party, side, period, unpaidOnly }),
    ),
  ).filter(
    // Nobody reads the mail of costs without a supplier.
    ({ name, count, carried, unpaid }) => !isNoParty(name) && (count > 0 || (carried > 0 && unpaid > 0)),
  );
}
