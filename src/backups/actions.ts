/** What the buttons of the backups do. */

import { command } from '../core/command';
import { hostBridge } from '../core/host';
import { state } from '../core/state';
import { cloud, messageOf } from '../core/sync';
import { showToast } from '../core/toast';
import { finishBeforeLeaving } from '../core/user/work-under-way';
import { formatDateTimeKR, today } from '../core/values/dates';
import { parseJson } from '../core/values/json';
import { askWhichWay, confirmPresent, offerDownload, showAlert, singleFlight } from '../ui';
import { askWhose, mayOpenBackup, mayUseBackups } from './access';
import { getBrowserDailyBackups, readBrowserBackup } from './browser';
import { readCloudBackup } from './cloud';
import { countCloudMedia, fetchCloudMedia } from './media';
import { applyRestoredSnapshotData, compareBackup, lossesByBackup } from './restore';
import { type BackupSnapshot, buildBackup, jsonBlob, undoneBy } from './snapshot';
import { hasWork } from './whose';

/**
 * The day serves the file name alone, so a key that is not a plain date can be passed as well. The
 * text is built before the download is offered.
 */
async function download(day: string, snapshot: BackupSnapshot): Promise<void> {
  offerDownload(`zodaz_calendar_backup_${day}.json`, await jsonBlob(snapshot), 'application/json');
}

/** With the cloud's photos, so that the file is complete even when this device and the cloud are lost. */
export const exportJson = singleFlight(async () => {
  const snapshot = await buildBackup();
  // Counted before fetching, because the wait for the photos has to be announced beforehand. With
  // a count of 0 neither this notice nor the result at the end is shown.
  const count = countCloudMedia();
  if (count)
    showToast(`📥 클라우드의 사진·파일 ${count}개를 함께 담고 있습니다. 잠시만 기다려 주세요.`, 'info');
  const { media, missing } = await fetchCloudMedia(snapshot);
  // `media` comes after the spread, so the fetched photos take the place of whatever the snapshot
  // had under that name.
  await download(today(), { ...snapshot, media });
  if (!count) return;
  // Missing photos don't stop the export: the file has been offered by now, and the warning says
  // how many it lacks.
  if (missing)
    showToast(
      `⚠️ 백업 파일을 내보냈지만 사진·파일 ${missing}개는 담지 못했습니다. 클라우드에 연결된 상태에서 다시 내보내 주세요.`,
      'warn',
    );
  else showToast(`✅ 사진·파일 ${count}개까지 담아 백업 파일을 내보냈습니다.`, 'success');
});

/**
 * Gives nothing both when the list has no such key and when the entry's content can't be read, so
 * callers have one case to handle. The entry comes along for its label.
 */
async function findBrowserBackup(dateKey: string) {
  const entry = getBrowserDailyBackups().find((each) => each.dateKey === dateKey);
  const data = entry && (await readBrowserBackup(entry));
  return data && { entry, data };
}

export const downloadBrowserDailyBackup = command('downloadBrowserDailyBackup', async (dateKey: string) => {
  // The callback repeats the whole call with the same key, and this run ends here. The other
  // commands below follow the same pattern.
  if (!mayUseBackups(() => downloadBrowserDailyBackup(dateKey))) return;
  const found = await findBrowserBackup(dateKey);
  if (!found) return showToast('다운로드할 날짜 백업을 찾을 수 없습니다.', 'warn');
  await download(dateKey, found.data);
  showToast(`📥 [${found.entry.label || dateKey}] 백업 JSON 파일을 다운로드했습니다.`, 'info');
});

/**
 * Asks one of two questions. A snapshot that `undoneBy` recognises as the state before a restore
 * gets the question about undoing that restore, with no comparison. Any other gets the counts and
 * what would be lost. `Object(data)` turns null into an empty object, so that reading fields can't
 * throw.
 */
async function agreesToRestore(label: string, data: unknown) {
  const snapshot = Object(data) as Partial<BackupSnapshot>;
  const undoes = undoneBy(snapshot);
  if (undoes)
    return confirmPresent(
      () =>
        [
          `↩️ 이 복원을 취소하시겠습니까? ${undoes.title}`,
          '• 그때 들어온 것은 모든 기기에서 지우고, 바뀐 것은 그 전 내용으로 돌려놓습니다.',
          '• 그 뒤에 입력하거나 고친 것은 그대로 둡니다.',
        ].join('\n'),
      { confirmLabel: '복원 취소', cancelLabel: '그대로 두기' },
    );
  const present = await buildBackup();
  // The text is a function, so the losses are worked out when the dialog calls it, against the one
  // `present` built above. With no losses the blank line before the warning goes too.
  const text = () => {
    const losses = lossesByBackup(snapshot, present);
    return [
      `📅 [${label}] 시점으로 복원하시겠습니까?`,
      '(현재 상태는 자동으로 사전 백업된 후 복원됩니다.)',
      `• 일정/전표: ${snapshot.events?.length ?? 0}건 · 거래처: ${snapshot.clients?.length ?? 0}곳`,
      ...(losses ? ['', `⚠️ ${losses}`] : []),
    ].join('\n');
  };
  return confirmPresent(text, { confirmLabel: '복원' });
}

/**
 * For backups already settled as this firm's: 'ours' is fixed here and nothing asks whose they
 * are. A caller with a file of unknown origin must go through `askWhose` and `mayOpenBackup`
 * first.
 */
async function restoreOwn(how: string, label: string, data: unknown): Promise<void> {
  if (await agreesToRestore(label, data))
    await applyRestoredSnapshotData(data, `${how} (${label})`, 'restore', 'ours');
}

export const restoreFromBrowserBackup = command('restoreFromBrowserBackup', async (dateKey: string) => {
  if (!mayUseBackups(() => restoreFromBrowserBackup(dateKey))) return;
  const found = await finishBeforeLeaving(findBrowserBackup(dateKey));
  if (!found) return showToast('해당 날짜의 백업 데이터를 찾을 수 없습니다.', 'error');
  await restoreOwn('날짜별 백업 복원', found.entry.label || dateKey, found.data);
});

export const restoreFromBackupFile = command('restoreFromBackupFile', async (fileName: string) => {
  if (!mayUseBackups(() => restoreFromBackupFile(fileName))) return;
  // Without a host, or with one that can't read backups, there is nothing to wait for and the
  // command ends silently.
  const reading = hostBridge()?.readBackup?.(fileName);
  if (!reading) return;
  const read = await finishBeforeLeaving(reading);
  if (!read.ok || !read.data) return showToast('백업 파일을 읽을 수 없습니다.', 'error');
  const whose = await askWhose(read.data);
  // Whose it is comes before the PIN, so that whoever backs out of the first question is not asked
  // the second.
  if (!whose || !(await mayOpenBackup(read.data))) return;
  // Whoever takes another firm's data in has just agreed to that.
  if (whose === 'ours') await restoreOwn('로컬 백업 복원', fileName, read.data);
  else await applyRestoredSnapshotData(read.data, `로컬 백업 복원 (${fileName})`, 'restore', whose);
});

export const restoreFromCloudBackup = command('restoreFromCloudBackup', async (id: string): Promise<void> => {
  if (!mayUseBackups(() => restoreFromCloudBackup(id))) return;
  if (!cloud.scoped) return showToast('클라우드 연결이 필요합니다.', 'warn');
  try {
    const row = await finishBeforeLeaving(readCloudBackup(id));
    if (!row?.snapshot_data) return showToast('클라우드 백업 데이터를 불러오지 못했습니다.', 'error');
    // The await keeps a failing restore inside this try, so it ends in the same message as a
    // failing read.
    await restoreOwn('클라우드 백업 복원', row.backup_label, row.snapshot_data);
  } catch (error) {
    showToast(`복원 오류: ${messageOf(error)}`, 'error');
  }
});

/** The file may come from another PC on which work went on, so what is here must not simply give way to it. */
async function askHowToImport(snapshot: unknown, fileName: string) {
  // A calendar without work has nothing to lose, so it is restored without a question.
  const found = hasWork(state) && compareBackup(snapshot);
  // What is no backup is refused by the restore itself.
  if (!found) return 'restore';
  const { events, clients } = found;
  const savedAt = (snapshot as Partial<BackupSnapshot>).savedAt;
  // The answer is the key of the chosen button, which is passed on as the way of restoring. `trim`
  // removes the space that is left when there are no losses to tell.
  return askWhichWay({
    title: '백업 파일 불러오기',
    text: [
      `📄 ${fileName}${savedAt ? ` (${formatDateTimeKR(savedAt)} 저장)` : ''}`,
      `• 합치기: 백업에만 있는 것을 더하고, 양쪽에 있는 것은 나중에 고친 내용을 둡니다. 새로 들어올 것은 일정·전표 ${events.onlyThere}건 · 거래처 ${clients.onlyThere}곳입니다.`,
      `• 되돌리기: 백업 때의 내용으로 바꿉니다. ${lossesByBackup(snapshot as Partial<BackupSnapshot>, await buildBackup())}`.trim(),
      '(현재 상태는 자동으로 사전 백업됩니다.)',
    ].join('\n'),
    choices: { restore: '백업 시점으로 되돌리기', merge: '합치기' },
  });
}

/**
 * A file that can't be read counts as empty text instead of throwing. `Object` wraps the value
 * just for the two checks; the restore gets what was parsed, and refuses it if it is no backup.
 */
export async function importJson(file: File): Promise<void> {
  const snapshot = parseJson(await finishBeforeLeaving(file.text()).catch(() => ''));
  const whose = await askWhose(Object(snapshot));
  if (!whose || !(await mayOpenBackup(Object(snapshot)))) return;
  // Only our own backup leaves a choice. Another firm's rows are added to what is here, so the way
  // is 'merge' without asking.
  const way = whose === 'ours' ? await askHowToImport(snapshot, file.name) : 'merge';
  if (!way) return;
  await bringIn(snapshot, `외부 백업파일 불러오기 (${file.name})`, way, whose);
}

/** With what somebody should look at after a merge. False when it was refused. */
export async function bringIn(...how: Parameters<typeof applyRestoredSnapshotData>): Promise<boolean> {
  // Three outcomes: undefined means refused, an empty string means done with nothing to look at,
  // and a text is shown to the user. Hence the comparison with undefined below: an empty string
  // has to give true.
  const doubts = await applyRestoredSnapshotData(...how);
  if (doubts) await showAlert(doubts, '합친 내용을 확인해 주세요');
  return doubts !== undefined;
}

export async function openBackupFolder(): Promise<void> {
  // Does nothing where there is no host or the host can't open the folder.
  await hostBridge()?.openBackupFolder?.();
}
