/** What the page says about its connection. */
import { emitter } from '../../emitter';

const STATES = {
  waiting: { badge: '로컬/대기', isOnline: false, settings: '' },
  none: { badge: '로컬 실시간 모드', isOnline: false, settings: '' },
  online: { badge: '☁️ 실시간 연동중', isOnline: true, settings: '🟢 실시간 자동 동기화 활성화됨' },
  failed: {
    badge: '로컬 DB 모드 (미연결)',
    isOnline: false,
    settings: '💾 로컬 단독 저장 모드 (오프라인 작동중)',
  },
} as const;

let connection: keyof typeof STATES = 'waiting';
let isSyncingByHand = false;

export const connectionChanged = emitter();
export const connectionStatus = () => ({ ...STATES[connection], connection, isSyncingByHand });

export function showConnection(now: keyof typeof STATES): void {
  if (now === connection) return;
  connection = now;
  connectionChanged.emit();
}

export function showSyncingByHand(isRunning: boolean): void {
  isSyncingByHand = isRunning;
  connectionChanged.emit();
}
