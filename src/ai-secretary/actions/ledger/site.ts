/** For whose job a purchase was made: its cost is taken off what that job earns. */

import { sitesNamedIn } from '../../../books/site-costs';
import { siteOfPurchase } from '../../../calendar/actions/site-question';
import type { AiLedgerSpec } from '../../types';

/** A purchase, with the job for which it was made. Nothing when the user doesn't go on. */
export async function forItsSite(entry: AiLedgerSpec): Promise<AiLedgerSpec | undefined> {
  const { entryType, vendorName: party, memo, date } = entry;
  if (entryType !== 'purchase' || entry.editedId || !memo) return entry;
  const site = await siteOfPurchase({ party, items: '', memo, date });
  return site === undefined ? undefined : { ...entry, memo: site };
}

/** With the site that its goods name, for the card to show. */
export function withNamedSite<E extends AiLedgerSpec>(entry: E): E {
  const { entryType, vendorName, itemName, memo, date } = entry;
  if (entryType !== 'purchase' || memo || entry.editedId) return entry;
  const { sites, isOpen, said } = sitesNamedIn(itemName, vendorName, date);
  return { ...entry, memo: (isOpen ? said : sites[0]) ?? '' };
}
