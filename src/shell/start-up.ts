/** The steps that bring the page to life. Their order is declared where all features are known. */
import { callSupplied } from '../core/command';
import { hostBridge, isDesktop, saveHostConfig } from '../core/host';
import { readLocal, writeLocal } from '../core/local-storage';
import { type State, state, type ViewMode } from '../core/state';
import { saveStoreLocally } from '../core/store';
import { readHostCopy } from '../core/store/copies';
import { batchUpsertToCloud, messageOf } from '../core/sync';
import { showToast } from '../core/toast';
import { drawFirstCode, keepPasscode } from '../workspaces';
import { textSetting } from './device-settings';

export type StartStep = () => unknown;

/** Runs one step after the other. One that fails is reported, and the rest of the page still starts. */
export async function startUp(steps: readonly StartStep[]): Promise<void> {
  for (const step of steps) {
    try {
      await step();
    } catch (error) {
      console.error(`[start] ${step.name}`, error);
      showToast(`시작 중 문제가 생겼습니다: ${messageOf(error)}`, 'error');
    }
  }
}

export async function readHostConfig() {
  document.body.classList.toggle('is-desktop-pc', isDesktop());
  state.config = (await hostBridge()?.getConfig?.()) ?? {};
}

/** Until now the page was a frame without the firm's rows, as screen readers and automation are told. */
export const reportReady = () => document.getElementById('app-root')!.removeAttribute('aria-busy');

const NOT_CHOSEN = 'my-desk';

export async function chooseWorkspace() {
  const configured = state.config.workspaceId === NOT_CHOSEN ? '' : state.config.workspaceId;
  // A configuration that was lost must not make this PC a new firm, whose store would replace the old one.
  const stored = configured ? undefined : await readHostCopy();
  const remembered = readLocal('zodaz_workspace_id');
  // The browser writes its memory to disk minutes late: after a power cut it may still name the last firm.
  const chosen = configured || stored?.workspaceId || remembered;
  const ofThisFirm = (key: string) => (chosen === remembered ? readLocal(key) : '');
  state.workspaceId = chosen && chosen !== NOT_CHOSEN ? chosen : drawFirstCode();
  state.workspaceName =
    ofThisFirm('zodaz_workspace_name') || stored?.workspaceName || state.config.workspaceName || '내 달력';
  keepPasscode(ofThisFirm('zodaz_workspace_passcode') || '');
  writeLocal('zodaz_workspace_id', state.workspaceId);
  writeLocal('zodaz_workspace_name', state.workspaceName);
  // The browser writes its memory to disk late: after a power cut nobody else would know a new code.
  if (state.config.workspaceId !== state.workspaceId) {
    void saveHostConfig({ workspaceId: state.workspaceId, workspaceName: state.workspaceName });
  }
  callSupplied('updateWorkspaceHeaderUI');
}

const VIEWS: readonly ViewMode[] = ['month', '2weeks', 'week', 'day'];
const SCOPES: readonly State['scopeFilter'][] = ['all', 'shared', 'personal'];
const oneOf = <T extends string>(known: readonly T[], text: string): T =>
  known.find((each) => each === text) ?? known[0]!;

export function restoreViewSettings() {
  state.viewMode = oneOf(VIEWS, textSetting('zodaz_view_mode', 'viewMode', ''));
  state.scopeFilter = oneOf(SCOPES, textSetting('zodaz_scope_filter', 'scopeFilter', ''));
  const memoScope = textSetting('zodaz_memo_scope', 'memoScope', 'work');
  state.memoScope = memoScope === 'trash' ? 'work' : memoScope;
  state.selectedPostitColor = textSetting('zodaz_postit_color', 'selectedPostitColor', '#fef08a');
}

/** An earlier version called everybody and everything by this name until the firm chose its own. */
const OLD_DEFAULT = '디자인팀';

export async function replaceOldDefaultNames() {
  for (const key of ['zodaz_user_name', 'zodaz_member_name']) {
    if (readLocal(key) === OLD_DEFAULT) writeLocal(key, '관리자');
  }
  if (state.workspaceName.includes(OLD_DEFAULT)) {
    state.workspaceName = '내 달력';
    writeLocal('zodaz_workspace_name', state.workspaceName);
    callSupplied('updateWorkspaceHeaderUI');
  }
  const users = state.users.filter(({ name }) => name === OLD_DEFAULT);
  if (!users.length) return;
  for (const user of users) user.name = '관리자';
  void batchUpsertToCloud('cal_users', users);
  await saveStoreLocally();
  callSupplied('renderAll');
}
