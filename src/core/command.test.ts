/*
 * Wraps one command under two step names and calls it through `globalThis`, which checks nesting,
 * repeated names and global registration together.
 */
import { expect, test } from 'vitest';
import { command } from './command';

test('steps around a command run from the outermost inwards and back, for every caller', () => {
  const steps: string[] = [];
  const open = command('openForTest', (id: string) => steps.push(id));
  // The repeated 'first' is ignored; otherwise the id would arrive with three marks.
  for (const name of ['first', 'second', 'first']) {
    open.wrap(name, (inner, id) => {
      steps.push(`${name} in`);
      const result = inner(`${id}!`);
      steps.push(`${name} out`);
      return result;
    });
  }
  (globalThis as unknown as { openForTest: typeof open }).openForTest('x');
  expect(steps).toEqual(['second in', 'first in', 'x!!', 'first out', 'second out']);
});
