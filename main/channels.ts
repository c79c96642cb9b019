/**
 * Every message between the page and the host, in the order of the bridge.
 * The bridge object `calendarApp`, its typings and the host's registration are made from this table.
 */
import type { QuoteAttachment } from '../src/core/types';
import type { AppConfig } from './config-types';

/** What a request that acts on something answers. A dialog closed without a choice gives `canceled`. */
export type Outcome<Extra = unknown> = ({ ok: true } & Extra) | Failure;
export interface Failure {
  ok: false;
  error?: string;
  canceled?: true;
  /** A mail was handed over and the server never answered: sending it again may deliver it twice. */
  maybeSent?: true;
}

export interface FormerPc {
  /** As it stands in the names of its files. */
  name: string;
  usedAt: string;
}

export interface BackupFile {
  fileName: string;
  filePath: string;
  size: number;
  createdAt: string;
}

export interface WorkRecordName {
  workspaceId: string;
  name: string;
}

export interface MailAccount {
  host: string;
  port: number;
  user: string;
  pass: string;
  fromName: string;
}

export interface MailRequest extends Partial<MailAccount> {
  to: string;
  subject?: string;
  html?: string;
}

export interface MailAttachment {
  filename: string;
  contentBase64: string;
  contentType?: string;
}

export interface PdfMailRequest extends MailRequest {
  pdfHtml?: string;
  pdfFileName?: string;
  landscape?: boolean;
  attachments?: MailAttachment[];
}

export type ClipboardFileEntry = Required<Omit<QuoteAttachment, 'id'>>;

export interface CopiedContent {
  files: ClipboardFileEntry[];
  imageDataUrl: string;
  text: string;
  /** The cells of a table stand here alone where a mail or a document was copied. */
  html?: string;
}

/** A file kept with a record: its bytes as a data URL, or its path on the PC where it was attached. */
export interface AttachedFile {
  name: string;
  dataUrl?: string;
  localPath?: string;
}

/** `isRevealed`: the file could run, so it was shown in its folder instead. */
export type OpenedFile = Outcome<{ filePath: string; isRevealed?: true }>;

export interface HtmlDocRequest {
  html: string;
  fileName?: string;
  landscape?: boolean;
  openAfterSave?: boolean;
}

export interface NativeNotifyRequest {
  title?: string;
  body?: string;
  kind?: string;
  sender?: string;
  chatTarget?: string;
  memoId?: string;
  /** The job that a reminder is about. */
  eventId?: string;
  isBoss?: boolean;
  forceCornerToast?: boolean;
}

export type ArrivalTarget = Required<
  Pick<NativeNotifyRequest, 'kind' | 'sender' | 'chatTarget' | 'memoId' | 'eventId'>
>;

/** Path in the application folder, with forward slashes, to the complete text of that file. */
export type FileMap = Record<string, string>;

export interface OtaRelease {
  version: string;
  release_notes?: string;
  is_mandatory?: boolean;
  published_at?: string;
  bundle_url?: string;
  files_json?: FileMap;
  files?: FileMap;
  /** Ed25519 signature (base64) over the version and the file map. */
  signature?: string;
}

export interface AiPopoutPayload {
  title?: string;
  messagesHtml?: string;
  chipsHtml?: string;
  headerAvatarSrc?: string;
  engineBadge?: string;
  isLight?: boolean;
  forceCenter?: boolean;
  /** What stands in the input from now on. Left out, that stays as it is typed there. */
  typed?: string;
}

export interface AiPopoutAction {
  actId?: string;
  selectVals?: Record<string, string>;
  selectOnly?: boolean;
  special?: 'clear' | 'mood' | 'dock' | 'write';
  /** With `write`: what stands in the input now. */
  text?: string;
}

export interface ChatPopoutPayload {
  title?: string;
  onlineLabel?: string;
  roomsHtml?: string;
  noticeHtml?: string;
  messagesHtml?: string;
  chatTheme?: string;
  isLight?: boolean;
  forceScroll?: boolean;
  /** The shown room, with what is being written in it. */
  room?: string;
  draft?: { text: string; picture: string; reply?: { id: string; sender: string; text: string } };
  /** The number of the last text that the calendar has taken from the window. */
  edit?: number;
}

/** What is written in the window belongs to the room that it showed then. */
export interface ChatPopoutMessage {
  room: string;
  text: string;
  edit: number;
}

export type ChatPopoutAction =
  | { special: 'dock' }
  | { special: 'focus'; isFocused: boolean }
  /** A room has been chosen. What the calendar shows before it answers with this number is old. */
  | { special: 'turn'; edit: number }
  | ({ special: 'write' } & ChatPopoutMessage)
  | { special: 'attach'; room: string; imageData: string; count?: number }
  | { special: 'drop'; room: string; part: 'picture' | 'reply' }
  | { special: 'sticker'; room: string; code: string };

type QuoteFileKind = 'excel' | 'pdf' | 'txt' | 'image';

export interface QuoteLearnFile {
  fullPath: string;
  relPath: string;
  name: string;
  ext: string;
  kind: QuoteFileKind;
  size: number;
  mtimeMs: number;
  sha256?: string;
}

export type QuoteFileContent = { ext: string } & (
  | { kind: 'csv' | 'txt'; text: string }
  | { kind: 'excel'; base64: string }
  | { kind: 'image'; mimeType: string; base64: string }
  /** The bytes come only with a PDF that has no readable text. */
  | { kind: 'pdf'; mimeType: string; isScannedPdf: boolean; extractedText: string; base64: string }
);

export interface QuoteLearnDb {
  history: Record<string, Record<string, unknown>>;
  quotesMaster: unknown[];
  pricingSummary: Record<string, unknown>;
  subcontract: { vendor: string; total_quote_cases: number; all_records: unknown[] };
}

/** The workspace whose prices are meant; without one it is that of the configuration. */
interface OfWorkspace {
  workspaceId?: string;
}

export interface PpsPriceRequest {
  operation: string;
  serviceKey: string;
  params?: Record<string, string | number | undefined | null>;
}

/** Brings the service's answer whatever its status was, or an error when there was none. */
export interface PpsPriceReply {
  ok: boolean;
  status?: number;
  raw?: string;
  error?: string;
}

/** In place of the store's text, when its file is there and can't be read now. */
export const STORE_UNREADABLE = 'unreadable';

/** The saved store as the host sees it: it reads only what the journal and the photo export need. */
export interface StoredSnapshot {
  workspaceId?: string;
  workspaceName?: string;
  saveCount?: number;
  /** For each list, the numbers by which the journal places rows in it; the positions by default. */
  ranks?: Record<string, number[]>;
  events?: StoredRow[];
  memos?: StoredRow[];
}
export interface StoredRow {
  id?: string;
  image_data?: unknown;
}

interface RequestChannel<Argument, Result> {
  kind: 'request';
  channel: string;
  /** Answered when the handler fails, by channels whose result is a bare value. */
  fallback?: Result;
  types?: (argument: Argument) => Result;
}
interface SendChannel<Argument> {
  kind: 'send';
  channel: string;
  types?: (argument: Argument) => void;
}
interface EventChannel<Payload> {
  kind: 'event';
  channel: string;
  types?: (payload: Payload) => void;
}

const request = <Argument, Result>(channel: string, fallback?: Result): RequestChannel<Argument, Result> => ({
  kind: 'request',
  channel,
  fallback,
});
const send = <Argument>(channel: string): SendChannel<Argument> => ({ kind: 'send', channel });
const event = <Payload>(channel: string): EventChannel<Payload> => ({ kind: 'event', channel });

export const channels = {
  minimize: request<void, void>('window-minimize'),
  maximize: request<void, boolean>('window-maximize', false),
  close: request<void, boolean>('window-close', true),
  startDrag: request<void, void>('window-drag-start'),
  stopDrag: request<void, void>('window-drag-stop'),
  setOpacity: request<number, number>('window-set-opacity', 0.92),
  togglePin: request<void, boolean>('window-toggle-pin', false),
  toggleAutoLaunch: request<void, boolean>('window-toggle-autolaunch', false),
  hideToTray: request<void, boolean>('window-hide-to-tray', true),
  setClickThrough: request<boolean | undefined, boolean>('window-set-click-through', false),
  setMiniWidgetMode: request<boolean, boolean>('window-set-mini-widget', false),
  ensureMinWindowSize: request<{ width?: number; height?: number }, boolean>('window-ensure-min-size', false),
  onClickThroughChanged: event<boolean>('click-through-changed'),
  onGlobalShortcut: event<'new-event' | 'new-memo' | 'toggle-mini-widget' | 'check-update'>(
    'global-shortcut-action',
  ),
  getConfig: request<void, AppConfig>('config-get'),
  saveConfig: request<Partial<AppConfig>, AppConfig | null>('config-save', null),
  // Other PCs with another firm's data in the same folder.
  findFormerPcs: request<void, FormerPc[]>('former-pcs-find', []),
  // An empty name begins anew. With a name, the program starts again.
  goOnWithPc: request<string, Outcome>('former-pc-go-on'),
  // As text a large store crosses the bridge many times faster. 'head' leaves out the lists.
  loadLocalDb: request<void | 'text' | 'head', StoredSnapshot | string | null>('local-db-load', null),
  saveLocalDb: request<StoredSnapshot | string, Outcome>('local-db-save'),
  // A `JournalEntry` as text. `isOutdated`: it doesn't follow what the host has, and wasn't written.
  appendLocalDb: request<string, Outcome<{ isOutdated?: boolean }>>('local-db-append'),
  // Answered when the text is on the disk.
  saveWorkRecord: request<WorkRecordName & { text: string }, Outcome>('work-record-save'),
  loadWorkRecord: request<WorkRecordName, Outcome<{ value: unknown }>>('work-record-load'),
  saveBackupSnapshot: request<
    { label: string; data?: unknown; stagedAs?: string; replaces?: string },
    Outcome<{ fileName: string; filePath: string; createdAt: string }>
  >('backup-save-snapshot'),
  // A large backup crosses the bridge in pieces of JSON text; `stagedAs` then names them in place of `data`.
  stageBackupText: request<{ id: string; text: string }, Outcome>('backup-stage-text'),
  listBackups: request<void, BackupFile[]>('backup-list', []),
  readBackup: request<string, Outcome<{ data: unknown }>>('backup-read'),
  openBackupFolder: request<void, Outcome>('backup-open-folder'),
  pickWorkFolder: request<void, Outcome<{ folderPath: string }>>('pick-work-folder'),
  openWorkFolder: request<string, Outcome>('open-work-folder'),
  copyImageClipboard: request<string, Outcome>('copy-image-clipboard'),
  saveImageFile: request<{ dataUrl: string; defaultName?: string }, Outcome<{ filePath: string }>>(
    'save-image-file',
  ),
  readClipboardFiles: request<void, Outcome<CopiedContent>>('clipboard-read-files'),
  openAttachedFile: request<AttachedFile, OpenedFile>('open-attached-file'),
  saveAttachedFile: request<AttachedFile, Outcome<{ filePath: string }>>('save-attached-file'),
  saveHtmlAsPdf: request<HtmlDocRequest, Outcome<{ filePath: string }>>('print-html-to-pdf'),
  shareHtmlAsPdfClipboard: request<
    HtmlDocRequest,
    Outcome<{ filePath: string; fileName: string; clipboardCopied: boolean }>
  >('share-html-as-pdf-clipboard'),
  revealFileInFolder: request<string, Outcome>('reveal-file-in-folder'),
  startFileDrag: send<string>('start-file-drag'),
  copyHtmlAsImageClipboard: request<HtmlDocRequest, Outcome<{ width: number; height: number }>>(
    'copy-html-as-image-clipboard',
  ),
  sendEmail: request<MailRequest, Outcome<{ messageId: string }>>('send-email'),
  sendHtmlPdfEmail: request<
    PdfMailRequest,
    Outcome<{ pdfSizeKB: number; pdfFileName: string; messageId: string }>
  >('send-html-pdf-email'),
  notifyNative: request<NativeNotifyRequest, Outcome>('show-native-notification'),
  forgetNotifications: send<void>('forget-notifications'),
  onArrivalNotificationOpen: event<ArrivalTarget>('arrival-notification-open'),
  getVersion: request<void, Outcome<{ version: string; diskVersion: string; diskAhead: boolean }>>(
    'ota:get-version',
  ),
  getLocalBundle: request<void, Outcome<{ files: FileMap }>>('ota:get-local-bundle'),
  applyOtaUpdate: request<OtaRelease, Outcome<{ updatedCount: number; version: string }>>('ota:apply-update'),
  reloadApp: request<void, Outcome<{ relaunched?: boolean }>>('ota:reload-app'),
  openExternalUrl: request<string, Outcome>('open-external-url'),
  getLocalMobileUrl: request<void, Outcome<{ ip: string; port: number; url: string }>>(
    'get-local-mobile-url',
  ),
  openNetlifyDeployHelper: request<void, Outcome<{ deployDir: string }>>('open-netlify-deploy-helper'),
  openAiPopout: request<AiPopoutPayload, Outcome<{ reused?: boolean }>>('ai-popout:open'),
  closeAiPopout: request<void, Outcome>('ai-popout:close'),
  toggleAiPopoutPin: request<boolean, Outcome<{ pinned: boolean }>>('ai-popout:toggle-pin'),
  syncAiPopout: send<AiPopoutPayload>('ai-popout:sync'),
  sendAiPopoutCommand: send<string>('ai-popout:cmd'),
  sendAiPopoutAction: send<AiPopoutAction>('ai-popout:act'),
  onAiPopoutSync: event<AiPopoutPayload>('ai-popout:sync-render'),
  onAiPopoutCommand: event<string>('ai-popout:from-popout-cmd'),
  onAiPopoutAction: event<AiPopoutAction>('ai-popout:from-popout-act'),
  onAiPopoutClosed: event<void>('ai-popout:closed'),
  openChatPopout: request<ChatPopoutPayload, Outcome<{ reused?: boolean }>>('chat-popout:open'),
  closeChatPopout: request<void, Outcome>('chat-popout:close'),
  toggleChatPopoutPin: request<boolean, Outcome<{ pinned: boolean }>>('chat-popout:toggle-pin'),
  syncChatPopout: send<ChatPopoutPayload>('chat-popout:sync'),
  sendChatPopoutMsg: send<ChatPopoutMessage>('chat-popout:send'),
  selectChatPopoutRoom: send<string>('chat-popout:select-room'),
  sendChatPopoutAction: send<ChatPopoutAction>('chat-popout:act'),
  onChatPopoutSync: event<ChatPopoutPayload>('chat-popout:sync-render'),
  onChatPopoutSend: event<ChatPopoutMessage>('chat-popout:from-popout-send'),
  onChatPopoutRoom: event<string>('chat-popout:from-popout-room'),
  onChatPopoutAction: event<ChatPopoutAction>('chat-popout:from-popout-act'),
  onChatPopoutClosed: event<void>('chat-popout:closed'),
  pickQuoteLearnFolder: request<void, Outcome<{ folderPath: string; watchEnabled: boolean }>>(
    'quote-learn:pick-folder',
  ),
  getQuoteLearnConfig: request<
    void,
    Outcome<{
      folderPath: string;
      watchEnabled: boolean;
      historyCount: number;
      learnedQuotesCount: number;
      learnedSubcontractCount: number;
    }>
  >('quote-learn:get-config'),
  setQuoteLearnWatch: request<boolean, Outcome<{ watchEnabled: boolean }>>('quote-learn:set-watch'),
  scanQuoteLearnFolder: request<
    void,
    Outcome<{
      folderPath: string;
      totalFiles: number;
      skippedCount: number;
      pendingFiles: QuoteLearnFile[];
    }>
  >('quote-learn:scan-folder'),
  readQuoteLearnFile: request<string, Outcome<QuoteFileContent>>('quote-learn:read-file'),
  /** `others`: the workspaces that this PC has been in besides. */
  loadQuoteLearnDb: request<(OfWorkspace & { others?: readonly string[] }) | void, Outcome<QuoteLearnDb>>(
    'quote-learn:load-db',
  ),
  saveQuoteLearnDb: request<Partial<QuoteLearnDb> & OfWorkspace, Outcome>('quote-learn:save-db'),
  /** Adds to the lists and the history, at a cost that doesn't grow with them. */
  addToQuoteLearnDb: request<Partial<QuoteLearnDb> & OfWorkspace, Outcome>('quote-learn:add'),
  resetQuoteLearnDb: request<'history' | 'all' | undefined, Outcome>('quote-learn:reset'),
  onQuoteLearnFolderChanged: event<{ folderPath: string; fileName: string; ts: number }>(
    'quote-learn:folder-changed',
  ),
  fetchPpsPriceApi: request<PpsPriceRequest, PpsPriceReply>('pps-price-api-fetch'),
};

type Channels = typeof channels;
type MethodsOf<Kind> = {
  [M in keyof Channels]: Channels[M] extends { kind: Kind } ? M : never;
}[keyof Channels];

export type RequestMethod = MethodsOf<'request'>;
export type SendMethod = MethodsOf<'send'>;
export type EventMethod = MethodsOf<'event'>;

export type ArgumentOf<M extends keyof Channels> = Parameters<NonNullable<Channels[M]['types']>>[0];
export type ResultOf<M extends RequestMethod> = ReturnType<NonNullable<Channels[M]['types']>>;

/** A method without an argument takes none; one whose argument may be missing may be called without. */
type Arguments<Argument> = [Argument] extends [void]
  ? []
  : undefined extends Argument
    ? [argument?: Argument]
    : [argument: Argument];

/** The bridge object on the page's global scope. */
export type CalendarApp = {
  [M in RequestMethod]: (...args: Arguments<ArgumentOf<M>>) => Promise<ResultOf<M>>;
} & {
  [M in SendMethod]: (...args: Arguments<ArgumentOf<M>>) => void;
} & {
  [M in EventMethod]: (callback: (payload: ArgumentOf<M>) => void) => void;
} & {
  /** Where a chosen or dropped file lies on this PC; empty for one that exists only in memory. */
  getPathForFile(file: File): string;
};
