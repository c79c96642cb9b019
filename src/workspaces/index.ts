import './workspaces.css';
import { redrawRequested, workspaceChanged } from '../core/app-events';
import type { Feature } from '../shell/feature';
import { workspaceOpener } from '../shell/slots';
import { chooseWorkspace, replaceOldDefaultNames } from './choose';
import { checkFirstCodeBeforeConnecting } from './codes';
import { updateWorkspaceHeaderUI } from './header';
import { applyInvitationLink, applyInvitedRole } from './invitation';
import { keepCheckingPasscode, PasscodeLock, restorePasscodeLock } from './passcode-lock';
import { renderCurrentUserHeader } from './user-header';
import { openWorkspaceModal, WorkspaceModal } from './workspace-modal';

export const workspaces: Feature = {
  name: 'workspaces',
  layers: [WorkspaceModal, PasscodeLock],
  wrap() {
    checkFirstCodeBeforeConnecting();
    workspaceOpener.fill(openWorkspaceModal);
    workspaceChanged.on(updateWorkspaceHeaderUI);
    redrawRequested.on(renderCurrentUserHeader);
  },
  prepare: [applyInvitedRole, restorePasscodeLock, chooseWorkspace],
  beforeConnect: [applyInvitationLink],
  afterConnect: [keepCheckingPasscode, replaceOldDefaultNames],
};
