/** What a statement mail says about a party and a period. */

import { getDatedLedger, getPartyLedgers } from '../../books/rules/ledgers';
import type { LedgerSide } from '../../books/rules/types';
import { lastDayOf, today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { buildPrintContext } from '../../reports/context';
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

export interface PartyFigures {
  name: string;
  count: number;
  total: number;
  /** Negative when the party had paid ahead. */
  carried: number;
  /** What may be claimed today for the time up to the period's end. */
  unpaid: number;
  /** What is left of the money that the party has paid ahead. */
  credit: number;
  /** The part of a contract that is asked for now; empty when all that is unpaid is. */
  asked: string;
}

/** Those of the document, so that the mail says what its PDF says. */
export function figuresOf(order: Omit<StatementOrder, 'docType'>): PartyFigures {
  const { party: name, side } = order;
  const context = buildPrintContext(reportOptions(order), getDatedLedger(name, side === 'sales'));
  const { rows, totalSum: total, carry, finalBalance: unpaid, credit, turn } = context;
  const asked = turn.later ? `${turn.name} ${formatWon(unpaid - turn.later)}` : '';
  const count = rows.filter(isBillable).length;
  return { name, count, total, carried: carry.rawUnpaid, unpaid, credit, asked };
}

/** The parties with statements in the period, and those that still owe something from before it. */
export const figuresByParty = (side: LedgerSide, period: StatementPeriod, unpaidOnly: boolean) =>
  Array.from(getPartyLedgers(side === 'sales').keys(), (party) =>
    figuresOf({ party, side, period, unpaidOnly }),
  ).filter(({ count, carried, unpaid }) => count > 0 || (carried > 0 && unpaid > 0));
