import type { ComponentChildren } from 'preact';

interface WaitingButtonProps {
  id?: string;
  type?: 'button' | 'submit';
  class?: string;
  press: () => Promise<void>;
  children: ComponentChildren;
}

/** A button that can't be pressed again until what it has started is done. */
export const WaitingButton = ({
  press,
  type = 'button',
  class: look = 'btn',
  ...rest
}: WaitingButtonProps) => (
  <button
    type={type}
    class={look}
    onClick={({ currentTarget: button }) => {
      button.disabled = true;
      button.ariaBusy = 'true';
      void press().finally(() => {
        button.disabled = false;
        button.ariaBusy = null;
      });
    }}
    {...rest}
  />
);
