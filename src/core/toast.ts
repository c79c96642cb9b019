import { command } from './command';
import { withoutShortcuts } from './device/touch';
import { emitter } from './emitter';
import { openForms } from './user/open-forms';

/** `lasting`: a warning that must not be missed. It stays until its button is pressed. */
export type ToastKind = 'info' | 'success' | 'warn' | 'error' | 'lasting';

/** The button of a lasting toast was pressed. The value is its message. */
export const warningRead = emitter<string>();

/** A sentence is read in this time. */
const SHORT = 40;

/** What a toast can put right with one tap. When that is refused, with `false` or 'failed', a lasting one stays. */
export interface ToastAction {
  label: string;
  run(): unknown;
}

/** Whoever has to decide first gets this much longer. */
const TO_DECIDE = 8000;

/** A short message at the bottom right, for four seconds and more if it is long; calls don't replace each other's. */
export const showToast = command(
  'showToast',
  (message: string, kind: ToastKind = 'info', action?: ToastAction) => {
    const area = globalThis.document?.getElementById('toast-container');
    if (!area) return;
    const toast = document.createElement('div');
    toast.className = `toast toast-${kind}`;
    toast.setAttribute('role', kind === 'error' ? 'alert' : 'status');
    toast.textContent = withoutShortcuts(message);
    area.append(toast);
    const close = () => {
      toast.remove();
      if (kind === 'lasting') warningRead.emit(message);
    };
    const button = action && document.createElement('button');
    if (button) {
      button.textContent = action.label;
      button.addEventListener('click', async (click) => {
        click.stopPropagation();
        button.disabled = true;
        const outcome = await action.run();
        if (outcome !== false && outcome !== 'failed') close();
        button.disabled = false;
      });
      toast.append(button);
    }
    if (kind === 'lasting') return toast.addEventListener('click', close);
    const time = 4000 + 60 * Math.max(0, message.length - SHORT) + (action ? TO_DECIDE : 0);
    setTimeout(() => toast.remove(), time);
  },
);

/** By topic, as all of these. */
const news = new Map<string, [message: string, kind: ToastKind]>();
const shownNews = new Map<string, Element | null | undefined>();
let newsTimer: ReturnType<typeof setTimeout> | undefined;

function tellNews(): void {
  clearTimeout(newsTimer);
  if (openForms().length) {
    newsTimer = setTimeout(tellNews, 1000);
    return;
  }
  for (const [topic, told] of news) {
    shownNews.get(topic)?.remove();
    showToast(...told);
    shownNews.set(topic, globalThis.document?.getElementById('toast-container')?.lastElementChild);
  }
  news.clear();
}

/**
 * What the program tells by itself, and nobody waits for. Over an open form it would lie on what is being filled in: it
 * comes afterwards, and of one topic only the latest.
 */
export function showNews(topic: string, message: string, kind: ToastKind = 'info'): void {
  news.set(topic, [message, kind]);
  tellNews();
}

/** For another firm, or another user, who may see less: also what offers to change something. */
export function dropLastingToasts(): void {
  news.clear();
  globalThis.document
    ?.querySelectorAll('.toast-lasting, .toast:has(button)')
    .forEach((toast) => void toast.remove());
}

/** When what it warned of is no longer on screen. */
export function dropLastingToast(message: string): void {
  for (const toast of globalThis.document?.querySelectorAll('.toast-lasting') ?? [])
    if (toast.firstChild?.textContent === message) toast.remove();
}
