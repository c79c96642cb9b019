/** Whether a rule mails what the firm has sold to its party, or what it has bought there. */
import { isOnlySupplier } from '../../books/party/directory';
import type { LedgerSide } from '../../books/rules/types';
import type { StatementScheduleRule } from './rule';

/** Until the user chooses: a customer who supplies the firm too gets his bill. */
export const sideFor = (party: string): LedgerSide => (isOnlySupplier(party) ? 'purchase' : 'sales');

export const isSideInDoubt = ({ isSideMeant, ledgerMode, vendorName }: StatementScheduleRule): boolean =>
  !isSideMeant && ledgerMode === 'purchase' && sideFor(vendorName) === 'sales';

/** The answer. The wrong paper, or none, has gone out for the last slot, so a bill is still to be sent. */
export const withSide = (rule: StatementScheduleRule, ledgerMode: LedgerSide) =>
  ledgerMode === rule.ledgerMode
    ? { isSideMeant: true }
    : {
        isSideMeant: true,
        ledgerMode,
        rev: rule.rev + 1,
        enabled: rule.enabled || (rule.scheduleType === 'once' && rule.lastSentPeriodKey !== ''),
        lastSentPeriodKey: '',
        lastResult: '',
      };
