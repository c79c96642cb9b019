/** The static host of the web page lays a badge of its own over it, some time after the page has loaded. */
import { isDesktop } from '../../core/host';

const OURS = new Set(['app-root', 'toast-container']);

function isBadge(element: Element): boolean {
  if (OURS.has(element.id) || element.matches('script, style, link, .modal-backdrop')) return false;
  if (/netlify/i.test(element.outerHTML + (element.shadowRoot?.innerHTML ?? ''))) return true;
  return !element.id && element.shadowRoot !== null && getComputedStyle(element).position === 'fixed';
}

function removeNetlifyBadge() {
  for (const element of [...document.body.children]) if (isBadge(element)) element.remove();
}

export function keepBadgeAway() {
  if (isDesktop()) return;
  removeNetlifyBadge();
  // The badge may first be an empty element, which is recognised only once it has its content.
  for (const delay of [500, 2000]) setTimeout(removeNetlifyBadge, delay);
  const watch = new MutationObserver(removeNetlifyBadge);
  watch.observe(document.body, { childList: true });
  setTimeout(() => watch.disconnect(), 15_000);
}
