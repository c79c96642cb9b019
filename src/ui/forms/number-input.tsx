import { useImperativeHandle, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { showToast } from '../../core/toast';
import { parseKoreanMoneyValue } from '../../korean/money';
import { cx } from '../classes';
import { TextInput, type TextInputProps } from './inputs';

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

const grouped = new Intl.NumberFormat('ko-KR', { maximumFractionDigits: 6 });

function parseDecimal(text: string): number {
  const number = Number.parseFloat(text.replace(/[^\d.]/g, '')) || 0;
  return /^\D*-/.test(text) ? -number : number;
}

function parseMoney(text: string): number {
  if (!/[가-힣]/.test(text)) return Math.round(parseDecimal(text));
  return (text.trim().startsWith('-') ? -1 : 1) * parseKoreanMoneyValue(text.replace('-', ''));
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

function NumericInput(props: NumberProps & { parse: (text: string) => number }) {
  const { value, onChange, parse, allowNegative, keepEmpty, inputRef, onFocus, onBlur, ...rest } = props;
  const input = useRef<HTMLInputElement>(null);
  const caret = useRef<number | null>(null);
  const [typed, setTyped] = useState<{ text: string; number: number } | null>(null);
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
    // Without its minus sign, a refund would be booked as a debt.
    const number = isRefused(text) ? 0 : parse(text) || 0;
    setTyped({ text, number });
    if (props.keepEmpty && !text.trim()) props.onChange?.('');
    else onChange?.(number);
  }

  const isRefused = (text: string) => !allowNegative && text.includes('-');
  const number = Number(value) || 0;
  const formatted = number || (keepEmpty && value === 0) ? grouped.format(number) : '';
  return (
    <TextInput
      // A phone's number pad has no minus sign.
      inputMode={allowNegative ? 'text' : 'decimal'}
      {...rest}
      class={cx('input-number', rest.class)}
      inputRef={input}
      // What was typed ("1.", "3만") stays until the field is left or something else changes the number.
      value={typed?.number === number ? typed.text : formatted}
      aria-invalid={(typed && isRefused(typed.text)) || undefined}
      onChange={type}
      onFocus={(event) => {
        event.currentTarget.select();
        onFocus?.(event);
      }}
      onBlur={(event) => {
        if (typed && isRefused(typed.text)) showToast('이 칸에는 음수를 입력할 수 없어 비웠습니다.', 'warn');
        setTyped(null);
        onBlur?.(event);
      }}
    />
  );
}

/** Whole won, grouped by thousands while it is typed. It also reads words: "3만 5천". */
export const MoneyInput = (props: NumberProps) => (
  <NumericInput placeholder="0" {...props} parse={parseMoney} />
);

/** A quantity or a measure, which may have decimals. */
export const NumberInput = (props: NumberProps) => <NumericInput {...props} parse={parseDecimal} />;
