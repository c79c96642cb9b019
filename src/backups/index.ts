import './backups.css';
import { schedulerTicked } from '../core/app-events';
import type { Feature } from '../shell/feature';
import { runDailyBackup } from './save';
import { BackupsScreen } from './screen';

export const backups: Feature = {
  name: 'backups',
  tabs: [{ key: 'audit', label: '🛡️ 백업 · 변경이력', Screen: BackupsScreen, adminOnly: true }],
  wrap() {
    schedulerTicked.on(runDailyBackup);
  },
};
