/**
 * Checksums over the ids and versions of rows. `cloud/schema.sql` computes the same numbers, so that a device
 * finds out which rows differ without downloading the list of all of them.
 */
import type { Row } from '../../types';
import { momentOf } from './moments';

/** A row's id and the time of its last change: enough to see whether this device has that version. */
export type Head = Pick<Row, 'id' | 'updated_at'>;

const BUCKETS = 256;
const VERSION_MODULUS = 999_999_937;

function idNumber(id: string): number {
  let number = 0;
  for (let back = 4; back > 0; back--) {
    number = number * 131 + (id.charCodeAt(Math.max(0, id.length - back)) || 0);
  }
  return number;
}

const rowChecksum = ({ id, updated_at }: Head) => idNumber(id) + (momentOf(updated_at) % VERSION_MODULUS);

export const bucketOf = (id: string) => idNumber(id) % BUCKETS;

export const tableChecksum = (heads: readonly Head[]) =>
  heads.reduce((sum, head) => sum + rowChecksum(head), 0);

export function bucketChecksums(heads: readonly Head[]): number[] {
  const sums = new Array<number>(BUCKETS).fill(0);
  for (const head of heads) sums[bucketOf(head.id)]! += rowChecksum(head);
  return sums;
}
