/** What the boards' commands do. The hub shows no board but the sites; these draw into the elements that a page has. */
import type { AnyFunction } from '../../core/command';
import { now } from '../../core/values/dates';
import { uuid } from '../../core/values/ids';
import { copyImageDataToClipboard } from '../../images/copy-save';
import { openImageLightbox } from '../../images/lightbox';
import { getOrCreateDeviceId } from '../records/author';
import { copyContact, removePost } from './actions';
import type { Board } from './board';
import { drawBoard, drawCompose } from './board-view';
import { boards } from './boards';
import { type Compose, createCompose } from './compose';
import {
  copyPhoto,
  deleteComment,
  enlargePhoto,
  openDetail,
  savePhoto,
  selectPhoto,
  stepPhoto,
  submitComment,
} from './detail';
import { copyText } from './detail-view';
import { KINDS, type Source } from './kinds';
import {
  bookmark,
  copySummary,
  ownItems,
  prefillFrom,
  prefillFromPurchase,
  sendToQuoteStudio,
  togglePrice,
} from './lounge';
import { BOARD_COMMANDS, type BoardAction, type POST_COMMANDS } from './names';
import { type CommunityPost, postOf } from './post';

/** Drafts are made with the first form that is opened. */
const composes = new Map<Board, Compose>();
/**
 * Each board has one compose, kept for the life of the page, so opening, filling and submitting
 * all work on the same draft. Submitting or prefilling before the form was ever opened also
 * creates it here.
 */
function composeOf(board: Board): Compose {
  const compose = composes.get(board) ?? createCompose(board);
  composes.set(board, compose);
  return compose;
}

/**
 * Each entry takes a board and returns the command bound to it, so one definition serves all
 * boards. The Record type makes a missing action a type error.
 */
const ACTIONS: Record<BoardAction, (board: Board) => AnyFunction> = {
  // Draws what the device already has before asking the cloud. Only a real `true` asks for
  // messages; another truthy argument, such as a click event, stays silent.
  refresh: (board: Board) => (showFeedback?: boolean) => {
    drawBoard(board);
    return board.refresh(showFeedback === true);
  },
  render: (board: Board) => () => drawBoard(board),
  // An empty or missing choice means 'all'. The state is set before drawing, because the drawing
  // reads the filters from it.
  filter: (board: Board) => (category?: string) => {
    board.state.patch({ category: category || 'all' });
    drawBoard(board);
  },
  region: (board: Board) => (region?: string) => {
    board.state.patch({ region: region || 'all' });
    drawBoard(board);
  },
  form: (board: Board) => (show?: boolean) => {
    const compose = composeOf(board);
    if (compose.toggle(show)) drawCompose(compose);
  },
  submit: (board: Board) => () => composeOf(board).submit(),
  files: (board: Board) => (files: Iterable<File>) => composeOf(board).takeFiles(files),
  paste: (board: Board) => () => composeOf(board).paste(),
  removeImage: (board: Board) => (index: number) => composeOf(board).removeImage(index),
  clearImages: (board: Board) => () => composeOf(board).clearImages(),
  promoteImage: (board: Board) => (index: number) => composeOf(board).promoteImage(index),
  // Stops the click from also reaching an element around the button. The event is optional, since
  // the command can be called with an id alone.
  like: (board: Board) => (postId: string, click?: Event) => {
    click?.stopPropagation();
    return board.like(postId);
  },
  visibility: (board: Board) => (postId: string) => board.toggleVisibility(postId),
  remove: (board: Board) => (postId: string, click?: Event) => {
    click?.stopPropagation();
    return removePost(board, postId);
  },
};

/**
 * Looks the post up when the command runs, not when it is made. An id that the lounge doesn't have
 * does nothing.
 */
const withLoungePost = (act: (post: CommunityPost) => unknown) => (postId: string) => {
  const post = boards.lounge.postById(postId);
  return post && act(post);
};

/**
 * The source comes in from a command's caller, so a name that is no board gives undefined instead
 * of throwing.
 */
const picturesOf = (source: Source, postId: string) => boards[source]?.postById(postId);

const postCommands: Record<(typeof POST_COMMANDS)[number], AnyFunction> = {
  // Anything but 'feed', including nothing, goes back to the grid.
  setPelmoGalleryViewMode(mode?: string) {
    boards.gallery.state.patch({ isFeed: mode === 'feed' });
    drawBoard(boards.gallery);
  },
  copyCommunityContactSafe: copyContact,

  copyLoungePostSummaryText: withLoungePost(copySummary),
  sendLoungeItemToQuoteStudio: withLoungePost(sendToQuoteStudio),
  saveLoungeSiteToMyBookmarks: withLoungePost(bookmark),
  importLoungePriceToMyChosungDict: withLoungePost((post) => {
    togglePrice(post);
    boards.lounge.rebuild();
  }),
  // The empty choice must be caught first: Number('') is 0 and would pick the first item. '2'
  // picks the third.
  prefillLoungeFromMyLedgerItem(index: string) {
    if (index !== '') prefillFrom(composeOf(boards.lounge), ownItems()[Number(index)]);
  },
  sharePurchaseStatementToPelmoLounge: (eventId: string) =>
    prefillFromPurchase(composeOf(boards.lounge), eventId),
  publishPostToPelmoLounge(payload: Record<string, unknown>) {
    const { categories, otherCategory } = KINDS.lounge;
    const id = uuid();
    // Spread after the payload, so a caller can't set the id, the date, the author or the likes.
    // The row and the post share one id.
    const own = {
      rowUuid: id,
      postId: id,
      createdAt: now(),
      authorDeviceId: getOrCreateDeviceId(),
      likes: 1,
    };
    // postOf brings the loose payload into the shape of a lounge post before it is shared.
    return composeOf(boards.lounge).share(postOf({ ...payload, ...own }, categories, otherCategory));
  },

  openDphPostDetailModal: (source: Source = 'gallery', postId = '', startIndex: unknown = 0) =>
    openDetail(source, postId, startIndex),
  selectDetailPhotoIndex: selectPhoto,
  stepDetailPhoto: stepPhoto,
  openDetailPhotoInLightbox: enlargePhoto,
  copyDetailCurrentPhoto: copyPhoto,
  saveDetailCurrentPhoto: savePhoto,
  copyCurrentDetailPostText: copyText,
  submitDphPostComment: submitComment,
  deleteMyDphPostComment: deleteComment,
  // With no such post or picture, undefined is passed on as the image.
  copyCommunityPostImage: (postId: string, index = 0, source: Source = 'lounge', click?: Event) =>
    copyImageDataToClipboard(picturesOf(source, postId)?.images[index], click),
  openCommunityPostLightbox(postId: string, index = 0, source: Source = 'lounge', click?: Event) {
    click?.stopPropagation();
    const post = picturesOf(source, postId);
    // The fallback title serves both a missing post and an untitled one.
    openImageLightbox(post?.images, post?.title || '공유 이미지 확대 보기', index);
  },
};

/**
 * An action may have one name or several: 'a' becomes ['a'], while ['a', 'b'] stays as it is. Each
 * name ends up as a pair with its handler, ready for Object.fromEntries below.
 */
const boardCommands = (Object.keys(BOARD_COMMANDS) as Source[]).flatMap((source) =>
  (Object.entries(BOARD_COMMANDS[source]) as [BoardAction, string | string[]][]).flatMap(([action, names]) =>
    [names].flat().map((name) => [name, ACTIONS[action](boards[source])] as const),
  ),
);

/**
 * The post commands are spread last, so they would win if a name appeared in both groups.
 */
export const commands: Readonly<Record<string, AnyFunction>> = {
  ...Object.fromEntries(boardCommands),
  ...postCommands,
};
