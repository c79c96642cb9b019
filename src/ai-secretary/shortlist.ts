/** Keeps the best few of many, without sorting the rest. Of two with the same score the earlier one stays ahead. */
export function shortlist<T>(length: number, isBetter: (a: T, b: T) => boolean = () => false) {
  const best: { entry: T; score: number }[] = [];
  let count = 0;
  const beats = (entry: T, score: number, other: (typeof best)[number]) =>
    score === other.score ? isBetter(entry, other.entry) : score > other.score;
  return {
    add(entry: T, score: number): void {
      count++;
      if (best.length === length && !beats(entry, score, best.at(-1)!)) return;
      const place = best.findIndex((other) => beats(entry, score, other));
      best.splice(place < 0 ? best.length : place, 0, { entry, score });
      best.length = Math.min(best.length, length);
    },
    /** How many were offered. */
    count: () => count,
    entries: () => best.map(({ entry }) => entry),
  };
}
