/** Reads one quote file in the form that the learner needs. */
import fs from 'node:fs';
import path from 'node:path';
import iconv from 'iconv-lite';
import { extensionOf } from '../../src/core/values/quote-files';
import type { Outcome, QuoteFileContent } from '../channels';
import { extractPdfTextQuick } from './pdf-text';

const PICTURE_TYPES: Record<string, string> = { '.png': 'image/png', '.webp': 'image/webp' };

/** Older office programs and messengers save Korean in the code page of Windows. */
function decodeKorean(bytes: Buffer): string {
  // The decoder drops the byte order mark that spreadsheets write at the start of a text file.
  const text = new TextDecoder().decode(bytes);
  const broken = text.split('\ufffd').length - 1;
  return broken > 3 ? iconv.decode(bytes, 'cp949') : text;
}

async function contentOf(file: string): Promise<QuoteFileContent> {
  const bytes = await fs.promises.readFile(file);
  const ext = extensionOf(file);
  switch (ext) {
    case '.csv':
    case '.txt':
      return { ext, kind: ext === '.csv' ? 'csv' : 'txt', text: decodeKorean(bytes) };
    case '.xlsx':
    case '.xls':
      return { ext, kind: 'excel', base64: bytes.toString('base64') };
    case '.pdf': {
      const probe = await extractPdfTextQuick(bytes);
      const base64 = probe.isScannedPdf ? bytes.toString('base64') : '';
      return { ext, kind: 'pdf', mimeType: 'application/pdf', ...probe, base64 };
    }
    default:
      return {
        ext,
        kind: 'image',
        mimeType: PICTURE_TYPES[ext] ?? 'image/jpeg',
        base64: bytes.toString('base64'),
      };
  }
}

const realPath = (file: string) => fs.promises.realpath(file).catch(() => '');

/** The page may read what lies in the learning folder and no other file of the PC, by whatever path. */
export async function readQuoteFile(folder: string, file: string): Promise<Outcome<QuoteFileContent>> {
  const [realFolder, realFile] = await Promise.all([realPath(folder), realPath(file)]);
  if (!realFile) return { ok: false, error: '파일이 존재하지 않습니다.' };
  const inside = path.relative(realFolder, realFile);
  const isInside = realFolder && inside && !path.isAbsolute(inside) && inside.split(path.sep)[0] !== '..';
  if (!isInside) return { ok: false, error: '학습 폴더 밖에 있는 파일은 읽을 수 없습니다.' };
  return { ok: true, ...(await contentOf(realFile)) };
}
