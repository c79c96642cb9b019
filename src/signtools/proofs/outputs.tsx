/** The ways in which a finished proof card leaves the studio. */

import { readable } from '../../books/readable';
import { mayStore } from '../../books/visibility';
import { getWorkItems } from '../../books/work-items';
import { WORK_KINDS } from '../../books/work-kinds';
import { eventDraft } from '../../calendar/event-modal/draft';
import { applyClientAutoFill, mayLeaveForm, openEventModal } from '../../calendar/event-modal/open';
import { command } from '../../core/command';
import { getEventQuoteData } from '../../core/data/quote-data';
import { changeRows } from '../../core/data/rows';
import { getEventImages, serializeEventImages } from '../../core/device/images';
import { isDesktop } from '../../core/host';
import { toastWhenSaved } from '../../core/outcome';
import { state } from '../../core/state';
import { pictureKey } from '../../core/sync/merge/image-sources';
import { showToast } from '../../core/toast';
import type { CalendarEvent, QuoteData } from '../../core/types';
import { holds } from '../../core/user/desk';
import { smartCompressImageDataUrl } from '../../core/values/compress';
import { today } from '../../core/values/dates';
import { saveDrawnPng } from '../../images/copy-save';
import { showMobileKakaoShareSheet } from '../../output/handover';
import { copyPng } from '../../output/share-image';
import { shareHtmlAsKakaoPdf } from '../../output/share-pdf';
import { canShareFile, isPhoneLike, shareFile } from '../../output/system-share';
import { openInAppPrintableViewer } from '../../output/viewer';
import { A4Sheet, documentHtml, observable } from '../../ui';
import { blobOf, newCanvas } from '../drawing/canvas';
import { clientOf } from '../measuring/event-photos';
import { dpsState, ownDrafts, renderDesignProofPreview } from './board';
import css from './paper.css?inline';
import { closeDesignProofStudioModal, linkedJob } from './studio';

/**
 * The list of drafts that was last drawn for an output. It is kept to be compared with the board's
 * current list.
 */
const passedOn = observable<unknown>(undefined);
holds([dpsState.keep, passedOn.keep], {
  storedAs: 'proof',
  name: '시안',
  // Compares the lists themselves and not their contents: once the board holds a new list, the
  // work counts as unsaved again. An item changed inside the old list would go unnoticed.
  isUnsaved: () => ownDrafts() > 0 && dpsState.get().items !== passedOn.get(),
  isOfUse: () => ownDrafts() > 0,
});

async function drawnProof(board = dpsState.get()): Promise<HTMLCanvasElement> {
  // Noted before the drawing starts, so a list that replaces this one in the meantime still counts
  // as unsaved.
  passedOn.set(board.items);
  const { canvas } = newCanvas({ width: 1, height: 1 });
  await renderDesignProofPreview(canvas, board);
  return canvas;
}

/** A card without a design is nothing to show a customer. */
const cardCommand = (name: string, passOn: () => Promise<unknown>) =>
  command(name, async (): Promise<void> => {
    // The board is looked at when the command runs, not when it is defined.
    if (dpsState.get().items.length) await passOn();
    else showToast('먼저 시안 이미지를 1장 이상 추가해 주세요!', 'warn');
  });

/**
 * Draws the card anew on each call, so the file shows the board as it is now.
 */
const proofPng = async () => blobOf(await drawnProof(), 'image/png');

const imageName = (kind: string) => {
  // Everything except Hangul syllables, Latin letters, digits, underscores and hyphens becomes an
  // underscore: '가나 (A)' gives '가나__A_'. An empty client gives the general name instead.
  const client = dpsState.get().client.replace(/[^가-힣\w-]/g, '_') || '시안카드';
  return `${client}_${kind}_${today()}.png`;
};

const savePng = (png: Blob) =>
  saveDrawnPng(png, imageName('디자인시안카드'), '📥 고화질 PNG 시안카드가 저장되었습니다!');

export const downloadDesignProofCardPng = cardCommand('downloadDesignProofCardPng', async () =>
  savePng(await proofPng()),
);

/**
 * Tries the system's share sheet first. A file that can't be shared counts as failed, as does a
 * share that fails, and both lead to the app's own sheet.
 */
async function passOnFromPhone(png: Blob): Promise<void> {
  const client = dpsState.get().client.trim();
  const file = new File([png], imageName('시안컨펌카드'), { type: png.type });
  const outcome = canShareFile(file) ? await shareFile(file, `${client || '고객'} 시안 컨펌카드`) : 'failed';
  if (outcome === 'shared') showToast('💬 시안카드 이미지를 공유했습니다!', 'success');
  // Any outcome besides 'shared' and 'failed' ends here without a message, so the second sheet
  // doesn't open on top of it.
  if (outcome !== 'failed') return;
  const coverMsg = `${client && `[${client}] `}시안 컨펌카드 전달드립니다.`;
  showMobileKakaoShareSheet({ blob: png, file, fileName: file.name, kind: 'image', coverMsg });
}

export const copyDesignProofCardToClipboard = cardCommand('copyDesignProofCardToClipboard', async () => {
  // Drawn once and used by all three ways: sharing on a phone, copying, and saving as a file when
  // the copying doesn't succeed.
  const png = await proofPng();
  // The desktop's window may be as narrow as a phone.
  if (isPhoneLike() && !isDesktop()) await passOnFromPhone(png);
  else if (await copyPng(png)) {
    showToast(
      '🖼️ 고급 시안카드가 클립보드에 복사되었습니다! 고객 카톡방에서 Ctrl+V로 바로 전송하세요!',
      'success',
    );
  } else await savePng(png);
});

/** The card on one sheet, as large as fits. */
const paperHtml = (picture: string, title: string, landscape: boolean) =>
  documentHtml(
    <A4Sheet class="proof-sheet">
      <img src={picture} alt={title} />
    </A4Sheet>,
    { title, landscape, css },
  );

export const shareDesignProofCardKakaoPdf = cardCommand('shareDesignProofCardKakaoPdf', async () => {
  const canvas = await drawnProof();
  // Replaces the characters that Windows forbids in file names. Unlike imageName it keeps spaces
  // and other signs, so the name still reads well as the title of the document.
  const clean = (text: string) => text.replace(/[\\/:*?"<>|]/g, '_').trim();
  const { client, title } = dpsState.get();
  // An empty title is dropped and leaves no double underscore, while an empty client is replaced.
  const name = [clean(client) || '시안카드', clean(title), '시안컨펌카드', today()].filter(Boolean).join('_');
  // The paper follows the shape of the drawn card; a square card gets an upright sheet.
  const landscape = canvas.width > canvas.height;
  await shareHtmlAsKakaoPdf(paperHtml(canvas.toDataURL('image/png'), name, landscape), name, { landscape });
});

/**
 * The print uses an upright sheet whatever the card's shape. The viewer is also told whether the
 * card shows prices.
 */
export const printDesignProofCardA4 = cardCommand('printDesignProofCardA4', async () => {
  const picture = (await drawnProof()).toDataURL('image/jpeg', 0.95);
  openInAppPrintableViewer(
    paperHtml(picture, '디자인 시안 제안서', false),
    `${dpsState.get().client} 디자인 시안 제안서 A4 인쇄 / PDF`.trim(),
    { print: true, showsMoney: dpsState.get().showsPrices },
  );
});

// --- Into the job ---

function specNote(): string {
  // Writes a heading with the stage and the day, then one line for each draft, numbered from 1. A
  // blank size or material becomes '-', so a line may read '• #1 A: 600*1800 / -'.
  const { stage, items } = dpsState.get();
  return [
    `[🎨 ${stage} 시안카드 기록 (${today()})]`,
    ...items.map(
      ({ label, spec, material }, i) =>
        `• #${i + 1} ${label}: ${spec.trim() || '-'} / ${material.trim() || '-'}`,
    ),
  ].join('\n');
}

/**
 * Puts the new picture's key before those of earlier cards, which stay marked. An event without
 * quote data, or without such a list, starts from an empty one.
 */
const markedAsCard = (picture: string, { proofCards = [] }: Partial<QuoteData> = {}) => ({
  proofCards: [pictureKey(picture), ...proofCards],
});

/**
 * Adds to the job and replaces nothing that it holds: the new picture comes first, the note goes
 * below the old description after a blank line. In quote_data the marks must be spread last, or
 * the old list would overwrite the new one.
 */
const withCard = (event: CalendarEvent, picture: string, note: string) => ({
  quote_data: { ...getEventQuoteData(event), ...markedAsCard(picture, getEventQuoteData(event)) },
  image_data: serializeEventImages([picture, ...getEventImages(event)]),
  // Older rows may hold a list beside the text, which would hide the new picture.
  images: undefined,
  description: [event.description?.trim(), note].filter(Boolean).join('\n\n'),
});

/**
 * Taken from the shared list of work kinds, as it has to equal the name that startNewEvent looks
 * for among the work items.
 */
const DESIGN = WORK_KINDS.design.name;

async function startNewEvent(picture: string, note: string): Promise<void> {
  // Asked before the studio closes, so that a refusal leaves the studio open and the form
  // untouched.
  if (!(await mayLeaveForm())) return;
  const { client, title } = dpsState.get();
  closeDesignProofStudioModal();
  openEventModal(null, state.selectedDate || today());
  const workItem = getWorkItems().find(({ name }) => name === DESIGN);
  // Without a work item of this name the draft keeps the category and the colour that the form
  // opened with.
  if (workItem) eventDraft.set({ category: workItem.name, color: workItem.color });
  // Follows openEventModal, since it adds to the draft of the newly opened form: pictures already
  // in it stay behind the card.
  eventDraft.set({
    title: `[${DESIGN}] ${title.trim() || '디자인 시안 컨펌'}`,
    description: note,
    images: [picture, ...eventDraft.get().images],
    extraQuoteData: markedAsCard(picture),
  });
  // A blank client leaves the form's field alone, and there is nothing to look up for the
  // autofill.
  if (client.trim()) {
    eventDraft.set({ client: client.trim() });
    applyClientAutoFill(client.trim());
  }
  showToast('📅 새 일정에 완성된 시안카드가 자동 첨부되었습니다!', 'success');
}

export const saveDesignProofToSchedule = cardCommand('saveDesignProofToSchedule', async () => {
  // The crew sees a job's pictures, and not its prices.
  const canvas = await drawnProof({ ...dpsState.get(), showsPrices: false });
  // The jobs keep their pictures as text, so the card becomes a JPEG data URL and is then
  // compressed further.
  const drawn = canvas.toDataURL('image/jpeg', 0.9);
  const picture = await smartCompressImageDataUrl(drawn, { maxDim: 1440, targetKB: 145 });
  const note = specNote();
  const event = linkedJob();
  // Without a linked job the card goes into a new event's form, where the user still has to save
  // it.
  if (!event) return startNewEvent(picture, note);
  if (!mayStore(event)) return;
  // The change is built from the row that changeRows hands in and not from the event read above,
  // so pictures and notes are added to what that row holds.
  const saved = changeRows('cal_events', event.id, (row) => withCard(row, picture, note), {
    audit: event.title,
  });
  await toastWhenSaved(
    saved,
    `✅ [${clientOf(event) || readable(event).title}] 일정에 시안카드 이미지와 사양 기록이 저장되었습니다!`,
  );
});
