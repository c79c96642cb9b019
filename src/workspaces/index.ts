/*
 * Joins the workspace modules to the shell as one feature: its windows, settings card, title bar
 * button and the work it does around the first connection. The joining and invitation code only
 * emits events or asks through slots, and wrap connects those to the dialogs that answer, so that
 * code needs no import of the dialogs.
 */
import './workspaces.css';
import { userChanged, workspaceChanged } from '../core/app-events';
import { command } from '../core/command';
import { rightsWithdrawn } from '../people/device-user';
import { askForLogin } from '../people/login-modal';
import type { Feature } from '../shell/feature';
import { closeModal } from '../ui';
import { comesAlong, offerBelongings } from './bring-along';
import { chooseWorkspace, followOtherWindows, replaceOldDefaultNames } from './choose';
import { applyInvitationLink, applyInvitedRole, passcodeWanted } from './invitation';
import {
  adminPinWanted,
  isRenamed,
  logInWithNewPin,
  memberPinWanted,
  movingIn,
  nameWanted,
  WORKSPACE_MODAL,
} from './join';
import { followNewMembers } from './new-members';
import {
  askForName,
  askForNewPin,
  askForPasscode,
  askWhatComesAlong,
  askWhetherRenamed,
  NewcomerButton,
} from './newcomer';
import { OpeningFirmModal, showOpeningFirm } from './opening-firm';
import { becomeStaffDevice, confirmAdminLink, followCloudOwnership } from './ownership';
import { keepCheckingPasscode, restorePasscodeLock } from './passcode-lock';
import { WorkspaceCard } from './settings-card';
import { initWorkspacePwaInstaller } from './share/install';
import { openWorkspaceShareCenter, WorkspaceModal } from './workspace-modal';

command('updateWorkspaceHeaderUI', () => workspaceChanged.emit());

/**
 * In prepare, applyInvitedRole comes before chooseWorkspace because it reads the stored workspace
 * id, which the latter writes. The other way round, a new device could find a freshly drawn code
 * there, and a staff link would no longer match it or make it a staff device.
 */
export const workspaces: Feature = {
  name: 'workspaces',
  layers: [WorkspaceModal, OpeningFirmModal],
  regions: { login: NewcomerButton },
  settings: [{ order: 20, Card: WorkspaceCard }],
  titleBarButtons: [
    {
      id: 'btn-open-share-center',
      text: () => '📱 QR·직원공유',
      title: '휴대폰 QR 코드와 직원 PC 공유 링크 만들기',
      press: () => openWorkspaceShareCenter(),
      inBar: true,
    },
  ],
  wrap() {
    initWorkspacePwaInstaller();
    adminPinWanted.on(confirmAdminLink);
    memberPinWanted.on(askForLogin);
    nameWanted.on(askForName);
    isRenamed.fill(askWhetherRenamed);
    // A slot returns an answer, unlike an event: askOwner awaits this one, and on false nothing is
    // copied. It has cleared what was packed by then, so the question is not repeated.
    comesAlong.fill(askWhatComesAlong);
    offerBelongings();
    logInWithNewPin.fill(askForNewPin);
    movingIn.on(() => closeModal(WORKSPACE_MODAL));
    showOpeningFirm();
    // Has to be connected before beforeConnect runs, since applyInvitationLink emits this when the
    // link's passcode is wrong.
    passcodeWanted.on(askForPasscode);
    userChanged.on(followCloudOwnership);
    rightsWithdrawn.on(becomeStaffDevice);
    followNewMembers();
  },
  prepare: [applyInvitedRole, restorePasscodeLock, chooseWorkspace],
  start: [followOtherWindows],
  beforeConnect: [applyInvitationLink],
  afterConnect: [keepCheckingPasscode, replaceOldDefaultNames],
};
