/** Who may open a backup. Rights in this workspace say nothing about another one's. */
import { state } from '../core/state';
import { isOwnerDevice } from '../core/sync/transfer/owner';
import { showToast } from '../core/toast';
import { canManageUsers, requireFinance } from '../core/user/rights';
import { hasFinancePin, isFinancePin } from '../people/pins';
import { pinError } from '../people/wrong-pins';
import { showCustomInputModal } from '../ui';
import { type BackupSnapshot, workspaceOfBackup, workspaceOfLists } from './snapshot';

/** A backup holds the whole books, and everybody's private events. */
export function mayUseBackups(retry: () => unknown): boolean {
  if (canManageUsers()) return requireFinance('백업 · 변경 이력 열람', retry);
  showToast('👑 관리자(Admin)만 백업을 열람하고 복원할 수 있습니다.', 'warn');
  return false;
}

const membersOf = ({ users }: Partial<BackupSnapshot>) =>
  Array.isArray(users) ? users.filter((user) => user && typeof user === 'object') : [];

function isOfThisWorkspace(snapshot: Partial<BackupSnapshot>): boolean {
  const workspaceId = workspaceOfBackup(snapshot);
  if (workspaceId) return workspaceId === workspaceOfLists();
  const members = membersOf(snapshot);
  return !members.length || members.some(({ id }) => state.users.some((user) => user.id === id));
}

/**
 * An employee founds a calendar at the firm's PC and is its administrator: the firm's backup opens there only with
 * a PIN that opens the firm's money. False when it stays closed, which the user has been told.
 */
export async function mayOpenBackup(snapshot: Partial<BackupSnapshot>): Promise<boolean> {
  if (isOfThisWorkspace(snapshot)) return true;
  const workspaceId = workspaceOfBackup(snapshot) ?? '';
  const place = workspaceId ? `다른 회사 캘린더(전용코드 ${workspaceId})` : '다른 회사 캘린더';
  const members = membersOf(snapshot);
  if (!hasFinancePin(members, workspaceId)) {
    if (isOwnerDevice(workspaceId)) return true;
    showToast(`🔒 ${place}의 백업입니다. 그 캘린더의 대표님 기기에서 불러와 주세요.`, 'error');
    return false;
  }
  const pin = await showCustomInputModal(
    '🔒 다른 캘린더의 백업',
    `${place}에서 만든 백업입니다. 그 캘린더의 대표/관리자 PIN 번호를 입력해 주세요.`,
    '',
    { masked: true },
  );
  if (pin === null) return false;
  const error = pinError(
    isFinancePin(pin.trim(), members, workspaceId),
    '❌ PIN 번호가 일치하지 않아 백업을 열지 않았습니다.',
  );
  if (error) showToast(error, 'error');
  return !error;
}
