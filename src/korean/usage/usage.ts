/**
 * What is usually meant by how people write, learned from some seventy thousand sentences whose meaning is known (`npm run learn`). No
 * answer is certain, so none books anything: it says which of several readings is the likeliest, and casts doubt on one that hardly
 * anybody would have meant.
 */
import { readOnce } from '../read-once';
import { endingsOf, featuresOfGap, featuresOfText, featuresOfWord, wordsOf } from './features';
import weights from './weights.json';

/** The weights of those features that were learned for a question. */
function weightsFor(question: keyof typeof weights, features: readonly (string | number)[]): number[] {
  const known: Readonly<Record<string, number>> = weights[question];
  return features.flatMap((feature) =>
    typeof feature === 'number' ? feature : Object.hasOwn(known, feature) ? known[feature]! : [],
  );
}

/** A number among the features is a weight that was looked up before. */
function judge(question: keyof typeof weights, features: readonly (string | number)[], before = 0): number {
  const found = weightsFor(question, features);
  const sum = found.reduce((total, weight) => total + weight, 0) / Math.sqrt(found.length || 1);
  return 1 / (1 + Math.exp(-sum - before));
}

const featuresOf = readOnce(featuresOfText);

/** What may be asked of a text. */
export type Question =
  /** Does its money come from a client? Else the firm pays it. */
  | 'income'
  /** Does it tell of nothing but money that is still to move? */
  | 'later'
  /** Has the client paid what was sold? */
  | 'paid'
  /** Has the firm paid what was bought? */
  | 'paidOut'
  /** Does its day lie ahead? Else behind. */
  | 'ahead'
  /** Does its money pay what was sold or bought before? Else that is new. */
  | 'settles'
  /** Has its money moved before the work or the goods? */
  | 'before'
  /** Does money or something sold go back, or is something taken off its price? */
  | 'back'
  /** Does its sum belong into the books now? Else it is the price of work to come, or still to move. */
  | 'booked'
  /** Does it change what stands there already? Asked without the words of that: see `beyond`. */
  | 'change';

/**
 * From 0 for no to 1 for yes. `before` is what is known already, as the logarithm of its odds: 2.2 for nine of ten, and less than 0 where
 * it speaks for no.
 */
export const likelihood = (question: Question, text: string, before = 0): number =>
  judge(question, featuresOf(text), before);

/** For each word of a text, where it stands and how likely it is a part of a party's name. */
export const likelyNames = readOnce((text) => {
  const words = wordsOf(text);
  const plain = words.map((one) => one.plain);
  const endings = weightsFor('name', endingsOf(plain));
  return words.map(({ word, start, end }, at) => ({
    word,
    start,
    end,
    likelihood: judge('name', featuresOfWord(plain, at, endings)),
  }));
});

/** How likely the first word of a text is a part of a party's name. */
export function likelyNameFirst(text: string): number {
  const words = wordsOf(text).map(({ plain }) => plain);
  return words[0] ? judge('name', featuresOfWord(words, 0, endingsOf(words))) : 0;
}

/** How likely a space belongs between the characters of a text before and behind a place; `joined` has neither spaces nor figures. */
export const likelyApart = (joined: string, at: number): number => judge('space', featuresOfGap(joined, at));
