/** Whose money it may be, where nobody is named who has sent it. */
import { today } from '../../../core/values/dates';
import { isNoParty } from '../../party/vendors';
import { getPartyLedgers } from '../ledger/ledgers';
import { claimOfLedger } from './claims';

export interface Debtor {
  party: string;
  /** What is still to pay, work of later days included. */
  left: number;
  /** Just this sum, in all or for one statement. */
  isExact: boolean;
}

/** Everybody who has something to pay (or, for purchases, to get), the likeliest for this sum first. */
export function debtorsFor(sum: number, isSales: boolean): Debtor[] {
  const day = today();
  const likeliness = ({ left, isExact }: Debtor) => Number(isExact) * 2 + Number(left >= sum);
  return Array.from(getPartyLedgers(isSales), ([party, ledger]): Debtor => {
    const { total, planned, open, later } = claimOfLedger(ledger, day);
    const sums = [total + planned, ...[...open, ...later].map(({ amount }) => amount)];
    return { party, left: total + planned, isExact: sums.includes(sum) };
  })
    .filter(({ party, left }) => left > 0 && !isNoParty(party))
    .sort((a, b) => likeliness(b) - likeliness(a) || b.left - a.left);
}
