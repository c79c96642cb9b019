/**
 * Follows a pressed pointer until it is released, wherever it goes: the capture keeps an embedded frame from
 * taking its events.
 */
export function trackPointer(
  press: PointerEvent,
  onMove: (dx: number, dy: number, move: PointerEvent) => void,
  onEnd?: () => void,
): void {
  const handle = press.currentTarget as HTMLElement;
  const follow = (move: PointerEvent) =>
    onMove(move.clientX - press.clientX, move.clientY - press.clientY, move);
  press.preventDefault();
  handle.setPointerCapture(press.pointerId);
  handle.addEventListener('pointermove', follow);
  handle.addEventListener(
    'lostpointercapture',
    () => {
      handle.removeEventListener('pointermove', follow);
      onEnd?.();
    },
    { once: true },
  );
}
