import { type Code, findCodes } from './codes';
import { type Amount, findAmounts } from './money/amounts';
import { findVat, type Vat } from './money/vat';
import { findQuantities, type Quantity } from './quantities';
import { findOnce } from './read-once';
import { findSizes, type Size } from './sizes';
import type { Span } from './span';

export type Found = Code | Size | Vat | Amount | Quantity;

/** Who comes first has the place: the rest doesn't see what was understood before. */
const FINDERS: ((text: string, seen: readonly Span[]) => readonly Found[])[] = [
  findSizes,
  findVat,
  findAmounts,
  findQuantities,
];

/** In the order of the text; none overlaps another. What is left over are goods, or words that weren't understood. */
export const readText = findOnce((text: string): readonly Found[] => {
  const spans: Found[] = [...findCodes(text)];
  for (const find of FINDERS) spans.push(...find(text, spans));
  return spans.sort((a, b) => a.start - b.start);
});
