/** The boards' commands. The hub shows no board but the sites; these draw into the elements that a page has. */
import { command } from '../../core/command';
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
  comment,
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
import { type CommunityPost, postOf } from './post';

/** Drafts are made with the first form that is opened. */
const composes = new Map<Board, Compose>();
function composeOf(board: Board): Compose {
  const compose = composes.get(board) ?? createCompose(board);
  composes.set(board, compose);
  return compose;
}

/** What was written for one firm, with its prices, isn't shared from another. */
export function forgetForms(): void {
  for (const { draft, toggle } of composes.values()) {
    toggle(false);
    draft.reset();
  }
  comment.reset();
}

const ACTIONS = {
  refresh: (board: Board) => (showFeedback?: boolean) => {
    drawBoard(board);
    return board.refresh(showFeedback === true);
  },
  render: (board: Board) => () => drawBoard(board),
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

const NAMES: Record<Source, Partial<Record<keyof typeof ACTIONS, string | string[]>>> = {
  lounge: {
    refresh: 'refreshPelmoLoungePosts',
    render: 'renderPelmoLoungeList',
    filter: 'setPelmoLoungeFilter',
    form: 'toggleLoungeComposeForm',
    submit: 'submitPelmoLoungePost',
    files: 'onLoungeImageFilesSelected',
    paste: ['pasteClipboardToLoungeCompose', 'quickPasteAndOpenLoungeCompose'],
    removeImage: 'removeLoungeComposeImage',
    clearImages: 'clearLoungeComposeImages',
    like: 'togglePelmoLoungeLike',
    visibility: 'toggleLoungePostVisibility',
    remove: 'deleteMyPelmoLoungePost',
  },
  gallery: {
    refresh: 'refreshPelmoGalleryPosts',
    render: 'renderPelmoGalleryBoard',
    filter: 'setPelmoGalleryFilter',
    form: 'toggleGalleryComposeForm',
    submit: 'submitPelmoGalleryPost',
    files: 'onGalleryImageFilesSelected',
    paste: ['pasteClipboardToGalleryCompose', 'quickPasteAndOpenGalleryCompose'],
    removeImage: 'removeGalleryComposeImage',
    clearImages: 'clearGalleryComposeImages',
    promoteImage: 'promoteGalleryComposeImage',
    like: 'togglePelmoGalleryLike',
    remove: 'deleteMyPelmoGalleryPost',
  },
  trade: {
    refresh: 'refreshPelmoTradePosts',
    render: 'renderPelmoTradeList',
    filter: 'setPelmoTradeFilter',
    region: 'setPelmoTradeRegion',
    form: 'toggleTradeComposeForm',
    submit: 'submitPelmoTradePost',
    files: 'onTradeImageFilesSelected',
    paste: ['pasteClipboardToTradeCompose', 'quickPasteAndOpenTradeCompose'],
    removeImage: 'removeTradeComposeImage',
    clearImages: 'clearTradeComposeImages',
    visibility: 'toggleTradePostVisibility',
    remove: 'deleteMyPelmoTradePost',
  },
  jobs: {
    refresh: 'refreshPelmoJobPosts',
    render: 'renderPelmoJobsList',
    filter: 'setPelmoJobsCat',
    region: 'setPelmoJobsRegion',
    form: 'toggleJobsComposeForm',
    submit: 'submitPelmoJobPost',
    visibility: 'toggleJobPostVisibility',
    remove: 'deleteMyPelmoJobPost',
  },
};

for (const source of Object.keys(NAMES) as Source[]) {
  for (const [action, names] of Object.entries(NAMES[source])) {
    const run = ACTIONS[action as keyof typeof ACTIONS](boards[source]);
    for (const name of [names].flat()) command(name, run);
  }
}

command('setPelmoGalleryViewMode', (mode?: string) => {
  boards.gallery.state.patch({ isFeed: mode === 'feed' });
  drawBoard(boards.gallery);
});
command('copyCommunityContactSafe', copyContact);

// --- The lounge ---

const withLoungePost = (name: string, act: (post: CommunityPost) => unknown) =>
  command(name, (postId: string) => {
    const post = boards.lounge.postById(postId);
    return post && act(post);
  });
withLoungePost('copyLoungePostSummaryText', copySummary);
withLoungePost('sendLoungeItemToQuoteStudio', sendToQuoteStudio);
withLoungePost('saveLoungeSiteToMyBookmarks', bookmark);
withLoungePost('importLoungePriceToMyChosungDict', (post) => {
  togglePrice(post);
  boards.lounge.rebuild();
});
command('prefillLoungeFromMyLedgerItem', (index: string) => {
  if (index !== '') prefillFrom(composeOf(boards.lounge), ownItems()[Number(index)]);
});
command('sharePurchaseStatementToPelmoLounge', (eventId: string) =>
  prefillFromPurchase(composeOf(boards.lounge), eventId),
);
command('publishPostToPelmoLounge', (payload: Record<string, unknown>) => {
  const { categories, otherCategory } = KINDS.lounge;
  const id = uuid();
  const own = { rowUuid: id, postId: id, createdAt: now(), authorDeviceId: getOrCreateDeviceId(), likes: 1 };
  return composeOf(boards.lounge).share(postOf({ ...payload, ...own }, categories, otherCategory));
});

// --- One post ---

command('openDphPostDetailModal', (source: Source = 'gallery', postId = '', startIndex: unknown = 0) =>
  openDetail(source, postId, startIndex),
);
command('selectDetailPhotoIndex', selectPhoto);
command('stepDetailPhoto', stepPhoto);
command('openDetailPhotoInLightbox', enlargePhoto);
command('copyDetailCurrentPhoto', copyPhoto);
command('saveDetailCurrentPhoto', savePhoto);
command('copyCurrentDetailPostText', copyText);
command('submitDphPostComment', submitComment);
command('deleteMyDphPostComment', deleteComment);

const picturesOf = (source: Source, postId: string) => boards[source]?.postById(postId);
command('copyCommunityPostImage', (postId: string, index = 0, source: Source = 'lounge', click?: Event) =>
  copyImageDataToClipboard(picturesOf(source, postId)?.images[index], click),
);
command(
  'openCommunityPostLightbox',
  (postId: string, index = 0, source: Source = 'lounge', click?: Event) => {
    click?.stopPropagation();
    const post = picturesOf(source, postId);
    openImageLightbox(post?.images, post?.title || '공유 이미지 확대 보기', index);
  },
);
