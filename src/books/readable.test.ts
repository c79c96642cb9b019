/*
 * Checks that sums of money stay hidden from someone without the finance right, and that saving a
 * masked text doesn't lose them. One job with sums in its title, memo, checklist and receipt goes
 * through `readable`, `copyable` and `editedTexts`. Who is looking comes from the shared
 * `state.currentUser`, so it has to be set before each call.
 */
import { afterEach, expect, test } from 'vitest';
import { anEvent, USERS } from '../../test/fixtures';
import { state } from '../core/state';
import type { CalendarEvent } from '../core/types';
import { copyable, editedTexts, readable } from './readable';
import { RECEIPT_HEADING } from './visibility';

afterEach(() => {
  state.currentUser = null;
});

const job = anEvent({
  title: '간판 교체 350만원',
  description: `후문 진입\n잔금 120만 받기\n\n${RECEIPT_HEADING}\n• 갈바 3장 90,000원`,
  subtasks: [
    { text: '선금 230만 확인', done: false },
    { text: '현장 정리', done: false },
  ],
});
const textsOf = ({ title, description, subtasks }: CalendarEvent) => ({ title, description, subtasks });

test('without the finance right an event is read without its sums, and copied without a trace of them', () => {
  state.currentUser = USERS.admin;
  // The same object, not an equal one: `copyable` and `editedTexts` take identity to mean that
  // nothing was hidden.
  expect(readable(job)).toBe(job);
  state.currentUser = USERS.staff;
  expect(textsOf(readable(job))).toMatchObject({
    title: '간판 교체 ***원',
    description: '후문 진입\n잔금 ***원 받기',
    subtasks: [{ text: '선금 ***원 확인' }, { text: '현장 정리' }],
  });
  expect(copyable(job).title).toBe('간판 교체');
  const own = { ...job, scope: 'personal', owner_id: USERS.staff.id };
  expect(readable(own)).toBe(own);
});

test('an employee’s edit keeps the sums that they weren’t shown, wherever they stand', () => {
  state.currentUser = USERS.staff;
  const shown = textsOf(readable(job));
  expect(editedTexts(job, structuredClone(shown))).toEqual(textsOf(job));
  // The new title has no ***원, so 350만원 is appended. The memo gets back its whole lost line, then
  // the receipt; the dropped step held no sum and stays deleted.
  expect(
    editedTexts(job, {
      title: '간판 재시공',
      description: '정문 진입',
      subtasks: [{ text: '선금 ***원 확인', done: true }],
    }),
  ).toEqual({
    title: '간판 재시공 350만원',
    description: `정문 진입\n잔금 120만 받기\n\n${RECEIPT_HEADING}\n• 갈바 3장 90,000원`,
    subtasks: [{ text: '선금 230만 확인', done: true }],
  });
  state.currentUser = USERS.admin;
  // Whoever sees the sums can delete them.
  expect(editedTexts(job, { title: '간판 재시공', description: '' })).toMatchObject({
    title: '간판 재시공',
    description: '',
  });
  // As the cloud gives an event that never had steps.
  expect(
    editedTexts({ ...job, subtasks: null }, { title: '간판', subtasks: [{ text: '실측', done: false }] }),
  ).toMatchObject({ subtasks: [{ text: '실측', done: false }] });
});
