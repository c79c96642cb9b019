/** What the user of this window may do. Every screen, command and document asks here. */
import { command } from './command';
import { readLocal } from './local-storage';
import { slot } from './slot';
import { state } from './state';
import type { WorkspaceUser } from './types';

export const hasOfficeRights = ({ role, can_view_finance }: WorkspaceUser) =>
  role === 'admin' || role === 'manager' || can_view_finance === true;

/** Whether quotes, ledgers and amounts may be shown and changed now. `userChanged` fires when it changes. */
export const hasFinancePermission = command('hasFinancePermission', (): boolean => {
  if (globalThis.sessionStorage?.getItem('zodaz_finance_session_unlocked') === 'true') return true;
  if (readLocal('zodaz_finance_lock_mode') === 'locked') return false;
  return !state.currentUser || hasOfficeRights(state.currentUser);
});

/** Asks for the PIN; `retry` runs once after the right one. */
export const financePrompt = slot<(reason?: string, retry?: () => unknown) => void>('promptFinanceUnlock');

/** The guard of a money command: `if (!requireFinance('…', () => sameCommand(id))) return;` */
export function requireFinance(reason: string, retry?: () => unknown): boolean {
  if (hasFinancePermission()) return true;
  financePrompt(reason, retry);
  return false;
}
