/** The program's icon, drawn pixel by pixel: a calendar with a post-it pinned to it. */
import zlib from 'node:zlib';

const SIZE = 64;
/** One filter byte before the pixels of each row, as PNG wants it. */
const ROW = 1 + SIZE * 4;

/** Red, green, blue and opacity, a byte each. */
type Colour = number;
type Shape = (x: number, y: number) => boolean;

/**
 * Pulls the point into the box shrunk by the radius and measures how far it had to move. Only near
 * a corner do both distances count: for the calendar, pixel 8,10 is 8 off each way, and 128
 * exceeds 64, so it stays empty, while 8,18 is 8 off one way only and is filled.
 */
const roundedBox =
  (left: number, top: number, width: number, height: number, radius: number): Shape =>
  (x, y) => {
    if (x < left || x >= left + width || y < top || y >= top + height) return false;
    const dx = x - Math.max(left + radius, Math.min(x, left + width - radius - 1));
    const dy = y - Math.max(top + radius, Math.min(y, top + height - radius - 1));
    return dx * dx + dy * dy <= radius * radius;
  };
const box = (left: number, top: number, width: number, height: number) =>
  roundedBox(left, top, width, height, 0);

const calendar = roundedBox(8, 10, 38, 38, 8);
/**
 * Each pair is the centre of a square of five pixels: 16 covers 14 to 18.
 */
const dots = [
  [16, 27],
  [24, 27],
  [32, 27],
  [16, 35],
  [24, 35],
].map(([x = 0, y = 0]) => box(x - 2, y - 2, 5, 5));

/** In painting order: a later layer covers an earlier one. */
const LAYERS: [Shape, Colour][] = [
  [roundedBox(2, 2, 60, 60, 14), 0x1e293bff],
  [(x, y) => calendar(x, y) && y < 21, 0x38bdf8ff],
  [(x, y) => calendar(x, y) && y >= 21, 0x2563ebff],
  [(x, y) => dots.some((dot) => dot(x, y)), 0xffffffff],
  [roundedBox(30, 28, 28, 28, 6), 0xfacc15ff],
  [roundedBox(32, 30, 24, 24, 4), 0xfef08aff],
  [(x, y) => (x - 44) ** 2 + (y - 34) ** 2 <= 7, 0xef4444ff],
  [box(35, 42, 18, 2), 0x854d0eff],
  [box(35, 48, 14, 2), 0x854d0eff],
];

/**
 * The topmost shape alone gives the colour; nothing is blended. Pixels outside all shapes stay
 * zero, hence transparent, and so does the filter byte of each row, which means "no filter" in
 * PNG.
 */
function paint(): Buffer {
  const image = Buffer.alloc(SIZE * ROW);
  for (let y = 0; y < SIZE; y++) {
    for (let x = 0; x < SIZE; x++) {
      const top = LAYERS.findLast(([shape]) => shape(x, y));
      if (top) image.writeUInt32BE(top[1], y * ROW + 1 + x * 4);
    }
  }
  return image;
}

/**
 * The length counts the data alone, whereas the checksum covers the type as well.
 */
function pngChunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'ascii'), data]);
  const chunk = Buffer.alloc(4 + body.length + 4);
  chunk.writeUInt32BE(data.length, 0);
  body.copy(chunk, 4);
  chunk.writeUInt32BE(zlib.crc32(body), 4 + body.length);
  return chunk;
}

function encodePng(image: Buffer): Buffer {
  const header = Buffer.alloc(13);
  header.writeUInt32BE(SIZE, 0);
  header.writeUInt32BE(SIZE, 4);
  // Eight bits per channel, with red, green, blue and alpha. The three bytes left at zero stand
  // for the standard compression and filtering and no interlacing.
  header.set([8, 6], 8);
  return Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    pngChunk('IHDR', header),
    pngChunk('IDAT', zlib.deflateSync(image)),
    pngChunk('IEND', Buffer.alloc(0)),
  ]);
}

/** One uncompressed 32-bit picture, stored from the bottom row up, with an empty mask. */
function encodeIco(image: Buffer): Buffer {
  // Six bytes for the file's header and sixteen for its single directory entry.
  const FILE_HEADER = 22;
  const BITMAP_HEADER = 40;
  const colours = SIZE * SIZE * 4;
  // One bit per pixel. Mask rows must fill whole groups of four bytes, which 64 pixels do with 8
  // bytes; another SIZE may need padding.
  const mask = (SIZE * SIZE) / 8;
  const icon = Buffer.alloc(FILE_HEADER + BITMAP_HEADER + colours + mask);
  icon.writeUInt16LE(1, 2);
  icon.writeUInt16LE(1, 4);
  icon.set([SIZE, SIZE], 6);
  icon.writeUInt16LE(1, 10);
  icon.writeUInt16LE(32, 12);
  icon.writeUInt32LE(icon.length - FILE_HEADER, 14);
  icon.writeUInt32LE(FILE_HEADER, 18);

  icon.writeUInt32LE(BITMAP_HEADER, 22);
  icon.writeInt32LE(SIZE, 26);
  // The format counts the colours and the mask as one picture of double height, here 128.
  icon.writeInt32LE(SIZE * 2, 30);
  icon.writeUInt16LE(1, 34);
  icon.writeUInt16LE(32, 36);
  icon.writeUInt32LE(colours + mask, 42);

  let at = FILE_HEADER + BITMAP_HEADER;
  for (let y = SIZE - 1; y >= 0; y--) {
    // Starts one byte into the row, as the filter byte belongs to PNG only.
    for (let from = y * ROW + 1; from < (y + 1) * ROW; from += 4) {
      // Blue comes first here.
      for (const channel of [2, 1, 0, 3]) icon[at++] = image[from + channel]!;
    }
  }
  return icon;
}

export const drawPng = () => encodePng(paint());
export const drawIco = () => encodeIco(paint());
