/**
 * Whether an event began on one of these inside the element that listens. The control's own listener may have redrawn
 * what was clicked by now, so this looks along the way that the event took, not from its target upwards.
 */
export function isOnControl(event: Event, controls = 'button, a, input, select, textarea, label'): boolean {
  const path = event.composedPath();
  const inside = path.slice(0, path.indexOf(event.currentTarget!));
  return inside.some((node) => (node as Element).matches(controls));
}
