import type { RefObject } from 'preact';
import { useLayoutEffect } from 'preact/hooks';
import { isTouchScreen } from '../../core/device/touch';
import { tabStopsIn } from '../dom/tab-stops';
import { isComposing } from '../forms/keys';
import { useLatest } from '../revision';

interface Trap {
  box: HTMLElement;
  /** False leaves the key to the browser. */
  onEscape: { current: (() => unknown) | undefined };
  /** Nothing has been pressed since it opened. */
  isFresh: boolean;
}

const traps = new Set<Trap>();

const levelOf = ({ box }: Trap) => Number(getComputedStyle(box.parentElement ?? box).zIndex) || 0;
const frontTrap = () => [...traps].sort((a, b) => levelOf(a) - levelOf(b)).at(-1);

function wrapTab(event: KeyboardEvent, box: HTMLElement) {
  const focused = document.activeElement ?? document.body;
  // A click took the focus to something that stays usable, such as the sidebar beside a docked modal.
  if (focused !== document.body && !box.contains(focused)) return;
  const stops = tabStopsIn(box);
  const direction = event.shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  if (box.contains(focused) && stops.some((each) => focused.compareDocumentPosition(each) & direction))
    return;
  event.preventDefault();
  (stops.at(event.shiftKey ? -1 : 0) ?? box).focus();
}

function onKeyDown(event: KeyboardEvent) {
  if (event.defaultPrevented || (event.key !== 'Tab' && event.key !== 'Escape')) return;
  const trap = frontTrap();
  // A floating panel is no part of the modal under it.
  if (!trap || document.activeElement?.closest('.floating-panel')) return;
  if (event.key === 'Tab') wrapTab(event, trap.box);
  else if (trap.onEscape.current && !isComposing(event) && trap.onEscape.current() !== false)
    event.preventDefault();
}

/** Whoever double-clicks what opens with one click means nothing of the box that has come up under the pointer. */
function onMouse(event: MouseEvent) {
  // A header that can be dragged gets no `mousedown`, but its clicks.
  if (event.detail < 2) for (const trap of traps) trap.isFresh = false;
  else if (frontTrap()?.isFresh) {
    event.preventDefault();
    event.stopImmediatePropagation();
  }
}

/** The first field to type into. A date would take stray digits. */
const FIELD = '.modal-body .field :is(input, textarea):read-write:not([type="date"], [type="time"])';

/** `data-opening` tells a combo box that nobody has asked for its list. */
function focusIn(box: HTMLElement, element: HTMLElement) {
  box.dataset.opening = '';
  element.focus({ preventScroll: true });
  delete box.dataset.opening;
}

function focusFirst(box: HTMLElement) {
  // On a touch screen the keyboard would cover half of the form before it has been seen.
  const field = isTouchScreen() ? null : box.querySelector<HTMLElement>(FIELD);
  focusIn(box, box.querySelector<HTMLElement>('[autofocus]') ?? field ?? box);
}

/**
 * Moves the focus into a box (to its `autofocus` element, else to a form's first field), keeps Tab inside while the box is in
 * front, and gives the focus back afterwards. The box needs `tabIndex={-1}`; its parent is the backdrop.
 */
export function useFocusTrap(ref: RefObject<HTMLElement | null>, onEscape?: () => unknown) {
  const latestOnEscape = useLatest(onEscape);
  useLayoutEffect(() => {
    const box = ref.current!;
    const trap = { box, onEscape: latestOnEscape, isFresh: true };
    const opener = document.activeElement as HTMLElement | null;
    traps.add(trap);
    document.addEventListener('keydown', onKeyDown);
    for (const type of ['mousedown', 'click', 'dblclick'] as const)
      document.addEventListener(type, onMouse, true);
    if (frontTrap() === trap && !box.contains(opener)) {
      focusFirst(box);
    }
    return () => {
      traps.delete(trap);
      const focused = document.activeElement;
      if (focused !== document.body && !box.contains(focused)) return;
      const front = frontTrap()?.box;
      const next = front && !front.contains(opener) ? front : opener;
      if (next) focusIn(front ?? next, next);
    };
  }, []);
}
