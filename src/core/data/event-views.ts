/**
 * Lists of events that follow the changes: a changed event is taken out and put in again, the others aren't
 * looked at. A view is built when it is first read, and a list is replaced, never changed: the same list means
 * the same content.
 */

import { state } from '../state';
import type { CalendarEvent } from '../types';
import { readEvents, readsAhead } from './read-ahead';
import { positionOf, rowById } from './row-index';

export type EventList = readonly CalendarEvent[];

interface ViewOptions {
  /** By default, and between equals, the order is that of `state.events`. */
  compare?: (a: CalendarEvent, b: CalendarEvent) => number;
  /** Names whatever else the view depends on, such as today's date or the user: a new one builds it anew. */
  key?: () => unknown;
  /**
   * For what the first form needs, and for what is read from titles, which takes half a second for all: each event is read once,
   * in slices after the start. Without a `key`, what is read may depend on the event alone.
   */
  isReadAhead?: boolean;
}

export interface EventGroups<K> {
  (key: K): EventList;
  /** All groups, none of them empty, in no particular order. A new map after a change. */
  all(): ReadonlyMap<K, EventList>;
  /** The same array until a group comes or goes. */
  keys(): readonly K[];
  /** Reads all events in small steps, for `readsAhead`. */
  prepare(): Iterable<() => unknown>;
}

type Keys<K> = K | readonly K[] | undefined;

interface Built<K> {
  key: unknown;
  groups: Map<K, EventList>;
  /** A caller of `all` holds this map, so a change has to make a new one. */
  isShared: boolean;
  keys?: readonly K[];
  /** The groups of each event, by its id. Its record no longer tells them after a change. */
  keysById: Map<string, Keys<K>>;
  staleIds: Set<string>;
}

interface Change<K> {
  id: string;
  /** As it is now, unless it was deleted for good. */
  event: CalendarEvent | undefined;
  /** The groups that it belongs to now. */
  keys: Keys<K>;
}

/** With more changes than this, reading all events is the quicker way. */
const MOST_STEPS = 200;
const NO_EVENTS: EventList = Object.freeze([]);

/** Visits each key once. Events have few keys, so `indexOf` is faster than a set. */
const each = <K>(keys: Keys<K>, visit: (key: K) => void) => {
  if (!Array.isArray(keys)) {
    if (keys !== undefined) visit(keys as K);
    return;
  }
  for (let at = 0; at < keys.length; at++) if (keys.indexOf(keys[at]) === at) visit(keys[at]);
};

const staleMarkers = new Set<(ids?: readonly string[]) => void>();
/** The list as it was last announced. One that was swapped without notice is read anew. */
let announced: { list?: EventList; length?: number } = {};

/** For `announceRows`, before it tells anybody else. Without `ids` any event may have changed. */
export function markEventsStale(ids?: readonly string[]): void {
  announced = { list: state.events, length: state.events.length };
  for (const mark of staleMarkers) mark(ids);
}

function noticeNewList(): void {
  if (announced.list !== state.events || announced.length !== state.events.length) markEventsStale();
}

/** Events grouped by a key, or by several: `const ofParty = eventsBy(partyOf); ofParty('하늘카페')`. */
export function eventsBy<K>(
  read: (event: CalendarEvent) => Keys<K>,
  { compare, key, isReadAhead = false }: ViewOptions = {},
): EventGroups<K> {
  const keysOf = isReadAhead && !key ? perEvent(read) : read;
  let built: Built<K> | undefined;
  /** The view that is being built in slices. */
  let coming: Built<K> | undefined;
  staleMarkers.add((ids) => {
    if (!ids) built = coming = undefined;
    else for (const id of ids) for (const view of [built, coming]) view?.staleIds.add(id);
  });

  /** An empty view, and the function that puts an event into it. */
  function begin(): [view: Built<K>, take: (event: CalendarEvent) => void] {
    const groups = new Map<K, CalendarEvent[]>();
    const keysById = new Map<string, Keys<K>>();
    let event: CalendarEvent;
    // One function for all events: a view's first reading walks through them while the user waits.
    const add = (name: K) => {
      const group = groups.get(name);
      if (group) group.push(event);
      else groups.set(name, [event]);
    };
    function take(next: CalendarEvent) {
      event = next;
      const keys = keysOf(event);
      if (keys === undefined) return;
      keysById.set(event.id, keys);
      each(keys, add);
    }
    return [{ key: key?.(), groups, isShared: false, keysById, staleIds: new Set() }, take];
  }

  function finish(view: Built<K>): Built<K> {
    if (compare) for (const group of view.groups.values()) (group as CalendarEvent[]).sort(compare);
    built = view;
    return view;
  }

  /** Where an event belongs in a group. */
  function placeFor(event: CalendarEvent, group: EventList): number {
    const position = positionOf('cal_events', event.id);
    const isBefore = (other: CalendarEvent) =>
      (compare?.(other, event) || positionOf('cal_events', other.id) - position) < 0;
    let [from, to] = [0, group.length];
    while (from < to) {
      const middle = (from + to) >> 1;
      if (isBefore(group[middle]!)) from = middle + 1;
      else to = middle;
    }
    return from;
  }

  function takeOut({ groups, keysById }: Built<K>, { id, event }: Change<K>): void {
    each(keysById.get(id), (name) => {
      const group = groups.get(name)!;
      // Most changes leave an event where it was.
      let place = event ? placeFor(event, group) : -1;
      if (group[place]?.id !== id) place = group.findIndex((other) => other.id === id);
      if (group.length > 1) groups.set(name, group.toSpliced(place, 1));
      else groups.delete(name);
    });
    keysById.delete(id);
  }

  function putIn({ groups, keysById }: Built<K>, { event, keys }: Change<K>): void {
    if (!event || keys === undefined) return;
    keysById.set(event.id, keys);
    each(keys, (name) => {
      const group = groups.get(name) ?? NO_EVENTS;
      groups.set(name, group.toSpliced(placeFor(event, group), 0, event));
    });
  }

  /** Of the events that may have changed, those that are in the view or belong there now. */
  function changesOf({ keysById, staleIds }: Built<K>): Change<K>[] {
    return Array.from(staleIds, (id) => {
      const event = rowById('cal_events', id) as CalendarEvent | undefined;
      return { id, event, keys: event && keysOf(event) };
    }).filter(({ id, keys }) => keys !== undefined || keysById.has(id));
  }

  const isUsable = (view: Built<K> | undefined): view is Built<K> =>
    view !== undefined && view.staleIds.size <= MOST_STEPS && view.key === key?.();

  function current(): Built<K> {
    noticeNewList();
    if (!isUsable(built)) {
      const [view, take] = begin();
      for (const event of state.events) take(event);
      return finish(view);
    }
    if (!built.staleIds.size) return built;
    const changes = changesOf(built);
    built.staleIds.clear();
    if (!changes.length) return built;
    if (built.isShared) Object.assign(built, { groups: new Map(built.groups), isShared: false });
    const [left, size] = [new Set<K>(), built.groups.size];
    for (const { id } of changes) each(built.keysById.get(id), (name) => left.add(name));
    for (const change of changes) takeOut(built, change);
    for (const change of changes) putIn(built, change);
    const { groups } = built;
    if (groups.size !== size || ![...left].every((name) => groups.has(name))) built.keys = undefined;
    return built;
  }

  function* prepare() {
    noticeNewList();
    const [view, take] = begin();
    coming = view;
    // Whoever needs it sooner builds it at once.
    const isWanted = () => coming === view && !isUsable(built);
    for (const step of readEvents(take)) {
      if (!isWanted()) break;
      yield step;
    }
    if (isWanted()) yield () => finish(view);
    coming = undefined;
  }
  if (isReadAhead) readsAhead(prepare);

  return Object.assign((name: K) => current().groups.get(name) ?? NO_EVENTS, {
    prepare,
    all() {
      const view = current();
      view.isShared = true;
      return view.groups;
    },
    keys() {
      const view = current();
      view.keys ??= [...view.groups.keys()];
      return view.keys;
    },
  });
}

/** The events that pass a test: `const bills = eventsWhere(isGiroBill, { compare: byDueDate }); bills()`. */
export function eventsWhere(test: (event: CalendarEvent) => boolean, options?: ViewOptions): () => EventList {
  const chosen = eventsBy((event) => (test(event) ? true : undefined), options);
  return () => chosen(true);
}

/**
 * Computes something of a list once, as long as it stays the same: a sum of each group, say. Further arguments must
 * follow from the list, as a group's key does.
 */
export function perList<T, Rest extends unknown[]>(
  read: (list: EventList, ...rest: Rest) => T,
): (list: EventList, ...rest: Rest) => T {
  const readOnce = perRecord(read);
  // All empty groups are one list.
  return (list, ...rest) => (list.length ? readOnce : read)(list, ...rest);
}

/** The cache is emptied when it holds more results than this. */
const MOST_RESULTS = 5000;

/** Keeps what was built for each key as long as the inputs are the same. A view's lists are, until they change. */
export function perInputs<K, T>(): (key: K, inputs: readonly unknown[], build: () => T) => T {
  const known = new Map<K, { inputs: readonly unknown[]; value: T }>();
  return (key, inputs, build) => {
    const last = known.get(key);
    if (last?.inputs.length === inputs.length && inputs.every((input, at) => input === last.inputs[at]))
      return last.value;
    const value = build();
    if (known.size > MOST_RESULTS) known.clear();
    known.set(key, { inputs, value });
    return value;
  };
}

/** Makes something of each record once. For records that are replaced when they change. */
export function perRecord<R extends object, T, Rest extends unknown[] = []>(
  make: (record: R, ...rest: Rest) => T,
): (record: R, ...rest: Rest) => T {
  const known = new WeakMap<R, { value: T }>();
  return (record, ...rest) => {
    let entry = known.get(record);
    if (!entry) {
      entry = { value: make(record, ...rest) };
      known.set(record, entry);
    }
    return entry.value;
  };
}

/** What all readers made of one version of an event: entries of a weak map are costly, so each event has only one. */
const readings = new WeakMap<CalendarEvent, { version: unknown; values: unknown[] }>();
const NOTHING = Symbol();
let readers = 0;

/** Reads each version of an event once. The result may depend on nothing but the event. */
export function perEvent<T>(read: (event: CalendarEvent) => T): (event: CalendarEvent) => T {
  const at = readers++;
  return (event) => {
    let reading = readings.get(event);
    if (!reading || reading.version !== event.updated_at) {
      reading = { version: event.updated_at, values: [] };
      readings.set(event, reading);
    }
    const known = reading.values[at];
    if (known !== undefined) return (known === NOTHING ? undefined : known) as T;
    const value = read(event);
    reading.values[at] = value === undefined ? NOTHING : value;
    return value;
  };
}
