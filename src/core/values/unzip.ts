/** Reads ZIP packages, which office programs save their documents in. */

/** A few kilobytes can unpack to more than the memory holds. For all readers of workbooks. */
const MOST_MEGABYTES = 100;
const MOST_BYTES = MOST_MEGABYTES * 1024 * 1024;
export const TOO_LARGE = `압축을 풀면 ${MOST_MEGABYTES}MB가 넘는 파일은 읽을 수 없습니다.`;

const END_RECORD_SIZE = 22;
const LONGEST_COMMENT = 65_536;

/** Hands over an entry's content piece by piece. */
export type ReadEntry = (take: (bytes: Uint8Array) => void) => Promise<void>;

function findEndRecord(view: DataView): number {
  const last = view.byteLength - END_RECORD_SIZE;
  for (let at = last; at >= Math.max(0, last - LONGEST_COMMENT); at--) {
    if (view.getUint32(at, true) === 0x06054b50) return at;
  }
  throw new Error('유효한 .xlsx(ZIP) 파일이 아닙니다.');
}

/** The package's entries by name. What is read of them counts against one limit, whatever the package claims. */
export function openZip(buffer: ArrayBuffer): Map<string, ReadEntry> {
  const view = new DataView(buffer);
  const decoder = new TextDecoder();
  const end = findEndRecord(view);
  const count = view.getUint16(end + 10, true);
  const entries = new Map<string, ReadEntry>();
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
    at += 46 + nameLength + extraLength + commentLength;
    if (method !== 0 && method !== 8) continue;
    entries.set(name, async (take) => {
      // The local header has lengths of its own.
      const start = local + 30 + view.getUint16(local + 26, true) + view.getUint16(local + 28, true);
      const data = new Uint8Array(buffer, start, Math.min(size, buffer.byteLength - start));
      const stored = new Blob([data]).stream();
      const reader = (
        method === 8 ? stored.pipeThrough(new DecompressionStream('deflate-raw')) : stored
      ).getReader();
      for (let step = await reader.read(); !step.done; step = await reader.read()) {
        room -= step.value.length;
        if (room < 0) {
          await reader.cancel();
          throw new Error(TOO_LARGE);
        }
        take(step.value);
      }
    });
  }
  return entries;
}

/** For a library that unpacks by itself, without a limit. */
export async function refuseLargePackage(buffer: ArrayBuffer): Promise<void> {
  for (const read of openZip(buffer).values()) await read(() => {});
}
