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
/** Rows that the cloud could be asked to take, and didn't: its disk is full, say. */
let refused: ReadonlySet<string> = new Set();

export const connectionChanged = emitter();
export const connectionStatus = () => ({
  ...STATES[connection],
  ...(connection === 'online' && refused.size
    ? {
        badge: `☁️ 전송 대기 ${refused.size}건`,
        isOnline: false,
        settings: `🟠 연결되어 있지만 서버가 변경 ${refused.size}건을 저장하지 못했습니다. 이 기기에 보관하고 계속 다시 보냅니다. 사무실 서버라면 디스크 공간을 확인해 주세요.`,
      }
    : undefined),
  connection,
  isSyncingByHand,
  refusedCount: refused.size,
});

export function showRefusedRows(now: ReadonlySet<string>): void {
  const isSame = now.size === refused.size;
  refused = now;
  if (!isSame) connectionChanged.emit();
}

/** After some rows were sent: the others that wait are still waiting. */
export const showSentRows = (sent: { taken: ReadonlySet<string>; refused: ReadonlySet<string> }) =>
  showRefusedRows(new Set([...[...refused].filter((id) => !sent.taken.has(id)), ...sent.refused]));

export function showConnection(now: keyof typeof STATES): void {
  if (now === connection) return;
  connection = now;
  connectionChanged.emit();
}

export function showSyncingByHand(isRunning: boolean): void {
  isSyncingByHand = isRunning;
  connectionChanged.emit();
}
