import './button.css';
import type { ButtonHTMLAttributes, ComponentChildren, TargetedMouseEvent } from 'preact';
import { useRef, useState } from 'preact/hooks';
import { showToast } from '../core/toast';
import { cx } from './classes';

/** While a call is running, further calls join it. For an action that both a button and a key start. */
export function singleFlight<A extends unknown[], R>(action: (...args: A) => Promise<R>) {
  let running: Promise<R> | undefined;
  return (...args: A): Promise<R> => {
    running ??= action(...args).finally(() => {
      running = undefined;
    });
    return running;
  };
}

/** Runs what a user asked for. An error that the action didn't expect is shown and reported as uncaught. */
export function runAction(action: () => unknown): Promise<void> | undefined {
  const fail = (error: unknown) => {
    showToast('작업을 끝내지 못했습니다. 다시 시도해 주세요.', 'error');
    reportError(error);
  };
  try {
    const result = action();
    return result instanceof Promise ? result.then(() => {}, fail) : undefined;
  } catch (error) {
    fail(error);
    return undefined;
  }
}

export interface ButtonProps
  extends Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'onClick' | 'class' | 'size'> {
  /** `primary` once per screen; `ghost` has no border, for rows and headers; `icon` is a square ghost. */
  variant?: 'default' | 'primary' | 'danger' | 'ghost' | 'icon';
  size?: 'sm' | 'md';
  /** For a button that stays pressed, such as a filter. */
  active?: boolean;
  class?: string;
  /** Until a returned promise settles, the button shows a spinner and ignores further presses. */
  onClick?: (event: TargetedMouseEvent<HTMLButtonElement>) => unknown;
  children?: ComponentChildren;
}

export function Button({ variant, size, active, class: name, onClick, children, ...rest }: ButtonProps) {
  const [isBusy, setBusy] = useState(false);
  const running = useRef(false);

  function press(event: TargetedMouseEvent<HTMLButtonElement>) {
    if (running.current || !onClick) return;
    const work = runAction(() => onClick(event));
    if (!work) return;
    running.current = true;
    setBusy(true);
    void work.then(() => {
      running.current = false;
      setBusy(false);
    });
  }

  return (
    <button
      type="button"
      class={cx(
        variant === 'icon' ? 'icon-btn' : 'btn',
        variant && variant !== 'icon' && `btn-${variant}`,
        size === 'sm' && 'btn-sm',
        active && 'active',
        name,
      )}
      aria-label={variant === 'icon' ? rest.title : undefined}
      aria-pressed={active}
      aria-busy={isBusy || undefined}
      // Not `disabled`, which would throw the focus out of the modal.
      aria-disabled={isBusy || undefined}
      onClick={press}
      {...rest}
    >
      {/* One stable child, which `flashButtonFeedback` can take out and put back. */}
      <span class="btn-label">{children}</span>
    </button>
  );
}
