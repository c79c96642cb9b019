/** The members after a restore or a merge. Whoever restores keeps an account with the rights that they have. */

import { mapTexts } from '../core/device/media';
import { DEFAULT_USER_NAME, getDefaultSeedData } from '../core/seed';
import type { Row, StoreLists, WorkspaceUser } from '../core/types';

const accessOf = ({ pin_code, role, can_view_finance, is_active }: WorkspaceUser) => ({
  pin_code,
  role,
  can_view_finance,
  is_active,
});

/**
 * The members as the backup has them, with their present PINs and roles. A backup lets nobody in who was removed
 * since. Only a list that has been begun anew, on a new PC, gets its members from there.
 */
export function restoreMembers(
  copies: readonly WorkspaceUser[],
  present: readonly WorkspaceUser[],
): WorkspaceUser[] {
  const members = new Map(present.map((user) => [user.id, user]));
  const isSameList = copies.some(({ id }) => members.has(id));
  const isTaken = (name: string, id: string) => present.some((user) => user.id !== id && user.name === name);
  return copies.flatMap((copy) => {
    const member = members.get(copy.id);
    if (!member) return isSameList ? [] : [copy];
    return [{ ...copy, name: isTaken(copy.name, copy.id) ? member.name : copy.name, ...accessOf(member) }];
  });
}

export interface Successor {
  seed: WorkspaceUser;
  user: WorkspaceUser;
}

/**
 * A new calendar has generated its first user. The firm's administrator in the backup takes that account's place,
 * unless somebody has given it another name.
 */
export function successorOfSeed(
  copies: readonly WorkspaceUser[],
  present: readonly WorkspaceUser[],
): Successor | undefined {
  const [seed, ...others] = present;
  if (!seed?._isSeed || others.length || copies.some(({ id }) => id === seed.id)) return undefined;
  const admins = copies.filter(({ role, is_active }) => role === 'admin' && is_active !== false);
  const user =
    admins.find(({ name }) => name === seed.name) ??
    (seed.name === DEFAULT_USER_NAME ? admins[0] : undefined);
  return user && { seed, user };
}

/** What was entered under the generated account belongs to its successor. */
export const rowsOfSuccessor = <T extends Row>(rows: readonly T[], { seed, user }: Successor): T[] =>
  rows.flatMap((row) => {
    const moved = mapTexts(row, (text) => (text === seed.id ? user.id : text));
    return moved === row ? [] : [moved];
  });

const isUnnamed = ({ name, role, pin_code }: WorkspaceUser) =>
  name === DEFAULT_USER_NAME && role === 'admin' && !pin_code;

/**
 * What every calendar begins with, and nobody has written: a merge takes no greetings, and no administrator whom nobody
 * has named. What was entered under that account belongs to whoever merges it.
 */
export function withoutSeeds<L extends Partial<Pick<StoreLists, 'users' | 'events' | 'memos'>>>(
  lists: L,
  present: readonly WorkspaceUser[],
  current: WorkspaceUser | null,
): L {
  const { events, memos } = getDefaultSeedData();
  const isMember = ({ id }: Row) => present.some((user) => user.id === id);
  const account = lists.users?.find((user) => isUnnamed(user) && !isMember(user));
  const kept = {
    ...lists,
    ...(lists.users && { users: lists.users.filter((user) => user !== account) }),
    // Whoever writes something else there has made a job of it.
    ...(lists.events && {
      events: lists.events.filter(
        ({ title, description }) => title !== events[0]!.title || description !== events[0]!.description,
      ),
    }),
    ...(lists.memos && { memos: lists.memos.filter(({ content }) => content !== memos[0]!.content) }),
  };
  return account && current ? mapTexts(kept, (text) => (text === account.id ? current.id : text)) : kept;
}
