/*
 * Compares the joined pieces with what JSON.stringify writes, compact and indented.
 */
import { expect, test } from 'vitest';
import { jsonPieces } from './json-pieces';

test.each([0, 2])('the pieces add up to what JSON.stringify writes with an indent of %i', (indent) => {
  // At 50 items a piece, 120 rows span three, so commas between pieces count too.
  const rows = Array.from({ length: 120 }, (_, id) => ({ id, text: '두\n줄', items: [{ qty: 1 }] }));
  for (const record of [{}, { gone: undefined, none: [], rows, meta: { a: [1] }, holes: [undefined] }]) {
    expect([...jsonPieces(record, { indent })].join('')).toBe(JSON.stringify(record, null, indent));
  }
});
