/** Questions, asked over the studio's window and in its colours. */
import { render } from 'preact';
import { useRef, useState } from 'preact/hooks';
import { isEnter } from '../../ui/forms/keys';
import { useFocusTrap } from '../../ui/modal/focus-trap';
import { Button, Input } from './fields';

interface Question {
  text: string;
  /** Fields to fill in, with what stands in them at first; none for a yes-or-no question. */
  fields?: { label: string; initial?: string }[];
  confirmLabel?: string;
}

interface DialogProps extends Question {
  answer: (texts: string[] | null) => void;
}

function Dialog({ text, fields = [], confirmLabel = '확인', answer }: DialogProps) {
  const box = useRef<HTMLDivElement>(null);
  const [texts, setTexts] = useState(() => fields.map(({ initial = '' }) => initial));
  useFocusTrap(box, () => answer(null));
  return (
    <div class="nb-dialog-backdrop">
      <div
        ref={box}
        class="nb-dialog"
        role="alertdialog"
        aria-modal="true"
        aria-label={text}
        tabIndex={-1}
        onKeyDown={(event) => {
          if (!(event.target instanceof HTMLInputElement && isEnter(event))) return;
          // The focus goes back to the button that asked, which this key must not press again.
          event.preventDefault();
          answer(texts);
        }}
      >
        <p>{text}</p>
        {fields.map(({ label }, index) => (
          <div key={label} class="nb-field">
            {label !== text && <span>{label}</span>}
            <Input
              live
              label={label}
              value={texts[index]!}
              autofocus={index === 0}
              onFocus={(event) => event.currentTarget.select()}
              onChange={(typed) => setTexts((all) => all.with(index, typed))}
            />
          </div>
        ))}
        <footer>
          <Button onClick={() => answer(null)}>취소</Button>
          <Button look="main" autofocus={fields.length === 0} onClick={() => answer(texts)}>
            {confirmLabel}
          </Button>
        </footer>
      </div>
    </div>
  );
}

const open = new Set<DialogProps['answer']>();

/** A question that nobody has answered goes with the window that asked it. */
export function cancelQuestions(): void {
  for (const answer of open) answer(null);
}

/** The fields' texts, or null when the user cancels. */
function ask(question: Question): Promise<string[] | null> {
  const container = document.createElement('div');
  // A box of its own would take room from the window in the modal's grid.
  container.style.display = 'contents';
  document.getElementById('zodaz-boq-modal')!.append(container);
  return new Promise((resolve) => {
    const answer = (texts: string[] | null) => {
      open.delete(answer);
      render(null, container);
      container.remove();
      resolve(texts);
    };
    open.add(answer);
    render(<Dialog {...question} answer={answer} />, container);
  });
}

export const confirm = async (text: string) => (await ask({ text })) !== null;

export const askFields = (text: string, fields: { label: string; initial?: string }[]) =>
  ask({ text, fields, confirmLabel: '추가' });

export const askText = async (text: string, initial = '') =>
  (await ask({ text, fields: [{ label: text, initial }] }))?.[0] ?? null;
