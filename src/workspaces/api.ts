/** What the rest of the page uses of the workspaces. */
export { readPasscode, reasonOf, setPasscode } from './cloud';
export { drawCode } from './codes';
export { keepPasscode } from './enter';
export { applyInvitationLink, applyInvitedRole } from './invitation';
export { applyWorkspaceSwitch, REFUSALS } from './join';
export { asksForPasscode, enterPasscode, listenToMembership } from './passcode';
