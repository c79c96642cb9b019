import { command } from '../../core/command';
import { refuse } from '../../core/refuse';
import { showToast } from '../../core/toast';

/** The old way, for phones that open the page over plain HTTP: they have no asynchronous clipboard. */
function copyFromField(text: string): boolean {
  const focused = document.activeElement as HTMLElement | null;
  const field = document.createElement('textarea');
  field.value = text;
  field.style.cssText = 'position:fixed;top:0;left:-9999px';
  document.body.append(field);
  field.focus();
  field.select();
  try {
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    field.remove();
    focused?.focus({ preventScroll: true });
  }
}

/** True when the text reached the clipboard; callers say so, or say that it didn't. */
export const copyTextSafe = command('copyTextSafe', async (value: unknown): Promise<boolean> => {
  const text = String(value || '');
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return copyFromField(text);
  }
});

const flashing = new WeakMap<HTMLElement, { label: Node[]; timer: ReturnType<typeof setTimeout> }>();

/** Shows a message in a button for a moment. The label's own nodes come back, so Preact keeps track of them. */
export const flashButtonFeedback = command(
  'flashButtonFeedback',
  (button: HTMLElement | null | undefined, message: string = '✅ 완료!', durationMs: number = 1800) => {
    if (!button) return;
    const earlier = flashing.get(button);
    clearTimeout(earlier?.timer);
    const label = earlier?.label ?? [...button.childNodes];
    const timer = setTimeout(() => {
      flashing.delete(button);
      button.replaceChildren(...label);
      delete button.dataset.feedback;
    }, durationMs);
    flashing.set(button, { label, timer });
    button.replaceChildren(message);
    button.dataset.feedback = '';
  },
);

interface CopyFeedback {
  /** The success toast. */
  toast?: string;
  /** The toast when the clipboard refuses. */
  failure?: string;
  failureKind?: 'warn' | 'error';
  button?: HTMLElement | null;
  /** What the button shows for a moment. */
  flash?: string;
}

/** Copies and says how it went. */
export async function copyWithFeedback(text: string, feedback: CopyFeedback = {}): Promise<boolean> {
  const { toast, failure = '클립보드에 복사하지 못했습니다. 다시 시도해 주세요.', button, flash } = feedback;
  if (!(await copyTextSafe(text))) return refuse(failure, feedback.failureKind ?? 'warn');
  if (toast) showToast(toast, 'success');
  flashButtonFeedback(button, flash);
  return true;
}

/** The first picture on the clipboard; nothing when there is none or the page may not read it. */
export async function readClipboardImage(): Promise<Blob | undefined> {
  for (const entry of (await navigator.clipboard?.read?.().catch(() => undefined)) ?? []) {
    const type = entry.types.find((offered) => offered.startsWith('image/'));
    if (type) return entry.getType(type).catch(() => undefined);
  }
  return undefined;
}
