/** A lock screen. The page beneath it keeps running, but can't be seen, focused or reached by a shortcut. */
import './page-cover.css';
import { type ComponentType, render } from 'preact';
import { showToast, type ToastKind } from '../core/toast';
import { closeOnBack, dockPopouts } from '../ui';

/** Events that features listen for on the document or the window. */
const INPUT_EVENTS = ['keydown', 'paste', 'drop'];

/** Whether nobody can see the page. */
export const isPageCovered = () => document.querySelector('.page-cover') !== null;

/** By an attribute: `:has(~ .page-cover)` would restyle the whole page whenever one of its parts comes or goes. */
function hideCovered() {
  const parts = [...document.body.children];
  const last = parts.findLastIndex((part) => part.classList.contains('page-cover'));
  for (const [at, part] of parts.entries()) part.toggleAttribute('data-covered', at < last);
}

let popOutAgain = () => {};

export function pageCover(id: string, label: string, Content: ComponentType) {
  let root: HTMLElement | undefined;
  let listeners: AbortController | undefined;
  let freeBackButton: (() => void) | undefined;

  function show() {
    if (!isPageCovered()) popOutAgain = dockPopouts();
    // Else it would close what lies beneath, unseen.
    freeBackButton = closeOnBack(() => {});
    const cover = Object.assign(document.createElement('div'), { id, className: 'page-cover' });
    root = document.body.appendChild(cover);
    hideCovered();
    listeners = new AbortController();
    const { signal } = listeners;
    const stop = (event: Event) => event.stopPropagation();
    const stopWithoutFocus = (event: Event) => void (event.target === document.body && stop(event));
    for (const type of INPUT_EVENTS) {
      // On the body, so that the cover and a dialog above it still get the event first.
      document.body.addEventListener(type, stop, { signal });
      window.addEventListener(type, stopWithoutFocus, { signal, capture: true });
    }
    render(
      <section role="alertdialog" aria-modal="true" aria-label={label}>
        <Content />
      </section>,
      cover,
    );
    cover.querySelector('input')?.focus();
  }

  function hide() {
    listeners?.abort();
    freeBackButton?.();
    render(null, root!);
    root!.remove();
    hideCovered();
    root = undefined;
    if (!isPageCovered()) popOutAgain();
  }

  return {
    isShown: () => root !== undefined,
    /** Of all toasts, only these are seen above the cover: a reminder names jobs and clients. */
    say(message: string, kind: ToastKind) {
      showToast(message, kind);
      document.getElementById('toast-container')?.lastElementChild?.classList.add('toast-of-cover');
    },
    set(isShown: boolean) {
      if (isShown && !root) show();
      else if (!isShown && root) hide();
    },
  };
}
