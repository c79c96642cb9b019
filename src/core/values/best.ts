/** Keeps the best few of many without sorting them all. Of equals, the one offered first stays in front. */
export function bestOf<T>(limit: number, compare: (a: T, b: T) => number) {
  const list: T[] = [];
  const best = { list, offer, /** How many were offered. */ count: 0 };
  function offer(entry: T): void {
    best.count++;
    if (list.length === limit && compare(entry, list[limit - 1]!) >= 0) return;
    const at = list.findIndex((other) => compare(entry, other) < 0);
    list.splice(at < 0 ? list.length : at, 0, entry);
    list.length = Math.min(list.length, limit);
  }
  return best;
}

export const newestFirst = (a: string, b: string) => (a === b ? 0 : a > b ? -1 : 1);
