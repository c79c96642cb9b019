/*
 * Pins down how item names, quantities and notes are cleaned, through the exported commands.
 */
import { expect, test } from 'vitest';
import { cleanErpPrintItemName, cleanErpPrintNoteText, fmtErpPrintQty } from './texts';

// Only the first bracketed mark goes, so [급] survives; empty brackets stay because the pattern
// needs a character inside.
test('item names lose their internal marks, and quantities their needless digits', () => {
  const names = ['[출고·매출] [급] 현수막 (원장통합 전표) ', '[] 간판', null];
  expect(names.map(cleanErpPrintItemName)).toEqual(['[급] 현수막', '[] 간판', '']);
  const quantities = [1.239, 1200.5, '-3', 0, '두 개'];
  expect(quantities.map(fmtErpPrintQty)).toEqual(['1.24', '1,200.5', '-3', '-', '-']);
});

test('a note that an import wrote, or that only repeats the type, is left out', () => {
  expect([' 2층 ', '출고', '엑셀원본 적요: x'].map(cleanErpPrintNoteText)).toEqual(['2층', '', '']);
});
