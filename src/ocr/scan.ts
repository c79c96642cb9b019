/**
 * Reading one picture. A scan tries its engines in turn until one yields a document. Engines only report; whatever
 * the studio shows is written here, and only for the scan that is current.
 */

import { ensureWorkspaceOcrGeminiKeyLoaded } from '../ai-engine/api';
import { getQuoteSupplierConfig } from '../books/profile';
import { showToast } from '../core/toast';
import { holds } from '../core/user/desk';
import { formatAmount, formatWon } from '../core/values/money';
import { pause } from '../core/values/pause';
import { rotateDataUrlByDegrees } from '../images/convert';
import { readingContext } from './context';
import type { EngineResult, Engines, ScanInput, Turn } from './engine';
import type { OcrParsedDocument } from './reading/document';
import { mergeOcrParsedResults } from './reading/merge';
import { parseKoreanReceiptText } from './reading/parser';
import { normalizeAiVisionResult } from './reading/vision-answer';
import { applyParsedOcrObjectToUI, onOcrVendorInput } from './studio/fill';
import type { OcrForm } from './studio/form';
import { ocrDraft, studio } from './studio/state';

export interface Scan {
  isCurrent(): boolean;
  onProgress(percent: number, text: string): void;
  /** "4.2" */
  seconds(): string;
}

let current: Scan | undefined;

/** Ends the scan before. It begins with the choice of a picture, so that the last one chosen wins. */
export function startScan(): Scan {
  const startedAt = performance.now();
  const scan: Scan = {
    isCurrent: () => current === scan,
    onProgress(percent, text) {
      if (scan.isCurrent()) studio.patch({ progress: { percent, text } });
    },
    seconds: () => ((performance.now() - startedAt) / 1000).toFixed(1),
  };
  current = scan;
  return scan;
}

/** The document in the form is cleared or saved: what is still being read belongs to nobody. */
export function endScan(): void {
  current = undefined;
  studio.patch({ progress: undefined });
}
holds([() => endScan]);

interface Reading {
  doc: OcrParsedDocument;
  rawText: string;
  turn?: Turn;
  progress: string;
  toast: string;
}

/** A model answers with an empty form when it can't read the picture. */
const saysNothing = ({ totalAmount, items }: OcrParsedDocument) => !totalAmount && !items.length;

const summary = ({ vendorName, totalAmount }: OcrParsedDocument) =>
  `[${vendorName || '문서'}] 총 ${formatWon(totalAmount)}`;
const messageOf = (error: unknown) => (error instanceof Error ? error.message : '');

const KINDS = {
  giro: '🏛️ 지로·공과금 고지서',
  sales: '💰 매출·출고 전표',
  purchase: '📦 매입 거래명세표/영수증',
};

/** What the raw-text box shows for a document that came as data. */
function describeDocument(doc: OcrParsedDocument, heading: string): string {
  const items = doc.items.map(
    ({ name, spec, qty, unitPrice }) =>
      `${name} (${spec || '1식'}) x ${qty} = ${formatWon(Math.round(qty * unitPrice))}`,
  );
  return [
    heading,
    `구분: ${KINDS[doc.docCategory]}`,
    `상호/기관: ${doc.vendorName || '-'} (${doc.bizNumber || doc.electronicPayNo || '-'})`,
    `일자/납기: ${doc.dueDate || doc.date || '-'}`,
    ...(items.length ? items : ['']),
    `공급가: ${formatAmount(doc.supplyAmount)}원 / 부가세: ${formatAmount(doc.vatAmount)}원 / 합계: ${formatWon(doc.totalAmount)}`,
  ].join('\n');
}

const joinReadings = (texts: readonly string[]) =>
  texts.filter(Boolean).join('\n\n--- [교차 검증 원문] ---\n');

async function readWithVision(scan: Scan, input: ScanInput, engines: Engines): Promise<Reading | undefined> {
  if (!(await ensureWorkspaceOcrGeminiKeyLoaded()) || !scan.isCurrent()) return undefined;
  scan.onProgress(42, '👑 초정밀 AI 비전(Gemini Flash)이 상호·품목·숫자·단가를 정밀 판독 중...');
  let result: EngineResult | undefined;
  try {
    result = await engines.vision(input);
  } catch (error) {
    if (scan.isCurrent())
      showToast(
        `⚠️ 등록된 AI 키 응답 확인(${messageOf(error) || '할당량/연결 확인'}) — 하이브리드 정밀 엔진으로 이어서 판독합니다.`,
        'warn',
      );
  }
  if (!result?.answer) return undefined;
  const doc = normalizeAiVisionResult(result.answer, readingContext());
  if (saysNothing(doc)) return undefined;
  const seconds = scan.seconds();
  return {
    doc,
    turn: result.turn,
    rawText: describeDocument(doc, `[👑 초정밀 AI 비전(${result.engine}) 정밀 추출 · ${seconds}초]`),
    progress: '✅ 초정밀 AI 비전 판독 완료!',
    toast: `👑 ${seconds}초 만에 초정밀 AI 판독 완료! ${summary(doc)}`,
  };
}

async function readSideBySide(
  scan: Scan,
  input: ScanInput,
  engines: Engines,
): Promise<Reading | Pick<Reading, 'turn'>> {
  scan.onProgress(38, '🔍 사진 방향 보정 및 한국어 표 신경망·클라우드 AI 판독 중...');
  // Each may fail without a word: the other one, or the offline engine, goes on.
  const quietly = (result: Promise<EngineResult | undefined>) => result.catch(() => undefined);
  const device = quietly(engines.paddle(input));
  const cloud = await quietly(engines.cloud(input));
  const context = readingContext();
  const answered = cloud?.answer && normalizeAiVisionResult(cloud.answer, context);
  if (cloud && answered && !saysNothing(answered)) {
    const doc = answered;
    const seconds = scan.seconds();
    return {
      doc,
      turn: cloud.turn,
      rawText: describeDocument(doc, `[✨ 클라우드 AI 비전 정밀 추출 · ${seconds}초]`),
      progress: '✅ 클라우드 AI 정밀 판독 완료!',
      toast: `✨ ${seconds}초 만에 AI 정밀 판독 완료! ${summary(doc)}`,
    };
  }
  scan.onProgress(76, '📊 한국어 공급자·품목·숫자 표 교차 검증 중...');
  const local = await device;
  const turn = local?.turn || cloud?.turn;
  const texts = [local, cloud].map((result) => result?.text.trim() ?? '');
  const [first, second] = texts.filter(Boolean).map((text) => parseKoreanReceiptText(text, context));
  if (!first) return { turn };
  const doc = second ? mergeOcrParsedResults(first, second, context) : first;
  return {
    doc,
    turn,
    rawText: joinReadings(texts),
    progress: '✅ 한국어 표·문서 교차 검증 판독 완료!',
    toast: `🐼 ${scan.seconds()}초 만에 정밀 판독 완료! ${summary(doc)}`,
  };
}

async function readOffline(scan: Scan, input: ScanInput, engines: Engines): Promise<Reading> {
  scan.onProgress(35, '🟢 내장 오프라인 보조 한글 OCR 엔진 준비 중...');
  const result = await engines.offline(input);
  const rawText = result?.text.trim() ?? '';
  if (!rawText)
    throw new Error(
      '사진에서 글자를 찾지 못했습니다. 더 밝고 또렷하게 다시 촬영하거나 우측 칸에 직접 입력해 주세요.',
    );
  return {
    doc: parseKoreanReceiptText(rawText, readingContext()),
    turn: result?.turn,
    rawText,
    progress: '✅ 문서 판독 완료!',
    toast: '📸 한글 OCR 판독 완료! 추출된 상호와 금액을 확인 후 하단 저장 버튼을 눌러주세요.',
  };
}

/** Turns the scan's own picture, once, and shows it. */
async function turnUpright(scan: Scan, image: string, turn: Turn = 0): Promise<string> {
  const upright = turn ? await rotateDataUrlByDegrees(image, turn) : image;
  if (scan.isCurrent()) studio.patch({ image: upright });
  return upright;
}

const AMOUNTS = ['supply', 'vat', 'total', 'items'] as const;

/** What the user has typed while the picture was read. It holds over what the picture says. */
function typedMeanwhile(before: OcrForm, { totalAmount }: OcrParsedDocument): Partial<OcrForm> {
  const form = ocrDraft.get();
  const isTyped = (key: keyof OcrForm) =>
    ocrDraft.originOf(key) === 'user' && form[key] !== before[key] && Boolean(form[key]);
  // The amounts belong together. Where only the total was typed and is right, the picture knows more.
  const keepsAmounts = isTyped('items') || (AMOUNTS.some(isTyped) && form.total !== totalAmount);
  const isKept = (key: keyof OcrForm) =>
    AMOUNTS.some((amount) => amount === key) ? keepsAmounts : isTyped(key);
  const keys = (Object.keys(form) as (keyof OcrForm)[]).filter(isKept);
  return Object.fromEntries(keys.map((key) => [key, form[key]]));
}

async function finish(scan: Scan, image: string, reading: Reading, before: OcrForm): Promise<void> {
  await turnUpright(scan, image, reading.turn);
  if (!scan.isCurrent()) return;
  const { doc } = reading;
  const typed = typedMeanwhile(before, doc);
  ocrDraft.set({ rawText: reading.rawText }, 'document');
  applyParsedOcrObjectToUI(doc);
  ocrDraft.set(typed);
  if (typed.vendorName) onOcrVendorInput(typed.vendorName, true);
  if (saysNothing(doc) && !doc.vendorName) {
    endScan();
    // The form says what to do with an account's movements.
    if (!doc.isBankPage) showToast('사진에서 거래처와 금액을 찾지 못했습니다. 직접 입력해 주세요.', 'warn');
    return;
  }
  scan.onProgress(100, reading.progress);
  showToast(reading.toast, 'success');
  await pause(450);
  // An engine that is still reading must not bring the progress box back.
  if (scan.isCurrent()) endScan();
}

/** Fills the form with what the engines read, or says why they couldn't. It never rejects. */
export async function runScan(scan: Scan, image: string, engines: Engines): Promise<void> {
  const { companyName, bizNo } = getQuoteSupplierConfig();
  const before = ocrDraft.get();
  const input: ScanInput = {
    image,
    firm: { companyName, bizNo },
    isCurrent: scan.isCurrent,
    onProgress: scan.onProgress,
  };
  try {
    const seen = await readWithVision(scan, input, engines);
    if (!scan.isCurrent()) return;
    if (seen) return await finish(scan, image, seen, before);
    const reading = await readSideBySide(scan, input, engines);
    if (!scan.isCurrent()) return;
    if ('doc' in reading) return await finish(scan, image, reading, before);
    const upright = await turnUpright(scan, image, reading.turn);
    if (!scan.isCurrent()) return;
    const offline = await readOffline(scan, { ...input, image: upright }, engines);
    if (scan.isCurrent()) await finish(scan, upright, offline, before);
  } catch (error) {
    if (!scan.isCurrent()) return;
    endScan();
    showToast(
      `OCR 판독 중 안내: ${messageOf(error) || '우측 칸에 직접 입력하거나 상단 [샘플 1초 체험]을 눌러보세요.'}`,
      'warn',
    );
  }
}
