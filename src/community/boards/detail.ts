/** One post in full: which is open, its pictures, its comments. */

import { writeLocal } from '../../core/device/local-storage';
import { showToast } from '../../core/toast';
import { holds } from '../../core/user/desk';
import { clamp } from '../../core/values/numbers';
import { copyImageDataToClipboard, imageFileName, saveImageDataToFile } from '../../images/copy-save';
import { openImageLightbox } from '../../images/lightbox';
import { createDraft, observable, showModal } from '../../ui';
import { isOwn } from '../records/author';
import { addComment, commentsOn, removeComment, syncPelmoCommentsFromCloud } from '../records/comments';
import { saySharing, sayTakenBack } from '../records/messages';
import { savedNickname } from '../records/stores';
import { boards } from './boards';
import type { Source } from './kinds';
import { type CommunityPost, contentOf } from './post';

export const DETAIL_MODAL = 'dph-post-detail-modal';
/**
 * The same key under which the gallery's form remembers its nickname, so a name used in one place
 * is offered in the other.
 */
const NICKNAME = 'zodaz_lounge_nickname';

/**
 * Holds ids rather than the post itself, so readers get the board's present copy. The photo number
 * may lie past the last picture; shownPhoto brings it into range.
 */
export const detail = observable<{ source: Source; postId: string; photo: number } | undefined>(undefined);

/**
 * Undefined has two meanings: nothing is open, or the open post is no longer on its board.
 */
export function getActiveDetailPostObj(): CommunityPost | undefined {
  const open = detail.get();
  return open && boards[open.source].postById(open.postId);
}

/**
 * Turns whatever a caller passes into a whole number from 0 up: "2" gives 2, 2.9 gives 2, -3 gives
 * 0. The `|| 0` catches NaN, which Math.max would pass on.
 */
const indexOf = (index: unknown) => Math.max(0, Math.trunc(Number(index)) || 0);

export async function openDetail(source: Source, postId: string, startIndex: unknown = 0): Promise<void> {
  // An unknown board or post leaves the modal as it is. hasOwn keeps inherited names such as
  // "toString" from passing as a board.
  if (!Object.hasOwn(boards, source) || !boards[source].postById(postId)) return;
  detail.set({ source, postId, photo: indexOf(startIndex) });
  // A name already typed is kept; the remembered one only fills an empty field.
  comment.set({ nickname: comment.get().nickname || savedNickname(NICKNAME) });
  showModal(DETAIL_MODAL);
  // Comes last, so the post is on screen before the comments have been fetched.
  await syncPelmoCommentsFromCloud();
}

/** What a trade or a job asks stands before its text. */
export const detailText = (post: CommunityPost) =>
  [
    post.payText
      ? `💰 급여/일당 조건: ${post.payText}`
      : post.priceText && `💰 희망 단가/조건: ${post.priceText}`,
    post.contact && `📞 연락처/지원문의: ${post.contact}`,
    contentOf(post),
  ]
    .filter(Boolean)
    .join('\n\n');

// --- Pictures ---

export function shownPhoto() {
  const post = getActiveDetailPostObj();
  if (!post?.images.length) return undefined;
  // With 3 pictures a stored number of 5 shows the last, index 2. The assertion holds because a
  // post was found, which needs an open detail.
  const index = clamp(detail.get()!.photo, 0, post.images.length - 1);
  return { post, index, source: post.images[index]! };
}

export const selectPhoto = (index: unknown) => {
  const open = detail.get();
  if (open && shownPhoto()) detail.set({ ...open, photo: indexOf(index) });
};

export function stepPhoto(delta = 1): void {
  const shown = shownPhoto();
  const count = shown?.post.images.length ?? 0;
  // Adding count keeps the remainder from going negative: of 4 pictures, one step back from index
  // 0 is (0 - 1 + 4) % 4 = 3, and one on from 3 is 0.
  if (count > 1) selectPhoto((shown!.index + delta + count) % count);
}

export function enlargePhoto(): void {
  const shown = shownPhoto();
  if (shown) openImageLightbox(shown.post.images, shown.post.title || '첨부 사진 확대 보기', shown.index);
}
export const copyPhoto = () => copyImageDataToClipboard(shownPhoto()?.source);
export function savePhoto() {
  const shown = shownPhoto();
  return (
    shown &&
    saveImageDataToFile(shown.source, imageFileName(shown.post.title || '펠모갤러리_사진', shown.index))
  );
}

// --- Comments ---

export const comment = createDraft({ nickname: '', content: '' });
holds([comment.keep], { storedAs: 'board-comment' });

export async function submitComment(): Promise<void> {
  const post = getActiveDetailPostObj();
  if (!post) return;
  const { nickname, content } = comment.get();
  const text = content.trim();
  if (!text) return showToast('💬 댓글 내용을 입력해 주세요!', 'warn');
  // The typed name comes first, then the remembered one, then the general member name, so a
  // comment is sent with a name in each case.
  const name = nickname.trim() || savedNickname(NICKNAME) || '펠모 회원';
  writeLocal(NICKNAME, name);
  // Emptied before the wait, so a second click during it finds no text and sends nothing twice.
  comment.set({ content: '' });
  saySharing(await addComment(post, name, text), post.title, '💬 댓글이 등록되었습니다!');
}

export async function deleteComment(commentId: string): Promise<void> {
  // Looks only among the comments of the open post; an id from elsewhere finds nothing and ends
  // the call.
  const own = commentsOn(detail.get()?.postId ?? '').find((each) => each.commentId === commentId);
  if (!own || !isOwn(own)) return;
  sayTakenBack(await removeComment(own), '🗑️ 댓글이 삭제되었습니다.', '🗑️ 내 화면에서 삭제했습니다.');
}
