/** A calendar whose data is gone looks like a new one: whoever has backups on this PC learns of them there. */
import { cloudReloaded } from '../core/app-events';
import { hostBridge } from '../core/host';
import { state } from '../core/state';
import { buildClient } from '../core/sync';
import { formatDateYMD } from '../core/values/dates';
import { switchTab } from '../shell/navigation';
import { started } from '../shell/start-up';
import { confirmAction } from '../ui';
import { listsIn } from './arriving';
import { hasWork } from './whose';

async function offerBackups(): Promise<void> {
  if (hasWork(state)) return;
  // Whoever is asked whether this PC goes on with that one's data gets them with it.
  if ((await hostBridge()?.findFormerPcs?.())?.length) return;
  // The daily backups of an empty calendar are small.
  const files = (await hostBridge()?.listBackups?.()) ?? [];
  const [fullest] = files.toSorted((a, b) => b.size - a.size);
  const read = fullest && (await hostBridge()?.readBackup?.(fullest.fileName));
  if (!read?.ok || !hasWork(listsIn(Object(read.data))) || hasWork(state)) return;
  const isWanted = await confirmAction({
    title: '📦 이 PC에 백업이 있습니다',
    text: `캘린더는 비어 있지만 ${formatDateYMD(files[0]!.createdAt)}까지의 백업이 남아 있습니다. 자료가 사라졌다면 백업에서 되살릴 수 있습니다.`,
    confirmLabel: '백업 보기',
  });
  if (isWanted) switchTab('audit');
}

/** Once for each start, after the cloud's rows have come. */
export async function offerBackupsWhenEmpty(): Promise<void> {
  await started;
  if (!buildClient()) return offerBackups();
  const stop = cloudReloaded.on(() => {
    stop();
    void offerBackups();
  });
}
