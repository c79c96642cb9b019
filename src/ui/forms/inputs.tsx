/** Controlled inputs: each takes `value` and `onChange(value)`, which is what `draft.bind` returns. */
import { LAST_DAY } from '../../core/values/dates';
import { formatBizNumber } from '../../core/values/text';
import './inputs.css';
import {
  type ComponentChildren,
  createContext,
  type HTMLAttributes,
  type Ref,
  type TargetedEvent,
  type TargetedKeyboardEvent,
} from 'preact';
import { useContext, useId, useImperativeHandle, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { perRecord } from '../../core/data/event-views';
import { runAction } from '../button';
import { cx } from '../classes';
import { useRevision } from '../hooks';
import { quietEmoji } from '../quiet-emoji';
import { isEnter } from './keys';

const FieldContext = createContext<{ id?: string; isInvalid?: boolean }>({});

interface FieldProps {
  /** Becomes the id of the input inside. With a second input in one field, give that one its own. */
  id?: string;
  label: ComponentChildren;
  /** At the right end of the label's line: a link, a checkbox, a small button. */
  aside?: ComponentChildren;
  hint?: ComponentChildren;
  error?: string | false;
  required?: boolean;
  /** Columns that it takes in a `FormGrid`. */
  span?: 2 | 3 | 'full';
  /** The label beside the input, for toolbars. */
  inline?: boolean;
  class?: string;
  children: ComponentChildren;
}

export const FieldError = ({ children }: { children: string }) => (
  <p class="field-error" role="alert">
    {children}
  </p>
);

export function Field({ label, aside, hint, error, required, span, inline, children, ...props }: FieldProps) {
  const generatedId = useId();
  const id = props.id ?? generatedId;
  return (
    <div class={cx('field', span && `span-${span}`, inline && 'field-inline', props.class)}>
      <div class="field-head">
        <label for={id}>
          {quietEmoji(label)}
          {required && <span class="field-required"> *</span>}
        </label>
        {aside}
      </div>
      <div class="field-control">
        <FieldContext.Provider value={{ id, isInvalid: Boolean(error) }}>{children}</FieldContext.Provider>
      </div>
      {error ? <FieldError>{error}</FieldError> : hint && <p class="field-hint">{hint}</p>}
    </div>
  );
}

function useFieldAttributes(ownId: string | undefined, isOwnInvalid?: unknown) {
  const { id, isInvalid } = useContext(FieldContext);
  return { id: ownId ?? id, 'aria-invalid': isInvalid || Boolean(isOwnInvalid) || undefined };
}

interface ControlProps<E extends HTMLElement>
  extends Omit<HTMLAttributes<E>, 'onChange' | 'onInput' | 'id' | 'class' | 'role' | 'ref'> {
  id?: string;
  class?: string;
  name?: string;
  disabled?: boolean;
}

interface TextProps<E extends HTMLElement> extends ControlProps<E> {
  value: string | null | undefined;
  onChange?: (value: string) => void;
  /** Not called for the Enter that ends a Korean syllable. */
  onEnter?: () => unknown;
  inputRef?: Ref<E>;
  placeholder?: string;
  readOnly?: boolean;
  maxLength?: number;
}

/**
 * The `inputRef` of a field that appears in an open window and takes the cursor. A function made anew for each
 * drawing would be called, and take the cursor back, at each one.
 */
export const focusOnce = (input: HTMLElement | null) => input?.focus();

/**
 * Writing an input's value ends the composition in progress and breaks the syllable. So the value is not
 * left to Preact, which would write it on any redraw, but is written here, between compositions.
 */
function useTextControl<E extends HTMLInputElement | HTMLTextAreaElement>(props: TextProps<E>) {
  const { value, onChange, onEnter, onKeyDown, inputRef, id, ...rest } = props;
  const ref = useRef<E>(null);
  const [, redraw] = useRevision();
  useImperativeHandle(inputRef ?? null, () => ref.current!, []);
  useLayoutEffect(() => {
    const element = ref.current!;
    if (!element.dataset.composing && element.value !== (value ?? '')) element.value = value ?? '';
  });
  return {
    ...rest,
    ...useFieldAttributes(id, rest['aria-invalid']),
    ref,
    onCompositionStart() {
      ref.current!.dataset.composing = 'true';
    },
    onCompositionEnd() {
      delete ref.current?.dataset.composing;
      // Some browsers send the last input event after this one.
      setTimeout(redraw);
    },
    onInput(event: TargetedEvent<E>) {
      onChange?.(event.currentTarget.value);
      // Shows the old value again when `onChange` didn't accept the new one.
      redraw();
    },
    onKeyDown(event: TargetedKeyboardEvent<E>) {
      onKeyDown?.(event);
      if (!onEnter || event.defaultPrevented || event.shiftKey || !isEnter(event)) return;
      event.preventDefault();
      if (!event.repeat) void runAction(onEnter);
    },
  };
}

export interface TextInputProps extends TextProps<HTMLInputElement> {
  type?: 'text' | 'search' | 'password' | 'tel' | 'email' | 'url' | 'date' | 'time' | 'month' | 'color';
  role?: 'combobox';
  autocomplete?: string;
  list?: string;
  min?: string;
  max?: string;
}

export function TextInput({ type = 'text', role, ...props }: TextInputProps) {
  // Preact types an input as a union over `type` and `role`, which variables can't satisfy.
  return (
    <input type={type as 'text'} role={role as undefined} autocomplete="off" {...useTextControl(props)} />
  );
}

/** `YYYY-MM-DD`, or empty. Without the maximum, the year would take six digits. Who types 26 as the year means 2026. */
export const DateInput = (props: TextInputProps) => (
  <TextInput
    type="date"
    max={LAST_DAY}
    {...props}
    onBlur={(event) => {
      const { value } = event.currentTarget;
      if (/^00\d\d-/.test(value)) props.onChange?.(`20${value.slice(2)}`);
      props.onBlur?.(event);
    }}
  />
);

/** A business registration number, which gets its hyphens as it is typed. */
export const BizNumberInput = ({ onChange, ...props }: TextInputProps) => (
  <TextInput inputMode="numeric" {...props} onChange={(typed) => onChange?.(formatBizNumber(typed))} />
);

export function TextArea({ rows = 3, ...props }: TextProps<HTMLTextAreaElement> & { rows?: number }) {
  return <textarea rows={rows} {...useTextControl(props)} />;
}

export interface Option<V> {
  value: V;
  label: ComponentChildren;
  id?: string;
  class?: string;
  title?: string;
  disabled?: boolean;
  /** Under the label, on `cards`. */
  note?: string;
  [data: `data-${string}`]: string;
}

/** A list of options, or of values that are their own labels; or the record that has a label for each value. */
type Options<V> =
  | readonly (Option<V> | V)[]
  | ([V] extends [string] ? Readonly<Record<V, string | { label: string }>> : never);

function toOptions<V extends string | number>(options: Options<V>): Option<V>[] {
  if (Array.isArray(options))
    return options.map((each) => (typeof each === 'object' ? each : { value: each, label: each }));
  return Object.entries(options as Record<string, string | { label: string }>).map(([value, each]) => ({
    value: value as V,
    label: typeof each === 'object' ? each.label : each,
  }));
}

interface ChoiceProps<V, E extends HTMLElement> extends ControlProps<E> {
  value: V;
  onChange?: (value: V) => void;
  options: Options<NoInfer<V>>;
}

/** The same element for the same record, so that a list of thousands costs little when it is drawn again. */
const drawOption = perRecord(({ value, label, id, title, disabled }: Option<string | number>) => (
  <option key={value} {...{ value, id, title, disabled }}>
    {label}
  </option>
));

const FIRST_OPTIONS = 100;

/** Of thousands of options, most are drawn when the list is first reached for. */
export function Select<V extends string | number>(props: ChoiceProps<V, HTMLSelectElement>) {
  const { value, onChange, options, id, ...rest } = props;
  const [, redraw] = useRevision();
  const [isReachedFor, setReachedFor] = useState(false);
  const reachFor = () => setReachedFor(true);
  const listed = toOptions(options);
  // A stored value that is no longer offered is still what a save would write, so it is shown.
  const all = listed.some((each) => each.value === value) ? listed : [{ value, label: value }, ...listed];
  const drawn = isReachedFor ? all : all.filter((each, rank) => rank < FIRST_OPTIONS || each.value === value);
  return (
    <select
      {...rest}
      onPointerDownCapture={reachFor}
      onFocusCapture={reachFor}
      {...useFieldAttributes(id)}
      value={value}
      onChange={(event) => {
        onChange?.(drawn[event.currentTarget.selectedIndex]!.value);
        redraw();
      }}
    >
      {drawn.map(drawOption)}
    </select>
  );
}

interface SegmentedProps<V> extends Omit<ChoiceProps<V, HTMLDivElement>, 'value'> {
  value: V | undefined;
  /** `tabs` switches between the panels of a screen; `chips` wraps, for many filters; `cards` say more of each choice. */
  variant?: 'segmented' | 'tabs' | 'chips' | 'cards';
}

/** One of a few, all in view. */
export function Segmented<V extends string | number>(props: SegmentedProps<V>) {
  const { value, onChange, options, variant = 'segmented', disabled, class: name, ...rest } = props;
  return (
    <div {...rest} class={cx(variant === 'segmented' ? variant : `choice-${variant}`, name)}>
      {toOptions(options).map(({ value: each, label, note, ...option }) => (
        <button
          key={each}
          {...option}
          class={cx(option.class, each === value && 'active')}
          data-value={each}
          aria-pressed={each === value}
          disabled={disabled || option.disabled}
          onClick={() => onChange?.(each)}
        >
          {variant === 'cards' ? <b>{quietEmoji(label)}</b> : quietEmoji(label)}
          {note && <small>{note}</small>}
        </button>
      ))}
    </div>
  );
}

interface CheckboxProps extends ControlProps<HTMLInputElement> {
  value: boolean | undefined;
  onChange?: (value: boolean) => void;
  /** Some of what it stands for is ticked, but not all. */
  indeterminate?: boolean;
  children?: ComponentChildren;
}

export function Checkbox({ value, onChange, children, title, class: name, ...rest }: CheckboxProps) {
  const [, redraw] = useRevision();
  return (
    <label class={cx('checkbox', name)} title={title}>
      <input
        {...rest}
        type="checkbox"
        checked={Boolean(value)}
        onChange={(event) => {
          onChange?.(event.currentTarget.checked);
          redraw();
        }}
      />
      {children && <span>{quietEmoji(children)}</span>}
    </label>
  );
}
