import { isEnter } from '../forms/keys';

/**
 * In rows of inputs, Enter goes to the next cell, and from a cell that ends a row to the next row. True when there is
 * no next row yet.
 */
export function goToNextCell(event: KeyboardEvent, rows: string, ends: string): boolean {
  const cell = event.target as HTMLInputElement;
  const row = cell.closest(rows);
  if (!row || cell.localName !== 'input' || event.defaultPrevented || event.shiftKey || !isEnter(event))
    return false;
  event.preventDefault();
  const cells = [...row.querySelectorAll('input')];
  const next = cell.matches(ends)
    ? row.nextElementSibling?.querySelector('input')
    : cells[cells.indexOf(cell) + 1];
  next?.focus();
  next?.select();
  return !next;
}
