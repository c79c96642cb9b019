/** Opening the centre, and what the studio starts from: a blank document or a job. */

import { findDirectoryEntry } from '../../books/party/directory';
import { resolveParty } from '../../books/party/vendors';
import { getQuoteSupplierConfig } from '../../books/profile';
import { vatModeOrDefault } from '../../books/quotes/event-quote';
import { newQuoteItem } from '../../books/quotes/rows';
import { asThemeKey } from '../../books/quotes/themes';
import { isSavedQuoteVaultEvent } from '../../books/rules/classify';
import { command } from '../../core/command';
import { showToast } from '../../core/toast';
import type { CalendarEvent } from '../../core/types';
import { today } from '../../core/values/dates';
import { inBrackets } from '../../core/values/text';
import { setActiveStudioMenu } from '../../shell/navigation';
import { showModal } from '../../ui';
import { loadSavedQuoteFromVault } from '../vault/commands';
import { onQsmClientInput } from './client';
import { listView } from './documents';
import { BLANK_FORM, STUDIO_MODAL, studioDraft } from './draft';
import {
  findLiveEvent,
  formOf,
  paymentFieldsOf,
  replaceDocument,
  showInStudio,
  takeColleaguesChanges,
} from './form-of';
import { studioCommand } from './rights';
import { takeColleaguesQuote } from './which-job';

export const toggleQsmStudioBody = command('toggleQsmStudioBody', (expand?: boolean): void =>
  studioDraft.set({ isCollapsed: !(expand ?? studioDraft.get().isCollapsed) }),
);

export const resetQsmStudio = command('resetQsmStudio', (showFeedback: boolean = false): void => {
  showInStudio({
    ...BLANK_FORM,
    // A paper is issued today, whatever day the calendar shows.
    date: today(),
    vatMode: vatModeOrDefault(),
    theme: asThemeKey(getQuoteSupplierConfig().defaultTheme),
    items: [newQuoteItem()],
  });
  if (!showFeedback) return;
  setTimeout(() => document.getElementById('qsm-client')?.focus());
  showToast('✨ 새 견적서·거래명세서 작성 스튜디오가 준비되었습니다.', 'info');
});

/** Empties the studio, unless the user keeps what isn't stored yet: false then. */
export const beginDocument = async (showFeedback = false): Promise<boolean> =>
  (await replaceDocument(() => {
    resetQsmStudio(showFeedback);
    return true;
  })) ?? false;

function loadEvent(event: CalendarEvent): void {
  const form = formOf(event);
  showInStudio({
    ...form,
    ...paymentFieldsOf(event),
    eventId: event.id,
    badge: { mode: 'edit', text: `✏️ 기존 일정 연동 편집 중: [${form.date}] ${event.title}`, tone: 'warn' },
  });
  showToast(
    `✏️ ${inBrackets(event.title)} 내역을 상단 스튜디오로 불러왔습니다. 품목·금액 수정 후 인쇄하거나 저장하세요!`,
    'info',
  );
}

export const loadEventIntoQsmStudio = studioCommand('loadEventIntoQsmStudio', (eventId: string) => {
  const event = findLiveEvent(eventId);
  if (!event) return;
  return isSavedQuoteVaultEvent(event)
    ? loadSavedQuoteFromVault(eventId)
    : replaceDocument(() => loadEvent(event));
});

/** Nobody has typed it, so the studio may be left without a question. */
function setClient(client: string): void {
  studioDraft.set({ client }, 'opened');
  onQsmClientInput(client);
}

/** What stands in the studio for another client is no quote for this one. */
function addressTo(client: string): unknown {
  const form = studioDraft.get();
  const isStored = Boolean(form.eventId || form.vaultId);
  const isOther = resolveParty(form.client).name !== resolveParty(client).name;
  if (!isOther) return onQsmClientInput(client);
  if (!isStored && !form.client.trim()) return setClient(client);
  return replaceDocument(() => {
    resetQsmStudio();
    setClient(client);
  });
}

/** The studio keeps its document while it is closed. Its price may be read out to the customer when it is opened again. */
function showPresentState(): void {
  const { vaultId, eventId } = studioDraft.get();
  const job = findLiveEvent(eventId);
  if (vaultId) takeColleaguesQuote();
  else if (job) takeColleaguesChanges(formOf(job));
}

export const openQuoteStatementManagerModal = studioCommand(
  'openQuoteStatementManagerModal',
  (initialClient: string = '', eventIdToLoad: string = '') => {
    const client = initialClient.trim();
    listView.patch({ client: findDirectoryEntry(client) ? client : '' });
    if (!studioDraft.get().items.length) resetQsmStudio();
    else if (!eventIdToLoad) showPresentState();
    setActiveStudioMenu('quote');
    showModal(STUDIO_MODAL);
    if (eventIdToLoad) void loadEventIntoQsmStudio(eventIdToLoad);
    else if (client) void addressTo(client);
  },
);
