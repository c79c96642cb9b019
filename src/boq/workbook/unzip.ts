/** Reads the XML parts of a ZIP package. */

export type PackageEntries = ReadonlyMap<string, string>;

/** A few kilobytes can inflate to more than the memory holds. */
const MOST_BYTES = 300 * 1024 * 1024;
/**
 * The end record without its comment.
 */
const END_RECORD_SIZE = 22;
const LONGEST_COMMENT = 65_536;

/**
 * The end record stands last but may be followed by a comment of variable length, so the search
 * for its signature runs backwards. In a buffer shorter than 22 bytes the loop never starts, and
 * the error is thrown.
 */
function findEndRecord(view: DataView): number {
  const last = view.byteLength - END_RECORD_SIZE;
  for (let at = last; at >= Math.max(0, last - LONGEST_COMMENT); at--) {
    if (view.getUint32(at, true) === 0x06054b50) return at;
  }
  throw new Error('유효한 .xlsx(ZIP) 파일이 아닙니다.');
}

async function inflate(data: Uint8Array<ArrayBuffer>, room: number): Promise<Uint8Array<ArrayBuffer>> {
  const reader = new Blob([data]).stream().pipeThrough(new DecompressionStream('deflate-raw')).getReader();
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  let size = 0;
  // The size is checked chunk by chunk, so inflation stops soon after the limit instead of after
  // the whole part.
  for (let step = await reader.read(); !step.done; step = await reader.read()) {
    size += step.value.length;
    if (size > room) {
      await reader.cancel();
      throw new Error('압축을 풀면 300MB가 넘는 파일은 읽을 수 없습니다.');
    }
    chunks.push(step.value);
  }
  return new Uint8Array(await new Blob(chunks).arrayBuffer());
}

export async function unzipXlsxEntries(buffer: ArrayBuffer): Promise<PackageEntries> {
  const view = new DataView(buffer);
  const decoder = new TextDecoder();
  const end = findEndRecord(view);
  // The end record holds the number of entries at offset 10 and the start of the central directory
  // at 16.
  const count = view.getUint16(end + 10, true);
  const entries = new Map<string, string>();
  let room = MOST_BYTES;
  let at = view.getUint32(end + 16, true);
  for (let n = 0; n < count && at + 46 <= buffer.byteLength; n++) {
    if (view.getUint32(at, true) !== 0x02014b50) break;
    const method = view.getUint16(at + 10, true);
    const size = view.getUint32(at + 20, true);
    const [nameLength, extraLength, commentLength] = [28, 30, 32].map((field) =>
      view.getUint16(at + field, true),
    ) as [number, number, number];
    const local = view.getUint32(at + 42, true);
    const name = decoder.decode(new Uint8Array(buffer, at + 46, nameLength));
    // Moves on before any entry is skipped; after the `continue` below, the loop would read the
    // same entry again.
    at += 46 + nameLength + extraLength + commentLength;
    // Method 0 is stored, 8 is deflated.
    if (!/\.(xml|rels)$/.test(name) || (method !== 0 && method !== 8)) continue;
    // The local header has lengths of its own.
    const start = local + 30 + view.getUint16(local + 26, true) + view.getUint16(local + 28, true);
    const data = new Uint8Array(buffer, start, Math.min(size, buffer.byteLength - start));
    const content = method === 8 ? await inflate(data, room) : data;
    // The parts share one limit: after one of 200 MB, 100 MB are left.
    room -= content.length;
    entries.set(name, decoder.decode(content));
  }
  return entries;
}
