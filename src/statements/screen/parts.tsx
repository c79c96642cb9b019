/** Small parts that the table, the cards and the banner share. */

import { ledgerView } from '../../ledger/view-state';
import { cx, quietEmoji, runAction, useEmitter, useObservable, useRows } from '../../ui';
import { managerRedrawRequested } from '../manager';
import type { Label } from '../model/row-labels';
import { expandAllRows } from '../state';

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
