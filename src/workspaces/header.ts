import { command } from '../core/command';
import { state } from '../core/state';

/** Shows the name and the code of the workspace wherever the page names it. */
export const updateWorkspaceHeaderUI = command('updateWorkspaceHeaderUI', () => {
  const { workspaceName: name, workspaceId: code } = state;
  const places = {
    'ws-modal-cur-name': name || '내 달력',
    'ws-modal-cur-code': code,
    'settings-ws-name-display': name || '내 달력',
    'settings-ws-code-display': code || '-',
  };
  for (const [id, text] of Object.entries(places)) document.getElementById(id)?.replaceChildren(text);
});
