/** What the window's frame needs of the features. */
import { slot } from '../core/slot';

export const alertChime = slot<() => void>('playAlertChime');
export const loginOpener = slot<() => void>('openLoginModal');
export const workspaceOpener = slot<() => void>('openWorkspaceModal');
