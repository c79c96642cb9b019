/** Only the program says what was done. What a model says of it is taken out of its words. */
import { findVerbs, type Verb, type VerbSpan } from '../../korean/verbs';

/** What the program does, and a model can't. */
const ACTS: readonly Verb[] = [
  'add',
  'cancel',
  'correct',
  'move',
  'finish',
  'handle',
  'send',
  'remember',
  'write',
];
/** 입금 처리했습니다, but not 입금했습니다: that is what a client did. */
const HANDLES = /처리|반영/;
/** 등록해 드렸습니다, 적어 두었습니다: done for the user, just now. */
const FOR_USER = /드[렸릴리립]|[해어아여워둬]\s?[두뒀놓놨둘]/;
const IS_PASSIVE = /[되됐된될]/;

const wordsOf = (text: string, { start, end }: VerbSpan) => text.slice(start, end);

/** What a model may tell of the firm's work: 시공이 완료되었습니다, 명세서가 발송되었습니다. */
const FACTS: readonly Verb[] = ['finish', 'send', 'write'];

interface Asked {
  /** The user asked for facts, such as when something was entered. */
  isQuestion: boolean;
  verbs: readonly VerbSpan[];
}

/** Whether a sentence says that something was done just now, or will be. */
function claims(sentence: string, asked: Asked): boolean {
  if (/\?\s*$/.test(sentence)) return false;
  return findVerbs(sentence).some((verb) => {
    const words = wordsOf(sentence, verb);
    if (!ACTS.includes(verb.verb) && !HANDLES.test(words)) return false;
    if (!['done', 'coming', 'link'].includes(verb.mood) || verb.isNegated) return false;
    const isOrdered = asked.verbs.some((said) => said.verb === verb.verb);
    const mayBeFact = asked.isQuestion || (FACTS.includes(verb.verb) && !isOrdered);
    const after = sentence.slice(verb.start, verb.end + 8);
    return !mayBeFact || FOR_USER.test(after) || !IS_PASSIVE.test(words);
  });
}

const SENTENCES = /(?<=[.!?~요다😊✅])\s+|\n+/u;

export function withoutClaims(reply: string, asked: Asked): { text: string; hasClaims: boolean } {
  const lines = reply.split('\n').map((line) => line.split(SENTENCES));
  const kept = lines.map((line) => line.filter((sentence) => !claims(sentence, asked)));
  const hasClaims = kept.flat().length < lines.flat().length;
  if (!hasClaims)
    return {
      text: reply,
      hasClaims: findVerbs(reply).some(({ verb, mood }) => mood === 'done' && ACTS.includes(verb)),
    };
  const text = kept
    .map((line) => line.join(' '))
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
  // "더 도와드릴까요?" alone would still sound as if something had been done.
  return { text: /[.다요]\s|[.!]$|\n/.test(text) ? text : '', hasClaims };
}

/** Whether a reply says that it booked something, or offers to. */
export const isAboutBooking = (reply: string) => {
  const verbs = findVerbs(reply);
  const isOther = verbs.some(({ verb }) => ['cancel', 'correct', 'refund', 'move'].includes(verb));
  return (
    !isOther &&
    verbs.some(
      (verb) =>
        (verb.verb === 'add' || verb.verb === 'handle' || HANDLES.test(wordsOf(reply, verb))) &&
        ['done', 'coming', 'question', 'link'].includes(verb.mood),
    )
  );
};
