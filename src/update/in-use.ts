/** Whether somebody is in the middle of something that an update of the page would take away. */
import { hasUnsavedWork } from '../core/unsaved-work';
import { pause } from '../core/values/pause';
import { isWorkUnderWay } from '../core/work-under-way';

/** What was typed outside a form is saved, sent or given up by then. */
const STILL_WRITING_MS = 10 * 60_000;

let typed: { field: HTMLInputElement | HTMLTextAreaElement; at: number } | undefined;

export function watchTyping(): void {
  const note = ({ target, isTrusted }: Event) => {
    const isText =
      target instanceof HTMLTextAreaElement ||
      (target instanceof HTMLInputElement && target.type !== 'search');
    if (isTrusted && isText) typed = { field: target, at: Date.now() };
  };
  window.addEventListener('input', note, true);
}

const isWriting = () =>
  typed !== undefined &&
  Date.now() - typed.at < STILL_WRITING_MS &&
  typed.field.isConnected &&
  Boolean(typed.field.value.trim());

/** The bill-of-quantities studio too, which is no modal of the page. A locked screen is none: nobody works there. */
const isFormOpen = () =>
  [...document.querySelectorAll('[role="dialog"][aria-modal="true"]')].some(
    (form) => form.getClientRects().length,
  );

export const isPageInUse = () => isFormOpen() || isWorkUnderWay() || hasUnsavedWork() || isWriting();

export async function untilUnused(): Promise<void> {
  while (isPageInUse()) await pause(1000);
}
