/**
 * The cloud's table of clients has no mark for deleted ones. A deleted card waits as a memo of its own kind in the
 * trash, for as long as the post-its there.
 */
import { commitRows, removeRows, type SaveOutcome } from '../../core/data/rows';
import { state } from '../../core/state';
import { recordAudit } from '../../core/sync';
import { NO_MARKS } from '../../core/sync/merge/merge';
import type { ClientRecord, Memo } from '../../core/types';
import { now } from '../../core/values/dates';
import { uuid } from '../../core/values/ids';
import { type ClientProfile, clientNameOf, readClient } from './client-record';
import { clientRecordsNamed, isBlankCard, saveClient } from './clients';

export const DELETED_CARD_SCOPE = 'client_card';

const inTrash = (record: ClientRecord): Memo => ({
  id: uuid(),
  scope: DELETED_CARD_SCOPE,
  title: clientNameOf(record),
  content: JSON.stringify({ ...record, ...NO_MARKS }),
  owner_id: state.currentUser?.id ?? null,
  owner_name: state.currentUser?.name || '관리자',
  is_deleted: true,
  deleted_at: now(),
  created_at: now(),
});

/** The party's events stay. */
export function deleteClientCards(records: readonly ClientRecord[]): Promise<SaveOutcome> {
  for (const record of records)
    void recordAudit('DELETE', 'client', record.id, `거래처 카드: ${clientNameOf(record)}`, record);
  void commitRows({ cal_memos: records.filter((record) => !isBlankCard(record)).map(inTrash) });
  return removeRows(
    'cal_clients',
    records.map(({ id }) => id),
  );
}

/** The next document has made a new card of that name: it takes what it doesn't say itself. */
function completeCard(name: string, deleted: ClientRecord): Promise<SaveOutcome> {
  const [present, former] = [readClient(clientRecordsNamed(name)[0]), readClient(deleted)];
  const isBlank = clientRecordsNamed(name).every(isBlankCard);
  const missing = (Object.keys(former) as (keyof ClientProfile)[]).filter((key) => isBlank || !present[key]);
  return saveClient({ ...Object.fromEntries(missing.map((key) => [key, former[key]])), name });
}

export async function restoreClientCard({ id, content }: Memo): Promise<SaveOutcome> {
  const card: ClientRecord = JSON.parse(content ?? '');
  const name = clientNameOf(card);
  const saving = clientRecordsNamed(name).length
    ? completeCard(name, card)
    : commitRows({ cal_clients: [card] });
  void recordAudit('RESTORE', 'client', card.id, `거래처 카드: ${name}`, null, card);
  const outcome = await saving;
  if (outcome !== 'failed') await removeRows('cal_memos', [id]);
  return outcome;
}
