/** Whose a backup is. Its content says so: each new PC has a code of its own. */
import { isGreeting } from '../core/seed';
import type { Memo, Row, StoreLists } from '../core/types';
import { idMover } from './restore-rules';

/** `unproven`: only the user can say so. */
export type Whose = 'ours' | 'anothers' | 'unproven';

type Lists = Partial<Pick<StoreLists, 'events' | 'memos' | 'clients'>>;
export interface Firm extends Lists {
  workspaceId: string;
  /** Its business number, as far as it was typed. */
  bizNo: string;
}

export const isPostIt = ({ scope }: Memo) => scope === 'work' || scope === 'personal';

/** Names, PINs and the firm's profile don't count: they are typed on a new PC before anything is imported there. */
const workOf = ({ events = [], memos = [], clients = [] }: Lists): Row[] =>
  [...events, ...memos.filter(isPostIt), ...clients].filter((row) => !row.is_deleted && !isGreeting(row));

export const hasWork = (lists: Lists) => workOf(lists).length > 0;

export function whoseBackup(copy: Firm, here: Firm): Whose {
  const present = new Set(workOf(here).map(({ id }) => id));
  const rows = workOf(copy);
  const isSameCalendar = copy.workspaceId === here.workspaceId;
  const isKnown = (moved: (id: string) => string) => rows.some(({ id }) => present.has(moved(id)));
  const isKnownAsOurs = isKnown(isSameCalendar ? (id) => id : idMover(copy.workspaceId, here.workspaceId));
  // A firm that has got another number since is still the same.
  if (isSameCalendar && isKnownAsOurs) return 'ours';
  const [there, own] = [copy, here].map(({ bizNo }) => bizNo.replace(/\D/g, ''));
  if (there!.length === 10 && own!.length === 10) return there === own ? 'ours' : 'anothers';
  if (isKnownAsOurs) return 'ours';
  if (isKnown(idMover(copy.workspaceId, here.workspaceId, true))) return 'anothers';
  return isSameCalendar || !present.size ? 'ours' : 'unproven';
}
