/*
 * Plays two devices that change the same rows apart from each other, and checks which toasts come
 * of it. A typical test puts rows into the books, builds an own and a colleague's version, and
 * emits what a sync would: `changesCombined` for a merged row, `rowsAccepted` for rows that the
 * cloud took. Some findings are told at once; others are only gathered until `cloudReloaded`, so
 * tests of those must emit it last. The listeners are registered once for all tests, and the
 * messages run into one shared array.
 */
import { beforeEach, expect, test } from 'vitest';
import { aClient, anEvent, TODAY, USERS } from '../../test/fixtures';
import { aDocument, applyRows, booksOf, PARTY } from '../../test/ledger';
import { bookDocument, saveWithSettlement } from '../books/rules/settlement/booking';
import { withReceived } from '../books/rules/settlement/payment';
import { changesCombined, cloudReloaded, rowsAccepted, userChanged } from '../core/app-events';
import { announceRows } from '../core/data/derived';
import { state } from '../core/state';
import { combineVersions } from '../core/sync/merge/combine';
import { showToast, warningRead } from '../core/toast';
import type { CalendarEvent, Row, WorkspaceUser } from '../core/types';
import { tellOfCombinedChanges, tellOfOverwrittenCard } from './combined-changes';

const said: string[] = [];
// The wrapper only records the message. It holds on to this very array, so the array has to be
// emptied in place and never replaced.
showToast.wrap('listen', (_, message) => void said.push(message));
// Called once, since a second call would register the listeners again and gather everything twice.
// A text that was told once for an id isn't told again in a later test either.
tellOfCombinedChanges();
beforeEach(() => void said.splice(0));

/**
 * `minutesAgo` decides how an accepted row is treated: more than ten seconds old, it counts as
 * entered out of the colleague's sight; with 0, it is only compared with entries made within about
 * three seconds of it.
 */
const sale = (id: string, minutesAgo: number, more: Partial<CalendarEvent> = {}) =>
  anEvent({
    id,
    client_name: '365약국',
    amount: 880_000,
    payment_status: 'unpaid',
    updated_at: new Date(Date.now() - minutesAgo * 60_000).toISOString(),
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
  // The first reload compares what was gathered and then forgets it, so the second must add no
  // message.
  cloudReloaded.emit({ mayHaveMissed: true });
  cloudReloaded.emit({ mayHaveMissed: true });
  expect(said).toEqual(
    Array(count).fill(expect.stringContaining('[365약국] 2026-03-10 매출 880,000원: 다른 기기에서도')),
  );
});

/**
 * Builds the versions by hand, with the other device's values winning in `merged`. The event is
 * emitted twice because changes can be combined again when they are sent, and the user must still
 * hear of them once.
 */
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
  // Here the colleague's copy differs from the base in its times alone. No work is lost with the
  // deletion, so only the other two cases give a message.
  combine(
    'cal_events',
    anEvent({ title: '입금' }),
    { is_deleted: true },
    { updated_at: '2026-03-10T10:00:00+00:00', created_at: '2026-03-10T09:00:00+00:00' },
  );
  combine('cal_clients', aClient(), { contact_phone: '053-1' }, { contact_phone: '053-2' });
  expect(said).toEqual([
    expect.stringMatching(/'안내판'.*다른 기기에서 삭제.*휴지통/),
    expect.stringContaining(
      '[하늘카페] 거래처를 두 기기에서 다르게 입력했습니다. 저장된 값: 연락처 053-2 (다른 값: 053-1)',
    ),
  ]);
});

test('what a form writes over in a card that a colleague has changed since it was opened is named', () => {
  const opened = aClient({ manager_name: '김 과장' });
  const theirs = { ...opened, manager_name: '이 대리', email: 'sky@example.com' };
  // The saved card has a third name, neither the one the form was opened with nor the colleague's.
  // The colleague's e-mail address survives in it and so isn't named.
  state.clients = [{ ...theirs, manager_name: '박 실장' }];
  // The card is looked up by the client's name, so the new list has to be announced first.
  announceRows('cal_clients', 'local');
  tellOfOverwrittenCard(opened, theirs);
  expect(said).toEqual([expect.stringContaining('저장된 값: 담당자 박 실장 (다른 값: 이 대리). ')]);
});

test('a deposit that one notes on the job, and the other in the ledger, is named though the job has room for both', () => {
  // Two deposits of 300,000 fit into 1,000,000, so the client's balance alone would not give the
  // double entry away.
  const [job] = booksOf(anEvent({ client_name: PARTY, amount: 1_000_000, payment_status: 'unpaid' }));
  const [mine] = saveWithSettlement({ ...job!, paid_amount: 300_000 });
  const rows = bookDocument(aDocument('collection', 300_000)).rows;
  const theirs = rows.find(({ id }) => id === job!.id)!;
  const own = { ...mine!, _base: job! };
  const merged = combineVersions('cal_events', own, theirs, true);
  applyRows([...rows, merged]);
  changesCombined.emit({ table: 'cal_events', own, theirs, merged });
  // A payment that both have noted is gathered under its client and only named after the reload.
  cloudReloaded.emit({ mayHaveMissed: true });
  expect(said).toEqual([
    expect.stringContaining(`[${PARTY}] 수금 300,000원을 두 기기에서 각각 기록했습니다.`),
  ]);
});

test('different payments that two people note on one job are both counted, and what they come to is said', () => {
  const [job] = booksOf(anEvent({ client_name: PARTY, amount: 1_000_000, payment_status: 'unpaid' }));
  // Both sums start from the same unpaid job. 300,000 and 500,000 differ, so they are taken for
  // two payments and added up to 800,000, which is told without waiting for a reload.
  const [own, theirs] = [300_000, 500_000].map((sum) => withReceived(job!, true, sum));
  const merged = combineVersions('cal_events', { ...own!, _base: job! }, theirs!, true);
  applyRows([merged]);
  changesCombined.emit({ table: 'cal_events', own: { ...own!, _base: job! }, theirs: theirs!, merged });
  expect(said).toEqual([expect.stringContaining('각각 적어, 모두 800,000원입니다')]);
});

test.each([
  ['of which it has room for two, is named', 300_000, [], 1],
  ['that pays all of it, is surely one payment', 1_000_000, [], 0],
  ['that one has from the other, is one payment', 300_000, [10], 0],
])('the same sum that both have on one job, %s', (what, sum, sentMinutesAgo, count) => {
  // The case's text serves as the job's id, so no two cases share a job.
  const [job] = booksOf(sale(what, 90, { amount: 1_000_000 }));
  const paid = withReceived(job!, true, sum);
  // `sale` is called only for its time stamp. In the last case the own payment was sent ten
  // minutes before the colleague's change, far more than three seconds, so the colleague's version
  // already contains it.
  const _sent = sentMinutesAgo.map((minutes) => ({ ...paid, updated_at: sale('', minutes).updated_at! }));
  const own: CalendarEvent = { ...paid, _base: job!, _sent };
  const theirs = { ...paid, updated_at: sale('', 0).updated_at! };
  const merged = combineVersions('cal_events', own, theirs, true);
  applyRows([merged]);
  changesCombined.emit({ table: 'cal_events', own, theirs, merged });
  expect(said).toEqual(Array(count).fill(expect.stringContaining('300,000원을 두 기기에서 각각 적어')));
});

test('a job marked as paid on site, and the transfer that was booked meanwhile and has paid another job, are named', () => {
  // Two sales of the same sum to one client: the transfer can settle the older one while the other
  // is marked as paid on site.
  const [, job] = booksOf(sale('older', 90), sale('own', 90));
  applyRows(bookDocument(aDocument('collection', 880_000, { party: '365약국' })).rows);
  const [paid] = saveWithSettlement({
    ...job!,
    paid_amount: 880_000,
    paid_at: TODAY,
    payment_status: 'paid',
  });
  applyRows([{ ...paid!, updated_at: sale('', 30).updated_at! }]);
  // `added` is empty because the job was there before. Only its payment is compared, or the equal
  // sale `older` could be named as a repeat.
  rowsAccepted.emit({ table: 'cal_events', ids: ['own'], added: [] });
  cloudReloaded.emit({ mayHaveMissed: true });
  expect(said).toEqual([expect.stringContaining('[365약국] 2026-03-10 수금 880,000원: 다른 기기에서도')]);
});

test.each([
  ['who has paid, is another customer’s', 'paid', 0],
  ['who still owes it, may be the same', 'unpaid', 1],
])('the same sale that both devices have to somebody without a name, %s', (_, payment_status, count) => {
  const copies = { client_name: '', title: '흑백출력 3천원', amount: 3000, payment_status };
  // The sum received has to agree with the status, as the two cases differ in nothing else.
  const paid_amount = payment_status === 'paid' ? 3000 : 0;
  booksOf(sale('till', 30, { ...copies, paid_amount }), sale('own till', 30, { ...copies, paid_amount }));
  rowsAccepted.emit({ table: 'cal_events', ids: ['own till'], added: ['own till'] });
  cloudReloaded.emit({ mayHaveMissed: true });
  expect(said).toHaveLength(count);
});

test('a payment of a job that a colleague has given to another client meanwhile is named', () => {
  const [job] = booksOf(anEvent({ client_name: PARTY, amount: 880_000, payment_status: 'unpaid' }));
  const rows = bookDocument(aDocument('collection', 880_000)).rows;
  const own = { ...rows.find(({ id }) => id === job!.id)!, _base: job! };
  const [theirs] = saveWithSettlement({ ...job!, client_name: '하늘공방' });
  const merged = combineVersions('cal_events', own, theirs!, true);
  // Without a card under the former name, the change would pass for a renamed client, who keeps
  // the money, and nothing would be said.
  state.clients = [aClient({ client_name: PARTY })];
  announceRows('cal_clients', 'remote');
  applyRows([...rows, merged]);
  changesCombined.emit({ table: 'cal_events', own, theirs: theirs!, merged });
  cloudReloaded.emit({ mayHaveMissed: true });
  expect(said).toEqual([expect.stringMatching(/수금전표의 880,000원은 \[하늘카페\].*\[하늘공방\]의 돈이면/)]);
});

test.each([
  ['on the job', '받은 금액에서도 빼 주세요'],
  ['by a collection', '[받은 돈 환불]을 골라 주세요'],
])('a full payment noted %s while a colleague lowers the price is more than the price', (how, advice) => {
  const [job] = booksOf(anEvent({ client_name: PARTY, amount: 330_000, payment_status: 'unpaid' }));
  // The case's text chooses the way the payment is booked, so rewording the first one would send
  // it down the other branch.
  const rows =
    how === 'on the job'
      ? saveWithSettlement({ ...job!, paid_amount: 330_000, payment_status: 'paid' })
      : bookDocument(aDocument('collection', 330_000)).rows;
  const theirs = rows.find(({ id }) => id === job!.id)!;
  // This device lowers the price to 300,000 without seeing the 330,000 received. No single version
  // shows more paid than owed; only the merged one does, by 30,000.
  const own = { ...saveWithSettlement({ ...job!, amount: 300_000 })[0]!, _base: job! };
  const merged = combineVersions('cal_events', own, theirs, true);
  applyRows([...rows, merged]);
  changesCombined.emit({ table: 'cal_events', own, theirs, merged });
  cloudReloaded.emit({ mayHaveMissed: true });
  expect(said).toEqual([expect.stringContaining('30,000원 많아 선입금으로 남았습니다')]);
  expect(said[0]).toContain(advice);
});

test('what an employee’s login brings out about money waits for somebody who may see it, and is read once', () => {
  // Hands the device to another user and returns the warnings of repeated entries that this brings
  // up. Emptying the array first keeps earlier messages out of the answer.
  const read = (user: WorkspaceUser) => {
    said.length = 0;
    state.currentUser = user;
    userChanged.emit();
    return said.filter((text) => text.includes('다른 기기에서도'));
  };
  read(USERS.staff);
  applyRows([sale('mine', 30, { amount: 990_000 }), sale('hers', 20, { amount: 990_000 })]);
  // The other device was offline as well, and notes the same.
  for (const id of ['mine', 'hers']) {
    // With a reload after each row, the same pair is found from both sides, yet the administrator
    // must get a single warning.
    rowsAccepted.emit({ table: 'cal_events', ids: [id], added: [id] });
    cloudReloaded.emit({ mayHaveMissed: true });
  }
  expect(said).toEqual([]);
  const [warning, ...others] = read(USERS.admin);
  expect(others).toEqual([]);
  expect(warning).toContain('[365약국] 2026-03-10 매출 990,000원');
  // The warning is still waiting at this point, but a login without sight of the money must not
  // bring it up.
  expect(read(USERS.staff)).toEqual([]);
  // Corrected, it is another sale, which nobody must cancel for this one.
  applyRows([sale('hers', 20, { amount: 770_000 })]);
  expect(read(USERS.admin)).toEqual([]);
  expect(read(USERS.staff)).toEqual([]);
  // With the old sum back, the two entries match again and the same warning returns: the
  // correction had only silenced it.
  applyRows([sale('hers', 20, { amount: 990_000 })]);
  expect(read(USERS.admin)).toEqual([warning]);
  // Reading settles it for good: the next login is silent, and no memo that mentions the pair is
  // left behind.
  warningRead.emit(warning!);
  expect(read(USERS.admin)).toEqual([]);
  expect(state.memos.filter(({ content }) => content?.includes('hers'))).toEqual([]);
});
