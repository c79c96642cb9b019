/** Settings that a firm keeps in one row of the memo table, so that all its devices have them. */
import { state } from '../state';
import type { Memo } from '../types';
import { mayChangeRow } from './editing';
import { commitRows, type SaveOutcome } from './rows';

interface SettingsRow {
  /** Used when there is no row yet. */
  id: string;
  scope: string;
  title: string;
  content: string;
  color: string;
  at: string;
}

export function saveSettingsRow({ id, at, ...fields }: SettingsRow): Promise<SaveOutcome> {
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
    created_at: existing?.created_at ?? at,
  };
  // A viewer's stay on his device.
  if (!mayChangeRow('cal_memos', memo)) return Promise.resolve('on-device');
  return commitRows({ cal_memos: [memo] }, { append: true });
}
