/*
 * Shows administrators the stored backups and the history of changes, with the buttons to make,
 * export, import and restore copies and to take a change back. `BackupsScreen` checks the role and
 * then the finance permission, and mounts the two cards only when both hold. The backups come from
 * an observable that is watched while their card is mounted, whereas the history is filtered and
 * sorted anew from `state.auditLogs` at each drawing. The work behind the buttons is done by other
 * modules, and the tables follow when the data they watch changes.
 */
import { useLayoutEffect, useState } from 'preact/hooks';
import { userChanged } from '../core/app-events';
import { isCloudImageSyncEnabled } from '../core/device/local-images';
import { isDesktop } from '../core/host';
import { state } from '../core/state';
import { cloud } from '../core/sync';
import type { AuditLog, CalendarEvent } from '../core/types';
import { financePrompt, hasFinancePermission } from '../core/user/rights';
import { formatDateTimeKR, instant } from '../core/values/dates';
import {
  Badge,
  Button,
  Card,
  type Column,
  DataTable,
  EmptyState,
  FileButton,
  Loading,
  Select,
  SmallButton,
  Stack,
  type Tone,
  useEmitter,
  useObservable,
  useRows,
} from '../ui';
import { exportJson, importJson, openBackupFolder } from './actions';
import { tellChange } from './changes';
import { type ListedBackup, listedBackups, watchBackups } from './listing';
import { countCloudMedia } from './media';
import { revertAuditChange } from './revert';
import { backUpNow } from './save';

/**
 * A listed backup brings its own place, note and actions, so the table needs no knowledge of where
 * a copy lies or how it is restored.
 */
const BACKUP_COLUMNS: Column<ListedBackup>[] = [
  { header: '백업 일시', width: 164, card: 'plain', cell: ({ savedAt }) => formatDateTimeKR(savedAt) },
  {
    header: '백업 구분 / 파일명',
    card: 'title',
    cell: ({ name, note }) => (
      <>
        {name}
        {note && <small>{note}</small>}
      </>
    ),
  },
  { header: '보관 위치', width: 250, card: 'plain', class: 'tone-muted', cell: ({ place }) => place },
  {
    header: '복원',
    width: 170,
    align: 'right',
    card: 'actions',
    // The label serves as the key, so the actions of one backup need different labels.
    cell: ({ actions }) =>
      actions.map(({ label, run }) => (
        <SmallButton key={label} onClick={run}>
          {label}
        </SmallButton>
      )),
  },
];

/** Being connected isn't enough: copies go to the cloud only from devices on which that was switched on. */
const isCopiedToCloud = () => Boolean(cloud.raw) && isCloudImageSyncEnabled();

/** Only an exported file holds them. */
function noteOnMedia(): string {
  // With a count of 0 the result is an empty string and the hint stays as it is. The text starts
  // with a space because it is appended to that hint.
  const count = countCloudMedia();
  return count
    ? ` 클라우드에 있는 사진·파일 ${count}개는 [파일 내보내기]에만 담기고, 다른 백업에는 주소만 들어갑니다.`
    : '';
}

/**
 * The order matters: a doubled backup is also copied to the cloud, so the second case would catch
 * it if it came first. A desktop that doesn't copy to the cloud gets the last text, with the
 * advice to export.
 */
function hintOf(isDoubled: boolean): string {
  if (isDoubled) return '매일 자동 백업 및 수동 스냅샷을 로컬 PC 폴더와 클라우드에 이중 보관합니다.';
  if (isCopiedToCloud()) return '매일 자동 백업과 수동 백업을 이 기기와 클라우드에 보관합니다.';
  return '매일 자동 백업과 수동 백업을 이 기기에 보관합니다. 기기가 고장 날 때를 대비해 [파일 내보내기]로 다른 곳에도 보관해 주세요.';
}

function Backups() {
  // Undefined until the first listing is there. The table then shows the loading sign, and the
  // text for an empty list only when there really is an empty list.
  const backups = useObservable(listedBackups);
  // The empty dependency list starts the watch once for each mounting, so a redraw doesn't ask for
  // the backups again.
  useLayoutEffect(watchBackups, []);
  const isDoubled = isDesktop() && isCopiedToCloud();
  return (
    <Card
      grow
      title="💾 자동/수동 데이터 백업 보관함"
      hint={hintOf(isDoubled) + noteOnMedia()}
      actions={
        <>
          <Button id="btn-export-json" onClick={exportJson}>
            📥 파일 내보내기
          </Button>
          <FileButton
            id="btn-import-json"
            inputId="import-json-input"
            accept=".json"
            onFiles={([file]) => importJson(file!)}
          >
            📤 파일 불러오기
          </FileButton>
          {isDesktop() && (
            <Button id="btn-open-backup-dir" onClick={openBackupFolder}>
              📂 백업폴더 열기
            </Button>
          )}
          <Button id="btn-create-backup" variant="primary" onClick={() => backUpNow()}>
            + 지금 즉시 백업{isDoubled && ' (PC+클라우드)'}
          </Button>
        </>
      }
    >
      <DataTable
        grow
        bodyId="backup-tbody"
        rows={backups ?? []}
        columns={BACKUP_COLUMNS}
        empty={backups ? '백업 스냅샷이 없습니다. 우측 상단 [+ 지금 즉시 백업]을 눌러보세요.' : <Loading />}
      />
    </Card>
  );
}

/**
 * Serves both as the filter's choices and as the labels and tones of the badges in the history.
 * `all` is no type of action: `History` takes it to mean no filter.
 */
const ACTIONS: { value: string; label: string; tone?: Tone }[] = [
  { value: 'all', label: '전체 변경 이력' },
  { value: 'CREATE', label: '생성', tone: 'success' },
  { value: 'UPDATE', label: '수정', tone: 'info' },
  { value: 'DELETE', label: '삭제', tone: 'danger' },
  { value: 'RESTORE', label: '복원', tone: 'warn' },
  { value: 'BACKUP', label: '백업' },
  { value: 'USER_CHANGE', label: '직원 수정', tone: 'info' },
];

const HISTORY_COLUMNS: Column<AuditLog>[] = [
  { header: '일시', width: 164, card: 'plain', cell: (entry) => formatDateTimeKR(entry.created_at) },
  { header: '작업자', width: 96, card: 'plain', cell: (entry) => entry.actor_name },
  {
    header: '작업',
    width: 120,
    card: 'amount',
    // A known action wins over the kind of target. So `BACKUP` gets its label without a tone,
    // `RULES` on a `system_setting` reads 설정, and another unknown type is shown as it is stored.
    cell: ({ action_type, target_type }) => {
      const action = ACTIONS.find(({ value }) => value === action_type);
      const other = target_type === 'system_setting' ? '설정' : action_type;
      return <Badge tone={action?.tone}>{action?.label ?? other}</Badge>;
    },
  },
  {
    header: '대상 일정/항목',
    card: 'title',
    // Only events are described in words. An entry without a title falls back to the target's id,
    // so the row can still be told apart.
    cell: (entry) => {
      const change = entry.target_type === 'event' && tellChange(entry);
      return (
        <>
          {entry.target_title || entry.target_id}
          {change && <small>{change}</small>}
        </>
      );
    },
  },
  {
    header: '변경 상세 / 되돌리기',
    width: 180,
    align: 'right',
    card: 'actions',
    // Going back needs the former version, so an entry without `before_data`, or about something
    // other than an event, gets a plain note in place of the button.
    cell: (entry) =>
      entry.before_data && entry.target_type === 'event' ? (
        <SmallButton onClick={() => revertAuditChange(entry.id)}>↩️ 변경 전으로 되돌리기</SmallButton>
      ) : (
        <span class="hint">기록 보관됨</span>
      ),
  },
];

/** A personal event of somebody else stays personal in the history too. */
function isOthersPersonal({ after_data, before_data }: AuditLog): boolean {
  // The later version decides, and the earlier one only where there is no later one, as after a
  // deletion. With neither, the scope is undefined and the entry is shown.
  const { scope, owner_id } = (after_data ?? before_data ?? {}) as Partial<CalendarEvent>;
  // A personal event that names no owner isn't hidden, since nobody else can be said to own it.
  return scope === 'personal' && Boolean(owner_id) && owner_id !== state.currentUser?.id;
}

/**
 * `filter` makes a new array, so the sort leaves the order in `state.auditLogs` alone. The times
 * are compared as instants because their texts may differ in form, such as `Z` and `+00:00`.
 */
function History() {
  // Redraws the card when rows of this table change. The entries are read straight from `state`,
  // which by itself wouldn't cause a redraw.
  useRows('cal_audit_logs');
  const [action, setAction] = useState('all');
  // What another device did without a line arrives later than what was done after it.
  const entries = state.auditLogs
    .filter((entry) => (action === 'all' || entry.action_type === action) && !isOthersPersonal(entry))
    .sort((a, b) => instant(b.created_at) - instant(a.created_at));
  return (
    <Card
      grow
      title="🕵️ 데이터 변경 기록"
      hint="누가, 언제, 어떤 일정을 생성·수정·삭제했는지 기록하고 이전 상태로 되돌립니다."
      actions={
        <Select
          id="audit-action-filter"
          aria-label="작업 종류"
          value={action}
          onChange={setAction}
          options={ACTIONS}
        />
      }
    >
      <DataTable
        grow
        bodyId="audit-tbody"
        rows={entries}
        columns={HISTORY_COLUMNS}
        scrollKey={action}
        empty="변경 기록이 없습니다."
      />
    </Card>
  );
}

export function BackupsScreen() {
  // The checks below read plain state, so a change of user has to trigger the redraw that repeats
  // them.
  useEmitter(userChanged);
  // The role comes first: somebody who isn't an administrator gets no button, while an
  // administrator without the finance permission is offered the prompt for it.
  if (state.currentUser?.role !== 'admin')
    return <EmptyState>👑 관리자(Admin)만 열람 및 복원할 수 있습니다.</EmptyState>;
  // A backup holds the firm's books, and the history their figures.
  if (!hasFinancePermission())
    return (
      <EmptyState
        icon="🔒"
        action={
          <Button onClick={() => financePrompt('백업 · 변경 이력 열람')}>🔑 대표/관리자 권한 해제</Button>
        }
      >
        직원모드에서는 백업과 변경 이력이 잠겨 있습니다.
      </EmptyState>
    );
  // The cards are mounted only here, so the watch on the backups doesn't start while the screen is
  // locked.
  return (
    <Stack grow class="backups-layout">
      <Backups />
      <History />
    </Stack>
  );
}
