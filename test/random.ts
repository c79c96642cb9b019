/** Whole numbers from 0 to below `below`. The same seed gives the same ones, so a failure that names it can be repeated. */
export function randomOf(seed: number) {
  let value = seed;
  return (below: number) => {
    value = (Math.imul(value, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((value / 2 ** 32) * below);
  };
}
