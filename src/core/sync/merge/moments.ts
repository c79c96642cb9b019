/**
 * A row's version is its `updated_at` in microseconds, the database's precision. The clock gives
 * milliseconds; the remainder is a random offset for each device, so that simultaneous changes get different
 * versions.
 */
const DEVICE_OFFSET = 1 + Math.floor(Math.random() * 999);

/** As a number, whether the page (`Z`) or the database (`+00:00`) wrote it; none counts as 0. */
export function momentOf(text: string | null | undefined): number {
  const ms = text ? Date.parse(text) : 0;
  if (!ms) return 0;
  const [, rest = ''] = /\.\d{3}(\d{1,3})/.exec(text!) ?? [];
  return ms * 1000 + Number(rest.padEnd(3, '0'));
}

export const momentText = (moment: number) =>
  new Date(Math.floor(moment / 1000))
    .toISOString()
    .replace('Z', `${String(moment % 1000).padStart(3, '0')}Z`);

/** This device's version made at a moment (of its clock, in milliseconds), but later than the one it replaces. */
export const versionAfter = (last: number, ms = 0) =>
  Math.max(ms, Math.floor(last / 1000) + 1) * 1000 + DEVICE_OFFSET;
