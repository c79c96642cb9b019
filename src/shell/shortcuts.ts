/*
 * Runs the shortcuts that features contribute, whether the key was pressed in the page or the host
 * reported it. The list is gathered anew at each press, so nothing is kept here between presses.
 */
import { command } from '../core/command';
import { hostBridge } from '../core/host';
import { contributed } from './contributions';

const allShortcuts = () => contributed(({ shortcuts }) => shortcuts);

const triggerShortcutAction = command('triggerShortcutAction', (action: string) => {
  allShortcuts()
    .find((shortcut) => shortcut.action === action)
    ?.run();
});

function onKeyDown(event: KeyboardEvent) {
  const modifiers = [
    (event.ctrlKey || event.metaKey) && 'Ctrl',
    event.altKey && 'Alt',
    event.shiftKey && 'Shift',
  ];
  // The modifiers have a fixed order, so `keys` must be written in it: Shift, Ctrl and S give
  // `Ctrl+Shift+KeyS`. Cmd counts as Ctrl.
  const pressed = [...modifiers.filter(Boolean), event.code].join('+');
  const shortcut = allShortcuts().find(({ keys, when }) => keys === pressed && (when?.() ?? true));
  // Leaves before `preventDefault`, so that the key still types into the field.
  if (!shortcut || (shortcut.notWhileTyping && document.activeElement?.matches(':read-write'))) return;
  event.preventDefault();
  if (shortcut.action) triggerShortcutAction(shortcut.action);
  else shortcut.run();
}

export function listenForShortcuts() {
  window.addEventListener('keydown', onKeyDown);
  // A locked page hears no keys, but the system's own shortcuts reach it.
  hostBridge()?.onGlobalShortcut?.((action) => {
    if (!document.querySelector('.page-cover')) triggerShortcutAction(action);
  });
}
