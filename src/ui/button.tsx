import './button.css';
import type { ButtonHTMLAttributes, ComponentChildren, TargetedMouseEvent } from 'preact';
import { useRef } from 'preact/hooks';
import { showToast } from '../core/toast';
import { finishBeforeReload } from '../core/user/work-under-way';
import { cx } from './classes';
import { useRevision } from './hooks';
import { quietEmoji } from './quiet-emoji';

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
    return result instanceof Promise ? finishBeforeReload(result).then(() => {}, fail) : undefined;
  } catch (error) {
    fail(error);
    return undefined;
  }
}

/** For what follows a save once the cloud has answered: the form that has saved takes the next entry meanwhile. */
export const inBackground = (action: () => unknown): void => void runAction(action);

/** Runs one action at a time for a button; `busyProps` are its attributes meanwhile. */
export function useAction() {
  const [, redraw] = useRevision();
  const running = useRef<Promise<void> | undefined>(undefined);

  function start(action: () => unknown) {
    if (running.current) return;
    running.current = runAction(action)?.then(() => {
      running.current = undefined;
      redraw();
    });
    if (running.current) redraw();
  }

  // Not `disabled`, which would throw the focus out of the modal.
  return { start, busyProps: running.current && { 'aria-busy': true, 'aria-disabled': true } };
}

export interface ButtonProps
  extends Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'onClick' | 'class' | 'size'> {
  /** `primary` once per screen; `ghost` has no border, for rows and headers. */
  variant?: 'default' | 'primary' | 'danger' | 'ghost';
  /** This alone, on a square ghost unless there is a variant. Its title says what it does. */
  icon?: string;
  size?: 'sm';
  /** For a button that stays pressed, such as a filter. */
  active?: boolean;
  class?: string;
  /** Until a returned promise settles, the button shows a spinner and ignores further presses. */
  onClick?: (event: TargetedMouseEvent<HTMLButtonElement>) => unknown;
  children?: ComponentChildren;
}

export function Button({
  variant,
  icon,
  size,
  active,
  class: name,
  onClick,
  children,
  ...rest
}: ButtonProps) {
  const { busyProps, start } = useAction();
  return (
    <button
      class={cx(
        icon && !variant ? 'icon-btn' : 'btn',
        variant && `btn-${variant}`,
        size === 'sm' && 'btn-sm',
        active && 'active',
        name,
      )}
      aria-label={icon ? rest.title : undefined}
      aria-pressed={active}
      onClick={(event) => start(() => onClick?.(event))}
      {...busyProps}
      {...rest}
    >
      {/* One stable child, which `flashButtonFeedback` can take out and put back. */}
      <span class="btn-label">{quietEmoji(icon ?? children)}</span>
    </button>
  );
}

/** For rows, cards and notices. */
export const SmallButton = (props: ButtonProps) => <Button size="sm" {...props} />;

interface FileButtonProps extends Omit<ButtonProps, 'onClick'> {
  /** The id of the hidden file input. */
  inputId?: string;
  accept?: string;
  /** A phone opens its rear camera instead of the chooser. */
  capture?: 'environment';
  multiple?: boolean;
  onFiles: (files: File[]) => unknown;
}

/** A button that opens the file chooser, and is busy while the chosen files are worked on. */
export function FileButton({ inputId, accept, capture, multiple, onFiles, ...button }: FileButtonProps) {
  const input = useRef<HTMLInputElement>(null);
  const { busyProps, start } = useAction();

  function take() {
    const files = [...(input.current!.files ?? [])];
    // So that the same file can be chosen again.
    input.current!.value = '';
    if (files.length) start(() => onFiles(files));
  }

  return (
    <>
      <Button {...button} {...busyProps} onClick={() => void (busyProps || input.current?.click())} />
      <input
        ref={input}
        id={inputId}
        type="file"
        class="hidden"
        {...{ accept, capture, multiple }}
        onChange={take}
      />
    </>
  );
}
