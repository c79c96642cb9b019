import type { SaveOutcome } from './data/rows';
import { cloud } from './sync/transfer/client';
import { connectionStatus } from './sync/transfer/status';
import { showToast, type ToastKind } from './toast';

/**
 * Whoever saves in a basement must not believe that the office sees it already: a phone shows no other sign of it. That the
 * line is down is known only seconds later, so whatever the cloud hasn't confirmed is said to wait.
 */
export function noteOnWaiting(...outcomes: readonly SaveOutcome[]): string {
  if (!cloud.scoped || !outcomes.includes('on-device')) return '';
  return connectionStatus().connection === 'failed' ? ' (온라인 복구 시 자동 동기화)' : ' (전송 대기 중)';
}

/** Shows the message once every part of a change is stored. A failure has been reported by the store. */
export async function toastWhenSaved(
  outcomes: Promise<SaveOutcome> | readonly Promise<SaveOutcome>[],
  message: string,
  kind: ToastKind = 'success',
): Promise<void> {
  const reached = await Promise.all([outcomes].flat());
  if (!reached.includes('failed')) showToast(message + noteOnWaiting(...reached), kind);
}
