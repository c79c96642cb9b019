/** Escape closes the sheets and panels that lie over the page, the last one first. Modals and dialogs come before them. */
import { useLayoutEffect } from 'preact/hooks';
import { isComposing } from '../forms/keys';
import { closePopover } from '../popover';
import { useLatest } from '../revision';
import { useBackButton } from './back-button';

const open: (() => unknown)[] = [];

/** The browser closes its own popovers. */
export const isNativePopoverOpen = () =>
  CSS.supports('selector(:popover-open)') && document.querySelector(':popover-open') !== null;

function onKeyDown(event: KeyboardEvent) {
  if (event.key !== 'Escape' || event.defaultPrevented || isComposing(event) || isNativePopoverOpen()) return;
  if (document.querySelector('.modal-backdrop:not(.hidden), .dialog-backdrop')) return;
  const close = open.at(-1);
  if (!closePopover() && !close) return;
  event.preventDefault();
  close?.();
}

/** For whatever lies over the page without being a modal: Escape and a browser's back button close it. */
export function useClosing(close: () => unknown, isOpen = true): void {
  const latest = useLatest(close);
  useBackButton(close, isOpen);
  useLayoutEffect(() => {
    if (!isOpen) return undefined;
    const layer = () => latest.current();
    open.push(layer);
    document.addEventListener('keydown', onKeyDown);
    return () => void open.splice(open.indexOf(layer), 1);
  }, [isOpen]);
}
