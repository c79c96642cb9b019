import { command } from '../../core/command';
import { emitter } from '../../core/emitter';
import { today } from '../../core/values/dates';
import { showModal } from '../../ui';
import { listedClients, SETTLEMENT_MODAL, settlementCommand, settlementFilters } from './query';
import { entryDraft } from './quick-entry';

/** The filters stay as they were, unless a client that has events is named. */
export const openSettlementModal = settlementCommand('openSettlementModal', (name: string = '') => {
  const client = name.trim();
  if (listedClients().includes(client)) settlementFilters.patch({ client });
  // An emptied line keeps whose the last one was and how it was paid, which the next visit's has nothing to do with.
  const { title, amount, received } = entryDraft.get();
  if (!title.trim() && !amount && !received) entryDraft.reset();
  entryDraft.autofill('opening', { date: today() });
  showModal(SETTLEMENT_MODAL);
});

export const settlementRedrawRequested = emitter();

/** The dashboard follows the rows and its filters by itself; this is for whoever changed something else. */
command('renderSettlementModal', () => settlementRedrawRequested.emit());
