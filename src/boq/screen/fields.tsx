import type { ComponentChildren, HTMLAttributes } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { cx } from '../../ui/classes';
import { isEnter } from '../../ui/forms/keys';
import { quietEmoji } from '../../ui/quiet-emoji';
import { useLatest } from '../../ui/revision';
import { fmtDec, num } from '../model/numbers';
import { page } from '../page';

interface InputProps
  extends Omit<HTMLAttributes<HTMLInputElement>, 'value' | 'onChange' | 'class' | 'label' | 'role'> {
  /** For screen readers: most fields are cells of a table. */
  label: string;
  value: string;
  type?: 'text' | 'search' | 'password' | 'date';
  role?: 'combobox';
  placeholder?: string;
  max?: string;
  class?: string;
  /** Takes the text at every keystroke, not first when the field is left. */
  live?: boolean;
  onChange: (text: string) => void;
  onEnter?: () => void;
}

/**
 * A field that the redraws of others leave alone: its text is written only while nothing typed is waiting in
 * it, which would break a Korean syllable.
 */
export function Input(props: InputProps) {
  const { label, value, type = 'text', role, live, onChange, onEnter, class: name, ...rest } = props;
  const ref = useRef<HTMLInputElement>(null);
  const isTyped = useRef(false);
  const latest = useLatest({ value, onChange });

  function commit(text: string) {
    if (!isTyped.current) return;
    isTyped.current = false;
    if (text !== latest.current.value) latest.current.onChange(text);
  }

  useLayoutEffect(() => {
    const input = ref.current!;
    if (!isTyped.current && input.value !== value) input.value = value;
  });
  useLayoutEffect(() => {
    const input = ref.current!;
    // A row that is scrolled out of sight takes its field with it.
    return () => void (isTyped.current && queueMicrotask(() => commit(input.value)));
  }, []);

  return (
    <input
      // Preact types an input as a union over `type` and `role`, which variables can't satisfy.
      type={type as 'text'}
      role={role as undefined}
      autocomplete="off"
      aria-label={label}
      // A narrow cell cuts a long name.
      title={live ? undefined : value}
      {...rest}
      ref={ref}
      class={cx('nb-inp', name)}
      onInput={({ currentTarget }) => {
        if (live) latest.current.onChange(currentTarget.value);
        else isTyped.current = true;
      }}
      onChange={({ currentTarget }) => commit(currentTarget.value)}
      onKeyDown={(event) => {
        if (!isEnter(event)) return;
        commit(event.currentTarget.value);
        onEnter?.();
      }}
    />
  );
}

interface NumberProps extends Omit<InputProps, 'value' | 'onChange' | 'live'> {
  value: unknown;
  onChange: (value: number) => void;
  parse?: (text: string) => number;
}

const numberIn = (text: string) => num(text.replace(/[,\s₩원]/g, ''));

/** A number, shown with thousands separators; what is no number counts as 0. */
export const NumberField = ({ value, onChange, parse = numberIn, class: name, ...rest }: NumberProps) => (
  <Input
    inputMode="decimal"
    {...rest}
    class={cx('nb-num', name)}
    value={fmtDec(value)}
    onFocus={(event) => event.currentTarget.select()}
    onChange={(text) => onChange(parse(text))}
  />
);

/** "1만2천" and "-5천" are prices, too. */
function priceIn(text: string): number {
  const typed = text.replace(/[,\s₩원]/g, '');
  const [, minus, sum] = /^([-−]?)(.*)$/.exec(typed)!;
  const price = num(sum) || (page.parseKoreanMoneyValue?.(sum!) ?? 0);
  return minus && price ? -price : price;
}

export const MoneyField = (props: NumberProps) => <NumberField {...props} parse={priceIn} />;

interface SelectProps {
  id?: string;
  label: string;
  value: string;
  options: readonly { value: string; label: string }[];
  title?: string;
  onChange: (value: string) => void;
}

export const Select = ({ label, value, options, onChange, ...rest }: SelectProps) => (
  <select
    {...rest}
    class="nb-inp"
    aria-label={label}
    value={value}
    onChange={(event) => onChange(event.currentTarget.value)}
  >
    {options.map((option) => (
      <option key={option.value} value={option.value}>
        {option.label}
      </option>
    ))}
  </select>
);

export const Check = (props: { value: boolean; onChange: (value: boolean) => void; children: string }) => (
  <label class="nb-check">
    <input
      type="checkbox"
      checked={props.value}
      onChange={(event) => props.onChange(event.currentTarget.checked)}
    />
    {props.children}
  </label>
);

interface ButtonProps extends Omit<HTMLAttributes<HTMLButtonElement>, 'class' | 'role'> {
  /** `main` for what the studio is there for, and for answers; `quiet` has no border, for rows. */
  look?: 'main' | 'quiet';
  class?: string;
  disabled?: boolean;
  children: ComponentChildren;
}

export const Button = ({ look, class: name, children, ...rest }: ButtonProps) => (
  <button class={cx('nb-btn', look && `nb-${look}`, name)} {...rest}>
    <span>{quietEmoji(children)}</span>
  </button>
);

interface RemoveProps extends Omit<ButtonProps, 'onClick'> {
  onRemove: () => void;
}

/** Removes at once. The second click of a double click would take the next row as well. */
export const RemoveButton = ({ onRemove, ...rest }: RemoveProps) => (
  <Button {...rest} onClick={({ detail }) => void (detail < 2 && onRemove())} />
);
