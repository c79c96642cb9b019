/**
 * The amounts that are cut off or covered, each with the element that holds it. Runs on the page.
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

  /** What moves as one: the page, a modal, a list that hangs on a field. */
  const layerOf = (element: Element) => {
    let layer = element;
    while (
      layer.parentElement &&
      layer.parentElement !== document.body &&
      getComputedStyle(layer).position !== 'fixed'
    )
      layer = layer.parentElement;
    return layer;
  };

  /** What contains the amount may also be what cuts it. */
  const isInside = (owner: Element, x: number) => {
    for (let box: Element | null = owner; box; box = box.parentElement) {
      if (getComputedStyle(box).overflowX === 'visible') continue;
      const edge = box.getBoundingClientRect();
      if (x < edge.left || x > edge.right) return false;
    }
    return true;
  };

  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    const owner = text.parentElement!;
    if (inFront && !inFront.contains(owner)) continue;
    if (!AMOUNT.test(text.data) || !owner.checkVisibility({ opacityProperty: true })) continue;
    range.selectNodeContents(text);
    const { left, right, top, height } = range.getBoundingClientRect();
    const ends = [left + 1, right - 1].map((x) => ({
      x,
      fronts: [0.3, 0.7].map((share) => document.elementFromPoint(x, top + share * height)),
    }));
    // Whatever lies above this layer can be moved or closed.
    if (ends.some(({ fronts }) => fronts.some((front) => front && layerOf(front) !== layerOf(owner))))
      continue;
    const [start, end] = ends.map(
      ({ x, fronts }) =>
        isInside(owner, x) &&
        fronts.every((front) => front && (owner.contains(front) || front.contains(owner))),
    );
    if (start !== end) found.push(`${text.data.trim()} in ${owner.closest('[id]')?.id}`);
  }
  return found;
}
