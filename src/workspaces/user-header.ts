/*
 * Writes the current user's name, department, role and colour into the header, and does nothing
 * when these are as last shown.
 */
import { safeColor } from '../core/colors';
import { command } from '../core/command';
import { state } from '../core/state';
import { rememberedUser } from './api';

/**
 * An element that isn't on the page is passed over.
 */
const setText = (id: string, text: string) => document.getElementById(id)?.replaceChildren(text);

let shown = '';

/** Shows who works here. Until somebody logs in, it is whoever did last on this device. */
export const renderCurrentUserHeader = command('renderCurrentUserHeader', () => {
  state.currentUser ??= rememberedUser();
  const user = state.currentUser;
  if (!user) return;
  const { name, department, role, color } = user;
  // Every value shown has to be in this key, or a change to it alone wouldn't be drawn.
  const now = [name, department, role, color].join('\n');
  if (now === shown) return;
  shown = now;
  setText('current-user-name', `${name} (${department || '일반'})`);
  setText('current-user-role', role.toUpperCase());
  document.getElementById('current-user-dot')?.style.setProperty('background', safeColor(color, '#38bdf8'));
});
