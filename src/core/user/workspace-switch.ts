import { workspaceChanged } from '../app-events';
import { state } from '../state';

/** Calls `listener` whenever another workspace is entered: a half-typed form must not reach another firm's books. */
export function onWorkspaceSwitch(listener: () => void): void {
  let workspaceId = state.workspaceId;
  workspaceChanged.on(() => {
    if (workspaceId === state.workspaceId) return;
    workspaceId = state.workspaceId;
    listener();
  });
}
