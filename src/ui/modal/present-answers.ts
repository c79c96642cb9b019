/**
 * Questions before a save speak of the books, which a colleague may change until the last answer. The save then begins
 * anew, and only what reads otherwise by now is asked again.
 */
import { rowsChanged } from '../../core/app-events';
import { showToast } from '../../core/toast';
import * as dialogs from './dialogs';

/** How often other devices have changed events or clients. */
let revision = 0;
rowsChanged.on(({ table, source }) => {
  if (source === 'remote' && (table === 'cal_events' || table === 'cal_clients')) revision++;
});

/** What was answered since the save began, by what the question said. */
const answers = new Map<string, unknown>();
let isBegunAnew = false;

async function askOnce<Q extends { text: unknown }, A>(
  question: Q,
  ask: (question: Q) => Promise<A>,
): Promise<A> {
  if (typeof question.text !== 'string') return ask(question);
  const key = JSON.stringify(question);
  if (isBegunAnew && answers.has(key)) return answers.get(key) as A;
  if (isBegunAnew) showToast('📒 그 사이 내용이 바뀌었습니다. 바뀐 내용을 다시 확인해 주세요.', 'warn');
  const answer = await ask(question);
  answers.set(key, answer);
  return answer;
}

export const confirmAction = (question: dialogs.Confirmation): Promise<boolean> =>
  askOnce(question, dialogs.confirmAction);

export const chooseAction = (choice: dialogs.Choice): Promise<string | null> =>
  askOnce(choice, dialogs.chooseAction);

/** `choices`: a label for each answer. As a list where an answer may be a number, which a record would put first. */
interface WhichWay<T extends string> extends Omit<dialogs.Fork<T>, 'choices'> {
  choices: { readonly [Answer in T]?: string } | dialogs.Fork<T>['choices'];
}

export function askWhichWay<T extends string>({ choices, ...question }: WhichWay<T>): Promise<T | undefined> {
  const listed =
    'length' in choices
      ? choices
      : (Object.keys(choices) as T[]).map((value) => ({ value, label: choices[value]! }));
  return askOnce({ ...question, choices: listed }, dialogs.askWhichWay<T>);
}

/** Called before the first question. What it returns is called after the last one. */
function beginQuestions(): () => boolean {
  if (!isBegunAnew) answers.clear();
  const begunAt = revision;
  return () => {
    // Whatever is asked from now on belongs to something else.
    isBegunAnew = false;
    return revision !== begunAt;
  };
}

async function askAgain<T>(save: () => Promise<T>): Promise<T> {
  isBegunAnew = true;
  try {
    return await save();
  } finally {
    isBegunAnew = false;
  }
}

/** What `prepare` reads and asks, as it is at the last answer. It gives nothing when the user doesn't go on. */
export async function withPresentAnswers<T>(prepare: () => Promise<T | undefined>): Promise<T | undefined> {
  const isOutdated = beginQuestions();
  const prepared = await prepare();
  return prepared !== undefined && isOutdated() ? askAgain(() => withPresentAnswers(prepare)) : prepared;
}

/**
 * What it adds to the answers, or whether the user goes on. Nothing means that there was nothing to ask; from a promise, that
 * the user has gone back to the form.
 */
export type Question<A> = (
  answers: A,
) => Partial<A> | boolean | undefined | Promise<Partial<A> | boolean | null | undefined>;

/**
 * Asks one question after the other, each with what was answered before it, and saves. Only questions are awaited: a second
 * press finds what the first has saved. When a colleague has changed the books by the last answer, all begins anew, and
 * `begin` says which of the former answers still hold. `isOpen`: whether the form is still there.
 */
export function saveAfter<A extends object, R>(
  questions: readonly Question<A>[],
  begin: (former?: A) => A,
  save: (answers: A) => Promise<R>,
  isOpen: () => boolean = () => true,
): Promise<R | undefined> {
  const run = async (former?: A): Promise<R | undefined> => {
    const isOutdated = beginQuestions();
    let answers = begin(former);
    for (const ask of questions) {
      const asked = ask(answers);
      const answer = asked instanceof Promise ? await asked : (asked ?? true);
      if (!answer || !isOpen()) return undefined;
      if (answer !== true) answers = { ...answers, ...answer };
    }
    return isOutdated() ? askAgain(() => run(answers)) : save(answers);
  };
  return run();
}
