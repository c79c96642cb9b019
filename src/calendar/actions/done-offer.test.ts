import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { anEvent, USERS } from '../../../test/fixtures';
import { booksOf } from '../../../test/ledger';
import { withoutPage } from '../../../test/no-page';
import { withLedgerData } from '../../books/rules/classify';
import { claimOn } from '../../books/rules/ledger/ledgers';
import { noteOnBilledOffer } from '../../books/rules/repeats';
import { findRow } from '../../core/data/rows';
import { state } from '../../core/state';
import { getDoneOffers, settleDoneOffer } from './done-offer';
import { toggleEventDone } from './quick-actions';

const user = vi.hoisted(() => ({ asked: [] as string[], answer: '' as string | undefined }));
vi.mock('../../ui/modal/dialogs', async (original) => ({
  ...(await original<typeof import('../../ui/modal/dialogs')>()),
  askWhichWay: async ({ title }: { title: string }) => {
    user.asked.push(title);
    return user.answer;
  },
}));
vi.mock('../../core/store', async (original) => ({
  ...(await original<typeof import('../../core/store')>()),
  saveChangesNow: async () => undefined,
}));

const CLIENT = '킹콩부대찌개';
const owed = () => claimOn(CLIENT).total;

beforeEach(() => {
  withoutPage('2026-03-10T09:00:00+09:00');
  Object.assign(user, { asked: [], answer: undefined });
  const items = [{ name: '간판', qty: 1, unitPrice: 5_000_000 }];
  const quote_data = { items, files: [], memo: '' };
  const offer = { id: 'offer', title: '간판 견적', client_name: CLIENT, amount: 5_000_000 };
  state.auditLogs = [];
  booksOf(anEvent({ ...offer, payment_status: 'none', quote_data }));
});
afterEach(() => void vi.useRealTimers());

test.each([true, false])(
  'an employee’s tick bills no quote; the owner is asked once, and answers %s',
  async (isBilled) => {
    state.currentUser = USERS.staff;
    await toggleEventDone('offer');
    expect([findRow('cal_events', 'offer')!.is_done, owed(), user.asked, getDoneOffers()]).toEqual([
      true,
      0,
      [],
      [],
    ]);
    state.currentUser = USERS.admin;
    expect(getDoneOffers()).toHaveLength(1);
    await settleDoneOffer('offer', isBilled);
    expect([owed(), getDoneOffers()]).toEqual([isBilled ? 5_000_000 : 0, []]);
    expect(state.auditLogs.length).toBeGreaterThan(0);
  },
);

test('the owner is asked with the tick, and takes the bill back with it', async () => {
  await toggleEventDone('offer');
  expect(findRow('cal_events', 'offer')!.is_done).toBeFalsy();
  user.answer = 'bill';
  await toggleEventDone('offer');
  expect(owed()).toBe(5_000_000);
  const billed = findRow('cal_events', 'offer')!;
  user.answer = 'stay';
  await toggleEventDone('offer');
  expect([owed(), findRow('cal_events', 'offer')!.is_done]).toEqual([5_000_000, false]);
  await toggleEventDone('offer');
  user.answer = 'back';
  await toggleEventDone('offer');
  expect([owed(), findRow('cal_events', 'offer')]).toMatchObject([
    0,
    { is_done: false, payment_status: 'none' },
  ]);
  expect(billed.is_done).toBe(true);
});

test('nobody is advised to bill a quote whose work was billed by itself', () => {
  const offer = withLedgerData(findRow('cal_events', 'offer')!, { hasStageBills: true });
  for (const user of [USERS.admin, USERS.staff]) {
    state.currentUser = user;
    expect(noteOnBilledOffer(offer, { ...offer, is_done: true })).toBe('');
  }
});

test.each([
  [['간판 1차 기성 300만원', 3_000_000], ['2차 기성 100만원', 1_000_000], '1,000,000원'],
  [['간판 1차 기성 300만원', 3_000_000], ['간판 2차 기성 200만원', 2_000_000], ''],
  // The whole was billed by itself, and what is no stage is other work.
  [['간판 시공', 5_000_000], ['현수막', 100_000], ''],
] as const)(
  'whoever ticks off a quote of which %j and %j are billed hears what isn’t: %s',
  (first, second, rest) => {
    const offer = withLedgerData(findRow('cal_events', 'offer')!, { hasStageBills: true });
    const bills = [first, second].map(([title, amount]) =>
      anEvent({ title, amount, client_name: CLIENT, payment_status: 'unpaid' }),
    );
    booksOf(offer, ...bills);
    const note = noteOnBilledOffer(offer, { ...offer, is_done: true });
    expect(/중 (.*)은 아직 청구하지/.exec(note)?.[1] ?? note).toBe(rest);
  },
);

test('what an earlier version has billed with its tick stays billed, whoever takes the tick back', async () => {
  const offer = findRow('cal_events', 'offer')!;
  booksOf({ ...offer, is_done: true });
  expect(owed()).toBe(5_000_000);
  state.currentUser = USERS.staff;
  await toggleEventDone('offer');
  expect([owed(), findRow('cal_events', 'offer')!.is_done]).toEqual([5_000_000, false]);
});
