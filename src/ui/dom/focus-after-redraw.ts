import { goToField } from './go-to-field';

/** Moves the focus once the redraw that the caller has just caused is done. */
export function focusAfterRedraw(selector: string): void {
  setTimeout(() => goToField(document.querySelector<HTMLElement>(selector)));
}
