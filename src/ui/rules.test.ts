/*
 * Checks, by calling the functions directly, which writes a draft accepts, how text is put into a
 * CSV, and how a sheet is scaled to its frame. Each test builds its own input, so none depends on
 * another. Inside the draft tests the order of calls matters, because every step starts from the
 * values and origins that the steps before it left.
 */
import { expect, test } from 'vitest';
import { fitSheet } from './document/fit';
import { defuseFormula, toCsv } from './files/csv';
import { createDraft } from './forms/draft';

test('an automatic fills what is empty or its own, and nothing that was stored or typed', () => {
  const draft = createDraft({ client: '', amount: 0, memo: '저장된 메모' });
  expect(draft.autofill('title', { client: '하늘', amount: 100, memo: '' })).toEqual(['client', 'amount']);
  expect(draft.isDirty()).toBe(false);
  draft.bind('client').onChange('바다');
  // Refused, because the amount holds 100 from `title`; had it gone through, `title` could not
  // write its 200 next.
  draft.autofill('past-price', { amount: 5 });
  draft.autofill('title', { client: '하늘카페', amount: 200 });
  expect(draft.get()).toEqual({ client: '바다', amount: 200, memo: '저장된 메모' });
  // The last argument lists origins that may be replaced too, so `chip` turns the 200 of `title`
  // into 300.
  draft.autofill('chip', { amount: 300 }, ['title']);
  expect([draft.get().amount, draft.originOf('amount'), draft.isDirty()]).toEqual([300, 'chip', true]);

  // Values given to a reset count as stored, so the 900 keeps `chip` out.
  draft.reset({ client: '푸른', amount: 900, memo: '' });
  expect([draft.autofill('chip', { amount: 1 }), draft.isDirty()]).toEqual([[], false]);
});

test('a listener may write to the draft that it follows', () => {
  const draft = createDraft({ supply: 0, total: 0 });
  const heard: unknown[] = [];
  draft.on(({ keys }) => {
    heard.push(keys);
    // This write calls the listener again, now with `total` already 10; setting an equal value
    // notifies nobody, which ends the recursion.
    draft.set({ total: draft.get().supply * 2 }, 'sum');
  });
  draft.set({ supply: 5 });
  expect([draft.get().total, heard]).toEqual([10, [['supply'], ['total']]]);
});

test.each(['=1+1', '@SUM(A1)', '+cmd|x', '-2+3*A1', '\t=1', '- 할인'])(
  '%j is not run by a spreadsheet',
  (text) => {
    expect(defuseFormula(text)).toBe(`'${text}`);
  },
);

test.each(['-', '-15,000', '+82 10-1234-5678', '010-1234-5678', 'a=b', ''])('%j stays as it is', (text) => {
  expect(defuseFormula(text)).toBe(text);
});

test.each([
  ['all', '"가","a ""b"",\nc","-5",""\r\n"\'=1"'],
  ['texts', '"가","a ""b"",\nc",-5,\r\n"\'=1"'],
  ['needed', '가,"a ""b"",\nc",-5,\r\n\'=1'],
] as const)('a CSV that quotes %s', (quote, text) => {
  expect(toCsv([['가', 'a "b",\nc', -5, null], ['=1']], { quote })).toBe(`\uFEFF${text}`);
});

test.each([
  ['auto', 1138, false, 1, false],
  ['fit-width', 1138, false, 1, false],
  ['fit', 1138, false, 0.609, false],
  ['auto', 390, true, 0.335, false],
  [1, 390, false, 1, true],
  [9, 1138, false, 1.5, true],
] as const)('zoom %s in a frame of %i px (landscape: %s)', (mode, width, isLandscape, scale, overflows) => {
  expect(fitSheet(mode, { width, height: 700, isLandscape })).toMatchObject({
    scale: expect.closeTo(scale, 3),
    overflows,
  });
});
