/**
 * Learns from `sentences.tsv` what is usually meant by how people write, for `src/korean/usage/`. Each line is a sentence with its kind
 * of matter, whether its money was paid or whose it is, on which side of today its day lies, and its parties in brackets. Behind what was said
 * right after something was entered stands how that was told.
 */
import fs from 'node:fs';
import {
  beyond,
  endingsOf,
  featuresOfGap,
  featuresOfText,
  featuresOfWord,
  withoutFigures,
  wordsOf,
} from '../../src/korean/usage/features';

interface Sentence {
  kind: string;
  state: string;
  day: string;
  text: string;
  /** What had just been entered, if the sentence was said of that. */
  entered: string;
  /** Where a party stands that the sentence writes otherwise than it is called. */
  isNamedOtherwise: boolean;
}
interface Example {
  features: string[];
  is: boolean;
}

const among = (yes: readonly string[], no: readonly string[], value: string) =>
  yes.includes(value) || (no.includes(value) ? false : undefined);

const OURS = ['purchase', 'payment', 'advance'];
const THEIRS = ['sale', 'receipt', 'deposit'];
const NAMES_SUM = /\d\s?[만천백원]|\d{4}|[만천]원/;
const QUESTIONS: Record<string, (sentence: Sentence) => boolean | undefined> = {
  income: ({ kind, state }) => among([...THEIRS, 'in'], [...OURS, 'out'], kind === 'reminder' ? state : kind),
  later: ({ kind }) => among(['reminder'], [...OURS, ...THEIRS, 'job', 'several'], kind),
  // Who says nothing of the money for what was sold still waits for it, and what a shop has brought isn't paid either.
  paid: ({ kind, state }) => (kind === 'sale' ? state === 'paid' : among(['receipt'], ['job'], kind)),
  paidOut: ({ kind, state }) => (kind === 'purchase' ? state === 'paid' : kind === 'payment' || undefined),
  ahead: ({ day }) => among(['ahead'], ['behind'], day),
  settles: ({ kind }) => among(['receipt', 'payment'], ['sale', 'purchase'], kind),
  before: ({ kind }) => among(['deposit', 'advance'], ['sale', 'purchase', 'receipt', 'payment'], kind),
  back: ({ kind }) => among(['refund', 'return'], [...OURS, ...THEIRS], kind),
  booked: ({ kind, text }) =>
    NAMES_SUM.test(text) ? among([...OURS, ...THEIRS], ['job', 'reminder'], kind) : undefined,
};

const readSentences = (file: string): Sentence[] =>
  fs
    .readFileSync(file, 'utf8')
    .trim()
    .split('\n')
    .map((line) => {
      const [kind = '', state = '', day = '', text = '', entered = ''] = line.split('\t');
      const isNamedOtherwise = text.startsWith('?');
      return { kind, state, day, text: text.replace(/^\?/, ''), entered, isNamedOtherwise };
    });

/** Whether it changes what stands there already. Its client and work say nothing of that: they are named in both cases. */
const changes = ({ kind, text, entered }: Sentence): Example => ({
  features: featuresOfText(beyond(text.replace(/\[[^\]]*\]/g, ' '), entered)),
  is: ['move', 'cancel', 'correct'].includes(kind),
});

const withoutMarks = (text: string) => text.replace(/[[\]]/g, '');

/** Each word of a sentence, and whether it is of a party's name: [카페 여울목]에서. */
function namesIn({ text, isNamedOtherwise }: Sentence): Example[] {
  if (isNamedOtherwise) return [];
  const words = wordsOf(withoutMarks(text)).map(({ plain }) => plain);
  let isOpen = false;
  const isOfName = wordsOf(text).map(({ word }) => {
    const is = isOpen || word.includes('[');
    isOpen = is && !word.includes(']');
    return is;
  });
  const endings = endingsOf(words);
  return words.map((_, at) => ({ features: featuresOfWord(words, at, endings), is: isOfName[at]! }));
}

/** Between each two characters: whether a space stands there. */
function gapsIn({ text }: Sentence): Example[] {
  const typed = withoutFigures(withoutMarks(text));
  const joined = typed.replaceAll(' ', '');
  const examples: Example[] = [];
  for (const char of typed) {
    if (char === ' ') examples.at(-1)!.is = true;
    else examples.push({ features: featuresOfGap(joined, examples.length + 1), is: false });
  }
  return examples.slice(0, -1);
}

const RARE = 3;
/** The weight of each feature for the answer yes. */
function weigh(examples: readonly Example[], most: number): Map<string, number> {
  const counts = new Map<string, number>();
  for (const { features } of examples)
    for (const feature of features) counts.set(feature, (counts.get(feature) ?? 0) + 1);
  const all = regress(
    examples,
    [...counts].flatMap(([feature, count]) => (count >= RARE ? feature : [])),
  );
  const kept = [...all].sort(([, a], [, b]) => Math.abs(b) - Math.abs(a)).slice(0, most);
  return regress(
    examples,
    kept.map(([feature]) => feature),
  );
}

const ROUNDS = 120;
/** How much it costs to rely on a feature, so that none counts much for a few sentences. */
const PENALTY = 0.1;
/** That makes opinions timid: on unknown writers they are right as often as they say when they are this much stronger. */
const STRONGER = 1.4;
/**
 * Logistic regression by accelerated gradient descent, until it changes no more: then a few further sentences change little, and their
 * order nothing.
 */
function regress(examples: readonly Example[], features: readonly string[]): Map<string, number> {
  const places = new Map(features.map((feature, place) => [feature, place]));
  const rows = examples.map(({ features: said }) =>
    Int32Array.from(said.flatMap((one) => places.get(one) ?? [])),
  );
  const weights = new Float64Array(features.length);
  const former = new Float64Array(features.length);
  const ahead = new Float64Array(features.length);
  // How steep the slope of each weight may be at most
  const steepest = new Float64Array(features.length).fill(PENALTY);
  for (const row of rows) for (const place of row) steepest[place]! += 0.25;
  for (let round = 1; round <= ROUNDS; round++) {
    const slopes = ahead.map((weight) => weight * PENALTY);
    for (const [at, row] of rows.entries()) {
      const scale = 1 / Math.sqrt(row.length || 1);
      let sum = 0;
      for (const place of row) sum += ahead[place]!;
      const error = (1 / (1 + Math.exp(-sum * scale)) - Number(examples[at]!.is)) * scale;
      for (const place of row) slopes[place]! += error;
    }
    former.set(weights);
    for (let place = 0; place < weights.length; place++) {
      weights[place] = ahead[place]! - slopes[place]! / steepest[place]!;
      ahead[place] = weights[place]! + ((round - 1) / (round + 2)) * (weights[place]! - former[place]!);
    }
  }
  return new Map(features.map((feature, place) => [feature, weights[place]!]));
}

/** How many features say nearly all; the page loads them. */
const MOST: Record<string, number> = {
  income: 30_000,
  later: 5000,
  paid: 8000,
  ahead: 5000,
  settles: 4000,
  before: 4000,
  name: 24_000,
  space: 14_000,
};

const isKnown = (one: { features: string[]; is: boolean | undefined }): one is Example =>
  one.is !== undefined;
function examplesFor(question: string, all: readonly Sentence[]): Example[] {
  const sentences = all.filter(({ entered }) => !entered);
  if (question === 'change') return all.map(changes);
  if (question === 'name') return sentences.flatMap(namesIn);
  if (question === 'space') return all.flatMap(gapsIn);
  // How a verb ends tells when something is, and not whose it is.
  const isOfTime = question === 'later' || question === 'ahead';
  return sentences
    .map((sentence) => {
      const is = QUESTIONS[question]!(sentence);
      const features = is === undefined ? [] : featuresOfText(withoutMarks(sentence.text));
      return { features: isOfTime ? features : features.filter((feature) => !feature.startsWith('~')), is };
    })
    .filter(isKnown);
}

const questions = [...Object.keys(QUESTIONS), 'change', 'name', 'space'];

/** The weights of all features that tell the answer to one of the questions. */
function learn(question: string, from: string): Record<string, number> {
  const weights = [...weigh(examplesFor(question, readSentences(from)), MOST[question] ?? 3000)]
    .map(([feature, weight]) => [feature, Math.round(weight * STRONGER * 10) / 10] as const)
    .filter(([, weight]) => weight !== 0)
    // Neighbours begin alike, which makes the file a sixth smaller when it is sent.
    .sort(([a], [b]) => (a < b ? -1 : 1));
  return Object.fromEntries(weights);
}

export default { learn, questions };
