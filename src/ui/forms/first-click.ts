import { useRef } from 'preact/hooks';

/**
 * A dialog puts the focus into its number by itself and selects it. The click that follows would only set the caret,
 * and the digits typed next would continue the old number; so the first click leaves the selection, as in a field that
 * gets the focus by it.
 */
export function useFirstClick() {
  const isClicked = useRef(false);
  return {
    onMouseDown(event: MouseEvent & { currentTarget: HTMLInputElement }): void {
      const { value, selectionStart, selectionEnd } = event.currentTarget;
      const isSelected = selectionStart === 0 && selectionEnd === value.length;
      const hasFocus = document.activeElement === event.currentTarget;
      if (!isClicked.current && hasFocus && isSelected && /^[\d,]+$/.test(value)) event.preventDefault();
      isClicked.current = true;
    },
    forgetClick(): void {
      isClicked.current = false;
    },
  };
}
