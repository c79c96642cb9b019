/*
 * Hands the shell one record for quotes: what to layer, how the menu opens the studio for a party,
 * and the bindings made once wrap() is called. The favorites import binds no name, so it counts
 * for its side effects.
 */
import type { Feature } from '../shell/feature';
import { routeModal } from '../ui';
import '../books/quotes/favorites';
import { bindStudioAutomatics } from './studio/automatics';
import { QuoteCentreModal } from './studio/centre';
import { STUDIO_MODAL } from './studio/draft';
import { openQuoteStatementManagerModal } from './studio/open';
import { keepNumbersApart } from './vault/own-number';

export const quotes: Feature = {
  name: 'quotes',
  layers: [QuoteCentreModal],
  moneyModals: [STUDIO_MODAL],
  menu: { quote: (party) => openQuoteStatementManagerModal(party) },
  wrap() {
    bindStudioAutomatics();
    keepNumbersApart();
    routeModal(STUDIO_MODAL, () => openQuoteStatementManagerModal());
  },
};
