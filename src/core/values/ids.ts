const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;

export const isValidUuidStr = (value: unknown) => UUID.test(String(value ?? '').trim());

/** A random record id. Phones open the page over plain HTTP, where `crypto.randomUUID` is missing. */
export function uuid(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  bytes[6] = (bytes[6]! & 0x0f) | 0x40;
  bytes[8] = (bytes[8]! & 0x3f) | 0x80;
  const hex = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
  return [hex.slice(0, 8), hex.slice(8, 12), hex.slice(12, 16), hex.slice(16, 20), hex.slice(20)].join('-');
}

interface HashLane {
  start: number;
  offset: number;
  factor: number;
}

/** The same id for the same text and lanes on every device. Each lane gives eight of its digits. */
export const uuidFromText = (text: string, lanes: readonly HashLane[]): string =>
  lanes
    .map(({ start, offset, factor }) => {
      let hash = start;
      for (let i = 0; i < text.length; i++)
        hash = Math.imul(hash ^ (text.charCodeAt(i) + offset), factor) >>> 0;
      return hash.toString(16).padStart(8, '0');
    })
    .join('')
    .replace(/(.{8})(.{4}).(.{3}).(.{3})(.{12})/, '$1-$2-4$3-8$4-$5');

/** For a row that two devices may make, neither seeing the other's: both make the same one. */
export const sharedId = (text: string): string =>
  uuidFromText(text, [
    { start: 0x811c9dc5, offset: 0, factor: 0x01000193 },
    { start: 0x2f6e2b1d, offset: 17, factor: 0x85ebca77 },
    { start: 0x6c8e9cf5, offset: 59, factor: 0xc2b2ae3d },
    { start: 0x1b873593, offset: 101, factor: 0x27d4eb2f },
  ]);
