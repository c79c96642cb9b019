/** The firm's name, which stands on all its devices and in its invitations. An administrator names it, and corrects that. */
import { saveHostConfig } from '../core/host';
import { refuse } from '../core/refuse';
import { state } from '../core/state';
import { buildClient, recordAudit } from '../core/sync';
import { applyWorkspaceName } from '../core/sync/connect';
import { isAdminsDevice } from '../core/sync/transfer/owner';
import { showToast } from '../core/toast';
import { canManageUsers } from '../core/user/rights';
import { finishBeforeLeaving } from '../core/user/work-under-way';
import { showCustomInputModal } from '../ui';
import { nameWorkspace, reasonOf } from './cloud';

/** Whether the firm has this name now; else the user has been told why not. */
export async function nameFirm(name: string): Promise<boolean> {
  const { workspaceId: code, workspaceName: former } = state;
  if (!canManageUsers() || !isAdminsDevice())
    return refuse('👑 회사 캘린더 이름은 대표/관리자가 PIN 번호로 로그인한 기기에서 고칩니다.');
  try {
    if (buildClient()) await finishBeforeLeaving(nameWorkspace(code, name));
  } catch (error) {
    return refuse(`회사 캘린더 이름을 고치지 못했습니다. ${reasonOf(error)}`, 'error');
  }
  applyWorkspaceName(name);
  void saveHostConfig({ workspaceName: name });
  void recordAudit('UPDATE', 'system', 'workspace', `회사 캘린더 이름 변경: ${former} → ${name}`);
  return true;
}

export async function askForFirmName(): Promise<void> {
  const text =
    '직원들의 화면과 초대장에 나오는 이름입니다. 다른 기기에는 다음에 켤 때 바뀝니다. 견적서의 상호는 [환경·메일 설정]에서 고칩니다.';
  const typed = await showCustomInputModal('🏢 회사 캘린더 이름', text, state.workspaceName);
  const name = typed?.trim();
  if (!name || name === state.workspaceName || !(await nameFirm(name))) return;
  showToast(`🏢 회사 캘린더 이름을 '${name}'(으)로 고쳤습니다.`, 'success');
}
