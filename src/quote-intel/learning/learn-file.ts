/** Reads one file and adds its prices to the database. */
import type { QuoteFileContent } from '../../../main/channels';
import { sumOf } from '../../books/rules/amounts';
import { now } from '../../core/values/dates';
import { nextTask } from '../../core/values/slices';
import { addTo, type LearnedDb } from '../database/store';
import type { LearnedQuote, LearnedQuoteItem, SubcontractRecord } from '../database/types';
import { forgetEarlierVersions, sourceOf } from '../database/versions';
import { parseKakaoTalkSubcontractTxt } from '../readers/chat-log';
import { casesOf, normalizeAiQuoteToMaster } from '../readers/extraction';
import { callGeminiQuoteExtractor, type DocumentToRead } from '../readers/model';
import { readQuotesInWorkbook, type SpreadsheetQuote } from '../readers/spreadsheet';
import { isSupplierByName } from '../readers/whose-prices';
import { answerForPath, forgetFileAtPath } from './earlier-file';
import type { LearnFileTask } from './files';
import { linesLeftOut } from './left-out';
import { undecidedEntry } from './undecided';

/** A shorter text holds no quote. */
const LEAST_TEXT = 30;

interface Learned {
  /** The prices of a document. */
  quote?: LearnedQuote | undefined;
  /** Whether they are what the firm pays; nothing when the document doesn't say it. */
  isCost?: boolean | undefined;
  /** What a chat says of prices. */
  records?: SubcontractRecord[];
  leftOut?: LearnedQuoteItem[];
  /** How the file was read; kept in the history. */
  way: string;
  /** It was too long to be read to its end. */
  isCut?: boolean;
}

async function readByModel(
  task: LearnFileTask,
  way: string,
  document: Omit<DocumentToRead, 'fileName'>,
): Promise<Learned> {
  const answer = await callGeminiQuoteExtractor({ ...document, fileName: task.name });
  return { way, ...normalizeAiQuoteToMaster(answer, { fileName: task.name, hash: task.sha256, type: way }) };
}

async function readSheets(task: LearnFileTask, content: string, isCsv: boolean): Promise<Learned[]> {
  const { quotes, isCut } = await readQuotesInWorkbook(content, task.name, isCsv);
  const [{ quote: first, fallbackText }] = quotes as [SpreadsheetQuote];
  if (!first && fallbackText.length >= LEAST_TEXT)
    return [await readByModel(task, 'excel_ai', { rawText: fallbackText })];
  const way = isCsv ? 'csv' : 'excel';
  return quotes.map(({ quote, isFromSupplier, leftOut = [] }) =>
    quote ? { way, isCut, quote, isCost: isFromSupplier, leftOut } : { way },
  );
}

async function readText(task: LearnFileTask, text: string): Promise<Learned> {
  const chat = parseKakaoTalkSubcontractTxt(text, task.name);
  if (chat.isChatLog) {
    const records = chat.records.map((record) => ({ ...record, source_hash: task.sha256 }));
    return { way: 'kakao_txt', records };
  }
  if (text.trim().length < LEAST_TEXT) return { way: 'txt' };
  return readByModel(task, 'txt_ai', { rawText: text });
}

async function read(task: LearnFileTask, file: QuoteFileContent): Promise<Learned[]> {
  switch (file.kind) {
    case 'excel':
      return readSheets(task, file.base64, false);
    case 'csv':
      return readSheets(task, file.text, true);
    case 'txt':
      return [await readText(task, file.text)];
    case 'pdf':
      return [
        !file.isScannedPdf && file.extractedText
          ? await readByModel(task, 'pdf_text', { rawText: file.extractedText })
          : await readByModel(task, 'pdf_vision_ocr', file),
      ];
    case 'image':
      return [await readByModel(task, 'image_vision_ocr', file)];
  }
}

const factsOf = ({ relPath, name, size, mtimeMs, sha256 }: LearnFileTask) => ({
  relPath: relPath || name,
  name,
  size,
  mtimeMs,
  sha256,
});

/** Whether the firm pays these prices, by the document, the file's folder or what was said of its last version. */
function isCostIn({ isCost }: Learned, { relPath, name, sha256 }: LearnFileTask, db: LearnedDb) {
  const answer = answerForPath(relPath, sha256, db);
  return isCost ?? isSupplierByName(relPath || name) ?? (answer ? answer === 'subcontract_quote' : undefined);
}

/** Adds what one document of the file says. */
function learn(task: LearnFileTask, learned: Learned, hash: string, db: LearnedDb) {
  const { records = [], way, leftOut = [] } = learned;
  const quote = learned.quote && { ...learned.quote, source_hash: hash };
  const isCost = isCostIn(learned, task, db);
  const isUndecided = quote !== undefined && isCost === undefined;
  const quotes = quote?.items.length && isCost === false ? [quote] : [];
  const cases = quote && isCost ? casesOf(quote, quote.items, hash) : records;
  const recordCount = quotes.length + cases.length;
  const entry = {
    ...factsOf(task),
    fileType: way,
    status: recordCount ? 'learned' : 'no_quote',
    recordCount,
    parsedAt: now(),
    ...(isUndecided && undecidedEntry(quote, leftOut)),
  };
  if (recordCount) {
    forgetFileAtPath(task.relPath, task.sha256, db);
    // An exported chat holds its earlier messages too, each with its day.
    if (way !== 'kakao_txt') forgetEarlierVersions(db, { hash, fileName: task.name, quotes, cases });
  }
  addTo(db, { quotes, cases, history: [[hash, entry]] });
  if (quote && isCost !== undefined) {
    const { client, date } = quote;
    const source = { hash, fileName: task.name, client, date, isCost };
    linesLeftOut.set([...linesLeftOut.get(), ...leftOut.map((item) => ({ ...source, item }))]);
  }
  return { addedQuotes: quotes.length, addedSubs: cases.length, isUndecided };
}

/** Rejects with a text for the user when the file can't be read. */
export async function processSingleFileTask(task: LearnFileTask, db: LearnedDb) {
  const file = await task.read();
  if (!file.ok) throw new Error(file.error || '파일 읽기 실패');
  const documents = await read(task, file);
  await nextTask();
  const added = documents.map((learned, at) => learn(task, learned, sourceOf(task.sha256, at), db));
  return {
    addedQuotes: sumOf(added, ({ addedQuotes }) => addedQuotes),
    addedSubs: sumOf(added, ({ addedSubs }) => addedSubs),
    isUndecided: added.some(({ isUndecided }) => isUndecided),
    isCut: documents.some(({ isCut }) => isCut),
    way: documents[0]!.way,
  };
}

/** It is tried again at the next scan. */
export function noteFailure(task: LearnFileTask, db: LearnedDb, message: string): void {
  const entry = { ...factsOf(task), status: 'error', error: message.slice(0, 140), parsedAt: now() };
  addTo(db, { history: [[task.sha256, entry]] });
}
