/**
 * Profile and lists of whoever has used the program alone and then founds or joins a firm. Out of a calendar in which
 * somebody has a PIN nothing comes along, for it may be another firm's.
 */
import {
  getQuoteSupplierConfig,
  hasQuoteSupplierMeaningfulData as isMeaningful,
  type SupplierConfig,
} from '../books/profile';
import { userChanged } from '../core/app-events';
import {
  areFirstListsGiven,
  firmListsRestored,
  giveFirstLists,
  readFirmList,
  writeFirmList,
} from '../core/device/firm-lists';
import { ownerOfPlainKeys } from '../core/device/local-storage';
import { FIRM_LISTS, type FirmListName } from '../core/device/stored';
import { slot } from '../core/slot';
import { state } from '../core/state';
import { watchFirm } from '../core/store';
import { readUsersOf } from '../core/store/load';
import { workspacesHere } from '../core/store/local-copy';
import { hasProvenFinance } from '../core/sync/transfer/owner';
import type { WorkspaceUser } from '../core/types';
import { canManageUsers } from '../core/user/rights';
import { saveQuoteSupplierConfig } from '../profile/sync';

interface Belongings {
  profile?: SupplierConfig;
  lists: { name: FirmListName; list: unknown }[];
}

export const comesAlong = slot<(things: string) => Promise<boolean>>('comesAlong');

const hasPin = ({ pin_code, is_active }: WorkspaceUser) => is_active !== false && Boolean(pin_code);
export const hasPins = () => state.users.some(hasPin);

/** What the open firm has of its own. */
function belongings(): Belongings {
  const profile = getQuoteSupplierConfig();
  const lists = FIRM_LISTS.map((name) => ({ name, list: readFirmList(name) }));
  return {
    ...(isMeaningful(profile) && { profile }),
    lists: lists.filter(({ list }) => list !== undefined),
  };
}

/**
 * A firm that was founded here with an earlier version goes on with the lists of the calendar before it, as long as this PC knows no
 * other firm. Whoever founds or joins one now is asked.
 */
export async function settleFirstLists(): Promise<void> {
  if (areFirstListsGiven()) return;
  const first = ownerOfPlainKeys();
  const [firm, ...others] = workspacesHere().filter((id) => id !== first);
  const isOnlyFirm = firm && !others.length && !(await readUsersOf(first)).some(hasPin);
  giveFirstLists(isOnlyFirm ? firm : first);
}

let waiting: (Belongings & { workspaceId: string }) | undefined;

/** Call it before a calendar is left, and what it returns in the next one. */
export function packBelongings(): () => void {
  const packed = hasPins() ? undefined : belongings();
  return () => {
    waiting = packed && { ...packed, workspaceId: state.workspaceId };
  };
}

/** In a firm with PINs he is its owner only after his login. */
async function askOwner(): Promise<void> {
  if (!waiting || !canManageUsers() || !hasProvenFinance()) return;
  const { workspaceId, ...brought } = waiting;
  waiting = undefined;
  if (workspaceId !== state.workspaceId) return;
  const own = belongings();
  const profile = own.profile ? undefined : brought.profile;
  const lists = brought.lists.filter(({ name }) => !own.lists.some((each) => each.name === name));
  const isHere = watchFirm();
  const things = [
    profile && `${profile.companyName && `'${profile.companyName}'의 `}상호·계좌·도장`,
    lists.length && '업무항목·빠른 버튼 목록',
  ].filter(Boolean);
  if (!things.length || !(await comesAlong(things.join('과 '))) || !isHere()) return;
  if (profile) saveQuoteSupplierConfig(profile);
  for (const { name, list } of lists) writeFirmList(name, list);
  firmListsRestored.emit();
}

export const offerBelongings = () => userChanged.on(() => void askOwner());
