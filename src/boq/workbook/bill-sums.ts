/** Whether the sums that a bill's sheet names are what its rows come to. */

export interface Contradiction {
  printed: number;
  read: number;
}

interface Group {
  read: number;
  rows: number;
}

/** Each sum closes the rows above it, with or without those that other sums have closed. */
export function sumsOfSheet() {
  const groups: Group[] = [];
  const contradictions: Contradiction[] = [];
  let isOpen = false;
  let listed = 0;

  function check(printed: number, sums: readonly Group[], read: number): void {
    // Each of a row's three amounts may have been rounded up or cut off.
    const isSum = sums.some((sum) => Math.abs(printed - sum.read) <= 3 * sum.rows + 1);
    if (printed && !isSum) contradictions.push({ printed, read });
  }

  return {
    add(amounts: readonly number[], printed: number): void {
      if (!isOpen) groups.push({ read: 0, rows: 0 });
      isOpen = true;
      const group = groups.at(-1)!;
      group.read += amounts.reduce((sum, amount) => sum + amount, 0);
      group.rows++;
      listed += printed;
    },
    close(printed: number): void {
      let above: Group = { read: 0, rows: 0 };
      const sums = groups.toReversed().map(({ read, rows }) => {
        above = { read: above.read + read, rows: above.rows + rows };
        return above;
      });
      if (sums[0]) check(printed, sums, isOpen ? sums[0].read : above.read);
      isOpen = false;
    },
    /** The one over most of the bill. A sheet without sums still has its rows' amounts. */
    contradiction(): Contradiction | undefined {
      const [only, other] = groups;
      if (only && !other && isOpen) check(listed, [only], only.read);
      return contradictions.toSorted((a, b) => b.read - a.read)[0];
    },
  };
}
