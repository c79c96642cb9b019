/** A ZIP archive of stored entries, which needs no compression library and is written in one pass. */

export interface ZipFileEntry {
  name: string;
  content: string | Uint8Array<ArrayBuffer>;
}

/**
 * Works out in advance what eight single-bit steps do to each possible byte, lowest bit first, so
 * that `crc32` needs one lookup per byte.
 */
const CRC_TABLE = Uint32Array.from({ length: 256 }, (_, index) => {
  let entry = index;
  for (let bit = 0; bit < 8; bit++) entry = entry & 1 ? 0xedb88320 ^ (entry >>> 1) : entry >>> 1;
  return entry;
});

export function crc32(bytes: Uint8Array): number {
  let register = 0xffffffff;
  for (let at = 0; at < bytes.length; at++) {
    register = CRC_TABLE[(register ^ bytes[at]!) & 0xff]! ^ (register >>> 8);
  }
  // `^` yields a signed number; `>>> 0` turns it back, so that 0xcbf43926 doesn't come out as
  // -873187034.
  return (register ^ 0xffffffff) >>> 0;
}

const VERSION = 20;
const NAME_IS_UTF8 = 0x0800;

type Field = [size: 2 | 4, value: number];

/**
 * Packs the fields in the order given, little-endian and without gaps, as ZIP demands: one of 4
 * bytes and one of 2 make 6.
 */
function record(...fields: Field[]): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(fields.reduce((sum, [size]) => sum + size, 0));
  const view = new DataView(bytes.buffer);
  let offset = 0;
  for (const [size, value] of fields) {
    if (size === 2) view.setUint16(offset, value, true);
    else view.setUint32(offset, value, true);
    offset += size;
  }
  return bytes;
}

export function buildZipStoreBlob(entries: readonly ZipFileEntry[]): Blob {
  const encoder = new TextEncoder();
  const files: BlobPart[] = [];
  const directory: BlobPart[] = [];
  let offset = 0;
  let directorySize = 0;
  for (const { name, content } of entries) {
    const nameBytes = encoder.encode(name);
    // Sizes and checksum are those of the encoded bytes: '가' is one character but counts 3.
    const data = typeof content === 'string' ? encoder.encode(content) : content;
    // What both headers of an entry have in common.
    const common: Field[] = [
      [2, VERSION],
      [2, NAME_IS_UTF8],
      [2, 0],
      [2, 0],
      [2, 0],
      [4, crc32(data)],
      [4, data.length],
      [4, data.length],
      [2, nameBytes.length],
      [2, 0],
    ];
    files.push(record([4, 0x04034b50], ...common), nameBytes, data);
    // `offset` still points to the start of this entry's local header here, so it may grow only
    // afterwards.
    directory.push(
      record([4, 0x02014b50], [2, VERSION], ...common, [2, 0], [2, 0], [2, 0], [4, 0], [4, offset]),
      nameBytes,
    );
    // The 26 bytes of `common` and a signature of 4 make 30; the directory's record has 20 more
    // than `common`, which makes 46. A field added to either record must change these numbers too.
    offset += 30 + nameBytes.length + data.length;
    directorySize += 46 + nameBytes.length;
  }
  // By now `offset` is the length of all the files together, which is where the directory begins.
  const end = record(
    [4, 0x06054b50],
    [2, 0],
    [2, 0],
    [2, entries.length],
    [2, entries.length],
    [4, directorySize],
    [4, offset],
    [2, 0],
  );
  return new Blob([...files, ...directory, end], {
    type: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  });
}
