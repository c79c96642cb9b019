/*
 * Draws a floating panel from the state its `FloatingPanel` object holds, and turns presses,
 * double clicks and keys into calls on that object. A gesture takes its start from `shownBounds`
 * and calls `place` on each pointer move, which redraws the frame; the last `place` names the
 * gesture, and only that one stores the bounds. While the panel is open, the frame also arranges
 * itself with the topmost modal: either the modal gets less width, or the panel is kept above its
 * footer.
 */
import './floating.css';
import type { ComponentChildren, HTMLAttributes, TargetedPointerEvent } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { cx } from '../classes';
import { useClosing } from '../dom/escape';
import { trackPointer } from '../dom/track-pointer';
import { isComposing } from '../forms/keys';
import { isPhoneLayout, useEmitter, useObservable, windowResized } from '../hooks';
import { openModals } from '../modal/modal-stack';
import { type Direction, ResizeGrips } from '../modal/resize-grips';
import { resizeBounds, viewport } from './geometry';
import { type FloatingPanel, panelOrder } from './panel';

/**
 * Matched with `closest`, so a press on an icon inside a button counts as the button's, and
 * neither moves nor enlarges the panel.
 */
const ON_CONTROL = 'button, input, select, textarea, a, label, img';

interface HeaderProps {
  panel: FloatingPanel;
  id?: string;
  children: ComponentChildren;
}

/** The part by which a panel is moved. A double click enlarges it. */
export function PanelHeader({ panel, id, children }: HeaderProps) {
  function move(press: TargetedPointerEvent<HTMLElement>) {
    if (press.button !== 0 || (press.target as Element).closest(ON_CONTROL) || isPhoneLayout()) return;
    // Read once, because dx and dy count from the press: from left 100, offsets of 30 and then 50
    // give 130 and 150.
    const start = panel.shownBounds();
    // A press without movement must store nothing, or a panel that was never moved would lose its
    // default corner.
    let isMoved = false;
    trackPointer(
      press,
      (dx, dy) => {
        isMoved = true;
        panel.place({ ...start, left: start.left + dx, top: start.top + dy });
      },
      () => isMoved && panel.place(panel.shownBounds(), 'moved'),
    );
  }
  return (
    <header
      id={id}
      class="panel-header"
      onPointerDown={move}
      onDblClick={({ target }) => {
        if (!(target as Element).closest(ON_CONTROL) && !isPhoneLayout()) panel.toggleEnlarged();
      }}
    >
      {children}
    </header>
  );
}

/** So wide a modal still shows its fields. */
const LEAST_MODAL = 640;

/** What modals leave free at the right, for each panel that is open there. */
const keptFree = new Map<FloatingPanel, number>();

function keepFree(panel: FloatingPanel, width: number): void {
  // A panel that needs no room is set to 0, not deleted, since `Math.max` of an empty map would
  // give -Infinity.
  keptFree.set(panel, width);
  document.documentElement.style.setProperty('--beside-modal', `${Math.max(...keptFree.values())}px`);
}

/** A modal stands beside the panel where there is room for it. Where there isn't, the buttons that save it aren't covered. */
function useRoomForModal(panel: FloatingPanel, isOpen: boolean): void {
  const modal = useObservable(openModals, (ids) => ids.at(-1));
  // Runs again when the panel opens or closes or the topmost modal changes, but not when the panel
  // moves, so the user may still drag it over the footer.
  useLayoutEffect(() => {
    // Clears the limit left by an earlier modal first, so that the bounds read below are the
    // panel's own.
    panel.stayAbove(undefined);
    if (!isOpen || !modal || isPhoneLayout()) return undefined;
    const { left } = panel.shownBounds();
    // With a window 1400 wide and the panel at left 900, 500 pixels are kept free.
    if (left >= LEAST_MODAL) {
      keepFree(panel, innerWidth - left);
      return () => keepFree(panel, 0);
    }
    const frame = requestAnimationFrame(() => {
      const footer = document.querySelector(`#${modal} .modal-footer`)?.getBoundingClientRect();
      const { left, top, width, height } = panel.shownBounds();
      const isCovered =
        footer && left < footer.right && left + width > footer.left && top + height > footer.top;
      // A panel at top 300, 500 high, reaches 800 and covers a footer that begins at 740. Without
      // `showsAtFoot` it then moves up to 232 and ends at 732, one margin above.
      if (isCovered) panel.stayAbove(footer.top);
    });
    return () => cancelAnimationFrame(frame);
  }, [isOpen, modal]);
}

interface FloatingPanelProps extends Pick<HTMLAttributes<HTMLElement>, 'onKeyDown'> {
  panel: FloatingPanel;
  /** What a screen reader calls it. */
  label: string;
  class?: string;
  children: ComponentChildren;
}

/**
 * Mounted while the panel is open or popped out. Leaving 'open' for either other view runs the
 * effects' cleanups, which give back the focus and the room.
 */
function Frame({ panel, label, class: name, children, onKeyDown, ...rest }: FloatingPanelProps) {
  const ref = useRef<HTMLElement>(null);
  const { view } = useObservable(panel);
  const order = useObservable(panelOrder);
  // The bounds depend on the window's size, so a resize must redraw even though the panel's state
  // is unchanged.
  useEmitter(windowResized);
  const isOpen = view === 'open';
  useClosing(panel.close, isOpen);
  useRoomForModal(panel, isOpen);
  const { left, top, width, height } = panel.shownBounds();
  useLayoutEffect(() => {
    // Read before the autofocus below moves the focus.
    const opener = document.activeElement as HTMLElement | null;
    if (!isOpen) return undefined;
    ref.current!.querySelector<HTMLElement>('[autofocus]')?.focus({ preventScroll: true });
    return () => {
      const focused = document.activeElement;
      // Focus returns to the opener only if it is nowhere or still inside the panel; a field the
      // user has since moved to keeps it.
      if (!focused || focused === document.body || ref.current?.contains(focused)) opener?.focus();
    };
  }, [isOpen]);

  function resize(press: TargetedPointerEvent<HTMLElement>, direction: Direction) {
    if (press.button !== 0 || isPhoneLayout()) return;
    const start = panel.shownBounds();
    trackPointer(
      press,
      (dx, dy) => panel.place(resizeBounds(start, direction, [dx, dy], panel.spec, viewport())),
      () => panel.place(panel.shownBounds(), 'resized'),
    );
  }
  return (
    <section
      {...rest}
      ref={ref}
      id={panel.spec.id}
      class={cx('floating-panel', name)}
      role="dialog"
      aria-label={label}
      hidden={!isOpen}
      style={{
        left: `${left}px`,
        top: `${top}px`,
        width: `${width}px`,
        height: `${height}px`,
        '--panel-order': order.indexOf(panel.spec.id),
      }}
      onKeyDown={(event) => {
        // The caller's handler goes first, and can keep the panel open on Escape by preventing the
        // default.
        onKeyDown?.(event);
        if (event.key !== 'Escape' || event.defaultPrevented || isComposing(event)) return;
        event.preventDefault();
        panel.close();
      }}
      onPointerDownCapture={panel.bringToFront}
      onFocusIn={panel.bringToFront}
    >
      {children}
      <ResizeGrips onPress={resize} />
    </section>
  );
}

/**
 * A window inside the page that leaves the rest usable. Listed in the feature's `layers`; its children exist
 * only while it is open or popped out.
 */
export const FloatingPanelWindow = (props: FloatingPanelProps) =>
  useObservable(props.panel, ({ view }) => view === 'closed') ? null : <Frame {...props} />;
