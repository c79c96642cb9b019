/** Takes one change of an event back, out of the change history. */
import { renamedEvent } from '../books/party/rename';
import { resolveParty } from '../books/party/vendors';
import { deleteWithSettlement, revertWithSettlement } from '../books/rules/settlement/booking';
import { command } from '../core/command';
import { getEventQuoteData } from '../core/data/quote-data';
import { commitRows, findRow } from '../core/data/rows';
import { state } from '../core/state';
import { recordAudit } from '../core/sync';
import { withMediaOf, withoutKept } from '../core/sync/merge/history-media';
import { showToast } from '../core/toast';
import type { CalendarEvent } from '../core/types';
import { requireFinance } from '../core/user/rights';
import { tellChange } from './changes';
import { withoutStep } from './restore-rules';

/** The party's name as it was before the change, or as it has been renamed since. */
function withPresentParty(event: CalendarEvent, before: CalendarEvent, after: CalendarEvent): CalendarEvent {
  const party = before.client_name?.trim() ?? '';
  const known = resolveParty(party);
  const wasRenamed = !known.exists && after.client_name?.trim() === party;
  const name = (wasRenamed && findRow('cal_events', before.id)?.client_name) || known.name;
  return party && name !== party ? renamedEvent(event, party, name) : event;
}

/** A file that was taken out before it had an address is in no copy any more. */
function withoutLostFiles(event: CalendarEvent): CalendarEvent {
  const quote = getEventQuoteData(event);
  const files = quote.files.filter((file) => file.dataUrl || file.localPath);
  return files.length < quote.files.length ? { ...event, quote_data: { ...quote, files } } : event;
}

/** The event as it would be without the change: what came before and after it stays. */
export function withoutChange(
  before: CalendarEvent,
  // An event that was deleted for good left no other version.
  after: CalendarEvent = { ...before, is_deleted: true },
): CalendarEvent {
  const present = findRow('cal_events', before.id);
  const ofEvent = () => state.auditLogs.filter(({ target_id }) => target_id === before.id);
  const event = present
    ? withoutStep('cal_events', { before: withoutKept(before, after), after, present }, true)
    : withMediaOf(before, ofEvent());
  return withPresentParty(
    withoutLostFiles({ ...event, is_deleted: Boolean(before.is_deleted) }),
    before,
    after,
  );
}

export const revertAuditChange = command('revertAuditChange', async (entryId: string): Promise<void> => {
  if (!requireFinance('백업 · 변경 이력 열람', () => revertAuditChange(entryId))) return;
  const entry = state.auditLogs.find(({ id }) => id === entryId);
  if (!entry?.before_data) return;
  const after = (entry.after_data ?? undefined) as CalendarEvent | undefined;
  const event = withoutChange(entry.before_data as CalendarEvent, after);
  const present = findRow('cal_events', event.id);
  const rows = event.is_deleted ? deleteWithSettlement([event.id]) : revertWithSettlement(event, after);
  const saving = commitRows({ cal_events: rows });
  const title = `변경 복원: ${event.title}`;
  // An event that was gone for good can go into the trash again.
  const undone = [present ?? { ...event, is_deleted: true }, findRow('cal_events', event.id)];
  await recordAudit('RESTORE', 'event', event.id, title, ...undone);
  if ((await saving) === 'failed') return;
  // Later changes of other fields stay, so that "as before" alone could promise too much.
  const change = tellChange({ before_data: present, after_data: findRow('cal_events', event.id) });
  showToast(
    event.is_deleted
      ? `'${event.title}' 일정을 다시 휴지통으로 옮겼습니다.`
      : `'${event.title}' 일정이 이전 상태로 복원되었습니다.${change && ` (${change})`}`,
    'success',
  );
});
