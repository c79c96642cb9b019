/** To whom one can write. */
import { derived } from '../../core/data/derived';
import { state } from '../../core/state';
import { activeUsers } from '../../core/user/roles';
import { NOBODY } from '../../people/device-user';
import { getMyMemberIdentity, memberKey } from './identity';
import { ALL, ALL_MEMBERS, type ChatMeta, hasLeft, parseDmMeta } from './message';

export interface RecipientCandidate {
  id: string;
  name: string;
  dept: string;
  role: string;
  /** Has left the firm. What was said is still there to be read. */
  isFormer?: boolean;
}

/** How a member is called here. Who has left is somebody else than the colleague who has the name now. */
export const nameInChat = (name: string, id?: string | null): string =>
  hasLeft(id) && activeUsers().some((user) => user.name.trim() === name) ? `${name} (퇴사)` : name;

/** Other rows of the table are settings, which nobody has written to anybody. */
const WRITTEN_BY_MEMBERS = new Set(['work', 'personal', 'dm', 'chat']);

/** The other members, and whoever else has written or been written to. */
export const collectOfficeRecipientCandidates = derived(
  ['cal_users', 'cal_memos'],
  (): readonly RecipientCandidate[] => {
    const own = getMyMemberIdentity().name;
    const found = new Map<string, RecipientCandidate>();
    for (const { id, name, department = '', role = 'staff' } of activeUsers()) {
      const known = name.trim();
      if (known && known !== own) found.set(known, { id: id || known, name: known, dept: department, role });
    }
    const add = (given: string | undefined, id?: string | null) => {
      const known = (given ?? '').trim();
      if (!known || known === own || known === NOBODY.name) return;
      const name = nameInChat(known, id);
      const member = found.get(name) ?? { id: id || name, name, dept: '', role: 'staff' };
      found.set(name, hasLeft(id) ? { ...member, isFormer: true } : member);
    };
    for (const memo of state.memos) {
      if (!WRITTEN_BY_MEMBERS.has(memo.scope)) continue;
      add(memo.owner_name, memo.owner_id);
      if (memo.scope !== 'dm' && memo.scope !== 'chat') continue;
      const { toName, toId } = parseDmMeta(memo);
      if (toName !== ALL_MEMBERS && toName !== '전체') add(toName, toId);
    }
    return [...found.values()];
  },
  memberKey,
);

/** To whom a new note can go. */
export const noteRecipients = () => collectOfficeRecipientCandidates().filter(({ isFormer }) => !isFormer);

/** The address of a member, or of everybody for `ALL`. */
export function addressOf(target: string): Pick<ChatMeta, 'toId' | 'toName'> {
  if (target === ALL) return { toId: ALL, toName: ALL_MEMBERS };
  const known = collectOfficeRecipientCandidates().find(({ name }) => name === target);
  return { toId: known?.id ?? target, toName: target };
}

/** Everybody in the firm, as far as this device knows. */
export function memberNames(): readonly string[] {
  const names = new Set(activeUsers().flatMap(({ name }) => name.trim() || []));
  const known = collectOfficeRecipientCandidates().map(({ name }) => name);
  return names.size >= 2 ? [...names] : [getMyMemberIdentity().name, ...known];
}
