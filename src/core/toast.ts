import { command } from './command';
import { withoutShortcuts } from './device/touch';

export type ToastKind = 'info' | 'success' | 'warn' | 'error';

/** A sentence is read in this time. */
const SHORT = 40;

/** A short message at the bottom right, for four seconds and more if it is long; calls don't replace each other's. */
export const showToast = command('showToast', (message: string, kind: ToastKind = 'info') => {
  const area = globalThis.document?.getElementById('toast-container');
  if (!area) return;
  const toast = document.createElement('div');
  toast.className = `toast toast-${kind}`;
  toast.setAttribute('role', kind === 'error' ? 'alert' : 'status');
  toast.textContent = withoutShortcuts(message);
  area.append(toast);
  setTimeout(() => toast.remove(), 4000 + 60 * Math.max(0, message.length - SHORT));
});
