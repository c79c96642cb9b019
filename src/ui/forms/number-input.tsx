import { useImperativeHandle, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { showToast } from '../../core/toast';
import { formatNumber } from '../../core/values/numbers';
import { readMoneyField } from '../../korean/money/money';
import { cx } from '../classes';
import { goToField } from '../dom/go-to-field';
import { useFirstClick } from './first-click';
import { TextInput, type TextInputProps } from './inputs';
import { isEnter } from './keys';

type NumberProps = Omit<TextInputProps, 'value' | 'onChange' | 'type' | 'min' | 'max'> & {
  value: number | '' | null | undefined;
  allowNegative?: boolean;
} & (
    | {
        /** An empty field is 0, and 0 is an empty field. */ keepEmpty?: false;
        onChange?: (value: number) => void;
      }
    | {
        /** An empty field is `''`, and 0 is "0". */ keepEmpty: true;
        onChange?: (value: number | '') => void;
      }
  );

/** Nothing for "2+3", which is no number. */
function parseDecimal(text: string): number | undefined {
  const [number = '0', ...others] = text.match(/\d[\d,]*(?:\.\d*)?|\.\d+/g) ?? [];
  if (others.length) return undefined;
  return Number(number.replaceAll(',', '')) * (/^\D*-/.test(text) ? -1 : 1);
}

/** Commas for a whole number; anything else stays as it was typed. */
function groupDigits(text: string): string {
  if (!/^-?[\d,]*$/.test(text)) return text;
  return text.replaceAll(',', '').replace(/\B(?=(\d{3})+$)/g, ',');
}

/** The position in `text` that has this many characters other than commas before it. */
function positionAfter(text: string, characters: number): number {
  let position = 0;
  for (let seen = 0; seen < characters && position < text.length; position++) {
    if (text[position] !== ',') seen++;
  }
  return position;
}

const sayUnread = (text: string, isNegative?: boolean) =>
  showToast(
    isNegative
      ? `이 칸에는 음수를 입력할 수 없습니다. '${text}'을(를) 고쳐 주세요. 반품이면 원장의 새 전표에 합계를 음수로 적어 주세요.`
      : `'${text}'은(는) 숫자로 읽지 못했습니다. 고쳐 입력해 주세요.`,
    'warn',
  );

/** Each with whether it holds a minus sign that it doesn't take. */
const unreadFields = new Map<HTMLInputElement, boolean>();

/**
 * For a form that is about to save: whether a number in it can't be read, which would be booked as 0. Says so and goes
 * there. `form` is a selector of the form or of its fields.
 */
export function holdsUnreadNumber(form: string): boolean {
  const [field, isNegative] = [...unreadFields].find(([each]) => each.closest(form)) ?? [];
  if (!field) return false;
  sayUnread(field.value, isNegative);
  goToField(field);
  return true;
}

function NumericInput(props: NumberProps & { parse: (text: string) => number | undefined }) {
  const { value, onChange, parse, allowNegative, keepEmpty, inputRef, onFocus, onBlur, onKeyDown, ...rest } =
    props;
  const input = useRef<HTMLInputElement>(null);
  const caret = useRef<number | null>(null);
  const [typed, setTyped] = useState<{ text: string; number: number } | null>(null);
  const [isLeft, setLeft] = useState(false);
  const { onMouseDown, forgetClick } = useFirstClick();
  useImperativeHandle(inputRef ?? null, () => input.current!, []);
  useLayoutEffect(() => {
    if (caret.current !== null) input.current?.setSelectionRange(caret.current, caret.current);
    caret.current = null;
  });

  function type(raw: string) {
    const text = groupDigits(raw);
    if (text !== raw) {
      const before = raw.slice(0, input.current?.selectionStart ?? raw.length);
      caret.current = positionAfter(text, before.replaceAll(',', '').length);
    }
    // Without its minus sign, a refund would be booked as a debt. It stays in the field until it is corrected.
    const number = isRefused(text) ? 0 : parse(text) || 0;
    setTyped({ text, number });
    if (props.keepEmpty && !text.trim()) props.onChange?.('');
    else onChange?.(number);
  }

  const isRefused = (text: string) => !allowNegative && text.includes('-');
  const number = Number(value) || 0;
  const shown = typed?.number === number ? typed.text : '';
  const isNegative = isRefused(shown);
  const isUnread = isNegative || parse(shown) === undefined;
  const formatted = number || (keepEmpty && value === 0) ? formatNumber(number, 6) : '';
  useLayoutEffect(() => {
    const field = input.current;
    if (!isUnread || !field) return undefined;
    unreadFields.set(field, isNegative);
    return () => void unreadFields.delete(field);
  }, [isUnread, isNegative]);
  // A number that is filled in just as the field gets the focus: typing must replace it, not continue it.
  useLayoutEffect(() => {
    if (!typed && document.activeElement === input.current) input.current?.select();
  }, [formatted]);
  return (
    <TextInput
      // A phone's number pad has no minus sign.
      inputMode={allowNegative ? 'text' : 'decimal'}
      {...rest}
      class={cx('input-number', rest.class)}
      inputRef={input}
      // What was typed ("1.", "3만") stays until Enter, until the field is left or something else changes the number.
      value={typed?.number === number ? typed.text : formatted}
      aria-invalid={isNegative || (isUnread && isLeft) || undefined}
      onChange={type}
      onMouseDown={onMouseDown}
      onFocus={(event) => {
        event.currentTarget.select();
        setLeft(false);
        onFocus?.(event);
      }}
      onKeyDown={(event) => {
        // A quantity's unit ("80㎡") is read when the field is left.
        if (isEnter(event) && !isUnread && parse === readMoneyField) setTyped(null);
        onKeyDown?.(event);
      }}
      onBlur={(event) => {
        forgetClick();
        setLeft(true);
        // What was typed isn't lost: it stays where it can be corrected.
        if (isUnread) sayUnread(shown, isNegative);
        else setTyped(null);
        onBlur?.(event);
      }}
    />
  );
}

/** Whole won, grouped by thousands while it is typed. It also reads words: "3만 5천". */
export const MoneyInput = (props: NumberProps) => (
  <NumericInput placeholder="0" {...props} parse={readMoneyField} />
);

/** A quantity or a measure, which may have decimals. */
export const NumberInput = (props: NumberProps) => <NumericInput {...props} parse={parseDecimal} />;
