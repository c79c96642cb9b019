import { state } from '../state';
import type { CalendarEvent, Role, WorkspaceUser } from '../types';

/** What each role is called in the users table, the login list and the user modal. */
export const ROLES: Record<Role, { table: string; login: string; option: string }> = {
  admin: {
    table: '👑 대표/관리자 (Admin)',
    login: '👑대표/관리자',
    option: '👑 대표 / 관리자 (매출·견적 전체 권한)',
  },
  manager: {
    table: '💼 매니저/경리 (견적·매출 권한)',
    login: '💼매니저(매출권한)',
    option: '💼 매니저 / 경리 (일정 + 견적·거래명세서·매출 권한)',
  },
  staff: {
    table: '👷 일반직원 (일정·현장 공유)',
    login: '👷일반직원(일정전용)',
    option: '👷 일반직원 / 시공팀 (일정·현장만 공유 / 매출·견적 숨김)',
  },
  viewer: {
    table: '👀 뷰어 (일정 열람전용)',
    login: '👀뷰어',
    option: '👀 뷰어 (일정 열람 전용 / 매출·견적 숨김)',
  },
};

export const activeUsers = () => state.users.filter((user) => user.is_active !== false);
/** Whether somebody of this name works for the firm. */
export const isMember = (called: string) => activeUsers().some(({ name }) => name === called);

/** Who does a job; who entered it where nobody was chosen. */
export const attendeesOf = ({ attendees = [], owner_name }: CalendarEvent): string[] => {
  const names = attendees.flatMap((id) => state.users.find((user) => user.id === id)?.name ?? []);
  return names.length || !owner_name ? names : [owner_name];
};

export const departmentOf = (user: WorkspaceUser) => user.department || '일반';
