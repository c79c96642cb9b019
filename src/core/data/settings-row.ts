/** Settings that a firm keeps in one row of the memo table, so that all its devices have them. */
import { state } from '../state';
import type { Memo } from '../types';
import { instant, now } from '../values/dates';
import { sharedId } from '../values/ids';
import { parseRecord } from '../values/json';
import { derived } from './derived';
import { mayChangeRow } from './editing';
import { commitRows, type SaveOutcome } from './rows';

interface SettingsRow {
  /** Used when there is no row yet. */
  id: string;
  scope: string;
  title: string;
  content: string;
  color: string;
}

export function saveSettingsRow({ id, ...fields }: SettingsRow): Promise<SaveOutcome> {
  const existing = state.memos.find((memo) => memo.id === id || memo.scope === fields.scope);
  const memo: Memo = {
    ...existing,
    ...fields,
    id: existing?.id ?? id,
    owner_id: state.currentUser?.id ?? null,
    owner_name: state.currentUser?.name || '관리자',
    image_data: '',
    is_pinned: false,
    is_done: false,
    is_deleted: false,
    deleted_at: null,
    created_at: existing?.created_at ?? now(),
  };
  // A viewer's stay on his device.
  if (!mayChangeRow('cal_memos', memo)) return Promise.resolve('on-device');
  return commitRows({ cal_memos: [memo] }, { append: true });
}

/** One record of settings, in a row of its own scope. */
export function sharedRecord<T extends object>({ scope, ...look }: Omit<SettingsRow, 'id' | 'content'>) {
  const read = derived(['cal_memos'], (): T => {
    const [latest] = state.memos
      .filter((memo) => memo.scope === scope && !memo.is_deleted)
      .sort((a, b) => instant(b.updated_at) - instant(a.updated_at));
    return parseRecord(latest?.content) as T;
  });
  const save = (record: T) =>
    saveSettingsRow({
      id: sharedId(`${state.workspaceId}::${scope}`),
      ...{ scope, ...look, content: JSON.stringify(record) },
    });
  return { read, save };
}
