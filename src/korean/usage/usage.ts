/**
 * What is usually meant by how people write, learned from some seventy thousand sentences whose meaning is known (`npm run learn`). No
 * answer is certain, so none books anything: it says which of several readings is the likeliest, and casts doubt on one that hardly
 * anybody would have meant.
 */
import { featuresOfGap, featuresOfText, featuresOfWord, wordsOf } from './features';
import weights from './weights.json';

function judge(question: keyof typeof weights, features: readonly string[], before = 0): number {
  const known: Readonly<Record<string, number>> = weights[question];
  const found = features.flatMap((feature) => (Object.hasOwn(known, feature) ? known[feature]! : []));
  const sum = found.reduce((total, weight) => total + weight, 0) / Math.sqrt(found.length || 1);
  return 1 / (1 + Math.exp(-sum - before));
}

const MOST_KEPT = 100;
/** While a text is typed, many readers ask about the same words. */
function keepingAnswers<Answer>(answer: (text: string) => Answer): (text: string) => Answer {
  const answers = new Map<string, Answer>();
  return (text) => {
    const known = answers.get(text) ?? answer(text);
    if (answers.size >= MOST_KEPT) answers.clear();
    answers.set(text, known);
    return known;
  };
}
const featuresOf = keepingAnswers(featuresOfText);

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
export const likelyNames = keepingAnswers((text) => {
  const words = wordsOf(text);
  const plain = words.map((one) => one.plain);
  return words.map(({ word, start, end }, at) => ({
    word,
    start,
    end,
    likelihood: judge('name', featuresOfWord(plain, at)),
  }));
});

/** How likely a space belongs between the characters of a text before and behind a place; `joined` has neither spaces nor figures. */
export const likelyApart = (joined: string, at: number): number => judge('space', featuresOfGap(joined, at));
