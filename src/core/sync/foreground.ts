/** Syncs when the page comes to the front, when the network returns, and periodically. */
import { command } from '../command';
import { showNews, showToast } from '../toast';
import { initSupabaseConnection } from './connect';
import { cloud, connectedSession, renewClientAfterFailedRefresh } from './transfer/client';
import { refreshFromCloud } from './transfer/pull';
import { connectionStatus, showSyncingByHand } from './transfer/status';

const OFFLINE = '⚠️ 오프라인 상태입니다. 인터넷 연결 후 다시 시도해 주세요.';
const NO_CLOUD =
  '☁️ 클라우드가 설정되지 않아 이 기기에만 저장됩니다. 설정하는 방법은 📘 설명서의 「8️⃣ QR연동·권한·백업」에 있습니다.';
const onlyHere = (count: number) =>
  `⚠️ 클라우드가 ${count}건을 받지 않아 이 기기에만 저장되어 있습니다. 그사이 권한이 바뀌었으면 대표님께 알려 주세요.`;
const MIN_INTERVAL = 1500;
const PERIOD = 95_000;

/** Sends and reads, over a new connection when there is none. */
async function syncNow(): Promise<boolean> {
  await renewClientAfterFailedRefresh();
  if (!connectedSession() || !cloud.channel) return initSupabaseConnection();
  // The client doesn't reopen a line that it closed itself, as it may after a sleep. An open one stays as it is.
  cloud.raw!.realtime.connect();
  return refreshFromCloud();
}

export const manualCloudSyncNow = command('manualCloudSyncNow', async (): Promise<boolean> => {
  showSyncingByHand(true);
  const isInSync = await syncNow().finally(() => showSyncingByHand(false));
  const { connection, refusedCount } = connectionStatus();
  if (!isInSync) showToast(connection === 'none' ? NO_CLOUD : OFFLINE, 'warn');
  // Other rows may wait, too: what was changed meanwhile is on its way.
  else if (refusedCount) showToast(onlyHere(refusedCount), 'warn');
  else showToast('🔄 클라우드 최신 일정과 동기화가 완료되었습니다.', 'success');
  return isInSync;
});

let lastRun = Number.NEGATIVE_INFINITY;

/** False also when it ran a moment ago. */
async function triggerForegroundSync(): Promise<boolean> {
  if (performance.now() - lastRun < MIN_INTERVAL) return false;
  lastRun = performance.now();
  return syncNow();
}

const TEXT_FIELDS =
  'textarea, input:not([type=checkbox], [type=radio], [type=range], [type=color], [type=file])';
const isTyping = () => {
  const focus = document.activeElement as HTMLElement | null;
  return Boolean(focus && (focus.matches(TEXT_FIELDS) || focus.isContentEditable));
};

async function onNetworkBack() {
  updateOnlineBannerState(true);
  if (!(await triggerForegroundSync())) return;
  const { refusedCount } = connectionStatus();
  if (refusedCount) showNews('network', onlyHere(refusedCount), 'warn');
  else showNews('network', '📶 네트워크 연결 복구 — 대기 일정을 자동 동기화했습니다.');
}

let isSetUp = false;

export const setupMobileSyncLifecycle = command('setupMobileSyncLifecycle', () => {
  if (isSetUp) return;
  isSetUp = true;
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') void triggerForegroundSync();
  });
  window.addEventListener('pageshow', () => void triggerForegroundSync());
  window.addEventListener('online', () => void onNetworkBack());
  window.addEventListener('offline', () => {
    updateOnlineBannerState();
    // The answer of a moment ago may still be read, and would leave the badge online. A cloud on this PC does answer.
    void refreshFromCloud();
  });
  setInterval(() => {
    // A window that is left with the cursor in a field would otherwise stay offline until somebody clicks elsewhere.
    const mayRun = !isTyping() || connectionStatus().connection !== 'online';
    if (document.visibilityState === 'visible' && cloud.scoped && mayRun) void triggerForegroundSync();
  }, PERIOD);
  updateOnlineBannerState();
});

const ensureNetStatusBanner = command('ensureNetStatusBanner', (): HTMLElement | undefined => {
  const present = document.getElementById('net-status-banner');
  if (present || !document.body) return present ?? undefined;
  const banner = document.createElement('div');
  banner.id = 'net-status-banner';
  banner.className = 'hidden';
  banner.setAttribute('role', 'status');
  banner.textContent = '📡 오프라인 상태 — 기기에 임시 저장되며 인터넷 연결 시 자동 동기화됩니다';
  document.body.append(banner);
  return banner;
});

export const updateOnlineBannerState = command('updateOnlineBannerState', (isBack = false) => {
  const isOffline = !navigator.onLine;
  ensureNetStatusBanner()?.classList.toggle('hidden', !isOffline);
  if (isOffline || !isBack) return;
  showNews('network', '✅ 인터넷이 다시 연결되었습니다! 최신 데이터를 자동 동기화합니다.', 'success');
  void refreshFromCloud();
});
