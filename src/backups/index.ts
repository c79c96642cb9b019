import './backups.css';
import { rowsChanged } from '../core/app-events';
import type { Feature } from '../shell/feature';
import { drawActiveTab } from '../shell/tabs';
import { backupsChanged, keepDailyBackups } from './save';
import { BackupsScreen } from './screen';
import { renderBackupsAndAudit } from './tables';

export const backups: Feature = {
  name: 'backups',
  tabs: [
    {
      key: 'audit',
      label: '🛡️ 백업 · 변경이력',
      Screen: BackupsScreen,
      draw: renderBackupsAndAudit,
      adminOnly: true,
    },
  ],
  wrap() {
    backupsChanged.on(renderBackupsAndAudit);
    rowsChanged.on(({ table }) => table === 'cal_audit_logs' && drawActiveTab());
  },
  afterConnect: [keepDailyBackups],
};
