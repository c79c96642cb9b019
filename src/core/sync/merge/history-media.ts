/**
 * Without a cloud, pictures and files lie inside their rows. A change's entry in the history then holds only those that the
 * change has taken out. For a picture that the row goes on having it holds the name by which the merge knows it, for a file
 * everything but its content.
 */
import { getEventImages, serializeEventImages } from '../../device/images';
import type { AuditLog, CalendarEvent, QuoteAttachment } from '../../types';
import { isRecord } from '../../values/json';
import { pictureKey } from './image-sources';
import { sameValue } from './values';

const isInline = (source: unknown) => typeof source === 'string' && source.startsWith('data:');
const isName = (source: string) => /^[0-9a-f]{16}_\d+$/.test(source);

const imagesOf = (side: unknown) => getEventImages({ image_data: Object(side).image_data });
const filesOf = (side: unknown): readonly QuoteAttachment[] => {
  const files = Object(Object(side).quote_data).files;
  return Array.isArray(files) ? files : [];
};

const isSame = <T>(a: readonly T[], b: readonly T[]) =>
  a.length === b.length && a.every((each, place) => each === b[place]);

function withMedia(
  side: unknown,
  picture: (source: string) => string | undefined,
  file: (attached: QuoteAttachment) => QuoteAttachment,
): unknown {
  if (!isRecord(side)) return side;
  const [images, files] = [imagesOf(side), filesOf(side)];
  const [placed, attached] = [images.flatMap((source) => picture(source) ?? []), files.map(file)];
  const [samePictures, sameFiles] = [isSame(images, placed), isSame(files, attached)];
  if (samePictures && sameFiles) return side;
  return {
    ...side,
    ...(!samePictures && { image_data: serializeEventImages(placed) }),
    ...(!sameFiles && { quote_data: { ...Object(side['quote_data']), files: attached } }),
  };
}

const nameOf = (source: string) => (isInline(source) ? pictureKey(source) : source);
const withoutContent = (file: QuoteAttachment) => (isInline(file.dataUrl) ? { ...file, dataUrl: '' } : file);

/** What is named in the later version is so in the former, too. */
export function withoutKept<T>(before: T, after: unknown): T {
  const [pictures, files] = [new Set(imagesOf(after)), filesOf(after)];
  return withMedia(
    before,
    (source) => (pictures.has(nameOf(source)) ? nameOf(source) : source),
    (file) => (files.some((kept) => sameValue(kept, withoutContent(file))) ? withoutContent(file) : file),
  ) as T;
}

/** What goes into the trash may be deleted there for good, so that its entry keeps everything. */
export function withoutKeptMedia(entry: AuditLog): AuditLog {
  const { before_data: before, after_data: after } = entry;
  const isThrownAway = Object(after).is_deleted && !Object(before).is_deleted;
  const after_data = withMedia(after, nameOf, withoutContent);
  const before_data = isThrownAway ? before : withoutKept(before, after_data);
  return before_data === before && after_data === after ? entry : { ...entry, before_data, after_data };
}

/** The row of an entry whose row is gone for good, with what its other entries hold. What none has is left out. */
export function withMediaOf<T extends CalendarEvent>(row: T, entries: readonly AuditLog[]): T {
  const sides = entries.flatMap((entry) => [entry.before_data, entry.after_data]);
  const pictures = new Map(
    sides
      .flatMap(imagesOf)
      .filter(isInline)
      .map((source) => [pictureKey(source), source]),
  );
  const files = sides.flatMap(filesOf).filter(({ dataUrl }) => dataUrl);
  return withMedia(
    row,
    (source) => (isName(source) ? pictures.get(source) : source),
    (file) => ({ ...file, dataUrl: file.dataUrl || files.find(({ id }) => id === file.id)?.dataUrl }),
  ) as T;
}
