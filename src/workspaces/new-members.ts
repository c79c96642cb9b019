/** An invitation can reach a stranger, so an administrator hears of everybody who has come in by one. */
import { rowsChanged, userChanged } from '../core/app-events';
import { findRow } from '../core/data/rows';
import { readLocal, writeLocal } from '../core/device/local-storage';
import type { StoredKey } from '../core/device/stored';
import { state } from '../core/state';
import { showToast } from '../core/toast';
import type { WorkspaceUser } from '../core/types';
import { canManageUsers, hasOfficeRights } from '../core/user/rights';
import { activeUsers } from '../core/user/roles';

const knownKey = (): StoredKey => `zodaz_known_members_${state.workspaceId}`;

/** The history's entry about a member follows the member itself. */
const HISTORY_DELAY_MS = 5000;

/** Whoever comes in by an invitation leaves no such entry. */
const isRegistered = ({ id }: WorkspaceUser) =>
  state.auditLogs.some(
    ({ action_type, target_type, target_id, actor_id }) =>
      action_type === 'CREATE' &&
      target_type === 'user' &&
      target_id === id &&
      actor_id !== id &&
      findRow('cal_users', actor_id)?.role === 'admin',
  );

let waiting: ReturnType<typeof setTimeout> | undefined;

function announceNewMembers(isNews: boolean, hasWaited = false): void {
  // Out of sight the news would be over before anybody looks.
  if (waiting || !canManageUsers() || document.visibilityState === 'hidden') return;
  const members = activeUsers().filter((user) => !user._isSeed);
  const known = readLocal(knownKey())?.split(' ');
  const unknown = members.filter(({ id }) => !known?.includes(id));
  if (!unknown.length) return;
  const others = unknown.filter((user) => user.id !== state.currentUser?.id && !isRegistered(user));
  if (known && isNews && others.length && !hasWaited) {
    waiting = setTimeout(() => {
      waiting = undefined;
      announceNewMembers(true, true);
    }, HISTORY_DELAY_MS);
    return;
  }
  writeLocal(knownKey(), members.map(({ id }) => id).join(' '));
  if (!known || !isNews || !others.length) return;
  const names = others.map(({ name }) => `'${name}'`).join(', ');
  // Whoever typed the code and the passcode is an administrator until an administrator has a PIN.
  const rights = others.some(hasOfficeRights)
    ? ' 지금은 매출·견적까지 볼 수 있습니다. 직원이면 [직원] 화면에서 권한 등급을 일반직원으로 바꿔 주세요.'
    : '';
  showToast(
    `👋 ${names}님이 회사 캘린더 직원 목록에 추가되었습니다.${rights} 모르는 분이면 [직원] 화면에서 삭제하고 회사 비밀번호를 바꿔 주세요.`,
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
