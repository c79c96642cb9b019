/** What the cloud's database answers about workspaces. Each throws when it can't be asked. */
import { state } from '../core/state';
import { callCloud, messageOf, recordAudit } from '../core/sync';

export const workspaceExists = (code: string) => callCloud<boolean>('workspace_exists', { code });

export const nameWorkspace = (code: string, name: string) =>
  callCloud<string>('name_workspace', { code, new_name: name, corrects: true });

/** The present passcode, for an administrator who has entered it or his PIN since it was set; else null. */
export const readPasscode = (code: string) => callCloud<string | null>('workspace_passcode', { code });

export async function setPasscode(code: string, passcode: string): Promise<void> {
  await callCloud<void>('set_workspace_passcode', { code, new_passcode: passcode });
  const change = passcode ? '회사 전용코드 비밀번호 변경' : '회사 전용코드 비밀번호 해제';
  if (code === state.workspaceId) void recordAudit('UPDATE', 'system', 'passcode', change);
}

/** What went wrong, for the user: of a line that is dead the client library tells in English. */
export function reasonOf(error: unknown): string {
  const { code, name } = error as { code?: string; name?: string };
  return code === '' || name === 'AuthRetryableFetchError'
    ? '클라우드 서버에 연결할 수 없습니다. 인터넷 연결을 확인한 뒤 다시 시도해 주세요.'
    : messageOf(error);
}
