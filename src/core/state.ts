import type { AppConfig } from '../../main/config-types';
import { keepFields, observable } from './observable';
import type { PendingDelete, StoreLists, WorkspaceUser } from './types';
import { holds } from './user/desk';
import { today } from './values/dates';

export type ViewMode = 'month' | '2weeks' | 'week' | 'day';

/** What the calendar shows. */
export interface CalendarView {
  currentYear: number;
  /** 0 to 11 */
  currentMonth: number;
  selectedDate: string;
  viewMode: ViewMode;
  scopeFilter: 'all' | 'shared' | 'personal';
  searchQuery: string;
  /** The kind of work that was chosen above the calendar. It holds while its name is the search text. */
  chosenKind: string;
}

export interface State extends StoreLists, CalendarView {
  config: Partial<AppConfig>;
  workspaceId: string;
  workspaceName: string;
  workspacePasscode: string;
  currentUser: WorkspaceUser | null;
  theme: string;
  memoScope: string;
  backups: unknown[];
  lastAutoBackupDate: string;
  pendingDeletes: PendingDelete[];
  selectedPostitColor?: string;
  lastDmRecipient?: string;
  isPositionLocked?: boolean;
}

/** Screens that show it follow it; everybody else reads and assigns its fields on `state`. */
export const calendarView = observable<CalendarView>({
  currentYear: new Date().getFullYear(),
  currentMonth: new Date().getMonth(),
  selectedDate: today(),
  viewMode: 'month',
  scopeFilter: 'all',
  searchQuery: '',
  chosenKind: '',
});
holds([keepFields(calendarView, 'searchQuery')]);

/** The workspace in memory. Features change its rows through `rows.ts`. */
export const state = {
  config: {},
  workspaceId: 'my-desk',
  workspaceName: '내 달력',
  workspacePasscode: '',
  currentUser: null,
  theme: 'studio_minimal',
  memoScope: 'work',
  users: [],
  events: [],
  memos: [],
  clients: [],
  emailLogs: [],
  auditLogs: [],
  backups: [],
  lastAutoBackupDate: '',
  pendingDeletes: [],
} as unknown as State;

for (const field of Object.keys(calendarView.get()) as (keyof CalendarView)[]) {
  Object.defineProperty(state, field, {
    enumerable: true,
    get: () => calendarView.get()[field],
    set(value) {
      if (value !== calendarView.get()[field]) calendarView.patch({ [field]: value });
    },
  });
}

(globalThis as { state?: State }).state = state;

export const getCurrentUser = (): WorkspaceUser | undefined => state.currentUser ?? state.users[0];
