/*
 * Runs random changes against the event views and compares them with lists computed from scratch
 * out of `state.events`. The views live for the whole module, so they carry their cached groups
 * from step to step and from seed to seed, which is what puts the updating in place to the test.
 * Changes come through the same functions that the user's edits, the realtime channel and a reload
 * use. A second test pins down when the array of keys may stay the same.
 */
import { expect, test, vi } from 'vitest';
import { anEvent } from '../../../test/fixtures';
import { state } from '../state';
import { openStore } from '../store';
import { applyIncomingEventDelta } from '../sync/realtime';
import { mergeTable } from '../sync/transfer/pull';
import { upsertEventToCloud } from '../sync/transfer/write';
import type { CalendarEvent } from '../types';
import { announceRows } from './derived';
import { eventsBy, eventsWhere } from './event-views';
import { allSteps } from './read-ahead';
import { changeRows, commitRows, removeRows } from './rows';

/** The same numbers for the same seed, so that a failure can be repeated. */
function randomNumbers(seed: number) {
  let last = seed;
  return (limit: number) => {
    // The product stays below 2^53, so the arithmetic is exact. A seed of 0 would give 0 for ever;
    // seed 1 gives 48271 first, which is 3 for a limit of 4.
    last = (last * 48271) % 2147483647;
    return last % limit;
  };
}

const memory = new Map<string, string>();
vi.stubGlobal('localStorage', {
  getItem: (key: string) => memory.get(key) ?? null,
  setItem: (key: string, text: string) => void memory.set(key, text),
  removeItem: (key: string) => void memory.delete(key),
  key: (i: number) => [...memory.keys()][i] ?? null,
  get length() {
    return memory.size;
  },
});

const PARTIES = ['하늘카페', '바다식당', '별빛학원', ''];
const isOpen = (event: CalendarEvent) => !event.is_deleted && !event.is_done;
const byDay = (a: CalendarEvent, b: CalendarEvent) => a.start_date.localeCompare(b.start_date);
/**
 * An attendee may equal the client, so a key can occur twice, yet the event must stand in that
 * group once. Deleted events belong to no group, unlike those with an empty name.
 */
const partiesOf = ({ client_name: client, is_deleted, attendees = [] }: CalendarEvent) =>
  is_deleted ? undefined : [client ?? '', ...attendees];

const open = eventsWhere(isOpen);
const openByDay = eventsWhere(isOpen, { compare: byDay });
const ofParty = eventsBy(partiesOf);
const readAhead = eventsBy(partiesOf, { isReadAhead: true });

function freshScan() {
  const groups = new Map<string, CalendarEvent[]>();
  for (const event of state.events) {
    for (const name of new Set(partiesOf(event))) groups.set(name, [...(groups.get(name) ?? []), event]);
  }
  return { open: state.events.filter(isOpen), openByDay: state.events.filter(isOpen).sort(byDay), groups };
}

test.each([1, 2, 3, 4, 5])('views equal a fresh scan after any changes (seed %i)', async (seed) => {
  const random = randomNumbers(seed);
  // For an empty list `random(0)` is NaN and the result undefined, in spite of the `!`. Steps that
  // pick an event allow for that.
  const pick = <T>(list: readonly T[]) => list[random(list.length)]!;
  let minute = 0;
  // Each call lies a minute further ahead, so copies made within the same millisecond still differ
  // in `updated_at`.
  const later = () => new Date(Date.now() + ++minute * 60_000).toISOString();
  const fields = () => ({
    client_name: pick(PARTIES),
    attendees: random(4) ? [] : [pick(PARTIES)],
    start_date: `2026-03-0${1 + random(9)}`,
    is_done: random(3) === 0,
    is_deleted: random(5) === 0,
  });
  const some = () => state.events.filter(() => random(4) === 0).map(({ id }) => id);
  const copy = () => ({ ...(pick(state.events) ?? anEvent()), ...fields(), updated_at: later() });

  let ahead = allSteps();
  const steps: Record<string, () => unknown> = {
    'read ahead': () => {
      // One slice at a time, so that other steps change events while a view is half built. After
      // the last slice a new round begins.
      const { value, done } = ahead.next();
      if (done) ahead = allSteps();
      else value();
    },
    add: () =>
      commitRows({ cal_events: [anEvent(fields()), anEvent(fields())] }, { append: random(2) === 0 }),
    change: () => changeRows('cal_events', some(), fields),
    'edit in place': () => {
      const event = pick(state.events);
      if (event) return upsertEventToCloud(Object.assign(event, fields()));
    },
    remove: () => removeRows('cal_events', some().slice(0, 2)),
    'colleague changes': () => applyIncomingEventDelta({ eventType: 'UPDATE', new: { ...copy() }, old: {} }),
    'colleague removes': () =>
      applyIncomingEventDelta({ eventType: 'DELETE', new: {}, old: { id: pick(state.events)?.id } }),
    reload: () => {
      const changed = new Map([copy(), anEvent(fields())].map((event) => [event.id, event]));
      // Drops about one event in nine, as if it had been deleted elsewhere.
      const others = state.events.filter(({ id }) => random(9) && !changed.has(id));
      const heads = [...others, ...changed.values()].sort(() => random(3) - 1);
      // The comparison is random too, so a reload can also change the order, which the views must
      // follow.
      const change = mergeTable('cal_events', { heads, changed } as never);
      if (change) announceRows('cal_events', 'remote', change.ids);
    },
    'switch the workspace': () => openStore(`nv-${random(3)}`),
  };

  for (let i = 0; i < 300; i++) {
    const name = i === 0 ? 'switch the workspace' : pick(Object.keys(steps));
    const done = steps[name]!();
    // Other steps aren't awaited: the views must be right as soon as the call returns.
    if (name === 'switch the workspace') await done;
    // A view that nobody reads for a while has several changes to catch up with.
    if (random(3)) continue;
    const fresh = freshScan();
    const ids = (events: readonly CalendarEvent[]) => events.map(({ id }) => id);
    expect(ids(open()), `open after step ${i}, ${name}`).toEqual(ids(fresh.open));
    expect(ids(openByDay()), `by day after step ${i}, ${name}`).toEqual(ids(fresh.openByDay));
    expect(ofParty.all(), `of party after step ${i}, ${name}`).toEqual(fresh.groups);
    // Read more rarely than the others, because reading it builds the view at once and ends the
    // slices under way.
    if (!random(4)) expect(readAhead.all(), `read ahead, after step ${i}, ${name}`).toEqual(fresh.groups);
    // The order of keys isn't promised, hence the sets.
    expect(new Set(ofParty.keys()), `parties after step ${i}, ${name}`).toEqual(new Set(fresh.groups.keys()));
    // Equal ids aren't enough: the view must hold the present record, not a replaced one.
    for (const event of open()) expect(event).toBe(state.events.find(({ id }) => id === event.id));
  }
});

test('the keys are the same list until a group comes or goes, also when its only event is replaced', async () => {
  state.events = [anEvent({ client_name: '하늘카페' }), anEvent({ client_name: '바다식당' })];
  const keys = ofParty.keys();
  const [{ id }] = state.events as [CalendarEvent];
  void changeRows('cal_events', id, { title: '고친 제목' });
  // The group '하늘카페' is removed with its only event and made again, so both its name and the count
  // of two are as before.
  expect(ofParty.keys()).toBe(keys);
  void changeRows('cal_events', id, { client_name: '별빛학원' });
  // The count is still two, but '하늘카페' is gone, so comparing sizes alone would have kept the old
  // array.
  expect(ofParty.keys().toSorted()).toEqual(['바다식당', '별빛학원']);
});
