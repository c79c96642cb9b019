/** Moves the focus once the redraw that the caller has just caused is done. */
export function focusAfterRedraw(selector: string): void {
  setTimeout(() => document.querySelector<HTMLElement>(selector)?.focus());
}
