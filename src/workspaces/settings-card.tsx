/*
 * Draws the settings card with the present firm's name, code and sync status, and lets the user
 * switch firms, copy a link or sync at once. It holds no state of its own: each drawing reads
 * `state` and `connectionStatus()` afresh, and the two emitters bring about a new drawing when
 * either has changed.
 */
import { workspaceChanged } from '../core/app-events';
import { state } from '../core/state';
import { initSupabaseConnection } from '../core/sync';
import { connectionChanged, connectionStatus } from '../core/sync/transfer/status';
import { showToast } from '../core/toast';
import { Button, Card, Toolbar, useEmitter } from '../ui';
import { copyShareLink } from './share/commands';
import { openWorkspaceModal } from './workspace-modal';

async function resync(): Promise<void> {
  // A falsy result is told as working in local mode, not as an error.
  if (await initSupabaseConnection())
    showToast('☁️ 클라우드 실시간 동기화가 최신 상태로 갱신되었습니다!', 'success');
  else showToast('현재 로컬 저장 모드로 작동 중입니다.');
}

export function WorkspaceCard() {
  useEmitter(workspaceChanged, connectionChanged);
  // `settings` goes first; `badge` stands in where that is empty.
  const { settings, badge } = connectionStatus();
  return (
    <Card title="☁️ 회사 캘린더 · 실시간 동기화">
      <dl class="ws-facts">
        <dt>회사 캘린더</dt>
        <dd id="settings-ws-name-display">{state.workspaceName || '내 달력'}</dd>
        <dt>회사 전용코드</dt>
        <dd id="settings-ws-code-display">{state.workspaceId || '-'}</dd>
        <dt>동기화 상태</dt>
        <dd id="settings-sync-status-display">{settings || badge}</dd>
      </dl>
      <Toolbar>
        <Button onClick={() => void openWorkspaceModal()}>회사 캘린더 전환 · 연동코드 관리</Button>
        <Button id="btn-copy-share-link" onClick={copyShareLink}>
          🔗 팀원·모바일 자동연결 링크 복사
        </Button>
        <Button id="btn-resync-cloud" onClick={resync}>
          🔄 지금 즉시 동기화
        </Button>
      </Toolbar>
    </Card>
  );
}
