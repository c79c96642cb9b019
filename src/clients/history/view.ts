/** What the client history shows, and opening it. */

import { getClientDirectoryMap } from '../../books/party/directory';
import { keepShowing } from '../../books/party/rename';
import { resolveParty } from '../../books/party/vendors';
import { command } from '../../core/command';
import { holds } from '../../core/user/desk';
import { observable, pageValue, showModal } from '../../ui';

export const HISTORY_MODAL = 'client-history-modal';

const INITIAL_HISTORY_VIEW = {
  /** Empty for all clients. */
  client: '',
  tab: 'history' as 'history' | 'photos',
  search: '',
  isEditing: false,
};

export const historyView = observable(INITIAL_HISTORY_VIEW);
holds([historyView.keep]);
// Under its former name the client would seem to have lost its whole history.
keepShowing(historyView, 'client');

command('renderClientHistoryModalContent', (client: string = '') => historyView.patch({ client }));

export const switchClientModalSubTab = command('switchClientModalSubTab', (tab?: string) =>
  historyView.patch({ tab: tab === 'photos' ? 'photos' : 'history' }),
);

pageValue('activeClientModalSubTab', () => historyView.get().tab, switchClientModalSubTab);

/** A search that found the client would go on to hide most of its history, so choosing one ends it. */
export const showClient = (client: string) => historyView.patch({ client, search: '' });

export const openClientHistoryModal = command('openClientHistoryModal', (name: string = ''): void => {
  const clients = getClientDirectoryMap();
  showClient([name.trim(), resolveParty(name).name].find((client) => clients.has(client)) ?? '');
  historyView.patch({ isEditing: false });
  showModal(HISTORY_MODAL);
});
