import { mayStore } from '../../books/visibility';
import { command } from '../../core/command';
import { commitRows } from '../../core/rows';
import { showToast } from '../../core/toast';
import { findSavedQuote, vaultDataOf, withVaultData } from '../vault/saved-quote';
import { clientRecordsOf } from './client';
import { isEmptyDocument, readStudio, studioDraft } from './draft';
import {
  findLiveEvent,
  formOf,
  keepPlaceOnCalendar,
  noteSaved,
  paymentFieldsOf,
  takeColleaguesChanges,
} from './form-of';
import { inventJobTitle, jobRows } from './job';
import { mayUseStudio } from './rights';

/**
 * Creates or updates the job, and tells whether it was stored. The draft names the job before anything is
 * awaited, so a second press updates the same one.
 */
export const saveQsmStudioToCalendar = command('saveQsmStudioToCalendar', async (): Promise<boolean> => {
  if (!mayUseStudio(saveQsmStudioToCalendar)) return false;
  if (isEmptyDocument(readStudio())) {
    showToast('거래처명, 건명, 또는 산출 품목을 입력해 주세요.', 'warn');
    return false;
  }
  const stored = findLiveEvent(studioDraft.get().eventId);
  if (!mayStore(stored)) return false;
  if (stored && studioDraft.get().vaultId) keepPlaceOnCalendar(stored);
  else if (stored) takeColleaguesChanges(formOf(stored));
  if (!readStudio().title) studioDraft.set({ title: inventJobTitle(readStudio()) });

  const doc = readStudio();
  const rows = jobRows(doc, stored);
  const job = rows[0]!;
  // Without the link, promoting the saved quote later would book the same sale a second time.
  const quote = findSavedQuote(doc.vaultId);
  if (quote && vaultDataOf(quote).linkedEventId !== job.id)
    rows.push(withVaultData(quote, { linkedEventId: job.id }));
  const saving = commitRows({ cal_events: rows, cal_clients: clientRecordsOf(doc) });
  studioDraft.set({ eventId: job.id, ...paymentFieldsOf(job) });
  // The saved quote may still be another one than its job.
  if (!quote) noteSaved();
  if ((await saving) === 'failed') return false;

  if (stored) {
    showToast(`💾 [${job.title}] 일정 및 견적·거래명세 내역이 업데이트되었습니다!`, 'success');
    return true;
  }
  if (studioDraft.get().eventId === job.id) {
    const text = `✏️ 저장 완료 · 편집 모드: [${doc.date}] ${job.title}`;
    studioDraft.set({ badge: { mode: 'saved', text, tone: 'success' } });
  }
  showToast(`💾 [${job.title}] 내역이 달력(${doc.date})과 통합 장부에 등록되었습니다!`, 'success');
  return true;
});
