/** What the books and the conversation tell besides a sentence. */
import { isOnlySupplier, isSupplier } from '../books/party/directory';
import { isVoucherRow } from '../books/rules/ledger/details';
import {
  computePartyCurrentUnpaid,
  getPartyLedger,
  getPartyLedgers,
  isOnOtherSideOnly,
} from '../books/rules/ledger/ledgers';
import { mayBeFor } from '../books/titles/unsaid-sum';
import { activeUsers } from '../core/user/roles';
import { today } from '../core/values/dates';
import { conversation } from './conversation';
import type { Surroundings } from './language/reading';
import { isCalledBy } from './money/figures';
import { getKnownVendorList } from './money/parties';
import { canAccessFinanceForAi } from './money/rights';

/**
 * The plain values are a snapshot: a draft that is cleared from the conversation afterwards still
 * stands in the result. The functions look into the books only when a rule calls them.
 */
export function surroundingsNow(): Surroundings {
  const { ledgerDraft, lastContext } = conversation.get();
  return {
    today: today(),
    parties: getKnownVendorList(),
    ledgerDraft,
    people: activeUsers().map(({ name }) => name),
    lastVendor: lastContext.lastVendor,
    seesMoney: canAccessFinanceForAi(),
    isVendor: isOnlySupplier,
    isSupplier,
    isCustomer: (party: string) => isOnOtherSideOnly(party, false),
    // Without `work`, one row with money left is enough. With it, that row must also fit by sum or
    // by title: for a price of 300,000, a row with 200,000 left fits only by its title. The
    // party's name is cut out first, so that it isn't compared with the product.
    hasOpenSale: (party, work) =>
      getPartyLedger(party, true).some(
        ({ unpaidAmount, rawEvent }) =>
          unpaidAmount > 0 &&
          (!work ||
            unpaidAmount === work.price ||
            mayBeFor((rawEvent.title ?? '').replace(party, ''), work.product)),
      ),
    // A party comes once however many of its rows match, and the empty array drops it when none
    // does.
    partiesAt: (place) =>
      Array.from(getPartyLedgers(true)).flatMap(([name, rows]) =>
        // [대손] is no place.
        rows.some((row) => !isVoucherRow(row) && isCalledBy(row.title, place)) ? name : [],
      ),
    owedTo: (party) => computePartyCurrentUnpaid(party, false),
    // Goes by single rows, not by the balance that `owedTo` gives.
    isOwed: (party) => getPartyLedger(party, false).some(({ unpaidAmount }) => unpaidAmount > 0),
  };
}
