import { resolveParty } from '../../books/party/vendors';
import { isOffer } from '../../books/rules/classify';
import { getEventLedgerNums } from '../../books/rules/event-figures';
import { remindOfIssuedInvoice } from '../../books/rules/tax-invoice';
import { mayStore } from '../../books/visibility';
import { askAboutDeposit, mayHoldDeposit } from '../../calendar/actions/deposit-question';
import { command } from '../../core/command';
import { commitRows, findRow } from '../../core/rows';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';
import { formatWon } from '../../core/values/money';
import { inBrackets } from '../../core/values/text';
import { askWhichWay, holdsUnreadNumber } from '../../ui';
import { findSavedQuote, formOfQuote, vaultDataOf, withVaultData } from '../vault/saved-quote';
import { clientRecordsOf } from './client';
import { isEmptyDocument, readStudio, STUDIO_MODAL, studioDraft } from './draft';
import {
  findLiveEvent,
  formOf,
  keepPlaceOnCalendar,
  noteSaved,
  paymentFieldsOf,
  studioLoaded,
  takeColleaguesChanges,
} from './form-of';
import { firstJobIdOf, hasValidTotal, inventJobTitle, jobRows, keepsItsMoney } from './job';
import { mayUseStudio } from './rights';

/** The user has put another client in the place of the job's. */
const isForOther = ({ client_name }: CalendarEvent) =>
  Boolean(client_name) &&
  studioDraft.originOf('client') === 'user' &&
  resolveParty(client_name!).name !== readStudio().client;

/** What makes the job more than this quote's: it is paid or invoiced, or its price was changed on the calendar. */
function differencesOf(job: CalendarEvent, quote: CalendarEvent): string[] {
  const { status } = getEventLedgerNums(job);
  const { totalAmount, versionHistory } = vaultDataOf(quote);
  const offered = [totalAmount, ...versionHistory.map((version) => version.totalAmount)];
  const amount = Number(job.amount) || 0;
  return [
    status === 'paid' ? '수금이 끝난 일정입니다.' : '',
    job.tax_invoice_status === 'issued' ? '세금계산서가 발행된 일정입니다.' : '',
    amount && !offered.includes(amount) ? '이 견적과 다른 금액으로 수정된 일정입니다.' : '',
  ].filter(Boolean);
}

/**
 * Since the quote was loaded, a colleague may have given it a new version, and made the job. A repeat order has let go
 * of that by the user's choice.
 */
function takeColleaguesQuote(): void {
  const { eventId, vaultId, date, category } = studioDraft.get();
  const quote = findSavedQuote(vaultId);
  if (!quote) return;
  takeColleaguesChanges({ ...formOfQuote(quote), date, category });
  const job = findLiveEvent(vaultDataOf(quote).linkedEventId);
  if (!eventId && job && studioDraft.originOf('eventId') !== 'user')
    studioDraft.set({ eventId: job.id, ...paymentFieldsOf(job) }, 'initial');
}

/** The job that the user has chosen to update with what is in the studio. */
let confirmedJobId = '';
studioLoaded.on(() => {
  confirmedJobId = '';
});

/**
 * A repeat order begins with the old quote, and the next client's bill with the last one's. Neither must replace the
 * sale that came of it. False: don't save.
 */
function chooseJob(): true | Promise<boolean> {
  const { eventId, vaultId } = studioDraft.get();
  const [job, quote] = [findLiveEvent(eventId), findSavedQuote(vaultId)];
  if (!job || keepsItsMoney(job)) return true;
  const differences = quote && job.id !== confirmedJobId ? differencesOf(job, quote) : [];
  if (isForOther(job)) differences.unshift(`${inBrackets(job.client_name!)} 앞으로 등록한 일정입니다.`);
  return differences.length ? askWhichJob(job, differences) : true;
}

async function askWhichJob(job: CalendarEvent, differences: readonly string[]): Promise<boolean> {
  const { date, priced } = readStudio();
  const answer = await askWhichWay({
    title: '이 견적으로 등록한 일정이 있습니다',
    text: [
      ...differences,
      '',
      `기존 일정: ${job.start_date} · ${formatWon(Number(job.amount) || 0)}`,
      `지금 견적: ${date} · ${formatWon(priced.grandTotal)}`,
    ].join('\n'),
    choices: [
      { value: 'update', label: '기존 일정 갱신' },
      { value: 'new', label: '새 일정' },
    ],
  });
  if (answer === 'new') {
    const { paymentStatus, loadedPaymentStatus, vaultId } = studioDraft.get();
    // A repeat order is owed by itself, whatever was paid for the first, and from today unless the user has typed a day.
    const isChosen = paymentStatus !== loadedPaymentStatus || isOffer(job);
    studioDraft.set({
      eventId: '',
      vaultId: isForOther(job) ? '' : vaultId,
      paymentStatus: isChosen ? paymentStatus : 'unpaid',
      loadedPaymentStatus: 'none',
    });
    if (date < today() && studioDraft.originOf('date') !== 'user')
      studioDraft.set({ date: today() }, 'initial');
  }
  if (answer === 'update') confirmedJobId = job.id;
  return answer !== undefined;
}

/**
 * Creates or updates the job, and tells whether it was stored. The draft names the job before anything is
 * awaited, so a second press updates the same one.
 */
export const saveQsmStudioToCalendar = command('saveQsmStudioToCalendar', async (): Promise<boolean> => {
  if (!mayUseStudio(saveQsmStudioToCalendar) || holdsUnreadNumber(`#${STUDIO_MODAL}`)) return false;
  if (isEmptyDocument(readStudio())) {
    showToast('거래처명, 건명, 또는 산출 품목을 입력해 주세요.', 'warn');
    return false;
  }
  if (!hasValidTotal(readStudio())) return false;
  takeColleaguesQuote();
  // Without a question nothing is awaited before the draft names its job.
  const isChosen = chooseJob();
  if (isChosen !== true && !(await isChosen)) return false;
  const stored = findLiveEvent(studioDraft.get().eventId);
  if (!mayStore(stored)) return false;
  if (stored && studioDraft.get().vaultId) keepPlaceOnCalendar(stored);
  else if (stored) takeColleaguesChanges(formOf(stored));
  if (!readStudio().title) studioDraft.set({ title: inventJobTitle(readStudio()) });

  const doc = readStudio();
  const isNewlyPaid = !stored && doc.paymentStatus === 'paid';
  const money = { party: doc.client, before: 0, typed: isNewlyPaid ? doc.priced.grandTotal : 0 };
  const answered = mayHoldDeposit(money) ? await askAboutDeposit(money) : undefined;
  if (answered === null) return false;
  const quote = findSavedQuote(doc.vaultId);
  const firstId = quote && !vaultDataOf(quote).linkedEventId ? firstJobIdOf(quote) : undefined;
  const rows = jobRows(
    doc,
    stored,
    findRow('cal_events', firstId) ? undefined : firstId,
    answered?.usesCredit ? answered.received : undefined,
  );
  const job = rows[0]!;
  // Without the link, promoting the saved quote later would book the same sale a second time.
  if (quote && vaultDataOf(quote).linkedEventId !== job.id)
    rows.push(withVaultData(quote, { linkedEventId: job.id }));
  const saving = commitRows({ cal_events: rows, cal_clients: clientRecordsOf(doc) }, { audit: job.title });
  studioDraft.set({ eventId: job.id, ...paymentFieldsOf(job) });
  // The saved quote may still be another one than its job.
  if (!quote) noteSaved();
  if ((await saving) === 'failed') return false;

  if (stored) {
    showToast(`💾 ${inBrackets(job.title)} 일정 및 견적·거래명세 내역이 업데이트되었습니다!`, 'success');
    remindOfIssuedInvoice(stored, job);
    return true;
  }
  if (studioDraft.get().eventId === job.id) {
    const text = `✏️ 저장 완료 · 편집 모드: [${doc.date}] ${job.title}`;
    studioDraft.set({ badge: { mode: 'saved', text, tone: 'success' } });
  }
  showToast(
    isOffer(job)
      ? `💾 ${inBrackets(job.title)} 견적이 달력(${doc.date})에 등록되었습니다. 청구하기 전까지 미수금에 들어가지 않습니다.`
      : `💾 ${inBrackets(job.title)} 내역이 달력(${doc.date})과 통합 장부에 등록되었습니다!`,
    'success',
  );
  return true;
});
