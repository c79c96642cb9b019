/** Ticking rows for the batch buttons. Ranges and months include the rows that are folded away. */

import { partyNameNow } from '../books/party/rename';
import { sumOf } from '../books/rules/amounts';
import { findLedgerRow } from '../books/rules/ledger/ledgers';
import { command } from '../core/command';
import { showToast } from '../core/toast';
import { getFilteredPsmStatements } from '../ledger/view-rows';
import { ledgerView, NO_TICKS } from '../ledger/view-state';
import { entryIds, monthOf } from './model/sums';

const ticks = () => ledgerView.get().psmSelectedStatementIds;
const listedIds = () => entryIds(getFilteredPsmStatements());
const idsOfMonth = (ym: string) =>
  entryIds(getFilteredPsmStatements().filter((row) => ym && monthOf(row) === ym));

export const areAllTicked = (ids: readonly string[], ticked = ticks()) =>
  ids.length > 0 && ids.every((id) => ticked.has(id));

function setTicked(ids: readonly string[], isTicked: boolean): void {
  const next = new Set(ticks());
  for (const id of ids) {
    if (isTicked) next.add(id);
    else next.delete(id);
  }
  ledgerView.patch({ psmSelectedStatementIds: next });
}

/** A row that a colleague has given to another party is out of this one's ledger, where nobody sees its tick. */
export function untickMovedRows(): void {
  const party = partyNameNow(ledgerView.get().psmSelectedVendor);
  if (!party || !ticks().size) return;
  const moved = [...ticks()].filter((id) => (findLedgerRow(id)?.vendorName ?? party) !== party);
  if (moved.length) setTicked(moved, false);
}

export const onPsmRowCheckChange = command('onPsmRowCheckChange', (id: string, isTicked: boolean) =>
  setTicked([id], isTicked),
);

let anchorId = '';

/** With Shift, every row from the one clicked last to this one takes the new state of this row's box. */
export const handlePsmCheckboxClick = command('handlePsmCheckboxClick', (click: MouseEvent, id: string) => {
  const ids = click.shiftKey ? listedIds() : [];
  const ends = [ids.indexOf(anchorId), ids.indexOf(id)];
  anchorId = id;
  if (ends.includes(-1)) return;
  setTicked(ids.slice(Math.min(...ends), Math.max(...ends) + 1), (click.target as HTMLInputElement).checked);
});

export const togglePsmMonthCheck = command('togglePsmMonthCheck', (ym: string, isTicked: boolean) => {
  const ids = idsOfMonth(ym);
  if (!ids.length) return;
  setTicked(ids, isTicked);
  const month = `${ym.slice(0, 4)}년 ${Number(ym.slice(5))}월`;
  showToast(
    isTicked
      ? `☑️ ${month} 내역 ${ids.length}건이 일괄 선택되었습니다.`
      : `⬜ ${month} 내역 선택이 해제되었습니다.`,
  );
});

export const onPsmMonthBatchCheckChange = command('onPsmMonthBatchCheckChange', (ym: string) =>
  togglePsmMonthCheck(ym, !areAllTicked(idsOfMonth(ym))),
);

/** Also unticks rows that the filters hide. */
export const clearPsmCheckedSelection = command('_clearPsmCheckedSelection', () => {
  if (ticks().size) ledgerView.patch({ psmSelectedStatementIds: NO_TICKS });
});

export const togglePsmSelectAll = command('togglePsmSelectAll', (isTicked: boolean) =>
  isTicked ? setTicked(listedIds(), true) : clearPsmCheckedSelection(),
);

/** The ticked rows that still exist, whatever the filters say. What was paid counts only where nothing was billed. */
export function summarizeTicks(): { count: number; amount: number } {
  const rows = [...ticks()].flatMap((id) => findLedgerRow(id) ?? []);
  const billed = sumOf(rows, (row) => row.totalAmount);
  return { count: rows.length, amount: billed || sumOf(rows, (row) => row.paidAmount) };
}
