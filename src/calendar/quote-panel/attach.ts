/** The ways in which files, pictures and copied text get into the quote of the event that is being edited. */
import type { CopiedContent } from '../../../main/channels';
import {
  attachmentFromFile,
  capturedPicture,
  isImageAttachment,
  newAttachmentId,
} from '../../books/attachment';
import { captureDocument } from '../../books/capture';
import { saysUnread } from '../../books/quotes/talk';
import { command } from '../../core/command';
import { hostBridge } from '../../core/host';
import { showToast } from '../../core/toast';
import type { QuoteAttachment } from '../../core/types';
import { hasFinancePermission } from '../../core/user/rights';
import { compressImageToDataUrl, smartCompressImageDataUrl } from '../../core/values/compress';
import { mayEnterMemo } from '../../smartinput/lists/printed-memo';
import { copiedText, readClipboardImage, textWithCells } from '../../ui';
import { eventDraft } from '../event-modal/draft';
import { readBeforeSave, watchForm } from '../event-modal/reading';
import { tryParseExcelTextToQuoteItems } from './quote-draft';

/**
 * Read afresh at each use, since the draft can change during the waits below.
 */
const files = () => eventDraft.get().quoteFiles;
const setFiles = (quoteFiles: QuoteAttachment[]) => eventDraft.set({ quoteFiles });

/**
 * `position` counts from one: with two files in the quote, the next is read as number 3.
 */
type ReadAttachment = (position: number) => Promise<QuoteAttachment>;

/**
 * The form is watched from before the read, and the list is fetched again after it: files added
 * during the wait stay, and a result that comes after the form has changed is dropped as
 * undefined.
 */
async function readAndAppend(read: ReadAttachment) {
  const isSameForm = watchForm();
  const attachment = await read(files().length + 1);
  if (!isSameForm()) return undefined;
  setFiles([...files(), attachment]);
  return attachment;
}

/** Appends what `read` gives, unless another event has been opened meanwhile. */
export const attach = (read: ReadAttachment) => readBeforeSave(readAndAppend(read));

/** Returns what to say of these files. Of which only the name is kept, is said at once. */
export function tellOfAttached(attached: readonly QuoteAttachment[]): string {
  // Either the content or a path is enough to count as kept. Of three files, one with neither
  // leaves two in `kept`.
  const nameOnly = attached.filter(({ dataUrl, localPath }) => !dataUrl && !localPath);
  const kept = attached.filter((file) => !nameOnly.includes(file));
  const images = kept.filter(({ type }) => type === 'image').length;
  // Whatever isn't typed as an image counts as a document: three kept files with one image make
  // two documents.
  const documents = kept.length - images;
  if (nameOnly.length) {
    const subject = nameOnly.length > 1 ? `파일 ${nameOnly.length}건` : `'${nameOnly[0]!.name}' 파일`;
    showToast(`${subject}은 4.5MB를 넘거나 읽을 수 없어 이름만 첨부되었습니다.`, 'warn');
  }
  // Comes after the warning, so that a user without the finance right still hears which files were
  // kept by name only.
  if (kept.length && !hasFinancePermission())
    return '📎 첨부한 파일은 견적 자료로 보관되며, 견적 권한이 있는 사용자에게만 보입니다.';
  if (images && documents) return `📎 견적 파일 ${documents}건 및 이미지 ${images}장이 첨부되었습니다!`;
  if (documents) return `📎 견적서 문서 파일 ${documents}건이 첨부되었습니다!`;
  // Empty when nothing was kept; the command below then shows no second toast.
  return images ? `📷 견적서 이미지 ${images}장이 첨부되었습니다!` : '';
}

/** Returns what to say when all is done; what went wrong has been said. */
async function attachFiles(chosen: readonly File[]): Promise<string> {
  const all: QuoteAttachment[] = [];
  for (const file of chosen) {
    // One after the other, because each position is taken from the length the list has after the
    // file before. Read side by side, they would all get the same number.
    const attached = await readAndAppend((position) => attachmentFromFile(file, position));
    // Another form has taken over: the files still waiting are not read, and nothing is said of
    // those already added.
    if (!attached) return '';
    all.push(attached);
  }
  return tellOfAttached(all);
}

/**
 * The batch goes to `readBeforeSave` as one promise, which is why the loop uses `readAndAppend`
 * and not `attach`.
 */
export const attachQuoteFiles = (chosen: readonly File[]) => readBeforeSave(attachFiles(chosen));

export const processAndAttachQuoteFiles = command(
  'processAndAttachQuoteFiles',
  async (chosen: Iterable<File> | null | undefined): Promise<void> => {
    // Null or undefined becomes an empty list, which attaches nothing and says nothing.
    const attached = await attachQuoteFiles([...(chosen ?? [])]);
    if (attached) showToast(attached, 'success');
  },
);

async function appendToMemo(text: string): Promise<void> {
  if (!(await mayEnterMemo(text))) return;
  // Fetched after the question, so that words typed meanwhile are kept. A memo "A" with blank
  // lines after it and a text " B " become "A" and "B" on two lines.
  const memo = eventDraft.get().quoteMemo.trimEnd();
  eventDraft.set({ quoteMemo: memo ? `${memo}\n${text.trim()}` : text.trim() });
  showToast('📋 클립보드 텍스트가 견적 메모에 붙여넣기 되었습니다!', 'success');
}

/** In the field of a row, its lines would run into one. */
export function tookUnreadTable(text: string): boolean {
  if (!saysUnread(text)) return false;
  // True tells the caller that the text is taken over, not that it is in the memo: `mayEnterMemo`
  // is still to answer, and may refuse.
  void appendToMemo(text);
  return true;
}

const warnOfEmptyClipboard = () =>
  showToast(
    '클립보드에 복사된 견적 이미지나 파일이 없습니다. 화면 캡처(Win+Shift+S) 또는 파일 복사(Ctrl+C) 후 다시 눌러주세요.',
    'warn',
  );

/**
 * One copy can carry files, a picture and text at once. Files and picture are both attached, and a
 * table in the text is tried even then.
 */
async function pasteFromHost({ files: copied, imageDataUrl, text, html = '' }: CopiedContent) {
  if (copied.length) {
    // The new id is written last and so replaces any that came along: the same file pasted twice
    // gives two entries that can be told apart.
    setFiles([...files(), ...copied.map((file) => ({ ...file, id: newAttachmentId() }))]);
    const subject = copied.length > 1 ? `파일 ${copied.length}건` : `파일('${copied[0]!.name}')`;
    showToast(`📎 복사한 ${subject}이 견적서에 첨부되었습니다!`, 'success');
  }
  if (imageDataUrl) {
    // A function, so that shrinking starts only inside `attach`, when the form is already being
    // watched.
    const shrunk = () => smartCompressImageDataUrl(imageDataUrl, { maxDim: 1240, preferJpeg: true });
    // Without this return, the text below would go into the event opened meanwhile.
    if (!(await attach(async (position) => capturedPicture(await shrunk(), position)))) return;
    showToast('📷 클립보드의 견적 캡처/표 이미지가 첨부되었습니다!', 'success');
  }
  const rows = tryParseExcelTextToQuoteItems(textWithCells(text, html));
  if (rows) return showToast(`📊 엑셀 복사 내역 ${rows}개 품목이 자동 입력되었습니다!`, 'success');
  // Text that came with a file or picture and holds no table is left out of the memo.
  if (copied.length || imageDataUrl) return;
  if (!text.trim()) return warnOfEmptyClipboard();
  await appendToMemo(text);
}

async function pasteInBrowser() {
  const picture = await readClipboardImage();
  // Here a picture ends the matter: text copied along with it isn't looked at.
  if (picture) {
    const attached = await attach(async (position) =>
      capturedPicture(await compressImageToDataUrl(picture, 1440, 0.86), position, picture.size),
    );
    if (attached) showToast('📷 클립보드 견적 이미지가 첨부되었습니다!', 'success');
    return;
  }
  const text = await copiedText();
  // Undefined means that the text couldn't be had at all, so the user is asked to paste by key; a
  // blank text gets the warning of an empty clipboard.
  if (text === undefined)
    return showToast('견적 메모 입력창을 클릭한 뒤 키보드 Ctrl+V를 눌러 붙여넣어 주세요.', 'info');
  if (!text.trim()) return warnOfEmptyClipboard();
  const rows = tryParseExcelTextToQuoteItems(text);
  if (!rows) return appendToMemo(text);
  showToast('📋 클립보드 견적 텍스트가 붙여넣기 되었습니다!', 'success');
}

export const pasteClipboardIntoQuote = command('pasteClipboardIntoQuote', async (): Promise<void> => {
  const reply = await hostBridge()?.readClipboardFiles?.();
  // No host, a host without this call and a reply that isn't ok all lead to the browser's own
  // clipboard.
  await (reply?.ok ? pasteFromHost(reply) : pasteInBrowser());
});

/**
 * Goes by place in the list, not by id; an index outside the list removes nothing.
 */
export const removeQuoteAttachmentAt = command('removeQuoteAttachmentAt', (index: number): void =>
  setFiles(files().filter((_, at) => at !== index)),
);

export const clearAllQuoteFiles = command('clearAllQuoteFiles', (): void => setFiles([]));

/** For a caller that has changed `pendingQuoteFiles` in place, which the panel can't notice. */
command('renderQuoteFilesUI', (): void =>
  eventDraft.set({ quoteFiles: [...files()] }, eventDraft.originOf('quoteFiles')),
);

/** Reads the picture at that index, else the first one. */
export const runOcrFromQuoteAttachment = command(
  'runOcrFromQuoteAttachment',
  async (index: number = -1, click?: Event): Promise<void> => {
    click?.stopPropagation();
    if (!files().length) return showToast('인식할 첨부 이미지가 없습니다.', 'warn');
    // An index of -1 finds nothing and falls through to the first image. With a PDF, a.png and
    // b.png, index 2 reads b.png, while index 0 is no image and gives a.png.
    const picture = [files()[index], ...files()].find((file) => file && isImageAttachment(file));
    if (!picture)
      return showToast('현재 첨부된 항목 중 OCR로 읽을 수 있는 이미지(PNG/JPG)가 없습니다.', 'warn');
    await captureDocument({ source: 'event_quote', picture });
  },
);
