/*
 * Tests which titles count as money that is in no book, and what badge such a job gets. Each case
 * of the list opens the firm anew at a fixed time and puts in one job, so that the answer depends
 * on that job alone.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { aClient, anEvent, USERS } from '../../../test/fixtures';
import { applyRows } from '../../../test/ledger';
import { openFirm } from '../../../test/no-page';
import { state } from '../../core/state';
import type { CalendarEvent } from '../../core/types';
import { amountBadgeOf } from './amount-badge';
import { getUnbookedEvents } from './unbooked';

afterAll(() => void vi.useRealTimers());

/**
 * The job lies four days before the opened day, well within the 45 days looked back. `fields` come
 * last and can replace its dates, so a start on 2026-12-20 lies ahead and isn't listed.
 */
const isListed = (title: string, fields: Partial<CalendarEvent> = {}) => {
  openFirm([aClient()], '2026-12-14T09:00:00+09:00');
  const day = '2026-12-10';
  applyRows([anEvent({ title, client_name: '하늘카페', start_date: day, end_date: day, ...fields })]);
  return getUnbookedEvents().length > 0;
};

test.each([
  ['하늘카페 배너 5만원', {}, true],
  ['하늘카페 6만원 입금', { is_done: true }, true],
  ['하늘카페 배너 5만원', { amount: 50_000, payment_status: 'unpaid' }, false],
  ['하늘카페 배너 5만원', { start_date: '2026-12-20' }, false],
  ['하늘카페 간판 실측', {}, false],
  // Somebody has said that it belongs elsewhere, or nowhere.
  ['하늘카페 6만원 입금', { quote_data: { items: [], isMoneyElsewhere: true } as never }, false],
  ['하늘카페 간판 견적 300만원', {}, false],
  ['하늘카페 간판 계약취소 30만원 환불', {}, false],
])('"%s" with %o tells of money that is in no book: %s', (title, fields, listed) => {
  expect(isListed(title, fields)).toBe(listed);
});

test.each([
  ['하늘카페 배너 5만원', '💰 5만원 · 장부에 없음'],
  ['철물점 실리콘 3만2천원 제카드로 삼', '💰 3.2만원 · 장부에 없음'],
  ['하늘카페 간판 견적 300만원', undefined],
])('"%s" of an employee is marked: %s', (title, text) => {
  openFirm([aClient()], '2026-12-14T09:00:00+09:00');
  expect(amountBadgeOf(anEvent({ title }))?.text).toBe(text);
});

test('an employee is shown no money', () => {
  expect(isListed('하늘카페 배너 5만원')).toBe(true);
  // The row stays and only the user changes, so the list must follow the viewer too.
  state.currentUser = USERS.staff;
  expect(getUnbookedEvents()).toEqual([]);
});
