/** An invitation can reach a stranger, so an administrator hears of everybody who has come in by one. */
import { rowsChanged, userChanged } from '../core/app-events';
import { readLocal, writeLocal } from '../core/device/local-storage';
import { canManageUsers } from '../core/rights';
import { activeUsers } from '../core/roles';
import { state } from '../core/state';
import { showToast } from '../core/toast';

const knownKey = () => `zodaz_known_members_${state.workspaceId}`;

function announceNewMembers(isNews: boolean): void {
  // Out of sight the news would be over before anybody looks.
  if (!canManageUsers() || document.visibilityState === 'hidden') return;
  const members = activeUsers().filter((user) => !user._isSeed);
  const known = readLocal(knownKey())?.split(' ');
  const unknown = members.filter(({ id }) => !known?.includes(id));
  if (!unknown.length) return;
  writeLocal(knownKey(), members.map(({ id }) => id).join(' '));
  const names = unknown.filter(({ id }) => id !== state.currentUser?.id).map(({ name }) => `'${name}'`);
  if (!known || !isNews || !names.length) return;
  showToast(
    `👋 ${names.join(', ')}님이 회사 캘린더에 새로 들어왔습니다. 모르는 분이면 [직원] 화면에서 삭제하고 회사 비밀번호를 바꿔 주세요.`,
    'warn',
  );
}

export function followNewMembers(): void {
  rowsChanged.on(
    ({ table, source }) => void (table === 'cal_users' && announceNewMembers(source === 'remote')),
  );
  userChanged.on(() => announceNewMembers(true));
  document.addEventListener('visibilitychange', () => announceNewMembers(true));
}
