/** Opening the proof studio, and the ways in which drafts get there. */

import { asVatMode, getQuoteVatBreakdown, lineAmount } from '../../books/documents/totals';
import { isSameParty } from '../../books/party/vendors';
import { canViewEvent } from '../../books/visibility';
import { command } from '../../core/command';
import { getEventQuoteData } from '../../core/data/quote-data';
import { findRow } from '../../core/data/rows';
import { showToast } from '../../core/toast';
import type { CalendarEvent, QuoteItem } from '../../core/types';
import { holds } from '../../core/user/desk';
import { hasFinancePermission } from '../../core/user/rights';
import { today } from '../../core/values/dates';
import { findQuantities } from '../../korean/quantities';
import { closeStudioWorkspaceModals, setActiveStudioMenu } from '../../shell/navigation';
import { closeModal, confirmAction, observable, showModal } from '../../ui';
import { sitePhotosOf, workOf } from '../jobs';
import { sizesIn } from '../measuring/bridge';
import { clientOf } from '../measuring/event-photos';
import { getMesuroBridge } from '../measuring/frame';
import { linkedEvent } from '../measuring/link';
import {
  appendDpsDraftItem,
  type DraftFields,
  dpsState,
  FIRST_STAGE,
  ownDrafts,
  PROOF_MODAL,
  replaceDrafts,
  selectDpsLayout,
} from './board';
import { extractAutoSpecFromFilename } from './dimensions';

/** The job that the proof is for. */
export function linkedJob(): CalendarEvent | undefined {
  const event = findRow('cal_events', dpsState.get().linkedEventId);
  return event && canViewEvent(event) ? event : undefined;
}

function warnOfUnread(unread: number): void {
  if (unread)
    showToast(`시안 이미지 ${unread}장을 불러오지 못했습니다. 파일이나 인터넷 연결을 확인해 주세요.`, 'warn');
}

/** A job that was entered as one sum has "1식" there, which the card would show as the sign's width. */
const sizeOf = (spec: string) =>
  findQuantities(spec).some(({ start, end, measure }) => measure === '개' && end - start === spec.length)
    ? ''
    : spec;

function draftsOf(event: CalendarEvent) {
  const { items, ...quote } = getEventQuoteData(event);
  const vatMode = asVatMode(quote.vatMode);
  // The card adds the drafts' amounts up, and names the sum as without VAT.
  const amountOf = (item: QuoteItem) => getQuoteVatBreakdown(lineAmount(item, vatMode), vatMode).supply;
  const seesPrices = hasFinancePermission();
  return sitePhotosOf(event).map((source, i) => {
    const item = items[i];
    return {
      source,
      isSitePhoto: true,
      label: item?.name || `시안 #${i + 1}`,
      spec: sizeOf(String(item?.spec ?? '').trim()),
      qty: item?.qty ? `${item.qty}식` : '1식',
      price: seesPrices && item ? String(amountOf(item) || '') : '',
    };
  });
}

/** The job whose customer and drafts the board holds, also after the link was taken off. */
const jobOfBoard = observable('');
holds([jobOfBoard.keep], { storedAs: 'job-of-proof' });

const confirmLoss = (text: string, confirmLabel: string) =>
  confirmAction({ text, confirmLabel, cancelLabel: '지금 시안 유지', danger: true });

/** Whether the board was made for another job than this one (none, for an empty id), or for another customer. */
function isOthersBoard(eventId: string): boolean {
  if (jobOfBoard.get()) return jobOfBoard.get() !== eventId;
  const event = findRow('cal_events', eventId);
  const [typed, client] = [dpsState.get().client.trim(), event ? clientOf(event) : ''];
  return typed !== '' && client !== '' && !isSameParty(typed, client);
}

/** "채널간판 시안 전달": that the draft is sent is the firm's own note, and no title for the customer. */
const proofTitle = (event: CalendarEvent) =>
  `${workOf(event).replace(/(?:^|\s+)(?:디자인\s)?시안(?:\s.*)?$/, '')} 디자인 시안 안내`.trim();

/** What was written for another customer goes. */
function addressBoardTo(eventId: string): void {
  const isOther = isOthersBoard(eventId);
  jobOfBoard.set(eventId);
  dpsState.set({ linkedEventId: eventId });
  if (isOther) {
    dpsState.set({ client: '', title: '', notice: '', stage: FIRST_STAGE });
    dpsState.set({ date: today() }, 'opening');
  }
  const event = linkedJob();
  if (!event) return;
  const client = clientOf(event);
  dpsState.set({
    ...(client && { client }),
    title: proofTitle(event),
  });
}

export const onDpsEventLinkChanged = command('onDpsEventLinkChanged', async (linkedEventId: string) => {
  // The board can go on without a link; a save then starts a new event.
  if (!linkedEventId) return dpsState.set({ linkedEventId });
  const event = findRow('cal_events', linkedEventId);
  const drafts = event && canViewEvent(event) ? draftsOf(event) : [];
  const isOther = isOthersBoard(linkedEventId);
  const own = ownDrafts();
  // The finished card is saved into the linked job, so a job is often chosen last.
  const isReplaced =
    !own ||
    ((isOther || drafts.length > 0) &&
      (await confirmLoss(
        isOther
          ? `지금 시안보드의 시안 ${own}컷은 다른 일정의 것입니다. 지우고 새로 시작할까요?`
          : `일정 사진 ${drafts.length}장을 불러오면 지금 등록한 시안 ${own}컷이 지워집니다. 불러올까요?`,
        drafts.length ? '일정 사진 불러오기' : '시안 지우고 시작',
      )));
  // Drafts that are kept stay with their customer.
  if (isOther && !isReplaced) return;
  addressBoardTo(linkedEventId);
  if (isOther) dpsState.set({ items: [] }, 'loaded');
  if (!isReplaced || !drafts.length) return;
  // Another job may have been chosen while the pictures were on their way.
  const isWanted = () => dpsState.get().linkedEventId === linkedEventId;
  const count = await replaceDrafts(drafts, isWanted);
  if (!isWanted()) return;
  if (count) showToast(`📅 일정에서 첨부 이미지 ${count}장과 품목 정보를 불러왔습니다!`, 'success');
  warnOfUnread(drafts.length - count);
});

/** Before a photo of this job, or of none, comes onto the board. False when the board stays with another one. */
async function makeRoomFor(eventId: string): Promise<boolean> {
  if (isOthersBoard(eventId)) {
    const own = ownDrafts();
    const isAgreed =
      !own ||
      (await confirmLoss(
        `지금 시안보드의 시안 ${own}컷은 이 실측 사진과 다른 일정의 것입니다. 지우고 실측 사진으로 새로 시작할까요?`,
        '새 시안 시작',
      ));
    if (!isAgreed) return false;
    dpsState.set({ items: [] }, 'loaded');
  }
  if (eventId !== jobOfBoard.get() || eventId !== dpsState.get().linkedEventId) addressBoardTo(eventId);
  return true;
}

export const openDesignProofStudioModal = command(
  'openDesignProofStudioModal',
  async (eventId: string = ''): Promise<void> => {
    if (document.body.dataset['studio']) closeStudioWorkspaceModals();
    setActiveStudioMenu('design_proof');
    if (!dpsState.get().date) dpsState.set({ date: today() }, 'opening');
    showModal(PROOF_MODAL);
    if (eventId) await onDpsEventLinkChanged(eventId);
  },
);
export const closeDesignProofStudioModal = command('closeDesignProofStudioModal', () =>
  closeModal(PROOF_MODAL),
);

interface ExternalProofDraft extends DraftFields {
  dataUrl: string;
  isAnnotated?: boolean;
}

interface ProofProjectMeta {
  client?: string;
  title?: string;
  layoutId?: string;
  /** The job that the drafts belong to; empty for none. Without it they join whatever is on the board. */
  eventId?: string;
}

export const pushExternalDraftsToProofStudio = command(
  'pushExternalDraftsToProofStudio',
  async (drafts: readonly ExternalProofDraft[] = [], project: ProofProjectMeta = {}): Promise<void> => {
    await openDesignProofStudioModal();
    const { client, title, layoutId, eventId } = project;
    if (eventId !== undefined && !(await makeRoomFor(eventId))) return;
    dpsState.set({ ...(client && { client }), ...(title && { title }) });
    if (layoutId) selectDpsLayout(layoutId);
    let unread = 0;
    for (const { dataUrl, ...fields } of drafts)
      if (dataUrl && !(await appendDpsDraftItem(dataUrl, fields))) unread++;
    warnOfUnread(unread);
  },
);

/** A picture from the clipboard has only the browser's word for it. */
const nameOf = (file: File) => file.name.replace(/\.[^.]*$/, '').replace(/^image$/i, '');

/** Returns how many drafts were added. */
export const onDpsFilesSelected = command(
  'onDpsFilesSelected',
  async (files: Iterable<File> | null | undefined): Promise<number> => {
    const pictures = [...(files ?? [])];
    let added = 0;
    for (const file of pictures) {
      const label = nameOf(file);
      if (await appendDpsDraftItem(file, { label, spec: extractAutoSpecFromFilename(label) })) added++;
    }
    warnOfUnread(pictures.length - added);
    return added;
  },
);

export async function takePictures(files: File[], from: 'paste' | 'drop'): Promise<void> {
  // Who is typing a size doesn't want another draft.
  if (from === 'paste' && document.activeElement?.matches('input, textarea')) return;
  const added = await onDpsFilesSelected(files);
  if (added && from === 'paste')
    showToast('📋 클립보드 시안 이미지가 보드에 바로 추가되었습니다!', 'success');
}

export const importFromMesuroToProofStudio = command('importFromMesuroToProofStudio', async () => {
  const payload = getMesuroBridge().exportPayload(1650);
  if (!payload.ok)
    return showToast(
      '실측 스튜디오에 열려 있는 현장 사진이 없습니다. 먼저 사진을 실측기에 올리거나 시안 파일을 직접 추가해 주세요!',
      'warn',
    );
  const measured = linkedEvent();
  if (measured && !(await makeRoomFor(measured.id))) return;
  const [first] = sizesIn(payload.summary);
  await appendDpsDraftItem(payload.jpgDataUrl, {
    label: first ? `현장 실측 · ${first.name}` : '현장 실측 비례 보정 뷰',
    spec: first?.specText,
    material: '',
    qty: '1식',
    isAnnotated: true,
  });
  showToast('📐 실측 스튜디오의 이미지를 시안보드에 불러왔습니다!', 'success');
});
