/**
 * Rows are stored one by one, so each carries a rank that gives its place in its list. A row that is added
 * or moved gets a rank between its neighbours', and the others need no rewrite.
 */

/** The positions of a longest strictly increasing subsequence. */
function longestIncreasing(ranks: readonly (number | undefined)[]): number[] {
  const tails: number[] = [];
  const previous: (number | undefined)[] = new Array(ranks.length);
  ranks.forEach((rank, i) => {
    if (rank === undefined) return;
    let [low, high] = [0, tails.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (ranks[tails[middle]!]! < rank) low = middle + 1;
      else high = middle;
    }
    previous[i] = tails[low - 1];
    tails[low] = i;
  });
  const kept: number[] = [];
  for (let i = tails.at(-1); i !== undefined; i = previous[i]) kept.push(i);
  return kept.reverse();
}

const areIncreasing = (ranks: readonly (number | undefined)[]): ranks is readonly number[] =>
  ranks.every((rank, i) => rank !== undefined && (i === 0 || ranks[i - 1]! < rank));

/** Increasing ranks for a list whose rows had these (none for a new row), with as few changes as possible. */
export function repairRanks(old: readonly (number | undefined)[]): readonly number[] {
  // Most lists are as they were, and a start looks through all of them.
  if (areIncreasing(old)) return old;
  const ranks: number[] = [];
  for (const next of [...longestIncreasing(old), old.length]) {
    const [below, above] = [ranks.at(-1), old[next]];
    const count = next - ranks.length;
    const step = below !== undefined && above !== undefined ? (above - below) / (count + 1) : 1;
    const start = below ?? (above ?? count) - count - 1;
    for (let i = 1; i <= count; i++) ranks.push(start + step * i);
    if (above !== undefined) ranks.push(above);
  }
  // After some fifty insertions at one spot, floating point has no number left in between.
  return areIncreasing(ranks) ? ranks : old.map((_, i) => i);
}
