/** Whom a rule mails, and whether what the firm has sold there or what it has bought. */
import { isOnlySupplier } from '../../books/party/directory';
import type { LedgerSide } from '../../books/rules/types';
import { storedEmailOf } from '../mail/address';
import { CARD, type RuleSettings, type StatementScheduleRule } from './rule';

/** Empty when the address was taken off the party's card: then the mail waits for another. */
export const recipientOf = ({ vendorName, recipient }: Pick<RuleSettings, 'vendorName' | 'recipient'>) =>
  recipient === CARD ? storedEmailOf(vendorName) : recipient;

/** An address that is the card's own was taken from it, and follows it. */
export const recipientFor = (vendorName: string, email: string) =>
  email === storedEmailOf(vendorName) ? CARD : email;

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
