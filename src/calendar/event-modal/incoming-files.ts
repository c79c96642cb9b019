/** Where chosen, pasted and dropped files go: to the event's photos or to its quote. */

import { attachmentFromFile, isImageAttachment, newAttachmentId } from '../../books/attachment';
import { hostBridge } from '../../core/host';
import { showToast } from '../../core/toast';
import type { QuoteAttachment } from '../../core/types';
import { pastedText, runAction } from '../../ui';
import {
  attach,
  attachQuoteFiles,
  processAndAttachQuoteFiles,
  tellOfAttached,
  tookUnreadTable,
} from '../quote-panel/attach';
import { tryParseExcelTextToQuoteItems } from '../quote-panel/quote-draft';
import { eventDraft } from './draft';
import { addPhotos, photoCount } from './photos';

const isImage = (file: File) => file.type.startsWith('image/');
const isDocument = (file: File) => !isImage(file);

/** None for a user who may not see the quote: a picture that went there would seem lost. */
const quotePanel = () => document.getElementById('quote-panel-box');

const isInQuotePanel = ({ target }: Event) => Boolean(quotePanel()?.contains(target as Node));

function isForQuote(event: Event): boolean {
  const { category, title } = eventDraft.get();
  return (
    quotePanel() !== null && (isInQuotePanel(event) || category.includes('견적') || title.includes('견적'))
  );
}

async function splitByKind(files: readonly File[], photosToast: (added: number) => string) {
  const [added, attached] = await Promise.all([
    addPhotos(files.filter(isImage)),
    attachQuoteFiles(files.filter(isDocument)),
  ]);
  const photos = added && `${photosToast(added)} (총 ${photoCount()}장)`;
  if (photos || attached) showToast([photos, attached].filter(Boolean).join(' '), 'success');
}

export const attachChosenFiles = (files: readonly File[]) =>
  splitByKind(files, (added) => `📷 사진/이미지 ${added}장이 추가되었습니다!`);

const attachToQuote = (image: File, prefix: string) =>
  attach(async (position) => {
    const file = await attachmentFromFile(image, position);
    // What is no readable picture stays the file that it was.
    if (!isImageAttachment(file)) return file;
    return { ...file, name: `${prefix}_${position}.jpg`, ext: '.jpg', localPath: '' };
  });

/** Cells copied from a spreadsheet come as their text and as a picture. */
async function pasteSpreadsheet(image: File, rows: number) {
  if ((await attachToQuote(image, '엑셀_견적표')) && rows) {
    showToast(`📊 엑셀 복사 품목 ${rows}건과 표 이미지가 함께 반영되었습니다!`, 'success');
  }
}

async function pasteIntoQuote(images: readonly File[]) {
  const attached: QuoteAttachment[] = [];
  for (const image of images) {
    const file = await attachToQuote(image, '견적_이미지');
    if (file) attached.push(file);
  }
  const unread = attached.filter((file) => !isImageAttachment(file));
  const told = tellOfAttached(unread);
  if (told) showToast(told, 'success');
  if (attached.length > unread.length)
    showToast('📷 클립보드 이미지가 견적서 첨부란에 추가되었습니다!', 'success');
}

async function pastePhotos(pictures: readonly (File | string)[]) {
  if (await addPhotos(pictures)) showToast('📷 클립보드 캡처 이미지가 첨부되었습니다!', 'success');
}

/** A file copied in the file manager may be known only to the host. */
async function pasteFromFileManager() {
  const reply = await hostBridge()?.readClipboardFiles?.();
  if (!reply?.ok || !reply.files.length) return;
  const pictures = reply.files.flatMap(({ type, dataUrl }) => (type === 'image' && dataUrl) || []);
  if (pictures.length && !quotePanel()) return pastePhotos(pictures);
  for (const file of reply.files) await attach(async () => ({ ...file, id: newAttachmentId() }));
  showToast(`📎 복사한 파일('${reply.files[0]!.name}')이 견적서에 붙여넣기 되었습니다!`, 'success');
}

function takeFiles(event: Event, files: readonly File[]) {
  event.preventDefault();
  if (isForQuote(event)) return processAndAttachQuoteFiles(files);
  return splitByKind(files, (added) => `📷 사진 ${added}장이 일정에 추가되었습니다!`);
}

function routePaste(event: ClipboardEvent) {
  const files = [...(event.clipboardData?.files ?? [])];
  const text = pastedText(event);
  // A list without cells that is pasted into the quote's memo stays there.
  const isList = text.includes('\n') && !(event.target instanceof HTMLTextAreaElement);
  const isTable = text.includes('\t') && quotePanel() !== null;
  const [image] = files;
  if (files.some(isDocument)) return takeFiles(event, files);
  const isForRows = isInQuotePanel(event) ? isTable || (isList && !image) : isTable && image;
  const rows = isForRows ? tryParseExcelTextToQuoteItems(text) : 0;
  // In the quote's memo the customer would read the whole table a second time.
  if (isInQuotePanel(event) && (rows || (isForRows && tookUnreadTable(text)))) event.preventDefault();
  if (image && isTable) return pasteSpreadsheet(image, rows);
  if (image) {
    if (!text.includes('\t')) event.preventDefault();
    return isForQuote(event) ? pasteIntoQuote(files) : pastePhotos(files);
  }
  if (!text) return pasteFromFileManager();
  if (rows) showToast(`📊 엑셀 복사 품목 ${rows}건이 견적 산출표에 자동 추가되었습니다!`, 'success');
  return undefined;
}

function routeDrop(event: DragEvent) {
  const files = [...(event.dataTransfer?.files ?? [])];
  return files.length ? takeFiles(event, files) : undefined;
}

function acceptFiles(event: DragEvent) {
  if (event.dataTransfer?.types.includes('Files')) event.preventDefault();
}

/** Returns the function that stops listening. */
export function listenForFiles(modal: HTMLElement): () => void {
  const listening = new AbortController();
  const options = { signal: listening.signal };
  modal.addEventListener('paste', (event) => void runAction(() => routePaste(event)), options);
  modal.addEventListener('drop', (event) => void runAction(() => routeDrop(event)), options);
  modal.addEventListener('dragover', acceptFiles, options);
  return () => listening.abort();
}
