import { beforeEach, expect, test } from 'vitest';
import { aClient, anEvent } from '../../test/fixtures';
import { applyRows } from '../../test/ledger';
import { changesCombined, cloudReloaded, rowsAccepted } from '../core/app-events';
import { showToast } from '../core/toast';
import type { CalendarEvent, Row } from '../core/types';
import { tellOfCombinedChanges } from './combined-changes';

const said: string[] = [];
showToast.wrap('listen', (_, message) => void said.push(message));
tellOfCombinedChanges();
beforeEach(() => void said.splice(0));

const sale = (id: string, minutesAgo: number, more: Partial<CalendarEvent> = {}) =>
  anEvent({
    id,
    client_name: '365약국',
    amount: 880_000,
    payment_status: 'unpaid',
    created_at: new Date(Date.now() - minutesAgo * 60_000).toISOString(),
    ...more,
  });

test.each([
  ['entered by both, one of them offline', sale('own', 30), sale('other', 20), 1],
  ['entered with the colleague’s in sight', sale('own', 0), sale('other', 20), 0],
  ['of another sum', sale('own', 30), sale('other', 20, { amount: 770_000 }), 0],
  ['deleted meanwhile', sale('own', 30), sale('other', 20, { is_deleted: true }), 0],
] as const)('a sale %s', (_, own, other, count) => {
  applyRows([own, other]);
  rowsAccepted.emit({ table: 'cal_events', ids: ['own'], added: ['own'] });
  cloudReloaded.emit({ mayHaveMissed: true });
  cloudReloaded.emit({ mayHaveMissed: true });
  expect(said).toEqual(
    Array(count).fill(expect.stringContaining('[365약국] 2026-03-10 매출 880,000원: 다른 기기에서도')),
  );
});

const combine = (table: 'cal_events' | 'cal_clients', before: Row, mine: object, other: object) => {
  const theirs = { ...before, ...other };
  const event = {
    table,
    own: { ...before, ...mine, _base: before },
    theirs,
    merged: { ...before, ...mine, ...other },
  };
  changesCombined.emit(event);
  changesCombined.emit(event);
};

test('work on a job that a colleague deletes, and a phone number that gives way to another, are named once', () => {
  combine('cal_events', anEvent({ title: '안내판' }), { description: '앙카 4개' }, { is_deleted: true });
  combine('cal_clients', aClient(), { contact_phone: '053-1' }, { contact_phone: '053-2' });
  expect(said).toEqual([
    expect.stringMatching(/'안내판'.*다른 기기에서 삭제.*휴지통/),
    expect.stringContaining(
      '[하늘카페] 거래처를 두 기기에서 다르게 입력했습니다. 저장된 값: 연락처 053-2 (다른 값: 053-1)',
    ),
  ]);
});
