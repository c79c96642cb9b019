/** Positive when `a` is newer than `b`, negative when older. "v1.2" equals "1.2.0"; "3-beta" counts as 3. */
export function cmpOtaSemver(a: string, b: string): number {
  const partsOf = (version: string) =>
    (version || '0.0.0')
      .replace(/^v/i, '')
      .split('.')
      .map((part) => Number(/^\d+/.exec(part)?.[0] ?? 0));
  const [left, right] = [partsOf(a), partsOf(b)];
  for (let i = 0; i < Math.max(left.length, right.length, 3); i++) {
    const difference = (left[i] ?? 0) - (right[i] ?? 0);
    if (difference) return difference;
  }
  return 0;
}
