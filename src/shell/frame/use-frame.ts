import { userChanged, workspaceChanged } from '../../core/app-events';
import { emitter } from '../../core/emitter';
import { connectionChanged } from '../../core/sync/transfer/status';
import { useEmitter } from '../../ui';

/** The theme, the layout, the menu or a switch of the window has changed. */
export const frameChanged = emitter();

/** Redraws a part of the frame whenever something that the frame shows has changed. Rows are no part of that. */
export const useFrame = () => useEmitter(frameChanged, userChanged, workspaceChanged, connectionChanged);
