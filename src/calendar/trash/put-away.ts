/**
 * A note is its sender's and everybody's who got it. Whoever puts it away does so for themselves, by a row of their own that
 * names the note. Earlier versions marked the note itself as deleted, which puts it away for all.
 */
import { isOwnedByMe, viewerKey } from '../../books/visibility';
import { derived } from '../../core/data/derived';
import { commitRows, findRow, type SaveOutcome } from '../../core/data/rows';
import { state } from '../../core/state';
import type { Memo, WorkspaceUser } from '../../core/types';
import { instant, now } from '../../core/values/dates';
import { sharedId } from '../../core/values/ids';

export const PUT_AWAY = 'put_away';
type Place = 'archive' | 'board' | 'nowhere';

const marks = derived(
  ['cal_memos'],
  () => {
    const own = state.memos.filter((memo) => memo.scope === PUT_AWAY && isOwnedByMe(memo));
    return new Map(own.map((mark) => [mark.title, mark]));
  },
  viewerKey,
);

/** "archive 2026-03-10T00:00:00.000Z": the row changes with its member's name, too. */
function readMark({ content }: Memo): { place: Place; since: string } {
  const [place, since = ''] = (content ?? '').split(' ');
  return { place: place as Place, since };
}

/** Where this member has put a note, and when; undefined for one that lies where it came. */
export function placeOf(note: Memo) {
  const mark = marks().get(note.id);
  return mark && readMark(mark);
}

export const isOnBoard = (note: Memo) => !note.is_deleted && (placeOf(note)?.place ?? 'board') === 'board';

/** Two devices of a member make the same row. */
const markId = (userId: string, note: string) => sharedId(`${userId} ${note}`);

export function putNotes(ids: readonly string[], place: Place): Promise<SaveOutcome> {
  const user = state.currentUser;
  if (!user?.id && ids.length) return Promise.resolve('failed');
  const rows = ids.map((note) => ({
    id: markId(user!.id, note),
    workspace_id: state.workspaceId,
    scope: PUT_AWAY,
    title: note,
    content: `${place} ${now()}`,
    owner_id: user!.id,
    owner_name: user!.name,
    created_at: now(),
  }));
  return commitRows({ cal_memos: rows });
}

/** For so long a note that was put away can come back. */
export const MEMO_ARCHIVE_RETENTION_MS = 30 * 86_400_000;
const isOld = (mark: Memo) => Date.now() - instant(readMark(mark).since) > MEMO_ARCHIVE_RETENTION_MS;

export function isKeptBy({ id: userId }: WorkspaceUser, note: Memo): boolean {
  const mark = findRow('cal_memos', markId(userId, note.id));
  return !mark || readMark(mark).place === 'board' || !isOld(mark);
}

/** This member's marks of notes that are no more. */
export const emptyMarks = () =>
  [...marks().values()].filter((mark) => isOld(mark) && !findRow('cal_memos', mark.title));
