/** Reads one file and adds its prices to the database. */
import type { QuoteFileContent } from '../../../main/channels';
import { now } from '../../core/values/dates';
import { addTo, type LearnedDb, REPLACED, replaceIn } from '../database/store';
import type { LearnedQuote, SubcontractRecord } from '../database/types';
import { forgetEarlierVersions } from '../database/versions';
import { parseKakaoTalkSubcontractTxt } from '../readers/chat-log';
import { casesOf, normalizeAiQuoteToMaster } from '../readers/extraction';
import { callGeminiQuoteExtractor, type DocumentToRead } from '../readers/model';
import { parseExcelQuoteLocally } from '../readers/spreadsheet';
import type { LearnFileTask } from './files';
import { type LineLeftOut, linesLeftOut } from './left-out';

/** A shorter text holds no quote. */
const LEAST_TEXT = 30;

interface Learned {
  quote?: LearnedQuote | undefined;
  records: SubcontractRecord[];
  leftOut?: LineLeftOut[];
  /** How the file was read; kept in the history. */
  way: string;
}

async function readByModel(
  task: LearnFileTask,
  way: string,
  document: Omit<DocumentToRead, 'fileName'>,
): Promise<Learned> {
  const answer = await callGeminiQuoteExtractor({ ...document, fileName: task.name });
  return { way, ...normalizeAiQuoteToMaster(answer, { fileName: task.name, hash: task.sha256, type: way }) };
}

async function readSheet(task: LearnFileTask, content: string, isCsv: boolean): Promise<Learned> {
  const {
    quote,
    isFromSupplier,
    leftOut = [],
    fallbackText,
  } = await parseExcelQuoteLocally(content, task.name, isCsv);
  if (!quote && fallbackText.length >= LEAST_TEXT)
    return readByModel(task, 'excel_ai', { rawText: fallbackText });
  const way = isCsv ? 'csv' : 'excel';
  if (!quote) return { way, records: [] };
  const { client, date } = quote;
  const isCost = isFromSupplier === true;
  const file = { hash: task.sha256, fileName: task.name, client, date, isCost };
  return {
    ...{ way, leftOut: leftOut.map((item) => ({ ...file, item })) },
    ...(isCost
      ? { records: casesOf(quote, quote.items, task.sha256) }
      : { records: [], quote: { ...quote, source_hash: task.sha256 } }),
  };
}

async function readText(task: LearnFileTask, text: string): Promise<Learned> {
  const chat = parseKakaoTalkSubcontractTxt(text, task.name);
  if (chat.isChatLog) {
    const records = chat.records.map((record) => ({ ...record, source_hash: task.sha256 }));
    return { way: 'kakao_txt', records };
  }
  if (text.trim().length < LEAST_TEXT) return { way: 'txt', records: [] };
  return readByModel(task, 'txt_ai', { rawText: text });
}

function read(task: LearnFileTask, file: QuoteFileContent): Promise<Learned> {
  switch (file.kind) {
    case 'excel':
      return readSheet(task, file.base64, false);
    case 'csv':
      return readSheet(task, file.text, true);
    case 'txt':
      return readText(task, file.text);
    case 'pdf':
      return !file.isScannedPdf && file.extractedText
        ? readByModel(task, 'pdf_text', { rawText: file.extractedText })
        : readByModel(task, 'pdf_vision_ocr', file);
    case 'image':
      return readByModel(task, 'image_vision_ocr', file);
  }
}

const factsOf = ({ relPath, name, size, mtimeMs, sha256 }: LearnFileTask) => ({
  relPath: relPath || name,
  name,
  size,
  mtimeMs,
  sha256,
});

/** A file that has changed is learned anew, and what its earlier versions taught no longer holds. */
function forgetFileAtPath({ relPath, sha256 }: LearnFileTask, db: LearnedDb): void {
  for (const [hash, entry] of [...db.history])
    if (relPath && hash !== sha256 && entry['relPath'] === relPath && entry.status === 'learned')
      replaceIn(db, hash, { history: [[hash, { ...entry, status: REPLACED }]] });
}

/** Rejects with a text for the user when the file can't be read. */
export async function processSingleFileTask(task: LearnFileTask, db: LearnedDb) {
  const file = await task.read();
  if (!file.ok) throw new Error(file.error || '파일 읽기 실패');
  const { quote, records, way, leftOut = [] } = await read(task, file);
  const quotes = quote ? [quote] : [];
  const recordCount = quotes.length + records.length;
  const entry = {
    ...factsOf(task),
    fileType: way,
    status: recordCount ? 'learned' : 'no_quote',
    recordCount,
    parsedAt: now(),
  };
  if (recordCount) {
    forgetFileAtPath(task, db);
    // An exported chat holds its earlier messages too, each with its day.
    if (way !== 'kakao_txt')
      forgetEarlierVersions(db, { hash: task.sha256, fileName: task.name, quotes, cases: records });
  }
  addTo(db, { quotes, cases: records, history: [[task.sha256, entry]] });
  linesLeftOut.set([...linesLeftOut.get(), ...leftOut]);
  return { addedQuotes: quotes.length, addedSubs: records.length, way };
}

/** It is tried again at the next scan. */
export function noteFailure(task: LearnFileTask, db: LearnedDb, message: string): void {
  const entry = { ...factsOf(task), status: 'error', error: message.slice(0, 140), parsedAt: now() };
  addTo(db, { history: [[task.sha256, entry]] });
}
