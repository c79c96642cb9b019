/** The program's update as the page sees it: find a newer release, have it installed, start anew. */

import { settings } from '#settings';
import type { FileMap, OtaRelease } from '../../main/channels';
import { cmpOtaSemver } from '../../main/update/version';
import { channelOpened } from '../core/app-events';
import { command } from '../core/command';
import { readLocal, removeLocal, writeLocal } from '../core/device/local-storage';
import { fetchWithTimeout } from '../core/fetch';
import { hostBridge } from '../core/host';
import { _flushSaveStoreLocallyNow } from '../core/store';
import { cloud, initSupabaseConnection, messageOf } from '../core/sync';
import { showNews, showToast, type ToastKind } from '../core/toast';
import { pause } from '../core/values/pause';
import type { TitleBarButton } from '../shell/feature';
import { isPageInUse, untilUnused, watchTyping, whatIsWaitedFor } from './in-use';
import { drawUpdateOverlay, hideUpdateOverlay, showUpdateOverlay } from './overlay';

const CONFIRMED_VERSION = 'zodaz_ota_version';
const JUST_UPDATED = 'zodaz_ota_just_updated';
const LAST_ATTEMPT = 'zodaz_ota_last_attempt';
/** The release that couldn't be installed here, such as into a folder that may only be read. */
const FAILED_VERSION = 'zodaz_ota_failed_version';

const page = globalThis as {
  /** The version that this page load runs. */
  __BOOT_RENDERER_VERSION__?: string;
  /** A web build may name its own version. */
  __APP_BUILD_VERSION__?: unknown;
  __otaPeriodicBound?: boolean;
};

const logNotice = (error: unknown) => console.warn('OTA check notice:', messageOf(error));

/** A source either has what was asked for, or answers that it has none, or doesn't answer. */
type Answer<T> = T | 'none' | 'no answer';
const found = <T>(answer: Answer<T>): answer is T => answer !== 'none' && answer !== 'no answer';

async function readJson<T>(address: string, timeoutMs: number): Promise<Answer<T>> {
  try {
    const response = await fetchWithTimeout(address, { cache: 'no-store' }, timeoutMs);
    if (response.status === 404) return 'none';
    return response.ok ? await response.json() : 'no answer';
  } catch {
    return 'no answer';
  }
}

/** The release row of the cloud, for days on which the update host is away. */
async function readReleaseRow(columns: string): Promise<Answer<Partial<OtaRelease>>> {
  if (!cloud.raw) return 'no answer';
  const query = cloud.raw.from('tq_app_releases').select(columns).eq('id', 'zodaz_latest').limit(1);
  const { data, error } = await query;
  if (error) return 'no answer';
  return (data[0] as Partial<OtaRelease> | undefined) ?? 'none';
}

const isRelease = (answer: Answer<Partial<OtaRelease>>): answer is OtaRelease =>
  found(answer) && Boolean(answer?.version);

async function findRelease(): Promise<Answer<OtaRelease>> {
  const manifest = settings.updateBaseUrl
    ? await readJson<OtaRelease>(`${settings.updateBaseUrl}/ota-meta.json?t=${Date.now()}`, 6000)
    : 'none';
  if (isRelease(manifest)) return manifest;
  if (!cloud.raw) await initSupabaseConnection();
  const row = await readReleaseRow(
    'id, version, release_notes, is_mandatory, published_at, bundle_url, signature',
  );
  if (isRelease(row)) return row;
  return manifest === 'none' || row === 'none' ? 'none' : 'no answer';
}

async function readVersions() {
  const stored = readLocal(CONFIRMED_VERSION) || '1.0.0';
  const host = hostBridge();
  if (!host?.getVersion) {
    const built = page.__APP_BUILD_VERSION__;
    const current = (typeof built === 'string' && built.trim()) || stored;
    return { current, disk: current, diskAhead: false };
  }
  const reply = await host.getVersion();
  const loaded = reply.ok ? reply.version.trim() : '';
  page.__BOOT_RENDERER_VERSION__ ||= loaded;
  const current = page.__BOOT_RENDERER_VERSION__ || stored;
  if (!reply.ok) return { current, disk: current, diskAhead: false };
  return { current, disk: reply.diskVersion.trim() || loaded || current, diskAhead: reply.diskAhead };
}

const RETRY_AFTER_MS = 120_000;
const RETRY_FAILED_AFTER_MS = 60 * 60_000;

/** Keeps a release that can't be installed from being downloaded again and again. */
function mayDownload(target: string, isManualClick: boolean): boolean {
  const delay = hasFailed(target) ? RETRY_FAILED_AFTER_MS : RETRY_AFTER_MS;
  try {
    const [version, time] = (sessionStorage.getItem(LAST_ATTEMPT) ?? '').split('|');
    if (!isManualClick && version === target && Date.now() - Number(time) < delay) return false;
    sessionStorage.setItem(LAST_ATTEMPT, `${target}|${Date.now()}`);
  } catch {
    // The storage is full: the next check tries this release again.
  }
  return true;
}

const hasFailed = (version: string) => readLocal(FAILED_VERSION) === version;

let isOtaUpdating = false;

/**
 * One update at a time. A failed one gives the page back and says why; what the program then tries again by itself
 * it doesn't report again.
 */
async function update(version: string, isQuiet: boolean, steps: () => Promise<void>): Promise<void> {
  if (isOtaUpdating) return;
  isOtaUpdating = true;
  try {
    await steps();
  } catch (error) {
    isOtaUpdating = false;
    hideUpdateOverlay();
    logNotice(error);
    writeLocal(FAILED_VERSION, version);
    if (!isQuiet) showToast(`업데이트 적용 중 오류: ${messageOf(error)}`, 'error');
  }
}

/** The next start reads what was left here and tells the user. */
async function startAnew(version: string, notes: string | undefined, delayMs: number): Promise<void> {
  writeLocal(CONFIRMED_VERSION, version);
  writeLocal(JUST_UPDATED, `${version}|${notes || '최신 기능 업데이트 완료'}`);
  await pause(delayMs);
  if (isPageInUse()) {
    // A shortcut or a reminder has opened something under the overlay.
    hideUpdateOverlay();
    await untilUnused();
  }
  // As the last step: what has just been entered or has come in must not go with the old page.
  await _flushSaveStoreLocallyNow();
  const host = hostBridge();
  if (!host?.reloadApp) return location.reload();
  const reply = await host.reloadApp();
  if (!reply.ok) throw new Error(reply.error ?? '알 수 없는 오류');
}

async function reloadNewerFiles(version: string, notes: string | undefined): Promise<void> {
  showUpdateOverlay({
    version: `v${version}`,
    notes: notes || '최신 기능 및 안정성 업데이트 반영',
    percent: 100,
    status: `✨ 최신 버전(v${version}) 파일이 준비되어 실행 화면을 새로고침합니다...`,
  });
  await startAnew(version, notes, 550);
}

async function downloadFiles(release: OtaRelease): Promise<FileMap | undefined> {
  const address = release.bundle_url || `${settings.updateBaseUrl}/ota-bundle.json`;
  const stamp = `?v=${encodeURIComponent(release.version)}&t=${Date.now()}`;
  const hasFiles = (answer: Answer<Partial<OtaRelease>>): answer is { files_json: FileMap } =>
    found(answer) && Object.keys(answer?.files_json ?? {}).length > 0;
  const hasBundle = release.bundle_url || settings.updateBaseUrl;
  const bundle = hasBundle ? await readJson<Partial<OtaRelease>>(address + stamp, 25_000) : 'none';
  if (hasFiles(bundle)) return bundle.files_json;
  const row = await readReleaseRow('files_json');
  return hasFiles(row) ? row.files_json : undefined;
}

async function install(release: OtaRelease, isQuiet: boolean): Promise<void> {
  const row = await readReleaseRow('release_notes');
  const notes = (found(row) && row.release_notes?.trim()) || release.release_notes;
  const start = {
    version: `v${release.version}`,
    notes: notes || '최신 기능 및 안정성 업데이트',
    percent: 25,
    status: '초고속 CDN 서버에서 최신 업데이트 파일을 내려받고 있습니다... (25%)',
  };
  if (isQuiet) drawUpdateOverlay(start);
  else showUpdateOverlay(start);
  const files_json = await downloadFiles(release);
  drawUpdateOverlay({
    percent: 72,
    status: '프로그램 파일을 최신 버전으로 안전하게 교체하고 있습니다... (72%)',
  });
  const host = hostBridge();
  if (host?.applyOtaUpdate) {
    // Going on without the files would reload the same old page for ever.
    if (!files_json) throw new Error('업데이트 파일을 내려받지 못했습니다.');
    const reply = await host.applyOtaUpdate({ ...release, files_json });
    if (!reply.ok) throw new Error(reply.error ?? '알 수 없는 오류');
  }
  await pause(350);
  showUpdateOverlay({
    ...start,
    percent: 100,
    status: `✅ v${release.version} 자동 업데이트 완료! 잠시 후 최신 화면으로 새로고침됩니다...`,
  });
  await startAnew(release.version, notes, 750);
}

let isWaiting = false;

async function updateWhenUnused(): Promise<void> {
  if (isWaiting) return;
  isWaiting = true;
  await untilUnused();
  isWaiting = false;
  await checkSilently();
}

async function check(isManualClick: boolean): Promise<void> {
  const tell = (message: string, kind: ToastKind) => {
    if (isManualClick) showToast(message, kind);
  };
  const release = await findRelease();
  if (!found(release) && !settings.updateBaseUrl)
    return tell('이 프로그램에는 업데이트 서버가 설정되어 있지 않습니다.', 'info');
  if (release === 'none') return tell('✅ 현재 최신 버전을 사용 중입니다!', 'success');
  if (release === 'no answer') {
    return tell('업데이트 서버에 연결하지 못했습니다. 인터넷 연결을 확인한 뒤 다시 시도해 주세요.', 'warn');
  }
  const { current, disk, diskAhead } = await readVersions();
  const isNewer = cmpOtaSemver(release.version, disk) > 0;
  const target = isNewer ? release.version.trim() : disk;
  if (isNewer || diskAhead || cmpOtaSemver(disk, current) > 0) {
    if (isPageInUse()) {
      tell(`⏳ 새 버전(v${target})이 있습니다. ${whatIsWaitedFor()} 자동으로 업데이트합니다.`, 'info');
      return void updateWhenUnused();
    }
    const isQuiet = !isManualClick && hasFailed(target);
    if (!isNewer) return update(target, isQuiet, () => reloadNewerFiles(disk, release.release_notes));
    if (!mayDownload(target, isManualClick)) return;
    return update(target, isQuiet, () => install(release, isQuiet));
  }
  writeLocal(CONFIRMED_VERSION, current);
  tell(`✅ 이미 최신 버전(v${current})을 사용 중입니다!`, 'success');
}

const checkAndAutoApplyOtaUpdate = command('checkAndAutoApplyOtaUpdate', async (isManualClick = false) => {
  if (!isOtaUpdating) await check(isManualClick).catch(logNotice);
});

/** The last start has left a note when it ended with an update. */
function celebrateUpdate(): void {
  const note = readLocal(JUST_UPDATED);
  if (!note) return;
  removeLocal(JUST_UPDATED);
  const [version, notes] = note.split('|');
  const text = `✨ 최신 버전(v${version})으로 자동 업데이트가 완료되었습니다! (${notes})`;
  setTimeout(() => showNews('update', text, 'success'), 500);
}

const checkSilently = () => checkAndAutoApplyOtaUpdate(false);
/** Not awaited: an action that runs keeps an update waiting. */
const checkForUser = () => void checkAndAutoApplyOtaUpdate(true);

export const updateButton: TitleBarButton = {
  id: 'btn-check-update',
  text: () => '🔄 업데이트',
  title: '새 버전이 있는지 확인하고 바로 설치',
  press: checkForUser,
};

function checkRegularly(): void {
  if (page.__otaPeriodicBound) return;
  page.__otaPeriodicBound = true;
  setInterval(() => {
    if (!document.hidden) checkSilently();
  }, 180_000);
  let lastFocusCheck = Number.NEGATIVE_INFINITY;
  window.addEventListener('focus', () => {
    if (Date.now() - lastFocusCheck < 60_000) return;
    lastFocusCheck = Date.now();
    checkSilently();
  });
}

let watchedClient: typeof cloud.raw = null;

/** The cloud may be set up or changed after the start: each one gets a feed of its own. */
function watchReleases(): void {
  if (cloud.raw === watchedClient) return;
  watchedClient = cloud.raw;
  watchedClient
    ?.channel('app-releases')
    .on('postgres_changes', { event: '*', schema: 'public', table: 'tq_app_releases' }, checkSilently)
    .subscribe();
}

/** The start-up's part of the update, once the store is loaded and the cloud has been tried. */
export function startUpdateService(): void {
  drawUpdateOverlay();
  watchTyping();
  celebrateUpdate();
  // The version is read now: later the files on disk may belong to a newer release than this page.
  readVersions().catch(logNotice);
  setTimeout(checkSilently, 900);
  checkRegularly();
  hostBridge()?.onGlobalShortcut?.((action) => {
    if (action === 'check-update') checkForUser();
  });
  watchReleases();
  channelOpened.on(watchReleases);
}
