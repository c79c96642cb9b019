import { command } from '../../core/command';
import { hostBridge } from '../../core/host';
import { showToast } from '../../core/toast';
import { copyTextSafe } from '../../ui/files/clipboard';

/** Opens a job's folder in the file manager. A browser can't, and copies the path instead. */
export const openWorkFolderPath = command('openWorkFolderPath', async (text: string | undefined) => {
  const path = text?.trim();
  if (!path) return showToast('연결된 작업 폴더 경로가 없습니다.', 'warn');
  const result = await hostBridge()?.openWorkFolder?.(path);
  if (result?.ok) showToast(`📂 작업 폴더를 열었습니다: ${path}`);
  else if (result?.canceled) return;
  else if (result) showToast(`폴더 열기 오류: ${result.error || '경로를 확인해 주세요.'}`, 'error');
  else if (await copyTextSafe(path))
    showToast(`📂 폴더 경로가 복사되었습니다 (탐색기 주소창에 붙여넣기): ${path}`);
  else showToast('클립보드 복사에 실패했습니다.', 'error');
});
