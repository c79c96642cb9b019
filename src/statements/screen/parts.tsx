/** Small parts that the table, the cards and the banner share. */

import { ledgerView } from '../../ledger/view-state';
import { Checkbox, cx, quietEmoji, runAction, useEmitter, useObservable, useRows } from '../../ui';
import { managerRedrawRequested, onErpRowClick } from '../manager';
import type { Label } from '../model/row-labels';
import { expandAllRows } from '../state';
import { handlePsmCheckboxClick, onPsmRowCheckChange } from '../ticks';

/** Redraws with everything that the manager's figures depend on; the result is a dependency for `useMemo`. */
export function useLedgerRevision(): string {
  const rows = useRows('cal_events', 'cal_clients') + useEmitter(managerRedrawRequested);
  // Ticking a row or opening one changes no figure.
  const view = useObservable(
    ledgerView,
    ({ psmSelectedStatementIds: _ticks, psmFocusedStatementId: _id, ...rest }) => JSON.stringify(rest),
  );
  return rows + view;
}

/** How many of the newest rows are listed until the user unfolds the rest. */
export function useRowLimit(wide: number, narrow: number): number {
  if (useObservable(expandAllRows)) return Number.POSITIVE_INFINITY;
  return window.innerWidth <= 900 ? narrow : wide;
}

/** A label whose words in braces are shown only in a wide window: "💵 {미수금 }수금 등록". */
export const brief = (label: string) =>
  label.split(/[{}]/).map((part, index) => (index % 2 ? <span class="psm-optional">{part}</span> : part));

export const balanceTone = (balance: number) =>
  balance > 0 ? 'tone-danger' : balance < 0 ? 'tone-info' : 'tone-success';

/** A badge; with `onClick` a button, which can be pressed again while its last change is still being sent. */
export function Tag({
  label,
  onClick,
  ...props
}: {
  label: Label;
  class?: string;
  onClick?: (() => unknown) | false;
}) {
  const attributes = { class: cx('badge', `tone-${label.tone}`, props.class), title: label.title };
  return onClick ? (
    <button {...attributes} onClick={() => void runAction(onClick)}>
      {quietEmoji(label.text)}
    </button>
  ) : (
    <span {...attributes}>{quietEmoji(label.text)}</span>
  );
}

/** From a row's box the arrows go to the next row's, and Enter opens the document. */
function navigate(event: KeyboardEvent, id: string): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (step || event.key === 'Enter') event.preventDefault();
  if (event.key === 'Enter') onErpRowClick(id);
  if (!step) return;
  const boxes = [...document.querySelectorAll<HTMLElement>('#psm-statements-container .erp-row-chk input')];
  const next = boxes[boxes.indexOf(event.target as HTMLElement) + step];
  next?.focus({ preventScroll: true });
  next?.closest('tr, article')?.scrollIntoView({ block: 'nearest' });
}

export function RowCheckbox({ id, inCard }: { id: string; inCard?: boolean }) {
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
