/*
 * Writes the current user's name, role and colour into the page's header elements, then has the
 * tabs adjusted to that user's rights.
 */
import { command } from '../core/command';
import { state } from '../core/state';
import { rememberedUser } from '../core/workspaces';
import { safeColor } from './colors';
import { applyTabRights } from './tabs';

const setText = (id: string, text: string) => {
  const element = document.getElementById(id);
  // Skips elements that aren't in the page, and leaves an unchanged text alone to spare the
  // document a needless change.
  if (element && element.textContent !== text) element.textContent = text;
};

/** Shows who works here. Until somebody logs in, it is whoever did last on this device. */
export const renderCurrentUserHeader = command('renderCurrentUserHeader', () => {
  // The remembered user goes into the shared state, so `applyTabRights` below judges by that role
  // too.
  state.currentUser ??= rememberedUser();
  const user = state.currentUser;
  if (!user) return;
  setText('current-user-name', `${user.name} (${user.department || '일반'})`);
  setText('current-user-role', user.role.toUpperCase());
  setText('m-user-short-name', user.name);
  for (const id of ['current-user-dot', 'm-user-dot']) {
    document.getElementById(id)?.style.setProperty('background', safeColor(user.color, '#38bdf8'));
  }
  applyTabRights();
});
