/** The folder of past quotes, and the files that are given to the learner by hand. */
import { hostBridge } from '../../core/host';
import { showToast } from '../../core/toast';
import { requireFinance } from '../../core/user/rights';
import { isReadyToLearn, learnedDb, learnFolder, REPLACED } from '../database/store';
import { hostTask, isLearnable, type LearnFileTask, pageTask, sha256WebFile } from './files';
import { progress, requestStop, runQueueTasks } from './queue';

const REASON = 'AI 견적·하청단가 학습';

/** Opens the file choosers of the learn bar. */
const press = (inputId: string) => document.getElementById(inputId)?.click();
/**
 * The inputs belong to the learn bar. While it is not rendered there is no element with this id,
 * and the call does nothing.
 */
export const chooseFiles = () => press('qhi-web-file-inp');
export const chooseWholeFolder = () => press('qhi-web-dir-inp');
export const triggerImportLearnedDbJson = () => press('qhi-learn-db-import-inp');

/**
 * Gives back what the queue answers, so that the caller can see whether it was busy. Without a
 * host that can scan, the file chooser opens instead; a failed scan gives undefined, with a
 * message only if it is not silent.
 */
async function scanConfiguredFolder(isSilent: boolean) {
  const scan = hostBridge()?.scanQuoteLearnFolder;
  if (!scan) return chooseFiles();
  const found = await scan();
  if (found.ok) return runQueueTasks(found.pendingFiles.map(hostTask), found.skippedCount, isSilent);
  if (!isSilent) showToast(found.error || '먼저 학습 폴더를 선택해 주세요.', 'warn');
  return undefined;
}

export async function scanNow(): Promise<void> {
  if (requireFinance(REASON, scanNow)) await scanConfiguredFolder(false);
}

/**
 * A flag and not a count: several arrivals during one run lead to a single further scan, which
 * asks the host for whatever is pending.
 */
let hasArrived = false;

async function learnArrived(): Promise<void> {
  // Called on each arrival and on each change of progress, so it must return cheaply unless
  // something has arrived, watching is on and nothing is being learned.
  if (!hasArrived || !learnFolder.get().isWatched || progress.get().isRunning) return;
  // Cleared before the scan, not after it: a file that arrives during the await sets it again and
  // is not forgotten.
  hasArrived = false;
  const result = await scanConfiguredFolder(true);
  // Another run got hold of the queue first, so the arrival is noted again and waits for the next
  // change of progress.
  if (result?.busy) hasArrived = true;
}

/** What arrives in the folder is learned by itself, also when others are being learned meanwhile. */
export function followFolder(): void {
  hostBridge()?.onQuoteLearnFolderChanged?.(() => {
    hasArrived = true;
    void learnArrived();
  });
  // The end of a run is a change of progress too, and this is what picks up the files that arrived
  // during it.
  progress.on(learnArrived);
}

export async function pickFolder(): Promise<void> {
  if (!requireFinance(REASON, pickFolder)) return;
  const pick = hostBridge()?.pickQuoteLearnFolder;
  if (!pick) return chooseWholeFolder();
  const picked = await pick();
  if (!picked.ok) {
    if (!picked.canceled) showToast(picked.error || '학습 폴더를 저장하지 못했습니다.', 'error');
    return;
  }
  // A newly chosen folder is watched at once, so later arrivals pass the check in learnArrived
  // without a further click.
  learnFolder.set({ path: picked.folderPath, isWatched: true });
  showToast('📂 학습 폴더가 연결되었습니다! 자동 스캔을 시작합니다.', 'success');
  await scanConfiguredFolder(false);
}

export async function openFolder(): Promise<void> {
  const { path } = learnFolder.get();
  if (!path) {
    showToast('먼저 견적·하청 AI 학습 폴더를 지정해 주세요.', 'warn');
    return pickFolder();
  }
  const open = hostBridge()?.openWorkFolder;
  if (!open) return showToast(`📂 지정 폴더: ${path}`, 'info');
  const opened = await open(path);
  if (!opened.ok && !opened.canceled) showToast(`⚠️ 폴더를 열지 못했습니다: ${opened.error || path}`, 'error');
}

export async function toggleWatch(): Promise<void> {
  if (!requireFinance(REASON, toggleWatch)) return;
  // This is the wanted state, the opposite of the present one. It is stored only after the host
  // has not refused it, so a failed save leaves the button as it was. Without a host there is no
  // answer, and the state changes in the page alone.
  const isWatched = !learnFolder.get().isWatched;
  const answer = await hostBridge()?.setQuoteLearnWatch?.(isWatched);
  if (answer && !answer.ok) return showToast(answer.error || '설정을 저장하지 못했습니다.', 'error');
  learnFolder.patch({ isWatched });
  showToast(isWatched ? '🟢 견적 폴더 실시간 자동감시가 켜졌습니다!' : '⚪ 자동감시가 꺼졌습니다.', 'info');
}

export function stop(): void {
  requestStop();
  // Otherwise the change of progress at the end of the run would start a new scan for an arrival
  // noted earlier.
  hasArrived = false;
  showToast('⏹️ 현재 처리 중인 파일 완료 후 학습을 중지합니다.', 'info');
}

/** Files that were chosen in the page or dropped on the learn bar. */
export async function learnFromWebFileList(files: readonly File[]): Promise<void> {
  if (!requireFinance(REASON, () => learnFromWebFileList(files))) return;
  const learnable = files.filter(isLearnable);
  if (!learnable.length)
    return showToast('지원되는 견적 파일(엑셀·PDF·이미지·카톡 .txt)이 없습니다.', 'warn');
  // Which of them are known can only be told once the database is there.
  if (!(await isReadyToLearn())) return;
  const { history } = learnedDb();
  const tasks: LearnFileTask[] = [];
  for (const file of learnable) {
    // A hash the history does not know counts as 'error' and is therefore queued, like a file that
    // failed before.
    const hash = await sha256WebFile(file);
    // Whoever chooses a replaced version again wants its prices back.
    if (['error', REPLACED].includes(history.get(hash)?.status ?? 'error')) tasks.push(pageTask(file, hash));
  }
  // The second number is how many were skipped as known: of 5 learnable files with 2 already
  // learned, 3 are queued and 2 reported. Files of other kinds were filtered out earlier and are
  // not in it.
  await runQueueTasks(tasks, learnable.length - tasks.length, false);
}
