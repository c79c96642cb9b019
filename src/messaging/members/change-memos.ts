import { changeRows, type SaveOutcome } from '../../core/data/rows';
import type { Memo } from '../../core/types';
import { requireLogin } from '../../people/login-modal';

/** As `changeRows`, for what a member does to post-its and messages: first, somebody has to be logged in. */
export const changeMemos = async (
  ids: string | readonly string[],
  patch: Partial<Memo> | ((memo: Memo) => Partial<Memo>),
): Promise<SaveOutcome> => (requireLogin() ? changeRows('cal_memos', ids, patch) : 'failed');
