/** What the user of this window may do. Every screen, command and document asks here. */
import { userChanged } from '../app-events';
import { type Command, command } from '../command';
import { renderAll } from '../data/redraw';
import { readLocal, writeLocal } from '../device/local-storage';
import { slot } from '../slot';
import { state } from '../state';
import type { WorkspaceUser } from '../types';

export const LOCK_MODE = 'zodaz_finance_lock_mode';
const WINDOW_UNLOCK = 'zodaz_finance_session_unlocked';

/** The finance right by role or by the user's own flag, whatever this device's lock says. */
export const hasOfficeRights = ({ role, can_view_finance }: WorkspaceUser) =>
  role === 'admin' || role === 'manager' || can_view_finance === true;

export const isWindowUnlocked = () => globalThis.sessionStorage?.getItem(WINDOW_UNLOCK) === 'true';

/** Whether quotes, ledgers and amounts may be shown and changed now. `userChanged` fires when it changes. */
export const hasFinancePermission = command('hasFinancePermission', (): boolean => {
  if (isWindowUnlocked()) return true;
  if (readLocal(LOCK_MODE) === 'locked') return false;
  return !state.currentUser || hasOfficeRights(state.currentUser);
});

/** Asks for the PIN; `retry` runs once after the right one. */
export const financePrompt = slot<(reason?: string, retry?: () => unknown) => void>('promptFinanceUnlock');

/** `if (!requireFinance('…', () => sameCommand(id))) return;` Most commands get it from `financeCommands`. */
export function requireFinance(reason: string, retry?: () => unknown): boolean {
  if (hasFinancePermission()) return true;
  financePrompt(reason, retry);
  return false;
}

/** Declares commands that have this guard before anything else. */
export const financeCommands =
  (purpose: string) =>
  <A extends unknown[], R>(name: string, run: (...args: A) => R) => {
    const declared: Command<(...args: A) => R | undefined> = command(name, (...args: A) =>
      requireFinance(purpose, () => declared(...args)) ? run(...args) : undefined,
    );
    return declared;
  };

export const canManageUsers = command('canManageUsers', () => state.currentUser?.role === 'admin');

/** Call it after the user, the device's role or the finance lock has changed. */
export function announceRights(): void {
  userChanged.emit();
  renderAll();
}

/** `locked` overrides every role. `unlocked` grants nothing: the right follows the current user again. */
export const setFinanceLockMode = (mode: 'locked' | 'unlocked') => void writeLocal(LOCK_MODE, mode);

export const endWindowUnlock = () => globalThis.sessionStorage?.removeItem(WINDOW_UNLOCK);

export function lockFinance(): void {
  setFinanceLockMode('locked');
  endWindowUnlock();
}

/** Grants the right until this window is closed. Only for a caller that has checked a PIN. */
export function unlockFinance(): void {
  setFinanceLockMode('unlocked');
  globalThis.sessionStorage?.setItem(WINDOW_UNLOCK, 'true');
}
