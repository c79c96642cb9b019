type Kind = 'info' | 'success';
type Show = (message: string, kind: Kind) => unknown;

/** Whoever picks one item after the other sees one toast, which counts them as long as it is in sight. */
export function pickedToast(show: Show, several: (count: number) => string, kind: Kind = 'success') {
  let shown: Element | null | undefined;
  let count = 0;
  return (message: string): void => {
    count = shown?.isConnected ? count + 1 : 1;
    shown?.remove();
    show(count > 1 ? several(count) : message, kind);
    shown = globalThis.document?.getElementById('toast-container')?.lastElementChild;
  };
}
