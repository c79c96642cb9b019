import { type Amount, findAmounts } from './amounts';
import { type Code, findCodes } from './codes';
import { findQuantities, type Quantity } from './quantities';
import { findSizes, type Size } from './sizes';
import { textBetween } from './span';
import { withoutSpans } from './text';
import { findVat, type Vat } from './vat';

export type Found = Code | Size | Vat | Amount | Quantity;

export interface Reading {
  /** In the order of the text; none overlaps another. */
  spans: Found[];
  /** Goods, or words that weren't understood. */
  rest: string[];
}

/** Who comes first has the place: the rest doesn't see what was understood before. */
const FINDERS: ((text: string) => Found[])[] = [findCodes, findSizes, findVat, findAmounts, findQuantities];

export function readText(text: string): Reading {
  const spans: Found[] = [];
  for (const find of FINDERS) spans.push(...find(withoutSpans(text, spans)));
  spans.sort((a, b) => a.start - b.start);
  return { spans, rest: textBetween(text, spans) };
}
