/** The learned prices as one file, to keep or to take to another PC. */

import { backsUp } from '../../backups/parts';
import { showToast } from '../../core/toast';
import { requireFinance } from '../../core/user/rights';
import { finishBeforeLeaving } from '../../core/user/work-under-way';
import { now, today } from '../../core/values/dates';
import { isRecord } from '../../core/values/json';
import { offerDownload } from '../../ui/files/download';
import { published } from './published';
import { readLearned, wrapCases } from './records';
import {
  isReadyToLearn,
  type LearnedDb,
  learnedDb,
  mergeInto,
  NOT_STORED,
  persistLearnedDb,
  putLearned,
  rebuildMergedGlobalsAndRefreshUI,
} from './store';

/**
 * The learned lists go into the file; the published ones only lend their totals to the stats,
 * which readLearned doesn't look at on the way back.
 */
export function exportLearnedDbJson(): boolean {
  if (!requireFinance('AI 학습 단가 백업', exportLearnedDbJson)) return false;
  const { history, quotes, cases } = learnedDb();
  // A history without quotes or cases is still worth a file, since it also records sources that
  // yielded neither.
  if (!quotes.length && !cases.length && !history.size) {
    showToast(
      '💡 아직 추가로 학습된 AI 단가 DB가 없습니다. 먼저 폴더 스캔이나 OCR 학습을 진행해 주세요!',
      'info',
    );
    return false;
  }
  const active = published.get();
  const backup = {
    format: 'calendar_ai_quote_learn_backup_v1',
    app: 'velmar-calendar',
    exportedAt: now(),
    stats: {
      learnedQuotesCount: quotes.length,
      learnedSubRecordsCount: cases.length,
      historyFilesCount: history.size,
      totalActiveQuotesCount: active.quotes.length,
      totalActiveSubCount: active.cases.length,
    },
    ...contentOf(learnedDb()),
  };
  // Covers building the text as well as offering it, so a failure in either ends in a message and
  // false.
  try {
    offerDownload(
      `AI학습DB백업_누브라AI비서_${today()}.json`,
      JSON.stringify(backup, null, 2),
      'application/json;charset=utf-8',
    );
  } catch (error) {
    showToast(`❌ 백업 파일 저장 오류: ${(error as Error).message}`, 'error');
    return false;
  }
  showToast(
    `💾 AI 학습 DB 백업 파일이 저장되었습니다! (견적 ${quotes.length}건 · 하청원가 ${cases.length}건 · 파일이력 ${history.size}건)`,
    'success',
  );
  return true;
}

/**
 * The keys must stay those that readLearned takes apart. The history is a Map, which
 * JSON.stringify would write as an empty object, so it is turned into a plain one first.
 */
const contentOf = ({ history, quotes, cases }: LearnedDb) => ({
  history: Object.fromEntries(history),
  quotesMaster: quotes,
  subcontract: wrapCases(cases),
});

/**
 * Clients are renamed before the merge, because quoteKeyOf uses the client's name for a quote
 * without a source hash. Publication comes before storing, so the additions are visible even when
 * isStored turns out false.
 */
async function addMissing(backup: Record<string, unknown>, nameOf = (party: string) => party) {
  const learned = readLearned(backup);
  const quotes = learned.quotes.map((quote) => ({ ...quote, client: nameOf(quote.client) }));
  const added = mergeInto(learnedDb(), { ...learned, quotes });
  rebuildMergedGlobalsAndRefreshUI();
  return { added, isStored: await persistLearnedDb() };
}

/** As one text, of which the browser's daily copies keep the same one only once. */
export const backUpLearnedPrices = () =>
  backsUp('learned-prices', {
    // Undefined while the stored prices can't be read, so that an unread database isn't copied as
    // an empty one. The content carries no export time, which would make equal copies differ.
    read: async () => ((await isReadyToLearn(true)) ? JSON.stringify(contentOf(learnedDb())) : undefined),
    async restore(copy, { nameOf }) {
      // A damaged copy becomes undefined, fails the record check and leaves the database as it
      // was.
      const backup = await parse(String(copy)).catch(() => undefined);
      if (isRecord(backup) && (await isReadyToLearn())) await addMissing(backup, nameOf);
    },
    async put(content) {
      if (!(await isReadyToLearn())) return;
      // Replaces the lists, where restore merges into them. Missing content is read as '{}' and
      // gives three empty lists; Object() turns a parsed null into an empty object that
      // readLearned can take apart.
      putLearned(readLearned(Object(await parse(String(content ?? '{}')))));
      rebuildMergedGlobalsAndRefreshUI();
      await persistLearnedDb();
    },
  });

type ImportResult =
  { ok: true; addedQ: number; addedS: number; addedH: number } | { ok: false; error: string };

function refuse(text: string, kind: 'warn' | 'error'): ImportResult {
  showToast(text, kind);
  return { ok: false, error: text };
}

async function parse(source: Blob | string | object): Promise<unknown> {
  // A Blob is read first, a string is parsed, and an object passes through as already parsed.
  // JSON.parse rejects a leading byte order mark, so it is cut off.
  const content = source instanceof Blob ? await finishBeforeLeaving(source.text()) : source;
  return typeof content === 'string' ? JSON.parse(content.replace(/^\uFEFF/, '')) : content;
}

/** Adds what a backup has and the database lacks. */
export async function importLearnedDbJson(source: Blob | string | object): Promise<ImportResult> {
  if (!requireFinance('AI 학습 단가 복원', () => importLearnedDbJson(source)))
    return { ok: false, error: '권한이 없습니다.' };
  let backup: unknown;
  try {
    backup = await parse(source);
  } catch {
    return refuse('❌ 학습 DB 복원 실패: JSON 형식 오류', 'error');
  }
  if (!isRecord(backup)) return refuse('❌ 올바른 AI 학습 DB 백업(.json) 파일이 아닙니다.', 'error');
  // readLearned leaves out records it can't shape, so a file holding nothing but broken ones
  // counts as empty. This is settled before the stored database is waited for.
  if (!Object.values(readLearned(backup)).some((list) => list.length))
    return refuse('⚠️ 선택한 JSON 파일에 복원할 학습 데이터가 없습니다.', 'warn');
  if (!(await isReadyToLearn())) return { ok: false, error: '학습 DB를 읽지 못했습니다.' };
  const { added, isStored } = await addMissing(backup);
  // The additions are already merged and published here; the result is still a failure because
  // they may not outlast the session.
  if (!isStored) return refuse(`⚠️ AI 학습 DB를 복원했지만 ${NOT_STORED}`, 'warn');
  const { quotes, cases } = published.get();
  showToast(
    `✅ AI 학습 DB 복원 완료! (견적 +${added.addedQ}건 · 하청원가 +${added.addedS}건 병합 / 총 견적 ${quotes.length}건 · 하청 ${cases.length}건)`,
    'success',
  );
  return { ok: true, ...added };
}
