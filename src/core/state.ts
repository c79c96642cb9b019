import type { AppConfig } from '../../main/config-types';
import type { PendingDelete, StoreLists, WorkspaceUser } from './types';
import { today } from './values/dates';

export type ViewMode = 'month' | '2weeks' | 'week' | 'day';

export interface State extends StoreLists {
  config: Partial<AppConfig>;
  workspaceId: string;
  workspaceName: string;
  workspacePasscode: string;
  currentUser: WorkspaceUser | null;
  currentYear: number;
  currentMonth: number;
  selectedDate: string;
  viewMode: ViewMode;
  theme: string;
  memoScope: string;
  scopeFilter: 'all' | 'shared' | 'personal';
  searchQuery: string;
  backups: unknown[];
  pcNotifiedKeys: Set<string>;
  lastAutoBackupDate: string;
  pendingDeletes: PendingDelete[];
  selectedPostitColor?: string;
  lastDmRecipient?: string;
  isPositionLocked?: boolean;
}

/** The workspace in memory. Features change its rows through `rows.ts`. */
export const state: State = {
  config: {},
  workspaceId: 'my-desk',
  workspaceName: '내 달력',
  workspacePasscode: '',
  currentUser: null,
  currentYear: new Date().getFullYear(),
  currentMonth: new Date().getMonth(),
  selectedDate: today(),
  viewMode: 'month',
  theme: 'studio_minimal',
  memoScope: 'work',
  scopeFilter: 'all',
  searchQuery: '',
  users: [],
  events: [],
  memos: [],
  clients: [],
  emailLogs: [],
  auditLogs: [],
  backups: [],
  pcNotifiedKeys: new Set(),
  lastAutoBackupDate: '',
  pendingDeletes: [],
};

(globalThis as { state?: State }).state = state;

export const getCurrentUser = (): WorkspaceUser | undefined => state.currentUser ?? state.users[0];
