import './popover.css';
import { type ComponentChildren, createPortal, type HTMLAttributes } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { clamp } from '../core/values/numbers';
import { cx } from './classes';
import { useLatest } from './hooks';

const MARGIN = 10;
const GAP = 4;

interface PopoverProps extends Omit<HTMLAttributes<HTMLDivElement>, 'class' | 'onClose'> {
  anchor: HTMLElement;
  /** Called on a press elsewhere, and when another popover opens. */
  onClose: () => void;
  class?: string;
  children: ComponentChildren;
}

/** Under the anchor, or above it where there is more room; a phone's keyboard counts as an edge. */
function place(popover: HTMLElement, anchor: HTMLElement) {
  const box = anchor.getBoundingClientRect();
  const { visualViewport, innerHeight, innerWidth } = anchor.ownerDocument.defaultView!;
  const viewTop = visualViewport?.offsetTop ?? 0;
  const below = viewTop + (visualViewport?.height ?? innerHeight) - box.bottom - GAP - MARGIN;
  const above = box.top - viewTop - GAP - MARGIN;
  const { style } = popover;
  style.setProperty('--anchor-width', `${box.width}px`);
  style.setProperty('--room', `${Math.max(below, above)}px`);
  const top = popover.offsetHeight > below ? box.top - GAP - popover.offsetHeight : box.bottom + GAP;
  style.top = `${Math.round(top)}px`;
  style.left = `${Math.round(clamp(box.left, MARGIN, Math.max(MARGIN, innerWidth - popover.offsetWidth - MARGIN)))}px`;
}

let closeOpenPopover: (() => void) | undefined;

/** Closes the one that is open and says whether there was one. */
export function closePopover(): boolean {
  const close = closeOpenPopover;
  close?.();
  return close !== undefined;
}

/** A panel beside an element, outside whatever would clip it. Only one is open at a time. */
export function Popover({ anchor, onClose, ...props }: PopoverProps) {
  const ref = useRef<HTMLDivElement>(null);
  const latestOnClose = useLatest(onClose);
  useLayoutEffect(() => place(ref.current!, anchor));
  useLayoutEffect(() => {
    const popover = ref.current!;
    // The anchor may lie in a frame that the page draws into.
    const document = anchor.ownerDocument;
    const view = document.defaultView!;
    const close = () => latestOnClose.current();
    closeOpenPopover?.();
    closeOpenPopover = close;

    const listeners = new AbortController();
    const options = { capture: true, signal: listeners.signal };
    const follow = () => place(popover, anchor);
    const followScroll = (event: Event) => {
      if (!popover.contains(event.target as Node | null)) follow();
    };
    const closeIfOutside = (event: Event) => {
      const path = event.composedPath();
      if (!path.includes(popover) && !path.includes(anchor)) close();
    };
    document.addEventListener('pointerdown', closeIfOutside, options);
    // A press in another frame is seen only by the focus that goes there.
    const closeIfFrameLeft = () => {
      if (view !== window || document.activeElement?.tagName === 'IFRAME') close();
    };
    view.addEventListener('blur', closeIfFrameLeft, { signal: listeners.signal });
    document.addEventListener('scroll', followScroll, options);
    (view.visualViewport ?? view).addEventListener('resize', follow, options);
    return () => {
      listeners.abort();
      if (closeOpenPopover === close) closeOpenPopover = undefined;
    };
  }, [anchor]);
  return createPortal(
    <div {...props} ref={ref} class={cx('popover', props.class)} />,
    anchor.ownerDocument.body,
  );
}
