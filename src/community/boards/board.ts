/** A members' board: its posts, and what their authors and readers do with them. */
import { readLocalList, writeLocal } from '../../core/device/local-storage';
import { refuse } from '../../core/refuse';
import { showToast } from '../../core/toast';
import { observable } from '../../ui';
import {
  ACTIONS,
  communityCloud,
  refreshPublic,
  unsentRecords,
  upsertPublicAuditRecord,
} from '../records/cloud';
import { syncPelmoCommentsFromCloud } from '../records/comments';
import { NOT_STORED, saySharing, sayTakenBack } from '../records/messages';
import { removePictures, toInlinePictures } from '../records/pictures';
import { MOST_KEPT, writeJsonArr } from '../records/stores';
import type { BoardKind } from './kinds';
import { type CommunityPost, isMine, isPrivate, matchRegionFilter, mergePosts, postOf } from './post';

/**
 * A single key serves whichever boards are created, so the set mixes post ids from different
 * boards.
 */
const LIKED = 'zodaz_pelmo_liked_posts_v1';

/**
 * Each call reads storage afresh into a new set, so a caller may change its copy freely, but
 * nothing lasts until savePelmoLikedSet writes it.
 */
export const getPelmoLikedSet = () => new Set(readLocalList<string>(LIKED));
const savePelmoLikedSet = (ids: ReadonlySet<string>) => writeLocal(LIKED, JSON.stringify([...ids]));

/** A built-in post keeps its own count. */
export const likesOf = ({ postId, likes, isSeed }: CommunityPost, liked: ReadonlySet<string>) =>
  likes + Number(Boolean(isSeed) && liked.has(postId));

/**
 * Gives a new list and leaves the given one alone; an unknown id drops nothing. Putting a post in
 * front of this result replaces its older copy instead of doubling it.
 */
const without = (posts: readonly CommunityPost[], id: string) => posts.filter((post) => post.postId !== id);

export type Board = ReturnType<typeof createBoard>;

/**
 * Storage holds the truth: the cache for public posts, the vault for private ones. The posts in
 * `state` are only a merged copy, so a write to either list shows up after `rebuild`.
 */
export function createBoard(kind: BoardKind) {
  const { type, texts } = kind;
  // The first action marks a record as posted, the second as taken back.
  const [postAction, deleteAction] = ACTIONS[type];
  const state = observable({
    category: 'all',
    region: 'all',
    /** The gallery's second look, with whole posts under each other. */
    isFeed: false,
    posts: undefined as readonly CommunityPost[] | undefined,
  });

  // Read from storage at every call, so code that resumes after an await works on the current list
  // and not on an older one.
  const cached = () => readLocalList<CommunityPost>(kind.cache);
  const vault = () => readLocalList<CommunityPost>(kind.vault);
  const keepCached = (posts: readonly CommunityPost[]) => writeJsonArr(kind.cache, posts, kind.kept);

  function rebuild(): readonly CommunityPost[] {
    const posts = mergePosts(vault(), cached(), kind.seeds);
    state.patch({ posts });
    return posts;
  }
  // The first read builds the list; later reads return the same one until the next rebuild.
  const posts = () => state.get().posts ?? rebuild();
  const postById = (id: string) => posts().find(({ postId }) => postId === id);
  // Undefined both for an unknown post and for someone else's, so callers need one check before
  // they change anything.
  const mine = (id: string) => {
    const post = postById(id);
    return post && isMine(post) ? post : undefined;
  };

  /** False, with a message, when the vault is full or the device refuses: it holds the only copy. */
  function keepPrivate(post: CommunityPost): boolean {
    // The post's own older copy doesn't count towards the limit: in a vault of exactly MOST_KEPT
    // posts, one of them can still be saved again, but a new one is refused.
    const others = without(vault(), post.postId);
    if (others.length >= MOST_KEPT)
      return refuse(`비공개 보관함이 가득 찼습니다(${MOST_KEPT}건). 오래된 글을 지운 뒤 다시 저장해 주세요.`);
    const isStored = writeJsonArr(kind.vault, [{ ...post, visibility: 'private' }, ...others]);
    if (!isStored) showToast(NOT_STORED, 'error');
    return isStored;
  }

  /** Undefined when the device refuses; else whether the other members have it. */
  async function publish(post: CommunityPost): Promise<boolean | undefined> {
    const shared: CommunityPost = { ...post, visibility: 'public', isDeleted: false };
    // The cache is written before the vault copy is dropped. If the device refuses, the private
    // copy is still there and nothing has been sent.
    if (!keepCached([shared, ...without(cached(), post.postId)])) {
      showToast(NOT_STORED, 'error');
      return undefined;
    }
    writeJsonArr(kind.vault, without(vault(), post.postId));
    // Shows the post before the cloud answers. When the answer is false, the post stays in the
    // cache on this device.
    rebuild();
    return upsertPublicAuditRecord(type, postAction, shared);
  }

  // The post leaves this device's cache first, then the cloud. Its pictures go only after the
  // cloud has accepted the deletion, because until then others may still be reading the post.
  async function takeBack(post: CommunityPost): Promise<boolean> {
    keepCached(without(cached(), post.postId));
    rebuild();
    const isGone = await upsertPublicAuditRecord(type, deleteAction, { ...post, isDeleted: true });
    if (isGone) await removePictures(post.images);
    return isGone;
  }

  async function makePrivate(post: CommunityPost): Promise<void> {
    // The pictures have to be turned into inline copies before takeBack, which removes the
    // uploaded ones.
    const images = await toInlinePictures(post.images);
    // A refused vault ends the move here, with the post still public and untouched.
    if (!keepPrivate({ ...post, images })) return;
    // A picture that couldn't be copied is still needed where it lies.
    const copied = post.images.filter((picture) => !images.includes(picture));
    // With pictures a and b, where only a could be made inline, `copied` is [a], so b stays in the
    // cloud and the private post goes on pointing to it.
    const isGone = await takeBack({ ...post, images: copied });
    sayTakenBack(isGone, texts.madePrivate!, '🔒 이 글을 비공개 보관함에 담았습니다.');
  }

  /** The count of a public post is the cloud's; undefined when it can't be asked. */
  async function sendLike(postId: string, isLiked: boolean): Promise<number | null | undefined> {
    // Without a cloud `request` is undefined, and the fallback turns that into an error. A null
    // count is a real answer: `like` takes it to mean that the post is gone.
    const request = communityCloud()?.rpc('like_community_post', { post_id: postId, is_liked: isLiked });
    const { data, error } = (await request) ?? { error: true };
    return error ? undefined : (data as number | null);
  }

  async function like(id: string): Promise<void> {
    const post = postById(id);
    if (!post) return;
    const liked = getPelmoLikedSet();
    const isLiked = !liked.has(id);
    // A built-in post skips all this: only the liked set changes, and likesOf adds the one.
    if (!post.isSeed) {
      // A private or still unsent post is counted on this device, without asking the cloud.
      const isHereOnly = isPrivate(post) || unsentRecords(type).some(({ postId }) => postId === id);
      // Taking a like back from a post with 0 gives max(0, -1), so the count stays at 0.
      const likes = isHereOnly ? Math.max(0, post.likes + (isLiked ? 1 : -1)) : await sendLike(id, isLiked);
      // Leaves before the liked set is touched, so the button doesn't show a like that was never
      // counted.
      if (likes === undefined)
        return showToast('클라우드에 연결되지 않아 추천하지 못했습니다. 잠시 후 다시 눌러 주세요.', 'warn');
      const change = (list: readonly CommunityPost[]) =>
        likes === null
          ? without(list, id)
          : list.map((each) => (each.postId === id ? { ...each, likes } : each));
      if (isPrivate(post)) writeJsonArr(kind.vault, change(vault()));
      else keepCached(change(cached()));
      if (likes === null) {
        rebuild();
        showToast('작성자가 내린 글입니다.');
        return;
      }
    }
    if (isLiked) liked.add(id);
    else liked.delete(id);
    savePelmoLikedSet(liked);
    rebuild();
    if (isLiked && texts.liked) showToast(texts.liked, 'success');
  }

  return {
    kind,
    state,
    posts,
    postById,
    keepPrivate,
    publish,
    rebuild,
    like,

    async refresh(showFeedback = false): Promise<void> {
      rebuild();
      // Comments are awaited too, so the rebuild below comes after both and redraws the cards with
      // fresh comment counts.
      const [received] = await Promise.all([
        refreshPublic(type, cached, (item) => postOf(item, kind.categories, kind.otherCategory)),
        syncPelmoCommentsFromCloud(),
      ]);
      // An empty list is still an answer and replaces the cache; only a missing one leaves the
      // cached posts standing.
      if (received) keepCached(received);
      // The length is that of the merged list, so private and built-in posts count as well.
      const { length } = rebuild();
      if (!showFeedback) return;
      if (received) showToast(texts.refreshed(length), 'success');
      else showToast(texts.refreshedHere);
    },

    async toggleVisibility(id: string): Promise<void> {
      const post = mine(id);
      if (!post) return;
      if (!isPrivate(post)) return makePrivate(post);
      const isShared = await publish(post);
      // Undefined means that publish has already told the member why it failed.
      if (isShared !== undefined) saySharing(isShared, post.title, texts.madePublic!);
    },

    /** True when there was something to remove. */
    async remove(id: string): Promise<boolean> {
      const post = mine(id);
      if (!post) return false;
      writeJsonArr(kind.vault, without(vault(), id));
      // A public post is rebuilt inside takeBack; a private one never gets there, so it needs its
      // own rebuild.
      if (isPrivate(post)) rebuild();
      const isGone = isPrivate(post) || (await takeBack(post));
      sayTakenBack(isGone, texts.deleted, '🗑️ 내 목록에서 삭제했습니다.');
      return true;
    },

    /** What is shown under the chosen filters and the text of the search field. */
    found(query: string, isImported: (post: CommunityPost) => boolean): CommunityPost[] {
      const { category, region } = state.get();
      const wanted = query.trim().toLowerCase();
      return posts().filter((post) => {
        // Besides real categories, the filter takes four special values that look at the post's
        // state instead of its category.
        const inCategory =
          category === 'all' ||
          (category === 'my_private' && isPrivate(post)) ||
          (category === 'has_photo' && post.images.length > 0) ||
          (category === 'imported' && isImported(post)) ||
          post.category === category;
        const inRegion =
          matchRegionFilter(post.region, post.subRegion, region) ||
          (kind.showsNationwide && post.region === '전국');
        // Missing fields become empty text, so a search can't match the word "undefined". An empty
        // query is found in every text and so filters nothing.
        const text = kind.searched.map((key) => post[key] ?? '').join(' ');
        return inCategory && inRegion && text.toLowerCase().includes(wanted);
      });
    },
  };
}
