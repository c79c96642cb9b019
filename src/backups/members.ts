/** The members after a restore. Whoever has an account here keeps it, with the PIN and the rights that it has. */
import { DEFAULT_USER_NAME } from '../core/seed';
import type { WorkspaceUser } from '../core/types';
import { now } from '../core/values/dates';

const accessOf = ({ pin_code, role, can_view_finance, is_active }: WorkspaceUser) => ({
  pin_code,
  role,
  can_view_finance,
  is_active,
});

/** The account that each calendar begins with, as long as nobody has made it his own. */
const isUnnamed = ({ name, role, pin_code }: WorkspaceUser) =>
  name === DEFAULT_USER_NAME && role === 'admin' && !pin_code;

/** A new PC, whose only account waits for the firm's administrator. */
const isPlaceholder = (user: WorkspaceUser, present: readonly WorkspaceUser[]) =>
  present.length === 1 && isUnnamed(user);

/**
 * Which account here is whose in the firm's own backup, where the ids differ: a new PC has made one for the owner before
 * anything was imported there.
 */
export function accountsHere(
  copies: readonly WorkspaceUser[],
  present: readonly WorkspaceUser[],
  current: WorkspaceUser | null,
): Map<string, string> {
  const ids = new Map<string, string>();
  const isOpen = ({ id }: WorkspaceUser, list: readonly WorkspaceUser[]) =>
    !list.some((user) => user.id === id);
  const taken = new Set<string>();
  const pair = (copy: WorkspaceUser | undefined, own: WorkspaceUser | null | undefined) => {
    if (!copy || !own || ids.has(copy.id) || taken.has(own.id)) return;
    if (!isOpen(copy, present) || !isOpen(own, copies)) return;
    ids.set(copy.id, own.id);
    taken.add(own.id);
  };
  const namesake = ({ name }: WorkspaceUser) => present.find((user) => user.name === name);
  for (const copy of copies) pair(copy, namesake(copy));
  pair(copies.find(isUnnamed), current);
  const placeholder = present.find((user) => isPlaceholder(user, present));
  const founder = copies.find(({ role, is_active }) => role === 'admin' && is_active !== false);
  pair(founder, placeholder);
  return ids;
}

/** The backup's members under their ids here. A backup lets nobody in who was removed since. */
export function restoreMembers(
  copies: readonly WorkspaceUser[],
  present: readonly WorkspaceUser[],
  wasRemoved: (copy: WorkspaceUser) => boolean,
): { members: WorkspaceUser[]; removed: WorkspaceUser[] } {
  const here = new Map(present.map((user) => [user.id, user]));
  const isTaken = (name: string, id: string) => present.some((user) => user.id !== id && user.name === name);
  const removed = copies.filter((copy) => !here.has(copy.id) && wasRemoved(copy));
  const members = copies.flatMap((copy) => {
    const member = here.get(copy.id);
    if (!member) return removed.includes(copy) ? [] : [copy];
    if (isPlaceholder(member, present)) return [{ ...copy, updated_at: now() }];
    if (isUnnamed(copy)) return [member];
    return [{ ...copy, name: isTaken(copy.name, copy.id) ? member.name : copy.name, ...accessOf(member) }];
  });
  return { members, removed };
}
