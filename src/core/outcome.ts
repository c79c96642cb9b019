import type { SaveOutcome } from './rows';
import { showToast, type ToastKind } from './toast';

/** Shows the message once every part of a change is stored. A failure has been reported by the store. */
export async function toastWhenSaved(
  outcomes: Promise<SaveOutcome> | readonly Promise<SaveOutcome>[],
  message: string,
  kind: ToastKind = 'success',
): Promise<void> {
  if (!(await Promise.all([outcomes].flat())).includes('failed')) showToast(message, kind);
}
