/** Moving through the list by button and by key. */
import { createRef } from 'preact';
import { command } from '../core/command';
import { emitter } from '../core/emitter';
import { openModals, type TableHandle } from '../ui';
import { MANAGER_ID } from './state';

const LINE = 96;
const SMALLEST_PAGE = 240;

/** Asks the list to show its newest rows once it is drawn. */
export const newestRequested = emitter();

/** Only the table knows where its undrawn rows lie. Empty in the card view. */
export const ledgerTable = createRef<TableHandle>();

function scrollTarget(): HTMLElement | null {
  const container = document.getElementById('psm-statements-container');
  return container?.querySelector<HTMLElement>('.erp-ledger-table-wrap') ?? container;
}

export const stepPsmTableScroll = command('stepPsmTableScroll', (pixels: number = 220) =>
  scrollTarget()?.scrollBy({ top: pixels }),
);

export const scrollPsmTableToBottom = command('scrollPsmTableToBottom', () =>
  ledgerTable.current
    ? ledgerTable.current.scrollToBottom()
    : stepPsmTableScroll(scrollTarget()?.scrollHeight),
);

export const scrollPsmTableToTop = command('scrollPsmTableToTop', () =>
  ledgerTable.current ? ledgerTable.current.scrollToTop() : scrollTarget()?.scrollTo({ top: 0 }),
);

/** The keys belong to the list while the manager is in front and no field or menu has the focus. */
function isKeyForList(source: HTMLElement): boolean {
  if (openModals.get().at(-1) !== MANAGER_ID) return false;
  if (source !== document.body && !source.closest(`#${MANAGER_ID}`)) return false;
  return !source.isContentEditable && !source.closest('input, select, textarea, [role="menu"]');
}

/** For the capture phase: the table would take the same keys for a cursor. */
export function scrollByKey(event: KeyboardEvent): void {
  const target = scrollTarget();
  if (!target || !isKeyForList(event.target as HTMLElement)) return;
  const pages = (count: number) =>
    stepPsmTableScroll(count * Math.max(SMALLEST_PAGE, Math.round(target.clientHeight * 0.8)));
  const actions: Record<string, () => void> = {
    ArrowDown: () => stepPsmTableScroll(LINE),
    ArrowUp: () => stepPsmTableScroll(-LINE),
    PageDown: () => pages(1),
    PageUp: () => pages(-1),
    ' ': () => pages(event.shiftKey ? -1 : 1),
    Home: scrollPsmTableToTop,
    End: scrollPsmTableToBottom,
  };
  const action = actions[event.key];
  if (!action) return;
  event.preventDefault();
  event.stopPropagation();
  action();
}
