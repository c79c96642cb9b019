/** Saving the studio into the vault, and what is done with a saved quote. */

import { offerToCard } from '../../books/party/card-offer';
import type { ForCard } from '../../books/party/party-details';
import type { DocType, ShareMode } from '../../books/quotes/document';
import { asThemeKey } from '../../books/quotes/themes';
import { titleWithoutTag } from '../../books/rules/ledger/details';
import { mayStore, memoWithoutCosts } from '../../books/visibility';
import { deleteEvent } from '../../calendar/actions/delete-event';
import { command } from '../../core/command';
import { changeRows, commitRows } from '../../core/data/rows';
import { toastWhenSaved } from '../../core/outcome';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';
import { withToParticle } from '../../core/values/hangul';
import { formatWon } from '../../core/values/money';
import { eventPrintRequest } from '../../papers/event-outputs';
import { renderPrintableQuoteWindow } from '../../papers/print';
import { confirmAction } from '../../ui';
import { followStage } from '../studio/automatics';
import { forCardOf, hasDetails } from '../studio/client';
import {
  BLANK_FORM,
  isEmptyDocument,
  propose,
  QUOTE_TITLE,
  readStudio,
  type StudioForm,
  studioDraft,
  titleOfItems,
} from '../studio/draft';
import {
  editableRows,
  findLiveEvent,
  noteSaved,
  paymentFieldsOf,
  replaceDocument,
  showInStudio,
  takeColleaguesChanges,
  titleThatHolds,
} from '../studio/form-of';
import { hasValidTotal, isUnbilled } from '../studio/job';
import { mayUseStudio, studioCommand } from '../studio/rights';
import { saveQsmStudioToCalendar } from '../studio/save';
import { beginAnew, isForOther, isRenamedOrder, isTakenOver, otherClientOf } from '../studio/which-job';
import { clientQuestion } from '../studio/whose-client';
import { noteNewNumber } from './own-number';
import {
  clientOf,
  findSavedQuote,
  firstVersion,
  formOfQuote,
  isLaterOrder,
  isSameOffer,
  nextVersion,
  QUOTE_STAGES,
  stageOf,
  vaultDataOf,
  withVaultData,
} from './saved-quote';

const vaultBadge = (text: string): StudioForm['badge'] => ({ mode: 'vault', text, tone: 'primary' });
const labelOf = (quote: CalendarEvent) =>
  [vaultDataOf(quote).quoteNo, quote.client_name || quote.title].filter(Boolean).join(' · ');

function announceSave(quote: CalendarEvent, isSilent: boolean): void {
  const { quoteNo, version } = vaultDataOf(quote);
  const subject = `📂 [${labelOf(quote)}] 견적서가`;
  if (isSilent) {
    if (version === 1)
      showToast(`📂 작성하신 견적서가 [${quoteNo}] 번호로 보관함에 자동 백업되었습니다.`, 'info');
  } else if (version === 1) {
    showToast(
      `${subject} [저장된 견적 보관함]에 저장되었습니다! 언제든 불러와 재편집·출력할 수 있습니다.`,
      'success',
    );
  } else {
    showToast(
      `${subject} v${version} 버전으로 보관함에 저장되었습니다! (이전 v${version - 1} 이력 자동보존)`,
      'success',
    );
  }
}

/** The job keeps the price at which it was booked, or to which it was changed on the calendar: a paper may ask for another. */
function remindOfBookedPrice(quote: CalendarEvent): void {
  const { linkedEventId, totalAmount } = vaultDataOf(quote);
  const job = findLiveEvent(linkedEventId);
  const booked = Number(job?.amount) || 0;
  if (booked && totalAmount && booked !== totalAmount && !isForOther(job!, quote))
    showToast(
      `📅 달력·장부의 작업은 ${formatWon(booked)} 그대로입니다. ${formatWon(totalAmount)}으로 바꾸려면 [달력반영]을 눌러 주세요.`,
      'warn',
    );
}

async function save(forceNew: boolean, isSilent: boolean): Promise<CalendarEvent | null> {
  if (isEmptyDocument(readStudio())) {
    if (!isSilent) showToast('보관함에 저장할 상호명, 건명 또는 산출 품목을 입력해 주세요.', 'warn');
    return null;
  }
  if (!hasValidTotal(readStudio())) return null;
  const askWhose = clientQuestion();
  if (askWhose && !isSilent && !(await askWhose())) return null;
  // Whoever prints a quote isn't asked: it is kept by itself, and makes no name known.
  const isClientOpen = askWhose && isSilent;
  const opened = findSavedQuote(studioDraft.get().vaultId);
  const isForNext = Boolean(opened && isTakenOver(opened));
  const stored = forceNew || isForNext ? undefined : opened;
  if (!mayStore(stored)) return null;
  if (isForNext || forceNew) beginAnew();
  if (stored) {
    const present = formOfQuote(stored);
    takeColleaguesChanges(present);
    propose({ stage: present.stage });
  }
  // An old offer is often the start of one to somebody else. Linked to the old job, it would replace that one's sale.
  const linked = findLiveEvent(studioDraft.get().eventId);
  const isToOther = !stored && linked && otherClientOf(linked);
  // The first client's job stays open here: who only corrects a name is asked about it when the job is saved.
  if (forceNew || (isToOther && !isForNext)) studioDraft.set({ eventId: '', ...paymentFieldsOf(undefined) });
  // A new price is offered from today on: dated as the former one, it might have expired before it is read.
  // That of a job in progress keeps its day; one that is over and paid is ordered again.
  const isNewOffer = stored && isLaterOrder(stored) && !isSameOffer(stored, readStudio());
  const job = findLiveEvent(studioDraft.get().eventId);
  const isOver = job && job.start_date < today() && paymentFieldsOf(job).paymentStatus === 'paid';
  const isOpen = job && !isOver && !isRenamedOrder(job, stored);
  if (isNewOffer && !isOpen) propose({ date: today() });
  const typed = readStudio();
  const doc = { ...typed, title: titleThatHolds() || titleOfItems(typed, QUOTE_TITLE) };
  if (doc.title !== typed.title) studioDraft.set({ title: doc.title });
  if (stored && isSilent && isSameOffer(stored, doc)) return stored;

  const version = stored ? nextVersion(stored, doc) : firstVersion(isForNext ? { ...doc, eventId: '' } : doc);
  const quote = isClientOpen ? withVaultData(version, { isClientOpen }) : version;
  const { cards, offer }: ForCard = hasDetails(doc) && !isClientOpen ? forCardOf(doc) : { cards: [] };
  const saving = commitRows({ cal_events: [quote], cal_clients: cards });
  if (!stored) noteNewNumber(quote.id);
  const status = `보관함 ${stored ? '편집 중' : '저장됨'}`;
  studioDraft.set({
    vaultId: quote.id,
    badge: vaultBadge(`📂 ${status}: ${labelOf(quote)} (v${vaultDataOf(quote).version})`),
  });
  studioDraft.set({ stage: doc.stage }, 'initial');
  noteSaved();
  if ((await saving) === 'failed') return null;
  if (!isSilent) offerToCard(offer);
  announceSave(quote, isSilent);
  remindOfBookedPrice(quote);
  return quote;
}

/** The save that is under way, and the form as it left it. */
let running: { form: StudioForm; result: Promise<CalendarEvent | null> } | undefined;

/** A second press joins the first, unless something was typed in between. */
export const saveQsmToQuoteVault = command(
  'saveQsmToQuoteVault',
  async (forceNew: boolean = false, silentAuto: boolean = false): Promise<CalendarEvent | null> => {
    if (!mayUseStudio(() => saveQsmToQuoteVault(forceNew, silentAuto))) return null;
    if (running?.form === studioDraft.get()) return running.result;
    const result = save(forceNew, silentAuto).finally(() => {
      if (running?.result === result) running = undefined;
    });
    running = { form: studioDraft.get(), result };
    return result;
  },
);

/** Saves a quote to the vault when it is printed or sent, unless it belongs to a job, which keeps it. */
export const autoSaveCurrentQsmToVaultIfNeeded = command('autoSaveCurrentQsmToVaultIfNeeded', async () => {
  const { eventId, vaultId, items, total } = readStudio();
  const isReadOnly = state.currentUser?.role === 'viewer';
  // The memo alone may name the price.
  if (!(items.length || total) || (eventId && !vaultId) || isReadOnly) return null;
  return saveQsmToQuoteVault(false, true);
});

/** A command on one saved quote, which does nothing when that one is gone. */
function quoteCommand<A extends unknown[], R>(name: string, act: (quote: CalendarEvent, ...rest: A) => R) {
  return studioCommand(name, (id: string, ...rest: A) => {
    const quote = findSavedQuote(id);
    return quote && act(quote, ...rest);
  });
}

function load(quote: CalendarEvent): void {
  const { quoteNo, version, linkedEventId } = vaultDataOf(quote);
  const label = `${quoteNo || 'QT-견적'} · ${quote.client_name || quote.title}`;
  showInStudio({
    ...formOfQuote(quote),
    ...paymentFieldsOf(findLiveEvent(linkedEventId)),
    vaultId: quote.id,
    eventId: linkedEventId,
    // What was offered keeps its price, whatever the client prefers by now.
    userManualVat: true,
    badge: vaultBadge(`📂 보관함 불러옴: ${label} (현재 v${version})`),
  });
  showToast(
    `📂 [${label}] (v${version}) 견적을 불러왔습니다! 수정 후 저장하면 ${withToParticle(`v${version + 1}`)} 버전이 기록됩니다.`,
    'info',
  );
}

export const loadSavedQuoteFromVault = quoteCommand('loadSavedQuoteFromVault', (quote) =>
  replaceDocument(() => {
    load(quote);
    remindOfBookedPrice(quote);
  }),
);

/** Only a preview: saving it makes it the next version. */
function showEarlierVersion(quote: CalendarEvent) {
  const { quoteNo, versionHistory } = vaultDataOf(quote);
  const earlier = versionHistory.at(-1);
  if (!earlier) return showToast('저장된 이전 버전 이력이 없습니다.', 'info');
  load(quote);
  const current = studioDraft.get();
  const vatMode = earlier.vatMode || current.vatMode;
  const total = formatWon(earlier.totalAmount);
  const text = `⏪ 이전 버전(v${earlier.version}) 복원 미리보기 중: ${quoteNo || 'QT-견적'} (합계 ${total})`;
  studioDraft.set({
    title: earlier.title || current.title,
    memo: earlier.memo ?? current.memo,
    vatMode,
    theme: asThemeKey(earlier.theme || current.theme),
    items: earlier.items?.length ? editableRows(earlier.items, vatMode) : current.items,
    badge: { mode: 'vault_preview', text, tone: 'warn' },
  });
  // Nobody has chosen it, so that booking this version may still move it on. What is booked stays a contract.
  const stage = (isUnbilled(findLiveEvent(current.eventId)) && earlier.quoteStage) || current.stage;
  studioDraft.set({ stage }, 'initial');
  showToast(
    `⏪ [${quoteNo || '견적'}] 이전 v${earlier.version} 내역(${total})을 스튜디오로 불러왔습니다! [보관함 수정저장]을 누르면 확정됩니다.`,
    'info',
  );
}

export const restorePreviousVaultVersion = quoteCommand('restorePreviousVaultVersion', (quote) =>
  replaceDocument(() => showEarlierVersion(quote)),
);

function setStage(id: string, quoteStage: string) {
  if (studioDraft.get().vaultId === id) studioDraft.set({ stage: quoteStage }, 'initial');
  return changeRows('cal_events', id, (quote) => withVaultData(quote, { quoteStage }));
}

export const cycleVaultQuoteStage = quoteCommand('cycleVaultQuoteStage', async (quote) => {
  if (!mayStore(quote)) return;
  const { quoteNo, quoteStage, linkedEventId } = vaultDataOf(quote);
  const following = QUOTE_STAGES[(QUOTE_STAGES.indexOf(quoteStage) + 1) % QUOTE_STAGES.length]!;
  const next = stageOf({ quoteStage: following, linkedEventId });
  const message = `🏷️ [${quoteNo || quote.client_name}] 견적 상태가 [${next}](으)로 변경되었습니다.`;
  const saving = setStage(quote.id, next);
  if (studioDraft.get().vaultId === quote.id) followStage();
  await toastWhenSaved(saving, message, 'info');
});

export const printSavedVaultQuote = quoteCommand(
  'printSavedVaultQuote',
  (quote, docType: DocType = 'quote', shareMode: ShareMode = '') =>
    renderPrintableQuoteWindow(
      {
        ...eventPrintRequest(quote, docType),
        title: titleWithoutTag(quote.title) || `${quote.client_name} 견적서`,
        client: clientOf(quote),
        memo: memoWithoutCosts(vaultDataOf(quote).memo),
        files: [],
        _userManualVat: true,
        shareMode,
      },
      [quote],
    ),
);

/** The saved quote stays in the vault, linked to its job: promoting it again updates that job. */
async function promote(quote: CalendarEvent): Promise<void> {
  load(quote);
  if (isUnbilled(findLiveEvent(studioDraft.get().eventId))) studioDraft.set({ paymentStatus: 'unpaid' });
  if (await saveQsmStudioToCalendar()) await setStage(quote.id, '계약확정');
}

export const promoteVaultQuoteToCalendar = quoteCommand('promoteVaultQuoteToCalendar', async (quote) => {
  if (mayStore(quote)) await replaceDocument(() => promote(quote));
});

export const deleteVaultQuote = quoteCommand('deleteVaultQuote', async (quote) => {
  const label = labelOf(quote);
  const text = `정말 [${label}] 저장된 견적을 보관함에서 삭제하시겠습니까?\n(삭제된 항목은 휴지통에서 복원할 수 있습니다)`;
  if (!mayStore(quote) || !(await confirmAction({ text, danger: true }))) return;
  // Nothing of it is stored any more, so all of it counts as typed.
  const form = studioDraft.get();
  if (form.vaultId === quote.id) studioDraft.set({ ...form, vaultId: '', badge: BLANK_FORM.badge });
  await toastWhenSaved(deleteEvent(quote.id), `🗑️ [${label}] 견적이 보관함에서 삭제되었습니다.`, 'info');
});
