/** How many jobs the weeks of a month show: as many as the grid's height has rows for. */

const WEEKS = 6;
/** The padding and the border of a cell. */
const FRAME = 5;

let rows = Number.POSITIVE_INFINITY;
/** The rows that the weeks have together. Unlimited until the grid has been laid out. */
export const monthRows = () => rows;

/** Each week has a row, then each week with more jobs gets a second one, and so on, from the given week on. */
export function shareRows(wanted: readonly number[], room: number, first: number): number[] {
  const shares = wanted.map(() => 1);
  let left = room - shares.length;
  for (let next = 2; left > 0 && next <= Math.max(...wanted); next++) {
    for (let i = 0; i < wanted.length && left > 0; i++) {
      const week = (first + i) % wanted.length;
      if (wanted[week]! < next) continue;
      shares[week] = next;
      left--;
    }
  }
  return shares;
}

function measure(grid: Element, height: number) {
  const style = getComputedStyle(grid);
  const [head, pill, gap] = ['--head', '--pill', '--gap'].map((name) =>
    Number.parseFloat(style.getPropertyValue(name)),
  );
  return Math.floor((height - WEEKS * (head! + FRAME)) / (pill! + gap!));
}

let observer: ResizeObserver | undefined;

/** Measures when the grid's size changes, so that no redraw has to. To be given as the grid's `ref`. */
export const followHeight = (redraw: () => void) => (grid: Element | null) => {
  observer?.disconnect();
  if (!grid) return;
  observer = new ResizeObserver(([entry]) => {
    const measured = measure(grid, entry!.contentRect.height);
    if (measured === rows) return;
    rows = measured;
    redraw();
  });
  observer.observe(grid);
};
