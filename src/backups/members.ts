/** The members after a restore or a merge. Whoever restores keeps an account with the rights that they have. */

import { mapTexts } from '../core/device/media';
import { DEFAULT_USER_NAME } from '../core/seed';
import type { Row, WorkspaceUser } from '../core/types';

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
