/** The community's pictures: small ones, in a public folder of the cloud or inside their record. */
import { estimateDataUrlKB, isWebAddress } from '../../core/device/images';
import { hostBridge } from '../../core/host';
import { pictureExtension, splitDataUrl } from '../../core/sync/transfer/uploads';
import { smartCompressImageDataUrl } from '../../core/values/compress';
import { ensureDataUrlFromImageSrc } from '../../images/convert';
import { readClipboardImage } from '../../ui';
import { communityCloud } from './cloud';

const PELMO_LOUNGE_STORAGE_BUCKET = 'pelmo-lounge';
const MAX_DIM = 1220;

export async function compressDataUrlOrBlobForCommunity(
  input: string | Blob | null | undefined,
  maxDim = 1180,
  targetKB = 95,
): Promise<string> {
  const source = typeof input === 'string' ? input.trim() : input;
  if (!source) return '';
  const target = targetKB > 1 ? Math.round(targetKB) : 95;
  const isSmall =
    typeof source === 'string' && /^data:image\/webp/i.test(source) && estimateDataUrlKB(source) <= target;
  if (isSmall) return source;
  return smartCompressImageDataUrl(source, {
    maxDim: Math.min(Number(maxDim) || 1180, MAX_DIM),
    targetKB: target,
  });
}

const randomText = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(6)), (byte) => (byte % 36).toString(36)).join('');

async function store(picture: string, folder: string): Promise<string> {
  const files = communityCloud()?.storage.from(PELMO_LOUNGE_STORAGE_BUCKET);
  const content = files && splitDataUrl(await compressDataUrlOrBlobForCommunity(picture));
  if (!content?.type.startsWith('image/')) return '';
  const month = new Date().toISOString().slice(0, 7);
  const name = `${folder}/${month}/${Date.now()}_${randomText()}.${pictureExtension(content.type)}`;
  const options = { contentType: content.type, cacheControl: '31536000', upsert: false };
  const { error } = await files!.upload(name, content.bytes, options);
  return error ? '' : files!.getPublicUrl(name).data.publicUrl;
}

/** The picture's public address; where it can't be stored, a smaller copy that travels in the record. */
export async function uploadCommunityImageToCloud(picture: string, folder = 'gallery'): Promise<string> {
  const source = picture.trim();
  if (!source || isWebAddress(source)) return source;
  const address = await store(source, folder).catch((error) => {
    console.warn('Community storage upload fallback notice:', error);
    return '';
  });
  return address || smartCompressImageDataUrl(source, { maxDim: 880, targetKB: 52 });
}

const PUBLIC_PATH = `/object/public/${PELMO_LOUNGE_STORAGE_BUCKET}/`;
const pathOf = (address: string) => (isWebAddress(address) ? address.split(PUBLIC_PATH)[1] : undefined);

/** Copies for a private post. One that can't be read keeps its address. */
export const toInlinePictures = (pictures: readonly string[]) =>
  Promise.all(
    pictures.map(async (picture) =>
      compressDataUrlOrBlobForCommunity(await ensureDataUrlFromImageSrc(picture)),
    ),
  );

/** After the author has taken the post back: whoever has noted an address finds nothing there any more. */
export async function removePictures(pictures: readonly string[]): Promise<void> {
  const paths = pictures.flatMap((picture) => pathOf(picture) ?? []);
  if (paths.length) await communityCloud()?.storage.from(PELMO_LOUNGE_STORAGE_BUCKET).remove(paths);
}

/** The clipboard's pictures, small enough to attach, and its text. The host also knows copied files. */
export async function extractClipboardImagesAndText(): Promise<{ images: string[]; text: string }> {
  const copied = await hostBridge()
    ?.readClipboardFiles?.()
    .catch(() => undefined);
  const files = copied?.ok ? copied.files.filter(({ type, dataUrl }) => type === 'image' && dataUrl) : [];
  const found: (string | Blob | undefined)[] = files.map(({ dataUrl }) => dataUrl);
  if (!found.length && copied?.ok) found.push(copied.imageDataUrl);
  if (!found.some(Boolean)) found.push(await readClipboardImage());
  const images = [];
  for (const picture of found) images.push(await compressDataUrlOrBlobForCommunity(picture, 1520));
  const text = (copied?.ok && copied.text) || (await navigator.clipboard?.readText?.().catch(() => '')) || '';
  return { images: images.filter(Boolean), text: text.trim() };
}
