/** Who works on this device, and with which rights. */
import { userChanged } from '../core/app-events';
import { readLocal, removeLocal, writeLocal } from '../core/local-storage';
import { hasOfficeRights } from '../core/rights';
import { state } from '../core/state';
import { isStaffDevice } from '../core/sync';
import type { WorkspaceUser } from '../core/types';

const CURRENT = 'zodaz_current_user_id';
/** The user who has shown on this device, with the PIN, to be who they say. */
const PROVEN = 'zodaz_pin_confirmed_user_id';

/**
 * A staff device knows its user by name only, and a link can carry the owner's: until the PIN is entered,
 * nobody has more than a staff member's rights there.
 */
export function withDeviceRights(user: WorkspaceUser): WorkspaceUser {
  if (!isStaffDevice() || !hasOfficeRights(user) || readLocal(PROVEN) === user.id) return user;
  return { ...user, role: 'staff', can_view_finance: false };
}

export function setCurrentUser(user: WorkspaceUser): void {
  state.currentUser = withDeviceRights(user);
  writeLocal(CURRENT, user.id);
  userChanged.emit();
}

/** To be called before `setCurrentUser` when the right PIN has been entered. */
export const notePinEntered = (user: WorkspaceUser) => writeLocal(PROVEN, user.id);
export const forgetPins = () => removeLocal(PROVEN);

/** Whoever works here, as the firm's list has them now; until somebody logs in, whoever worked here last. */
export function rememberedUser(): WorkspaceUser | null {
  const id = rememberedUserId();
  const user = state.users.find((each) => each.id === id) ?? state.currentUser ?? state.users[0];
  return user ? withDeviceRights(user) : null;
}
export const rememberedUserId = () => state.currentUser?.id ?? readLocal(CURRENT);
