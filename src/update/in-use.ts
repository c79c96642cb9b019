/** Whether somebody is in the middle of something that an update of the page would take away. */
import { hasUnsavedWork, unsavedWork } from '../core/user/desk';
import { openForms } from '../core/user/open-forms';
import { isWorkUnderWay } from '../core/user/work-under-way';
import { pause } from '../core/values/pause';

/** What was typed outside a form is saved, sent or given up by then. */
const STILL_WRITING_MS = 10 * 60_000;

let typed: { field: HTMLInputElement | HTMLTextAreaElement; at: number } | undefined;

export function watchTyping(): void {
  const note = ({ target, isTrusted }: Event) => {
    const isText =
      target instanceof HTMLTextAreaElement ||
      (target instanceof HTMLInputElement && target.type !== 'search');
    if (isTrusted && isText) typed = { field: target, at: Date.now() };
  };
  window.addEventListener('input', note, true);
}

/** Whoever writes outside a form, such as in the chat. */
export const isWriting = () =>
  typed !== undefined &&
  Date.now() - typed.at < STILL_WRITING_MS &&
  typed.field.isConnected &&
  Boolean(typed.field.value.trim());

export const isPageInUse = () =>
  openForms().length > 0 || isWorkUnderWay() || hasUnsavedWork() || isWriting();

const titleOf = (form: HTMLElement) =>
  document.getElementById(form.getAttribute('aria-labelledby') ?? '')?.textContent.trim() ||
  form.getAttribute('aria-label');

/** What has to end first, for a sentence that goes on with what comes then. */
export function whatIsWaitedFor(): string {
  const [form] = openForms().slice(-1);
  if (form) return `열려 있는 [${titleOf(form) || '작업'}] 창을 닫으면`;
  const [unsaved] = unsavedWork();
  if (unsaved) return `아직 저장하거나 보내지 않은 [${unsaved}]을(를) 마치거나 지우면`;
  if (isWriting()) {
    const label = typed!.field.getAttribute('aria-label') || typed!.field.placeholder;
    return `입력하던 글${label && ` [${label}]`}을 저장하거나 지우면`;
  }
  return '진행 중인 저장이나 발송이 끝나면';
}

export async function untilUnused(): Promise<void> {
  while (isPageInUse()) await pause(1000);
}
