import './backups.css';
import type { Feature } from '../shell/feature';
import { keepDailyBackups } from './save';
import { BackupsScreen } from './screen';

export const backups: Feature = {
  name: 'backups',
  tabs: [{ key: 'audit', label: '🛡️ 백업 · 변경이력', Screen: BackupsScreen, adminOnly: true }],
  afterConnect: [keepDailyBackups],
};
