import { hostBridge } from '../../core/host';
import { showToast } from '../../core/toast';

/** Opens a web page in the user's browser, which learns nothing of this page. False, with a message, if it can't. */
export async function openLink(url: string): Promise<boolean> {
  const reply = await hostBridge()
    ?.openExternalUrl?.(url)
    .catch(() => undefined);
  if (!reply) window.open(url, '_blank', 'noopener,noreferrer');
  else if (!reply.ok) showToast(`주소를 열지 못했습니다: ${reply.error}`, 'error');
  return reply?.ok ?? true;
}
