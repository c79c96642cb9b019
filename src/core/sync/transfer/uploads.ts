/**
 * Pictures and files go to the cloud's object storage, and the row carries their URLs. Each is named by a
 * fingerprint of its content, so that the same picture is uploaded once.
 */
import { command } from '../../command';
import { announceRows } from '../../data/derived';
import { rowById } from '../../data/row-index';
import { getEventImages, serializeEventImages } from '../../device/images';
import { saveLocalImageCache } from '../../device/local-images';
import { readLocalJson, writeLocal } from '../../device/local-storage';
import { markDirty } from '../../store';
import type { AuditLog, CalendarEvent, QuoteAttachment, QuoteData, Row } from '../../types';
import { smartCompressImageDataUrl } from '../../values/compress';
import { parseRecord } from '../../values/json';
import { pause } from '../../values/pause';
import {
  computeCalImgFingerprint,
  fileFingerprint,
  INLINE_LIMIT,
  sanitizeCalStorageWsFolder,
} from '../merge/image-sources';
import { markPending } from '../merge/marks';
import { isPending } from '../merge/merge';
import { chooseBackend, cloud } from './client';

const CAL_ATTACHMENTS_BUCKET = 'cal-attachments';
const ADDRESS_CACHE = 'cal_storage_url_map_v2';
const MAX_CACHED_URLS = 800;
const RETRY_AFTER = 450;

const isAddress = (value: unknown): value is string =>
  typeof value === 'string' && /^https?:\/\//i.test(value);
const isInline = (value: unknown): value is string => typeof value === 'string' && /^data:/i.test(value);
const isPicture = (value: string) => /^data:image\//i.test(value);

let addresses: Map<string, string> | undefined;

const _loadCalStorageUrlCacheOnce = command('_loadCalStorageUrlCacheOnce', () => {
  const stored = Object.entries(readLocalJson<Record<string, unknown>>(ADDRESS_CACHE) ?? {});
  addresses ??= new Map(stored.filter((entry): entry is [string, string] => isAddress(entry[1])));
  return addresses;
});

const _rememberCalStorageUrl = command('_rememberCalStorageUrl', (fingerprint: string, url: string) => {
  if (!fingerprint || !url) return;
  const known = _loadCalStorageUrlCacheOnce();
  known.set(fingerprint, url);
  const [oldest] = known.keys();
  if (known.size > MAX_CACHED_URLS) known.delete(oldest!);
  writeLocal(ADDRESS_CACHE, JSON.stringify(Object.fromEntries(known)));
});

/** The cloud has lost them: the same pictures and files are uploaded again. */
export function forgetAddresses(lost: ReadonlySet<string>): void {
  const known = _loadCalStorageUrlCacheOnce();
  for (const [fingerprint, url] of known) if (lost.has(url)) known.delete(fingerprint);
  writeLocal(ADDRESS_CACHE, JSON.stringify(Object.fromEntries(known)));
}

const uploading = new Map<string, Promise<string>>();

/** Type and content of a base64 data URL; nothing for any other text. */
export function splitDataUrl(dataUrl: string) {
  const [, type = '', data = ''] = /^data:([^;,]*)[^,]*;base64,([\s\S]*)$/i.exec(dataUrl) ?? [];
  if (!data) return undefined;
  const binary = atob(data.replace(/\s+/g, ''));
  return { type, bytes: Uint8Array.from(binary, (character) => character.charCodeAt(0)) };
}

export const pictureExtension = (type: string) =>
  type.includes('webp') ? 'webp' : type.includes('png') ? 'png' : 'jpg';
const fileExtension = (name: string) => /\.([a-z0-9]{1,8})$/i.exec(name)?.[1]?.toLowerCase() ?? 'bin';

/** The stored file's address, or the text to keep in its place. */
async function upload(
  source: string,
  workspaceId: string,
  kind: string,
  fileName: string,
  fingerprint: string,
) {
  const files = cloud.raw?.storage.from(CAL_ATTACHMENTS_BUCKET);
  if (!files) return source;
  const content = isPicture(source)
    ? (await smartCompressImageDataUrl(source, { maxDim: 1440, targetKB: 90 })) || source
    : source;
  const parts = splitDataUrl(content);
  if (!parts) return source;
  const month = new Date().toISOString().slice(0, 7);
  const extension = isPicture(source) ? pictureExtension(parts.type) : fileExtension(fileName);
  const path = `velmar/${sanitizeCalStorageWsFolder(workspaceId)}/${month}/${kind}_${fingerprint}.${extension}`;
  const options = {
    // Other files are only ever downloaded: no browser may take one for a page.
    contentType: isPicture(source) ? parts.type : 'application/octet-stream',
    cacheControl: '31536000',
    upsert: true,
  };
  let { error } = await files.upload(path, parts.bytes, options);
  if (error) {
    await pause(RETRY_AFTER);
    ({ error } = await files.upload(path, parts.bytes, { ...options, upsert: false }));
  }
  // The name tells the content: whoever may not replace a colleague's file has the same.
  const isThere = (error as { statusCode?: string } | null)?.statusCode === '409';
  if (error && !isThere) {
    console.warn('[CalStorage] upload fallback (preserved compressed inline):', error.message);
    return content;
  }
  const { publicUrl } = files.getPublicUrl(path).data;
  if (!isAddress(publicUrl)) return source;
  _rememberCalStorageUrl(fingerprint, publicUrl);
  return publicUrl;
}

/** Stores a picture or file and gives its address; what can't be stored comes back inline. */
async function storeInline(
  source: string,
  workspaceId: string,
  kind: string,
  fileName = '',
): Promise<string> {
  const fingerprint = isPicture(source) ? computeCalImgFingerprint(source) : fileFingerprint(source);
  const known = _loadCalStorageUrlCacheOnce().get(fingerprint);
  // An address in a previous cloud doesn't count.
  if (known?.startsWith(chooseBackend().url)) return known;
  let running = uploading.get(fingerprint);
  if (!running) {
    running = upload(source, workspaceId, kind, fileName, fingerprint)
      .catch((error) => {
        console.warn('[CalStorage] upload exception:', error?.message);
        return source;
      })
      .finally(() => uploading.delete(fingerprint));
    uploading.set(fingerprint, running);
  }
  return running;
}

command(
  'uploadImageDataUrlToCalStorage',
  async (value: unknown, workspaceId: string, kind = 'img'): Promise<string> => {
    const source = typeof value === 'string' ? value.trim() : '';
    if (!isPicture(source) || /^data:image\/svg/i.test(source)) return source;
    return storeInline(source, workspaceId, kind);
  },
);

type WithMedia = Row & Partial<Pick<CalendarEvent, 'image_data' | 'quote_data'>>;

/** Quote data that was stored as text becomes a record when there is media in it. */
function quoteOf(row: WithMedia): QuoteData | undefined {
  const quote = row.quote_data;
  if (typeof quote !== 'string') return quote ?? undefined;
  return quote.includes('data:') ? (parseRecord(quote) as unknown as QuoteData) : undefined;
}
const filesOf = (row: WithMedia): readonly QuoteAttachment[] => {
  const files = quoteOf(row)?.files;
  return Array.isArray(files) ? files : [];
};

/** Pictures always lie in the file store, other files when they are too large to travel in the row. */
const belongsInStore = (source: unknown): source is string =>
  isInline(source) && (isPicture(source) ? !/^data:image\/svg/i.test(source) : source.length > INLINE_LIMIT);

const inlineImages = (row: WithMedia, belongs = belongsInStore) =>
  getEventImages({ image_data: row.image_data }).filter(belongs);
const inlineFiles = (row: WithMedia, belongs = belongsInStore) =>
  filesOf(row).filter((file) => belongs(file?.dataUrl));
export const holdsInlineMedia = (row: WithMedia) =>
  inlineImages(row).length > 0 || inlineFiles(row).length > 0;
const countMedia = (row: WithMedia) =>
  getEventImages({ image_data: row.image_data }).length + filesOf(row).filter((file) => file?.dataUrl).length;

/** Whether a picture or file is still missing from the cloud because the file store didn't take it. */
export const leavesMediaBehind = (row: WithMedia, sent: WithMedia) =>
  holdsInlineMedia(row) && countMedia(sent) < countMedia(row);

/**
 * Replaces the uploaded sources by their URLs, leaving alone what was added meanwhile. False when the row had
 * none of them.
 */
function putAddresses(row: WithMedia, stored: ReadonlyMap<string, string>): boolean {
  const images = getEventImages({ image_data: row.image_data });
  const hasImages = images.some((source) => stored.has(source));
  if (hasImages) {
    row.image_data = serializeEventImages(images.map((source) => stored.get(source) ?? source));
  }
  const place = (file: QuoteAttachment) => {
    const address = stored.get(file?.dataUrl ?? '');
    if (!address) return file;
    return { ...file, dataUrl: address, ...(isPicture(file.dataUrl!) && { type: 'image' }) };
  };
  const files = filesOf(row);
  const hasFiles = files.some((file) => stored.has(file?.dataUrl ?? ''));
  if (hasFiles) row.quote_data = { ...quoteOf(row)!, files: files.map(place) };
  return hasImages || hasFiles;
}

/** Stores what the row holds inline and gives the addresses by their sources. */
async function storeMedia(row: WithMedia, workspaceId: string, belongs = belongsInStore) {
  const stored = new Map<string, string>();
  const store = async (source: string, kind: string, fileName?: string) => {
    const result = await storeInline(source, workspaceId, kind, fileName);
    if (result !== source) stored.set(source, result);
  };
  await Promise.all([
    ...inlineImages(row, belongs).map((source) => store(source, 'ev')),
    ...inlineFiles(row, belongs).map((file) => store(file.dataUrl!, 'qf', file.name)),
  ]);
  return stored;
}

/**
 * An entry of the change history holds its row twice and goes to every device, so that even a small picture or file
 * is in it by its address only.
 */
export async function offloadHistory(entry: AuditLog, workspaceId: string): Promise<void> {
  for (const side of [entry.before_data, entry.after_data]) {
    if (!side || typeof side !== 'object') continue;
    putAddresses(side as WithMedia, await storeMedia(side as WithMedia, workspaceId, isInline));
  }
}

/** Moves what a row holds inline to the file store, in the row given and in the one in memory. */
export const offloadRowImagesToStorage = command(
  'offloadRowImagesToStorage',
  async <T>(value: T, workspaceId: string): Promise<T> => {
    if (!value || typeof value !== 'object') return value;
    const row = value as unknown as WithMedia;
    const stored = await storeMedia(row, workspaceId);
    let isChanged = putAddresses(row, stored);
    for (const table of ['cal_events', 'cal_memos'] as const) {
      const own = stored.size ? rowById(table, row.id) : undefined;
      if (!own) continue;
      if (own !== row) isChanged = putAddresses(own, stored);
      if (!isChanged) continue;
      // The cloud may have stored the row with its pictures inside meanwhile: send it again with their
      // addresses.
      if (!isPending(own)) markPending(table, own);
      markDirty(table, own.id);
      announceRows(table, 'remote', [own.id]);
    }
    if (row.id && typeof row.image_data === 'string') {
      saveLocalImageCache(row.id, row.image_data.includes('data:image/') ? row.image_data : '');
    }
    return value;
  },
);
