/** Whether somebody is in the middle of something that an update of the page would take away. */
import { pause } from '../core/values/pause';
import { isWorkUnderWay } from '../core/work-under-way';
import { openModals } from '../ui';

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

export const isPageInUse = () => openModals.get().length > 0 || isWorkUnderWay() || isWriting();

export async function untilUnused(): Promise<void> {
  while (isPageInUse()) await pause(1000);
}
