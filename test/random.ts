/** Whole numbers from 0 to below `below`. The same seed gives the same ones, so a failure that names it can be repeated. */
export function randomOf(seed: number) {
  let value = seed;
  return (below: number) => {
    value = (Math.imul(value, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((value / 2 ** 32) * below);
  };
}

/** The seeds of a test's random lives: `BILLS_WALKS=200` lives more of them, and `BILLS_SEED=7` repeats one. */
export function walksOf(name: string, count: number): number[] {
  const { [`${name}_SEED`]: seed, [`${name}_WALKS`]: walks = count } = process.env;
  return seed ? [Number(seed)] : Array.from({ length: Number(walks) }, (_, n) => n);
}
