import type { Span } from './span';

/** As many characters, all texts together, as one of 8,000 needs with its clauses. */
const MOST_KEPT = 500_000;

/**
 * Many readers ask for the same things in the same words while a text is typed, so each text is read once. Whoever gets an answer leaves it
 * as it is.
 */
export function readOnce<More extends readonly (string | undefined)[], Answer>(
  read: (text: string, ...more: More) => Answer,
): (text: string, ...more: More) => Answer {
  const answers = new Map<string, Map<string, { answer: Answer }>>();
  let kept = 0;
  return (text, ...more) => {
    const by = more.join();
    const known = answers.get(by)?.get(text);
    if (known) return known.answer;
    const answer = read(text, ...more);
    if (kept > MOST_KEPT) {
      answers.clear();
      kept = 0;
    }
    kept += text.length;
    const beside = answers.get(by) ?? new Map<string, { answer: Answer }>();
    answers.set(by, beside.set(text, { answer }));
    return answer;
  };
}

/** Nobody orders anything in as many words. */
const LONGEST_ORDER = 500;
/** A title or a line of that length isn't read, and its field says so. */
export const isTooLong = (text: string) => text.length > LONGEST_ORDER;
const LONGEST_PIECE = 150;
/** The end of a line, or else of a word. */
const PIECES = new RegExp(
  `[^]{1,${LONGEST_PIECE}}$|[^]{0,${LONGEST_PIECE - 1}}\\n|[^]{0,${LONGEST_PIECE - 1}}\\s|[^]{${LONGEST_PIECE}}`,
  'g',
);

/** The same for what is found at its place. A long text is read piece by piece, so that the time grows with its length and no faster. */
export function findOnce<More extends readonly (string | undefined)[], Found extends Span>(
  find: (text: string, ...more: More) => readonly Found[],
): (text: string, ...more: More) => readonly Found[] {
  const findIn = readOnce(find);
  return readOnce((text, ...more) =>
    !isTooLong(text)
      ? find(text, ...more)
      : Array.from(text.matchAll(PIECES)).flatMap(({ 0: piece, index }) =>
          findIn(piece, ...more).map((span) => ({
            ...span,
            start: span.start + index,
            end: span.end + index,
          })),
        ),
  );
}

/** The same for a reader that is told what was understood before, and else looks for it in `before`. */
export function findBeside<Found extends Span>(
  find: (text: string, seen: readonly Span[]) => readonly Found[],
  before: (text: string) => readonly Span[],
): (text: string, seen?: readonly Span[]) => readonly Found[] {
  const once = findOnce((text: string) => find(text, before(text)));
  return (text, seen) => (seen ? find(text, seen) : once(text));
}
