/** How far from its end a list still follows what comes. */
const NEAR_END = 90;

export const scrollToEnd = (list: HTMLElement) => list.scrollTo({ top: list.scrollHeight });

/**
 * Keeps a list that is scrolled to its end there: when messages come, when a picture loads, when the list shrinks.
 * Returns the function that stops it.
 */
export function followEnd(list: HTMLElement): () => void {
  let end = 0;
  const observer = new (list.ownerDocument.defaultView as typeof globalThis & Window).ResizeObserver(() => {
    if (end - list.scrollTop < NEAR_END) scrollToEnd(list);
    end = list.scrollHeight - list.clientHeight;
  });
  observer.observe(list);
  observer.observe(list.firstElementChild!);
  return () => observer.disconnect();
}
