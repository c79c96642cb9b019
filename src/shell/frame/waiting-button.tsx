import type { ComponentChildren } from 'preact';

/** Shows at a button that its work is on the way; until that is done it can't be pressed again. */
export function waitAt(button: HTMLButtonElement, work: Promise<void>): Promise<void> {
  button.disabled = true;
  button.ariaBusy = 'true';
  return work.finally(() => {
    button.disabled = false;
    button.ariaBusy = null;
  });
}

interface WaitingButtonProps {
  id?: string;
  type?: 'button' | 'submit';
  class?: string;
  press: () => Promise<void>;
  children: ComponentChildren;
}

export const WaitingButton = ({
  press,
  type = 'button',
  class: look = 'btn',
  ...rest
}: WaitingButtonProps) => (
  <button
    type={type}
    class={look}
    onClick={({ currentTarget }) => void waitAt(currentTarget, press())}
    {...rest}
  />
);
