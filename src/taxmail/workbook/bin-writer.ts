/** The type and the body length that precede every BIFF record. */
export const RECORD_HEADER_BYTES = 4;

/** A growing buffer of little-endian values. */
export class BinWriter {
  len = 0;
  buf: Uint8Array<ArrayBuffer>;
  private view: DataView;

  constructor(capacity = 8192) {
    this.buf = new Uint8Array(capacity);
    this.view = new DataView(this.buf.buffer);
  }

  ensure(bytes: number): void {
    let capacity = this.buf.length;
    if (this.len + bytes <= capacity) return;
    while (capacity < this.len + bytes) capacity *= 2;
    const grown = new Uint8Array(capacity);
    grown.set(this.buf);
    this.buf = grown;
    this.view = new DataView(grown.buffer);
  }

  /** Reserves bytes and returns their offset. It may replace `view`, so it has to be called first. */
  private advance(bytes: number): number {
    this.ensure(bytes);
    this.len += bytes;
    return this.len - bytes;
  }

  u8(value: number): this {
    const at = this.advance(1);
    this.view.setUint8(at, value);
    return this;
  }

  u16(value: number): this {
    const at = this.advance(2);
    this.view.setUint16(at, value, true);
    return this;
  }

  u32(value: number): this {
    const at = this.advance(4);
    this.view.setUint32(at, value, true);
    return this;
  }

  f64(value: number): this {
    const at = this.advance(8);
    this.view.setFloat64(at, value, true);
    return this;
  }

  utf16le(text: string): this {
    for (let i = 0; i < text.length; i++) this.u16(text.charCodeAt(i));
    return this;
  }

  bytes(bytes: ArrayLike<number>): this {
    const at = this.advance(bytes.length);
    this.buf.set(bytes, at);
    return this;
  }

  /** Leaves zeros up to an offset. */
  padTo(offset: number): this {
    this.advance(offset - this.len);
    return this;
  }

  patchU32(offset: number, value: number): void {
    this.view.setUint32(offset, value, true);
  }

  /** Starts a record and returns its offset, which `closeRecord` needs. */
  openRecord(type: number): number {
    return this.u16(type).u16(0).len - RECORD_HEADER_BYTES;
  }

  closeRecord(start: number): void {
    this.view.setUint16(start + 2, this.len - start - RECORD_HEADER_BYTES, true);
  }

  /** Writes one record and returns its offset. */
  rec(type: number, body?: () => void): number {
    const start = this.openRecord(type);
    body?.();
    this.closeRecord(start);
    return start;
  }

  /** A record whose body is 16-bit values only. */
  words(type: number, ...values: number[]): void {
    this.u16(type).u16(values.length * 2);
    for (const value of values) this.u16(value);
  }

  /** What has been written so far, without copying it. */
  toUint8Array(): Uint8Array<ArrayBuffer> {
    return this.buf.subarray(0, this.len);
  }
}
