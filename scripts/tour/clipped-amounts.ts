/**
 * The amounts that are cut off or covered, with the element that hides them. Runs on the page.
 * An amount that is scrolled away as a whole is no fault, one of which only an end shows is.
 */
export function clippedAmounts(): string[] {
  const AMOUNT = /^[^\p{L}\d]*\d{1,3}(,\d{3})+ ?원?[^\p{L}\d]*$/u;
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  const found: string[] = [];
  const range = document.createRange();
  const inFront = [...document.querySelectorAll<HTMLElement>('.modal-backdrop:not(.hidden)')]
    .sort((a, b) => Number(a.style.zIndex) - Number(b.style.zIndex))
    .at(-1);
  const layerOf = (element: Element) => {
    let layer: Element | null = element;
    while (layer && getComputedStyle(layer).position !== 'fixed') layer = layer.parentElement;
    return layer;
  };
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    const owner = text.parentElement!;
    if (inFront && !inFront.contains(owner)) continue;
    if (!AMOUNT.test(text.data) || !owner.checkVisibility({ opacityProperty: true })) continue;
    range.selectNodeContents(text);
    const { left, right, top, height } = range.getBoundingClientRect();
    const layer = layerOf(owner);
    const shownAt = (x: number) => {
      const front = document.elementFromPoint(x, top + height / 2);
      // A modal or a menu above it can be moved or closed.
      return front !== null && (owner.contains(front) || front.contains(owner) || layerOf(front) !== layer);
    };
    // What contains the amount may also be what cuts it.
    const isInside = (x: number) => {
      for (let box: Element | null = owner; box; box = box.parentElement) {
        if (getComputedStyle(box).overflowX === 'visible') continue;
        const edge = box.getBoundingClientRect();
        if (x < edge.left || x > edge.right) return false;
      }
      return true;
    };
    const [start, end] = [left + 1, right - 1].map((x) => shownAt(x) && isInside(x));
    if (start !== end) found.push(`${text.data.trim()} in ${owner.closest('[id]')?.id}`);
  }
  return found;
}
