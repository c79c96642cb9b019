/** Which elements Tab reaches, and how it passes a group of them in one step. */

const FOCUSABLE = 'a[href], button, input, select, textarea, summary, iframe, [tabindex], [contenteditable]';

const isTabStop = (element: HTMLElement) =>
  element.tabIndex >= 0 &&
  !element.matches(':disabled') &&
  // False for what lies in a closed fold, too, which still has a size.
  element.checkVisibility({ visibilityProperty: true });

export const tabStopsIn = (box: Element) =>
  [...box.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(isTabStop);

/** Lets a Tab go on from its element to the next one that isn't passed over. */
export function tabPast(event: KeyboardEvent, isPassed: (element: HTMLElement) => boolean): void {
  const from = event.target as HTMLElement;
  const all = [
    ...(from.closest('[role="dialog"]') ?? document.body).querySelectorAll<HTMLElement>(FOCUSABLE),
  ];
  const at = all.indexOf(from);
  const isNext = (element: HTMLElement) => !isPassed(element) && isTabStop(element);
  const next = event.shiftKey ? all.slice(0, at).findLast(isNext) : all.slice(at + 1).find(isNext);
  if (!next) return;
  event.preventDefault();
  next.focus();
}

const PARTED = 'input:is([type="date"], [type="time"], [type="month"])';

/**
 * Browsers make a Tab stop of each part of a date and of its button. That is right for somebody who is typing one, but
 * who only passes would need eight Tabs for a day and its time. The arrow keys reach every part.
 */
export function passDatesWithOneTab(): void {
  let isTypedInto = false;
  document.addEventListener('focusin', () => {
    isTypedInto = false;
  });
  document.addEventListener('keydown', (event) => {
    const field = event.target as HTMLElement;
    if (event.defaultPrevented || !field.matches(PARTED)) return;
    if (event.key !== 'Tab') isTypedInto ||= event.key !== 'Shift';
    else if (!isTypedInto) tabPast(event, () => false);
  });
}
