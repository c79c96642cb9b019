/** How the boards' commands are called. Only this list is read at the start. */
import type { Source } from './kinds';

/**
 * The actions that a board may have, used as the keys of `BOARD_COMMANDS`. Its rows are partial,
 * so a board leaves out what it can't do: jobs has no image actions, only the gallery has
 * `promoteImage`, and only trade and jobs have `region`. A value is one command name or a list of
 * names for the same action, as `paste` has. `on-demand.tsx` registers each of these names and
 * looks it up in the loaded `commands` under exactly that spelling. A name that is listed here but
 * has no entry there would therefore fail when it is called, not when the program starts.
 */
export type BoardAction =
  | 'refresh'
  | 'render'
  | 'filter'
  | 'region'
  | 'form'
  | 'submit'
  | 'files'
  | 'paste'
  | 'removeImage'
  | 'clearImages'
  | 'promoteImage'
  | 'like'
  | 'visibility'
  | 'remove';

/** What each board can do; some actions have an older name too. */
export const BOARD_COMMANDS: Record<Source, Partial<Record<BoardAction, string | string[]>>> = {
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

/** What isn't the same for every board. */
export const POST_COMMANDS = [
  'setPelmoGalleryViewMode',
  'copyCommunityContactSafe',
  'copyLoungePostSummaryText',
  'sendLoungeItemToQuoteStudio',
  'saveLoungeSiteToMyBookmarks',
  'importLoungePriceToMyChosungDict',
  'prefillLoungeFromMyLedgerItem',
  'sharePurchaseStatementToPelmoLounge',
  'publishPostToPelmoLounge',
  'openDphPostDetailModal',
  'selectDetailPhotoIndex',
  'stepDetailPhoto',
  'openDetailPhotoInLightbox',
  'copyDetailCurrentPhoto',
  'saveDetailCurrentPhoto',
  'copyCurrentDetailPostText',
  'submitDphPostComment',
  'deleteMyDphPostComment',
  'copyCommunityPostImage',
  'openCommunityPostLightbox',
] as const;
