/** Comments on the members' posts, by the id of the post. */

import { readLocalJson, writeLocal } from '../../core/device/local-storage';
import { now } from '../../core/values/dates';
import { groupBy } from '../../core/values/groups';
import { uuid } from '../../core/values/ids';
import { observable } from '../../ui';
import { getOrCreateDeviceId } from './author';
import {
  type CommunityRecord,
  isRemoved,
  isTakenBack,
  readRows,
  unsentRecords,
  upsertPublicAuditRecord,
} from './cloud';
import { textOf } from './stores';

const CACHE = 'zodaz_pelmo_comments_cache_v1';
const MOST_READ = 300;

export interface CommunityComment extends CommunityRecord {
  commentId: string;
  postId: string;
  content: string;
  nickname: string;
  createdAt: string;
}

type Comments = ReadonlyMap<string, readonly CommunityComment[]>;

/**
 * Object() turns a missing cache into an empty object, so the first start yields an empty map.
 * Entries whose value isn't an array are dropped, as commentsOn spreads and counts these lists.
 */
const loadCachedCommentsMap = (): Comments =>
  new Map(
    Object.entries(Object(readLocalJson(CACHE))).filter((entry): entry is [string, CommunityComment[]] =>
      Array.isArray(entry[1]),
    ),
  );

/**
 * Undefined means that nothing has been read yet, unlike an empty map, which means there are no
 * comments.
 */
const comments = observable<Comments | undefined>(undefined);
export const commentsChanged = comments;

/** From the cache until the cloud has been asked. */
function allComments(): Comments {
  // Only the first call reads the cache. From then on the observable holds the map, and later
  // reads come from there.
  const known = comments.get() ?? loadCachedCommentsMap();
  comments.set(known);
  return known;
}

function saveComments(list: Comments): void {
  comments.set(list);
  writeLocal(CACHE, JSON.stringify(Object.fromEntries(list)));
}

export const commentsOn = (postId: string) => allComments().get(postId) ?? [];
export const getPostCommentCount = (postId: string) => commentsOn(postId).length;

const byPost = (list: readonly CommunityComment[]): Comments => groupBy(list, ({ postId }) => postId);

/** The newest of the whole community, each post's in the order of writing. What is unsent stays. */
export async function syncPelmoCommentsFromCloud(): Promise<void> {
  // Without rows the sync ends here and leaves the map and its cache as they were.
  const rows = await readRows('pelmo_comment', MOST_READ);
  if (!rows) return;
  const received = rows
    .filter((row) => !isRemoved(row) && !isTakenBack(row.id))
    .toReversed()
    .map((row) => ({
      rowUuid: row.id,
      commentId: row.id,
      postId: row.target_id,
      nickname: textOf(row.after_data['nickname']) || row.actor_name || '펠모 회원',
      content: textOf(row.after_data['content']),
      authorDeviceId: textOf(row.after_data['authorDeviceId']),
      createdAt: row.created_at,
    }));
  const known = new Set(received.map(({ commentId }) => commentId));
  // An unsent comment that has come back from the cloud counts once, as received. With a and b
  // received and b and c unsent, only c is added, and the result is a, b, c.
  const own = (unsentRecords('pelmo_comment') as CommunityComment[]).filter(
    ({ commentId }) => !known.has(commentId),
  );
  // The whole map is replaced, so a comment that is neither received nor unsent leaves the cache
  // too.
  saveComments(byPost([...received, ...own].filter(({ postId, content }) => postId && content)));
}

/** False when the other members don't have it yet. */
export async function addComment(post: CommunityRecord, nickname: string, content: string): Promise<boolean> {
  // One id serves as row and comment id, just as the sync takes both from the row.
  const id = uuid();
  const comment: CommunityComment = {
    rowUuid: id,
    commentId: id,
    postId: post.postId!,
    title: post.title,
    nickname,
    content,
    authorDeviceId: getOrCreateDeviceId(),
    createdAt: now(),
  };
  // The map and the list are copied, not changed in place. This comes before the cloud is asked,
  // so the comment shows at once.
  saveComments(new Map(allComments()).set(comment.postId, [...commentsOn(comment.postId), comment]));
  return upsertPublicAuditRecord('pelmo_comment', 'POST_COMMENT', comment);
}

export async function removeComment(comment: CommunityComment): Promise<boolean> {
  const left = commentsOn(comment.postId).filter(({ commentId }) => commentId !== comment.commentId);
  // After the last comment an empty list stays under the post, which counts as 0.
  saveComments(new Map(allComments()).set(comment.postId, left));
  return upsertPublicAuditRecord('pelmo_comment', 'COMMENT_DELETE', { ...comment, isDeleted: true });
}
