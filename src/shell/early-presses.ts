import { started } from './start-up';

/** A redraw may have given the button to another job. */
const whatItIs = (button: HTMLElement) => button.id || button.textContent;

/**
 * What is pressed while the page still starts acts at the end of the start. Before, the page doesn't know its firm: a
 * window would show the records of none, and save what is written in it there.
 */
export function holdEarlyPresses(): void {
  const held = new Map<HTMLElement, string>();
  const hold = (click: MouseEvent) => {
    const button = (click.target as Element).closest<HTMLElement>('button');
    if (!button || button.closest('.window-buttons')) return;
    click.preventDefault();
    click.stopImmediatePropagation();
    held.set(button, whatItIs(button));
  };
  document.addEventListener('click', hold, true);
  void started.then(() => {
    document.removeEventListener('click', hold, true);
    for (const [button, was] of held) if (button.isConnected && whatItIs(button) === was) button.click();
  });
}
