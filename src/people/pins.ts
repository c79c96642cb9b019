/** Which PIN opens what. */
import { settings } from '#settings';
import { command } from '../core/command';
import { readLocal, removeLocal, writeLocal } from '../core/device/local-storage';
import type { StoredKey } from '../core/device/stored';
import { state } from '../core/state';
import type { WorkspaceUser } from '../core/types';
import { canManageUsers, hasFinancePermission, hasOfficeRights, isWindowUnlocked } from '../core/user/rights';
import { activeUsers } from '../core/user/roles';
import { hashPin, isPinHash, matchesPinHash } from './pin';

/** The login field takes no more, so a longer PIN could never be typed. */
export const MAX_PIN_LENGTH = 8;
const PIN_TOO_LONG = `PIN 번호는 ${MAX_PIN_LENGTH}자리까지 입력할 수 있습니다.`;

/** Why nobody can have such a PIN. */
export function lengthRefusal(pin: string): string | undefined {
  if (pin.length < 4) return '새 PIN 번호를 4자리 이상 입력해 주세요.';
  return pin.length > MAX_PIN_LENGTH ? PIN_TOO_LONG : undefined;
}

/** Why this can't be the new PIN that an administrator saves for this account. */
export const pinRefusal = (pin: string, user: Pick<WorkspaceUser, 'id' | 'role'>) =>
  lengthRefusal(pin) ?? (opensOtherRights(pin, user) ? SAME_PIN : undefined);

const MASTER_PIN = 'zodaz_finance_master_pin';
/** Where it waits while this device is in another workspace. */
const masterPinKeyOf = (workspaceId: string): StoredKey => `${MASTER_PIN}_${workspaceId}`;
/** The stored form of the PIN that has unlocked the money here. */
const OPENED_WITH = 'zodaz_finance_opened_with';

/** Old rows and the installation's defaults hold the PIN itself. An empty value matches nothing. */
const matchesStored = (pin: string, stored: string | undefined) =>
  Boolean(pin && stored) && (isPinHash(stored!) ? matchesPinHash(pin, stored!) : pin === stored);

/** The user with an old clear PIN hashed, for whatever is written anew. */
export const withHashedPin = (user: WorkspaceUser): WorkspaceUser =>
  user.pin_code && !isPinHash(user.pin_code) ? { ...user, pin_code: hashPin(user.pin_code) } : user;

export const SAME_PIN =
  '권한이 다른 직원이 같은 PIN 번호를 쓰고 있습니다. 그 번호로 서로의 화면이 열리니 다른 번호로 정해 주세요.';

/** Whether somebody with other rights has this PIN. Only for an administrator: anybody else could guess PINs by it. */
export const opensOtherRights = (pin: string, { id, role }: Pick<WorkspaceUser, 'id' | 'role'>) =>
  activeUsers().some((user) => user.id !== id && user.role !== role && matchesStored(pin, user.pin_code));

const loginPinOf = ({ pin_code, role }: WorkspaceUser) =>
  pin_code || (role === 'admin' ? settings.defaultAdminPin : settings.defaultUserPin);

export const hasLoginPin = (user: WorkspaceUser) => Boolean(loginPinOf(user));
export const isLoginPin = (user: WorkspaceUser, pin: string) => matchesStored(pin, loginPinOf(user));

export const administrators = () => activeUsers().filter(({ role }) => role === 'admin');

/** Whoever changes the firm's PIN means the first administrator's who has one, and whoever sets the first one his own. */
export const pinOwner = () =>
  administrators().find(({ pin_code }) => pin_code) ??
  administrators().find(({ id }) => id === state.currentUser?.id) ??
  administrators()[0];

/** This device's own counts only until an administrator has one: that can be changed elsewhere, and this one can't. */
const masterPin = () => (pinOwner()?.pin_code ? '' : readLocal(MASTER_PIN) || settings.initialFinancePin);
export const storeMasterPin = (hash: string) => writeLocal(MASTER_PIN, hash);
export const forgetMasterPin = () => removeLocal(MASTER_PIN);

type StoredPin = string | null | undefined;
const isSet = (stored: StoredPin): stored is string => Boolean(stored);
const pinsOf = (users: readonly WorkspaceUser[]) => users.map(({ pin_code }) => pin_code).filter(isSet);

/** The stored PINs of the administrators. */
const adminPins = () => [masterPin(), ...pinsOf(administrators())].filter(isSet);

/** Those that open the money, the administrators' first. The PIN that every employee begins with is none of them. */
const financePins = () => [
  ...[masterPin()].filter(isSet),
  ...pinsOf([...administrators(), ...activeUsers().filter(hasOfficeRights)]).filter(
    (stored) => !matchesStored(settings.defaultUserPin, stored),
  ),
];

/** The stored PIN that this one matches, if it opens the money. */
const financePinOf = (typed: string) =>
  financePins().find((stored) => matchesStored(String(typed ?? '').trim(), stored));

export const isValidFinanceAdminPin = command('isValidFinanceAdminPin', (typed: string): boolean =>
  Boolean(financePinOf(typed)),
);

export const noteFinancePin = (pin: string) => writeLocal(OPENED_WITH, financePinOf(pin) ?? '');
export const forgetFinancePin = () => removeLocal(OPENED_WITH);

export const isAdministratorsPin = (pin: string) => adminPins().includes(financePinOf(pin) ?? '');

/** Whether an administrator works here, or has unlocked this window. A manager's PIN unlocks the money alone. */
export function isAdministratorHere(): boolean {
  const opened = isWindowUnlocked() && readLocal(OPENED_WITH);
  return opened ? adminPins().includes(opened) : canManageUsers() && hasFinancePermission();
}

/** Whether the PIN that has unlocked the money here has been changed since, or its owner has lost the right. */
export function isFinancePinLapsed(): boolean {
  const opened = readLocal(OPENED_WITH);
  // Before the members are loaded nobody has a PIN.
  if (!opened || !state.users.length) return false;
  return financePins().every((stored) => isNewPin(opened, stored));
}

/** Whether the user has another PIN than before. An old one in clear that is only hashed now is still the same. */
export function isNewPin(before: string | undefined, now: string | undefined): boolean {
  if ((before ?? '') === (now ?? '')) return false;
  return !(before && now && !isPinHash(before) && matchesStored(before, now));
}

/** Somebody has changed a PIN on this device, and needn't enter the new one to go on. */
export function replaceFinancePin(before: string | undefined, now: string): void {
  if (before && readLocal(OPENED_WITH) === before) writeLocal(OPENED_WITH, now);
}

/** Whether any PIN would pass `isValidFinanceAdminPin`. */
export const canUnlockFinance = () => financePins().length > 0;

/** With a manager's PIN alone, an owner who locks the money couldn't open it again. */
export const canUnlockAgain = () => (canManageUsers() ? adminPins().length > 0 : canUnlockFinance());

/** What an installation begins with can be read in the built page. */
const isSecret = (stored: string) =>
  ![settings.defaultAdminPin, settings.defaultUserPin, settings.initialFinancePin].some((pin) =>
    matchesStored(pin, stored),
  );

/** As far as they prove anything. */
const secretsAmong = (pins: readonly StoredPin[]) => pins.filter(isSet).filter(isSecret);

/** The stored PINs of the administrators and of whoever works on this device. */
const pinsOfOwners = () => secretsAmong([state.currentUser?.pin_code, ...adminPins()]);

export const hasPinOfOwner = () => pinsOfOwners().length > 0;
export const isPinOfOwner = (pin: string) => pinsOfOwners().some((stored) => matchesStored(pin, stored));

/** What opens the money of another workspace: the PINs of its members, and the master PIN that it has left on this device. */
const financePinsOf = (members: readonly WorkspaceUser[], workspaceId: string) =>
  secretsAmong([
    readLocal(masterPinKeyOf(workspaceId)),
    ...pinsOf(members.filter((user) => user.is_active !== false && hasOfficeRights(user))),
  ]);

export const hasFinancePin = (members: readonly WorkspaceUser[], workspaceId: string) =>
  financePinsOf(members, workspaceId).length > 0;
export const isFinancePin = (pin: string, members: readonly WorkspaceUser[], workspaceId: string) =>
  financePinsOf(members, workspaceId).some((stored) => matchesStored(pin, stored));

/** Whether a change of the master PIN has an old one to ask for. */
export const hasMasterPin = () =>
  Boolean(masterPin()) || [pinOwner()].some((admin) => admin && hasLoginPin(admin));

/** The device's master PIN or the first administrator's; a manager's doesn't count. */
export const isMasterPin = (pin: string) =>
  matchesStored(pin, masterPin()) || [pinOwner()].some((admin) => admin && isLoginPin(admin, pin));

/** Whether there is one that not everybody can read in the built page. */
export const hasOwnMasterPin = () => Boolean(pinOwner()?.pin_code || readLocal(MASTER_PIN));
