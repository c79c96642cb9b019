import type { SaveOutcome } from './data/rows';
import { connectionStatus } from './sync/transfer/status';
import { showToast, type ToastKind } from './toast';

/** Whoever saves in a basement must not believe that the office sees it already: a phone shows no other sign of it. */
export const noteOnWaiting = (...outcomes: readonly SaveOutcome[]): string =>
  outcomes.includes('on-device') && connectionStatus().connection === 'failed'
    ? ' (온라인 복구 시 자동 동기화)'
    : '';

/** Shows the message once every part of a change is stored. A failure has been reported by the store. */
export async function toastWhenSaved(
  outcomes: Promise<SaveOutcome> | readonly Promise<SaveOutcome>[],
  message: string,
  kind: ToastKind = 'success',
): Promise<void> {
  const reached = await Promise.all([outcomes].flat());
  if (!reached.includes('failed')) showToast(message + noteOnWaiting(...reached), kind);
}
