/** A file that has changed is learned anew, and what its earlier versions taught no longer holds. */
import { type LearnedDb, REPLACED, replaceIn } from '../database/store';
import type { LearnHistoryEntry } from '../database/types';
import { fileOf } from '../database/versions';

const earlierAt = (relPath: string, sha256: string, db: LearnedDb): [string, LearnHistoryEntry][] =>
  relPath
    ? [...db.history].filter(
        ([hash, entry]) => fileOf(hash) !== fileOf(sha256) && entry['relPath'] === relPath,
      )
    : [];

export function forgetFileAtPath(relPath: string, sha256: string, db: LearnedDb): void {
  for (const [hash, entry] of earlierAt(relPath, sha256, db))
    if (entry.status === 'learned' || entry.status === 'undecided')
      replaceIn(db, hash, { history: [[hash, { ...entry, status: REPLACED }]] });
}

/** What the user has said of the same file before: a price list is written anew every few months. */
export const answerForPath = (relPath: string, sha256: string, db: LearnedDb): unknown =>
  earlierAt(relPath, sha256, db).findLast(([, entry]) => entry['docType'])?.[1]['docType'];
