/** The page's own questions. After a native one, Electron's text fields on Windows take no input. */
import './modal.css';
import { type ComponentChildren, render, type VNode } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { command } from '../../core/command';
import { slot } from '../../core/slot';
import { Button, type ButtonProps } from '../button';
import { useBackButton } from '../dom/back-button';
import { useFirstClick } from '../forms/first-click';
import { Field, Select, TextInput } from '../forms/inputs';
import { useFocusTrap } from './focus-trap';

interface DialogProps {
  id: string;
  title?: string;
  text: ComponentChildren;
  onCancel: () => void;
  buttons: readonly (ButtonProps & { label: string })[];
  children?: ComponentChildren;
}

const cancels = new Set<() => void>();

/** For a change of user or firm: an open question was meant for the one who leaves. */
export function cancelDialogs(): void {
  for (const cancel of [...cancels].reverse()) cancel();
}

function Dialog({ id, title, text, onCancel, buttons, children }: DialogProps) {
  const box = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    cancels.add(onCancel);
    return () => void cancels.delete(onCancel);
  }, [onCancel]);
  useFocusTrap(box, onCancel);
  useBackButton(onCancel);
  return (
    <div
      id={id}
      class="dialog-backdrop"
      onMouseDown={(event) => {
        if (event.target !== event.currentTarget) return;
        event.preventDefault();
        // The second press of a double click on the button that asked is not an answer.
        if (event.detail < 2) onCancel();
      }}
      // An Enter that is still held down from the question's button is no answer either.
      onKeyDown={(event) => void (event.key === 'Enter' && event.repeat && event.preventDefault())}
    >
      <div ref={box} class="dialog-box" role="alertdialog" aria-modal="true" aria-label={title} tabIndex={-1}>
        {title && <h2>{title}</h2>}
        {text && <p class="dialog-text">{text}</p>}
        {children}
        <footer>
          {buttons.map(({ label, ...button }) => (
            <Button key={label} {...button}>
              {label}
            </Button>
          ))}
        </footer>
      </div>
    </div>
  );
}

/** Shows a dialog until it is answered. */
function ask<T>(draw: (answer: (value: T) => void) => VNode): Promise<T> {
  const container = document.body.appendChild(document.createElement('div'));
  return new Promise((resolve) => {
    const answer = (value: T) => {
      render(null, container);
      container.remove();
      resolve(value);
    };
    render(draw(answer), container);
  });
}

export interface Confirmation {
  text: ComponentChildren;
  title?: string;
  /** A red button, for what can't be undone. */
  danger?: boolean;
  confirmLabel?: string;
  cancelLabel?: string;
}

export function confirmAction(question: Confirmation): Promise<boolean> {
  const { text, title, danger, confirmLabel = '확인', cancelLabel = '취소' } = question;
  return ask((answer) => (
    <Dialog
      id="app-confirm-modal"
      title={title}
      text={text}
      onCancel={() => answer(false)}
      buttons={[
        { id: 'app-confirm-cancel', label: cancelLabel, onClick: () => answer(false) },
        {
          id: 'app-confirm-ok',
          label: confirmLabel,
          variant: danger ? 'danger' : 'primary',
          autofocus: true,
          onClick: () => answer(true),
        },
      ]}
    />
  ));
}

export function showAlert(text: ComponentChildren, title?: string): Promise<void> {
  return ask<void>((answer) => (
    <Dialog
      id="app-alert-modal"
      title={title}
      text={text}
      onCancel={answer}
      buttons={[
        { id: 'app-alert-ok', label: '확인', variant: 'primary', autofocus: true, onClick: () => answer() },
      ]}
    />
  ));
}

export interface Choice {
  title: string;
  text: ComponentChildren;
  options: readonly string[];
  confirmLabel?: string;
}

function Chooser({ title, text, options, confirmLabel = '확인', answer }: Choice & { answer: Answer }) {
  const [value, setValue] = useState(options[0]!);
  return (
    <Dialog
      id="app-choice-modal"
      title={title}
      text={text}
      onCancel={() => answer(null)}
      buttons={[
        { label: '취소', onClick: () => answer(null) },
        { id: 'app-choice-ok', label: confirmLabel, variant: 'primary', onClick: () => answer(value) },
      ]}
    >
      <Select id="app-choice" aria-label={title} value={value} onChange={setValue} options={options} />
    </Dialog>
  );
}
type Answer = (chosen: string | null) => void;

/** Asks for one of several; null when cancelled. */
export const chooseAction = (choice: Choice): Promise<string | null> =>
  ask((answer) => <Chooser {...choice} answer={answer} />);

export interface Fork<T> {
  title?: string;
  text: ComponentChildren;
  /** The last one is the main one, unless none is: then no Enter may choose it. */
  choices: readonly { value: T; label: string }[];
  isEven?: boolean;
}

/** Asks which of a few ways to go; undefined when the user doesn't go on. */
export function askWhichWay<T extends string>({
  title,
  text,
  choices,
  isEven,
}: Fork<T>): Promise<T | undefined> {
  const main = isEven ? -1 : choices.length - 1;
  return ask((answer) => (
    <Dialog
      id="app-fork-modal"
      title={title}
      text={text}
      onCancel={() => answer(undefined)}
      buttons={[
        { label: '취소', onClick: () => answer(undefined) },
        ...choices.map(({ value, label }, at) => ({
          label,
          ...(at === main && { variant: 'primary' as const, autofocus: true }),
          onClick: () => answer(value),
        })),
      ]}
    />
  ));
}

/** Draws the seal of a name as a data URL. */
export const drawStampPreview = slot<(name: string) => string>('generateAutoStampDataUrl');

interface PromptOptions {
  placeholder?: string;
  /** For a PIN or a password. */
  masked?: boolean;
  isStampPreview?: boolean;
}

interface PromptProps extends PromptOptions {
  title: string;
  message: string;
  initial: string;
  answer: (text: string | null) => void;
}

function Prompt({ title, message, initial, answer, placeholder, masked, isStampPreview }: PromptProps) {
  const [text, setText] = useState(initial);
  const input = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => input.current?.select(), []);
  const confirm = () => answer(text);
  const { onMouseDown } = useFirstClick();
  const field = {
    value: text,
    onChange: setText,
    onEnter: confirm,
    onMouseDown,
    inputRef: input,
    autofocus: true,
  };
  return (
    <Dialog
      id="custom-app-prompt-modal"
      title={title}
      text={message}
      onCancel={() => answer(null)}
      buttons={[
        { id: 'custom-prompt-cancel', label: '취소', onClick: () => answer(null) },
        {
          id: 'custom-prompt-ok',
          label: isStampPreview ? '🔴 이 도장 생성·적용' : '확인',
          variant: 'primary',
          onClick: confirm,
        },
      ]}
    >
      {isStampPreview ? (
        <div class="dialog-stamp">
          <img
            id="custom-prompt-stamp-img"
            src={drawStampPreview(text.trim() || '직인')}
            alt="도장 미리보기"
          />
          <Field id="custom-prompt-input" label="도장에 새길 이름 / 상호 (2~4글자)">
            <TextInput {...field} maxLength={8} placeholder="예: 홍길동, 한빛광고, 대표이사" />
          </Field>
        </div>
      ) : (
        <TextInput
          {...field}
          id="custom-prompt-input"
          type={masked ? 'password' : 'text'}
          placeholder={placeholder}
          aria-label={title}
        />
      )}
    </Dialog>
  );
}

let answerOpenPrompt: ((text: null) => void) | undefined;

/** Asks for one line. The answer is exactly what was typed; null when cancelled or replaced by a new question. */
export const showCustomInputModal = command(
  'showCustomInputModal',
  (title: string, message: string, initial: string | number = '', options: PromptOptions = {}) => {
    answerOpenPrompt?.(null);
    return ask<string | null>((answer) => {
      answerOpenPrompt = answer;
      return <Prompt {...options} {...{ title, message, answer }} initial={String(initial ?? '')} />;
    });
  },
);
