/** A piece of a text that was understood: `text.slice(start, end)` of the text as it was handed in. */
export interface Span<Kind extends string = string> {
  kind: Kind;
  start: number;
  end: number;
}

/** Of spans that overlap, the one that begins first, and of those the longest. */
export function withoutOverlaps<S extends Span>(spans: readonly S[]): S[] {
  const kept: S[] = [];
  for (const span of [...spans].sort((a, b) => a.start - b.start || b.end - a.end)) {
    if (span.start >= (kept.at(-1)?.end ?? 0)) kept.push(span);
  }
  return kept;
}

/** 24~26일, 9시부터 12시까지. But 월요일에서 화요일로 moves a job. */
export function isPeriod(text: string, from: Span, to: Span): boolean {
  const between = text.slice(from.end, to.start).trim();
  return (
    /^[~-]$/.test(between) ||
    (!between && /(?:부터|에서)$/.test(text.slice(0, from.end)) && !/로$/.test(text.slice(0, to.end)))
  );
}

/** A wording, and what its groups say. */
export const form = <Read>(pattern: string, read: Read) => ({ pattern: new RegExp(pattern, 'gi'), read });

/** What the forms of a table find in a text. `read` tells what a match is, and where it begins or ends elsewhere than the match. */
export const findForms = <S extends Span, Form extends { pattern: RegExp }>(
  text: string,
  forms: readonly Form[],
  read: (
    match: RegExpExecArray,
    form: Form,
  ) => (Omit<S, keyof Span> & Partial<Span> & Pick<S, 'kind'>) | undefined,
): S[] =>
  withoutOverlaps(
    forms.flatMap((form) => {
      // `matchAll` copies the pattern, which takes longer than to see that it isn't there.
      if (text.search(form.pattern) < 0) return [];
      return Array.from(text.matchAll(form.pattern)).flatMap((match) => {
        const found = read(match, form);
        return found
          ? [{ start: match.index, end: match.index + match[0].length, ...found } as unknown as S]
          : [];
      });
    }),
  );
