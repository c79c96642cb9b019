/** Whether a note or chat message that was written here has left this device. */
import { rowsAccepted } from '../../core/app-events';
import { addRow, findRow, type SaveOutcome } from '../../core/data/rows';
import { emitter } from '../../core/emitter';
import { cloud } from '../../core/sync';
import { showToast } from '../../core/toast';
import type { Memo } from '../../core/types';
import { sentAt } from './message';

/** A message has been found to wait, or has left. */
export const deliveryChanged = emitter();
rowsAccepted.on(({ table }) => void (table === 'cal_memos' && deliveryChanged.emit()));

/** For as long, a message is on its way. */
const ON_ITS_WAY_MS = 1500;
const knownToWait = new Set<string>();

/** Without a cloud, all members use this device. */
export function isWaiting(memo: Memo): boolean {
  const hasLeft = cloud.scoped === null || !memo._pendingSync || memo._base !== undefined;
  return !hasLeft && (knownToWait.has(memo.id) || Date.now() - sentAt(memo) > ON_ITS_WAY_MS);
}

/** The message is shown at once. `success` is said when it has been sent. */
export async function deliver(message: Memo, success?: string): Promise<SaveOutcome> {
  const outcome = await addRow('cal_memos', message);
  // The store has shown its error.
  if (outcome === 'failed') return outcome;
  if (outcome === 'on-device') knownToWait.add(message.id);
  const stored = findRow('cal_memos', message.id);
  const waits = stored !== undefined && isWaiting(stored);
  if (waits) deliveryChanged.emit();
  if (!success) return outcome;
  if (waits) showToast('📡 아직 보내지 못했습니다. 인터넷에 연결되면 자동으로 전송됩니다.', 'warn');
  else showToast(success, 'success');
  return outcome;
}
