/** What one press has changed on several jobs, so that it can be taken back: also after a restart, and after other changes. */

import { changesOfMonths } from '../../books/rules/ledger/booked-months';
import { canEditEvent } from '../../books/visibility';
import { workspaceChanged } from '../../core/app-events';
import { commitRows, findRow } from '../../core/data/rows';
import { readLocalJson, workspaceKey, writeLocal } from '../../core/device/local-storage';
import { observable } from '../../core/observable';
import { state } from '../../core/state';
import { sameValue } from '../../core/sync/merge/values';
import type { CalendarEvent } from '../../core/types';
import { addDays, today } from '../../core/values/dates';

type Fields = Partial<CalendarEvent>;

export interface Step {
  day: string;
  /** Whoever works here next can't take it back. */
  userId: string | undefined;
  /** "이월" or "완료" */
  name: string;
  rows: readonly { id: string; before: Fields; after: Fields }[];
}

/** What was done on a Friday is noticed on Monday. */
const KEPT_DAYS = 3;
const KEPT_STEPS = 20;

const key = () => workspaceKey('zodaz_day_steps', state.workspaceId ?? '');
const stored = (): readonly Step[] => readLocalJson<Step[]>(key()) ?? [];

export const steps = observable<readonly Step[]>([]);
// At the start, too: this module is loaded before the workspace is known.
workspaceChanged.on(() => steps.set(stored()));

function keep(list: readonly Step[]): void {
  steps.set(list);
  writeLocal(key(), JSON.stringify(list));
}

const isRecent = ({ day }: Step) => day >= addDays(today(), -KEPT_DAYS);
const isOwn = ({ userId }: Step) => userId === state.currentUser?.id;
export const lastStep = (): Step | undefined => steps.get().findLast((step) => isRecent(step) && isOwn(step));

const pick = (event: CalendarEvent, fields: Fields): Fields =>
  Object.fromEntries(Object.keys(fields).map((name) => [name, event[name as keyof CalendarEvent] ?? null]));

/** All of them or none. Each has its own entry in the history. */
const write = async (events: readonly CalendarEvent[], fieldsOf: (event: CalendarEvent) => Fields) => {
  const rows = events.map((event) => ({ ...event, ...fieldsOf(event) }));
  const saving = commitRows({ cal_events: rows }, { audit: (row) => (row as CalendarEvent).title });
  return (await saving) === 'failed' ? 0 : rows.length;
};

/** Changes these jobs, each to the fields for it. Returns how many were changed. */
export async function takeStep(
  name: string,
  events: readonly CalendarEvent[],
  fieldsOf: (event: CalendarEvent) => Fields,
): Promise<number> {
  const rows = events.map((event) => {
    const after = fieldsOf(event);
    return { id: event.id, before: pick(event, after), after };
  });
  const count = await write(events, fieldsOf);
  const step = { day: today(), userId: state.currentUser?.id, name, rows };
  if (count) keep([...steps.get().filter(isRecent), step].slice(-KEPT_STEPS));
  return count;
}

/** Whether nobody has changed or done it since, nor booked money that would go along into a month that is over. */
function mayGoBack(event: CalendarEvent, { before, after }: Step['rows'][number]): boolean {
  return (
    !event.is_deleted &&
    canEditEvent(event) &&
    sameValue(pick(event, after), after) &&
    Boolean(event.is_done) === Boolean(after.is_done) &&
    !changesOfMonths([{ before: event, after: { ...event, ...before } }]).length
  );
}

/** Puts the jobs back, except those that somebody has changed since. Returns how many. */
export async function takeBackStep(): Promise<number> {
  const step = lastStep();
  if (!step) return 0;
  keep(steps.get().filter((each) => each !== step));
  const taken = new Map(step.rows.map((row) => [row.id, row]));
  const events = step.rows.flatMap(({ id }) => findRow('cal_events', id) ?? []);
  return write(
    events.filter((event) => mayGoBack(event, taken.get(event.id)!)),
    ({ id }) => taken.get(id)!.before,
  );
}
