/** Pictures as Electron holds them: decoded from PNG or JPEG, encoded to either. */
import fs from 'node:fs';
import jpeg from 'jpeg-js';
import { PNG } from 'pngjs';

interface Pixels {
  width: number;
  height: number;
  /** Red, green, blue, alpha. */
  data: Buffer;
}

const NONE: Pixels = { width: 0, height: 0, data: Buffer.alloc(0) };

function decode(bytes: Buffer): Pixels {
  try {
    // The first bytes choose the decoder: the PNG signature or the JPEG start marker. Fewer bytes
    // than a read needs make it throw, which ends in the empty picture too.
    if (bytes.readUInt32BE(0) === 0x89504e47) return PNG.sync.read(bytes);
    if (bytes.readUInt16BE(0) === 0xffd8) return jpeg.decode(bytes, { maxMemoryUsageInMB: 2048 });
  } catch {
    // Electron answers a picture that it can't read with an empty one.
  }
  return NONE;
}

/**
 * Turns RGBA into BGRA, the order that toBitmap() gives, in a copy, so the kept pixels stay as
 * they are.
 */
const swapRedAndBlue = (data: Buffer) => {
  const swapped = Buffer.from(data);
  for (let i = 0; i < swapped.length; i += 4) {
    swapped[i] = data[i + 2]!;
    swapped[i + 2] = data[i]!;
  }
  return swapped;
};

/** Every new pixel is the mean of the old ones that it covers. */
function scale(from: Pixels, width: number, height: number): Pixels {
  const data = Buffer.alloc(width * height * 4);
  for (let y = 0; y < height; y++) {
    const top = Math.floor((y * from.height) / height);
    // At least one old row, or enlarging would leave nothing to average. Going from 5 rows to 2
    // takes rows 0-1 and 2-4; going from 2 to 4 uses each row twice.
    const bottom = Math.max(top + 1, Math.floor(((y + 1) * from.height) / height));
    for (let x = 0; x < width; x++) {
      const left = Math.floor((x * from.width) / width);
      const right = Math.max(left + 1, Math.floor(((x + 1) * from.width) / width));
      const sum = [0, 0, 0, 0];
      for (let sy = top; sy < bottom; sy++) {
        for (let sx = left; sx < right; sx++) {
          const at = (sy * from.width + sx) * 4;
          const alpha = from.data[at + 3]!;
          // Colours are weighted by alpha, so clear pixels lend no tint: opaque red beside a fully
          // transparent pixel gives red 255 with alpha 128.
          for (let c = 0; c < 3; c++) sum[c]! += from.data[at + c]! * alpha;
          sum[3]! += alpha;
        }
      }
      const at = (y * width + x) * 4;
      for (let c = 0; c < 3; c++) data[at + c] = sum[3] ? Math.round(sum[c]! / sum[3]) : 0;
      data[at + 3] = Math.round(sum[3]! / ((bottom - top) * (right - left)));
    }
  }
  return { width, height, data };
}

export class NativeImage implements Partial<Omit<Electron.NativeImage, 'resize'>> {
  /**
   * Either the pixels or the PNG is present from the start; the other is made on demand and kept.
   */
  #pixels: Pixels | undefined;
  #png: Buffer | undefined;

  private constructor(pixels?: Pixels, png?: Buffer) {
    this.#pixels = pixels;
    this.#png = png;
  }

  static createEmpty = () => new NativeImage(NONE);
  static createFromBuffer = (bytes: Buffer) => new NativeImage(decode(bytes));
  static createFromPath = (file: string) =>
    fs.existsSync(file) ? NativeImage.createFromBuffer(fs.readFileSync(file)) : NativeImage.createEmpty();
  static createFromDataURL = (url: string) => {
    const [, base64 = ''] = /^data:image\/(?:png|jpe?g);base64,(.*)$/is.exec(url) ?? [];
    return NativeImage.createFromBuffer(Buffer.from(base64, 'base64'));
  };
  /** A picture that is known to be good: it is decoded when somebody asks for its pixels. */
  static fromScreenshot = (png: Buffer) => new NativeImage(undefined, png);

  #decoded(): Pixels {
    this.#pixels ??= decode(this.#png!);
    return this.#pixels;
  }

  getSize() {
    // A PNG's header holds the width at byte 16 and the height at byte 20, so a screenshot's size
    // needs no decoding.
    if (!this.#pixels) return { width: this.#png!.readUInt32BE(16), height: this.#png!.readUInt32BE(20) };
    return { width: this.#pixels.width, height: this.#pixels.height };
  }
  isEmpty = () => this.getSize().width === 0;
  /**
   * An empty picture has no height to divide by, hence 1.
   */
  getAspectRatio = () => (this.isEmpty() ? 1 : this.getSize().width / this.getSize().height);

  toPNG(): Buffer {
    if (this.isEmpty()) return Buffer.alloc(0);
    if (!this.#png) {
      const picture = new PNG(this.getSize());
      picture.data = this.#decoded().data;
      this.#png = PNG.sync.write(picture);
    }
    return this.#png;
  }
  toJPEG = (quality: number): Buffer =>
    this.isEmpty() ? Buffer.alloc(0) : jpeg.encode(this.#decoded(), quality).data;
  toBitmap = () => swapRedAndBlue(this.#decoded().data);
  toDataURL = () => `data:image/png;base64,${this.toPNG().toString('base64')}`;

  resize({ width, height }: Electron.ResizeOptions): NativeImage {
    if (this.isEmpty()) return this;
    const ratio = this.getAspectRatio();
    // A missing side follows the ratio: 800 by 400 with height 100 becomes 200 by 100, with width
    // 100 it becomes 100 by 50. With neither, the size stays.
    const wide = Math.round(width ?? (height ? height * ratio : this.getSize().width));
    const high = Math.round(height ?? wide / ratio);
    // Very flat pictures could round to zero: 1000 by 1 at width 10 still keeps one row.
    return new NativeImage(scale(this.#decoded(), Math.max(1, wide), Math.max(1, high)));
  }
}

/** The picture behind an option that takes a file's path or a picture. */
export const asImage = (image: unknown) =>
  typeof image === 'string' ? NativeImage.createFromPath(image) : (image as NativeImage);
