/*
 * Draws the tick box of one row and handles its keys. The ticks live in `ledgerView`; clicks and
 * changes go to the handlers in `ticks`, and the arrows find their neighbour through the DOM.
 */
import { ledgerView } from '../../ledger/view-state';
import { Checkbox, useObservable } from '../../ui';
import { onErpRowClick } from '../documents';
import { handlePsmCheckboxClick, onPsmRowCheckChange } from '../ticks';

/** From a row's box the arrows go to the next row's, and Enter opens the document. */
function navigate(event: KeyboardEvent, id: string): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (step || event.key === 'Enter') event.preventDefault();
  if (event.key === 'Enter') onErpRowClick(id);
  if (!step) return;
  const boxes = [...document.querySelectorAll<HTMLElement>('#psm-statements-container .erp-row-chk input')];
  // Past either end the index is -1 or the length, which gives undefined, so the focus stays put.
  const next = boxes[boxes.indexOf(event.target as HTMLElement) + step];
  next?.focus({ preventScroll: true });
  next?.closest('tr, article')?.scrollIntoView({ block: 'nearest' });
}

export function RowCheckbox({ id, inCard }: { id: string; inCard?: boolean }) {
  // The selector yields a boolean, so a box depends on its own tick and not on the whole set.
  const isTicked = useObservable(ledgerView, (view) => view.psmSelectedStatementIds.has(id));
  return (
    <Checkbox
      class="erp-row-chk"
      aria-label="선택"
      data-st-id={inCard ? id : undefined}
      value={isTicked}
      onClick={(click) => handlePsmCheckboxClick(click, id)}
      onChange={(isOn) => onPsmRowCheckChange(id, isOn)}
      onKeyDown={(event) => navigate(event, id)}
    />
  );
}
