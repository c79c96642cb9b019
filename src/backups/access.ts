/** Who may open a backup. Rights in this workspace say nothing about another one's. */

import { getQuoteSupplierConfig, knownFirmName } from '../books/profile';
import { refuse } from '../core/refuse';
import { state } from '../core/state';
import { isOwnerDevice } from '../core/sync/transfer/owner';
import { showToast } from '../core/toast';
import type { StoreLists } from '../core/types';
import { canManageUsers, requireFinance } from '../core/user/rights';
import { formatDateTimeKR } from '../core/values/dates';
import { hasFinancePin, isFinancePin } from '../people/pins';
import { pinError } from '../people/wrong-pins';
import { askWhichWay, showCustomInputModal } from '../ui';
import { findWhose, isBackup, listsIn } from './arriving';
import { profileOf } from './profile';
import { type BackupSnapshot, workspaceOfBackup, workspaceOfLists } from './snapshot';
import type { Whose } from './whose';

/** A backup holds the whole books, and everybody's private events. */
export function mayUseBackups(retry: () => unknown): boolean {
  if (canManageUsers()) return requireFinance('백업 · 변경 이력 열람', retry);
  return refuse('👑 관리자(Admin)만 백업을 열람하고 복원할 수 있습니다.');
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
    return refuse(`🔒 ${place}의 백업입니다. 그 캘린더의 대표님 기기에서 불러와 주세요.`, 'error');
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

function describe(
  name: string | undefined,
  bizNo: string | undefined,
  code: string | undefined,
  { events = [], clients = [] }: Partial<StoreLists>,
): string {
  const known = [name, bizNo ? `사업자번호 ${bizNo}` : code && `전용코드 ${code}`].filter(Boolean).join(', ');
  const count = (rows: readonly { is_deleted?: boolean }[]) => rows.filter((row) => !row.is_deleted).length;
  return `${known || '이름 없음'} — 일정·전표 ${count(events)}건 · 거래처 ${count(clients)}곳`;
}

/**
 * Where nothing in a backup says that it is this firm's, only the user can: another firm's books would be added to these.
 * Undefined when the user doesn't go on.
 */
export async function askWhose(snapshot: Partial<BackupSnapshot>): Promise<Whose | undefined> {
  // What is no backup is refused by the restore itself.
  const whose = isBackup(snapshot) ? findWhose(snapshot) : 'ours';
  if (whose === 'ours') return whose;
  const lists = listsIn(snapshot);
  const theirs = profileOf(lists.memos ?? []);
  const savedAt = snapshot.savedAt ? ` (${formatDateTimeKR(snapshot.savedAt)} 저장)` : '';
  const isOpen = whose === 'unproven';
  return askWhichWay({
    title: isOpen ? '우리 회사의 백업인가요?' : '다른 회사의 백업입니다',
    text: [
      `• 백업 파일${savedAt}: ${describe(theirs?.companyName, theirs?.bizNo, workspaceOfBackup(snapshot), lists)}`,
      `• 지금 이 캘린더: ${describe(knownFirmName(), getQuoteSupplierConfig().bizNo, workspaceOfLists(), state)}`,
      '',
      '다른 회사 자료로 가져오면 일정·메모·거래처가 이 캘린더의 장부에 더해집니다. 직원과 업체정보·설정은 들어오지 않습니다.',
    ].join('\n'),
    choices: { anothers: '다른 회사 자료로 가져오기', ...(isOpen && { ours: '우리 회사 자료입니다' }) },
    isEven: true,
  });
}
