/** Which PIN opens what. */
import { settings } from '#settings';
import { command } from '../core/command';
import { readLocal, removeLocal, writeLocal } from '../core/device/local-storage';
import { state } from '../core/state';
import type { WorkspaceUser } from '../core/types';
import { hasOfficeRights } from '../core/user/rights';
import { activeUsers } from '../core/user/roles';
import { hashPin, isPinHash, matchesPinHash } from './pin';

/** The login field takes no more, so a longer PIN could never be typed. */
export const MAX_PIN_LENGTH = 8;
export const PIN_TOO_LONG = `PIN 번호는 ${MAX_PIN_LENGTH}자리까지 입력할 수 있습니다.`;

const MASTER_PIN = 'zodaz_finance_master_pin';
/** Where it waits while this device is in another workspace. */
const masterPinKeyOf = (workspaceId: string) => `${MASTER_PIN}_${workspaceId}`;

/** Old rows and the installation's defaults hold the PIN itself. An empty value matches nothing. */
const matchesStored = (pin: string, stored: string | undefined) =>
  Boolean(stored) && (isPinHash(stored!) ? matchesPinHash(pin, stored!) : pin === stored);

/** The user with an old clear PIN hashed, for whatever is written anew. */
export const withHashedPin = (user: WorkspaceUser): WorkspaceUser =>
  user.pin_code && !isPinHash(user.pin_code) ? { ...user, pin_code: hashPin(user.pin_code) } : user;

const loginPinOf = ({ pin_code, role }: WorkspaceUser) =>
  pin_code || (role === 'admin' ? settings.defaultAdminPin : settings.defaultUserPin);

export const hasLoginPin = (user: WorkspaceUser) => Boolean(loginPinOf(user));
export const isLoginPin = (user: WorkspaceUser, pin: string) => matchesStored(pin, loginPinOf(user));

export const administrators = () => activeUsers().filter(({ role }) => role === 'admin');

const masterPin = () => readLocal(MASTER_PIN) || settings.initialFinancePin;
export const storeMasterPin = (hash: string) => writeLocal(MASTER_PIN, hash);
export const forgetMasterPin = () => removeLocal(MASTER_PIN);

const financeHolders = () => activeUsers().filter(hasOfficeRights);

export const isValidFinanceAdminPin = command('isValidFinanceAdminPin', (typed: string): boolean => {
  const pin = String(typed ?? '').trim();
  if (!pin) return false;
  if (matchesStored(pin, masterPin())) return true;
  return (
    pin !== settings.defaultUserPin && financeHolders().some((user) => matchesStored(pin, user.pin_code))
  );
});

/** Whether any PIN would pass `isValidFinanceAdminPin`. */
export const canUnlockFinance = () =>
  Boolean(masterPin()) ||
  financeHolders().some(
    ({ pin_code }) =>
      pin_code && !(settings.defaultUserPin && matchesStored(settings.defaultUserPin, pin_code)),
  );

/** What an installation begins with can be read in the built page. */
const isSecret = (stored: string) =>
  ![settings.defaultAdminPin, settings.defaultUserPin, settings.initialFinancePin].some((pin) =>
    matchesStored(pin, stored),
  );

/** As far as they prove anything. */
const secretsAmong = (pins: readonly (string | null | undefined)[]) =>
  pins.filter((stored): stored is string => Boolean(stored) && isSecret(stored!));

/** The stored PINs of the administrators and of whoever works on this device. */
const pinsOfOwners = () =>
  secretsAmong([
    readLocal(MASTER_PIN),
    state.currentUser?.pin_code,
    ...administrators().map(({ pin_code }) => pin_code),
  ]);

export const hasPinOfOwner = () => pinsOfOwners().length > 0;
export const isPinOfOwner = (pin: string) => pinsOfOwners().some((stored) => matchesStored(pin, stored));

/** What opens the money of another workspace: the PINs of its members, and the master PIN that it has left on this device. */
const financePinsOf = (members: readonly WorkspaceUser[], workspaceId: string) =>
  secretsAmong([
    readLocal(masterPinKeyOf(workspaceId)),
    ...members
      .filter((user) => user.is_active !== false && hasOfficeRights(user))
      .map((user) => user.pin_code),
  ]);

export const hasFinancePin = (members: readonly WorkspaceUser[], workspaceId: string) =>
  financePinsOf(members, workspaceId).length > 0;
export const isFinancePin = (pin: string, members: readonly WorkspaceUser[], workspaceId: string) =>
  financePinsOf(members, workspaceId).some((stored) => matchesStored(pin, stored));

/** Whether a change of the master PIN has an old one to ask for. */
export const hasMasterPin = () => Boolean(masterPin()) || administrators().slice(0, 1).some(hasLoginPin);

/** The device's master PIN or the first administrator's; a manager's doesn't count. */
export const isMasterPin = (pin: string) =>
  matchesStored(pin, masterPin()) ||
  administrators()
    .slice(0, 1)
    .some((admin) => isLoginPin(admin, pin));
