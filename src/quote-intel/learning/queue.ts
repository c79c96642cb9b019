/** Learns files in the background, two at a time. */
import { openAiApiKeyWizard } from '../../ai-engine/screens/wizard';
import { observable } from '../../core/observable';
import { showNews, showToast, type ToastKind } from '../../core/toast';
import { pause } from '../../core/values/pause';
import { nextTask } from '../../core/values/slices';
import {
  isReadyToLearn,
  learnedDb,
  persistLearnedDb,
  publishInSlices,
  rebuildMergedGlobalsAndRefreshUI,
} from '../database/store';
import { MISSING_KEY } from '../readers/model';
import type { LearnFileTask } from './files';
import { noteFailure, processSingleFileTask } from './learn-file';
import { linesLeftOut } from './left-out';

const CONCURRENCY = 2;
/** Providers limit how many documents they read in a minute. */
const PAUSE_AFTER_MODEL_MS = 550;
/**
 * Tested against the way a file was read, not its kind: excel_ai, txt_ai and pdf_text match, while
 * excel, csv, txt and kakao_txt don't and need no pause.
 */
const USES_MODEL = /vision|ai|pdf/;

const STAGES: Record<LearnFileTask['kind'], string> = {
  image: '🖼️ 이미지 Vision OCR',
  pdf: '📄 PDF 분석/OCR',
  excel: '📊 엑셀 파싱',
  txt: '💬 카톡/텍스트',
};

const IDLE = {
  isRunning: false,
  finished: 0,
  total: 0,
  skipped: 0,
  addedQuotes: 0,
  addedSubs: 0,
  /** Files that don't say whose prices they hold. */
  undecided: 0,
  /** Files that were too long to be read to their end. */
  cut: 0,
  failed: 0,
  /** Why the first of them failed. */
  failure: '',
  fileName: '',
  stage: '',
};
export type Progress = typeof IDLE;

/**
 * Written by the run and read by the screens; its isRunning also keeps a second run from starting.
 */
export const progress = observable(IDLE);

let isStopRequested = false;

/** The files that are being read are finished; the others wait for the next scan. */
export function requestStop(): void {
  // Without a run there is nothing to stop, and the flag stays false.
  isStopRequested = progress.get().isRunning;
}

/**
 * 1 of 3 files gives 33; a total of 0 gives 0 instead of a division by zero.
 */
export const percentOf = ({ finished, total }: Progress) =>
  total ? Math.min(100, Math.round((finished / total) * 100)) : 0;

export function progressText(now: Progress): string {
  const { finished, total, skipped, addedQuotes, addedSubs, fileName, stage } = now;
  if (now.isRunning)
    return `🔍 견적 학습 중 (${finished}/${total}) · ${stage && `${stage}: `}${fileName.slice(0, 26)}${skipped ? ` · 중복건너뜀 ${skipped}` : ''}`;
  return `✅ 학습 완료 (신규 견적 +${addedQuotes}건${addedSubs ? `, 하청 +${addedSubs}건` : ''}${skipped ? `, 중복스킵 ${skipped}건` : ''})`;
}

async function learnAll(tasks: readonly LearnFileTask[], isSilent: boolean): Promise<void> {
  const db = learnedDb();
  // One iterator shared by both workers: each takes the next file from it, so no file is read
  // twice and a slow one doesn't hold up the other worker.
  const waiting = tasks.values();
  // Reads and writes without an await in between, so two workers that finish close together don't
  // lose each other's counts.
  const count = (
    key: 'addedQuotes' | 'addedSubs' | 'undecided' | 'cut' | 'failed' | 'finished',
    by: number,
  ) => progress.patch({ [key]: progress.get()[key] + by });
  // Starting as true in a silent scan keeps the wizard shut; otherwise it opens once in a run,
  // however many files fail for want of a key.
  let isKeyAsked = isSilent;

  // Gives the way the file was read, or an empty text after a failure, which then also means no
  // pause. A file that can't be read is noted and counted here, so the worker goes on with the
  // next one.
  async function learn(task: LearnFileTask): Promise<string> {
    try {
      const { addedQuotes, addedSubs, isUndecided, isCut, way } = await processSingleFileTask(task, db);
      count('addedQuotes', addedQuotes);
      count('addedSubs', addedSubs);
      if (isUndecided) count('undecided', 1);
      if (isCut) count('cut', 1);
      // A file without new prices changes nothing that others are shown, so publishing is spared.
      if (addedQuotes + addedSubs) {
        // Reading the file has kept the page long enough.
        await nextTask();
        await publishInSlices();
      }
      return way;
    } catch (error) {
      const { message } = error as Error;
      count('failed', 1);
      if (!progress.get().failure) progress.patch({ failure: `${task.name}: ${message}` });
      noteFailure(task, db, message);
      if (message === MISSING_KEY && !isKeyAsked) {
        isKeyAsked = true;
        openAiApiKeyWizard(true);
      }
      return '';
    }
  }

  async function work(): Promise<void> {
    for (const task of waiting) {
      // The task just taken from the iterator is dropped unread and without a note in the history.
      if (isStopRequested) return;
      progress.patch({ fileName: task.name, stage: STAGES[task.kind] });
      const way = await learn(task);
      count('finished', 1);
      const { finished, total } = progress.get();
      // Saves after every second file, so that a run broken off loses little. With 5 files it
      // saves after 2, 4 and 5.
      if (finished % 2 === 0 || finished === total) await persistLearnedDb(db);
      if (USES_MODEL.test(way)) await pause(PAUSE_AFTER_MODEL_MS);
    }
  }
  // A single task gets a single worker.
  await Promise.all(Array.from({ length: Math.min(CONCURRENCY, tasks.length) }, work));
  // Needed after a stop: with 3 of 10 files finished, the third has not been saved by its worker.
  await persistLearnedDb(db);
}

/**
 * Reads the counts that learnAll has left in progress, so it must run before another run resets
 * them. In a silent scan, failures are told only as a part of the message on learned quotes.
 */
function tellResult(isSilent: boolean): void {
  const { finished, skipped, addedQuotes, addedSubs, undecided, cut, failed, failure } = progress.get();
  // Who has chosen the files waits for the answer, also in an open form.
  const tell = (topic: string, text: string, kind: ToastKind) =>
    isSilent ? showNews(topic, text, kind) : showToast(text, kind);
  if (undecided)
    tell(
      'whose prices',
      `❓ 파일 ${undecided}개는 고객에게 받는 단가인지 거래처에 주는 원가인지 적혀 있지 않습니다. [🧠 AI 견적학습]에서 골라 주시면 그때부터 씁니다.`,
      'warn',
    );
  if (cut)
    tell(
      'cut files',
      `⚠️ 파일 ${cut}개는 너무 길어 앞부분만 배웠습니다. 나머지는 파일을 나누어 넣어 주세요.`,
      'warn',
    );
  const failures = failed ? `, 오류 ${failed}개` : '';
  if (failed && !isSilent)
    showToast(`⚠️ 배우지 못했습니다. ${failure}${failed > 1 ? ` (외 ${failed - 1}개)` : ''}`, 'warn');
  // Counts the lines still open from earlier runs too, not just those of this one.
  const left = linesLeftOut.get().length;
  if (left && !isSilent)
    showToast(
      `표에서 ${left}줄은 단가인지 알 수 없어 배우지 않았습니다. [🧠 AI 견적학습]에서 확인하고 추가해 주세요.`,
      'warn',
    );
  if (addedQuotes + addedSubs)
    tell(
      'learned quotes',
      `🎉 견적 자동학습 완료! 신규 견적 +${addedQuotes}건${addedSubs ? `, 하청단가 +${addedSubs}건` : ''} 반영 (중복 스킵 ${skipped}개${failures})`,
      'success',
    );
  else if (!isSilent)
    showToast(
      `📁 스캔 완료 (${finished}개 확인 · 중복 스킵 ${skipped}개${failures})`,
      failed ? 'warn' : 'info',
    );
}

/**
 * The caller has already sorted out the files it knows and passes their number as known, which is
 * only used for the count of skipped ones.
 */
export async function runQueueTasks(found: readonly LearnFileTask[], known: number, isSilent: boolean) {
  if (progress.get().isRunning) {
    if (!isSilent) showToast('⏳ 이미 견적서 폴더 학습이 진행 중입니다.', 'info');
    return { ok: false, busy: true };
  }
  // A copy of a file has the same prices.
  const tasks = [...new Map(found.map((task) => [task.sha256, task])).values()];
  // Known files plus copies: with 10 known and 5 found, two of which share a hash, 4 tasks remain
  // and 11 are skipped.
  const skipped = known + found.length - tasks.length;
  const [first] = tasks;
  if (!first) {
    if (!isSilent) showToast(`✅ 새로 학습할 파일이 없습니다! (이미 학습 완료 건너뜀 ${skipped}개)`, 'info');
    return { ok: true, addedQuotes: 0, addedSubs: 0, skippedCount: skipped, failed: 0 };
  }
  isStopRequested = false;
  // Set before the first await, so that a second call made meanwhile finds isRunning and turns
  // back.
  progress.set({
    ...IDLE,
    isRunning: true,
    total: tasks.length,
    skipped,
    fileName: first.name,
    stage: '준비 중',
  });
  try {
    if (!(await isReadyToLearn(isSilent))) {
      // Nothing was read, so the started progress is wiped rather than left at 0 of total.
      progress.set(IDLE);
      return { ok: false };
    }
    await learnAll(tasks, isSilent);
  } finally {
    // Also when saving fails: a progress left as running would turn away every later run.
    progress.patch({ isRunning: false });
  }
  rebuildMergedGlobalsAndRefreshUI();
  tellResult(isSilent);
  const { addedQuotes, addedSubs, failed } = progress.get();
  return { ok: true, addedQuotes, addedSubs, skippedCount: skipped, failed };
}
