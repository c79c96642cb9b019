/** What was measured goes on into a quote, a job or another sign tool. */

import { isFilledItem, newQuoteItem } from '../../books/quotes/rows';
import { readable } from '../../books/readable';
import { mayStore } from '../../books/visibility';
import { getWorkItems } from '../../books/work-items';
import { WORK_KINDS } from '../../books/work-kinds';
import { eventDraft } from '../../calendar/event-modal/draft';
import { mayLeaveForm, openEventModal, openedForm } from '../../calendar/event-modal/open';
import { command } from '../../core/command';
import { changeRows } from '../../core/data/rows';
import { getEventImages, serializeEventImages } from '../../core/device/images';
import { state } from '../../core/state';
import { showToast } from '../../core/toast';
import type { CalendarEvent, QuoteItem } from '../../core/types';
import { smartCompressImageDataUrl } from '../../core/values/compress';
import { today } from '../../core/values/dates';
import { copyPng } from '../../output/share-image';
import { studioDraft } from '../../quotes/studio/draft';
import { beginDocument, openQuoteStatementManagerModal } from '../../quotes/studio/open';
import { mayUseStudio } from '../../quotes/studio/rights';
import { setStudioItems } from '../../quotes/studio/rows';
import { offerDownload, showModal } from '../../ui';
import { openSignCalcPermitModal } from '../calculators/calculator';
import { openQuoteOf } from '../job-quote';
import { appendExternalPhotoToReport, openPhotoReportOf } from '../photo-report/commands';
import { PHOTO_REPORT_MODAL, reportDraft } from '../photo-report/report';
import { pushExternalDraftsToProofStudio } from '../proofs/studio';
import { type MesuroSummaryItem, sizesIn } from './bridge';
import { clientOf } from './event-photos';
import { getMesuroBridge } from './frame';
import { closeMesuroWorkspaceModal, isWaitingFormOf, link, linkedEvent, noteHandOver } from './link';
import { PERMIT_AREA } from './model/metrics';
import { photoSource } from './model/photo';
import { ASK_FOR_REFERENCE, lacksReference } from './model/workspace';

/** The annotated photo with its sizes; without a photo, the message is shown. */
function exportOr(message: string, largestSide: number) {
  // The hand-over is noted only when there is a photo and no reference is lacking. Otherwise a
  // toast names what is missing, and the caller gets undefined and has to stop.
  const payload = getMesuroBridge().exportPayload(largestSide);
  if (payload.ok && !lacksReference()) {
    noteHandOver(payload.summary);
    return payload;
  }
  showToast(payload.ok ? ASK_FOR_REFERENCE : message, 'warn');
  return undefined;
}

export const copyMesuroAnnotatedToClipboard = command('copyMesuroAnnotatedToClipboard', async () => {
  const payload = exportOr('먼저 실측할 현장 사진을 불러와 주세요!', 1800);
  if (!payload) return;
  const png = await (await fetch(payload.pngDataUrl)).blob();
  // When the picture cannot be copied, the same PNG is offered as a download. A photo without
  // sizes is handed over too, and the message then says so.
  if (await copyPng(png)) {
    const what = sizesIn(payload.summary).length ? '치수선이 표시된 실측 이미지가' : '현장 사진이 치수 없이';
    showToast(`📋 ${what} 복사되었습니다! 카톡·일러스트·포토샵에 Ctrl+V로 바로 붙여넣으세요.`, 'success');
  } else {
    offerDownload('간판실측이미지.png', png, 'image/png');
    showToast('📥 실측 이미지가 파일로 다운로드되었습니다.');
  }
});

const quoteRow = ({ name, specText }: MesuroSummaryItem, note = ''): QuoteItem =>
  newQuoteItem(name, 1, '', note, specText);

/**
 * Blank text is replaced by the addition, so no separator stands at the start.
 */
const append = (text: string, addition: string, separator: string) =>
  text.trim() ? `${text.trimEnd()}${separator}${addition}` : addition;

const SIZES_HEADING = '[실측 규격]';

/**
 * Kept exactly as sent, because the next sending finds these rows and this memo text again by
 * comparing them.
 */
interface SentSizes {
  rows: readonly QuoteItem[];
  text: string;
}
/** What went into a quote from each photo. The same photo measured again corrects it, another one adds to it. */
const sentFrom = new Map<string, SentSizes>();

/**
 * Lines sent before from the same photo are replaced where they stand. If they were edited by hand
 * they no longer match, and the new lines are added at the end. The heading is written once, so
 * lines of a second photo join those below it. The replacement is a function because a $ in a
 * plain string could be read as a pattern.
 */
function withSizes(memo: string, text: string, former = ''): string {
  if (former && memo.includes(former)) return memo.replace(former, () => text);
  if (memo.includes(text)) return memo;
  return append(memo, memo.includes(SIZES_HEADING) ? text : `${SIZES_HEADING}\n${text}`, '\n');
}

/** A row keeps its price when its sign is measured or named anew: a second row would quote the sign twice. */
function corrected(row: QuoteItem, measured: readonly QuoteItem[], former: readonly QuoteItem[]): QuoteItem {
  // Name and spec must both match something sent before from this photo. A row typed or altered by
  // hand is therefore left as it is.
  if (!former.some(({ name, spec }) => name === row.name && spec === row.spec)) return row;
  // The name is tried first and finds a sign that was measured again; the spec then finds one that
  // was only renamed.
  const next =
    measured.find(({ name }) => name === row.name) ?? measured.find(({ spec }) => spec === row.spec);
  return next ? { ...row, name: next.name, spec: next.spec, note: row.note || next.note } : row;
}

export const sendMesuroToQuoteStudio = command('sendMesuroToQuoteStudio', async (): Promise<void> => {
  const payload = exportOr('먼저 사진을 불러오고 치수를 측정해 주세요!', 1500);
  if (!payload) return;
  const items = sizesIn(payload.summary);
  // A quote needs at least one size, unlike the copied picture. This stops before the workspace is
  // closed or another document is begun.
  if (!items.length)
    return showToast(
      '측정된 도형(선분/사각형 등)이 없습니다. 기준선 설정 후 간판 영역을 먼저 드래그해 측정해 주세요!',
      'warn',
    );
  if (!mayUseStudio(() => sendMesuroToQuoteStudio())) return;
  const event = linkedEvent();
  const client = event ? clientOf(event) : '';
  // Asked while the workspace is still open, so refusing to begin a new document leaves the
  // measuring in view.
  const { eventId, vaultId } = studioDraft.get();
  // A stored quote that is open in the studio is another customer's.
  if (!event && (eventId || vaultId) && !(await beginDocument())) return;
  closeMesuroWorkspaceModal();
  if (!event) openQuoteStatementManagerModal();
  else if (!(await openQuoteOf(event))) return;
  const measured = items.map((item) =>
    quoteRow(item, item.areaSqm >= PERMIT_AREA ? '허가/신고면적 확인' : ''),
  );
  const text = items.map(({ summaryLine }) => summaryLine).join('\n');
  const photo = photoSource();
  // Everything sent earlier has to be read before sentFrom is set below. Afterwards the former
  // rows of this photo would be lost, and the new ones would count as sent before.
  const former = sentFrom.get(photo);
  const sentBefore = [...sentFrom.values()].flatMap(({ rows }) => rows);
  const ofOthers = [...sentFrom].flatMap(([source, { rows }]) => (source === photo ? [] : rows));
  sentFrom.set(photo, { rows: measured, text });
  // Read again only now, since opening the quote above may have changed the items.
  const before = studioDraft.get().items;
  const rows = before.map((row) => corrected(row, measured, former?.rows ?? []));
  // Rows and before have the same length and order, so the index pairs each row with its earlier
  // state. A priced row going from 3000 to 3200 mm keeps its price, and the closing message then
  // asks to check it.
  const isResized = rows.some(({ spec, unitPrice }, i) => Number(unitPrice) > 0 && spec !== before[i]!.spec);
  // Without a job, rows of the measuring before make room as long as they have no price. The photos of a job add up.
  const isIn = (sent: readonly QuoteItem[], { name, spec }: QuoteItem) =>
    sent.some((row) => row.name === name && row.spec === spec);
  // With a job, a row of the same name makes room unless it was sent from another photo. Without
  // one, the same name is enough, and so is having been sent from any photo before.
  const isOfMeasuring = (row: QuoteItem) =>
    event
      ? measured.some(({ name }) => name === row.name) && !isIn(ofOthers, row)
      : measured.some(({ name }) => name === row.name) || isIn(sentBefore, row);
  // A row with a price stays whatever its name. One without a price stays if it has a name and
  // does not belong to the measuring, so blank rows drop out.
  const kept = rows.filter((row) => Number(row.unitPrice) || (row.name.trim() && !isOfMeasuring(row)));
  const isKept = (row: QuoteItem) => kept.some(({ name, spec }) => name === row.name && spec === row.spec);
  // A priced row corrected to the new spec is already among the kept ones, so the measured row
  // with that name and spec is not added a second time. Sizes that match no kept row follow at the
  // end.
  setStudioItems([...kept, ...measured.filter((row) => !isKept(row))]);
  const { title, memo } = studioDraft.get();
  // A title that was typed stays. Otherwise the job's title is used, and failing that a general
  // one, led by the client's name if there is one.
  studioDraft.set({
    title: title.trim() || event?.title || `${client && `${client} `}간판 실측 및 제작 견적`,
    memo: withSizes(memo, text, former?.text),
  });
  const next = isResized ? '규격이 바뀐 품목은 단가도 확인해 주세요.' : '단가만 입력하시면 완성됩니다.';
  showToast(
    `🧾 실측된 ${items.length}개 규격(mm·㎡)이 견적서 품목에 자동 입력되었습니다! ${next}`,
    'success',
  );
});

// --- Into a job ---

const withPhoto = (
  event: CalendarEvent,
  photo: string,
  block: string,
): Partial<CalendarEvent> & { images: undefined } => ({
  image_data: serializeEventImages([...getEventImages(event), photo]),
  // Older rows may hold a list beside the text, which would hide the new photo.
  images: undefined,
  description: append(event.description ?? '', block, '\n\n'),
});

/** The form of that event is open behind the workspace, and must not save over the photo. */
function addToWaitingForm(photo: string, block: string): void {
  // The form as it was opened and its current draft get the same addition, each to its own text
  // and pictures. What was typed meanwhile stays, and the photo itself makes no difference between
  // the two.
  const added = ({ images, description }: { images: string[]; description: string }) => ({
    images: [...images, photo],
    description: append(description, block, '\n\n'),
  });
  openedForm.patch(added(openedForm.get()));
  eventDraft.set(added(eventDraft.get()), 'measuring');
}

async function fillNewEvent(
  photo: string,
  block: string,
  items: readonly MesuroSummaryItem[],
): Promise<void> {
  // The form of a new event has an empty id. If it is waiting behind the workspace, it is filled
  // as it stands: nobody is asked to leave it, it is not opened anew, and its category is kept.
  const returnsToForm = isWaitingFormOf('');
  if (!returnsToForm && !(await mayLeaveForm())) return;
  // Closed after the question, so that a refusal leaves the workspace open.
  closeMesuroWorkspaceModal();
  if (!returnsToForm) openEventModal(null, state.selectedDate);
  // Read after the form is opened, so that the additions build on that form's draft and not on an
  // earlier one.
  const form = eventDraft.get();
  const category = getWorkItems().find(({ name }) => name === WORK_KINDS.measure.name);
  const [first] = items;
  // A title already typed wins; otherwise the first size names the event. Empty quote rows are
  // cleared away only when measured ones take their place.
  eventDraft.set({
    ...(category && !returnsToForm && { category: category.name, color: category.color }),
    title:
      form.title.trim() ||
      `[${WORK_KINDS.measure.name}] ${first ? `${first.name || '현장 간판 실측'} (${first.specText})` : '현장 간판 실측'}`,
    description: append(form.description, block, '\n\n'),
    images: [...form.images, photo],
    quoteItems: items.length
      ? [...form.quoteItems.filter(isFilledItem), ...items.map((item) => quoteRow(item))]
      : form.quoteItems,
  });
  const what = first ? '실측 사진과 가로×세로(mm) 규격이' : '현장 사진이 치수 없이';
  showToast(`📅 새 일정 등록창에 ${what} 자동 첨부되었습니다!`, 'success');
}

export const saveMesuroToCalendarEvent = command('saveMesuroToCalendarEvent', async (): Promise<void> => {
  const payload = exportOr('먼저 실측할 현장 사진을 불러와 주세요!', 1400);
  if (!payload) return;
  const items = sizesIn(payload.summary);
  const heading = items.length ? '[📐 사진 실측 치수 기록' : '[📐 현장 실측 보정 사진 첨부';
  // One heading, then a line for each size. Without sizes the heading stands alone and speaks of a
  // photo, not of measurements.
  const block = [`${heading} (${today()})]`, ...items.map(({ summaryLine }) => summaryLine)].join('\n');
  const photo = await smartCompressImageDataUrl(payload.jpgDataUrl, { maxDim: 1360, targetKB: 135 });
  const event = linkedEvent();
  if (!event) return fillNewEvent(photo, block, items);
  if (!mayStore(event)) return;
  // The change is worked out from the row handed in, so the photo is added to what that row holds
  // and not to the event read above.
  const saved = changeRows('cal_events', event.id, (row) => withPhoto(row, photo, block), {
    audit: event.title,
  });
  // Done before the outcome is awaited, so that a form saved in the meantime already holds the
  // photo.
  if (isWaitingFormOf(event.id)) addToWaitingForm(photo, block);
  const outcome = await saved;
  // Ends without the message of success. Of the other outcomes, only synced is reported as shared.
  if (outcome === 'failed') return;
  const what = items.length ? '치수선 사진과 실측 규격 메모가' : '현장 사진이 치수 없이';
  showToast(
    `✅ [${clientOf(event) || readable(event).title}] 일정에 ${what} ${
      outcome === 'synced' ? '저장·공유되었습니다!' : '저장되었습니다 (온라인 복구 시 자동 동기화).'
    }`,
    'success',
  );
});

// --- Into the other sign tools ---

export const sendMesuroToPhotoReport = command('sendMesuroToPhotoReport', async (): Promise<void> => {
  const payload = exportOr('먼저 실측할 현장 사진을 불러와 주세요!', 1500);
  if (!payload) return;
  const sizes = sizesIn(payload.summary)
    .map(({ name, specText }) => `${name} (${specText})`)
    .join(', ');
  closeMesuroWorkspaceModal();
  const event = linkedEvent();
  // A report that belongs to this job and has photos is just shown again. In every other case one
  // is opened, without an id if no job is linked, and a refusal ends the command before the photo
  // is added.
  const { eventId, prPhotos } = reportDraft.get();
  // The report of this job may hold captions, and what was measured before.
  if (event && event.id === eventId && prPhotos.length) showModal(PHOTO_REPORT_MODAL);
  else if (!(await openPhotoReportOf(event?.id))) return;
  await appendExternalPhotoToReport(
    payload.jpgDataUrl,
    '시공 전',
    sizes ? `현장 실측: ${sizes}` : '시공 전 현장 실측',
  );
  showToast('📸 시공 사진대지 보고서에 실측 사진이 추가되었습니다!', 'success');
});

export const openMaterialCalcFromMeasure = command('openMaterialCalcFromMeasure', () => {
  // Needs no photo or reference, unlike the other hand-overs. The first item with both a width and
  // a height counts, so a single line with no height is passed over. If there is none, the
  // calculator opens without a size.
  const measured = getMesuroBridge()
    .getSummary()
    .items.find(({ widthMm, heightMm }) => widthMm > 0 && heightMm > 0);
  const size = measured && { w: measured.widthMm, h: measured.heightMm };
  return openSignCalcPermitModal('calc', size, link.get().eventId);
});

export const sendMesuroToProofStudio = command('sendMesuroToProofStudio', async (): Promise<void> => {
  const payload = exportOr('먼저 현장 사진을 불러와 치수를 측정해 주세요!', 1650);
  if (!payload) return;
  // The proof has one label and one spec, so the first size fills them. Without sizes the label is
  // a general one and the spec stays empty.
  const [first] = sizesIn(payload.summary);
  const draft = {
    dataUrl: payload.jpgDataUrl,
    label: first ? `현장 실측 · ${first.name}` : '현장 실측 및 시안 적용뷰',
    spec: first?.specText ?? '',
    material: '현장 실측 및 비례 시뮬레이션',
    qty: '1식',
    isAnnotated: true,
  };
  await pushExternalDraftsToProofStudio([draft], {
    layoutId: 'hero_single',
    eventId: linkedEvent()?.id ?? '',
  });
});
