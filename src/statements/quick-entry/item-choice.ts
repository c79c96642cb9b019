/** The quick entry's item field as a form of the item lists: what a chosen item writes into it. */

import { partyVatMode } from '../../books/documents/quick-entry';
import { isSalesSideShown, ledgerView } from '../../ledger/view-state';
import {
  BASIS_OF,
  convertedPrice,
  declareItemForm,
  type ItemChoice,
} from '../../smartinput/lists/item-forms';
import { quickDraft } from './form';

declareItemForm('psm_quick', {
  draft: quickDraft,
  context: () => ({
    party: quickDraft.get().party.trim() || ledgerView.get().psmSelectedVendor,
    basis: 'gross',
    isPurchase: !isSalesSideShown(),
  }),
});

export function pickForQuickEntry(choice: ItemChoice): void {
  const party = quickDraft.get().party.trim();
  // For a party whose VAT goes on top, the form's amount is the supply.
  const amount = convertedPrice(choice, BASIS_OF[partyVatMode(party)]);
  quickDraft.set({ items: choice.item.name });
  quickDraft.autofill('picked-item', { amount });
}
