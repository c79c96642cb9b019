/** What one press does to every event of a list, and takes back as one. */

import { isRecurring } from '../../../books/recurrence';
import { noteOnBilledOffer } from '../../../books/rules/repeats';
import { canEditEvent } from '../../../books/visibility';
import { deleteEvent, restoreEvent } from '../../../calendar/actions/delete-event';
import { mayChangeMonths, withMoneyInPlace } from '../../../calendar/actions/month-question';
import { mayDelete } from '../../../calendar/actions/quick-actions';
import { commitRows, findRow } from '../../../core/data/rows';
import { showToast } from '../../../core/toast';
import type { CalendarEvent } from '../../../core/types';
import { withOthers } from '../../../core/values/text';
import { closeButtons } from '../../conversation';
import { NOT_SAVED_YET } from '../../money/booking';
import { button } from '../../parts';
import { toldEvent } from '../../schedule';
import type { ChangedEvent, EventChange, EventOrder, Message } from '../../types';
import { jumpToDate, stopWaiting } from './event-cards';
import { changeOf, eventAfter, fieldsOf, isAsChanged } from './planned-change';

/**
 * Changes, deletes or restores a whole list of events from one card, and closes that card with a
 * button that takes the step back. For a change, the button carries each event's former and new
 * fields, and undoing writes the former ones back where the event still stands as it was changed.
 * For a deletion, it carries the ids that were really deleted. Changes are written in one commit
 * and share its outcome, while deletions and restorations run event by event and may succeed in
 * part. Rows are read anew by id at each step, because the card may be older than the data.
 */
const changeable = (ids: readonly string[]): CalendarEvent[] =>
  ids
    .map((id) => findRow('cal_events', id))
    .filter((event) => event !== undefined)
    .filter((event) => !event.is_deleted && canEditEvent(event) && !isRecurring(event));

const restOf = (left: number) => (left ? ` ${left}건은 반복 일정이거나 권한이 없어 그대로입니다.` : '');

const write = (changes: readonly { event: CalendarEvent; change: EventChange }[]) =>
  commitRows(
    { cal_events: changes.map(({ event, change }) => eventAfter(event, change)) },
    { audit: (row) => (row as CalendarEvent).title },
  );

export async function changeAll(
  { ids, order }: { ids: readonly string[]; order: EventOrder },
  message: Message,
): Promise<void> {
  // This comes before the first wait, so a yes typed while a question is still open doesn't find
  // this card waiting.
  stopWaiting(message.id);
  // Events that the order wouldn't alter drop out first. No list at all in return means that
  // nothing may be written.
  const changes = await withMoneyInPlace(
    changeable(ids)
      .map((event) => ({ event, change: changeOf(event, order).change }))
      .filter(({ change }) => Object.keys(change).length > 0),
  );
  if (!changes) return closeButtons(message.id, '아무것도 바꾸지 않았습니다.');
  // The former values are noted before the write, as the undo button needs them afterwards.
  const changed: ChangedEvent[] = changes.map(({ event, change }) => ({
    id: event.id,
    before: fieldsOf(event, change),
    after: change,
  }));
  if ((await write(changes)) === 'failed') {
    closeButtons(message.id, `⚠️ ${NOT_SAVED_YET}`);
    return;
  }
  // Where only the end was moved there is no start_date, and the calendar goes to the new end
  // instead. Only the first event decides which day is shown.
  const { start_date: day = changes[0]?.change.end_date } = changes[0]?.change ?? {};
  if (day) jumpToDate(day);
  const count = `${changed.length}건을`;
  const told = order.mode === 'complete' ? `✅ ${count} 완료 처리했습니다.` : `📅 ${count} 옮겼습니다.`;
  const billed = changes.map(({ event, change }) => noteOnBilledOffer(event, { ...event, ...change }));
  closeButtons(
    message.id,
    told + billed.join('') + restOf(ids.length - changed.length),
    changed.length ? [button('↩️ 모두 원래대로', 'undoChanges', { changed }, 'ghost')] : [],
  );
}

/** What somebody has changed again since then stays. */
export async function undoChanges(
  { changed }: { changed: readonly ChangedEvent[] },
  message: Message,
): Promise<void> {
  // The lookup can't miss, since the events come from the very ids in changed.
  const changes = changeable(changed.map(({ id }) => id)).flatMap((event) => {
    const own = changed.find(({ id }) => id === event.id)!;
    return isAsChanged(event, own) ? [{ event, change: own.before }] : [];
  });
  const asked = changes.map(({ event, change }) => ({ before: event, after: { ...event, ...change } }));
  // A no to the question or a failed write leaves the card as it is, with its undo button still
  // there to press.
  if (!(await mayChangeMonths(asked)) || (await write(changes)) === 'failed') return;
  const left = changed.length - changes.length;
  closeButtons(
    message.id,
    `↩️ ${changes.length}건을 원래대로 되돌렸습니다.${left ? ` 그 뒤에 바뀐 ${left}건은 그대로입니다.` : ''}`,
  );
  showToast('↩️ 일정을 되돌렸습니다.', 'info');
}

export async function deleteAll({ ids }: { ids: readonly string[] }, message: Message): Promise<void> {
  stopWaiting(message.id);
  const deleted: string[] = [];
  // One at a time, each row read just before its turn, so an event that disappeared during an
  // earlier wait is passed over. Of five ids with two refused, the card tells of three moved and
  // two left, and its button restores the three.
  for (const id of ids) {
    const event = findRow('cal_events', id);
    if (event && !event.is_deleted && mayDelete(event) && (await deleteEvent(id)) !== 'failed')
      deleted.push(id);
  }
  const left = ids.length - deleted.length;
  closeButtons(
    message.id,
    `🗑️ ${deleted.length}건을 휴지통으로 옮겼습니다.${left ? ` ${left}건은 지우지 못했습니다.` : ''}`,
    deleted.length ? [button('↩️ 모두 복구', 'restoreEvents', { ids: deleted }, 'ghost')] : [],
  );
}

export async function restoreAll({ ids }: { ids: readonly string[] }, message: Message): Promise<void> {
  const deleted = ids
    .flatMap((id) => findRow('cal_events', id) ?? [])
    .filter((event) => event.is_deleted && mayDelete(event));
  // With no former state, each event counts as newly added when the months are checked. The
  // question is put once for the whole list, before anything is restored.
  const changes = deleted.map((event) => ({ before: undefined, after: { ...event, is_deleted: false } }));
  if (!(await mayChangeMonths(changes))) return;
  const restored: string[] = [];
  for (const event of deleted)
    if (findRow('cal_events', event.id)?.is_deleted && (await restoreEvent(event.id)) !== 'failed')
      restored.push(toldEvent(event).title);
  const [first] = restored;
  // Nothing was restored, so the card keeps its button.
  if (first === undefined) return;
  closeButtons(message.id, `↩️ 일정이 복구되었습니다! [${withOthers(first, restored.length)}]`);
  showToast('↩️ 삭제했던 일정이 복구되었습니다!', 'success');
}
