/** Makes a backup in every place that this device has. */

import { command } from '../core/command';
import { emitter } from '../core/emitter';
import { hostBridge } from '../core/host';
import { state } from '../core/state';
import { scheduleSave, watchFirm } from '../core/store';
import { recordAudit } from '../core/sync';
import { showToast } from '../core/toast';
import { finishBeforeLeaving } from '../core/user/work-under-way';
import { today } from '../core/values/dates';
import { uuid } from '../core/values/ids';
import { jsonPieces } from '../core/values/json-pieces';
import { type DailyBackupEntry, freeManualKey, saveBrowserDailyBackupSnapshot } from './browser';
import { saveCloudBackupSnapshot } from './cloud';
import { type BackupPlace, type BackupSnapshot, buildBackup } from './snapshot';

/** A backup was made or restored. */
export const backupsChanged = emitter();

const NO_ROOM = '백업을 저장하지 못했습니다. 이 기기의 저장 공간을 비운 뒤 다시 시도해 주세요.';

interface HostFile {
  fileName?: string;
  /** Set when the PC refused it. */
  error?: string;
}

/** Sends the file's text piece by piece, so that the page stays responsive. An older host takes only the whole. */
async function stageOnHost(data: BackupSnapshot): Promise<string | undefined> {
  const stage = hostBridge()?.stageBackupText;
  if (!stage) return undefined;
  const id = uuid();
  for (const text of jsonPieces(data, { indent: 2 })) {
    const reply = await stage({ id, text });
    if (!reply.ok) throw new Error(reply.error);
  }
  return id;
}

export async function saveHostFile(
  label: string,
  data: BackupSnapshot,
  replaces?: string,
): Promise<HostFile> {
  try {
    const stagedAs = await stageOnHost(data);
    const reply = await hostBridge()?.saveBackupSnapshot?.({
      label,
      ...(replaces && { replaces }),
      ...(stagedAs ? { stagedAs } : { data }),
    });
    if (!reply) return {};
    return reply.ok ? { fileName: reply.fileName } : { error: reply.error || '알 수 없는 오류' };
  } catch (error) {
    return { error: String(error) };
  }
}

/** What the browser and the PC hold; none of them when both had no room. */
export async function saveOnDevice(
  data: BackupSnapshot,
  /** A file of the PC is replaced. */
  { label, dateKey, fileName: replaces }: BackupPlace,
) {
  // The browser keeps a list for each firm.
  const saving = saveBrowserDailyBackupSnapshot(dateKey, label, data);
  const browser = await finishBeforeLeaving(saving);
  const { fileName, error } = await saveHostFile(label, data, replaces);
  if (error) showToast(`내 PC 백업폴더에 저장하지 못했습니다: ${error}`, 'warn');
  return { browser, fileName };
}

interface Places {
  browser?: DailyBackupEntry;
  fileName?: string;
  isInCloud: boolean;
}

async function saveEverywhere(label: string, dateKey: string): Promise<Places | undefined> {
  const isHere = watchFirm();
  const data = await buildBackup();
  const onDevice = await saveOnDevice(data, { label, dateKey });
  const isInCloud = Boolean(await saveCloudBackupSnapshot(label, data));
  // The backup is noted where it was begun, or nowhere.
  if (!isHere()) return undefined;
  if (onDevice.browser || onDevice.fileName || isInCloud) return { ...onDevice, isInCloud };
  showToast(NO_ROOM, 'error');
  return undefined;
}

const namesOf = (places: Places, [browser, host, cloud]: readonly [string, string, string]) => [
  ...(places.browser ? [browser] : []),
  ...(places.fileName ? [host] : []),
  ...(places.isInCloud ? [cloud] : []),
];

/** A device without room says so now and then, not at every tick. */
const RETRY_AFTER_MS = 30 * 60_000;
let lastTry: { workspaceDay: string; at: number } | undefined;

/** Once a day, on every device that runs. The day counts as done only when a copy was stored. */
export const runDailyBackup = command('runDailyBackup', async (): Promise<void> => {
  const day = today();
  if (state.lastAutoBackupDate === day) return;
  const workspaceDay = `${state.workspaceId} ${day}`;
  if (lastTry?.workspaceDay === workspaceDay && Date.now() - lastTry.at < RETRY_AFTER_MS) return;
  lastTry = { workspaceDay, at: Date.now() };
  if (!(await saveEverywhere(`일일자동백업_${day}`, day))) return;
  lastTry = undefined;
  state.lastAutoBackupDate = day;
  backupsChanged.emit();
  scheduleSave();
});

/** False when there is no backup, which the user has been told. */
export const backUpNow = command('backUpNow', async (): Promise<boolean> => {
  const label = `수동백업_${state.currentUser?.name || 'admin'}_${today()}`;
  const places = await saveEverywhere(label, freeManualKey());
  if (!places) return false;
  const name = places.fileName ?? label;
  const inAudit = namesOf(places, ['브라우저', 'PC', '클라우드']).join('+');
  await recordAudit('BACKUP', 'system', name, `수동 백업 생성 (${inAudit}): ${name}`);
  backupsChanged.emit();
  const taken = namesOf(places, ['브라우저(날짜별)', '내 PC', '☁️ 클라우드']);
  showToast(`💾 ${taken.join(' · ')}${taken.length === 3 ? ' 3중' : ''} 백업이 완료되었습니다!`, 'success');
  return true;
});

export const quickDailyBackupNow = command('quickDailyBackupNow', async (): Promise<void> => {
  const day = today();
  const places = await saveEverywhere(`날짜수동백업_${day}`, freeManualKey());
  if (!places) return;
  await recordAudit('BACKUP', 'system', day, `날짜별 스냅샷 백업 (${day})`);
  backupsChanged.emit();
  const counts = `전표·일정 ${state.events.length}건 · 거래처 ${state.clients.length}곳`;
  const light = places.browser?.lightweight ? ' · 경량저장' : '';
  showToast(`💾 [${day}] 오늘 날짜 백업 완료! (${counts}${light})`, 'success');
});
