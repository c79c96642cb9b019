import { connectionChanged, connectionStatus } from '../../core/sync/transfer/status';
import { useEmitter, usePhoneLayout } from '../../ui';

function problem(): string {
  const { connection, badge, refusedCount } = connectionStatus();
  if (connection === 'failed') return `📡 ${badge} — 다른 기기의 최신 일정이 아닐 수 있습니다`;
  return refusedCount ? `${badge} — 이 기기에 보관하고 계속 다시 보냅니다` : '';
}

/**
 * What a PC says beside the firm's name, above whatever is open: who follows an old calendar drives to a job that was
 * moved.
 */
export function CloudLine() {
  useEmitter(connectionChanged);
  const text = usePhoneLayout() && problem();
  return text ? (
    <div id="cloud-status-line" role="status">
      {text}
    </div>
  ) : null;
}
