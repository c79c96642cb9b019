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

/** The same for a reader that is told what was understood before, and else looks for it in `before`. */
export function readBeside<Found>(
  read: (text: string, seen: readonly Span[]) => readonly Found[],
  before: (text: string) => readonly Span[],
): (text: string, seen?: readonly Span[]) => readonly Found[] {
  const once = readOnce((text: string) => read(text, before(text)));
  return (text, seen) => (seen ? read(text, seen) : once(text));
}
