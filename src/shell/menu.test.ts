/*
 * Feeds `menuOrderOf` broken, outdated and contradictory records, and expects each menu entry to
 * come out exactly once.
 */
import { expect, test } from 'vitest';
import { menuOrderOf } from './menu';

const [FIRST, SECOND] = menuOrderOf(undefined);

test.each([{}, 'giro', { sec0: 'giro' }])('%j is no order', (stored) => {
  expect(menuOrderOf(stored)).toEqual([FIRST, SECOND]);
});

test('entries that an older order lacks stand beside their kin, or at the end of the first section', () => {
  const younger = ['mesuro', 'design_proof'];
  // Reversed, so that the expected neighbours can't simply come from the default order.
  const sec0 = FIRST.filter((key) => !younger.includes(key)).reverse();
  const [first, second] = menuOrderOf({ sec0, sec1: SECOND.filter((key) => key !== 'email') });
  const at = first.indexOf('photo_report');
  expect(first.slice(at + 1, at + 3)).toEqual(younger);
  expect(first.at(-1)).toBe('email');
  expect(second).not.toContain('email');
});

// After `users` is placed, the leftover entries follow in menu order, hence `calendar` next; the
// second `users` and the one in `sec1` find their key already taken.
test('an entry stands where it is named first, in either section; unknown keys are dropped', () => {
  const [first, second] = menuOrderOf({ sec0: ['users', 'gone', 'users'], sec1: ['giro', 'users'] });
  expect(first.slice(0, 2)).toEqual(['users', 'calendar']);
  expect(second).toEqual(['giro']);
  expect([...first, ...second].sort()).toEqual([...FIRST, ...SECOND].sort());
});
