/*
 * Draws two tables for an admin: the backups that can be restored, and the history of changes. The
 * history comes from state at once, while the backups wait for the desktop host and the cloud,
 * after which the browser's own copies are read. Three sources of unlike shape share one row
 * layout, each with its own buttons. Drawing may start again before an earlier reading has ended,
 * so a shared counter decides whose result is drawn.
 */
import { type ComponentChildren, render } from 'preact';
import type { BackupFile } from '../../main/channels';
import { command } from '../core/command';
import { formatDateTimeKR } from '../core/dates';
import { hostBridge } from '../core/host';
import { state } from '../core/state';
import type { AuditLog, CalendarEvent } from '../core/types';
import { WaitingButton } from '../shell/waiting-button';
import {
  downloadBrowserDailyBackup,
  restoreFromBackupFile,
  restoreFromBrowserBackup,
  restoreFromCloudBackup,
} from './actions';
import {
  type CloudBackupHead,
  type DailyBackupEntry,
  getBrowserDailyBackups,
  listCloudBackups,
  revertAuditChange,
} from './api';

const ADMINS_ONLY = '👑 관리자(Admin)만 열람 및 복원할 수 있습니다.';

/**
 * `columns` has to equal the number of cells in a row of that table, 4 for backups and 5 for the
 * history, or the text won't span its width.
 */
const Message = ({ columns, children }: { columns: number; children: string }) => (
  <tr>
    <td colSpan={columns} class="empty-state">
      {children}
    </td>
  </tr>
);

interface BackupProps {
  at: string;
  name: string;
  note?: string;
  place: string;
  children: ComponentChildren;
}

const Backup = ({ at, name, note, place, children }: BackupProps) => (
  <tr>
    <td class="time">{formatDateTimeKR(at)}</td>
    <td class="what" title={name}>
      <span class="name">{name}</span>
      {note && <small>{note}</small>}
    </td>
    <td class="place">{place}</td>
    <td class="row-actions">{children}</td>
  </tr>
);

const InBrowser = (entry: DailyBackupEntry) => (
  <Backup
    at={entry.savedAt}
    name={`📅 ${entry.label || entry.dateKey}`}
    note={`(일정 ${entry.eventsCount ?? 0}건 · 거래처 ${entry.clientsCount ?? 0}곳)`}
    place={`📱 날짜별 브라우저 보관 (${entry.sizeKB ?? 1}KB)`}
  >
    <WaitingButton press={() => restoreFromBrowserBackup(entry.dateKey)}>⏪ 복원</WaitingButton>
    <WaitingButton press={() => downloadBrowserDailyBackup(entry.dateKey)}>📥 JSON</WaitingButton>
  </Backup>
);

const InCloud = (row: CloudBackupHead) => (
  <Backup
    at={row.created_at}
    name={`☁️ ${row.backup_label}`}
    note={`(일정 ${row.events_count ?? 0}건)`}
    place="☁️ 클라우드 서버 (PC 고장 시에도 복원 가능)"
  >
    <WaitingButton press={() => restoreFromCloudBackup(row.id)}>⏪ 클라우드에서 복원</WaitingButton>
  </Backup>
);

/**
 * The size is divided as bytes: 2,560 is shown as 3KB, and less than 512 or no size at all as 0KB.
 */
const OnThisPc = ({ fileName, createdAt, size }: BackupFile) => (
  <Backup
    at={createdAt}
    name={`💻 ${fileName}`}
    place={`내 PC 로컬 백업폴더 (${Math.round((size ?? 0) / 1024)}KB)`}
  >
    <WaitingButton press={() => restoreFromBackupFile(fileName)}>⏪ 이 시점으로 복원</WaitingButton>
  </Backup>
);

/**
 * Number of the latest drawing. A reading whose number is no longer this one has been overtaken.
 */
let lastReading = 0;

async function drawBackups(body: Element): Promise<void> {
  const reading = ++lastReading;
  const [files, inCloud] = await Promise.all([hostBridge()?.listBackups?.(), listCloudBackups()]);
  // Answers can arrive out of order: if reading 1 ends after reading 2 has begun, it stops here
  // and touches neither state nor table.
  if (reading !== lastReading) return;
  state.backups = files ?? [];
  const inBrowser = getBrowserDailyBackups();
  // Without the host `files` is undefined, which counts as no files, so the other two sources
  // still show.
  const isEmpty = !inBrowser.length && !inCloud.length && !files?.length;
  render(
    <>
      {inBrowser.map((entry) => (
        <InBrowser key={entry.dateKey} {...entry} />
      ))}
      {inCloud.map((row) => (
        <InCloud key={row.id} {...row} />
      ))}
      {files?.map((file) => (
        <OnThisPc key={file.fileName} {...file} />
      ))}
      {isEmpty && (
        <Message columns={4}>백업 스냅샷이 없습니다. 우측 상단 [+ 지금 즉시 백업]을 눌러보세요.</Message>
      )}
    </>,
    body,
  );
}

/** A personal event of somebody else stays personal in the history too. */
function isOthersPersonal({ after_data, before_data }: AuditLog): boolean {
  // Where there is no state after the change, the one before it tells the owner.
  const { scope, owner_id } = (after_data ?? before_data ?? {}) as Partial<CalendarEvent>;
  return scope === 'personal' && Boolean(owner_id) && owner_id !== state.currentUser?.id;
}

/**
 * Going back needs a state to go back to: an entry without `before_data`, or about something other
 * than an event, is shown as merely kept.
 */
const Change = (entry: AuditLog) => (
  <tr>
    <td class="time">{formatDateTimeKR(entry.created_at)}</td>
    <td>
      <strong>{entry.actor_name}</strong>
    </td>
    <td>
      <span class="badge" data-action={entry.action_type}>
        {entry.action_type}
      </span>
    </td>
    <td class="what" title={entry.target_title || entry.target_id}>
      <span class="name">{entry.target_title || entry.target_id}</span>
    </td>
    <td class="row-actions">
      {entry.before_data && entry.target_type === 'event' ? (
        <WaitingButton press={() => revertAuditChange(entry.id)}>↩️ 변경 전으로 되돌리기</WaitingButton>
      ) : (
        <span class="kept-only">기록 보관됨</span>
      )}
    </td>
  </tr>
);

function drawHistory(body: Element): void {
  const action = (document.getElementById('audit-action-filter') as HTMLSelectElement).value;
  // Choosing 'all' lifts the filter by action, but not the hiding of personal events, even for an
  // admin.
  const entries = state.auditLogs.filter(
    (entry) => (action === 'all' || entry.action_type === action) && !isOthersPersonal(entry),
  );
  render(
    entries.map((entry) => <Change key={entry.id} {...entry} />),
    body,
  );
}

export const renderBackupsAndAudit = command('renderBackupsAndAudit', async (): Promise<void> => {
  const backups = document.getElementById('backup-tbody')!;
  const history = document.getElementById('audit-tbody')!;
  if (state.currentUser?.role !== 'admin') {
    // Outdates a reading that is still under way, which would otherwise draw the backups over this
    // refusal.
    lastReading++;
    render(<Message columns={4}>{ADMINS_ONLY}</Message>, backups);
    render(<Message columns={5}>{ADMINS_ONLY}</Message>, history);
    return;
  }
  drawHistory(history);
  await drawBackups(backups);
});
