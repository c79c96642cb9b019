/** A document that is taught by hand: it is read, corrected by the user and saved to the learned prices alone. */

import { openAiApiKeyWizard } from '../../ai-engine/screens/wizard';
import { readFileAsDataUrl } from '../../core/device/images';
import { observable } from '../../core/observable';
import { showToast } from '../../core/toast';
import { holds } from '../../core/user/desk';
import { requireFinance } from '../../core/user/rights';
import { now, today } from '../../core/values/dates';
import { uuid } from '../../core/values/ids';
import type { Tone } from '../../ui/classes';
import { readClipboardPicture } from '../../ui/files/pictures';
import { showModal } from '../../ui/modal/modal-stack';
import { OTHER_ITEMS } from '../database/categories';
import {
  isReadyToLearn,
  learnedDb,
  NOT_STORED,
  persistLearnedDb,
  rebuildMergedGlobalsAndRefreshUI,
  replaceIn,
  TAUGHT,
} from '../database/store';
import type { LearnedQuoteItem } from '../database/types';
import { forgetEarlierVersions } from '../database/versions';
import {
  casesOf,
  type DocType,
  isDocumentDate,
  itemOf,
  quoteOf,
  readExtraction,
} from '../readers/extraction';
import { callGeminiQuoteExtractor, type DocumentToRead, MISSING_KEY } from '../readers/model';

export const SCANNER_MODAL = 'qhi-learn-ocr-modal';

export type ReviewRow = Omit<LearnedQuoteItem, 'amount'>;

/** What was read, as the user corrects it. */
export interface Review {
  fileName: string;
  /** The source's key in the history. */
  rawHash: string;
  /** Nothing until the user has chosen it, where the document doesn't say whose prices they are. */
  docType: DocType | undefined;
  client: string;
  date: string;
  items: ReviewRow[];
  /** Whether VAT was taken out of the document's prices. */
  hadVat: boolean;
  isSaved: boolean;
}

interface LearningOcrState {
  status?: { text: string; tone?: Tone } | undefined;
  /** The scanned file: its picture, or only its name for a PDF. */
  shown?: { name: string; picture?: string } | undefined;
  review?: Review | undefined;
}

export const scanner = observable<LearningOcrState>({});
/** Stays when the scanner is reset. */
export const pastedText = observable({ isOpen: false, text: '' });
// Both stores are registered under one name, while a reset of the scanner empties only the first
// of them.
holds([scanner.keep, pastedText.keep], { storedAs: 'learned-quote' });

export const EMPTY_ROW: ReviewRow = { name: '', specs: '', qty: 1, unit_price: 0, category: OTHER_ITEMS };

/** The number of the latest scan: the answer to an older one must not take the place of its rows. */
let latestScan = 0;
// The inner function raises the number, so a scan that is still waiting when it runs finds itself
// outdated and writes nothing.
holds([() => () => void latestScan++]);

export function resetLearningOcrModal(): void {
  // The number goes up before the state is emptied. Without it, an answer still on its way would
  // fill the emptied scanner with rows of the earlier document.
  latestScan++;
  scanner.set({});
}

export function openLearningOcrModal(): void {
  if (!requireFinance('AI 학습용 견적·하청단가 OCR', openLearningOcrModal)) return;
  resetLearningOcrModal();
  showModal(SCANNER_MODAL);
}

const setQloStatus = (text: string, tone?: Tone) =>
  scanner.patch({ status: { text, ...(tone && { tone }) } });

/**
 * Any correction marks the review as unsaved again. The default stands before the spread of the
 * change, so that commitLearningOcrToDb can still pass isSaved: true and win. Without a review
 * nothing happens.
 */
export function changeReview(change: Partial<Review>): void {
  const { review } = scanner.get();
  if (review) scanner.patch({ review: { ...review, isSaved: false, ...change } });
}

/**
 * Turns the model's answer into a review. A row stays if it has a name or a price above zero, so a
 * named row without a price is kept for the user to fill in, although commitLearningOcrToDb skips
 * it until it has one. The amounts and the total are dropped, because a review row holds none.
 */
function applyParsedLearningOcrResult(
  answer: Parameters<typeof readExtraction>[0],
  source: Pick<Review, 'fileName' | 'rawHash'>,
): void {
  const { items: read, total: _total, ...document } = readExtraction(answer);
  const items = read
    .filter(({ name, unit_price }) => name || unit_price > 0)
    .map(({ amount: _amount, ...row }) => row);
  if (!items.length) {
    // With no usable row the user still gets a form: one empty row, today's date and no docType,
    // which must then be chosen before saving.
    const blank = { ...document, docType: undefined, date: today(), items: [EMPTY_ROW] } as const;
    scanner.patch({ review: { ...source, ...blank, items: [EMPTY_ROW], isSaved: false } });
    setQloStatus(
      '⚠️ 문서에서 견적·단가 품목을 찾지 못했습니다. 더 선명한 캡처/사진을 올리거나 아래 [+ 품목 추가]로 직접 입력할 수 있습니다.',
      'danger',
    );
    return;
  }
  // Where the document names no client, the file name without its last extension stands in:
  // 'shop.v2.pdf' gives 'shop.v2', and a label without a dot stays whole.
  const client = document.client || source.fileName.replace(/\.[^.]*$/, '');
  scanner.patch({ review: { ...source, ...document, client, items, isSaved: false } });
  setQloStatus(
    `✅ AI OCR 추출 완료! (${items.length}개 품목 인식 · 아래 내용 확인 후 [🧠 AI 학습 DB에 저장하기]를 눌러주세요)`,
    'success',
  );
}

const newKey = (prefix: string) => `${prefix}${Date.now()}_${uuid().slice(0, 5)}`;

/**
 * The path that files and texts share. The number is taken before the first await, and each
 * outcome is compared with it: if scan 2 starts while scan 1 waits, the answer of 1 is dropped.
 * The read callback runs inside the try, so a file that can't be read is reported just like a
 * failed request.
 */
async function scan(
  source: Pick<Review, 'fileName' | 'rawHash'>,
  waiting: string,
  failure: string,
  read: () => Promise<Omit<DocumentToRead, 'fileName'>>,
): Promise<void> {
  const id = ++latestScan;
  setQloStatus(waiting);
  try {
    const answer = await callGeminiQuoteExtractor({ ...(await read()), fileName: source.fileName });
    if (id === latestScan) applyParsedLearningOcrResult(answer, source);
  } catch (error) {
    // An outdated failure stays silent too, or it would replace the status of the newer scan.
    if (id !== latestScan) return;
    const { message } = error as Error;
    setQloStatus(`${failure}${message}`, 'danger');
    // The missing key is recognised by its exact message, so that text must reach this point
    // unchanged.
    if (message === MISSING_KEY) openAiApiKeyWizard(true);
  }
}

/**
 * Either the type or the extension is enough, since a browser may hand over a file with an empty
 * type. If both kinds match, the PDF branch wins.
 */
export async function scanLearningOcrFile(file: File): Promise<void> {
  const isPdf = file.type === 'application/pdf' || /\.pdf$/i.test(file.name);
  const isPicture = file.type.startsWith('image/') || /\.(?:png|jpe?g|webp|bmp)$/i.test(file.name);
  if (!isPdf && !isPicture)
    return setQloStatus('⚠️ 이미지(PNG/JPG/WEBP) 또는 PDF 파일만 OCR 스캔할 수 있습니다.', 'danger');
  const fileName = file.name || `ocr_learn_${Date.now()}${isPdf ? '.pdf' : '.png'}`;
  await scan(
    { fileName, rawHash: newKey(TAUGHT) },
    '⏳ AI Vision OCR이 문서에서 거래처 · 품목 · 규격 · 단가를 읽고 있습니다...',
    '❌ OCR 분석 실패: ',
    async () => {
      // The name shows at once, and the picture follows when the file has been read. A PDF keeps
      // only its name.
      scanner.patch({ shown: { name: fileName } });
      const mimeType = isPdf ? 'application/pdf' : file.type || 'image/png';
      const dataUrl = await readFileAsDataUrl(file);
      // In a data URL the content starts after the first comma; the model gets that part and the
      // type separately.
      const base64 = dataUrl.slice(dataUrl.indexOf(',') + 1);
      if (!isPdf) scanner.patch({ shown: { name: fileName, picture: `data:${mimeType};base64,${base64}` } });
      return { mimeType, base64 };
    },
  );
}

const scanLearningOcrRawText = (rawText: string, label: string): Promise<void> =>
  scan(
    { fileName: label, rawHash: newKey(`${TAUGHT}txt_`) },
    '⏳ AI가 붙여넣은 텍스트에서 품목 · 규격 · 단가를 추출하고 있습니다...',
    '❌ 텍스트 분석 실패: ',
    async () => ({ rawText }),
  );

/**
 * Text of nothing but spaces counts as empty and starts no scan.
 */
export function scanTypedText(): Promise<void> | undefined {
  const text = pastedText.get().text.trim();
  if (text) return scanLearningOcrRawText(text, '카톡_텍스트_학습');
  showToast('분석할 견적·단가 텍스트를 입력해 주세요!', 'warn');
  return undefined;
}

/**
 * The text is also put into the opened field, so the user can see it, change it and scan it again
 * with scanTypedText.
 */
export function scanPastedText(text: string): Promise<void> {
  pastedText.set({ isOpen: true, text });
  return scanLearningOcrRawText(text, '클립보드_텍스트_학습');
}

export const captureFile = (picture: Blob) =>
  new File([picture], `capture_${Date.now()}.png`, { type: picture.type || 'image/png' });

/** For the paste button. A short text was hardly copied for this. */
export async function pasteFromClipboard(): Promise<void> {
  const picture = await readClipboardPicture();
  if (picture) {
    // A picture that comes as an address is fetched into a blob first, because captureFile builds
    // its file from one.
    const blob = typeof picture === 'string' ? await (await fetch(picture)).blob() : picture;
    return scanLearningOcrFile(captureFile(blob));
  }
  let text: string;
  // The browser may refuse to read the clipboard. The user is then asked to press Ctrl+V instead.
  try {
    text = (await navigator.clipboard.readText()).trim();
  } catch {
    return showToast('이 화면에서 바로 Ctrl+V를 누르시면 캡처 이미지가 즉시 스캔됩니다!', 'info');
  }
  // The length is measured after trimming: '3만원' has three characters and is passed over, '현판 3만원'
  // has exactly six and is scanned.
  if (text.length >= 6) return scanPastedText(text);
  showToast('클립보드에 복사된 이미지가 없습니다. 화면 캡처(Win+Shift+S) 후 Ctrl+V를 눌러보세요!', 'info');
}

/**
 * Saves the corrected rows as prices or as costs. The checks on rows and docType come first, so
 * nothing is learned until they pass.
 */
export async function commitLearningOcrToDb(): Promise<void> {
  const { review } = scanner.get();
  if (!review || !requireFinance('AI 학습 DB 저장', commitLearningOcrToDb)) return;
  const items = review.items.map(itemOf).filter(({ name, unit_price }) => name && unit_price > 0);
  if (!items.length)
    return setQloStatus('⚠️ 품목명과 단가(0원 초과)가 입력된 항목이 최소 1개 이상 필요합니다.', 'danger');
  const { docType, rawHash } = review;
  if (!docType)
    return setQloStatus('⚠️ 고객에게 받는 단가인지, 거래처에 주는 원가인지 먼저 골라 주세요.', 'danger');
  if (!(await isReadyToLearn())) return;
  // The docType decides which of the two lists is filled; the other stays empty.
  const isCost = docType === 'subcontract_quote';
  const date = isDocumentDate(review.date) ? review.date : today();
  const client = review.client.trim() || (isCost ? '하청업체(OCR)' : '고객견적(OCR)');
  const fileName = review.fileName || `OCR학습_${date}`;

  const entry = {
    name: fileName,
    status: 'ok',
    docType,
    itemsCount: items.length,
    learnedAt: now(),
  };
  const source = { fileName, hash: rawHash, type: 'ocr_learn_modal' };
  const learned = {
    quotes: isCost ? [] : [quoteOf({ client, date }, items, source)],
    cases: isCost ? casesOf({ client, date }, items, rawHash) : [],
  };
  // The key in rawHash stays the same through all corrections of a review. Saving 35,000 and then
  // 36,000 therefore leaves one record with 36,000, not two.
  forgetEarlierVersions(learnedDb(), { hash: rawHash, fileName, ...learned });
  replaceIn(learnedDb(), rawHash, { history: [[rawHash, entry]], ...learned });
  rebuildMergedGlobalsAndRefreshUI();
  // The prices are already in memory when the storing starts. If it fails, they remain learned
  // there, but the review isn't marked as saved and the status says so.
  if (!(await persistLearnedDb())) return setQloStatus(`⚠️ 단가를 배웠지만 ${NOT_STORED}`, 'danger');

  const target = isCost ? '하청 매입 원가 DB' : '고객 견적 단가 DB';
  changeReview({ isSaved: true });
  setQloStatus(
    `🎉 [${client}] ${items.length}개 품목이 ${target}에 학습 저장되었습니다! (단가 추천 · 마진 계산 · AI 견적서 자동작성에 즉시 반영됨)`,
    'success',
  );
  showToast(`🧠 AI 학습 완료! [${client}] ${items.length}개 품목 → ${target} 반영됨`, 'success');
}
