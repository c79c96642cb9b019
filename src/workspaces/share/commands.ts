/** The share centre's choices, and what its buttons copy. Every link is built from the state at that moment. */
import { settings } from '#settings';
import { command } from '../../core/command';
import { hostBridge, isDesktop } from '../../core/host';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import { isLoggedOut } from '../../people/device-user';
import { copyTextSafe, copyWithFeedback, observable } from '../../ui';
import { presentWorkspace } from '../enter';
import {
  connectLink,
  type Guide,
  installerGuide,
  invitationText,
  type LinkRole,
  plainLink,
  shareGuide,
} from './invitations';

export const OFFICIAL_MOBILE_WEB_URL = settings.mobileWebUrl;
export const ORVIK_WIN_INSTALLER_URL = settings.windowsInstallerUrl;
const ORVIK_LANDING_URL = settings.landingUrl;

export const NO_INSTALLER = '설치파일 다운로드 주소가 설정되어 있지 않습니다.';
export const NO_LINK_BASE =
  '다른 기기에서 열 수 있는 접속 주소를 만들지 못했습니다. 네트워크 연결을 확인해 주세요.';
const COPY_FAILED = '복사 실패 — 링크를 직접 복사해 주세요.';

/** `pickedName` is empty for the role's default. */
export const shareChoice = observable({ isShown: false, role: 'staff' as LinkRole, pickedName: '' });

export const setWorkspaceQrRoleMode = command('setWorkspaceQrRoleMode', (mode: string) =>
  shareChoice.patch({ role: mode === 'admin' ? 'admin' : 'staff' }),
);

export const onWorkspaceQrStaffChange = command('onWorkspaceQrStaffChange', (name: string = '') =>
  shareChoice.patch({ pickedName: name.trim() }),
);

/** The desktop's page is a local file: its links lead to the web app, or without one to this PC's phone server. */
export async function linkBase(): Promise<string> {
  if (!isDesktop() && location.protocol.startsWith('http')) return location.origin + location.pathname;
  if (OFFICIAL_MOBILE_WEB_URL) return OFFICIAL_MOBILE_WEB_URL;
  const server = await hostBridge()?.getLocalMobileUrl?.();
  return server?.ok ? server.url : '';
}

/** Empty for staff whom nobody has picked: many may scan the same code, and each device asks for the name. */
export function linkUserName(): string {
  const { role, pickedName } = shareChoice.get();
  if (pickedName || role === 'staff') return pickedName;
  return (!isLoggedOut() && state.currentUser?.name) || '관리자';
}

export const connectUrlOn = (base: string) =>
  connectLink(base, presentWorkspace(), linkUserName(), shareChoice.get().role);

/** Whoever is invited may do what staff may, which a viewer hasn't to give. */
export const mayInvite = () => state.currentUser?.role !== 'viewer';
export const whyNoInvitation = () =>
  isLoggedOut()
    ? '로그인한 직원이 없어 초대할 수 없습니다. 위쪽의 [로그인 필요]를 눌러 로그인해 주세요.'
    : '뷰어(Viewer) 권한은 직원이나 다른 기기를 초대할 수 없습니다. 대표님께 링크를 받아 주세요.';

const withBase = (use: (base: string) => Promise<unknown>) => async (): Promise<void> => {
  if (!mayInvite()) return showToast(whyNoInvitation(), 'warn');
  const base = await linkBase();
  if (base) await use(base);
  else showToast(NO_LINK_BASE, 'warn');
};

/** Where the clipboard refuses, the toast shows what matters, to be read off. */
async function copyOrShow(text: string, success: string, fallback: string): Promise<void> {
  if (await copyTextSafe(text)) showToast(success, 'success');
  else showToast(fallback);
}

export const copyShareLink = withBase((base) =>
  copyWithFeedback(plainLink(base, presentWorkspace()), {
    toast: `🔗 팀원·모바일 공유 링크가 복사되었습니다! (${state.workspaceId})`,
  }),
);

export const copyInvitation = withBase((base) =>
  copyOrShow(
    invitationText(base, presentWorkspace()),
    '💻 다른 PC·팀원 연동 코드 및 초대 안내문이 복사되었습니다! (Ctrl+V)',
    `회사 전용코드: ${state.workspaceId}`,
  ),
);

const LINK_COPIED: Record<LinkRole, string> = {
  staff:
    '📋 [👷 직원 공유용 (매출·견적 숨김)] PC·모바일 공유 링크가 복사되었습니다! 카톡에 붙여넣어 보내세요.',
  admin: '📋 [👑 대표·관리자용 (전체열람)] 공유 링크가 복사되었습니다!',
};

export const copyMobileConnectUrl = command(
  'copyMobileConnectUrl',
  withBase((base) => {
    const url = connectUrlOn(base);
    return copyOrShow(url, LINK_COPIED[shareChoice.get().role], `접속 주소: ${url}`);
  }),
);

const copyGuide = (write: (guide: Guide) => string, toast: string) =>
  withBase((base) => {
    const text = write({
      workspace: presentWorkspace(),
      role: shareChoice.get().role,
      connectUrl: connectUrlOn(base),
      installerUrl: ORVIK_WIN_INSTALLER_URL,
      landingUrl: ORVIK_LANDING_URL,
    });
    return copyWithFeedback(text, { toast, failure: COPY_FAILED });
  });

export const copyWorkspaceShareGuide = command(
  'copyWorkspaceShareGuide',
  copyGuide(
    shareGuide,
    ORVIK_WIN_INSTALLER_URL
      ? '💬 직원 카톡 전송용 안내문 (자동연결 링크 + PC 설치파일 다운로드 링크 포함)이 복사되었습니다!'
      : '💬 직원 카톡 전송용 안내문 (자동연결 링크 포함)이 복사되었습니다!',
  ),
);

const withInstaller = (use: () => Promise<unknown>) => async (): Promise<void> => {
  if (ORVIK_WIN_INSTALLER_URL) await use();
  else showToast(NO_INSTALLER, 'warn');
};

export const copyWindowsInstallerKakaoGuide = command(
  'copyWindowsInstallerKakaoGuide',
  withInstaller(
    copyGuide(
      installerGuide,
      '💬 직원 PC 설치파일 다운로드 링크 + 회사 전용코드 카톡 안내문이 복사되었습니다!',
    ),
  ),
);

export const copyWindowsInstallerUrl = command(
  'copyWindowsInstallerUrl',
  withInstaller(() =>
    copyWithFeedback(ORVIK_WIN_INSTALLER_URL, {
      toast: '🪟 Windows PC 설치파일 다운로드 링크가 복사되었습니다! 카톡에 붙여넣어 보내세요.',
      failure: COPY_FAILED,
    }),
  ),
);

export const openWindowsInstallerDownload = command(
  'openWindowsInstallerDownload',
  withInstaller(async () => {
    const reply = await hostBridge()?.openExternalUrl?.(ORVIK_WIN_INSTALLER_URL);
    if (!reply) window.open(ORVIK_WIN_INSTALLER_URL, '_blank', 'noopener');
    else if (!reply.ok) showToast(`설치파일 주소를 열지 못했습니다: ${reply.error}`, 'error');
  }),
);

// The share box is drawn from the state: asking for a refresh only redraws it.
for (const name of ['populateWorkspaceQrStaffOptions', 'updateWorkspacePwaInstallUi']) {
  command(name, () => shareChoice.patch({}));
}
