/**
 * A WOFF font as the TrueType font that was packed in it. The browser unpacks its fonts anew at each start, which
 * takes several times as long as reading them.
 */
import zlib from 'node:zlib';

/** In bytes: the headers of both files, and their entries for a table. */
const WOFF = { header: 44, entry: 20 };
const TRUETYPE = { header: 12, entry: 16 };
const padded = (size) => Math.ceil(size / 4) * 4;

export function unpackFont(woff) {
  const count = woff.readUInt16BE(12);
  const font = Buffer.alloc(woff.readUInt32BE(16));
  woff.copy(font, 0, 4, 8);
  const power = Math.floor(Math.log2(count));
  const fields = [count, 16 << power, power, 16 * count - (16 << power)];
  for (const [i, field] of fields.entries()) font.writeUInt16BE(field, 4 + 2 * i);
  let end = TRUETYPE.header + count * TRUETYPE.entry;
  for (let i = 0; i < count; i++) {
    const from = WOFF.header + i * WOFF.entry;
    const [offset, packedSize, size, checksum] = [4, 8, 12, 16].map((at) => woff.readUInt32BE(from + at));
    const packed = woff.subarray(offset, offset + packedSize);
    const entry = TRUETYPE.header + i * TRUETYPE.entry;
    woff.copy(font, entry, from, from + 4);
    for (const [at, value] of [checksum, end, size].entries()) font.writeUInt32BE(value, entry + 4 + 4 * at);
    (packedSize < size ? zlib.inflateSync(packed) : packed).copy(font, end);
    end += padded(size);
  }
  return font;
}
