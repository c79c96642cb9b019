/** Installing the page as an app, where it runs in a browser. */
import { command } from '../../core/command';
import { isDesktop } from '../../core/host';
import { showToast } from '../../core/toast';
import { observable } from '../../ui';

interface InstallPrompt extends Event {
  prompt(): Promise<unknown>;
  userChoice: Promise<{ outcome: string }>;
}

/** The browser's offer, held back until the user presses the button. */
export const heldInstallPrompt = observable<InstallPrompt | null>(null);

const BROWSERS = [
  {
    token: 'Whale',
    badge: '네이버 웨일: 우측 [⋮] → 앱 → 설치',
    hint: '🐳 네이버 웨일 우측 상단 [⋮] 메뉴 → [앱] → [이 사이트를 앱으로 설치]를 눌러주세요!',
  },
  {
    token: 'Edg/',
    badge: '엣지: 우측 [⋯] → 앱 → 설치',
    hint: '🌐 엣지 우측 상단 [⋯] 메뉴 → [앱] → [이 사이트를 앱으로 설치]를 눌러주세요!',
  },
  {
    token: '',
    badge: '크롬: 우측 [⋮] → 전송, 저장 및 공유 → 앱 설치',
    hint: '🌐 크롬 주소창 우측 [앱 설치] 아이콘 또는 [⋮] → [전송, 저장 및 공유] → [페이지를 앱으로 설치]를 눌러주세요!',
  },
];

export const INSTALL_PLACES = BROWSERS.map(({ badge }) => badge);

const thisBrowser = () => BROWSERS.find(({ token }) => navigator.userAgent.includes(token))!;
const isInstalledApp = () => matchMedia('(display-mode: standalone)').matches;

export function installStatus(): { badge: string; button: string; tone: 'success' | 'warn' } {
  const ready = (badge: string, button: string) => ({ badge, button, tone: 'success' as const });
  if (isDesktop())
    return ready('윈도우 설치판 실행중', '✅ 이 PC는 이미 윈도우 누브라 설치판으로 실행 중입니다');
  if (isInstalledApp()) return ready('앱 설치 완료됨', '✅ 이미 바탕화면 앱 모드로 실행 중입니다');
  if (heldInstallPrompt.get())
    return ready('⚡ 1클릭 즉시 설치 가능', '📥 클릭 한 번으로 지금 이 PC에 앱 설치하기');
  return { badge: thisBrowser().badge, button: '📥 바탕화면 앱 설치 안내 / 바로 설치 시도', tone: 'warn' };
}

export const triggerWorkspacePwaInstall = command('triggerWorkspacePwaInstall', async (): Promise<void> => {
  if (isDesktop()) {
    return showToast(
      '✅ 현재 PC는 이미 윈도우 누브라 설치판입니다! 다른 직원 PC에는 위 [공유 링크 복사]를 카톡으로 보내주세요.',
    );
  }
  if (isInstalledApp()) return showToast('✅ 이미 바탕화면 앱으로 설치되어 실행 중입니다!', 'success');
  const offer = heldInstallPrompt.get();
  // An offer can be shown only once; after that the browser's own menu is the way.
  const choice = await offer?.prompt().then(
    () => offer.userChoice,
    () => undefined,
  );
  heldInstallPrompt.set(null);
  if (!choice) showToast(thisBrowser().hint);
  else if (choice.outcome === 'accepted')
    showToast('🚀 바탕화면 앱 설치가 시작되었습니다! 잠시 후 바탕화면 아이콘을 확인해 주세요.', 'success');
  else showToast('설치가 취소되었습니다. 언제든 다시 눌러 설치할 수 있습니다.');
});

export function initWorkspacePwaInstaller(): void {
  if (isDesktop() || !location.protocol.startsWith('http')) return;
  // Not in index.html: the desktop's page is a local file, for which a manifest is an error.
  document.head.append(
    Object.assign(document.createElement('link'), { rel: 'manifest', href: 'manifest.json' }),
  );
  window.addEventListener('beforeinstallprompt', (offer) => {
    offer.preventDefault();
    heldInstallPrompt.set(offer as InstallPrompt);
  });
  window.addEventListener('appinstalled', () => {
    heldInstallPrompt.set(null);
    showToast('✅ 누브라 AI 비서가 이 PC 바탕화면 앱으로 설치되었습니다!', 'success');
  });
  window.addEventListener('load', () => {
    // Only a secure context has service workers.
    navigator.serviceWorker
      ?.register('sw.js')
      .catch((error) => console.warn('Service worker not registered:', error));
  });
}
