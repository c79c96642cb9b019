/*
 * Runs `saveAfter` with scripted questions and compares what reaches the save callback. The
 * helper's `begin` hands out a price that rises with each call, so the saved price tells how often
 * the save has begun. The remote event stands for a colleague's change and makes the finished
 * answers outdated.
 */
import { expect, test } from 'vitest';
import { rowsChanged } from '../../core/app-events';
import { type Question, saveAfter } from './present-answers';

interface Answers {
  price: number;
  client?: string;
}

const colleagueSaves = () => rowsChanged.emit({ table: 'cal_events', source: 'remote' });

function save(questions: readonly Question<Answers>[], isOpen?: () => boolean) {
  const saved: Answers[] = [];
  let price = 100;
  const begin = (former?: Answers) => ({ price: price++, client: former?.client });
  const saving = saveAfter(questions, begin, async (answers) => saved.push(answers), isOpen);
  return { saved, saving };
}

test('without a question it is saved before anything else can happen', () => {
  // `saved` is read without awaiting `saving`, so one `await` on the way to the save would leave
  // it empty here.
  expect(save([() => undefined, () => true]).saved).toEqual([{ price: 100 }]);
});

test.each<[string, Question<Answers>, (() => boolean)?]>([
  ['may not go on', () => false],
  ['gives no answer', async () => undefined],
  ['has closed the form', async () => true, () => false],
])('nothing is saved when the user %s', async (_, question, isOpen) => {
  const later: Answers[] = [];
  // The added question records its call, so an empty `later` proves that the run stopped before
  // it.
  const { saved, saving } = save([question, (answers) => later.push(answers) > 0], isOpen);
  expect([await saving, saved, later]).toEqual([undefined, [], []]);
});

test('what a colleague has changed by the last answer is read anew, and an answer that holds is kept', async () => {
  let asked = 0;
  const { saved, saving } = save([
    ({ client }) => (client ? undefined : Promise.resolve({ client: '하늘카페' })),
    async () => {
      // Only the first round is outdated; emitting each time would begin the save anew without
      // end. The second round starts at price 101 with the client kept.
      if (!asked++) colleagueSaves();
      return true;
    },
  ]);
  await saving;
  expect(saved).toEqual([{ price: 101, client: '하늘카페' }]);
  expect(asked).toBe(2);
});
