/** The maker's notice to a firm: one text in the row of its workspace, shown as a bar under the title bar. */
import { readLocal, writeLocal } from '../../core/device/local-storage';
import { watchFirm } from '../../core/store';
import { observable } from '../../ui';
import { getIdentity } from '../identity';
import { makerCloud, type Row, sharedRead } from '../maker';

const DISMISSED = 'zodaz_dismissed_direct_notice';

export const directNotice = observable<{ text: string; stamp: string } | undefined>(undefined);

function fillDirectNotice(row: Row): void {
  const text = String(row['direct_notice'] ?? '').trim();
  const stamp = `${row['direct_notice']}_${row['direct_notice_at']}`;
  directNotice.set(text && stamp !== readLocal(DISMISSED) ? { text, stamp } : undefined);
}

export const fetchDirectNotice = sharedRead(async () => {
  const isHere = watchFirm();
  const { workspaceId } = getIdentity();
  const { data } =
    (await makerCloud()
      ?.from('tq_workspaces')
      .select('direct_notice, direct_notice_at')
      .eq('workspace_id', workspaceId)
      .maybeSingle()) ?? {};
  if (data && isHere()) fillDirectNotice(data);
});

export function hideDirectNotice(): void {
  const shown = directNotice.get();
  if (!shown) return;
  writeLocal(DISMISSED, shown.stamp);
  directNotice.set(undefined);
}

/** Takes it down for the whole firm. */
export async function clearDirectNotice(): Promise<void> {
  const { workspaceId } = getIdentity();
  if (!workspaceId) return;
  await makerCloud()?.from('tq_workspaces').update({ direct_notice: '' }).eq('workspace_id', workspaceId);
}
