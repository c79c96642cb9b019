import type { VNode } from 'preact';

/**
 * Draws a list from plain data. An entry that says the same as before is handed over as it is, and costs
 * nothing.
 */
export function listDrawer<View>(
  isSame: (now: View, before: View) => boolean,
  draw: (view: View) => VNode,
): (views: readonly View[]) => VNode[] {
  let drawn: { view: View; node: VNode }[] = [];
  return (views) => {
    drawn = views.map((view, i) => {
      const before = drawn[i];
      return before && (view === before.view || isSame(view, before.view))
        ? before
        : { view, node: draw(view) };
    });
    return drawn.map(({ node }) => node);
  };
}
