/** Which workspace this device starts in. */
import { workspaceChanged } from '../core/app-events';
import { changeRows } from '../core/data/rows';
import { claimPlainKeys, readLocal, writeLocal } from '../core/device/local-storage';
import type { StoredKey } from '../core/device/stored';
import { saveHostConfig } from '../core/host';
import { state } from '../core/state';
import { readHostHead } from '../core/store/host-copy';
import { settleFirstLists } from './bring-along';
import { drawCode } from './codes';
import { keepPasscode } from './enter';

const NOT_CHOSEN = 'my-desk';

export async function chooseWorkspace() {
  const configured = state.config.workspaceId === NOT_CHOSEN ? '' : state.config.workspaceId;
  // A configuration that was lost must not make this PC a new firm, whose store would replace the old one.
  const head = configured ? undefined : await readHostHead();
  const stored = typeof head === 'object' ? head : undefined;
  const remembered = readLocal('zodaz_workspace_id');
  // The browser writes localStorage to disk minutes late: after a power cut it may still name the last firm.
  const chosen = configured || stored?.workspaceId || remembered;
  const ofThisFirm = (key: StoredKey) => (chosen === remembered ? readLocal(key) : '');
  state.workspaceId = chosen && chosen !== NOT_CHOSEN ? chosen : drawCode('nv-');
  state.workspaceName =
    ofThisFirm('zodaz_workspace_name') || stored?.workspaceName || state.config.workspaceName || '내 달력';
  keepPasscode(ofThisFirm('zodaz_workspace_passcode') || '');
  writeLocal('zodaz_workspace_id', state.workspaceId);
  writeLocal('zodaz_workspace_name', state.workspaceName);
  claimPlainKeys(state.workspaceId);
  await settleFirstLists().catch((error) => console.warn('[firm lists]', error));
  // The browser writes localStorage to disk late: after a power cut nobody else would know a new code.
  if (state.config.workspaceId !== state.workspaceId) {
    void saveHostConfig({ workspaceId: state.workspaceId, workspaceName: state.workspaceName });
  }
  workspaceChanged.emit();
}

/**
 * A browser has one profile, one mail account and one lock, those of the firm that it was last taken to: in another
 * window, papers of the former firm would bear this one's name and bank account.
 */
export function followOtherWindows(): void {
  addEventListener('storage', ({ key, newValue }) => {
    if (key === 'zodaz_workspace_id' && newValue && newValue !== state.workspaceId) location.reload();
  });
}

/** An earlier version called everybody and everything by this name until the firm chose its own. */
const OLD_DEFAULT = '디자인팀';

export async function replaceOldDefaultNames() {
  for (const key of ['zodaz_user_name', 'zodaz_member_name'] as const) {
    if (readLocal(key) === OLD_DEFAULT) writeLocal(key, '관리자');
  }
  if (state.workspaceName.includes(OLD_DEFAULT)) {
    state.workspaceName = '내 달력';
    writeLocal('zodaz_workspace_name', state.workspaceName);
    workspaceChanged.emit();
  }
  const ids = state.users.filter(({ name }) => name === OLD_DEFAULT).map(({ id }) => id);
  await changeRows('cal_users', ids, { name: '관리자' });
}
