/** After a scroll or a pinch, the click that the lifting finger causes is not meant. */
import { command } from '../../core/command';

const shielded = new WeakSet<Document>();

/** A finger that moves less than this still taps. */
const hasLeft = (start: Touch | undefined, { clientX, clientY }: Touch) =>
  start !== undefined && Math.max(Math.abs(clientX - start.clientX), Math.abs(clientY - start.clientY)) > 10;

/**
 * Touch, gesture and zoom events push a shared deadline forward, and the click listener drops
 * whatever arrives before it.
 */
export const installMobileAccidentalTapShield = command(
  'installMobileAccidentalTapShield',
  (doc: Document, view?: Window | null) => {
    if (shielded.has(doc)) return;
    // Marked before the listeners are added, so a repeated call for the same document doesn't add
    // them twice.
    shielded.add(doc);
    let deadline = 0;
    let start: Touch | undefined;
    let isMoved = false;
    let isMultiTouch = false;

    const suppress = (ms: number) => {
      // A shorter wait never cuts a longer one: 700 ms set at 0 outlasts 600 ms set at 50, which
      // would end at 650.
      deadline = Math.max(deadline, Date.now() + ms);
    };
    const pinch = (ms: number) => {
      isMultiTouch = isMoved = true;
      suppress(ms);
    };
    const on = <E extends Event>(type: string, listener: (event: E) => void) =>
      doc.addEventListener(type, listener as EventListener, { capture: true, passive: true });

    on('touchstart', ({ touches }: TouchEvent) => {
      if (touches.length > 1) return pinch(700);
      start = touches[0];
      // During a pinch, a new touch must not clear the movement already noted.
      if (!isMultiTouch) isMoved = false;
    });
    on('touchmove', ({ touches }: TouchEvent) => {
      if (touches.length > 1) return pinch(700);
      if (!touches[0] || !hasLeft(start, touches[0])) return;
      isMoved = true;
      suppress(360);
    });
    on('touchend', ({ touches }: TouchEvent) => {
      if (isMultiTouch) {
        suppress(600);
        // `touches` holds the fingers still down, so the pinch lasts until the last one lifts.
        isMultiTouch = touches.length > 0;
      } else if (isMoved) {
        suppress(340);
        isMoved = false;
      }
    });
    on('touchcancel', () => {
      if (isMoved || isMultiTouch) suppress(450);
      isMultiTouch = isMoved = false;
    });
    on('gesturestart', () => pinch(800));
    on('gesturechange', () => pinch(800));
    on('gestureend', () => {
      suppress(650);
      isMultiTouch = false;
    });
    on('pointerup', ({ pointerType }: PointerEvent) => {
      if (pointerType === 'touch' && isMultiTouch) suppress(600);
    });

    const viewport = view?.visualViewport;
    let scale = viewport?.scale ?? 1;
    viewport?.addEventListener('resize', () => {
      // Compared with the last accepted scale, so small steps add up: from 1, 1.01 is ignored, but
      // 1.03 then counts. A resize that leaves the scale alone, as by a keyboard, blocks nothing.
      if (Math.abs(viewport.scale - scale) <= 0.02) return;
      scale = viewport.scale;
      suppress(650);
    });

    const swallow = (click: Event) => {
      if (Date.now() >= deadline) return;
      click.preventDefault();
      click.stopImmediatePropagation();
    };
    // Not passive, unlike the touch listeners, because `swallow` calls `preventDefault`. Capturing
    // lets it stop the click before the target's handlers run.
    doc.addEventListener('click', swallow, true);
  },
);

/** Two taps of one finger in quick succession, outside the elements that `ignored` selects. */
export function onDoubleTap(area: HTMLElement, ignored: string, action: () => void) {
  let start: Touch | undefined;
  let isTap = false;
  let lastTapAt = 0;
  const passive = { passive: true };
  const begin = ({ touches }: TouchEvent) => {
    start = touches[0];
    isTap = touches.length === 1;
  };
  const move = ({ touches }: TouchEvent) => {
    if (touches.length > 1 || (touches[0] && hasLeft(start, touches[0]))) isTap = false;
  };
  const lift = ({ touches, target }: TouchEvent) => {
    // A moved finger or one still down also breaks the pair, so the next tap counts as a first.
    if (!isTap || touches.length > 0) {
      lastTapAt = 0;
      return;
    }
    if ((target as Element).closest(ignored)) return;
    const pause = Date.now() - lastTapAt;
    const isSecond = pause > 50 && pause < 290;
    // Lifts at 1000 and 1200 ms make a pair, and the reset keeps a third at 1400 from making
    // another. A pause outside the limits makes this tap the new first one.
    lastTapAt = isSecond ? 0 : Date.now();
    if (isSecond) action();
  };
  area.addEventListener('touchstart', begin, passive);
  area.addEventListener('touchmove', move, passive);
  area.addEventListener('touchend', lift, passive);
}
