/** Which elements Tab reaches, and a Tab that passes a date in one step. */

const FOCUSABLE = 'a[href], button, input, select, textarea, summary, iframe, [tabindex], [contenteditable]';

const isTabStop = (element: HTMLElement) =>
  element.tabIndex >= 0 &&
  !element.matches(':disabled') &&
  // False for what lies in a closed fold, too, which still has a size.
  element.checkVisibility({ visibilityProperty: true });

export const tabStopsIn = (box: Element) =>
  [...box.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(isTabStop);

/** The next stop after an element, or before it. */
function neighbouringStop(element: HTMLElement, isBackwards: boolean, box: Element) {
  const all = [...box.querySelectorAll<HTMLElement>(FOCUSABLE)];
  const at = all.indexOf(element);
  return isBackwards ? all.slice(0, at).findLast(isTabStop) : all.slice(at + 1).find(isTabStop);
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
    if (!field.matches(PARTED)) return;
    if (event.key !== 'Tab') isTypedInto ||= event.key !== 'Shift';
    else if (!isTypedInto && !event.defaultPrevented) {
      const next = neighbouringStop(field, event.shiftKey, field.closest('[role="dialog"]') ?? document.body);
      if (!next) return;
      event.preventDefault();
      next.focus();
    }
  });
}
