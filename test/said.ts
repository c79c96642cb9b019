/** Sentences made from patterns: of (…|…) one is said, and of each TOKEN one of its words. */

/** The same choices in every run. */
export function dice(seed: number) {
  let last = seed;
  return <T>(choices: readonly T[]): T => {
    last = (last * 48_271) % 2_147_483_647;
    return choices[last % choices.length]!;
  };
}

/** One sentence, and what each token in it means. */
export function sayOne<Words extends Record<string, Record<string, unknown>>>(
  patterns: readonly string[],
  words: Words,
  pick: ReturnType<typeof dice>,
) {
  const meant: { [Token in keyof Words]?: Words[Token][keyof Words[Token]] } = {};
  const said = pick(patterns)
    .replace(/\(([^()]*)\)/g, (_, choices: string) => pick(choices.split('|')))
    .replace(new RegExp(Object.keys(words).join('|'), 'g'), (token: keyof Words & string) => {
      const [word, meaning] = pick(Object.entries(words[token]!));
      meant[token] = meaning as never;
      return word;
    })
    .replace(/\s+/g, ' ')
    .trim();
  return { said, meant };
}
