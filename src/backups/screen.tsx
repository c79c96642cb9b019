import { WaitingButton, waitAt } from '../shell/waiting-button';
import { exportJson, importJson, openBackupFolder } from './actions';
import { backUpNow } from './api';
import { renderBackupsAndAudit } from './tables';

const ACTIONS = [
  ['all', '전체 변경 이력'],
  ['CREATE', '생성 (CREATE)'],
  ['UPDATE', '수정 (UPDATE)'],
  ['DELETE', '삭제 (DELETE)'],
  ['RESTORE', '복원 (RESTORE)'],
] as const;

const BACKUP_COLUMNS: TableProps['columns'] = [
  ['백업 일시'],
  ['백업 구분 / 파일명'],
  ['보관 위치', 'of-place'],
  ['복원', 'of-restore'],
];
const HISTORY_COLUMNS: TableProps['columns'] = [
  ['일시'],
  ['작업자', 'of-who'],
  ['작업', 'of-action'],
  ['대상 일정/항목'],
  ['변경 상세 / 되돌리기', 'of-revert'],
];

interface TableProps {
  body: string;
  /** Names over the columns; of those that need no more room than they take, a class that tells how much. */
  columns: readonly [name: string, width?: string][];
}

const Table = ({ body, columns }: TableProps) => (
  <div class="backups-table">
    <table class="table">
      <thead>
        <tr>
          {columns.map(([name, width]) => (
            <th key={name} class={width}>
              {name}
            </th>
          ))}
        </tr>
      </thead>
      <tbody id={body} />
    </table>
  </div>
);

const Backups = () => (
  <section class="backups-half">
    <header>
      <h2>💾 자동/수동 데이터 백업 보관함</h2>
      <p>매일 자동 백업 및 수동 스냅샷을 로컬 PC 폴더와 클라우드에 이중 보관합니다.</p>
      <div class="backups-tools">
        <WaitingButton id="btn-create-backup" class="btn btn-primary" press={backUpNow}>
          + 지금 즉시 백업 (PC+클라우드)
        </WaitingButton>
        <button id="btn-export-json" type="button" class="btn" onClick={exportJson}>
          📥 파일 내보내기
        </button>
        <button
          id="btn-import-json"
          type="button"
          class="btn"
          onClick={() => document.getElementById('import-json-input')!.click()}
        >
          📤 파일 불러오기
        </button>
        <button id="btn-open-backup-dir" type="button" class="btn" onClick={openBackupFolder}>
          📂 백업폴더 열기
        </button>
        <input
          id="import-json-input"
          type="file"
          accept=".json"
          class="hidden"
          onChange={({ currentTarget }) =>
            waitAt(document.getElementById('btn-import-json') as HTMLButtonElement, importJson(currentTarget))
          }
        />
      </div>
    </header>
    <Table body="backup-tbody" columns={BACKUP_COLUMNS} />
  </section>
);

const History = () => (
  <section class="backups-half">
    <header>
      <h2>🕵️ 데이터 변경 기록 (Audit Log)</h2>
      <p>누가, 언제, 어떤 일정을 생성·수정·삭제했는지 기록하고 이전 상태로 되돌립니다.</p>
      <div class="backups-tools">
        <select id="audit-action-filter" onChange={() => renderBackupsAndAudit()}>
          {ACTIONS.map(([value, label]) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </select>
      </div>
    </header>
    <Table body="audit-tbody" columns={HISTORY_COLUMNS} />
  </section>
);

export const BackupsScreen = () => (
  <div class="backups-layout">
    <Backups />
    <History />
  </div>
);
