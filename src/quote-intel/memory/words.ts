/** The words of a search, without signs. */
export const wordsOf = (text: string) =>
  text
    .replace(/[^가-힣A-Za-z0-9\s]/g, ' ')
    .toLowerCase()
    .split(/\s+/)
    .filter((word) => word.length >= 2);

/** Each counts as often as it stands there. */
export const tokensOf = (text: string, stops: ReadonlySet<string>) =>
  wordsOf(text).filter((word) => !stops.has(word));
