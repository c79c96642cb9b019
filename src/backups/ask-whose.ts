/** Where nothing in a backup says that it is this firm's, only the user can: another firm's books would be added to these. */
import { getQuoteSupplierConfig, knownFirmName } from '../books/profile';
import { state } from '../core/state';
import type { StoreLists } from '../core/types';
import { formatDateTimeKR } from '../core/values/dates';
import { askWhichWay } from '../ui';
import { findWhose, isBackup, listsIn } from './arriving';
import { profileOf } from './profile';
import { type BackupSnapshot, workspaceOfBackup, workspaceOfLists } from './snapshot';
import type { Whose } from './whose';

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

/** Undefined when the user doesn't go on. */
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
    choices: [
      { value: 'anothers', label: '다른 회사 자료로 가져오기' },
      ...(isOpen ? [{ value: 'ours' as const, label: '우리 회사 자료입니다' }] : []),
    ],
    isEven: true,
  });
}
