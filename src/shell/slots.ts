/** What the window's frame needs of the features, and of its own parts that import it. */
import { slot } from '../core/slot';

export const redrawTitleBar = slot<() => void>('renderTitleBar');
export const alertChime = slot<() => void>('playAlertChime');
export const loginOpener = slot<() => void>('openLoginModal');
export const workspaceOpener = slot<() => void>('openWorkspaceModal');
