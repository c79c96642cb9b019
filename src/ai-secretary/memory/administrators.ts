/** What administrators tell the assistant: a row of the memo table for each fact, which the cloud hands to administrators alone. */

import { onPartyRenamed, replaceName } from '../../books/party/rename';
import { userChanged } from '../../core/app-events';
import { derived } from '../../core/data/derived';
import { commitRows, findRow, removeRows } from '../../core/data/rows';
import { state } from '../../core/state';
import { ADMINISTRATORS_ALONE } from '../../core/sync/merge/tables';
import { isAdminsDevice } from '../../core/sync/transfer/owner';
import { scheduleRefreshFromCloud } from '../../core/sync/transfer/pull';
import type { Memo } from '../../core/types';
import { type AiMemoryItem, DEFAULT_CATEGORY } from './store';

/** Also while the device is left to others, for whom the money is locked. */
export const isAdmin = () => state.currentUser?.role === 'admin';

const factIn = ({
  id,
  title,
  content,
  owner_id,
  owner_name,
  created_at,
  updated_at,
}: Memo): AiMemoryItem => ({
  ...{ id, category: title || DEFAULT_CATEGORY, fact: content ?? '', isForAdmins: true },
  ...{ author: owner_name ?? '', authorId: owner_id ?? '' },
  ...{ createdAt: created_at ?? '', updatedAt: updated_at ?? '' },
});

export const adminFacts = derived(['cal_memos'], (): readonly AiMemoryItem[] =>
  state.memos.filter(({ scope, is_deleted }) => scope === ADMINISTRATORS_ALONE && !is_deleted).map(factIn),
);

const rowOf = ({ id, category, fact, author, authorId, createdAt }: AiMemoryItem): Memo => ({
  ...findRow('cal_memos', id),
  ...{ id, scope: ADMINISTRATORS_ALONE, title: category, content: fact },
  ...{ owner_id: authorId || null, owner_name: author, created_at: createdAt },
});

export const saveAdminFacts = (items: readonly AiMemoryItem[]) =>
  void commitRows({ cal_memos: items.map(rowOf) });
export const removeAdminFact = (id: string) => void removeRows('cal_memos', [id]);

/** With the rights that this device has in the cloud these rows come, or leave it. */
export function readWithNewRights(): void {
  let isAdmins = isAdminsDevice();
  userChanged.on(() => {
    if (isAdminsDevice() === isAdmins) return;
    isAdmins = !isAdmins;
    scheduleRefreshFromCloud();
  });
}

/** Also when a colleague has renamed the party, who can't read them. */
export const followRenamesInAdminFacts = () =>
  onPartyRenamed((former, name) => {
    const renamed = adminFacts().map((item) => ({ ...item, fact: replaceName(item.fact, former, name) }));
    saveAdminFacts(renamed.filter(({ fact }, at) => fact !== adminFacts()[at]!.fact));
  });
