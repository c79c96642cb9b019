/**
 * Whose prices a list holds: the firm's own, which customers are quoted, or a supplier's, which are costs. Taken for the
 * other, a cost would be offered to a customer. Nothing where neither is said: then the user is asked.
 */

import { findDirectoryEntry, isOnlySupplier, isSupplier } from '../../books/party/directory';
import { linesByParty, type PlacedText } from '../../books/party/paper-blocks';
import { findHeads } from '../../books/tables/heads';
import { plainText } from '../../core/values/text';
import { readingContext } from '../../ocr/context';
import { readWhosePaper } from '../../ocr/reading/parser';
import type { Sheet } from './workbook';

const LIST = String.raw`[\s_-]*(?:견적|단가|가격|품목|내역|명세|자료|리스트|표)`;
const OF_SUPPLIER = new RegExp(`하청|외주|매입처|(?:매입|구매|도매|원가)${LIST}`);
const OWN = new RegExp(`(?:판매|매출|소비자|고객)${LIST}|(?:판매|소비자)가`);

/** What a file, its folder or a title is called: "하청단가표.xlsx", "매입단가/대성철강.xlsx". */
export function isSupplierByName(name: string): boolean | undefined {
  const isCost = OF_SUPPLIER.test(name);
  return isCost === OWN.test(name) ? undefined : isCost;
}

/** A cost sheet, which stands beside the quote that it was reckoned for. 원가계산서 is a form for customers. */
const OWN_COSTS = /^\P{L}*(?:원가(?!계산)|실행|매입|구매|외주|하청|하도급)/u;
export const isCostSheet = (name: string, title: string) => OWN_COSTS.test(name) || OWN_COSTS.test(title);
/** It may be the firm's to a supplier, or a customer's to the firm. */
export const isOrder = (title: string) => /^\P{L}*(?:발\s*주|주\s*문)\s*서/u.test(title);

/** Nothing either for a party with which the firm does both. */
function isSupplierInBooks(party: string): boolean | undefined {
  if (isOnlySupplier(party)) return true;
  return findDirectoryEntry(party) && !isSupplier(party) ? false : undefined;
}

const HEAD_ROWS = 35;
const [WIDTH, HEIGHT] = [100, 40];

/** As if the sheet was printed: a cell takes half of its row's height, so that no two rows are read as one. */
const asPrinted = (sheet: Sheet): PlacedText[] =>
  sheet.slice(0, HEAD_ROWS).flatMap((row, y) =>
    row.flatMap((cell, x) => {
      const text = plainText(cell).replace(/\s+/g, ' ');
      const [left, top] = [x * WIDTH, y * HEIGHT];
      return text ? [{ text, left, right: left + WIDTH / 2, top, bottom: top + HEIGHT / 2 }] : [];
    }),
  );

export interface WhosePrices {
  /** Empty where the sheets name nobody. */
  party: string;
  /** The prices are costs. Nothing where neither the sheets nor the books say whose they are. */
  isFromSupplier: boolean | undefined;
}

/** A table's head may name costs beside what is asked: only the title above it says whose prices these are. */
const titlesOf = (sheet: Sheet) =>
  sheet.slice(0, Math.min(3, findHeads(sheet)[0]?.at ?? 3)).map((row) => row.map(plainText).join(' '));

/** What the sheets themselves say holds over the file's name, and that over what the books know of the party. */
export function whosePrices(sheets: readonly Sheet[], fileName: string): WhosePrices {
  const lines = sheets.flatMap((sheet) => linesByParty(asPrinted(sheet)));
  const { party, side, isPartyInDoubt } = readWhosePaper(lines.join('\n'), readingContext());
  const inBooks = isPartyInDoubt ? undefined : isSupplierInBooks(party);
  const isFromSupplier = side
    ? side === 'bought'
    : (isSupplierByName([fileName, ...sheets.flatMap(titlesOf)].join('\n')) ?? inBooks);
  return { party, isFromSupplier };
}
