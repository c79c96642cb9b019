import { command } from '../core/command';
import { state } from '../core/state';

/** Shows the name and the code of the workspace wherever the page names it. */
export const updateWorkspaceHeaderUI = command('updateWorkspaceHeaderUI', () => {
  const { workspaceName: name, workspaceId: code } = state;
  const places = {
    'current-workspace-name': name || '내 달력',
    'current-workspace-code': code || '회사 전용코드',
    'm-workspace-short-name': name || code || '회사 전용코드',
    'ws-modal-cur-name': name || '내 달력',
    'ws-modal-cur-code': code,
    'settings-ws-name-display': name || '내 달력',
    'settings-ws-code-display': code || '-',
  };
  for (const [id, text] of Object.entries(places)) document.getElementById(id)?.replaceChildren(text);
});
