/**
 * The amounts that are cut off or covered, with the element that hides them. Runs on the page.
 * An amount that is scrolled away as a whole is no fault, one of which only an end shows is.
 */
export function clippedAmounts(): string[] {
  const AMOUNT = /^[^\p{L}\d]*\d{1,3}(,\d{3})+ ?원?[^\p{L}\d]*$/u;
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  const found: string[] = [];
  const range = document.createRange();
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    const owner = text.parentElement!;
    if (!AMOUNT.test(text.data) || !owner.checkVisibility({ opacityProperty: true })) continue;
    range.selectNodeContents(text);
    const { left, right, top, height } = range.getBoundingClientRect();
    const shownAt = (x: number) => {
      const front = document.elementFromPoint(x, top + height / 2);
      return front !== null && (owner.contains(front) || front.contains(owner));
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
